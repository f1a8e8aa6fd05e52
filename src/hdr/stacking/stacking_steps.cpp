/*
 * Stacks shots of different focus one at a time, with everything that must outlast a call kept in
 * the host's handler. StartSeries clears it; then each shot goes through RegisterShot,
 * FindSharpPlaces and CombineShot, which work on the record at the current index, and CombineShot
 * moves that index on. Record 0 also holds the area that the shots have in common, by which
 * CropToCommonArea trims the stack. RegisterShotAgain brings a single shot back into place from
 * its stored record, for retouching. Pictures are first turned into planar ones with 16 bits.
 */
#include "hdr/stacking/stacking_steps.h"

#include <cstring>

namespace zel {
namespace {

using Image = CZelImage::Ref;

constexpr int64_t kLeastCommonSide = 800;
constexpr stacking::Gain kNoGain{1, 1, 1};

Size SizeOf(const CZelImage& image) { return {image.ValidWidth(), image.ValidHeight()}; }

void RequireSize(const CZelImage& image, Size size) {
  if (SizeOf(image) != size) throw CZelException(kZelError_NotCompatible);
}

// The valid rectangle alone, planar and with 16 bits: the picture itself where it is that.
Image Plain(CZelImage& given) {
  if (!given.planes[0] || SizeOf(given).empty()) throw CZelException(kZelError_NullPointer);
  Image image = SizeOf(given) == Size{given.width, given.height} ? Image::Retain(&given) : given.CreateValidRectImage();
  if (image->bitsPerSample == 8) image = image->CreateConverted16Bit();
  if (image->IsPlanar() || image->channels == 1) return image;
  // The conversion below works in place, so a picture that is still the caller's is copied first;
  // one made by the steps above can be changed as it is.
  if (image.get() == &given) image = given.Duplicate();
  Check(image->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  return image;
}

Image PlainColours(CZelImage& given) {
  Image image = Plain(given);
  if (!image->GetChannelPointerByCode(kZelChannel_Red) || image->channels < 3)
    throw CZelException(kZelError_NotSupported);
  return image;
}

Image PlainMap(CZelImage& given, Size size) {
  if (given.channels != 1 || !given.planes[0]) throw CZelException(kZelError_OutOfMemory);
  RequireSize(given, size);
  return Plain(given);
}

template <class Planes = stacking::Rgb>
Planes ColoursOf(const CZelImage& image) {
  const bool blueFirst = image.colorModel == kZelColorModel_BGR;
  return {image.Samples<uint16_t>(blueFirst ? 2 : 0), image.Samples<uint16_t>(1),
          image.Samples<uint16_t>(blueFirst ? 0 : 2)};
}

// A new picture with the attributes of `like`, which `paint` fills.
template <class Paint>
Image Painted(const CZelImage& like, Paint&& paint) {
  Image image = CZelImage::CreateLike(like, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  paint(ColoursOf<stacking::RgbOut>(*image));
  return image;
}

Image Warped(const CZelImage& shot, const stacking::Transform& transform, const stacking::Gain& gain) {
  return Painted(shot, [&](const stacking::RgbOut& out) { stacking::Warp(ColoursOf(shot), transform, gain, out); });
}

// A stop at the very end of a step ends the series.
void Finish(ZelFSHandler& handler, StackingProgress progress) try { progress.Tell(100); } catch (...) {
  EndSeries(handler);
  throw;
}

// `aligned` with the pixels of the stack, which lies at `common`, wherever the shot does not cover that.
Image FilledFromStack(const CZelImage& aligned, const Rect& covered, const CZelImage& stack, const Rect& common) {
  Image filled = aligned.Duplicate();
  const auto to = ColoursOf<stacking::RgbOut>(*filled);
  const stacking::Rgb from = ColoursOf(stack);
  const Rect kept = covered.Intersect(common);
  for (size_t c = 0; c < 3; ++c) {
    for (int32_t y = 0; y < common.height; ++y) {
      const int64_t row = common.y + y;
      const auto copy = [&](int64_t left, int64_t right) {
        // The stack's planes begin at the common area, the shot's at its own corner. With common.x
        // 20 and kept.x 30, columns 20 to 29 are filled from columns 0 to 9 of the stack.
        std::copy_n(from[c][y] + (left - common.x), right - left, to[c][static_cast<int32_t>(row)] + left);
      };
      if (row < kept.y || row >= kept.bottom()) {
        copy(common.x, common.right());
      } else {
        copy(common.x, kept.x);
        copy(kept.right(), common.right());
      }
    }
  }
  return filled;
}

}  // namespace

void StackingProgress::Tell(uint32_t percent) const {
  uint32_t stop = 0;
  // An error from the callback is thrown as it is; a stop it asks for becomes kZelError_Stopped.
  // Without a callback nothing can stop a step.
  if (callback) Check(static_cast<ZelError>(callback(percent, context, &stop)));
  if (stop) throw CZelException(kZelError_Stopped);
}

// Zeroing leaves the records' transforms marked not valid, which is how FindSharpPlaces tells that
// a later shot never went through RegisterShot. Record 0 gets its transform at once, as
// RegisterShot stores none for the first shot.
void StartSeries(ZelFSHandler& handler, SeriesState::Mode mode) {
  std::memset(&handler, 0, sizeof handler);
  SeriesState state{};
  state.mode = mode;
  state.adjustsGain = 1;
  Store(handler, state);
  Store(handler, 0, ZelFSRegistrationRecord::Of({}, kNoGain));
}

// Only the size goes, so the next mask may have another one; index and records stay.
void EndSeries(ZelFSHandler& handler) {
  SeriesState state = SeriesStateOf(handler);
  state.width = state.height = 0;
  Store(handler, state);
}

RegisteredShot RegisterShot(ZelFSHandler& handler, CZelImage& givenReference, CZelImage& givenShot,
                            StackingProgress progress) {
  const SeriesState state = SeriesStateOf(handler);
  if (state.index >= kMostStackedShots) throw CZelException(kZelError_IndexOutOfRange);
  const Image reference = PlainColours(givenReference);
  const Size size = SizeOf(*reference);
  RequireSize(givenShot, size);
  progress.Tell(0);
  if (state.index == 0) return {reference, reference};

  const Image shot = PlainColours(givenShot);
  // A shot is tried from where the one before it ended up: shot 3 starts from record 2, while shot
  // 1 starts from the default transform.
  const stacking::Transform start =
      state.index == 1 ? stacking::Transform{} : RecordOf(handler, state.index - 1).transform();
  const auto found = stacking::Align(ColoursOf(*reference), ColoursOf(*shot), start);
  // When no alignment is found, the starting transform serves instead, but only in the mode
  // kNotSet; in the others the check below throws.
  const stacking::Transform transform = found.value_or(start);
  const Rect area = stacking::CoveredArea(transform, size);
  if (area.empty() || (!found && state.mode != SeriesState::kNotSet)) throw CZelException(kZelError_NotSupported);
  const stacking::Gain gain = state.adjustsGain == 1
                                  ? stacking::MeasureGain(ColoursOf(*reference), ColoursOf(*shot), transform, area)
                                  : kNoGain;
  progress.Tell(50);

  RegisteredShot result{
      Painted(*shot, [&](const stacking::RgbOut& out) { stacking::ApplyGain(ColoursOf(*shot), gain, out); }),
      Warped(*shot, transform, gain)};
  // Told before the record is stored, so a stop here leaves the handler as it was and the shot can
  // be registered again.
  progress.Tell(100);
  auto record = ZelFSRegistrationRecord::Of(transform, gain);
  record.SetArea(area);
  Store(handler, state.index, record);
  return result;
}

SharpPlaces FindSharpPlaces(ZelFSHandler& handler, CZelImage& aligned, CZelImage* givenBest,
                            StackingProgress progress) {
  SeriesState state = SeriesStateOf(handler);
  ZelFSRegistrationRecord record = RecordOf(handler, state.index);
  const Image shot = PlainColours(aligned);
  const Size size = SizeOf(*shot);
  // The first mask fixes the size that later ones must match, until EndSeries sets it back to 0.
  if (state.width != 0) RequireSize(*shot, {state.width, state.height});
  if (state.index == 0) {
    // The first shot was never aligned and covers itself whole; left and top are still 0 from
    // StartSeries.
    record.right = shot->width - 1;
    record.bottom = shot->height - 1;
  } else if (record.transforms[0].valid != 1) {
    throw CZelException(kZelError_NullPointer);  // was never registered
  }
  const Rect area = record.AreaIn(size);
  const Image best = givenBest ? PlainMap(*givenBest, size) : nullptr;
  progress.Tell(0);
  state.width = shot->width;
  state.height = shot->height;
  // Stored before the search because CombineShot reads this area and size from the handler.
  Store(handler, state);
  Store(handler, state.index, record);

  const auto map = [&] { return CZelImage::CreateLike(*shot, kZelColorModel_Mono, kZelPixelOrder_Planar, true, 16); };
  const SharpPlaces places{map(), map()};
  stacking::SelectSharp(ColoursOf(*shot), area, best ? best->Samples<const uint16_t>(0) : Plane<const uint16_t>(),
                        places.mask->Samples<uint16_t>(0), places.best->Samples<uint16_t>(0));
  Finish(handler, progress);
  return places;
}

Image CombineShot(ZelFSHandler& handler, CZelImage& givenMask, CZelImage* givenStack, CZelImage& aligned,
                  StackingProgress progress) {
  SeriesState state = SeriesStateOf(handler);
  ZelFSRegistrationRecord record = RecordOf(handler, state.index);
  progress.Tell(0);
  // Without a stack the shot is blended with itself, which suits the first one.
  const Image shot = PlainColours(aligned), stack = givenStack ? PlainColours(*givenStack) : shot;
  const Size size = SizeOf(*shot);
  RequireSize(*stack, size);
  if (state.width != 0) RequireSize(*shot, {state.width, state.height});
  const Image mask = PlainMap(givenMask, size);
  const auto weights = mask->Samples<const uint16_t>(0);

  // A shot that gives nothing does not narrow the result.
  const Rect area = record.AreaIn(size), before = RecordOf(handler, 0).AreaIn(size);
  record.areaInUse = stacking::Contributes(weights, area);
  // If the shared area has columns 0 to 5999 and the shot covers 100 to 5899, 5800 columns stay
  // common; a shot without weight leaves all 6000.
  const Rect common = record.areaInUse ? before.Intersect(area) : before;
  if (common.width < kLeastCommonSide || common.height < kLeastCommonSide) throw CZelException(kZelError_NotSupported);

  Image combined = Painted(
      *stack, [&](const stacking::RgbOut& out) { stacking::Blend(weights, ColoursOf(*stack), ColoursOf(*shot), out); });
  Finish(handler, progress);
  // No record is stored until Finish has passed, so a stop leaves index and records alone, though
  // the size is cleared. The record goes to the old index, and the head then carries the next one.
  Store(handler, state.index++, record);
  Store(handler, state);
  ZelFSRegistrationRecord first = RecordOf(handler, 0);  // may be the record just stored
  first.SetArea(common);
  Store(handler, 0, first);
  return combined;
}

Image CropToCommonArea(const ZelFSHandler& handler, const CZelImage& image) {
  tagZelRect area = RecordOf(handler, 0).AreaIn(SizeOf(image)).Record();
  return image.CreatePartialImage(area, 0, 0, true, false, true);
}

RegisteredShot RegisterShotAgain(ZelFSHandler& handler, uint32_t index, CZelImage& stack, CZelImage& givenShot,
                                 StackingProgress progress) {
  SeriesState state = SeriesStateOf(handler);
  const ZelFSRegistrationRecord record = RecordOf(handler, index);
  ZelFSRegistrationRecord first = RecordOf(handler, 0);
  const Image shot = PlainColours(givenShot);
  const Size size = SizeOf(*shot);
  const Rect common = first.areaInUse ? first.AreaIn(size) : Rect::Of(size);
  // The stack is expected cropped already, while the shot still has its full size.
  RequireSize(stack, common.size());
  // Nothing was cut off then, so clearing the flag spares both pictures the crop at the end.
  if (common.size() == size) first.areaInUse = 0;
  state.retouching = 1;
  Store(handler, state);
  Store(handler, 0, first);
  progress.Tell(0);

  RegisteredShot result{shot, shot};
  if (index != 0) {
    const Rect covered = record.AreaIn(size);
    result.aligned = Warped(*shot, record.transform(), state.adjustsGain == 1 ? record.gain() : kNoGain);
    result.adjusted = covered.Contains(common)
                          ? result.aligned
                          : FilledFromStack(*result.aligned, covered, *PlainColours(stack), common);
  }
  if (first.areaInUse) {
    // Read before aligned is replaced, as the comparison could not tell afterwards. A shared
    // picture is cropped once and stays shared.
    const bool same = result.adjusted == result.aligned;
    result.aligned = CropToCommonArea(handler, *result.aligned);
    result.adjusted = same ? result.aligned : CropToCommonArea(handler, *result.adjusted);
  }
  progress.Tell(100);
  return result;
}

}  // namespace zel
