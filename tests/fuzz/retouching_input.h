// What an input of fuzz_retouching means: one byte for each choice, then the stored form of the edits. Only those are
// changed by the search, so it loses no time on the rest of a photo file.
#pragma once

#include <cstdint>

#include "ZelCore.h"

namespace zel::test {

struct RetouchingChoices {
  static constexpr tagZelSize kPhotoSize{48, 32};

  enum Edits : uint8_t { kStamps, kListedDust, kTones, kMoire, kCameraList, kKindsOfEdits };
  enum Photo : uint8_t { kUpright, kTurned, kStraightened, kRawWithLens, kPhotos };
  enum Use : uint8_t { kWholeAndPart, kReduced, kEdited, kUses };

  uint8_t edits, photo, use;  // each counts modulo the number of its kinds
};

}  // namespace zel::test
