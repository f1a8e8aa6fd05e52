/*
 * Finds an optional module, keeps its entry points in one table shared by the process, and calls
 * through that table for photo objects that each hold a handle of their own. Loading fills the
 * table and opens the handles before the plug-in is initialized; unloading goes the other way and
 * ends with an empty table. An object keeps a description of its main image, which goes along with
 * the pixel and map changes and is replaced when the plug-in tells its own geometry. Operations
 * test handle and entry first, so a missing function gives false or null.
 */
#include "modules/special_plugin.h"

#include <algorithm>

#include "colour/curves/gain_table_files.h"
#include "modules/own_module.h"

using namespace zel;

namespace {

constexpr size_t kLongestPath = 259;  // plug-ins have room for so many characters and their end
constexpr uint32_t kSpareSamples = 32;

// Changes at start and end only. Each may be null.
struct Entries {
  decltype(&ZelSPTerminate) terminate;
  decltype(&ZelSPCreateHandle) createHandle;
  decltype(&ZelSPGetMainImageInfo) getMainImageInfo;
  decltype(&ZelSPGetMainImageData) getMainImageData;
  decltype(&ZelSPGetLensInfo) getLensInfo;
  decltype(&ZelSPModifyPixel_RGB) modifyPixel;
  decltype(&ZelSPModifyPlanar_RGB) modifyPlanes;
  decltype(&ZelSPModifyPlanar_8bitMap) modifyMap;
  decltype(&ZelSPSetMapInfo) setMapInfo;
} plugin{};

OpenHandles& Handles() {
  static auto& handles = *new OpenHandles;  // photos may outlive static objects
  return handles;
}

// Every later step finds its pixels by the valid area.
bool IsSound(const ZelSPImage& image) {
  // The sums are made in 64 bits, since an offset near 2^32 would wrap and seem to fit. The last
  // test keeps the byte count in CreateMainImage within 32 bits: 65536 x 32768 samples are one
  // more than the 2147483647 allowed, and their bytes would wrap to 0.
  return image.validWidth != 0 && image.validHeight != 0 && uint64_t{image.validX} + image.validWidth <= image.width &&
         uint64_t{image.validY} + image.validHeight <= image.height &&
         uint64_t{image.width} * image.height <= UINT32_MAX / sizeof(uint16_t);
}

struct CurveRow {
  const uint16_t* from;
  int16_t* to;
};
// All rows of a curve share one count. A count of 0 or above `most` leaves both the arrays and
// `taken` as they were, so one unusable curve does not spoil the others.
void TakeCurve(uint16_t count, uint16_t most, int16_t& taken, std::initializer_list<CurveRow> rows) {
  if (count < 1 || count > most) return;
  taken = static_cast<int16_t>(count);
  for (const CurveRow& row : rows) std::copy_n(row.from, count, row.to);
}

}  // namespace

void ZelLoadSpecialPlugin() {
  // The subfolder is tried only when the library's own folder has no such module.
  auto module = LoadOwnModule(u"ZelSpecialPlugin.so");
  if (!module) module = LoadOwnModule(u"Extension/ZelSpecialPlugin.so");
  if (!module) return;
  // The pointers stored below outlive this local object.
  module.Keep();
#define ENTRY(name) module.Entry<decltype(name)>(#name)
  // The values are matched to the fields of Entries by position, so both lists must keep the same
  // order.
  plugin = {ENTRY(ZelSPTerminate),        ENTRY(ZelSPCreateHandle),         ENTRY(ZelSPGetMainImageInfo),
            ENTRY(ZelSPGetMainImageData), ENTRY(ZelSPGetLensInfo),          ENTRY(ZelSPModifyPixel_RGB),
            ENTRY(ZelSPModifyPlanar_RGB), ENTRY(ZelSPModifyPlanar_8bitMap), ENTRY(ZelSPSetMapInfo)};
  // Handles are opened before the plug-in's own start, and the release function goes to them, not
  // into the table.
  Handles().Open(ENTRY(ZelSPReleaseHandle));
  if (const auto initialize = ENTRY(ZelSPInitialize)) initialize();
#undef ENTRY
}

// Handles are closed while the plug-in still runs, and only then is it told to end. Clearing the
// table makes later operations fail at their test instead of calling an ended plug-in. Without a
// plug-in the same steps run, with no end call.
void ZelUnloadPlugins() {
  Handles().Close();
  if (plugin.terminate) plugin.terminate();
  plugin = {};
  OwnGainTableFiles().Forget();
}

ZelRef<CZelSpecialPluginObject> zel::CreateSpecialPluginObject(std::u16string_view path,
                                                               const ZelImageAreaRecord& mainImage) {
  // A longer path is refused, not cut, because a cut one would name another file.
  if (!plugin.createHandle || path.empty() || path.size() > kLongestPath) return nullptr;
  auto object = MakeZel<CZelSpecialPluginObject>(path, mainImage);
  return object->HasHandle() ? object : nullptr;
}

CZelSpecialPluginObject::CZelSpecialPluginObject(std::u16string_view path, const ZelImageAreaRecord& mainImage)
    : CZelObject(kZelObjectType_Object), path_(path), handle_(Handles()) {
  Describe(mainImage);
  // Filled in the body, when path_ is already set. The plug-in gets path_ and not the argument,
  // because a view need not end in a null character. The scratch bytes last only for this call.
  handle_.Fill([this](void** handle) {
    uint8_t scratch[128] = {};
    return plugin.createHandle(path_.c_str(), scratch, handle);
  });
}

// Passes on the current area, which may be the one that the plug-in told, not the one from the
// file.
ZelRef<CZelObject> CZelSpecialPluginObject::Clone() const { return CreateSpecialPluginObject(path_, mainImage_); }

// The one place that sets mainImage_ and description_, so that the two cannot drift apart.
void CZelSpecialPluginObject::Describe(const ZelImageAreaRecord& mainImage) {
  mainImage_ = mainImage;
  description_.word = mainImage.format;
  description_.width = mainImage.width;
  description_.height = mainImage.height;
  description_.validX = static_cast<uint32_t>(mainImage.x);
  description_.validY = static_cast<uint32_t>(mainImage.y);
  description_.validWidth = mainImage.validWidth;
  description_.validHeight = mainImage.validHeight;
}

// A refusal or an unsound answer leaves the earlier description in force.
std::optional<CZelSpecialPluginObject::MainImageInfo> CZelSpecialPluginObject::GetMainImageInfo() {
  ZelSPImage image{};
  if (!HasHandle() || !plugin.getMainImageInfo || plugin.getMainImageInfo(handle_.get(), &image) != 0 ||
      !IsSound(image))
    return std::nullopt;
  // The casts to signed keep their value: IsSound has bounded the width and height by 2147483647,
  // and the offsets lie below them.
  Describe({.present = 1,
            .format = static_cast<uint16_t>(image.word),
            .reserved = 0,
            .offset = 0,
            .size = 0,
            .width = image.width,
            .height = image.height,
            .x = static_cast<int32_t>(image.validX),
            .y = static_cast<int32_t>(image.validY),
            .validWidth = image.validWidth,
            .validHeight = image.validHeight});
  return MainImageInfo{mainImage_, image.pattern};
}

ZelRef<CZelImage> CZelSpecialPluginObject::CreateMainImage() {
  // The query must come before the size is read, since it replaces mainImage_; it also tests the
  // handle.
  if (!plugin.getMainImageData || !GetMainImageInfo()) return nullptr;
  const tagZelSize size{mainImage_.width, mainImage_.height};
  // The image keeps the true size, while its memory has 32 more samples each way.
  auto image = CZelImage::Create(size, kZelColorModel_Mosaic, kZelPixelOrder_Interleaved, false, 16,
                                 tagZelSize{size.width + kSpareSamples, size.height + kSpareSamples});
  // Counts the picture without the spare samples: 6000 x 4000 gives 48000000 bytes. IsSound has
  // ruled out an overflow.
  const uint32_t bytes = size.width * size.height * uint32_t{sizeof(uint16_t)};
  return plugin.getMainImageData(handle_.get(), image->planes[0], bytes) == 0 ? image : nullptr;
}

// True means that the plug-in answered, even if no curve had a usable count.
bool CZelSpecialPluginObject::GetLensInfo(ZelLensEntry& entry) const {
  ZelSPLens lens{};
  if (!HasHandle() || !plugin.getLensInfo || plugin.getLensInfo(handle_.get(), &lens) != 0) return false;
  TakeCurve(lens.vignettingCount, kZelSPLensPoints, entry.VignettingNum,
            {{lens.vignetting, entry.Vignetting}, {lens.vignettingBase, entry.VignettingBase}});
  // Distortion and aberration may have one point fewer than vignetting.
  TakeCurve(lens.distortionCount, kZelSPLensPoints - 1, entry.DistortionNum,
            {{lens.distortion, entry.Distortion}, {lens.distortionBase, entry.DistortionBase}});
  TakeCurve(lens.aberrationCount, kZelSPLensPoints - 1, entry.ChromaticAberrationNum,
            {{lens.aberrationRed, entry.ChromaticAberrationR},
             {lens.aberrationBlue, entry.ChromaticAberrationB},
             {lens.aberrationBase, entry.ChromaticAberrationBase}});
  return true;
}

// Offers a single black pixel and drops the result; only the plug-in's acceptance counts.
bool CZelSpecialPluginObject::ProbeModifyPlanarRGB() const {
  uint16_t red = 0, green = 0, blue = 0;
  return ModifyPlanarRGB(kZelSPStage_Luminance, {1, 1}, &red, &green, &blue);
}

bool CZelSpecialPluginObject::ModifyPixelRGB(uint32_t stage, uint32_t column, uint32_t row, uint32_t* bitDepth,
                                             std::array<uint32_t, 3>& rgb) const {
  // The plug-in works on copies, so `rgb` changes only after it reports success.
  auto [red, green, blue] = rgb;
  if (!HasHandle() || !plugin.modifyPixel ||
      plugin.modifyPixel(handle_.get(), &description_, stage, column, row, bitDepth, &red, &green, &blue) != 0)
    return false;
  rgb = {red, green, blue};
  return true;
}

// Works in place on three separate planes, each of which must be there; 0 from the plug-in means
// success.
bool CZelSpecialPluginObject::ModifyPlanarRGB(uint32_t stage, tagZelSize size, uint16_t* red, uint16_t* green,
                                              uint16_t* blue) const {
  return HasHandle() && plugin.modifyPlanes && red && green && blue &&
         plugin.modifyPlanes(handle_.get(), &description_, stage, size.width, size.height, red, green, blue) == 0;
}

bool CZelSpecialPluginObject::CanModifyPlanar8bitMap() const { return HasHandle() && plugin.modifyMap; }

bool CZelSpecialPluginObject::ModifyPlanar8bitMap(const ZelSPMap& map, const std::array<uint32_t, 3>& parameters,
                                                  void* data) const {
  return CanModifyPlanar8bitMap() && data &&
         plugin.modifyMap(handle_.get(), &description_, &map, parameters[0], parameters[1], parameters[2], data) == 0;
}

// Here a nonzero answer counts as success, while the other calls take 0 for it.
bool CZelSpecialPluginObject::SetMapInfo(const ZelSPMap& map, void* data) const {
  return HasHandle() && plugin.setMapInfo && data && plugin.setMapInfo(handle_.get(), &map, data) != 0;
}
