// ColourCube, a change of colours as a table of 33 x 33 x 33 nodes over 16-bit samples, interpolated in tetrahedra. The
// colour-matching module and the grids of the limited mode both send their pixels through one.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace zel {

class ColourCube {
 public:
  static constexpr int32_t kPoints = 33, kNodes = kPoints * kPoints * kPoints;
  using Colour = std::array<uint16_t, 3>;

  // The sample that stands at a place (0 to 32) of an axis.
  static constexpr uint16_t LevelAt(int32_t place) {
    return static_cast<uint16_t>((place * 65535 + (kPoints - 1) / 2) / (kPoints - 1));
  }

  // colourAt(r, g, b) tells the colour of each node, by its places.
  template <class ColourAt>
  explicit ColourCube(ColourAt&& colourAt) : nodes_(kNodes) {
    Node* node = nodes_.data();
    for (int32_t r = 0; r < kPoints; ++r)
      for (int32_t g = 0; g < kPoints; ++g)
        for (int32_t b = 0; b < kPoints; ++b) *node++ = Node::Of(colourAt(r, g, b));
  }

  // Every node holds its own colour, to the last bit but one.
  bool ChangesNothing() const;
  // In place, on three rows. Any number of threads may use one cube.
  void Convert(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count) const;
  // One colour: the plain form, which defines what Convert gives.
  Colour At(Colour colour) const;

  // Samples less 32768, because processors multiply and add pairs of signed numbers in one step.
  struct alignas(8) Node {
    int16_t value[4];
    static Node Of(Colour colour) {
      const auto centred = [&](size_t c) { return static_cast<int16_t>(colour[c] - 32768); };
      return {{centred(0), centred(1), centred(2), 0}};
    }
  };

 private:
  std::vector<Node> nodes_;  // red varies slowest
};

}  // namespace zel
