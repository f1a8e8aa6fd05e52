/*
 * Reads a text of lens parameters into a table of fixed layout and looks up the values for one
 * lens in it. ReadCvxLensParams runs the Parser over the text and hands the table out as bytes;
 * FindCvxLensParams takes such bytes back, picks a set by its lens id and copies the known names
 * into a ZelCvxLensParams. The two share no state except those bytes, so both insist on their
 * exact size, and the lookup limits the counts it finds there.
 */
#include "lens/cvx_lens_params.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "base/numbers.h"
#include "core/plain_text.h"
#include "property/process_wide.h"

namespace zel {
namespace {

// Hosts see the table as kZelPropertyLensParameterTable.
struct Parameter {
  char name[16];
  double value;

  std::string_view Name() const { return {name, strnlen(name, sizeof name)}; }
};
struct ParameterSet {
  Parameter slots[16];
  uint32_t count, reserved;

  // The count arrives with the bytes given to FindCvxLensParams, so it is held to the 16 slots.
  std::span<const Parameter> Filled() const { return {slots, std::min<size_t>(count, std::size(slots))}; }
};
struct ZelCvxLensParamTable {
  double version;
  ParameterSet sets[512];
  uint32_t count, reserved;
};
// The table travels as bytes, so its layout is fixed: 16 slots of 24 bytes and two counters of 4
// make 392, and 8 + 512 x 392 + 8 makes 200720 for the whole.
static_assert(sizeof(ParameterSet) == 392 && sizeof(ZelCvxLensParamTable) == kZelLensParameterTableSize);

// The text looks like JSON, but only the characters that are awaited count; whatever lies before them is passed over.
// Every function answers false for a fault.
class Parser {
 public:
  Parser(std::string_view text, ZelCvxLensParamTable& table) : text_(text.substr(0, text.find('\0'))), table_(table) {}

  bool ReadDocument() {
    if (!text_.SkipTo("{")) return false;
    do {
      const auto name = ReadQuotedName();
      if (!name || (*name == "version" && !ReadCvxNumber(table_.version)) ||
          (*name == "params" && !(ReadCvxLensParamArray() && text_.SkipTo("]"))))
        return false;
    } while (text_.SkipTo(",}") == ',');
    return text_.Take("}");
  }

 private:
  // Also steps over the colon behind it.
  std::optional<std::string_view> ReadQuotedName() {
    constexpr size_t kLongest = 1023;
    if (!text_.SkipTo("\"")) return std::nullopt;
    while (text_.Take("\"")) continue;
    // The name is a view into the text, not a copy: what was left at its start, less what is left
    // at the closing quote.
    const std::string_view from = text_.rest();
    if (!text_.SkipTo("\"")) return std::nullopt;
    const std::string_view name = from.substr(0, from.size() - text_.rest().size());
    if (name.size() > kLongest || !text_.SkipTo(":")) return std::nullopt;
    text_.Take(":");
    return name;
  }

  bool ReadCvxNumber(double& value) {
    const auto number = text_.Number();
    if (number) value = *number;
    return number.has_value();
  }

  bool ReadCvxLensParamArray() {
    if (!text_.SkipTo("[")) return false;
    table_.count = 0;
    do {
      // A closing brace met first means that no further set follows. That is a fault, also for an
      // empty list or after a trailing comma.
      if (text_.SkipTo("{}") != '{' || !ReadCvxLensParamObject(table_.sets[table_.count])) return false;
      ++table_.count;
      // Reading a set stops after ten pairs; any others are passed over here.
      if (!text_.SkipTo("}") || !text_.SkipTo(",]")) return false;
    } while (text_.Take(",") && table_.count < std::size(table_.sets));
    return true;
  }

  bool ReadCvxLensParamObject(ParameterSet& set) {
    constexpr uint32_t kMostPairs = 10;
    // Zeroing also ends the names: copy writes no terminator, but with at most 15 characters a
    // zero remains behind them.
    set = {};
    do {
      Parameter& slot = set.slots[set.count];
      const auto name = ReadQuotedName();
      if (!name || name->size() >= sizeof slot.name || !ReadCvxNumber(slot.value)) return false;
      name->copy(slot.name, name->size());
      if (++set.count == kMostPairs) return true;
    } while (text_.SkipTo(",}") == ',');
    return text_.rest().starts_with('}');
  }

  TextScanner text_;
  ZelCvxLensParamTable& table_;
};

bool NamesLens(const ParameterSet& set, uint32_t lensId) {
  return std::ranges::any_of(set.Filled(), [lensId](const Parameter& slot) {
    // Compared in 64 bits, so that a negative or very large number does not wrap into the id of a
    // lens.
    return slot.Name() == "Key_LensId" && ToInt<int64_t>(slot.value) == lensId;
  });
}

void TakeParameter(const Parameter& slot, ZelCvxLensParams& params) {
  using P = ZelCvxLensParams;
  // A name that is not listed changes nothing, and of a repeated one the last value stays. The
  // longest names here have 15 characters, the most that a slot holds together with its
  // terminator.
  constexpr std::pair<std::string_view, double P::*> kNames[] = {{"Cvx_Gwmax", &P::Gwmax},
                                                                 {"Cvx_Gwmin", &P::Gwmin},
                                                                 {"Cvx_lowMTF1", &P::lowMTF1},
                                                                 {"Cvx_lowfreq_TH", &P::lowFrequencyThreshold},
                                                                 {"Cvx_Aratio_para", &P::aRatio},
                                                                 {"Cvx_low_n", &P::lowN},
                                                                 {"Cvx_gain_THR", &P::gainThreshold},
                                                                 {"Cvx_AmpM_shift", &P::ampMShift},
                                                                 {"Vignetting_Gain", &P::vignettingGain}};
  if (slot.Name() == "Cvx_LensId") params.restorationLensId = ToInt<uint32_t>(slot.value);
  for (const auto& [name, member] : kNames)
    if (slot.Name() == name) params.*member = slot.value;
}

}  // namespace

ZelError ReadCvxLensParams(std::string_view text, std::span<uint8_t> table) {
  if (table.size() != sizeof(ZelCvxLensParamTable)) return kZelError_SizeMismatch;
  const auto read = std::make_unique<ZelCvxLensParamTable>();
  const bool whole = Parser(text, *read).ReadDocument();
  // Copied even after a fault: the caller then gets the error along with what was read up to
  // there.
  std::memcpy(table.data(), read.get(), sizeof *read);
  return whole ? kZelError_None : kZelError_ReadPastEnd;
}

ZelCvxLensParams FindCvxLensParams(std::span<const uint8_t> bytes, uint32_t lensId) {
  ZelCvxLensParams params{.lensId = lensId, .restorationLensId = lensId};
  // With a wrong size, lens id 0 or no sets, the caller gets the defaults with both ids set to
  // `lensId`.
  if (bytes.size() != sizeof(ZelCvxLensParamTable) || lensId == 0) return params;
  const auto table = std::make_unique<ZelCvxLensParamTable>();
  // Copied first, as the caller's bytes need not be aligned for doubles.
  std::memcpy(table.get(), bytes.data(), bytes.size());
  const std::span<const ParameterSet> sets(table->sets, std::min<size_t>(table->count, std::size(table->sets)));
  if (sets.empty()) return params;
  // The last set stands for all lenses that none names.
  const auto named = std::ranges::find_if(sets, [lensId](const ParameterSet& set) { return NamesLens(set, lensId); });
  // If several sets name the lens, the first one counts. back() is valid because an empty table
  // has already returned.
  for (const Parameter& slot : (named != sets.end() ? *named : sets.back()).Filled()) TakeParameter(slot, params);
  return params;
}

}  // namespace zel
