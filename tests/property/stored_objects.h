// Objects to bytes and back, as a host's stream would carry them.
#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "core/memory_stream.h"

namespace zel::test {

inline std::vector<uint8_t> Stored(CZelObject& object) {
  auto stream = MakeZel<CZelMemoryStream>();
  EXPECT_EQ(object.Write(*stream), 0);
  const auto view = stream->view().span();
  return {view.begin(), view.end()};
}

inline ZelError ReadFrom(CZelObject& object, std::vector<uint8_t> bytes) {
  return Guarded([&] { return object.Read(*MakeZel<CZelMemoryStream>(bytes.size(), bytes.data())); });
}

}  // namespace zel::test
