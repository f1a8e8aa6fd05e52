/*
 * Moves the red and blue planes radially, each by its own table of shifts, and leaves green where
 * it is. SettingsOf decides from the run's properties whether there is anything to do; the shifts
 * are then converted to pixels, and the optical centre and the area of the photo are placed within
 * the planes. ShiftPlane resamples one colour at a time from a copy. The step class wraps this:
 * Prepare chooses the output picture and Process corrects it in place.
 */
#include "proc/lens/colour_fringes.h"

#include <cstring>
#include <optional>

#include "base/luminance.h"
#include "base/parallel.h"
#include "lens/coefficients.h"
#include "lens/optical_centre.h"
#include "proc/lens/radial_shift.h"
#include "proc/step_pictures.h"
#include "property/image_area_record.h"

using namespace zel;

namespace {

struct FringeSettings {
  ByteView table;         // shifts of red, then of blue
  double amount = 0;      // the part of the shifts that is undone
  double linear[2] = {};  // for red and blue: hundredths of a millimetre more at kLensRadius
};

std::optional<FringeSettings> SettingsOf(CZelPropertyServer& run) {
  // A develop of the full view leaves the table behind, but thumbnails go without the correction.
  if (!run.processData() || run.values.imageSource != kZelImageSrc_FullView) return std::nullopt;
  FringeSettings settings{.table = run.processData()->slot(ZelCacheSlot::AberrationTable).table()};
  if (settings.table.size() < ZelLensTableEntries(ZelLensTable::ChromaticAberration) * sizeof(int32_t))
    return std::nullopt;
  if (run.IsOn(prop::RestorationAmount)) {
    settings.amount = 1;  // restoration stands for this correction too, and has switched its settings off
  } else if (run.IsOn(prop::ChromaticAberrationCorrection)) {
    // In steps of 1/1024: a setting of 50 gives 512 / 1024 = 0.5.
    settings.amount = ToInt(run.GetOr(prop::ChromaticAberrationCorrection, 0) * 1024 / 100) / 1024.0;
    settings.linear[0] = run.GetOr(prop::ChromaticAberrationRed, 0);
    settings.linear[1] = run.GetOr(prop::ChromaticAberrationBlue, 0);
  }
  // The linear parts count by themselves, even with an amount of 0.
  const bool moves = settings.amount != 0 || settings.linear[0] != 0 || settings.linear[1] != 0;
  return moves ? std::optional(settings) : std::nullopt;
}

RadialTable ShiftsInPixels(const FringeSettings& settings, size_t colour, double pitch) {
  return {kForwardEntries, LensSteps(pitch), [&](size_t i) {
            // An entry of 5000 is 0.005 mm. With an amount of 0.5 and a linear setting of 1 at i =
            // kLensSteps that makes 0.0025 + 0.01 = 0.0125 mm, or 2.5 pixels at a pitch of 0.005
            // mm.
            const double recorded = settings.table.Get<int32_t>((colour * kForwardEntries + i) * sizeof(int32_t)) / 1e6;
            return (recorded * settings.amount + static_cast<double>(i) / kLensSteps * settings.linear[colour] / 100) /
                   pitch;
          }};
}

// Where the middle of the photo lies in the planes of a picture that shows a part of it.
tagZelFPoint MiddleIn(CZelPropertyServer& run, const CZelImage& picture) {
  const tagZelFPoint centre = run.GetOr(prop::RunCenter, {}), origin = run.GetOr(prop::RunOrigin, {});
  // Only whole pixels of the origin are taken off, so the centre keeps its fraction: 3000.5 with
  // an origin of 1000.4 and a margin of 16 gives 2016.5.
  return {centre.x - std::round(origin.x) + picture.ValidX(), centre.y - std::round(origin.y) + picture.ValidY()};
}

// The margins of a picture count as far as they show the photo; beyond that the sensor is covered.
Rect AreaOfPhoto(CZelPropertyServer& run, const CZelImage& picture, const tagZelFPoint& centre) {
  const Rect planes = Rect::Of({picture.width, picture.height});
  ZelImageAreaRecord photo{};
  if (run.Get(prop::ImageArea, &photo) != kZelError_None) return planes;
  // Positions count from pixel centres, hence the - 1: a width of 6000 around 2999.5 starts at 0.
  // The intersection keeps the parts cut later within the planes.
  return planes.Intersect({RoundToInt(centre.x - (photo.validWidth - 1.0) / 2),
                           RoundToInt(centre.y - (photo.validHeight - 1.0) / 2), photo.validWidth, photo.validHeight});
}

ZelError ShiftPlane(const RadialShift& how, Plane<uint16_t> plane, Plane<uint16_t> luminance) {
  const auto rowBytes = static_cast<size_t>(plane.width()) * sizeof(uint16_t);
  // Rows are overwritten while others are still being read, so the whole plane is copied before
  // the first one is shifted.
  const auto buffer = MakePlaneBuffer<uint16_t>(uint64_t{1} * plane.width() * plane.height());
  const Plane<uint16_t> recorded(buffer.get(), static_cast<ptrdiff_t>(rowBytes), plane.width(), plane.height());
  Check(ParallelRows(plane.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) std::memcpy(recorded[y], plane[y], rowBytes);
  }));
  return ParallelRows(plane.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y)
      ShiftRowRadially(how, recorded, y, plane[y], luminance ? luminance[y] : nullptr);
  });
}

}  // namespace

ZelError zel::CorrectColourFringes(CZelPropertyServer& run, CZelImage& picture) {
  const auto settings = SettingsOf(run);
  if (!settings) return kZelError_None;
  const double pitch = PixelPitchOf(run);
  std::array<int, 3> channels;
  // Put as a negation so that a pitch that is not a number is refused as well as 0.
  if (!(pitch > 0) || picture.channels < 3 || picture.bitsPerSample != 16 || !picture.IsPlanar() ||
      !FindColourChannels(picture, channels))
    return kZelError_NotSupported;

  const tagZelFPoint middle = MiddleIn(run, picture), moved = CentreOf(run, &ZelLensCorrectionOffsets::aberration);
  const Rect area = AreaOfPhoto(run, picture, middle);
  if (area.width < 2 || area.height < 2) return kZelError_None;
  // The parts begin at the corner of the area, so the centre has to be counted from there too.
  const tagZelFPoint centre{middle.x + moved.x - static_cast<double>(area.x),
                            middle.y + moved.y - static_cast<double>(area.y)};
  const auto part = [&](int plane) {
    return picture.Samples<uint16_t>(static_cast<uint32_t>(plane))
        .Part(static_cast<int32_t>(area.x), static_cast<int32_t>(area.y), static_cast<int32_t>(area.width),
              static_cast<int32_t>(area.height));
  };
  for (const size_t colour : {0, 1}) {
    const RadialTable shifts = ShiftsInPixels(*settings, colour, pitch);
    const RadialShift how{shifts.lookup(), centre, colour == 0 ? kLuminanceRed : kLuminanceBlue};
    // Index 0 or 2, red or blue. Both passes hand over the same luminance plane, one after the
    // other.
    const ZelError error =
        ShiftPlane(how, part(channels[2 * colour]), picture.channels == 4 ? part(3) : Plane<uint16_t>());
    if (error != kZelError_None) return error;
  }
  return kZelError_None;
}

ZelError CZelSRAWColorAberrationProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  // The source itself is handed on only if there are no settings. CorrectColourFringes asks
  // SettingsOf again and then returns before it writes, so the shared picture stays untouched.
  SetOutputImage(SettingsOf(run()) ? OwnPicture(*source) : ZelRef<CZelImage>::Retain(source));
  return kZelError_None;
}

// One band: the correction spreads over the workers by itself.
ZelError CZelSRAWColorAberrationProc::Process(Band&) { return CorrectColourFringes(run(), *outputImage()); }
