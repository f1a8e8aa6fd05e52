// TIFF structures: IFDs and their entries, wherever a file keeps them. Every IFD is read at once and parsed in memory.
// The readers of all containers come here; what an entry means is told in tag_groups.cpp.
#pragma once

#include <optional>
#include <vector>

#include "container/metadata_setter.h"

namespace zel {

enum class IfdGroup { Ifd0, Ifd1, Ifd2, Ifd3, Ifd4, Exif, Interoperability, MakerNote };

struct IfdEntry {
  uint16_t tag;
  uint16_t type;
  uint32_t count;
  uint8_t field[4];  // the value itself when it fits, else its offset; bytes as stored
  ByteOrder order;

  uint64_t ValueSize() const;  // 0 for a type that TIFF does not know
  // The number in the field: a byte, 16 or 32 bits, as the size of the value tells.
  uint32_t Value() const;
};

// Bytes of one element of a TIFF type; 0 for an unknown one.
uint32_t TiffElementSize(uint16_t type);

// "II" or "MM" at the start of a TIFF block.
std::optional<ByteOrder> ByteOrderMark(const uint8_t* bytes);
std::optional<ByteOrder> ByteOrderMarkAt(ByteSource& source, uint64_t offset);

// Reads the IFD at an absolute offset and hands its entries on. Answers the offset of the next IFD as stored, 0 at the
// end of the chain.
uint32_t ReadIfd(CMetaDataSetter& setter, IfdGroup group, ByteOrder order, uint64_t offset);

// The whole value of an entry in little-endian order; empty when it has none or it does not lie in the file. Values of
// maker notes have a byte order and an origin of their own.
std::vector<uint8_t> LoadTagValue(CMetaDataSetter& setter, const IfdEntry& entry, bool ofMakerNote = false);

// Empty for other files.
std::vector<IfdEntry> FirstIfdOfTiff(ByteSource& source);

struct FilePart {
  uint64_t start = 0, size = 0;
};
// The strips of the first picture of a TIFF file. They need not lie side by side, and programs that write the file anew
// put them closer together or further apart.
std::vector<FilePart> StripsOfTiff(ByteSource& source);

// Takes what the engine needs of an entry.
void SetMetadataByTagGroup(CMetaDataSetter& setter, IfdGroup group, const IfdEntry& entry);

}  // namespace zel
