// Maker notes of any length and content, notes that are read twice, and notes in real files.
#include <random>

#include "tests/container/maker_note.h"
#include "tests/support/work_clock.h"

using namespace zel;
using namespace zel::test;

namespace {

// Cameras of every generation; together they reach all layouts and rules.
constexpr uint32_t kModels[] = {0x80000001, 0x80000167, 0x80000168, 0x80000174, 0x80000175, 0x80000213, 0x80000254,
                                0x80000269, 0x80000286, 0x80000289, 0x80000349, 0x80000404, 0x80000406, 0x80000424,
                                0x80000433, 0x80000437, 0x80000428, 0x80000421, 0x412,      0x804,      0x2490000,
                                0x3640000,  0x3970000,  0x1140000,  0x80000999};

// What a complete note holds, with content that leads into every branch.
NoteValues WholeNote(uint32_t seed) {
  // The same seed gives the same note, so a failing combination can be built again. Seed 0 stands
  // for a note of zeros.
  std::mt19937 random(seed);
  NoteValues note;
  for (const uint16_t tag : kMakerNoteTags) {
    std::vector<uint8_t> value(300);
    for (uint8_t& byte : value) byte = static_cast<uint8_t>(seed == 0 ? 0 : random());
    note[tag] = value;
  }
  // Random bytes would rarely hit valid switches, so these values replace the noise with numbers
  // that the conversion acts on. The tests later cut or remove single ones of them.
  note[0x0001] = Words(53, {{11, 7}, {13, 2}, {20, 5}, {22, 497}, {23, 70}, {24, 24}, {25, 1}, {26, 192}, {46, 1}});
  note[0x0093] = Words(70, {{9, 1}, {12, -3}, {16, 0}, {45, 9}, {61, 0}});
  note[0x0099] = Longs(12, {{1, 2}, {2, 1}, {3, 0}, {4, 2}, {5, 9}, {6, 1}, {7, 0x204}, {8, 1}, {9, 2}}, 0);
  note[0x00A0] = Words(20, {{8, 9}, {9, 5600}, {10, 0x21}, {12, 4}});
  // resize keeps the bytes that are there and fills up with 5, giving 2461 words.
  note[0x4001].resize(2 * 2461, 5);
  return note;
}

std::vector<uint8_t> PresetBlock(uint32_t version, size_t size) {
  std::vector<uint8_t> block(size, 3);
  // The block claims a length far beyond its real size, so a reader that relied on this number
  // would run past the end.
  StoreAs(block.data(), 0x7FFFFFFFu);
  StoreAs(block.data() + 4, version);
  // What follows depends on the version: the first one continues with an entry of 12 bytes, the
  // others with the number of a slot.
  StoreAs(block.data() + 8, uint32_t{version == 0x10000000 ? 12u : 0x42u});
  return block;
}

// Puts ID and content of the properties into one run of bytes, so that a single comparison covers
// values, order and number.
std::vector<uint8_t> Everything(const ConvertedNote& note) {
  ByteWriter out;
  for (const CZelProperty& property : note.data->properties()) out.Put(property.id).PutBytes(note.Bytes(property.id));
  return out.Take();
}

}  // namespace

TEST(MakerNoteDamage, EveryValueMayEndAnywhere) {
  for (const uint32_t model : kModels)
    for (const uint16_t tag : kMakerNoteTags) {
      // One value is cut while the rest of the note stays whole, because the steps also combine
      // values of different tags. The tag serves as seed to vary the content.
      NoteValues note = WholeNote(tag);
      const std::vector<uint8_t> whole = note[tag];
      // Both steps are odd, so the cuts fall on even and odd lengths, also within a number. The
      // wide step keeps the long values affordable for this many models.
      const size_t step = whole.size() > 400 ? 97 : 5;
      for (size_t length = 0; length < whole.size(); length += step) {
        note[tag] = {whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length)};
        ConvertedNote converted;
        converted.modelID = model;
        converted.kind = length % 2 == 0 ? kZelFileKind_OR3 : kZelFileKind_RAWMovie;
        // Nothing is compared here. The test passes when the conversion gets through without
        // reading past a value's end, which the exact allocations make visible.
        converted.Convert(note);
      }
    }
}

TEST(MakerNoteDamage, PresetBlocksMayEndAnywhere) {
  for (uint32_t version : {0x10000000u, 0x20000003u, 0x20000009u, 0x2000000Bu, 0x2000000Du, 0x2000000Eu}) {
    const auto whole = PresetBlock(version, version >= 0x2000000D ? 0x13600 : 0x8000);
    // The head is cut at each length from 4, where even the version is gone, up to 40. After that
    // an odd step goes through the body and keeps switching between the two models below.
    for (size_t length = 4; length < whole.size(); length += length < 40 ? 1 : 1021) {
      NoteValues note = WholeNote(1);
      // The same cut block stands under three tags, so their readers are tried together.
      note[0x4005] = note[0x404C] = note[0x404D] = {whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length)};
      ConvertedNote converted;
      converted.modelID = length % 2 ? 0x80000421 : 0x3970000;
      converted.Convert(note);
    }
  }
}

TEST(MakerNoteDamage, CountsThatAreTooLargeEnd) {
  const WorkClock work;
  for (const int64_t id : {1, 2}) {
    // Group and entry counts of 0xFFFFFFFF in a value of 12000 bytes: a loop has to end with the
    // data and not with the count.
    const auto counts = Longs(3000, {{2, id}, {3, id == 1 ? 0 : 0xFFFFFFFF}, {4, 0xFFFFFFFF}}, 0xFFFFFFFF);
    ConvertedNote().Convert({{0x0099, counts}, {0x00A1, Words(900, {})}, {0x00AC, Words(900, {})}});
  }
  // Running through four billion entries would take far longer than this, even if each one were
  // skipped.
  EXPECT_LT(work.seconds(), 1);
}

// Files with several frames are read again into the same parse data.
TEST(MakerNoteDamage, ASecondReadChangesNothing) {
  for (const uint32_t model : kModels)
    for (const ZelFileKind kind : {kZelFileKind_OR2, kZelFileKind_RAWMovie})
      for (const uint32_t seed : {0u, 1u, 2u}) {
        ConvertedNote note;
        note.modelID = model;
        note.kind = kind;
        NoteValues values = WholeNote(seed);
        // One of the three notes has no shooting settings, so the paths that do without them are
        // read twice as well.
        if (seed == 2) values.erase(0x0001);
        const auto first = Everything(note.Convert(values));
        // Convert() returns the note itself, so this reads into the parse data that the first pass
        // filled.
        const auto second = Everything(note.Convert(values));
        EXPECT_TRUE(first == second) << std::hex << model << " " << kind << " " << seed;
      }
}

TEST(MakerNoteFiles, TellTheSameInEitherByteOrder) {
  for (const ByteOrder order : {ByteOrder::Little, ByteOrder::Big}) {
    ShotOptions shot;
    shot.order = shot.makerNoteOrder = order;
    // Colour data words hold their own index, which lets the expectations below name the word that
    // a value came from.
    std::vector<uint32_t> settings(53, 0xFFFF), colorData(1622);
    // 0xFFFE is -2 as a signed word, the contrast expected below.
    settings[13] = 0xFFFE;
    settings[26] = 96;
    for (uint32_t i = 0; i < colorData.size(); ++i) colorData[i] = i;
    std::vector<uint32_t> lens(512, 16);
    lens[0] = 0x3030;
    settings[22] = 137;
    shot.moreMakerNote.Short(0x0001, settings).Short(0x4001, colorData).Long(0x4018, {24, 0, 2, 1, 0, 7});
    shot.moreMakerNote.Short(0x4015, lens);
    const Metadata read(Or2Photo(shot).bytes);
    ASSERT_EQ(read.status, 0);
    EXPECT_EQ(read.Real(kZelPropertyLooksetContrast), -2);
    EXPECT_EQ(read.Number(kZelPropertyOpenFNumberTimesHundred), 280u);
    EXPECT_EQ(read.Number(kZelPropertyHighlightRangeMode), 2u);
    EXPECT_EQ(read.Number(kZelPropertyLensID), 137u);
    // Properties are in the order of the machine, so the version reads 0x3030 for files of both
    // orders.
    EXPECT_EQ(LoadAs<int16_t>(read.Bytes(kZelPropertyLensEntry).data()), 0x3030);
    // 0x08E is a place in bytes, and the half of it, 71, is the word found there.
    EXPECT_EQ(LoadAs<uint16_t>(read.Bytes(kZelPropertyWhiteBalanceRecord).data()), 0x08E / 2);
    // Word 796 holds 796; a quarter of it plus 1 is 200.
    EXPECT_EQ(read.Number(kZelPropertyClipLevel), 0x638u / 2 / 4 + 1);
  }
}
