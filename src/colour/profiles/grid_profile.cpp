#include "colour/profiles/grid_profile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "base/numbers.h"
#include "base/parallel.h"

namespace zel {
namespace {

constexpr int kPoints = 33;
constexpr std::array<double, 3> kWhite{0.9642, 1.0, 0.8249};  // D50

constexpr uint32_t Tag(const char (&name)[5]) {
  return uint32_t{static_cast<uint8_t>(name[0])} << 24 | uint32_t{static_cast<uint8_t>(name[1])} << 16 |
         uint32_t{static_cast<uint8_t>(name[2])} << 8 | static_cast<uint8_t>(name[3]);
}

// Big-endian words of a profile; 0 behind its end.
class IccReader {
 public:
  explicit IccReader(ByteView bytes) : bytes_(bytes) {}
  uint32_t U32(uint64_t at) const { return U16(at) << 16 | U16(at + 2); }
  uint32_t U16(uint64_t at) const {
    const ByteView part = bytes_.Part(at, 2);
    return part.size() == 2 ? static_cast<uint32_t>(part.data()[0] << 8 | part.data()[1]) : 0;
  }
  double Fixed(uint64_t at) const { return static_cast<int32_t>(U32(at)) / 65536.0; }
  // 0 when there is none.
  uint64_t Find(uint32_t tag) const {
    const uint32_t count = std::min(U32(128), 100u);
    for (uint64_t i = 0; i < count; ++i)
      if (U32(132 + 12 * i) == tag) return U32(136 + 12 * i);
    return 0;
  }

 private:
  ByteView bytes_;
};

// A gamma, or one with a straight start.
struct ToneFormula {
  double gamma = 1, a = 1, b = 0, c = 0, d = 0;
  double operator()(double code) const { return code >= d ? std::pow(std::max(a * code + b, 0.0), gamma) : c * code; }

  static std::optional<ToneFormula> Read(const IccReader& icc, uint64_t at) {
    if (at == 0) return {};
    if (icc.U32(at) == Tag("curv")) {
      if (icc.U32(at + 8) != 1) return {};
      return ToneFormula{.gamma = icc.U16(at + 12) / 256.0};
    }
    if (icc.U32(at) != Tag("para")) return {};
    const auto value = [&](uint64_t i) { return icc.Fixed(at + 12 + 4 * i); };
    if (icc.U16(at + 8) == 0) return ToneFormula{.gamma = value(0)};
    if (icc.U16(at + 8) != 3) return {};
    return ToneFormula{value(0), value(1), value(2), value(3), value(4)};
  }
};

struct Space {
  ToneFormula tone;
  double primaries[3][3];  // of red, green and blue: X, Y, Z

  static std::optional<Space> Read(ByteView bytes) {
    const IccReader icc(bytes);
    const auto tone = ToneFormula::Read(icc, icc.Find(Tag("rTRC")));
    if (!tone) return {};
    Space space{*tone, {}};
    constexpr uint32_t kTags[] = {Tag("rXYZ"), Tag("gXYZ"), Tag("bXYZ")};
    for (int channel = 0; channel < 3; ++channel) {
      const uint64_t at = icc.Find(kTags[channel]);
      if (at == 0) return {};
      for (uint64_t axis = 0; axis < 3; ++axis) space.primaries[channel][axis] = icc.Fixed(at + 8 + 4 * axis);
    }
    return space;
  }

  std::array<double, 3> ToLab(const RgbColour& colour) const {
    const double light[3] = {tone(colour.red), tone(colour.green), tone(colour.blue)};
    std::array<double, 3> f;
    for (size_t axis = 0; axis < 3; ++axis) {
      const double value =
          (light[0] * primaries[0][axis] + light[1] * primaries[1][axis] + light[2] * primaries[2][axis]) /
          kWhite[axis];
      f[axis] = value > 216.0 / 24389 ? std::cbrt(value) : value * 841 / 108 + 16.0 / 116;
    }
    return {116 * f[1] - 16, 500 * (f[0] - f[1]), 200 * (f[1] - f[2])};
  }
};

class IccWriter {
 public:
  void U8(uint32_t value) { bytes.push_back(static_cast<uint8_t>(value)); }
  void U16(uint32_t value) { U8(value >> 8), U8(value); }
  void U32(uint32_t value) { U16(value >> 16), U16(value); }
  void Fixed(double value) { U32(static_cast<uint32_t>(RoundToInt(value * 65536))); }
  void White() {
    for (const double value : kWhite) Fixed(value);
  }
  void Text(std::string_view text) { bytes.insert(bytes.end(), text.begin(), text.end()); }
  void Zeros(size_t count) { bytes.insert(bytes.end(), count, 0); }
  void PatchU32(size_t at, uint32_t value) {
    for (size_t i = 0; i < 4; ++i) bytes[at + i] = static_cast<uint8_t>(value >> (24 - 8 * i));
  }

  std::vector<uint8_t> bytes;
};

void WriteHeader(IccWriter& icc) {
  icc.Zeros(8);
  icc.U32(0x02400000);
  icc.U32(Tag("scnr"));
  icc.U32(Tag("RGB "));
  icc.U32(Tag("Lab "));
  icc.Zeros(12);  // date
  icc.U32(Tag("acsp"));
  icc.Zeros(28);
  icc.White();
  icc.Zeros(48);
}

// The colours of all nodes as 16-bit Lab, the first channel varying slowest.
std::vector<uint16_t> Nodes(const Space& space, const std::function<RgbColour(RgbColour)>& change) {
  std::vector<uint16_t> nodes(size_t{3} * kPoints * kPoints * kPoints);
  const auto part = [&](int32_t begin, int32_t end) {
    for (int32_t r = begin; r < end; ++r) {
      uint16_t* out = nodes.data() + size_t{3} * kPoints * kPoints * static_cast<size_t>(r);
      for (int32_t i = 0; i < kPoints * kPoints; ++i) {
        constexpr double kStep = 1.0 / (kPoints - 1);
        RgbColour colour = change({r * kStep, i / kPoints * kStep, i % kPoints * kStep});
        for (double* value : {&colour.red, &colour.green, &colour.blue}) *value = std::clamp(*value, 0.0, 1.0);
        const auto lab = space.ToLab(colour);
        *out++ = Clamp16(RoundToInt(lab[0] * 652.8));
        *out++ = Clamp16(RoundToInt((lab[1] + 128) * 256));
        *out++ = Clamp16(RoundToInt((lab[2] + 128) * 256));
      }
    }
  };
  Check(ParallelRows(kPoints, part));
  return nodes;
}

void WriteGrid(IccWriter& icc, const std::vector<uint16_t>& nodes) {
  icc.U32(Tag("mft2"));
  icc.Zeros(4);
  icc.U8(3), icc.U8(3), icc.U8(kPoints), icc.U8(0);
  for (int i = 0; i < 9; ++i) icc.Fixed(i % 4 == 0 ? 1 : 0);
  icc.U16(2), icc.U16(2);
  const auto writeStraightCurves = [&] {
    for (int channel = 0; channel < 3; ++channel) icc.U16(0), icc.U16(65535);
  };
  writeStraightCurves();
  for (const uint16_t value : nodes) icc.U16(value);
  writeStraightCurves();
}

}  // namespace

ZelRef<CZelProfile> MakeGridProfile(CZelProfile& space, const std::function<RgbColour(RgbColour)>& change) {
  const auto shaped = Space::Read(IccBytes(space));
  if (!shaped) return nullptr;

  IccWriter icc;
  icc.bytes.reserve(size_t{6} * kPoints * kPoints * kPoints + 1024);
  WriteHeader(icc);
  constexpr uint32_t kTags[] = {Tag("desc"), Tag("cprt"), Tag("wtpt"), Tag("A2B0")};
  icc.U32(static_cast<uint32_t>(std::size(kTags)));
  const size_t directory = icc.bytes.size();
  icc.Zeros(12 * std::size(kTags));
  for (size_t i = 0; i < std::size(kTags); ++i) {
    const size_t start = icc.bytes.size();
    switch (i) {
      case 0:
        icc.Text("desc");
        icc.Zeros(4);
        icc.U32(7);
        icc.Text("Colour");
        icc.Zeros(1 + 78);
        break;
      case 1:
        icc.Text("text");
        icc.Zeros(5);
        break;
      case 2:
        icc.Text("XYZ ");
        icc.Zeros(4);
        icc.White();
        break;
      default:
        WriteGrid(icc, Nodes(*shaped, change));
    }
    icc.PatchU32(directory + 12 * i, kTags[i]);
    icc.PatchU32(directory + 12 * i + 4, static_cast<uint32_t>(start));
    icc.PatchU32(directory + 12 * i + 8, static_cast<uint32_t>(icc.bytes.size() - start));
    icc.Zeros((4 - icc.bytes.size() % 4) % 4);
  }
  icc.PatchU32(0, static_cast<uint32_t>(icc.bytes.size()));
  return MakeZel<CZelProfile>(CZelData::CreateFrom(icc.bytes.data(), icc.bytes.size()));
}

}  // namespace zel
