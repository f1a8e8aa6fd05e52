#include "imageserver/open/read_file.h"

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "container/read_metadata.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/as_shot/captured_raw_settings.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/frame_selection.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/rules/file_rules.h"
#include "lens/lens_records.h"
#include "modules/special_plugin.h"
#include "property/image_area_record.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

uint32_t SystemValue(Property<uint32_t> property, uint32_t unset = 0) {
  const auto system = ZelGetSystemRecipeObject();
  return system ? system->GetOr(property, unset) : unset;
}

class Reader {
 public:
  explicit Reader(PhotoState& photo) : photo_(photo) {}

  ZelError Read(CZelRecipe* frame);

 private:
  ZelError ReadMetadata(CZelRecipe* frame);
  void ReadStoredFrame();
  void ApplyKind(uint32_t kindBefore);
  void MakeModel();
  void AskSpecialPlugin();
  bool IsDevelopable();
  void LearnAboutModel();

  PhotoState& photo_;
};

ZelError Reader::ReadMetadata(CZelRecipe* frame) {
  const ZelError error = ZelReadFileMetadata(photo_.stream.get(), photo_.parse.get(), frame);
  if (error == kZelError_OutOfMemory) return error;
  return error == kZelError_None || error == kZelError_NotSupported ? error : kZelError_FileNotRead;
}

// A photo with several frames opens with the frame that was selected when it was saved, else with the camera's choice.
void Reader::ReadStoredFrame() {
  CZelParseData& parse = *photo_.parse;
  const uint32_t kind = parse.GetOr(prop::FileKind, 0);
  const bool movie = kind == kZelFileKind_RAWMovie;
  if (!parse.HasValue(prop::ParsedFrameIndex)) return;
  if (movie ? SystemValue(prop::SystemLimitedMode) != 0 : parse.GetOr(prop::IsMultiFrameRaw, 0) == 0) return;
  auto stored = MakeZel<CZelRecipe>();
  if (ReadStoredRecipe(photo_, *stored, true) != kZelError_None) stored = MakeZel<CZelRecipe>();
  if (!movie && !stored->HasValue(kZelPropertyFrameSelection))
    if (const auto captured = CapturedFrameSelection(parse)) stored->SetIfHeld(kZelPropertyFrameSelection, *captured);
  const auto frame = OtherFrame(*stored, parse, movie);
  if (!frame) return;
  const ZelError error = ReadMetadata(frame.get());
  if (error != kZelError_None && error != kZelError_NotSupported) throw CZelException(error);
}

void Reader::ApplyKind(uint32_t kindBefore) {
  const uint32_t kind = photo_.parse->GetOr(prop::FileKind, kZelFileKind_Unknown);
  if (kindBefore != kZelFileKind_Unknown && !ZelIsRawFileKind(kindBefore) && ZelIsRawFileKind(kind)) {
    // The name of the file told another kind, so the recipe has no room for the settings of a RAW file yet.
    auto recipe = MakeZel<CZelRecipe>();
    photo_.memory->SetFileKind(kZelFileKind_Unknown);
    Check(recipe->MergeFrom(photo_.memory.get()));
    photo_.memory = recipe;
  } else if (!ZelIsRawFileKind(kind)) {
    photo_.memory->ResetRawOnlyProperties();
  }
  if (photo_.facts.containerKind == photo_.facts.fileKind || photo_.facts.containerKind == kZelFileKind_Unknown)
    photo_.facts.containerKind = kind;
  photo_.facts.fileKind = kind;
  photo_.facts.modelID = photo_.parse->GetOr(prop::ModelID, 0);
  photo_.memory->SetFileKind(kind);
}

void Reader::MakeModel() {
  // Without the legacy engine nobody reads the RAW data of an ORW file, whatever plug-in knows its camera.
  const bool readable = photo_.status.parsed || photo_.facts.fileKind != kZelFileKind_ORW;
  if (!photo_.model && readable)
    photo_.model =
        ZelCreateModelObject(ZelGetModelObjectKind(photo_.facts.fileKind), photo_.facts.modelID, photo_.stream.get());
  if (photo_.model) {
    photo_.parse->SetIfHeld(prop::IsLegacyEngineModel, photo_.usesLegacyEngine());
    return;
  }
  ZelImageAreaRecord thumbnail;
  if (photo_.parse->Get(prop::ThumbnailImageArea, &thumbnail) != kZelError_None) return;
  for (const ZelPropertyID id : {kZelPropertyImageArea, kZelPropertyFullImageArea, kZelPropertyReducedImageArea})
    photo_.parse->SetIfHeld(id, thumbnail);
}

void Reader::AskSpecialPlugin() {
  if (const CZelPath* path = photo_.filePath())
    if (auto fresh = CreateSpecialPluginObject(path->view(), photo_.parse->GetOr(prop::ImageArea, {})))
      photo_.specialPluginObject = std::move(fresh);
  auto* plugin = As<CZelSpecialPluginObject>(photo_.specialPluginObject.get());
  if (!plugin) return;
  // The decoders of other files would not take its mosaic, and their pictures would not fit what it tells.
  const bool takesMosaic = (photo_.facts.fileKind == kZelFileKind_OR2 || photo_.facts.fileKind == kZelFileKind_OR3) &&
                           photo_.parse->GetOr(prop::IsSmallRaw, 0) == 0;
  if (const auto info = takesMosaic ? plugin->GetMainImageInfo() : std::nullopt) {
    Check(photo_.parse->Set(prop::ImageArea, info->area));
    Check(photo_.parse->Set(prop::ColorFilterPattern, info->pattern));
  }
  ZelLensEntry lens{};
  if (ReadRecord(*photo_.parse, prop::LensEntry, &lens) && plugin->GetLensInfo(lens))
    Check(WriteRecord(*photo_.parse, prop::LensEntry, lens));
}

bool Reader::IsDevelopable() {
  return photo_.model && !photo_.status.developSwitchedOff && photo_.parse->GetOr(prop::DevelopForbidden, 0) == 0 &&
         photo_.parse->GetOr(prop::IsMonochromeFrame, 0) == 0;
}

void Reader::LearnAboutModel() {
  CZelParseData& parse = *photo_.parse;
  const auto flag = [&parse](Property<uint32_t> property) { return parse.GetOr(property, 0) != 0; };
  photo_.facts.highBitModel = photo_.facts.highBitModel && ZelIsHighBitSystemCameraModel(photo_.facts.modelID);
  photo_.facts.systemModel = photo_.facts.systemModel && ZelIsSystemCameraModel(photo_.facts.modelID);
  photo_.facts.neutralColor = parse.GetOr(prop::IsNeutralColor, 0) != 0;
  const uint32_t index = GetModelIndex(photo_.facts.modelID);
  photo_.facts.newGeneration = !photo_.facts.isRaw() || ZelIsModelIndexAtLeast23Or76(photo_.facts.modelID);
  photo_.facts.smallRaw = flag(prop::IsSmallRaw);
  photo_.facts.offersLookset135 = flag(prop::OffersLookset135);
  photo_.facts.offersFineLookset = flag(prop::OffersFineLookset);
  photo_.facts.offersWhiteBalance23 = flag(prop::OffersWhiteBalance23);
  photo_.facts.offersDiffractionCorrection = flag(prop::OffersDiffractionCorrection);
  photo_.facts.offersToneCurveRow = flag(prop::OffersToneCurveRow);
  photo_.facts.highlightRange = parse.GetOr(prop::HighlightRangeMode, 0) == 2;
  const bool highSensitivity = index == 100 && photo_.facts.fileKind == kZelFileKind_OR3 &&
                               !photo_.facts.neutralColor && parse.GetOr(prop::ISOSpeed, 0) >= 3200;
  parse.SetIfHeld(prop::IsHighSensitivityShot, highSensitivity);
  IfPossible(photo_.model->SetupParseData(parse));  // files of most kinds have nothing to add
  parse.SetIfHeld(prop::ExposureBase, 1200);
}

ZelError Reader::Read(CZelRecipe* frame) {
  if (!photo_.parse) photo_.parse = MakeZel<CZelParseData>();
  if (frame) photo_.process = nullptr;
  const uint32_t kindBefore = photo_.facts.fileKind;
  photo_.parse->SetIfHeld(prop::FileKind, static_cast<int32_t>(kindBefore));
  const ZelError read = ReadMetadata(frame);
  if (read != kZelError_None && read != kZelError_NotSupported) return read;
  if (read == kZelError_None && !frame) ReadStoredFrame();

  photo_.status.parsed = read == kZelError_None;
  std::array<int32_t, 8> offsets{};
  photo_.facts.recordedLensOffsets =
      ReadRecord(*photo_.parse, kZelPropertyLensCorrectionOffsets, &offsets) ? std::optional(offsets) : std::nullopt;

  ApplyKind(kindBefore);
  CZelParseData& parse = *photo_.parse;
  photo_.facts.rawSizes = photo_.facts.fileKind == kZelFileKind_OR3 && parse.GetOr(prop::LensDataFileID, 0) == 7;
  photo_.facts.dualPhotodiode = static_cast<uint32_t>(parse.GetOr(prop::HasDualPhotodiodeImage, 0));
  if (parse.GetOr(prop::IsMultiFrameRaw, 0) != 0 || photo_.facts.fileKind == kZelFileKind_RAWMovie)
    photo_.kept.shrinkImage = nullptr;
  if (ZelLensEntry lens{};
      SystemValue(prop::UseStoredLensEntry, 1) == 0 && parse.Get(prop::LensEntry, &lens) == kZelError_None) {
    lens.isUseLensEntry2 = 0;
    parse.SetIfHeld(prop::LensEntry, lens);
  }
  parse.SetIfHeld(prop::CachedKeepCorrectionsInHDR, SystemValue(prop::KeepCorrectionsInHDR));
  if (photo_.facts.fileKind == kZelFileKind_RAWMovie) {
    parse.SetIfHeld(prop::CachedSystemLimitedMode, SystemValue(prop::SystemLimitedMode));
    parse.SetIfHeld(prop::CachedImageLimitedMode, photo_.modes.limited);
  }
  if (!photo_.atCapture) {
    photo_.atCapture = MakeZel<CZelAtCaptureRecipe>();
    photo_.atCapture->SetFileKind(photo_.facts.fileKind);
  }

  MakeModel();
  AskSpecialPlugin();
  photo_.status.developable = IsDevelopable();
  parse.SetIfHeld(prop::DevelopSupported, photo_.status.developable);
  if (!photo_.status.developable) {
    SetupUnsupportedIds(photo_);
    CleanUpParseData(photo_);
    return kZelError_None;
  }
  LearnAboutModel();
  if (photo_.facts.rawSizeCode != 1) {  // another frame was read, at full size as always
    CZelCombinedRecipe view(photo_.layers());
    TryRawSizeChange(photo_, nullptr, nullptr, view, photo_.facts.rawSizeCode, true);
  }
  SetupAtCaptureRecipe(photo_);
  ReadFileRecipe(photo_);

  if (kindBefore == kZelFileKind_Unknown && photo_.facts.fileKind == kZelFileKind_OR3 && photo_.file &&
      photo_.file->IsOn(prop::PackagePlanes))
    photo_.facts.package = true;
  if (photo_.facts.package)
    parse.SetIfHeld(prop::PackageBlockLength, static_cast<int32_t>(PackageBlockLength(*photo_.stream)));
  if (!HasRestorationLensData(photo_)) photo_.memory->ResetIfHeld(prop::RestorationAmount);
  SetupUnsupportedIds(photo_);
  for (CZelRecipe* recipe : {photo_.defaults.get(), photo_.atCapture.get(), photo_.file.get(), photo_.memory.get()})
    if (recipe) {
      recipe->SetFileKind(photo_.facts.fileKind);
      recipe->SetModelID(photo_.facts.modelID);
    }
  return kZelError_None;
}

}  // namespace

ZelError ReadFile(PhotoState& photo, CZelRecipe* frame) {
  photo.status.parsed = false;
  const ZelError error = Guarded([&] { return Reader(photo).Read(frame); });
  if (error != kZelError_None) photo.status.parsed = false;
  return error;
}

void ReadFileRecipe(PhotoState& photo) {
  photo.file = nullptr;
  auto recipe = CreateMemoryRecipe(photo.facts);
  const ZelError error = ReadStoredRecipe(photo, *recipe, false);
  // While somebody holds the file its settings stay unknown. They are read before the next save, which would lose them.
  photo.status.rereadFileRecipe = error == kZelError_SharingViolation || error == kZelError_ImageFileNotOpened ||
                                  error == kZelError_NoBuffer || error == kZelError_OutOfMemory;
  if (error != kZelError_None) return;
  recipe->SetModified(false);
  recipe->SetFileKind(photo.facts.fileKind);
  recipe->SetModelID(photo.facts.modelID);
  if (!photo.savedFile) {
    photo.savedFile = MakeZel<CZelRecipe>();
    for (const ZelPropertyID id : kZelLensSettings) recipe->CopyIfHeld(*photo.savedFile, id);
  }
  photo.file = std::move(recipe);
}

}  // namespace zel
