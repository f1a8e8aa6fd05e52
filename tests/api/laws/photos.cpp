/*
 * Builds the sample photos for the law tests in memory, with no files read. Scene gives a colour
 * for any point, ScenePixels turns it into 16-bit samples with repeatable grain, and the helpers
 * pack those as JPEG, TIFF or raw bytes. RawShot is the step the raw helpers share: it lays out
 * the sensor and derives mosaic and thumbnail from one set of pixels. Travellers and Photos list
 * the results with the flags and size that belong to them; each list is built on its first call
 * and kept for the rest of the run.
 */
#include "tests/api/laws/photos.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <random>

#include "camera/model_table.h"
#include "tests/codec/jpeg_files.h"
#include "tests/support/lens_shots.h"

namespace zel::test::laws {
namespace {

constexpr tagZelSize kSize{320, 240}, kOddSize{301, 227};

std::string Text(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

tagZelRect WholeOf(tagZelSize size) {
  return {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
}

// The orientation goes only into the tag: the pixels stay as the scene has them, and `size` is the
// size before any turning.
std::string Jpeg(tagZelSize size, uint32_t orientation = 1) {
  const std::vector<uint16_t> pixels = ScenePixels(size, WholeOf(size));
  Bytes blueFirst(pixels.size());
  // Swaps red and blue and keeps the high byte: for i = 3, 4, 5 the source index is 5, 4, 3.
  for (size_t i = 0; i < pixels.size(); ++i) blueFirst[i] = static_cast<uint8_t>(pixels[i + 2 - 2 * (i % 3)] >> 8);
  JpegOptions options;
  options.shot.width = size.width;
  options.shot.height = size.height;
  options.shot.orientation = orientation;
  std::ranges::fill(options.shot.border, 0);
  options.picture = CompressJpeg(blueFirst, size.width, size.height, {.quality = 95});
  return Text(JpegPhoto(options).bytes);
}

std::string Tiff(tagZelSize size) {
  ByteWriter samples;
  for (const uint16_t sample : ScenePixels(size, WholeOf(size))) samples.Put(sample);
  Ifd ifd;
  // One uncompressed strip holds the whole picture, which is why the rows per strip (278) equal
  // the height (257); the two must change together.
  ifd.Long(256, {size.width}).Long(257, {size.height}).Short(258, {16, 16, 16}).Short(259, {1}).Short(262, {2});
  ifd.Short(277, {3}).Long(278, {size.height}).Short(284, {1}).Data("main", 273, 279, samples.Take());
  return Text(WriteTiff({ifd}).bytes);
}

// A camera and the sensor's masked columns and rows in front of the picture.
struct Camera {
  uint32_t index = 0;  // 0: the sample camera, the only one with colour data
  tagZelPoint border{};
  bool withLens = false;
};

struct RawShot {
  ShotOptions shot;
  std::vector<uint16_t> mosaic, thumbnail;

  // Camera 0 keeps what ShotOf provides and has a black level of 512; another index gets its own
  // model ID, an emptied extra maker note and black at 0. Callers add their own maker note entries
  // afterwards, since entries made before the reset would be lost.
  RawShot(const Camera& camera, tagZelSize size) {
    // A sensor with a masked border also gets 12 columns and rows behind the picture. Border {156,
    // 108} around 320x240 gives a sensor of 488x360.
    const uint32_t behind = camera.border.x == 0 ? 0 : 12;
    const auto left = static_cast<uint32_t>(camera.border.x), top = static_cast<uint32_t>(camera.border.y);
    const uint32_t width = left + size.width + behind, height = top + size.height + behind;
    const Sensor sensor{.black = static_cast<uint16_t>(camera.index == 0 ? 512 : 0)};
    shot = ShotOf(width, height, sensor);
    if (camera.index != 0) {
      shot.moreMakerNote = {};
      shot.modelID = GetModelIdFromIndex(camera.index);
    }
    // Left, top, right and bottom, the last two inclusive: {156, 108, 475, 347} for that same
    // sensor.
    std::ranges::copy(std::array{left, top, left + size.width - 1, top + size.height - 1}, shot.border);
    tagZelRect valid = WholeOf(size);
    valid.x = camera.border.x, valid.y = camera.border.y;
    const std::vector<uint16_t> pixels = ScenePixels({width, height}, valid);
    mosaic = MosaicOf(pixels, width, height, sensor);
    thumbnail = ThumbnailOf(pixels, width, height, sensor);
  }
};

// The scene does not go through this lens; the laws hold for whatever its corrections make of it.
LensRecord Lens(uint32_t recordingFormat = 0xFFFF) {
  return {.optics = {.darkening = 0.25, .bulge = -0.1, .redShift = 0.12, .blueShift = -0.1},
          .pitch = 65000,
          .recordingFormat = recordingFormat};
}

std::string Or2(const Camera& camera) {
  RawShot raw(camera, kSize);
  if (camera.withLens) Lens().AddTo(raw.shot);
  return Text(Or2Photo(raw.shot, raw.mosaic, raw.thumbnail).bytes);
}

std::string Or3WithSizes(const Camera& camera) {
  const RawShot raw(camera, kSize);
  Or3Options options;
  options.shot = raw.shot;
  options.mosaic = raw.mosaic;
  // Entries not set below stay 0xFFFF. The first holds the length in bytes: 60 entries of two
  // bytes make 120, so it has to follow the vector's size.
  std::vector<uint32_t> settings(60, 0xFFFF);
  settings[0] = 120;
  settings[3] = 7;                                 // the recording format that offers the sizes
  settings[13] = settings[14] = settings[42] = 0;  // the steps of the look
  if (camera.withLens) {
    // Only the recording format is handed on here; the other settings above are used just for a
    // shot without a lens.
    Lens(settings[3]).AddTo(options.shot);
  } else {
    options.shot.moreMakerNote.Short(0x0001, settings);
  }
  return Text(Or3Photo(options).bytes);
}

// Through a lens or none; `held` as the orientation tag has it.
std::string Small(uint32_t camera, tagZelSize size, uint32_t held, const std::optional<LensRecord>& lens, bool or3) {
  RawShot raw({.index = camera}, size);
  raw.shot.orientation = held;
  if (lens) lens->AddTo(raw.shot);
  return Text(or3 ? Or3Photo({.shot = raw.shot, .mosaic = raw.mosaic}).bytes
                  : Or2Photo(raw.shot, raw.mosaic, raw.thumbnail).bytes);
}

// With a crop that was chosen in the camera.
std::string SmallCropped(tagZelSize size, tagZelRect crop) {
  RawShot raw({}, size);
  const auto number = [](int32_t value) { return static_cast<uint32_t>(value); };
  // Size comes before position, unlike in tagZelRect: crop {16, 8, 64, 48} is stored as 0, 64, 48,
  // 16, 8. The casts are needed because braces refuse to narrow signed to unsigned.
  raw.shot.moreMakerNote.Long(0x009A, {0, number(crop.width), number(crop.height), number(crop.x), number(crop.y)});
  return Text(Or2Photo(raw.shot, raw.mosaic, raw.thumbnail).bytes);
}

std::string SmallCompact(bool correctedFringes, uint32_t held) {
  // The size is fixed here and must agree with kUsual, under which Travellers lists these photos.
  RawShot raw({.index = GetModelIndex(0x3640000)}, {96, 72});
  raw.shot.orientation = held;
  raw.shot.moreMakerNote.Long(0x4015, CompactLensRecord{.correctedFringes = correctedFringes}.Words());
  return Text(Or2Photo(raw.shot, raw.mosaic, raw.thumbnail).bytes);
}

}  // namespace

// Small photos that vary the format, camera, orientation, crop and lens record. The listed size is
// the one before turning or cropping, so the photo cropped to 64x48 still says kWide.
const std::vector<Photo>& Travellers() {
  constexpr tagZelSize kWide{96, 64}, kUsual{96, 72}, kSquare{72, 72};
  constexpr uint32_t kLying = 1, kTurnedLeft = 6, kOverhead = 3, kTurnedRight = 8;
  const LensRecord off = Lens(7);
  // All three copies start from `off` and end up switched on; `sharp` also has diffraction
  // correction and default centres. The photo with `withoutPitch` carries a lens record but is
  // listed without kLens, because its pitch is 0.
  LensRecord on = off, withoutPitch = off, sharp = off;
  on.switchedOn = withoutPitch.switchedOn = sharp.switchedOn = sharp.switchedDiffractionOn = true;
  withoutPitch.pitch = 0;
  sharp.centres.emplace();
  static const std::vector<Photo> photos = {
      {"Jpeg", "photo.jpg", kPictureFile, kWide, Jpeg(kWide)},
      {"UprightJpeg", "photo.jpg", kPictureFile, kWide, Jpeg(kWide, kTurnedLeft)},
      {"Tiff", "photo.tif", kPictureFile, kUsual, Tiff(kUsual)},
      {"Or2", "photo.or2", kRaw, kWide, Small(0, kWide, kLying, {}, false)},
      {"Or2CroppedByCamera", "photo.or2", kRaw, kWide, SmallCropped(kWide, {16, 8, 64, 48})},
      {"Or2ThatTellsItsShape", "photo.or2", kRaw, kWide, SmallCropped(kWide, {0, 0, 96, 64})},
      {"Or2OfEarlyCamera", "photo.or2", kRaw, kWide, Small(14, kWide, kTurnedLeft, {}, false)},
      {"Or2OfCompactCamera", "photo.or2", kRaw, kUsual, Small(43, kUsual, kTurnedRight, {}, false)},
      {"Or2OfCompactCameraWithCurves", "photo.or2", kRaw | kLens, kUsual, SmallCompact(false, kLying)},
      {"Or2OfCompactCameraThatCorrects", "photo.or2", kRaw | kLens, kUsual, SmallCompact(true, kTurnedLeft)},
      {"Or2WithLens", "photo.or2", kRaw | kLens, kWide, Small(0, kWide, kOverhead, off, false)},
      {"Or2ThatWasCorrected", "photo.or2", kRaw | kLens, kUsual, Small(68, kUsual, kTurnedLeft, on, false)},
      {"Or2WithoutPixelPitch", "photo.or2", kRaw, kWide, Small(68, kWide, kLying, withoutPitch, false)},
      {"Or3OfRecentCompactCamera", "photo.or3", kRaw | kLens, kUsual, Small(92, kUsual, kTurnedRight, on, true)},
      {"Or3OfNewestCamera", "photo.or3", kRaw | kLens, kSquare, Small(100, kSquare, kLying, off, true)},
      {"Or3ThatWasCorrected", "photo.or3", kRaw | kLens, kWide, Small(100, kWide, kTurnedLeft, sharp, true)},
      {"Or3OfLastCamera", "photo.or3", kRaw | kLens, kWide, Small(103, kWide, kOverhead, sharp, true)},
  };
  return photos;
}

// Larger photos with finer flags. The retouched entries are made by the same calls as "Jpeg" and
// "Or3", so only name and flags set them apart. Six names also occur in Travellers, hence a lookup
// has to say which list it means.
const std::vector<Photo>& Photos() {
  static const std::vector<Photo> photos = {
      {"Jpeg", "photo.jpg", kPictureFile, kSize, Jpeg(kSize)},
      {"OddTiff", "photo.tif", kPictureFile, kOddSize, Tiff(kOddSize)},
      {"Or2", "photo.or2", kRaw | kAutoBrightness | kColourData | kRawThumbnail, kSize, Or2({})},
      {"Or2OfEarlyCamera", "photo.or2", kRaw, kSize, Or2({.index = 14, .border = {42, 18}})},
      {"Or2OfCompactCamera", "photo.or2", kRaw | kRawThumbnail, kSize, Or2({.index = 43})},
      {"Or3", "photo.or3", kRaw | kAutoBrightness | kColourData | kRawSizes, kSize,
       Or3WithSizes({.border = {156, 108}})},
      {"Or3OfNewestCamera", "photo.or3", kRaw | kAutoBrightness | kRawSizes | kHdrMode | kCurveRows, kSize,
       Or3WithSizes({.index = 100, .border = {76, 58}})},
      {"Or2WithLens", "photo.or2", kRaw | kAutoBrightness | kColourData | kRawThumbnail | kLens, kSize,
       Or2({.withLens = true})},
      {"Or3OfNewestCameraWithLens", "photo.or3", kRaw | kAutoBrightness | kRawSizes | kLens | kCurveRows, kSize,
       Or3WithSizes({.index = 100, .border = {76, 58}, .withLens = true})},
      {"RetouchedJpeg", "photo.jpg", kPictureFile | kRetouched, kSize, Jpeg(kSize)},
      {"RetouchedOr3", "photo.or3", kRaw | kColourData | kRawSizes | kRetouched, kSize,
       Or3WithSizes({.border = {156, 108}})},
  };
  return photos;
}

const Photo& PhotoNamed(std::string_view name, const std::vector<Photo>& photos) {
  // An unknown name makes `find` return the end, whose index equals the size, so `at` throws
  // std::out_of_range instead of giving a wrong photo.
  return photos.at(static_cast<size_t>(std::ranges::find(photos, name, &Photo::name) - photos.begin()));
}

// Colours are on a scale of 0 to 255, with x and y running from 0 to 1 across the picture. Red
// rises to the right, blue downwards, and green ripples between 85 and 165.
std::array<double, 3> Scene(double x, double y) {
  std::array<double, 3> colour{50 + 150 * x, 125 + 22 * std::sin(31 * x + 9 * y) + 18 * std::sin(23 * y - 7 * x),
                               50 + 150 * y};
  const auto spot = [&](double centreX, double centreY, std::array<double, 3> paint) {
    // Full paint up to a distance of 0.06 from the centre, none from 0.09 on, and a linear blend
    // between: 0.075 gives one half.
    const double share = std::clamp((0.09 - std::hypot(x - centreX, y - centreY)) / 0.03, 0.0, 1.0);
    for (size_t c = 0; c < 3; ++c) colour[c] += (paint[c] - colour[c]) * share;
  };
  // One stripe spans 2π / 260, about 0.024 of the width, or nearly 8 pixels at 320. Red and blue
  // swing against each other while green stays at 125.
  const double stripe = 14 * std::sin(260 * x);
  spot(0.3, 0.3, {28, 26, 24});
  spot(0.7, 0.35, {215, 215, 210});
  spot(0.45, 0.7, {125 + stripe, 125, 125 - stripe});
  return colour;
}

// Gives red, green and blue per pixel, row by row, for the whole sensor. Coordinates count from
// the corner of `valid`, so the masked part is negative: with valid.y = 108 and 360 rows, y runs
// from -108 to 251.
std::vector<uint16_t> ScenePixels(tagZelSize sensor, tagZelRect valid) {
  constexpr int32_t kSeenAround = 8;  // sensors see a little more than the picture; the rest is masked
  // Default seeding repeats the same grain on each call, so equal arguments give equal pixels.
  std::minstd_rand grain;
  std::vector<uint16_t> pixels;
  for (int32_t y = -valid.y; y < static_cast<int32_t>(sensor.height) - valid.y; ++y)
    for (int32_t x = -valid.x; x < static_cast<int32_t>(sensor.width) - valid.x; ++x)
      for (const double code : Scene((x + 0.5) / valid.width, (y + 0.5) / valid.height)) {
        // 257 stretches 255 to 65535; the grain adds -384 to 384, about one and a half steps of an
        // 8-bit code.
        const double sample = code * 257 + static_cast<double>(grain() % 769) - 384;
        // Far outside the picture the ramps fall below zero, and converting a negative double to
        // uint16_t is undefined. The masked branch avoids that conversion, so the test has to stay
        // ahead of the cast.
        pixels.push_back(x < -kSeenAround || y < -kSeenAround ? 0 : static_cast<uint16_t>(sample));
      }
  return pixels;
}

}  // namespace zel::test::laws
