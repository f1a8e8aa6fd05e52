// Tests of functions that need the started library.
#pragma once

#include <gtest/gtest.h>

#include <source_location>

#include "ZelCore.h"
#include "core/object.h"

class Started : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(ZelInitializeSDK(), kZelError_None); }
  void TearDown() override { EXPECT_EQ(ZelTerminateSDK(), kZelError_None); }
};

// A handle that is given back at the end of the test's block; &handle receives one from the library.
class Handle {
 public:
  Handle() = default;
  explicit Handle(ZelHandle handle) : handle_(handle) {}
  ~Handle() {
    if (handle_) ZelRelease(handle_);
  }
  Handle(const Handle&) = delete;
  Handle& operator=(const Handle&) = delete;
  operator ZelHandle() const { return handle_; }
  ZelHandle* operator&() { return &handle_; }

 private:
  ZelHandle handle_ = nullptr;
};

template <class T>
ZelError Set(ZelHandle object, ZelPropertyID id, T value) {
  return ZelSetPropertyData(object, id, 0, sizeof value, &value);
}

// A failure names the line of the test.
template <class T>
T Get(ZelHandle object, ZelPropertyID id, T value = {}, std::source_location asked = std::source_location::current()) {
  const ZelError error = ZelGetPropertyData(object, id, 0, sizeof value, &value);
  if (error != kZelError_None)
    ADD_FAILURE_AT(asked.file_name(), static_cast<int>(asked.line()))
        << "property 0x" << std::hex << id << std::dec << " answers " << error;
  return value;
}
