/*
 * Fills the binary parameter blocks of a camera model with constant values. DevelopBlockSize tells
 * the caller how much room a block needs, and WriteDevelopBlock clears that much and then lets one
 * writer per kind of block place its numbers at fixed byte offsets. The writers set only what
 * differs from zero and count on that clearing. Only the curves depend on the camera model.
 */
#include "platform/cameramodel/develop_blocks.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>

#include "ZelCore.h"
#include "base/bytes.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "camera/raw_levels.h"

namespace zel {
namespace {

struct BlockSize {
  uint32_t id, bytes;
};
constexpr BlockSize kBlocks[] = {{kZelPropertyModelParameters, 1984},      {kZelPropertyModelCurves, 1918},
                                 {kZelPropertyModelMovieParameters, 520},  {kZelPropertyModelToneParameters, 112},
                                 {kZelPropertyModelShadowHighlight, 1768}, {kZelPropertyModelAutoBrightness, 160},
                                 {kZelPropertyModelBlock0F0C, 8},          {kZelPropertyModelBayerNoiseReduction, 48},
                                 {kZelPropertyRunChromaLimitTable0, 2048}, {kZelPropertyRunChromaLimitTable1, 2048},
                                 {kZelPropertyRunChromaLimitTable2, 2048}, {kZelPropertyRunChromaLimitTable3, 2048}};

template <class T>
void Put(uint8_t* at, std::initializer_list<T> values) {
  // The type given by the caller decides the width of each value and so the place of the next:
  // three uint16_t values fill bytes 0 to 5. The room is not checked.
  for (const T value : values) {
    StoreAs(at, value);
    at += sizeof value;
  }
}

// Colours and luminance in the proportions that every other part of the engine uses.
void WriteParameters(uint8_t* out) {
  Put<int16_t>(out, {721, -114, -303, 910, 303, 304, 114, 303});
  Put<int16_t>(out + 24, {128, 128, 128, 128});
  Put<int16_t>(out + 64, {1024, 1024, 1024, 1224, 2404, 468});
}

struct Point {
  uint16_t x, y;
};
struct Range {
  uint16_t inputHigh, outputHigh;
};
// Writes a curve of two points. Counted in 16-bit numbers, three come first, then 64 places for x,
// 64 for y, and the range. The x values thus lie at bytes 6 and 8, the y values at 134 and 136,
// and the range starts at byte 262. The places of unused points are not written.
void WriteCurve(uint8_t* out, Point first, Point last, Range range = {4095, 4095}) {
  constexpr size_t kPoints = 64;
  Put<uint16_t>(out, {10, 9, 2, first.x, last.x});
  Put<uint16_t>(out + 2 * (3 + kPoints), {first.y, last.y});
  Put<uint16_t>(out + 2 * (3 + 2 * kPoints), {range.inputHigh, 0, range.outputHigh, 0});
}

void WriteCurves(uint32_t model, uint8_t* out) {
  // Seven curves of 274 bytes make the 1918 bytes listed in kBlocks; changing one number means
  // changing the other.
  constexpr size_t kCurveBytes = 274, kCurveCount = 7;
  constexpr uint16_t kMost = 16383;
  // All curves start as straight lines; the first two are overwritten below.
  for (size_t i = 0; i < kCurveCount; ++i) WriteCurve(out + i * kCurveBytes, {0, 0}, {kMost, kMost});

  // Colour differences have twice the scale; older cameras count in 12 bits.
  const uint32_t index = GetModelIndex(model);
  // Both conditions must hold: a model with an index below 90 still gets the wide range when it
  // counts as a high-bit system camera.
  const bool in12Bits = !ZelIsHighBitSystemCameraModel(model) && index < 90;
  // Twice the scale shows in both ranges: 8190 is 2 * 4095, and 32767 is 2 * 16383 + 1.
  WriteCurve(out, {0, 0}, {kMost, 32767}, in12Bits ? Range{4095, 8190} : Range{kMost, 32767});

  // A curve for some cameras, for the others a table of gains that changes nothing.
  uint8_t* const chroma = out + kCurveBytes;
  // Tested first, so a model of this group never reaches the feature check.
  if (ZelIsGen100GroupModel(model)) {
    WriteCurve(chroma, {0, 256}, {1023, 256});
  } else if (CheckModelIndexFeature(!ZelIsSystemCameraModel(model), static_cast<uint16_t>(index)) != 0) {
    WriteCurve(chroma, {0, 64}, {255, 64});
  } else {
    WriteCurve(chroma, {0, 0}, {255, 127});
  }
  // The third curve starts at byte 548, so byte 570 falls on the x values of its points 8 and 9,
  // while the curve uses only points 0 and 1.
  Put<uint32_t>(out + 570, {kMost});  // the level of the sensor; lies in unused points of the third curve
}

void WriteToneParameters(uint8_t* out) {
  Put<double>(out, {0, 100, 1, 1, 2, 0});
  Put<uint32_t>(out + 48, {65535, 65535, 65535, 1023, 1023, 1023});
}

void WriteShadowHighlight(uint8_t* out) {
  Put<uint32_t>(out + 8, {768, 512, 192, 128});  // sizes of the small pictures that the steps compare with
  Put<uint32_t>(out + 28, {1});
  Put<uint32_t>(out + 36, {1});
  constexpr size_t kRecord = 36;
  constexpr uint32_t kShadows[] = {16, 24, 32, 40, 48}, kHighlights[] = {96, 104, 112, 120, 127};
  for (size_t i = 0; i < std::size(kShadows); ++i) {
    // The two lists start 252 bytes apart, which is seven records of 36, so the five records
    // written here do not reach the highlights.
    Put<uint32_t>(out + 1160 + i * kRecord, {kShadows[i]});
    Put<uint32_t>(out + 1412 + i * kRecord, {kHighlights[i]});
  }
}

void WriteAutoBrightness(uint8_t* out) {
  Put<double>(out, {1, -1, -1});
  Put<int32_t>(out + 24, {100, 400});
  for (int32_t i = 0; i < 8; ++i) {
    // Both tables lie end to end and form one ramp in steps of 16: 0 to 112 from byte 32, then 128
    // to 240 from byte 64.
    Put<int32_t>(out + 32 + 4 * i, {16 * i});
    Put<int32_t>(out + 64 + 4 * i, {128 + 16 * i});
  }
  Put<int32_t>(out + 96, {1, 1, 0, 64, 4095, 16383});
  Put<int32_t>(out + 136, {100000, 100001, 1, 1, 1});
}

}  // namespace

uint32_t DevelopBlockSize(uint32_t id) {
  const auto* found = std::ranges::find(kBlocks, id, &BlockSize::id);
  return found == std::end(kBlocks) ? 0 : found->bytes;
}

void WriteDevelopBlock(uint32_t id, uint32_t model, uint8_t* out) {
  // `out` must hold the full size of the block. For an unknown id the size is 0 and nothing is
  // written at all.
  std::memset(out, 0, DevelopBlockSize(id));
  switch (id) {
    case kZelPropertyModelParameters:
      return WriteParameters(out);
    case kZelPropertyModelCurves:
      return WriteCurves(model, out);
    case kZelPropertyModelToneParameters:
      return WriteToneParameters(out);
    case kZelPropertyModelShadowHighlight:
      return WriteShadowHighlight(out);
    case kZelPropertyModelAutoBrightness:
      return WriteAutoBrightness(out);
    case kZelPropertyModelBayerNoiseReduction:
      Put<double>(out, {8, 50, 0.8, 0, 0.7});
      return Put<int32_t>(out + 40, {1});
    case kZelPropertyRunChromaLimitTable0:
    case kZelPropertyRunChromaLimitTable1:
    case kZelPropertyRunChromaLimitTable2:
    case kZelPropertyRunChromaLimitTable3:
      // 1024 entries of two bytes fill the whole 2048 bytes.
      for (size_t i = 0; i < 1024; ++i) Put<uint16_t>(out + 2 * i, {1024});
      return;
    default:
      return;  // zeros are neutral
  }
}

}  // namespace zel
