/*
 * Judges from recorded properties whether photos can be stacked and whether the camera took them
 * as one series. For stacking, each photo is boiled down to a small record, or to nothing when it
 * is unfit, and two records are then compared; the series test compares marks and does not look at
 * those records.
 */
#include "hdr/stacking/series_photos.h"

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "core/property_types.h"

namespace zel {
namespace {

// Empty, so the check against it turns no lens away.
constexpr std::array<uint32_t, 0> kExcludedLenses{};

struct ZelFocusStackingImageInfo {
  struct Shot {  // equal in a series
    uint32_t model, lens, kind;
    double aperture, focalLength;
    std::array<int32_t, 2> exposureTime;
    friend bool operator==(const Shot&, const Shot&) = default;
  } shot;
  int64_t width, height;
  bool correctsDistortion;
};

bool IsStackableSize(int64_t width, int64_t height) {
  // 6000 by 4000 passes; a shorter side of 1599 or 6667, or a longer one of 10000, does not.
  return std::min(width, height) >= 1600 && std::min(width, height) < 6667 && std::max(width, height) < 10000;
}

std::optional<ZelFocusStackingImageInfo> ZelReadFocusStackingImageInfo(CZelObject& photo) {
  const auto trim = photo.TryGet(prop::TrimRect);
  const auto kind = photo.TryGet(prop::FileKind), model = photo.TryGet(prop::RecordedModelID),
             lens = photo.TryGet(prop::LensID);
  const auto aperture = photo.TryGet(prop::FNumberTimesTen), focalLength = photo.TryGet(prop::FocalLength);
  const auto time = photo.TryGet(prop::ExposureTime);
  if (!trim || !kind || !model || !lens || !aperture || !focalLength || !time) return std::nullopt;

  const bool picture = kind == kZelFileKind_JPEG || kind == kZelFileKind_TIFF || kind == kZelFileKind_TIFF16;
  if (!IsStackableSize(trim->width, trim->height) || !(picture || ZelIsRawFileKind(*kind))) return std::nullopt;
  if (std::ranges::count(kExcludedLenses, *lens) || photo.GetOr(prop::IsTiltShiftLens, 0) != 0) return std::nullopt;
  // The range relies on the order of the file kinds. A photo without an HDR mode passes the last
  // test, since a missing value does not equal 1.
  if (kind >= kZelFileKind_OR2 && kind <= kZelFileKind_RAWMovie &&
      (!HasStackableRaw(*model) || photo.GetOr(prop::IsNeutralColor, 0) != 0 || photo.TryGet(prop::HDRMode) == 1u))
    return std::nullopt;

  uint32_t state = 0;
  const bool corrects = photo.GetPropertyState(prop::DistortionCorrection, &state) == kZelError_None && state == 1 &&
                        photo.GetOr(prop::DistortionCorrection, 0) != 0;
  return {{{*model, *lens, *kind, *aperture, *focalLength, {time->numerator, time->denominator}},
           trim->width,
           trim->height,
           corrects}};
}

bool ZelIsFocusStackingCompatible(const ZelFocusStackingImageInfo& a, const ZelFocusStackingImageInfo& b) {
  // Exact equality: exposure times of 1/100 and 2/200 count as different, because numerator and
  // denominator are compared apart.
  if (a.shot != b.shot) return false;
  if (a.width == b.width && a.height == b.height) return true;
  if (!ZelIsRawFileKind(a.shot.kind)) return false;
  if (!ZelIsRecentCompactModel(a.shot.model) && !b.correctsDistortion) return true;
  // For a side of 5000 the other may have 3500 to 6500. The order of the photos matters: seen from
  // 3500 the limit is 4550, so 5000 is too large.
  const auto isNear = [](int64_t side, int64_t other) { return other >= side * 7 / 10 && other <= side * 13 / 10; };
  return isNear(a.width, b.width) && isNear(a.height, b.height);
}

}  // namespace

ZelError CanBeStackedTogether(CZelObject& photo, CZelObject& other) {
  const auto a = ZelReadFocusStackingImageInfo(photo), b = ZelReadFocusStackingImageInfo(other);
  if (!a || !b) return kZelError_NotSupported;
  return ZelIsFocusStackingCompatible(*a, *b) ? kZelError_None : kZelError_NotCompatible;
}

bool AreOneSeries(std::span<const ZelRef<CZelObject>> photos) {
  using Mark = std::array<uint32_t, 8>;
  const auto markOf = [](const ZelRef<CZelObject>& photo) -> std::optional<Mark> {
    if (!photo || photo->TryGet(prop::IsSeriesShot) != 1u) return std::nullopt;
    return photo->GetOr(RecordProperty<Mark, kZelPropertySeriesMark>(), {});
  };
  const auto mark = photos.empty() ? std::nullopt : markOf(photos.front());
  // An empty list, or a first photo that is no series shot, answers false before the others are
  // read.
  return mark && std::ranges::all_of(photos, [&](const auto& photo) { return markOf(photo) == mark; });
}

}  // namespace zel
