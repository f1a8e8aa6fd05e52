// Random cases that come back with their seed: ZEL_LAW_SEEDS=N tries N seeds in the place of the usual few, and
// ZEL_LAW_SEED=S begins with seed S.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <random>

#include "tests/api/laws/settings.h"

namespace zel::test::laws {

class Dice {
 public:
  explicit Dice(uint32_t seed) : random_(seed) {}
  uint32_t Below(size_t count) { return static_cast<uint32_t>(random_() % count); }
  bool OneIn(uint32_t count) { return Below(count) == 0; }
  template <class List>
  const auto& From(const List& list) {
    return std::data(list)[Below(std::size(list))];
  }

  const Setting& SettingOf(const Photo& photo) {
    for (;;)
      if (const Setting& setting = From(Settings()); photo.Has(setting.photos)) return setting;
  }
  Request Whole() {
    Request request{.road = From(std::array{Request::Road::Normal, Request::Road::Normal, Request::Road::FastDemosaic,
                                            Request::Road::Preview}),
                    .divisor = From(std::array{1u, 1u, 2u, 4u})};
    if (request.road == Request::Road::Preview && request.divisor > 1 && OneIn(2))
      request.road = Request::Road::HalfPreview;
    return request;
  }
  // Of whole pixels at this size, and often at an edge.
  tagZelRect PartOf(tagZelSize whole, uint32_t divisor) {
    const auto side = [&](uint32_t full, int32_t& start, int32_t& length) {
      const uint32_t all = full / divisor, some = 8 + Below(all / 2);
      start = static_cast<int32_t>(divisor * (OneIn(3) ? Below(2) * (all - some) : Below(all - some + 1)));
      length = static_cast<int32_t>(divisor * some);
    };
    tagZelRect part{};
    side(whole.width, part.x, part.width);
    side(whole.height, part.y, part.height);
    return part;
  }

 private:
  std::mt19937 random_;
};

inline uint32_t FromEnvironment(const char* name, uint32_t otherwise) {
  const char* text = std::getenv(name);
  return text ? static_cast<uint32_t>(std::strtoul(text, nullptr, 10)) : otherwise;
}

// `salt` tells tests apart that use the same seeds.
inline void ForSeeds(uint32_t usual, uint32_t salt, const std::function<void(Dice&)>& attempt) {
  const uint32_t first = FromEnvironment("ZEL_LAW_SEED", 1), count = FromEnvironment("ZEL_LAW_SEEDS", usual);
  for (uint32_t seed = first; seed < first + count && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(testing::Message() << "ZEL_LAW_SEED=" << seed);
    Dice dice(seed * 1000 + salt);
    attempt(dice);
  }
}

}  // namespace zel::test::laws
