#include "plugins/cameramodel/develop_blocks.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <initializer_list>

#include "ZelCore.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"

namespace {

static_assert(std::endian::native == std::endian::little);

struct BlockSize {
  uint32_t property, bytes;
};
constexpr BlockSize kSizes[] = {
    {kZelPropertyModelParameters, 1984},      {kZelPropertyModelCurves, 1918},
    {kZelPropertyModelMovieParameters, 520},  {kZelPropertyModelToneParameters, 112},
    {kZelPropertyModelShadowHighlight, 1768}, {kZelPropertyModelAutoBrightness, 160},
    {kZelPropertyModelBlock0F0C, 8},          {kZelPropertyModelBayerNoiseReduction, 48},
    {kZelPropertyRunChromaLimitTable0, 2048}, {kZelPropertyRunChromaLimitTable1, 2048},
    {kZelPropertyRunChromaLimitTable2, 2048}, {kZelPropertyRunChromaLimitTable3, 2048},
};

class Block {
 public:
  explicit Block(uint32_t bytes) : bytes_(bytes) {}

  template <class T>
  Block& Put(size_t offset, std::initializer_list<T> values) {
    for (const T value : values) {
      std::memcpy(bytes_.data() + offset, &value, sizeof value);
      offset += sizeof value;
    }
    return *this;
  }
  operator std::vector<uint8_t>() const { return bytes_; }

 private:
  std::vector<uint8_t> bytes_;
};

// A curve through two points, with the ranges of its input and output.
struct Curve {
  uint16_t x0, y0, x1, y1;
  uint16_t inputHigh = 4095, outputHigh = 4095;
};
void PutCurve(Block& block, size_t offset, const Curve& c) {
  block.Put<uint16_t>(offset, {10, 9, 2, c.x0, c.x1});
  block.Put<uint16_t>(offset + 134, {c.y0, c.y1});
  block.Put<uint16_t>(offset + 262, {c.inputHigh, 0, c.outputHigh, 0});
}

Block Curves(uint32_t modelId) {
  Block block(1918);
  constexpr size_t kRecord = 274;
  for (size_t i = 0; i < 7; ++i) PutCurve(block, i * kRecord, {0, 0, 16383, 16383});

  // The second tone curve doubles, to make up for what the data lost in front of it.
  const uint32_t index = GetModelIndex(modelId);
  const bool older = index < 90 && !ZelIsHighBitSystemCameraModel(modelId);
  PutCurve(block, 0, older ? Curve{0, 0, 16383, 32767, 4095, 8190} : Curve{0, 0, 16383, 32767, 16383, 32767});

  // Colour differences: a curve, or a gain whose unity depends on the camera.
  const auto kind = static_cast<int32_t>(!ZelIsSystemCameraModel(modelId));
  Curve chroma{0, 0, 255, 127};
  if (CheckModelIndexFeature(kind, static_cast<uint16_t>(index)) != 0) chroma = {0, 64, 255, 64};
  if (ZelIsGen100GroupModel(modelId)) chroma = {0, 256, 1023, 256};
  PutCurve(block, kRecord, chroma);

  block.Put<uint32_t>(570, {16383});  // the sensor's highest value, in a place that curves of two points do not use
  return block;
}

Block Parameters() {
  Block block(1984);
  block.Put<int16_t>(0, {721, -114, -303, 910, 303, 304, 114, 303});
  block.Put<int16_t>(24, {128, 128, 128, 128});
  block.Put<int16_t>(64, {1024, 1024, 1024, 1224, 2404, 468});
  return block;
}

Block ToneParameters() {
  Block block(112);
  block.Put<double>(0, {1, 100, 1, 1, 2, 0});
  block.Put<uint32_t>(48, {65535, 65535, 65535, 1023, 1023, 1023});
  // Where green clips, it follows red and blue: the higher of them by a part only, so that the colours of sunsets and
  // skies stay.
  block.Put<uint8_t>(76, {1}).Put<double>(80, {0.25, 0.25, 0.5, 0.5});
  return block;
}

Block ShadowHighlight() {
  Block block(1768);
  block.Put<uint32_t>(8, {768, 512, 192, 128}).Put<uint32_t>(28, {1}).Put<uint32_t>(36, {1});
  constexpr uint32_t shadows[] = {16, 24, 32, 40, 48}, highlights[] = {96, 104, 112, 120, 127};
  for (size_t i = 0; i < 5; ++i) {
    block.Put<uint32_t>(1160 + 36 * i, {shadows[i]});
    block.Put<uint32_t>(1412 + 36 * i, {highlights[i]});
  }
  return block;
}

// All colour stays up to `from`, none from `to` on. Channels clip one after the other, which colours the brightest
// places of a picture; so these have to lose it.
Block ChromaLimits(int32_t from, int32_t to) {
  Block block(2048);
  for (int32_t i = 0; i < 1024; ++i)
    block.Put<uint16_t>(2 * static_cast<size_t>(i),
                        {static_cast<uint16_t>(std::clamp(1024 * (to - i) / (to - from), 0, 1024))});
  return block;
}

Block AutoBrightness() {
  Block block(160);
  block.Put<double>(0, {1, -1, -1}).Put<int32_t>(24, {100, 400});
  block.Put<int32_t>(32, {0, 16, 32, 48, 64, 80, 96, 112}).Put<int32_t>(64, {128, 144, 160, 176, 192, 208, 224, 240});
  block.Put<int32_t>(96, {1, 1, 0, 64, 4095, 16383}).Put<int32_t>(136, {100000, 100001, 1, 1, 1});
  return block;
}

}  // namespace

uint32_t NeutralDevelopBlockSize(uint32_t property) {
  for (const BlockSize& block : kSizes)
    if (block.property == property) return block.bytes;
  return 0;
}

std::vector<uint8_t> NeutralDevelopBlock(uint32_t property, uint32_t modelId) {
  switch (property) {
    case kZelPropertyModelParameters:
      return Parameters();
    case kZelPropertyModelCurves:
      return Curves(modelId);
    case kZelPropertyModelToneParameters:
      return ToneParameters();
    case kZelPropertyModelShadowHighlight:
      return ShadowHighlight();
    case kZelPropertyModelAutoBrightness:
      return AutoBrightness();
    case kZelPropertyModelBayerNoiseReduction:
      return Block(48).Put<double>(0, {8.0, 50.0, 0.8, 0.0, 0.7}).Put<int32_t>(40, {1});
    case kZelPropertyRunChromaLimitTable2:
      return ChromaLimits(840, 940);  // by luminance
    case kZelPropertyRunChromaLimitTable0:
    case kZelPropertyRunChromaLimitTable1:
    case kZelPropertyRunChromaLimitTable3:
      return ChromaLimits(1024, 1025);
    default:
      return std::vector<uint8_t>(NeutralDevelopBlockSize(property));
  }
}
