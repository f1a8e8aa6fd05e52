// Photo files from anywhere: reading what they say about themselves ends soon and touches nothing but its own memory.
// HEIF files are read through the disk, all others from memory.
#include <unistd.h>

#include <cstring>
#include <string>

#include "container/read_metadata.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "property/parse_data.h"

namespace {

class ScratchFile {
 public:
  ScratchFile() : name_("/dev/shm/zel_fuzz_" + std::to_string(getpid())) {}
  ~ScratchFile() { std::remove(name_.c_str()); }
  std::u16string Fill(const uint8_t* data, size_t size) const {
    if (FILE* file = std::fopen(name_.c_str(), "wb")) {
      (void)std::fwrite(data, 1, size, file);
      std::fclose(file);
    }
    return {name_.begin(), name_.end()};
  }

 private:
  const std::string name_;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto parsed = zel::MakeZel<CZelParseData>();
  if (size > 12 && std::memcmp(data + 8, "heix", 4) == 0) {
    static const ScratchFile scratch;
    const auto stream = zel::MakeZel<CZelWinFileStream>(scratch.Fill(data, size), CZelFileStream::Access::Read,
                                                        CZelFileStream::Creation::OpenExisting);
    (void)ZelReadFileMetadata(stream.get(), parsed.get(), nullptr);
    return 0;
  }
  const auto stream = zel::MakeZel<CZelMemoryStream>(size, const_cast<uint8_t*>(data));
  (void)ZelReadFileMetadata(stream.get(), parsed.get(), nullptr);
  // The same bytes as the records of a movie frame.
  const uint32_t type = 4, length = static_cast<uint32_t>(size);
  void* const block = const_cast<uint8_t*>(data);
  (void)ZelReadMetadataFromBuffer(1, &type, &length, &block, parsed.get());
  return 0;
}
