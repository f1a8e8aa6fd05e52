#include "proc/lens/distortion.h"

#include <cmath>

#include "base/numbers.h"
#include "base/rotation.h"
#include "proc/step_pictures.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

namespace {

// Six neighbours; exact for smooth pictures, without the softness of a linear mix. `s` runs from 1 at the third of them
// to 0 at the fourth.
struct Taps {
  float weight[6];
  explicit Taps(float s) {
    const float r = 1 - s, e = r * s;
    weight[0] = 0.125f * r * e;
    weight[1] = (-0.125f - 0.625f * r) * e;
    weight[2] = 0.75f * r * e + s;
    weight[3] = 0.75f * s * e + r;
    weight[4] = (-0.125f - 0.625f * s) * e;
    weight[5] = 0.125f * s * e;
  }
};

template <class T>
inline T Limited(float value) {
  constexpr float kMost = sizeof(T) == 1 ? 255 : 65535;
  return static_cast<T>(std::min(std::max(value + 0.5f, 0.0f), kMost));
}

template <class T>
inline T SampleInside(const Plane<const T>& plane, int32_t x, int32_t y, const Taps& across, const Taps& down) {
  float sum = 0;
  for (int j = 0; j < 6; ++j) {
    const T* row = plane[y - 2 + j] + x - 2;
    float line = 0;
    for (int i = 0; i < 6; ++i) line += across.weight[i] * static_cast<float>(row[i]);
    sum += down.weight[j] * line;
  }
  return Limited<T>(sum);
}

template <class T>
inline T SampleEdge(const Plane<const T>& plane, int32_t x, int32_t y, float fx, float fy) {
  const T *here = plane.ClampedRow(y), *below = plane.ClampedRow(y + 1);
  const int32_t left = ClampIndex(x, plane.width()), right = ClampIndex(x + 1, plane.width());
  const auto mix = [&](const T* row) {
    return static_cast<float>(row[left]) * (1 - fx) + static_cast<float>(row[right]) * fx;
  };
  return Limited<T>(mix(here) * (1 - fy) + mix(below) * fy);
}

tagZelSize SizeAt(CZelPropertyServer& run, ZelSizeIndex index) {
  tagZelSize size{};
  Check(run.GetPropertyData(ZelTrimIndexToPropertyId(run.values.imageSource), static_cast<uint32_t>(index), sizeof size,
                            &size));
  return size;
}

// The requested rectangle in the frame of the picture before its quarter turn.
Rect UnturnedRequest(CZelPropertyServer& run, int32_t orientation) {
  const tagZelSize shown = SizeAt(run, kZelSizeIndex_Full);
  const tagZelRect& asked = run.values.sourceRect;
  return Rect{asked.x, asked.y, static_cast<uint32_t>(asked.width), static_cast<uint32_t>(asked.height)}.Turned(
      {shown.width, shown.height}, -orientation);
}

}  // namespace

template <class T>
void zel::SampleMappedRow(const Plane<const T> (&from)[4], T* const (&to)[4], int32_t channels, int32_t y,
                          int32_t width, const PictureMapping& mapping) {
  const int32_t w = from[0].width(), h = from[0].height();
  const tagZelFRect& photo = mapping.photo;
  const double startX = mapping.start.x + y * mapping.row.x, startY = mapping.start.y + y * mapping.row.y;
  for (int32_t column = 0; column < width; ++column) {
    const double px = startX + column * mapping.column.x, py = startY + column * mapping.column.y;
    if (!(px >= photo.x && py >= photo.y && px <= photo.x + photo.width && py <= photo.y + photo.height)) {
      for (int32_t c = 0; c < channels; ++c) to[c][column] = 0;
      continue;
    }
    const auto x = static_cast<int32_t>(std::floor(px)), iy = static_cast<int32_t>(std::floor(py));
    const auto fx = static_cast<float>(px - x), fy = static_cast<float>(py - iy);
    if (x >= 2 && iy >= 2 && x + 3 < w && iy + 3 < h) {
      const Taps across(1 - fx), down(1 - fy);
      for (int32_t c = 0; c < channels; ++c) to[c][column] = SampleInside(from[c], x, iy, across, down);
    } else {
      for (int32_t c = 0; c < channels; ++c) to[c][column] = SampleEdge(from[c], x, iy, fx, fy);
    }
  }
}
template void zel::SampleMappedRow(const Plane<const uint8_t> (&)[4], uint8_t* const (&)[4], int32_t, int32_t, int32_t,
                                   const PictureMapping&);
template void zel::SampleMappedRow(const Plane<const uint16_t> (&)[4], uint16_t* const (&)[4], int32_t, int32_t,
                                   int32_t, const PictureMapping&);

ZelError CZelDistortionCorrectionProc::IsNeeded(CZelPropertyServer& run, bool& needed) {
  const double angle = run.GetOr(prop::FineRotation, 0);
  needed = std::isfinite(angle) && angle != 0;
  // Pictures of JPEG files come corrected from the camera.
  if (run.GetOr(prop::FileKind, 0) == kZelFileKind_JPEG) return kZelError_None;
  double distortion = 0;
  (void)ZelGetDistortionAmount(&run, &distortion);
  return distortion != 0 ? kZelError_NotSupported : kZelError_None;
}

ZelError CZelDistortionCorrectionProc::Prepare(CZelImage* input) {
  CZelImage* given = sourceImage(input);
  if (!given) return kZelError_NoInputImage;
  source_ = PlanarPicture(*given);
  if (area_.width <= 0 || area_.height <= 0) return kZelError_PartMissing;
  const RunValues& values = run().values;
  const int32_t orientation = ZelNormalizeAngle360(run().GetOr(prop::Orientation, 0));
  const Rect asked = UnturnedRequest(run(), orientation);
  const auto side = [&](int64_t length) {
    return static_cast<uint32_t>(std::max(ToInt(static_cast<double>(length) * values.requestScale + 0.5), 1));
  };
  const tagZelSize size{side(asked.width), side(asked.height)};
  auto output =
      CZelImage::CreateUncleared(size, source_->colorModel, kZelPixelOrder_Planar, true, source_->bitsPerSample);
  output->CopyAttributes(*source_);
  output->SetValidRect(0, 0, size.width, size.height);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));

  // From the middle of the turned frame to that of the source, both in pixels of the full picture.
  const tagZelSize frame = SizeAt(run(), kZelSizeIndex_LensAndFineAngle), whole = SizeAt(run(), kZelSizeIndex_LensOnly);
  const double t = DegreesToRadians(-run().GetOr(prop::FineRotation, 0));
  const double c = std::cos(t), s = std::sin(t);
  const double stepX = static_cast<double>(asked.width) / size.width;
  const double stepY = static_cast<double>(asked.height) / size.height;
  const double left = static_cast<double>(asked.x) + 0.5 * stepX - frame.width / 2.0;
  const double top = static_cast<double>(asked.y) + 0.5 * stepY - frame.height / 2.0;
  const double scaleX = source_->validRect.width / area_.width, scaleY = source_->validRect.height / area_.height;
  mapping_.photo = {-area_.x * scaleX - 0.5, -area_.y * scaleY - 0.5, whole.width * scaleX, whole.height * scaleY};
  mapping_.start = {(c * left - s * top + whole.width / 2.0 - area_.x) * scaleX - 0.5,
                    (s * left + c * top + whole.height / 2.0 - area_.y) * scaleY - 0.5};
  mapping_.column = {c * stepX * scaleX, s * stepX * scaleY};
  mapping_.row = {-s * stepY * scaleX, c * stepY * scaleY};
  return kZelError_None;
}

template <class T>
ZelError CZelDistortionCorrectionProc::Sample(Band& band) const {
  Plane<const T> from[4];
  const auto channels = static_cast<int32_t>(std::min(source_->planeCount, 4u));
  for (int32_t c = 0; c < channels; ++c)
    from[c] = source_->Samples<const T>(static_cast<uint32_t>(c))
                  .Part(static_cast<int32_t>(source_->ValidX()), static_cast<int32_t>(source_->ValidY()),
                        static_cast<int32_t>(source_->ValidWidth()), static_cast<int32_t>(source_->ValidHeight()));
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    T* to[4]{};
    for (int32_t c = 0; c < channels; ++c) to[c] = outputImage()->Samples<T>(static_cast<uint32_t>(c))[y];
    SampleMappedRow(from, to, channels, y, band.right(), mapping_);
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

ZelError CZelDistortionCorrectionProc::Process(Band& band) {
  return source_->bitsPerSample == 8 ? Sample<uint8_t>(band) : Sample<uint16_t>(band);
}
