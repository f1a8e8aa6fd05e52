/*
 * Splits a large picture into strips and runs the operation on them one after the other, with the
 * source and the output whole throughout. DivideRaw plans rows and progress, and
 * RunDividedRawOperation tells the run which strip is being made. Afterwards it puts back the
 * region and the valid area, also when a strip has failed.
 */
#include "proc/raw/demosaic/divided_raw.h"

#include <algorithm>

#include "colour/white_balance/raw_clip_levels.h"
#include "core/resource_files.h"
#include "property/process_wide.h"

namespace zel {
namespace {

// Two switches for looking for faults keep a picture in one piece.
bool MayDivide(CZelPropertyServer& run) {
  if (run.GetOr(prop::UsesKTOStep, 0) != 0) return false;
  if (ZelIsLensDebuggingOn() && ReadSwitch(u"prs.ini", "disableDevidedRaw") == 1) return false;
  uint8_t folder[256];
  // A dump mode forbids parts only together with a folder: when reading the folder fails, the
  // picture may still be divided.
  return run.GetOr(prop::RunDumpMode, 0) == 0 ||
         run.GetPropertyData(kZelPropertyRunDumpFolder, 0, sizeof folder, folder) != kZelError_None;
}

void TellRegion(CZelPropertyServer& run, const tagZelRect& region) {
  if (CZelProcessData* process = run.processData()) process->SetIfHeld(prop::RunRegionRect, region);
}

}  // namespace

std::vector<RawPart> DivideRaw(uint32_t width, uint32_t height, uint32_t limit) {
  const uint64_t pixels = uint64_t{width} * height;
  // Rounds down, so 50 million pixels with a limit of 20 million make two parts. A limit of 0
  // means one part.
  const auto count = static_cast<int32_t>(limit ? std::clamp<uint64_t>(pixels / limit, 1, 8) : 1);
  // A height of 4000 in three parts gives 1333, cut to 1328; the last part takes the remaining
  // 1344 rows. Pictures too low for 16 rows a part stay whole.
  const int32_t rows = static_cast<int32_t>(height) / count / 16 * 16;
  if (count == 1 || rows == 0) return {{0, static_cast<int32_t>(height), 0, 100}};
  std::vector<RawPart> parts;
  for (int32_t i = 0; i < count; ++i) {
    // A whole number, 33 for three parts; the last one ends at 100 to make up for what the
    // division lost.
    const int32_t weight = 100 / count;
    const bool last = i == count - 1;
    parts.push_back({i * rows, last ? static_cast<int32_t>(height) - i * rows : rows, double{1} * i * weight,
                     last ? 100.0 : double{1} * (i + 1) * weight});
  }
  return parts;
}

ZelError RunDividedRawOperation(Operation operation, const OperationCall& call, const tagZelRect& region) {
  const CZelImage& source = *call.sources[0];
  const uint32_t model = call.run.GetOr(prop::ModelID, 0);
  // Operations other than DemosaicFull get a limit of 0 and run in one piece.
  const uint32_t limit =
      operation == Operation::DemosaicFull && MayDivide(call.run) ? ZelGetDividedRawPixelLimit(model) : 0;
  const std::vector<RawPart> parts = DivideRaw(source.width, source.height, limit);
  // Holds for the time of the operation; the valid area of the source follows at the end.
  call.output.SetValidRect(0, 0, source.width, source.height);
  ZelError result = kZelError_None;
  for (const RawPart& part : parts) {
    OperationCall one = call;
    if (parts.size() > 1) {
      TellRegion(call.run, {region.x, region.y + part.top, region.width, part.height});
      one.area = {0, part.top, static_cast<int32_t>(source.width), part.height};
      // Maps the share of the part into the range of the call: 33 to 66 percent of 0 to 90 is 29.7
      // to 59.4.
      one.begin = call.begin + part.begin * (call.end - call.begin) / 100;
      one.end = call.begin + part.end * (call.end - call.begin) / 100;
    }
    result = RunOperation(operation, one);
    // Leaves the loop instead of returning, so that the lines below still restore the region.
    if (result != kZelError_None) break;
  }
  if (parts.size() > 1) TellRegion(call.run, region);
  call.output.validRect = source.validRect;
  return result;
}

}  // namespace zel
