// Profiles and the transforms between them. Little CMS reads the profiles and defines the colours; a Transform holds
// tables for the kernels, never changes, and may be used by any number of threads.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <variant>
#include <vector>

#include "plugins/vcm/chain.h"
#include "plugins/vcm/shaped_space.h"

namespace zel::vcm {

class Transform {
 public:
  // Profiles in the order of the chain: the first and the last must be RGB. Null when there is no way through them.
  // The last few transforms are kept.
  static std::shared_ptr<const Transform> Find(std::span<const Link> chain);

  bool ChangesNothing() const { return steps_.empty(); }
  void Convert(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count) const;

 private:
  using Cube = std::shared_ptr<const ColourCube>;
  using Curve = CmsChain::Curve;  // the same for all channels
  using Curves = std::array<std::shared_ptr<const ToneTables>, 3>;
  struct Shaping {
    Curves from, to;  // keep what the kernel points to
    MatrixStep kernel;
  };
  static std::shared_ptr<const Transform> Make(std::span<const Link> chain);
  bool AddSteps(const ProfileBytes& from, const ProfileBytes& to);
  void AddShaping(const Curves& from, const std::array<double, 9>& matrix, const Curves& to);
  void AddCube(const CmsChain& truth, bool toLab, bool curved);
  bool FillGrid(std::span<const Link> chain);

  std::vector<std::variant<Cube, Shaping, Curve>> steps_;
};

}  // namespace zel::vcm
