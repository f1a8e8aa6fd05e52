/*
 * Checks the head of an ORW file, then goes from the directory at its end down through nested
 * blocks to the model ID and the place of the preview. ReadOrwHeap runs the steps: OrwHeap gathers
 * both values, the basic properties are stored, and the legacy engine, if one is set, completes
 * them. The areas of the embedded pictures are stored last, over what the engine left there. The
 * engine's callback is the one state shared between calls.
 */
#include "container/orw_heap.h"

#include <atomic>

#include "base/byte_source.h"
#include "camera/model_groups.h"
#include "container/store.h"

namespace zel {
namespace {

std::atomic<SetupLegacyParseData> legacySetup{nullptr};

constexpr uint64_t kHeapStart = 26;  // places in the file count from here

enum RecordType : uint16_t {
  kRecord_Preview = 0x2007,
  kRecord_Properties = 0x300A,
  kRecord_Heap = 0x300B,
  kRecord_ModelID = 0x5834,  // holds its value in the place of its size
};

struct Record {
  uint16_t type;
  uint32_t size;
  uint32_t offset;
};

struct Block {
  // 64 bits wide, so that adding 32-bit offsets and sizes from the file cannot wrap round and slip
  // past the range checks.
  uint64_t start;
  uint64_t size;
  uint64_t end() const { return start + size; }
};

class OrwHeap {
 public:
  OrwHeap(ByteSource& source, ByteOrder order) : source_(source), order_(order) {}

  // The directory of the whole file.
  ZelError ReadTop() {
    const uint64_t length = source_.length();
    // The last 4 bytes hold the directory's place, counted from the heap start. The subtraction
    // needs at least 4 bytes, which ReadOrwHeap has checked.
    const uint64_t directory = source_.Get<uint32_t>(length - 4, order_);
    if (directory >= length) return kZelError_NotAnImage;
    const uint64_t at = kHeapStart + directory;
    const uint32_t count = source_.Get<uint16_t>(at, order_);
    for (uint32_t i = 0; i < count; ++i) {
      const Record record = ReadRecord(at + 2 + i * 10);
      // An offset of 100 in a record means byte 126 of the file.
      const Block block{kHeapStart + record.offset, record.size};
      if (record.type == kRecord_Preview) preview = block;
      if (record.type != kRecord_Properties) continue;
      if (block.size < 6 || block.end() > length) return kZelError_NotAnImage;
      BestEffort(WalkBlock(block, 0));  // a damaged one leaves the model unknown
      break;
    }
    return kZelError_None;
  }

  Block preview = {};
  // Stays 0 when no model record is found.
  uint32_t modelID = 0;

 private:
  static constexpr int kDeepest = 16;
  static constexpr int kMostBlocks = 1024;
  static constexpr uint64_t kMostRecords = 65536;  // in all blocks; honest files have far fewer

  Record ReadRecord(uint64_t at) {
    return {source_.Get<uint16_t>(at, order_), source_.Get<uint32_t>(at + 2, order_),
            source_.Get<uint32_t>(at + 6, order_)};
  }

  // Goes down into nested heap records and keeps the last model ID it meets. An error ends the
  // whole walk, but an ID found before it stays.
  ZelError WalkBlock(const Block& block, int depth) {
    // Both counters run over the whole walk, not per level: blocks may share the same inner block,
    // so a limit on depth alone would not bound the work.
    if (block.size < 6 || depth > kDeepest || ++blocks_ > kMostBlocks) return kZelError_NotAnImage;
    const uint64_t directory = source_.Get<uint32_t>(block.end() - 4, order_);
    if (directory > block.size - 6) return kZelError_NotAnImage;
    const uint64_t count = source_.Get<uint16_t>(block.start + directory, order_);
    records_ += count;
    // A directory takes 2 bytes for its count and 10 per record, and 4 bytes for its own place
    // close the block. With size 100, directory 74 and count 2, 74 + 20 + 6 just fits.
    if (directory + 10 * count + 6 > block.size || records_ > kMostRecords) return kZelError_NotAnImage;
    for (uint64_t i = 0; i < count; ++i) {
      const Record record = ReadRecord(block.start + directory + 2 + i * 10);
      if (record.type == kRecord_ModelID) modelID = record.size;
      if (record.type != kRecord_Heap) continue;
      const Block inner{block.start + record.offset, record.size};
      // An inner block must be smaller than its parent and end within it, so a block cannot
      // contain itself.
      if (inner.size >= block.size || inner.end() > block.end()) return kZelError_NotAnImage;
      const ZelError status = WalkBlock(inner, depth + 1);
      if (status != kZelError_None) return status;
    }
    return kZelError_None;
  }

  ByteSource& source_;
  const ByteOrder order_;
  int blocks_ = 0;
  uint64_t records_ = 0;
};

// Takes at most 8 bytes, the size of the buffer. When the source property cannot be read, the
// target stays as it was.
void CopyBytes(CZelPropertyContainer& data, ZelPropertyID from, ZelPropertyID to, uint32_t size) {
  uint8_t value[8];
  if (data.GetPropertyData(from, 0, size, value) == kZelError_None) StoreBytes(data, to, value, size);
}

// What the legacy engine knows of the file, completed by the values that its develop steps expect.
ZelError SetupFromLegacyEngine(uint32_t modelID, CZelStream& stream, CZelPropertyContainer& data) {
  uint8_t whiteBalance[980] = {};
  StoreBytes(data, kZelPropertyWhiteBalanceRecord, whiteBalance, sizeof whiteBalance);
  const ZelError status = legacySetup.load()(modelID, stream, data);
  // Other errors go on, so the values below are completed even then, and the caller still gets the
  // status.
  if (status == kZelError_NotInitialized) return status;
  if (data.GetPropertyData(kZelPropertyWhiteBalanceRecord, 0, sizeof whiteBalance, whiteBalance) == kZelError_None) {
    StoreAs<uint16_t>(whiteBalance + 842, 500);
    StoreAs<uint16_t>(whiteBalance + 844, 2070);
    StoreAs<uint16_t>(whiteBalance + 846, 2081);
    StoreBytes(data, kZelPropertyWhiteBalanceRecord, whiteBalance, sizeof whiteBalance);
  }
  CopyBytes(data, prop::FocalLength, prop::RecordedFocalLength, 8);
  CopyBytes(data, prop::FNumber, prop::RecordedFNumber, 8);
  CopyBytes(data, prop::ExposureTime, prop::RecordedExposureTime, 8);
  CopyBytes(data, prop::ISOSpeed, prop::RecordedISOSpeed, 4);
  return status;
}

}  // namespace

void SetLegacyParseDataSetup(SetupLegacyParseData setup) { legacySetup = setup; }

ZelError ReadOrwHeap(CZelStream& stream, ByteSource& source, CZelPropertyContainer& data) {
  uint8_t head[14];
  source.Read(0, head, sizeof head);
  const ByteOrder order = head[0] == 'I' && head[1] == 'I' ? ByteOrder::Little : ByteOrder::Big;
  // The length check keeps the directory's 4-byte place behind the 26 bytes of the head.
  if (LoadAs<uint32_t>(head + 2, order) != kHeapStart || std::memcmp(head + 6, "HEAPVCDR", 8) != 0 ||
      source.length() < kHeapStart + 4)
    return kZelError_NotAnImage;
  OrwHeap heap(source, order);
  const ZelError damage = heap.ReadTop();
  if (damage != kZelError_None) return damage;

  Store(data, prop::ColorSpace, 1);
  Store(data, prop::ModelID, heap.modelID);
  Store(data, prop::FileKind, kZelFileKind_ORW);
  if (!WritesORW(heap.modelID)) return kZelError_NotSupported;

  const bool hasEngine = legacySetup.load() != nullptr;
  // An error is held back here so that the preview is still described before it is returned.
  const ZelError status = hasEngine ? SetupFromLegacyEngine(heap.modelID, stream, data) : kZelError_NotSupported;
  if (heap.preview.size == 0) return status;
  const ZelImageAreaRecord preview{
      1, kZelImageDataFormat_JPEG, 0, heap.preview.start, heap.preview.size, 160, 107, 0, 0, 160, 107};
  Store(data, prop::ThumbnailImageArea, preview);
  Store(data, prop::PreviewImageArea, preview);
  Store(data, prop::ReducedImageArea, preview);
  ZelImageAreaRecord main;
  // An eighth of the main picture replaces the preview as the reduced image, but only where the
  // engine took the file and an image area is known.
  if (hasEngine && status != kZelError_NotInitialized && data.Get(prop::ImageArea, &main) == kZelError_None)
    Store(data, prop::ReducedImageArea, EighthOf(main));
  return status;
}

}  // namespace zel
