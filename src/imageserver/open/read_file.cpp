#include "imageserver/open/read_file.h"

#include <cstddef>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "container/read_metadata.h"
#include "imageserver/as_shot/at_capture_recipe.h"
#include "imageserver/as_shot/captured_raw_settings.h"
#include "imageserver/as_shot/lens_data.h"
#include "imageserver/edits/file_at_raw_size.h"
#include "imageserver/edits/memory_recipe.h"
#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/frame_selection.h"
#include "imageserver/open/seen_picture.h"
#include "imageserver/open/stored_recipe.h"
#include "imageserver/presets/hdr_presets.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/state/layer_values.h"
#include "lens/lens_records.h"
#include "modules/special_plugin.h"
#include "os/file.h"
#include "property/geometry_record.h"
#include "property/image_area_record.h"
#include "property/looksets.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"
#include "run/develop_predicates.h"
#include "run/geometry/trimming.h"

namespace zel {
namespace {

// The frame that was selected when the photo was saved, else the camera's choice. Null when that one was read already.
ZelRef<CZelRecipe> StoredFrame(PhotoState& photo) {
  CZelParseData& parse = *photo.parse;
  if (parse.GetOr(prop::FileKind, 0) != kZelFileKind_RAWMovie && parse.GetOr(prop::IsMultiFrameRaw, 0) == 0)
    return nullptr;
  auto stored = MakeZel<CZelRecipe>();
  if (ReadStoredRecipe(photo, *stored, /*beforeParsing=*/true) != kZelError_None) stored = MakeZel<CZelRecipe>();
  if (!stored->HasValue(kZelPropertyFrameSelection))
    if (const auto captured = CapturedFrameSelection(parse))  // none for a movie
      stored->SetIfHeld(kZelPropertyFrameSelection, *captured);
  return SelectionOfOtherFrame(*stored, parse);
}

// What the file says about itself, and about the frame that is shown. `held` is that file, open for the whole read.
ZelError ReadMetadata(PhotoState& photo, ZelRef<CZelRecipe> frame, const os::File& held) {
  const os::FileStamp stamp = held.GetStamp();
  const OpenScope open(*photo.stream);  // all of it from one file, whatever takes its name meanwhile
  const ZelError error = ZelReadFileMetadata(photo.stream.get(), photo.parse.get(), nullptr);
  if (error != kZelError_None) return error;
  const bool isFirstRead = !frame;
  if (isFirstRead) {
    const bool isOnDisk = held.IsOpen();  // a photo from memory cannot get another picture
    if (isOnDisk) NotePicture(photo, stamp);
    frame = StoredFrame(photo);
  }
  return frame ? ZelReadFileMetadata(photo.stream.get(), photo.parse.get(), frame.get()) : kZelError_None;
}

void ApplyKind(PhotoState& photo) {
  const uint32_t kindBefore = photo.facts.fileKind;
  const uint32_t kind = photo.parse->GetOr(prop::FileKind, kZelFileKind_Unknown);
  if (kindBefore != kZelFileKind_Unknown && !ZelIsRawFileKind(kindBefore) && ZelIsRawFileKind(kind)) {
    // The name of the file told another kind, so the recipe has no room for the settings of a RAW file.
    auto recipe = MakeZel<CZelRecipe>();
    photo.memory->SetFileKind(kZelFileKind_Unknown);  // else MergeFrom could refuse them
    Check(recipe->MergeFrom(photo.memory.get()));
    photo.memory = recipe;
  } else if (!ZelIsRawFileKind(kind)) {
    photo.memory->ResetRawOnlyProperties();
  }
  const uint32_t container = photo.facts.containerKind;
  if (container != kZelFileKind_MOV && container != kZelFileKind_MP4) photo.facts.containerKind = kind;
  photo.facts.fileKind = kind;
  photo.facts.package = photo.facts.package && (kind == kZelFileKind_OR3 || kind == kZelFileKind_RAWMovie);
  photo.facts.modelID = photo.parse->GetOr(prop::ModelID, 0);
  photo.memory->SetFileKind(kind);
}

// Some settings of the library count for a photo as they were when it was first read. Limited mode, which a photo can
// also have alone, counts as it is now.
void TakeLibrarySettings(CZelParseData& parse, FileFacts& facts, const PhotoModes& modes) {
  if (!facts.library) facts.library = ZelGetSystemRecipeObject();
  const auto ofLibrary = [&](Property<uint32_t> property, uint32_t unset) {
    return facts.library ? facts.library->GetOr(property, unset) : unset;
  };
  if (ZelLensEntry lens{};
      ofLibrary(prop::UseStoredLensEntry, 1) == 0 && parse.Get(prop::LensEntry, &lens) == kZelError_None) {
    lens.isUseLensEntry2 = 0;
    parse.SetIfHeld(prop::LensEntry, lens);
  }
  parse.SetIfHeld(prop::CachedKeepCorrectionsInHDR, ofLibrary(prop::KeepCorrectionsInHDR, 0));
  if (facts.isRaw()) parse.SetIfHeld(prop::CachedImageLimitedMode, modes.limited);
  if (facts.fileKind == kZelFileKind_RAWMovie)
    parse.SetIfHeld(prop::CachedSystemLimitedMode, LimitedModeOfLibrary(modes));
}

void MakeModel(PhotoState& photo) {
  // An ORW file stays unread without the legacy engine. Nobody else develops it, whatever plug-in knows its camera.
  const bool lacksItsEngine = !photo.status.parsed && photo.facts.fileKind == kZelFileKind_ORW;
  if (!photo.model && !lacksItsEngine)
    photo.model =
        ZelCreateModelObject(ZelGetModelObjectKind(photo.facts.fileKind), photo.facts.modelID, photo.stream.get());
  if (photo.model) {
    photo.parse->SetIfHeld(prop::IsLegacyEngineModel, photo.usesLegacyEngine());
    return;
  }
  ZelImageAreaRecord thumbnail;  // all that can be shown of a camera that nobody knows
  if (photo.parse->Get(prop::ThumbnailImageArea, &thumbnail) != kZelError_None) return;
  for (const ZelPropertyID id : {kZelPropertyImageArea, kZelPropertyFullImageArea, kZelPropertyReducedImageArea})
    photo.parse->SetIfHeld(id, thumbnail);
}

// The special plug-in can bring another mosaic and other lens data for a file that it knows.
void AskSpecialPlugin(PhotoState& photo) {
  if (const CZelPath* path = photo.filePath())
    if (auto fresh = CreateSpecialPluginObject(path->view(), photo.parse->GetOr(prop::ImageArea, {})))
      photo.specialPluginObject = std::move(fresh);
  auto* plugin = As<CZelSpecialPluginObject>(photo.specialPluginObject.get());
  if (!plugin) return;
  // The decoders of other files would not take its mosaic, and their pictures would not fit what it tells.
  const bool takesMosaic = (photo.facts.fileKind == kZelFileKind_OR2 || photo.facts.fileKind == kZelFileKind_OR3) &&
                           photo.parse->GetOr(prop::IsSmallRaw, 0) == 0;
  if (const auto info = takesMosaic ? plugin->GetMainImageInfo() : std::nullopt) {
    Check(photo.parse->Set(prop::ImageArea, info->area));
    // RAW sizes and lens corrections count on the whole mosaic. Beside a smaller one the size in the file stays: by
    // that decoders see that they have to refuse the mosaic.
    const ZelImageAreaRecord stored = photo.parse->GetOr(prop::FullImageArea, {});
    if (info->area.width >= stored.width && info->area.height >= stored.height) {
      ZelImageAreaRecord full = info->area;
      full.offset = stored.offset, full.size = stored.size;
      Check(photo.parse->Set(prop::FullImageArea, full));
    }
    Check(photo.parse->Set(prop::ColorFilterPattern, info->pattern));
  }
  ZelLensEntry lens{};
  if (photo.parse->ReadRecord(prop::LensEntry, &lens) && plugin->GetLensInfo(lens))
    Check(photo.parse->WriteRecord(prop::LensEntry, lens));
}

bool IsDevelopable(const PhotoState& photo) {
  return photo.model && !photo.status.developSwitchedOff && photo.parse->GetOr(prop::DevelopForbidden, 0) == 0 &&
         photo.parse->GetOr(prop::IsMonochromeFrame, 0) == 0;
}

void LearnAboutModel(FileFacts& facts, CZelParseData& parse, CZelModelObject& model) {
  const auto flag = [&parse](Property<uint32_t> property) { return parse.GetOr(property, 0) != 0; };
  constexpr uint32_t kExtended = 2;
  std::array<int32_t, 8> offsets{};
  facts.recordedLensOffsets.reset();
  if (parse.ReadRecord(kZelPropertyLensCorrectionOffsets, &offsets)) facts.recordedLensOffsets = offsets;
  facts.rawSizes = facts.fileKind == kZelFileKind_OR3 && parse.GetOr(prop::LensDataFileID, 0) == kFormatWithRawSizes;
  facts.rawSizeCode = kFullRawSize;
  facts.dualPhotodiode = static_cast<uint32_t>(parse.GetOr(prop::HasDualPhotodiodeImage, 0));
  facts.systemModel = ZelIsSystemCameraModel(facts.modelID);
  facts.neutralColor = flag(prop::IsNeutralColor);
  facts.newGeneration = !facts.isRaw() || ZelIsModelIndexAtLeast23Or76(facts.modelID);
  facts.smallRaw = flag(prop::IsSmallRaw);
  facts.offersLookset135 = flag(prop::OffersLookset135);
  facts.offersFineLookset = flag(prop::OffersFineLookset);
  facts.offersWhiteBalance23 = flag(prop::OffersWhiteBalance23);
  facts.offersDiffractionCorrection = flag(prop::OffersDiffractionCorrection);
  facts.offersToneCurveRow = flag(prop::OffersToneCurveRow);
  facts.highlightRange = parse.GetOr(prop::HighlightRangeMode, 0) == kExtended;
  // Told to hosts; the engine does not ask for it.
  const bool highSensitivity = GetModelIndex(facts.modelID) == 100 && facts.fileKind == kZelFileKind_OR3 &&
                               !facts.neutralColor && parse.GetOr(prop::ISOSpeed, 0) >= 3200;
  parse.SetIfHeld(prop::IsHighSensitivityShot, highSensitivity);
  IfPossible(model.SetupParseData(parse));    // files of most kinds have nothing to add
  parse.SetIfHeld(prop::ExposureBase, 1200);  // the usual middle, until SetupAtCaptureRecipe tells the camera's
}

// What follows from the metadata: the camera, and whether and how the photo develops.
void LearnFacts(PhotoState& photo) {
  ApplyKind(photo);
  TakeLibrarySettings(*photo.parse, photo.facts, photo.modes);
  MakeModel(photo);
  AskSpecialPlugin(photo);
  photo.status.developable = IsDevelopable(photo);
  photo.parse->SetIfHeld(prop::DevelopSupported, photo.status.developable);
  if (photo.status.developable) LearnAboutModel(photo.facts, *photo.parse, *photo.model);
}

// The settings as shot, and those that are stored with the photo.
void ReadSettings(PhotoState& photo) {
  FileFacts& facts = photo.facts;
  if (!photo.atCapture) photo.atCapture = MakeZel<CZelAtCaptureRecipe>();
  photo.atCapture->ResetAll();
  photo.atCapture->SetFileKind(facts.fileKind);
  photo.atCapture->SetModelID(facts.modelID);
  if (photo.status.developable) {
    SetupAtCaptureRecipe(photo);
    ReadFileRecipe(photo);
    if (!facts.package && facts.fileKind == kZelFileKind_OR3 && photo.file &&
        photo.file->HasValue(prop::PackagePlanes) && photo.file->IsOn(prop::PackagePlanes)) {
      facts.package = true;  // under another name: only its stored settings switch the planes of a package on
      SetupAtCaptureRecipe(photo);
    }
    if (facts.package)
      photo.parse->SetIfHeld(prop::PackageBlockLength, static_cast<int32_t>(PackageBlockLength(*photo.stream)));
    if (!HasRestorationLensData(photo))
      photo.memory->ResetIfHeld(prop::RestorationAmount);  // set before that was known
  }
  RemoveUnsupportedSettings(photo);
  if (!photo.status.developable) DropAllSettings(photo);
}

ZelError Read(PhotoState& photo, const ZelRef<CZelRecipe>& frame, const os::File& held) {
  if (frame) {
    FollowMovedImages(photo);  // the file can have changed since the first read
    photo.process = nullptr;
    photo.kept.shrinkImage = nullptr;
  }
  photo.parse = MakeZel<CZelParseData>();
  photo.parse->SetIfHeld(prop::FileKind, static_cast<int32_t>(photo.facts.fileKind));
  const ZelError read = Guarded([&] { return ReadMetadata(photo, frame, held); });
  if (read == kZelError_OutOfMemory) return read;
  if (read != kZelError_None && read != kZelError_NotSupported) return kZelError_FileNotRead;
  photo.status.parsed = read == kZelError_None;
  LearnFacts(photo);
  ReadSettings(photo);
  return kZelError_None;
}

// Fills in for which orientation of the photo a stored shape of the trimming (3:2 or 2:3) is meant. Earlier versions,
// and hosts that write the geometry record themselves, leave that open where there is no rectangle.
void FillInOrientationOfShape(const PhotoState& photo, CZelRecipe& stored) {
  ZelGeometryParam record;
  if (!stored.HasValue(prop::AspectSetting) || !stored.ReadRecord(prop::GeometryRecord, &record)) return;
  const bool isOpen = record.valid == 0 && record.orientation == kNoValue;
  if (!isOpen) return;
  uint32_t isShapeAsShot = 0;
  Check(stored.IsPropertyDefaultValue(prop::AspectSetting, &isShapeAsShot));
  if (isShapeAsShot) {
    // Earlier versions saved the camera's shape even where another program had cut the picture to a different one. So
    // the shape that the file tells counts instead, which is meant for the orientation that the file tells.
    ResetAll(stored, {kZelPropertyAspectSetting, kZelPropertyAspectRatio});
    record.orientation = photo.parse->GetOr(prop::Orientation, 0);
  } else {
    record.orientation = stored.GetOr(prop::Orientation, 0);  // the host chose the shape for the photo as it was shown
  }
  std::memcpy(stored.EditValue(prop::GeometryRecord), &record, sizeof record);  // in place: it is no edit of the host
}

// Another program can have turned the pixels themselves and set the orientation in the file back: 6000 x 4000 pixels
// shown at 90 degrees are then 4000 x 6000 shown at 0. The photo looks as before, so the rectangle stays where it is
// shown, and only what its record says of the pixels changes.
void FollowTurnedPixels(ZelGeometryParam& record, const tagZelSize& size, uint32_t orientation) {
  const auto isWide = [](const tagZelSize& pixels) { return pixels.width > pixels.height; };
  const bool isOnlyOneOnItsSide = (record.orientation + orientation) % 180 == 90;  // the other is at 0 or 180 degrees
  if (isWide(record.baseSize) == isWide(size) || !isOnlyOneOnItsSide) return;
  std::swap(record.baseSize.width, record.baseSize.height);
  record.orientation = orientation;
}

// Another program can have made the picture smaller or larger since, and so can a special plug-in that came or went.
void FitToPictureSize(const PhotoState& photo, CZelRecipe& stored) {
  const tagZelSize size = SizeAtRawSize(photo, stored.GetOr(prop::RawSizeCode, DefaultRawSizeCode(photo.facts)));
  if (size.width == 0 || size.height == 0) return;
  if (!SupportsReducedRawSizes(photo.facts))  // else FitSavedRetouching converts them
    DropHistoriesOfOtherSizes(stored, photo.parse.get());
  ZelGeometryParam record;
  const bool hasRectangle = stored.ReadRecord(prop::GeometryRecord, &record) && record.valid == 1;
  if (!hasRectangle || (record.baseSize.width == size.width && record.baseSize.height == size.height)) return;
  FollowTurnedPixels(record, size, stored.GetOr(prop::Orientation, 0));
  Check(ZelRescaleGeometryParam(size, &record));
  ClampTrimRect(record.rect, record.rotatedSize);
  std::memcpy(stored.EditValue(prop::GeometryRecord), &record, sizeof record);
}

// Stored settings may have been made by another program, or before the file was changed.
void AdaptStoredSettings(PhotoState& photo, CZelRecipe& stored) {
  MakeOwnStatesCount(stored);
  stored.SetModified(false);
  stored.SetFileKind(photo.facts.fileKind);
  stored.SetModelID(photo.facts.modelID);
  if (!stored.HasValue(prop::Orientation))
    stored.SetDefaultIfHeld(prop::Orientation, photo.parse->GetOr(prop::Orientation, 0));
  if (!photo.facts.offersLookset135 && stored.GetOr(prop::LooksetID, 0) == kLookset135)
    stored.SetIfHeld(prop::LooksetID, kLooksetStandard);
  FitToFile(photo, stored);
  FillInOrientationOfShape(photo, stored);
  FitToPictureSize(photo, stored);
  if (stored.GetOr(prop::HDRMode, 0) != 0) ConvertOlderHdrRecipe(photo, stored);
}

}  // namespace

ZelError ReadFile(PhotoState& photo, const ZelRef<CZelRecipe>& frame) {
  const LockScope scope(*photo.fileUse->lock);
  photo.status.parsed = photo.status.showsPlayedFrame = false;
  os::File held;  // keeps other programs from saving between two of the reads: the photo would seem to have no settings
  if (const CZelPath* path = photo.filePath()) {
    // Another program saves in a moment. One that holds the file for longer is waited for only once, not by each call.
    const auto sharing = photo.status.heldByOthers ? os::FileSharing::Usual : os::FileSharing::WaitsForOthers;
    const auto error = held.Open(path->view(), os::FileAccess::Read, os::FileCreation::OpenExisting, sharing);
    photo.status.heldByOthers = error == os::kSystemError_SharingViolation;
    if (error != os::kSystemError_None) return kZelError_FileNotRead;
  }
  const ZelRef<CZelParseData> before = photo.parse;
  const ZelError error = Guarded([&] { return Read(photo, frame, held); });
  if (error != kZelError_None) {
    photo.status.parsed = false;
    photo.parse = before;
  }
  return error;
}

void FitToFile(const PhotoLayers& photo, CZelRecipe& recipe) {
  for (const ZelPropertyID id : {kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection}) {
    FrameSelection asShot{}, chosen{};
    if (!photo.atCapture->ReadRecord(id, &asShot) || !recipe.ReadRecord(id, &chosen)) continue;
    if (chosen.selected >= asShot.count) {
      recipe.ResetIfHeld(id);
    } else if (void* value = recipe.EditValue(id)) {
      std::memcpy(value, &asShot, offsetof(FrameSelection, selected));  // all but the choice
    }
  }
  if (!photo.parse->HasValue(kZelPropertyDustDeleteData)) recipe.ResetIfHeld(prop::DustDeleteActive);
}

void ReadFileRecipe(PhotoState& photo) {
  photo.file = nullptr;
  const LimitedModeScope scope(photo.modes);
  photo.status.readInLimitedMode = IsLimitedModeSet(photo.modes);
  auto recipe = CreateMemoryRecipe(photo.facts);
  const ZelError error = ReadStoredRecipe(photo, *recipe, /*beforeParsing=*/false);  // stays empty in limited mode
  // While the file cannot be read its settings stay unknown. They are read before the next save, which would lose them.
  photo.status.rereadFileRecipe = IsOutOfReach(error);
  photo.status.fileRecipeDenied = error == kZelError_AccessDenied;  // only the temporary folder answers so
  IfPossible(error);                                                // throws when memory ran out
  if (error != kZelError_None) return;                              // the photo goes on without them
  AdaptStoredSettings(photo, *recipe);
  // RefreshEachResourceData restores these settings once the host brings data of the lens. They are those of the first
  // read without limited mode: until then a paste can drop them, and the next save takes them out of the file.
  if (!photo.savedFile && !photo.status.readInLimitedMode) {
    photo.savedFile = MakeZel<CZelRecipe>();
    for (const ZelPropertyID id : kSettingsWith<Lens>) recipe->CopyIfHeld(*photo.savedFile, id);
  }
  photo.file = std::move(recipe);
  FitSavedRetouching(photo);
}

}  // namespace zel
