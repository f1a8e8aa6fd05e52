/*
 * Tests of the codecs' basic tools: byte streams in memory, the bit writer and reader that work on
 * them, and operations on described pictures. The bit test writes through one stream and reads the
 * result back through a second one, which borrows the bytes of the first. The picture tests use
 * buffers small enough to work out each expected byte by hand.
 */
#include "codec/io.h"

#include <gtest/gtest.h>

#include "codec/image_desc.h"
#include "codec/word_bits.h"

namespace zel::codec {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(CodecIo, MemorySourcesEndWhereTheyEnd) {
  const Bytes source = {1, 2, 3, 4, 5};
  CodecIo io;
  io.memory = source.data();
  io.end = source.size();
  ASSERT_EQ(CodecIoOpenRead(io), kCodecOk);
  uint8_t out[8] = {};
  EXPECT_EQ(CodecIoRead(io, out, 3), 3);
  // A read near the end returns what is left, here 4 and 5, and the next one returns 0 instead of
  // an error.
  EXPECT_EQ(CodecIoRead(io, out, 8), 2);
  EXPECT_EQ(out[1], 5);
  EXPECT_EQ(CodecIoRead(io, out, 8), 0);
  EXPECT_EQ(CodecIoSeek(io, 1000), 5u);  // no place behind the end, where sizes would wrap
  EXPECT_EQ(CodecIoRead(io, out, 1), 0);
}

TEST(CodecIo, BitsTravelInWords) {
  CodecIo to;
  ASSERT_EQ(CodecIoOpenWrite(to), kCodecOk);
  WordBitWriter writer(to);
  EXPECT_EQ(writer.PutBits(0x5, 3), kCodecOk);
  // More zeros than a word of 32 bits holds, so the run has to cross into the second word.
  EXPECT_EQ(writer.PutZeroBits(41), kCodecOk);
  EXPECT_EQ(writer.PutBits(0x1F, 5), kCodecOk);
  EXPECT_EQ(writer.BitPosition(), 49u);
  EXPECT_EQ(writer.Flush(), kCodecOk);
  EXPECT_EQ(to.written, (Bytes{0xA0, 0, 0, 0, 0, 0x0F, 0x80}));  // 17 bits of the last word are three bytes

  CodecIo from;
  from.memory = to.written.data();
  from.end = to.written.size();
  ASSERT_EQ(CodecIoOpenRead(from), kCodecOk);
  WordBitReader reader(from);
  // The result is the number of bits left in the current word: 32 - 5.
  EXPECT_EQ(reader.SkipBits(5), 27);
  reader.AlignToByte();
  EXPECT_EQ(reader.BitPosition(), 8u);
  uint8_t out[8] = {};
  // Alignment moved from bit 5 to bit 8, so six of the seven bytes remain although eight are
  // requested.
  EXPECT_EQ(reader.ReadBytes(out, 8), 6u);
  EXPECT_EQ(out[4], 0x0F);
  EXPECT_EQ(reader.SkipBits(1), -1);
}

// Data and size are set ahead of the setup, which checks the layout against them. The result
// points into `memory`, which must outlive it.
JpegImageDesc Describe(Bytes& memory, uint32_t width, uint32_t height, uint32_t components, uint32_t bits) {
  JpegImageDesc desc;
  desc.data = memory.data();
  desc.byteSize = memory.size();
  EXPECT_EQ(JpegImageDescSetup(desc, width, height, components, bits), kCodecOk);
  return desc;
}

TEST(ImageDesc, LayoutsAndSizes) {
  Bytes memory(6000);
  JpegImageDesc desc = Describe(memory, 100, 10, 3, 12);
  // Samples of 12 bits are stored in 16, so a pixel takes 48 bits, a row 600 bytes and ten rows
  // exactly the 6000 given.
  EXPECT_EQ(desc.bitsPerPixel, 48u);
  EXPECT_EQ(desc.stride, 600u);
  // Negative coordinates count from the far edge: row 9, pixel 99 is 5400 + 594.
  EXPECT_EQ(JpegImageDescPixelAddress(desc, -1, -1), memory.data() + 5994);
  EXPECT_EQ(JpegImageDescSetup(desc, 101, 10, 3, 12), kCodecOutOfMemory);
  EXPECT_EQ(JpegImageDescSetup(desc, 65500, 65500, 3, 8), kCodecOutOfMemory);  // 32 bits would wrap

  Bytes four = {1, 2, 3, 9, 4, 5, 6, 9}, three(6), one(2);
  ASSERT_EQ(JpegCopyImageRows(Describe(three, 2, 1, 3, 8), Describe(four, 2, 1, 4, 8), 2, 1), kCodecOk);
  EXPECT_EQ(three, (Bytes{1, 2, 3, 4, 5, 6}));
  // A width of 1 limits the swap to the first pixel; the second keeps its order.
  ASSERT_EQ(JpegSwapRedBlue(Describe(three, 2, 1, 3, 8), 1, 1), kCodecOk);
  EXPECT_EQ(three, (Bytes{3, 2, 1, 4, 5, 6}));
  ASSERT_EQ(JpegExtractSample(Describe(one, 2, 1, 1, 8), Describe(three, 2, 1, 3, 8), 2, 1), kCodecOk);
  EXPECT_EQ(one, (Bytes{3, 4}));
}

TEST(ImageDesc, PicturesOfBits) {
  Bytes grey = {128, 127, 255, 0, 0, 0, 0, 200, 130, 3}, bits(2);
  JpegImageDesc packed;
  packed.width = 10;
  packed.height = 1;
  packed.stride = 2;
  packed.bitsPerPixel = packed.bitsPerSample = packed.components = 1;
  packed.data = bits.data();
  JpegPackBitPlane(packed, Describe(grey, 10, 1, 1, 8), 0);
  // Values from 128 up become ones, with the first pixel in the highest bit: 10100001, then 10 and
  // six unused bits.
  EXPECT_EQ(bits, (Bytes{0xA1, 0x80}));
  EXPECT_EQ(JpegInvertBilevel(packed), 1u);
  // The unused bits stay zero when the picture is inverted, so the last byte is 0x40 and not 0x7F.
  EXPECT_EQ(bits, (Bytes{0x5E, 0x40}));
}

}  // namespace
}  // namespace zel::codec
