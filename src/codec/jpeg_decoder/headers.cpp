// Marker segments up to the first scan, and the tables and headers of later scans.
#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "codec/features.h"
#include "codec/jpeg_decoder/context.h"

namespace zel::codec {
namespace {

// Codes in the form FindMarker returns, with FF in the upper byte, so that ranges can be compared
// as plain numbers.
enum : uint32_t {
  kSof0 = 0xFFC0,
  kSof2 = 0xFFC2,
  kSof3 = 0xFFC3,
  kDht = 0xFFC4,
  kSof7 = 0xFFC7,
  kJpg = 0xFFC8,
  kRst0 = 0xFFD0,
  kEoi = 0xFFD9,
  kSos = 0xFFDA,
  kDqt = 0xFFDB,
  kDnl = 0xFFDC,
  kDri = 0xFFDD,
  kApp0 = 0xFFE0,
  kApp14 = 0xFFEE,
};

// A segment may hold several tables, each with a selector byte, 16 counts and as many values as
// the counts add up to: 12 values make 29 bytes. `pending` belongs to the caller and counts over
// all segments of one JpegReadTables call, where a ninth table is an error even if it replaces an
// earlier one.
CodecStatus ReadHuffmanTables(ByteView data, JpegTables& tables, int& pending) {
  for (uint64_t at = 0; at < data.size();) {
    const uint32_t which = data.Get<uint8_t>(at), place = which & 15, kind = which >> 4;
    if (place > 3 || kind > 1 || ++pending > 8) return kCodecCorrupt;
    if (!data.Holds(at + 1, 16)) return kCodecBadSegmentLength;
    const uint8_t* counts = data.data() + at + 1;
    uint32_t total = 0;
    for (int i = 0; i < 16; ++i) total += counts[i];
    if (!data.Holds(at + 17, total)) return kCodecBadSegmentLength;
    if (total > 256) return kCodecCorrupt;
    auto table = HuffmanTable::Build(counts, data.data() + at + 17, kind == 1);
    if (!table) return kCodecCorrupt;
    // Places 0 to 3 hold DC tables and 4 to 7 AC tables, the layout BindTables reads. Selector
    // 0x12 goes to place 6.
    tables.huffman[kind * 4 + place] = std::move(table);
    at += 17 + total;
  }
  return kCodecOk;
}

// A table takes 65 bytes with 8-bit steps and 129 with 16-bit ones. Steps are stored in the order
// of the file.
CodecStatus ReadQuantTables(ByteView data, JpegTables& tables) {
  for (uint64_t at = 0; at < data.size();) {
    const uint32_t which = data.Get<uint8_t>(at), place = which & 15, bytes = which >> 4 == 1 ? 2 : 1;
    if (!data.Holds(at + 1, 64 * bytes)) return kCodecBadSegmentLength;
    if (place > 3) return kCodecCorrupt;
    for (uint32_t i = 0; i < 64; ++i) {
      tables.quant[place][i] = bytes == 2 ? data.Get<uint16_t>(at + 1 + 2 * i) : data.Get<uint8_t>(at + 1 + i);
    }
    // A first step of 0 marks the table as undefined, even if an earlier segment had defined it.
    // JpegReadHeaders rejects DCT frames that use such a table.
    tables.quantDefined[place] = tables.quant[place][0] != 0;
    at += 1 + 64 * bytes;
  }
  return kCodecOk;
}

// Segments that are too short or carry another name are passed over without an error. The compared
// lengths, 5 and 6, include the zero byte behind the name.
void ReadApplicationSegment(uint32_t marker, ByteView data, JpegContext& context) {
  if (marker == kApp0 && data.size() >= 14 && std::memcmp(data.data(), "JFIF", 5) == 0) {
    context.sawJfif = true;
    context.densityUnit = data.Get<uint8_t>(7);
    context.densityX = data.Get<uint16_t>(8);
    context.densityY = data.Get<uint16_t>(10);
  }
  if (marker == kApp14 && data.size() >= 12 && std::memcmp(data.data(), "Adobe", 6) == 0) {
    context.sawAdobe = true;
    context.adobeTransform = data.Get<uint8_t>(11);
  }
}

// The current segment, or nothing where the source ends inside it.
CodecStatus LoadSegment(SourceBytes& source, const SegmentCursor& cursor, ByteView& data) {
  // Load answers how far the source is available. A short answer means either a read error or a
  // file that ends inside the segment, and callers get different codes for the two.
  if (source.Load(cursor.segmentEnd) < cursor.segmentEnd) {
    return source.readFailed() ? kCodecReadFailed : kCodecEndOfData;
  }
  data = {source.data() + cursor.position, cursor.segmentEnd - cursor.position, ByteOrder::Big};
  return kCodecOk;
}

// Whether the table loop steps over this marker without a look.
bool IsSkipped(uint32_t marker) {
  // The range from kRst0 to kEoi includes FFD8, so the marker that opens a file is stepped over
  // here. Nothing has to be read, since FindMarker has already set the cursor behind the segment.
  return marker == kSof7 || marker == kJpg || (marker >= kRst0 && marker <= kEoi) || marker == kDnl || marker >= 0xFFDE;
}

// Reads tables up to the first marker that brings none and is not skipped; it becomes the current segment.
CodecStatus JpegReadTables(JpegContext& context, JpegTables& tables, SegmentCursor& cursor, uint32_t& marker) {
  // Lives as long as this call, so the limit on Huffman tables starts anew for each scan header.
  int pending = 0;
  for (;;) {
    uint32_t length = 0;
    if (const CodecStatus status = FindMarker(context.source, cursor, marker, length); Failed(status)) return status;
    const bool known = marker == kDht || marker == kDqt || marker == kDri || marker == kApp0 || marker == kApp14;
    if (!known) {
      if (IsSkipped(marker)) continue;
      return kCodecOk;
    }
    ByteView data;
    CodecStatus status = LoadSegment(context.source, cursor, data);
    if (Failed(status)) return status;
    if (marker == kDht) status = ReadHuffmanTables(data, tables, pending);
    if (marker == kDqt) status = ReadQuantTables(data, tables);
    if (marker == kDri) {
      if (data.size() != 2) return kCodecBadSegmentLength;
      tables.restartInterval = data.Get<uint16_t>(0);
    }
    if (Failed(status)) return status;
    if (marker == kApp0 || marker == kApp14) ReadApplicationSegment(marker, data, context);
  }
}

// Fills the frame fields of the context from the segment that JpegReadTables stopped at.
// frameMarker must be set before, because some checks depend on the kind of frame.
CodecStatus JpegParseFrameHeader(JpegContext& context, const SegmentCursor& cursor) {
  ByteView data;
  if (const CodecStatus status = LoadSegment(context.source, cursor, data); Failed(status)) return status;
  if (data.size() < 6) return kCodecBadSegmentLength;
  context.precision = data.Get<uint8_t>(0);
  // 0 lines are accepted: the count is still pending then, and mcuRows comes out as 0.
  context.lines = data.Get<uint16_t>(1);
  context.samplesPerLine = data.Get<uint16_t>(3);
  const uint32_t count = data.Get<uint8_t>(5);
  if (context.frameMarker == kSof2 && context.precision == 12) return kCodecNotSupported;
  if (count == 0 || count > 4 || context.samplesPerLine == 0) return kCodecCorrupt;
  if (data.size() < 6 + 3 * count) return kCodecBadSegmentLength;
  context.componentCount = static_cast<int>(count);
  // Starting at 1 matters for lossless frames, whose sampling factors may be 0 here: the divisions
  // below still have a divisor.
  context.hMax = context.vMax = 1;
  context.blocksPerMcu = 0;
  for (uint32_t i = 0; i < count; ++i) {
    FrameComponent& component = context.components[i];
    const uint32_t sampling = count == 1 ? 0x11 : data.Get<uint8_t>(7 + 3 * i);  // one component has MCUs of one block
    component.id = data.Get<uint8_t>(6 + 3 * i);
    component.h = static_cast<uint8_t>(sampling >> 4);
    component.v = sampling & 15;
    component.quantTable = data.Get<uint8_t>(8 + 3 * i);
    const bool legal = component.h >= 1 && component.h <= 4 && component.v >= 1 && component.v <= 4;
    if (!legal && context.frameMarker != kSof3) return kCodecCorrupt;
    context.hMax = std::max<uint32_t>(context.hMax, component.h);
    context.vMax = std::max<uint32_t>(context.vMax, component.v);
    context.blocksPerMcu += component.h * component.v;
  }
  // Rounds up so that a partly filled MCU counts. With 1000 samples and hMax 2 this is (1000 + 15)
  // / 16 = 63.
  context.mcusPerRow = (context.samplesPerLine + 8 * context.hMax - 1) / (8 * context.hMax);
  context.mcuRows = (context.lines + 8 * context.vMax - 1) / (8 * context.vMax);
  return kCodecOk;
}

// Binds the tables of one scan component; the ones that the scan decodes with must exist.
CodecStatus BindTables(const JpegContext& context, const JpegTables& tables, uint32_t selectors, const ScanHeader& scan,
                       ScanComponent& component) {
  const uint32_t dc = selectors >> 4, ac = selectors & 15;
  if (dc > 3 || ac > 3) return kCodecCorrupt;
  component.dc = tables.huffman[dc];
  component.ac = tables.huffman[4 + ac];
  const bool progressive = context.frameMarker == kSof2;
  // Sequential scans need both tables and lossless ones only DC. A progressive scan needs DC if
  // its band ends at 0, otherwise AC. A missing table that the scan does not use is no error.
  const bool needsDc = !progressive || scan.se == 0,
             needsAc = progressive ? scan.se != 0 : context.frameMarker != kSof3;
  return (needsDc && !component.dc) || (needsAc && !component.ac) ? kCodecCorrupt : kCodecOk;
}

CodecStatus CheckProgressiveScan(const ScanHeader& scan) {
  const bool dc = scan.ss == 0;
  if (scan.ss > scan.se || scan.se > 63 || scan.al > 13) return kCodecCorrupt;
  // A progressive scan holds either the first coefficient alone, for one or more components, or a
  // band of later ones for exactly one. 0 to 0 and 1 to 5 pass; 0 to 5 is corrupt.
  return (dc && scan.se != 0) || (!dc && scan.count != 1) ? kCodecCorrupt : kCodecOk;
}

}  // namespace

// Searches from the end of the current segment, so its contents are never mistaken for markers. On
// success the cursor spans the data of the new segment, which may reach beyond the source;
// LoadSegment checks that.
CodecStatus FindMarker(SourceBytes& source, SegmentCursor& cursor, uint32_t& marker, uint32_t& length) {
  marker = length = 0;
  uint64_t at = cursor.segmentEnd;
  // Loads the source only as far as the search gets, and answers -1 behind its last byte.
  const auto byte = [&](uint64_t place) -> int { return source.Load(place + 1) > place ? source.data()[place] : -1; };
  int code;
  for (;;) {
    while ((code = byte(at)) != 0xFF && code >= 0) ++at;
    while (code == 0xFF) code = byte(++at);
    if (code < 0) {
      cursor.position = cursor.segmentEnd = source.size();
      return source.readFailed() ? kCodecReadFailed : kCodecEndOfData;
    }
    ++at;
    if (code != 0) break;  // FF 00 is data
  }
  // Set before the code is judged, so that after a code below C0 the next search goes on behind
  // it.
  cursor.position = cursor.segmentEnd = at;
  if (code < 0xC0) return kCodecNothing;
  // Codes D0 to D9 stand alone and have no length field; their segment is empty.
  if (code < 0xD0 || code > 0xD9) {
    const int high = byte(at), low = byte(at + 1);
    if (high < 0 || low < 0) return source.readFailed() ? kCodecReadFailed : kCodecEndOfData;
    const uint32_t field = static_cast<uint32_t>(high << 8 | low);
    if (field < 2) return kCodecFailed;  // it would step backwards
    // The field counts its own two bytes: 67 means 65 bytes of data.
    length = field - 2;
    cursor.position = at + 2;
    cursor.segmentEnd = at + field;
  }
  marker = 0xFF00u | static_cast<uint32_t>(code);
  return kCodecOk;
}

CodecStatus JpegReadScanHeader(JpegContext& context, SegmentCursor& cursor) {
  // Works on a copy, so a header that fails leaves the tables and scan of the context as they
  // were. The copy starts with the tables in force, because a scan may go on using earlier ones.
  JpegTables tables = context.tables;
  uint32_t marker = 0;
  CodecStatus status = JpegReadTables(context, tables, cursor, marker);
  if (Failed(status)) return status;
  if (marker != kSos) return kCodecCorrupt;
  ByteView data;
  status = LoadSegment(context.source, cursor, data);
  if (Failed(status)) return status;

  ScanHeader scan;
  // An empty segment reads as 0 components and is rejected with the same test.
  scan.count = data.GetOr<uint8_t>(0, 0);
  if (scan.count == 0 || scan.count > context.componentCount) return kCodecCorrupt;
  // Behind the count come two bytes for each component, then three for the band and the bit
  // positions. For three components the tail starts at 7.
  const auto tail = static_cast<uint64_t>(1 + 2 * scan.count);
  if (!data.Holds(tail, 3)) return kCodecBadSegmentLength;
  scan.ss = data.Get<uint8_t>(tail);
  scan.se = data.Get<uint8_t>(tail + 1);
  scan.ah = data.Get<uint8_t>(tail + 2) >> 4;
  scan.al = data.Get<uint8_t>(tail + 2) & 15;
  if (context.frameMarker == kSof2) {
    status = CheckProgressiveScan(scan);
    if (Failed(status)) return status;
  }
  // One bit for each frame component already taken. With ids 1, 1, 2 in the frame, a scan naming 1
  // twice gets components 0 and 1.
  uint32_t used = 0;
  for (int i = 0; i < scan.count; ++i) {
    const uint8_t id = data.Get<uint8_t>(1 + 2 * static_cast<uint64_t>(i));
    ScanComponent& component = scan.components[static_cast<size_t>(i)];
    // Two frame components may have the same name; each is taken once, in order.
    while (component.frame < context.componentCount &&
           (context.components[static_cast<size_t>(component.frame)].id != id || (used >> component.frame & 1))) {
      ++component.frame;
    }
    if (component.frame == context.componentCount) return kCodecCorrupt;
    used |= 1u << component.frame;
    status = BindTables(context, tables, data.Get<uint8_t>(2 + 2 * static_cast<uint64_t>(i)), scan, component);
    if (Failed(status)) return status;
  }
  // Everything has been checked by now, so tables and scan change together, and the generation
  // rises only for a scan that was accepted.
  context.tables = std::move(tables);
  context.scan = std::move(scan);
  ++context.scanGeneration;
  // Entropy-coded data begins right behind the header, and the next marker search starts from
  // there too.
  cursor.position = cursor.segmentEnd;
  return kCodecOk;
}

CodecStatus JpegReadHeaders(JpegContext& context) {
  context.cpuMask = JpegFeatureWord();
  SegmentCursor cursor;
  uint32_t marker = 0;
  // These tables go straight into the context, where JpegReadScanHeader picks them up for the
  // first scan.
  CodecStatus status = JpegReadTables(context, context.tables, cursor, marker);
  if (Failed(status)) return status;
  if (marker < kSof0 || marker > kSof3) return kCodecNotSupported;
  context.frameMarker = marker;
  status = JpegParseFrameHeader(context, cursor);
  if (Failed(status)) return status;
  status = JpegReadScanHeader(context, cursor);
  if (Failed(status)) return status;
  context.scanData = cursor.position;
  // Later scan headers replace `scan` and `tables`, so the first ones are kept apart.
  context.firstScan = context.scan;
  context.firstTables = context.tables;
  // Checked only after the scan header, because quantisation tables may also stand between the
  // frame header and the first scan.
  if (context.IsDct()) {
    for (int i = 0; i < context.componentCount; ++i) {
      const uint32_t table = context.components[static_cast<size_t>(i)].quantTable;
      if (table > 3 || !context.tables.quantDefined[table]) return kCodecCorrupt;
    }
  }
  if (context.componentCount == 3) {
    const auto& c = context.components;
    const bool namedRgb = c[0].id == 'R' && c[1].id == 'G' && c[2].id == 'B';
    // JFIF decides first, then the Adobe transform byte, then the names. Without either segment,
    // ids R, G, B mean no conversion, while 1, 2, 3 mean conversion.
    context.convertColour = context.sawJfif || (context.sawAdobe ? context.adobeTransform != 0 : !namedRgb);
  }
  return kCodecOk;
}

}  // namespace zel::codec
