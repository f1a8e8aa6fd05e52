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

void DumpVignettingTable(CZelPropertyServer& run) {
  double distance = 0;
  const auto& lensData = run.processData()->lensData();
  ZelLensEntry entry{};
  if (!lensData || run.Get(prop::SubjectDistance, &distance) != kZelError_None ||
      !GetLensEntry(run, BuildLensDescription(run, *lensData, distance), &entry))
    return;

  ZelImageAreaRecord area{};
  run.ReadIfPresent(prop::ImageArea, &area);
  const double pitch = run.GetOr(prop::PixelPitch, 0) / 1000.0 / 1000.0;
  const double corner = std::hypot(area.validWidth / 2, area.validHeight / 2) * pitch;  // mm from the centre
  const auto& points = entry.Vignetting;
  const size_t count = entry.VignettingNum != 0
                           ? static_cast<size_t>(std::clamp<int>(entry.VignettingNum, 0, ZelLensEntry::kMaxVignetting))
                           : static_cast<size_t>(std::find(std::begin(points), std::end(points), 0) - points);
  constexpr double kFullLight = 8191;
  std::vector<double> height(count), gain(count);  // the height in percent of the corner's
  for (size_t i = 0; i < count; ++i) {
    height[i] = entry.VignettingBase[i] / kLensSteps * kLensRadius * 100.0 / corner;
    gain[i] = kFullLight / points[i];
  }
  constexpr uint32_t kDouble = 13;
  const auto* file = As<CZelFileStream>(run.stream());
  ZelDumpParameterTable(file ? FileNameOf(file->GetPath().view()) : std::u16string_view(), u"VignettingTable.txt",
                        u"増高(%)\t\tゲイン", kDouble, height.data(), gain.data(), static_cast<int32_t>(count));
}

}  // namespace zel
