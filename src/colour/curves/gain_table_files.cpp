/*
 * Reads tables of 65536 integers from text files and keeps the latest ones in memory. Both Get
 * methods ask Find for a kept table first, and on a miss read the files and store the result
 * through Keep; the HDR one also blends two files for the requested level. The slots are shared
 * between threads under one mutex, while callers hold tables through shared pointers.
 */
#include "colour/curves/gain_table_files.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "core/plain_text.h"
#include "os/file.h"
#include "os/module.h"

namespace zel {
namespace {

std::u16string Variant(bool highlightRange) { return highlightRange ? u"don" : u"doff"; }

// A line without a number repeats the one before it; entries behind the last line are 0.
std::shared_ptr<GainTable> ReadIntegerTableFile(const std::u16string& path) {
  const auto file = ReadWholeFile(path);
  if (!file) return nullptr;
  auto table = std::make_shared<GainTable>();
  const std::vector<std::string_view> lines = SplitLines(TextOf(*file));
  int32_t number = 0;
  for (size_t i = 0; i < std::min(table->size(), lines.size()); ++i) {
    // Lines before the first number give 0. A negative number is stored wrapped, and
    // BlendHdrGainTable casts it back to signed.
    number = TextScanner(lines[i]).Integer().value_or(number);
    (*table)[i] = static_cast<uint32_t>(number);
  }
  return table;
}

bool Opens(const std::u16string& path) {
  return os::File().Open(path, os::FileAccess::Read, os::FileCreation::OpenExisting) == os::kSystemError_None;
}

}  // namespace

// `stops` is the distance from 4095 in powers of two, and 0 for lower levels. With a = 1000 and b
// = 1200, a level of 8190 is one stop, so the value is 2 * 200 * 0.5 + 1200 = 1400. The running
// maximum in `highest` is what keeps the table from falling.
void BlendHdrGainTable(GainTable& blended, const GainTable& base, const GainTable& half, uint32_t level) {
  const double stops = std::log2(std::max(static_cast<int32_t>(level), 4095) / 4095.0);
  uint32_t highest = 0;
  for (size_t i = 0; i < blended.size(); ++i) {
    const double a = static_cast<int32_t>(base[i]), b = static_cast<int32_t>(half[i]);
    double value = 0;
    if (stops <= 0.5) {
      value = std::min(std::max(std::trunc(2 * ((0.5 - stops) * a + stops * b) + 0.5), a), b);
    } else {
      value = std::trunc(2 * (b - a) * (stops - 0.5) + b);
      value = value >= b ? std::min(value, 65535.0) : b;
    }
    blended[i] = highest = std::max(highest, ToInt<uint32_t>(value));
  }
}

GainTableFiles::Table GainTableFiles::Find(const Kept& kept, uint32_t key) {
  const std::lock_guard lock(mutex_);
  return kept.key == key ? kept.table : nullptr;
}

// The lock covers only the slot, not the reading of files, so two threads that miss together both
// read and the later one's table stays. Each still gets back the table it made.
GainTableFiles::Table GainTableFiles::Keep(Kept& kept, uint32_t key, Table table) {
  const std::lock_guard lock(mutex_);
  kept = {table, key};
  return table;
}

GainTableFiles::Table GainTableFiles::Get(Sharpening kind, bool highlightRange) {
  constexpr const char16_t* kNames[] = {u"APCGainTable_", u"APCNegGainTable_", u"APCGainTableForDC_HOSEI_",
                                        u"APCNegGainTableForDC_HOSEI_"};
  if (folder_.empty()) return nullptr;
  const auto place = static_cast<size_t>(kind);
  // One slot serves both variants, so asking for the other replaces it. A failed read is stored as
  // null, which counts as a miss, and the next call tries again.
  if (Table table = Find(sharpening_[place], highlightRange)) return table;
  return Keep(sharpening_[place], highlightRange,
              ReadIntegerTableFile(folder_ + kNames[place] + Variant(highlightRange) + u".txt"));
}

GainTableFiles::Table GainTableFiles::Get(Hdr kind, bool highlightRange, uint32_t level) {
  constexpr const char16_t* kNames[] = {u"_y", u"_c", u"_2nd"};
  const auto place = static_cast<size_t>(kind);
  const std::u16string stem = folder_ + u"hdr_" + Variant(highlightRange) + kNames[place];
  const std::u16string basePath = stem + u".txt", halfPath = stem + u"_vortan_0.5.txt";
  if (folder_.empty() || !Opens(basePath) || !Opens(halfPath)) return nullptr;  // a kept table needs its files too
  // Each variant has its own slot here, and a new level replaces the table of the former one.
  Kept& kept = hdr_[place][highlightRange];
  if (Table table = Find(kept, level)) return table;
  const auto base = ReadIntegerTableFile(basePath), half = ReadIntegerTableFile(halfPath);
  if (!base || !half) return nullptr;
  auto blended = std::make_shared<GainTable>();
  BlendHdrGainTable(*blended, *base, *half, level);
  return Keep(kept, level, std::move(blended));
}

void GainTableFiles::Forget() {
  // Runs that still hold a table keep it alive through their own pointer.
  const std::lock_guard lock(mutex_);
  sharpening_ = {};
  hdr_ = {};
}

GainTableFiles& OwnGainTableFiles() {
  // Allocated and not deleted, so the reference stays valid while other static objects are
  // destroyed at exit.
  static auto& files = *new GainTableFiles(os::OwnFolder());
  return files;
}

}  // namespace zel
