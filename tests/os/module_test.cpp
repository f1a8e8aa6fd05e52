/*
 * Loads modules and opens paths that are no plain files, to pin down what is refused and with
 * which code; the positive cases lean on the test program being named os_tests and on the C
 * library being loaded already.
 */
#include "os/module.h"

#include <gtest/gtest.h>

#include "os/file.h"
#include "os/folder.h"
#include "os/processor.h"

using namespace zel::os;

TEST(Module, OwnFolderHoldsTheProgram) {
  ASSERT_TRUE(OwnFolder().ends_with(u"/"));
  EXPECT_EQ(Probe(OwnFolder() + u"os_tests"), kSystemError_None);
}

TEST(Module, WhatIsNoModuleIsNotLoaded) {
  EXPECT_FALSE(Module::Load(u""));
  EXPECT_FALSE(Module::Load(u"libm.so.6"));  // only files that are named, never what the system finds
  EXPECT_FALSE(Module::Load(OwnFolder()));
  EXPECT_FALSE(Module::FindLoaded("no such module"));
  auto self = Module::FindLoaded("libc.so.6");
  ASSERT_TRUE(self);
  EXPECT_TRUE(self.Entry<int(const char*)>("atoi"));
  EXPECT_FALSE(self.Entry<int(const char*)>("no such entry"));
}

TEST(File, FoldersAndPipesAreNotOpened) {
  File file;
  EXPECT_EQ(file.Open(u"/tmp", FileAccess::Read, FileCreation::OpenExisting), kSystemError_AccessDenied);
  // Everybody may usually read and write this device, so it is refused for its kind and not for
  // its permissions.
  EXPECT_EQ(file.Open(u"/dev/null", FileAccess::ReadWrite, FileCreation::OpenExisting), kSystemError_AccessDenied);
  EXPECT_EQ(file.Open(u"/tmp/no/such", FileAccess::Read, FileCreation::OpenExisting), kSystemError_PathNotFound);
  EXPECT_GE(ProcessorCount(), 1);
}
