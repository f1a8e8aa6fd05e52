// Converts maker-note values without a file around them. Each value is an allocation of its exact size, so that the
// sanitizers see a read past its end.
#pragma once

#include <map>

#include "container/maker_note/conversion.h"
#include "tests/container/file_metadata.h"

namespace zel::test {

using NoteValues = std::map<uint16_t, std::vector<uint8_t>>;

// An array of 16 or 32-bit elements: some that matter, the others as a camera leaves them out.
template <class T>
std::vector<uint8_t> Elements(size_t count, const std::map<size_t, int64_t>& set, T others) {
  std::vector<uint8_t> bytes(count * sizeof(T));
  for (size_t i = 0; i < count; ++i) {
    const auto found = set.find(i);
    StoreAs<T>(bytes.data() + i * sizeof(T), found == set.end() ? others : static_cast<T>(found->second));
  }
  return bytes;
}
inline std::vector<uint8_t> Words(size_t count, const std::map<size_t, int64_t>& set, uint16_t others = 0xFFFF) {
  return Elements<uint16_t>(count, set, others);
}
inline std::vector<uint8_t> Longs(size_t count, const std::map<size_t, int64_t>& set, uint32_t others = 0x7FFFFFFF) {
  return Elements<uint32_t>(count, set, others);
}

inline constexpr double kAbsent = -999;

struct ConvertedNote : ParsedValues {
  uint32_t modelID = 0x80000424;
  ZelFileKind kind = kZelFileKind_OR3;
  ZelImageAreaRecord image = {1, kZelImageDataFormat_OR3Track, 0, 0, 0, 6000, 4000, 0, 0, 6000, 4000};

  // The same parse data may be converted into again, as files with several frames do.
  ConvertedNote& Convert(const NoteValues& values) {
    CMetaDataSetter setter;
    MemorySource source{ByteView()};
    setter.Setup(kind, ByteOrder::Little, 0, source, *data);
    setter.images[CMetaDataSetter::Main] = image;
    for (const auto& [tag, bytes] : values) setter.KeepMakerNoteValue(tag, std::vector<uint8_t>(bytes));
    Set(kZelPropertyModelID, modelID);
    Set(kZelPropertyFileKind, kind);
    SetMetadataProperties(setter);
    return *this;
  }
  void Set(ZelPropertyID id, uint32_t value) { EXPECT_EQ(data->SetPropertyData(id, 0, sizeof value, &value), 0); }

  // Any number as a double; kAbsent when there is none.
  double Value(ZelPropertyID id) const {
    const std::vector<uint8_t> bytes = Bytes(id);
    const PropertyType* type = FindPropertyType(id);
    if (bytes.empty() || !type) return kAbsent;
    if (type->valueType == 13) return LoadAs<double>(bytes.data());
    if (bytes.size() == 2) return LoadAs<int16_t>(bytes.data());
    return type->valueType == 9 ? LoadAs<uint32_t>(bytes.data()) : LoadAs<int32_t>(bytes.data());
  }
  // Element `index` of a value that is an array.
  template <class T>
  T At(ZelPropertyID id, size_t offset) const {
    return ByteView(Bytes(id)).Get<T>(offset);
  }
};

// One property that a note of one value leads to.
struct Case {
  const char* what;
  uint32_t model;
  NoteValues note;
  ZelPropertyID id;
  double expected;
};

inline void ExpectCases(std::span<const Case> cases, ZelFileKind kind = kZelFileKind_OR3) {
  for (const Case& c : cases) {
    ConvertedNote note;
    note.modelID = c.model;
    note.kind = kind;
    note.Convert(c.note);
    EXPECT_DOUBLE_EQ(note.Value(c.id), c.expected) << c.what;
  }
}

}  // namespace zel::test
