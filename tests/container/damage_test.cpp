// Files that were cut or scribbled over: every read ends soon and touches nothing outside its bytes. Built with the
// sanitizers this test finds what a reader should not do.

#include "container/jpeg_segments.h"
#include "container/xmp_rating.h"
#include "tests/container/file_metadata.h"
#include "tests/support/work_clock.h"

using namespace zel;
using namespace zel::test;

namespace {

// Only the end of the read and its time count here. The status is ignored, because damaged input
// may fail or succeed. The limit of one second holds for a single read, not for a whole sweep, and
// a failed assertion leaves only this helper, so Sweep goes on.
void ReadDamaged(const std::vector<uint8_t>& bytes) {
  // An allocation of the exact size, so that a read past the end is seen.
  const WorkClock work;
  // Bytes 8 to 11 are the major brand, behind the box size and "ftyp". HEIF metadata is only
  // recognised in a stream on disk, so these bytes go through a real file. The size is tested
  // first, because a sweep also passes cuts too short to hold a brand. A sweep that overwrites the
  // brand itself sends the bytes down the memory path.
  if (bytes.size() > 12 && std::memcmp(bytes.data() + 8, "heix", 4) == 0) {
    const TemporaryFile file(bytes, "damaged.heic");
    const Metadata read(*file.stream());
  } else {
    const Metadata read{std::vector<uint8_t>(bytes)};
  }
  ASSERT_LT(work.seconds(), 1);
}

// The heads of the file, where everything that is read lies; pictures inside are left out.
void Sweep(const PhotoFile& file) {
  // A file under 3000 bytes is cut at every length. A larger one is cut at wider steps: 4500 bytes
  // give a step of 3 and 1500 cuts. Length 0 is tried, the full length is not.
  const size_t step = std::max<size_t>(1, file.bytes.size() / 1500);
  for (size_t length = 0; length < file.bytes.size(); length += step)
    ReadDamaged({file.bytes.begin(), file.bytes.begin() + static_cast<ptrdiff_t>(length)});
  std::vector<uint8_t> bytes = file.bytes;
  // Four bytes are overwritten at every second position, so the writes overlap and reach both
  // 16-bit and 32-bit fields on even offsets. Adding 4 on the left keeps the test right for files
  // shorter than four bytes, where subtracting from the unsigned size would wrap.
  for (size_t at = 0; at + 4 <= std::min<size_t>(bytes.size(), 4000); at += 2) {
    const auto old = LoadAs<uint32_t>(bytes.data() + at);
    // Nothing, one, the largest signed number and all bits set: as counts, sizes or offsets these
    // stop a loop, shrink a box or overflow a sum. Read in the opposite byte order, 1 becomes
    // 0x01000000, another large value.
    for (const uint32_t value : {0u, 1u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
      StoreAs<uint32_t>(bytes.data() + at, value);
      ReadDamaged(bytes);
    }
    // Put back before moving on, so that each read meets one damaged place only.
    StoreAs<uint32_t>(bytes.data() + at, old);
  }
}

}  // namespace

TEST(DamagedFiles, Jpeg) {
  JpegOptions options;
  options.profileChunks = ProfileChunks(std::vector<uint8_t>(50, 7), 2);
  Sweep(JpegPhoto(options));
}
TEST(DamagedFiles, Tiff) { Sweep(TiffPicture({32, 24, 16, ByteOrder::Big, 3, {1, 2, 3, 4, 5}})); }
TEST(DamagedFiles, TiffRaw) { Sweep(TiffRawPhoto()); }
TEST(DamagedFiles, Or2) { Sweep(Or2Photo()); }
TEST(DamagedFiles, Or3) {
  Or3Options options;
  options.shot.modelID = 0x80000421;
  Sweep(Or3Photo(options));
}
TEST(DamagedFiles, RawMovie) {
  Or3Options options;
  options.movie = true;
  Sweep(Or3Photo(options));
}
TEST(DamagedFiles, Orw) {
  OrwOptions options;
  options.nested = true;
  Sweep(OrwPhoto(options));
}

TEST(DamagedFiles, Heif) {
  HeifOptions options;
  options.withThumbnail = true;
  // The Exif block is a whole TIFF file of its own, here with a main table made from default
  // options, so the sweep also damages a table inside a box.
  options.exif = WriteTiff({MainIfd({})}).bytes;
  Sweep(HeifBoxes(options));
}

TEST(DamagedFiles, NestedBoxesDoNotMultiplyTheWork) {
  ByteWriter out(ByteOrder::Big);
  out.Put<uint32_t>(24).PutText("ftyporx ").Put<uint32_t>(0).PutText("orx isom");
  // Each round writes 16 bytes but its outer box claims 24, so it also covers the outer header of
  // the next round. A reader that did not hold children within their parent would reach the same
  // header both from inside one box and as the sibling of another, and the visits would multiply
  // from round to round.
  for (int i = 0; i < 4000; ++i) out.Put<uint32_t>(24).PutText("moov").Put<uint32_t>(8).PutText("moov");
  ReadDamaged(out.bytes());
}

// One million links all name item 4000, the last in the list. Searching the list from its start
// for each link would take about four billion steps, which the time limit in ReadDamaged does not
// allow.
TEST(DamagedFiles, ManyItemsAndPropertiesDoNotMultiplyTheWork) {
  ByteWriter items(ByteOrder::Big), links(ByteOrder::Big), out(ByteOrder::Big);
  constexpr uint32_t kItems = 4000, kLinks = 1'000'000;
  for (uint16_t id = 1; id <= kItems; ++id)
    items.Put<uint32_t>(21).PutText("infe").Put<uint32_t>(2 << 24).Put(id).Put<uint16_t>(0).PutText("hvc1").PutZeros(1);
  for (uint32_t i = 0; i < kLinks; ++i) links.Put<uint16_t>(kItems).Put<uint8_t>(1).Put<uint8_t>(1);
  // A box size counts its own header and all it contains, so each call adds the bytes of the
  // headers that stand around the given content.
  const auto size = [](const ByteWriter& content, size_t more) { return static_cast<uint32_t>(content.size() + more); };
  out.Put<uint32_t>(24).PutText("ftypheix").PutZeros(4).PutText("mif1heix");
  // Behind the items: 12 bytes for the head of meta, 14 for pitm, 14 for the head of iinf, 8 for
  // that of iprp, 28 for ipco with its ispe, and 16 for the head of ipma. Whoever changes a box
  // below must change these sums too.
  out.Put(size(items, 12 + 14 + 14 + 8 + 28 + 16) + size(links, 0)).PutText("meta").PutZeros(4);
  out.Put<uint32_t>(14).PutText("pitm").PutZeros(4).Put<uint16_t>(1);
  out.Put(size(items, 14)).PutText("iinf").PutZeros(6).PutBytes(items.bytes());
  out.Put(size(links, 8 + 28 + 16)).PutText("iprp");
  out.Put<uint32_t>(28).PutText("ipco").Put<uint32_t>(20).PutText("ispe").PutZeros(12);
  out.Put(size(links, 16)).PutText("ipma").PutZeros(4).Put(kLinks).PutBytes(links.bytes());
  ReadDamaged(out.bytes());
}

TEST(DamagedFiles, HeapRecordThatNamesItselfEnds) {
  PhotoFile file = OrwPhoto();
  // The record of the properties heap becomes a heap that starts where its parent starts.
  const size_t record = file.at("preview").offset + file.at("preview").size + 2;
  // Stops the test if the layout of the built file has changed, before the next lines overwrite
  // the wrong bytes.
  ASSERT_EQ(LoadAs<uint16_t>(file.bytes.data() + record), 0x5834);
  StoreAs<uint16_t>(file.bytes.data() + record, 0x300B);
  StoreAs<uint32_t>(file.bytes.data() + record + 2, 16);
  const Metadata read(file.bytes);
  EXPECT_EQ(read.status, kZelError_NotSupported);
  // Number would return 0xDEAD if nothing had been written, so 0 is a value that the call really
  // delivered.
  EXPECT_EQ(read.Number(kZelPropertyModelID), 0u);
}

TEST(JpegSegments, FillBytesBeforeMarkersAreSkipped) {
  const auto jpeg = GreyJpeg(64, 48);
  std::vector<uint8_t> filled(jpeg.begin(), jpeg.begin() + 2);
  // Five extra 0xFF bytes go between the two-byte start marker and the next marker, where JPEG
  // allows any number of them.
  filled.insert(filled.end(), 5, 0xFF);
  filled.insert(filled.end(), jpeg.begin() + 2, jpeg.end());
  MemorySource source{ByteView(filled)};
  const auto frame = FindJpegFrame(source, 0, filled.size());
  ASSERT_TRUE(frame);
  EXPECT_EQ(frame->width, 64u);
}

// No value and 0 are different results: an empty element is 0, while an unclosed or too long one
// has no rating. An element also needs something behind its end tag, which is why the same text
// counts with "b" after it and not when the packet ends there. The text -1 becomes the largest
// unsigned number.
TEST(XmpRating, IsTheTextOfItsElementOrAttribute) {
  struct Case {
    const char* packet;
    std::optional<uint32_t> rating;
  };
  for (const Case& c : {Case{"a<xmp:Rating>5</xmp:Rating>b", 5}, Case{"<xmp:Rating></xmp:Rating> ", 0},
                        Case{"<xmp:Rating>5</xmp:Rating>", {}}, Case{"<xmp:Rating>100</xmp:Rating> ", {}},
                        Case{"<xmp:Rating>5", {}}, Case{"", {}}, Case{"<rdf:Description xmp:Rating=\"5\">", 5},
                        Case{"<rdf:Description xmp:Rating='-1' a='2'>", -1u}, Case{"<a xmp:Rating=\"5", {}}})
    EXPECT_EQ(ReadXmpRating(c.packet), c.rating) << c.packet;
}

TEST(XmpRating, IsWrittenWhereOtherProgramsHaveItOrLookForIt) {
  const std::string title = "<rdf:RDF><rdf:Description dc:title=\"a\"/>", end = "</rdf:RDF> ";
  const auto added = ZelReplaceXmpRating(title + end, 3);
  ASSERT_TRUE(added);
  // The new rating must go between the two parts, with the text on both sides unchanged.
  EXPECT_TRUE(added->starts_with(title) && added->ends_with(end)) << *added;
  EXPECT_EQ(ReadXmpRating(*added), 3u);
  EXPECT_EQ(ZelReplaceXmpRating("<a xmp:Rating=\"5\"/>", 3), "<a xmp:Rating=\"3\"/>");
  EXPECT_EQ(ZelReplaceXmpRating("<rdf:RDF><xmp:Rating/>" + end, 3), std::nullopt);  // a second one would be none
}
