// What the examples `develop` and `editor` do to photos, and what they tell their user about a file that gives no
// picture.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>

#include "tests/support/photo_files.h"
#include "tests/support/raw_photo.h"
#include "tests/support/temporary_folder.h"

namespace {

using namespace zel::test;
using Bytes = std::vector<uint8_t>;

Bytes Jpeg() { return GreyJpeg(64, 48); }

// The JPEG file with `count` bytes replaced, beginning at the marker.
Bytes JpegWith(uint8_t marker, size_t count, const Bytes& instead) {
  Bytes file = Jpeg();
  const Bytes start = {0xFF, marker};
  // Finds the first place where 0xFF and the marker stand together, and the marker must occur in
  // the file. With a count of 0 nothing is erased and the new bytes go in before the marker.
  const auto at = std::search(file.begin(), file.end(), start.begin(), start.end());
  file.insert(file.erase(at, at + static_cast<ptrdiff_t>(count)), instead.begin(), instead.end());
  return file;
}

// An RGB file of 16 by 16 pixels, but for `tags`.
Bytes Tiff(std::map<uint16_t, std::vector<uint32_t>> tags = {}, size_t pages = 1, Bytes strip = Bytes(3072, 0x40)) {
  // insert() leaves keys alone that are already in the map, so the tags of the caller win over
  // these defaults. The default strip has 16 * 16 * 3 = 3072 bytes, and a test that changes the
  // size or the samples may need another.
  tags.insert({{256, {16}}, {257, {16}}, {258, {8, 8, 8}}, {259, {1}}, {262, {2}}, {277, {3}}, {278, {16}}});
  Ifd page;
  for (const auto& [tag, values] : tags) page.Short(tag, values);
  return WriteTiff(std::vector(pages, page.Data("main", 273, 279, strip))).bytes;
}

Bytes Or2WithDamagedPicture() {
  PhotoFile file = Or2Photo();
  const Place picture = file.at("main");
  // The 16 bytes go into the middle of the picture, so the structure around it stays whole and the
  // damage shows only once the picture is decoded.
  std::fill_n(file.bytes.begin() + static_cast<ptrdiff_t>(picture.offset + picture.size / 2), 16, uint8_t{0xFF});
  return file.bytes;
}

// Meant for shortening: a size beyond the end would add zeros.
Bytes Cut(Bytes file, size_t size) { return file.resize(size), file; }

// Whether it succeeds; what it says is in the files `log` and `errors`.
bool Succeeds(const std::string& program, const TemporaryFolder& folder, const std::string& arguments) {
  // The program runs inside the folder, so that plain names in `arguments`, and the files `log`
  // and `errors`, lie there; its own path must therefore not be relative. The quotes keep paths
  // with spaces in one piece. Each run writes `log` and `errors` anew, so they have to be read
  // before the next.
  const std::string inFolder = "cd '" + folder.path().string() + "' && '" + program + "' ";
  return std::system((inFolder + arguments + " >log 2>errors").c_str()) == 0;
}
bool DevelopSucceeds(const TemporaryFolder& folder, const std::string& arguments) {
  return Succeeds(DEVELOP, folder, arguments);
}

TEST(Develop, TurnsAnUprightPhotoAndNeverWritesOverIt) {
  JpegOptions options;
  // Orientation 6 asks for a quarter turn, so the picture is reported as 48 x 64. The --turn of 90
  // comes on top of it and brings back 64 x 48.
  options.shot.orientation = 6;
  const auto file = JpegPhoto(options).bytes;
  const std::string photo(file.begin(), file.end());
  const TemporaryFolder folder;
  folder.Write("photo.jpg", photo);
  EXPECT_TRUE(DevelopSucceeds(folder, "photo.jpg")) << folder.Read("errors");
  EXPECT_EQ(folder.Read("log"), "photo.jpg: 48 x 64 pixels\n");
  EXPECT_TRUE(DevelopSucceeds(folder, "photo.jpg --turn 90")) << folder.Read("errors");
  EXPECT_EQ(folder.Read("log"), "photo.jpg: 64 x 48 pixels, turn 90\n");
  // The output is the photo itself under another spelling, so comparing the two names as text
  // would not notice. The bytes are checked afterwards, since a refusal that came after opening
  // the file for writing would have emptied it.
  EXPECT_FALSE(DevelopSucceeds(folder, "photo.jpg --turn 90 -o ./photo.jpg --save"));
  EXPECT_TRUE(folder.Read("photo.jpg") == photo);
}

TEST(Develop, ReducesTheNoiseOfSmallPicturesToo) {
  constexpr uint32_t kWidth = 384, kHeight = 256;
  std::mt19937 random(1);
  std::vector<uint16_t> mosaic =
      MosaicOfLight(std::vector<uint16_t>(size_t{kWidth} * kHeight * 3, 6000), kWidth, kHeight);
  // Noise of 0 to 399 on an even grey. Engine and seed are fixed, and the remainder is used in
  // place of a library distribution, whose numbers may differ between platforms.
  for (uint16_t& sample : mosaic) sample = static_cast<uint16_t>(sample + random() % 400);
  ShotOptions shot = ShotOf(kWidth, kHeight);
  shot.iso = 6400;
  const auto file = Or2Photo(shot, mosaic).bytes;
  const TemporaryFolder folder;
  folder.Write("photo.or2", {file.begin(), file.end()});
  // What is smooth takes less room.
  const auto room = [&](const std::string& settings) {
    EXPECT_TRUE(DevelopSucceeds(folder, "photo.or2 --width 192 -o out.jpg" + settings)) << folder.Read("errors");
    return folder.Read("out.jpg").size();
  };
  // Both files are made from the same photo at the same width, so only the noise settings can
  // account for a difference. A tenth is asked for, so that a chance change of a few bytes does
  // not pass.
  EXPECT_LT(room(" --noise 3 --colour-noise 3"), room("") * 0.9);
}

TEST(Develop, LiftsADarkPhotoThatTheCameraHasLiftedAsFarAsAnyOther) {
  constexpr uint32_t kWidth = 384, kHeight = 48;
  std::vector<uint16_t> light;  // of greys, some stops too dark
  // Eight upright bands of 48 columns, with codes from 0 to 7 * 2800 = 19600 and the same value in
  // all three colours.
  for (uint32_t i = 0; i < kWidth * kHeight; ++i) light.insert(light.end(), 3, i % kWidth / 48 * 2800);
  constexpr Sensor kSensor{.black = 0};
  ShotOptions shot = ShotOf(kWidth, kHeight, kSensor);
  shot.modelID = 0x80000424;
  shot.moreMakerNote.Long(0x4016, {20, 0, 0, 0, 1});  // automatic brightness was on
  const auto file = Or2Photo(shot, MosaicOfLight(light, kWidth, kHeight, kSensor)).bytes;
  const TemporaryFolder folder;
  folder.Write("photo.or2", {file.begin(), file.end()});
  // This run has to come first: it saves its settings, and the second one must reach the same
  // picture, byte for byte, with whatever was saved in place. A lift that was counted twice would
  // show here.
  EXPECT_TRUE(DevelopSucceeds(folder, "photo.or2 --auto --save -o first.jpg")) << folder.Read("errors");
  EXPECT_TRUE(DevelopSucceeds(folder, "photo.or2 --auto -o second.jpg")) << folder.Read("errors");
  EXPECT_TRUE(folder.Read("first.jpg") == folder.Read("second.jpg"));
}

// These have no automatic brightness of their own to switch off.
TEST(Develop, LiftsPhotosOfEarlyCameras) {
  ShotOptions shot;
  shot.modelID = 0x80000174;
  const auto file = Or2Photo(shot).bytes;
  const TemporaryFolder folder;
  folder.Write("photo.or2", {file.begin(), file.end()});
  EXPECT_TRUE(DevelopSucceeds(folder, "photo.or2 --auto -o out.jpg")) << folder.Read("errors");
}

TEST(Develop, TellsDamagedFilesFromKindsThatAreNotSupported) {
  // An empty complaint marks a file that has to succeed. The others need only be part of what is
  // said, so the texts may stop early.
  const std::string damaged = "photo: damaged", kind = "photo: of a kind that is not supported: ";
  // Some cases differ by a few bytes. In the damaged LZW strip the first nine bits, 100000000, are
  // the clear code 256, and the next nine are 511, which no table holds yet. In the old kind the
  // bits run from the low end, so 0, 1 is the clear code there. Swapping 0xC0 for 0xC9 turns a
  // plain JPEG frame into an arithmetic one.
  const std::pair<Bytes, std::string> cases[] = {
      {Jpeg(), ""},
      {Tiff(), ""},
      {{}, damaged},
      {Cut(Jpeg(), 30), damaged},
      {JpegWith(0xC0, 2, {0, 0}), damaged},
      {Cut(Tiff(), 40), damaged},
      {Cut(Tiff(), 400), damaged},
      {Tiff({{259, {5}}}, 1, {0x80, 0x7F, 0xFF}), damaged},
      {Or2Photo().bytes, ""},
      {Or2WithDamagedPicture(), damaged},
      {Bytes(100, 'x'), kind + "no JPEG, TIFF or RAW"},
      {GreyJpeg(64, 48, 1), kind + "JPEG in grey"},
      {JpegWith(0xC0, 2, {0xFF, 0xC9}), kind + "JPEG with arithmetic"},
      {JpegWith(0xC0, 0, {1, 2, 3}), kind + "JPEG with stray bytes"},
      {Tiff({{259, {8}}}), kind + "TIFF with this compression"},
      {Tiff({{259, {5}}}, 1, {0, 1, 0, 0}), kind + "TIFF with old LZW"},
      {Tiff({{258, {8, 8, 8, 8}}, {277, {4}}}), kind + "TIFF with transparency"},
      {Tiff({{258, {32, 32, 32}}}), kind + "TIFF with samples other"},
      {Tiff({{258, {16, 16, 16}}, {339, {3, 3, 3}}}), kind + "TIFF with samples other"},
      {Tiff({{284, {2}}}), kind + "TIFF with separate planes"},
      {Tiff({}, 3), kind + "TIFF with more than two pages"},
  };
  for (const auto& [file, complaint] : cases) {
    const TemporaryFolder folder;
    folder.Write("photo", {file.begin(), file.end()});
    // Each file is tried with and without --auto, as lifting also has to read the photo and must
    // end in the same complaint. The first word is the name of the output.
    for (const std::string output : {"out.jpg", "lifted.jpg --auto"}) {
      const bool failed = !DevelopSucceeds(folder, "photo -o " + output);
      const std::string said = folder.Read("errors");
      EXPECT_EQ(failed, !complaint.empty()) << complaint << " / " << said;
      // Cuts the name off at the first space; without one, find gives npos and the whole text is
      // the name. A failed run must leave nothing to read in the output, and a good one must leave
      // something.
      EXPECT_EQ(failed, folder.Read(output.substr(0, output.find(' '))).empty()) << said;
      // For a good file `complaint` is empty and is found at 0, so this line then asks for
      // nothing.
      EXPECT_NE(said.find(complaint), said.npos) << "wanted: " << complaint << "; said: " << said;
    }
  }
}

TEST(Editor, TakesAClickOnGreyInAnInfraredPhoto) {
  ShotOptions shot;
  shot.pattern = 5;
  const auto file = Or2Photo(shot).bytes;
  const TemporaryFolder folder;
  // Both names hold the same infrared photo, so the editor is given a click at 20,20 in one and
  // then a second file to go on with. Only its exit status is judged.
  for (const char* name : {"photo.or2", "other.or2"}) folder.Write(name, {file.begin(), file.end()});
  EXPECT_TRUE(Succeeds(EDITOR, folder, "photo.or2 20,20 other.or2")) << folder.Read("errors");
}

}  // namespace
