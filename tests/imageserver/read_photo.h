// Photos that were read, without a host: their files lie in memory.
#pragma once

#include <gtest/gtest.h>

#include <cstring>

#include "core/memory_stream.h"
#include "imageserver/image_server.h"
#include "imageserver/open/refresh.h"
#include "tests/support/photo_files.h"

namespace zel::test {

// A failed assertion leaves only this helper, not the test that called it, so the test runs on
// without the value.
template <class T>
void Put(CZelPropertyContainer& layer, ZelPropertyID id, const T& value) {
  ASSERT_EQ(layer.SetPropertyData(id, 0, sizeof value, &value), kZelError_None) << std::hex << id;
}
template <class T>
T Value(CZelObject& layer, ZelPropertyID id) {
  // Zeroed first, so a failed read returns zeros and not leftover memory.
  T value{};
  EXPECT_EQ(layer.GetPropertyData(id, 0, sizeof value, &value), kZelError_None) << std::hex << id;
  return value;
}
inline uint32_t State(CZelObject& layer, ZelPropertyID id) {
  // No call is expected to yield 99, so a state that was never written does not pass for 0.
  uint32_t state = 99;
  EXPECT_EQ(layer.GetPropertyState(id, &state), kZelError_None) << std::hex << id;
  return state;
}

// A camera that answers every question with a block of its own choice.
class FakeModel : public CZelModelObject {
 public:
  FakeModel() : CZelModelObject(kRaw, 0) {}
  ZelRef<CZelObject> Clone() const override { return MakeZel<FakeModel>(); }
  ZelError GetDevelopPropertyData(CZelObject&, ZelPropertyID id, uint32_t, uint32_t size, void* data) override {
    if (id == kZelPropertyModelLevelPoints || id == kZelPropertyModelNoiseReductionDefaults ||
        id == kZelPropertyModelSharpnessDefaults)
      return kZelError_NotSupported;
    // Every answer is zeros first, and the parameter block then gets its two values on top. The
    // range fills bytes 1544 to 1551 and the exponent 1552 to 1559, so that block must have at
    // least 1560 bytes.
    std::memset(data, 0, size);
    if (id == kZelPropertyModelParameters) {
      const double exponent = 1.0;
      const int32_t range[] = {16, 16000};
      std::memcpy(static_cast<uint8_t*>(data) + 1552, &exponent, sizeof exponent);
      std::memcpy(static_cast<uint8_t*>(data) + 1544, range, sizeof range);
    }
    return kZelError_None;
  }
};

// The factory must be in place before Refresh asks for a model, and it stays installed after the
// return. Failed expectations do not stop the helper, so a caller still gets the photo.
inline ZelRef<CZelImageServer> ReadPhoto(const PhotoFile& file) {
  SetModelFactory({[](uint32_t, uint32_t, CZelObject*) -> ZelRef<CZelModelObject> { return MakeZel<FakeModel>(); },
                   [](uint32_t) { return 1u; }});
  const auto stream = MakeZel<CZelMemoryStream>(file.bytes.size());
  std::memcpy(stream->GetBuffer(), file.bytes.data(), file.bytes.size());
  auto photo = MakeZel<CZelImageServer>(stream.get());
  EXPECT_EQ(Refresh(*photo), kZelError_None);
  EXPECT_TRUE(photo->status.developable);
  return photo;
}

}  // namespace zel::test
