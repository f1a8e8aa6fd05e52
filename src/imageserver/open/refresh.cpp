// Reading a photo on first use, and what has to be looked at again before later operations.
#include <cstring>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"
#include "container/or3_parse_record.h"
#include "container/read_metadata.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "imageserver/open/captured_raw_settings.h"
#include "imageserver/open/file_rules.h"
#include "imageserver/open/lens_data.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/settings/memory_recipe.h"
#include "imageserver/settings/recipe_changes.h"
#include "lens/lens_records.h"
#include "modules/special_plugin.h"
#include "property/image_area_record.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "run/develop_predicates.h"

using namespace zel;

namespace {

uint32_t SystemValue(Property<uint32_t> property, uint32_t unset = 0) {
  const auto system = ZelGetSystemRecipeObject();
  return system ? system->GetOr(property, unset) : unset;
}

// The frame of a file with several that an edit asks for, when another one was read: a recipe with that selection.
// Other settings of the photo do not change while it reads another frame.
struct FrameSelection {
  ZelPropertyID id;
  uint32_t size;
};
constexpr FrameSelection kFrameSelections[] = {{kZelPropertyFrameSelection, 16},
                                               {kZelPropertyMovieFrameSelection, 1024}};

bool SelectsOtherFrame(ICZelPropertyContainer& settings, FrameSelection selection, uint32_t parsedFrame) {
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(selection.id, 0, &type, &size) != kZelError_None || size < 16) return false;
  const auto* words = static_cast<const uint8_t*>(settings.GetValuePointer(selection.id));
  return words && LoadAs<uint32_t>(words + 12) != parsedFrame;
}

ZelRef<CZelRecipe> RecipeWithSelection(ICZelPropertyContainer& settings, FrameSelection selection) {
  auto recipe = MakeZel<CZelRecipe>();
  std::vector<uint8_t> bytes(selection.size);
  if (settings.GetPropertyData(selection.id, 0, selection.size, bytes.data()) == kZelError_None)
    IfHeld(recipe->SetPropertyData(selection.id, 0, selection.size, bytes.data()));
  return recipe;
}

// Null unless the settings select another frame than the one that was read.
ZelRef<CZelRecipe> OtherFrame(const PhotoLayers& server) {
  if (!server.parse || !server.parse->HasValue(prop::ParsedFrameIndex)) return nullptr;
  const uint32_t frame = server.parse->GetOr(prop::ParsedFrameIndex, 0);
  CZelCombinedRecipe view(server.layers());
  for (const FrameSelection selection : kFrameSelections)
    if (SelectsOtherFrame(view, selection, frame)) return RecipeWithSelection(view, selection);
  return nullptr;
}

template <class T>
class ValueScope {
 public:
  ValueScope(T& value, T during) : value_(value), before_(value) { value = during; }
  ~ValueScope() { value_ = before_; }
  ValueScope(const ValueScope&) = delete;
  ValueScope& operator=(const ValueScope&) = delete;

 private:
  T& value_;
  const T before_;
};

class Reader {
 public:
  explicit Reader(CZelImageServer& server) : s(server) {}

  // Everything that is done once for a file. A photo whose kind is known but not served answers 0 and stays unread.
  ZelError Read(CZelRecipe* frame);
  ZelError ReadFileRecipe();

 private:
  ZelError ReadMetadata(CZelRecipe* frame);
  void ReadStoredFrame();
  void ApplyKind(uint32_t kindBefore);
  void MakeModel();
  void AskSpecialPlugin();
  bool IsDevelopable();
  void LearnAboutModel();

  CZelImageServer& s;
};

ZelError Reader::ReadMetadata(CZelRecipe* frame) {
  const ZelError error = ZelReadFileMetadata(s.stream.get(), s.parse.get(), frame);
  if (error == kZelError_OutOfMemory) return error;
  return error == kZelError_None || error == kZelError_NotSupported ? error : kZelError_FileNotRead;
}

// A photo with several frames opens with the frame that was selected when it was saved, else with the camera's choice.
void Reader::ReadStoredFrame() {
  CZelParseData& parse = *s.parse;
  const uint32_t kind = parse.GetOr(prop::FileKind, 0);
  const bool movie = kind == kZelFileKind_RAWMovie;
  if (!parse.HasValue(prop::ParsedFrameIndex)) return;
  if (movie ? SystemValue(prop::SystemLimitedMode) != 0 : parse.GetOr(prop::IsMultiFrameRaw, 0) == 0) return;
  auto stored = MakeZel<CZelRecipe>();
  if (ReadStoredRecipe(s, *stored, true) != kZelError_None) stored = MakeZel<CZelRecipe>();
  const FrameSelection selection = kFrameSelections[movie];
  if (!movie && !stored->HasValue(selection.id))
    if (const auto captured = CapturedFrameSelection(parse)) stored->SetIfHeld(selection.id, *captured);
  if (!SelectsOtherFrame(*stored, selection, parse.GetOr(prop::ParsedFrameIndex, 0))) return;
  const ZelError error = ReadMetadata(RecipeWithSelection(*stored, selection).get());
  if (error != kZelError_None && error != kZelError_NotSupported) throw CZelException(error);
}

void Reader::ApplyKind(uint32_t kindBefore) {
  const uint32_t kind = s.parse->GetOr(prop::FileKind, kZelFileKind_Unknown);
  if (kindBefore != kZelFileKind_Unknown && !ZelIsRawFileKind(kindBefore) && ZelIsRawFileKind(kind)) {
    // The name of the file told another kind, so the recipe has no room for the settings of a RAW file yet.
    auto recipe = MakeZel<CZelRecipe>();
    s.memory->SetFileKind(kZelFileKind_Unknown);
    Check(recipe->MergeFrom(s.memory.get()));
    s.memory = recipe;
  } else if (!ZelIsRawFileKind(kind)) {
    s.memory->ResetRawOnlyProperties();
  }
  if (s.facts.containerKind == s.facts.fileKind || s.facts.containerKind == kZelFileKind_Unknown)
    s.facts.containerKind = kind;
  s.facts.fileKind = kind;
  s.facts.modelID = s.parse->GetOr(prop::ModelID, 0);
  s.memory->SetFileKind(kind);
}

void Reader::MakeModel() {
  // Without the legacy engine nobody reads the RAW data of an ORW file, whatever plug-in knows its camera.
  const bool readable = s.status.parsed || s.facts.fileKind != kZelFileKind_ORW;
  if (!s.model && readable)
    s.model = ZelCreateModelObject(ZelGetModelObjectKind(s.facts.fileKind), s.facts.modelID, s.stream.get());
  if (s.model) {
    s.parse->SetIfHeld(prop::IsLegacyEngineModel, s.model->engineKind() == 2);
    return;
  }
  ZelImageAreaRecord thumbnail;
  if (s.parse->Get(prop::ThumbnailImageArea, &thumbnail) != kZelError_None) return;
  for (const ZelPropertyID id : {kZelPropertyImageArea, kZelPropertyFullImageArea, kZelPropertyReducedImageArea})
    s.parse->SetIfHeld(id, thumbnail);
}

void Reader::AskSpecialPlugin() {
  if (const CZelPath* path = s.GetFilePath())
    if (auto fresh = CreateSpecialPluginObject(path->view(), s.parse->GetOr(prop::ImageArea, {})))
      s.specialPluginObject = std::move(fresh);
  auto* plugin = As<CZelSpecialPluginObject>(s.specialPluginObject.get());
  if (!plugin) return;
  // The decoders of other files would not take its mosaic, and their pictures would not fit what it tells.
  const bool takesMosaic = (s.facts.fileKind == kZelFileKind_OR2 || s.facts.fileKind == kZelFileKind_OR3) &&
                           s.parse->GetOr(prop::IsSmallRaw, 0) == 0;
  if (const auto info = takesMosaic ? plugin->GetMainImageInfo() : std::nullopt) {
    Check(s.parse->Set(prop::ImageArea, info->area));
    Check(s.parse->Set(prop::ColorFilterPattern, info->pattern));
  }
  ZelLensEntry lens{};
  if (ReadRecord(*s.parse, prop::LensEntry, &lens) && plugin->GetLensInfo(lens))
    Check(WriteRecord(*s.parse, prop::LensEntry, lens));
}

bool Reader::IsDevelopable() {
  return s.model && !s.status.developSwitchedOff && s.parse->GetOr(prop::DevelopForbidden, 0) == 0 &&
         s.parse->GetOr(prop::IsMonochromeFrame, 0) == 0;
}

void Reader::LearnAboutModel() {
  CZelParseData& parse = *s.parse;
  const auto flag = [&parse](Property<uint32_t> property) { return parse.GetOr(property, 0) != 0; };
  s.facts.highBitModel = s.facts.highBitModel && ZelIsHighBitSystemCameraModel(s.facts.modelID);
  s.facts.systemModel = s.facts.systemModel && ZelIsSystemCameraModel(s.facts.modelID);
  s.facts.neutralColor = parse.GetOr(prop::IsNeutralColor, 0) != 0;
  const uint32_t index = GetModelIndex(s.facts.modelID);
  s.facts.newGeneration = !ZelIsRawFileKind(s.facts.fileKind) || ZelIsModelIndexAtLeast23Or76(s.facts.modelID);
  s.facts.smallRaw = flag(prop::IsSmallRaw);
  s.facts.offersLookset135 = flag(prop::OffersLookset135);
  s.facts.offersFineLookset = flag(prop::OffersFineLookset);
  s.facts.offersWhiteBalance23 = flag(prop::OffersWhiteBalance23);
  s.facts.offersDiffractionCorrection = flag(prop::OffersDiffractionCorrection);
  s.facts.offersToneCurveRow = flag(prop::OffersToneCurveRow);
  s.facts.highlightRange = parse.GetOr(prop::HighlightRangeMode, 0) == 2;
  const bool highSensitivity = index == 100 && s.facts.fileKind == kZelFileKind_OR3 && !s.facts.neutralColor &&
                               parse.GetOr(prop::ISOSpeed, 0) >= 3200;
  parse.SetIfHeld(prop::IsHighSensitivityShot, highSensitivity);
  IfPossible(s.model->SetupParseData(parse));  // files of most kinds have nothing to add
  parse.SetIfHeld(prop::ExposureBase, 1200);
}

ZelError Reader::ReadFileRecipe() {
  s.file = nullptr;
  auto recipe = s.CreateMemoryRecipe();
  const ZelError error = ReadStoredRecipe(s, *recipe, false);
  // While somebody holds the file its settings stay unknown. They are read before the next save, which would lose them.
  s.status.rereadFileRecipe = error == kZelError_SharingViolation || error == kZelError_ImageFileNotOpened ||
                              error == kZelError_NoBuffer || error == kZelError_OutOfMemory;
  if (error != kZelError_None) return kZelError_None;
  recipe->SetModified(false);
  recipe->SetFileKind(s.facts.fileKind);
  recipe->SetModelID(s.facts.modelID);
  if (!s.savedFile) {
    s.savedFile = MakeZel<CZelRecipe>();
    for (const ZelPropertyID id : kZelLensSettings) recipe->CopyIfHeld(*s.savedFile, id);
  }
  s.file = std::move(recipe);
  return kZelError_None;
}

ZelError Reader::Read(CZelRecipe* frame) {
  if (!s.parse) s.parse = MakeZel<CZelParseData>();
  if (frame) s.process = nullptr;
  const uint32_t kindBefore = s.facts.fileKind;
  s.parse->SetIfHeld(prop::FileKind, static_cast<int32_t>(kindBefore));
  const ZelError read = ReadMetadata(frame);
  if (read != kZelError_None && read != kZelError_NotSupported) return read;
  if (read == kZelError_None && !frame) ReadStoredFrame();
  // From here on nested calls find a photo that was read.
  s.status.parsed = read == kZelError_None;
  std::array<int32_t, 8> offsets{};
  s.facts.recordedLensOffsets =
      ReadRecord(*s.parse, kZelPropertyLensCorrectionOffsets, &offsets) ? std::optional(offsets) : std::nullopt;

  ApplyKind(kindBefore);
  CZelParseData& parse = *s.parse;
  s.facts.rawSizes = s.facts.fileKind == kZelFileKind_OR3 && parse.GetOr(prop::LensDataFileID, 0) == 7;
  s.facts.dualPhotodiode = static_cast<uint32_t>(parse.GetOr(prop::HasDualPhotodiodeImage, 0));
  if (parse.GetOr(prop::IsMultiFrameRaw, 0) != 0 || s.facts.fileKind == kZelFileKind_RAWMovie)
    s.kept.shrinkImage = nullptr;
  if (ZelLensEntry lens{};
      SystemValue(prop::UseStoredLensEntry, 1) == 0 && parse.Get(prop::LensEntry, &lens) == kZelError_None) {
    lens.isUseLensEntry2 = 0;
    parse.SetIfHeld(prop::LensEntry, lens);
  }
  parse.SetIfHeld(prop::CachedKeepCorrectionsInHDR, SystemValue(prop::KeepCorrectionsInHDR));
  if (s.facts.fileKind == kZelFileKind_RAWMovie) {
    parse.SetIfHeld(prop::CachedSystemLimitedMode, SystemValue(prop::SystemLimitedMode));
    parse.SetIfHeld(prop::CachedImageLimitedMode, s.modes.limited);
  }
  if (!s.atCapture) s.atCapture = s.CreateAtCaptureRecipe();

  MakeModel();
  AskSpecialPlugin();
  s.status.developable = IsDevelopable();
  parse.SetIfHeld(prop::DevelopSupported, s.status.developable);
  if (!s.status.developable) {
    SetupUnsupportedIds(s);
    s.CleanUpParseData();
    return kZelError_None;
  }
  LearnAboutModel();
  if (s.facts.rawSizeCode != 1) {  // another frame was read, at full size as always
    CZelCombinedRecipe view(s.layers());
    IfPossible(ApplyRawSizeChange(s, nullptr, nullptr, view, s.facts.rawSizeCode, true));
  }
  const ZelError error = SetupAtCaptureRecipe(s);
  if (error != kZelError_None) return error;
  if (const ZelError failed = ReadFileRecipe(); failed != kZelError_None) return failed;

  if (kindBefore == kZelFileKind_Unknown && s.facts.fileKind == kZelFileKind_OR3 && s.file &&
      s.file->IsOn(prop::PackagePlanes))
    s.facts.package = true;
  if (s.facts.package) parse.SetIfHeld(prop::PackageBlockLength, static_cast<int32_t>(PackageBlockLength(*s.stream)));
  if (!HasRestorationLensData(s)) s.memory->ResetIfHeld(prop::RestorationAmount);
  SetupUnsupportedIds(s);
  for (CZelRecipe* recipe : {s.defaults.get(), s.atCapture.get(), s.file.get(), s.memory.get()})
    if (recipe) {
      recipe->SetFileKind(s.facts.fileKind);
      recipe->SetModelID(s.facts.modelID);
    }
  return kZelError_None;
}

// Only files of older versions hold presets without the levels of HDR developing; the others keep what was saved.
void RefreshOlderPresetRecords(CZelImageServer& s) {
  if (s.modes.hdr > 0 && s.file && s.file->needsConversion()) RefreshPresetRecords(s, *s.file);
}

// HDR or ordinary developing, as the layers ask for it.
void UpdateHDRMode(CZelImageServer& s) {
  if (!s.atCapture) return;
  if (s.modes.hdr == -1) {
    FollowStoredHDRMode(s);
    RefreshOlderPresetRecords(s);
  }
  if (!s.memory->HasValue(prop::HDRMode)) return;
  uint32_t mode = s.memory->GetOr(prop::HDRMode, 0);
  if (mode != 0 && s.parse->GetOr(prop::OffersHDRMode, 0) == 0) {
    s.memory->ResetIfHeld(prop::HDRMode);
    mode = 0;
  }
  if (static_cast<int32_t>(mode) != s.modes.hdr) s.ApplyHDRMode(mode);
}

void UpdateShotSetting(CZelImageServer& s) {
  if (!ZelIsGen100GroupKind7Shot(s.facts.modelID, s.parse->GetOr(prop::ISOSpeed, 100), s.facts.fileKind,
                                 s.facts.package)) {
    if (s.file) s.file->ResetIfHeld(prop::ShotSetting);
    return;
  }
  int32_t setting = static_cast<int32_t>(s.modes.shotSetting);
  for (CZelRecipe* recipe : {s.atCapture.get(), s.file.get(), s.memory.get()})
    if (recipe) setting = recipe->GetOr(prop::ShotSetting, setting);
  s.SetShotSetting(static_cast<uint32_t>(setting));
}

void ResetLensCorrectionSettings(CZelRecipe* recipe) {
  if (!recipe) return;
  for (const ZelPropertyID id :
       {kZelPropertyVignettingCorrection, kZelPropertyChromaticAberrationCorrection, kZelPropertyPurpleFringeCorrection,
        kZelPropertyDiffractionCorrection, kZelPropertyDistortionCorrection, kZelPropertyChromaticAberrationRed,
        kZelPropertyChromaticAberrationBlue, kZelPropertyDistortionMode, kZelPropertyFocalLengthOverrideFraction})
    recipe->ResetIfHeld(id);
  if (ZelGetSystemSettingF0522() == 0) recipe->ResetIfHeld(prop::RestorationAmount);
}

// What edits can have brought that this file cannot have.
void DropWhatDoesNotFit(CZelImageServer& s) {
  if (!s.facts.offersLookset135 && s.file && s.file->GetOr(prop::LooksetID, 0) == kLookset135)
    s.file->SetIfHeld(prop::LooksetID, kLooksetStandard);
  if ((!ZelIsRawFileKind(s.facts.fileKind) || s.facts.smallRaw) && ZelGetSystemSettingF0522() == 0 &&
      s.memory->Exists(prop::RestorationAmount)) {
    IfHeld(s.memory->SetPropertyValue(prop::RestorationAmount, {.state = 0, .state2 = {}, .state3 = {}}, 0, nullptr));
    s.memory->ResetIfHeld(prop::RestorationAmount);
  }
  if (s.memory->GetOption() == 1) {
    if (s.parse->GetOr(prop::HasLensData, 0) == 0) {
      ResetLensCorrectionSettings(s.memory.get());
      ResetLensCorrectionSettings(s.file.get());
    }
    s.memory->SetOption(0);
  }
}

// What the file says follows the RAW size that the settings choose.
void FollowRawSize(CZelImageServer& s) {
  if (!SupportsReducedRawSizes(s.facts)) return;
  CZelCombinedRecipe view(s.layers());
  const uint32_t code = view.GetOr(prop::RawSizeCode, 1);
  if (code == s.facts.rawSizeCode) return;
  s.facts.rawSizeCode = code;
  IfPossible(ApplyRawSizeChange(s, s.memory.get(), s.file.get(), view, code, true));
}

ZelError Update(CZelImageServer& s, bool otherFrame) {
  UpdateHDRMode(s);
  if (otherFrame && CZelCombinedRecipe(s.layers()).GetOr(prop::HDRMode, 0) == 1) DescribeFileInHDRMode(s, 1);
  UpdateShotSetting(s);
  FollowRawSize(s);  // edits made before the file was read are meant for this size
  ZelError error = EnsureProcessData(s);
  if (error == kZelError_None) error = NormalizeMemoryRecipe(s);
  // Settings that were set back have their value only now.
  if (error == kZelError_None &&
      s.memory->GetOr(prop::HDRMode, static_cast<uint32_t>(s.modes.hdr)) != static_cast<uint32_t>(s.modes.hdr)) {
    UpdateHDRMode(s);
    error = NormalizeMemoryRecipe(s);
  }
  if (s.status.rereadFileRecipe) {
    const ZelError failed = Reader(s).ReadFileRecipe();
    if (error == kZelError_None) error = failed;
    RefreshOlderPresetRecords(s);
  }
  DropWhatDoesNotFit(s);
  FollowRawSize(s);
  return error;
}

}  // namespace

ZelError CZelImageServer::Refresh() {
  return Guarded([this] {
    const LockScope scope(*lock);
    if (!stream) return kZelError_ImageFileNotOpened;
    if (refreshing_) return kZelError_None;  // an operation that the refresh itself uses
    const ValueScope<bool> nested(refreshing_, true);
    const auto frame = OtherFrame(*this);
    if (status.parsed && !frame) {
      if (!status.developable) return kZelError_None;
      if (!memory->IsModified() && !status.rereadFileRecipe && memory->GetOption() == 0) return kZelError_None;
    } else {
      status.parsed = false;
      const ZelError error = Guarded([&] { return Reader(*this).Read(frame.get()); });
      if (error != kZelError_None) {
        status.parsed = false;  // the next call tries again
        return error;
      }
      if (!status.developable) return kZelError_None;
    }
    return Update(*this, frame && status.parsed);
  });
}

ZelError CZelImageServer::PrepareRawMovieFrame(uint32_t count, const uint32_t* types, const uint32_t* sizes,
                                               void* const* blocks) {
  return Guarded([&] {
    const LockScope scope(*lock);
    if (count == 0 || !status.parsed) Check(Refresh());
    if (!status.parsed) return kZelError_NotInitialized;
    if (facts.fileKind != kZelFileKind_RAWMovie || !status.developable) return kZelError_NotSupported;
    if (count == 0) return kZelError_None;
    if (blocks && std::find(blocks, blocks + count, nullptr) != blocks + count) return kZelError_NullPointer;

    const ValueScope<bool> nested(refreshing_, true);
    process = nullptr;  // its tables follow the levels of the last frame
    kept.shrinkImage = nullptr;
    Check(EnsureProcessData(*this));
    Check(ZelReadMetadataFromBuffer(count, types, sizes, blocks, parse.get()));
    Check(SetupAtCaptureRecipe(*this));
    atCapture->SetFileKind(facts.fileKind);
    atCapture->SetModelID(facts.modelID);
    return Update(*this, true);
  });
}

void CZelImageServer::CleanUpParseData() {
  const LockScope scope(*lock);
  if (parse) {
    parse->ResetIfHeld(prop::GeometryRecord);
    if (facts.containerKind == kZelFileKind_MOV || facts.containerKind == kZelFileKind_MP4)
      for (const ZelPropertyID id : facts.unsupportedIds) parse->RemoveProperty(id);
  }
  for (CZelRecipe* recipe : {defaults.get(), atCapture.get(), memory.get(), file.get()})
    if (recipe) {
      if (status.keepOrientation) {
        recipe->RemoveAllPropertiesExcept(prop::Orientation);
      } else {
        recipe->RemoveAllProperties();
      }
    }
}
