// Inside the JPEG decoder: what its files share. Users of the decoder include codec/jpeg_decoder/decoder.h.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "base/plane_memory.h"
#include "codec/jpeg_decoder/bit_reader.h"
#include "codec/jpeg_decoder/decoder.h"
#include "codec/jpeg_decoder/entropy_data.h"
#include "codec/jpeg_decoder/huffman.h"
#include "codec/jpeg_decoder/source_bytes.h"

namespace zel::codec {

struct FrameComponent {
  uint8_t id = 0, h = 1, v = 1, quantTable = 0;
};

// What DHT, DQT and DRI segments define. A new scan header works on a copy and puts it in place when all went well.
struct JpegTables {
  std::array<std::shared_ptr<const HuffmanTable>, 8> huffman;  // four for DC and differences, four for AC
  std::array<std::array<uint16_t, 64>, 4> quant{};             // zigzag order
  std::array<bool, 4> quantDefined{};
  uint32_t restartInterval = 0;
};

struct ScanComponent {
  int frame = 0;  // which frame component
  std::shared_ptr<const HuffmanTable> dc, ac;
};

struct ScanHeader {
  int count = 0;
  std::array<ScanComponent, 4> components;
  uint8_t ss = 0, se = 0, ah = 0, al = 0;
};

// Where entropy decoding stands: copy it, and another reader can go on from there.
struct ScanPosition {
  BitReader reader;
  std::array<int32_t, 4> dc{};  // predictors, by frame component
  uint32_t restartCount = 0;    // MCUs since the last restart marker
};

// Reads marker segments from the raw bytes.
struct SegmentCursor {
  uint64_t position = 2;    // the next byte
  uint64_t segmentEnd = 2;  // where the current segment ends
};

// Where output rows go: pixels side by side, or B, G and R in planes of their own.
struct RowTarget {
  std::array<uint8_t*, 3> planes{};  // only the first one for pixels side by side
  bool planar = false;
  uint32_t width = 0, height = 0, components = 0;
  uint64_t rowBytes = 0;

  static RowTarget Of(const JpegImageDesc& band) {
    return {{band.data}, false, band.width, band.height, band.components, band.stride};
  }
  static RowTarget Of(const JpegPlanes& picture) {
    return {picture.planes, true, picture.width, picture.height, 3, picture.rowBytes};
  }
  RowTarget From(uint32_t row) const {
    RowTarget below = *this;
    for (uint8_t*& plane : below.planes) plane = plane ? plane + row * rowBytes : nullptr;
    return below;
  }
};

class CoefficientStore;
class McuRowDecoder;

struct JpegContext {
  JpegContext();
  ~JpegContext();

  static constexpr uint32_t kMagic = 0x4A504547, kSize = 70112;
  uint32_t magic = kMagic, size = kSize;

  SourceBytes source;
  bool replaceableInput = false;

  // --- headers ---
  uint32_t frameMarker = 0, lines = 0, samplesPerLine = 0, precision = 0;
  int componentCount = 0;
  std::array<FrameComponent, 4> components;
  JpegTables tables;
  ScanHeader scan;
  uint32_t scanGeneration = 0;  // grows with every new scan header
  uint64_t scanData = 0;        // where the first scan's entropy-coded bytes start
  JpegTables firstTables;
  ScanHeader firstScan;  // what a return to the first scan needs
  bool sawJfif = false, sawAdobe = false;
  uint8_t adobeTransform = 0, densityUnit = 0;
  uint16_t densityX = 0, densityY = 0;
  bool convertColour = false, rawOutput = false;
  uint32_t cpuMask = 0;

  // --- geometry ---
  uint32_t hMax = 1, vMax = 1, blocksPerMcu = 0, mcusPerRow = 0, mcuRows = 0;  // mcuRows 0: line count pending

  // --- decoding ---
  EntropyData data;
  ScanPosition position;
  bool started = false;  // data and position belong to the current scan
  bool ended = false;    // EOI was met, or all MCUs are decoded
  int32_t scale = -1;    // of the rows delivered so far
  uint32_t rowsDelivered = 0;
  uint32_t halvings = 0;  // below 1/8
  uint32_t nextMcuRow = 0;
  bool intervalStart = true;  // lossless: the next row is predicted afresh
  std::unique_ptr<McuRowDecoder> rowDecoder;
  uint32_t rowsWaiting = 0;  // decoded rows of the current MCU row that wait for a call to take them
  std::unique_ptr<CoefficientStore> store;
  bool scansRead = false;
  std::function<bool(double part)> scansGoOn;  // hears between two scans how much of the file is read
  PlaneBuffer<uint16_t> losslessRow;           // the last row delivered
  uint64_t losslessRowSamples = 0;

  SegmentCursor query;  // of marker queries; decoding never uses it

  bool IsDct() const { return frameMarker <= 0xFFC2; }
  bool IsSequential() const { return frameMarker <= 0xFFC1; }
  // Sequential files with one scan per component, and all progressive ones, go through the coefficient store.
  bool NeedsStore() const { return IsDct() && (frameMarker == 0xFFC2 || firstScan.count < componentCount); }
};

inline bool IsValid(const JpegContext* context) {
  return context && context->magic == JpegContext::kMagic && context->size == JpegContext::kSize;
}

// --- headers.cpp ---
CodecStatus JpegReadHeaders(JpegContext& context);
// Finds the next marker behind the current segment and makes its segment the current one.
CodecStatus FindMarker(SourceBytes& source, SegmentCursor& cursor, uint32_t& marker, uint32_t& length);
// Tables and scan header from the cursor on; the context changes only on success. The cursor ends at the scan's data.
CodecStatus JpegReadScanHeader(JpegContext& context, SegmentCursor& cursor);

// --- scan.cpp ---
// The most that a block uses up: 64 codes of 16 bits, each with 15 magnitude bits.
constexpr uint64_t kMostBlockBytes = 248;
// Makes the first scan the current one and stands at its first MCU.
CodecStatus ReturnToFirstScan(JpegContext& context);
CodecStatus StartScanData(JpegContext& context, uint64_t rawOffset);
// At the end of a restart interval: consumes RSTn and everything else that may stand there.
void JpegProcessRestart(JpegContext& context, ScanPosition& position);
// Whether the next MCU, of at most `blocks` blocks, can be read; cleans more data when needed.
bool HasInput(JpegContext& context, ScanPosition& position, uint32_t blocks);
// The status of an invalid code: the end of the input, when the code reaches beyond it.
CodecStatus InvalidCode(const EntropyData& data, const BitReader& reader, CodecStatus otherwise);

// --- rows.cpp ---
uint32_t ScaledSide(uint32_t side, int32_t scale);
CodecStatus CheckDecodable(const JpegContext& context, const RowTarget& target);
// Ready for the next row at this scale; another scale begins at the top again.
CodecStatus PrepareRows(JpegContext& context, const RowTarget& target, int32_t scale);
CodecStatus DeliverRows(JpegContext& context, const RowTarget& target, uint32_t rows, int32_t scale);
void TransformStoredRow(McuRowDecoder& rows, const JpegContext& context, uint32_t mcuRow);

}  // namespace zel::codec
