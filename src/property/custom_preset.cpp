#include "property/custom_preset.h"

#include "property/stream_reader.h"

namespace {

// The stored form is a row of records: id, length, bytes; id 0 alone ends it.
enum RecordID : uint32_t { kEnd, kFile, kVersion, kToneBlock, kName, kTable1, kTable2 };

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
  return copy;
}

ZelError CZelCustomLKData::Write(CZelStream& stream) {
  if (version < 1 || version > 4) return kZelError_NotInitialized;
  if (version > 1 && !file) return kZelError_DataMissing;
  return zel::Guarded([&] {
    zel::ByteWriter out;
    out.Put<uint32_t>(kVersion).Put<uint32_t>(4).Put(version);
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
  });
}

ZelError CZelCustomLKData::Read(CZelStream& stream) {
  return zel::Guarded([&] {
    zel::OpenScope open(stream);
    zel::StreamReader in(stream);
    for (uint32_t id = 0; id != kTable2 && (id = in.Get<uint32_t>()) != kEnd;) {
      if (id > kTable2) return kZelError_NotInitialized;
      const uint32_t length = in.GetCount(1);
      if (id == kVersion) {
        if (length != 4) return kZelError_NotInitialized;
        version = in.Get<uint32_t>();
        continue;
      }
      Bytes* const targets[] = {nullptr, &file, nullptr, &toneBlock, &name, &tables[0], &tables[1]};
      *targets[id] = std::make_shared<const std::vector<uint8_t>>(in.GetBlock(length));
    }
    return version >= 1 && version <= 4 ? kZelError_None : kZelError_NotInitialized;
  });
}
