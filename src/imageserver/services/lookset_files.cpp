// Presets that hosts bring along: a file with a Lookset of its own, or a colour profile for the one in use. And the
// Looksets and white balances that a photo offers beyond the usual ones.
#include "colour/profiles/profile.h"
#include "core/clone.h"
#include "core/file_stream.h"
#include "core/stored_text.h"
#include "imageserver/open/refresh.h"
#include "imageserver/services/services.h"
#include "imageserver/state/layer_values.h"
#include "property/custom_preset.h"
#include "property/looksets.h"

using namespace zel;

namespace {

// The detail settings of a preset file, in the order in which it stores them.
struct Details {
  int32_t contrast;
  uint32_t sharpness;
  int32_t color2, color1;
  int32_t unused[2];
  int32_t fineness, threshold;
};
static_assert(sizeof(Details) == 32);
constexpr uint32_t kDetailsTag = 0x4000100A;

// The fineness, and also the threshold, of a file that leaves them to the Lookset on which it builds.
double FinenessOfBase(uint32_t baseLookset) {
  return baseLookset == kLooksetNeutral || baseLookset == kLooksetExact ? 2.0 : baseLookset == kLooksetFine ? 1.0 : 4.0;
}

bool ApplyDetails(const CZelCustomLKData& preset, ZelPresetBlock& block) {
  const ByteView stored = preset.GetBlock(kDetailsTag);
  if (stored.size() < sizeof(Details)) return false;
  Details details;
  std::memcpy(&details, stored.data(), sizeof details);
  block.contrast = details.contrast;
  block.sharpnessStrength = block.outputSharpness = details.sharpness;
  block.color1 = details.color1;
  block.color2 = details.color2;
  const bool given = details.fineness != -1 && details.threshold != -1;  // -1: left to the base Lookset
  block.sharpnessFineness = given ? details.fineness : FinenessOfBase(preset.BaseLookset());
  block.sharpnessThreshold = given ? details.threshold : FinenessOfBase(preset.BaseLookset());
  return true;
}

// Sets back to the shot what still is as the last preset file had it. What the user has changed since stays.
void TakeBackDetails(const CZelCustomLKData& last, const ZelPresetBlock& captured, ZelPresetBlock& block) {
  ZelPresetBlock brought{};
  if (!ApplyDetails(last, brought)) return;
  for (const auto field :
       {&ZelPresetBlock::contrast, &ZelPresetBlock::color1, &ZelPresetBlock::color2, &ZelPresetBlock::sharpnessStrength,
        &ZelPresetBlock::sharpnessFineness, &ZelPresetBlock::sharpnessThreshold, &ZelPresetBlock::outputSharpness})
    if (block.*field == brought.*field) block.*field = captured.*field;
}

}  // namespace

ZelError zel::SetLooksetFile(PhotoState& photo, const CZelPath& path) {
  const ChangeScope scope(photo);
  const auto preset = MakeZel<CZelCustomLKData>();
  Check(preset->SetSource(*ZelNewFileForReading(path.view())));
  Check(preset->ReadCustomPresetFile());

  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const auto last = ZelRef<CZelCustomLKData>::Retain(view.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset));
  Check(photo.memory->SetPropertyData(kZelPropertyCustomLookset, 0, 0, preset.get()));
  if (preset->name)
    Check(photo.memory->SetPropertyData(kZelPropertyCustomLooksetName, 0, static_cast<uint32_t>(preset->name->size()),
                                        preset->name->data()));
  Check(photo.memory->Set(prop::CustomLooksetBaseID, preset->BaseLookset()));

  // A preset file has no levels. Marked ones stand in for those of the photo until a refresh has read it.
  ZelPresetBlock block{};
  block.lookset = kNoLookset;
  block.levels = kZelDefaultPresetLevels;
  block.levels.bitDepth = ZelSetBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
  if (photo.status.parsed) {
    view.ReadRecord(prop::PresetBlockCustom, &block);
  } else {
    photo.memory->SetModified(true);  // so that the refresh looks at it
  }
  const bool bringsDetails = ApplyDetails(*preset, block);
  ZelPresetBlock captured;  // in place of the details of the last file, where the new one brings none
  if (!bringsDetails && last && photo.status.parsed && photo.atCapture->ReadRecord(prop::PresetBlockCustom, &captured))
    TakeBackDetails(*last, captured, block);
  const ZelError error = photo.memory->Set(prop::PresetBlockCustom, block);
  if (auto* tables = ProcessDataToChange(photo)) tables->ClearCustomLooksetCaches();
  return error;
}

ZelError zel::SetLooksetUserProfile(PhotoState& photo, CZelProfile* profile) {
  const LockScope scope(*photo.lock);
  photo.looksetProfile = nullptr;  // also when the new one is refused
  if (!profile) return kZelError_None;
  if (profile->kind == CZelProfile::Kind::Grid17) return kZelError_NotSupported;  // hosts know it so
  photo.looksetProfile = CloneOf(*profile);
  return kZelError_None;
}

ZelError zel::GetAdditionalLooksetArray(PhotoState& photo, CZelWCHARArray& names, CZelNumberArray& ids) {
  const ReadyScope scope(photo);
  names.Clear();
  ids.Clear();
  const auto add = [&](std::u16string name, uint32_t id) {  // the name is empty for those that ZelLookset names
    names.Append(std::move(name));
    ids.Append(id);
  };
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  const bool hdr = view.GetOr(prop::HDRMode, 0) != 0;
  if (!hdr && view.GetOr(prop::OffersLookset135, 0) == 1) add({}, kLookset135);
  if (view.GetOr(prop::OffersFineLookset, 0) == 1) add({}, kLooksetFine);
  if (hdr) return kZelError_None;  // that mode has no others

  const uint32_t recorded = photo.parse->GetOr(prop::AsShotLooksetID, 0);
  if (const auto name = ReadBytes(view, kZelPropertyUserLooksetName); IsUserLookset(recorded) && !name.empty())
    add(WidenStoredText({reinterpret_cast<const char*>(name.data()), name.size()}), recorded);
  CZelString custom;
  if (auto* preset = view.GetObject<CZelCustomLKData>(kZelPropertyCustomLookset);
      preset && preset->GetName(&custom) == kZelError_None)
    add(std::u16string(custom.view()), kLooksetCustom);
  return kZelError_None;
}

ZelError zel::GetAdditionalWhiteBalanceArray(PhotoState& photo, CZelWCHARArray& names, CZelNumberArray& ids) {
  const ReadyScope scope(photo);
  names.Clear();
  ids.Clear();
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  if (view.GetOr(prop::OffersWhiteBalance23, 0) == 1) {
    names.Append({});
    ids.Append(kZelWhiteBalance_SecondAuto);
  }
  return kZelError_None;
}
