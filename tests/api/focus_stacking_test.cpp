// Focus stacking as a host does it, judged against the formula of the scene.
#include <list>

#include "base/parallel.h"
#include "camera/model_table.h"
#include "hdr/stacking/series.h"
#include "tests/api/opened_photo.h"
#include "tests/support/focus_series.h"
#include "tests/support/lens_shots.h"
#include "tests/support/photo_files.h"
#include "tests/support/raw_photo.h"
#include "tests/support/sample_image.h"

using namespace zel;
using namespace zel::test;

namespace {

using Image = CZelImage::Ref;

// Takes over the reference that came with a handle, so it may be used once for each handle
// received. A null handle gives an empty image, on which the tests of failing calls rely.
Image Taken(ZelHandle handle) { return Image::Adopt(As<CZelImage>(ObjectOf(handle))); }

Image ImageOf(const FocusSeries& series, std::vector<uint16_t> pixels) {
  Handle stream;
  ZelHandle image = nullptr;
  // The stream reads straight from the vector, so the vector has to last until the image is made.
  // A row takes six bytes per pixel, three channels of two bytes: 4800 for a width of 800.
  EXPECT_EQ(ZelCreateMemoryStreamFromPointer(pixels.data(), static_cast<uint32_t>(2 * pixels.size()), &stream), 0);
  EXPECT_EQ(ZelCreateImage(kZelImageType_RGB16, stream, {series.width, series.height}, series.width * 6, &image), 0);
  return Taken(image);
}

// The loop of a host. `calls` counts down the reports; the one at 0 stops.
struct Stack {
  Stack() { EXPECT_EQ(ZelFSinitHandler(handler.get(), nullptr, 0, 0), kZelError_None); }

  // Aligns the shot, finds where it is sharper than the shots before it, and merges those places
  // into the picture. The first shot has no picture yet, so it serves as its own reference and the
  // later steps get null for what came before. After an error some members may already be new: a
  // stop in the last step leaves a new best beside the old picture.
  ZelError Add(const Image& shot, const Image& reference = nullptr) {
    // The counter runs on through all three library calls, so one start value can stop any of
    // them. From -1 it only moves further away from 0, and nothing is stopped.
    const ZelProgressCallback count = [](uint32_t, void* left, uint32_t* stop) {
      return *stop = (*static_cast<int*>(left))-- == 0, 0u;
    };
    ZelHandle out[2] = {};
    const auto handle = [](const Image& image) { return HandleOf(image.get()); };
    // A failed call must leave both outputs null. The array still holds the handles of the step
    // before, so this also checks that the library clears them.
    const auto failed = [&](ZelError error) {
      EXPECT_TRUE(error == kZelError_None || (!out[0] && !out[1]));
      return error != kZelError_None;
    };
    ZelError error = ZelFSImageRegistration(handle(reference ? reference
                                                   : picture ? picture
                                                             : shot),
                                            handle(shot), handler.get(), &out[0], &out[1], count, &calls);
    if (failed(error)) return error;
    adjusted = Taken(out[0]), aligned = Taken(out[1]);
    if (failed(error = ZelFSCreateCompositMask(handler.get(), handle(aligned), &out[0], handle(best), &out[1], count,
                                               &calls)))
      return error;
    const Image mask = Taken(out[0]);
    // The slot is emptied because the last step fills only the first one. Otherwise the old handle
    // would look like an output of a failed call.
    best = Taken(std::exchange(out[1], nullptr));
    if (failed(error = ZelFSImageCombine(handler.get(), handle(mask), handle(picture), handle(aligned), &out[0], count,
                                         &calls)))
      return error;
    picture = Taken(out[0]);
    return kZelError_None;
  }
  // The area comes from the handler, so pictures that are compared pixel by pixel must be cropped
  // with the same one to have equal sizes.
  Image Cropped(const Image& image) const {
    ZelHandle cropped = nullptr;
    EXPECT_EQ(ZelFSCropActiveArea(handler.get(), HandleOf(image.get()), &cropped), kZelError_None);
    return Taken(cropped);
  }

  std::unique_ptr<ZelFSHandler> handler = std::make_unique<ZelFSHandler>();
  Image picture, best, adjusted, aligned;
  int calls = -1;
};

// Peak signal-to-noise ratio over all three channels, for 16-bit samples. If every sample is off
// by about 655, a hundredth of the range, the result is 40; ten times less gives 60. Equal
// pictures give infinity. The second picture must be at least as large as the first.
double Decibels(const CZelImage& a, const CZelImage& b) {
  double squares = 0;
  for (uint32_t c = 0; c < 3; ++c)
    for (int32_t y = 0; y < a.Samples<uint16_t>(c).height(); ++y)
      for (uint32_t x = 0; x < a.width; ++x) {
        // Both samples become int before the subtraction, so a negative difference does not wrap
        // around.
        const double apart = a.Samples<uint16_t>(c)[y][x] - b.Samples<uint16_t>(c)[y][x];
        squares += apart * apart;
      }
  return 10 * std::log10(65535.0 * 65535 * 3 * a.width * a.height / squares);
}

// As the maker note holds them; they name a lens.
std::vector<uint32_t> CameraSettings(bool ofSeries = false, uint32_t lens = 137) {
  std::vector<uint32_t> settings(53);
  // Entry 22 carries the number of the lens, and entry 50 is 1 for a shot that belongs to a
  // series.
  settings[0] = 106, settings[22] = lens, settings[50] = ofSeries;
  return settings;
}

using FocusStacking = Started;

}  // namespace

TEST_F(FocusStacking, GivesTheSharpSceneWithEitherReference) {
  // The first series is aligned with its first shot throughout, the second with the picture merged
  // so far. The second also breathes the other way and has noise.
  for (const auto& [series, againstFirst] :
       {std::pair{FocusSeries{}, true}, {{.shots = 6, .breathing = -0.03, .noise = 1}, false}}) {
    Stack stack;
    const Image first = ImageOf(series, series.Shot(0));
    for (uint32_t i = 0; i < series.shots; ++i)
      ASSERT_EQ(stack.Add(i == 0 ? first : ImageOf(series, series.Shot(i)), againstFirst ? first : nullptr),
                kZelError_None)
          << i;
    const Image sharp = stack.Cropped(ImageOf(series, series.Sharp())), result = stack.Cropped(stack.picture);
    // The first shot alone must be clearly worse than the limit below, or the test would not show
    // that stacking gained anything. From 33 to 45 decibels the error falls to about a quarter.
    EXPECT_LT(Decibels(*stack.Cropped(first), *sharp), 33);
    EXPECT_GT(Decibels(*result, *sharp), 45);
    // The last shot lacks 20 pixels on the left, and where it is larger 1 % on every side.
    EXPECT_NEAR(RecordOf(*stack.handler, 0).left, series.breathing > 0 ? 30 : 6, 2);
  }
}

TEST_F(FocusStacking, ASavedCacheGivesEachShotBackAsItWasAligned) {
  const FocusSeries series;
  Stack stack, later;
  std::vector<Image> shots, aligned;
  for (uint32_t i = 0; i < series.shots; ++i) {
    shots.push_back(ImageOf(series, series.Shot(i)));
    // One shot has its channels interleaved, so the result may not depend on the planar order of
    // the others.
    if (i == 1) Check(shots[i]->ConvertPixelOrder(kZelPixelOrder_Interleaved, 2));
    ASSERT_EQ(stack.Add(shots[i]), kZelError_None);
    aligned.push_back(stack.aligned);
  }
  Handle cache, read, stream;
  ASSERT_EQ(ZelFSAllocCacheObject(&cache), kZelError_None);
  ASSERT_EQ(ZelFSAllocCacheObject(&read), kZelError_None);
  ASSERT_EQ(ZelFSSetCacheObjectParam(cache, stack.handler.get()), kZelError_None);
  // The cache takes 12 bytes and then 616 for each of the three shots, 1860 in all.
  std::vector<uint8_t> saved(12 + 3 * 616);
  ASSERT_EQ(ZelCreateMemoryStreamFromPointer(saved.data(), static_cast<uint32_t>(saved.size()), &stream), 0);
  ASSERT_EQ(ZelSerialize(cache, stream), kZelError_None);

  const Image result = stack.Cropped(stack.picture);
  Image filled, again;
  // The second handler has not seen any of the shots, so whatever it needs to align them must come
  // from the bytes. The remainder by 3 supplies a real shot for an index that is too high, so the
  // index itself is what gets refused.
  const auto retouch = [&](std::vector<uint8_t> bytes, uint32_t index) {
    Handle from;
    EXPECT_EQ(ZelCreateMemoryStreamFromPointer(bytes.data(), static_cast<uint32_t>(bytes.size()), &from), 0);
    if (const ZelError error = ZelDeserialize(from, read); error != kZelError_None) return error;
    EXPECT_EQ(ZelFSSetHandlerParam(later.handler.get(), read), kZelError_None);
    ZelHandle out[2] = {};
    const ZelError error = ZelFSRetouchRegistration(HandleOf(result.get()), HandleOf(shots[index % 3].get()),
                                                    later.handler.get(), &out[0], &out[1], index, nullptr, nullptr);
    filled = Taken(out[0]), again = Taken(out[1]);
    EXPECT_EQ(error == kZelError_None, filled && again);
    return error;
  };
  for (uint32_t i = 0; i < series.shots; ++i) {
    ASSERT_EQ(retouch(saved, i), kZelError_None);
    ExpectSameImage(*again, *stack.Cropped(aligned[i]));
    // A shot that covers the whole area leaves nothing to fill from the result, so both outputs
    // are the same.
    EXPECT_EQ(filled, again);
  }

  // The type of the value decides how many bytes are replaced: four for 500u, eight for -9e8.
  const auto with = [&](size_t at, auto value) {
    auto bytes = saved;
    StoreAs(bytes.data() + at, value);
    return bytes;
  };
  constexpr size_t kSecond = 12 + 616;
  ASSERT_EQ(retouch(with(kSecond + 360, 500u), 1), kZelError_None);  // covers the right half only
  // Left of the covered part the filled picture shows the result, and inside it the shot. The
  // third check makes sure that the two differ at that point, since otherwise the first would
  // prove nothing.
  EXPECT_EQ(SampleAt(*filled, 100, 100), SampleAt(*result, 100, 100));
  EXPECT_EQ(SampleAt(*filled, 800, 100), SampleAt(*again, 800, 100));
  EXPECT_NE(SampleAt(*filled, 100, 100), SampleAt(*again, 100, 100));
  // A shot that lies wholly outside is no error, unlike the values below that are not finite or
  // are too large.
  EXPECT_EQ(retouch(with(kSecond + 24, -9e8), 1), kZelError_None);  // far beside the shot
  EXPECT_EQ(retouch(with(kSecond + 8, std::nan("")), 1), kZelError_NullPointer);
  EXPECT_EQ(retouch(with(kSecond + 392, HUGE_VAL), 1), kZelError_NullPointer);
  // The bad value is in the first record although the second shot is asked for, so one bad record
  // spoils the whole cache.
  EXPECT_EQ(retouch(with(12 + 368, 5000u), 1), kZelError_NullPointer);
  EXPECT_EQ(retouch(with(8, 1000u), 1), kZelError_InvalidObject);
  // With 4 at this place the reader wants more than the 1860 bytes hold, while 1000 is refused as
  // such.
  EXPECT_EQ(retouch(with(8, 4u), 1), kZelError_ShortRead);
  EXPECT_EQ(retouch(saved, 5), kZelError_NullPointer);
  EXPECT_EQ(retouch(saved, 999), kZelError_IndexOutOfRange);
}

TEST_F(FocusStacking, StrangersAndStopsGiveACodeAndNoOutput) {
  const FocusSeries series;
  const Image first = ImageOf(series, series.Shot(0)), second = ImageOf(series, series.Shot(1));
  const auto blank = [](tagZelSize size) {
    return CZelImage::Create(size, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 8);
  };
  Stack stack;
  ASSERT_EQ(stack.Add(first), kZelError_None);
  EXPECT_EQ(stack.Add(ImageOf(series, FocusSeries{.scene = 2}.Shot(1))), kZelError_NotSupported);
  EXPECT_EQ(stack.Add(blank({series.width, series.height})), kZelError_NotSupported);
  EXPECT_EQ(stack.Add(blank({900, 900})), kZelError_NotCompatible);
  // Each size gets a new stack, where the shot is its own reference. The refusal is then due to
  // the size and not to a mismatch with another shot.
  for (const uint32_t side : {1u, 3u, 799u}) EXPECT_EQ(Stack().Add(blank({side, side})), kZelError_NotSupported);

  const Image best = stack.best;
  // The seven values stop the work at its first to seventh report, which must give the same code
  // wherever it falls.
  for (int stopAt = 0; stopAt < 7; ++stopAt) {
    stack.calls = stopAt;
    EXPECT_EQ(stack.Add(second), kZelError_Stopped) << stopAt;
    // A stop during the merge comes after the new sharpness was stored, so the old one is put back
    // to match the picture.
    stack.best = best;
  }
  // Nothing of all that has counted, and the number of workers does not either.
  ASSERT_EQ(stack.Add(second), kZelError_None);
  // The limit starts after the first stack has finished, so the comparison below sets the usual
  // number of workers against a single one.
  const WorkerLimit one(1);
  Stack undisturbed;
  for (const Image& shot : {first, second}) ASSERT_EQ(undisturbed.Add(shot), kZelError_None);
  ExpectSameImage(*stack.picture, *undisturbed.picture);
}

// As of photos: a host may let its windows work in the callback.
TEST_F(FocusStacking, PicturesCanBeClosedWhileProgressIsTold) {
  const FocusSeries series;
  std::vector<ZelHandle> open;
  const ZelProgressCallback close = [](uint32_t, void* pictures, uint32_t*) {
    // The list is emptied before the releases, so later reports find nothing and no picture is
    // released twice.
    for (const ZelHandle picture : std::exchange(*static_cast<std::vector<ZelHandle>*>(pictures), {}))
      EXPECT_GE(ZelRelease(picture), 1u);  // the call has one too
    return 0u;
  };
  const auto given = [&](ZelHandle picture) { return open.emplace_back(picture); };
  // Detach hands the reference to the list, and the callback is then the one to release it.
  const auto shot = [&](uint32_t i) { return given(HandleOf(ImageOf(series, series.Shot(i)).Detach())); };
  const auto handler = std::make_unique<ZelFSHandler>();
  ASSERT_EQ(ZelFSinitHandler(handler.get(), nullptr, 0, 0), kZelError_None);
  ZelHandle adjusted = nullptr, aligned = nullptr, mask = nullptr, best = nullptr, combined = nullptr;
  const ZelHandle first = shot(0), second = shot(1);
  ASSERT_EQ(ZelFSImageRegistration(first, second, handler.get(), &adjusted, &aligned, close, &open), kZelError_None);
  ASSERT_EQ(ZelFSCreateCompositMask(handler.get(), given(aligned), &mask, nullptr, &best, close, &open),
            kZelError_None);
  // The aligned picture was released during the call before, so the adjusted one, which the test
  // still holds, is merged here.
  ASSERT_EQ(ZelFSImageCombine(handler.get(), given(mask), nullptr, given(adjusted), &combined, close, &open),
            kZelError_None);
  // The inputs were added just before the last call, so the list is empty only if that call
  // reported progress.
  EXPECT_TRUE(open.empty());
  const Image left[] = {Taken(best), Taken(combined)};
}

TEST_F(FocusStacking, AShotThatGivesNothingDoesNotNarrowTheResult) {
  const FocusSeries series;
  Stack stack;
  ASSERT_EQ(stack.Add(ImageOf(series, series.Shot(0))), kZelError_None);
  const auto best = stack.best->Samples<uint16_t>(0);
  // With the highest 16-bit value everywhere, the next shot cannot be sharper at any pixel. It
  // adds nothing, so its borders must not reduce the active area.
  for (int32_t y = 0; y < best.height(); ++y) std::fill_n(best[y], best.width(), 65535);
  ASSERT_EQ(stack.Add(ImageOf(series, series.Shot(1))), kZelError_None);
  EXPECT_EQ(stack.Cropped(stack.picture)->width, series.width);
}

TEST_F(FocusStacking, PhotosBelongTogetherWhenTheyWereShotAlike) {
  const auto jpeg = [](uint32_t width, uint32_t model, uint32_t lens = 137, uint32_t shutter = 250) {
    JpegOptions options;
    options.withScan = false;
    options.shot.width = width, options.shot.height = 1600, options.shot.modelID = model;
    options.shot.border[0] = options.shot.border[1] = options.shot.border[2] = options.shot.border[3] = 0;
    options.shot.exposureTime[1] = shutter;
    options.shot.moreMakerNote.Short(0x0001, CameraSettings(false, lens));
    return JpegPhoto(options).bytes;
  };
  const OpenedPhoto photo(jpeg(2000, 0x80000424));
  // After the matching file, the next four differ in one thing each: width, model, lens and
  // shutter. The last is also narrower than 2000 but gets another code, so its size is refused
  // before the two photos are compared.
  for (const auto& [file, answer] : {std::pair{jpeg(2000, 0x80000424), kZelError_None},
                                     {jpeg(2100, 0x80000424), kZelError_NotCompatible},
                                     {jpeg(2000, 0x80000355), kZelError_NotCompatible},
                                     {jpeg(2000, 0x80000424, 138), kZelError_NotCompatible},
                                     {jpeg(2000, 0x80000424, 137, 125), kZelError_NotCompatible},
                                     {jpeg(1599, 0x80000424), kZelError_NotSupported}})
    EXPECT_EQ(ZelCanFocusStacking(photo.server, OpenedPhoto(file).server, nullptr, nullptr), answer);
}

TEST_F(FocusStacking, RawPhotosOfNewerCamerasMayDifferInSize) {
  const auto open = [](uint32_t model) {
    ShotOptions shot = ShotOf(3000, 1600);
    shot.modelID = model;
    LensRecord{.optics = {}, .pitch = 6000}.AddTo(shot);
    // All samples are equal because the answers depend on the camera, the size and the settings,
    // not on the picture.
    const auto file = Or2Photo(shot, std::vector<uint16_t>(size_t{shot.width} * shot.height, 2000)).bytes;
    return OpenedPhoto({file.begin(), file.end()}, "photo.or2");
  };
  const OpenedPhoto photo = open(0x80000424), other = open(0x80000424);
  const auto can = [&] { return ZelCanFocusStacking(photo.server, other.server, nullptr, nullptr); };
  EXPECT_EQ(can(), kZelError_None);
  const auto trim = [&](int32_t width) {
    ASSERT_EQ(Set(other.server, kZelPropertyTrimRect, tagZelRect{0, 0, width, 1600}), kZelError_None);
  };
  trim(1650);
  EXPECT_EQ(can(), kZelError_None);
  // Without this correction even 1650 of 3000 pixels was accepted. With it 2100, which is 70 % of
  // 3000, still passes and 2099 does not.
  ASSERT_EQ(ZelSetPropertyState(other.server, kZelPropertyDistortionCorrection, 1), kZelError_None);
  trim(2099);
  EXPECT_EQ(can(), kZelError_NotCompatible);
  trim(2100);
  EXPECT_EQ(can(), kZelError_None);
  // The pair was accepted just before, so the refusal comes from the HDR mode alone.
  ASSERT_EQ(Set(other.server, kZelPropertyHDRMode, 1u), kZelError_None);
  EXPECT_EQ(can(), kZelError_NotSupported);
  EXPECT_EQ(ZelCanFocusStacking(photo.server, open(Sensor::kModelID).server, nullptr, nullptr), kZelError_NotSupported);
}

TEST_F(FocusStacking, TheHandlerTellsShotsThatTheCameraMarkedAsOneSeries) {
  const auto modeFor = [](std::initializer_list<uint32_t> marks) {  // 0: no shot of a series
    Handle photos;
    EXPECT_EQ(ZelCreateImageServerArray(&photos), kZelError_None);
    // A list keeps its elements in place while it grows, so the photos added earlier stay where
    // they are until the handler has been set up.
    std::list<OpenedPhoto> opened;
    for (const uint32_t mark : marks) {
      JpegOptions options;
      // The mark goes into all eleven values of the second tag, and a mark of 0 also clears the
      // series flag in the settings.
      options.shot.moreMakerNote.Short(0x0001, CameraSettings(mark != 0)).Long(0x0032, std::vector(11, mark));
      EXPECT_EQ(ZelAddImageServerArray(photos, opened.emplace_back(JpegPhoto(options).bytes).server), 0);
    }
    const auto handler = std::make_unique<ZelFSHandler>();
    EXPECT_EQ(ZelFSinitHandler(handler.get(), photos, 0, 0), kZelError_None);
    return SeriesStateOf(*handler).mode;
  };
  EXPECT_EQ(modeFor({7}), SeriesState::kOneSeries);
  EXPECT_EQ(modeFor({7, 7, 7}), SeriesState::kOneSeries);
  // Two shots with mark 0 agree with each other but still form no series, because the camera did
  // not flag them.
  for (const auto mode : {modeFor({}), modeFor({7, 7, 8}), modeFor({7, 0}), modeFor({0, 0})})
    EXPECT_EQ(mode, SeriesState::kAnyShots);
}

TEST_F(FocusStacking, TheSettingsOfTheResultLoseWhatDependsOnOneShot) {
  const auto raw = Or2Photo().bytes;
  const OpenedPhoto photo({raw.begin(), raw.end()}, "photo.or2");
  // The exposure compensation is set along with the others as a counterexample: it must still be 1
  // at the end.
  for (const ZelPropertyID id : {kZelPropertyFineRotation, kZelPropertyShadow, kZelPropertyExposureCompensation})
    ASSERT_EQ(Set(photo.server, id, 1.0), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyColorAdjustMagenta, ZelHueAxisChange{3, 3, 3}), kZelError_None);
  ASSERT_EQ(Set(photo.server, kZelPropertyAutoBrightness, 2u), kZelError_None);
  constexpr ZelPropertyID kSwitches[] = {kZelPropertyColorMoireReduction, kZelPropertyAutoBrightness};
  for (const ZelPropertyID id : kSwitches) ASSERT_EQ(ZelSetPropertyState(photo.server, id, 1), kZelError_None);
  ASSERT_EQ(ZelFSAdjustRecipe(photo.server), kZelError_None);
  EXPECT_EQ(Get<ZelHueAxisChange>(photo.server, kZelPropertyColorAdjustMagenta).saturation, 0);
  for (const ZelPropertyID id : kSwitches) {
    // The state starts as 1, so a call that succeeds without writing it fails the check.
    uint32_t state = 1;
    EXPECT_EQ(ZelGetPropertyState(photo.server, id, &state), kZelError_None);
    EXPECT_EQ(state, 0u) << std::hex << id;
  }
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyFineRotation), 0);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyShadow), 0);
  EXPECT_EQ(Get<double>(photo.server, kZelPropertyExposureCompensation), 1);

  ShotOptions earlyCamera;  // without automatic brightness
  earlyCamera.modelID = GetModelIdFromIndex(14);
  const auto early = Or2Photo(earlyCamera).bytes;
  const OpenedPhoto earlyPhoto({early.begin(), early.end()}, "photo.or2");
  ASSERT_EQ(Set(earlyPhoto.server, kZelPropertyShadow, 1.0), kZelError_None);
  EXPECT_EQ(ZelFSAdjustRecipe(earlyPhoto.server), kZelError_None);
  // The shadow must be reset even though this camera lacks one of the settings that are switched
  // off for others.
  EXPECT_EQ(Get<double>(earlyPhoto.server, kZelPropertyShadow), 0);
  Handle recipe;
  ASSERT_EQ(ZelCreateRecipe(&recipe), kZelError_None);
  // A recipe on its own is no photo, and the call has to refuse it.
  EXPECT_EQ(ZelFSAdjustRecipe(recipe), kZelError_NotSupported);
}
