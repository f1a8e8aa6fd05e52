/*
 * Estimates the veil over a photo and turns it into an offset for each pixel. The darkest of red,
 * green and blue is taken at each pixel, capped by a level measured on the shrink image of the
 * run. Then come the darkest sample of the square around each pixel and the mean of those, scaled
 * by strength. Each result fills a plane of the output that the next pass reads, so the passes
 * have to run in order, and the working planes are overwritten at the end.
 */
#include "proc/detail/lighting/flare.h"

#include <vector>

#include "base/scratch.h"
#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "proc/detail/lighting/shrink_image.h"
#include "proc/detail/lighting/stops.h"
#include "proc/detail/work_planes.h"
#include "proc/reported_rows.h"
#include "property/preset_records.h"
#include "run/geometry/picture_window.h"

namespace zel {
namespace {

constexpr int32_t kRadius = 6;                    // of an area, at full size
constexpr int32_t kThickestVeil = 16383 / 50;     // more than this is the scene itself
constexpr float kShares[] = {0.2f, 0.35f, 0.5f};  // of the veil that goes, by strength

// The cap `most` also bounds the sums that OffsetRow later makes in 16 bits.
ZEL_VECTORISED void DarkChannelRow(const CZelImage& picture, int32_t y, uint16_t most, uint16_t* __restrict out) {
  const auto row = [&](uint32_t c) { return picture.Samples<const uint16_t>(c)[y]; };
  const uint16_t *red = row(0), *green = row(1), *blue = row(2);
  const auto width = static_cast<int32_t>(picture.width);
  for (int32_t x = 0; x < width; ++x) out[x] = std::min(std::min(red[x], green[x]), std::min(blue[x], most));
}

// A veil lies over all of a photo, so it is no brighter than its darkest hundredth.
uint16_t VeilOfPhoto(CZelPropertyServer& run) {
  // Without the shrink image there is nothing to measure, so only the fixed cap of 327 holds.
  if (!run.shrinkImage) return kThickestVeil;
  const auto shrunk = BalancedShrinkImage(run, false);
  std::vector<uint16_t> dark(size_t{shrunk->width} * shrunk->height);
  for (uint32_t y = 0; y < shrunk->height; ++y)
    DarkChannelRow(*shrunk, static_cast<int32_t>(y), kThickestVeil, &dark[size_t{y} * shrunk->width]);
  // For 60000 samples this is index 600, so a few black pixels do not bring the veil down to 0.
  const auto hundredth = dark.begin() + std::ssize(dark) / 100;
  std::ranges::nth_element(dark, hundredth);
  return *hundredth;
}

// Joins the samples of the square around each pixel of a row. `columns` has room for the radius on both sides.
template <class Join>
inline void JoinSquares(Plane<const uint16_t> in, int32_t y, int32_t radius, uint16_t* __restrict columns,
                        uint16_t* __restrict out, Join join) {
  // A square can be joined by columns first and then along the row, which takes 12 + 12 joins a
  // pixel at radius 6 instead of 168.
  const int32_t width = in.width();
  uint16_t* inside = columns + radius;
  std::copy_n(in.ClampedRow(y - radius), width, inside);
  for (int32_t i = 1 - radius; i <= radius; ++i) {
    const uint16_t* row = in.ClampedRow(y + i);
    for (int32_t x = 0; x < width; ++x) inside[x] = join(inside[x], row[x]);
  }
  // The edge values are repeated outwards, so the last loop needs no tests at the borders.
  std::fill_n(columns, radius, inside[0]);
  std::fill_n(inside + width, radius, inside[width - 1]);
  // The window of pixel x is columns[x] to columns[x + 2 * radius], centred on inside[x].
  std::copy_n(columns, width, out);
  for (int32_t i = 1; i <= 2 * radius; ++i)
    for (int32_t x = 0; x < width; ++x) out[x] = join(out[x], columns[x + i]);
}

ZEL_VECTORISED void DarkestRow(Plane<const uint16_t> in, int32_t y, int32_t radius, uint16_t* columns, uint16_t* out) {
  JoinSquares(in, y, radius, columns, out, [](uint16_t a, uint16_t b) { return std::min(a, b); });
}

// At radius 6 a sum has 169 samples of at most 327. That makes 55263, which fits the 16-bit rows
// of JoinSquares; a larger radius or cap may not.
static_assert((2 * kRadius + 1) * (2 * kRadius + 1) * kThickestVeil <= UINT16_MAX);
// The mean of the darkest samples around a pixel is smooth, and never more than the pixel has. Whites stay white.
ZEL_VECTORISED void OffsetRow(Plane<const uint16_t> darkest, const uint16_t* developed, int32_t y, int32_t radius,
                              float share, uint16_t* columns, uint16_t* __restrict out) {
  JoinSquares(darkest, y, radius, columns, out, [](uint16_t a, uint16_t b) { return static_cast<uint16_t>(a + b); });
  // Division by the area makes a mean, and the 2 gives the doubled offset: a share of 0.35 with
  // 200 throughout the square gives about 140, twice 70, before the ramp.
  const float factor = 2 * share / static_cast<float>((2 * radius + 1) * (2 * radius + 1));
  for (int32_t x = 0; x < darkest.width(); ++x)
    out[x] = static_cast<uint16_t>(static_cast<int32_t>(out[x] * factor * Ramp<float>(developed[x], 64000, 48000)));
}

}  // namespace

// A record that cannot be read counts as a no.
bool CameraRemovesFlare(CZelPropertyServer& run) {
  uint16_t allowed = 0;  // the first word of the record
  return run.StateOf(prop::AutoBrightness) != 0 && IsRecentModel(run.GetOr(prop::ModelID, 0)) &&
         ReadRecord(run, kZelPropertyTkrRecord, &allowed) && allowed == 1;
}

ZelError FlareOperation(const OperationCall& call) {
  const CZelImage& output = call.output;
  for (const CZelImage* source : {call.sources[0], call.sources[1]})
    if (!source || !IsPlanar16(*source) || source->planeCount < 3 || !HaveSameSize(*source, output))
      return kZelError_NullPointer;
  if (!HasFourPlanes(output)) return kZelError_NullPointer;
  // A working scale of 0.5 gives a radius of 3. The upper bound keeps the sums within the
  // assertion above.
  const int32_t radius = std::clamp(RoundToInt(kRadius * WorkingScale(call.run.values)), 1, kRadius);
  const float share = kShares[std::min(call.run.GetOr(prop::AutoBrightness, 1), 2u)];
  const uint16_t veil = VeilOfPhoto(call.run);

  // Two planes of the output hold what is found on the way.
  const Plane<uint16_t> offsets = output.Samples<uint16_t>(0), dark = output.Samples<uint16_t>(1),
                        darkest = output.Samples<uint16_t>(2), unused = output.Samples<uint16_t>(3);
  // Green alone decides how far the offset fades, so all three colours lose the same amount.
  const Plane<const uint16_t> developed = call.sources[1]->Samples<const uint16_t>(1);
  const int32_t width = offsets.width();
  double done = 0;
  const auto pass = [&](auto&& row) {
    const auto strip = [&](int32_t begin, int32_t end) {
      Scratch<uint16_t> line;
      uint16_t* columns = line.Get(static_cast<uint64_t>(width + 2 * radius));
      for (int32_t y = begin; y < end; ++y) row(y, columns);
    };
    done += 25;
    // A failure has to end the work here, before the next pass reads an unfinished plane.
    Check(ReportedRows(call, offsets.height(), 32, strip, done - 25, done));
  };
  pass([&](int32_t y, uint16_t*) { DarkChannelRow(*call.sources[0], y, veil, dark[y]); });
  // This pass and the next read neighbouring rows of the plane before, so that plane must be
  // complete and cannot be filled in place.
  pass([&](int32_t y, uint16_t* columns) { DarkestRow(dark, y, radius, columns, darkest[y]); });
  pass([&](int32_t y, uint16_t* columns) { OffsetRow(darkest, developed[y], y, radius, share, columns, offsets[y]); });
  pass([&](int32_t y, uint16_t*) {
    std::copy_n(offsets[y], width, dark[y]);
    std::copy_n(offsets[y], width, darkest[y]);
    std::fill_n(unused[y], width, 0);
  });
  return kZelError_None;
}

}  // namespace zel
