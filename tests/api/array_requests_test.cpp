// Requests that take and answer arrays of pictures, and the settings of the second photodiodes.
#include "tests/support/dual_photo.h"
#include "tests/support/host_photo.h"

using namespace zel::test;

namespace {

constexpr uint32_t kPhotodiodes = kZelProcessSequenceType_Photodiodes, kColorMoire = kZelProcessSequenceType_ColorMoire;
constexpr uint32_t kWidth = 192, kHeight = 128;

struct Arrays : Started {
  // Grey with stripes of red and blue across it.
  static PhotoFile StripedFile() {
    std::vector<uint16_t> photo;
    for (uint32_t i = 0; i < kWidth * kHeight; ++i) {
      // The stripes repeat about every 10.5 columns (2 pi / 0.6). At a peak of 4000 a pixel holds
      // 34000, 28800 and 26000, so the values stay well inside 16 bits.
      const double stripe = 4000 * std::sin(0.6 * (i % kWidth));
      for (const double share : {1.0, -0.3, -1.0}) photo.push_back(static_cast<uint16_t>(30000 + share * stripe));
    }
    return Or2Photo(ShotOf(kWidth, kHeight), MosaicOf(photo, kWidth, kHeight));
  }
  // The mean gap between channels 0 and 2 over the 110 columns 40 to 149 of row 60. A grey picture
  // gives 0; the picture must be at least 150 columns wide.
  static double Colourfulness(const HostPicture& picture) {
    double sum = 0;
    for (uint32_t x = 40; x < 150; ++x) sum += std::abs(picture.At(x, 60, 0) - picture.At(x, 60, 2));
    return sum / 110;
  }
};

struct Photodiodes : Started {
  // A failed ASSERT in here leaves only this helper, not the calling test, which goes on with the
  // failure recorded.
  static void Sharpen(const HostPhoto& photo, double offset, double level = 10) {
    ASSERT_EQ(Set(photo, kZelPropertyDualPhotodiodeSharpening, offset), kZelError_None);
    ASSERT_EQ(Set(photo, kZelPropertyDualPhotodiodeSharpeningLevel, level), kZelError_None);
    ASSERT_EQ(ZelSetPropertyState(photo, kZelPropertyDualPhotodiodeSharpening, 1), kZelError_None);
  }
  // Of the pattern from this column on.
  static double Contrast(const HostPicture& picture, uint32_t left) {
    // A second difference over two columns each way ignores even slopes: 10, 12, 14 gives 0, while
    // 10, 14, 10 gives 8. It reads from left - 2 to left + 121, so for kRight the picture needs
    // 352 columns.
    double sum = 0;
    for (uint32_t y = 30; y < 150; ++y)
      for (uint32_t x = left; x < left + 120; ++x)
        sum += std::abs(picture.At(x - 2, y, 1) - 2 * picture.At(x, y, 1) + picture.At(x + 2, y, 1));
    return sum;
  }
  static std::vector<uint32_t> KindsOf(const HostPictures& made) {
    std::vector<uint32_t> kinds;
    for (const HostPicture& picture : made.pictures) kinds.push_back(picture.detail.kind);
    return kinds;
  }
  // First columns of two patterns, shifted by kLeftShift and kRightShift; the 120 columns that
  // Contrast measures from each do not overlap.
  static constexpr uint32_t kLeft = 30, kRight = 230;
};

}  // namespace

TEST_F(Arrays, GiveThePictureOfAnOrdinaryDevelop) {
  const HostPhoto photo(StripedFile(), "photo.or2");
  const HostRequest request{{20, 30, 100, 60}, {50, 30}};
  // A decoded picture and an empty list must lead to the same result: without inputs the request
  // gets its source from the photo itself.
  for (const auto& inputs : {std::vector{photo.Decode()}, std::vector<HostPicture>{}}) {
    const HostPictures made = photo.DevelopArray(request, inputs);
    ASSERT_EQ(made.pictures.size(), 1u);
    EXPECT_TRUE(made.pictures[0].SameAs(photo.Develop(request)));
  }
  EXPECT_EQ(photo.DevelopArray({.sequence = kPhotodiodes, .level = kZelProcessLV_1st}, {photo.Decode()}).error,
            kZelError_NotSupported);
  Handle made;
  EXPECT_EQ(ZelProcessImageArrayWithImageArrayEx(photo, nullptr, {}, {}, {}, {}, nullptr, &made),
            kZelError_NullPointer);
  // A handle of the wrong type, a photo where an array belongs, gets a code of its own and is not
  // taken for a missing one.
  EXPECT_EQ(ZelProcessImageArrayWithImageArrayEx(photo, photo, {}, {}, {}, {}, photo.info, &made),
            kZelError_NotAnImage);
  // For a single picture, null is treated like a source that is not known: both calls must end in
  // the same code.
  EXPECT_EQ(ZelProcessImageWithImageEx(photo, nullptr, {}, {}, {}, {}, photo.info, &made),
            photo.Develop({.source = kZelImageSrc_Unknown}).error);
}

TEST_F(Arrays, AddAPictureWithoutColourStripes) {
  const HostPhoto photo(StripedFile(), "photo.or2");
  const HostPicture developed = photo.Develop();
  // Copied before the request, so that a change made in place to the input would show in the
  // comparison below.
  const auto before = developed.Samples();
  const HostPictures made = photo.DevelopArray({.sequence = kColorMoire}, {developed});
  ASSERT_EQ(made.pictures.size(), 2u);
  EXPECT_TRUE(made.pictures[0].Samples() == before);
  EXPECT_LT(Colourfulness(made.pictures[1]), Colourfulness(developed) / 3);
  EXPECT_EQ(photo.DevelopArray({.sequence = kColorMoire}, made.pictures).pictures.size(), 2u);
}

TEST_F(Arrays, AddItToEveryDevelopWhileTheLastGroupOfAdjustmentsIsOn) {
  const HostPhoto photo(StripedFile(), "photo.or2"), shared(StripedFile(), "photo.or2");
  Handle array, shown;
  ASSERT_EQ(ZelCreateImageArray(&array), kZelError_None);
  ASSERT_EQ(ZelAddImageArrayItem(array, photo.Develop()), kZelError_None);
  ASSERT_EQ(ZelStartCopyStampProcessEx(photo, 1), kZelError_None);
  ASSERT_EQ(ZelSelectPartAdjustmentGroup(photo, 6), kZelError_None);
  ASSERT_EQ(ZelSetCopyStampMaskEx(photo, 0, 20, 0), kZelError_None);
  ASSERT_EQ(ZelApplyPartStamp(photo, array, &shown, {}, {20, 20}), kZelError_None);
  // The extra picture comes without asking for kColorMoire: the adjustments in use are enough to
  // bring it about in a default request.
  const HostPictures made = photo.DevelopArray({}, {photo.Decode()});
  ASSERT_EQ(made.pictures.size(), 2u);
  EXPECT_TRUE(made.pictures[0].SameAs(photo.Develop()));
  EXPECT_LT(Colourfulness(made.pictures[1]), Colourfulness(made.pictures[0]) / 3);

  Handle recipe;  // also while only the settings of the request have it on
  // The session ends before the recipe is read, so what gives `shared` its second picture is the
  // recorded settings, not an open session.
  ASSERT_EQ(ZelEndCopyStampProcess(photo), kZelError_None);
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  ASSERT_EQ(ZelGetFullRecipe(photo, recipe), kZelError_None);
  ASSERT_EQ(ZelReplaceRecipe(recipe, shared.info), kZelError_None);
  const HostPictures same = shared.DevelopArray({}, {shared.Decode()});
  ASSERT_EQ(same.pictures.size(), 2u);
  for (size_t i = 0; i < 2; ++i) EXPECT_TRUE(same.pictures[i].SameAs(made.pictures[i]));
}

TEST_F(Arrays, TakeMasksTheWayOfTheirPicture) {
  const HostPhoto photo(StripedFile(), "photo.or2");
  constexpr uint32_t kAdjust = kZelProcessSequenceType_PartAdjustment;
  const HostPicture first = photo.Develop({.sequence = kAdjust, .level = kZelProcessLV_1st});
  // Gives two masks of the same stage, the picture itself and the one without stripes, both made
  // before the orientation is set.
  const auto masks = photo.DevelopArray({.sequence = kColorMoire}, {first}).pictures;
  ASSERT_EQ(masks.size(), 2u);
  ASSERT_EQ(Set(photo, kZelPropertyOrientation, 90), kZelError_None);
  const HostRequest second{.sequence = kAdjust, .level = kZelProcessLV_2nd};
  const auto turned = photo.DevelopArray(second, masks).pictures;
  ASSERT_EQ(turned.size(), 2u);
  for (size_t i = 0; i < 2; ++i) {
    // The turn by 90 degrees swaps the sides, 192 x 128 becoming 128 x 192, and each mask has to
    // come out as if it had been sent alone.
    EXPECT_EQ(turned[i].width(), kHeight);
    EXPECT_TRUE(turned[i].SameAs(photo.Develop(second, masks[i])));
  }
  // Not every level passes all masks on: the default one answers two inputs with one picture, the
  // first stage answers three with two.
  EXPECT_EQ(photo.DevelopArray({.sequence = kAdjust}, turned).pictures.size(), 1u);
  EXPECT_EQ(photo.DevelopArray({.sequence = kAdjust, .level = kZelProcessLV_1st}, {photo.Decode(), first, first})
                .pictures.size(),
            2u);
}

TEST_F(Arrays, AnswerACodeOrPicturesForAnyInputs) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3"), other(StripedFile(), "other.or2");
  const HostPicture decoded = photo.Decode();
  const HostPictures halves = photo.DevelopArray({.sequence = kPhotodiodes, .level = kZelProcessLV_1st}, {decoded});
  ASSERT_EQ(halves.pictures.size(), 4u);
  const HostPhoto jpeg(JpegPhoto(), "photo.jpg");
  ASSERT_EQ(ZelSetImageMemoryMode(jpeg.info, 1), kZelError_None);
  const std::vector<HostPicture> pictures{decoded,
                                          halves.pictures[2],
                                          other.Decode(),
                                          jpeg.Develop(),
                                          photo.Develop({.rect = {0, 0, 1, 1}}),
                                          photo.Develop({.size = {96, 64}})};
  ASSERT_EQ(ZelSetPropertyState(photo, kZelPropertyDualPhotodiodeSharpening, 1), kZelError_None);
  // Five sequences, three levels, six pictures and one or two inputs make 180 requests. The modulo
  // pairs the last picture with the first.
  for (const uint32_t sequence :
       {uint32_t{kZelProcessSequenceType_Normal}, uint32_t{kZelProcessSequenceType_FastPreview},
        uint32_t{kZelProcessSequenceType_PartAdjustment}, kPhotodiodes, kColorMoire})
    for (const kZelProcessLV level : {kZelProcessLV_All, kZelProcessLV_1st, kZelProcessLV_2nd})
      for (size_t i = 0; i < pictures.size(); ++i)
        for (const auto& inputs : {std::vector{pictures[i]}, {pictures[i], pictures[(i + 1) % pictures.size()]}}) {
          const HostPictures made =
              photo.DevelopArray({.rect = {8, 8, 64, 48}, .sequence = sequence, .level = level}, inputs);
          EXPECT_TRUE(made.error == kZelError_None || made.pictures.empty()) << sequence << ", " << level << ", " << i;
        }
}

TEST_F(Photodiodes, TheMapsTellHowFarApartTheHalvesOfTheLightAre) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3");
  const HostPictures made =
      photo.DevelopArray({.sequence = kPhotodiodes, .level = kZelProcessLV_1st}, {photo.Decode()});
  ASSERT_EQ(KindsOf(made), (std::vector<uint32_t>{2, 3, 5, 6}));
  EXPECT_TRUE(made.pictures[0].Samples() == DualPhoto::Half(-1));
  const HostPicture &certainty = made.pictures[2], &shift = made.pictures[3];
  const auto first = DualPhoto::Half(1);
  for (uint32_t y = 20; y < 170; ++y) {
    for (uint32_t x = 0; x < 140; ++x) {
      ASSERT_EQ(made.pictures[1].At(x, y), first[y * DualPhoto::kWidth + x]);
      // A shift is stored as a signed byte with 127 standing for 6, so a stored 64 means about
      // 3.02. One step is about 0.047, and the tolerance covers some six of them.
      ASSERT_NEAR(static_cast<int8_t>(shift.At(25 + x, y)) * 6 / 127.0, DualPhoto::kLeftShift, 0.3) << x << ", " << y;
      ASSERT_NEAR(static_cast<int8_t>(shift.At(220 + x, y)) * 6 / 127.0, DualPhoto::kRightShift, 0.3) << x << ", " << y;
      ASSERT_GT(certainty.At(25 + x, y), 200);
    }
  }
  // One sum checks two columns of row 230, x and 200 + x, so the certainty must be 0 over 0 to 159
  // and 200 to 359.
  for (uint32_t x = 0; x < 160; ++x) ASSERT_EQ(certainty.At(x, 230) + certainty.At(200 + x, 230), 0) << x;
  EXPECT_EQ(certainty.At(300, 190), 0);  // its block holds places where the sensor was full
}

TEST_F(Photodiodes, WhatLiesAtTheOffsetGetsSharperAndTheRestSofter) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3");
  const HostPicture plain = photo.Develop();
  // Each round aims at the shift of one side, and the roles swap: the side aimed at must gain over
  // 15 percent of contrast, the other lose over 15.
  for (const auto& [offset, sharp, soft] :
       {std::tuple(DualPhoto::kLeftShift, kLeft, kRight), std::tuple(DualPhoto::kRightShift, kRight, kLeft)}) {
    Sharpen(photo, offset);
    const HostPicture picture = photo.Develop();
    ASSERT_EQ(picture.error, kZelError_None);
    EXPECT_GT(Contrast(picture, sharp), 1.15 * Contrast(plain, sharp)) << offset;
    EXPECT_LT(Contrast(picture, soft), 0.85 * Contrast(plain, soft)) << offset;

    // Column x, row 40 of the part is column 151 + x, row 100 of the whole. The range compared,
    // 155 to 246, reaches from beside the left pattern into the right one and leaves out four
    // columns at each edge.
    const HostPicture part = photo.Develop({.rect = {151, 60, 100, 80}});
    for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastPreviewForPrint}) {
      const HostPicture first = photo.Develop({.sequence = sequence, .level = kZelProcessLV_1st});
      // The second stage gets the picture of the first; the sharpening must survive the split into
      // two requests, within 5 percent of the full develop.
      const HostPicture preview = photo.Develop({.sequence = sequence, .level = kZelProcessLV_2nd}, first);
      EXPECT_NEAR(Contrast(preview, sharp) / Contrast(picture, sharp), 1, 0.05) << sequence;
    }
    for (uint32_t x = 4; x < 96; ++x) ASSERT_NEAR(part.At(x, 40, 1), picture.At(151 + x, 100, 1), 64) << x;
  }
  ASSERT_EQ(ZelSetDevelopQuality(photo.info, 1), kZelError_None);
  EXPECT_EQ(photo.Develop().error, kZelError_None);
  ASSERT_EQ(ZelSetDevelopQuality(photo.info, 2), kZelError_None);
}

TEST_F(Photodiodes, WhatIsMissingIsRefusedOnEveryRoadOfTheFullView) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3");
  constexpr tagZelSize kHalf{DualPhoto::kWidth / 2, DualPhoto::kHeight / 2};
  for (const ZelPropertyID id :
       {kZelPropertyDualPhotodiodeLevel, kZelPropertyDualPhotodiodeLevelRegion, kZelPropertyDualPhotodiodeRegion}) {
    // On alone: the state goes back to 0 at the end of the round, so each refusal belongs to this
    // one property.
    ASSERT_EQ(ZelSetPropertyState(photo, id, 1), kZelError_None);
    for (const uint32_t quality : {1u, 2u}) {
      ASSERT_EQ(ZelSetDevelopQuality(photo.info, quality), kZelError_None);
      EXPECT_EQ(photo.Develop().error, kZelError_NotSupported);
      EXPECT_EQ(photo.Develop({.size = kHalf}).error, kZelError_NotSupported);
      for (const auto sequence : {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_FastHalfPreview,
                                  kZelProcessSequenceType_CopyStamp, kZelProcessSequenceType_PartAdjustment,
                                  kZelProcessSequenceType_ExpComposite})
        EXPECT_EQ(photo.Develop({.sequence = sequence, .level = kZelProcessLV_1st}).error, kZelError_NotSupported)
            << sequence;
    }
    EXPECT_EQ(photo.Develop({.source = kZelImageSrc_Thumbnail}).error, kZelError_None);
    ASSERT_EQ(ZelSetPropertyState(photo, id, 0), kZelError_None);
  }
  EXPECT_EQ(photo.Develop().error, kZelError_None);
}

TEST_F(Photodiodes, TheMapsLieOverThePictureWhereTheSensorHasABorder) {
  const HostPhoto whole(DualPhoto::File(), "photo.or3"), bordered(DualPhoto::File(60), "photo.or3");
  Sharpen(whole, 3);
  Sharpen(bordered, 3);
  const HostPicture expected = whole.Develop(), picture = bordered.Develop();
  // Column x of the bordered photo shows column 60 + x of the whole one. Maps laid without that
  // offset would sharpen 60 columns off, which the comparison over columns 70 to 359 is there to
  // catch.
  for (uint32_t x = 10; x < 300; ++x) ASSERT_NEAR(picture.At(x, 100, 1), expected.At(60 + x, 100, 1), 64) << x;
}

// The composite of one photo is the photo.
TEST_F(Photodiodes, LieOverTurnedDoubleExposuresToo) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3");
  for (const auto& [orientation, fine] : {std::pair{0u, 0.0}, {90u, 0.0}, {180u, 0.0}, {270u, 0.0}, {0u, 5.0}}) {
    ASSERT_EQ(Set(photo, kZelPropertyOrientation, orientation), kZelError_None);
    ASSERT_EQ(Set(photo, kZelPropertyFineRotation, fine), kZelError_None);
    // The round before left the sharpening on; without this the plain picture would be sharpened
    // too.
    ASSERT_EQ(ZelSetPropertyState(photo, kZelPropertyDualPhotodiodeSharpening, 0), kZelError_None);
    const HostPicture plain = photo.Develop();
    Sharpen(photo, DualPhoto::kLeftShift);
    const HostPicture alone = photo.Develop();
    for (const auto sequence : {kZelProcessSequenceType_ExpComposite, kZelProcessSequenceType_HDRComposite}) {
      const HostPicture first = photo.Develop({.sequence = sequence, .level = kZelProcessLV_1st});
      const HostPicture composite = photo.Develop({.sequence = sequence, .level = kZelProcessLV_2nd}, first);
      ASSERT_EQ(composite.error, kZelError_None);
      // `changed` is the size of the sharpening's own effect, and the composite must miss by less
      // than a tenth of it. If the sharpening did nothing, `changed` would be 0 and the strict
      // comparison would fail too.
      double off = 0, changed = 0;  // away from the edges, where a straightened picture is empty
      for (uint32_t y = 60; y < alone.height() - 60; ++y)
        for (uint32_t x = 60; x < alone.width() - 60; ++x) {
          off += std::abs(composite.At(x, y, 1) - alone.At(x, y, 1));
          changed += std::abs(plain.At(x, y, 1) - alone.At(x, y, 1));
        }
      EXPECT_LT(off, 0.1 * changed) << "turned by " << orientation + fine << ", sequence " << sequence;
    }
  }
}

TEST_F(Photodiodes, AChangedSettingDoesNotReadTheFileAgain) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3"), fresh(DualPhoto::File(), "photo.or3");
  Sharpen(photo, 3);
  ASSERT_EQ(photo.Develop().error, kZelError_None);
  // The emptied file makes a second read show: the develop at -1 has to work from what the first
  // one kept, and match a photo that never had another offset.
  photo.folder.Write("photo.or3", "");
  Sharpen(photo, -1);
  Sharpen(fresh, -1);
  EXPECT_TRUE(photo.Develop().SameAs(fresh.Develop()));
}

TEST_F(Photodiodes, HostsMayRunTheStagesOneByOne) {
  const HostPhoto photo(DualPhoto::File(), "photo.or3");
  Sharpen(photo, 3);
  const auto stage = [&](kZelProcessLV level, const std::vector<HostPicture>& inputs) {
    return photo.DevelopArray({.sequence = kPhotodiodes, .level = level}, inputs);
  };
  const HostPicture decoded = photo.Decode();
  std::vector<HostPicture> measured = stage(kZelProcessLV_1st, {decoded}).pictures;
  // The measured pictures alone are not enough for the second stage; it also needs the decoded
  // picture, which is added next.
  EXPECT_EQ(stage(kZelProcessLV_2nd, measured).error, kZelError_DataMissing);
  measured.push_back(decoded);
  EXPECT_EQ(stage(kZelProcessLV_All, measured).error, kZelError_NullPointer);
  const HostPictures aimed = stage(kZelProcessLV_2nd, measured);
  ASSERT_EQ(KindsOf(aimed), (std::vector<uint32_t>{4, 5, 6}));

  const HostPicture expected = photo.Develop();
  Sharpen(photo, -3);  // the record of the maps counts
  // `aimed` was made at offset 3, so both ways must give that picture although the photo now says
  // -3.
  for (const HostPictures& made : {stage(kZelProcessLV_All, aimed.pictures), photo.DevelopArray({}, aimed.pictures)}) {
    ASSERT_EQ(made.pictures.size(), 1u);
    EXPECT_TRUE(made.pictures[0].SameAs(expected));
  }

  Or3Options smaller;
  smaller.secondMosaic.resize(smaller.shot.width * smaller.shot.height);
  const HostPicture foreign = HostPhoto(Or3Photo(smaller), "photo.or3").Decode();
  // A picture decoded from another photo is refused, both for measuring and beside maps that were
  // measured here.
  EXPECT_EQ(stage(kZelProcessLV_1st, {foreign}).error, kZelError_NullPointer);
  EXPECT_EQ(stage(kZelProcessLV_2nd, {foreign, measured[2], measured[3]}).error, kZelError_NullPointer);
  // An ordinary array request makes up for an empty list, but this stage does not: the host must
  // bring the picture.
  EXPECT_EQ(stage(kZelProcessLV_1st, {}).error, kZelError_DataMissing);
}
