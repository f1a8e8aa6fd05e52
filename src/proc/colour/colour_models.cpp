/*
 * Turns planar 16-bit pictures from one colour model into another. The base step checks the input
 * and makes the output picture in Prepare; its Process walks the rows of a band and hands each to
 * the Convert of the derived step, which runs one of the pixel loops. Colour differences are
 * signed numbers held in unsigned samples, while luma is unsigned. The step that follows a recipe
 * also reads its settings in Prepare, so that has to run before Process.
 */
#include "proc/colour/colour_models.h"

#include <cstring>

#include "base/vectorised.h"
#include "colour/model_blocks.h"
#include "proc/colour/luma_chroma.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

// The bits are read as two's complement: 65535 is -1. Sample does the reverse, so differences from
// -32768 to 32767 survive the trip.
constexpr int32_t Signed(uint16_t sample) { return static_cast<int16_t>(sample); }
constexpr uint16_t Sample(int32_t value) { return static_cast<uint16_t>(value); }

ZEL_VECTORISED void AddLuma(const uint16_t* r, const uint16_t* g, const uint16_t* b, uint16_t* luma, int32_t width) {
  for (int32_t x = 0; x < width; ++x) luma[x] = Sample(LumaOf(r[x], g[x], b[x]));
}

ZEL_VECTORISED void ToDifferences(const uint16_t* r, const uint16_t* g, const uint16_t* b, uint16_t* y, uint16_t* u,
                                  uint16_t* v, int32_t width) {
  for (int32_t x = 0; x < width; ++x) {
    const LumaChroma colour = ToLumaChroma(r[x], g[x], b[x]);
    y[x] = Sample(colour.y), u[x] = Sample(colour.u), v[x] = Sample(colour.v);
  }
}

ZEL_VECTORISED void ToColours(const uint16_t* y, const uint16_t* u, const uint16_t* v, uint16_t* r, uint16_t* g,
                              uint16_t* b, int32_t width, int32_t lift, int32_t limit) {
  for (int32_t x = 0; x < width; ++x) {
    // Summed in 32 bits, so a bright luma does not wrap: with a lift of 4096 and a limit of 65024,
    // 62000 becomes 66096 and is cut to 65024. The differences are not lifted.
    const int32_t luma = y[x] + lift;
    const Rgb16 colour = FromLumaChroma(luma < limit ? luma : limit, Signed(u[x]), Signed(v[x]));
    r[x] = colour.r, g[x] = colour.g, b[x] = colour.b;
  }
}

// Takes the differences from the first three planes and the luma from the fourth, so a change made
// to that plane alone reaches the colours.
ZEL_VECTORISED void ReplaceLuma(const uint16_t* const (&in)[4], uint16_t* r, uint16_t* g, uint16_t* b, int32_t width) {
  const uint16_t *red = in[0], *green = in[1], *blue = in[2], *luma = in[3];
  for (int32_t x = 0; x < width; ++x) {
    const LumaChroma from = ToLumaChroma(red[x], green[x], blue[x]);
    const Rgb16 colour = FromLumaChroma(luma[x], from.u, from.v);
    r[x] = colour.r, g[x] = colour.g, b[x] = colour.b;
  }
}

ZEL_VECTORISED void MixDifferences(const uint16_t* y, const uint16_t* u, const uint16_t* v, uint16_t* to, int32_t width,
                                   double fromY, double fromU, double fromV) {
  for (int32_t x = 0; x < width; ++x) {
    const double value = fromU * Signed(u[x]) + fromY * y[x] + fromV * Signed(v[x]);
    // Held between 0 and 65535 before the cast, which drops the fraction: 1234.9 gives 1234, and
    // -5 gives 0.
    to[x] = Sample(static_cast<int32_t>(value > 0 ? value < 65535 ? value : 65535 : 0));
  }
}

}  // namespace

CZelColorModelStep::CZelColorModelStep(ZelRef<CZelPropertyServer> server, uint32_t kind, uint32_t from, uint32_t to)
    : CZelBaseProc(std::move(server), kind), from_(from), to_(to) {
  // A row of output needs the same row of input and no other, so the picture can be cut into
  // bands.
  bands.banding = true;
}

ZelError CZelColorModelStep::Prepare(CZelImage* input) {
  const CZelImage* source = sourceImage(input);
  // A from_ of 0 lets in any colour model, as long as there are three planes.
  if (!source || (from_ != 0 && source->colorModel != from_) || !source->IsPlanar() || source->planeCount < 3)
    return kZelError_NoInputImage;
  // Process reads the planes as 16-bit samples, so no other depth may get that far.
  if (source->bitsPerSample != 16) return kZelError_NotSupported;
  SetOutputImage(NewWorkingPicture(*source, to_));
  return kZelError_None;
}

ZelError CZelColorModelStep::Process(Band& band) {
  Plane<const uint16_t> in[4];
  Plane<uint16_t> out[4];
  for (int c = 0; c < 4; ++c) in[c] = band.in(c), out[c] = band.out(c);
  for (int32_t y = band.top(); y < band.bottom(); ++y) {
    // An absent plane leaves its row null, so Convert may touch just the planes that its two
    // models have.
    Rows rows{};
    rows.width = out[0].width();
    for (int c = 0; c < 4; ++c) {
      if (in[c]) rows.in[c] = in[c][y];
      if (out[c]) rows.out[c] = out[c][y];
    }
    Convert(rows);
    if (const ZelError error = band.ReportRow(y); error != kZelError_None) return error;
  }
  return kZelError_None;
}

CZelRGB2RGBYProc::CZelRGB2RGBYProc(ZelRef<CZelPropertyServer> server)
    : CZelColorModelStep(std::move(server), kStepRGBYConversion, kZelColorModel_RGB, kZelColorModel_RGBPlus) {}

// A picture that has its luma already becomes the output itself, with one more reference and no
// copy.
ZelError CZelRGB2RGBYProc::Prepare(CZelImage* input) {
  CZelImage* source = sourceImage(input);
  if (!source || source->colorModel != kZelColorModel_RGBPlus) return CZelColorModelStep::Prepare(input);
  SetOutputImage(ZelRef<CZelImage>::Retain(source));
  return kZelError_None;
}
// A fourth input plane means that Prepare passed the picture on; converting then would write it
// over itself.
ZelError CZelRGB2RGBYProc::Process(Band& band) {
  return band.in(3) ? kZelError_None : CZelColorModelStep::Process(band);
}
void CZelRGB2RGBYProc::Convert(const Rows& rows) const {
  for (int c = 0; c < 3; ++c) std::memcpy(rows.out[c], rows.in[c], static_cast<size_t>(rows.width) * 2);
  AddLuma(rows.in[0], rows.in[1], rows.in[2], rows.out[3], rows.width);
}

CZelRGB2YUVProc::CZelRGB2YUVProc(ZelRef<CZelPropertyServer> server)
    : CZelColorModelStep(std::move(server), kStepRGB2YUV, kZelColorModel_RGB, kZelColorModel_Three) {}
void CZelRGB2YUVProc::Convert(const Rows& rows) const {
  ToDifferences(rows.in[0], rows.in[1], rows.in[2], rows.out[0], rows.out[1], rows.out[2], rows.width);
}

CZelYUV2RGBYProc::CZelYUV2RGBYProc(ZelRef<CZelPropertyServer> server)
    : CZelColorModelStep(std::move(server), kStepYUV2RGBY, kZelColorModel_Three, kZelColorModel_RGBPlus) {}
void CZelYUV2RGBYProc::Convert(const Rows& rows) const {
  ToColours(rows.in[0], rows.in[1], rows.in[2], rows.out[0], rows.out[1], rows.out[2], rows.width, 0, 65535);
  // Luma is copied, not computed again from the new colours.
  std::memcpy(rows.out[3], rows.in[0], static_cast<size_t>(rows.width) * 2);
}

CZelRGBY2RGBProc::CZelRGBY2RGBProc(ZelRef<CZelPropertyServer> server)
    : CZelColorModelStep(std::move(server), kStepRGBYConversion, kZelColorModel_RGBPlus, kZelColorModel_RGB) {}
void CZelRGBY2RGBProc::Convert(const Rows& rows) const {
  ReplaceLuma(rows.in, rows.out[0], rows.out[1], rows.out[2], rows.width);
}

CZelRecipedYUV2RGBProc::CZelRecipedYUV2RGBProc(ZelRef<CZelPropertyServer> server)
    : CZelColorModelStep(std::move(server), kStepYUV2RGBY, 0, kZelColorModel_RGB) {}

ZelError CZelRecipedYUV2RGBProc::Prepare(CZelImage* input) {
  // Must be set before Convert, which reads through it; each Prepare replaces what an earlier one
  // left.
  colours_.emplace(run());
  return CZelColorModelStep::Prepare(input);
}

void CZelRecipedYUV2RGBProc::Convert(const Rows& rows) const {
  colours_->Convert(rows.in[0], rows.in[1], rows.in[2], rows.out[0], rows.out[1], rows.out[2], rows.width);
}

RecipedColours::RecipedColours(CZelPropertyServer& run) {
  ZelModelParameters model{};
  // Limited mode with the gamut table comes before HDR. HDR without a readable model record falls
  // through, and way_ keeps its initial value.
  if (run.GetOr(prop::CachedImageLimitedMode, 0) && run.GetOr(prop::UseGamutTable, 0)) {
    way_ = Way::Lifted;
  } else if (run.GetOr(prop::HDRMode, 0) && run.ReadRecord(prop::ModelParameters, &model)) {
    way_ = Way::Matrix;
    matrix_ = model.hdrColours;
  }
}

void RecipedColours::Convert(const uint16_t* y, const uint16_t* u, const uint16_t* v, uint16_t* r, uint16_t* g,
                             uint16_t* b, int32_t width) const {
  if (way_ == Way::Matrix) {
    const double* row = matrix_.data();
    // Each pass reads all three inputs and writes one output, so the outputs must not share memory
    // with y, u or v.
    for (uint16_t* out : {r, g, b}) {
      MixDifferences(y, u, v, out, width, row[0], row[1], row[2]);
      row += 3;
    }
    return;
  }
  const bool lifted = way_ == Way::Lifted;
  ToColours(y, u, v, r, g, b, width, lifted ? 4096 : 0, lifted ? 65024 : 65535);
}
