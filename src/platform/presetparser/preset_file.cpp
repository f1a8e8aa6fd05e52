/*
 * Turns a preset stream into a list of fields and hands out single ones as blobs.
 * ZelOpenCustomPresetStream reads the whole stream into shared bytes, PresetFile::Parse checks the
 * directory of fields against them, and ZelReadPresetTag makes a blob of the field that Find
 * returns. The fields are views into the shared bytes, so they are valid only as long as those
 * live.
 */
#include "platform/presetparser/preset_file.h"

#include <algorithm>
#include <cstring>

#include "core/file_stream.h"

namespace zel {
namespace {

constexpr ZelError kDoesNotParse = kZelError_ReadPastEnd;

// The types of the preset files are numbered in their own way.
constexpr uint32_t ZelMapPresetParserType(uint32_t type) {
  switch (type) {
    case 1:
      return 1;
    case 2:
      return 3;
    case 3:
      return 4;
    case 4:
      return 6;
    case 6:
      return 5;
    case 20:
      return 20;
    case 21:
      return 21;
    case 22:
      return 24;
    case 23:
      return 25;
    default:
      // 7 to 14 and 30 to 37 keep their number. Others without a case, such as 5, become 0, and
      // their field is still listed.
      return (type >= 7 && type <= 14) || (type >= 30 && type <= 37) ? type : 0;
  }
}

}  // namespace

std::shared_ptr<const PresetFile> PresetFile::Parse(Bytes bytes) {
  constexpr uint64_t kHead = 8, kEntry = 16;
  // Null bytes become an empty view, which then fails the check of the head.
  const ByteView view = bytes ? ByteView(*bytes) : ByteView();
  const auto fail = [] { throw CZelException(kDoesNotParse); };
  if (!view.Holds(0, kHead) || (std::memcmp(view.data(), ".PF2", 4) != 0 && std::memcmp(view.data(), ".PF3", 4) != 0))
    fail();
  const auto count = LoadAs<uint32_t>(view.data() + 4);
  // The product is formed in 64 bits, so a huge count cannot wrap. Three fields need 8 + 3 * 16 =
  // 56 bytes.
  if (!view.Holds(kHead, count * kEntry)) fail();
  auto file = std::make_shared<PresetFile>();
  for (uint32_t i = 0; i < count; ++i) {
    const uint8_t* entry = view.data() + kHead + i * kEntry;
    const auto word = [&](int n) { return LoadAs<uint32_t>(entry + 4 * n); };
    // Offsets count from the start of the file, not from the end of the directory.
    if (!view.Holds(word(2), word(3))) fail();
    file->fields_.push_back({word(0), ZelMapPresetParserType(word(1)), {view.data() + word(2), word(3)}});
  }
  // Moving the shared pointer leaves the vector where it is, so the views made above stay valid.
  file->bytes_ = std::move(bytes);
  return file;
}

const PresetFile::Field* PresetFile::Find(uint32_t tag) const {
  // When a tag occurs twice, the first field wins.
  const auto found = std::find_if(fields_.begin(), fields_.end(), [&](const Field& f) { return f.tag == tag; });
  return found == fields_.end() ? nullptr : &*found;
}

}  // namespace zel

ZelError ZelOpenCustomPresetStream(CZelStream& stream, zel::PresetFile::Bytes* bytes) {
  // Only a file stream has a path to check; other streams go straight to reading.
  if (const auto* file = zel::As<CZelFileStream>(&stream)) {
    const std::u16string_view extension = zel::ExtensionOf(file->GetPath().view());
    if (extension != u".pf2" && extension != u".pf3") return kZelError_NullPointer;
  }
  return zel::Guarded([&] {
    zel::OpenScope open(stream);
    uint64_t length = 0;
    zel::Check(stream.GetLength(&length));
    // Checked before the length sizes the buffer. Exactly 16 MiB still passes.
    if (length > zel::PresetFile::kMostBytes) return zel::kDoesNotParse;
    zel::Check(stream.Seek(0, CZelStream::Origin::Begin));
    std::vector<uint8_t> read(length);
    if (length > 0) zel::Check(zel::ReadExactly(stream, length, read.data()));
    *bytes = std::make_shared<const std::vector<uint8_t>>(std::move(read));
    return kZelError_None;
  });
}

ZelError ZelReadPresetTag(const zel::PresetFile* file, uint32_t tag, zel::ZelRef<CZelData>* data) {
  if (!file || !data) return kZelError_NullPointer;
  const auto* field = file->Find(tag);
  if (!field) return zel::kDoesNotParse;
  auto made = field->bytes.empty() ? CZelData::CreateEmpty()
                                   : CZelData::CreateFrom(field->bytes.data(), field->bytes.size(), field->type);
  if (!made) return kZelError_OutOfMemory;
  *data = std::move(made);
  return kZelError_None;
}
