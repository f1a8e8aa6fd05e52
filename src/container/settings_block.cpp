#include "container/settings_block.h"

#include <algorithm>
#include <string_view>

#include "container/file_kind.h"
#include "container/ifd.h"

namespace zel {
namespace {

using namespace std::string_view_literals;

constexpr std::string_view kSignature = "OSTRA OPTIONAL DATA\0"sv;
constexpr uint32_t kHeaderWord = 0x00010000;
constexpr uint64_t kHeaderSize = 28, kFooterSize = 64, kFrameSize = kHeaderSize + kFooterSize;
constexpr uint32_t kRecordMark = 0xFFFF00;  // then the record's type
constexpr uint32_t kRecipeRecord = kRecordMark << 8 | 0xF7;

// The bytes of a footer between its size and its end are zero, but while a change is under way: then they note where
// the block will stand.
constexpr uint64_t kTailPlace = 24;
// Behind the signature: the word and the total of a header, the total of a footer.
constexpr uint64_t kHeaderWordPlace = 20, kHeaderTotalPlace = 24, kFooterTotalPlace = 20;

bool HasSignature(ByteSource& source, uint64_t at) {
  char text[kSignature.size()];
  source.Read(at, text, sizeof text);
  return std::string_view(text, sizeof text) == kSignature;
}

uint32_t Word(ByteSource& source, uint64_t at) { return source.Get<uint32_t>(at, ByteOrder::Big); }

struct Footer {
  uint32_t total;
  uint64_t tail;
  BlockEnd end;
};

std::optional<Footer> FooterAt(ByteSource& source, uint64_t at, bool anyEnd) {
  Footer footer;
  source.Read(at + kFooterSize - 4, footer.end.data(), 4);
  if (!HasSignature(source, at) || (!anyEnd && footer.end != kJpegEnd)) return std::nullopt;
  footer.total = Word(source, at + kFooterTotalPlace);
  footer.tail = source.Get<uint64_t>(at + kTailPlace, ByteOrder::Big);
  return footer;
}

bool HasHeader(ByteSource& source, uint64_t at) {
  return HasSignature(source, at) && Word(source, at + kHeaderWordPlace) == kHeaderWord;
}

std::optional<SettingsBlock> BlockEndingAt(ByteSource& source, uint64_t end, bool anyEnd) {
  if (end < kFrameSize || end > source.length()) return std::nullopt;
  const auto footer = FooterAt(source, end - kFooterSize, anyEnd);
  if (!footer || footer->total > end - kFrameSize) return std::nullopt;
  SettingsBlock block{end - kFrameSize - footer->total, kFrameSize + footer->total, footer->end, 0};
  if (!HasSignature(source, block.start) || Word(source, block.start + kHeaderTotalPlace) != footer->total)
    return std::nullopt;
  const bool isCopy = footer->tail != 0 && footer->tail < block.start && HasHeader(source, footer->tail);
  block.tail = isCopy ? footer->tail : block.start;
  return block;
}

// The last valid block that ends before `end`.
std::optional<SettingsBlock> LookBack(ByteSource& source, uint64_t end, bool anyEnd) {
  constexpr uint64_t kStep = 1 << 20;
  while (end >= kFrameSize) {
    const uint64_t start = end > kStep ? end - kStep : 0;
    // A signature may begin in this step and end in the one behind it.
    const auto bytes = source.ReadBlock(start, end - start + kSignature.size() - 1);
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (size_t at = text.rfind(kSignature); at != text.npos; at = at ? text.rfind(kSignature, at - 1) : text.npos) {
      if (auto block = BlockEndingAt(source, start + at + kFooterSize, anyEnd)) return block;
    }
    end = start;
  }
  return std::nullopt;
}

// A footer without a block: what a file ends with while a block is being written.
std::vector<uint8_t> MarkOf(ByteView footer, uint64_t tail) {
  std::vector<uint8_t> mark(footer.data(), footer.data() + kFooterSize);
  StoreAs<uint32_t>(mark.data() + kFooterTotalPlace, 0);
  StoreAs<uint64_t>(mark.data() + kTailPlace, tail, ByteOrder::Big);
  return mark;
}

// Where a first block was to stand, when the file ends with its mark. Every byte of its header is zero or as it would
// be.
std::optional<uint64_t> StartOfMarkedBlock(ByteSource& source, uint64_t length) {
  const auto mark = length >= kFooterSize ? FooterAt(source, length - kFooterSize, true) : std::nullopt;
  if (!mark || mark->total != 0 || mark->tail == 0 || mark->tail > length - kFooterSize) return std::nullopt;
  const auto begun = source.ReadBlock(mark->tail, kSignature.size());
  const auto isOurs = [](uint8_t found, char wanted) { return found == 0 || found == wanted; };
  return std::equal(begun.begin(), begun.end(), kSignature.begin(), isOurs) ? std::optional(mark->tail) : std::nullopt;
}

// From where on another program may have added something to the file. One that changes a tag of a TIFF file can write
// all others anew with it, also a colour profile and layers.
uint64_t StartOfAdded(ByteSource& source) {
  constexpr uint64_t kUsual = 64 << 10, kMost = 4 << 20;  // read for every file without settings
  const uint64_t length = source.length(), usual = length - std::min(length, kUsual);
  uint8_t head[kFileHeadSize];
  source.Read(0, head, sizeof head);
  if (KindByFirstBytes(head) != kZelFileKind_TIFF) return usual;
  uint64_t start = length - std::min(length, kMost);
  for (const FilePart& strip : StripsOfTiff(source)) start = std::max(start, strip.start + strip.size);
  return std::min(start, usual);
}

// Layers of a TIFF file can hold other photos, each a whole file with settings of its own.
std::vector<FilePart> LayersOf(ByteSource& source) {
  std::vector<FilePart> layers;
  for (const IfdEntry& entry : FirstIfdOfTiff(source)) {
    const FilePart layer{LoadAs<uint32_t>(entry.field, entry.order), entry.ValueSize()};
    if (layer.size > kFrameSize && layer.start + layer.size <= source.length()) layers.push_back(layer);
  }
  return layers;
}

bool IsInside(const std::vector<FilePart>& layers, const SettingsBlock& block) {
  return std::ranges::any_of(layers, [&](const FilePart& layer) {
    return layer.start <= block.start && block.start + block.length <= layer.start + layer.size;
  });
}

// Calls visit(head word, place of the data, length) for each record; false when one of them is malformed.
template <class Visit>
bool ForEachRecord(ByteSource& source, const SettingsBlock& block, Visit&& visit) {
  const uint64_t end = block.footer();
  for (uint64_t at = block.records(); end - at >= 8;) {
    const uint32_t head = Word(source, at), length = Word(source, at + 4);
    if (head >> 8 != kRecordMark || length > end - at - 8) return false;
    if (!visit(head, at + 8, length)) return true;
    at += 8 + uint64_t{length};
  }
  return true;
}

// Without its footer a block does not count, so the footer goes last. Files that are opened through their last bytes
// must end with them at every moment: they get a mark first, which has to be written wholly or not at all.
void AppendFirstBlock(EditableFile& file, ByteView block) {
  const uint64_t body = block.size() - kFooterSize;
  const ByteView footer = block.Part(body);
  EditableFileSource source(file);
  // What a stopped save left without a mark stays: another program may have added something to it.
  const uint64_t start = StartOfMarkedBlock(source, file.length()).value_or(file.length()), end = start + block.size();
  if (start != file.length()) {
    file.SetLength(start);
    file.Flush();
  }
  try {
    if (const ByteView last = footer.Part(kFooterSize - sizeof(BlockEnd)); !std::ranges::equal(last.span(), kJpegEnd)) {
      file.Write(FitsOnePage(start + body, kFooterSize) ? start + body : end, MarkOf(footer, start));
      file.Flush();
      file.Write(end - last.size(), last);  // half a footer counts already
    }
    file.Write(start, block.Part(0, body));
    file.Flush();
    file.Write(start + body, footer);
    file.Flush();
  } catch (...) {
    file.SetLength(start);
    throw;
  }
  if (file.length() != end) file.SetLength(end);
}

}  // namespace

std::optional<SettingsBlock> SettingsBlockAt(ByteSource& source, uint64_t start, uint64_t length) {
  if (start > source.length() || length > source.length() - start) return std::nullopt;
  auto block = BlockEndingAt(source, start + length, false);
  return block && block->start == start ? block : std::nullopt;
}

std::optional<SettingsBlock> FindSettingsBlock(ByteSource& source, uint64_t end, bool anyEnd) {
  if (const auto block = BlockEndingAt(source, end, anyEnd))
    return IsInside(LayersOf(source), *block) ? std::optional<SettingsBlock>() : block;
  if (end < kFooterSize) return std::nullopt;
  const auto footer = FooterAt(source, end - kFooterSize, anyEnd);
  return footer && footer->total == 0 ? LookBack(source, end - kFooterSize, anyEnd) : std::nullopt;
}

std::optional<SettingsBlock> FindCoveredBlock(ByteSource& source, bool anyEnd) {
  const uint64_t start = StartOfAdded(source);
  const auto bytes = source.ReadBlock(start, source.length() - start);
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const std::vector<FilePart> layers = LayersOf(source);
  std::optional<SettingsBlock> last;
  for (size_t at = text.find(kSignature); at != text.npos; at = text.find(kSignature, at + 1))
    if (const auto block = BlockEndingAt(source, start + at + kFooterSize, anyEnd); block && !IsInside(layers, *block))
      last = block;
  return last;
}

std::optional<std::vector<uint8_t>> ReadRecipeRecord(ByteSource& source, const SettingsBlock& block) {
  std::optional<std::vector<uint8_t>> recipe;
  const bool wellFormed = ForEachRecord(source, block, [&](uint32_t head, uint64_t data, uint32_t length) {
    if (head != kRecipeRecord) return true;
    if (length < 5 || Word(source, data) > length - 4) throw CZelException(kZelError_DataMissing);
    recipe = source.ReadBlock(data + 4, Word(source, data));
    return false;
  });
  if (!wellFormed) throw CZelException(kZelError_DataMissing);
  return recipe;
}

std::vector<uint8_t> ReadOtherRecords(ByteSource& source, const SettingsBlock& block) {
  std::vector<uint8_t> records;
  const bool wellFormed = ForEachRecord(source, block, [&](uint32_t head, uint64_t data, uint32_t length) {
    if (head == kRecipeRecord) return true;
    const auto record = source.ReadBlock(data - 8, 8 + uint64_t{length});
    records.insert(records.end(), record.begin(), record.end());
    return true;
  });
  return wellFormed ? records : std::vector<uint8_t>{};
}

std::vector<uint8_t> MakeSettingsBlock(ByteView recipe, ByteView otherRecords, const BlockEnd& end) {
  const uint64_t total = recipe.size() + 16 + otherRecords.size();
  if (total > UINT32_MAX - kFrameSize) throw CZelException(kZelError_WriteFailed);
  ByteWriter out(ByteOrder::Big);
  out.PutBytes(kSignature.data(), kSignature.size()).Put(kHeaderWord).Put(static_cast<uint32_t>(total));
  const auto size = static_cast<uint32_t>(recipe.size());
  out.Put(kRecipeRecord).Put(size + 8).Put(size).PutBytes(recipe.span()).Put<uint32_t>(0);
  out.PutBytes(otherRecords.span());
  out.PutBytes(kSignature.data(), kSignature.size()).Put(static_cast<uint32_t>(total)).PutZeros(36).PutBytes(end);
  return out.Take();
}

void ReplaceSettingsBlock(EditableFile& file, const std::optional<SettingsBlock>& old, ByteView block) {
  if (!old) return AppendFirstBlock(file, block);
  const uint64_t body = block.size() - kFooterSize;
  const ByteView footer = block.Part(body);
  const uint64_t oldEnd = old->start + old->length;
  if (file.length() != oldEnd) {  // what an interrupted change left behind it
    file.SetLength(oldEnd);
    file.Flush();
  }
  // A whole copy goes behind everything that will be written over. Until it is complete a footer without a block marks
  // the end of the file, which sends readers back to the old block.
  uint64_t copy = std::max(oldEnd, old->tail + block.size());
  if (!FitsOnePage(copy + body, kFooterSize)) copy += kFooterSize;
  std::vector<uint8_t> mark = MarkOf(footer, 0);
  try {
    file.Write(copy + body, mark);
    file.Flush();
    file.Write(copy, block.Part(0, body));
    file.Flush();
    std::copy_n(footer.data(), kFooterSize, mark.begin());
    StoreAs<uint64_t>(mark.data() + kTailPlace, old->tail, ByteOrder::Big);
    file.Write(copy + body, mark);
    file.Flush();
  } catch (...) {
    file.SetLength(oldEnd);
    throw;
  }
  // Readers take the copy already; where this fails, the next change tidies up.
  BestEffort(Guarded([&] {
    file.Write(old->tail, block);
    file.Flush();
    file.SetLength(old->tail + block.size());
    file.Flush();
    return kZelError_None;
  }));
}

}  // namespace zel
