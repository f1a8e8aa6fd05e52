/*
 * Reads a block of RGB pixels from the file and turns it into a planar image with black subtracted
 * and gains applied. Prepare loads the whole block, brings its samples to a common scale and
 * leaves in pixels_ a view of the part to show, in step_ the distance between the pixels to take.
 * Process then computes one band from these two and changes neither. As the view points into
 * block_, that image must live until the last band is done.
 */
#include "proc/raw/decode/stored_colours.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "container/picture_end.h"
#include "proc/raw/demosaic/valid_area.h"
#include "proc/raw/raw_values.h"
#include "property/image_area_record.h"

using namespace zel;

namespace {

uint32_t ModelOf(CZelPropertyServer& run) { return run.GetOr(prop::ModelKey, run.GetOr(prop::ModelID, 0)); }

// Samples as the file holds them, on 14 bits.
void WidenBytes(CZelPropertyServer& run, const std::vector<uint8_t>& bytes, uint16_t* out) {
  std::array<uint16_t, 256> levels{};
  if (run.GetPropertyData(kZelPropertySampleConversionTable, 0, sizeof levels, levels.data()) == kZelError_None) {
    for (uint16_t& level : levels) level = static_cast<uint16_t>(level * 4);
  } else {
    for (size_t i = 0; i < levels.size(); ++i) levels[i] = static_cast<uint16_t>(i * 16);
  }
  std::ranges::transform(bytes, out, [&levels](uint8_t byte) { return levels[byte]; });
}

// Works in place, and only for the oldest models, whose words are also swapped, and for the
// indices 8 and 9: the bytes 01 23 are read as 291 and become 1164. Samples of other models are
// left alone.
void ScaleWords(uint32_t model, uint16_t* samples, size_t count) {
  const bool bigEndian = IsOldestModel(model);
  if (const uint32_t index = GetModelIndex(model); !bigEndian && index != 8 && index != 9) return;
  for (size_t i = 0; i < count; ++i) {
    const uint16_t sample = bigEndian ? __builtin_bswap16(samples[i]) : samples[i];
    samples[i] = static_cast<uint16_t>(sample * 4);
  }
}

}  // namespace

bool ZelDecodesThumbnailReduced(uint32_t modelId) {
  return (ZelIsSystemCameraModel(modelId) || IsRecentModel(modelId)) && !WritesORW(modelId);
}

ZelError CZelTwainDecodeProc::Prepare(CZelImage*) {
  ZelImageAreaRecord area{};
  CZelStream* stream = run().stream();
  if (!stream || run().Get(prop::ReducedImageArea, &area) != kZelError_None || area.width == 0 || area.height == 0)
    return kZelError_DataMissing;

  const bool bytes = area.format == 8;
  // The products saturate, so that a huge size cannot wrap round and pass as a small one.
  const uint64_t samples = SaturatingProduct(uint64_t{area.width} * area.height, 3);
  const uint64_t needed = SaturatingProduct(samples, bytes ? 1 : 2), stored = std::min(area.size, needed);
  const OpenScope open(*stream);
  const uint64_t end = EndOfPictures(*stream, false);
  uint64_t read = 0;
  // Comparing with what is left behind the offset avoids a sum that could overflow; the first
  // condition keeps the subtraction from going below zero.
  if (area.offset > end || stored > end - area.offset) return kZelError_ReadPastEnd;
  // Must come before the block is created. For 160 x 120 pixels of 16 bits, 115200 bytes are
  // needed and at least 1800 must be stored.
  if (needed / 64 > stored) return kZelError_NotAnImage;  // a damaged size would fill gigabytes with black
  Check(stream->Seek(static_cast<int64_t>(area.offset), CZelStream::Origin::Begin));
  // What the file does not have stays black.
  block_ = CZelImage::Create({area.width, area.height}, kZelColorModel_RGB, kZelPixelOrder_Interleaved, false, 16);
  // Samples are written as one run, and the start of pixels_ is counted in the same way, so the
  // rows of the block must follow each other without padding.
  auto* out = reinterpret_cast<uint16_t*>(block_->planes[0]);
  if (bytes) {
    std::vector<uint8_t> narrow(stored);
    Check(stream->ReadData(stored, narrow.data(), &read));
    WidenBytes(run(), narrow, out);
  } else {
    Check(stream->ReadData(stored, out, &read));
    ScaleWords(ModelOf(run()), out, stored / 2);
  }
  if (read != stored) return kZelError_ReadPastEnd;

  // A rectangle that reaches outside the block moves into it.
  const tagZelFRect valid = FitValidArea({static_cast<double>(area.x), static_cast<double>(area.y),
                                          static_cast<double>(area.validWidth), static_cast<double>(area.validHeight)},
                                         area.width, area.height);
  Rect part{ToInt(valid.x), ToInt(valid.y), ToInt(valid.width), ToInt(valid.height)};
  if (part.empty()) part = {0, 0, area.width, area.height};
  // The width of the view counts samples, three for each pixel. In a block 160 pixels wide, a part
  // at x = 2, y = 1 starts at sample (160 + 2) * 3 = 486.
  pixels_ = {out + (part.y * area.width + part.x) * 3, block_->rowBytes, static_cast<int32_t>(part.width * 3),
             static_cast<int32_t>(part.height)};
  step_ = 1;
  if (ZelDecodesThumbnailReduced(run().GetOr(prop::ModelID, 0))) {
    const kZelProcessRatio ratio = run().values.ratio;
    step_ = ratio == kZelProcessRatio_Half      ? 2
            : ratio == kZelProcessRatio_Quarter ? 4
            : ratio == kZelProcessRatio_Eighth  ? 8
                                                : 1;
  }
  // Division drops an incomplete last step: 165 columns at step 2 give 82. A part smaller than one
  // step still gives one pixel.
  const tagZelSize size{static_cast<uint32_t>(std::max<int64_t>(part.width / step_, 1)),
                        static_cast<uint32_t>(std::max<int64_t>(part.height / step_, 1))};
  auto output = CZelImage::CreateUncleared(size, kZelColorModel_RGB, kZelPixelOrder_Planar, true, 16);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));
  return kZelError_None;
}

ZelError CZelTwainDecodeProc::Process(Band& band) {
  constexpr int32_t kMost = 16383;
  const CellValues blacks = run().GetOr(prop::ThumbnailBlackLevels, CellValues::Same(2048));
  CellValues gains = run().GetOr(prop::ChannelGains, CellValues::Same(1024));
  // 1024 stands for a gain of 1, so these models get no gains unless the picture is a small RAW.
  if (GetModelIndex(ModelOf(run())) < 23 && run().GetOr(prop::IsSmallRaw, 0) == 0) gains = CellValues::Same(1024);
  const int32_t black[3] = {blacks.red, blacks.green(), blacks.blue};
  int32_t gain[3] = {gains.red, gains.green(), gains.blue};
  // Only negative gains are replaced; a gain of 0 makes its channel black.
  for (int32_t& g : gain)
    if (g < 0) g = 1024;

  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    // Each pixel takes in its neighbours on the grid of the output, to the left and above.
    const uint16_t *row = pixels_[y * step_], *above = pixels_[std::max(y - 1, 0) * step_];
    for (int32_t c = 0; c < 3; ++c) {
      uint16_t* out = band.out(c)[y];
      for (int32_t x = band.left(); x < band.right(); ++x) {
        const int32_t at = x * step_ * 3 + c, left = std::max(x - 1, 0) * step_ * 3 + c;
        // The weights add up to 16: a sample of 1600 with 800 to the left, 800 above and 0
        // diagonally gives 1200. In the first column and row the pixel stands in for its missing
        // neighbour.
        const int32_t value = step_ == 1 ? row[at] : (9 * row[at] + 3 * row[left] + 3 * above[at] + above[left]) / 16;
        // With black at 2048 and a gain of 2048, a value of 3048 becomes 2000. The product needs
        // 64 bits, as a large gain would overflow 32.
        const int64_t light = int64_t{std::max(value - black[c], 0)} * gain[c] / 1024;
        out[x] = static_cast<uint16_t>(std::min<int64_t>(light, kMost));
      }
    }
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}
