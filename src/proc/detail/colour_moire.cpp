#include "proc/detail/colour_moire.h"

#include <algorithm>
#include <atomic>

#include "base/parallel.h"
#include "proc/step_pictures.h"
#include "run/geometry/reduction.h"

using namespace zel;

CZelColorMoireReductionProc::CZelColorMoireReductionProc(ZelRef<CZelPropertyServer> server)
    : CZelBaseProc(std::move(server), kStepMoire) {}

int32_t CZelColorMoireReductionProc::LevelOfRun() const {
  if (fixedLevel != 0) return fixedLevel;
  if (!run().IsOn(prop::ColorMoireReduction)) return 0;
  return static_cast<int32_t>(run().GetOr(prop::ColorMoireReduction, 0));
}

ZelError CZelColorMoireReductionProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source) return kZelError_NoInputImage;
  level_ = LevelOfRun();
  if (level_ < 1 || level_ > 5 || source->ValidWidth() == 0 || source->ValidHeight() == 0) level_ = 0;
  if (level_ == 0) {
    SetOutputImage(ZelRef<CZelImage>::Retain(source));
    return kZelError_None;
  }
  const bool whole = source->ValidWidth() == source->width && source->ValidHeight() == source->height;
  auto [picture, inPlace] = InPlaceOrCopy(*source, source->channels == 3 && (whole || wholePicture));
  inPlace_ = inPlace;
  SetOutputImage(std::move(picture));
  return kZelError_None;
}

// One band: blocks reach over the edges of any bands. Each of the three loops spreads over the workers.
template <class T>
ZelError CZelColorMoireReductionProc::Reduce(Band& band) {
  const CZelImage& picture = *outputImage();
  std::array<int, 3> channels;
  if (!FindColourChannels(picture, channels)) return kZelError_NoInputImage;
  const auto whole = [](uint32_t value) { return static_cast<int32_t>(value); };
  const int32_t left = wholePicture ? 0 : whole(picture.ValidX()), top = wholePicture ? 0 : whole(picture.ValidY());
  const int32_t width = whole(wholePicture ? picture.width : picture.ValidWidth());
  const int32_t height = whole(wholePicture ? picture.height : picture.ValidHeight());
  ColourPlanes<T> to;
  ColourPlanes<const T> from;
  for (size_t c = 0; c < 3; ++c) {
    to[c] = band.out<T>(channels[c]).Part(left, top, width, height);
    from[c] = inPlace_ ? Plane<const T>(to[c]) : band.in<T>(channels[c]).Part(left, top, width, height);
  }

  // Tiles are quarters of blocks. Tile row -1, which lies outside the picture, is row 0 of these tables.
  const MoireStrength strength = MoireStrengthOf(level_, ZelSelectReductionLevel(run().values));
  const int32_t half = strength.block / 2;
  const int32_t tileColumns = (width + half - 1) / half, tileRows = (height + half - 1) / half;
  const auto at = [](int32_t row, int32_t columns, int32_t column) {
    return static_cast<size_t>(row) * static_cast<size_t>(columns) + static_cast<size_t>(column);
  };
  const auto products = MakePlaneBuffer<ColourProducts>(at(tileRows + 2, tileColumns + 2, 0));
  ZelError error = ParallelRows(tileRows + 2, [&](int32_t begin, int32_t end) {
    for (int32_t i = begin; i < end; ++i)
      ProductsOfTiles(from, (i - 1) * half, half, products.get() + at(i, tileColumns + 2, 0));
  });
  if (error != kZelError_None) return error;

  const auto mixes = MakePlaneBuffer<ColourMix>(at(tileRows + 1, tileColumns + 1, 0));
  error = ParallelRows(tileRows + 1, [&](int32_t begin, int32_t end) {
    for (int32_t i = begin; i < end; ++i) {
      for (int32_t j = 0; j < tileColumns + 1; ++j) {
        const ColourProducts* tile = products.get() + at(i, tileColumns + 2, j);
        ColourProducts block = tile[0];
        block += tile[1];
        block += tile[tileColumns + 2];
        block += tile[tileColumns + 3];
        mixes[at(i, tileColumns + 1, j)] = MoireMixOf(block, strength);
      }
    }
  });
  if (error != kZelError_None) return error;
  if (error = band.ReportPercent(40); error != kZelError_None) return error;

  const std::vector<uint16_t> window = MoireWindow(strength.block);
  std::atomic<int32_t> done = 0;
  return ParallelRows(tileRows, [&](int32_t begin, int32_t end) -> ZelError {
    for (int32_t i = begin; i < end; ++i) {
      for (int32_t j = 0; j < tileColumns; ++j) {
        const ColourMix* mix = mixes.get() + at(i, tileColumns + 1, j);
        const uint16_t* lower = window.data() + at(half, strength.block, 0);
        const MoireCover cover{{mix[0], mix[1], mix[tileColumns + 1], mix[tileColumns + 2]},
                               {lower + half, lower, window.data() + half, window.data()},
                               strength.block};
        const int32_t x = j * half, y = i * half, w = std::min(half, width - x), h = std::min(half, height - y);
        ColourPlanes<T> out;
        ColourPlanes<const T> in;
        for (size_t c = 0; c < 3; ++c) in[c] = from[c].Part(x, y, w, h), out[c] = to[c].Part(x, y, w, h);
        if (std::ranges::any_of(cover.mixes, &ColourMix::changes)) {
          BlendMoireBlocks(in, out, cover);
        } else if (!inPlace_) {  // no moire here: the pixels stay exactly as they are
          for (size_t c = 0; c < 3; ++c)
            for (int32_t row = 0; row < h; ++row) std::copy_n(in[c][row], w, out[c][row]);
        }
      }
      const double percent = 40 + 60.0 * ++done / tileRows;
      if (const ZelError stopped = band.ReportPercent(percent); stopped != kZelError_None) return stopped;
    }
    return kZelError_None;
  });
}

ZelError CZelColorMoireReductionProc::Process(Band& band) {
  if (level_ == 0) return kZelError_None;
  return outputImage()->bitsPerSample == 8 ? Reduce<uint8_t>(band) : Reduce<uint16_t>(band);
}
