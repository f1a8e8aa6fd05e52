/*
 * Draws one synthetic scene with soft-edged shapes and wraps it as JPEG, TIFF, HEIF, raw and movie
 * files held in memory, so that tests can develop each and compare it with the same formula.
 * LitScene gives the colour at a place, PixelsAt samples it at a size and keeps the result, and
 * the writers turn those samples into file bytes. Raw files go through RawShot, which lays the
 * pixels out as a sensor mosaic and describes them in matching shot options. The table in
 * ScenePhotos holds just the writers; a file is built when Take is called.
 */
#include "tests/api/laws/scene_photos.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "camera/model_table.h"
#include "platform/heif/heif_writer.h"
#include "proc/colour/heif_planes.h"
#include "tests/codec/jpeg_files.h"
#include "tests/support/raw_photo.h"
#include "tests/support/temporary_folder.h"

namespace zel::test::laws {
namespace {

// Both sides divide evenly by the divisors used here: 2 gives 192 x 128 and 4 gives 96 x 64. The
// 3:2 shape is also assumed by the spots in LitScene.
constexpr uint32_t kWidth = 384, kHeight = 256;
constexpr tagZelSize kSize{kWidth, kHeight};

std::string Text(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

// The scene at a part of the size, coded in 16 bits, with `border` pixels of that size around it.
const std::vector<uint16_t>& PixelsAt(uint32_t divisor, int32_t border = 0) {
  // Callers keep references to these vectors while others are added, which a std::map allows
  // because its entries never move. An empty vector means not drawn yet.
  static std::map<std::pair<uint32_t, int32_t>, std::vector<uint16_t>> made;  // most files show the same ones
  std::vector<uint16_t>& pixels = made[{divisor, border}];
  if (!pixels.empty()) return pixels;
  const int32_t width = kWidth / divisor, height = kHeight / divisor;
  // Sampling at pixel centres keeps places equal at every size: the first pixel at divisor 4 lies
  // at 0.5 / 96, the middle of the first four full-size pixels at 2 / 384. Border pixels get
  // places below 0 or above 1.
  for (int32_t y = -border; y < height + border; ++y)
    for (int32_t x = -border; x < width + border; ++x)
      for (const double code : LitScene((x + 0.5) / width, (y + 0.5) / height))
        pixels.push_back(static_cast<uint16_t>(std::lround(code * 257)));
  return pixels;
}

std::vector<uint8_t> JpegAt(uint32_t divisor) {
  const std::vector<uint16_t>& pixels = PixelsAt(divisor);
  Bytes blueFirst(pixels.size());
  // The index swaps red and blue within each pixel and leaves green: offsets 0, 1, 2 read 2, 1, 0.
  // Dividing by 257 undoes the scaling of PixelsAt, dropping the fraction of a code.
  for (size_t i = 0; i < pixels.size(); ++i) blueFirst[i] = static_cast<uint8_t>(pixels[i + 2 - 2 * (i % 3)] / 257);
  return CompressJpeg(blueFirst, kWidth / divisor, kHeight / divisor, {.quality = 97});
}

std::string Jpeg() {
  JpegOptions options;
  options.shot = ShotOf(kWidth, kHeight);
  options.shot.moreMakerNote = {};
  options.picture = JpegAt(1);
  options.thumbnail = JpegAt(4);
  return Text(JpegPhoto(options).bytes);
}

std::string Tiff() {
  ByteWriter samples;
  for (const uint16_t sample : PixelsAt(1)) samples.Put(sample);
  Ifd ifd;
  // Uncompressed RGB with interleaved samples. Rows per strip equals the height, so a single strip
  // holds the whole picture, and one offset and one length suffice.
  ifd.Long(256, {kWidth}).Long(257, {kHeight}).Short(258, {16, 16, 16}).Short(259, {1}).Short(262, {2});
  ifd.Short(277, {3}).Long(278, {kHeight}).Short(284, {1}).Data("main", 273, 279, samples.Take());
  return Text(WriteTiff({ifd}).bytes);
}

// As the newest cameras write it: HDR codes, and the Exif data of a shot.
std::string Heif() {
  const auto image = CZelImage::Create(kSize, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  const std::vector<uint16_t>& pixels = PixelsAt(1);
  // PixelsAt interleaves the channels while this image is planar, so sample c of each pixel goes
  // to plane c.
  for (uint32_t c = 0; c < 3; ++c)
    for (uint32_t y = 0; y < kHeight; ++y)
      for (uint32_t x = 0; x < kWidth; ++x)
        image->Samples<uint16_t>(c)[static_cast<int32_t>(y)][x] = pixels[(size_t{y} * kWidth + x) * 3 + c];
  ShotOptions shot = ShotOf(kWidth, kHeight);
  shot.moreMakerNote = {};
  shot.moreMakerNote.Long(0x404B, {769});  // the brightest light: 1000 cd/m2
  HeifContent content;
  content.primary = *ToHeifPicture(*image);
  content.cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  // The folder must live until the file has been read back into the returned string.
  const TemporaryFolder folder;
  if (!WriteHeifFile(folder.wide("photo.hif"), content)) throw std::runtime_error("no HEIF file");
  return folder.Read("photo.hif");
}

// One shot by a camera, whose sensor sees `border` pixels more than the picture on each side. Model index 0 is the
// sample camera, the only one with colour data and a black level.
struct RawShot {
  uint32_t model = 0;
  // Reads `model`, which therefore has to be declared first. A shot that gives its own sensor
  // bypasses this initializer and takes the black level that Sensor has by default.
  Sensor sensor{.black = static_cast<uint16_t>(model == 0 ? 512 : 0)};
  uint32_t border = 0;

  ShotOptions Options() const {
    const uint32_t width = kWidth + 2 * border, height = kHeight + 2 * border;
    ShotOptions shot = ShotOf(width, height, sensor);
    if (model != 0) shot.modelID = GetModelIdFromIndex(model), shot.moreMakerNote = {};
    // The last column and row are inclusive: a border of 16 gives 16, 16, 399, 271 on a sensor of
    // 416 x 288.
    std::ranges::copy(std::array{border, border, border + kWidth - 1, border + kHeight - 1}, shot.border);
    shot.preview = JpegAt(1);
    shot.thumbnail = JpegAt(4);
    return shot;
  }
  // The border shrinks with the picture, so it should divide evenly: 16 at divisor 2 leaves 8 on
  // each side, a mosaic of 208 x 144.
  std::vector<uint16_t> Mosaic(uint32_t divisor = 1) const {
    const uint32_t around = border / divisor;
    return MosaicOf(PixelsAt(divisor, static_cast<int32_t>(around)), kWidth / divisor + 2 * around,
                    kHeight / divisor + 2 * around, sensor);
  }
};

std::string Or2(const RawShot& raw) {
  return Text(Or2Photo(raw.Options(), raw.Mosaic(), ThumbnailOf(PixelsAt(1), kWidth, kHeight, raw.sensor)).bytes);
}

// Where green beside red is not the first cell, the picture begins behind the first row and column.
std::string Or2WithPattern(uint32_t pattern) { return Or2({.sensor = {.pattern = pattern}, .border = 16}); }

// Nobody balances the white of infrared light.
std::string Infrared() { return Or2({.sensor = {.red = 1024, .blue = 1024, .pattern = 5}, .border = 16}); }

// Stores three values for each pixel instead of a mosaic, so the mosaic handed to Or2Photo is
// empty and the picture travels in `shot.frame`.
std::string SmallRaw() {
  const RawShot raw{.sensor = {.balanced = true}};
  const std::vector<uint16_t>& pixels = PixelsAt(1);
  const std::vector<uint16_t> light = LightOf(pixels);
  ShotOptions shot = raw.Options();
  shot.frame = SmallRawFrame(
      kWidth, kHeight,
      [&](int32_t x, int32_t y) {
        // LightOf's result is indexed like the pixels, three interleaved samples each, and scaled
        // to run from 0 to 1.
        const uint16_t* at = &light[(static_cast<size_t>(y) * kWidth + static_cast<size_t>(x)) * 3];
        return std::array{at[0] / 65535.0, at[1] / 65535.0, at[2] / 65535.0};
      },
      [](double value) { return static_cast<int>(std::lround(value)); });
  std::vector<uint32_t> settings(60);
  // Resizing the list means changing the first entry too: 60 values of two bytes make 120.
  settings[0] = 120, settings[46] = 1;  // its length in bytes, and the small size
  shot.moreMakerNote.Short(0x0001, settings);
  return Text(Or2Photo(shot, {}, ThumbnailOf(pixels, kWidth, kHeight, {.red = 1024, .blue = 1024})).bytes);
}

std::string Or3(const RawShot& raw) {
  Or3Options options;
  options.shot = raw.Options();
  options.mosaic = raw.Mosaic();
  options.reduced = raw.Mosaic(2);
  const uint32_t start = raw.border / 2;
  // Inclusive like the full-size border, in pixels of the half-size mosaic: a border of 16 gives
  // 8, 8, 199, 135.
  options.reducedCrop = {start, start, start + kWidth / 2 - 1, start + kHeight / 2 - 1};
  return Text(Or3Photo(options).bytes);
}

std::string Movie() {
  const RawShot raw;
  Or3Options options;
  options.shot = raw.Options();
  options.movie = true;
  options.depth = 12;
  options.mosaic = raw.Mosaic();
  // Drops two bits to suit the depth of 12; a sample at the black level of 512 becomes 128.
  for (uint16_t& sample : options.mosaic) sample /= 4;
  return Text(Or3Photo(options).bytes);
}

}  // namespace

// Writes the file anew on each call. The size is that of the picture, without any sensor border.
Photo ScenePhoto::Take() const { return {name, fileName, traits, kSize, write()}; }

// Names become test names, so they must be unique and alphanumeric. The roads test also looks for
// "Tiff", "Movie", "Pattern" and "Infrared" in them to choose its tolerances and roads. Traits
// must match what the writer puts in: without kRawThumbnail, for instance, the thumbnail of a raw
// file is not compared.
const std::vector<ScenePhoto>& ScenePhotos() {
  constexpr uint32_t kOr2 = kRaw | kAutoBrightness | kRawThumbnail, kOr2WithColours = kOr2 | kColourData;
  static const std::vector<ScenePhoto> photos = {
      {"Jpeg", "photo.jpg", kPictureFile, Jpeg},
      {"Tiff", "photo.tif", kPictureFile, Tiff},
      {"Heif", "photo.hif", kPictureFile, Heif},
      {"Or2", "photo.or2", kOr2WithColours, [] { return Or2({}); }},
      {"Or2OfCamera14", "photo.or2", kRaw | kRawThumbnail, [] { return Or2({.model = 14}); }},
      {"Or2OfCamera43", "photo.or2", kRaw | kRawThumbnail, [] { return Or2({.model = 43}); }},
      {"Or2OfCamera68", "photo.or2", kOr2, [] { return Or2({.model = 68}); }},
      {"Or2OfCamera78", "photo.or2", kOr2, [] { return Or2({.model = 78}); }},
      {"Or2OfCamera94", "photo.or2", kOr2, [] { return Or2({.model = 94}); }},
      {"Or2OfCamera100", "photo.or2", kOr2, [] { return Or2({.model = 100}); }},
      {"Or2OfCamera102", "photo.or2", kOr2, [] { return Or2({.model = 102}); }},
      {"Or2WithPattern1", "photo.or2", kOr2WithColours & ~kRawThumbnail, [] { return Or2WithPattern(1); }},
      {"Or2WithPattern3", "photo.or2", kOr2WithColours & ~kRawThumbnail, [] { return Or2WithPattern(3); }},
      {"Or2WithPattern4", "photo.or2", kOr2WithColours & ~kRawThumbnail, [] { return Or2WithPattern(4); }},
      {"Infrared", "photo.or2", kRaw, Infrared},
      {"SmallRaw", "photo.or2", kOr2, SmallRaw},
      {"Or3", "photo.or3", kOr2WithColours, [] { return Or3({}); }},
      {"Or3WithPattern4", "photo.or3", kOr2WithColours, [] { return Or3({.sensor = {.pattern = 4}, .border = 16}); }},
      {"Or3OfCamera102", "photo.or3", kOr2, [] { return Or3({.model = 102}); }},
      {"Movie", "photo.mov", kOr2WithColours, Movie},
  };
  return photos;
}

std::array<double, 3> LitScene(double x, double y) {
  constexpr double kSoft = 0.012;
  // A smooth edge instead of a jump: 0.5 on the edge itself and about 0.88 at 0.012 beyond it,
  // which is some 4.6 pixels of the full width.
  const auto step = [](double at, double edge) { return 1 / (1 + std::exp((edge - at) / (kSoft / 2))); };
  const double ramp = 15 + 225 * x;
  std::array<double, 3> colour{ramp, ramp, ramp};

  // Two rows of six patches between 0.28 and 0.72 of the height. The roads test expects the last
  // patch of the upper row to be white, and reads it at 11/12 across and 2/5 down.
  constexpr std::array<double, 3> kPatches[2][6] = {
      {{200, 120, 100}, {110, 150, 90}, {90, 110, 170}, {220, 205, 120}, {160, 90, 140}, {245, 244, 240}},
      {{60, 45, 40}, {240, 215, 195}, {150, 175, 200}, {128, 128, 128}, {180, 140, 60}, {20, 22, 25}},
  };
  for (size_t row = 0; row < 2; ++row)
    for (size_t column = 0; column < 6; ++column) {
      const double left = static_cast<double>(column) / 6, top = 0.28 + 0.22 * static_cast<double>(row);
      // The outer columns have no outer edge, so their patches run on into a sensor border.
      // Patches are blended in turn: on the seam between two neighbours the second takes half, the
      // first keeps a quarter, and a quarter of the ramp remains.
      const double share = (column == 0 ? 1 : step(x, left)) * (column == 5 ? 1 : 1 - step(x, left + 1.0 / 6)) *
                           step(y, top) * (1 - step(y, top + 0.22));
      for (size_t c = 0; c < 3; ++c) colour[c] += (kPatches[row][column][c] - colour[c]) * share;
    }

  // Below the patches everything fades to an even grey of 110, which leaves room for the spots:
  // their centres reach from 30 to 220.
  const double below = step(y, 0.72);
  for (double& channel : colour) channel += (110 - channel) * below;
  constexpr std::array<double, 3> kSpots[] = {{90, 0, 0}, {0, 90, 0}, {0, 0, 90}, {110, 110, 110}, {-80, -80, -80}};
  for (size_t i = 0; i < std::size(kSpots); ++i) {
    // Distances across are stretched by 1.5, the ratio of width to height, which makes the spots
    // round in pixels. Centres lie at 0.1, 0.3, 0.5, 0.7 and 0.9.
    const double dx = (x - 0.1 - 0.2 * static_cast<double>(i)) * 1.5, dy = y - 0.86;
    const double share = std::exp(-(dx * dx + dy * dy) / (2 * 0.03 * 0.03));
    for (size_t c = 0; c < 3; ++c) colour[c] += kSpots[i][c] * share;
  }
  return colour;
}

}  // namespace zel::test::laws
