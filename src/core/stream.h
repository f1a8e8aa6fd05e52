// The one byte stream of the engine: files, memory, and whatever else is read and written as bytes.
#pragma once

#include <exception>

#include "base/bytes.h"
#include "core/object.h"

class CZelStream : public CZelObject {
 public:
  enum class Kind : uint32_t { Abstract = 0, File = 1, OwnedMemory = 2, CallersMemory = 3 };
  enum class Origin : uint32_t { Current = 0, Begin = 1, End = 2 };
  enum class ProgressMode : uint32_t { None = 0, AtEnd = 1, EveryChunk = 2 };

  explicit CZelStream(Kind kind) : CZelObject(kZelObjectType_Stream), kind_(kind) {}
  Kind kind() const { return kind_; }

  virtual ZelError Validate() { return kZelError_None; }
  // Reads up to `count` bytes and advances by what was read; fewer bytes at the end are no error.
  virtual ZelError ReadData(uint64_t count, void* buffer, uint64_t* read = nullptr) = 0;
  virtual ZelError WriteData(uint64_t count, const void* buffer, uint64_t* written = nullptr) = 0;
  virtual ZelError Seek(int64_t offset, Origin origin) = 0;
  virtual ZelError GetPosition(uint64_t* position) = 0;
  virtual ZelError GetLength(uint64_t* length) = 0;
  // Copies at most `most` bytes from where `source` stands to where this stream stands.
  virtual ZelError CopyFrom(uint64_t most, CZelStream& source);
  virtual bool IsOpen() const { return true; }
  virtual ZelError Open() { return kZelError_None; }
  // How the engine itself opens a closed stream: a file that was created by this stream is not emptied again.
  virtual ZelError OpenOnDemand() { return Open(); }
  virtual ZelError Close() { return kZelError_None; }
  virtual void FreePrefetchBuffer() {}
  virtual ZelError SetEndOfStream() { return kZelError_NotProvided; }

  void Cancel() { cancelled_ = true; }
  bool IsCancelled() const { return cancelled_; }
  void SetBufferedMode(bool on) { buffered_ = on; }
  bool buffered() const { return buffered_; }

  // Reports of CopyFrom; independent of the progress callback that a host sets on the object.
  zel::ProgressTarget copyProgress;
  ProgressMode copyProgressMode = ProgressMode::None;

 protected:
  void CopySettingsFrom(const CZelStream& other) {
    copyProgress = other.copyProgress;
    copyProgressMode = other.copyProgressMode;
    buffered_ = other.buffered_;
  }
  void ClearCancelled() { cancelled_ = false; }

 private:
  const Kind kind_;
  bool cancelled_ = false;
  bool buffered_ = false;
};

namespace zel {

// Opens a closed stream for the time of a few operations, so that they share one position, and closes it again.
class OpenScope {
 public:
  explicit OpenScope(CZelStream& stream) : stream_(stream.IsOpen() ? nullptr : &stream) {
    if (stream_) Check(stream_->OpenOnDemand());
  }
  // Throws when what was written did not arrive, which a network folder may tell only now.
  ~OpenScope() noexcept(false) {
    const ZelError error = stream_ ? stream_->Close() : kZelError_None;
    if (std::uncaught_exceptions() == exceptions_) Check(error);
  }
  OpenScope(const OpenScope&) = delete;
  OpenScope& operator=(const OpenScope&) = delete;

 private:
  CZelStream* stream_;
  const int exceptions_ = std::uncaught_exceptions();
};

// Exactly `count` bytes, or 45.
inline ZelError ReadExactly(CZelStream& stream, uint64_t count, void* buffer) {
  uint64_t read = 0;
  const ZelError error = stream.ReadData(count, buffer, &read);
  return error != kZelError_None ? error : read == count ? kZelError_None : kZelError_ShortRead;
}

// All of `count` bytes, or 40.
inline ZelError WriteExactly(CZelStream& stream, uint64_t count, const void* buffer) {
  uint64_t written = 0;
  const ZelError error = stream.WriteData(count, buffer, &written);
  return error != kZelError_None ? error : written == count ? kZelError_None : kZelError_WriteFailed;
}

}  // namespace zel
