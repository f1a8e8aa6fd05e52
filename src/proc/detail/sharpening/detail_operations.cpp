/*
 * Runs the two steps of sharpening over the picture in strips. FindDetailOperation sends each tile
 * through DetailFilters and then DetailSynthesis, which writes signed corrections into the output;
 * AddDetailOperation adds such corrections to the luma and converts the row to red, green and
 * blue. Both refuse pictures whose sizes or formats do not match before they touch a sample.
 */
#include "proc/detail/sharpening/detail_operations.h"

#include "base/vectorised.h"
#include "proc/colour/colour_models.h"
#include "proc/detail/sharpening/detail_synthesis.h"
#include "proc/detail/sharpening/sharp_parameters.h"
#include "proc/detail/work_planes.h"
#include "proc/reported_rows.h"

namespace zel {
namespace {

bool IsPlaneFor(const CZelImage& plane, const CZelImage& output) {
  return LuminancePlane(plane) && HaveSameSize(plane, output);
}

ZEL_VECTORISED void AddDetail(const uint16_t* luma, const int16_t* detail, uint16_t* out, int32_t width) {
  // Detail counts in quarters: 10 added to a luma of 1000 makes 1040.
  for (int32_t x = 0; x < width; ++x) out[x] = Clamp16(luma[x] + 4 * detail[x]);
}

}  // namespace

ZelError FindDetailOperation(const OperationCall& call) {
  using namespace sharpening;
  const CZelImage *picture = call.sources[0], *map = call.sources[1];
  if (!picture || !IsPlaneFor(*picture, call.output) || (map && !IsPlaneFor(*map, call.output)) ||
      !IsPlanar16(call.output))
    return kZelError_NullPointer;
  const Plane<const uint16_t> luminance = LuminancePlane(*picture);
  const Plane<const uint16_t> gain = map ? LuminancePlane(*map) : Plane<uint16_t>();
  const Plane<int16_t> correction = call.output.Samples<int16_t>(0);

  // DetailFilters keeps a reference to the block, which therefore has to live as long as the
  // strips run.
  const auto block = LoadSharpParameters(call.run);
  const DetailLog log(*picture);
  const DetailFilters filters(call.run, *block);
  const DetailSynthesis synthesis(call.run, *block, *picture, log);
  // Strips are as high as a tile, as Filter takes its rows from top on and is not told where the
  // strip ends.
  const ZelError result = ReportedRows(call, luminance.height(), kTileHeight, [&](int32_t top, int32_t) {
    TileMemory memory;
    for (int32_t left = 0; left < luminance.width(); left += kTileWidth)
      synthesis.Correct(filters.Filter(luminance, gain, left, top, memory), correction);
  });
  // Comes after the strips, as each of them adds its part to the planes.
  log.Write();
  return result;
}

ZelError AddDetailOperation(const OperationCall& call) {
  const CZelImage *picture = call.sources[0], *detail = call.sources[1];
  const CZelImage& output = call.output;
  if (!picture || !IsPlanar16(*picture) || picture->planeCount < 3 || !HaveSameSize(*picture, output) ||
      !IsPlanar16(output) || output.planeCount < 3 || (detail && !IsPlaneFor(*detail, output)))
    return kZelError_NullPointer;
  const RecipedColours colours(call.run);
  const auto width = static_cast<int32_t>(output.width);
  return ReportedRows(call, static_cast<int32_t>(output.height), 32, [&](int32_t begin, int32_t end) {
    Scratch<uint16_t> line;
    uint16_t* sharpened = line.Get(output.width);
    for (int32_t y = begin; y < end; ++y) {
      const auto in = [&](uint32_t c) { return picture->Samples<const uint16_t>(c)[y]; };
      const auto out = [&](uint32_t c) { return output.Samples<uint16_t>(c)[y]; };
      // The sum goes to a row of its own, which leaves the source as it is.
      if (detail) AddDetail(in(0), detail->Samples<const int16_t>(0)[y], sharpened, width);
      colours.Convert(detail ? sharpened : in(0), in(1), in(2), out(0), out(1), out(2), width);
    }
  });
}

}  // namespace zel
