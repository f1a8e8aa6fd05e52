#include "imageserver/parameters/vignetting_dump.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "core/file_stream.h"
#include "lens/coefficients.h"
#include "lens/data/lens_entry.h"
#include "property/image_area_record.h"
#include "property/parameter_dump.h"

namespace zel {
namespace {

// An entry without a count has points up to the first 0.
size_t PointCountOf(const ZelLensEntry& entry) {
  const auto& points = entry.Vignetting;
  if (entry.VignettingNum == 0) return static_cast<size_t>(std::ranges::find(points, 0) - points);
  return static_cast<size_t>(std::clamp<int>(entry.VignettingNum, 0, ZelLensEntry::kMaxVignetting));
}

}  // namespace

void DumpVignettingTable(CZelPropertyServer& run) {
  double distance = 0;
  const auto& lensData = run.processData()->lensData();
  ZelLensEntry entry{};
  if (!lensData || run.Get(prop::SubjectDistance, &distance) != kZelError_None ||
      !GetLensEntry(run, BuildLensDescription(run, *lensData, distance), &entry))
    return;

  ZelImageAreaRecord area{};
  run.ReadIfPresent(prop::ImageArea, &area);
  const double pixel = PitchInMillimetres(run.GetOr(prop::PixelPitch, 0));
  const double corner = std::hypot(area.validWidth / 2, area.validHeight / 2) * pixel;
  constexpr double kFullLight = 8191;
  const size_t count = PointCountOf(entry);
  std::vector<double> distances(count);  // from the centre, in percent of the distance of the corners
  std::vector<double> gains(count);      // that make up for the light lost there
  for (size_t i = 0; i < count; ++i) {
    const double millimetres = entry.VignettingBase[i] / kLensSteps * kLensRadius;
    distances[i] = millimetres * 100.0 / corner;
    gains[i] = kFullLight / entry.Vignetting[i];
  }
  constexpr std::u16string_view kColumns = u"増高(%)\t\tゲイン";  // image height and gain; files have it so
  const auto* file = As<CZelFileStream>(run.stream());
  ZelDumpParameterTable(file ? FileNameOf(file->GetPath().view()) : std::u16string_view(), u"VignettingTable.txt",
                        kColumns, kZelValueType_Double, distances.data(), gains.data(), static_cast<int32_t>(count));
}

}  // namespace zel
