// What this room declares and does not have yet. Every answer is a failure; this file shrinks until it is gone.
#include "codec/decoder.h"
#include "codec/io.h"

namespace zel::codec {

struct CodecFile::Impl {};
CodecFile::CodecFile() = default;
CodecFile::~CodecFile() = default;
CodecFile::CodecFile(CodecFile&&) noexcept = default;
CodecFile& CodecFile::operator=(CodecFile&&) noexcept = default;
bool CodecFile::Open(const std::u16string&, FileMode) { return false; }
bool CodecFile::IsOpen() const { return false; }
int64_t CodecFile::Read(void*, uint64_t) { return -1; }
int64_t CodecFile::Write(const void*, uint64_t) { return -1; }
int64_t CodecFile::ReadAt(uint64_t, void*, uint64_t) { return -1; }
std::optional<uint64_t> CodecFile::Size() const { return std::nullopt; }
CodecStatus CodecFile::Flush() { return kCodecFailed; }
CodecStatus CodecFile::Close() { return kCodecFailed; }
std::optional<uint64_t> CodecFileSize(const std::u16string&) { return std::nullopt; }
CodecStatus CodecMoveFile(const std::u16string&, const std::u16string&) { return kCodecFailed; }
CodecStatus CodecDeleteFile(const std::u16string&) { return kCodecFailed; }
CodecStatus CodecTempFileName(const std::u16string&, std::u16string&) { return kCodecFailed; }

}  // namespace zel::codec
