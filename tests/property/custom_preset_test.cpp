/*
 * Checks CZelCustomLKData, which takes a preset file through SetSource, parses it later and can
 * store itself in a stream. Sample builds a preset of three tagged fields and Load hands the bytes
 * over; damage inside them is reported by ReadCustomPresetFile, not by SetSource. Write and Read
 * form a second route, which the round trip and the cut off test follow.
 */
#include "property/custom_preset.h"

#include <gtest/gtest.h>

#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "tests/support/preset_writer.h"
#include "tests/support/temporary_folder.h"

namespace {

using namespace zel;
using Preset = CZelCustomLKData;

std::vector<uint8_t> Sample(uint16_t version, std::string_view signature = ".PF3") {
  // The version is stored low byte first, so 0x3000 becomes 00 30.
  return test::WritePreset(
      signature, {{Preset::kNameTag, 2, test::TextBytes("Dusk")},
                  {Preset::kRowsTag1, 9, std::vector<uint8_t>(240, 7)},
                  {Preset::kVersionTag, 7, {static_cast<uint8_t>(version), static_cast<uint8_t>(version >> 8)}}});
}

ZelRef<Preset> Load(std::vector<uint8_t> bytes) {
  const auto stream = MakeZel<CZelMemoryStream>(bytes.size(), bytes.data());
  auto preset = MakeZel<Preset>();
  EXPECT_EQ(preset->SetSource(*stream), kZelError_None);
  return preset;
}

TEST(CustomPreset, FileToRecipeAndBack) {
  for (const auto& [version, signature] : {std::pair{0x2000, ".PF2"}, {0x3000, ".PF3"}, {0x4000, ".PF3"}}) {
    const auto preset = Load(Sample(static_cast<uint16_t>(version), signature));
    const auto name = MakeZel<CZelString>();
    // Nothing was read before, so GetName itself has to parse the source. That also fills version
    // with the top four of the 16 bits: 0x2000 gives 2.
    ASSERT_EQ(preset->GetName(name.get()), kZelError_None);
    EXPECT_TRUE(name->IsIdenticalTo(u"Dusk"));
    EXPECT_EQ(preset->version, static_cast<uint32_t>(version >> 12));
    const auto stored = MakeZel<CZelMemoryStream>();
    ASSERT_EQ(preset->Write(*stored), kZelError_None);
    ASSERT_EQ(stored->Seek(0, CZelStream::Origin::Begin), kZelError_None);
    const auto back = MakeZel<Preset>();
    ASSERT_EQ(back->Read(*stored), kZelError_None);
    // Blocks are looked up after this read; a tag the file lacks gives an empty block, not an
    // error.
    ASSERT_EQ(back->ReadCustomPresetFile(), kZelError_None);
    EXPECT_EQ(back->GetBlock(Preset::kRowsTag1).size(), 240u);
    EXPECT_TRUE(back->GetBlock(Preset::kRowsTag2).empty());
    EXPECT_EQ(As<Preset>(back->Clone().get())->GetBlock(Preset::kRowsTag1).size(), 240u);
  }
}

TEST(CustomPreset, DamageAnswersTheSameCodeEveryTime) {
  const auto good = Sample(0x3000);
  // 0x3001 is refused for its low bits although its top digit fits.
  std::vector<std::pair<std::vector<uint8_t>, ZelError>> cases = {
      {Sample(0x3001), kZelError_BadSignature},
      {test::TextBytes("something else"), kZelError_ReadPastEnd},
      {test::WritePreset(".PF3", {{1, 9, {1, 2}}}), kZelError_ReadPastEnd},  // no name
      {test::WritePreset(".PF3", {}), kZelError_ReadPastEnd}};
  for (size_t length = 0; length < good.size(); length += 7) {
    cases.push_back({{good.begin(), good.begin() + static_cast<ptrdiff_t>(length)}, kZelError_ReadPastEnd});
  }
  auto many = good;
  // The count follows the four signature bytes and this is its highest byte, so 3 fields become
  // 0xFF000003 and reading must stop where the data ends.
  many[7] = 0xFF;  // four billion fields
  cases.push_back({many, kZelError_ReadPastEnd});
  for (const auto& [bytes, code] : cases) {
    const auto preset = Load(bytes);
    EXPECT_EQ(preset->ReadCustomPresetFile(), code) << bytes.size();
    // A failed first read must not leave a state that the second call takes for success.
    EXPECT_EQ(preset->ReadCustomPresetFile(), code) << bytes.size();
  }
}

TEST(CustomPreset, AStoredPresetThatIsCutOffIsNeverHalfAPreset) {
  const auto preset = Load(Sample(0x3000));
  ASSERT_EQ(preset->ReadCustomPresetFile(), kZelError_None);
  const auto stored = MakeZel<CZelMemoryStream>();
  ASSERT_EQ(preset->Write(*stored), kZelError_None);
  const ByteView all = stored->view();
  for (size_t length = 0; length < all.size(); ++length) {
    // Each length short of the whole is tried, so a cut between two fields cannot pass for a
    // complete, shorter preset.
    std::vector<uint8_t> cut(all.data(), all.data() + length);
    const auto stream = MakeZel<CZelMemoryStream>(cut.size(), cut.data());
    EXPECT_NE(MakeZel<Preset>()->Read(*stream), kZelError_None) << length;
  }
}

TEST(CustomPreset, TheExtensionOfAFileCounts) {
  const TemporaryFolder folder;
  const auto bytes = Sample(0x3000);
  // Only the name is checked here, and case matters: .PF3 bytes pass as a.pf2, while a.PF2 is
  // refused.
  for (const auto& [name, code] : {std::pair{"a.pf3", kZelError_None},
                                   {"a.pf2", kZelError_None},
                                   {"a.PF2", kZelError_NullPointer},
                                   {"a.txt", kZelError_NullPointer}}) {
    folder.Write(name, {bytes.begin(), bytes.end()});
    const auto file = MakeZel<CZelWinFileStream>(folder.wide(name), CZelFileStream::Access::Read,
                                                 CZelFileStream::Creation::OpenExisting);
    EXPECT_EQ(MakeZel<Preset>()->SetSource(*file), code) << name;
  }
}

}  // namespace
