// Custom functions: groups of entries, each with its own count of values.
#include "container/maker_note/steps.h"
#include "container/store.h"

namespace zel {
namespace {

constexpr uint32_t kShootingGroup = 2;

void TakeFunction(MakerNote& note, uint32_t function, uint32_t count, uint32_t value) {
  if (count == 1 && function == 0x201) Store(note.data, prop::MakerNote0099Entry201, value);
  if (count == 1 && function == 0x202) {
    // Models below index 23 get a translated value: 0 becomes 3, anything else becomes 0.
    const uint32_t stored = note.modelIndex >= 23 ? value : value == 0 ? 3 : 0;
    Store(note.data, prop::MakerNote0099Entry202, stored);
  }
  if (count == 1 && function == 0x203) Store(note.data, prop::HighlightRangeMode, value == 1 ? 2 : 1);
  if (function == 0x204 && note.modelID != 0x80000176 && note.modelID != 0x80000254) {
    const bool own = note.shootingMode == 4 || note.shootingMode == 7;  // modes that don't follow the function
    Store(note.data, prop::AsShotAutoBrightnessOn, !own && value != 3);
    // The strength by value: 0 gives 1, 1 gives 0 and 2 gives 2. A 3 also gives 1, although the
    // flag above is off for it.
    Store(note.data, prop::AutoBrightness, value == 1 ? 0 : value == 2 ? 2 : 1);
  }
}

}  // namespace

void TakeCustomFunctions(MakerNote& note) {
  // This is the answer for a note without entry 0x204.
  Store(note.data, prop::AsShotAutoBrightnessOn, 0);
  const ByteView longs = note.Tag(0x0099);
  const uint64_t end = longs.size() / 4;
  const auto at = [longs](uint64_t index) { return longs.GetOr<uint32_t>(4 * index, 0); };

  uint64_t position = 2;
  for (uint32_t group = 0; group < at(1) && position < end; ++group) {
    if (at(position) != kShootingGroup) {
      // The size in bytes includes its own long but not the group number: 24 bytes move on by 1 +
      // 6 = 7 longs.
      position += 1 + at(position + 1) / 4;
      continue;
    }
    const uint32_t entries = at(position + 2);
    position += 3;
    for (uint32_t entry = 0; entry < entries && position < end; ++entry) {
      const uint32_t count = at(position + 1);
      if (count > 0 && position + 2 < end) TakeFunction(note, at(position), count, at(position + 2));
      // The sum is made in 64 bits, so a huge count lands past the end and stops both loops
      // instead of wrapping round.
      position += 2 + uint64_t{count};
    }
  }
}

}  // namespace zel
