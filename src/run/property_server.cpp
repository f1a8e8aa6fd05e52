/*
 * Gives one develop run a set of settings of its own: the constructor clones the stream and the
 * layers, and a new process data joins them. A data read tries the defaults for forwarded ids,
 * then the values of the run, and at last the computed properties over the layers. The other
 * accessors put a combined recipe over the same layers for the length of one call, so all of them
 * see what an earlier write left there. The two point conversions read lens and rotation settings
 * through the server itself.
 */
#include "run/property_server.h"

#include <cstring>

#include "core/file_stream.h"
#include "core/property_helpers.h"
#include "run/computed_properties.h"
#include "run/geometry/lens_map.h"
#include "run/geometry/output_geometry.h"

namespace {

// An absent layer stays null. The result needs a reference of its own, as the clone gives up its
// one on return.
zel::ZelRef<CZelPropertyContainer> CloneLayer(const CZelPropertyContainer* layer) {
  if (!layer) return nullptr;
  auto copy = layer->Clone();
  auto* container = zel::As<CZelPropertyContainer>(copy.get());
  if (!container) throw CZelException(kZelError_OutOfMemory);
  return zel::ZelRef<CZelPropertyContainer>::Retain(container);
}

// The size has to match exactly, so a larger buffer is refused as well: freeScale is a double and
// takes 8 bytes, not 4.
template <class T>
ZelError AnswerRunValue(const T& value, uint32_t size, void* data) {
  if (!data) return kZelError_NullOutput;
  if (size != sizeof value) return kZelError_SizeMismatch;
  std::memcpy(data, &value, sizeof value);
  return kZelError_None;
}

}  // namespace

CZelPropertyServer::CZelPropertyServer(const Source& source, const zel::RunValues& values)
    : ICZelPropertyContainer(kZelObjectType_PropertyServer), values_(values) {
  // Without one of the two the server is marked invalid and stays without layers and process data,
  // so processData() answers null.
  if (!source.stream || !source.parse) {
    Invalidate();
    return;
  }
  auto stream = source.stream->Clone();
  if (auto* cloned = zel::As<CZelStream>(stream.get())) {
    stream_ = zel::ZelRef<CZelStream>::Retain(cloned);
  } else {
    Invalidate();
    return;
  }
  memory_ = CloneLayer(source.memory);
  file_ = CloneLayer(source.file);
  atCapture_ = CloneLayer(source.atCapture);
  defaults_ = CloneLayer(source.defaults);
  parse_ = CloneLayer(source.parse);
  // Comes last and starts without tables; only the lens data is handed in.
  process_ = zel::MakeZel<CZelProcessData>(source.lensData);
}

zel::ZelRef<CZelObject> CZelPropertyServer::Clone() const {
  // The copy gets a new process data without lens data, and neither attached object, image array
  // nor small image. An invalid server has no stream to pass on, so its clone is invalid too.
  return zel::MakeZel<CZelPropertyServer>(
      Source{stream_.get(), memory_.get(), file_.get(), atCapture_.get(), defaults_.get(), parse_.get(), nullptr},
      values);
}

void CZelPropertyServer::SetAttachedObject(const CZelObject* object) {
  attached_ = object ? object->Clone() : zel::ZelRef<CZelObject>();
}

ZelError CZelPropertyServer::GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) {
  // The flag is taken off first, as the defaults know the plain id. Without defaults the plain id
  // goes on below, as if it had come without the flag.
  if (id & kZelPropertyIDForwardFlag) {
    id &= ~kZelPropertyIDForwardFlag;
    if (defaults_) return defaults_->GetPropertyData(id, index, size, data);
  }
  switch (id) {
    case kZelPropertyRunThreadPriority:
      // A request of another size goes on to the computed properties, where the other run values
      // answer with a size mismatch.
      if (size != sizeof values.threadPriority) break;
      return AnswerRunValue(values.threadPriority, size, data);
    case kZelPropertyRunProcessRatio:
      return AnswerRunValue<uint32_t>(values.ratio, size, data);
    case kZelPropertyRunFreeScale:
      return AnswerRunValue(values.freeScale, size, data);
    case kZelPropertyRunDevelopQuality:
      return AnswerRunValue(values.developQuality, size, data);
    case kZelPropertyRunHDRSubMode:
      return AnswerRunValue(values.hdrSubMode, size, data);
    case kZelPropertyColorDataTable:
      return AnswerRunValue(uint32_t{0}, size, data);  // for reference pictures, which are not made
    case kZelPropertyImageFilePath: {
      // Only a stream that reads from a file has a path.
      const auto* file = zel::As<CZelFileStream>(stream_.get());
      return file ? ZelGetPathPropertyData(&file->GetPath(), size, data) : kZelError_NotSupported;
    }
    case kZelPropertyRunRestorationProfile:
    case kZelPropertyRunRestorationProfileRadius:
      if (process_) return process_->GetPropertyData(id, 0, size, data);
      break;
    default:
      break;
  }
  return ZelGetComputedPropertyData(layers(), id, static_cast<int32_t>(index), size, data);
}

ZelError CZelPropertyServer::SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) {
  return ZelLayersSetPropertyData(layers(), id, static_cast<int32_t>(index), size, data);
}

ZelError CZelPropertyServer::GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) {
  return CZelCombinedRecipe(layers()).GetPropertySize(id, index, valueType, size);
}
ZelError CZelPropertyServer::HasPropertyData(ZelPropertyID id, uint32_t* has) {
  return CZelCombinedRecipe(layers()).HasPropertyData(id, has);
}
ZelError CZelPropertyServer::GetPropertyState(ZelPropertyID id, uint32_t* state) {
  return CZelCombinedRecipe(layers()).GetPropertyState(id, state);
}
ZelError CZelPropertyServer::SetPropertyState(ZelPropertyID id, uint32_t state) {
  return CZelCombinedRecipe(layers()).SetPropertyState(id, state);
}
ZelError CZelPropertyServer::GetPropertyObjectCopy(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) {
  return CZelCombinedRecipe(layers()).GetPropertyObjectCopy(id, index, object);
}
bool CZelPropertyServer::HasValue(ZelPropertyID id) { return CZelCombinedRecipe(layers()).HasValue(id); }
const void* CZelPropertyServer::GetValuePointer(ZelPropertyID id) {
  return CZelCombinedRecipe(layers()).GetValuePointer(id);
}

// Goes by the map with which a develop corrects the lens.
ZelError CZelPropertyServer::ConvertAtCapturePointToRecipePoint(tagZelFPoint point, tagZelFPoint* result) {
  // The lens map counts from the centre: with 6000 x 4000 captured pixels, (3000, 2000) becomes
  // (0, 0). The rotation follows and takes the trimmed size as its target.
  const zel::LensFrame lens(*this);
  const tagZelFPoint corrected =
      lens.FromCaptured({point.x - lens.captured.width / 2.0, point.y - lens.captured.height / 2.0});
  return ZelRotatePointAboutCenter(zel::TotalRotationOf(*this), {}, Require(zel::prop::TrimmedSize), corrected, result);
}
ZelError CZelPropertyServer::ConvertRecipePointToAtCapturePoint(tagZelFPoint point, tagZelFPoint* result) {
  const zel::LensFrame lens(*this);
  tagZelFPoint corrected{};
  // The steps in reverse: the rotation is undone with the negative angle and swapped sizes, then
  // the lens correction, and the half size is added last.
  zel::Check(
      ZelRotatePointAboutCenter(-zel::TotalRotationOf(*this), Require(zel::prop::TrimmedSize), {}, point, &corrected));
  const tagZelFPoint captured = lens.ToCaptured(corrected);
  *result = {captured.x + lens.captured.width / 2.0, captured.y + lens.captured.height / 2.0};
  return kZelError_None;
}
