// The analyzer, and what holds for every kind of module.
#include "tests/host/modules/installation.h"

using namespace zel::test;

using Analyzer = WithModules;

TEST_F(Analyzer, HearsOfEveryStepAndChangesNothing) {
  // Developed before the module is there, as the reference for the same photo developed while the
  // analyzer listens.
  const auto before = HostPhoto(ChartFile(), "photo.or2").Develop().Samples();
  Install("analyzer", "ZelAnalyzer.so");
  EXPECT_EQ(TakeCalls(), Calls{"initialize"});
  EXPECT_TRUE(HostPhoto(ChartFile(), "photo.or2").Develop().Samples() == before);

  const Calls calls = TakeCalls();
  // TakeCalls emptied the record after the installation, so these calls come from the one
  // development above.
  ASSERT_GT(calls.size(), 20u);
  EXPECT_EQ(calls[0], "start 6 0");  // the decoder has no input
  EXPECT_EQ(calls[1], "end 6 256");
  EXPECT_EQ(Count(calls, "start"), Count(calls, "end"));
  for (const char* step : {"end 2 256", "end 10 256", "end 8 256", "end 15 256", "end 38 256"})
    EXPECT_GT(Count(calls, step), 0) << step;
  Restart();
  EXPECT_EQ(TakeCalls(), (Calls{"terminate", "initialize"}));
}

using Modules = WithModules;

TEST_F(Modules, ThatLackAFunctionOrAreNoneArePassedOver) {
  const auto before = HostPhoto(ChartFile(), "photo.or2").Develop().Samples();
  for (const char* name : {"ZelAnalyzer.so", "Zel3Engine.so", "Extension/ZelCoreG.so", "Extension/ZelSpecialPlugin.so"})
    Install("incomplete", name);
  std::ofstream(Folder() / "ZelSpecialPlugin.so") << "no module";
  // Each installation restarted the library and left calls behind. They are dropped, so that the
  // next line sees a single restart with all the files in place.
  TakeCalls();
  Restart();
  EXPECT_EQ(TakeCalls(), Calls{"special initialize"});  // the only kind that may lack some

  const HostPhoto photo(ChartFile(), "photo.or2"), old(OrwPhoto(), "photo.orw");
  uint32_t supported = 1;
  EXPECT_EQ(ZelIsSupportedGPU(&supported), kZelError_None);
  EXPECT_EQ(supported, 0u);
  // The GPU is allowed but no module for it was taken up: mode 1 reports that, while mode 2
  // develops without one and gives the same samples as before.
  AllowGpu(1);
  ASSERT_EQ(ZelSetGPUAccelerationMode(photo.info, 1), kZelError_None);
  EXPECT_EQ(photo.Develop().error, kZelError_NotProvided);
  ASSERT_EQ(ZelSetGPUAccelerationMode(photo.info, 2), kZelError_None);
  EXPECT_TRUE(photo.Develop().Samples() == before);
  EXPECT_EQ(old.Develop().width(), 160u);  // its preview
}
