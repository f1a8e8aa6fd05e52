// Presets that hosts bring along: a file with a Lookset of its own, or a colour profile for the one in use.
#include <array>

#include "colour/profiles/profile.h"
#include "core/file_stream.h"
#include "imageserver/image_server.h"
#include "property/custom_preset.h"
#include "property/looksets.h"
#include "run/tables/colour_tables.h"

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
// SetLooksetFile copies the file's bytes straight over this struct, so the eight members of 4
// bytes must keep the stored order and have no padding between them.
static_assert(sizeof(Details) == 32);
constexpr uint32_t kDetailsTag = 0x4000100A;

// Fineness and threshold where the file leaves them to the Lookset that it builds on.
double DefaultFineness(uint32_t baseLookset) {
  return baseLookset == kLooksetNeutral || baseLookset == kLooksetExact ? 2.0 : baseLookset == kLooksetFine ? 1.0 : 4.0;
}

void Apply(const Details& details, uint32_t baseLookset, ZelPresetBlock& block) {
  block.contrast = details.contrast;
  block.sharpnessStrength = block.outputSharpness = details.sharpness;
  block.color1 = details.color1;
  block.color2 = details.color2;
  // A -1 in either one drops both: a file with fineness 3 and threshold -1 on kLooksetFine gets
  // 1.0 for both.
  const bool given = details.fineness != -1 && details.threshold != -1;
  block.sharpnessFineness = given ? details.fineness : DefaultFineness(baseLookset);
  block.sharpnessThreshold = given ? details.threshold : DefaultFineness(baseLookset);
}

ZelError Store(CZelRecipe& memory, ZelPropertyID id, ByteView bytes) {
  return memory.SetPropertyData(id, 0, static_cast<uint32_t>(bytes.size()), bytes.data());
}

}  // namespace

ZelError CZelImageServer::SetLooksetFile(const CZelPath& path) {
  return Guarded([&] {
    const LockScope scope(*lock);
    const auto preset = MakeZel<CZelCustomLKData>();
    Check(preset->SetSource(*ZelNewFileForReading(path.view())));
    Check(preset->ReadCustomPresetFile());
    if (!memory) return kZelError_PartMissing;
    Check(memory->SetPropertyData(kZelPropertyCustomLookset, 0, 0, preset.get()));
    if (preset->name) Check(Store(*memory, kZelPropertyCustomLooksetName, *preset->name));
    // The tone block begins with the number of the Lookset it builds on. It is stored before the
    // view below is asked for it.
    if (preset->toneBlock && preset->toneBlock->size() >= sizeof(uint32_t))
      Check(Store(*memory, prop::CustomLooksetBaseID, {preset->toneBlock->data(), sizeof(uint32_t)}));

    CZelCombinedRecipe view(layersWithoutProcess());
    ZelPresetBlock block{};
    block.lookset = 0xFFFFFFFF;
    block.levels = kZelDefaultPresetLevels;
    // The mark tells CompleteCustomPreset that these levels only fill the place, so that it takes
    // those of the photo.
    block.levels.bitDepth = ZelSetBitDepthFlag(block.levels.bitDepth, kZelLevelsToReplace);
    if (status.parsed) {
      // A custom block that the photo already has replaces the start values above, the mark
      // included.
      ReadRecord(view, prop::PresetBlockCustom, &block);
    } else {
      memory->SetModified(true);  // the levels come from the file
    }
    const ByteView stored = preset->GetBlock(kDetailsTag);
    // With a shorter block, or none, the preset keeps the values it has by now.
    if (stored.size() >= sizeof(Details)) {
      Details details;
      std::memcpy(&details, stored.data(), sizeof details);
      // Without a base, 0xFFFFFFFF falls to the last case of DefaultFineness, which is 4.0.
      Apply(details, view.GetOr(prop::CustomLooksetBaseID, 0xFFFFFFFF), block);
    }
    const ZelError error = memory->Set(prop::PresetBlockCustom, block);
    // Also needed when the block could not be set, as the Lookset itself has already changed.
    if (process) process->ClearCustomLooksetCaches();
    return error;
  });
}

ZelError CZelImageServer::SetLooksetUserProfile(CZelProfile* profile) {
  return Guarded([&] {
    const LockScope scope(*lock);
    // Goes down first, so that a null profile, one of the wrong kind and a failed preparation all
    // leave the photo without a user profile. Null is thus the way to turn it off.
    status.userProfile = false;
    if (!profile) return kZelError_None;
    if (profile->kind == CZelProfile::Kind::Grid17) return kZelError_NotSupported;
    // The process gets a copy, so the host may go on changing or release its own profile.
    const auto copy = profile->Clone();
    if (process) {
      CZelCombinedRecipe view(layersWithoutProcess());
      const ZelError error =
          PrepareCustomLookset(*process, view, ZelRef<CZelProfile>::Retain(As<CZelProfile>(copy.get())));
      if (error != kZelError_None) return error;
    }
    status.userProfile = true;
    return kZelError_None;
  });
}
