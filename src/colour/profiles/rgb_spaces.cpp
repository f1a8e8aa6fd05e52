/*
 * Turns each pixel into linear light through one curve, multiplies it by a matrix and codes it
 * through a second curve. The conversion number picks a pair of spaces, and the pair picks the
 * matrix and the curves. Pictures with 16 bits can take the exact path, which looks samples up in
 * curves of 65536 entries; other calls take a quick path that works with 1024 steps and adds up
 * products prepared in advance. Both share one pixel loop, which splits the rows among threads and
 * handles the order of the channels.
 */
#include "colour/profiles/rgb_spaces.h"

#include <array>
#include <cmath>

#include "base/matrix.h"
#include "base/numbers.h"
#include "base/parallel.h"

using namespace zel;

namespace {

using Matrix = std::array<double, 9>;

// The rows of these matrices give X, Y and Z, the columns are red, green and blue. The Y row adds
// up to about 1, here 0.2126 + 0.7152 + 0.0722, so that white has a luminance of 1.
constexpr Matrix kSrgbToXyz{0.4124, 0.3576, 0.1805, 0.2126, 0.7152, 0.0722, 0.0193, 0.1192, 0.9505};
constexpr Matrix kAdobeToXyz{0.5767, 0.1856, 0.1882, 0.2973, 0.6274, 0.0753, 0.027, 0.0707, 0.9913};
constexpr Matrix kWideToXyz{0.716501, 0.101021, 0.146774, 0.258728, 0.724682, 0.016589, 0, 0.051212, 0.773893};
constexpr Matrix kAppleToXyz{0.4755, 0.3397, 0.149, 0.2552, 0.6726, 0.0723, 0.0185, 0.1133, 0.6931};
constexpr Matrix kColorMatchToXyz{0.5095, 0.3209, 0.1339, 0.275, 0.6581, 0.067, 0.0243, 0.1088, 0.6919};
constexpr Matrix kD65ToD50{1.047904, 0.022932, -0.05019, 0.029605, 0.990454, -0.01707, -0.00924, 0.015059, 0.751839};
constexpr Matrix kD50ToD65{0.9554958748, -0.0230844469, 0.0632612653,  -0.0283479208, 1.0099744740,
                           0.0210383900, 0.0123107118,  -0.0205130432, 1.3304280800};

Matrix operator*(const Matrix& a, const Matrix& b) {
  Matrix product;
  MatrixMultiply3x3(a.data(), b.data(), product.data());
  return product;
}

// The order is that of the rows in kSpaceData and of the codes that ZelFindRgbConversion takes.
// kSpaces, which is 5, doubles as the mark for no space.
enum Space { kSrgb, kAdobe, kWide, kApple, kColorMatch, kSpaces };
struct SpaceData {
  Matrix toXyz;
  bool d50;    // else D65
  bool gamma;  // 1.8, else coded like sRGB
};
constexpr SpaceData kSpaceData[kSpaces] = {
    {kSrgbToXyz, false, false}, {kAdobeToXyz, false, false},    {kWideToXyz, true, false},
    {kAppleToXyz, true, true},  {kColorMatchToXyz, true, true},
};

struct Pair {
  Space from, to;
};
constexpr Pair kNone{kSpaces, kSpaces};
// The position in this table is the conversion number, so entries cannot be moved. The two kNone
// entries fill the unused numbers 8 and 9.
constexpr Pair kConversions[] = {
    {kSrgb, kAdobe}, {kSrgb, kWide},       {kAdobe, kSrgb}, {kAdobe, kWide}, {kWide, kSrgb},   {kWide, kAdobe},
    {kSrgb, kApple}, {kSrgb, kColorMatch}, kNone,           kNone,           {kAdobe, kApple}, {kAdobe, kColorMatch},
    {kApple, kSrgb}, {kColorMatch, kSrgb},
};

// Divides the adjugate by the determinant. A singular matrix would divide by zero; the matrices in
// kSpaceData are invertible.
Matrix Inverse(const Matrix& m) {
  const auto minor = [&](int a, int b, int c, int d) { return m[a] * m[d] - m[b] * m[c]; };
  const Matrix adjugate{minor(4, 5, 7, 8),  -minor(1, 2, 7, 8), minor(1, 2, 4, 5),
                        -minor(3, 5, 6, 8), minor(0, 2, 6, 8),  -minor(0, 2, 3, 5),
                        minor(3, 4, 6, 7),  -minor(0, 1, 6, 7), minor(0, 1, 3, 4)};
  const double determinant = m[0] * adjugate[0] + m[1] * adjugate[3] + m[2] * adjugate[6];
  Matrix inverse;
  for (size_t i = 0; i < 9; ++i) inverse[i] = adjugate[i] / determinant;
  return inverse;
}

// The product works from right to left: linear light of the source to XYZ, then to the white of
// the destination if the two differ, then to the destination's linear light. From sRGB to Wide
// Gamut the step between is kD65ToD50; from sRGB to Adobe RGB there is none.
Matrix MatrixOf(const Pair& pair) {
  const SpaceData &from = kSpaceData[pair.from], &to = kSpaceData[pair.to];
  const Matrix back = Inverse(to.toXyz);
  if (from.d50 == to.d50) return back * from.toXyz;
  return back * (from.d50 ? kD50ToD65 : kD65ToD50) * from.toXyz;
}

// The two pieces meet at the threshold: 0.04045 / 12.92 is about 0.0031308, where the inverse
// below changes pieces too.
double SrgbToLight(double v) { return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4); }
double LightToSrgb(double v) { return v <= 0.0031308 ? v * 12.92 : 1.055 * std::pow(v, 1 / 2.4) - 0.055; }
double GammaToLight(double v) { return std::pow(v, 1.8); }
double LightToGamma(double v) { return std::pow(v, 1 / 1.8); }

// Samples a curve from 0 to 1 with both ends included, hence the division by entries - 1. With
// 1024 entries, index 1023 stands for exactly 1.
std::vector<uint16_t> Table(double (*curve)(double), size_t entries, double top, double rounding) {
  std::vector<uint16_t> table(entries);
  for (size_t i = 0; i < entries; ++i)
    table[i] = ToInt<uint16_t>(curve(static_cast<double>(i) / static_cast<double>(entries - 1)) * top + rounding);
  return table;
}

bool IsInside(const ToolkitImage& image, const ZelRgbArea& area) {
  // The sums are taken in 64 bits, as x + width could overflow 32 bits and then seem to fit.
  return image.data && area.x >= 0 && area.y >= 0 && area.width >= 0 && area.height >= 0 &&
         int64_t{area.x} + area.width <= image.width && int64_t{area.y} + area.height <= image.height;
}

bool HasColours(uint16_t format) {
  return format == kToolkitPixelFormat_BGR8 || format == kToolkitPixelFormat_BGR16 ||
         format == kToolkitPixelFormat_RGB8 || format == kToolkitPixelFormat_RGB16;
}

// kernel(from, to): three samples in the order red, green, blue.
template <class T, class Kernel>
void ForPixels(ToolkitImage& destination, const ToolkitImage& source, const ZelRgbArea& area, Kernel&& kernel) {
  int32_t red = 0, green = 0, blue = 0;
  GetToolkitChannelOrder(source.format, red, green, blue);
  Check(ParallelRows(area.height, [&](int32_t begin, int32_t end) {
    for (int32_t y = area.y + begin; y < area.y + end; ++y) {
      const T* from = source.Samples<const T>()[y] + ptrdiff_t{area.x} * 3;
      T* to = destination.Samples<T>()[y] + ptrdiff_t{area.x} * 3;
      for (int32_t x = 0; x < area.width; ++x, from += 3, to += 3) {
        // The three samples are read before one is written, so source and destination may be the
        // same picture, as they are in ConvertColorSpaceRgb.
        const int32_t in[3] = {from[red], from[green], from[blue]};
        int32_t out[3];
        kernel(in, out);
        to[red] = static_cast<T>(out[0]), to[green] = static_cast<T>(out[1]), to[blue] = static_cast<T>(out[2]);
      }
    }
  }));
}

void ConvertExactly(ToolkitImage& destination, const ToolkitImage& source, const Pair& pair, const ZelRgbArea& area,
                    const ZelRgbToneTables& tables) {
  const Matrix exact = MatrixOf(pair);
  std::array<int32_t, 9> m;
  // Coefficients become fixed-point numbers with 14 fractional bits: 0.5 becomes 8192.
  for (size_t i = 0; i < 9; ++i) m[i] = ToInt(16384 * exact[i]);
  const uint16_t* decode = (kSpaceData[pair.from].gamma ? tables.gammaToLight : tables.srgbToLight).data();
  const uint16_t* encode = (kSpaceData[pair.to].gamma ? tables.lightToGamma : tables.lightToSrgb).data();
  ForPixels<uint16_t>(destination, source, area, [=](const int32_t(&in)[3], int32_t(&out)[3]) {
    const int32_t r = decode[in[0]], g = decode[in[1]], b = decode[in[2]];
    // Adding 8192, half of 16384, rounds positive sums to the nearest. Colours outside the
    // destination space give values below 0 or above 65535, so they are clamped before they index
    // the curve.
    for (size_t c = 0; c < 3; ++c)
      out[c] = encode[Clamp16((m[c * 3] * r + m[c * 3 + 1] * g + m[c * 3 + 2] * b + 8192) / 16384)];
  });
}

// Products from tables of 1024 entries.
void ConvertQuickly(ToolkitImage& destination, const ToolkitImage& source, const Pair& pair, const ZelRgbArea& area) {
  constexpr size_t kEntries = 1024;
  const Matrix m = MatrixOf(pair);
  const auto decode = Table(kSpaceData[pair.from].gamma ? GammaToLight : SrgbToLight, kEntries, 1023, 0.5);
  const auto encode = Table(kSpaceData[pair.to].gamma ? LightToGamma : LightToSrgb, kEntries, 65535, 0.5);
  // The product of coefficient i and step v lies at i * 1024 + v, which leaves three additions for
  // each output channel. Products are scaled by 512 to keep a fraction: light 1023 times 0.5 gives
  // 261888.
  std::vector<int32_t> products(9 * kEntries);
  for (size_t i = 0; i < 9; ++i)
    for (size_t v = 0; v < kEntries; ++v) products[i * kEntries + v] = ToInt(decode[v] * m[i] * 512);
  const bool wide = GetToolkitBytesPerSample(source.format) == 2;
  // Half of 512 rounds the sum for 16-bit pictures; 8-bit ones truncate. The sum 261888 gives
  // index 512 with it and 511 without.
  const int32_t rounding = wide ? 256 : 0;
  const auto convert = [&](const int32_t(&index)[3], int32_t(&out)[3]) {
    for (size_t c = 0; c < 3; ++c) {
      int32_t sum = rounding;
      for (size_t k = 0; k < 3; ++k) sum += products[(c * 3 + k) * kEntries + static_cast<size_t>(index[k])];
      out[c] = encode[static_cast<size_t>(std::clamp(sum / 512, 0, 1023))];
    }
  };
  if (wide) {
    ForPixels<uint16_t>(destination, source, area, [&](const int32_t(&in)[3], int32_t(&out)[3]) {
      // Keeps the upper 10 of 16 bits, so 65535 becomes 1023, the last index.
      convert({in[0] >> 6, in[1] >> 6, in[2] >> 6}, out);
    });
  } else {
    ForPixels<uint8_t>(destination, source, area, [&](const int32_t(&in)[3], int32_t(&out)[3]) {
      // Spreads 8 bits over the 1024 steps: 255 becomes index 1020. The curve yields 16 bits, and
      // the shift below brings 65535 back to 255.
      convert({in[0] * 4, in[1] * 4, in[2] * 4}, out);
      for (int32_t& sample : out) sample >>= 8;
    });
  }
}

}  // namespace

const ZelRgbToneTables& ZelGetRgbToneTables() {
  // Built by the first caller and kept until the program ends; other threads that arrive during
  // that first call wait for it.
  static const ZelRgbToneTables tables{Table(SrgbToLight, 65536, 65535, 0), Table(LightToSrgb, 65536, 65535, 0),
                                       Table(GammaToLight, 65536, 65535, 0.5), Table(LightToGamma, 65536, 65535, 0.5)};
  return tables;
}

bool zel::ConvertColorSpaceRgbTo(ToolkitImage& destination, const ToolkitImage& source, uint16_t conversion, bool fast,
                                 ZelRgbArea area, const ZelRgbToneTables* tables) {
  // The range check comes first because the number then indexes the table.
  if (conversion >= std::size(kConversions) || kConversions[conversion].from == kSpaces) return false;
  if (!IsInside(source, area) || !HasColours(source.format) || !destination.data ||
      destination.format != source.format || destination.width != source.width || destination.height != source.height)
    return false;
  const Pair& pair = kConversions[conversion];
  // The exact path uses samples directly as indices into curves of 65536 entries, so it needs
  // 16-bit samples as well as the tables.
  if (GetToolkitBytesPerSample(source.format) == 2 && !fast && tables)
    ConvertExactly(destination, source, pair, area, *tables);
  else
    ConvertQuickly(destination, source, pair, area);
  return true;
}

bool zel::ConvertColorSpaceRgb(ToolkitImage& image, uint16_t conversion, bool fast, ZelRgbArea area) {
  // The quick path gets no tables, which spares a fast call the cost of building them.
  return ConvertColorSpaceRgbTo(image, image, conversion, fast, area, fast ? nullptr : &ZelGetRgbToneTables());
}

uint16_t zel::ZelFindRgbConversion(uint32_t sourceCode, uint32_t destinationCode) {
  if (sourceCode == 0x8001) sourceCode = kSrgb;
  // Unused entries must be skipped: both their ends are 5, so the codes 5 and 5 would otherwise
  // find number 8.
  for (size_t i = 0; i < std::size(kConversions); ++i)
    if (kConversions[i].from != kSpaces && static_cast<uint32_t>(kConversions[i].from) == sourceCode &&
        static_cast<uint32_t>(kConversions[i].to) == destinationCode)
      return static_cast<uint16_t>(i);
  return 0xFFFF;
}
