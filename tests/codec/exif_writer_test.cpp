/*
 * Tests of the EXIF writer by round trip: it fills a block in memory or a file in a temporary
 * folder, and the EXIF reader opens the result and hands back tags and pixels to compare. Picture
 * supplies pixels with a buffer that describes them, and Value fetches one number from a
 * directory. The file tests follow the order the writer asks for, which is open, set the mode,
 * write the images, close. Calls made out of turn are expected to be refused with a certain
 * status, after which the same writer must still work.
 */
#include "codec/files/exif_writer.h"

#include <gtest/gtest.h>

#include <cstring>

#include "base/bytes.h"
#include "codec/files/exif_reader.h"
#include "codec/jpeg_encoder/encoder.h"
#include "tests/support/sample_picture.h"
#include "tests/support/temporary_folder.h"

namespace zel::codec {
namespace {

using Bytes = std::vector<uint8_t>;

// Owns the pixels that `buffer` points into. A copy would still point at the first object's bytes,
// so the tests hand pictures on by pointer.
struct Picture {
  Bytes bytes;
  ZelComplibPixelBuffer buffer;
  Picture(uint32_t width, uint32_t height, uint32_t bits = 8) {
    const test::SamplePicture source(static_cast<int32_t>(width), static_cast<int32_t>(height));
    if (bits == 8) {
      bytes = source.Interleaved8();
    } else {
      // Samples of 16 bits are taken as raw memory, two bytes each in the machine's order.
      const auto* from = reinterpret_cast<const uint8_t*>(source.Interleaved16().data());
      bytes.assign(from, from + source.Interleaved16().size() * 2);
    }
    buffer.width = width, buffer.height = height, buffer.components = 3, buffer.bitsPerSample = bits;
    buffer.bitsPerPixel = 3 * bits;
    // Rows follow each other without padding: 201 pixels take 603 bytes at 8 bits and 1206 at 16.
    buffer.stride = width * 3 * bits / 8;
    buffer.data = bytes.data();
    buffer.byteSize = bytes.size();
  }
};

Bytes AsBytes(const std::string& text) { return {text.begin(), text.end()}; }

// The value of a 16 or 32-bit tag, or of the first part of a rational.
uint32_t Value(const ExifReaderContext* reader, const TiffIfd& ifd, uint16_t tag) {
  TiffEntry entry;
  EXPECT_EQ(IfdFindEntry(reader, ifd, tag, entry), kCodecOk) << tag;
  // Two words, as a rational fills eight bytes. They start at zero so that a 16-bit tag, which
  // fills two bytes, gives the right number on a little-endian machine.
  uint32_t value[2] = {};
  EXPECT_EQ(IfdReadValues(reader, entry, value, sizeof value), kCodecOk);
  return value[0];
}

TEST(IfdTree, SortsEntriesAndPlacesEveryPart) {
  IfdTree tree;
  IfdNode &root = tree.root(), *exif = nullptr, *same = nullptr, *next = nullptr, *note = nullptr;
  ASSERT_EQ(root.GetSubIfd(34665, exif), kCodecOk);
  // Asking for the same sub-directory again yields the existing node, not a second entry.
  ASSERT_EQ(root.GetSubIfd(34665, same), kCodecOk);
  EXPECT_EQ(exif, same);
  root.AddShort(274, 6);
  // The second value for a tag replaces the first. The count stays at two, for 34665 and 274, and
  // the value read back below is 1.
  root.AddShort(274, 1);
  EXPECT_EQ(root.EntryCount(), 2U);
  root.AddEntry(305, 2, 9, "engine 1");
  // An entry of type 13 makes Serialise fail, and the good entry added after it does not clear the
  // error. A tree of its own keeps this away from the one under test.
  IfdTree faulty;
  faulty.root().AddEntry(306, 13, 1, "x");
  faulty.root().AddShort(274, 1);
  std::vector<uint8_t> nothing;
  EXPECT_EQ(faulty.Serialise(nothing), kCodecBadParameter);
  // Tag 274 already holds a number, so it can't become a directory. The failing call also clears
  // the pointer, which held the EXIF node until here.
  EXPECT_EQ(root.GetSubIfd(274, same), kCodecBadParameter);
  EXPECT_EQ(same, nullptr);
  exif->AddEntry(36864, 7, 4, "0220");
  ASSERT_EQ(exif->ExifCreateMakerNoteIfd(note), kCodecOk);
  note->AddShort(1, 77);
  note->AddEntry(2, 2, 6, "hello");
  ASSERT_EQ(root.GetNextIfd(next), kCodecOk);
  // Unlike GetSubIfd, a second request for the following directory fails. It must leave `next` as
  // it was, because the next line still adds to that node.
  EXPECT_EQ(root.GetNextIfd(next), kCodecFailed);
  next->IfdAddDataEntry(513, 3, "abc");

  Bytes block;
  ASSERT_EQ(tree.Serialise(block), kCodecOk);
  EXPECT_EQ(block.size() % 16, 0U);
  ExifReader reader;
  ASSERT_EQ(ExifOpenBlock(block.data(), block.size(), 0, reader), kCodecOk);
  uint32_t count = 0;
  ASSERT_EQ(ExifGetImageCount(reader.get(), count), kCodecOk);
  // The count covers the chain of root and following directory. The EXIF directory and the maker
  // note hang below an entry and don't add to it.
  EXPECT_EQ(count, 2U);
  TiffIfd first, sub, second;
  // The first directory starts at offset 8, directly behind the eight bytes of the TIFF header.
  ASSERT_EQ(IfdOpenFirst(reader.get(), 8, first), kCodecOk);
  ASSERT_EQ(first.entries.size(), 3U);
  // Entries come out ordered by tag, though 34665 was added before 274 and 305.
  EXPECT_EQ(first.entries[0].tag, 274);
  EXPECT_EQ(first.entries[1].tag, 305);
  EXPECT_EQ(Value(reader.get(), first, 274), 1U);
  // Eight characters and the terminator. A TIFF entry has room for four bytes, so this text lies
  // elsewhere in the block and its offset is tested too.
  char text[9];
  ASSERT_EQ(IfdReadValues(reader.get(), first.entries[1], text, sizeof text), kCodecOk);
  EXPECT_STREQ(text, "engine 1");
  ASSERT_EQ(IfdOpenSub(reader.get(), first, 34665, sub), kCodecOk);
  ASSERT_EQ(IfdOpenNext(reader.get(), first, second), kCodecOk);
  // The entry made by IfdAddDataEntry holds the offset of the data within the block, not the data.
  EXPECT_EQ(std::memcmp(block.data() + Value(reader.get(), second, 513), "abc", 3), 0);

  // The maker note is one block whose offsets count from the TIFF header, as those of all other entries do.
  TiffEntry entry;
  ASSERT_EQ(IfdFindEntry(reader.get(), sub, 37500, entry), kCodecOk);
  TiffIfd inside;
  ASSERT_EQ(IfdOpenFirst(reader.get(), entry.where, inside), kCodecOk);
  ASSERT_EQ(inside.entries.size(), 2U);
  EXPECT_EQ(Value(reader.get(), inside, 1), 77U);
  ASSERT_EQ(IfdReadValues(reader.get(), inside.entries[1], text, sizeof text), kCodecOk);
  EXPECT_STREQ(text, "hello");
}

TEST(ExifWriter, JpegFilesHoldTagsSegmentsAndThumbnail) {
  TemporaryFolder folder;
  Picture picture(200, 150), thumbnail(80, 60);
  ExifWriter writer;
  ASSERT_EQ(ExifOpen(folder.wide("a.jpg"), 0, writer), kCodecOk);
  EXPECT_EQ(ExifWriteImage(writer.get(), picture.buffer, 150, 0), kCodecWrongState);
  ASSERT_EQ(ExifSetMode(writer.get(), kExifWriteJpeg), kCodecOk);
  EXPECT_EQ(ExifSetMode(writer.get(), kExifWriteJpeg), kCodecWrongState);
  ASSERT_EQ(ExifAddAppSegment(writer.get(), 0xFFE2, "profile", 7), kCodecOk);
  // The length field of a JPEG segment has 16 bits and counts its own two bytes, which leaves at
  // most 65533 for the content.
  EXPECT_EQ(ExifAddAppSegment(writer.get(), 0xFFE2, "", 65534), kCodecBadParameter);
  ASSERT_EQ(ExifEncodeThumbnail(writer.get(), thumbnail.buffer), kCodecOk);
  ASSERT_EQ(ExifWriteImage(writer.get(), picture.buffer, 150, 0), kCodecOk);
  // The thumbnail lies in the EXIF segment ahead of the picture's data, so it comes too late once
  // rows have been written.
  EXPECT_EQ(ExifEncodeThumbnail(writer.get(), thumbnail.buffer), kCodecWrongState);
  ASSERT_EQ(ExifClose(std::move(writer)), kCodecOk);

  const Bytes file = AsBytes(folder.Read("a.jpg"));
  ASSERT_GT(file.size(), 1000U);
  EXPECT_EQ(Bytes(file.begin(), file.begin() + 4), (Bytes{0xFF, 0xD8, 0xFF, 0xE1}));
  // The length stands at byte 4, high byte first, and includes itself, so adding it to 4 leads to
  // the next marker. For "profile" it is 2 + 7 = 9.
  const size_t second = 4 + (file[4] << 8 | file[5]);
  EXPECT_EQ(Bytes(&file[second], &file[second] + 11), (Bytes{0xFF, 0xE2, 0, 9, 'p', 'r', 'o', 'f', 'i', 'l', 'e'}));

  ExifReader reader;
  ASSERT_EQ(ExifOpenFile(folder.wide("a.jpg"), 0, reader), kCodecOk);
  uint32_t kind = 0;
  ASSERT_EQ(ExifGetKind(reader.get(), kind), kCodecOk);
  EXPECT_EQ(kind, kExifKindJpegWithExif);
  TiffIfd root, exif, ifd;
  ASSERT_EQ(IfdOpenFirst(reader.get(), 8, root), kCodecOk);
  ASSERT_EQ(ExifOpenExifIfd(reader.get(), exif), kCodecOk);
  EXPECT_EQ(Value(reader.get(), root, 531), 1U);
  // The four bytes 1, 2, 3, 0 read as one little-endian word.
  EXPECT_EQ(Value(reader.get(), exif, 37121), 0x00030201U);
  ASSERT_EQ(IfdOpenNext(reader.get(), root, ifd), kCodecOk);
  EXPECT_EQ(Value(reader.get(), ifd, 282), 720000U);

  // Cut out at its place, the thumbnail is what the encoder makes of it.
  JpegEncoder encoder;
  Bytes expected;
  ASSERT_EQ(JpegEncoderCreateMemory(encoder), kCodecOk);
  // Two luma samples across and one down for each colour sample. The streams are compared byte for
  // byte, so this must match what the writer uses for thumbnails.
  ASSERT_EQ(JpegEncoderSetSampling(encoder.get(), 0x211111), kCodecOk);
  ASSERT_EQ(JpegEncoderWriteRows(encoder.get(), thumbnail.buffer, 60), kCodecOk);
  ASSERT_EQ(JpegEncoderCloseGetBuffer(std::move(encoder), expected), kCodecOk);
  // Offsets in tags count from the TIFF header, which is at byte 12 here: two bytes of start
  // marker, two of segment marker, two of length and six of "Exif" with its zeros.
  const uint8_t* stream = &file[12 + Value(reader.get(), ifd, 513)];
  EXPECT_EQ(Bytes(stream, stream + Value(reader.get(), ifd, 514)), expected);

  // Both pictures open, also where the thumbnail's tags name its colours.
  for (const auto& [index, source] : {std::pair{0U, &picture}, {1U, &thumbnail}}) {
    Bytes pixels(source->bytes.size());
    ZelComplibPixelBuffer buffer = source->buffer;
    buffer.data = pixels.data();
    uint32_t levels = 0, rows = 0;
    ASSERT_EQ(ExifGetLevelCount(reader.get(), index, levels), kCodecOk);
    EXPECT_EQ(levels, index == 0 ? 4U : 1U);
    ASSERT_EQ(ExifGetRowGranularity(reader.get(), index, rows), kCodecOk);
    EXPECT_EQ(rows, 16U);
    ASSERT_EQ(ExifCheckSourceSize(reader.get(), index), kCodecOk);
    // The last level is the one in full size, so it fits a buffer with the dimensions of the
    // source.
    ASSERT_EQ(ExifReadRows(reader.get(), buffer, buffer.height, index, levels - 1), kCodecOk);
    double difference = 0;
    for (size_t i = 0; i < pixels.size(); ++i) difference += std::abs(pixels[i] - source->bytes[i]);
    // JPEG loses detail, so the mean difference for each sample has a limit instead of having to
    // be zero.
    EXPECT_LT(difference / static_cast<double>(pixels.size()), 6);
  }
}

TEST(ExifWriter, TheBlockAloneNeedsNoFile) {
  ExifWriter writer;
  ASSERT_EQ(ExifOpen({}, kExifBlockOnly, writer), kCodecOk);
  IfdNode* root = nullptr;
  ASSERT_EQ(ExifGetRootIfd(writer.get(), root), kCodecOk);
  root->AddShort(274, 3);
  const Bytes* block = nullptr;
  ASSERT_EQ(ExifGetExifBlock(writer.get(), block), kCodecOk);
  EXPECT_EQ(Bytes(block->begin(), block->begin() + 8), (Bytes{'E', 'x', 'i', 'f', 0, 0, 'I', 'I'}));
  // Fetching the block completes it: the tags can't be reached for changes afterwards.
  EXPECT_EQ(ExifGetRootIfd(writer.get(), root), kCodecWrongState);
  EXPECT_EQ(ExifClose(std::move(writer)), kCodecOk);
}

TEST(ExifWriter, TiffFilesComeBackAsTheyWere) {
  TemporaryFolder folder;
  for (const uint32_t bits : {8U, 16U}) {
    Picture picture(201, 150, bits), thumbnail(40, 30);
    ExifWriter writer;
    ASSERT_EQ(ExifOpen(folder.wide("a.tif"), 0, writer), kCodecOk);
    ASSERT_EQ(ExifSetMode(writer.get(), kExifWriteTiff), kCodecOk);
    // Application segments belong to JPEG files, so in TIFF mode the writer refuses them.
    EXPECT_EQ(ExifAddAppSegment(writer.get(), 0xFFE2, "x", 1), kCodecNoAccess);
    ASSERT_EQ(ExifSetPhotometric(writer.get(), 2, 0), kCodecOk);
    // The thumbnail, image 1, is written ahead of image 0. The reader must still find each under
    // its own index.
    ASSERT_EQ(ExifWriteImage(writer.get(), thumbnail.buffer, 30, 1), kCodecOk);
    ASSERT_EQ(ExifWriteImage(writer.get(), picture.buffer, 100, 0), kCodecOk);
    // Rows may come in several calls, and each goes on where the last one ended. The caller moves
    // the data pointer: 100 rows, then 50 from row 100 on, which makes 150, so one more row is
    // refused.
    ZelComplibPixelBuffer rest = picture.buffer;
    rest.data = picture.buffer.Row(100);
    ASSERT_EQ(ExifWriteImage(writer.get(), rest, 50, 0), kCodecOk);
    EXPECT_EQ(ExifWriteImage(writer.get(), rest, 1, 0), kCodecBadParameter);
    ASSERT_EQ(ExifClose(std::move(writer)), kCodecOk);

    ExifReader reader;
    ASSERT_EQ(ExifOpenFile(folder.wide("a.tif"), kExifWithoutExifIfd, reader), kCodecOk);
    for (const auto& [index, expected] : {std::pair{0U, &picture}, {1U, &thumbnail}}) {
      Bytes pixels(expected->bytes.size());
      ZelComplibPixelBuffer buffer = expected->buffer;
      buffer.data = pixels.data();
      uint32_t levels = 0;
      ASSERT_EQ(ExifGetLevelCount(reader.get(), index, levels), kCodecOk);
      ASSERT_EQ(ExifReadRows(reader.get(), buffer, buffer.height, index, levels - 1), kCodecOk);
      // TIFF pixels must come back exactly, with no tolerance as for JPEG.
      EXPECT_TRUE(pixels == expected->bytes) << index;
    }
  }
}

TEST(ExifWriter, AFileThatLacksRowsIsNoSuccess) {
  TemporaryFolder folder;
  Picture picture(64, 64);
  for (const uint32_t mode : {kExifWriteTiff, kExifWriteJpeg}) {
    ExifWriter writer;
    ASSERT_EQ(ExifOpen(folder.wide("a"), 0, writer), kCodecOk);
    ASSERT_EQ(ExifSetMode(writer.get(), mode), kCodecOk);
    ASSERT_EQ(ExifWriteImage(writer.get(), picture.buffer, 32, 0), kCodecOk);
    // Just 32 of 64 rows were written. Closing is where the gap gets reported, so callers must
    // look at its status.
    EXPECT_EQ(ExifClose(std::move(writer)), kCodecFailed);
  }
}

}  // namespace
}  // namespace zel::codec
