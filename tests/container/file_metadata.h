// Reads the metadata of a small photo file, from memory or from the disk.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <string>

#include "container/read_metadata.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "property/image_area_record.h"
#include "property/parse_data.h"
#include "tests/support/photo_files.h"

namespace zel::test {

// Each getter starts from a value that a test would not expect, such as 0xDEAD, -1 or "absent", so
// a property that was never delivered can be told from one that is 0.
struct ParsedValues {
  ZelRef<CZelParseData> data = MakeZel<CZelParseData>();

  uint32_t Number(ZelPropertyID id) const {
    uint32_t value = 0xDEAD;
    (void)data->GetPropertyData(id, 0, sizeof value, &value);
    return value;
  }
  std::string Text(ZelPropertyID id) const {
    // One byte less than the zeroed buffer is offered, so the text ends with a zero even if it
    // fills all 255 bytes.
    char text[256] = {};
    return data->GetPropertyData(id, 0, sizeof text - 1, text) == kZelError_None ? text : "absent";
  }
  double Real(ZelPropertyID id) const {
    double value = -1;
    (void)data->GetPropertyData(id, 0, sizeof value, &value);
    return value;
  }
  std::vector<uint8_t> Bytes(ZelPropertyID id) const {
    uint32_t type = 0, size = 0;
    if (data->GetPropertySize(id, 0, &type, &size) != kZelError_None) return {};
    std::vector<uint8_t> bytes(size);
    return data->GetPropertyData(id, 0, size, bytes.data()) == kZelError_None ? bytes : std::vector<uint8_t>();
  }
  ZelImageAreaRecord Image(ZelPropertyID id) const {
    ZelImageAreaRecord image = {};
    (void)data->GetPropertyData(id, 0, sizeof image, &image);
    return image;
  }
};

struct Metadata : ParsedValues {
  ZelError status = kZelError_None;

  // The stream gets a pointer to the parameter, which lives until the constructor returns and so
  // outlasts the local stream reference.
  explicit Metadata(std::vector<uint8_t> bytes, CZelPropertyContainer* options = nullptr) {
    const auto stream = MakeZel<CZelMemoryStream>(bytes.size(), bytes.data());
    status = ZelReadFileMetadata(stream.get(), data.get(), options);
  }
  explicit Metadata(CZelStream& stream) { status = ZelReadFileMetadata(&stream, data.get(), nullptr); }
};

// The file exists as long as the object does, so keep the object while a stream on it is in use.
class TemporaryFile {
 public:
  explicit TemporaryFile(const std::vector<uint8_t>& bytes, const std::string& name = "photo") {
    // The process number keeps test programs that run side by side apart. Two objects of one
    // process with the same name would share one file.
    path_ = testing::TempDir() + "zel_" + std::to_string(getpid()) + "_" + name;
    // The unnamed stream closes at the end of this statement, so the bytes are on disk before
    // stream() opens them.
    std::ofstream(path_, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
  }
  ~TemporaryFile() { std::remove(path_.c_str()); }
  std::u16string path() const { return {path_.begin(), path_.end()}; }
  ZelRef<CZelWinFileStream> stream() const {
    return MakeZel<CZelWinFileStream>(path(), CZelFileStream::Access::Read, CZelFileStream::Creation::OpenExisting);
  }

 private:
  std::string path_;
};

}  // namespace zel::test
