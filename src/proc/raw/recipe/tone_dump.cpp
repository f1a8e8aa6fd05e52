/*
 * Lists stored 32-bit tables as text, one line per entry with its index and value. Each row of
 * kDumps ties a file name to a cache slot and the entries to list, and DumpToneTables walks these
 * rows, skipping empty tables.
 */
#include "proc/raw/recipe/tone_dump.h"

#include <cstring>
#include <string>

#include "core/path.h"
#include "os/file.h"

namespace zel {
namespace {

struct Dump {
  const char16_t* name;
  ZelCacheSlot slot;
  // `entries` counts places in the table, not lines: with a step of 2, 65536 entries give 32768
  // lines with the indices 0, 2, 4 and so on.
  uint32_t entries, step;
};
constexpr Dump kDumps[] = {
    {u"gamma_hdr_y.txt", ZelCacheSlot::ToneTable, 32768, 1},
    {u"gamma_hdr_c.txt", ZelCacheSlot::DepthTable, 32768, 1},
    {u"gamma_hdr_2nd.txt", ZelCacheSlot::SecondToneTable, 65536, 1},
    {u"gamma_y.txt", ZelCacheSlot::ToneTable, 65536, 2},
    {u"gamma_c.txt", ZelCacheSlot::DepthTable, 65536, 2},
    {u"gamma_uv.txt", ZelCacheSlot::ChromaTable, 65536, 2},
};

}  // namespace

void DumpToneTables(CZelPropertyServer& run) {
  char16_t text[129] = {};  // the stored text may lack its end
  if (run.GetOr(prop::RunDumpMode, 0) != 2 || !run.processData() ||
      run.GetPropertyData(kZelPropertyRunDumpFolder, 0, 256, text) != kZelError_None)
    return;
  const CZelPath folder{std::u16string_view(text)};
  for (const Dump& dump : kDumps) {
    const ByteView table = run.processData()->slot(dump.slot).table();
    const auto path = folder.CreateAppended(dump.name);
    if (table.empty() || !path) continue;
    std::string lines;
    // A table shorter than its row in kDumps just ends the list early, so nothing is read past its
    // end.
    for (uint32_t i = 0; i < dump.entries && 4 * (uint64_t{i} + 1) <= table.size(); i += dump.step) {
      int32_t value;
      std::memcpy(&value, table.data() + size_t{4} * i, sizeof value);
      lines += std::to_string(i) + '\t' + std::to_string(value) + '\n';
    }
    os::File file;
    size_t written = 0;
    if (file.Open(path->view(), os::FileAccess::Write, os::FileCreation::CreateAlways) == os::kSystemError_None)
      BestEffort(file.WriteAt(0, lines.data(), lines.size(), written));
  }
}

}  // namespace zel
