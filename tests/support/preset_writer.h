// Writes preset files (".pf2", ".pf3") for tests.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "property/custom_preset.h"

namespace zel::test {

// Builds a preset file as a signature, a count, a directory of 16 bytes per field, and then the
// fields' bytes in the same order. A ready set of fields with a name, a version and channel rows
// can be passed to the writer.
struct PresetField {
  uint32_t tag, type;
  std::vector<uint8_t> bytes;
};

inline std::vector<uint8_t> WritePreset(std::string_view signature, const std::vector<PresetField>& fields) {
  ByteWriter out;
  for (char c : signature) out.Put(static_cast<uint8_t>(c));
  out.Put(static_cast<uint32_t>(fields.size()));
  // The first data follow the directory, which takes a signature of four letters. Two fields of 4
  // and 20 bytes start at 40 and 44.
  auto offset = static_cast<uint32_t>(8 + 16 * fields.size());
  for (const PresetField& field : fields) {
    const auto size = static_cast<uint32_t>(field.bytes.size());
    out.Put(field.tag).Put(field.type).Put(offset).Put(size);
    offset += size;
  }
  for (const PresetField& field : fields) out.PutBytes(field.bytes);
  return {out.bytes().begin(), out.bytes().end()};
}

inline std::vector<uint8_t> TextBytes(std::string_view text) { return {text.begin(), text.end()}; }

// `from` tells the channel that each one is taken from.
inline std::vector<PresetField> PresetWith(std::array<int, 3> from, std::vector<PresetField> more = {}) {
  using Preset = CZelCustomLKData;
  ByteWriter rows;
  for (const int source : from)
    for (int column = 0; column < 20; ++column) rows.Put<int32_t>(column == source ? 65536 : 0);
  // These go behind the caller's fields; a tag given in both stays twice.
  more.insert(more.end(), {{Preset::kNameTag, 2, TextBytes("Mine")},
                           {Preset::kVersionTag, 7, {0x00, 0x30}},
                           {Preset::kRowsTag1, 9, rows.bytes()},
                           {Preset::kRowsTag2, 9, rows.bytes()}});
  return more;
}

}  // namespace zel::test
