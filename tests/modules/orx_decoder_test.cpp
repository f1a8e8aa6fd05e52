// The decoder of OR3 pictures with the module that stands beside the library.
#include "modules/orx_decoder.h"

#include <gtest/gtest.h>

#include "base/parallel.h"
#include "os/module.h"
#include "tests/support/jpeg_data.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

// A header for 64 x 46 samples and a payload that matches it. The payload is the plain samples, 64
// * 46 * 2 = 5888 bytes, so a good decode must give back `samples` itself.
struct Coded {
  ZelOR3PictureHeader header{0x100, 64, 46, 64, 46, 14, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  std::vector<uint16_t> samples = test::SampleMosaic(64, 46);
  // Kept apart from the vector so that a case can announce less data than there is.
  size_t bytes = samples.size() * 2;

  // `output` must have its size beforehand: its address and its size in bytes are passed on, and
  // nothing here makes it larger.
  ZelError DecodeInto(std::vector<uint16_t>& output) const {
    return ZelDecodeOrxData(header, {samples.data(), bytes}, output.data(), output.size() * 2);
  }
};

}  // namespace

TEST(OrxDecoder, DecodesWholePicturesOrNothing) {
  Coded good;
  std::vector<uint16_t> output(good.samples.size());
  EXPECT_EQ(good.DecodeInto(output), kZelError_NotAnImage) << "before a decoder is loaded";
  EXPECT_EQ(ZelLoadOrxDecoder(u"/nowhere/"), kZelError_NotInitialized);
  ASSERT_EQ(ZelLoadOrxDecoder(os::OwnFolder()), kZelError_None);
  // Once a decoder is loaded, a folder without one is no longer an error.
  EXPECT_EQ(ZelLoadOrxDecoder(u"/nowhere/"), kZelError_None) << "loaded already";

  for (const int32_t workers : {1, 3, 16}) {
    SetWorkerCountOverride(workers);
    // Else the picture of the round before could pass for the one of this round.
    std::fill(output.begin(), output.end(), 0);
    EXPECT_EQ(good.DecodeInto(output), kZelError_None);
    EXPECT_EQ(output, good.samples) << workers;
  }
  SetWorkerCountOverride(0);
  EXPECT_EQ(ZelDecodeOrxData(good.header, {good.samples.data(), good.bytes}, output.data(), output.size() * 2 - 1),
            kZelError_NullPointer);

  // Each damage is done to a fresh picture. A height of 42 needs 5376 of the 5888 bytes, so data
  // left over are refused like missing ones; 0x4000 is one more than 14 bits can hold.
  const std::pair<const char*, void (*)(Coded&)> damages[] = {
      {"no data", [](Coded& c) { c.bytes = 0; }},
      {"cut short", [](Coded& c) { c.bytes -= 2; }},
      {"data of a larger picture", [](Coded& c) { c.header.height -= 4; }},
      {"samples beyond the precision", [](Coded& c) { c.samples[c.samples.size() - 5] = 0x4000; }},
      {"no parts", [](Coded& c) { c.header.partCount = 0; }},
      {"too many parts", [](Coded& c) { c.header.partCount = 33; }},
      {"another coding", [](Coded& c) { c.header.partCount = 1; }},
      {"no precision", [](Coded& c) { c.header.depth = 0; }},
      {"absurd precision", [](Coded& c) { c.header.depth = 0xFFFFFFFF; }},
      {"odd width", [](Coded& c) { c.header.width = 63; }},
      {"no width", [](Coded& c) { c.header.width = 0; }},
  };
  for (const auto& [name, damage] : damages) {
    Coded coded;
    damage(coded);
    EXPECT_EQ(coded.DecodeInto(output), kZelError_NotAnImage) << name;
  }
  ZelUnloadOrxDecoder();
  EXPECT_EQ(good.DecodeInto(output), kZelError_NotAnImage) << "unloaded";
}

TEST(OrxDecoder, IsLoadedByThePictureThatNeedsItWhenItCouldNotBeAtTheStart) {
  const TemporaryFolder folder;
  const Coded good;
  std::vector<uint16_t> output(good.samples.size());
  EXPECT_EQ(ZelLoadOrxDecoder(folder.wide() + u"/"), kZelError_NotInitialized);
  EXPECT_EQ(good.DecodeInto(output), kZelError_NotAnImage);
  std::filesystem::copy_file(os::BytesFromWide(os::OwnFolder()) + "orxdec.so", folder.path() / "orxdec.so");
  // The failed load is remembered with its folder: decoding tries there again, without a second
  // call to load.
  EXPECT_EQ(good.DecodeInto(output), kZelError_None);
  EXPECT_EQ(output, good.samples);
  ZelUnloadOrxDecoder();
  // The file is still in the folder, but unloading also ends the loading on demand.
  EXPECT_EQ(good.DecodeInto(output), kZelError_NotAnImage) << "unloaded";
}
