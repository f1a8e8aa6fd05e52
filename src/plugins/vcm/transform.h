// Profiles and the transforms between them. Little CMS reads the profiles and defines the colours; a Transform holds
// tables for the kernels, never changes, and may be used by any number of threads.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <variant>
#include <vector>

#include "plugins/vcm/shaped_space.h"

namespace zel::vcm {

using ProfileBytes = std::shared_ptr<const std::vector<uint8_t>>;

// The profile that starts at `data`, as long as its first word says. Null when it is none.
ProfileBytes OpenProfile(const void* data);

struct Link {
  ProfileBytes profile;
  uint32_t rendering;  // 1 perceptual, 2 relative colorimetric
};

class Transform {
 public:
  // Profiles in the order of the chain: the first and the last must be RGB. Null when there is no way through them.
  // The last few transforms are kept.
  static std::shared_ptr<const Transform> Find(std::span<const Link> chain);

  bool ChangesNothing() const { return steps_.empty(); }
  void Convert(uint16_t* r, uint16_t* g, uint16_t* b, int32_t count) const;

 private:
  using Cube = std::shared_ptr<const ColourCube>;
  using Curve = std::vector<uint16_t>;  // of every code, the same for all channels
  struct Shaping {
    std::array<std::shared_ptr<const ToneTables>, 3> from, to;  // keep what the kernel points to
    MatrixStep kernel;
  };
  static std::shared_ptr<const Transform> Make(std::span<const Link> chain);
  bool AddSteps(const ProfileBytes& from, const ProfileBytes& to);
  bool FillGrid(std::span<const Link> chain);

  std::vector<std::variant<Cube, Shaping, Curve>> steps_;
};

}  // namespace zel::vcm
