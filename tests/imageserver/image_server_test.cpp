/*
 * Follows a CZelImageServer from the moment when only its file name is known to a finished
 * picture, and then tries the holder of decoded images and the log of develop requests. Photos
 * made from a name alone serve the tests of file kinds, early settings and turns; the tests of
 * developing need a parsed photo, from test::ReadPhoto or from Refresh. Settings go in and come
 * back as raw bytes by property id, so the size passed has to match the stored type. The HDR tests
 * first plant the offer in the parse data, then switch the mode on and look at the setting, the
 * mode flag and the white level together.
 */
#include "imageserver/image_server.h"

#include <gtest/gtest.h>

#include "base/debug_print.h"
#include "camera/model_table.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "imageserver/develop/process_image.h"
#include "imageserver/develop/request_log.h"
#include "imageserver/open/refresh.h"
#include "imageserver/rules/file_rules.h"
#include "imageserver/settings/recipes.h"
#include "property/preset_records.h"
#include "tests/imageserver/read_photo.h"
#include "tests/support/temporary_folder.h"

using namespace zel;

namespace {

// The file need not exist, since a missing one fails only when something reads it. The stream's
// ZelRef is a temporary that ends with the statement, so the photo has to hold a reference of its
// own by then.
ZelRef<CZelImageServer> Photo(std::u16string_view name) {
  return MakeZel<CZelImageServer>(ZelNewFileForReading(name).get());
}

// The size comes from the deduced type, so the literal at the call matters: 1u sends four bytes,
// 1.0 would send eight, and a size that does not fit the property is refused.
template <class T>
ZelError Write(CZelImageServer& photo, ZelPropertyID id, const T& value) {
  return photo.SetPropertyData(id, 0, sizeof value, &value);
}

test::PhotoFile FileOfNewestCamera() {
  test::Or3Options options;
  options.shot.modelID = GetModelIdFromIndex(100);
  return test::Or3Photo(options);
}

// The tests recognise HDR developing by this number in the white level, so it has to differ from
// the white level the file itself leads to.
constexpr int32_t kHDRWhite = 3000;

// The offer goes into the parse data, so the photo must have been read already. A failing ASSERT
// here leaves this helper and not the test that called it.
void OfferHDRMode(CZelImageServer& photo) {
  test::Put(*photo.parse, kZelPropertyOffersHDRMode, 1);
  test::Put(*photo.parse, kZelPropertyHDRWhiteLevel, kHDRWhite);
  ASSERT_TRUE(OffersHDRMode(photo));
}

}  // namespace

// Case does not matter and the dot does: "A.OR3" is known, "jpg" is not. Films have a container
// kind but no file kind, and "a.qip" differs from "a.or3" in the package flag alone.
TEST(ImageServer, KnowsTheKindOfAFileByItsNameUntilItIsRead) {
  const struct {
    std::u16string_view name;
    uint32_t fileKind, containerKind;
    bool package;
  } cases[] = {{u"a.or3", kZelFileKind_OR3, kZelFileKind_OR3, false},
               {u"A.OR3", kZelFileKind_OR3, kZelFileKind_OR3, false},
               {u"a.qip", kZelFileKind_OR3, kZelFileKind_OR3, true},
               {u"a.or2", kZelFileKind_OR2, kZelFileKind_OR2, false},
               {u"a.JpEg", kZelFileKind_JPEG, kZelFileKind_JPEG, false},
               {u"a.tif", kZelFileKind_Unknown, kZelFileKind_Unknown, false},
               {u"a.orw", kZelFileKind_ORW, kZelFileKind_ORW, false},
               {u"a.mov", kZelFileKind_Unknown, kZelFileKind_MOV, false},
               {u"a.MP4", kZelFileKind_Unknown, kZelFileKind_MP4, false},
               {u"a.HIF", kZelFileKind_HEIF, kZelFileKind_HEIF, false},
               {u"jpg", kZelFileKind_Unknown, kZelFileKind_Unknown, false}};
  for (const auto& expected : cases) {
    const auto photo = Photo(expected.name);
    EXPECT_EQ(photo->facts.fileKind, expected.fileKind);
    EXPECT_EQ(photo->facts.containerKind, expected.containerKind);
    EXPECT_EQ(photo->facts.package, expected.package);
    EXPECT_FALSE(photo->status.parsed);
  }
  // A memory stream has no name to go by, so the kind stays unknown, while a null stream is
  // refused by the constructor.
  EXPECT_EQ(MakeZel<CZelImageServer>(MakeZel<CZelMemoryStream>().get())->facts.fileKind, kZelFileKind_Unknown);
  EXPECT_THROW(MakeZel<CZelImageServer>(nullptr), CZelException);
}

TEST(ImageServer, SettingsWrittenBeforeTheFileIsReadAreKept) {
  const auto photo = Photo(u"missing.jpg");
  const double saturation = 120;
  EXPECT_EQ(photo->SetPropertyData(kZelPropertySaturation, 0, 4, &saturation), kZelError_SizeMismatch);
  const std::array<double, 4> hue{20, 5, 5, 0};
  // Neither two doubles (16 bytes) nor four (32) are accepted here. The array holds four so that
  // the larger size still lies within it.
  for (const uint32_t size : {16, 32})
    EXPECT_EQ(photo->SetPropertyData(kZelPropertyColorAdjustRed, 0, size, hue.data()), kZelError_SizeMismatch);
  EXPECT_EQ(photo->SetPropertyData(kZelPropertySaturation, 0, 8, &saturation), kZelError_None);
  double read = 0;
  // With 243 the written value can be read at once. With 0 the same read needs the file and fails,
  // although writing with 0 worked.
  EXPECT_EQ(photo->GetPropertyData(kZelPropertySaturation, 243, 8, &read), kZelError_None);
  EXPECT_EQ(read, 120);
  EXPECT_EQ(photo->GetPropertyData(kZelPropertySaturation, 0, 8, &read), kZelError_FileNotRead);

  // The copy has settings of its own.
  const auto clone = photo->Clone();
  const double other = 80;
  EXPECT_EQ(clone->SetPropertyData(kZelPropertySaturation, 0, 8, &other), kZelError_None);
  EXPECT_EQ(photo->GetPropertyData(kZelPropertySaturation, 243, 8, &read), kZelError_None);
  EXPECT_EQ(read, 120);
}

// Direction 1 adds 90 degrees, 0 takes 90 away, and 2 is accepted but changes nothing. From 90,
// five turns with 0 give 0, -90, -180, -270 and then 0 again, because a full turn wraps instead of
// reaching -360.
TEST(ImageServer, QuarterTurnsAddUp) {
  const auto photo = Photo(u"missing.jpg");
  const auto turn = [&](uint32_t direction) {
    int32_t angle = 0;
    EXPECT_EQ(photo->SetPropertyData(kZelPropertyQuarterTurn, 0, 4, &direction), kZelError_None);
    EXPECT_EQ(photo->GetPropertyData(kZelPropertyPendingRotation, 243, 4, &angle), kZelError_None);
    return angle;
  };
  EXPECT_EQ(turn(1), 90);
  EXPECT_EQ(turn(2), 90);
  for (int32_t expected : {0, -90, -180, -270, 0}) EXPECT_EQ(turn(0), expected);
}

// Changing to HDR developing and back renews other settings, so it has to be noticed whatever brought it about.
TEST(ImageServer, EveryWayBackLeavesHDRDeveloping) {
  using Way = ZelError (*)(CZelImageServer&);
  // Lambdas without captures convert to plain function pointers, which lets all the ways share one
  // array and one loop.
  const Way ways[] = {[](CZelImageServer& photo) { return Write(photo, kZelPropertyHDRMode, 0u); },
                      [](CZelImageServer& photo) { return RevertRecipeToCaptured(photo); },
                      [](CZelImageServer& photo) { return RevertRecipeToLastSaved(photo); },
                      [](CZelImageServer& photo) { return SetRecipe(photo, photo.retouching, nullptr); },
                      [](CZelImageServer& photo) { return ReplaceRecipe(photo, nullptr); },
                      [](CZelImageServer& photo) {
                        // Taking the support away ends HDR developing, and giving it back must not
                        // bring the mode back with it.
                        Check(Write(photo, kZelPropertyDevelopSupported, 0u));
                        return Write(photo, kZelPropertyDevelopSupported, 1u);
                      }};
  for (const Way& way : ways) {
    // The index is the distance from the start of the array, which works because the loop variable
    // is a reference and not a copy.
    SCOPED_TRACE(&way - ways);
    const auto photo = test::ReadPhoto(FileOfNewestCamera());
    OfferHDRMode(*photo);
    ASSERT_EQ(Write(*photo, kZelPropertyHDRMode, 1u), kZelError_None);
    EXPECT_EQ(photo->modes.hdr, 1);
    EXPECT_EQ(photo->parse->GetOr(prop::WhiteLevel, 0), kHDRWhite);
    EXPECT_EQ(way(*photo), kZelError_None);
    EXPECT_EQ(test::Value<uint32_t>(*photo, kZelPropertyHDRMode), 0u);
    EXPECT_EQ(photo->modes.hdr, 0);
    // The parse data has to be renewed along with the flag; a white level still at 3000 would mean
    // that the mode was left in name only.
    EXPECT_NE(photo->parse->GetOr(prop::WhiteLevel, 0), kHDRWhite);
  }
}

TEST(ImageServer, LevelsThatWereSavedInHDRModeAreReadAgain) {
  const test::PhotoFile file = FileOfNewestCamera();
  // Declared before the photo and therefore destroyed after it, so the photo is gone by the time
  // the folder is cleared away.
  const TemporaryFolder folder;
  folder.Write("a.or3", std::string(file.bytes.begin(), file.bytes.end()));
  test::ReadPhoto(file);  // brings the camera
  const auto photo = Photo(Widen((folder.path() / "a.or3").string()));
  ASSERT_EQ(Refresh(*photo), kZelError_None);
  OfferHDRMode(*photo);
  ASSERT_EQ(Write(*photo, kZelPropertyHDRMode, 1u), kZelError_None);
  auto record = test::Value<ZelLevelRecord>(*photo, kZelPropertyLevelRecord);
  record.levels.white = 8000, record.levels.middle = 700;
  ASSERT_EQ(Write(*photo, kZelPropertyLevelRecord, record), kZelError_None);
  ASSERT_EQ(CommitRecipe(*photo), kZelError_None);
  // Reverting drops the recipe in memory, so the values below come from what the commit stored.
  // HDR stays on here, unlike in the test above, because it was saved that way.
  ASSERT_EQ(RevertRecipeToLastSaved(*photo), kZelError_None);
  EXPECT_EQ(test::Value<uint32_t>(*photo, kZelPropertyHDRMode), 1u);
  record = test::Value<ZelLevelRecord>(*photo, kZelPropertyLevelRecord);
  EXPECT_EQ(record.levels.white, 8000);
  EXPECT_EQ(record.levels.middle, 700);
}

TEST(ImageServer, ARequestNeedsNoSettingsOfItsOwn) {
  const auto photo = test::ReadPhoto(test::JpegPhoto());
  uint32_t reports = 0;
  // Counts through the context pointer, and the factor 0 makes the result 0 whatever the count is.
  const auto count = [](uint32_t, void* context, uint32_t*) { return ++*static_cast<uint32_t*>(context) * 0; };
  // Empty rect and output size stand for the whole picture, which is 64 pixels wide.
  const auto picture = RunProcessImage(*photo, {.rect = {}, .outputSize = {}, .progress = {count, 0, &reports}});
  EXPECT_EQ(picture->ValidWidth(), 64u);
  EXPECT_GT(reports, 0u);
}

TEST(DecodedSource, KeepsWhatFitsAndForgetsWithItsPhoto) {
  const auto image = CZelImage::CreateDummy({8, 8});
  // Retaining first keeps the count from reaching zero; the release then reports how many
  // references are left.
  const auto references = [&] {
    image->Retain();
    return image->Release();
  };
  {
    const DecodedSource source, other;
    source.Keep({1}, image);
    EXPECT_EQ(source.Find({1}), image);
    EXPECT_FALSE(source.Find({2}));
    EXPECT_FALSE(other.Find({1}));
    source.Keep({2}, image);  // takes the place of the first
    EXPECT_FALSE(source.Find({1}));
    EXPECT_EQ(references(), 2u);
    // The second argument picks a separate place, so key 2 is not found in place 1, and filling
    // place 1 does not push out what the default place holds.
    EXPECT_FALSE(source.Find({2}, 1));
    source.Keep({1}, image, 1);
    EXPECT_EQ(source.Find({2}), source.Find({1}, 1));
  }
  EXPECT_EQ(references(), 1u);
}

TEST(RequestLog, WritesOneLine) {
  // Static, because a lambda without captures can reach no local variable of the test that is not.
  static std::string line;
  const auto before = SetDebugSink([](const char* text) { line = text; });
  const auto photo = Photo(u"a.jpg");
  ZelDevelopRequest request;
  request.sequence = kZelProcessSequenceType_RGBClick;
  request.rect = {1, 2, 30, 40};
  request.outputSize = {15, 20};
  LogProcessRequest(*photo, request, CZelImage::CreateDummy({6, 5}).get(), 1.25);
  SetDebugSink(before);
  // The comparison starts at " sq=", so whatever the line has before it is left unchecked. If that
  // text were absent, substr would throw and the test would fail.
  EXPECT_EQ(line.substr(line.find(" sq=")),
            " sq=[kZelProcessSequenceType_Unknown] lv=[kZelProcessLV_All] srcRect=[(1,2)-(30x40) ] dstSize=[(15x20)"
            "] preImage=[size (6x5):valid (0,0)-(6x5)] devTime=[1.25(sec)]");
}
