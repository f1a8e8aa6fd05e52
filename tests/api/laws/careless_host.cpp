/*
 * Plays a host that calls the library with arguments that are mostly plausible and now and then
 * absurd, to see that it survives them. A host picks three families of calls from its seed and
 * then makes one call after another from these. Arguments come from small generators, go through
 * Call, which can log them, and a picture that a call makes lands on a shelf, from where later
 * calls take it again. The answers are mostly ignored, since an error code is as good as success
 * here. The state that builds up in the photo, the recipe and the lists is what takes later calls
 * further.
 */
#include "tests/api/laws/careless_host.h"

#include <array>
#include <cstring>
#include <functional>
#include <iostream>
#include <limits>
#include <random>
#include <tuple>
#include <utility>
#include <vector>

#include "core/property_types.h"
#include "tests/api/laws/settings.h"
#include "tests/api/started_library.h"

namespace zel::test::laws {
namespace {

using Real = std::numeric_limits<double>;
// Values at the limits of 8, 16 and 32 bits and just beyond them, used both as arguments and as
// numbers inside properties.
constexpr int32_t kOddWholes[] = {0, 1, -1, 2, 7, 100, 255, 256, -32768, 65535, 65536, 1 << 30, INT32_MAX, INT32_MIN};
constexpr double kOddReals[] = {0,
                                1,
                                -1,
                                0.01,
                                45,
                                -90,
                                360,
                                1e3,
                                -1e3,
                                1e6,
                                1e-300,
                                1e300,
                                -1e300,
                                Real::infinity(),
                                -Real::infinity(),
                                Real::quiet_NaN()};

// The structures have no stream operator and need branches of their own. With if constexpr just
// the matching branch is compiled, so any other argument type has to be streamable.
template <class T>
void Print(const T& value) {
  if constexpr (std::is_same_v<T, tagZelRect> || std::is_same_v<T, tagZelFRect>)
    std::cerr << " {" << value.x << ',' << value.y << ',' << value.width << ',' << value.height << '}';
  else if constexpr (std::is_same_v<T, tagZelPoint> || std::is_same_v<T, tagZelFPoint>)
    std::cerr << " {" << value.x << ',' << value.y << '}';
  else if constexpr (std::is_same_v<T, tagZelSize>)
    std::cerr << " {" << value.width << ',' << value.height << '}';
  else
    std::cerr << ' ' << value;
}

// The last few objects of one kind.
class Shelf {
 public:
  Shelf() = default;
  // A copy would release the same references a second time.
  Shelf(const Shelf&) = delete;
  ~Shelf() {
    for (const ZelHandle object : objects_) ZelRelease(object);
  }
  // Takes over the caller's reference. Null is ignored, so the result of a failed call can be
  // passed on unchecked. The fifth object pushes out and releases the oldest, which bounds the
  // memory of a long run.
  void Add(ZelHandle object) {
    if (!object) return;
    objects_.push_back(object);
    if (objects_.size() <= 4) return;
    ZelRelease(objects_.front());
    objects_.erase(objects_.begin());
  }
  // Lends the object without a reference of its own: it stays valid until Add pushes it out. Any
  // number will do as an index, and an empty shelf gives null.
  ZelHandle Take(uint32_t any) const { return objects_.empty() ? nullptr : objects_[any % objects_.size()]; }

 private:
  std::vector<ZelHandle> objects_;
};

// The name is kept as text for the log. DO wraps the call in a lambda, so its arguments are made
// when the call is chosen and not before; the calls that are passed over use up no random numbers.
#define CALL(function, ...) Call(#function, function, {__VA_ARGS__})
#define DO(function, ...) [&] { return CALL(function, __VA_ARGS__); }

class CarelessHost {
 public:
  CarelessHost(ZelHandle photo, ZelHandle otherPhoto, uint32_t seed, bool aloud)
      : photo_(photo), otherPhoto_(otherPhoto), random_(seed), aloud_(aloud) {
    EXPECT_EQ(ZelCreateRecipe(&recipe_), kZelError_None);
    EXPECT_EQ(ZelCreateProcessImageInfo(&info_), kZelError_None);
    EXPECT_EQ(ZelCreateImageArray(&list_), kZelError_None);
    EXPECT_EQ(ZelCreateFRectArray(&rects_), kZelError_None);
    EXPECT_EQ(ZelCreateHDRServer(&hdr_), kZelError_None);
    // Puts a first picture on the shelf, so that the list and the calls that need an image have
    // something to start with.
    Develop();
    OneOf({DO(ZelAddImageArrayItem, list_, images_.Take(0))});
    // A few kinds of call for each host, so that it gets deep into them.
    constexpr Family kFamilies[] = {&CarelessHost::MoveASlider,    &CarelessHost::WriteAnOddValue,
                                    &CarelessHost::AskForPictures, &CarelessHost::HandleRecipes,
                                    &CarelessHost::HandlePictures, &CarelessHost::AskAboutThePhoto,
                                    &CarelessHost::Retouch,        &CarelessHost::Combine};
    // The same family may be drawn more than once.
    for (Family& family : families_) family = From(kFamilies);
  }

  // Now and then a regular picture is developed, so that the shelf does not fill up with the odd
  // results of other calls alone.
  void MakeACall() { OneIn(12) ? Develop() : (this->*From(families_))(); }

 private:
  using Family = void (CarelessHost::*)();

  // ---- Arguments: mostly such that a call gets beyond its first checks

  uint32_t Below(size_t count) { return static_cast<uint32_t>(random_() % count); }
  bool OneIn(uint32_t count) { return Below(count) == 0; }
  template <class List>
  auto From(const List& list) -> decltype(*std::data(list)) {
    // Returns a reference into the list. Where the list is a temporary, the element has to be used
    // or copied within the same expression.
    return std::data(list)[Below(std::size(list))];
  }
  // One in twelve is an odd value, the others lie from 0 to usual - 1.
  int32_t Whole(uint32_t usual) { return OneIn(12) ? From(kOddWholes) : static_cast<int32_t>(Below(usual)); }
  // Negative odd values become huge ones: -1 turns into 4294967295.
  uint32_t Count(uint32_t usual) { return static_cast<uint32_t>(Whole(usual)); }
  template <class Code>
  Code CodeBelow(uint32_t usual) {
    // The result may be a code that the enumeration does not name.
    return static_cast<Code>(Count(usual));
  }
  // Goes in quarters, so that fractions occur: for 330 the usual values run from 0 to 329.75.
  double Number(uint32_t usual) { return OneIn(8) ? From(kOddReals) : Below(usual * 4) / 4.0; }
  tagZelPoint Point() { return {Whole(330), Whole(250)}; }
  tagZelFPoint FPoint() { return {Number(330), Number(250)}; }
  tagZelRect Rect() { return OneIn(3) ? tagZelRect{} : tagZelRect{Whole(160), Whole(120), Whole(200), Whole(150)}; }
  tagZelRect RectIn(ZelHandle image) {
    ZelImageInfo info{};
    // Besides the one in five that is arbitrary by intent, an unreadable or empty image ends here
    // too, because Below(0) would divide by zero.
    if (OneIn(5) || ZelGetImageInfo(image, &info) != kZelError_None || !info.width || !info.height) return Rect();
    // The corner lies inside the image and the sides end at its edges at the latest: in a width of
    // 80, x = 79 leaves Below(1), which is 0, and so a width of 1.
    const uint32_t x = Below(info.width), y = Below(info.height);
    return {static_cast<int32_t>(x), static_cast<int32_t>(y), 1 + static_cast<int32_t>(Below(info.width - x)),
            1 + static_cast<int32_t>(Below(info.height - y))};
  }
  tagZelFRect FRect() { return {Number(160), Number(120), Number(200), Number(150)}; }
  // Small, or beyond any memory: what lies between only takes time.
  tagZelSize Size() {
    if (OneIn(20)) return {From(std::array{1u << 30, ~0u}), From(std::array{1u << 30, ~0u})};
    // A third are empty. Otherwise each side is for itself tiny in one case of four, where it may
    // also be 0.
    return OneIn(3) ? tagZelSize{} : tagZelSize{Below(OneIn(4) ? 4 : 400), Below(OneIn(4) ? 4 : 300)};
  }
  ZelHandle Mostly(ZelHandle object) {
    if (!OneIn(30)) return object;
    // One in thirty is swapped for null or for an object that may be of quite another kind.
    return From(std::array<ZelHandle, 8>{nullptr, photo_, recipe_, info_, list_, rects_, hdr_, images_.Take(0)});
  }
  ZelHandle Photo() { return Mostly(OneIn(8) ? otherPhoto_ : photo_); }
  // 12 can be divided by 1, 2, 3 and 4, so each picture is equally likely however many the shelf
  // holds.
  ZelHandle Image() { return Mostly(images_.Take(Below(12))); }
  ZelHandle Recipe() { return Mostly(recipe_); }
  ZelHandle Info() { return OneIn(2) ? nullptr : Mostly(info_); }
  // Half of the ids belong to known settings, the others come from the table of all property
  // types.
  ZelPropertyID Id() { return OneIn(2) ? From(Settings()).id : From(kPropertyTypes).id; }

  // Braces fix the order in which the arguments are made, and with it what a seed does.
  template <class... Parameters>
  ZelError Call(const char* name, ZelError (*function)(Parameters...),
                const std::type_identity_t<std::tuple<Parameters...>>& arguments) {
    // Printed before the call, so that the log still names the call and its arguments if it does
    // not return.
    if (aloud_) std::cerr << name, std::apply([](const auto&... each) { (Print(each), ...); }, arguments);
    const ZelError answer = std::apply(function, arguments);
    if (aloud_) std::cerr << " = " << answer << (made_ ? ", made " : " ") << made_ << '\n';
    // The shelf takes over what was made. Emptying made_ makes the next call start with null and
    // keeps a picture from being shelved twice.
    images_.Add(std::exchange(made_, nullptr));
    return answer;
  }
  // Runs one of the calls and drops its answer.
  void OneOf(std::initializer_list<std::function<ZelError()>> calls) { std::ignore = From(calls)(); }

  // ---- Calls

  void MoveASlider();
  void WriteAnOddValue();

  void Develop() {
    OneOf({DO(ZelProcessImageEx, photo_, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {},
              OneIn(4) ? tagZelSize{80, 60} : tagZelSize{}, nullptr, &made_)});
  }

  void AskForPictures() {
    // Drawn before the choice, so these two use up random numbers whichever call is taken.
    const auto sequence = CodeBelow<kZelProcessSequenceType>(18);
    const auto level = CodeBelow<kZelProcessLV>(4);
    // Receives an array and not an image, so it is kept off the shelf and released at the end of
    // the function.
    Handle results;
    OneOf({
        DO(ZelProcessImageEx, Photo(), OneIn(2) ? 0 : Whole(4), sequence, level, Rect(), Size(), Info(), &made_),
        DO(ZelProcessImageEx, Photo(), 0, sequence, kZelProcessLV_1st, {}, {}, Info(), &made_),
        DO(ZelProcessImageWithImageEx, Photo(), Image(), sequence, level, Rect(), Size(), Info(), &made_),
        DO(ZelProcessImageWithImageEx, Photo(), Image(), sequence, kZelProcessLV_2nd, {}, {}, Info(), &made_),
        DO(ZelProcessImageArrayWithImageArrayEx, Photo(), Mostly(list_), sequence, level, Rect(), Size(), Info(),
           &results),
        DO(ZelSetupProcessParameter, Photo(), Id(), Image(), Image(), Info()),
        [&] {
          // The setters share one signature, so one of them can be drawn from an array. Their
          // number then counts in the calls that use info_.
          return From(std::array{ZelSetDevelopQuality, ZelSetPreviewRatio, ZelSetImageMemoryMode,
                                 ZelSetImageReductionMode, ZelSetHDRQuality, ZelSetCloudImageMode})(info_, Count(5));
        },
        DO(ZelReleaseCache, Photo(), Count(4)),
        DO(ZelSetMemoryCacheLevel, Photo(), Count(4)),
    });
  }

  void HandleRecipes() {
    OneOf({
        DO(ZelGetFullRecipe, Photo(), Recipe()),
        DO(ZelGetMemoryRecipeWithSetup, Photo(), Recipe()),
        DO(ZelGetDefaultRecipe, Photo(), Recipe()),
        DO(ZelGetFileRecipe, Photo(), Recipe()),
        DO(ZelPasteRecipe, Recipe(), Photo()),
        DO(ZelPasteRecipe, Recipe(), otherPhoto_),
        DO(ZelSetRecipe, Recipe(), OneIn(2) ? info_ : Photo()),
        DO(ZelReplaceRecipe, Recipe(), Photo()),
        DO(ZelRemoveProperty, Recipe(), Id()),
        DO(ZelSetPropertyState, Photo(), Id(), Count(3)),
        DO(ZelRevertRecipeItemToCaptured, Photo(), Id()),
        DO(ZelRevertRecipeItemOfSizeToCaptured, Photo()),
        DO(ZelRevertRecipeToCaptured, Photo()),
        DO(ZelRevertRecipeToLastSaved, Photo()),
        DO(ZelCommitRecipe, Photo()),
        DO(ZelCopyCacheData, otherPhoto_, Photo()),
    });
  }

  void HandlePictures() {
    // Kept in a variable because RectIn has to measure the same picture that the call gets.
    const ZelHandle image = Image();
    const ZelWarningColor colour{8 * Count(3), Count(256), Count(256), Count(256)};
    Handle stream;
    // Created before the choice and held until the chosen call is over.
    ASSERT_EQ(ZelCreateMemoryStream(0, &stream), kZelError_None);
    OneOf({
        DO(ZelCreateNullImage, &made_),
        DO(ZelCreateDummyImage, Size(), &made_),
        DO(ZelCreateEmptyImage, Image(), Size(), &made_),
        DO(ZelPartialImage, image, RectIn(image), &made_),
        DO(ZelResizeImage, Image(), Size(), Count(8), &made_),
        DO(ZelPartialImageWithResizeEx, image, RectIn(image), Size(), Count(8), &made_),
        DO(ZelResizeHalfImage, Image(), Count(8), &made_),
        DO(ZelRotateImage, Image(), Count(4), Number(45), 0, nullptr, &made_),
        DO(ZelCopyImage, Image(), 8 * Count(3), &made_),
        DO(ZelConvertImagePixelOrder, Image(), CodeBelow<ZelPixelOrder>(3), Count(5)),
        DO(ZelSetImageValidRect, image, RectIn(image)),
        DO(ZelSetProcessedProcType, Image(), Count(18)),
        DO(ZelConvertImageColorSpace, Image(), CodeBelow<ZelColorSpace>(6)),
        DO(ZelConvertImageHDRProcessMode, Image(), Count(3)),
        DO(ZelApplyWarningColorToImage, Image(), 1, 8 * Count(3), Count(256), &colour, 1, 8 * Count(3), Count(256),
           &colour),
        DO(ZelMergeImage, image, RectIn(image), Image(), Point()),
        DO(ZelOutputImageToStream, Image(), CodeBelow<ZelImageType>(14), Below(6000), stream),
        DO(ZelSerialize, Image(), stream),
        DO(ZelAddImageArrayItem, Mostly(list_), Image()),
        DO(ZelClearArray, Mostly(list_)),
    });
  }

  void AskAboutThePhoto() {
    const ZelClickedColor colour{8 * Count(3), Count(256), Count(256), Count(256)};
    tagZelFPoint place = {};
    tagZelFRect area = {};
    tagZelPoint point = Point();
    tagZelRect rect = Rect();
    uint32_t flag = 0;
    // The histogram call is given just a pointer and cannot know the length. 256 places for each
    // of three channels are enough for the largest count, as Below(257) ends at 256; an odd value
    // from Whole would let it write past the end.
    std::vector<double> bins(3 * 256);
    OneOf({
        DO(ZelConvertAtCapturePointToRecipePoint, Photo(), FPoint(), &place),
        DO(ZelConvertRecipePointToAtCapturePoint, Photo(), FPoint(), &place),
        DO(ZelConvertRecipeRectToAtCaptureRect, Photo(), FRect(), &area),
        DO(ZelGetProcessRectArrayForDisplayRect, Photo(), FRect(), Mostly(rects_)),
        DO(ZelGetClickWhiteBalanceRecipe, Photo(), Point(), Count(3), Image(), Recipe()),
        DO(ZelGetClickRGBGammaRecipe, Photo(), 0, &colour, Recipe()),
        DO(ZelCreateRawHistogramImage, Photo(), Image(), &made_),
        DO(ZelCalculateRawHistogram, Photo(), 0, Image(), static_cast<int32_t>(Below(257)), bins.data()),
        DO(ZelCropRotateCheckPosition, Photo(), Point(), &flag),
        DO(ZelCropRotateAdjustPosition, Photo(), 0, &point),
        DO(ZelCropRotateAdjustXY, Photo(), {}, &rect),
        DO(ZelCropRotateAdjustWH, Photo(), {}, &rect),
        DO(ZelCanUseEmbeddedJpegForPreview, Photo(), &flag),
        DO(ZelIsRecipeModifiedEx, Photo(), Count(3), &flag),
    });
  }

  void Retouch() {
    // Most of the calls below need the mode to be on, so while it is off, three times in four it
    // is started instead. The remaining time they are tried without it.
    if (uint32_t on = 0; ZelIsCopyStampMode(photo_, &on) == kZelError_None && !on && !OneIn(4))
      return OneOf({DO(ZelStartCopyStampProcessEx, photo_, Count(3))});
    OneOf({
        DO(ZelEndCopyStampProcess, Photo()),
        DO(ZelResetCopyStampProcess, Photo()),
        DO(ZelSetCopyStampMaskEx, Photo(), Count(3), Count(60), Count(101)),
        DO(ZelApplyCopyStamp, Photo(), Image(), Point(), Point()),
        DO(ZelApplyLineCopyStamp, Photo(), Image(), Point(), Point()),
        DO(ZelApplyCopyStampWith2Image, Photo(), Image(), Image(), Point(), Point()),
        DO(ZelApplyDustReduction, Photo(), Image(), Count(3), Point()),
        DO(ZelApplyDustDeleteData, Photo(), Image()),
        DO(ZelApplyPartStamp, Photo(), Mostly(list_), &made_, Rect(), Point()),
        DO(ZelApplyLinePartStamp, Photo(), Mostly(list_), &made_, Rect(), Point()),
        DO(ZelSelectPartAdjustmentGroup, Photo(), Count(7)),
        DO(ZelCommitCopyStamp, Photo()),
        DO(ZelUndoCopyStamp, Photo(), Image()),
        DO(ZelRedoCopyStamp, Photo(), Image()),
        DO(ZelRevertCopyStamp, Photo(), Image()),
        DO(ZelApplyAllCopyStamp, Photo(), Image()),
    });
  }

  void Combine() {
    const ZelHandle image = Image();
    ZelHDRToneParameter tone = {};
    // Usually 0 to 100, the range of the settings. Odd values are cut to 16 bits, so -1 becomes
    // 65535.
    for (uint16_t& value : tone.values) value = static_cast<uint16_t>(Count(101));
    uint32_t flag = 0;
    OneOf({
        DO(ZelExpComposite, image, Image(), RectIn(image), Point(), Below(4) / 3, Count(5), Number(100), nullptr,
           nullptr, &made_),
        DO(ZelSetHDRImageServer, Mostly(hdr_), Photo(), &flag),
        DO(ZelCreateHDRImage, Mostly(hdr_), Count(2), nullptr, nullptr, &flag),
        DO(ZelHDRApplyToneMapping, Mostly(hdr_), &tone, Count(2), Rect(), Size(), &made_),
    });
  }

  const ZelHandle photo_, otherPhoto_;
  // The standard fixes the numbers that mt19937 gives for a seed, and Below takes a plain
  // remainder instead of a library's distribution, so a seed stands for the same numbers
  // everywhere.
  std::mt19937 random_;
  const bool aloud_;
  Handle recipe_, info_, list_, rects_, hdr_;
  std::array<Family, 3> families_;
  Shelf images_;
  // The output of the call that is running; Call moves it to the shelf right afterwards.
  ZelHandle made_ = nullptr;
};

void CarelessHost::MoveASlider() {
  const Setting& setting = From(Settings());
  const Value& value = From(setting.values);
  // Writes one of the values listed for the setting, with the size it has there.
  OneOf({DO(ZelSetPropertyData, photo_, setting.id, 0, static_cast<uint32_t>(value.bytes.size()), value.bytes.data())});
  if (OneIn(2)) OneOf({DO(ZelSetPropertyState, photo_, setting.id, 1)});
}

// Reads a property, spoils a few of its numbers and writes it back.
void CarelessHost::WriteAnOddValue() {
  const ZelHandle object = OneIn(4) ? recipe_ : photo_;
  // Many ids cannot be read from a given object or have a type that is passed over, so a few tries
  // are made before giving up.
  for (int attempt = 0; attempt < 20; ++attempt) {
    const ZelPropertyID id = Id();
    uint32_t type = 0, size = 0;
    if (ZelGetPropertySize(object, id, 0, &type, &size) != kZelError_None || type == kZelValueType_Object || size < 2)
      continue;
    std::vector<std::byte> value(size);
    if (ZelGetPropertyData(object, id, 0, size, value.data()) != kZelError_None) continue;
    const auto spoil = [&](auto number) {
      // Picks a whole slot inside the value: 32 bytes hold four doubles, so place is 0 to 3. A
      // property of 2 bytes is smaller than an int32_t and takes just the first two bytes of the
      // number, so the copy does not leave the buffer.
      const size_t width = std::min<size_t>(sizeof number, size), place = Below(size / width);
      std::memcpy(value.data() + width * place, &number, width);
      if (aloud_) std::cerr << "number " << place << " of " << std::hex << id << std::dec << " is " << number << '\n';
    };
    const bool real = type == kZelValueType_Double || type == kZelValueType_Doubles || type == kZelValueType_FPoint;
    // Values of more than 16 bytes get one to four odd numbers, perhaps twice in the same slot;
    // smaller ones get one.
    for (uint32_t count = size > 16 ? 1 + Below(4) : 1; count > 0; --count)
      real ? spoil(From(kOddReals)) : spoil(From(kOddWholes));
    // If the library refuses the value, another property is tried. One accepted write ends the
    // function.
    if (CALL(ZelSetPropertyData, object, id, 0, size, value.data()) != kZelError_None) continue;
    if (OneIn(2)) OneOf({DO(ZelSetPropertyState, object, id, 1)});
    return;
  }
}

}  // namespace

// The families are drawn once for the whole run, so different seeds explore different mixtures. To
// study a failure, the run can be repeated with the same seed and aloud set, which adds output but
// draws no further random numbers.
void CallCarelessly(ZelHandle photo, ZelHandle otherPhoto, uint32_t seed, uint32_t count, bool aloud) {
  CarelessHost host(photo, otherPhoto, seed, aloud);
  while (count-- > 0) host.MakeACall();
}

}  // namespace zel::test::laws
