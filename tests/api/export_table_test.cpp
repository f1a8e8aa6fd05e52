// The table of exported functions against the list for the linker, and every refused null against the real functions.
#include <gtest/gtest.h>

#include <array>
#include <cstring>
#include <fstream>
#include <set>
#include <string>
#include <vector>

#include "ZelCore.h"
#include "api/export_table.h"
#include "tests/support/source_folder.h"

using namespace zel;

// Holds the rows of kExports against the linker's list by name and order, then calls the functions
// themselves. For each entry of exports.inc, Sweep reads the arguments from the function's type,
// passes one null at a time and expects the error that the row promises. These tests start no
// core, so most calls must end in an error before any real work.
TEST(ExportTable, LinkerListHasTheSameFunctions) {
  std::ifstream file(zel::test::SourceFolder() + "/src/api/exports.map");
  ASSERT_TRUE(file);
  std::vector<std::string> listed;
  // A name and its semicolon form one word, whose last character is cut off. With a space between
  // them the name would lose a letter.
  for (std::string word; file >> word;)
    if (word.starts_with("Zel")) listed.push_back(word.substr(0, word.size() - 1));
  std::vector<std::string> expected;
  std::set<uint16_t> ordinals;
  for (const Export& row : kExports) {
    expected.emplace_back(row.name);
    ordinals.insert(row.ordinal);
  }
  EXPECT_EQ(listed, expected);
  // A set drops duplicates, so two rows with the same ordinal would give fewer.
  EXPECT_EQ(ordinals.size(), 254u);
  EXPECT_EQ(expected.size(), 254u);
}

namespace {

// Memory that serves as any object or buffer: 8 is a size, a count and a bit depth that every function takes.
std::array<uint32_t, 256> AnyMemory() {
  std::array<uint32_t, 256> memory;
  memory.fill(8);
  return memory;
}

// A structure passed by value is filled from the memory and cannot be null; a number becomes 0
// instead.
template <class T>
T Argument(void* memory, bool null) {
  if constexpr (std::is_pointer_v<T>) {
    return null ? nullptr : reinterpret_cast<T>(memory);
  } else if constexpr (std::is_class_v<T>) {
    T value;
    std::memcpy(&value, memory, sizeof value);
    return value;
  } else {
    return static_cast<T>(null ? 0 : 8);
  }
}

// Places count from 1, so nullPlace 0 passes no null at all. The pointers of a call share one
// buffer.
template <class Result, class... Args, size_t... Places>
uint32_t Call(Result (*function)(Args...), size_t nullPlace, std::index_sequence<Places...>) {
  [[maybe_unused]] auto memory = AnyMemory();
  return static_cast<uint32_t>(function(Argument<Args>(memory.data(), Places + 1 == nullPlace)...));
}

template <class Result, class... Args>
void Sweep(const Export& row, Result (*function)(Args...)) {
  const auto places = std::index_sequence_for<Args...>{};
  for (size_t place = 1; place <= sizeof...(Args); ++place) {
    // Bit n stands for argument n, and outputs come first: with refused 6 and refusedOutputs 4,
    // argument 1 gives 96 and argument 2 gives 98. A null without a bit is not tried.
    const uint32_t wanted = (row.refusedOutputs >> place & 1) ? 98 : (row.refused >> place & 1) ? 96 : 0;
    if (wanted) {
      EXPECT_EQ(Call(function, place, places), wanted) << row.name << ", argument " << place;
    }
  }
  if (row.withoutCore != kWorks) {
    EXPECT_EQ(Call(function, 0, places), row.withoutCore) << row.name;
  }
}

}  // namespace

TEST(ExportTable, NullsAreRefusedAndNothingElseRunsWithoutACore) {
#define EXPORT(function, ...) Sweep(Row(#function), &function);
#include "api/exports.inc"
#undef EXPORT
}

TEST(ExportTable, FailedCallsLeaveNoStaleHandle) {
  // Any value but null will do, to show that a failed call clears it.
  ZelHandle stale = reinterpret_cast<ZelHandle>(8);
  const ZelHandle object = stale;
  EXPECT_EQ(ZelProcessImageEx(object, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                              nullptr, &stale),
            kZelError_NotInitialized);
  EXPECT_EQ(stale, nullptr);
  stale = object;
  EXPECT_EQ(ZelProcessImage(object, kZelImageSrc_FullView, kZelProcessLV_All, {0, 0, 0, 5}, {5, 5}, &stale),
            kZelError_NullPointer);
  EXPECT_EQ(stale, nullptr);
  EXPECT_EQ(ZelCopyImage(object, 12, &stale), kZelError_NullPointer);
}

TEST(ExportTable, WarningColoursNeedARecordOnlyWhenSwitchedOn) {
  uint32_t memory[8] = {8, 0, 0, 0, 0, 0, 0, 0};
  const auto image = reinterpret_cast<ZelHandle>(memory);
  ZelWarningColor color{8, 255, 0, 0};
  EXPECT_EQ(ZelApplyWarningColorToImage(image, 0, 0, 0, nullptr, 0, 0, 0, nullptr), kZelError_NotInitialized);
  EXPECT_EQ(ZelApplyWarningColorToImage(image, 1, 8, 0, nullptr, 0, 0, 0, nullptr), kZelError_NullPointer);
  EXPECT_EQ(ZelApplyWarningColorToImage(image, 0, 0, 0, nullptr, 1, 12, 0, &color), kZelError_NullPointer);
  // A depth that differs from the 8 in the call is refused like a missing record.
  color.bitsPerSample = 10;
  EXPECT_EQ(ZelApplyWarningColorToImage(image, 1, 8, 0, &color, 0, 0, 0, nullptr), kZelError_NullPointer);
}
