// The stored form of a recipe, the same in picture files, in the temporary store and towards hosts: a header of 36
// bytes, a directory with one entry of 28 bytes for each property, then the values one after another. All
// little-endian.
#include <vector>

#include "base/bytes.h"
#include "core/memory_stream.h"
#include "property/object_values.h"
#include "property/recipe.h"
#include "property/stream_reader.h"

using namespace zel;

namespace {

constexpr uint32_t kSignature = 0x49494949;  // "IIII"
constexpr uint32_t kVersion = 0x40004;
constexpr uint32_t kVersionHDR = 0x40005;  // of recipes whose HDR mode is on
constexpr size_t kHeaderSize = 36;
constexpr size_t kEntrySize = 28;
constexpr ZelPropertyID kLastEntry = kZelPropertyRecipeEndEntry;  // closes every directory
constexpr uint32_t kLastEntryType = 33;

// A part adjustment holds a recipe, which can hold part adjustments again. Nobody nests them; a damaged file might.
constexpr int kDeepestRecipe = 4;
thread_local int depth = 0;
struct DepthScope {
  DepthScope() { ++depth; }
  ~DepthScope() { --depth; }
};

struct Entry {
  ZelPropertyID id;
  uint32_t type, state, valueMark, stateMark, offset, size;
};

bool HasNothingToWrite(ZelPropertyID id, ZelError error) {
  if (error == kZelError_NotSupported) return true;
  // A preset that was never read from a file must not keep everything else from being stored.
  return id == kZelPropertyCustomLookset && (error == kZelError_NotInitialized || error == kZelError_DataMissing);
}

void PutValue(ByteWriter& out, const CZelProperty& property) {
  const CZelAnyValue& value = property.value;
  if (!value.data()) return;
  if (!value.IsObject()) {
    out.PutBytes(value.data(), value.size());
    return;
  }
  auto memory = MakeZel<CZelMemoryStream>();
  const ZelError error = Guarded([&] { return value.object()->Write(*memory); });
  if (HasNothingToWrite(property.id, error)) return;
  Check(error);
  out.PutBytes(memory->view().span());
}

ZelRef<CZelObject> ReadObject(ZelPropertyID id, std::vector<uint8_t>& bytes) {
  if (depth >= kDeepestRecipe) return nullptr;
  auto object = CreateObjectForProperty(id);
  if (!object) return nullptr;
  const ZelError error = object->Read(*MakeZel<CZelMemoryStream>(bytes.size(), bytes.data()));
  IfPossible(error);  // a damaged history is dropped, but none for lack of memory: the next save would lose it
  return error == kZelError_None ? object : nullptr;
}

}  // namespace

ZelError CZelRecipe::Write(CZelStream& stream) {
  std::vector<const CZelProperty*> stored;
  for (const CZelProperty& property : properties()) {
    if (property.value || !property.WasNeverSet()) stored.push_back(&property);
  }
  const auto count = static_cast<uint32_t>(stored.size() + 1);
  const size_t directorySize = kHeaderSize + kEntrySize * count;

  ByteWriter values, out;
  const auto put = [&](const Entry& e) {
    if (directorySize + values.size() > UINT32_MAX) throw CZelException(kZelError_WriteFailed);
    out.Put(e.id).Put(e.type).Put(e.state).Put(e.valueMark).Put(e.stateMark).Put(e.offset).Put(e.size);
  };
  const auto end = [&] { return static_cast<uint32_t>(directorySize + values.size()); };

  const bool isHDR = GetOr(prop::HDRMode, 0) != 0;
  out.Put(kSignature).Put(isHDR ? kVersionHDR : kVersion).Put(fileKind_).Put(modelID_);
  out.Put<uint32_t>(3).Put<uint32_t>(4).Put<uint32_t>(5).Put(count).Put<uint32_t>(0);
  for (const CZelProperty* property : stored) {
    const uint32_t start = end();
    PutValue(values, *property);
    put({property->id, property->value.type(), property->state, property->valueMark, property->stateMark, start,
         end() - start});
  }
  put({kLastEntry, kLastEntryType, 1, 1, 1, end(), 0});
  out.Patch<uint32_t>(kHeaderSize - 4, end() - static_cast<uint32_t>(kHeaderSize));
  out.PutBytes(values.bytes());

  OpenScope open(stream);
  return WriteExactly(stream, out.size(), out.bytes().data());
}

ZelError CZelRecipe::Read(CZelStream& stream) {
  return Guarded([&] {
    OpenScope open(stream);
    uint64_t start = 0;
    Check(stream.GetPosition(&start));
    StreamReader in(stream);
    const uint64_t length = in.left();

    if (in.Get<uint32_t>() != kSignature) return kZelError_BadSignature;
    const auto version = in.Get<uint32_t>();
    if (version != kVersion && version != kVersionHDR) return kZelError_BadSignature;
    const auto header = in.GetRecord<kHeaderSize - 8>();
    const ByteView words(header);
    const auto count = words.Get<uint32_t>(20);

    // The whole directory has to be possible before any of it counts. Values never overlap, so together they cannot be
    // longer than the stream.
    if (count > in.left() / kEntrySize) return kZelError_ReadPastEnd;
    const auto directory = in.GetBlock(uint64_t{count} * kEntrySize);
    const ByteView bytes(directory);
    std::vector<Entry> entries(count);
    uint64_t total = 0;
    for (uint32_t i = 0; i < count; ++i) {
      const auto word = [&](int n) { return bytes.Get<uint32_t>(uint64_t{i} * kEntrySize + n * 4); };
      entries[i] = {word(0), word(1), word(2), word(3), word(4), word(5), word(6)};
      total += entries[i].size;
      if (entries[i].size && uint64_t{entries[i].offset} + entries[i].size > length) return kZelError_ReadPastEnd;
    }
    if (total > length) return kZelError_ReadPastEnd;

    fileKind_ = words.Get<uint32_t>(0);
    modelID_ = words.Get<uint32_t>(4);
    DepthScope scope;
    std::vector<uint8_t> value;
    for (const Entry& e : entries) {
      const ZelStateWords state{e.state, e.valueMark, e.stateMark};
      if (!e.size) {
        IfHeld(SetPropertyValue(e.id, state, 0, nullptr));
        continue;
      }
      // The table of properties says what is an object, never the file.
      const bool isObject = ZelGetPropertyValueType(e.id) == CZelAnyValue::kObject;
      const bool skipped = !Exists(e.id) || (e.type == CZelAnyValue::kObject && !isObject);
      // The stream ends up behind the last value, also when that is one of a newer version.
      const uint64_t place = start + e.offset + (skipped ? e.size : 0);
      Check(stream.Seek(static_cast<int64_t>(place), CZelStream::Origin::Begin));
      if (skipped) continue;
      value.resize(e.size);
      Check(ReadExactly(stream, e.size, value.data()));
      if (!isObject) {
        // A value that does not fit its id is passed over; lack of memory is thrown.
        BestEffort(SetPropertyValue(e.id, state, e.size, value.data()));
      } else if (auto object = ReadObject(e.id, value)) {
        IfHeld(AdoptPropertyValue(e.id, state, CZelAnyValue::OfObject(std::move(object))));
      }
    }
    if (version == kVersion && GetOr(prop::HDRMode, 0) != 0) needsConversion_ = true;
    return kZelError_None;
  });
}
