/*
 * Finds file numbers by a key that joins the lens id with its extender.
 * LookupRestorationLensFileId asks the store first and then RemapRestorationLensKey, which
 * searches the built-in table and, with diagnostics on, the list. ReadRestorationLensList searches
 * the list alone. Each search of the list loads and parses it anew, so nothing is kept between
 * calls here.
 */
#include "lens/restoration/file_ids.h"

#include <algorithm>

#include "core/plain_text.h"
#include "core/resource_files.h"
#include "lens/debug_config.h"
#include "lens/extenders.h"
#include "lens/lens_records.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"

namespace zel {
namespace {

// One lens can have up to three rows here: 164 alone is file 2107, 10164 is file 2308 and 20164 is
// file 2509.
constexpr ZelLensListEntry kBuiltIn[] = {
    {1, 1074},     {2, 1071},     {3, 2127},     {10, 1114},    {11, 1073},    {13, 1170},    {29, 1075},
    {32, 1072},    {39, 4132},    {41, 3162},    {42, 4040},    {43, 3165},    {44, 4168},    {45, 5078},
    {46, 3163},    {48, 5079},    {49, 5082},    {50, 5027},    {51, 5026},    {52, 5080},    {53, 5081},
    {54, 5083},    {80, 7176},    {81, 7177},    {82, 7178},    {94, 7174},    {95, 7175},    {124, 1113},
    {137, 1041},   {142, 2155},   {143, 2124},   {145, 4134},   {149, 2106},   {150, 1042},   {154, 1043},
    {155, 1076},   {156, 3130},   {160, 3128},   {161, 3044},   {164, 2107},   {165, 4085},   {168, 1045},
    {169, 3120},   {170, 2100},   {173, 2103},   {174, 2090},   {176, 3129},   {177, 4093},   {178, 4084},
    {179, 1046},   {180, 1010},   {183, 4007},   {184, 2121},   {185, 2158},   {186, 4019},   {190, 2070},
    {191, 2110},   {196, 4145},   {198, 1017},   {200, 4133},   {209, 4167},   {210, 3161},   {211, 4039},
    {212, 3164},   {213, 4169},   {214, 5077},   {215, 4166},   {224, 4018},   {228, 3131},   {229, 3015},
    {230, 3016},   {231, 3008},   {232, 4089},   {233, 4006},   {234, 5025},   {235, 5029},   {236, 5096},
    {237, 3005},   {238, 4088},   {239, 1014},   {240, 5020},   {241, 1013},   {242, 4009},   {246, 3004},
    {247, 1012},   {248, 2097},   {249, 2135},   {250, 1011},   {251, 4003},   {254, 2036},   {488, 5028},
    {489, 4002},   {490, 3171},   {491, 2021},   {492, 2022},   {493, 2023},   {494, 2024},   {495, 3001},
    {496, 4047},   {499, 4047},   {502, 1037},   {503, 1038},   {504, 3034},   {505, 1035},   {506, 2115},
    {507, 3138},   {508, 3140},   {747, 4146},   {750, 1144},   {751, 3152},   {752, 3172},   {753, 1181},
    {754, 4182},   {757, 2186},   {4142, 5030},  {4143, 6031},  {4144, 1033},  {4145, 6032},  {4146, 5069},
    {4147, 6068},  {4148, 5118},  {4149, 6119},  {4150, 5139},  {4152, 3141},  {4153, 6151},  {4154, 5143},
    {4155, 6154},  {4156, 1149},  {4157, 6173},  {4158, 5179},  {4159, 6185},  {4160, 5180},  {10142, 2356},
    {10143, 2325}, {10164, 2308}, {10166, 4286}, {10170, 2301}, {10173, 2304}, {10174, 2291}, {10177, 4294},
    {10181, 4250}, {10184, 2322}, {10185, 2359}, {10187, 4256}, {10191, 2311}, {10225, 4254}, {10243, 4252},
    {10248, 2298}, {10249, 2336}, {10252, 4248}, {10491, 2258}, {10492, 2260}, {10493, 2262}, {10494, 2264},
    {10497, 4266}, {10500, 4266}, {10506, 2316}, {10748, 4347}, {10755, 4383}, {10757, 2387}, {20142, 2557},
    {20143, 2526}, {20164, 2509}, {20167, 4487}, {20170, 2502}, {20173, 2505}, {20174, 2492}, {20177, 4495},
    {20182, 4451}, {20184, 2523}, {20185, 2560}, {20188, 4457}, {20191, 2512}, {20226, 4455}, {20244, 4453},
    {20248, 2499}, {20249, 2537}, {20253, 4449}, {20491, 2459}, {20492, 2461}, {20493, 2463}, {20494, 2465},
    {20498, 4467}, {20501, 4467}, {20506, 2517}, {20749, 4548}, {20756, 4584}, {20757, 2588}, {36910, 4150},
    {36912, 5153}};
// Stops the build when a row is put in the wrong place. Equal keys would pass, and the last of
// them would count.
static_assert(std::ranges::is_sorted(kBuiltIn, {}, &ZelLensListEntry::key));

constexpr uint32_t kKeysPerExtender = 10000;

// The four labels must follow each other in this order. "L3:LensID_174:FileID_77:Ext_0" gives key
// 174 and file 77. The extender field must be there but does not change the key, so LensID has to
// hold the whole key, such as 10174.
std::optional<ZelLensListEntry> ParseLine(std::string_view line) {
  TextScanner text(line);
  const auto field = [&text](std::string_view label) { return text.Take(label) ? text.Integer() : std::nullopt; };
  // Declarators are evaluated from left to right, which moves the scanner through the line;
  // another order would find no label.
  const auto number = field("L"), lens = field(":LensID_"), file = field(":FileID_"), extender = field(":Ext_");
  if (!number || !lens || !file || !extender) return std::nullopt;
  auto key = static_cast<uint32_t>(*lens);
  // For this one id a second id goes above the lower 16 bits: a second id of 2 adds 131072.
  // Without that field the key stays the plain id.
  if (key == kLensWithSecondId) key += static_cast<uint32_t>(field(":LensIDEx_").value_or(0)) << 16;
  return ZelLensListEntry{key, static_cast<uint32_t>(*file)};
}

// A path in the diagnostic settings replaces the resource file. A file that cannot be read gives
// an empty list, so that searches simply find nothing.
std::vector<ZelLensListEntry> LoadLensList() {
  const auto settings = LoadLensDebugConfig();
  const auto file =
      ReadWholeFile(settings && !settings->lensListPath.empty() ? Widen(settings->lensListPath)
                                                                : ResourceFile(u"prs", u"prsLensList.txt"));
  return file ? ParseLensList(TextOf(*file)) : std::vector<ZelLensListEntry>();
}

std::optional<uint32_t> RemapRestorationLensKey(uint32_t lensId, uint32_t factor) {
  // Versions of one lens share their data.
  const uint32_t lens = lensId == 151 || lensId == 162 ? 170 : lensId == 172 ? 164 : lensId;
  // Factor 14 adds 10000, 20 adds 20000 and others nothing. Lens 151 with factor 14 becomes 170 +
  // 10000 = 10170, which is file 2301.
  const uint32_t key = lens + kKeysPerExtender * (factor == 14 ? 1 : factor == 20 ? 2 : 0);
  std::optional<uint32_t> fileId;
  // Goes on after a match, so the last entry with the key wins. Since the list comes after the
  // built-in table, it can replace numbers of that table as well as add new ones.
  const auto takeLast = [&](const auto& entries) {
    for (const ZelLensListEntry& entry : entries)
      if (entry.key == key) fileId = entry.fileId;
  };
  takeLast(kBuiltIn);
  if (ZelIsLensDebuggingOn()) takeLast(LoadLensList());
  return fileId;
}

}  // namespace

// Keeps the order of the lines, on which the choice between equal keys depends.
std::vector<ZelLensListEntry> ParseLensList(std::string_view text) {
  std::vector<ZelLensListEntry> entries;
  for (const std::string_view line : SplitLines(text))
    if (const auto entry = ParseLine(line)) entries.push_back(*entry);
  return entries;
}

// Here the first line with the key wins, and ids of lens versions are not merged: 151 is sought as
// 151. Lens 174 with kind 2 is sought as 20174; a kind above 2 counts as no extender.
uint32_t ReadRestorationLensList(uint32_t lensId, uint32_t extenderKind) {
  const uint32_t key = lensId + (extenderKind <= 2 ? extenderKind * kKeysPerExtender : 0);
  for (const ZelLensListEntry& entry : LoadLensList())
    if (entry.key == key) return entry.fileId;
  return 0;
}

std::optional<uint32_t> LookupRestorationLensFileId(uint32_t lensId, uint32_t focalLength, uint32_t shortest,
                                                    uint32_t longest) {
  // On a converter a lens of one focal length reports another than its own.
  if (shortest == 0 || longest == 0 || shortest == longest) shortest = longest = focalLength;
  // A zoom is asked for with its whole range, a lens of one focal length with that of the shot at
  // both ends: 0 and 0 at 420 mm become 420 and 420.
  if (uint32_t fileId = 0; ZelLensResourceGetLensFileId(lensId, shortest, longest, &fileId) == kZelError_None)
    return fileId;
  // Reached only when the store gives no number. The extender is then worked out from lens id and
  // focal length, as the key needs it.
  return RemapRestorationLensKey(lensId, DetectExtenderFromLensTable(lensId, focalLength));
}

}  // namespace zel
