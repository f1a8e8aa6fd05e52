// What an opened photo holds. The functions of this room work on it; one that needs a single group takes only that.
//
// Whoever reads or writes a field holds the lock of the photo. Nobody holds it while a picture develops: a request
// works on a copy (see develop/photo_moment.h).
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <optional>
#include <vector>

#include "camera/raw_levels.h"
#include "colour/curves/curve_sliders.h"
#include "colour/profiles/profile.h"
#include "core/lock.h"
#include "core/path.h"
#include "core/stream.h"
#include "imageserver/state/decoded_source.h"
#include "imageserver/state/rescaled_edits.h"
#include "os/file.h"
#include "os/named_descriptor.h"
#include "property/combined_recipe.h"
#include "property/parse_data.h"
#include "property/preset_records.h"
#include "run/model_object.h"
#include "run/process_data.h"

namespace zel {

struct PhotoLayers {
  ZelRef<CZelRecipe> memory;        // the host's changes since the photo was opened or saved
  ZelRef<CZelRecipe> file;          // stored with the picture; null until the file was read, or without one
  ZelRef<CZelRecipe> savedFile;     // lens settings of `file` as first read, for when lens data come
  ZelRef<CZelRecipe> atCapture;     // as shot; null until the file was read
  ZelRef<CZelRecipe> defaults;      // `atCapture` without the settings of the library
  ZelRef<CZelParseData> parse;      // null until the file was read
  ZelRef<CZelProcessData> process;  // null where nothing was worked out yet

  // As they count, for the duration of the lock.
  ZelLayers layers() const { return {memory.get(), file.get(), atCapture.get(), parse.get(), process.get()}; }
  ZelLayers layersWithoutProcess() const { return {memory.get(), file.get(), atCapture.get(), parse.get(), nullptr}; }
  ZelLayers recipes() const { return {memory.get(), file.get(), atCapture.get(), nullptr, nullptr}; }
};

constexpr uint32_t kFullRawSize = 1;  // of kZelPropertyRawSizeCode; 2 and 3 are reduced
// Of kZelPropertyLensDataFileID, which tells the recording format until the lens is looked up.
constexpr uint32_t kFormatWithRawSizes = 7;

// What was learnt from the file. It goes with the parse data from one photo to another.
struct FileFacts {
  // What the file is: by its name at first, by its content once it was read.
  uint32_t fileKind = kZelFileKind_Unknown;
  uint32_t containerKind = kZelFileKind_Unknown;  // the same, or MOV or MP4
  uint32_t modelID = 0;
  bool package = false;  // a RAW file with planes of its own at the end

  bool neutralColor = false;        // kZelPropertyIsNeutralColor
  bool newGeneration = true;        // false for RAW files of the first cameras
  bool hasDistortionModes = false;  // kZelPropertyHasDistortionModes
  bool smallRaw = false;            // kZelPropertyIsSmallRaw
  bool offersLookset135 = true;     // kZelPropertyOffersLookset135
  bool offersFineLookset = false;   // kZelPropertyOffersFineLookset
  bool offersWhiteBalance23 = false;
  bool offersDiffractionCorrection = false;
  bool offersToneCurveRow = false;
  bool systemModel = true;      // false for compact cameras
  bool rawSizes = false;        // the recording format is kFormatWithRawSizes
  bool hasToneTables = false;   // the look as shot has tone tables of the camera
  uint32_t dualPhotodiode = 0;  // kZelPropertyHasDualPhotodiodeImage
  bool highlightRange = false;  // kZelPropertyHighlightRangeMode is 2

  ZelRef<CZelRecipe> library;  // its settings when the file was first read; later ones are for other photos

  uint32_t rawSizeCode = kFullRawSize;        // the kZelPropertyRawSizeCode that the parse data describe
  std::vector<ZelPropertyID> unsupportedIds;  // settings that this file does not have
  std::optional<std::array<int32_t, 8>> recordedLensOffsets;  // kZelPropertyLensCorrectionOffsets as read

  bool isRaw() const { return ZelIsRawFileKind(fileKind); }
  bool isJpegOrTiff() const {
    return fileKind == kZelFileKind_JPEG || fileKind == kZelFileKind_TIFF || fileKind == kZelFileKind_TIFF16;
  }
};

struct PhotoStatus {
  bool parsed = false;        // stays false for a file that was read, but that the engine does not know
  bool heldByOthers = false;  // another program kept the file for itself when it was to be read last
  bool developable = false;   // kZelPropertyDevelopSupported
  bool developSwitchedOff = false;
  bool keepOrientation = false;  // while developing is switched off
  bool rereadFileRecipe = false;
  bool fileRecipeDenied = false;   // it may not be read: counts as none, but the next save looks again
  bool readInLimitedMode = false;  // or emptied in it since: `file` lacks what is stored
  bool showsPlayedFrame = false;   // the parse data are what a player told last, not those of the selected frame
};

// Ways of developing that the host chose, as last applied.
struct PhotoModes {
  int32_t hdr = -1;                          // kZelPropertyHDRMode; -1 before it is known
  uint32_t shotSetting = 0;                  // kZelPropertyShotSetting
  uint32_t limited = 0;                      // kZelPropertyImageLimitedMode
  std::optional<uint32_t> limitedOfLibrary;  // see LimitedModeScope
  uint32_t memoryCacheLevel = 1;
};

// Work that edits left for the next Refresh (see edits/memory_recipe.h). A mark goes only when its work is done, so
// that a refresh after a failed one takes it up again.
struct PendingWork {
  bool convertToneCurve = false;
  bool convertGeometry = false;
  bool setBackToShot = false;  // saved corrections must not come back with lens data that are still missing
  bool pastedPreset = false;
  uint32_t pastedExposureBase = 0;
  std::vector<ZelEarlyPresetValue> earlyPresets;  // preset settings written before the file was read
  std::vector<uint32_t> revertedPresets;          // Lookset ids; kNoLookset means the current one
};

// What one request leaves for later ones.
struct KeptResults {
  std::shared_ptr<DecodedSource> decoded = std::make_shared<DecodedSource>();
  ZelRef<CZelImage> shrinkImage;   // by which steps judge the lighting; made by the first run that needs it
  std::vector<uint8_t> shrinkKey;  // of the decoded source that it was made of
  ZelRescaledEdits rescaledEdits;
};

// How all photos of one file use it at the same time. What is read or saved in one go has `lock` meanwhile.
// Requests for pictures read for as long as they run, and a save does not wait for them: it leaves the picture alone.
struct FileUse {
  const ZelRef<CZelLockObject> lock = MakeZel<CZelLockObject>();
  std::atomic<uint32_t> requests{0};  // grows under the lock only
  os::KeptDescriptor descriptor;      // of a file without a name, which the host names by one of its own
};

// Where all images of a file begin, and its main picture. A longer title that another program writes moves them.
using ImagePlaces = std::array<uint64_t, 7>;

// By what a file is known to hold another photo (see open/seen_picture.h).
struct SeenPicture {
  os::FileStamp file;               // when it was last looked at
  uint64_t size = 0;                // of the picture's data when it was first seen
  std::array<size_t, 16> blocks{};  // hashes of some of them; 0 for those that may still have to be written
  ImagePlaces places{};             // of the frame with which the file opens
};

struct PhotoState : PhotoLayers {
  // Looks at the name of the file only. `stream` stays null for a source that is null or cannot be copied.
  explicit PhotoState(const CZelStream* source);
  // A photo of its own. The layers are copied; tables and pictures are shared, since nobody changes those. Whoever
  // copies a photo holds its lock.
  explicit PhotoState(const PhotoState& other);
  // The same for as long as a request takes: with the other's camera and plug-in, which may be costly to make, and
  // without what only changes of settings ask for.
  struct ForRequest {};
  PhotoState(const PhotoState& other, ForRequest);
  PhotoState& operator=(const PhotoState&) = delete;

  // Null when the photo comes from memory.
  const CZelPath* filePath() const;
  bool usesLegacyEngine() const { return model && model->engineKind() == 2; }

  const ZelRef<CZelLockObject> lock = MakeZel<CZelLockObject>();

  const std::shared_ptr<FileUse> fileUse;

  ZelRef<CZelStream> stream;               // of its own, for reading only
  ZelRef<CZelModelObject> model;           // null for unknown cameras, and in copies of pictures that are not RAW
  ZelRef<CZelData> cameraParameterData;    // the lens data that process data are made with
  ZelRef<CZelObject> specialPluginObject;  // null: there is no special plug-in
  ZelRef<CZelProfile> looksetProfile;      // of the host, for any Lookset; null without one

  std::shared_ptr<SeenPicture> seen;  // changes under the lock of `fileUse`; null until the file was read
  ImagePlaces followedPlaces{};       // the last `seen->places` that the areas in `parse` have followed

  FileFacts facts;
  PhotoStatus status;
  PhotoModes modes;
  PendingWork pending;
  ZelCurveOnSliders curveOnSliders;  // restores the tone curve when its sliders are moved back
  KeptResults kept;
  uint32_t openChanges = 0;  // see ChangeScope; a copy has none
};

// Empty; without the settings that only RAW files have, for other files.
ZelRef<CZelRecipe> CreateMemoryRecipe(const FileFacts& facts);
// Makes process data when there are none.
CZelProcessData& EnsureProcessData(PhotoState& photo);
// A copy of the process data to change, which takes their place: requests that began with the old ones no longer bring
// tables back. Null when there are none.
CZelProcessData* ProcessDataToChange(PhotoState& photo);
// A photo that is not developed has no settings; its orientation stays when the host wants to keep that.
void DropAllSettings(PhotoState& photo);

}  // namespace zel
