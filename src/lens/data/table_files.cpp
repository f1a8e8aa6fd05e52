/*
 * Fills correction tables from text files and writes them out as text. The dump is not in the
 * input format: its lines begin with the index and hold the scaled whole number, while
 * ReadScaledTable takes the number that a line starts with.
 */
#include "lens/data/table_files.h"

#include "base/numbers.h"
#include "core/plain_text.h"
#include "core/text.h"
#include "lens/debug_config.h"

namespace zel {
namespace {

void WriteTableFile(const std::string& path, std::span<const int32_t> table) {
  std::string text;
  for (size_t i = 0; i < table.size(); ++i) text += std::to_string(i) + ", " + std::to_string(table[i]) + "\n";
  WriteTextFile(Widen(path), text);
}

// The inverse part of a distortion table is dumped, but never replaced.
void Exchange(const std::string& input, const std::string& output, std::span<int32_t> table) {
  // Without a readable file the table stays as it was built.
  if (const auto file = ReadWholeFile(Widen(input))) ReadScaledTable(TextOf(*file), table.first(kForwardEntries));
  if (!output.empty()) WriteTableFile(output, table);
}

}  // namespace

void ReadScaledTable(std::string_view text, std::span<int32_t> table) {
  const auto lines = SplitLines(text);
  // A line with 1.25 becomes 1250000. Lines beyond the end of the table are ignored.
  for (size_t i = 0; i < std::min(lines.size(), table.size()); ++i)
    table[i] = ToInt(TextScanner(lines[i]).Number().value_or(0) * 1e6);
}

void OverrideAndDumpCoefficients(ZelLensTable kind, std::span<int32_t> table) {
  const auto settings = ActiveLensDebugSettings();
  if (!settings) return;
  const auto &input = settings->input, &output = settings->output;
  switch (kind) {
    case ZelLensTable::Vignetting:
      return Exchange(input.vignetting, output.vignetting, table);
    case ZelLensTable::Distortion:
      return Exchange(input.distortion, output.distortion, table);
    case ZelLensTable::ChromaticAberration:
      // Red has the first kForwardEntries of the table and blue the last, each with its own files.
      Exchange(input.red, output.red, table.first(kForwardEntries));
      return Exchange(input.blue, output.blue, table.last(kForwardEntries));
  }
}

}  // namespace zel
