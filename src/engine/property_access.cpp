/*
 * Stands between the calls of hosts and the properties that objects hold. Some ids are answered by
 * computation or from a fixed table of sizes, and the white-balance shift is mapped to a
 * temperature and a tint property. Other requests reach the object, a few with a changed id or
 * value. Values for recipes take their own way through WriteIntoRecipe. Calls that touch both
 * halves of the shift hold the photo's lock throughout.
 */
#include "engine/property_access.h"

#include <cstring>
#include <optional>
#include <span>

#include "core/property_helpers.h"
#include "engine/computed_answers.h"
#include "imageserver/image_server.h"
#include "imageserver/settings/recipes.h"
#include "run/geometry/output_geometry.h"
#include "run/request_settings.h"

using namespace zel;

namespace {

struct ComputedProperty {
  ZelPropertyID id;
  uint32_t valueType;
  uint32_t bytes;
};

// Hosts size their buffers by these numbers. Where an id also has a computed answer, the byte
// count there has to agree, or a buffer of the reported size would be refused. The white-balance
// shift, for example, takes 16 bytes for two doubles of 8.
constexpr ComputedProperty kSizes[] = {
    {kZelPropertyResolvedLooksetID, kZelValueType_UInt32, 4},
    {kZelPropertyTeleconverterInfo, kZelValueType_FixedBytes, 8},
    {kZelPropertyWhiteBalanceShift, kZelValueType_Doubles, 16},
    {kZelPropertyHDRModeSupport, kZelValueType_FixedBytes, 16},
    {kZelPropertyLensParameterTable, kZelValueType_FixedBytes, 200720},
};

// Holds the lock of a photo, so that other threads never see half of what one call changes.
class WholeCall {
 public:
  // For an object that is no photo scope_ stays empty and nothing is locked.
  explicit WholeCall(CZelObject& object) {
    if (auto* photo = As<CZelImageServer>(&object)) scope_.emplace(*photo->lock);
  }

 private:
  std::optional<LockScope> scope_;
};

}  // namespace

ZelError ZelGetPropertySizeImpl(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                uint32_t* size) {
  // The table comes before the object, so these ids get a size from any object and at any index.
  for (const ComputedProperty& known : kSizes) {
    if (known.id != id) continue;
    *valueType = known.valueType;
    *size = known.bytes;
    return kZelError_None;
  }
  return object.GetPropertySize(id, index, valueType, size);
}

ZelError ZelGetPropertyDataImpl(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  const WholeCall call(object);
  if (const ComputedAnswer* answer = FindComputedAnswer(id)) {
    // An exact answer refuses every other size, while the rest refuse only a buffer that is too
    // small. With 16 bytes needed, a size of 24 fails in the first case and passes in the second.
    if (answer->exactSize && size != answer->bytes) return kZelError_NullPointer;
    if (size < answer->bytes) return kZelError_SizeMismatch;
    return answer->compute({object, id, index, size, data});
  }
  // The path belongs to the server, so it is answered here and not by the property lookup below; a
  // photo without one gives kZelError_NotProvided.
  if (auto* server = As<CZelImageServer>(&object); server && id == kZelPropertyImageFilePath) {
    const CZelPath* path = server->filePath();
    return path ? ZelGetPathPropertyData(path, size, data) : kZelError_NotProvided;
  }
  return object.GetPropertyData(id, index, size, data);
}

ZelError ZelSetPropertyDataImpl(CZelObject& object, ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  if (id == kZelPropertyOrientation) {
    // Only the first four bytes count: of a buffer of 8, four are read and a size of 4 is passed
    // on. The copy also spares data any need for alignment.
    if (size < sizeof(int32_t)) return kZelError_NullPointer;
    int32_t degrees;
    std::memcpy(&degrees, data, sizeof degrees);
    degrees = ZelNormalizeAngle360(degrees);
    return object.SetPropertyData(id, index, sizeof degrees, &degrees);
  }
  if (id == kZelPropertyWhiteBalanceShift) {
    if (size != 2 * sizeof(double)) return kZelError_NullPointer;
    // One lock spans both writes. Each half comes back through this function as a single double,
    // so it gets the treatment of zeros and the way into recipes below. If the temperature fails,
    // the tint is not tried.
    const WholeCall call(object);
    const auto* bytes = static_cast<const uint8_t*>(data);
    const ZelError error = ZelSetPropertyDataImpl(object, kZelPropertyTemperatureShift, index, sizeof(double), bytes);
    if (error != kZelError_None) return error;
    return ZelSetPropertyDataImpl(object, kZelPropertyTintShift, index, sizeof(double), bytes + sizeof(double));
  }
  // Values are compared by their bytes, and a slider that is rounded can tell -0.0.
  double sliders[sizeof(ZelHueAxisChange) / sizeof(double)];
  // Only a single double or a full set as large as ZelHueAxisChange is treated; values of other
  // sizes go on byte for byte.
  const uint32_t type = ZelGetPropertyValueType(id);
  const bool isOne = type == kZelValueType_Double && size == sizeof(double);
  if (isOne || (type == kZelValueType_Doubles && size == sizeof sliders)) {
    // The host's buffer is const, so the zeros are changed in a copy. It is declared outside the
    // block because data points to it until the final write.
    std::memcpy(sliders, data, size);
    for (double& slider : std::span(sliders, size / sizeof(double))) slider += 0.0;  // takes the sign of a zero away
    data = sliders;
  }
  // A process info stands for the recipe inside it. If it has none, or the object is neither of
  // the two, the object stores the value itself. The index is dropped on the way into a recipe.
  auto* info = As<CZelProcessImageInfo>(&object);
  auto* recipe = info ? info->recipe.get() : As<CZelRecipe>(&object);
  return recipe ? WriteIntoRecipe(*recipe, id, size, data) : object.SetPropertyData(id, index, size, data);
}

ZelError ZelGetPropertyStateImpl(CZelObject& object, ZelPropertyID id, uint32_t* state) {
  // The temperature answers for the whole shift; ZelSetPropertyStateImpl gives both halves the
  // same state.
  return object.GetPropertyState(id == kZelPropertyWhiteBalanceShift ? kZelPropertyTemperatureShift : id, state);
}

ZelError ZelSetPropertyStateImpl(CZelObject& object, ZelPropertyID id, uint32_t state) {
  if (id != kZelPropertyWhiteBalanceShift) return object.SetPropertyState(id, state);
  const WholeCall call(object);
  // An error of the temperature does not stop the call; the host gets the result for the tint.
  IfPossible(object.SetPropertyState(prop::TemperatureShift, state));
  return object.SetPropertyState(prop::TintShift, state);
}

ZelError ZelHasPropertyDataImpl(CZelObject& object, ZelPropertyID id, uint32_t* flag) {
  switch (id) {
    case kZelPropertyWhiteBalanceShift:
      id = kZelPropertyTemperatureShift;
      break;
    // Brightness and contrast count as present when the whole tone curve set is.
    case kZelPropertyToneCurveBrightness:
    case kZelPropertyToneCurveContrast:
      id = kZelPropertyToneCurveSet;
      break;
  }
  return object.HasPropertyData(id, flag);
}

ZelError ZelIsPropertyDefaultValueImpl(CZelObject& object, ZelPropertyID id, uint32_t* flag) {
  if (id != kZelPropertyWhiteBalanceShift) return object.IsPropertyDefaultValue(id, flag);
  const WholeCall call(object);
  uint32_t temperature = 1, tint = 1;
  ZelError error = object.IsPropertyDefaultValue(prop::TemperatureShift, &temperature);
  if (error == kZelError_None) error = object.IsPropertyDefaultValue(prop::TintShift, &tint);
  *flag = temperature || tint;
  return error;
}

ZelError ZelCopyPropertyReferenceImpl(CZelObject& object, ZelPropertyID id, uint32_t index, CZelObject& destination) {
  if (auto* server = As<CZelImageServer>(&object); server && id == kZelPropertyImageFilePath) {
    const WholeCall call(object);
    // A path cannot be copied as a reference, so the two codes only tell whether there is one.
    return server->filePath() ? kZelError_NotSupported : kZelError_NotProvided;
  }
  return object.CopyPropertyReference(id, index, destination);
}
