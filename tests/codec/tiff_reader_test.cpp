/*
 * Checks how TIFF files, and some damaged JPEG files, are read through the ExifReader calls. A
 * test takes its bytes from libtiff or from a small writer of hand-made IFDs, opens them, and
 * pulls the rows in bands into a buffer of the layout the reader delivers. It then compares the
 * samples with the source, in reversed channel order, or the status with the one expected. Files
 * opened from memory are held in variables that outlive their reader. The last test damages files
 * at random from a fixed seed and asks for no particular status.
 */
#include <gtest/gtest.h>
#include <tiffio.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <map>

#include "base/bytes.h"
#include "codec/files/exif_reader.h"
#include "codec/files/exif_writer.h"
#include "tests/support/sample_picture.h"
#include "tests/support/temporary_folder.h"

namespace zel::codec {
namespace {

using Bytes = std::vector<uint8_t>;

// The fields are filled by position, so a new one belongs at the end, or the lists below change
// their meaning.
struct TiffCase {
  const char* name;
  uint16_t bits = 8;
  uint16_t compression = COMPRESSION_NONE;
  uint16_t predictor = 1;
  // The default equals kHeight, which puts the whole picture into one strip; 7 gives nine full
  // strips and one of 4 rows.
  uint32_t rows_per_strip = 67;
  // The mode string for libtiff: w writes, l or b picks the byte order. The damage test reads the
  // second letter to decode the IFD offset.
  const char* order = "wl";
  uint16_t planar = PLANARCONFIG_CONTIG;
  uint16_t photometric = PHOTOMETRIC_RGB;
};

// Neither side divides by the strip and band heights of 7, 10, 20 and 32 used below, so short last
// strips and short last bands are covered.
constexpr uint32_t kWidth = 101, kHeight = 67;

// The file as libtiff writes it.
Bytes WriteTiff(const TiffCase& c, const std::vector<uint16_t>& samples) {
  // mkstemp replaces the six X in place, so path holds the real name afterwards, for libtiff, the
  // stream and the removal alike.
  std::string path = testing::TempDir() + "tiffXXXXXX";
  const int file = mkstemp(path.data());
  // The TIFF handle takes over the descriptor, and TIFFClose closes it too.
  TIFF* tiff = TIFFFdOpen(file, path.c_str(), c.order);
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, kWidth);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, kHeight);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, c.bits);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, c.photometric);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, c.planar);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, c.compression);
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, c.rows_per_strip);
  // libtiff knows this tag only for codecs with a predictor, such as LZW, so it is set after the
  // compression and left out when it is 1.
  if (c.predictor > 1) TIFFSetField(tiff, TIFFTAG_PREDICTOR, c.predictor);
  if (c.compression == COMPRESSION_JPEG) {
    TIFFSetField(tiff, TIFFTAG_JPEGQUALITY, 95);
    // Lets libtiff accept RGB rows and convert them itself while the file stores luma and colour
    // differences.
    if (c.photometric == PHOTOMETRIC_YCBCR) TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
  }
  // Separate planes take one pass over all rows for each plane; interleaved samples take a single
  // pass with plane 0.
  for (uint16_t plane = 0; plane < (c.planar == PLANARCONFIG_SEPARATE ? 3 : 1); ++plane) {
    for (uint32_t y = 0; y < kHeight; ++y) {
      // Each row is copied, because libtiff may swap bytes or form differences in the buffer it is
      // given.
      std::vector<uint16_t> row(samples.begin() + y * kWidth * 3, samples.begin() + (y + 1) * kWidth * 3);
      auto* bytes = reinterpret_cast<uint8_t*>(row.data());
      // Narrows in place. Byte i is written after sample i, at bytes 2i and 2i + 1, has been read,
      // so going upwards destroys no sample that is still needed.
      for (uint32_t i = 0; c.bits == 8 && i < kWidth * 3; ++i) bytes[i] = static_cast<uint8_t>(row[i] >> 8);
      TIFFWriteScanline(tiff, row.data(), y, plane);
    }
  }
  // Closing writes the directory, so it has to come before the file is read back.
  TIFFClose(tiff);
  std::ifstream in(path, std::ios::binary);
  Bytes bytes{std::istreambuf_iterator<char>(in), {}};
  std::remove(path.c_str());
  return bytes;
}

// Owns the pixels that desc points to. A copy would still point into the bytes of the original, so
// pass it by reference.
struct Buffer {
  JpegImageDesc desc;
  Bytes bytes;
  Buffer(uint32_t width, uint32_t height, uint32_t bits, uint32_t components = 3) {
    desc.width = width, desc.height = height, desc.components = components, desc.bitsPerSample = bits;
    // Samples are rounded up to whole bytes: 12 bits and 3 components give 16 x 3 = 48 bits for a
    // pixel, and 606 bytes for a row of 101.
    desc.bitsPerPixel = (bits + 7) / 8 * 8 * components;
    desc.stride = width * desc.bitsPerPixel / 8;
    // The product is formed in 64 bits, as damaged files may report large sides.
    bytes.resize(uint64_t{desc.stride} * height);
    desc.byteSize = bytes.size();
    desc.data = bytes.data();
  }
  // Counts c in the order of the memory; for RGB files, 0 is therefore the third sample of the
  // file.
  uint32_t At(uint32_t x, uint32_t y, uint32_t c) const {
    const uint8_t* p = bytes.data() + uint64_t{y} * desc.stride;
    // Above 8 bits a sample takes two bytes, hence the doubled offset; the other branch counts
    // single bytes.
    return desc.bitsPerSample > 8 ? LoadAs<uint16_t>(p + (x * desc.components + c) * 2) : p[x * desc.components + c];
  }
};

// Reads image 0 from top to bottom and stops at the first failure. The calls name no first row, so
// the reader has to go on where the previous band ended. A rows of 0 would loop forever.
CodecStatus ReadAll(ExifReaderContext* reader, Buffer& buffer, uint32_t rows, uint32_t level) {
  for (uint32_t y = 0; y < buffer.desc.height; y += rows) {
    // The last band takes what is left: 67 rows in bands of 10 end with one of 7.
    const uint32_t part = std::min(rows, buffer.desc.height - y);
    if (const CodecStatus status = ExifReadRows(reader, buffer.desc.Band(y, part), part, 0, level); Failed(status))
      return status;
  }
  return kCodecOk;
}

TEST(TiffReader, ReadsWhatOtherProgramsWrite) {
  const test::SamplePicture picture(kWidth, kHeight);
  // The first entry spells out its type because the type of the list is deduced from it; the bare
  // braces after it cannot provide one.
  for (const TiffCase& c : {
           TiffCase{"plain"},
           {"plain, strips of 7", 8, COMPRESSION_NONE, 1, 7},
           {"plain, big-endian", 8, COMPRESSION_NONE, 1, 7, "wb"},
           {"16 bits", 16},
           {"16 bits, big-endian", 16, COMPRESSION_NONE, 1, 7, "wb"},
           {"lzw", 8, COMPRESSION_LZW, 1, 67},
           {"lzw, strips of 7", 8, COMPRESSION_LZW, 1, 7},
           {"lzw, differences", 8, COMPRESSION_LZW, 2, 20},
           {"lzw, 16 bits, differences", 16, COMPRESSION_LZW, 2, 7},
           {"lzw, 16 bits, differences, big-endian", 16, COMPRESSION_LZW, 2, 7, "wb"},
           {"packbits", 8, COMPRESSION_PACKBITS, 1, 7},
           {"packbits, 16 bits", 16, COMPRESSION_PACKBITS, 1, 67, "wb"},
       }) {
    SCOPED_TRACE(c.name);
    const Bytes file = WriteTiff(c, picture.Interleaved16());
    // The whole picture at once, single rows, and bands that begin and end within the strips of 7.
    for (const uint32_t rows : {kHeight, 1U, 10U}) {
      for (const uint32_t bits : {8U, 16U}) {
        // Files of 16 bits are read at both depths, those of 8 bits only at their own.
        if (bits > c.bits) continue;
        ExifReader reader;
        ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk);
        ASSERT_EQ(ExifCheckSourceSize(reader.get(), 0), kCodecOk);
        Buffer buffer(kWidth, kHeight, bits);
        ASSERT_EQ(ReadAll(reader.get(), buffer, rows, 0), kCodecOk);
        for (uint32_t y = 0; y < kHeight; ++y) {
          for (uint32_t x = 0; x < kWidth; ++x) {
            for (uint32_t s = 0; s < 3; ++s) {
              // The buffer holds the channels in reverse, so its sample 0 is compared with channel
              // 2 of the picture.
              const uint32_t wanted =
                  picture.At(static_cast<int32_t>(x), static_cast<int32_t>(y), static_cast<int32_t>(2 - s));
              // At 8 bits the low byte is cut off and not rounded: 0x12FF has to become 0x12,
              // whether WriteTiff or the reader did the narrowing.
              ASSERT_EQ(buffer.At(x, y, s), bits == 8 ? wanted >> 8 : wanted) << x << ", " << y;
            }
          }
        }
      }
    }
  }
}

// libtiff puts the quantisation and Huffman tables into a tag of their own, so a strip can be
// decoded only together with them.
TEST(TiffReader, JpegStripsShareTheirTables) {
  // Gentle slopes keep the loss of JPEG small enough for a narrow tolerance. The largest value,
  // 100 x 600 = 60000, still fits into 16 bits.
  std::vector<uint16_t> smooth(kWidth * kHeight * 3);
  for (uint32_t i = 0; i < kWidth * kHeight; ++i) {
    smooth[3 * i] = static_cast<uint16_t>(i % kWidth * 600);
    smooth[3 * i + 1] = static_cast<uint16_t>(i / kWidth * 900);
    smooth[3 * i + 2] = static_cast<uint16_t>(60000 - i % kWidth * 300);
  }
  for (const uint16_t photometric : {PHOTOMETRIC_RGB, PHOTOMETRIC_YCBCR}) {
    const Bytes file = WriteTiff({"jpeg", 8, COMPRESSION_JPEG, 1, 32, "wl", PLANARCONFIG_CONTIG, photometric}, smooth);
    // Bands that match the strips of 32, the whole picture at once, and bands that split the
    // strips.
    for (const uint32_t rows : {32U, kHeight, 7U}) {
      ExifReader reader;
      ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk);
      ASSERT_EQ(ExifSetPhotometric(reader.get(), 2, 0), kCodecOk);
      Buffer buffer(kWidth, kHeight, 8);
      ASSERT_EQ(ReadAll(reader.get(), buffer, rows, 0), kCodecOk) << photometric << " " << rows;
      for (uint32_t i = 0; i < kWidth * kHeight * 3; ++i) {
        // The index mirrors the channels within a pixel: i = 3 looks at 3 + 2 - 0 = 5, and i = 5
        // at 3. The tolerance of 10 levels covers the lossy compression.
        ASSERT_NEAR(buffer.bytes[i], smooth[i / 3 * 3 + 2 - i % 3] >> 8, 10) << photometric << " at " << i;
      }
    }
  }
}

// Rows that nobody writes would go out with what the memory held before.
TEST(TiffReader, RefusesStripsThatCannotFillTheirRows) {
  const std::vector<uint16_t> samples(kWidth * kHeight * 3, 30000);
  // Overwrites the first match in a copy, so jpeg itself stays usable for the next case. Both byte
  // lists need the same length, or the positions behind them would no longer fit.
  const auto replaced = [](Bytes file, const Bytes& old, const Bytes& fresh) {
    const auto at = std::search(file.begin(), file.end(), old.begin(), old.end());
    EXPECT_NE(at, file.end());
    if (at != file.end()) std::copy(fresh.begin(), fresh.end(), at);
    return file;
  };
  const Bytes jpeg = WriteTiff({"jpeg", 8, COMPRESSION_JPEG, 1, 32}, samples);
  // In the first case the frame header announces 8 rows where the strip has 32. In the second the
  // tag claims 16 bits for JPEG data of 8. In the third two samples share three bytes.
  const std::tuple<const char*, Bytes, uint32_t, CodecStatus> cases[] = {
      {"short frame", replaced(jpeg, {0xC0, 0, 17, 8, 0, 32}, {0xC0, 0, 17, 8, 0, 8}), 8, kCodecCorrupt},
      {"16 bits in the tag", replaced(jpeg, {8, 0, 8, 0, 8, 0}, {16, 0, 16, 0, 16, 0}), 16, kCodecNotSupported},
      {"12 bits without gaps", WriteTiff({"packed", 12, COMPRESSION_NONE, 1, 1}, samples), 12, kCodecNotSupported}};
  for (const auto& [what, file, bits, status] : cases) {
    ExifReader reader;
    ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk) << what;
    // Depths of 12 and 16 both lead to two bytes per sample here.
    Buffer buffer(kWidth, kHeight, bits);
    EXPECT_EQ(ReadAll(reader.get(), buffer, kHeight, 0), status) << what;
  }
}

TEST(TiffReader, SettingsBehindThePictureMayReachBeyond4GB) {
  const TemporaryFolder folder;
  const Bytes file = WriteTiff({"plain"}, std::vector<uint16_t>(kWidth * kHeight * 3, 30000));
  // The small file is written first and then stretched, so its IFD stays near the start and only
  // the length passes 32 bits.
  folder.Write("large.tif", {file.begin(), file.end()});
  std::filesystem::resize_file(folder.path() / "large.tif", (uint64_t{1} << 32) + 100);  // takes no room on the disk
  ExifReader reader;
  // The file is 101 bytes longer than UINT32_MAX and still opens, so the last argument is no plain
  // limit on its length. Without it the same file is refused.
  EXPECT_EQ(ExifOpenFile(folder.wide("large.tif"), kExifWithoutExifIfd, reader, UINT32_MAX), kCodecOk);
  EXPECT_EQ(ExifOpenFile(folder.wide("large.tif"), kExifWithoutExifIfd, reader), kCodecBadParameter);
}

TEST(TiffReader, RefusesSeparatePlanes) {
  const test::SamplePicture picture(kWidth, kHeight);
  for (const uint16_t compression : {COMPRESSION_NONE, COMPRESSION_LZW}) {
    const Bytes file =
        WriteTiff({"separate", 8, compression, 1, 67, "wl", PLANARCONFIG_SEPARATE}, picture.Interleaved16());
    ExifReader reader;
    // Opening succeeds, as the IFD itself is in order; the refusal comes when rows are asked for.
    ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk);
    Buffer buffer(kWidth, kHeight, 8);
    EXPECT_EQ(ReadAll(reader.get(), buffer, kHeight, 0), kCodecNotSupported);
  }
}

// One entry of an IFD. The value is written as four little-endian bytes, so a short lands in the
// first two, where TIFF expects it.
struct Tag {
  uint32_t id, value;  // values of more than four bytes are not needed here
  // TIFF_NOTYPE in a change makes Crafted drop the tag.
  uint16_t type = TIFF_SHORT;
  uint32_t count = 1;
};

// A little-endian TIFF whose one IFD describes 8 x 8 pixels behind it, with these tags instead of the usual ones; those
// without a type are left out.
Bytes Crafted(const std::vector<Tag>& changes, uint32_t next = 0, const Bytes& tail = Bytes(64, 0)) {
  // The map sorts by id, as TIFF demands of an IFD, and lets a change replace the usual tag
  // instead of adding a second one.
  std::map<uint32_t, Tag> tags;
  // The strip offset 86 is 8 bytes of header, 2 of count, 6 entries of 12 and 4 for the next IFD.
  // Each tag added beyond these six moves the tail 12 bytes further back, while the offset stays
  // at 86.
  for (const Tag& tag : {Tag{TIFFTAG_IMAGEWIDTH, 8}, Tag{TIFFTAG_IMAGELENGTH, 8}, Tag{TIFFTAG_BITSPERSAMPLE, 8},
                         Tag{TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB}, Tag{TIFFTAG_STRIPOFFSETS, 86, TIFF_LONG},
                         Tag{TIFFTAG_SAMPLESPERPIXEL, 3}})
    tags[tag.id] = tag;
  for (const Tag& tag : changes) tags[tag.id] = tag;
  // Runs after the changes are merged, so that a change can remove one of the usual tags.
  std::erase_if(tags, [](const auto& tag) { return tag.second.type == TIFF_NOTYPE; });
  ByteWriter writer;
  // Byte order, the number 42 and the offset 8 of the IFD, which follows at once with its count of
  // entries.
  writer.PutText("II").Put<uint16_t>(42).Put<uint32_t>(8).Put(static_cast<uint16_t>(tags.size()));
  for (const auto& [id, tag] : tags) writer.Put(static_cast<uint16_t>(id)).Put(tag.type).Put(tag.count).Put(tag.value);
  // A next of 0 ends the chain; other values let a test point outside the file or back to offset
  // 8.
  return writer.Put(next).PutBytes(tail).Take();
}

TEST(TiffReader, SizeLevelsTakeEveryOtherPixel) {
  Bytes pixels(1000 * 800 * 3);
  // Mixes a part that changes from byte to byte with one that changes every 512, so that a shifted
  // row or column is noticed.
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<uint8_t>(i * 7 / 3 ^ i >> 9);
  const Bytes file = Crafted({{TIFFTAG_IMAGEWIDTH, 1000}, {TIFFTAG_IMAGELENGTH, 800}}, 0, pixels);
  // Guards the fixed strip offset: the pixels have to begin exactly there.
  ASSERT_EQ(file.size() - pixels.size(), 86U);
  ExifReader reader;
  ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk);
  uint32_t levels = 0;
  ASSERT_EQ(ExifGetLevelCount(reader.get(), 0, levels), kCodecOk);
  EXPECT_EQ(levels, 3U);
  // The order jumps up, down and back to a level already read, so each level has to start again
  // from its first row on the same reader.
  for (const uint32_t level : {0U, 2U, 1U, 0U}) {
    JpegSize size;
    ASSERT_EQ(ExifGetLevelSize(reader.get(), 0, level, size), kCodecOk);
    // Level 2 is the full size with step 1, level 1 has step 2, and level 0 has step 4 with 250 x
    // 200 pixels.
    const uint32_t step = 1U << (2 - level);
    ASSERT_EQ(size.width, 1000 / step);
    Buffer buffer(size.width, size.height, 8);
    ASSERT_EQ(ReadAll(reader.get(), buffer, 13, level), kCodecOk);
    for (uint32_t y = 0; y < size.height; ++y) {
      for (uint32_t x = 0; x < size.width; ++x) {
        // Pixels are picked, not averaged: on level 0, column 1 of row 1 is column 4 of row 4. The
        // + 2 is the reversed channel order.
        ASSERT_EQ(buffer.At(x, y, 0), pixels[(y * step * 1000 + x * step) * 3 + 2]);
      }
    }
  }
}

// Rows have room for one bit of each pixel.
TEST(TiffReader, RefusesPixelsOfAFewBits) {
  // The 64 bytes of the tail suffice for each case, 32 at most, so a refusal is not due to missing
  // data.
  for (const auto& [bits, samples, status] :
       {std::tuple{1U, 1U, kCodecOk}, {4U, 1U, kCodecNotSupported}, {1U, 3U, kCodecNotSupported}}) {
    const Bytes file = Crafted({{TIFFTAG_BITSPERSAMPLE, bits},
                                {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK},
                                {TIFFTAG_SAMPLESPERPIXEL, samples}});
    ExifReader reader;
    ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk);
    Buffer buffer(8, 8, 8, samples);
    EXPECT_EQ(ReadAll(reader.get(), buffer, 8, 0), status) << bits << ", " << samples;
  }
}

TEST(TiffReader, ConvertsLumaAndColourDifferences) {
  // Three by two pixels, two units of 2 x 2: luma 4 samples, then both differences.
  const Bytes units{128, 0, 128, 0, 128, 128, 10, 99, 20, 99, 128, 255};
  // The second unit covers columns 2 and 3, and its samples of 99 belong to column 3, which the
  // picture does not have.
  const Bytes file =
      Crafted({{TIFFTAG_IMAGEWIDTH, 3}, {TIFFTAG_IMAGELENGTH, 2}, {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_YCBCR}}, 0, units);
  ExifReader reader;
  ASSERT_EQ(ExifOpenMemory(file.data(), file.size(), kExifWithoutExifIfd, reader), kCodecOk);
  Buffer buffer(3, 2, 8);
  ASSERT_EQ(ExifSetPhotometric(reader.get(), 2, 0), kCodecOk);
  // Single rows, although each unit holds two of them, so the second call has to continue inside
  // the units.
  ASSERT_EQ(ReadAll(reader.get(), buffer, 1, 0), kCodecOk);
  // The third pixel has luma 10 and differences 128 and 255: red is 10 + 1.402 x 127 = 188, green
  // falls below 0 and is clamped, blue stays 10. They are stored blue first.
  EXPECT_EQ(buffer.bytes, (Bytes{128, 128, 128, 0, 0, 0, 10, 0, 188, 128, 128, 128, 0, 0, 0, 20, 0, 198}));
}

TEST(TiffReader, DamagedFilesEndWithAStatus) {
  struct Case {
    const char* name;
    Bytes file;
    // The status of reading counts only if opening gave a reader.
    CodecStatus open = kCodecOk, read = kCodecCorrupt;
  };
  // The count that wraps is 0x20000000 values of 8 bytes, exactly 2^32, which 32 bits would take
  // for 0. Plain rows need 192 bytes from offset 86 on, but only 64 follow, hence the failed read.
  const Case cases[] = {
      {"no rows in a strip", Crafted({{TIFFTAG_ROWSPERSTRIP, 0}})},
      {"width 0", Crafted({{TIFFTAG_IMAGEWIDTH, 0}})},
      {"no strips", Crafted({{TIFFTAG_STRIPOFFSETS, 0, TIFF_NOTYPE}})},
      {"rows beyond the end", Crafted({}), kCodecOk, kCodecReadFailed},
      {"a count that wraps", Crafted({{TIFFTAG_IMAGEWIDTH, 8, TIFF_RATIONAL, 0x20000000}})},
      {"a strip table beyond the end", Crafted({{TIFFTAG_IMAGELENGTH, 0xFFFFFFF0, TIFF_LONG},
                                                {TIFFTAG_STRIPOFFSETS, 8, TIFF_LONG, 0xFFFFFFF0},
                                                {TIFFTAG_ROWSPERSTRIP, 1}})},
      {"an LZW strip without an end", Crafted({{TIFFTAG_COMPRESSION, COMPRESSION_LZW}}), kCodecOk, kCodecFailed},
      {"JPEG strips with two bytes of tables",
       Crafted({{TIFFTAG_COMPRESSION, COMPRESSION_JPEG},
                {TIFFTAG_STRIPBYTECOUNTS, 3, TIFF_LONG},
                {TIFFTAG_JPEGTABLES, 0, TIFF_UNDEFINED, 2}}),
       kCodecOk, kCodecNotSupported},
      {"no chroma factors",
       Crafted({{TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_YCBCR}, {TIFFTAG_YCBCRSUBSAMPLING, 0, TIFF_SHORT, 2}})},
      {"floating-point samples", Crafted({{TIFFTAG_BITSPERSAMPLE, 16}, {TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP}}),
       kCodecOk, kCodecNotSupported},
      {"reversed bits", Crafted({{TIFFTAG_FILLORDER, FILLORDER_LSB2MSB}}), kCodecOk, kCodecNotSupported},
      {"five samples", Crafted({{TIFFTAG_SAMPLESPERPIXEL, 5}}), kCodecOk, kCodecNotSupported},
      {"an IFD beyond the end", Crafted({}, 0xFFFFFF00), kCodecCorrupt},
      {"a segment of length 0", {0xFF, 0xD8, 0xFF, 0xE1, 0, 0, 0, 0, 0, 0, 0, 0}, kCodecNotFound},
      {"two bytes", {'I', 'I'}, kCodecCorrupt},
      {"text", {'h', 'e', 'l', 'l', 'o'}, kCodecCorrupt},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const std::unique_ptr<uint8_t[]> exact(new uint8_t[c.file.size()]);  // so that the sanitizer sees its end
    std::copy(c.file.begin(), c.file.end(), exact.get());
    ExifReader reader;
    ASSERT_EQ(ExifOpenMemory(exact.get(), c.file.size(), kExifWithoutExifIfd, reader), c.open);
    // Cases that are refused on opening leave no reader to go on with.
    if (!reader) continue;
    Buffer buffer(8, 8, 8);
    EXPECT_EQ(ReadAll(reader.get(), buffer, 8, 0), c.read);
    JpegSize size;
    (void)ExifGetImageSize(reader.get(), 0, size);
  }
  // A chain that bites its tail ends at the first IFD it has seen before.
  const Bytes cyclic = Crafted({}, 8);
  ExifReader reader;
  ASSERT_EQ(ExifOpenMemory(cyclic.data(), cyclic.size(), kExifWithoutExifIfd, reader), kCodecOk);
  uint32_t count = 0;
  ASSERT_EQ(ExifGetImageCount(reader.get(), count), kCodecOk);
  // The IFD at offset 8 names itself as the next one and still counts once.
  EXPECT_EQ(count, 1U);
}

// Whatever the bytes are, the calls end with a status and read nothing outside them.
void ReadEverything(const Bytes& file) {
  // An allocation of exactly this size lets a sanitizer report a read past the end, which spare
  // capacity of a vector could hide.
  const std::unique_ptr<uint8_t[]> exact(new uint8_t[file.size()]);
  std::copy(file.begin(), file.end(), exact.get());
  ExifReader reader;
  if (Failed(ExifOpenMemory(exact.get(), file.size(), kExifWithoutExifIfd, reader))) return;
  // Index 1 reaches the second image, such as the thumbnail of the JPEG file; where there is none,
  // the calls have to fail.
  for (uint32_t index = 0; index < 2; ++index) {
    JpegImageDesc shape;
    uint32_t levels = 0, space = 0;
    (void)ExifGetColorSpace(reader.get(), index, space);
    if (Failed(ExifGetImageInfo(reader.get(), index, shape)) || Failed(ExifCheckSourceSize(reader.get(), index)))
      continue;
    // Damaged sizes could ask for huge buffers. The undamaged pictures need at most 101 x 67 x 6 =
    // 40602 bytes, far below this limit of 1 MiB.
    if (Failed(ExifGetLevelCount(reader.get(), index, levels)) || shape.byteSize > 1 << 20) continue;
    (void)ExifSetPhotometric(reader.get(), 2, index);
    for (uint32_t level = 0; level < levels; ++level) {
      JpegSize size;
      if (Failed(ExifGetLevelSize(reader.get(), index, level, size))) continue;
      // The buffer follows the size the reader reports for the level, not that of the original
      // picture.
      Buffer buffer(size.width, size.height, shape.bitsPerSample > 8 ? 16 : 8, shape.components);
      (void)ExifReadRows(reader.get(), buffer.desc, size.height, index, level);
    }
  }
}

// A JPEG file with tags and a thumbnail.
Bytes WriteJpegFile(const test::SamplePicture& picture) {
  const TemporaryFolder folder;
  Bytes pixels = picture.Interleaved8();
  Buffer shape(kWidth, kHeight, 8);
  // Borrows the layout of the buffer but points it at the picture, so pixels has to live until the
  // writer is closed.
  shape.desc.data = pixels.data();
  ExifWriter writer;
  EXPECT_EQ(ExifOpen(folder.wide("a"), 0, writer), kCodecOk);
  EXPECT_EQ(ExifSetMode(writer.get(), kExifWriteJpeg), kCodecOk);
  EXPECT_EQ(ExifWriteImage(writer.get(), shape.desc, kHeight, 1), kCodecOk);
  EXPECT_EQ(ExifWriteImage(writer.get(), shape.desc, kHeight, 0), kCodecOk);
  // Closed before the file is read back, so that nothing the writer may still hold is missing.
  EXPECT_EQ(ExifClose(std::move(writer)), kCodecOk);
  const std::string file = folder.Read("a");
  return {file.begin(), file.end()};
}

TEST(TiffReader, ChangedBytesNeverLeadOutsideTheFile) {
  const test::SamplePicture picture(kWidth, kHeight);
  const char* wanted = std::getenv("ZEL_DAMAGE_ROUNDS");  // more of them, by hand
  // Text that is no number gives 0 rounds, and the test then damages nothing.
  const int rounds = wanted ? std::atoi(wanted) : 60;
  // The fixed start makes each run damage the same bytes, so a failure can be repeated.
  uint32_t random = 1;
  const auto next = [&random](uint32_t below) {
    random = random * 1664525 + 1013904223;
    // Scales 32 random bits to 0 up to below - 1 by the high half of the product: 2^31 with below
    // 4 gives 2.
    return static_cast<uint32_t>(uint64_t{random} * below >> 32);
  };
  // The range from tags up to, but not including, tags_end has to lie within the file and must not
  // be empty, as its places are written without a check.
  const auto damage = [&](const Bytes& file, uint32_t tags, uint32_t tags_end) {
    for (int round = 0; round < rounds; ++round) {
      Bytes damaged = file;
      // Mostly in the tags, where a single byte does most harm.
      for (uint32_t i = next(4) + 1; i > 0; --i) {
        // One change in three may hit any byte of the file, the others stay in the range of the
        // tags.
        const uint32_t at = next(3) == 0 ? next(static_cast<uint32_t>(file.size())) : tags + next(tags_end - tags);
        damaged[at] = static_cast<uint8_t>(next(256));
      }
      // Every eighth round also cuts the file to a length from 8 to one byte less than before.
      if (round % 8 == 0) damaged.resize(8 + next(static_cast<uint32_t>(file.size()) - 8));
      ReadEverything(damaged);
    }
  };
  damage(WriteJpegFile(picture), 2, 300);
  for (const TiffCase& c : {TiffCase{"plain"},
                            {"lzw", 8, COMPRESSION_LZW, 2, 20},
                            {"packbits", 16, COMPRESSION_PACKBITS, 1, 7, "wb"},
                            {"jpeg", 8, COMPRESSION_JPEG, 1, 32, "wl", PLANARCONFIG_CONTIG, PHOTOMETRIC_YCBCR}}) {
    const Bytes file = WriteTiff(c, picture.Interleaved16());
    // Bytes 4 to 7 hold the offset of the first IFD, in the byte order of the file itself.
    const uint32_t ifd = LoadAs<uint32_t>(&file[4], c.order[1] == 'b' ? ByteOrder::Big : ByteOrder::Little);
    // libtiff appends the IFD behind the strips when it closes the file, so the tags reach from
    // there to the end.
    damage(file, ifd, static_cast<uint32_t>(file.size()));
  }
}

}  // namespace
}  // namespace zel::codec
