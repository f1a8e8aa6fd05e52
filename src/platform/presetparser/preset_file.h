// Reads files with a custom tone and colour preset (".pf2", ".pf3"): fields by tag. A parsed file never changes.
//
// Form, little-endian: ".PF2" or ".PF3", the number of fields, for each field {tag, type, offset, size}, then their
// bytes.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "base/bytes.h"
#include "core/blob.h"
#include "core/stream.h"

namespace zel {

class PresetFile {
 public:
  using Bytes = std::shared_ptr<const std::vector<uint8_t>>;
  static constexpr uint64_t kMostBytes = 16 << 20;

  // Throws 39 for anything but a preset file whose fields all lie inside it.
  static std::shared_ptr<const PresetFile> Parse(Bytes bytes);

  struct Field {
    uint32_t tag;
    uint32_t type;  // as value type code; 0 for one that no value has
    ByteView bytes;
  };
  const Field* Find(uint32_t tag) const;

 private:
  Bytes bytes_;
  std::vector<Field> fields_;
};

}  // namespace zel

// Reads a preset from where a file or memory stream starts. 96 for a file with another extension than ".pf2" or ".pf3",
// in small letters.
ZelError ZelOpenCustomPresetStream(CZelStream& stream, zel::PresetFile::Bytes* bytes);
// The field as a blob of its own with its value type; 39 when the file has none, 96 without a file.
ZelError ZelReadPresetTag(const zel::PresetFile* file, uint32_t tag, zel::ZelRef<CZelData>* data);
