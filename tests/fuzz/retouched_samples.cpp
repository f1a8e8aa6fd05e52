// Writes stored retouching of every kind into a folder: what fuzz_retouching starts from.
#include <cstdio>
#include <fstream>
#include <string>

#include "base/bytes.h"
#include "core/memory_stream.h"
#include "property/retouching/stamp_history.h"
#include "tests/fuzz/retouching_input.h"

using namespace zel;

namespace {

using Choices = test::RetouchingChoices;
using Bytes = std::vector<uint8_t>;

constexpr tagZelSize kSize = Choices::kPhotoSize;
// The turned geometry swaps width and height to match its 90 degrees.
constexpr ZelEditGeometry kUpright{kSize}, kTurned{{kSize.height, kSize.width}, 90, 3.5, 100, 0, 24};

Bytes Stored(CZelObject& history) {
  const auto stream = MakeZel<CZelMemoryStream>();
  Check(history.Write(*stream));
  const auto bytes = stream->view().span();
  // Copied out, because the stream and its memory go when this function returns.
  return {bytes.begin(), bytes.end()};
}

// The middle of it is dust.
CCopyStampPositionInfo Spot(tagZelPoint centre, uint32_t radius) {
  // A radius of 3 gives 7 by 7 cells, and the loop sets rows and columns 1 to 5 to 127. The radius
  // must be at least 2, or radius - 2 wraps round; the callers use 3, 4 and 11.
  const uint32_t side = 2 * radius + 1;
  Bytes cells(side * side);
  for (uint32_t row = radius - 2; row <= radius + 2; ++row) std::fill_n(&cells[row * side + radius - 2], 5, 127);
  auto spot = CCopyStampPositionInfo::Masked(centre, radius, {}, {});
  Check(spot.EncodeBrushMask(cells, {side, side}));
  return spot;
}

Bytes Stamps() {
  const auto history = MakeZel<CZelCopyStampHistoryData>(kSize);
  // Shape 0 goes with the upright photo and a dust radius of 11, shape 1 with the turned photo and
  // a radius of 3, so one history holds both.
  for (const uint32_t shape : {0, 1}) {
    history->AddCopyStampRecord(shape ? kTurned : kUpright, shape, 3, {25, 20}, {10, 8}, {}, 1);
    history->AddPosition(CCopyStampPositionInfo::Stamp({28, 24}, {13, 12}, 4, {}, 1));
    history->AddDustReductionRecord(shape ? kTurned : kUpright, Spot({24, 16}, shape ? 3 : 11), shape);
  }
  return Stored(*history);
}

Bytes ListedDust() {
  const auto history = MakeZel<CZelCopyStampHistoryData>(kSize);
  // Two spots on the same centre: a small one with an encoded mask and a larger one with none.
  history->SetDustDeleteRecords(kUpright, {Spot({24, 16}, 4), CCopyStampPositionInfo::Masked({24, 16}, 11, {}, {})});
  return Stored(*history);
}

Bytes Strokes() {
  const auto history = MakeZel<CZelPartAdjustmentHistoryData>(kSize);
  for (const ZelEditGeometry& geometry : {kUpright, kTurned}) {
    history->AddPartAdjustmentRecord(geometry, {10, 10}, 6, 50, 1);
    history->AddPosition(CCopyStampPositionInfo::SingleValue({25, 20}, 4, 100, 1));
  }
  return Stored(*history);
}

// With one speck, in the middle of a sensor of the photo's size.
Bytes CameraList() {
  // The widths are part of the format: the first four words take 4 bytes each, all later ones are
  // cast to 2. With the zeros, the list comes to 56 bytes.
  ByteWriter list(ByteOrder::Big);
  list.Put<uint8_t>(1).PutZeros(1);                                // version
  for (const uint32_t word : {9000, 10000, 8, 1}) list.Put(word);  // pupil distances, aperture
  for (const uint32_t word : {0u, 1u, kSize.width, kSize.height, kSize.width, kSize.height, 0u, 0u, 6000u, 100u})
    list.Put(static_cast<uint16_t>(word));  // grid, sensor, margins, pitch, distance of the dust
  list.PutZeros(10);
  for (const uint32_t word : {1u, kSize.width / 2, kSize.height / 2, 2u}) list.Put(static_cast<uint16_t>(word));
  return list.Take();
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) {
    std::printf("usage: %s FOLDER\n", arguments[0]);
    return 1;
  }
  // The index becomes the first byte of each file, by which the fuzzer picks its reader. The order
  // must therefore follow the kinds of edits in RetouchingChoices; strokes serve two of them.
  const Bytes kinds[Choices::kKindsOfEdits] = {Stamps(), ListedDust(), Strokes(), Strokes(), CameraList()};
  for (uint8_t edits = 0; edits < Choices::kKindsOfEdits; ++edits)
    for (uint8_t photo = 0; photo < Choices::kPhotos; ++photo)
      for (uint8_t use = 0; use < Choices::kUses; ++use) {
        // to_string makes digits of the three numbers, as in retouching-012.
        const std::string name = std::to_string(edits) + std::to_string(photo) + std::to_string(use);
        std::ofstream file(std::string(arguments[1]) + "/retouching-" + name, std::ios::binary);
        // Inserted as uint8_t, these go out as three raw bytes and not as digits. The fuzzer
        // copies them straight into its choices and takes what follows as the stored history.
        file << edits << photo << use;
        file.write(reinterpret_cast<const char*>(kinds[edits].data()), std::ssize(kinds[edits]));
      }
  return 0;
}
