// The step of the RAW stage with the tables and blocks of a neutral camera.
#include "proc/raw/recipe/raw_recipe.h"

#include <gtest/gtest.h>

#include "modules/model_plugins.h"
#include "run/model_object.h"
#include "run/tables/preparation.h"
#include "run/tables/tone_tables.h"
#include "tests/support/fake_run.h"
#include "tests/support/sample_image.h"
#include "tests/support/temporary_folder.h"

using namespace zel;
using zel::test::FakeRun;
using zel::test::FlatImage;

namespace {

constexpr uint32_t kCamera = 0x80000424, kNewestCamera = 0x80000428, kFirstCameras = 0x80000169;

// Makes a table of 32-bit entries, each computed from its index.
template <class Value>
ZelRef<CZelData> Table(uint32_t entries, Value&& value) {
  auto data = CZelData::Create(entries * 4);
  for (uint32_t i = 0; i < entries; ++i) reinterpret_cast<int32_t*>(data->data())[i] = value(static_cast<int32_t>(i));
  return data;
}

// The offset counts bytes, not values, and the block must already be large enough, since nothing
// grows it.
template <class T>
void Put(std::vector<uint8_t>& block, size_t offset, std::initializer_list<T> values) {
  std::memcpy(block.data() + offset, values.begin(), values.size() * sizeof(T));
}

// Builds a run in which each table and factor is neutral, so that a test changes just the setting
// it is about. The step takes its blocks from the settings and its tables from the cache slots.
FakeRun NeutralRun(uint32_t model = kCamera) {
  std::vector<uint8_t> parameters(1984), tone(112);
  // The last four add up to 1024, with 304 + 303 = 607 as the share of green, as in the neutral
  // base of the kernels.
  Put<int16_t>(parameters, 0, {721, -114, -303, 910, 303, 304, 114, 303});
  Put<int16_t>(parameters, 24, {128, 128, 128, 128});
  // The luminance weights 1224, 2404 and 468 add up to 4096, so grey keeps its brightness.
  Put<int16_t>(parameters, 64, {1024, 1024, 1024, 1224, 2404, 468});
  Put<uint32_t>(tone, 48, {65535, 65535, 65535, 1023, 1023, 1023});
  FakeRun run{{kZelPropertyModelID, model},
              {kZelPropertyLevelRecord, std::array<double, 39>{12, 0, 4095, 1200}},
              {kZelPropertyLooksetID, 129u},
              {kZelPropertyISOSpeed, 100u},
              {kZelPropertyModelParameters, parameters},
              {kZelPropertyModelToneParameters, tone}};
  std::vector<uint8_t> unity(2048);
  // 1024 entries of two bytes fill the 2048 bytes; a value of 1024 leaves colour whole.
  for (size_t i = 0; i < 1024; ++i) Put<uint16_t>(unity, 2 * i, {1024});
  for (const ZelPropertyID id : {kZelPropertyRunChromaLimitTable0, kZelPropertyRunChromaLimitTable1,
                                 kZelPropertyRunChromaLimitTable2, kZelPropertyRunChromaLimitTable3})
    run->settings[id] = unity;
  CZelProcessData& process = *run->processData();
  // Doubles up to 65535, which is reached from entry 32768 on. Both slots share this one table.
  const auto doubled = Table(131072, [](int32_t v) { return std::min(2 * v, 65535); });
  process.slot(ZelCacheSlot::ToneTable).SetObject(doubled);
  process.slot(ZelCacheSlot::DepthTable).SetObject(doubled);
  // Here the table is a gain in 64ths, so 64 keeps the colour differences.
  process.slot(ZelCacheSlot::ChromaTable).SetObject(Table(65536, [](int32_t) { return 64; }));
  return run;
}

// Stands for another step: has a picture ready.
class Ready final : public CZelBaseProc {
 public:
  // The picture is set at once, so the step has its output without being run. It may be null, for
  // a step that made nothing.
  Ready(const FakeRun& run, uint32_t kind, CZelImage::Ref image) : CZelBaseProc(run, kind) {
    SetOutputImage(std::move(image));
  }

 private:
  ZelError Process(Band&) override { return kZelError_None; }
};

// Runs the step on one picture and returns the three channels of a single pixel, or the negated
// error as the only value. Callers can therefore tell both apart by the size.
std::vector<int32_t> Develop(const FakeRun& run, CZelImage& input) {
  const auto step = MakeZel<CZelRawRecipeProc>(run);
  if (const ZelError error = step->Execute(&input); error != kZelError_None) return {-static_cast<int32_t>(error)};
  std::vector<int32_t> pixel;
  // Reads row 3, column 2, so the picture needs at least four rows and three columns. The values
  // are copied before the step and its output go away.
  for (uint32_t c = 0; c < 3; ++c) pixel.push_back(step->outputImage()->Samples<const uint16_t>(c)[3][2]);
  return pixel;
}

TEST(RawRecipeStep, NeutralCameraKeepsColours) {
  const auto input = FlatImage({40, 20}, kZelColorModel_RGB, {8000, 4000, 2000});
  FakeRun run = NeutralRun();
  const auto pixel = Develop(run, *input);
  // A failed run returns one value only, so the size is checked before the channels are read.
  ASSERT_EQ(pixel.size(), 3u);
  EXPECT_NEAR(pixel[0], 32000, 50);
  EXPECT_NEAR(pixel[1], 16000, 50);
  EXPECT_NEAR(pixel[2], 8000, 50);

  // One stop down halves the result, from 32000 to 16000.
  run->settings[kZelPropertyExposureCompensation] = test::Setting(kZelPropertyExposureCompensation, -1.0).bytes;
  EXPECT_NEAR(Develop(run, *input)[0], 16000, 50);
  // The compensation set above still applies, hence exactly half of the input and not four times
  // that.
  run->settings[kZelPropertyWhiteBalanceOnly] = test::Setting(kZelPropertyWhiteBalanceOnly, 1u).bytes;
  EXPECT_EQ(Develop(run, *input), (std::vector{4000, 2000, 1000}));
}

TEST(RawRecipeStep, RadialLimitsCountFromTheValidRectangle) {
  FakeRun run = NeutralRun();
  for (const test::Setting& setting :
       {test::Setting{kZelPropertyVignettingCorrection, 100.0}, {kZelPropertyPixelPitch, 5283u}})
    run->settings[setting.id] = setting.bytes;  // one entry of the table for each pixel
  // The high gain starts at 12 pixels from the middle and lowers the limits there, while the first
  // 12 entries leave this brightness alone.
  run->processData()->slot(ZelCacheSlot::VignettingTable).SetObject(Table(14000, [](int32_t i) {
    return i < 12 ? 1000000 : 4000000;
  }));
  const auto input = FlatImage({64, 8}, kZelColorModel_RGB, {12000, 12000, 12000});
  input->SetValidRect(32.0, 0.0, 32.0, 8.0);  // the middle of the photo is its first pixel
  const auto step = MakeZel<CZelRawRecipeProc>(run);
  ASSERT_EQ(step->Execute(input.get()), kZelError_None);
  const uint16_t* green = step->outputImage()->Samples<const uint16_t>(1)[2];
  // Column 32 is the middle and keeps 4 * 12000 = 48000. The columns 0 and 63 are 32 and 31 pixels
  // away, so both are cut. Counted from the corner of the image instead, column 0 would stay
  // bright.
  EXPECT_NEAR(green[32], 48000, 100);
  EXPECT_LT(green[0], 24000);
  EXPECT_LT(green[63], 24000);
}

// With the blocks of the neutral plug-in and the tables that a run makes from them.
TEST(RawRecipeStep, PluginAndTablesOfARunKeepColours) {
  // Model objects come from the loaded modules, so loading goes before the loop and unloading
  // after it.
  ZelLoadModelModules();
  const auto input = FlatImage({40, 20}, kZelColorModel_RGB, {8000, 4000, 2000});
  for (const uint32_t model : {kCamera, 0x80000269u, 0x80000169u, 0x00000805u}) {
    FakeRun run{{kZelPropertyFileKind, uint32_t{kZelFileKind_OR2}},
                {kZelPropertyHasLensData, 0u},
                {kZelPropertyModelID, model},
                {kZelPropertyISOSpeed, 100u},
                {kZelPropertyLooksetID, 129u},
                {kZelPropertyLevelRecord, std::array<double, 39>{14, 0, 16383, 1200, 0, 16383}}};
    CZelProcessData& process = *run->processData();
    const auto camera = ZelCreateModelObject(CZelModelObject::kRaw, model, nullptr);
    ASSERT_TRUE(camera);
    // The order matters: the parameter tables are prepared first, their blocks are then copied
    // into the settings, and the tone tables are built before the step runs.
    ASSERT_EQ(PrepareModelParameterTables(process, *run.server(), camera.get()), kZelError_None);
    for (const auto& [id, bytes] : std::map<ZelPropertyID, uint32_t>{{kZelPropertyModelParameters, 1984},
                                                                     {kZelPropertyModelToneParameters, 112},
                                                                     {kZelPropertyRunChromaLimitTable0, 2048},
                                                                     {kZelPropertyRunChromaLimitTable1, 2048},
                                                                     {kZelPropertyRunChromaLimitTable2, 2048},
                                                                     {kZelPropertyRunChromaLimitTable3, 2048}}) {
      // The block needs its full size beforehand, because the call writes straight into it.
      run->settings[id].resize(bytes);
      ASSERT_EQ(process.GetPropertyData(id, 0, bytes, run->settings[id].data()), kZelError_None) << std::hex << id;
    }
    ASSERT_EQ(BuildToneTables(process, *run.server()), kZelError_None);
    const auto pixel = Develop(run, *input);
    // On failure the message shows the negated error, which is then the only value.
    ASSERT_EQ(pixel.size(), 3u) << std::hex << model << ": " << std::dec << pixel[0];
    // The curves of the plug-in are not straight, so the channels no longer stand at 4 : 2 : 1.
    // One tolerance serves all four models.
    EXPECT_NEAR(pixel[0], 47684, 330) << std::hex << model;
    EXPECT_NEAR(pixel[1], 34818, 330) << std::hex << model;
    EXPECT_NEAR(pixel[2], 25180, 330) << std::hex << model;
  }
  ZelUnloadModelModules();
}

TEST(RawRecipeStep, DumpsItsTablesWhenAsked) {
  const TemporaryFolder folder;
  FakeRun run = NeutralRun();
  std::vector<uint8_t> text(256);
  const std::u16string path = folder.wide();
  // Copies the path as two-byte characters. The rest of the 256 bytes stays zero and ends the
  // text, so the path has to be shorter than 128 characters.
  std::memcpy(text.data(), path.data(), 2 * path.size());
  run->settings[kZelPropertyRunDumpFolder] = text;
  run->settings[kZelPropertyRunDumpMode] = test::Setting(kZelPropertyRunDumpMode, 2u).bytes;
  (void)Develop(run, *FlatImage({8, 8}, kZelColorModel_RGB, {1, 2, 3}));
  const std::string lines = folder.Read("gamma_y.txt");
  // 32768 lines that end at index 65534 mean that every second entry is written. The last value is
  // 65535, where the doubled table stops.
  EXPECT_EQ(std::count(lines.begin(), lines.end(), '\n'), 32768);
  EXPECT_TRUE(lines.ends_with("\n65534\t65535\n"));
}

TEST(RawRecipeStep, SaysWhatIsMissing) {
  const auto input = FlatImage({40, 20}, kZelColorModel_RGB, {8000, 4000, 2000});
  FakeRun run = NeutralRun();
  // An empty slot has to end in an error, not in a picture made without the table.
  run->processData()->slot(ZelCacheSlot::DepthTable).Clear();
  EXPECT_EQ(Develop(run, *input), std::vector{-224});
  // Starts from a fresh run each time, so that an earlier gap cannot cause the next error.
  run = NeutralRun();
  run.values().sequenceType = kZelProcessSequenceType_FastPreview;  // needs the gains that its data had
  EXPECT_EQ(Develop(run, *input), std::vector{-13});
  run = NeutralRun();
  run->settings[kZelPropertyHDRMode] = test::Setting(kZelPropertyHDRMode, 1u).bytes;
  EXPECT_EQ(Develop(run, *input), std::vector{-224});  // without the second tone table
  // Here the run is complete and the picture is at fault: a mosaic is not accepted.
  EXPECT_EQ(Develop(NeutralRun(), *FlatImage({8, 8}, kZelColorModel_Mosaic, {1})), std::vector{-224});
}

// Links a mask, the real picture and a step without output, and expects the step to tell them
// apart.
TEST(RawRecipeStep, SideInputsAreNoPictures) {
  const FakeRun run = NeutralRun();
  const auto picture = FlatImage({24, 16}, kZelColorModel_RGBPlus, {5000, 5000, 5000, 5000});
  const auto develop = [&](CZelImage::Ref mask) {
    const auto sharpened = MakeZel<Ready>(run, kStepUnSharpMask, std::move(mask));
    const auto main = MakeZel<Ready>(run, kStepVignettingCorrection, picture);
    const auto noise = MakeZel<Ready>(run, kStepOhyear, nullptr);
    const auto step = MakeZel<CZelRawRecipeProc>(run);
    // The mask is linked first, so taking the first input as the picture would fail here.
    sharpened->LinkTo(step.get());
    main->LinkTo(step.get());
    noise->LinkTo(step.get());
    // Without an argument the input comes from the linked steps, and the null output of one of
    // them must not be an error.
    EXPECT_EQ(step->Execute(), kZelError_None);
    return static_cast<int32_t>(step->outputImage()->Samples<const uint16_t>(1)[5][5]);
  };
  const int32_t plain = develop(nullptr);
  EXPECT_NEAR(plain, 20000, 30);
  // The picture arrives twice here; taken as a mask, its samples would have shifted the result.
  EXPECT_EQ(develop(picture), plain);  // a mask that is switched off hands on its input
  // Details count four times in the luminance: 4 * 100 = 400.
  EXPECT_NEAR(develop(FlatImage({24, 16}, kZelColorModel_Work, {100})), plain + 400, 2);
}

TEST(RawRecipeStep, RunsForTheTkrCorrectionOnlyWhenThatIsWanted) {
  const FakeRun run = NeutralRun();
  const auto picture = FlatImage({24, 16}, kZelColorModel_RGBPlus, {5000, 5000, 5000, 5000});
  const auto output = [&] {
    const auto step = MakeZel<CZelRawRecipeProc>(run, CZelRawRecipeProc::Options{.feedsTkr = true});
    EXPECT_EQ(step->Execute(picture.get()), kZelError_None);
    // The step ends with this lambda, so the picture needs a reference of its own to be compared
    // afterwards.
    return ZelRef<CZelImage>::Retain(step->outputImage());
  };
  // Compares the pointers: when the correction is not wanted, the input itself is handed on, not a
  // copy.
  EXPECT_EQ(output().get(), picture.get());
  run->settings[kZelPropertyAutoBrightness] = test::Setting(kZelPropertyAutoBrightness, 1u).bytes;
  // The block must exist at its full size before its first byte can be set.
  run->settings[kZelPropertyTkrRecord] = std::vector<uint8_t>(84);
  run->settings[kZelPropertyTkrRecord][0] = 1;
  EXPECT_NE(output().get(), picture.get());
}

TEST(RawRecipeStep, WorkersAndCamerasOfEveryKind) {
  // 203 is 25 * 8 + 3, so each row has pixels behind the last whole group.
  const auto input = test::SampleImage({203, 150}, kZelColorModel_RGBPlus);
  for (const uint32_t model : {kCamera, kNewestCamera, kFirstCameras, 0x00000805u, 0x04100000u, 0u}) {
    FakeRun run = NeutralRun(model);
    CZelImage::Ref first;
    // One worker makes the reference. Splitting the picture must not change a bit, even where the
    // parts meet.
    for (const int32_t workers : {1, 3, 16}) {
      run.values().developThreadCount = workers;
      const auto step = MakeZel<CZelRawRecipeProc>(run);
      ASSERT_EQ(step->Execute(input.get()), kZelError_None);
      const auto output = ZelRef<CZelImage>::Retain(step->outputImage());
      if (!first) first = output;
      for (uint32_t c = 0; c < 3; ++c)
        for (int32_t y = 0; y < 150; ++y)
          ASSERT_EQ(std::memcmp(first->Samples<uint16_t>(c)[y], output->Samples<uint16_t>(c)[y], 406), 0) << model;
    }
  }
}

}  // namespace
