// Photos that got their settings from one recipe share nothing that can change.
#include <thread>

#include "core/arrays.h"
#include "property/custom_preset.h"
#include "tests/api/opened_photo.h"
#include "tests/support/photo_files.h"
#include "tests/support/preset_writer.h"
#include "tests/support/raw_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

// Photos built from equal raw bytes get their settings from one recipe, and the tests then look
// for anything they still hold in common. One test changes an object handed out by the first photo
// and reads the second photo's; the other pastes a single recipe on two photos at the same time.
// RawFile builds the file anew at each call, so the photos do not start from one buffer either.
struct Sharing : Started {
  static std::string RawFile() {
    const auto bytes = Or2Photo(ShotOf(64, 48)).bytes;
    return {bytes.begin(), bytes.end()};
  }
};

}  // namespace

TEST_F(Sharing, AnObjectThatTheHostTookBelongsToOnePhoto) {
  const OpenedPhoto first(RawFile(), "photo.or2"), second(RawFile(), "photo.or2");
  Handle recipe, faces, ofFirst, ofSecond, again;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelCreateFaceInfoArray(&faces), kZelError_None);
  ASSERT_EQ(ZelSetPropertyData(recipe, kZelPropertyFaceInfo, 0, 0, faces), kZelError_None);
  for (const OpenedPhoto* photo : {&first, &second}) ASSERT_EQ(ZelSetRecipe(recipe, photo->server), kZelError_None);
  ASSERT_EQ(ZelGetRetainedPropertyObject(first.server, kZelPropertyFaceInfo, 0, &ofFirst), kZelError_None);
  const ZelFaceInfo face{};
  ASSERT_EQ(ZelAddFaceInfoArrayItem(ofFirst, &face), kZelError_None);

  // Fetched only after the item went into the first photo's array, so a shared array would show it
  // here.
  ASSERT_EQ(ZelGetRetainedPropertyObject(second.server, kZelPropertyFaceInfo, 0, &ofSecond), kZelError_None);
  ASSERT_EQ(ZelGetRetainedPropertyObject(first.server, kZelPropertyFaceInfo, 0, &again), kZelError_None);
  // The second photo must still have 0 faces. The first, asked anew, must have 1, which shows that
  // the item went into the photo's own array and not into a copy made for the caller.
  for (const auto& [array, expected] : {std::pair<ZelHandle, uint32_t>{ofSecond, 0}, {again, 1}}) {
    // 9 is neither of the expected counts, so a call that leaves it unwritten cannot pass.
    uint32_t count = 9;
    ASSERT_EQ(ZelGetArrayCount(array, &count), kZelError_None);
    EXPECT_EQ(count, expected);
  }
}

// The thread sanitizer watches.
TEST_F(Sharing, OneStoredPresetIsPastedOnManyThreads) {
  const OpenedPhoto photos[] = {OpenedPhoto(RawFile(), "photo.or2"), OpenedPhoto(RawFile(), "photo.or2")};
  const auto preset = MakeZel<CZelCustomLKData>();
  preset->version = 3;
  // The name is the only entry, and the sharpness checks at the end rely on that.
  preset->file =
      std::make_shared<const Bytes>(WritePreset(".PF3", {{CZelCustomLKData::kNameTag, 2, TextBytes("Dusk")}}));
  Handle stored, stream;
  ASSERT_EQ(ZelCreateRecipe(&stored), kZelError_None);
  ASSERT_EQ(ZelSetImageType(stored, kZelFileKind_OR2), kZelError_None);
  ASSERT_EQ(ZelSetPropertyData(stored, kZelPropertyCustomLookset, 0, 0, preset.get()), kZelError_None);
  ASSERT_EQ(Set(stored, kZelPropertyLooksetID, 255u), kZelError_None);
  ASSERT_EQ(ZelCreateMemoryStream(0, &stream), kZelError_None);
  ASSERT_EQ(ZelSerialize(stored, stream), kZelError_None);
  // Read before the loop below overwrites it.
  const double asShot = Get<double>(photos[0].server, kZelPropertySharpnessThreshold);
  // A paste that left these two alone would leave 8 in both, which the last checks would notice.
  for (const ZelPropertyID id : {kZelPropertySharpnessStrength, kZelPropertySharpnessThreshold})
    ASSERT_EQ(Set(photos[0].server, id, 8.0), kZelError_None);
  for (int round = 0; round < 10; ++round) {
    Handle recipe;
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    // Serializing and every earlier round leave the stream behind the recipe, so it is rewound
    // each time.
    ASSERT_EQ(ZelSeek(stream, 0, kZelSeekOrigin_Begin), kZelError_None);
    ASSERT_EQ(ZelDeserialize(stream, recipe), kZelError_None);
    // Declared after the recipe and so destroyed before it: the threads join at the end of the
    // round while the recipe still lives.
    std::vector<std::jthread> threads;
    for (const OpenedPhoto& photo : photos)
      threads.emplace_back([&] {
        EXPECT_EQ(ZelPasteRecipe(recipe, photo.server), kZelError_None);
        EXPECT_EQ(Get<uint32_t>(photo.server, kZelPropertyLooksetID), 255u);
      });
  }
  // A preset that says nothing of sharpness has its own, not that of the photo.
  EXPECT_EQ(Get<double>(photos[0].server, kZelPropertySharpnessStrength), 3);
  EXPECT_EQ(Get<double>(photos[0].server, kZelPropertySharpnessThreshold), asShot);
}
