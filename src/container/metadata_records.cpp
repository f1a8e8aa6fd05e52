/*
 * Walks a run of little-endian records, each led by its size and type, and collects what it finds
 * in a RecordsFound. Embedded TIFF blocks go through the setter to the IFD reader; two short
 * records of fixed layout are decoded here into exposure properties. The model ID and file kind
 * must be in the property container beforehand, because they decide which records are read and how
 * a movie's speed is understood. One RecordsFound can gather several walks before Check judges it.
 */
#include "container/metadata_records.h"

#include "camera/model_table.h"
#include "container/ifd.h"
#include "container/store.h"

namespace zel {
namespace {

enum RecordType : uint32_t {
  kRecord_Aspect = 4,
  kRecord_FrameInfo = 5,
  kRecord_Tiff07 = 0x1010007,  // behind a list
  kRecord_Tiff08 = 0x1010008,
  kRecord_Tiff09 = 0x1010009,
  kRecord_OtherTiff09 = 0x10009,
};

constexpr uint32_t kNewestModels = 98;  // their blocks hold more records

bool HasMoreRecords(CZelPropertyContainer& data) {
  return GetModelIndex(data.GetOr(prop::RecordedModelID, 0)) >= kNewestModels;
}

bool IsRecorded(uint32_t value, uint32_t most) { return value >= 1 && value <= most; }

ZelError ReadRecordAspect(ByteView record, CZelPropertyContainer& data) {
  if (record.size() < 12) return kZelError_DataMissing;
  // A record of 12 to 23 bytes counts as present though nothing is stored from it; only a shorter
  // one is missing.
  if (record.size() < 24) return kZelError_None;
  const uint32_t a = record.Get<uint16_t>(12), b = record.Get<uint16_t>(14);
  if (IsRecorded(a, 65534) && IsRecorded(b, 65534)) Store(data, prop::FocalLength, static_cast<double>(a) / b);
  return kZelError_None;
}

ZelError ReadRecordFrameInfo(ByteView record, CZelPropertyContainer& data) {
  if (record.size() < 12) return kZelError_DataMissing;
  if (record.size() < 40) return kZelError_None;
  const auto word = [&](size_t at) { return uint32_t{record.Get<uint16_t>(at)}; };
  const auto flag = [&](size_t at) { return record.Get<uint8_t>(at) == 1; };
  const auto pair = [](uint32_t a, uint32_t b) {
    return tagZelRational{static_cast<int32_t>(a), static_cast<int32_t>(b)};
  };
  const uint32_t a = word(12), b = word(14), c = word(16), d = word(18);
  // Zero is refused, so the division below has a divisor of at least 1. With a = 28 and b = 10 the
  // properties become 28.0 and 28/10.
  if (flag(36) && IsRecorded(a, 65533) && IsRecorded(b, 65533)) {
    Store(data, prop::FNumberTimesTen, 10.0 * a / b);
    Store(data, prop::FNumber, pair(a, b));
  }
  if (flag(37) && IsRecorded(c, 65534) && IsRecorded(d, 65534)) Store(data, prop::ExposureTime, pair(c, d));
  if (flag(38)) {
    uint32_t speed = record.Get<uint32_t>(20);
    const uint32_t divisor = record.Get<uint32_t>(24);
    if (data.GetOr(prop::FileKind, kZelFileKind_OR3) == kZelFileKind_RAWMovie) {
      if (speed == 0) return kZelError_None;
      // 0x80000190 becomes 0x190, which is 400. All ones stays as it is so that the range check
      // below refuses it; masked, it would pass as a speed.
      if (speed != 0xFFFFFFFF) speed &= 0x7FFFFFFF;  // movies may mark it with the highest bit
    }
    if (IsRecorded(speed, 0xFFFFFFFE) && IsRecorded(divisor, 0xFFFFFFFE)) Store(data, prop::ISOSpeed, speed / divisor);
  }
  return kZelError_None;
}

// A TIFF block inside a record. False when it does not begin like one.
bool ReadEmbeddedTiff(CMetaDataSetter& setter, ByteSource& source, CZelPropertyContainer& data, uint64_t offset) {
  const auto order = ByteOrderMarkAt(source, offset);
  if (!order) return false;
  const auto kind = static_cast<ZelFileKind>(data.GetOr(prop::FileKind, kZelFileKind_OR3));
  setter.Setup(kind, *order, offset, source, data);
  // The IFD is taken to follow the 8-byte TIFF header directly. Setup has to come first, since it
  // makes offsets count from this block.
  ReadIfd(setter, IfdGroup::MakerNote, *order, offset + 8);
  return true;
}

}  // namespace

ZelError RecordsFound::Check(CZelPropertyContainer& data) const {
  if (!tiff08 || !tiff09) return kZelError_DataMissing;
  if (HasMoreRecords(data) && !(aspect && frame && tiff07)) return kZelError_DataMissing;
  return kZelError_None;
}

void ReadMetadataRecords(CMetaDataSetter& setter, ByteSource& source, CZelPropertyContainer& data, uint64_t start,
                         uint64_t end, RecordsFound& found) {
  constexpr uint64_t kHead = 8, kTiffHead = kHead + 12, kListHead = kHead + 22;
  const bool more = HasMoreRecords(data);
  end = std::min(end, source.length());
  for (uint64_t at = start; at < end && end - at >= kHead;) {
    const uint64_t size = source.Get<uint32_t>(at, ByteOrder::Little);
    const auto type = source.Get<uint32_t>(at + 4, ByteOrder::Little);
    // The size includes the 8-byte head. A smaller one would not move past it, and zero would
    // repeat the same record forever.
    if (size <= kHead) break;
    // The short records are read whole; what the block does not have of them counts as zero.
    uint8_t bytes[40];
    const auto record = [&] {
      source.Read(at, bytes, sizeof bytes);
      // The view ends at the record's own size, which the length checks of the two readers rely
      // on. Their offsets count from the record's head.
      return ByteView(bytes, static_cast<size_t>(std::min<uint64_t>(size, sizeof bytes)));
    };
    if (type == kRecord_Tiff08 || type == kRecord_Tiff09 || type == kRecord_OtherTiff09) {
      if (end - at < kTiffHead) break;
      if (ReadEmbeddedTiff(setter, source, data, at + kTiffHead))
        (type == kRecord_Tiff08 ? found.tiff08 : found.tiff09) = true;
    } else if (more && type == kRecord_Aspect) {
      if (ReadRecordAspect(record(), data) == kZelError_None) found.aspect = true;
    } else if (more && type == kRecord_FrameInfo) {
      if (ReadRecordFrameInfo(record(), data) == kZelError_None) found.frame = true;
    } else if (more && type == kRecord_Tiff07) {
      if (end - at < kListHead) break;
      // The list has 12 bytes per entry: with a count of 2 the TIFF block begins at 30 + 24 + 8 =
      // 62 bytes into the record.
      const uint64_t tiff =
          at + kListHead + 12 * uint64_t{source.Get<uint16_t>(at + kHead + 20, ByteOrder::Little)} + 8;
      if (tiff > end) break;
      if (ReadEmbeddedTiff(setter, source, data, tiff)) found.tiff07 = true;
    }
    at += size;
  }
}

}  // namespace zel
