// White balance of every generation of cameras. The photo shows greys side by side, each under another light, and the
// camera's colour data know all of these lights: a mode must make its own grey neutral.
#include <array>

#include "tests/api/patch_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// How much red and blue the sensor sees of a grey, beside a green of 1.
struct Light {
  // Both are fractions of green. Under {0.5, 0.64} a grey of 0.18 reaches the sensor as 0.09 in
  // red and about 0.115 in blue, and a balance has to multiply by the reciprocals.
  double red, blue;
};
using Words = std::vector<uint32_t>;

// In the order of the level sets of the colour data; the last light is known only to their table of temperatures.
constexpr uint32_t kModes[] = {kZelWhiteBalance_AsShot,  kZelWhiteBalance_Auto,    kZelWhiteBalance_Preset1,
                               kZelWhiteBalance_Preset2, kZelWhiteBalance_Preset8, kZelWhiteBalance_Preset3,
                               kZelWhiteBalance_Preset4, kZelWhiteBalance_Preset5, kZelWhiteBalance_Temperature};
// Eight stripes have a level set each and the ninth has only the temperature table, so the photo
// is 9 * 40 = 360 pixels wide. Its 160 rows hold the two greys, 80 rows each.
constexpr uint32_t kSets = 8, kStripe = 40, kWidth = kStripe * std::size(kModes), kHeight = 160;
// The temperature at which the ninth stripe is neutral. TemperatureRow is built around it.
constexpr double kKelvin = 3200;
constexpr double kGreys[] = {0.18, 0.02};  // above and below; the dark one shows a wrong black level

// A ramp of greys in the light of the shot instead: the sensor is full from 1 on in green, from 2.5 on in every colour.
constexpr double kRamp[kWidth / kStripe] = {0.01, 0.03, 0.1, 0.18, 0.35, 0.5, 3, 6, 12};
// The index of the first patch in kRamp that is full in every colour. Patches before it must
// follow the balance, and those from it on must stay white.
constexpr size_t kBlown = 6;
constexpr Light kDaylight{0.5, 0.64};

// Where a camera keeps things in its colour data, in bytes.
struct Layout {
  // Unlike the offsets below, this is a count of 16-bit words. Zero marks a camera without colour
  // data.
  uint32_t words;
  // Offsets of the level sets in the order of kModes, so entry i belongs to stripe i.
  std::array<uint32_t, kSets> sets;
  // Tells how a row of the temperature table is laid out: Chroma rows have five words, the other
  // two forms have four and differ in where the key stands.
  enum { Chroma, KeyFirst, KeyThird } rowForm;
  // An offset of 0 for white means that the layout has no such entry, and ColourData then leaves
  // it out.
  uint32_t rows, shiftSteps, black, keys, brightness, outputBase, white;
};

// A camera to be tested: its model index, the layout of its colour data and the light its ninth
// stripe is shot in. The mosaic and the maker note both take their lights from here, so the two
// agree by construction.
struct Camera {
  uint32_t index;
  Layout layout = {};  // none for the two oldest, which have a table of presets
  // What the sensor sees of a grey at kKelvin. For cameras with colour data any values would do,
  // as their table is computed from it; the two oldest need one that fits their built-in table.
  Light lamp = {0.7, 0.45};

  bool IsOldest() const { return layout.words == 0; }
  // Every stripe gets a different light: stripe 0 has {0.4, 0.8}, stripe 7 has {0.68, 0.52}. A
  // mode that reads the wrong level set therefore leaves a visible tint.
  Light LightOf(uint32_t stripe) const {
    return stripe < kSets ? Light{0.4 + 0.04 * stripe, 0.8 - 0.04 * stripe} : lamp;
  }
  // R, G1, G2, B. The oldest cameras take it off themselves.
  std::array<uint32_t, 4> Black() const {
    // The levels differ by colour on purpose. In the dark grey, red under the first light counts
    // only about 16383 * 0.02 * 0.4 = 131 above black, so taking 512 instead of 480 would lose a
    // quarter of it.
    return IsOldest() ? std::array{0u, 0u, 0u, 0u} : std::array{480u, 512u, 512u, 560u};
  }
};

// The fifth offset is smaller than the fourth in each of these, because kModes names Preset8
// before Preset3 while the data keep its levels ahead of those of Preset2.
constexpr std::array<uint32_t, kSets> kSets3 = {0x08E, 0x098, 0x110, 0x124, 0x11A, 0x12E, 0x138, 0x14C},
                                      kSets9 = {0x07E, 0x088, 0x100, 0x114, 0x10A, 0x11E, 0x128, 0x13C},
                                      kSets12 = {0x07E, 0x088, 0x10A, 0x11E, 0x114, 0x128, 0x132, 0x146},
                                      kSets17 = {0x0AA, 0x0C8, 0x12C, 0x140, 0x136, 0x14A, 0x154, 0x168};
// clang-format off
constexpr Layout kLayout1 = {1306, {0x08E, 0x098, 0x0B6, 0x0CA, 0x0C0, 0x0D4, 0x0DE, 0x0F2},
                             Layout::Chroma, 0x174, 0x20A, 0x210, 0x522, 0x552, 0x558, 0};
constexpr Layout kLayout3 = {1756, kSets3, Layout::KeyFirst, 0x214, 0x28C, 0x292, 0x520, 0x550, 0x554, 0x638};
constexpr Layout kLayout12 = {1570, kSets12, Layout::KeyFirst, 0x20E, 0x286, 0x28C, 0x51A, 0x54A, 0x54E, 0x61C};
constexpr Layout kLayout17 = {2461, kSets17, Layout::KeyFirst, 0x230, 0x2A8, 0x2AE, 0x53C, 0x56C, 0x570, 0x654};
// Cameras that share a layout are listed on their own all the same, since the model decides how
// the data are read. Each index may appear only once, as it also names the test.
constexpr Camera kCameras[] = {
    // A body of these two series sees 3200 K as their built-in table says, but for its own deviation.
    {1, {}, {726 * 1.1 / 1024, 469 * 0.9 / 1024}},
    {2, {}, {896 * 1.1 / 1024, 537 * 0.9 / 1024}},
    {7, {653, {0x044, 0x030, 0x04E, 0x062, 0x058, 0x06C, 0x076, 0x08A},
         Layout::KeyThird, 0x148, 0x1FE, 0x23C, 0x50E, 0x4E8, 0x4EC, 0}},
    {11, {582, {0x032, 0x03C, 0x046, 0x05A, 0x050, 0x064, 0x06E, 0x078},
          Layout::KeyThird, 0x096, 0x10E, 0x14C, 0x480, 0x46A, 0x46E, 0}},
    {14, {676, {0x07E, 0x088, 0x09C, 0x0B0, 0x0A6, 0x0BA, 0x0C4, 0x0D8},
          Layout::KeyFirst, 0x10A, 0x182, 0x188, 0x49A, 0x51E, 0x524, 0}},
    {20, {512, {0x07E, 0x088, 0x0CE, 0x0E2, 0x0D8, 0x0EC, 0x0F6, 0x10A},
          Layout::KeyFirst, 0x178, 0x1F0, 0x1F6, 0x308, 0x338, 0x33C, 0x3C6}},
    {28, {730, {0x07E, 0x088, 0x0A6, 0x0BA, 0x0B0, 0x0C4, 0x0CE, 0x0E2},
          Layout::KeyFirst, 0x150, 0x1C8, 0x1CE, 0x4E0, 0x510, 0x516, 0x59E}},
    {42, {512, kSets9, Layout::KeyFirst, 0x1AA, 0x222, 0x228, 0x33A, 0x36A, 0x36E, 0x3F8}},
    {45, {740, kSets9, Layout::KeyFirst, 0x1AA, 0x222, 0x228, 0x4B6, 0x4E6, 0x4EA, 0x5B8}},
    {57, kLayout12},
    {60, {570, kSets12, Layout::KeyFirst, 0x20E, 0x286, 0x28C, 0x39E, 0x3CE, 0x3D2, 0x460}},
    {61, kLayout1},
    {78, {1404, {0x08E, 0x09E, 0x0CE, 0x0EE, 0x0DE, 0x0FE, 0x10E, 0x12E},
          Layout::Chroma, 0x1FE, 0x294, 0x29A, 0x5AC, 0x5DC, 0x5E2, 0xAD2}},
    {82, kLayout12},
    {90, kLayout3},
    {91, kLayout3},
    {93, kLayout3},
    {97, {1748, {0x08E, 0x0AC, 0x110, 0x124, 0x11A, 0x12E, 0x138, 0x14C},
          Layout::KeyFirst, 0x214, 0x28C, 0x292, 0x520, 0x550, 0x554, 0x638}},
    {100, kLayout17},
    {102, kLayout17}};
// clang-format on

uint32_t Word(double value) { return static_cast<uint16_t>(std::lround(value)); }
// Levels are gains on a scale where green is 1024: for {0.5, 0.64} they are 2048, 1024, 1024 and
// 1600.
Words LevelsFor(Light light) { return {Word(1024 / light.red), 1024, 1024, Word(1024 / light.blue)}; }

// Builds one row for a temperature. Warmth is 1 at 3200 K, where the row gives the lamp itself; at
// 10000 K it is 0.57, so red falls from 0.7 to 0.40 and blue rises from 0.45 to 0.80.
Words TemperatureRow(const Camera& camera, double kelvin) {
  const double warmth = std::sqrt(kKelvin / kelvin), red = camera.lamp.red * warmth, blue = camera.lamp.blue / warmth;
  // For the default lamp at 3200 K the key is 2048 * 0.25 / 3.15, rounded to 163. It turns
  // negative where blue exceeds red, and Word then stores it as a 16-bit two's complement.
  const uint32_t key = Word(2048 * (red - blue) / (red + blue + 2));
  if (camera.layout.rowForm == Layout::KeyFirst) return {key, Word(1024 * red), Word(1024 * blue), Word(kelvin)};
  if (camera.layout.rowForm == Layout::KeyThird) return {Word(1024 * red), Word(1024 * blue), key, Word(kelvin)};
  // Twice red and twice blue are to green as 4096 + b + 2a and 4096 + b - 2a are to 4096 - b.
  const double b = 4096 * (red + blue - 1) / (red + blue + 1), a = (red - blue) * (4096 - b) / 2;
  // For the default lamp at 3200 K b is about 286 and a about 476. Back again, (4096 + 286 + 952)
  // / (4096 - 286) is 1.4, twice the red of 0.7. Both can be negative, like the key.
  return {Word(a), Word(b), Word(1024 * red), Word(1024 * blue), Word(kelvin)};
}

// Fills a block of colour data for the camera's layout, starting from zeros. Without temperatures
// the rows stay zero; with ramp every level set holds daylight, to match the mosaic that FileOf
// makes in that case.
Words ColourData(const Camera& camera, bool withTemperatures, bool ramp) {
  const Layout& at = camera.layout;
  Words words(at.words);
  // Places are byte offsets and are halved to index the words, so they must be even. Nothing
  // checks the length: the values have to fit into the words of the layout.
  const auto put = [&words](size_t place, const Words& values) { std::ranges::copy(values, &words[place / 2]); };
  if (at.rowForm == Layout::Chroma) put(0, {0x8000});
  // The six reference sets of four words take 48 bytes. Camera 7 has its next set at 0x030 and
  // camera 11 at 0x032, so the references must start at 0 for the first of them to stay clear of
  // it.
  const uint32_t references = camera.index == 7 ? 0 : 2;
  constexpr Light kReferences[] = {{0.7, 0.45}, {0.5, 0.64}, {0.42, 0.85}};
  for (uint32_t i = 0; i < 6; ++i) put(references + 8 * i, LevelsFor(kReferences[i % 3]));
  for (uint32_t i = 0; i < kSets; ++i) put(at.sets[i], LevelsFor(ramp ? kDaylight : camera.LightOf(i)));
  // Fifteen rows go from 10000 K down to 2500 K in equal ratios. None lies at 3200 K: the
  // neighbours are about 3365 K and 3048 K, so the mode by temperature has to interpolate.
  for (uint32_t i = 0; i < 15 && withTemperatures; ++i) {
    const Words row = TemperatureRow(camera, 10000 * std::pow(0.25, i / 14.0));
    // A row takes 8 or 10 bytes by its form. In kLayout3 the fifteen rows end at 0x214 + 120 =
    // 0x28C, exactly where the shift steps begin; a wrong row size would run into them.
    put(at.rows + 2 * row.size() * i, row);
  }
  const auto black = camera.Black();
  put(at.black, {black.begin(), black.end()});
  put(at.shiftSteps, {700, 2089, 2089});
  put(at.keys, {1024});
  put(at.brightness, {1024, 1024});
  put(at.outputBase, {1024});
  if (at.white != 0) put(at.white, {16380, 16380, 16380, 16380});
  return words;
}

// Writes the table of presets that the oldest cameras have instead of colour data. In the last tag
// the second six numbers are the first six with red times 1.1 and blue times 0.9, as 800 and 500
// become 880 and 450. That is the same deviation as in the lamps of cameras 1 and 2.
void AddPresets(const Camera& camera, bool withTemperatures, bool ramp, Ifd& note) {
  // Maps the order of kModes to entries of the table. The shot itself uses entry 7, and Preset8
  // goes to entry 8 although it comes fifth.
  constexpr uint32_t kShotWith = 7, kEntries[kSets] = {kShotWith, 0, 1, 2, 8, 3, 4, 5}, kEntryWords = 24;
  Words presets(24 * kEntryWords);
  for (uint32_t i = 0; i < kSets; ++i) {
    const Light light = ramp ? kDaylight : camera.LightOf(i);
    // Green is 512 here, not 1024, so a red of 0.4 is stored as 1280.
    std::ranges::copy(Words{Word(512 / light.red), 512, Word(512 / light.blue)}, &presets[kEntries[i] * kEntryWords]);
  }
  // The first value is the length of the nine words in bytes, and the last one names the entry the
  // photo was shot with.
  note.Short(0x00A0, {18, 0, 0, 0, 0, 0, 0, 0, kShotWith}).Short(0x00A4, presets);
  // Red and blue under three lights as the series sees them, and as this body does. No factors of brightness.
  if (withTemperatures) note.Short(0x00A5, {800, 500, 600, 800, 400, 1000, 880, 450, 660, 720, 440, 900});
}

// Makes the whole file: a mosaic in the lights of the stripes and a maker note that knows these
// lights. With ramp all stripes are in daylight and differ only in brightness.
std::string FileOf(const Camera& camera, bool withTemperatures = true, bool ramp = false) {
  const auto black = camera.Black();
  std::vector<uint16_t> mosaic;
  for (uint32_t y = 0; y < kHeight; ++y) {
    for (uint32_t x = 0; x < kWidth; ++x) {
      // The indices are those of Black(): a green and a red pixel in even rows, a blue and a green
      // one in odd rows.
      constexpr size_t kFilters[2][2] = {{1, 0}, {3, 2}};
      const size_t filter = kFilters[y % 2][x % 2];
      const Light light = ramp ? kDaylight : camera.LightOf(x / kStripe);
      const double seen[] = {light.red, 1, 1, light.blue}, grey = ramp ? kRamp[x / kStripe] : kGreys[2 * y / kHeight];
      // Black is added before the sensor's limit is applied. In daylight a grey of 3 would count
      // about 25000 in red, so it stops at 16383 like the other colours and its colour is lost.
      const double counted = std::min(black[filter] + 16383 * grey * seen[filter], 16383.0);
      mosaic.push_back(static_cast<uint16_t>(Word(counted)));
    }
  }
  ShotOptions shot = ShotOf(kWidth, kHeight);
  shot.modelID = GetModelIdFromIndex(camera.index);
  // Clears what the sample shot brings along, so that the note holds only what is added for this
  // camera.
  shot.moreMakerNote = {};
  if (camera.IsOldest()) {
    AddPresets(camera, withTemperatures, ramp, shot.moreMakerNote);
    shot.frame = LosslessJpeg(2 * kWidth, kHeight / 2, mosaic);  // two rows side by side
  } else {
    shot.moreMakerNote.Short(0x4001, ColourData(camera, withTemperatures, ramp));
  }
  const auto bytes = (camera.IsOldest() ? TiffRawPhoto(shot) : Or2Photo(shot, mosaic)).bytes;
  return {bytes.begin(), bytes.end()};
}

// Both greys of a stripe, on 0 to 255. The stripes are counted from the right: the oldest cameras lose a left margin.
std::array<std::array<double, 3>, 2> GreysOf(const OpenedPhoto& photo, uint32_t stripe, uint32_t divisor = 1) {
  const tagZelSize whole = photo.Size();
  const auto image = photo.Develop({whole.width / divisor, whole.height / divisor});
  std::array<std::array<double, 3>, 2> greys{};
  // The zeros returned for a failed develop lie far from the expected greys, so the caller's
  // checks fail.
  if (!image) return greys;
  // For stripe 0 at full size this is 340 pixels from the right edge, the middle of the stripe. At
  // half size the distance is halved along with the picture.
  const uint32_t x = image->ValidX() + image->ValidWidth() - (kWidth - stripe * kStripe - kStripe / 2) / divisor;
  for (uint32_t i = 0; i < 2; ++i) {
    // A quarter and three quarters of the height are the middles of the bright and the dark half.
    const size_t y = image->ValidY() + image->ValidHeight() * (1 + 2 * i) / 4;
    for (uint32_t c = 0; c < 3; ++c) {
      const uint8_t* row = image->GetChannelPointerByCode(kZelChannel_Red + c) + y * image->rowBytes;
      greys[i][c] = LoadAs<uint16_t>(row + size_t{x} * image->GetBytesPerPixel()) / 257.0;
    }
  }
  return greys;
}

// Lets the suite name its tests by camera index. Without it the test framework would print the raw
// bytes of the struct, which make no valid test name.
void PrintTo(const Camera& camera, std::ostream* out) { *out << camera.index; }

// Each test gets one camera, has FileOf write a photo for it and develops that with different
// settings of white balance. Name must fit the container FileOf chooses: TIFF for the oldest
// cameras, OR2 for the others.
struct RawWhiteBalance : Started, testing::WithParamInterface<Camera> {
  static const char* Name() { return GetParam().IsOldest() ? "photo.tif" : "photo.or2"; }
};

}  // namespace

TEST_P(RawWhiteBalance, EachModeMakesTheGreyOfItsLightNeutral) {
  const Camera& camera = GetParam();
  const OpenedPhoto photo(FileOf(camera), Name());
  // The temperature is set ahead of the loop and must not disturb the other modes, which run
  // before the one that uses it.
  ASSERT_EQ(Set(photo.server, kZelPropertyColorTemperature, kKelvin), kZelError_None);
  for (uint32_t stripe = 0; stripe < std::size(kModes); ++stripe) {
    const uint32_t mode = kModes[stripe];
    // The first stripe is developed without setting a mode, so it also shows that as shot is the
    // default.
    if (mode != kZelWhiteBalance_AsShot) {
      ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, mode), kZelError_None);
    }
    const bool byTable = mode == kZelWhiteBalance_Temperature;
    for (const uint32_t divisor : {1u, 2u}) {
      // Half size is tried for one mode from the level sets and for the one from the table, not
      // for every mode.
      if (divisor == 2 && stripe != 0 && !byTable) continue;
      SCOPED_TRACE(testing::Message() << "mode " << mode << ", 1/" << divisor);
      const auto greys = GreysOf(photo, stripe, divisor);
      for (size_t i = 0; i < greys.size(); ++i) {
        const auto [red, green, blue] = greys[i];
        const bool lifted = i == 1 && camera.index < 14;  // by the tone curve of the first cameras
        // Green is held to the light of the scene itself: a balance may change red and blue but
        // not how bright a grey is.
        EXPECT_NEAR(green, 255 * CodeOfLight(kGreys[i]), lifted ? 5 : 1.5);
        EXPECT_NEAR(red, green, 1);
        EXPECT_NEAR(blue, green, 1);
      }
    }
  }
  // Nine steps are 45 to 63 mired: red rises and blue falls by 10 to 20 %.
  ASSERT_EQ(Set(photo.server, kZelPropertyTemperatureShift, 9.0), kZelError_None);
  // The mode is still the temperature, left by the last round, so the ninth stripe is neutral
  // before the shift and any difference comes from the shift alone.
  const auto [red, green, blue] = GreysOf(photo, kSets)[0];
  EXPECT_NEAR(red - green, 8, 4);
  EXPECT_NEAR(green - blue, 8, 4);
  // The temperature shift is taken back first, so that only the tint acts on the next picture.
  ASSERT_EQ(Set(photo.server, kZelPropertyTemperatureShift, 0.0), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyTintShift, 9.0), kZelError_None);
  const auto tinted = GreysOf(photo, kSets)[0];
  EXPECT_GT(tinted[1], (tinted[0] + tinted[2]) / 2 + 3) << "tint";
}

TEST_P(RawWhiteBalance, KeepsWhatIsBlownWhiteAndGreysAsBright) {
  // This first level is made before any setting. Every preview below must carry the new balance
  // out from it in the second level alone.
  const OpenedPhoto photo(FileOf(GetParam(), true, true), Name());
  // A host keeps the first level of a preview while sliders move.
  const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  const auto preview = [&] {
    return PatchesOf(photo.SecondLevel(*first, kZelProcessSequenceType_FastPreview, photo.Size()), std::size(kRamp));
  };
  const Colours asShot = PatchesOf(photo.Develop(), std::size(kRamp));
  // Both lists of shifts end with 0, which puts the property back before the next one is tried.
  const struct {
    ZelPropertyID id;
    std::vector<double> values;
  } settings[] = {{kZelPropertyTemperatureShift, {0.01, -9, 9, 0}},
                  {kZelPropertyTintShift, {0.01, -9, 9, 0}},
                  {kZelPropertyColorTemperature, {2500, 5200, 10000}}};
  for (const auto& [id, values] : settings) {
    if (id == kZelPropertyColorTemperature) {
      ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_Temperature), kZelError_None);
    }
    for (const double value : values) {
      ASSERT_EQ(Set(photo.server, id, value), kZelError_None);
      for (const Colours& greys : {PatchesOf(photo.Develop(), std::size(kRamp)), preview()}) {
        SCOPED_TRACE(testing::Message() << std::hex << id << " = " << value);
        for (size_t i = 0; i < greys.size(); ++i) {
          // Green must stay as it was shot. Blown patches may move a little more than the others.
          EXPECT_NEAR(greys[i].g, asShot[i].g, i < kBlown ? 1.5 : 5);
          // A shift of 0.01 may hardly colour any patch, so a leap between no shift and a tiny one
          // would show. For larger shifts only the blown patches have to stay near white.
          if (i >= kBlown || value == 0.01) {
            EXPECT_LE(greys[i].Chroma(), value == 0.01 ? 1 : 4) << greys[i];
          }
        }
      }
    }
  }
  // Now there is room above white, where a finished picture brings back what was blown.
  const auto expectAlike = [&](double apart) {
    const Colours finished = PatchesOf(photo.Develop(), std::size(kRamp)), shown = preview();
    for (size_t i = 0; i < shown.size(); ++i)
      EXPECT_LE(shown[i].DistanceTo(finished[i]), apart) << shown[i] << " for " << finished[i];
  };
  // The mode by temperature is still set from the loop above, so the two extremes act at once.
  for (const double kelvin : {10000.0, 2500.0}) {
    for (const double stops : {-0.1, -0.3, -1.0}) {
      SCOPED_TRACE(testing::Message() << kelvin << " K, " << stops);
      ASSERT_EQ(Set(photo.server, kZelPropertyColorTemperature, kelvin), kZelError_None);
      ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, stops), kZelError_None);
      expectAlike(1);
    }
  }
  // Shadows and highlights are judged in the white balance of the moment, here of a click on a face in red light.
  ASSERT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 0.0), kZelError_None);
  // Red is eight times green in this sample, so the click takes red down strongly and changes
  // which patches count as shadows or highlights.
  ASSERT_EQ(Set(photo.server, kZelPropertyClickWhiteBalanceSample, std::array{14u, 8000u, 1000u, 1000u, 400u}),
            kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_Clicked), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyShadow, 5.0), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyHighlight, -5.0), kZelError_None);
  // Preview and finished picture may differ more here than under exposure alone, where 1 was the
  // limit.
  expectAlike(6);
}

// Deep water leaves little red. Who has clicked on sand there asks for more with the sliders.
TEST_P(RawWhiteBalance, GoesOnFromAClickUnderWater) {
  const OpenedPhoto photo(FileOf(GetParam(), true, true), Name());
  const auto first = photo.Develop({}, nullptr, nullptr, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st);
  // Green is fifteen times red in this sample, so the click alone already asks for a very large
  // gain of red.
  ASSERT_EQ(Set(photo.server, kZelPropertyClickWhiteBalanceSample, std::array{14u, 400u, 6000u, 6000u, 4800u}),
            kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_Clicked), kZelError_None);
  // The shifts only grow, so red may not fall from one to the next by more than a code of
  // rounding. A gain that overflowed or was cut back would show as a drop.
  for (double red = 0; const double shift : {0.0, 0.1, 1.0, 2.0}) {
    SCOPED_TRACE(shift);
    ASSERT_EQ(Set(photo.server, kZelPropertyTemperatureShift, shift), kZelError_None);
    const auto preview = photo.SecondLevel(*first, kZelProcessSequenceType_FastPreview, photo.Size());
    // The darkest patch, a grey of 0.01, is taken because it leaves room for a large gain of red.
    const Colour shown = PatchesOf(preview, std::size(kRamp))[0];
    const Colour finished = PatchesOf(photo.Develop(), std::size(kRamp))[0];
    EXPECT_LE(shown.DistanceTo(finished), 2) << shown << " for " << finished;
    EXPECT_GE(finished.r, red - 1);
    red = finished.r;
  }
}

TEST_P(RawWhiteBalance, WithoutATableOfTemperaturesTheLightStaysAsShot) {
  const OpenedPhoto photo(FileOf(GetParam(), false), Name());
  const auto asShot = GreysOf(photo, 0);
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_Temperature), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyColorTemperature, kKelvin), kZelError_None);
  // With no table to look in, the mode must give exactly the same picture as shot.
  EXPECT_EQ(GreysOf(photo, 0), asShot);
  // The shift still has to work without a table, but only within a few codes.
  ASSERT_EQ(Set(photo.server, kZelPropertyTemperatureShift, 3.0), kZelError_None);
  const auto [red, green, blue] = GreysOf(photo, 0)[0];
  EXPECT_NEAR(red, green, 8);
  EXPECT_NEAR(blue, green, 8);
}

// Such data come balanced, so that red or blue can end below green when the user balances them anew.
TEST_F(Started, WhatIsBlownStaysWhiteInReducedRawData) {
  constexpr Camera kCamera{57, kLayout12};
  ShotOptions shot = ShotOf(kWidth, kHeight);
  shot.modelID = GetModelIdFromIndex(kCamera.index);
  Words settings(60);
  // The same word marks the small RAW in the test without colour data below.
  settings[0] = 120, settings[46] = 1;
  shot.moreMakerNote = {};
  Words colours = ColourData(kCamera, true, true);
  // These are what the sensor sees, 512 and 655, not the gains of 2048 and 1600 in the level sets.
  // Multiplied they give 1, which fits data that come balanced already.
  std::ranges::copy(Words{Word(1024 * kDaylight.red), 1024, 1024, Word(1024 * kDaylight.blue)}, &colours[0x100 / 2]);
  shot.moreMakerNote.Short(0x4001, colours).Short(0x0001, settings);
  shot.frame = SmallRawFrame(
      kWidth, kHeight,
      [](int32_t x, int32_t) {
        // The three brightest patches all stop at 1, and the channels are equal because the data
        // are balanced.
        const double grey = std::min(kRamp[static_cast<uint32_t>(x) / kStripe], 1.0);
        return std::array{grey, grey, grey};
      },
      [](double value) { return static_cast<int>(std::lround(value)); });
  const auto file = Or2Photo(shot, {}).bytes;
  const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
  EXPECT_LE(PatchesOf(photo.Develop(), std::size(kRamp))[kBlown - 1].Chroma(), 1);
  // One stop darker shows how much light lies above white, which is cut off at normal exposure.
  // The exposure is put back so that later develops are not affected.
  const auto darkened = [&] {
    EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, -1.0), kZelError_None);
    const Colour blown = PatchesOf(photo.Develop(), std::size(kRamp))[kBlown];
    EXPECT_EQ(Set(photo.server, kZelPropertyExposureCompensation, 0.0), kZelError_None);
    return blown;
  };
  const double asShot = darkened().g;
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_Temperature), kZelError_None);
  for (const double kelvin : {2500.0, 10000.0}) {
    ASSERT_EQ(Set(photo.server, kZelPropertyColorTemperature, kelvin), kZelError_None);
    EXPECT_NEAR(darkened().g, asShot, 2) << kelvin;
    const Colours greys = PatchesOf(photo.Develop(), std::size(kRamp));
    // The brightest patch that is not blown must take on colour, which proves that the balance
    // really changed. The blown one beside it has to stay white and as bright.
    EXPECT_GT(greys[kBlown - 1].Chroma(), 30) << kelvin;
    EXPECT_LE(greys[kBlown].Chroma(), 1) << kelvin << ": " << greys[kBlown];
    EXPECT_GE(greys[kBlown].g, 253) << kelvin;
  }
}

TEST_F(Started, TheOldestCamerasTakeDaylightWhenTheirPresetsAreMissing) {
  // 118 * 257 puts code 118 on the 16-bit scale, and GreysOf divides by 257 again.
  const std::vector<uint16_t> grey(size_t{kWidth} * kHeight * 3, 118 * 257);
  ShotOptions shot = ShotOf(kWidth, kHeight);
  shot.moreMakerNote = {};
  // No black level is added, since these cameras take it off themselves.
  shot.frame = LosslessJpeg(2 * kWidth, kHeight / 2, MosaicOf(grey, kWidth, kHeight, {.black = 0}));
  for (const uint32_t index : {1u, 2u}) {
    shot.modelID = GetModelIdFromIndex(index);
    const auto file = TiffRawPhoto(shot).bytes;
    const OpenedPhoto photo({file.begin(), file.end()}, "photo.tif");
    // Neither mode finds its data in the file, so both must end at the same built-in light and
    // leave the grey neutral.
    for (const uint32_t mode : {kZelWhiteBalance_AsShot, kZelWhiteBalance_Temperature}) {
      ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, mode), kZelError_None);
      const auto developed = GreysOf(photo, 4)[0];
      for (const double code : developed) EXPECT_NEAR(code, 118, 1.5) << "camera " << index << ", mode " << mode;
    }
  }
}

TEST_F(Started, GreyStaysGreyWithoutColourData) {
  const std::vector<uint16_t> grey(size_t{kWidth} * kHeight * 3, 118 * 257);
  const auto mosaic = MosaicOf(grey, kWidth, kHeight, {.black = 0});
  // The small RAW is described by linear light, so code 118 has to be converted first.
  const double light = LightOfCode(118 / 255.0);
  for (const char* what : {"missing", "blanked out", "missing, small RAW"}) {
    ShotOptions shot = ShotOf(kWidth, kHeight);
    shot.moreMakerNote = {};
    // The block is there but all its levels are zero. Used as gains they would make the picture
    // black, so they have to count as missing.
    if (what == std::string_view("blanked out")) shot.moreMakerNote.Short(0x4001, Words(512));
    if (what == std::string_view("missing, small RAW")) {
      Words settings(60);
      settings[0] = 120, settings[46] = 1;
      shot.moreMakerNote.Short(0x0001, settings);
      shot.frame = SmallRawFrame(
          kWidth, kHeight,
          [light](int32_t, int32_t) {
            return std::array{light, light, light};
          },
          [](double value) { return static_cast<int>(std::lround(value)); });
    }
    const auto file = Or2Photo(shot, mosaic).bytes;
    const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
    const auto developed = GreysOf(photo, 4)[0];
    for (const double code : developed) EXPECT_NEAR(code, 118, 1.5) << what;
  }
}

TEST_F(Started, ACameraThatStoresNoSecondAutomaticWhiteBalanceTakesTheFirst) {
  const std::vector<uint16_t> grey(size_t{kWidth} * kHeight * 3, 118 * 257);
  const auto file = Or2Photo(ShotOf(kWidth, kHeight), MosaicOf(grey, kWidth, kHeight)).bytes;
  const OpenedPhoto photo({file.begin(), file.end()}, "photo.or2");
  // The sample shot has colour data but no levels for this mode, which must still be accepted and
  // give a neutral grey.
  ASSERT_EQ(Set(photo.server, kZelPropertyWhiteBalanceMode, kZelWhiteBalance_SecondAuto), kZelError_None);
  const auto developed = GreysOf(photo, 4)[0];
  for (const double code : developed) EXPECT_NEAR(code, 118, 1.5);
}

// Runs every parameterised test above once for each camera.
INSTANTIATE_TEST_SUITE_P(Cameras, RawWhiteBalance, testing::ValuesIn(kCameras), testing::PrintToStringParamName());
