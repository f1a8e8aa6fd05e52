// The neutral camera-model plug-in: it lets every known RAW camera open, and knows nothing special about any of them.
#include <algorithm>
#include <array>
#include <cstring>

#include "ZelCore.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "plugin_api/model_plugin.h"
#include "plugins/cameramodel/develop_blocks.h"

using namespace zel;

namespace {

constexpr uint32_t kRawModel = 1;
constexpr uint32_t kUnknownProperty = 7;

// A block of lens data without lenses: its own size, big-endian, at offset 4, and nothing behind it.
constexpr std::array<uint8_t, 48> kLensData{0, 0, 0, 0, 0, 48};

ZelMLGetProperty getProperty = nullptr;
ZelMLSetProperty setProperty = nullptr;

// The listed models, ended by 0.
struct Models {
  std::array<uint32_t, 128> ids{};
  uint32_t count = 0;
  Models() {
    for (uint32_t index = 1; index < ids.size(); ++index)
      if (const uint32_t id = GetModelIdFromIndex(index); id && !zel::WritesORW(id)) ids[count++] = id;
  }
};

const Models& AllModels() {
  static const Models models;
  return models;
}

template <class T>
T ValueOr(ZelMLContainer* source, uint32_t id, T otherwise) {
  T value = otherwise;
  return getProperty && getProperty(source, id, 0, sizeof value, &value) == 0 ? value : otherwise;
}

Shot ShotOf(ZelMLContainer* source) {
  Shot shot;
  shot.modelId = ValueOr(source, kZelPropertyModelID, shot.modelId);
  shot.iso = ValueOr(source, kZelPropertyISOSpeed, shot.iso);
  shot.smallRaw = ValueOr(source, kZelPropertyIsSmallRaw, 0u) != 0;
  shot.linearTone = ValueOr(source, kZelPropertyLinearTone, 0u) == 1;
  shot.hdr = ValueOr(source, kZelPropertyHDRMode, 0u) != 0;
  shot.sharpness = ValueOr(source, kZelPropertySharpnessStrength, shot.sharpness);
  shot.fineness = ValueOr(source, kZelPropertySharpnessFineness, shot.fineness);
  shot.threshold = ValueOr(source, kZelPropertySharpnessThreshold, shot.threshold);
  shot.white = ValueOr(source, kZelPropertyWhiteLevel, shot.white);
  shot.clip = ValueOr(source, kZelPropertyClipLevel, shot.clip);
  if (shot.smallRaw) {  // the camera has taken the black level off
    shot.white = ValueOr(source, kZelPropertySmallRawWhiteLevel, shot.white);
  } else {
    const auto [red, green1, green2, blue] = ValueOr(source, kZelPropertyRawBlackLevels, std::array<int32_t, 4>{});
    shot.black = std::max(green1, green2);
  }
  return shot;
}

}  // namespace

extern "C" {

ZEL_API uint32_t ZelMLGetSupportModelCount(uint32_t* count) {
  *count = AllModels().count;
  return 0;
}

ZEL_API uint32_t ZelMLGetSupportModel(uint32_t index, uint32_t* kind, uint32_t* model) {
  if (index >= AllModels().count) return kUnknownProperty;
  *kind = kRawModel;
  *model = AllModels().ids[index];
  return 0;
}

ZEL_API uint32_t ZelMLGetPriority(int32_t* priority) {
  *priority = 0;
  return 0;
}

ZEL_API uint32_t ZelMLInitialize(ZelMLGetProperty get, ZelMLSetProperty set) {
  getProperty = get;
  setProperty = set;
  return 0;
}

ZEL_API uint32_t ZelMLTerminate() {
  getProperty = nullptr;
  setProperty = nullptr;
  return 0;
}

ZEL_API uint32_t ZelMLGetGlobalPropertySize(uint32_t id, uint32_t, uint32_t* type, uint32_t* size) {
  if (id != kZelPropertyModelCameraParameterData) return kUnknownProperty;
  *type = kZelValueType_Record;
  *size = kLensData.size();
  return 0;
}

ZEL_API uint32_t ZelMLGetGlobalPropertyData(uint32_t id, uint32_t, uint32_t size, void* data) {
  if (id != kZelPropertyModelCameraParameterData) return kUnknownProperty;
  if (size < kLensData.size()) return kZelError_SizeMismatch;
  std::memcpy(data, kLensData.data(), kLensData.size());
  return 0;
}

ZEL_API uint32_t ZelMLCheckDevelopProperty() { return kUnknownProperty; }

ZEL_API uint32_t ZelMLGetDevelopPropertySize(ZelMLContainer*, uint32_t id, uint32_t, uint32_t* type, uint32_t* size) {
  const uint32_t bytes = NeutralDevelopBlockSize(id);
  if (bytes == 0) return kUnknownProperty;
  *type = kZelValueType_Record;
  *size = bytes;
  return 0;
}

ZEL_API uint32_t ZelMLGetDevelopPropertyData(ZelMLContainer* source, uint32_t id, uint32_t, uint32_t size, void* data) {
  const uint32_t bytes = NeutralDevelopBlockSize(id);
  if (bytes == 0) return kUnknownProperty;
  if (size < bytes) return kZelError_SizeMismatch;
  const std::vector<uint8_t> block = NeutralDevelopBlock(id, ShotOf(source));
  std::memcpy(data, block.data(), bytes);
  return 0;
}

ZEL_API uint32_t ZelMLSetDevelopPropertyData(ZelMLContainer*, uint32_t, uint32_t, uint32_t, void*) {
  return kUnknownProperty;
}

// The precision of the RAW samples, for files that do not tell it.
ZEL_API uint32_t ZelMLSetupParseData(ZelMLContainer* parseData) {
  if (!getProperty || !setProperty) return kUnknownProperty;
  uint32_t kind = 0, bits = 0;
  if (getProperty(parseData, kZelPropertyRawBitsPerSample, 0, sizeof bits, &bits) == 0) return 0;
  if (getProperty(parseData, kZelPropertyFileKind, 0, sizeof kind, &kind) != 0) return 0;
  bits = kind == kZelFileKind_TIFFRAW ? 12 : kind == kZelFileKind_OR2 ? 14 : 0;
  return bits ? setProperty(parseData, kZelPropertyRawBitsPerSample, 0, sizeof bits, &bits) : 0;
}

}  // extern "C"
