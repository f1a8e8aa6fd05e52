/*
 * Carries bytes between the codec and a file or memory block, choosing by whether the path is
 * empty. An open call must come first: it sets the flag without which reads and writes answer -1.
 * Reads are cut to the range and follow the position kept in CodecIo, while writes append.
 */
#include "codec/io.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "base/error.h"

namespace zel::codec {

CodecStatus CodecIoOpenRead(CodecIo& io) {
  io.reading = true;
  io.openFailed = false;
  io.position = 0;
  if (io.IsMemory()) {
    io.start = 0;  // a memory source begins at its base
    return kCodecOk;
  }
  std::optional<uint64_t> size;
  if (!io.file.Open(io.path, FileMode::Read) || !(size = io.file.Size())) {
    io.openFailed = true;
    return kCodecSourceNotOpened;
  }
  if (io.start > *size || *size > UINT32_MAX) {  // larger files are refused, not taken modulo 2^32
    BestEffort(io.file.Close());
    return kCodecSeekFailed;
  }
  // Replaces whatever the caller had put there: a file of 1000 bytes with start 200 gives 800. The
  // check above keeps the subtraction from wrapping.
  io.end = *size - io.start;
  return kCodecOk;
}

CodecStatus CodecIoOpenWrite(CodecIo& io) {
  io.writing = true;
  io.openFailed = false;
  io.position = 0;
  io.written.clear();
  if (io.IsMemory() || io.file.Open(io.path, FileMode::Create)) return kCodecOk;
  io.openFailed = true;
  return kCodecSourceNotOpened;
}

int64_t CodecIoRead(CodecIo& io, void* to, uint64_t count) {
  if (!io.reading || io.openFailed) return -1;
  count = io.position < io.end ? std::min(count, io.end - io.position) : 0;
  if (count == 0) return 0;
  if (io.IsMemory()) {
    std::memcpy(to, io.memory + io.position, count);
  } else {
    const int64_t read = io.file.ReadAt(io.start + io.position, to, count);
    if (read < 0) return -1;
    count = static_cast<uint64_t>(read);
  }
  io.position += count;
  return static_cast<int64_t>(count);
}

uint64_t CodecIoSeek(CodecIo& io, uint64_t position) {
  // A file position may pass the end of the range; CodecIoRead then answers 0.
  return io.position = io.IsMemory() ? std::min(position, io.end) : position;
}

int64_t CodecIoWrite(CodecIo& io, const void* from, uint64_t count) {
  if (!io.writing || io.openFailed) return -1;
  if (io.IsMemory()) {
    const auto* bytes = static_cast<const uint8_t*>(from);
    try {
      // Always appends, even after a seek. When the insertion throws, the vector keeps its
      // contents and position has not moved yet.
      io.written.insert(io.written.end(), bytes, bytes + count);
    } catch (const std::bad_alloc&) {
      return -1;
    } catch (const std::length_error&) {
      return -1;
    }
  } else if (io.file.Write(from, count) != static_cast<int64_t>(count)) {
    return -1;
  }
  io.position += count;
  return static_cast<int64_t>(count);
}

CodecStatus CodecIoClose(CodecIo& io) {
  io.reading = io.writing = false;
  return io.IsMemory() || io.openFailed ? kCodecOk : io.file.Close();
}

CodecStatus CodecIoCopyRange(CodecIo& to, CodecIo& from, uint64_t offset, uint64_t count) {
  // 150000 bytes travel as 65536, 65536 and 18928. A source that ends early is a failure, and what
  // was copied by then stays in the destination.
  std::vector<uint8_t> buffer(std::min<uint64_t>(count, 65536));
  CodecIoSeek(from, offset);
  while (count > 0) {
    const int64_t read = CodecIoRead(from, buffer.data(), std::min<uint64_t>(count, buffer.size()));
    if (read <= 0 || CodecIoWrite(to, buffer.data(), static_cast<uint64_t>(read)) != read) return kCodecFailed;
    count -= static_cast<uint64_t>(read);
  }
  return kCodecOk;
}

}  // namespace zel::codec
