#include "base/colour_cube.h"

#include <algorithm>
#include <cstdlib>

#include "base/vectorised_widest.h"

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

namespace zel {
namespace {

using Node = ColourCube::Node;

constexpr int kCellBits = 11;
constexpr uint16_t kCell = 1 << kCellBits;
constexpr uint16_t kRed = ColourCube::kPoints * ColourCube::kPoints, kGreen = ColourCube::kPoints, kBlue = 1;
constexpr uint16_t kAcross = kRed + kGreen + kBlue;  // from the first corner of a cell to its last

// The way from the first corner of a colour's cell to its last, along the axis of the largest fraction first. All of it
// fits 16 bits, so that vectors work out 16 pixels at once.
struct Tetrahedron {
  uint16_t first, second, third;
  uint16_t weights[4];
};

inline Tetrahedron Locate(uint16_t r, uint16_t g, uint16_t b) {
  // The upper half counts one more, so that 65535 is the last node itself.
  const auto fraction = [](uint16_t v) { return static_cast<uint16_t>((v & (kCell - 1)) + (v >> 15)); };
  const auto word = [](int value) { return static_cast<uint16_t>(value); };
  const uint16_t fr = fraction(r), fg = fraction(g), fb = fraction(b);
  const uint16_t most = std::max(fr, std::max(fg, fb)), least = std::min(fr, std::min(fg, fb));
  const uint16_t middle = word(fr + fg + fb - most - least);
  const uint16_t first = word((r >> kCellBits) * kRed + (g >> kCellBits) * kGreen + (b >> kCellBits));
  const uint16_t firstStep = fr == most ? kRed : fg == most ? kGreen : kBlue;
  const uint16_t lastStep = fb == least ? kBlue : fg == least ? kGreen : kRed;
  return {first,
          word(first + firstStep),
          word(first + kAcross - lastStep),
          {word(kCell - most), word(most - middle), word(middle - least), least}};
}

#if defined(__SSE2__)

constexpr int32_t kBlock = 256, kGroup = 8;

struct Tetrahedra {
  uint16_t first[kBlock], second[kBlock], third[kBlock];
  uint32_t nearWeights[kBlock], farWeights[kBlock];  // two corners each
};

// Red, green and blue of one pixel, less 32768.
inline __m128i Interpolate(const Node* nodes, const Tetrahedra& found, int32_t i) {
  const auto load = [](const void* from) { return _mm_loadl_epi64(static_cast<const __m128i*>(from)); };
  const Node* first = nodes + found.first[i];
  const __m128i near = _mm_unpacklo_epi16(load(first), load(nodes + found.second[i]));
  const __m128i far = _mm_unpacklo_epi16(load(nodes + found.third[i]), load(first + kAcross));
  const auto both = [](uint32_t weights) { return _mm_set1_epi32(static_cast<int32_t>(weights)); };
  const __m128i sum =
      _mm_add_epi32(_mm_madd_epi16(near, both(found.nearWeights[i])), _mm_madd_epi16(far, both(found.farWeights[i])));
  return _mm_srai_epi32(_mm_add_epi32(sum, _mm_set1_epi32(kCell / 2)), kCellBits);
}

// Four pixels: their reds and greens in one vector, their blues in the lower half of the other.
inline void InterpolateFour(const Node* nodes, const Tetrahedra& found, int32_t i, __m128i& redGreen, __m128i& blue) {
  const __m128i even = _mm_packs_epi32(Interpolate(nodes, found, i), Interpolate(nodes, found, i + 2));
  const __m128i odd = _mm_packs_epi32(Interpolate(nodes, found, i + 1), Interpolate(nodes, found, i + 3));
  const __m128i left = _mm_unpacklo_epi16(even, odd), right = _mm_unpackhi_epi16(even, odd);
  redGreen = _mm_unpacklo_epi32(left, right);
  blue = _mm_unpackhi_epi32(left, right);
}

// `count` is a multiple of kGroup, at most kBlock. Compilers find no vectors for the second loop by themselves, and the
// plain form takes three times as long.
ZEL_VECTORISED_WIDEST void ConvertBlock(uint16_t* __restrict r, uint16_t* __restrict g, uint16_t* __restrict b,
                                        int32_t count, const Node* nodes) {
  Tetrahedra found;
  for (int32_t i = 0; i < count; ++i) {
    const Tetrahedron t = Locate(r[i], g[i], b[i]);
    found.first[i] = t.first, found.second[i] = t.second, found.third[i] = t.third;
    found.nearWeights[i] = t.weights[0] | uint32_t{t.weights[1]} << 16;
    found.farWeights[i] = t.weights[2] | uint32_t{t.weights[3]} << 16;
  }
  const auto store = [](uint16_t* to, __m128i centred) {
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to), _mm_xor_si128(centred, _mm_set1_epi16(-32768)));
  };
  for (int32_t i = 0; i < count; i += kGroup) {
    __m128i redGreen[2], blue[2];
    InterpolateFour(nodes, found, i, redGreen[0], blue[0]);
    InterpolateFour(nodes, found, i + 4, redGreen[1], blue[1]);
    store(r + i, _mm_unpacklo_epi64(redGreen[0], redGreen[1]));
    store(g + i, _mm_unpackhi_epi64(redGreen[0], redGreen[1]));
    store(b + i, _mm_unpacklo_epi64(blue[0], blue[1]));
  }
}

#endif

}  // namespace

bool ColourCube::ChangesNothing() const {
  for (int32_t i = 0; i < kNodes; ++i) {
    const Node own = Node::Of({LevelAt(i / kRed), LevelAt(i / kGreen % kPoints), LevelAt(i % kPoints)});
    for (int c = 0; c < 3; ++c)
      if (std::abs(nodes_[static_cast<size_t>(i)].value[c] - own.value[c]) > 1) return false;
  }
  return true;
}

ColourCube::Colour ColourCube::At(Colour colour) const {
  const Tetrahedron t = Locate(colour[0], colour[1], colour[2]);
  const Node* const corners[] = {&nodes_[t.first], &nodes_[t.second], &nodes_[t.third], &nodes_[t.first + kAcross]};
  for (size_t c = 0; c < 3; ++c) {
    int32_t sum = kCell / 2;
    for (int corner = 0; corner < 4; ++corner) sum += corners[corner]->value[c] * t.weights[corner];
    colour[c] = static_cast<uint16_t>((sum >> kCellBits) + 32768);
  }
  return colour;
}

void ColourCube::Convert(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count) const {
  int32_t done = 0;
#if defined(__SSE2__)
  while (count - done >= kGroup) {
    const int32_t pixels = std::min((count - done) / kGroup * kGroup, kBlock);
    ConvertBlock(r + done, g + done, b + done, pixels, nodes_.data());
    done += pixels;
  }
#endif
  for (int32_t i = done; i < count; ++i) {
    const Colour colour = At({r[i], g[i], b[i]});
    r[i] = colour[0], g[i] = colour[1], b[i] = colour[2];
  }
}

}  // namespace zel
