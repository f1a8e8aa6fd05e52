// The steps that read the RAW data of a file, on small files in memory and on disk.
#include <gtest/gtest.h>

#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "proc/raw/decode/lossless_decode.h"
#include "proc/raw/decode/mosaic_finish.h"
#include "proc/raw/decode/tiff_raw_decode.h"
#include "property/image_area_record.h"
#include "property/process_wide.h"
#include "tests/support/mosaic_frame.h"
#include "tests/support/temporary_folder.h"

namespace zel {
namespace {

constexpr uint32_t kWidth = 64, kHeight = 48;

// Neighbours differ by 37 along a row and, at width 64, by 64 * 37 + 101 = 2469 down a column,
// before the wrap to the bit depth. A result that is off by a row or a column therefore fails the
// comparisons.
std::vector<uint16_t> Samples(uint32_t width, uint32_t height, int bits) {
  std::vector<uint16_t> samples;
  for (uint32_t i = 0; i < width * height; ++i)
    samples.push_back(static_cast<uint16_t>((i * 37 + i / width * 101) % (1u << bits)));
  return samples;
}

// A run on a stream that holds RAW data behind 10 other bytes.
struct RawRun {
  RawRun(const std::vector<uint8_t>& frame, uint32_t modelIndexId, uint32_t pattern) {
    bytes.assign(10, 0xAB);
    bytes.insert(bytes.end(), frame.begin(), frame.end());
    // The offset of 10 skips the bytes put in front of the frame. The valid area starts at column
    // 4, row 2 and is 56 x 44, so it ends before row 46 and leaves two sensor rows below it.
    area = {1, kZelImageDataFormat_RAW14, 0, 10, frame.size(), kWidth, kHeight, 4, 2, kWidth - 8, kHeight - 4};
    Set(kZelPropertyModelID, modelIndexId);
    Set(kZelPropertyColorFilterPattern, pattern);
    Set(kZelPropertyRawBitsPerSample, 14u);
  }
  // A function of its own because a fatal assertion needs one that returns void; a failure leaves
  // Set, and the caller goes on.
  template <class T>
  void Set(ZelPropertyID id, const T& value) {
    ASSERT_EQ(parse->SetPropertyData(id, 0, sizeof value, &value), kZelError_None);
  }
  // The area is stored here and not in the constructor, so a test can change run.area up to this
  // call.
  ZelRef<CZelPropertyServer> Server(CZelStream* stream = nullptr) {
    Set(kZelPropertyFullImageArea, area);
    const auto memory = ZelNewMemoryStream(bytes.size(), bytes.data());
    CZelPropertyServer::Source source;
    source.stream = stream ? stream : memory.get();
    source.parse = parse.get();
    return MakeZel<CZelPropertyServer>(source);
  }
  std::vector<uint8_t> bytes;
  ZelImageAreaRecord area{};
  ZelRef<CZelParseData> parse = MakeZel<CZelParseData>();
};

constexpr uint32_t kRecentModel = 0x80000355;  // no noise reduction; leaves out two rows at the edge

TEST(LosslessDecodeStep, GivesAMosaicThatStartsWithGreenAndHasRowsBelow) {
  const auto samples = Samples(kWidth, kHeight, 12);
  // dx and dy are the columns and rows to drop so that the mosaic starts as pattern 2 does. The
  // valid rectangle moves by the same amount.
  for (const auto& [pattern, dx, dy] : {std::tuple{2u, 0, 0}, {1u, 1, 0}, {4u, 0, 1}, {3u, 1, 1}}) {
    SCOPED_TRACE(pattern);
    RawRun run(test::MosaicFrame(samples, kWidth, {12, 2, false}), kRecentModel, pattern);
    const auto step = MakeZel<CZelLosslessDecodeProc>(run.Server());
    ASSERT_EQ(step->Execute(), kZelError_None);
    const CZelImage& image = *step->outputImage();
    // Eight rows are added below the 48. The valid area ends before row 46, so row 50 has to
    // repeat row 44, the last valid row with the same colours.
    ASSERT_EQ(image.height, kHeight + 8);
    EXPECT_EQ(image.validRect.x, 4 - dx);
    EXPECT_EQ(image.validRect.y, 2 - dy);
    EXPECT_EQ(image.validRect.width, kWidth - 8);
    const Plane<uint16_t> mosaic = image.Samples<uint16_t>(0);
    // The frame says 12 bits, whatever the settings think.
    for (int32_t y = 0; y < 40; ++y)
      for (int32_t x = 0; x < static_cast<int32_t>(kWidth) - dx; ++x)
        ASSERT_EQ(mosaic[y][x], samples[static_cast<size_t>((y + dy) * 64 + x + dx)] << 2) << x << ", " << y;
    // Below the valid area the last rows of the sensor repeat.
    EXPECT_EQ(mosaic[50 - dy][10 - dx], samples[44 * kWidth + 10] << 2);
    // After a move by one column the last column has no source, so it takes the sample two to the
    // left, which has the same colour.
    if (dx != 0) {
      EXPECT_EQ(mosaic[5][kWidth - 1], mosaic[5][kWidth - 3]);
    }
    // The same holds for the last row, which repeats the one two above it.
    if (dy != 0) {
      EXPECT_EQ(mosaic[kHeight + 7][9], mosaic[kHeight + 5][9]);
    }
  }
}

// One sample of 15000 stands in a flat field of 3000. If it comes out lower, the noise reduction
// ran; the recent model must hand it through.
TEST(LosslessDecodeStep, ReducesTheNoiseOfOldModelsOnly) {
  auto samples = std::vector<uint16_t>(kWidth * kHeight, 3000);
  samples[20 * kWidth + 30] = 15000;
  for (const auto& [model, repaired] : {std::pair{0x80000169u, true}, {kRecentModel, false}}) {
    RawRun run(test::MosaicFrame(samples, kWidth), model, 2);
    const int32_t black[4] = {1024, 1024, 1024, 1024};
    run.Set(kZelPropertyRawBlackLevels, black);
    const auto step = MakeZel<CZelLosslessDecodeProc>(run.Server());
    ASSERT_EQ(step->Execute(), kZelError_None);
    EXPECT_EQ(step->outputImage()->Samples<uint16_t>(0)[20][30] < 15000, repaired);
  }
}

TEST(LosslessDecodeStep, RefusesWhatIsNotThere) {
  const auto frame = test::MosaicFrame(Samples(kWidth, kHeight, 14), kWidth);
  // Builds a fresh run for each change, so the cases don't affect each other.
  const auto execute = [&](auto&& change) {
    RawRun run(frame, kRecentModel, 2);
    change(run);
    return static_cast<uint32_t>(MakeZel<CZelLosslessDecodeProc>(run.Server())->Execute());
  };
  EXPECT_EQ(execute([](RawRun&) {}), 0u);
  EXPECT_EQ(execute([](RawRun& run) { run.area.present = 0; }), 13u);
  EXPECT_EQ(execute([](RawRun& run) { run.area.width = 0; }), 13u);
  // The stream ends exactly with the frame, so one byte more already reaches past it.
  EXPECT_EQ(execute([](RawRun& run) { run.area.size += 1; }), 39u);
  // Offset plus size overflows 64 bits here, and the check must still refuse it.
  EXPECT_EQ(execute([](RawRun& run) { run.area.offset = UINT64_MAX; }), 39u);
  // The area now lies inside the stream, but the frame in it is cut short, so the decoder is what
  // fails.
  EXPECT_EQ(execute([](RawRun& run) { run.area.size -= 400; }), 2u);
  EXPECT_EQ(execute([](RawRun& run) { run.area.height = 3; }), 2u);
  // A valid area far outside the frame is no error.
  EXPECT_EQ(execute([](RawRun& run) { run.area.x = -1000000, run.area.validHeight = UINT32_MAX; }), 0u);
}

TEST(TiffRawDecodeStep, CutsEveryRowOfTheFrameInTwo) {
  // The sensors of these cameras are larger; a file with a smaller frame still opens.
  constexpr uint32_t kLines = 30;
  // Each frame row is 128 samples wide and holds two mosaic rows, one after the other: mosaic row
  // 1 is columns 64 to 127 of frame row 0. So 30 lines become 60 rows, with 8 more below.
  const auto samples = Samples(2 * kWidth, kLines, 12);
  RawRun run(test::MosaicFrame(samples, 2 * kWidth, {12, 2, false}), 0x80000001, 1);
  const TemporaryFolder folder;
  folder.Write("raw.tif", {run.bytes.begin(), run.bytes.end()});
  const auto file = ZelNewFileForReading(folder.wide("raw.tif"));
  const auto server = run.Server(file.get());
  const auto step = MakeZel<CZelRawTiffDecodeProc>(server);
  ASSERT_EQ(step->Execute(), kZelError_None);
  const Plane<uint16_t> mosaic = step->outputImage()->Samples<uint16_t>(0);
  ASSERT_EQ(mosaic.height(), 2 * static_cast<int32_t>(kLines) + 8);
  for (int32_t y = 0; y < 50; ++y)
    for (int32_t x = 0; x < 64; ++x) ASSERT_EQ(mosaic[y][x], samples[static_cast<size_t>(y * 64 + x)] << 2);
  // The step also writes to the server: the run was set up with pattern 1, height 48 and x 4, and
  // later readers must see the values of the mosaic that came out.
  EXPECT_EQ(server->GetOr(prop::ColorFilterPattern, 0), 2u);
  ZelImageAreaRecord area{};
  ASSERT_EQ(server->GetPropertyData(kZelPropertyFullImageArea, 0, sizeof area, &area), kZelError_None);
  EXPECT_EQ(area.height, 2 * kLines);
  EXPECT_EQ(area.x, 16);

  // Without a path the frame cannot be read.
  EXPECT_EQ(static_cast<uint32_t>(MakeZel<CZelRawTiffDecodeProc>(run.Server())->Execute()), 35u);
  EXPECT_EQ(static_cast<uint32_t>(MakeZel<CZelORWDecodeProc>(run.Server())->Execute()), 35u);
}

TEST(MosaicFinish, MovesLargeMosaicsAsSmallOnes) {
  constexpr int32_t kRows = 700;
  const auto samples = Samples(kWidth, kRows, 14);
  auto moved = samples;
  // The move works in place, so each row must be read before it is overwritten. The last row and
  // column have no source one further on and are left out of the comparison.
  MoveMosaicPhase({moved.data(), kWidth * 2, kWidth, kRows}, 1, 1);
  for (int32_t y = 0; y < kRows - 1; ++y)
    for (int32_t x = 0; x < 63; ++x)
      ASSERT_EQ(moved[static_cast<size_t>(y * 64 + x)], samples[static_cast<size_t>((y + 1) * 64 + x + 1)]) << y;
}

}  // namespace
}  // namespace zel
