/*
 * Picks one of a few gain tables for a camera, preset and sensitivity, and writes it out as 1024
 * entries. SelectRawParamTable gathers what matters into a Case, then lets the rules for compact
 * or system cameras name a table by number. Numbers that the bank lacks give way to the usual
 * table for the same job, so a choice may be finer than its result. Small RAW data may have the
 * table stretched afterwards. The functions on sensitivity at the end sort ISO values into steps
 * and keep no state.
 */
#include "colour/looks/raw_parameter_tables.h"

#include <algorithm>
#include <iterator>

#include "camera/model_groups.h"
#include "camera/model_set.h"
#include "camera/model_table.h"
#include "property/looksets.h"

namespace zel {
namespace {

// ---- the bank ----
constexpr int kKnots[] = {0, 64, 128, 256, 384, 512, 640, 768, 896, 1023};
// Ten gains at the places of kKnots; CopyTable fills in the rest.
struct BankTable {
  int number;
  int step;  // values are multiples of it
  int entries[10];
};
// Numbers are keys, not positions. Every number that UsualTable or the replacements can give must
// stand here, because the second lookup is not checked.
constexpr BankTable kBank[] = {
    {0, 8, {1016, 1016, 1016, 1016, 1016, 984, 728, 408, 24, 0}},
    {3, 8, {1016, 1016, 1016, 992, 944, 896, 848, 800, 752, 704}},
    {5, 8, {1016, 1016, 1016, 912, 784, 648, 560, 496, 432, 368}},
    {9, 8, {1016, 912, 792, 608, 496, 416, 368, 320, 272, 224}},
    {13, 8, {1016, 1016, 1016, 1016, 920, 696, 472, 0, 0, 0}},
    {17, 8, {1016, 1016, 1016, 1016, 1016, 1016, 1016, 1016, 1016, 1016}},
    {18, 8, {1024, 1024, 1024, 1024, 1024, 1024, 1024, 1024, 1024, 1024}},
    {19, 8, {1016, 1016, 952, 760, 576, 464, 384, 320, 256, 192}},
    {125, 1, {1016, 900, 836, 708, 518, 326, 134, 0, 0, 0}},
};

const BankTable* FindTable(int number) {
  const auto* found = std::find_if(std::begin(kBank), std::end(kBank), [=](auto& t) { return t.number == number; });
  return found == std::end(kBank) ? nullptr : found;
}

void CopyTable(const BankTable& bank, uint16_t table[1024]) {
  // Neighbouring stretches share a knot, which is written twice with the same value. The last knot
  // is 1023, so all 1024 entries get filled.
  for (size_t k = 1; k < std::size(kKnots); ++k) {
    const int from = kKnots[k - 1], to = kKnots[k], a = bank.entries[k - 1], b = bank.entries[k];
    // Rounds down to a multiple of step: entry 192 of table 3 lies halfway between 1016 and 992,
    // and 1004 becomes 1000.
    for (int i = from; i <= to; ++i)
      table[i] = static_cast<uint16_t>((a * (to - i) + b * (i - from)) / (to - from) / bank.step * bank.step);
  }
}

// ---- which table of the bank ----
constexpr ModelSet kEarlySystem{14, 15, 16, 17, 18, 19, 20, 21, 22};

struct Case {
  uint32_t index;
  uint32_t lookset;  // by ZelLooksetIdToIndex
  bool neutral;      // presets without a look of their own
  bool range;        // shot with extended highlight range
  int32_t iso;
  uint32_t colourSpace;
};

// For neutral presets and others, with extended highlight range and without.
struct Choice {
  // The order of the four numbers matters in the lists below. For index 94 in kCompactGreenRed,
  // neutral presets get 27 with the range and 118 without, others 119 and 34.
  ModelSet models;
  int neutralRange, otherRange, neutral, other;

  int For(const Case& c) const {
    return c.range ? (c.neutral ? neutralRange : otherRange) : c.neutral ? neutral : other;
  }
};
// The first entry that holds the index wins; null sends the caller on to its default.
template <size_t n>
const Choice* Find(const Choice (&choices)[n], uint32_t index) {
  const auto* found = std::find_if(choices, choices + n, [=](const Choice& c) { return c.models.Has(index); });
  return found == choices + n ? nullptr : found;
}

// Without the range, neutral presets get 7 at ISO 50 and 8 elsewhere, others 5 and 6. The bank has
// only 5 and 9 of all these, so the rest end at the usual table.
int DefaultGreenRed(const Case& c) {
  if (c.range) return c.neutral ? 10 : 9;
  return (c.neutral ? 7 : 5) + (c.iso == 50 ? 0 : 1);
}
int DefaultGreenBlue(const Case& c) {
  return c.lookset == 1 || (c.lookset == 3 && c.colourSpace != 1 && c.range) ? 4 : 3;
}

constexpr Choice kCompactGreenRed[] = {
    {{76, 79}, 172, 170, 171, 170}, {{87}, 189, 170, 188, 170}, {{94, 96}, 27, 119, 118, 34}};
constexpr Choice kCompactGreenBlue[] = {
    {{76, 79}, 178, 177, 178, 177}, {{87}, 193, 177, 193, 177}, {{94, 96}, 117, 36, 117, 36}};
constexpr ModelSet kCompactLuminance14{31, 32, 35, 36, 37, 43, 44, 48, 55, 56, 59, 61, 62, 70, 71};

int CompactLuminance(const Case& c) {
  const int bright = c.iso < 1600 ? 173 : 176;
  // 0 stands for "not above 1599" and lets the callers below go on to their other number.
  const int recent = IsIsoAbove1599(c.iso) ? 114 : 0;
  switch (c.index) {
    case 47:
    case 49:
      return 15;
    case 65:
      return 0;
    case 76:
    case 79:
      return !c.neutral ? bright : c.range ? 175 : 174;
    case 87:
      // With a neutral preset and no range, this index alone also looks at where the ISO lies
      // within its stop.
      return !c.neutral ? bright : c.range ? 192 : IsUpperHalfStopIso(c.iso) ? 191 : 190;
    case 92:
      return c.lookset == 0 ? 112 : c.neutral ? 115 : recent ? recent : 113;
    case 94:
    case 96:
      return c.neutral ? (c.range ? 122 : 115) : recent ? recent : 121;
    default:
      return kCompactLuminance14.Has(c.index) ? 14 : 13;
  }
}

// Single cameras are tested before the lists, and the lists before the number for all others.
// Index 65 follows the defaults of system cameras for both green tables.
int ChooseCompact(ZelRawParamKind kind, const Case& c) {
  switch (kind) {
    case kZelRawParam_GreenRed:
      if (c.index == 65) return DefaultGreenRed(c);
      if (c.index == 92) return c.lookset == 0 ? 110 : c.neutral ? 27 : 34;
      if (const Choice* choice = Find(kCompactGreenRed, c.index)) return choice->For(c);
      return 11;
    case kZelRawParam_GreenBlue:
      if (c.index == 65) return DefaultGreenBlue(c);
      if (c.index == 92) return c.lookset == 0 ? 116 : c.neutral ? 117 : 36;
      if (const Choice* choice = Find(kCompactGreenBlue, c.index)) return choice->For(c);
      return 16;
    case kZelRawParam_Luminance:
      return CompactLuminance(c);
    case kZelRawParam_GreenRedNegative:
      if (c.index == 92) return c.lookset == 0 ? 111 : 17;
      if (c.index == 94 || c.index == 96) return c.neutral ? 120 : 17;
      return c.index == 65 || c.index == 76 || c.index == 79 || c.index == 87 ? 17 : 12;
  }
  return 17;
}

constexpr Choice kSystemGreenRed[] = {
    {{33, 34, 38, 39, 40, 45, 46, 52, 53, 54, 57, 58, 60, 63, 66, 67, 74, 88, 89}, 27, 34, 29, 34}};
constexpr Choice kSystemGreenBlue[] = {{{26, 29, 30, 33, 34, 38, 39, 40, 41, 42, 45, 46, 50, 51, 52, 53, 54,  57, 58,
                                         60, 63, 66, 67, 73, 74, 81, 82, 84, 88, 89, 90, 95, 97, 98, 99, 101, 104},
                                        4,
                                        36,
                                        4,
                                        36},
                                       {{77, 91}, 4, 85, 4, 85},
                                       {{78, 80, 86}, 187, 186, 187, 186},
                                       {{83}, 4, 106, 4, 106},
                                       {{93}, 117, 123, 117, 123},
                                       {{103}, 141, 36, 141, 36}};

int ChooseSystem(ZelRawParamKind kind, const Case& c) {
  // These cameras skip all the rules below. With the range they ask for 20, which the bank lacks,
  // so UsualTable turns it into 9.
  if (kEarlySystem.Has(c.index))
    return kind == kZelRawParam_GreenRed ? (c.range ? 20 : 19) : kind == kZelRawParam_Luminance ? 0 : 17;
  switch (kind) {
    case kZelRawParam_GreenRed:
      if (const Choice* choice = Find(kSystemGreenRed, c.index)) return choice->For(c);
      return DefaultGreenRed(c);
    case kZelRawParam_GreenBlue:
      if (const Choice* choice = Find(kSystemGreenBlue, c.index)) return choice->For(c);
      return DefaultGreenBlue(c);
    case kZelRawParam_Luminance:
      return 0;
    case kZelRawParam_GreenRedNegative:
      // Only the extended range can lead to anything but 17 here. The other numbers are not in the
      // bank, so they end at 17 as well.
      if (!c.range) return 17;
      if (c.index == 26) return c.lookset <= 2 || c.lookset == 5 ? 1 : c.neutral ? 2 : 17;
      if (ModelSet{75, 100, 102}.Has(c.index)) return c.neutral ? 74 : 17;
      return (c.index == 77 || c.index == 91) && c.lookset == 6 ? 74 : 17;
  }
  return 17;
}

// Tables that the bank lacks are replaced by the usual one for their job.
int UsualTable(ZelRawParamKind kind, const Case& c, bool compact) {
  switch (kind) {
    case kZelRawParam_GreenRed:
      // The range is tested first, so early system cameras get 19 only without it.
      return c.range ? 9 : kEarlySystem.Has(c.index) ? 19 : 5;
    case kZelRawParam_GreenBlue:
      return 3;
    case kZelRawParam_Luminance:
      return compact ? 13 : 0;
    default:
      return 17;
  }
}

// Data of reduced size hold less colour noise, so their colours may last longer.
void Stretch(ZelRawParamKind kind, int32_t iso, uint16_t table[1024]) {
  // Entries up to the knee stay. Above it each entry is read from a lower place, by a factor that
  // runs from 1 at the knee towards the given one at 1024, so the gains fall later.
  if (kind != kZelRawParam_GreenRed && kind != kZelRawParam_Luminance) return;
  const int knee = kind == kZelRawParam_GreenRed ? 66 : 445;
  const double factor = kind == kZelRawParam_GreenRed ? 0.8 : 0.85;
  uint16_t chosen[1024];
  // Places lie below i, where the table has already been rewritten, so the reading needs a copy.
  std::copy_n(table, 1024, chosen);
  for (int i = knee + 1; i < 1024; ++i) {
    // For kZelRawParam_GreenRed, i = 545 is halfway: the factor is 0.9 and 490.5 becomes entry
    // 490.
    const double place = ((i - knee) * (factor - 1) / (1024 - knee) + 1) * i;
    table[i] = chosen[std::clamp(static_cast<int>(place), 0, 1023)];
  }
  // At this one sensitivity the darkest levels get a ramp from 256 at level 0 to 981 at 21; it
  // would reach 1016 at 22.
  if (kind == kZelRawParam_Luminance && iso == 102400)
    for (int i = 0; i < 22; ++i) table[i] = static_cast<uint16_t>(std::min(i * 34.54545454545455 + 256, 1016.0));
}

}  // namespace

uint32_t SelectRawParamTable(ZelRawParamKind kind, const ZelRawParamQuery& q, uint16_t table[1024]) {
  const uint32_t index = GetModelIndex(q.modelId), lookset = ZelLooksetIdToIndex(q.looksetId);
  // asSystemCamera overrides the model, which changes the rules, the usual tables and whether
  // Stretch applies.
  const bool compact = !q.asSystemCamera && !ZelIsSystemCameraModel(q.modelId);
  const Case c{index, lookset, lookset == 3 || lookset == 4, q.highlightRange, q.iso, q.colourSpace};
  // This does not depend on the table: limited mode keeps 95 for these cameras unless hdr is set
  // too.
  const uint32_t percent = !q.hdr && (kEarlySystem.Has(index) || index == 26) ? 95 : 100;

  int number = 17, usual = 17;
  // Limited mode goes before hdr when both are set. Both arrays follow the values of
  // ZelRawParamKind, and a kind beyond them keeps 17.
  if (q.limitedMode) {
    const bool first = q.limitedColourSpace == 1;
    const int tables[] = {125, first ? 85 : 128, first ? 126 : 127, 17}, replacements[] = {125, 3, 0, 17};
    if (kind < std::size(tables)) number = tables[kind], usual = replacements[kind];
  } else if (q.hdr) {
    // Table 18 is 1024 throughout, a gain of exactly one, so colour is left whole.
    number = 18;
  } else {
    number = compact ? ChooseCompact(kind, c) : ChooseSystem(kind, c);
    usual = UsualTable(kind, c, compact);
  }
  const BankTable* bank = FindTable(number);
  CopyTable(bank ? *bank : *FindTable(usual), table);
  // Runs after CopyTable because it reworks the finished entries. Tables for limited mode and hdr
  // are left as the bank gives them.
  if (!q.limitedMode && !q.hdr && !compact && index >= 51 && q.smallRaw) Stretch(kind, q.iso, table);
  return percent;
}

uint32_t ZelLooksetIdToIndex(uint32_t looksetId) {
  switch (looksetId) {
    case kLooksetStandard:
    case kLooksetPortrait:
    case kLooksetLandscape:
    case kLooksetNeutral:
    case kLooksetExact:
    case kLooksetMonochrome:
      // The places are distances from kLooksetStandard. The rules above compare with them as
      // numbers, so 3, 4 and 6 must keep their meaning.
      return looksetId - kLooksetStandard;
    case kLooksetFine:
      return 6;
    case kLooksetUser1:
    case kLooksetUser2:
    case kLooksetUser3:
      return 7;
    case 255:
      return 8;
    case kLookset135:
      return 9;
    default:
      return 32768;
  }
}

bool IsUpperHalfStopIso(int32_t iso) {
  // Both ends count: 1599 lies in a range, 1600 does not, and nothing from 6400 on does.
  constexpr int32_t ranges[][2] = {{142, 199}, {285, 399}, {570, 799}, {1140, 1599}, {2279, 3199}, {4558, 6399}};
  return std::any_of(std::begin(ranges), std::end(ranges), [=](auto& r) { return iso >= r[0] && iso <= r[1]; });
}

bool IsIsoAbove1599(int32_t iso) { return iso > 1599; }

uint32_t GetIsoStepClassShort(int32_t iso) {
  constexpr struct {
    int32_t below;
    uint32_t step;
  } steps[] = {{100, 0},  {160, 2},  {200, 3},  {320, 1},  {400, 3},  {640, 1}, {800, 3},
               {1250, 1}, {1600, 3}, {2500, 4}, {3200, 5}, {5000, 4}, {6400, 5}};
  // The first limit above the ISO decides, so the limits must rise: 250 is below 320 and gives 1,
  // and 2500 passes its own limit and gives 5.
  for (const auto& [below, step] : steps)
    if (iso < below) return step;
  return 4;
}

uint32_t GetIsoStepClass(int32_t iso) {
  // Carries the 5 on to two higher stretches; 12800 lies between them and gets 4.
  const bool upper = (iso >= 10000 && iso < 12800) || (iso >= 20000 && iso < 25600);
  return upper ? 5 : GetIsoStepClassShort(iso);
}

}  // namespace zel
