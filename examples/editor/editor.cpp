// A photo editor's day with one open photo: the calls that it makes, in the order in which it makes them. Where an
// editor would draw on the screen, this one writes a picture.
#include <algorithm>
#include <future>
#include <vector>

#include "../host.h"

using namespace host;

namespace {

constexpr char kUsage[] =
    "editor PHOTO X,Y OTHER    plays a user's edits on PHOTO, and gives OTHER some of its colour settings\n\n"
    "  X,Y    a place of PHOTO that ought to be grey, in pixels\n\n"
    "It saves the settings of both: take copies.\n";

void Show(ZelHandle picture, const std::string& name) { Write(picture, "editor-" + name + ".jpg"); }

// What a window takes: three bytes for each pixel, row after row without gaps.
std::vector<uint8_t> BytesOf(ZelHandle picture) {
  Check("bytes", ZelConvertImageHDRProcessMode(picture, 0));
  Check("bytes", ZelConvertImageColorSpace(picture, kZelColorSpace_sRGB));
  ZelImageDetail detail = {};
  Check("bytes", ZelGetImageDetailInformation(picture, &detail));
  const uint32_t rowBytes = detail.validWidth * 3;
  std::vector<uint8_t> bytes(size_t{rowBytes} * detail.validHeight);
  Object stream;
  Check("bytes", ZelCreateMemoryStreamFromPointer(bytes.data(), static_cast<uint32_t>(bytes.size()), stream.Out()));
  Check("bytes", ZelOutputImageToStream(picture, kZelImageType_RGB8, rowBytes, stream));
  return bytes;
}

// The first level: made once and kept. The sliders of some settings, such as noise reduction, need a new one for each
// move: "Sliders" in ZelCore.h names them.
Object StartPreview(ZelHandle photo) {
  Object start;
  Check("preview", ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_FastPreview,
                                     kZelProcessLV_1st, {}, {}, nullptr, start.Out()));
  return start;
}

// The second level, for every move of a slider: the trimmed photo with the settings of the moment, as the window has
// room for it.
Object Preview(ZelHandle photo, ZelHandle start) {
  constexpr double kWindow = 636;
  const auto trim = Get<tagZelRect>("preview", photo, kZelPropertyTrimRect);
  const double scale = std::min(1.0, kWindow / std::max(trim.width, trim.height));
  const tagZelSize size = {static_cast<uint32_t>(trim.width * scale), static_cast<uint32_t>(trim.height * scale)};
  Object picture;
  Check("preview", ZelProcessImageWithImageEx(photo, start, kZelProcessSequenceType_FastPreview, kZelProcessLV_2nd,
                                              trim, size, nullptr, picture.Out()));
  return picture;
}

// For a list of photos: cropped and with most of their settings. A photo without one gets a preview.
Object Thumbnail(ZelHandle photo) {
  const auto crop = Get<tagZelRect>("thumbnail", photo, kZelPropertyTrimRect);
  const auto whole = Get<tagZelSize>("thumbnail", photo, kZelPropertyTrimmedSize);
  tagZelSize small = {};
  Object picture;
  ZelError error = ZelGetPropertyData(photo, kZelPropertyThumbnailSize, 0, sizeof small, &small);
  if (error == kZelError_None) {
    const double scale = static_cast<double>(small.width) / whole.width;
    const auto scaled = [scale](int32_t length) { return static_cast<int32_t>(length * scale); };
    error = ZelProcessImageEx(photo, kZelImageSrc_Thumbnail, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                              {scaled(crop.x), scaled(crop.y), scaled(crop.width), scaled(crop.height)}, {}, nullptr,
                              picture.Out());
  }
  return error == kZelError_None ? std::move(picture) : Preview(photo, StartPreview(photo));
}

// RAW photos get another white balance, finished pictures and infrared shots other tone curves.
void ClickOnGrey(ZelHandle photo, ZelHandle shown, tagZelPoint place) {
  Object recipe;
  uint32_t hasWhiteBalance = 0;
  Check("click", ZelCreateRecipe(recipe.Out()));
  Check("click", ZelCanClickWhiteBalance(photo, &hasWhiteBalance));
  if (hasWhiteBalance) {
    Check("click", ZelGetClickWhiteBalanceRecipe(photo, place, 0, shown, recipe));
  } else {
    Object start, picture;
    Check("click", ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_RGBClick, kZelProcessLV_1st,
                                     {}, {}, nullptr, start.Out()));
    Check("click", ZelProcessImageWithImageEx(photo, start, kZelProcessSequenceType_RGBClick, kZelProcessLV_2nd,
                                              {place.x, place.y, 1, 1}, {}, nullptr, picture.Out()));
    ZelImageDetail detail = {};
    Check("click", ZelGetImageDetailInformation(picture, &detail));
    const auto sample = [&](ZelChannel channel) -> uint32_t {
      void* samples = nullptr;
      Check("click", ZelGetImageBufferPointer(picture, channel, &samples));
      return static_cast<uint16_t*>(samples)[detail.validY * detail.rowBytes / 2 + detail.validX];
    };
    const ZelClickedColor colour = {16, sample(kZelChannel_Red), sample(kZelChannel_Green), sample(kZelChannel_Blue)};
    Check("click", ZelGetClickRGBGammaRecipe(photo, 0, &colour, recipe));
  }
  Check("click", ZelSetRecipe(recipe, photo));
}

// `frame` is what the user drew on the photo as it was. Straightening leaves empty corners: the engine takes the
// trimming along and keeps it out of them, so an editor only reads it while the user moves the angle.
void Crop(ZelHandle photo, const tagZelRect& frame, double angle) {
  Set("crop", photo, kZelPropertyTrimRect, frame);
  Set("crop", photo, kZelPropertyFineRotation, angle);
}

// One step of undo: ZelReplaceRecipe gives it back to the photo.
Object SettingsOf(ZelHandle photo) {
  Object recipe;
  Check("undo", ZelCreateRecipe(recipe.Out()));
  Check("undo", ZelGetFullRecipe(photo, recipe));
  return recipe;
}

// All but what belongs to one shot: how it is turned, trimmed and retouched. Sharpness belongs to the look, which
// brings its own: add kZelPropertyGroup_Sharpness where the user has changed it. Automatic brightness of JPEG and TIFF
// files is then measured anew, as the example `develop` does.
Object SettingsToCopy(ZelHandle from) {
  Object groups, recipe;
  Check("copy", ZelCreateNumberArray(groups.Out()));
  for (const uint32_t group :
       {kZelPropertyGroup_Exposure, kZelPropertyGroup_WhiteBalance, kZelPropertyGroup_Lookset,
        kZelPropertyGroup_AutoBrightness, kZelPropertyGroup_ToneCurve, kZelPropertyGroup_NoiseReduction,
        kZelPropertyGroup_ColorSpace, kZelPropertyGroup_ColorAdjustment, kZelPropertyGroup_LensCorrection,
        kZelPropertyGroup_DualPhotodiode, kZelPropertyGroup_ToneCurveRow})
    Check("copy", ZelAddNumberArrayItem(groups, group));
  Check("copy", ZelCreateRecipe(recipe.Out()));
  Check("copy", ZelGetGroupRecipe(from, groups, recipe));
  return recipe;
}

// Copied settings on the disk.
void SavePreset(ZelHandle recipe, const char* path) {
  Object file;
  Check(path, ZelCreateFileStreamA(path, kZelFileCreation_CreateAlways, kZelFileAccess_Write, file.Out()));
  Check(path, ZelOpen(file));
  Check(path, ZelSerialize(recipe, file));
  Check(path, ZelClose(file));
}

Object LoadPreset(const char* path) {
  Object file, recipe;
  Check(path, ZelCreateFileStreamA(path, kZelFileCreation_OpenExisting, kZelFileAccess_Read, file.Out()));
  Check(path, ZelOpen(file));
  Check(path, ZelCreateRecipe(recipe.Out()));
  Check(path, ZelDeserialize(file, recipe));
  return recipe;
}

// How the photo was shot, in the frame that it has now.
Object AsShot(ZelHandle photo) {
  Object copy, ids, frame;
  Check("as shot", ZelCopyObject(photo, copy.Out()));
  Check("as shot", ZelRevertRecipeToCaptured(copy));
  Check("as shot", ZelCreateNumberArray(ids.Out()));
  for (const uint32_t id : {kZelPropertyOrientation, kZelPropertyFineRotation, kZelPropertyDistortionCorrection,
                            kZelPropertyRawSizeCode, kZelPropertyTrimRect, kZelPropertyHDRMode})
    Check("as shot", ZelAddNumberArrayItem(ids, id));
  Check("as shot", ZelCreateRecipe(frame.Out()));
  Check("as shot", ZelGetPartialRecipe(photo, ids, frame));
  Check("as shot", ZelSetRecipe(frame, copy));
  return copy;
}

// On a thread of its own, with a copy of the photo: the user goes on editing, or closes it.
std::future<void> Export(ZelHandle photo, const std::string& name) {
  Object copy;
  Check("export", ZelCopyObject(photo, copy.Out()));
  return std::async(std::launch::async, [copy = std::move(copy), name] {
    Show(Develop(copy, Get<tagZelRect>("export", copy, kZelPropertyTrimRect)), name);
  });
}

void Edit(const char* path, tagZelPoint grey, const char* otherPath) {
  Object photo = Open(path);
  Show(Thumbnail(photo), "thumbnail");
  Object start = StartPreview(photo);
  Show(Preview(photo, start), "opened");
  std::printf("a window would get %zu bytes of it\n", BytesOf(Preview(photo, start)).size());

  for (const double saturation : {110, 120, 130}) {  // the user drags a slider
    Set("saturation", photo, kZelPropertySaturation, saturation);
    Show(Preview(photo, start), "slider");
  }
  ClickOnGrey(photo, start, grey);
  start = StartPreview(photo);  // for the white balance, in case automatic brightness is on
  Show(Preview(photo, start), "grey");

  const Object before = SettingsOf(photo);
  const auto whole = Get<tagZelSize>("crop", photo, kZelPropertyTrimmedSize);
  const auto width = static_cast<int32_t>(whole.width), height = static_cast<int32_t>(whole.height);
  Crop(photo, {width / 4, height / 4, width / 2, height / 2}, 3);
  Show(Preview(photo, start), "cropped");

  const Object after = SettingsOf(photo);
  Check("undo", ZelReplaceRecipe(before, photo));
  Show(Preview(photo, start), "undone");
  Check("redo", ZelReplaceRecipe(after, photo));
  Show(Preview(photo, start), "redone");

  const Object asShot = AsShot(photo);
  Show(Develop(asShot, Get<tagZelRect>("as shot", asShot, kZelPropertyTrimRect)), "as-shot");

  SavePreset(SettingsToCopy(photo), "editor.preset");
  const Object other = Open(otherPath);
  Check(otherPath, ZelPasteRecipe(LoadPreset("editor.preset"), other));
  Check(otherPath, ZelCommitRecipe(other));
  Show(Thumbnail(other), "other");

  std::future<void> exported = Export(photo, "exported");
  Set<double>("saturation", photo, kZelPropertySaturation, 0);  // counts for the preview, no longer for the export
  Show(Preview(photo, start), "meanwhile");

  Check(path, ZelCommitRecipe(photo));
  start = {}, photo = {};  // the photo is closed
  exported.get();          // before the engine ends
}

}  // namespace

int main(int argc, char** argv) {
  tagZelPoint grey = {};
  if (argc != 4 || std::sscanf(argv[2], "%6d,%6d", &grey.x, &grey.y) != 2) return std::fputs(kUsage, stderr), 1;
  return WithEngine("editor", [&] { Edit(argv[1], grey, argv[3]); });
}
