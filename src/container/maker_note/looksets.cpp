// Which Lookset a shot was taken with, and what the maker note tells about Looksets that the user made.
#include <algorithm>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "colour/white_balance/white_balance_record.h"
#include "container/maker_note/preset_curves.h"
#include "container/maker_note/preset_records.h"
#include "container/maker_note/shot_values.h"
#include "container/maker_note/steps.h"
#include "container/maker_note/store_words.h"
#include "property/looksets.h"

namespace zel {
namespace {

// Stored as the base when the recorded one is not acceptable, and handed to the preset decoders
// for a slot or style that is not known.
constexpr uint32_t kNone = 0xFFFFFFFF;

// Ids come in families of sixteen.
constexpr bool IsUserSlot(uint16_t lookset) { return (lookset & 0xFFF0) == 0x20; }
constexpr bool IsNestedSlot(uint16_t lookset) { return (lookset & 0xFFF0) == 0x40; }
// Of the sixteen ids of the family, these three have names and grids of their own in the preset
// blocks.
constexpr bool IsKnownNestedSlot(uint32_t lookset) { return lookset >= 0x41 && lookset <= 0x43; }

// The lookset in use refers to the shot, and the shot in turn is said to have the standard one.
void StoreStandardAsShot(MakerNote& note) {
  StoreAsShotLookset(note, kLooksetStandard);
  Store(note.data, prop::LooksetID, kLooksetAsShot);
}

// The word of three that belongs to the user slot of the shot.
uint32_t SlotWord(const MakerNote& note, uint16_t tag) {
  const ByteView words = note.Tag(tag);
  // Slot 0x22 takes the second word, at byte 2. Callers make sure that there are three words,
  // since the read itself is not tested. Shots outside the three user slots give 0xFFFF, which
  // then goes through the tests of the caller.
  if (note.looksetID < 0x21 || note.looksetID > 0x23) return 0xFFFF;
  return words.Get<uint16_t>(2 * (note.looksetID - 0x21));
}

// Blocks of the first version list the user slots; later ones have the one of the shot.
void FollowUserSlot(MakerNote& note, ByteView block, uint32_t version) {
  if (version != kFirstPresetBlock) {
    note.looksetID = block.Get<uint16_t>(8);
    return;
  }
  // Three entries of 12 bytes start at 8, 20 and 32. Each has its own size first, the id of a user
  // slot at +4 and the id to follow at +8. A size other than 12 ends the search, and without a
  // match the id of the shot stays.
  for (size_t entry = 8; entry < 8 + 3 * 12; entry += 12) {
    if (block.GetOr<uint32_t>(entry, 0) != 12) return;
    const auto slot = block.TryGet<uint16_t>(entry + 8);
    // The later field is fetched first: if it is inside the block, so is the one at +4.
    if (slot && block.Get<uint16_t>(entry + 4) == note.looksetID) {
      note.looksetID = *slot;
      return;
    }
  }
}

using PresetDecoder = std::optional<PresetGrids> (*)(ByteView, uint32_t, uint32_t, uint32_t, const PresetScrambling&);

void TakePresetGrids(MakerNote& note, ByteView block, PresetDecoder decode) {
  const uint32_t slot = IsKnownNestedSlot(note.looksetID) ? note.looksetID : kNone;
  // Stored by TakeNestedLooksetBase, which therefore has to run before the preset blocks are
  // taken.
  const uint32_t style = note.data.GetOr(prop::NestedLooksetBaseID, kNone);
  const auto grids = decode(block, slot, style, note.modelID, {});
  // When the grids cannot be decoded, the shot counts as taken with the standard lookset, and no
  // grid is stored.
  if (!grids) {
    StoreAsShotLookset(note, kLooksetStandard);
    return;
  }
  const auto store = [&](ZelPropertyID id, const MakerNoteLooksetGrid& grid) {
    StoreBytes(note.data, id, grid.data(), grid.size() * sizeof grid[0]);
  };
  store(kZelPropertyUserLooksetGridSRGB, grids->sRGB);
  store(kZelPropertyUserLooksetGridOther, grids->other);
}

constexpr bool TellsUserSlot(uint32_t version) {
  return version == kFirstPresetBlock || (version >= 0x20000000 && version <= 0x2000000E && version != 0x20000002);
}

void TakeUserPreset(MakerNote& note, ByteView block) {
  const uint32_t version = block.Get<uint32_t>(4);
  // A user slot may lead to a nested one, such as 0x21 to 0x41. That is why the nested test comes
  // after this step and looks at the id again.
  if (IsUserSlot(note.looksetID)) {
    if (!TellsUserSlot(version)) return;
    FollowUserSlot(note, block, version);
  }
  if (!IsNestedSlot(note.looksetID)) return;
  constexpr size_t kNames = 56, kSlotBytes = 6672, kNameBytes = 32;
  // Names lie one slot apart, so that of 0x42 is at 56 + 6672 = 6728. A block that ends before the
  // name still has its grids tried.
  if (version == kFirstPresetBlock && IsKnownNestedSlot(note.looksetID))
    if (const size_t name = kNames + kSlotBytes * (note.looksetID - 0x41); block.Holds(name, kNameBytes))
      StoreBytes(note.data, kZelPropertyUserLooksetName, block.Part(name, kNameBytes));
  TakePresetGrids(note, block, DecodeMakerNotePresets);
}

}  // namespace

void StoreAsShotLookset(MakerNote& note, uint32_t lookset) {
  Store(note.data, prop::AsShotLooksetID, lookset);
  Store(note.data, prop::RecordedLooksetID, lookset);
}

// Needs the user slot as the camera recorded it, so it has to run before TakePresetBlock, which
// may replace note.looksetID by the slot it leads to.
void TakeUserLooksetBase(MakerNote& note) {
  if (note.Tag(0x4008).size() / 2 != 3) return;
  const uint32_t base = SlotWord(note, 0x4008);
  // A user slot may build on a nested slot or a built-in lookset.
  Store(note.data, prop::UserLooksetBaseID, IsKnownNestedSlot(base) || IsBuiltInLookset(base) ? base : kNone);
}

void TakeNestedLooksetBase(MakerNote& note) {
  if (note.Tag(0x4009).size() / 2 != 3) return;
  const uint32_t base = SlotWord(note, 0x4009);
  // Unlike the base of a user slot, this one must be built in, so nested slots do not build on
  // each other.
  Store(note.data, prop::NestedLooksetBaseID, IsBuiltInLookset(base) ? base : kNone);
}

void TakePresetBlock(MakerNote& note) {
  const ByteView block = note.Tag(0x4005);
  if (block.empty()) {
    // Movie frames without a block keep what is stored already.
    if (note.setter.kind != kZelFileKind_RAWMovie) StoreStandardAsShot(note);
  } else if (block.Holds(0, 12)) {
    TakeUserPreset(note, block);
    TakePresetCurves(note, block);
  }
  // Comes after the block, which may have changed the id.
  if (note.modelIndex > 91 && note.looksetID == 0xFFFF) StoreStandardAsShot(note);
}

void TakeLargePresetBlock(MakerNote& note) {
  const ByteView block = note.Tag(0x404C);
  if (!ZelIsGen100GroupModel(note.modelKey) || !block.Holds(0, 12)) return;
  // The id is replaced for two versions only; with others a user slot stays, and no grids are
  // taken for it.
  const uint32_t version = block.Get<uint32_t>(4);
  if (IsUserSlot(note.looksetID) && (version == 0x2000000D || version == 0x2000000E))
    note.looksetID = block.Get<uint16_t>(8);
  if (IsNestedSlot(note.looksetID)) TakePresetGrids(note, block, DecodeLargeMakerNotePresets);
  // Does not depend on the slot: any block that reaches this place gives the override.
  if (const auto lookset = block.TryGet<int16_t>(0x13440)) Store(note.data, prop::AsShotLooksetOverride, *lookset);
}

void TakeMovieLooksetDetails(MakerNote& note) {
  if (note.setter.kind != kZelFileKind_RAWMovie) return;
  CZelPropertyContainer& data = note.data;
  double strength = 0, fineness = 0, threshold = 0;
  // Reads the as-shot lookset, so the preset block has to be taken first. Combined shots always
  // use the defaults of the standard one.
  const uint32_t lookset = note.combinedShot ? kLooksetStandard : data.GetOr(prop::AsShotLooksetID, kLooksetStandard);
  ZelGetLooksetDefaultDetailParams(note.modelID, lookset, 0, &strength, &fineness, &threshold);
  Store(data, prop::SharpnessFineness, fineness);
  Store(data, prop::SharpnessThreshold, threshold);
  // Other movies end here with fineness and threshold replaced but their strength kept. For
  // combined shots the remaining settings are put to fixed values as well, so that those of a
  // single frame do not apply.
  if (!note.combinedShot) return;

  data.ResetIfHeld(prop::AsShotAutoBrightnessOn);
  data.ResetIfHeld(prop::AutoBrightness);
  Store(data, prop::RecordedHighlightRangeMode, 1);
  Store(data, prop::HighlightRangeMode, 2);
  StoreAsShotLookset(note, kLooksetStandard);
  Store(data, prop::LooksetContrast, 0);
  Store(data, prop::LooksetColor1, 0);
  Store(data, prop::LooksetColor2, 0);
  Store(data, prop::SharpnessStrength, strength);
  Store(data, prop::AsShotMonochromeFilter, 0);
  Store(data, prop::AsShotMonochromeToning, 0);
}

void TakeWhiteLevelBias(MakerNote& note) {
  CZelPropertyContainer& data = note.data;
  if (note.modelIndex > 99 && data.GetOr(prop::IsHDRShot, 0) == 1) {
    // For index 100 the stored bias is lowered in place, so a second run would lower it again: 0.5
    // becomes 0.347. Later models start from note.hdrBias, where 0.5 gives 0.137. Results below 0
    // become 0.
    const double bias = note.modelIndex == 100 ? data.GetOr(prop::WhiteLevelBias, 0) - 0.153 : note.hdrBias - 0.363;
    Store(data, prop::WhiteLevelBias, std::max(bias, 0.0));
  }
  const bool fromGain = note.modelID == 0x804 || note.modelID == 0x808 || note.modelID == 0x811;
  if (!fromGain || data.GetOr(prop::IsMultiFrameRaw, 0) == 0) return;
  constexpr ZelWbRecord kNoRecord = {};
  const auto* stored = static_cast<const ZelWbRecord*>(data.GetValuePointer(kZelPropertyWhiteBalanceRecord));
  // Without a stored white balance record the calculation goes on with one that is all zeros.
  const ZelWbRecord& record = stored ? *stored : kNoRecord;
  const double contrast = data.GetOr(prop::LooksetContrast, 0);
  // Uses contrast, highlight range and brightness settings that TakeMovieLooksetDetails may
  // rewrite, so it belongs after that step. The result counts in ten-thousandths, 3000 being a
  // bias of 0.3, and it replaces a bias stored above.
  const int32_t stops = GainToExposureStops(data.GetOr(prop::RecordedHighlightRangeMode, 0),
                                            static_cast<int16_t>(contrast), data.GetOr(prop::AsShotAutoBrightnessOn, 0),
                                            note.Word(kCurveTail), record.sets[0], record.words972[0]);
  Store(data, prop::WhiteLevelBias, stops / 10000.0);
}

}  // namespace zel
