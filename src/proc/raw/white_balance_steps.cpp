/*
 * Multiplies decoded samples by white balance gains, where 1024 means 1, and limits the result.
 * For a mosaic, MosaicBalance::Of settles gains, black levels and clip levels from the run, and
 * BalanceMosaic picks among them by the parity of row and column. CZelWbProc does this for one
 * channel of 16 bits; CZelRGBWbProc uses one gain per colour and a common limit on separate
 * planes. In both, Prepare stores the numbers and sets the output picture, and Process relies on
 * them for its band.
 */
#include "proc/raw/white_balance_steps.h"

#include <algorithm>

#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "camera/request_names.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "run/request_settings.h"

namespace zel {
namespace {

// A gain has 23 bits; what stands above them is no part of it.
constexpr int32_t Gain(int32_t word) { return static_cast<int32_t>(static_cast<uint32_t>(word) << 9) >> 9; }

// What one row needs: values for its even and its odd columns.
struct RowBalance {
  int32_t gain[2], black[2], clip[2];
};

// Product is the type of the arithmetic and must hold (in - black) * gain; BalanceMosaic chooses
// it for each row.
template <class Product>
inline void BalanceRow(RowBalance b, const int16_t* in, int16_t* out, int32_t width) {
  for (int32_t i = 0; i < width; ++i) {
    const bool odd = i & 1;
    const Product gain = odd ? b.gain[1] : b.gain[0], black = odd ? b.black[1] : b.black[0];
    const Product clip = odd ? b.clip[1] : b.clip[0];
    // With black 200 and gain 2048, a sample of 1200 becomes 2000 and one of 100 becomes -200.
    // Only the lower end of int16_t limits negative results.
    const Product value = std::min<Product>((in[i] - black) * gain / 1024, clip);
    out[i] = static_cast<int16_t>(std::max<Product>(value, -32768));
  }
}
ZEL_VECTORISED void BalanceRowIn32(RowBalance b, const int16_t* in, int16_t* out, int32_t width) {
  BalanceRow<int32_t>(b, in, out, width);
}

}  // namespace

MosaicBalance MosaicBalance::Of(CZelPropertyServer& run, bool finished) {
  const CellValues words = run.GetOr(prop::RunWhiteBalanceGains, CellValues::Same(1024));
  MosaicBalance balance;
  balance.gains = {Gain(words.red), Gain(words.green1), Gain(words.green2), Gain(words.blue)};
  balance.black = run.GetOr(prop::RawBlackLevels, CellValues::Same(0));

  // A finished picture is treated as a normal sequence, so the preview gains below are passed over
  // unless the run's own type would have been the reason.
  const auto sequence = finished ? kZelProcessSequenceType_Normal : static_cast<uint32_t>(run.values.sequenceType);
  const bool demosaicOnly = run.GetOr(prop::RunDemosaicOnly, 0) == 1;
  const bool whole = run.GetOr(prop::RunCloudImageMode, 0) == kZelCloudImage;
  bool clipsByChannel = true;
  if ((!demosaicOnly && ZelIsScreenFastPreviewSequence(sequence)) || sequence == kZelProcessSequenceType_CVX) {
    balance.gains = run.GetOr(prop::RunPreviewGains, balance.gains);
    clipsByChannel = false;
  }
  // Package gains come after preview gains and replace them; without any in the run, the gains
  // found so far remain.
  const bool package = !finished && run.IsOn(prop::PackagePlanes);
  if (package) {
    balance.gains = run.GetOr(prop::RunPackageGains, balance.gains);
    clipsByChannel = false;
  }
  if (whole || ClipsChannelsAlike(run.GetOr(prop::ModelID, 0))) clipsByChannel = false;
  // This has to stay last: it brings back limits by channel whatever the cases above decided.
  if (demosaicOnly) clipsByChannel = true;

  const int32_t white = RaisedWhiteLevel(run);
  int32_t clip = finished ? HighestRawValue(white) : HighestBalancedValue(run);
  if (package) {
    clip = 32767;
    const uint32_t iso = run.GetOr(prop::ISOSpeed, 0);
    // In mode 2 the ISO speed counts half, so the branch begins at 409600 instead of 204800. A
    // level of 4095 then gives a clip of 16383.
    if ((run.GetOr(prop::HighlightRangeMode, 0) == 2 ? iso / 2 : iso) >= 204800) {
      const int64_t level = run.GetOr(prop::ClipLevel, 4095);
      clip = static_cast<int32_t>(std::min<int64_t>(level * 16383 / 4095, 32767));
    }
  }
  if (whole) clip = 32767;

  int64_t levels[3] = {clip, clip, clip};
  // From a white level of 4607 on, all channels keep the common clip. Between 4095 and 4607 each
  // level slides towards 18431: at 4351, halfway, 16383 becomes 17407.
  if (clipsByChannel && white < 4607) {
    const auto word = [](int32_t gain) { return static_cast<uint32_t>(gain); };
    const uint32_t gains[4] = {word(words.red), word(words.green1), word(words.green2), word(words.blue)};
    ZelGetRawClipLevels(&levels[0], &levels[1], &levels[2], &run, gains);
    if (white > 4095)
      for (int64_t& level : levels)
        level = InterpolateClampedLinear({4095, static_cast<int32_t>(level)}, {4607, 18431}, white);
  }
  // The order counts: HDR first gives red and blue the level of green, then levels fixed in the
  // run replace them one by one, and the clamp makes the result fit a 16-bit sample.
  if (run.GetOr(prop::HDRMode, 0) != 0) levels[0] = levels[2] = levels[1];
  const ZelPropertyID fixed[] = {kZelPropertyRunClipLevelRed, kZelPropertyRunClipLevelGreen,
                                 kZelPropertyRunClipLevelBlue};
  int32_t* clips[] = {&balance.clipRed, &balance.clipGreen, &balance.clipBlue};
  for (size_t c = 0; c < 3; ++c) {
    int32_t level = 0;
    if (run.GetPropertyData(fixed[c], 0, sizeof level, &level) == kZelError_None) levels[c] = level;
    *clips[c] = static_cast<int32_t>(std::clamp<int64_t>(levels[c], 0, 32767));
  }
  return balance;
}

// The pattern of rows follows the absolute y, so a call for a single odd row is right. Columns are
// counted from the left edge of the area, which must be even, or the two colours of a row change
// places.
void BalanceMosaic(const MosaicBalance& m, Plane<const int16_t> in, Plane<int16_t> out, const Rect& area) {
  const RowBalance rows[2] = {
      {{m.gains.green1, m.gains.red}, {m.black.green1, m.black.red}, {m.clipGreen, m.clipRed}},
      {{m.gains.blue, m.gains.green2}, {m.black.blue, m.black.green2}, {m.clipBlue, m.clipGreen}}};
  const auto left = static_cast<int32_t>(area.x), width = static_cast<int32_t>(area.width);
  for (auto y = static_cast<int32_t>(area.y); y < area.bottom(); ++y) {
    const RowBalance& row = rows[y & 1];
    // Within these bounds 32 bits suffice: the largest difference is -32768 - 65535 = -98303, and
    // times 16383 it is about -1.61 billion. Other rows take the 64-bit path.
    const auto fits = [&row](int i) {
      return row.gain[i] >= 0 && row.gain[i] < 16384 && row.black[i] >= 0 && row.black[i] < 65536;
    };
    (fits(0) && fits(1) ? BalanceRowIn32 : BalanceRow<int64_t>)(row, in[y] + left, out[y] + left, width);
  }
}

}  // namespace zel

using namespace zel;

namespace {

// All samples are written anew, so the input is not copied first.
ZelRef<CZelImage> OutputFor(const CZelImage& source) {
  auto output = CZelImage::CreateLike(source, source.colorModel, source.pixelOrder, source.HasPaddedRows(), 16);
  output->workingCopy = 1;
  return output;
}

ZEL_VECTORISED void GainRow(const uint16_t* in, uint16_t* out, int32_t width, uint32_t gain, uint32_t clip) {
  // Exact for gains up to 65536, as 65535 * 65536 is still below 2^32. A sample of 3000 with gain
  // 1536 gives 4500.
  for (int32_t i = 0; i < width; ++i) out[i] = static_cast<uint16_t>(std::min(in[i] * gain >> 10, clip));
}

}  // namespace

CZelWbProc::CZelWbProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepWb) {
  bands.banding = true;
}

ZelError CZelWbProc::Prepare(CZelImage* input) {
  const CZelImage* source = sourceImage(input);
  if (!source || source->channels != 1 || source->bitsPerSample != 16) return kZelError_NoInputImage;
  balance_ = MosaicBalance::Of(run());
  SetOutputImage(OutputFor(*source));
  return kZelError_None;
}

ZelError CZelWbProc::Process(Band& band) {
  const auto in = band.in<int16_t>(0);
  const auto out = band.out<int16_t>(0);
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    // The row keeps its absolute y, which BalanceMosaic needs to find the colours.
    BalanceMosaic(balance_, in, out, {band.rect().x, y, band.rect().width, 1});
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

CZelRGBWbProc::CZelRGBWbProc(ZelRef<CZelPropertyServer> server) : CZelBaseProc(std::move(server), kStepRGBWb) {
  bands.banding = true;
}

ZelError CZelRGBWbProc::Prepare(CZelImage* input) {
  const CZelImage* source = sourceImage(input);
  if (!source || source->channels < 3 || source->bitsPerSample != 16 || !source->IsPlanar())
    return kZelError_NoInputImage;
  // Data of reduced size bring their white balance along.
  const CellValues unity = CellValues::Same(1024);
  // With gains of 1024 such data still pass through the limit in Process.
  const CellValues gains = run().GetOr(prop::IsSmallRaw, 0) == 1 ? unity : ReadRunGains(run(), unity);
  gains_ = {gains.red, gains.green(), gains.blue};
  clip_ = static_cast<uint32_t>(HighestBalancedValue(run()));
  SetOutputImage(OutputFor(*source));
  return kZelError_None;
}

ZelError CZelRGBWbProc::Process(Band& band) {
  const bool blueFirst = outputImage()->colorModel == kZelColorModel_BGR;
  const auto width = static_cast<int32_t>(band.rect().width);
  const auto channels = static_cast<int>(outputImage()->channels);
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    for (int c = 0; c < channels; ++c) {
      const uint16_t* in = band.in(c)[y] + band.left();
      uint16_t* out = band.out(c)[y] + band.left();
      // gains_ runs red, green, blue, so in a BGR picture plane 0 takes gains_[2]. Planes after
      // the third are copied with neither gain nor limit.
      if (c < 3)
        GainRow(in, out, width, static_cast<uint32_t>(gains_[static_cast<size_t>(blueFirst ? 2 - c : c)]), clip_);
      else
        std::copy_n(in, width, out);
    }
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}
