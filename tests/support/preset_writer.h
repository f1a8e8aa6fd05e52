// Writes preset files (".pf2", ".pf3") for tests.
#pragma once

#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace zel::test {

struct PresetField {
  uint32_t tag, type;
  std::vector<uint8_t> bytes;
};

inline std::vector<uint8_t> WritePreset(std::string_view signature, const std::vector<PresetField>& fields) {
  ByteWriter out;
  for (char c : signature) out.Put(static_cast<uint8_t>(c));
  out.Put(static_cast<uint32_t>(fields.size()));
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

}  // namespace zel::test
