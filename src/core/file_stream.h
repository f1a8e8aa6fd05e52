// CZelFileStream, a stream over a file. Nobody has to open it: each operation then opens the file for itself and starts
// at 0. Whoever does more than one thing at a place holds the stream open (zel::OpenScope).
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "core/path.h"
#include "core/stream.h"
#include "os/file.h"

class CZelFileStream : public CZelStream {
 public:
  using Access = zel::os::FileAccess;
  using Creation = zel::os::FileCreation;

  const CZelPath& GetPath() const { return path_; }
  Access access() const { return access_; }
  Creation creation() const { return creation_; }
  // Keeps the first `most` bytes of the file in memory for the many small reads of a parser.
  virtual ZelError Prefetch(uint64_t most) = 0;

 protected:
  CZelFileStream(std::u16string_view path, Access access, Creation creation)
      : CZelStream(Kind::File), path_(path), access_(access), creation_(creation) {}

 private:
  const CZelPath path_;
  const Access access_;
  const Creation creation_;
};

class CZelWinFileStream : public CZelFileStream {
 public:
  CZelWinFileStream(std::u16string_view path, Access access, Creation creation);

  zel::ZelRef<CZelObject> Clone() const override;
  bool IsOpen() const override { return file_.IsOpen(); }
  ZelError Open() override;
  // Never creates or empties the file a second time.
  ZelError OpenOnDemand() override;
  ZelError Close() override;
  ZelError ReadData(uint64_t count, void* buffer, uint64_t* read) override;
  ZelError WriteData(uint64_t count, const void* buffer, uint64_t* written) override;
  ZelError Seek(int64_t offset, Origin origin) override;
  ZelError GetPosition(uint64_t* position) override;
  ZelError GetLength(uint64_t* length) override;
  // Ends the file where the stream stands.
  ZelError SetEndOfStream() override;
  ZelError Prefetch(uint64_t most) override;
  void FreePrefetchBuffer() override;

 private:
  ZelError OpenWith(Creation creation);

  zel::os::File file_;
  uint64_t position_ = 0;
  std::vector<uint8_t> head_;  // the first bytes of the file, read ahead
  zel::os::FileStamp headStamp_;
  std::shared_ptr<std::atomic<bool>> created_;  // shared by all clones: the file was created or emptied already
};

// A stream on the file, which need not exist.
zel::ZelRef<CZelFileStream> ZelNewFileStream(std::u16string_view path, CZelFileStream::Creation creation,
                                             CZelFileStream::Access access);
inline zel::ZelRef<CZelFileStream> ZelNewFileForReading(std::u16string_view path) {
  return ZelNewFileStream(path, CZelFileStream::Creation::OpenExisting, CZelFileStream::Access::Read);
}
