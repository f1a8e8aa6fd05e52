// The host of camera-model plug-ins, with two plug-ins that record their calls.
#include "modules/model_plugins.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/text.h"
#include "os/module.h"
#include "run/model_object.h"

using namespace zel;

namespace {

const std::filesystem::path kRecorders = std::filesystem::path(Narrow(os::OwnFolder())) / "TestModel";

std::string Calls(const std::filesystem::path& file) {
  auto module = os::Module::Load(Widen(file.string()));
  // The text belongs to the library, so it is copied into a string before the module is released
  // at the end of the function.
  return module ? module.Entry<const char*()>("RecordedCalls")() : "not loaded";
}

}  // namespace

TEST(ModelPlugins, HighestPriorityAnswersFirstAndEachIsInitialisedOnce) {
  ZelLoadModelModules();
  // Not every file with the right name is a plug-in.
  const auto folder = std::filesystem::temp_directory_path() / ("plugins" + std::to_string(getpid()));
  std::filesystem::create_directories(folder / "folder.so");
  // The upper-case ending has to be accepted too, as this file holds the plug-in expected to
  // answer first.
  const auto first = folder / "a5.so", second = folder / "b9.SO";
  std::filesystem::copy(kRecorders / "recorder5.so", first);
  std::filesystem::copy(kRecorders / "recorder9.so", second);
  std::filesystem::copy(std::filesystem::path(Narrow(os::OwnFolder())) / "Vcm32P.so", folder / "c.so");
  LoadModelPlugins(Widen(folder.string()));

  const uint32_t model = 0x12345678;
  // The second round must find the plug-ins already initialised; the record checked at the end
  // shows whether they were started again.
  for (int round = 0; round < 2; ++round) {
    auto object = ZelCreateModelObject(CZelModelObject::kRaw, model, nullptr);
    ASSERT_TRUE(object);
    int32_t answer = 0;
    EXPECT_EQ(object->GetGlobalPropertyData(1, 1, 4, &answer), kZelError_None);
    // Both plug-ins take this model, and the one with priority 9 is asked first.
    EXPECT_EQ(answer, 9);
    EXPECT_EQ(object->GetGlobalPropertyData(1, 0, 4, &answer), kZelError_None);
    EXPECT_EQ(answer, 5);  // the other one passed
    uint32_t type = 0, size = 0;
    // When every plug-in passes, the caller gets this error and not an empty answer.
    EXPECT_EQ(object->GetGlobalPropertySize(1, 0, &type, &size), kZelError_NotSupported);
  }
  // Without a plug-in that takes the model there is no object at all.
  EXPECT_EQ(ZelCreateModelObject(CZelModelObject::kRaw, model + 1, nullptr), nullptr);
  EXPECT_TRUE(ZelCreateModelObject(CZelModelObject::kRaw, model + 2, nullptr));

  auto picture = ZelCreateModelObject(CZelModelObject::kPicture, model, nullptr);
  ASSERT_TRUE(picture);
  // An object of the picture kind exists, but these calls find no answer and fall back to fixed
  // results.
  EXPECT_EQ(picture->SetupParseData(*picture), kZelError_NotProvided);
  EXPECT_EQ(picture->GetModelId(), 0u);
  EXPECT_FALSE(picture->Clone());

  // Held across the unloading on purpose: objects may outlive the shutdown, and calls on them must
  // still return.
  auto survivor = ZelCreateModelObject(CZelModelObject::kRaw, model, nullptr);
  EXPECT_TRUE(survivor->Clone());
  ZelUnloadModelModules();
  EXPECT_EQ(ZelCreateModelObject(CZelModelObject::kRaw, model, nullptr), nullptr);
  int32_t answer = 0;
  EXPECT_EQ(survivor->GetGlobalPropertyData(1, 1, 4, &answer), kZelError_None);  // late, but no crash

  // The record has to begin with the initialisation, and the search from position 1 must not find
  // a second one.
  EXPECT_EQ(Calls(first).find("initialize "), 0u);
  EXPECT_EQ(Calls(first).find("initialize ", 1), std::string::npos);
  EXPECT_NE(Calls(first).find("terminate "), std::string::npos);
  EXPECT_NE(Calls(second).find("terminate "), std::string::npos);
  std::filesystem::remove_all(folder);
}
