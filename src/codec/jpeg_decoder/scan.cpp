// Where decoding stands inside a scan: its start, its restart points, its end.
#include "codec/jpeg_decoder/context.h"

namespace zel::codec {

CodecStatus StartScanData(JpegContext& context, uint64_t rawOffset) {
  if (!context.data.Start(context.source, rawOffset)) return kCodecOutOfMemory;
  context.position = {};
  context.position.reader = BitReader::At(context.data.data(), 0);
  context.started = true;
  return kCodecOk;
}

CodecStatus ReturnToFirstScan(JpegContext& context) {
  context.tables = context.firstTables;
  context.scan = context.firstScan;
  context.ended = false;
  context.rowsDelivered = context.rowsWaiting = 0;
  context.nextMcuRow = 0;
  context.intervalStart = true;
  return StartScanData(context, context.scanData);
}

bool HasInput(JpegContext& context, ScanPosition& position, uint32_t blocks) {
  // The register reads up to eight bytes ahead, so data must be there before they are needed.
  const uint64_t next = static_cast<uint64_t>(position.reader.next - context.data.data());
  const uint64_t needed = next + blocks * kMostBlockBytes + 16;
  if (needed <= context.data.size()) return true;
  context.data.Extend(needed);
  return needed <= context.data.size() || position.reader.Position(context.data.data()) <= context.data.size() * 8;
}

CodecStatus InvalidCode(const EntropyData& data, const BitReader& reader, CodecStatus otherwise) {
  return reader.Position(data.data()) + 16 > data.size() * 8 ? kCodecEndOfData : otherwise;
}

void JpegProcessRestart(JpegContext& context, ScanPosition& position) {
  for (;;) {
    const uint64_t place = (position.reader.Position(context.data.data()) + 7) / 8;
    context.data.Extend(place + 20);
    const EntropyData::Marker* marker = context.data.MarkerAt(place);
    if (!marker) return;  // nobody restarts here: the data go on
    if (marker->IsRestart()) {
      position = {};
      position.reader = BitReader::At(context.data.data(), (marker->clean + marker->length) * 8);
      continue;
    }
    if (marker->code == 0xFFD9) {
      context.ended = true;
      return;
    }
    SegmentCursor cursor{marker->raw, marker->raw};
    if (marker->code == 0xFFDC) {
      uint32_t code = 0, length = 0;
      if (Failed(FindMarker(context.source, cursor, code, length)) || length != 2) return;
      if (context.source.Load(cursor.segmentEnd) < cursor.segmentEnd) return;
      const uint8_t* bytes = context.source.data() + cursor.position;
      if (context.lines == 0) context.lines = static_cast<uint32_t>(bytes[0] << 8 | bytes[1]);
      const ScanPosition before = position;
      if (Failed(StartScanData(context, cursor.segmentEnd))) return;
      const BitReader reader = context.position.reader;
      position = before;
      position.reader = reader;
      continue;
    }
    // New tables and a new scan header. When they make no sense the old ones go on.
    if (Failed(JpegReadScanHeader(context, cursor))) return;
    if (context.scan.count != context.componentCount || Failed(StartScanData(context, cursor.position))) {
      context.ended = true;
      return;
    }
    position = context.position;
  }
}

}  // namespace zel::codec
