/*
 * Checks the JPEG decoder from outside: against libjpeg-turbo, against itself on other roads
 * through the same file, and with files that were cut or edited. Most tests compress a sample
 * picture and hand the file to Decode, which creates a decoder, asks for the size, decodes as a
 * How describes between guard rows and returns a Picture. Compare then measures it against
 * Reference or a second Picture. Tests of skipping, planes, headers and line counts call the
 * decoder's functions directly, since there the order of calls is what matters. The number of
 * workers is an override outside the decoder, which Decode sets and takes back.
 */
#include "codec/jpeg_decoder/decoder.h"

#include <gtest/gtest.h>
#include <turbojpeg.h>

#include <cmath>
#include <cstdio>
#include <random>

#include "base/parallel.h"
#include "tests/codec/jpeg_files.h"
#include "tests/support/sample_picture.h"

namespace zel::codec {
namespace {

using test::Bytes;
using test::CompressJpeg;
using test::CompressOptions;
using test::Scans;

// If the file is refused before decoding starts, pixels stays empty. If decoding itself fails or
// is stopped, pixels still holds the whole buffer with whatever was written by then, and the
// filler elsewhere.
struct Picture {
  CodecStatus status = kCodecOk;
  uint32_t width = 0, height = 0, components = 0;
  Bytes pixels;
};

// The defaults ask for full size, in one call, by one worker. Each step of scale below 3 halves
// both sides, so 0 gives an eighth of them.
struct How {
  int32_t scale = 3;
  uint32_t band = 0;  // rows of one call; 0: the whole picture in one call
  int32_t workers = 1;
  bool raw = false;
  uint32_t features = ~0u;
  JpegRowsDone rowsDone = {};
};

// Decodes into a buffer with guard rows around it, which nothing may touch.
Picture Decode(const Bytes& file, How how = {}) {
  Picture picture;
  JpegDecoder decoder;
  picture.status =
      JpegDecoderCreateFromMemory(file.data(), static_cast<int64_t>(file.size()), kJpegSkipEndSearch, decoder);
  if (Failed(picture.status)) return picture;
  uint32_t type = 0;
  JpegSize size;
  EXPECT_EQ(JpegGetProcessType(decoder.get(), type), kCodecOk);
  EXPECT_EQ(JpegGetComponentCount(decoder.get(), picture.components), kCodecOk);
  const bool progressive = type == kJpegProgressive;
  // The progressive road takes no scale, so its buffer is laid out for the full size, whatever
  // how.scale says.
  picture.status =
      progressive ? JpegGetImageSize(decoder.get(), size) : JpegGetScaledSize(decoder.get(), how.scale, size);
  if (Failed(picture.status)) return picture;
  // A damaged header may claim any size: 65500 x 65500 pixels would need over 12 GB in three
  // components. The helper answers for the decoder here, before it allocates anything. The product
  // is taken in 64 bits.
  if (size.height == 0 || uint64_t{size.width} * size.height > 30'000'000) {
    picture.status = kCodecOutOfMemory;
    return picture;
  }
  EXPECT_EQ(JpegSetCpuMask(decoder.get(), how.features), kCodecOk);
  if (how.raw) (void)JpegSetRawComponentOutput(decoder.get());
  picture.width = size.width;
  picture.height = size.height;
  // 64 rows on each side, so that even a write several rows of MCUs off lands in memory the test
  // owns and can look at. For 1001 pixels of three bytes that is 64 * 3003 = 192192 bytes.
  const size_t row = size_t{size.width} * picture.components, guard = 64 * row;
  Bytes memory(row * size.height + 2 * guard, 0xA5);
  JpegImageDesc image;
  image.data = memory.data() + guard;
  // The decoder is told only of the part between the guards, so it cannot count the spare bytes as
  // room.
  image.byteSize = row * size.height;
  EXPECT_EQ(JpegImageDescSetup(image, size.width, size.height, picture.components, 8), kCodecOk);
  // The returns above all come before this line, so the override is taken back below on every
  // road, also when decoding fails.
  SetWorkerCountOverride(how.workers);
  if (how.band == 0) {
    picture.status = JpegDecodePicture(decoder.get(), image, how.scale, how.rowsDone);
  }
  // Each call goes on where the one before stopped, so the bands must follow each other without a
  // gap. The last one takes what is left: 203 rows in bands of 33 make six full bands and one of
  // 5. The first failure ends the loop.
  for (uint32_t y = 0; how.band != 0 && y < size.height && !Failed(picture.status); y += how.band) {
    const uint32_t rows = std::min(how.band, size.height - y);
    picture.status = progressive ? JpegDecodeProgressiveRows(decoder.get(), image.Band(y, rows), rows)
                                 : JpegDecodeRegion(decoder.get(), image.Band(y, rows), rows, how.scale);
  }
  SetWorkerCountOverride(0);
  const auto untouched = [](uint8_t byte) { return byte == 0xA5; };
  // Checked after failures too, which is what the tests with damaged files rely on.
  EXPECT_TRUE(std::all_of(memory.begin(), memory.begin() + static_cast<ptrdiff_t>(guard), untouched));
  EXPECT_TRUE(std::all_of(memory.end() - static_cast<ptrdiff_t>(guard), memory.end(), untouched));
  picture.pixels.assign(memory.begin() + static_cast<ptrdiff_t>(guard), memory.end() - static_cast<ptrdiff_t>(guard));
  return picture;
}

struct Difference {
  int most = 0;
  double mean = 0;
};
// Different sizes fail the test, but the loop still keeps to the bytes that both have. The bytes
// are subtracted as int, so the difference cannot wrap.
Difference Compare(const Bytes& a, const Bytes& b) {
  EXPECT_EQ(a.size(), b.size());
  Difference difference;
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
    const int d = std::abs(a[i] - b[i]);
    difference.most = std::max(difference.most, d);
    difference.mean += d;
  }
  difference.mean /= static_cast<double>(a.size());
  return difference;
}

// Made at the first call and shared by the tests after it. Neither side is a multiple of 8, so the
// right and bottom edges cut through blocks: 1001 = 62 * 16 + 9 and 667 = 41 * 16 + 11.
const Bytes& Photo() {  // 1001 x 667, B G R
  static const Bytes pixels = test::SamplePicture(1001, 667).Interleaved8();
  return pixels;
}

// What the library that everybody uses makes of the file.
Bytes Reference(const Bytes& file, uint32_t width, uint32_t height, int format) {
  Bytes pixels(size_t{width} * height * static_cast<size_t>(tjPixelSize[format]));
  tjhandle decoder = tjInitDecompress();
  // The library scales the picture to fit the width and height asked for, so the same call serves
  // smaller sizes. A pitch of 0 means rows without padding, and the flag picks its accurate
  // transform in place of the fast one.
  EXPECT_EQ(tjDecompress2(decoder, file.data(), file.size(), pixels.data(), static_cast<int>(width), 0,
                          static_cast<int>(height), format, TJFLAG_ACCURATEDCT),
            0);
  tjDestroy(decoder);
  return pixels;
}

// Equal up to rounding. Grey files put only the transform to the test and may be off by 2. Colour
// adds the enlarging of the colour components and the conversion, so single bytes may be off by 6
// while the mean stays within 0.5.
TEST(JpegDecoder, FullSizePicturesEqualThoseOfTheCommonLibrary) {
  for (const int quality : {75, 95}) {
    const Bytes grey = CompressJpeg(Photo(), 1001, 667, {.grey = true, .quality = quality});
    const Picture greyPicture = Decode(grey);
    ASSERT_EQ(greyPicture.status, kCodecOk);
    EXPECT_LE(Compare(greyPicture.pixels, Reference(grey, 1001, 667, TJPF_GRAY)).most, 2);
    const Bytes colour = CompressJpeg(Photo(), 1001, 667, {.quality = quality});
    const Picture colourPicture = Decode(colour);
    ASSERT_EQ(colourPicture.status, kCodecOk);
    const Difference difference = Compare(colourPicture.pixels, Reference(colour, 1001, 667, TJPF_BGR));
    EXPECT_LE(difference.most, 6);
    EXPECT_LE(difference.mean, 0.5);
  }
}

TEST(JpegDecoder, SmallerSizesEqualThoseOfTheCommonLibrary) {
  // Soft shapes: what lies above the smaller size's resolution is left out here and folded back there.
  Bytes pixels(size_t{3} * 512 * 512);
  // i counts bytes, so i / 3 is the pixel and all three channels get the same value. The waves
  // stay within 128 - 120 = 8 and 128 + 120 = 248, so nothing is clipped.
  for (size_t i = 0; i < pixels.size(); ++i) {
    const double x = static_cast<double>(i / 3 % 512), y = static_cast<double>(i / 3 / 512);
    pixels[i] = static_cast<uint8_t>(128 + 60 * std::sin(x / 21) + 60 * std::cos((y + x / 3) / 17));
  }
  const Bytes file = CompressJpeg(pixels, 512, 512, {.grey = true});
  // At scale 0 a block becomes a single pixel that depends on its DC value alone, which leaves no
  // room for a difference. The larger scales go through a transform and may round otherwise. The
  // sides are 64, 128 and 256.
  for (const auto& [scale, tolerance] : {std::pair{0, 0}, {1, 3}, {2, 3}}) {
    const Picture picture = Decode(file, {.scale = scale});
    ASSERT_EQ(picture.status, kCodecOk);
    const uint32_t side = 512u >> (3 - scale);
    EXPECT_LE(Compare(picture.pixels, Reference(file, side, side, TJPF_GRAY)).most, tolerance) << "scale " << scale;
  }
}

TEST(JpegDecoder, AnyCutAndAnyNumberOfWorkersGiveTheSameBytes) {
  const Bytes pixels = test::SamplePicture(301, 203).Interleaved8();
  for (const auto& [h, v] : {std::pair{1, 1}, {2, 1}, {1, 2}, {2, 2}, {4, 1}, {1, 4}}) {
    for (const unsigned restart : {0u, 3u}) {
      SCOPED_TRACE(std::to_string(h) + "x" + std::to_string(v));
      const Bytes file = CompressJpeg(pixels, 301, 203, {.h = h, .v = v, .restartMcus = restart});
      for (int32_t scale = 0; scale <= 3; ++scale) {
        const Picture whole = Decode(file, {.scale = scale});
        ASSERT_EQ(whole.status, kCodecOk);
        // At full size a row of MCUs is 8, 16 or 32 lines high, for v of 1, 2 or 4. Bands of 7 and
        // 33 end inside one, so the next call has to go on in its middle.
        for (const uint32_t band : {1u, 7u, 16u, 33u}) {
          EXPECT_EQ(Decode(file, {.scale = scale, .band = band}).pixels, whole.pixels) << "in " << band;
        }
        EXPECT_EQ(Decode(file, {.scale = scale, .workers = 8}).pixels, whole.pixels) << "8 workers";
      }
    }
  }
}

// Large enough for workers to share it; restart intervals that fit rows of MCUs, and some that do not.
TEST(JpegDecoder, LargePicturesAreTheSameForEveryNumberOfWorkers) {
  constexpr uint32_t kWidth = 1901, kHeight = 1061;
  const Bytes pixels = test::SamplePicture(kWidth, kHeight).Interleaved8();
  int stoppedOnTheWay = 0;
  // 1901 pixels make 119 MCUs of 16 pixels in a row. An interval of 119 is therefore just one row,
  // seven of 17 fill a row, and 250 ends in the middle of the third.
  for (const auto& [h, v, restart] : {std::tuple{2, 2, 0u}, {1, 1, 0u}, {2, 2, 119u}, {2, 1, 17u}, {2, 2, 250u}}) {
    SCOPED_TRACE(std::to_string(h) + "x" + std::to_string(v) + ", restart " + std::to_string(restart));
    Bytes file = CompressJpeg(pixels, kWidth, kHeight, {.h = h, .v = v, .restartMcus = restart});
    for (const int32_t scale : {0, 3}) {
      // A band as high as the picture is still one call, but it takes JpegDecodeRegion, not
      // JpegDecodePicture, so the two results come from different entry points.
      const Picture serial = Decode(file, {.scale = scale, .band = kHeight});
      ASSERT_EQ(serial.status, kCodecOk);
      uint32_t told = 0;
      // Answers true only if the number of rows has grown since the last call. A number that is
      // repeated or falls back stops the decoder, and the status check below then fails.
      const auto count = [&told](uint32_t rows) { return std::exchange(told, rows) < rows; };
      const Picture parallel = Decode(file, {.scale = scale, .workers = 8, .rowsDone = count});
      ASSERT_EQ(parallel.status, kCodecOk);
      EXPECT_TRUE(parallel.pixels == serial.pixels) << "scale " << scale;
      EXPECT_EQ(told, serial.height);
      // A host that says no at once gets kCodecNothing, even if the workers had finished the
      // picture by then. So what counts is how often the picture was left incomplete.
      const Picture stopped = Decode(file, {.scale = scale, .workers = 8, .rowsDone = [](uint32_t) { return false; }});
      EXPECT_EQ(stopped.status, kCodecNothing);
      stoppedOnTheWay += stopped.pixels != serial.pixels;
    }
    // Damage gives the status and the picture of the serial road.
    file[file.size() / 2] ^= 0x55;
    // The damage may or may not be noticed. If it is, only the status has to agree, because the
    // two roads may have written different parts; if not, the pixels must agree as well.
    const Picture serial = Decode(file, {.band = 32}), parallel = Decode(file, {.workers = 8});
    EXPECT_EQ(parallel.status, serial.status);
    EXPECT_TRUE(Failed(serial.status) || parallel.pixels == serial.pixels);
  }
  EXPECT_GT(stoppedOnTheWay, 0);  // not each time: helpers may be done before the first row is told
}

TEST(JpegDecoder, PlanesHoldTheSamePicture) {
  for (const bool rgb : {false, true}) {
    const Bytes file = CompressJpeg(Photo(), 1001, 667, {.h = rgb ? 1 : 2, .v = 1, .rgb = rgb});
    const Picture together = Decode(file);
    JpegDecoder decoder;
    ASSERT_EQ(JpegDecoderCreateFromMemory(file.data(), static_cast<int64_t>(file.size()), 0, decoder), kCodecOk);
    const size_t plane = size_t{1001} * 667;
    Bytes apart(3 * plane);
    const JpegPlanes planes{{apart.data(), apart.data() + plane, apart.data() + 2 * plane}, 1001, 667, 1001};
    ASSERT_EQ(JpegDecodePlanes(decoder.get(), planes, 3), kCodecOk);
    // Byte i belongs to component i % 3 of pixel i / 3: byte 7 is component 1 of pixel 2 and
    // stands at plane + 2.
    for (size_t i = 0; i < apart.size(); ++i) ASSERT_EQ(apart[i % 3 * plane + i / 3], together.pixels[i]);
    EXPECT_LE(Compare(together.pixels, Reference(file, 1001, 667, TJPF_BGR)).mean, 1.5);
  }
}

TEST(JpegDecoder, ScansInAnyOrderGiveThePictureOfOneScan) {
  const Bytes one = CompressJpeg(Photo(), 1001, 667, {.h = 2, .v = 2, .quality = 85});
  // The yardstick has the same sampling and quality in one scan. Both sides are decoded raw, so
  // the tolerance applies to the components themselves. Scans per component must give the same
  // bytes, while progressive files may be off by one.
  const Picture expected = Decode(one, {.raw = true});
  ASSERT_EQ(expected.status, kCodecOk);
  for (const auto& [scans, restart, tolerance] : {
           std::tuple{Scans::Progressive, 0u, 1},
           {Scans::Progressive, 5u, 1},
           {Scans::ProgressiveDc, 0u, 1},
           {Scans::ProgressiveDc, 126u, 1},
           {Scans::PerComponent, 0u, 0},
           {Scans::PerComponent, 7u, 0},
       }) {
    const Bytes file =
        CompressJpeg(Photo(), 1001, 667, {.h = 2, .v = 2, .quality = 85, .scans = scans, .restartMcus = restart});
    SCOPED_TRACE("scans " + std::to_string(static_cast<int>(scans)) + ", restart " + std::to_string(restart));
    const Picture picture = Decode(file, {.raw = true});
    ASSERT_EQ(picture.status, kCodecOk);
    EXPECT_LE(Compare(picture.pixels, expected.pixels).most, tolerance);
    EXPECT_EQ(Decode(file, {.band = 7, .raw = true}).pixels, picture.pixels);
    EXPECT_EQ(Decode(file, {.workers = 8, .raw = true}).pixels, picture.pixels);
    // Only the files that are not progressive can be asked for smaller sizes, see Decode.
    if (scans != Scans::PerComponent) continue;
    for (const int32_t scale : {0, 1, 2}) {
      EXPECT_EQ(Decode(file, {.scale = scale}).pixels, Decode(one, {.scale = scale}).pixels);
    }
  }
}

// What cameras and memory cards do to files: an answer, and no byte outside the picture, whatever comes in.
TEST(JpegDecoder, DamagedFilesAnswerAStatusOrAPicture) {
  const Bytes pixels = test::SamplePicture(61, 45).Interleaved8();
  std::mt19937 random(11);
  for (const Scans scans : {Scans::One, Scans::PerComponent, Scans::Progressive}) {
    const Bytes file = CompressJpeg(pixels, 61, 45, {.h = 2, .v = 2, .scans = scans, .restartMcus = 3});
    // From an empty file up to 49/50 of it. Even the longest part lacks the end of the coded data,
    // so each one has to fail and not pass for a whole picture.
    for (size_t cut = 0; cut < 50; ++cut) {
      const Bytes part(file.begin(), file.begin() + static_cast<ptrdiff_t>(file.size() * cut / 50));
      EXPECT_TRUE(Failed(Decode(part, {.band = 16}).status)) << "cut at " << cut << "/50";
    }
    for (int i = 0; i < 1000; ++i) {
      Bytes changed = file;
      // One byte of the file gets a random value, which may leave it valid, so no status is
      // demanded. The check is that Decode returns and finds its guard rows untouched. The seed is
      // fixed, so a failure can be repeated.
      changed[random() % changed.size()] = static_cast<uint8_t>(random());
      (void)Decode(changed, {.scale = scans == Scans::Progressive ? 3 : i % 4, .band = 16});
    }
  }
}

TEST(JpegDecoder, ScansWithoutEndAreRefused) {
  const Bytes file = CompressJpeg(test::SamplePicture(61, 45).Interleaved8(), 61, 45, {.scans = Scans::Progressive});
  // The scan that gives all DC values their last bit may come again without a change.
  const Bytes start{0xFF, 0xDA, 0, 12}, next{0xFF, 0xC4};
  // A scan header of 12 bytes names three components, as 2 + 1 + 3 * 2 + 3 = 12, and the last such
  // header begins the scan wanted here. The next Huffman table marks where that scan ends.
  const auto scan = std::find_end(file.begin(), file.end(), start.begin(), start.end());
  const auto end = std::search(scan, file.end(), next.begin(), next.end());
  ASSERT_NE(end, file.end());
  for (const auto& [copies, status] : {std::pair{3, kCodecOk}, {20, kCodecCorrupt}}) {
    Bytes longer(file.begin(), scan);
    // The copies come on top of the scan that the file has anyway, so it stands there 4 or 21
    // times. A few repeats must pass; with many the decoder has to give up, as such a file could
    // go on forever.
    for (int i = 0; i < copies; ++i) longer.insert(longer.end(), scan, end);
    longer.insert(longer.end(), scan, file.end());
    EXPECT_EQ(Decode(longer).status, status) << copies;
  }
}

// The bytes of `file` with those at the place of `marker` (counted from behind its length) replaced.
Bytes Changed(Bytes file, uint8_t marker, size_t offset, std::initializer_list<uint8_t> bytes) {
  // Takes the first place where the two marker bytes stand and skips them and the two length
  // bytes. In a frame header, offset 0 is then the bits per sample, 1 the lines, 3 the columns, 5
  // the number of components, and from 6 on come three bytes for each component. Bytes are only
  // overwritten, so the segment keeps its length. If the marker is missing, the test fails and the
  // file comes back unchanged.
  for (size_t i = 2; i + 4 < file.size(); ++i) {
    if (file[i] != 0xFF || file[i + 1] != marker) continue;
    std::copy(bytes.begin(), bytes.end(), file.begin() + static_cast<ptrdiff_t>(i + 4 + offset));
    return file;
  }
  ADD_FAILURE() << "no such segment";
  return file;
}

TEST(JpegDecoder, ATableThatChangesBetweenScansCountsForTheScansBehindIt) {
  const Bytes file =
      CompressJpeg(test::SamplePicture(1800, 1200).Interleaved8(), 1800, 1200, {.scans = Scans::PerComponent});
  // All components use slot 0, which gets the steps of the colours before their first scan.
  constexpr uint8_t kSof0 = 0xC0;
  // Offsets 11 and 14 are the table slots of the second and third component.
  Bytes changed = Changed(Changed(file, kSof0, 11, {0}), kSof0, 14, {0});
  const Bytes colourTable{0xFF, 0xDB, 0, 67, 1}, scan{0xFF, 0xDA, 0, 8, 1, 2};
  const auto found = std::search(file.begin(), file.end(), colourTable.begin(), colourTable.end());
  // The segment has 2 marker bytes and a length of 67, so 69 in all. Its fifth byte names the
  // slot, and writing 0 there makes the copy replace the table of the first component.
  Bytes table(found, found + 69);
  table[4] = 0;
  // The copy goes in front of the scan of component 2, when that of component 1 is already over. A
  // decoder that applied the last table to everything would get the first component wrong, so the
  // result must equal the unchanged file.
  changed.insert(std::search(changed.begin(), changed.end(), scan.begin(), scan.end()), table.begin(), table.end());
  const Picture expected = Decode(file);
  for (const int workers : {1, 8})
    EXPECT_TRUE(Decode(changed, {.workers = workers}).pixels == expected.pixels) << workers;
}

// Both kinds of frame header have the same layout, and extended sequential files may use
// everything that baseline ones do. So it is enough to change the second marker byte.
TEST(JpegDecoder, ExtendedSequentialFilesDecodeLikeBaselineOnes) {
  Bytes file = CompressJpeg(test::SamplePicture(61, 45).Interleaved8(), 61, 45);
  const Picture expected = Decode(file);
  const Bytes frame{0xFF, 0xC0};
  *(std::search(file.begin(), file.end(), frame.begin(), frame.end()) + 1) = 0xC1;
  EXPECT_EQ(Decode(file).pixels, expected.pixels);
}

TEST(JpegDecoder, RowsContinueBehindWhatIsSkippedBeforeThem) {
  constexpr uint32_t kWidth = 128, kHeight = 96;
  const auto expect = [&](CompressOptions options, bool byMarkers, int32_t scale) {
    options.restartMcus = kWidth / 8 / static_cast<uint32_t>(options.h);  // a row of them
    const Bytes file = CompressJpeg(test::SamplePicture(kWidth, kHeight).Interleaved8(), kWidth, kHeight, options);
    const Picture whole = Decode(file, {.scale = scale});
    JpegDecoder decoder;
    ASSERT_EQ(JpegDecoderCreateFromMemory(file.data(), std::ssize(file), kJpegSkipEndSearch, decoder), kCodecOk);
    // An interval is one row of MCUs, so both calls skip two rows, one by looking for restart
    // markers and the other by counting MCUs.
    ASSERT_EQ(byMarkers ? JpegSkipRestartIntervals(decoder.get(), 2, JpegMarkerSearch::Next)
                        : JpegSkipMcus(decoder.get(), 2 * options.restartMcus, JpegMarkerSearch::Next),
              kCodecOk);
    if (byMarkers && scale < 3) {
      ASSERT_EQ(JpegSetScale(decoder.get(), scale), kCodecOk);  // it changes nothing before the first row
    }
    // With v of 2 this is 16 lines at scale 3 and 2 lines at scale 0. The buffer holds just one
    // row of MCUs, so its size also serves as the distance between such rows in the whole picture.
    const uint32_t height = static_cast<uint32_t>(options.v) << scale;  // of a row of MCUs
    Bytes rows(size_t{3} * whole.width * height);
    JpegImageDesc image;
    image.data = rows.data();
    image.byteSize = rows.size();
    ASSERT_EQ(JpegImageDescSetup(image, whole.width, height, 3, 8), kCodecOk);
    ASSERT_EQ(JpegDecodeRegion(decoder.get(), image, height, scale), kCodecOk);
    const int first = options.scans == Scans::One ? 2 : 0;  // several scans are read before all rows
    EXPECT_TRUE(std::equal(rows.begin(), rows.end(), whole.pixels.begin() + first * std::ssize(rows)));
  };
  for (const int32_t scale : {0, 1, 2, 3}) {
    SCOPED_TRACE(scale);
    expect({}, false, scale);
    expect({.h = 2, .v = 2}, true, scale);
    expect({.scans = Scans::PerComponent}, true, scale);
  }
}

TEST(JpegDecoder, TheHostIsHeardBetweenScans) {
  // Cut short: only a decoder that reads on finds the fault.
  Bytes file = CompressJpeg(test::SamplePicture(61, 45).Interleaved8(), 61, 45, {.scans = Scans::Progressive});
  file.resize(file.size() * 3 / 4);
  JpegDecoder decoder;
  ASSERT_EQ(JpegDecoderCreateFromMemory(file.data(), std::ssize(file), kJpegSkipEndSearch, decoder), kCodecOk);
  Bytes planes(3 * 64 * 45);
  int asked = 0;
  const JpegPlanes picture{{&planes[0], &planes[64 * 45], &planes[2 * 64 * 45]}, 61, 45, 64};
  // The host agrees the first time and refuses the second. kCodecNothing shows that the decoder
  // stopped there and did not read on to the cut, and asked shows that it did not ask a third
  // time.
  EXPECT_EQ(JpegDecodePlanes(decoder.get(), picture, 3, [&](uint32_t) { return ++asked < 2; }), kCodecNothing);
  EXPECT_EQ(asked, 2);
}

TEST(JpegDecoder, CraftedHeadersAreRefused) {
  constexpr uint8_t kDht = 0xC4, kSof0 = 0xC0, kSof2 = 0xC2, kSos = 0xDA;
  const Bytes pixels = test::SamplePicture(61, 45).Interleaved8();
  const Bytes plain = CompressJpeg(pixels, 61, 45, {.h = 2, .v = 2});
  const Bytes progressive = CompressJpeg(pixels, 61, 45, {.h = 2, .v = 2, .scans = Scans::Progressive});
  struct Case {
    const char* name;
    Bytes file;
    CodecStatus status;
  };
  // In a scan header, offset 0 is the number of components, each then has its id and its tables,
  // and with three of them the band starts at 7. The code table asks for six codes of one bit
  // where two exist, and a sampling of 3 beside 2 does not divide. 0xFFDC is 65500, for both
  // sides. The last file has a segment length of 1, less than the two bytes of the length itself.
  for (const Case& c : {
           Case{"no lines", Changed(plain, kSof0, 1, {0, 0}), kCodecCorrupt},
           Case{"no columns", Changed(plain, kSof0, 3, {0, 0}), kCodecCorrupt},
           Case{"no sampling", Changed(plain, kSof0, 7, {0x02}), kCodecCorrupt},
           Case{"too much sampling", Changed(plain, kSof0, 7, {0x52}), kCodecCorrupt},
           Case{"sampling that does not divide", Changed(plain, kSof0, 7, {0x31, 0, 2, 0x21}), kCodecNotSupported},
           Case{"no components in the scan", Changed(plain, kSos, 0, {0}), kCodecCorrupt},
           Case{"a component twice", Changed(plain, kSos, 3, {1}), kCodecCorrupt},
           Case{"a table nobody defined", Changed(plain, kSos, 2, {0x33}), kCodecCorrupt},
           Case{"more codes than fit", Changed(plain, kDht, 1, {6, 0, 0}), kCodecCorrupt},
           Case{"an unknown table class", Changed(plain, kDht, 0, {0x20}), kCodecCorrupt},
           Case{"12 bits", Changed(plain, kSof0, 0, {12}), kCodecNotSupported},
           Case{"a band beyond the block", Changed(progressive, kSos, 7, {0, 200}), kCodecCorrupt},
           Case{"huge and empty", Changed(progressive, kSof2, 1, {0xFF, 0xDC, 0xFF, 0xDC}), kCodecEndOfData},
           Case{"no marker at all", Bytes{0xFF, 0xD8, 1, 2, 3}, kCodecEndOfData},
           Case{"a segment that steps back", Bytes{0xFF, 0xD8, 0xFF, 0xE1, 0, 1, 0, 0}, kCodecFailed},
       }) {
    JpegDecoder decoder;
    // One status runs through all steps, and the first failure skips the rest. The test thus fixes
    // the answer, not which step gives it.
    CodecStatus status =
        JpegDecoderCreateFromMemory(c.file.data(), static_cast<int64_t>(c.file.size()), kJpegSkipEndSearch, decoder);
    JpegSize size;
    uint32_t type = 0;
    if (!Failed(status)) status = JpegGetProcessType(decoder.get(), type);
    if (!Failed(status) && type == kJpegBaseline) status = JpegGetScaledSize(decoder.get(), 3, size);
    if (!Failed(status)) {
      Bytes row(size_t{3} * 65536);
      JpegImageDesc image;
      image.data = row.data();
      image.byteSize = row.size();
      ASSERT_EQ(JpegImageDescSetup(image, 65500, 1, 3, 8), kCodecOk);
      status = type == kJpegBaseline ? JpegDecodeRows(decoder.get(), image, 1)
                                     : JpegDecodeProgressiveRows(decoder.get(), image, 1);
    }
    EXPECT_EQ(status, c.status) << c.name;
  }
  // Without the option an end marker must stand somewhere.
  Bytes endless = plain;
  // Takes away the two bytes of the end marker, so already the creation of the decoder is refused.
  endless.resize(endless.size() - 2);
  JpegDecoder decoder;
  EXPECT_EQ(JpegDecoderCreateFromMemory(endless.data(), static_cast<int64_t>(endless.size()), 0, decoder),
            kCodecCorrupt);
  EXPECT_EQ(JpegDecoderCreateFromMemory(plain.data(), static_cast<int64_t>(plain.size()), 0, decoder), kCodecOk);
}

TEST(JpegDecoder, ALineCountMayFollowThePicture) {
  const Bytes plain = CompressJpeg(test::SamplePicture(61, 45).Interleaved8(), 61, 45, {.h = 2, .v = 2});
  Bytes file = Changed(plain, 0xC0, 1, {0, 0});
  // In front of the end marker comes a segment of length 4 that gives 45 lines, while the frame
  // header now says 0.
  file.insert(file.end() - 2, {0xFF, 0xDC, 0, 4, 0, 45});
  JpegDecoder decoder;
  ASSERT_EQ(JpegDecoderCreateFromMemory(file.data(), static_cast<int64_t>(file.size()), 0, decoder), kCodecOk);
  JpegSize size;
  // As long as the count has not been read, the picture has no size.
  EXPECT_EQ(JpegGetScaledSize(decoder.get(), 3, size), kCodecCorrupt);
  uint32_t marker = 0, length = 0;
  while (marker != 0xFFDC) {
    ASSERT_EQ(JpegFindNextMarker(decoder.get(), JpegMarkerSearch::Next, marker, length), kCodecOk);
  }
  // Reads the segment at which the search above has just stopped, so the two belong together in
  // this order. Decoding afterwards still begins with the first row, although the search has gone
  // past the scan.
  ASSERT_EQ(JpegReadLineCount(decoder.get()), kCodecOk);
  ASSERT_EQ(JpegGetScaledSize(decoder.get(), 3, size), kCodecOk);
  EXPECT_EQ(size.height, 45u);
  Bytes pixels(size_t{3} * 61 * 45);
  JpegImageDesc image;
  image.data = pixels.data();
  image.byteSize = pixels.size();
  ASSERT_EQ(JpegImageDescSetup(image, 61, 45, 3, 8), kCodecOk);
  ASSERT_EQ(JpegDecodePicture(decoder.get(), image, 3), kCodecOk);
  EXPECT_EQ(pixels, Decode(plain).pixels);
  // A second search finds the same segment again. The height is known by now, so the count is
  // refused and cannot change a size that buffers were made for.
  ASSERT_EQ(JpegFindNextMarker(decoder.get(), JpegMarkerSearch::FromStart, marker, length), kCodecOk);
  while (marker != 0xFFDC) (void)JpegFindNextMarker(decoder.get(), JpegMarkerSearch::Next, marker, length);
  EXPECT_EQ(JpegReadLineCount(decoder.get()), kCodecSecondLineCount);
}

}  // namespace
}  // namespace zel::codec
