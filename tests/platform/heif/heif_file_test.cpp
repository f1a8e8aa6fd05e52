/*
 * Writes HEIF files, reads them back and edits their metadata in place. Most tests share a fixture
 * with one file on disk, filled either by WriteHeifFile or with boxes put together by HeifBoxes,
 * and then opened with HeifReader. Coded links the two ways: it takes the coded picture out of a
 * written file, so that boxes made by hand can hold one that decodes. The last test edits a
 * StoppedFile instead and reads the items anew for each question, because an edit may move them.
 */
#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "base/owned_box.h"
#include "platform/heif/heif_reader.h"
#include "platform/heif/heif_writer.h"
#include "platform/heif/heif_xmp.h"
#include "tests/support/photo_files.h"
#include "tests/support/stopped_file.h"

using namespace zel;
using namespace zel::test;

// The HEVC encoder keeps a few tables for good.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions();
// LeakSanitizer looks for a function of exactly this name, so it needs C linkage and must stay
// visible. Leaks whose stack runs through libx265 are then left out of its report.
const char* __lsan_default_suppressions() { return "leak:libx265"; }

namespace {

// The process id in the path keeps test programs that run side by side apart. Tests in one process
// use the same path one after the other, so each removes its file at the end.
class HeifFile : public testing::Test {
 protected:
  ~HeifFile() override { std::remove(path_.c_str()); }
  // Replaces the whole file. The stream is a temporary that closes at the end of the statement, so
  // the bytes are written out before a test opens the file again.
  void Put(const std::vector<uint8_t>& bytes) {
    std::ofstream(path_, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
  }
  // A file that does not exist gives no bytes, like an empty one.
  std::vector<uint8_t> Bytes() const {
    std::ifstream file(path_, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Widens byte by byte, which is right only for ASCII paths.
  std::u16string wide() const { return {path_.begin(), path_.end()}; }
  // Error output is joined to the answer, and a command that fails puts "failed: " before it, so
  // the message of a failed test tells why.
  std::string Ask(const std::string& command) const {
    FILE* pipe = popen((command + " 2>&1").c_str(), "r");
    std::string answer;
    for (int c; (c = fgetc(pipe)) != EOF;) answer += static_cast<char>(c);
    return pclose(pipe) == 0 ? answer : "failed: " + answer;
  }
  // A file with this picture, coded.
  HeifOptions Coded(const HeifPicture& picture) const {
    EXPECT_TRUE(WriteHeifFile(wide(), {picture, {}, {}, {}, {}, {}, {}}));
    SystemFile file;
    EXPECT_EQ(file.Open(wide(), os::FileAccess::Read), os::kSystemError_None);
    EditableFileSource source(file);
    const HeifItems items = HeifItems::Read(source).value();
    const HeifItem& main = *items.Find(items.primary);
    HeifOptions options;
    options.width = picture.width;
    options.height = picture.height;
    options.picture = ReadItem(source, main);
    // The box is taken from its start, not from its payload, because a property here includes its
    // header. It becomes property 0, and tests add their own behind it.
    options.properties = {source.ReadBlock(main.configuration->start, main.configuration->size())};
    return options;
  }
  const std::string path_ = testing::TempDir() + "zel_heif_" + std::to_string(getpid()) + ".heic";
};

std::vector<uint8_t> BytesOf(std::string_view text) { return {text.begin(), text.end()}; }
std::string TextOf(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

// Colour planes have half the columns, rounded up, and all rows: 321 columns give 161. Plane 0
// rises from left to right and stays below 900, the others rise downwards from 400 and stay below
// 600, so all fit in 10 bits. Such even slopes survive lossy coding, yet a shift shows: at 96
// columns, neighbours in plane 0 differ by 8 or 9, more than the 4 that tests allow.
HeifPicture Picture(uint32_t width, uint32_t height) {
  HeifPicture picture;
  picture.width = width;
  picture.height = height;
  for (int i = 0; i < 3; ++i) {
    HeifPlane& plane = picture.planes[i];
    plane.width = i == 0 ? width : (width + 1) / 2;
    plane.height = height;
    for (uint32_t y = 0; y < height; ++y)
      for (uint32_t x = 0; x < plane.width; ++x)
        plane.samples.push_back(static_cast<uint16_t>(i == 0 ? 100 + x * 800 / width : 400 + y * 200 / height));
  }
  return picture;
}

}  // namespace

TEST_F(HeifFile, WrittenFileOpensHereAndElsewhere) {
  ShotOptions shot;
  const auto exif = WriteTiff({MainIfd(shot)}).bytes;
  const auto cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  HeifContent content{Picture(321, 200), Picture(80, 50), std::nullopt, exif, cameraExif, BytesOf("<x/>"), {1, 2, 3}};
  ASSERT_TRUE(WriteHeifFile(wide(), content));

  const auto reader = HeifReader::Open(wide());
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->width(), 321u);
  EXPECT_EQ(reader->height(), 200u);
  ASSERT_EQ(reader->ThumbnailCount(), 1u);
  EXPECT_EQ(reader->ExifBlock(), exif);
  EXPECT_EQ(reader->CameraExifBlock(), cameraExif);
  EXPECT_TRUE(reader->HasCameraMakerNote());
  EXPECT_EQ(TextOf(reader->XmpPacket()), "<x/>");
  EXPECT_EQ(reader->AttributeBlock(), content.attributes);
  // A HEIF file starts with four bytes of size and the four letters "ftyp". The main brand follows
  // at byte 8, and "heix" is the one for HEVC with more than 8 bits.
  EXPECT_EQ(TextOf(Bytes()).substr(8, 4), "heix");

  const HeifPicture decoded = reader->PrimaryPicture();
  ASSERT_EQ(decoded.width, 321u);
  EXPECT_EQ(decoded.bits, 10u);
  EXPECT_EQ(decoded.chroma, HeifChroma::C422);
  EXPECT_TRUE(decoded.fullRange);
  EXPECT_EQ((std::array{decoded.primaries, decoded.transfer, decoded.matrix}), (std::array<uint16_t, 3>{9, 16, 9}));
  for (int i = 0; i < 3; ++i) {
    const HeifPlane& was = content.primary.planes[i];
    ASSERT_EQ(decoded.planes[i].width, was.width);
    // Looks at every seventh row and fifth column, enough to find a wrong plane or row length.
    for (uint32_t y = 0; y < was.height; y += 7)
      for (uint32_t x = 0; x < was.width; x += 5) ASSERT_NEAR(decoded.planes[i].Row(y)[x], was.Row(y)[x], 4) << i;
  }
  EXPECT_EQ(reader->Thumbnail(0).width, 80u);

  // Comes last, so a machine without this program has still made all checks above.
  if (std::system("command -v heif-info >/dev/null") != 0) GTEST_SKIP() << "heif-info is not installed";
  const std::string info = Ask("heif-info " + path_);
  EXPECT_NE(info.find("321x200"), std::string::npos) << info;
  EXPECT_NE(info.find("thumbnail: 80x50"), std::string::npos) << info;
}

// Some coders fill up a picture and tell in a box of its own what is shown of it.
TEST_F(HeifFile, PicturesAreCutToWhatIsShown) {
  const HeifPicture whole = Picture(96, 64);
  HeifOptions options = Coded(whole);
  // An empty place for the box that each round below fills in.
  options.properties.emplace_back();
  struct Row {
    uint32_t left, top, width, height;
    int32_t right, down;  // from centre to centre, in half pixels
  };
  for (const Row& row :
       {Row{0, 0, 95, 63, -1, -1}, Row{10, 7, 77, 50, 1, 0}, Row{0, 0, 96, 64, 2, 0}}) {  // the last is nonsense
    SCOPED_TRACE(row.width);
    ByteWriter shown(ByteOrder::Big);
    shown.Put<uint32_t>(40).PutText("clap").Put(row.width).Put<uint32_t>(1).Put(row.height).Put<uint32_t>(1);
    // Size, name and eight numbers of four bytes make the 40 bytes. Sizes are fractions over 1,
    // distances over 2. In the second row the centre of 96 columns is 47.5, half a pixel to the
    // right gives 48, and 38 less for a width of 77 gives left 10. The last row would move a
    // full-width cut one column past the edge, so the whole picture is expected.
    options.properties[1] = shown.Put(row.right).Put<uint32_t>(2).Put(row.down).Put<uint32_t>(2).Take();
    Put(HeifBoxes(options).bytes);
    const auto reader = HeifReader::Open(wide());
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->width(), row.width);
    EXPECT_EQ(reader->height(), row.height);
    const HeifPicture picture = reader->PrimaryPicture();
    ASSERT_EQ(picture.planes[0].width, row.width);
    ASSERT_EQ(picture.planes[1].width, (row.width + 1) / 2);
    // Only columns are halved in the colour planes: left 10 starts at their column 5, while top
    // counts the same in all three.
    for (int i = 0; i < 3; ++i) {
      const HeifPlane& plane = picture.planes[i];
      ASSERT_EQ(plane.height, row.height);
      for (uint32_t y = 0; y < plane.height; ++y)
        for (uint32_t x = 0; x < plane.width; ++x)
          ASSERT_NEAR(plane.Row(y)[x], whole.planes[i].Row(y + row.top)[x + row.left / (i == 0 ? 1 : 2)], 4) << i;
    }
  }
}

TEST_F(HeifFile, OnlyPartsThatShowAreDecoded) {
  const HeifPicture part = Picture(96, 64);
  HeifOptions options = Coded(part);
  // Four parts side by side are announced, but the first is 96 columns wide and fills the picture
  // alone, so the others must not be asked for. At a width of 97 the last column falls into the
  // second part, and reading has to fail.
  options.columns = 4;
  Put(HeifBoxes(options).bytes);
  const HeifPicture picture = HeifReader::Open(wide())->PrimaryPicture();
  ASSERT_EQ(picture.width, 96u);
  EXPECT_NEAR(picture.planes[0].Row(40)[90], part.planes[0].Row(40)[90], 4);
  options.width = 97;  // of a part that is not there
  Put(HeifBoxes(options).bytes);
  EXPECT_THROW((void)HeifReader::Open(wide())->PrimaryPicture(), CZelException);
}

TEST_F(HeifFile, PicturesSmallerThanToldAreDamaged) {
  ASSERT_TRUE(WriteHeifFile(wide(), {Picture(96, 64), {}, {}, {}, {}, {}, {}}));
  std::vector<uint8_t> bytes = Bytes();
  // Behind the name "ispe" come four bytes of version and flags, then the width with its high byte
  // first. Setting its second byte to 0x19 turns 96 into 1638496.
  const size_t size = std::string_view(TextOf(bytes)).find("ispe") + 8;
  bytes[size + 1] = 0x19;  // millions of columns
  Put(bytes);
  // Opening believes the boxes and succeeds. The contradiction comes out only when the coded
  // picture turns out smaller than told.
  const auto reader = HeifReader::Open(wide());
  ASSERT_TRUE(reader);
  EXPECT_THROW((void)reader->PrimaryPicture(), CZelException);
}

// By another program, when its length is known already.
TEST_F(HeifFile, OneThatIsCutWhileItIsReadDoesNotDecode) {
  HeifPicture grainy = Picture(160, 100);
  // Noise codes badly and makes the file long. A smooth picture might fit into a single read, and
  // the cut below would then go unnoticed.
  for (size_t i = 0; i < grainy.planes[0].samples.size(); ++i) grainy.planes[0].samples[i] = i * i * 7919 % 1024;
  ASSERT_TRUE(WriteHeifFile(wide(), {grainy, {}, {}, {}, {}, {}, {}}));
  // The reader must be open before the file is cut, so that what it knows of the lengths is out of
  // date when it decodes.
  const auto reader = HeifReader::Open(wide());
  ASSERT_TRUE(reader);
  ASSERT_GT(Bytes().size(), 10000u);  // more than is read at once
  ASSERT_EQ(truncate(path_.c_str(), std::ssize(Bytes()) / 2), 0);
  EXPECT_THROW((void)reader->PrimaryPicture(), CZelException);
}

TEST_F(HeifFile, PicturesWithMissingSamplesAreNotWritten) {
  HeifContent content{Picture(32, 24), {}, {}, {}, {}, {}, {}};
  // With one sample too few in a plane, writing must be refused and leave no bytes behind.
  content.primary.planes[1].samples.pop_back();
  EXPECT_FALSE(WriteHeifFile(wide(), content));
  EXPECT_TRUE(Bytes().empty());
  EXPECT_FALSE(WriteHeifFile(u"/no/such/folder/x.heic", {Picture(32, 24), {}, {}, {}, {}, {}, {}}));
}

TEST_F(HeifFile, MetadataComeFromTheBoxes) {
  HeifOptions options;
  options.withThumbnail = true;
  options.exif = WriteTiff({MainIfd({})}).bytes;
  const PhotoFile file = HeifBoxes(options);
  Put(file.bytes);
  const auto reader = HeifReader::Open(wide());
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->width(), 32u);
  uint32_t width = 0, height = 0;
  EXPECT_TRUE(reader->ThumbnailSize(0, width, height));
  EXPECT_EQ(width, 16u);
  // There is one thumbnail, so index 1 is past the end and gives false, not an exception.
  EXPECT_FALSE(reader->ThumbnailSize(1, width, height));
  EXPECT_EQ(reader->ExifBlock(), options.exif);
  EXPECT_TRUE(reader->CameraExifBlock().empty());
  EXPECT_FALSE(reader->HasCameraMakerNote());
  // Everything above came without decoding: sizes and metadata can be read even where the picture
  // itself cannot.
  EXPECT_THROW((void)reader->PrimaryPicture(), CZelException);
  Put({});
  EXPECT_FALSE(HeifReader::Open(wide()));
}

TEST(HeifEdits, LeaveEverythingElseWhereItWas) {
  const PhotoFile photo = HeifBoxes();
  StoppedFile file(photo.bytes);
  const auto items = [&] {
    EditableFileSource source(file);
    return HeifItems::Read(source).value();
  };
  const auto packet = [&] {
    EditableFileSource source(file);
    return TextOf(ReadXmpPacket(source, items()));
  };
  // "none" stands for a file without this child, which differs from a child with an empty payload.
  const auto block = [&] {
    EditableFileSource source(file);
    const auto child = FindSettingsChild(source);
    return child ? TextOf(source.ReadBlock(child->payload, child->payloadSize())) : "none";
  };
  EXPECT_EQ(block(), "none");
  std::string recipe = "first recipe";
  ReplaceSettingsChild(file, BytesOf(recipe));
  // Shorter packets stay in their place, longer ones move behind everything else.
  for (const std::string& text : {std::string("<short/>"), packet() + std::string(100, 'x'), std::string("<last/>")}) {
    ASSERT_TRUE(ReplaceXmpPacket(file, items(), BytesOf(text)));
    // Only the beginning is compared, because a short packet in an old, longer place may have
    // filling behind it.
    EXPECT_EQ(packet().substr(0, text.size()), text);
    EXPECT_EQ(block(), recipe);
    // The recipe grows in each round, so the child is replaced by a longer one after every change
    // of the packet, and neither edit may spoil the other.
    recipe += " and more";
    ReplaceSettingsChild(file, BytesOf(recipe));
    EXPECT_EQ(block(), recipe);
  }
  for (const char* name : {"main", "attributes"}) {
    // These places are from before the edits. Equal bytes there show that neither part was moved
    // or overwritten, so offsets kept elsewhere in the file still hold.
    const Place place = photo.at(name);
    const auto part = [&](const std::vector<uint8_t>& bytes) { return ByteView(bytes).Part(place.offset, place.size); };
    EXPECT_TRUE(std::ranges::equal(part(file.bytes()).span(), part(photo.bytes).span())) << name;
  }
  EXPECT_EQ(items().Find(items().primary)->width, 32u);

  // Without an item for it the packet gets the box that other programs look for. That of another picture stays.
  HeifOptions options;
  // Without a rating this picture has no packet of its own. The second picture keeps the default
  // one, whose rating of 4 is looked for below.
  options.rating.clear();
  options.others = {HeifOptions()};
  StoppedFile plain(HeifBoxes(options).bytes);
  const auto itemsOfPlain = [&] {
    EditableFileSource source(plain);
    return HeifItems::Read(source).value();
  };
  ASSERT_TRUE(ReplaceXmpPacket(plain, itemsOfPlain(), BytesOf("<packet/>")));
  EXPECT_NE(TextOf(plain.bytes()).find("uuid\xBE\x7A\xCF\xCB\x97\xA9\x42\xE8\x9C\x71\x99\x94\x91\xE3\xAF\xAC<packet/>"),
            std::string::npos);
  EXPECT_NE(TextOf(plain.bytes()).find("<xmp:Rating>4<"), std::string::npos);

  // Saving again and again does not grow the file.
  size_t largest = 0;
  // Sizes go round 1000, 1010 and 1020. The first five saves may settle the length, and later ones
  // may exceed it by 1100 at most, room for one more block. Fifteen blocks added at the end would
  // need over 15000.
  for (int i = 0; i < 20; ++i) {
    ReplaceSettingsChild(file, std::vector<uint8_t>(1000 + i % 3 * 10, static_cast<uint8_t>(i)));
    EXPECT_EQ(block().front(), i);
    if (i == 4) largest = file.length();
    EXPECT_LE(file.length(), i > 4 ? largest + 1100 : SIZE_MAX);
  }
}
