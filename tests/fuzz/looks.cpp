// Archives, cached profiles, preset blocks and the curves of a camera from anywhere: whatever the bytes, they give
// colours or nothing.
#include <algorithm>
#include <cstring>

#include "colour/looks/model_tables.h"
#include "colour/looks/preset_archive.h"
#include "platform/profiledata/profile_data.h"

using namespace zel;

namespace {

// Reading alone would leave the parsed values unused; making a table puts them to work.
void Use(const ColourChange& change) { ColourTable::Of(3, change); }

void ReadRecord(ByteView record) {
  if (const auto tables = ArchiveTables::Read(record)) Use(tables->formula);
  UnpackArchiveProfile(record);
}

void ReadPresetBlocks(ByteView bytes) {
  if (const auto block = PresetTableBlock::Read(bytes)) Use(block->table);
  // Each part is read on its own from the start of the same bytes and falls back to its default,
  // so one that can't be read does not keep the others from being used.
  ColourFormula formula;
  formula.firstCurves = ChannelCurves::Read(bytes.Part(0, ChannelCurves::kBytes)).value_or(ChannelCurves());
  formula.matrix = ColourMatrix::Read(bytes).value_or(ColourMatrix());
  formula.firstHues = HueTable::Read(bytes, {.mostQuadruples = 5, .packed = false}).value_or(HueTable());
  Use(formula);
}

void ReadCurves(ByteView bytes) {
  if (bytes.size() != sizeof(ZelPresetCurveBlock)) return;
  ModelTableRequest request;
  std::memcpy(&request.curves, bytes.data(), bytes.size());
  // Part of the curves doubles as the selector. A choice of 0x105 gives model 0x00000804, no
  // series, strength 65 % 3 = 2 and stage 1. The remainders keep strength and stage within 0 to 2.
  const uint32_t choice = request.curves.tail[43];
  request.model = choice & 1 ? 0x00000804 : 0x04100000;
  request.series = choice & 2;
  request.strength = (choice >> 2) % 3;
  request.stage = static_cast<ModelTableRequest::Stage>((choice >> 8) % 3);
  ComputeModelPresetTable(request);
  BuildLegacyModelPresetTable(request);
  BuildCurveSegments(request);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ByteView bytes(data, size);
  ReadRecord(FindArchiveRecord(bytes, "A"));
  ReadPresetBlocks(bytes);
  ReadCurves(bytes);
  IsIntactProfileData(bytes);
  // Converting a space to itself needs only one that can be read.
  if (const auto space = RgbSpace::Read(bytes)) Use(space->ConversionTo(*space));
  return 0;
}
