// One scene in light, in a photo of each kind that reaches the screen on a way of its own. The small pictures in these
// files show it too.
#pragma once

#include <functional>

#include "tests/api/laws/photos.h"

namespace zel::test::laws {

struct ScenePhoto {
  const char* name;
  const char* fileName;
  uint32_t traits;
  std::function<std::string()> write;  // its bytes

  Photo Take() const;
};
const std::vector<ScenePhoto>& ScenePhotos();

// Red, green and blue, coded from 0 to 255, at a place that runs from 0 to 1 across and down: a ramp of greys, patches
// from nearly black to nearly white, and spots of one colour each. All edges are soft.
std::array<double, 3> LitScene(double x, double y);

}  // namespace zel::test::laws
