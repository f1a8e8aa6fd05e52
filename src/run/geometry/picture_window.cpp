#include "run/geometry/picture_window.h"

#include <cmath>

#include "camera/request_names.h"
#include "run/geometry/output_geometry.h"

namespace zel {

double WorkingScale(const RunValues& values) {
  return values.ratio == kZelProcessRatio_Unknown ? values.freeScale : ZelProcessRatioScale(values.ratio);
}

tagZelSize PhotoSize(CZelPropertyServer& run) {
  const tagZelSize size = run.Require(prop::TrimmedSize, kZelSizeIndex_Stored);
  return size;
}

PictureWindow PictureWindow::Of(CZelPropertyServer& run, const CZelImage& picture) {
  const auto axis = [](double validStart, double validLength, double areaStart, double areaLength, double photo) {
    const double scale = validLength / areaLength;
    const Axis found{areaStart * scale - validStart, photo * scale};
    if (!(found.whole > 0) || !std::isfinite(found.start + found.whole)) throw CZelException(kZelError_NullPointer);
    return found;
  };
  const tagZelFRect &valid = picture.validRect, &area = run.values.sourceArea;
  const tagZelSize photo = PhotoSize(run);
  return {axis(valid.x, valid.width, area.x, area.width, photo.width),
          axis(valid.y, valid.height, area.y, area.height, photo.height)};
}

}  // namespace zel
