// The codec's own input and output, never through the engine's streams: plain files, and CodecIo, a byte range of a
// file or of memory to read, or a file or growing memory block to write. The encoder, the JPEG decoder and the
// DCF/Exif reader and writer all move their bytes through here.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "codec/status.h"

namespace zel::codec {

enum class FileMode {
  Read,       // shared with other readers
  Write,      // an existing file, alone
  ReadWrite,  // an existing file, alone
  Create,     // alone; what the file held is cut only once nobody else holds it
};

// One open file with a 64-bit position of its own. Closed when it goes.
class CodecFile {
 public:
  CodecFile();
  ~CodecFile();
  CodecFile(CodecFile&&) noexcept;
  CodecFile& operator=(CodecFile&&) noexcept;

  bool Open(const std::u16string& path, FileMode mode);
  bool IsOpen() const;
  // The bytes transferred, fewer only at the end of the file; -1 when the call fails.
  int64_t Read(void* to, uint64_t count);
  int64_t Write(const void* from, uint64_t count);
  int64_t ReadAt(uint64_t position, void* to, uint64_t count);  // leaves the position alone
  void Seek(uint64_t position) { position_ = position; }
  uint64_t Position() const { return position_; }
  std::optional<uint64_t> Size() const;
  CodecStatus Flush();  // down to the disk
  CodecStatus Close();  // a failed close is a failed write

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
  uint64_t position_ = 0;
};

// Files by their paths, for completeness; the engine does without.
std::optional<uint64_t> CodecFileSize(const std::u16string& path);
CodecStatus CodecMoveFile(const std::u16string& from, const std::u16string& to);  // replaces `to`
CodecStatus CodecDeleteFile(const std::u16string& path);
// Makes an empty file "cmp..." in the folder of `reference`, or in the temporary folder when that is empty.
CodecStatus CodecTempFileName(const std::u16string& reference, std::u16string& name);

// Set path (file) or leave it empty (memory) before opening.
struct CodecIo {
  std::u16string path;

  // reading
  const uint8_t* memory = nullptr;  // a memory source is read in place; the caller keeps it alive
  uint64_t start = 0;               // where the byte range begins in the file; positions are relative to it
  uint64_t end = 0;                 // the range's length; opening sets it to the whole rest of the source
  uint64_t position = 0;

  // writing to memory: what was written so far
  std::vector<uint8_t> written;

  CodecFile file;
  bool reading = false, writing = false;
  bool openFailed = false;

  bool IsMemory() const { return path.empty(); }
};

CodecStatus CodecIoOpenRead(CodecIo& io);
CodecStatus CodecIoOpenWrite(CodecIo& io);
// Bytes read at the position, fewer (or 0) at the end of the range; -1 when the file cannot be read.
int64_t CodecIoRead(CodecIo& io, void* to, uint64_t count);
uint64_t CodecIoSeek(CodecIo& io, uint64_t position);  // answers the position, cut to the end of a memory source
// `count` when everything was written, else -1; a memory destination then keeps what it had.
int64_t CodecIoWrite(CodecIo& io, const void* from, uint64_t count);
CodecStatus CodecIoClose(CodecIo& io);

// Copies a part of the source's file to where the destination's file stands.
CodecStatus CodecIoCopyRange(CodecIo& to, CodecIo& from, uint64_t offset, uint64_t count);

}  // namespace zel::codec
