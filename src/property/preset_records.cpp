/*
 * Moves preset settings between the block kept for a Lookset and the single properties of a
 * recipe. One table ties property ids to places in the block; the functions that copy settings
 * search or walk it, so they agree on what a preset consists of. The level record stands outside
 * the table, because a block holds only its levels and not its points. The last functions keep
 * marks inside the bit depth of such levels.
 */
#include "property/preset_records.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/levels.h"
#include "base/numbers.h"
#include "property/looksets.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Where a preset block holds a setting.
struct BlockField {
  ZelPropertyID id;
  uint32_t offset;
  uint32_t size;
};
// Sizes must stay at 8 or below, since the walks over this table pass a value through one
// uint64_t. The block's own lookset number is left out, so copying settings never changes which
// Lookset a block belongs to.
constexpr BlockField kFields[] = {
    {kZelPropertyLinearTone, offsetof(ZelPresetBlock, linearTone), 4},
    {kZelPropertyLooksetContrast, offsetof(ZelPresetBlock, contrast), 8},
    {kZelPropertyLooksetColor1, offsetof(ZelPresetBlock, color1), 8},
    {kZelPropertyLooksetColor2, offsetof(ZelPresetBlock, color2), 8},
    {kZelPropertyMonochromeToning, offsetof(ZelPresetBlock, toning), 4},
    {kZelPropertyMonochromeFilter, offsetof(ZelPresetBlock, filter), 4},
    {kZelPropertySharpnessStrength, offsetof(ZelPresetBlock, sharpnessStrength), 8},
    {kZelPropertySharpnessFineness, offsetof(ZelPresetBlock, sharpnessFineness), 8},
    {kZelPropertySharpnessThreshold, offsetof(ZelPresetBlock, sharpnessThreshold), 8},
    {kZelPropertyOutputSharpness, offsetof(ZelPresetBlock, outputSharpness), 8},
    {kZelPropertyShadow, offsetof(ZelPresetBlock, shadow), 8},
    {kZelPropertyHighlight, offsetof(ZelPresetBlock, highlight), 8},
};

const BlockField* FindField(ZelPropertyID id) {
  const auto* field = std::find_if(std::begin(kFields), std::end(kFields), [id](auto& f) { return f.id == id; });
  return field == std::end(kFields) ? nullptr : field;
}

// Callers check the size first; this copies field.size bytes unasked. A linear tone that is
// negative as a signed number, such as 0xFFFFFFFF, means that the block has none: data stays
// untouched and the error makes a walk skip the field.
ZelError ReadField(const ZelPresetBlock& block, const BlockField& field, void* data) {
  if (field.id == kZelPropertyLinearTone && static_cast<int32_t>(block.linearTone) < 0) return kZelError_NullPointer;
  std::memcpy(data, reinterpret_cast<const uint8_t*>(&block) + field.offset, field.size);
  return kZelError_None;
}

}  // namespace

ZelLevels12 ZelLevelsOn12Bits(const ZelPresetLevels& levels) {
  ZelLevels12 result;
  const auto& [bitDepth, black, white, middle, low, high] = levels;
  ConvertGainsToFixed12({bitDepth, black, white, middle, low, high}, &result.black, &result.middle, &result.white);
  return result;
}

bool ZelIsSameLevels(const ZelPresetLevels& a, const ZelPresetLevels& b, bool withMiddle) {
  // Rounding comes before comparing: 1199.6 and 1200.4 are both 1200 and count as the same, while
  // 1200.4 and 1200.5 differ.
  const auto same = [](double p, double q) { return std::round(p) == std::round(q); };
  return same(a.black, b.black) && same(a.white, b.white) && (!withMiddle || same(a.middle, b.middle)) &&
         same(a.outputLow, b.outputLow) && same(a.outputHigh, b.outputHigh);
}

bool ZelIsPresetParameterId(ZelPropertyID id) { return id == kZelPropertyLevelRecord || FindField(id); }

ZelError ZelGetPresetBlockField(const ZelPresetBlock& block, ZelPropertyID id, uint32_t size, void* data) {
  if (!data) return kZelError_DataMissing;
  if (id == kZelPropertyLevelRecord) {
    if (size != sizeof(ZelLevelRecord)) return kZelError_SizeMismatch;
    // The caller passes a whole record of 312 bytes, but only the 48 bytes of levels at its start
    // are written. Point count and points keep what the caller had there.
    std::memcpy(data, &block.levels, sizeof block.levels);
    return kZelError_None;
  }
  const BlockField* field = FindField(id);
  // Success does not prove that data was filled: an id without a place in the block leaves it as
  // it was.
  if (!field) return kZelError_None;
  return size == field->size ? ReadField(block, *field, data) : kZelError_SizeMismatch;
}

ZelError ZelSetPresetBlockField(ZelPresetBlock& block, ZelPropertyID id, uint32_t size, const void* data) {
  if (!data) return kZelError_DataMissing;
  if (id == kZelPropertyLevelRecord) {
    if (size != sizeof(ZelLevelRecord)) return kZelError_SizeMismatch;
    std::memcpy(&block.levels, data, sizeof block.levels);
    return kZelError_None;
  }
  const BlockField* field = FindField(id);
  if (!field) return kZelError_None;
  if (size != field->size) return kZelError_SizeMismatch;
  std::memcpy(reinterpret_cast<uint8_t*>(&block) + field->offset, data, size);
  return kZelError_None;
}

void ZelApplyPresetBlockToRecipe(CZelPropertyContainer& recipe, const ZelPresetBlock& block) {
  for (const BlockField& field : kFields) {
    uint64_t value = 0;
    if (ReadField(block, field, &value) == kZelError_None)
      IfHeld(recipe.SetPropertyData(field.id, 0, field.size, &value));
  }
  ZelLevelRecord record{};
  recipe.ReadRecord(prop::LevelRecord, &record);
  const double bitDepth = record.levels.bitDepth;
  record.levels = block.levels;
  // The recipe keeps its own bit depth, with any marks in it, and its points; only the other
  // levels come from the block.
  record.levels.bitDepth = bitDepth;
  recipe.SetIfHeld(prop::LevelRecord, record);
}

// Settings that the recipe cannot deliver keep their value in the block. The answer is true as
// soon as one setting or the levels were copied.
bool ZelStorePresetParametersInBlock(ICZelPropertyContainer& recipe, ZelPresetBlock& block) {
  bool any = false;
  for (const BlockField& field : kFields) {
    uint64_t value = 0;
    if (recipe.GetPropertyData(field.id, 0, field.size, &value) != kZelError_None) continue;
    std::memcpy(reinterpret_cast<uint8_t*>(&block) + field.offset, &value, field.size);
    any = true;
  }
  ZelLevelRecord record{};
  if (recipe.ReadRecord(prop::LevelRecord, &record)) {
    // Unlike the way into the recipe, the bit depth comes along here.
    block.levels = record.levels;
    any = true;
  }
  return any;
}

std::vector<uint32_t> ZelPresetTargetList(uint32_t lookset) {
  // The given Lookset comes first and can occur again in the fixed list: kLooksetStandard gives 14
  // entries, two of them the same. Writers must bear writing one twice.
  std::vector<uint32_t> targets{lookset};
  if (ZelGetSettingsPerLookset() == 0)
    targets.insert(targets.end(), {kLooksetAsShot, kLookset135, kLooksetStandard, kLooksetPortrait, kLooksetLandscape,
                                   kLooksetFine, kLooksetNeutral, kLooksetExact, kLooksetMonochrome, kLooksetUser1,
                                   kLooksetUser2, kLooksetUser3, kLooksetCustom});
  return targets;
}

double ZelSetBitDepthFlag(double bitDepth, uint32_t flag) {
  const uint32_t bits = ToInt<uint32_t>(bitDepth);
  // A plain 12 or 14 gives way to the mark, other depths are kept beside it: 14 with 0x10000000
  // becomes 0x10000000, 16 becomes 0x10000010.
  return (bits == 12 || bits == 14 ? 0 : bits) | flag;
}

bool ZelHasBitDepthFlag(double bitDepth, uint32_t flag) { return (ToInt<uint32_t>(bitDepth) & flag) == flag; }

double ZelClearBitDepthFlag(double bitDepth, uint32_t flag) {
  if (!ZelHasBitDepthFlag(bitDepth, flag)) return bitDepth;
  const uint32_t bits = ToInt<uint32_t>(bitDepth) & ~flag;
  // Nothing left means that the depth gave way when the mark was set, so 14 is put back, also
  // where it was 12.
  return bits == 0 ? 14.0 : bits;
}
