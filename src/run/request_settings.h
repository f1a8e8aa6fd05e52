// CZelProcessImageInfo, the settings of one request. The host fills it, the image server reads it; what a value means
// is decided where it is read.
#pragma once

#include <array>
#include <optional>

#include "core/object.h"
#include "property/recipe.h"

// The cloud image mode in which a develop ends behind the demosaicing, with a white balance of its own.
inline constexpr uint32_t kZelCloudImage = 0x10001;

class CZelProcessImageInfo : public CZelObject {
 public:
  static constexpr uint32_t kAutomatic = 0xFFFFFFFF;

  CZelProcessImageInfo() : CZelObject(kZelObjectType_ProcessImageInfo) {}

  // Shares the recipe and the auxiliary object.
  zel::ZelRef<CZelObject> Clone() const override;
  // Changes the recipe of this request; 13 without one.
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;

  // Starts again with an empty recipe and takes over the given one, if any. A refused recipe changes nothing.
  ZelError ReplaceRecipe(const CZelRecipe* recipe);

  // What a host sets. Absent priorities and qualities mean the usual: priority 4, quality 2.
  struct Values {
    uint32_t threadCount = kAutomatic;
    std::optional<uint32_t> threadPriority;  // 1 to 7
    std::optional<uint32_t> developQuality;
    std::optional<uint32_t> hdrQuality;
    uint32_t previewRatio = 0;
    uint32_t imageMemoryMode = 0;
    uint32_t cloudImageMode = 0;
    uint32_t imageReductionMode = 0;  // 1: first levels are developed at full size and reduced once they are finished
    uint32_t gpuAccelerationMode = 0;
    uint32_t simdPriority = 0;
    std::array<uint32_t, 33> processingRecord{};  // of the sharpening with the second photodiodes; no host sets it
  } values;

  zel::ZelRef<CZelRecipe> recipe;         // stands above the recipe of the picture, for this request only
  zel::ZelRef<CZelObject> attachedInput;  // for kinds of work that need a further object; no host sets it
};
