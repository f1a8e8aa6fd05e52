// How recipes store what a preset (Lookset) consists of: one block for each Lookset, and the level record of the preset
// in use. Stored records can be shorter than these; what is missing is 0 (ReadRecord).
#pragma once

#include <cstddef>
#include <vector>

#include "property/looksets.h"
#include "property/property_container.h"

struct ZelPresetLevels {
  double bitDepth, black, white, middle, outputLow, outputHigh;
};

// What is sharpened, and by which settings: the finished picture by its output sharpness, or RAW data by strength,
// fineness and threshold. Stored as kZelPropertySharpnessMode.
enum ZelSharpnessMode : uint32_t { kSharpenPicture = 0, kSharpenRawData = 1 };

struct ZelPresetBlock {
  uint32_t lookset;
  uint32_t linearTone;
  uint32_t toning;
  uint32_t filter;
  double contrast;
  double color1;
  double color2;
  double sharpnessStrength;
  double sharpnessFineness;
  double sharpnessThreshold;
  double outputSharpness;
  double shadow;
  double highlight;
  ZelPresetLevels levels;
};
static_assert(sizeof(ZelPresetBlock) == 136 && offsetof(ZelPresetBlock, contrast) == 16 &&
              offsetof(ZelPresetBlock, outputSharpness) == 64 && offsetof(ZelPresetBlock, levels) == 88);

struct ZelLevelRecord {
  struct Point {
    double x, y;
  };
  ZelPresetLevels levels;
  double pointCount;
  Point points[16];
};
static_assert(sizeof(ZelLevelRecord) == 312 && offsetof(ZelLevelRecord, points) == 56);

namespace zel::prop {
inline constexpr auto LevelRecord = RecordProperty<ZelLevelRecord, kZelPropertyLevelRecord>();
inline constexpr auto ModelLevelRecord = RecordProperty<ZelLevelRecord, kZelPropertyModelLevelRecord>();
inline constexpr auto RunLevelRecord = RecordProperty<ZelLevelRecord, kZelPropertyRunLevelRecord>();
inline constexpr auto PresetBlockAsShot = RecordProperty<ZelPresetBlock, kZelPropertyPresetBlockAsShot>();
inline constexpr auto PresetBlockCustom = RecordProperty<ZelPresetBlock, kZelPropertyPresetBlockCustom>();
}  // namespace zel::prop

inline constexpr ZelPresetLevels kZelDefaultPresetLevels{14.0, 0.0, 16383.0, 1200.0, 0.0, 16383.0};

struct ZelLevels12 {
  uint32_t black = 0, middle = 0, white = 0;
};
ZelLevels12 ZelLevelsOn12Bits(const ZelPresetLevels& levels);

// Levels count as whole numbers, and their bit depth not at all.
bool ZelIsSameLevels(const ZelPresetLevels& a, const ZelPresetLevels& b, bool withMiddle = true);

// Settings that belong to a Lookset instead of the photo.
bool ZelIsPresetParameterId(ZelPropertyID id);
// One setting out of a block or into it, in the size that a container has for it: 100 for another size, 13 without
// data. Of the level record a block holds the levels only; other ids change nothing.
ZelError ZelGetPresetBlockField(const ZelPresetBlock& block, ZelPropertyID id, uint32_t size, void* data);
ZelError ZelSetPresetBlockField(ZelPresetBlock& block, ZelPropertyID id, uint32_t size, const void* data);
// The block's settings become those in use, and the other way round.
void ZelApplyPresetBlockToRecipe(CZelPropertyContainer& recipe, const ZelPresetBlock& block);
bool ZelStorePresetParametersInBlock(ICZelPropertyContainer& recipe, ZelPresetBlock& block);
// The Looksets that a preset setting is written to: this one, and all others unless settings are kept per Lookset.
std::vector<uint32_t> ZelPresetTargetList(uint32_t lookset);

// Marks in the bit depth of a level record: what has to be done with a pasted record.
inline constexpr uint32_t kZelLevelsOfOtherPhoto = 0x20000000;
inline constexpr uint32_t kZelLevelsToReplace = 0x10000000;
double ZelSetBitDepthFlag(double bitDepth, uint32_t flag);
double ZelClearBitDepthFlag(double bitDepth, uint32_t flag);
bool ZelHasBitDepthFlag(double bitDepth, uint32_t flag);

// A preset setting that was written before the file was read, for one Lookset.
struct ZelEarlyPresetValue {
  int32_t lookset;
  ZelPropertyID id;
  std::vector<uint8_t> bytes;
};
