/*
 * Holds a user's preset either as a whole file (versions 2 to 4) or as loose blocks (version 1).
 * SetSource and Read both end in ParseFile for a file, which fills name, toneBlock and version
 * from it. The outcome of parsing is kept in readResult_ instead of failing the call, so
 * ReadCustomPresetFile must be asked before the contents are relied on. Byte blocks are shared
 * between clones and replaced as a whole, not edited.
 */
#include "property/custom_preset.h"

#include <string>

#include "core/stored_text.h"
#include "property/looksets.h"
#include "property/stream_reader.h"

namespace {

// The stored form is a row of records: id, length, bytes; id 0 alone ends it.
enum RecordID : uint32_t { kEnd, kFile, kVersion, kToneBlock, kName, kTable1, kTable2 };

// A missing block is stored with length 0 and comes back from Read as an empty block, not as null;
// GetName and BaseLookset treat both alike.
void Put(zel::ByteWriter& out, RecordID id, const CZelCustomLKData::Bytes& bytes) {
  out.Put<uint32_t>(id).Put(static_cast<uint32_t>(bytes ? bytes->size() : 0));
  if (bytes) out.PutBytes(*bytes);
}

}  // namespace

zel::ZelRef<CZelObject> CZelCustomLKData::Clone() const {
  auto copy = zel::MakeZel<CZelCustomLKData>();
  copy->version = version;
  copy->file = file;
  copy->name = name;
  copy->toneBlock = toneBlock;
  for (int i : {0, 1}) copy->tables[i] = tables[i];
  copy->readResult_ = readResult_;
  copy->parsed_ = parsed_;
  return copy;
}

ZelError CZelCustomLKData::SetSource(CZelStream& stream) {
  Bytes bytes;
  const ZelError failed = ZelOpenCustomPresetStream(stream, &bytes);
  if (failed != kZelError_None) return failed;
  file = std::move(bytes);
  // ParseFile sets the version only for families 2 to 4, so without this reset the version of an
  // earlier source would survive.
  version = 0;
  readResult_ = zel::Guarded([&] { return ParseFile(); });
  return kZelError_None;
}

ZelError CZelCustomLKData::ReadCustomPresetFile() const {
  return version == 1 ? kZelError_None : readResult_;  // there is no file behind the oldest form
}

ZelError CZelCustomLKData::ParseFile() {
  // Cleared first, so that GetBlock finds nothing of the former file if parsing throws.
  parsed_ = nullptr;
  if (!file) return kZelError_DataMissing;
  parsed_ = zel::PresetFile::Parse(file);
  const auto copy = [&](uint32_t tag) -> Bytes {
    const zel::ByteView block = GetBlock(tag);
    return block.empty() ? nullptr
                         : std::make_shared<const std::vector<uint8_t>>(block.data(), block.data() + block.size());
  };
  if (!parsed_->Find(kNameTag)) return kZelError_ReadPastEnd;
  name = copy(kNameTag);
  toneBlock = copy(kToneBlockTag);
  const auto word = GetBlock(kVersionTag).TryGet<uint16_t>(0);
  if (!word) return kZelError_None;
  // The top four bits are the family, the lower twelve must be 0 for families 3 and 4: 0x3000
  // gives version 3, 0x3001 also sets version 3 but answers kZelError_BadSignature, and 0x2001
  // passes as version 2. Family 5 leaves the version as it was.
  const uint32_t family = *word >> 12;
  if (family >= 2 && family <= 4) version = family;
  return family >= 3 && family <= 4 && (*word & 0xFFF) != 0 ? kZelError_BadSignature : kZelError_None;
}

ZelError CZelCustomLKData::GetName(CZelString* text) const {
  if (!text) return kZelError_NullPointer;
  const ZelError failed = ReadCustomPresetFile();
  if (failed != kZelError_None) return failed;
  text->SetString(name ? zel::WidenStoredText({reinterpret_cast<const char*>(name->data()), name->size()})
                       : std::u16string());
  return kZelError_None;
}

uint32_t CZelCustomLKData::BaseLookset() const {
  // The first four bytes of the tone block; a block shorter than that counts as the standard
  // Lookset.
  return toneBlock ? zel::ByteView(*toneBlock).TryGet<uint32_t>(0).value_or(zel::kLooksetStandard)
                   : zel::kLooksetStandard;
}

zel::ByteView CZelCustomLKData::GetBlock(uint32_t tag) const {
  const auto* field = parsed_ ? parsed_->Find(tag) : nullptr;
  return field ? field->bytes : zel::ByteView();
}

ZelError CZelCustomLKData::Write(CZelStream& stream) {
  if (version < 1 || version > 4) return kZelError_NotInitialized;
  if (version > 1 && !file) return kZelError_DataMissing;
  zel::ByteWriter out;
  out.Put<uint32_t>(kVersion).Put<uint32_t>(4).Put(version);
  // Name and tone block are left out beside a file because Read parses them from it again. A file
  // of 100 bytes makes 12 bytes of version record, 8 + 100 of file record and 4 of end mark, 124
  // in all.
  if (version > 1) {
    Put(out, kFile, file);
  } else {
    Put(out, kToneBlock, toneBlock);
    Put(out, kName, name);
    Put(out, kTable1, tables[0]);
    Put(out, kTable2, tables[1]);
  }
  out.Put<uint32_t>(kEnd);
  zel::OpenScope open(stream);
  return zel::WriteExactly(stream, out.size(), out.bytes().data());
}

ZelError CZelCustomLKData::Read(CZelStream& stream) {
  return zel::Guarded([&] {
    zel::OpenScope open(stream);
    zel::StreamReader in(stream);
    // Reading stops at id 0 or right after kTable2, in which case the end mark behind it is not
    // read.
    for (uint32_t id = 0; id != kTable2 && (id = in.Get<uint32_t>()) != kEnd;) {
      if (id > kTable2) return kZelError_NotInitialized;
      const uint32_t length = in.GetCount(1);
      if (id == kVersion) {
        if (length != 4) return kZelError_NotInitialized;
        version = in.Get<uint32_t>();
        continue;
      }
      // Indexed by record id, so the order must follow RecordID. The null slots are not reached:
      // kEnd ends the loop and kVersion is handled above.
      Bytes* const targets[] = {nullptr, &file, nullptr, &toneBlock, &name, &tables[0], &tables[1]};
      *targets[id] = std::make_shared<const std::vector<uint8_t>>(in.GetBlock(length));
    }
    // Also catches a new object whose stream had no version record, as its version is still 0.
    if (version < 1 || version > 4) return kZelError_NotInitialized;
    if (version > 1) readResult_ = zel::Guarded([&] { return ParseFile(); });
    return kZelError_None;
  });
}
