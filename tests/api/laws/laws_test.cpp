// What holds for every photo, whatever its settings and whatever a host did before. Each law is tried with random
// settings and calls; a break prints its seed (dice.h) and the calls that led to it.
#include <atomic>
#include <functional>
#include <numbers>
#include <thread>

#include "property/setting_rules.h"
#include "tests/api/laws/careless_host.h"
#include "tests/api/laws/dice.h"
#include "tests/api/laws/host.h"
#include "tests/api/laws/truth.h"
#include "tests/api/retouching/retouched_photo.h"

namespace zel::test::laws {
namespace {

using Road = Request::Road;

// All tolerances in codes of 255. A part is compared with the whole pixel for pixel at full size; at smaller sizes it
// may lie beside the whole by a pixel.
constexpr double kSamePixel = 2;
constexpr double kNearPixel = 20;       // against the range of the whole's pixels around the place
constexpr double kNearOnAverage = 0.9;  // against the place itself, times one more than the divisor of the size
constexpr double kFiltered = 4;         // both times this, for the settings that Law::ExactPart leaves out
constexpr double kVisible = 0.5;        // what a strong setting must move a pixel by

// The parameter is an index into Photos(), so each law runs once for each photo and a new photo is
// covered without a new test.
class Laws : public Started, public testing::WithParamInterface<size_t> {
 protected:
  void SetUp() override {
    Started::SetUp();
    constexpr std::string_view kBlur = "ZELBLUR 1\n50 5.6 40 42 44 46 48 50 52 54 56 58";
    if (photo().Has(kLens)) {
      ASSERT_EQ(ZelSetCVXLensData(kBlur.data(), kBlur.size()), kZelError_None);
    }
  }
  const Photo& photo() const { return Photos()[GetParam()]; }

  // The index of the photo is the salt. Seed 1 rolls with 1001 for photo 1 and with 1002 for photo
  // 2, so that the photos do not all get the same edits.
  void ForSeeds(uint32_t usual, const std::function<void(Dice&)>& attempt) {
    laws::ForSeeds(usual, static_cast<uint32_t>(GetParam()), attempt);
  }

  // A few settings of those that `allowed` lets through; answers which. The geometry gets dice of its own: most faults
  // hide there.
  std::vector<ZelPropertyID> Edit(Host& host, Dice& dice, const std::function<bool(ZelPropertyID)>& allowed = nullptr) {
    std::vector<ZelPropertyID> written;
    const auto write = [&](const Setting& setting) {
      // A setting that the photo lacks or `allowed` refuses is passed over in silence, so the
      // answer may be shorter than the number of tries, or empty.
      if (!photo().Has(setting.photos) || (allowed && !allowed(setting.id))) return;
      EXPECT_EQ(host.Write(setting, dice.From(setting.values)), kZelError_None) << host.calls();
      written.push_back(setting.id);
      // Needs are written without asking `allowed`, and are listed here so that a caller can still
      // see them. A setting may therefore bring in one that the law would have kept out.
      for (const auto& needed : setting.needs) written.push_back(needed.first);
    };
    for (const Setting& setting : Settings())
      if (IsGeometry(setting.id) && !dice.OneIn(3)) write(setting);
    // None to three more settings. They may hit the geometry or the same setting again; then the
    // later value counts and the id is listed twice.
    for (uint32_t count = dice.Below(4); count > 0; --count) write(dice.SettingOf(photo()));
    return written;
  }
  std::vector<ZelPropertyID> Edit(Host& host, Dice& dice, Law law, const Request& request,
                                  const std::vector<ZelPropertyID>& without = {}) {
    // `without` keeps out what a law sets itself afterwards, or what would spoil its comparison
    // though the law has no exemption for it.
    return Edit(host, dice, [&](ZelPropertyID id) {
      return !IsExempt(law, id, photo(), request) && std::ranges::count(without, id) == 0;
    });
  }

  static bool IsGeometry(ZelPropertyID id) {
    return id == kZelPropertyOrientation || id == kZelPropertyFineRotation || id == kZelPropertyRawSizeCode;
  }
};

// The end of the range is exclusive, which fits the indices. GoogleTest makes test names of the
// photo names, so these must be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(, Laws, testing::Range(size_t{0}, Photos().size()),
                         [](const auto& row) { return Photos()[row.param].name; });

// `shown` is the size of the whole at full size; `filtered`: a setting is exempt from the exact form of the law.
testing::AssertionResult IsPartOf(const Picture& part, const Picture& whole, const Request& request, tagZelSize shown,
                                  bool filtered) {
  if (!part) return testing::AssertionFailure() << "no picture: code " << part.error;
  const double looser = filtered ? kFiltered : 1;
  // With a reach of 0 a sample is held against one pixel only. With 1 it may lie anywhere between
  // the least and the most of the 3 x 3 pixels around it.
  const int32_t reach = request.divisor == 1 && !filtered ? 0 : 1;
  const Truth truth = TruthOf(whole);
  double sum = 0;
  for (int32_t y = 0; y < part.height; ++y)
    for (int32_t x = 0; x < part.width; ++x) {
      // The middle of the pixel as a fraction of the whole. With a part from 80, divisor 2, x = 3
      // and 480 shown, it is (80 + 7) / 480; in a whole of 240 pixels that gives 43.5, thus pixel
      // 43, which is 80 / 2 + 3.
      const double across = (request.part.x + (x + 0.5) * request.divisor) / shown.width,
                   down = (request.part.y + (y + 0.5) * request.divisor) / shown.height;
      const auto wx = static_cast<int32_t>(across * whole.width), wy = static_cast<int32_t>(down * whole.height);

      for (int32_t c = 0; c < 3; ++c) {
        double least = 255, most = 0;
        for (int32_t j = -reach; j <= reach; ++j)
          for (int32_t i = -reach; i <= reach; ++i) {
            least = std::min(least, whole.At(wx + i, wy + j, c));
            most = std::max(most, whole.At(wx + i, wy + j, c));
          }
        const double sample = part.At(x, y, c);
        // The allowance is 2 for the exact form, 20 with neighbours and 80 when filtered. It is
        // added outside the range, so a sample within the range always passes.
        if (std::max(least - sample, sample - most) > (reach == 0 ? kSamePixel : looser * kNearPixel))
          return testing::AssertionFailure() << "channel " << c << " at " << x << ", " << y << " of the part is "
                                             << sample << ", the whole has " << least << " to " << most;
        // Each difference counts for 20 at most, so that a few sharp edges which lie a pixel aside
        // do not decide the average. The single pixels have been judged above.
        sum += std::min(std::abs(sample - truth(across, down, c)), kNearPixel);
      }
    }
  const double mean = sum / static_cast<double>(part.samples.size());
  const double few = std::min(part.width, part.height) < 16 ? 1.5 : 1;  // as kSameArea has it for small pictures
  // At half size the bound is 0.9 * 3 = 2.7, for a filtered picture 10.8, and half as much again
  // when a side has fewer than 16 pixels.
  if (mean > few * looser * kNearOnAverage * (request.divisor + 1))
    return testing::AssertionFailure() << "the part is off by " << mean << " on average";
  return testing::AssertionSuccess();
}

// One of the things that hosts do with a photo.
void DoAnything(Host& host, Dice& dice) {
  const auto call = [&host](const std::string& name, ZelError answer) {
    EXPECT_EQ(host.Note(name, answer), kZelError_None) << host.calls();
  };
  // Rolled before the choice, also for the cases that do not use it. Moving this line would change
  // what a known seed does.
  const Setting& setting = dice.SettingOf(host.photo);
  // Ten of the twenty numbers have a case of their own. The other ten fall to the default, so
  // about half of all steps write a setting.
  switch (dice.Below(20)) {
    case 0:
    case 1:
    case 2: {
      Request request = dice.Whole();
      if (dice.OneIn(2)) request.part = dice.PartOf(host.Size(), request.divisor);
      // Replaces the whole request, its part and divisor too. The answer to the develop is not
      // checked here, since a photo may have no thumbnail.
      if (dice.OneIn(4)) request = {.source = kZelImageSrc_Thumbnail};
      host.Develop(request);
      return;
    }
    case 3:
      return call(std::string("revert ") + setting.name, ZelRevertRecipeItemToCaptured(host.server(), setting.id));
    case 4:
      return dice.OneIn(2) ? call("revert to captured", ZelRevertRecipeToCaptured(host.server()))
                           : call("revert to last saved", ZelRevertRecipeToLastSaved(host.server()));
    case 5:
      call("commit", ZelCommitRecipe(host.server()));
      if (dice.OneIn(2)) host.Reopen();
      return;
    case 6: {
      const uint32_t level = dice.Below(3);
      return dice.OneIn(2) ? call("release cache " + std::to_string(level), ZelReleaseCache(host.server(), level))
                           : call("cache level " + std::to_string(level), ZelSetMemoryCacheLevel(host.server(), level));
    }
    case 7:
      return call("quarter turn", Set(host.server(), kZelPropertyQuarterTurn, dice.Below(2)));
    case 8:
      // No recipe at all is an ordinary request here: both calls have to answer kZelError_None.
      return dice.OneIn(2) ? call("set no recipe", ZelSetRecipe(nullptr, host.server()))
                           : call("replace by no recipe", ZelReplaceRecipe(nullptr, host.server()));
    case 9: {  // there and back
      const bool limited = host.photo.Has(kRaw) && dice.OneIn(2);
      const ZelPropertyID id = limited ? kZelPropertyImageLimitedMode : kZelPropertyDevelopSupported;
      const std::string name = limited ? "limited mode " : "developing ";
      // The limited mode goes to 1 and back to 0, developing to 0 and back to 1. Both steps belong
      // together: without the second, the develops that follow would run in another mode. What the
      // develop in between answers is left open.
      call(name + "switched", Set(host.server(), id, limited ? 1u : 0u));
      if (dice.OneIn(2)) host.Develop();
      return call(name + "as before", Set(host.server(), id, limited ? 0u : 1u));
    }
    default:
      EXPECT_EQ(host.Write(setting, dice.From(setting.values)), kZelError_None) << host.calls();
  }
}

TEST(Settings, EachThatStartsWithAValueIsTriedByTheLaws) {
  for (const SettingRule& rule : kSettingRules) {
    // A rule that starts with a value and has a group other than retouching must have a row in
    // Settings(). A new rule without one fails here, where otherwise the laws would silently pass
    // it by.
    const bool shows = rule.first && rule.group != 0 && rule.group != kZelPropertyGroup_Retouching;
    EXPECT_TRUE(!shows || std::ranges::count(Settings(), rule.id, &Setting::id) != 0) << std::hex << rule.id;
  }
}

// The other laws compare develops with each other; this one ties them to the scene.
TEST_P(Laws, AnUneditedPhotoShowsItsScene) {
  Host host(photo());
  // Before the sharpness is set, because the revert would bring the old one back.
  host.DropRetouching();
  if (photo().Has(kRaw)) {  // the grain at the rim would count twice
    ASSERT_EQ(Set(host.server(), kZelPropertySharpnessStrength, 0.0), kZelError_None);
  }
  const Truth scene = [](double x, double y, int32_t channel) { return Scene(x, y)[static_cast<size_t>(channel)]; };
  EXPECT_TRUE(Shows(host.Develop(), scene, 2)) << host.calls();
  if (!photo().Has(kRawThumbnail)) return;
  // Too few pixels for the waves and the spots.
  const Truth ramps = [&](double x, double y, int32_t channel) {
    // A truth of -1 leaves a place out. Green is left out everywhere, and red and blue between
    // 0.15 and 0.85 in both directions, so that only their rim is compared.
    return channel == 1 || (std::abs(x - 0.5) < 0.35 && std::abs(y - 0.5) < 0.35) ? -1 : scene(x, y, channel);
  };
  for (const uint32_t divisor : {1u, 2u})
    EXPECT_TRUE(Shows(host.Develop({.divisor = divisor, .source = kZelImageSrc_Thumbnail}), ramps)) << host.calls();
}

TEST_P(Laws, HistoryDoesNotMatter) {
  ForSeeds(5, [&](Dice& dice) {
    Host host(photo()), fresh(photo());
    // From 2 to 13 steps, each of which may develop, save, revert or edit. The caches and the
    // recipe then hold traces that the other host cannot have.
    for (uint32_t count = 2 + dice.Below(12); count > 0; --count) DoAnything(host, dice);
    const bool hasThumbnail = photo().Has(kPictureFile) || photo().Has(kRawThumbnail);
    const Request request = dice.OneIn(4) && hasThumbnail ? Request{.source = kZelImageSrc_Thumbnail} : dice.Whole();
    const Picture picture = host.Develop(request);
    // The fresh photo gets the final settings in one pass, in the order of the table. If a develop
    // or an overwritten value of the first host had left something behind, the two pictures would
    // differ.
    fresh.TakeSettingsOf(host);
    ASSERT_TRUE(AreSame(picture, fresh.Develop(request))) << host.calls() << "\nand the fresh photo:" << fresh.calls();

    // So do its settings as recipes: those that are not saved yet on what is saved, and all of them alone.
    const auto isEdited = [](const Host& edited) {
      uint32_t differs = 9;
      EXPECT_EQ(ZelIsRecipeModifiedEx(edited.server(), 0, &differs), kZelError_None);
      return differs;
    };
    Handle unsaved, all;
    ASSERT_EQ(ZelCreateRecipe(&unsaved), kZelError_None);
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    ASSERT_EQ(ZelGetMemoryRecipe(host.server(), unsaved), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(host.server(), all), kZelError_None);
    Photo saved = host.Saved();
    // The file holds the strokes already, and with this trait the constructor of Host would paint
    // them a second time.
    saved.traits &= ~kRetouched;  // it is by now
    Host again(saved), replaced(saved);
    ASSERT_EQ(ZelSetRecipe(unsaved, again.server()), kZelError_None);
    ASSERT_TRUE(AreSame(again.Develop(request), picture)) << host.calls();
    ASSERT_EQ(ZelReplaceRecipe(all, replaced.server()), kZelError_None);
    ASSERT_TRUE(AreSame(replaced.Develop(request), picture)) << host.calls();
    ASSERT_EQ(isEdited(replaced), isEdited(host)) << host.calls();

    // Saving keeps the picture, and the two ways back lead where they say.
    if (dice.OneIn(2)) {
      ASSERT_EQ(host.Note("commit", ZelCommitRecipe(host.server())), kZelError_None) << host.calls();
      if (dice.OneIn(2)) {
        host.Reopen();
      } else {
        // These edits are there to be thrown away: the revert must take back every one of them and
        // leave the picture of the commit.
        Edit(host, dice);
        ASSERT_EQ(host.Note("revert to last saved", ZelRevertRecipeToLastSaved(host.server())), kZelError_None);
      }
      ASSERT_TRUE(AreSame(host.Develop(request), picture)) << host.calls();
    }
    if (dice.OneIn(2)) {
      ASSERT_EQ(host.Note("revert to captured", ZelRevertRecipeToCaptured(host.server())), kZelError_None);
      if (dice.OneIn(2)) {
        ASSERT_EQ(host.Note("commit", ZelCommitRecipe(host.server())), kZelError_None) << host.calls();
        host.Reopen();
      }
      // A retouched photo is painted when it is opened, so the strokes have to go before it can
      // stand for the shot.
      Host shot(photo());
      shot.DropRetouching();
      ASSERT_TRUE(AreSame(host.Develop(request), shot.Develop(request))) << host.calls();
    }
  });
}

// Also of the settings that do not count at that moment.
TEST_P(Laws, ASaveAndAnUndoLoseNothing) {
  ForSeeds(4, [&](Dice& dice) {
    // `plain` gets the same edits as `host` but is never saved or undone, so a difference at the
    // end comes from that step.
    Host plain(photo()), host(photo());
    const bool undoes = dice.OneIn(2);
    const auto edit = [&] {
      // Both hosts start from the same copy of the dice and thus make the same edits. Afterwards
      // `dice` has moved on by one round, so the second call of edit() rolls something new.
      Dice same = dice;
      for (Host* each : {&plain, &host}) {
        dice = same;
        for (int times = 0; times < 3; ++times)
          Edit(*each, dice, [&](ZelPropertyID id) {  // saved strokes are rounded to the pixels of the RAW size
            return id != kZelPropertyRawSizeCode || !photo().Has(kRetouched);
          });
      }
    };
    const auto hide = [&](uint32_t on) {  // the tones of a RAW photo, and the fringes of its lens
      for (const Host* each : {&plain, &host}) {
        // A photo that lacks the setting refuses it, which does not matter here as long as both
        // hosts are treated alike.
        BestEffort(Set(each->server(), kZelPropertyLinearTone, on));
        BestEffort(ZelSetPropertyState(each->server(), kZelPropertyRestorationAmount, on));
      }
    };
    edit();
    // The edits are covered up while the photo is saved or undone and uncovered after it. If only
    // the settings in effect were kept, the others would be missing from the last picture.
    hide(1);
    if (undoes) {
      Handle all;
      ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
      ASSERT_EQ(ZelGetFullRecipe(host.server(), all), kZelError_None);
      // The photo gets back the very recipe it has just given, so nothing may change. What the
      // recipe leaves out would be lost here.
      ASSERT_EQ(host.Note("undo", ZelReplaceRecipe(all, host.server())), kZelError_None);
    } else {
      ASSERT_EQ(host.Note("commit", ZelCommitRecipe(host.server())), kZelError_None);
      host.Reopen();
    }
    hide(0);
    // A second round on top shows whether the kept settings also take further edits as before.
    edit();
    ASSERT_TRUE(AreSame(host.Develop(), plain.Develop())) << host.calls();
  });
}

TEST_P(Laws, APartIsThatPartOfTheWhole) {
  Host unedited(photo());
  for (const Road road : {Road::Normal, Road::Preview}) {  // at one edge, where the dice seldom lead
    Request request{.road = road, .divisor = 2};
    const Picture whole = unedited.Develop(request);
    request.part = {0, 80, 160, 96};
    ASSERT_TRUE(IsPartOf(unedited.Develop(request), whole, request, unedited.Size(), false)) << unedited.calls();
  }
  ForSeeds(6, [&](Dice& dice) {
    Host host(photo());
    Request request = dice.Whole();
    // Edit() runs first, as the argument, and changes the host. One written setting that is exempt
    // from the exact form is enough to loosen the tolerances for all three parts.
    const bool filtered = std::ranges::any_of(Edit(host, dice, Law::Part, request), [&](ZelPropertyID id) {
      return IsExempt(Law::ExactPart, id, photo(), request);
    });
    const Picture whole = host.Develop(request);
    ASSERT_TRUE(whole) << host.calls();
    // Asked after the edits, since a turn or another RAW size changes it and the parts are counted
    // in it.
    const tagZelSize size = host.Size();
    for (int parts = 0; parts < 3; ++parts) {
      request.part = dice.PartOf(size, request.divisor);
      request.firstOfPart = !photo().Has(kRetouched) && dice.OneIn(2);  // stamps copy from elsewhere
      const Picture part = host.Develop(request);
      ASSERT_TRUE(part) << host.calls();
      ASSERT_TRUE(IsPartOf(part, whole, request, size, filtered)) << host.calls();
    }
  });
}

// What looks around a pixel looks around a line too.
TEST_P(Laws, ALineIsThatLineOfTheWhole) {
  Host host(photo());
  for (const ZelPropertyID id : {kZelPropertyShadow, kZelPropertyLuminanceNoiseReduction}) {
    // Both ids must have a row in Settings(), because the result of the search is used without a
    // check.
    const Setting& setting = *std::ranges::find(Settings(), id, &Setting::id);
    if (photo().Has(setting.photos)) {
      ASSERT_EQ(host.Write(setting, setting.values.front()), kZelError_None);
    }
  }
  const Picture whole = host.Develop();
  const tagZelSize size = host.Size();
  for (const tagZelRect& part : {tagZelRect{60, 101, 200, 1}, {91, 0, 2, 200}, {200, 150, 1, 1}}) {
    const Request request{.part = part};
    ASSERT_TRUE(IsPartOf(host.Develop(request), whole, request, size, false)) << host.calls();
    Handle reduced;
    // Rounds up, so that no side becomes 0: 200 gives 40, while 1 and 2 give 1. Of this reduced
    // develop only the code is checked.
    const auto fifth = [](int32_t side) { return static_cast<uint32_t>(side + 4) / 5; };
    ASSERT_EQ(ZelProcessImage(host.server(), kZelImageSrc_FullView, kZelProcessLV_All, part,
                              {fifth(part.width), fifth(part.height)}, &reduced),
              kZelError_None);
  }
}

TEST_P(Laws, APartThatReachesOutsideIsMovedInside) {
  Host host(photo());
  for (const uint32_t turn : {0u, 90u, 180u, 270u}) {
    ASSERT_EQ(Set(host.server(), kZelPropertyOrientation, turn), kZelError_None);
    const tagZelSize size = host.Size();
    // The last places at which 40 x 30 pixels still fit. A part keeps its size and is moved, not
    // cut: x = -9 becomes 0, and right + 9 becomes right.
    const int32_t right = static_cast<int32_t>(size.width) - 40, bottom = static_cast<int32_t>(size.height) - 30;
    for (const auto& [x, y] : {std::pair{-9, 20}, {right + 9, 20}, {20, -9}, {20, bottom + 9}})
      ASSERT_TRUE(AreSame(host.Develop({.part = {x, y, 40, 30}}),
                          host.Develop({.part = {std::clamp(x, 0, right), std::clamp(y, 0, bottom), 40, 30}})))
          << turn << host.calls();
  }
}

TEST_P(Laws, TurningCommutesWithDeveloping) {
  ForSeeds(3, [&](Dice& dice) {
    Host host(photo());
    const Request request = dice.OneIn(3) ? Request{.source = kZelImageSrc_Thumbnail} : dice.Whole();
    // Both angles stay out because the law sets them itself. Otherwise the first picture would not
    // be the upright one.
    Edit(host, dice, Law::Turning, request, {kZelPropertyOrientation, kZelPropertyFineRotation});
    const Picture upright = host.Develop(request);
    if (upright.error == kZelError_NotAnImage && request.source != kZelImageSrc_FullView) return;  // it has none
    ASSERT_TRUE(upright) << host.calls();
    const tagZelSize before = host.Size(request.source);

    const uint32_t orientation = 90 * dice.Below(4);
    // With orientation 0 a fine angle is always rolled, since otherwise nothing would turn; with
    // the others in half of the cases. It runs from -30 to 29.9 in tenths.
    const double fine = orientation == 0 || dice.OneIn(2) ? dice.Below(600) / 10.0 - 30 : 0;
    ASSERT_EQ(host.Note("turn by " + std::to_string(orientation) + " and " + std::to_string(fine),
                        Set(host.server(), kZelPropertyOrientation, orientation)),
              kZelError_None);
    ASSERT_EQ(Set(host.server(), kZelPropertyFineRotation, fine), kZelError_None);
    const Picture turned = host.Develop(request);
    ASSERT_TRUE(turned) << host.calls();
    const tagZelSize after = host.Size(request.source);

    const double angle = (orientation + fine) * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    const Truth turnedByHand = [&, source = TruthOf(upright)](double x, double y, int32_t channel) {
      const double dx = (x - 0.5) * after.width, dy = (y - 0.5) * after.height;
      // Turns the offset from the middle back into the upright picture. At 90 degrees c is 0 and s
      // is 1, so a place 100 to the right of the middle comes from 100 above it: the photo turns
      // clockwise.
      const double px = c * dx + s * dy, py = c * dy - s * dx;
      const double outside = std::max(std::abs(px) - before.width / 2.0, std::abs(py) - before.height / 2.0);
      // Beyond the upright picture the corners must be black. A band of two pixels of the result
      // on either side of its edge is left out: at divisor 2 a place 5 outside must be 0, one 1
      // outside is skipped, and one 5 inside is compared.
      if (fine != 0 && outside > -2.0 * request.divisor) return outside > 2.0 * request.divisor ? 0.0 : -1.0;
      return source(px / before.width + 0.5, py / before.height + 0.5, channel);
    };
    // Quarter turns at full size only move pixels, so almost no difference is allowed. Anything
    // that has to resample gets the usual tolerance.
    ASSERT_TRUE(Shows(turned, turnedByHand, fine == 0 && request.divisor == 1 ? 0.1 : kSameArea)) << host.calls();
  });
}

// Undo, saving, copying and an editor that writes all it has read: none moves a crop, and none lets an empty corner in.
TEST_P(Laws, ACropStaysAsItWasRead) {
  const auto crop = [](Host& host) {
    const auto rect = Get<tagZelRect>(host.server(), kZelPropertyTrimRect);
    return std::tuple(rect.x, rect.y, rect.width, rect.height);
  };
  ForSeeds(6, [&](Dice& dice) {
    Host host(photo());
    if (dice.OneIn(2)) host.Size();  // reads the photo
    // An ASSERT in a lambda leaves only the lambda. The rest of this attempt still runs, and
    // ForSeeds stops before the next seed.
    const auto turn = [&] {
      const bool quarter = dice.OneIn(2);
      const uint32_t value = quarter ? dice.Below(2) : 90 * dice.Below(4);
      ASSERT_EQ(host.Note((quarter ? "quarter turn " : "turn to ") + std::to_string(value),
                          Set(host.server(), quarter ? kZelPropertyQuarterTurn : kZelPropertyOrientation, value)),
                kZelError_None);
    };
    const auto straighten = [&] {
      const double angle = dice.Below(901) / 10.0 - 45;
      ASSERT_EQ(
          host.Note("straighten by " + std::to_string(angle), Set(host.server(), kZelPropertyFineRotation, angle)),
          kZelError_None);
    };
    if (dice.OneIn(2)) turn();
    if (!dice.OneIn(4)) straighten();
    const tagZelRect drawn = dice.PartOf(host.Size(), 1);
    ASSERT_EQ(host.Note(testing::PrintToString(std::array{drawn.x, drawn.y, drawn.width, drawn.height}),
                        Set(host.server(), kZelPropertyTrimRect, drawn)),
              kZelError_None);
    // A turn after the crop has to carry it along. What the photo answers then is the reference,
    // and not the rectangle that was drawn.
    if (dice.OneIn(2)) turn();
    if (dice.OneIn(4)) straighten();

    // From here on only this answer counts: copying, undoing, writing and saving must each give
    // exactly these four numbers again.
    const auto read = crop(host);
    const auto [x, y, width, height] = read;
    Handle all;
    ASSERT_EQ(ZelCreateRecipe(&all), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(host.server(), all), kZelError_None);
    Host fresh(photo());
    ASSERT_EQ(ZelReplaceRecipe(all, fresh.server()), kZelError_None);
    ASSERT_EQ(crop(fresh), read) << "copied" << host.calls();
    // An empty rectangle takes the crop away first, so that the recipe really has something to
    // bring back.
    ASSERT_EQ(Set(host.server(), kZelPropertyTrimRect, tagZelRect{}), kZelError_None);
    ASSERT_EQ(ZelReplaceRecipe(all, host.server()), kZelError_None);
    ASSERT_EQ(crop(host), read) << "undone" << host.calls();
    ASSERT_EQ(Set(host.server(), kZelPropertyTrimRect, tagZelRect{x, y, width, height}), kZelError_None);
    ASSERT_EQ(crop(host), read) << "written again" << host.calls();
    ASSERT_EQ(ZelCommitRecipe(host.server()), kZelError_None);
    host.Reopen();
    ASSERT_EQ(crop(host), read) << "saved" << host.calls();

    const Picture picture = host.Develop({.part = {x, y, width, height}});
    // If straightening let an empty corner into the crop, red and blue there would be 0. The sum
    // of both, out of 510, must be above 25 in all four corners.
    for (const int32_t column : {0, width - 1})
      for (const int32_t row : {0, height - 1})
        ASSERT_GT(picture.At(column, row, 0) + picture.At(column, row, 2), 25) << host.calls();
  });
}

TEST_P(Laws, ReducingCommutesWithDeveloping) {
  ForSeeds(4, [&](Dice& dice) {
    Host host(photo());
    Request request = dice.Whole();
    // The dice give only 1, 2 and 4. With 3 the sides need not divide evenly and the size is
    // rounded down.
    if (dice.OneIn(4)) request.divisor = 3;
    Edit(host, dice, Law::Reducing, request, {kZelPropertyRawSizeCode, kZelPropertyFineRotation});
    // Developed before the RAW size is changed, because this picture is the truth for the smaller
    // one. Both reductions may come together.
    const Picture full = host.Develop();
    if (photo().Has(kRawSizes)) {
      const uint32_t code = 1 + dice.Below(3);
      ASSERT_EQ(host.Note("RawSizeCode = " + std::to_string(code), Set(host.server(), kZelPropertyRawSizeCode, code)),
                kZelError_None);
    }
    const Picture reduced = host.Develop(request);
    ASSERT_TRUE(full && reduced) << host.calls();
    ASSERT_TRUE(Shows(reduced, TruthOf(full))) << host.calls();
  });
}

// Brackets and double exposures develop a photo in two levels of their own, between which the pictures are combined.
TEST_P(Laws, APhotoThatIsCombinedKeepsItsSettings) {
  ForSeeds(2, [&](Dice& dice) {
    Host host(photo());
    // Local adjustments of a RAW photo come in front of its tones there, and the two do not commute.
    const std::vector<ZelPropertyID> written = Edit(host, dice, [&](ZelPropertyID id) {
      return photo().Has(kRaw | kRetouched) ? IsGeometry(id) : !IsExempt(Law::Combining, id, photo(), {});
    });
    const auto sequence =
        dice.From(std::array{kZelProcessSequenceType_ExpComposite, kZelProcessSequenceType_HDRComposite});
    Handle first, second;
    // An empty rectangle and an empty size are passed to both levels, and the second must get the
    // sequence that the first was made with.
    ASSERT_EQ(host.Note("first level of sequence " + std::to_string(sequence),
                        ZelProcessImageEx(host.server(), kZelImageSrc_FullView, sequence, kZelProcessLV_1st, {}, {},
                                          nullptr, &first)),
              kZelError_None)
        << host.calls();
    ASSERT_EQ(ZelProcessImageWithImageEx(host.server(), first, sequence, kZelProcessLV_2nd, {}, {}, nullptr, &second),
              kZelError_None)
        << host.calls();
    const Picture alone = host.Develop(), combined = Picture::Of(second);
    ASSERT_TRUE(alone) << host.calls();
    ASSERT_EQ(combined.colorSpace, alone.colorSpace) << host.calls();
    // The empty corners of a straightened picture pass the curves and the sharpening of the second level, and the
    // blocks of the moire reduction.
    const bool inBlocks = std::ranges::count(written, kZelPropertyColorMoireReduction) != 0;
    // For blocks the steps run from -64 to 64 by 16, which is 81 places around each point;
    // otherwise -3, 0 and 3 give nine.
    const int32_t reach = inBlocks ? 64 : 3, step = inBlocks ? 16 : 3;
    const Truth outsideCorners = [&, truth = TruthOf(alone)](double x, double y, int32_t channel) {
      // A green of 0 is taken for an empty corner, and one such pixel in reach leaves the point
      // out. Near the rim, At() repeats the edge, so the search may run past it.
      for (int32_t dy = -reach; dy <= reach; dy += step)
        for (int32_t dx = -reach; dx <= reach; dx += step)
          if (alone.At(ToInt(x * alone.width) + dx, ToInt(y * alone.height) + dy, 1) == 0) return -1.0;
      return truth(x, y, channel);
    };
    ASSERT_TRUE(Shows(combined, outsideCorners)) << host.calls();
  });
}

// Also those that the photo lacks.
TEST_P(Laws, AnUnreadPhotoTakesSettingsLikeOneThatWasRead) {
  // Collects the code and the bytes for every row of the table. A setting that the photo lacks
  // must be refused with the same code by both hosts.
  const auto answers = [](Host& host) {
    std::vector<std::pair<ZelError, std::vector<uint8_t>>> all;
    for (const Setting& setting : Settings()) {
      std::vector<uint8_t> bytes(setting.values.front().bytes.size());
      const ZelError error =
          ZelGetPropertyData(host.server(), setting.id, 0, static_cast<uint32_t>(bytes.size()), bytes.data());
      all.emplace_back(error, std::move(bytes));
    }
    return all;
  };
  // Files with a saved HDR mode or RAW size are added where the photo has these, so that an unread
  // photo also starts with settings that are not at their defaults.
  std::vector<Photo> photos{photo()};
  for (const auto& [trait, id, value] :
       {std::tuple{kHdrMode, kZelPropertyHDRMode, 1u}, std::tuple{kRawSizes, kZelPropertyRawSizeCode, 3u}}) {
    if (!photo().Has(trait)) continue;
    Host saved(photo());
    ASSERT_EQ(Set(saved.server(), id, value), kZelError_None);
    ASSERT_EQ(ZelCommitRecipe(saved.server()), kZelError_None);
    photos.push_back(saved.Saved());
    photos.back().traits &= ~kRetouched;  // it is by now
  }
  ForSeeds(10, [&](Dice& dice) {
    // Host keeps a reference to its photo, so `photos` must not grow from here on.
    const Photo& opened = dice.From(photos);
    Host unread(opened), read(opened);
    // Asking for the size makes this one read its file, while the other gets its setting first.
    // That order is the whole difference between the two.
    read.Size();
    const Setting& setting = dice.From(Settings());
    const Value& value = dice.From(setting.values);
    // The codes are compared with each other and not with success, since a refusal is right for a
    // setting the photo lacks if both refuse alike.
    ASSERT_EQ(unread.Write(setting, value), read.Write(setting, value)) << unread.calls();
    ASSERT_TRUE(AreSame(unread.Develop(), read.Develop())) << unread.calls();
    ASSERT_EQ(answers(unread), answers(read)) << unread.calls();

    Handle copy;
    ASSERT_EQ(ZelCopyObject(read.server(), &copy), kZelError_None);
    const auto write = [&](ZelHandle server) {
      return ZelSetPropertyData(server, setting.id, 0, static_cast<uint32_t>(value.bytes.size()), value.bytes.data());
    };
    ASSERT_EQ(write(copy), write(read.server())) << "a copy, " << setting.name;
    Handle recipe;  // the photo's own settings bring no others to the copy
    ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
    ASSERT_EQ(ZelGetFullRecipe(read.server(), recipe), kZelError_None);
    ASSERT_EQ(ZelSetRecipe(recipe, copy), kZelError_None);
    // Starts at 1, so that a call which leaves it untouched fails as well.
    uint32_t has = 1;
    ASSERT_EQ(ZelHasPropertyData(copy, kZelPropertyDistortionMode, &has), kZelError_None);
    ASSERT_EQ(has, 0u) << "no lens here takes it";
  });
}

TEST_P(Laws, NoSettingIsSilent) {
  ForSeeds(1, [&](Dice& dice) {
    for (const Setting& setting : Settings()) {
      const Request request = dice.Whole();
      if (!photo().Has(setting.photos) || IsExempt(Law::Silence, setting.id, photo(), request)) continue;
      Host host(photo());
      // The needs are written before the first picture. They change the picture too, and would
      // otherwise hide a setting that does nothing.
      EXPECT_EQ(host.WriteNeeds(setting), kZelError_None) << host.calls();
      const Picture before = host.Develop(request);
      // The first listed value has to be a strong one, because the law tries no other.
      EXPECT_EQ(host.Write(setting, setting.values.front()), kZelError_None) << host.calls();
      const Picture after = host.Develop(request);
      EXPECT_TRUE(before && after) << host.calls();
      // 0.5 * 257 is 128.5, so samples up to 128 apart of 65535 pass as equal. One sample that
      // differs by more is enough to show the setting.
      const auto near = [](int a, int b) { return std::abs(a - b) < kVisible * 257; };
      EXPECT_FALSE(std::ranges::equal(before.samples, after.samples, near)) << host.calls();
    }
  });
}

TEST_P(Laws, WorkersAndStopsLeaveNoTrace) {
  struct Stop {
    uint32_t limit, answer;  // the host's own code, or 0 to stop in the usual way
  };
  // Captures nothing, as it has to become a plain C function pointer. The limit and the answer
  // come through `context`, so `stop` must live until the develop has returned.
  const ZelProgressCallback stopAt = [](uint32_t percent, void* context, uint32_t* stop) -> uint32_t {
    const auto& [limit, answer] = *static_cast<Stop*>(context);
    if (percent < limit) return 0;
    *stop = answer == 0;
    // With answer 0 the flag is set and 0 returned; with 44 or 77 the flag stays 0 and the
    // returned code itself ends the develop.
    return answer;
  };
  ForSeeds(4, [&](Dice& dice) {
    Host host(photo()), calm(photo());
    // A copy of the dice gives the calm host the same edits, and the dice themselves move on with
    // the other one.
    Dice same = dice;
    Edit(calm, same);
    Edit(host, dice);
    const Request request = dice.Whole();
    const Picture expected = calm.Develop(request);

    Handle stopping;
    // Decoding is the first fifth, and 44 what a source answers that does not decode.
    Stop stop{dice.OneIn(2) ? dice.Below(20) : dice.Below(101), dice.From(std::array{0u, 44u, 77u})};
    ASSERT_EQ(ZelCreateProcessImageInfo(&stopping), kZelError_None);
    ASSERT_EQ(host.Note("stop at " + std::to_string(stop.limit), ZelSetProgressCallback(stopping, stopAt, 1, &stop)),
              kZelError_None);
    const Picture stopped = host.Develop(request, stopping);
    const ZelError wanted = stop.answer == 0 ? kZelError_Stopped : static_cast<ZelError>(stop.answer);
    // The limit may be as high as 100, so even a stop at the last report has to count. Only a
    // request that fails without any stop may answer its own code.
    ASSERT_TRUE(stopped.error == wanted || (!expected && stopped.error == expected.error)) << host.calls();

    for (const uint32_t workers : {1u, 2 + dice.Below(15)}) {
      Handle info;
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(host.Note(std::to_string(workers) + " workers", ZelSetDevelopThreadCount(info, workers)),
                kZelError_None);
      // The first round follows directly on the stopped develop, on the same host, so a
      // half-finished result that was kept would show here.
      ASSERT_TRUE(AreSame(host.Develop(request, info), expected)) << host.calls();
      // Without this the next round could be answered from the cache, and the other number of
      // workers would not be tried.
      ASSERT_EQ(host.Note("release cache 0", ZelReleaseCache(host.server(), 0)), kZelError_None);
    }
  });
}

// A host renders on one thread and edits on another. Here the edits come from the callback, at a known moment.
TEST_P(Laws, AChangeDuringADevelopIsForTheNextPicture) {
  struct Change {
    uint32_t at;
    std::function<void()> make;
  };
  const ZelProgressCallback callback = [](uint32_t percent, void* context, uint32_t*) -> uint32_t {
    auto& change = *static_cast<Change*>(context);
    // Takes the change out before it runs it, so later reports, which also pass the limit, do not
    // make it again.
    if (percent >= change.at)
      if (const auto make = std::exchange(change.make, nullptr)) make();
    return 0;
  };
  ForSeeds(4, [&](Dice& dice) {
    Host host(photo()), calm(photo());
    for (uint32_t develops = 0; develops < 3; ++develops) {  // the first one decodes
      // Asks for no size first, as Host::Develop does for a whole picture, so in the first round
      // the develop is what reads the photo.
      const auto develop = [](Host& from, ZelHandle info) {
        Handle image;
        const ZelError error = ZelProcessImageEx(from.server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal,
                                                 kZelProcessLV_All, {}, {}, info, &image);
        return from.Note("develop", error) == kZelError_None ? Picture::Of(image) : Picture{error, 0, 0, 0, {}};
      };
      const bool saves = dice.OneIn(2);
      // Initialisers in braces run from left to right, so `same` is copied after the moment has
      // been rolled. Edit(calm, dice) below starts from the same state and makes the same edits; a
      // roll in between would part the two hosts.
      Change change{dice.OneIn(2) ? 0 : dice.Below(90), [&, same = dice]() mutable {
                      Edit(host, same);
                      if (saves) {
                        EXPECT_EQ(host.Note("commit", ZelCommitRecipe(host.server())), kZelError_None);
                      }
                    }};
      Handle info;
      ASSERT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
      ASSERT_EQ(ZelSetProgressCallback(info, callback, 1, &change), kZelError_None);
      // Made before the calm host gets the change, since the picture that is under way must not
      // show it. The next round and the last comparison must.
      const Picture expected = develop(calm, nullptr);
      ASSERT_TRUE(AreSame(develop(host, info), expected)) << host.calls();
      // An emptied function proves that the callback came and the change was made. Without it the
      // law could hold because nothing happened.
      ASSERT_FALSE(change.make);
      Edit(calm, dice);
    }
    ASSERT_TRUE(AreSame(host.Develop(), calm.Develop())) << host.calls();
  });
}

// The file that one thread reads is the one that another writes.
TEST_P(Laws, ThreadsDevelopAndSaveTheSamePhoto) {
  Host host(photo());
  Handle copy;
  ASSERT_EQ(ZelCopyObject(host.server(), &copy), kZelError_None);
  std::atomic<bool> stop{false};
  const auto develop = [&stop](ZelHandle server, kZelProcessSequenceType sequence, kZelProcessLV level) {
    while (!stop) {
      Handle image;
      EXPECT_EQ(ZelProcessImageEx(server, kZelImageSrc_FullView, sequence, level, {}, {}, nullptr, &image),
                kZelError_None);
      EXPECT_EQ(ZelReleaseCache(server, 0), kZelError_None);  // the next one reads the file again
    }
  };
  // Two threads share one handle with different sequences, and the third works on a copy. All of
  // them read while the loop below saves.
  std::thread threads[] = {
      std::thread(develop, host.server(), kZelProcessSequenceType_Normal, kZelProcessLV_All),
      std::thread(develop, host.server(), kZelProcessSequenceType_FastPreview, kZelProcessLV_1st),
      std::thread(develop, ZelHandle(copy), kZelProcessSequenceType_Normal, kZelProcessLV_All),
  };
  // Saves 0, 1 and 2 of each four write 0, 90 and 180 through the photo, and the fourth writes 270
  // through the copy. The last one is 15, so the file must end with 270.
  for (uint32_t save = 0; save < 16; ++save) {
    const ZelHandle server = save % 4 == 3 ? ZelHandle(copy) : host.server();
    // EXPECT and not ASSERT: leaving the test here would destroy threads that have not been
    // joined, which ends the program.
    EXPECT_EQ(Set(server, kZelPropertyOrientation, save % 4 * 90), kZelError_None);
    EXPECT_EQ(ZelCommitRecipe(server), kZelError_None);
  }
  // Must come before the joins, because the threads run until they see it.
  stop = true;
  for (std::thread& thread : threads) thread.join();
  host.Reopen();
  EXPECT_EQ(Get<uint32_t>(host.server(), kZelPropertyOrientation), 270u);
}

// Every call comes back, and the file is still the photo that it was. ZEL_LAW_SEED=S prints the calls.
// The picture under the brush is the truth, also for dust and for lines whose source lies on them.
TEST_P(Laws, WhateverAHandPaintsDevelopsTurnsAndGoesBack) {
  constexpr int kSmoothed = 40;  // of 65535: the weights of local light are smoothed in rows first, whatever the pose
  ForSeeds(1, [&](Dice& dice) {
    RetouchedPhoto hand(photo().bytes, photo().fileName);
    const auto point = [&](tagZelSize size) {
      return tagZelPoint{static_cast<int32_t>(dice.Below(size.width)), static_cast<int32_t>(dice.Below(size.height))};
    };
    const auto line = [&] {
      std::vector<tagZelPoint> points;
      // The size is asked for each point, since a quarter turn between strokes swaps the sides.
      for (uint32_t count = 1 + dice.Below(4); count > 0; --count) points.push_back(point(hand.Size()));
      return points;
    };
    const auto brush = [&] { return 1 + dice.Below(dice.OneIn(4) ? 150 : 25); };
    const test::Picture plain = hand.Develop();
    ASSERT_EQ(ZelStartCopyStampProcessEx(hand.server, 1), kZelError_None);
    test::Picture shown;
    uint32_t group = 1;
    for (uint32_t stroke = 0; stroke < 6; ++stroke) {
      if (dice.OneIn(3)) group = 1 + dice.Below(5);
      ASSERT_EQ(ZelSelectPartAdjustmentGroup(hand.server, group), kZelError_None);
      // Nothing to undo is no fault here, as an earlier round may have taken the last stroke. The
      // brush below then paints the picture afresh from the plain one.
      if (stroke && dice.OneIn(3)) BestEffort(ZelUndoCopyStamp(hand.server, nullptr));
      shown = hand.Brush({plain}, brush(), dice.Below(101), line());
    }
    ASSERT_EQ(ZelEndCopyStampProcess(hand.server), kZelError_None);

    // Two pictures of the same state: the stamps paint into `picture`, and `start` stays behind as
    // what a revert must give.
    test::Picture start = hand.Develop(), picture = hand.Develop();
    if (!photo().Has(kRetouched)) {  // else the plain picture is none
      EXPECT_EQ(Farthest(shown, start), 0);
    }
    ASSERT_EQ(ZelStartCopyStampProcess(hand.server), kZelError_None);
    for (uint32_t stroke = 0; stroke < 12; ++stroke) {
      const std::vector<tagZelPoint> points = line();
      const tagZelPoint a = points[0], b = dice.OneIn(2) ? points.back() : point(hand.Size());
      ASSERT_EQ(ZelSetCopyStampMask(hand.server, dice.Below(2), brush()), kZelError_None);
      for (const tagZelPoint& p : points) {
        // The source lies a third of the way from a to b, and one pixel more to the right. With a
        // = (10, 10) and b = (40, 10) the target (10, 10) copies from (21, 10), which is on the
        // line itself.
        const tagZelPoint source{p.x + (b.x - a.x) / 3 + 1, p.y + (b.y - a.y) / 3};
        // The first point begins a stamp and the others continue it as a line. A stamp may also be
        // refused for missing data, and the strokes go on after it.
        const ZelError error =
            (&p == points.data() ? ZelApplyCopyStamp : ZelApplyLineCopyStamp)(hand.server, H(picture), source, p);
        ASSERT_TRUE(error == kZelError_None || error == kZelError_DataMissing) << error;
      }
      if (!dice.OneIn(4)) continue;
      const uint32_t clockwise = dice.Below(2);
      ASSERT_EQ(Set(hand.server, kZelPropertyQuarterTurn, clockwise), kZelError_None);
      // Both pictures turn with the photo, as the next points are rolled in the new pose and the
      // comparisons need the same one.
      start = Turned(start, clockwise ? 90 : 270), picture = Turned(picture, clockwise ? 90 : 270);
    }
    // Copied because the revert below changes `picture` in place.
    const test::Picture painted = picture->Duplicate();
    ASSERT_EQ(ZelRevertCopyStamp(hand.server, H(picture)), kZelError_None);
    EXPECT_EQ(Farthest(picture, start), 0);
    // Replays the strokes from the record, also those made before a quarter turn, and must meet
    // what the hand painted to the last bit.
    ASSERT_EQ(ZelApplyAllCopyStamp(hand.server, H(picture)), kZelError_None);
    EXPECT_EQ(Farthest(picture, painted), 0);
    // Ends with the first answer that is not kZelError_None, when no stroke is left to undo.
    while (ZelUndoCopyStamp(hand.server, H(picture)) == kZelError_None) {
    }
    EXPECT_EQ(Farthest(picture, start), 0);
    // Brings the undone strokes back before the session ends, since the saved photo is compared
    // with the painted picture below.
    ASSERT_EQ(ZelApplyAllCopyStamp(hand.server, H(picture)), kZelError_None);
    ASSERT_EQ(ZelEndCopyStampProcess(hand.server), kZelError_None);
    hand.SaveAndReopen();

    const auto orientation = Get<uint32_t>(hand.server, kZelPropertyOrientation);
    // The turns are added to the saved pose, in which `painted` is: 270 and 180 give 90. The turn
    // by 0 comes last and leaves the photo in that pose for the comparisons that follow.
    for (const uint32_t turn : {90, 180, 270, 0}) {
      hand.Turn((orientation + turn) % 360);
      EXPECT_LE(Farthest(hand.Develop(), Turned(painted, turn)), kSmoothed) << turn;
    }
    ASSERT_EQ(ZelStartCopyStampProcess(hand.server), kZelError_None);
    constexpr auto kStamps = kZelProcessSequenceType_CopyStamp;
    // Develops the stamps in two levels, the way an editor goes on with saved strokes. The session
    // has to be started first, and the revert below must then find the strokes of the file.
    picture = hand.GoOn(hand.Develop({}, nullptr, nullptr, kStamps, kZelProcessLV_1st), kStamps, kZelProcessLV_2nd);
    EXPECT_LE(Farthest(picture, painted), kSmoothed);
    ASSERT_EQ(ZelRevertCopyStamp(hand.server, H(picture)), kZelError_None);
    EXPECT_LE(Farthest(picture, start), kSmoothed);
  });
}

TEST_P(Laws, ACarelessHostDoesNoHarm) {
  ForSeeds(2, [&](Dice& dice) {
    Host host(photo()), other(dice.From(Photos()));
    // Reverts before it develops, so the two pictures can be compared whatever settings the calls
    // have saved in between.
    const auto asShot = [&] {
      EXPECT_EQ(ZelRevertRecipeToCaptured(host.server()), kZelError_None);
      return host.Develop();
    };
    const Picture before = asShot();
    // The seed comes from the dice, so the same ZEL_LAW_SEED repeats the same calls. Setting that
    // variable at all is what prints them.
    CallCarelessly(host.server(), other.server(), dice.Below(1 << 30), 80, std::getenv("ZEL_LAW_SEED") != nullptr);
    host.Reopen();
    // The picture is not judged, as the saved settings may be anything. It only has to come back
    // before the revert.
    host.Develop();  // with whatever was saved
    EXPECT_TRUE(AreSame(asShot(), before));
  });
}

}  // namespace
}  // namespace zel::test::laws
