/*
 * Changes the saturation and value of a row of RGB pixels and leaves their hue alone.
 * ApplyVividnessRow turns each piece of the row into HSV, looks up weights by each pixel's value,
 * lets LowerVividnessHsv or RaiseVividnessHsv work out the new colour, and converts it back. The
 * sign of the strength picks one of the two for the whole row. For saturation, Terms multiplies a
 * weighted polynomial in saturation by one in strength.
 */
#include "hdr/tone_mapping/vividness.h"

#include "base/vectorised.h"
#include "hdr/hsv.h"
#include "hdr/tone_mapping/logarithm.h"

namespace zel::hdr {
namespace {

// How much each term counts at one value.
struct Weights {
  // The order must match the rows of kWeights and the list that WeightsAt returns, as both fill
  // the fields by position. The row for value 0 is all zeros, so black gets no change.
  double lowerByStrength, lowerBySaturation, valueShift, generalByStrength, generalBySaturation, redByStrength,
      redBySaturation, redOffset;
};
// At the values 0, 0.1 ... 1.
constexpr Weights kWeights[11] = {
    {0, 0, 0, 0, 0, 0, 0, 0},
    {1.65, 0, 0.83, 0.133, 1.137, 0.05, 1.05, 0.127},
    {1.25, 0.15, 1.67, 0.527, 1.059, 0.454, 1.347, 0.208},
    {1, 0.58, 1.39, 1.36, 0.981, 1.193, 1.191, 0.166},
    {1, 0.85, 1.25, 1.158, 0.977, 1.088, 1.066, 0.125},
    {1, 1, 1, 1, 1, 1, 1, 0.093},
    {1, 1.1, 0.97, 0.878, 1.045, 0.886, 0.983, 0.065},
    {1, 1.15, 0.71, 0.74, 1.108, 0.821, 1, 0.041},
    {1, 1.2, 0.52, 0.63, 1.186, 0.717, 1.067, 0.02},
    {1, 1.22, 0.28, 0.529, 1.304, 0.598, 1.183, 0.004},
    {1, 1.25, 0, 0.527, 1.398, 0.524, 1.36, 0},
};

inline Weights WeightsAt(double value) {
  // Stops at 9 so that value 1 reads rows 9 and 10 with a share of 1, not a row past the end.
  // Value 0.25 lies halfway between rows 2 and 3: its valueShift is 1.53.
  const int32_t below = std::min(static_cast<int32_t>(10 * value), 9);
  const double share = 10 * value - below;
  const auto at = [=](double Weights::*weight) {
    return share * kWeights[below + 1].*weight + (1 - share) * kWeights[below].*weight;
  };
  return {at(&Weights::lowerByStrength),     at(&Weights::lowerBySaturation),
          at(&Weights::valueShift),          at(&Weights::generalByStrength),
          at(&Weights::generalBySaturation), at(&Weights::redByStrength),
          at(&Weights::redBySaturation),     at(&Weights::redOffset)};
}

// The changes that one colour gets at one strength, 0 to 100.
class Terms {
 public:
  // Keeps only a reference to the weights, so they must outlive it.
  Terms(const Hsv& colour, const Weights& weights, double strength)
      : w_(weights), value_(colour.value), tenths_(10 * colour.saturation), strength_(strength) {}

  double Value() const {
    // Below zero for middling saturation: at saturation 0.5, value 0.5 and strength 100 it is
    // about -0.086. Lowering adds this to the value, raising subtracts half of it.
    return Polynomial(tenths_, 0.0, 0.1292, -0.025, 0.0012) * (strength_ / -100) * w_.valueShift * value_;
  }
  double SaturationLower() const {
    return Polynomial(tenths_, -0.056, 0.4, -0.056, 0.0036) * w_.lowerBySaturation *
           Polynomial(Level(), 0.086, -0.093, 0.005) * w_.lowerByStrength;
  }
  double SaturationGeneral() const {
    return Polynomial(tenths_, 0.1983 * Colourfulness(), 0.3432, -0.0362) * w_.generalBySaturation *
           Polynomial(Level(), -0.0358, 0.0383, -0.0036, 0.0009) * w_.generalByStrength;
  }
  // Climbs more steeply with saturation than the general curve. At value 0.5 and strength 100,
  // saturation 0.2 gains 0.07 here against 0.19 there, but 0.5 gains 0.29 against 0.26.
  double SaturationRed() const {
    return Polynomial(tenths_, w_.redOffset * Colourfulness(), 0.35 - 0.3 * w_.redBySaturation,
                      (0.0587 - 0.0064) * w_.redBySaturation) *
           Polynomial(Level(), -0.016, 0.0182, -0.0019, 0.0007) * w_.redByStrength;
  }

 private:
  // Strength 0 to 100 becomes 1 to 6. At 1 the polynomials that use it nearly cancel out, the
  // general one to -0.0002, so strength 0 changes hardly anything.
  double Level() const { return strength_ / 20 + 1; }
  // What every colour gains fades out towards grey: else grain and faint tints would become colours.
  double Colourfulness() const { return tenths_ < 1 ? tenths_ : 1; }

  const Weights& w_;
  double value_, tenths_, strength_;
};

inline Hsv RaiseVividnessHsv(const Hsv& colour, const Terms& terms) {
  // Red up to a twelfth of the circle, fading out over the next; it fades in again over the last sixth.
  const double red = ClampUnit(2 - 12 * colour.hue) + ClampUnit(6 * colour.hue - 5);
  // The two ramps do not overlap, so the shares of red and general add up to 1: hue 1/8 gives 2 -
  // 1.5 = 0.5, an even mix.
  const double change = red * terms.SaturationRed() + (1 - red) * terms.SaturationGeneral();
  return {colour.hue, ClampUnit(colour.saturation + change), ClampUnit(colour.value - 0.5 * terms.Value())};
}

inline Hsv LowerVividnessHsv(const Hsv& colour, const Terms& terms) {
  return {colour.hue, ClampUnit(colour.saturation + terms.SaturationLower()), ClampUnit(colour.value + terms.Value())};
}

}  // namespace

ZEL_VECTORISED void ApplyVividnessRow(Rows3<uint16_t> row, int32_t width, int32_t strength) {
  // Piece by piece through short loops, which use vectors where one long loop with the look-up in it would not.
  constexpr int32_t kPiece = 128;
  double hue[kPiece], saturation[kPiece], value[kPiece];
  Weights weights[kPiece];
  for (int32_t done = 0; done < width; done += kPiece) {
    const int32_t count = std::min(kPiece, width - done);
    uint16_t *red = row.red + done, *green = row.green + done, *blue = row.blue + done;
    const auto get = [&](int32_t x) { return Hsv{hue[x], saturation[x], value[x]}; };
    const auto fill = [&](auto colourAt) {
      // The colour is complete before its three numbers are stored, so colourAt may read the same
      // place through get.
      for (int32_t x = 0; x < count; ++x) {
        const Hsv colour = colourAt(x);
        hue[x] = colour.hue, saturation[x] = colour.saturation, value[x] = colour.value;
      }
    };
    fill([&](int32_t x) { return RgbToHsv(red[x] / kFullScale, green[x] / kFullScale, blue[x] / kFullScale); });
    for (int32_t x = 0; x < count; ++x) weights[x] = WeightsAt(value[x]);
    if (strength < 0)
      fill([&](int32_t x) { return LowerVividnessHsv(get(x), Terms(get(x), weights[x], -strength)); });
    else
      fill([&](int32_t x) { return RaiseVividnessHsv(get(x), Terms(get(x), weights[x], strength)); });
    for (int32_t x = 0; x < count; ++x) {
      const Rgb colour = HsvToRgb(get(x));
      red[x] = ToCode(colour.red * kFullScale);
      green[x] = ToCode(colour.green * kFullScale);
      blue[x] = ToCode(colour.blue * kFullScale);
    }
  }
}

}  // namespace zel::hdr
