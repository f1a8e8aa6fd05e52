/*
 * Supplies the colour tables of Looksets, either as profiles or as 33-point grids. The archive
 * functions try a preset's own data or the camera's first and fall back to the style's file or a
 * look computed here; the others turn model tables, gamut conversions or raw planes into the same
 * two forms. A null result means that there is no table for the request. Loaded model profiles are
 * shared through the profile manager, under its lock.
 */
#include "colour/looks/lookset_profiles.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "camera/model_set.h"
#include "camera/model_table.h"
#include "colour/looks/model_profiles.h"
#include "colour/profiles/grid_profile.h"
#include "colour/profiles/profile_files.h"
#include "colour/profiles/profile_manager.h"
#include "property/looksets.h"

namespace zel {
namespace {

constexpr double kWhite10 = 256, kWhite17 = 1023;

// A built-in table holds whole numbers of luma and colour differences. Ours are made from a look when they are needed;
// measured ones would be read here.
ColourTable BuiltinTable(int32_t points, const ColourChange& look, const YuvCoding& coding = kLooksetYuv) {
  const double white = points == 10 ? kWhite10 : kWhite17, top = points == 10 ? kGrid10Top : kWhite17;
  return ColourTable::Of(points, [&](RgbColour colour) {
    const auto [y, u, v] = coding.FromRgb(look(colour).Each([&](double value) { return value * white; }));
    return coding.ToRgb({std::round(y), std::round(u), std::round(v)}).Each([&](double level) {
      return std::round(std::clamp(level, 0.0, top)) / white;
    });
  });
}

// Cameras whose looks are tables in the engine; the others have archives.
bool HasBuiltinTables(const ZelLooksetQuery& query) {
  const uint32_t model = query.model, index = GetModelIndex(model);
  // In this group an index below 78 has tables for each style but kLooksetFine, which goes to the
  // archive.
  if (ZelIsOtherIdSystemCameraModel(model)) return index >= 78 || query.style != kLooksetFine;
  return index >= 76 && !ModelSet{81, 82, 84, 88, 89}.Has(index);
}

// The points of a camera's built-in tables; 0 where it has none.
int32_t BuiltinPointsOf(const ZelLooksetQuery& query) {
  constexpr ModelSet kForBothSpaces = {77, 83, 90, 91, 93, 95, 97, 98, 99, 101, 104};
  constexpr ModelSet kForSrgb = {64, 72, 76, 78, 79, 80, 86, 87, 92, 94, 96};
  const uint32_t index = GetModelIndex(query.model);
  if (ZelIsGen100GroupModel(query.model)) return 17;
  // Outside the 17-point group, index 78 has 10 points in sRGB and none in Adobe RGB, while index
  // 77 has 10 in both.
  return kForBothSpaces.Has(index) || (kForSrgb.Has(index) && query.colourSpace == kSrgbSpace) ? 10 : 0;
}

ZelRef<CZelProfile> BuildModelBuiltinProfile(const ZelLooksetQuery& query) {
  const OwnLook look(query.style);
  const int32_t points = BuiltinPointsOf(query);
  // Null lets the caller use the style's profile instead, also where the look would change
  // nothing.
  return points == 0 || look.ChangesNothing() ? nullptr : BuildLookProfile(BuiltinTable(points, look));
}

// The style's file; our own look where that is missing or damaged.
ZelRef<CZelProfile> StyleProfile(CZelColorProfileManager& manager, uint32_t style, uint32_t colourSpace) {
  CZelProfile* file = manager.GetPresetProfile(static_cast<int32_t>(style), PresetSpaceOf(colourSpace));
  // The manager's pointer is retained, so the caller holds a reference of its own. A file without
  // ICC bytes counts as damaged.
  if (file && !IccBytes(*file).empty()) return ZelRef<CZelProfile>::Retain(file);
  const OwnLook look(style);
  return look.ChangesNothing() ? ZelRef<CZelProfile>::Retain(manager.RequireWorkingSpace(kSrgbSpace))
                               : BuildLookProfile(look);
}

std::u16string ArchiveFolder() {
  const ZelRef<CZelPath> folder = ZelFindIccFile(u"bin");
  return folder ? std::u16string(folder->view()) : u"";
}

// The lock is free during loading, so that reading an archive does not hold up other users of the
// manager; two callers may therefore load the same profile at once. `base` is not part of the key
// because the caller derives it from the same style and colour space.
ZelRef<CZelProfile> LoadAndKeep(CZelColorProfileManager& manager, const ZelLooksetQuery& query, CZelProfile* base) {
  const uint64_t key = ZelMakeProfileKey(query.model, query.style * PresetSpaceOf(query.colourSpace));
  {
    const LockScope scope(manager.lock());
    if (const auto kept = manager.modelProfiles().FindByKey(key))
      return ZelRef<CZelProfile>::Retain(As<CZelProfile>(kept.get()));
  }
  auto profile = LoadModelProfile(query, ArchiveFolder(), base);
  const LockScope scope(manager.lock());
  manager.modelProfiles().SetForKey(key, profile);
  return profile;
}

ZelRef<CZelProfile> RawTableProfile(std::span<const int32_t> planes, CZelProfile::Kind kind) {
  ZelRef<CZelData> data = CZelData::CreateFrom(planes.data(), planes.size_bytes());
  if (!data) throw CZelException(kZelError_OutOfMemory);
  return MakeZel<CZelProfile>(std::move(data), kind);
}

// As a profile in Adobe RGB, which is the fixed space: there it applies its table and nothing else.
ZelRef<CZelProfile> NumberTableProfile(const std::optional<PresetTable10>& table) {
  return table ? MakeGridProfile(kAdobeRgbSpace, table->AsChange()) : nullptr;
}

std::optional<ColourTable> GamutTable(uint32_t matrixCode, uint32_t colourSpace) {
  constexpr uint32_t kBt709Code = 80;
  if (colourSpace != kSrgbSpace && colourSpace != kAdobeRgbSpace) return {};
  const ColourChange conversion = FromSrgbInto(colourSpace);
  // No conversion means no table, and the builders on top of this answer null.
  if (!conversion) return {};
  return BuiltinTable(17, conversion, matrixCode == kBt709Code ? kBt709Yuv : kBt2020Yuv);
}

}  // namespace

ZelRef<CZelProfile> BuildLookProfile(const ColourChange& look) { return MakeGridProfile(kSrgbSpace, look); }

ZelRef<CZelProfile> BuildLookGrid(uint32_t colourSpace, const ColourChange& look) {
  const ColourChange conversion = FromSrgbInto(PresetSpaceOf(colourSpace));
  // The look works in sRGB, so it comes first and the conversion to the target space second;
  // swapped, the look would receive colours of the wrong space.
  return conversion ? MakeGrid33([&](RgbColour colour) { return conversion(look(colour)); }) : nullptr;
}

ZelRef<CZelProfile> BuildLooksetProfileFromArchive(const ZelLooksetQuery& query) {
  auto* manager = CZelColorProfileManager::GetExisting();
  if (!manager) return nullptr;
  if (query.IsOfUser()) {
    if (auto own = LoadModelProfile(query, ArchiveFolder(), nullptr)) return own;
    // Without an archive of its own, a user's preset is built like the built-in Lookset it rests
    // on, or like Standard. The new query names that Lookset as both style and variant.
    const uint32_t base = IsBuiltInLookset(query.variant) ? query.variant : kLooksetStandard;
    return BuildLooksetProfileFromArchive({query.model, query.colourSpace, base, base});
  }
  // Fetched before the camera's data, since it serves twice: as the base for the archive and as
  // the result when the camera has nothing.
  const ZelRef<CZelProfile> style = StyleProfile(*manager, query.style, query.colourSpace);
  auto own = HasBuiltinTables(query) ? BuildModelBuiltinProfile(query) : LoadAndKeep(*manager, query, style.get());
  return own ? own : style;
}

ZelRef<CZelProfile> BuildLooksetGridFromArchive(const ZelLooksetQuery& query) {
  if (query.IsOfUser())
    if (const auto formula = ReadPresetArchive(query, ArchiveFolder())) return MakeGrid33(*formula);
  // For a user's preset this is reached only when its archive gave no formula; then the look of
  // its variant stands in.
  const OwnLook look(query.IsOfUser() ? query.variant : query.style);
  // A look without effect is passed on directly, which spares it the rounding of a 17-point table.
  return BuildLookGrid(query.colourSpace, look.ChangesNothing() ? ColourChange(look) : BuiltinTable(17, look));
}

ZelRef<CZelProfile> BuildLooksetProfileFromModelTables(const ModelTableRequest& request) {
  constexpr ModelSet kWithRawTables = {64, 72, 76, 78, 79, 80, 86, 87, 90, 92}, kLegacy = {23, 26, 28, 33, 34, 40};
  const uint32_t index = GetModelIndex(request.model);
  const auto table = kLegacy.Has(index) ? BuildLegacyModelPresetTable(request) : ComputeModelPresetTable(request);
  // These cameras receive the whole-number planes as they are; for the rest the table is wrapped
  // as a colour change. An empty table ends as null either way.
  if (table && kWithRawTables.Has(index)) return RawTableProfile(table->planes, CZelProfile::Kind::Grid10);
  return NumberTableProfile(table);
}

ZelRef<CZelProfile> BuildLooksetGridFromModelTables(const ModelTableRequest& request) {
  const auto table = ComputeModelPresetTable(request);
  return table ? MakeGrid33(table->AsChange()) : nullptr;
}

ZelRef<CZelProfile> WrapProfileData(const HalfStepCurve& curve) {
  return NumberTableProfile(BuildToneChromaTable(curve));
}

ZelRef<CZelProfile> BuildLooksetProfileFromBuiltinTable(uint32_t matrixCode, uint32_t colourSpace) {
  const auto table = GamutTable(matrixCode, colourSpace);
  if (!table) return nullptr;
  std::vector<int32_t> planes;
  // Writes all red values, then all green, then all blue, 4913 each. A level of 1.0 becomes 1023 *
  // 64 = 65472.
  for (const auto channel : {&RgbColour::red, &RgbColour::green, &RgbColour::blue})
    for (const RgbColour& node : table->nodes()) planes.push_back(RoundToInt(node.*channel * kWhite17) * 64);
  return RawTableProfile(planes, CZelProfile::Kind::Grid17);
}

ZelRef<CZelProfile> BuildLooksetGridFromBuiltinTable(uint32_t matrixCode, uint32_t colourSpace) {
  const auto table = GamutTable(matrixCode, colourSpace);
  return table ? MakeGrid33(*table) : nullptr;
}

ZelRef<CZelProfile> SelectBuiltinProfileTable(uint32_t colourSpace, int32_t variant) {
  // Variant 20 counts only in sRGB, the other three in any space. All of them get the look of
  // Standard.
  const bool known = variant == 66 || variant == 68 || variant == 79 || (variant == 20 && colourSpace == kSrgbSpace);
  return known ? MakeGridProfile(PresetSpaceOf(colourSpace), OwnLook(kLooksetStandard)) : nullptr;
}

ZelRef<CZelProfile> BuildColorGrid17(ByteView planes) {
  constexpr size_t kNodes = 17 * 17 * 17;
  // The size is checked before any read, so a block that is too short yields null.
  if (!planes.Holds(0, kZelGrid17Bytes)) return nullptr;
  const auto value = [&](size_t i) { return planes.Get<uint32_t>(i * sizeof(uint32_t)) / 65535.0; };
  std::vector<RgbColour> nodes(kNodes);
  // The planes follow one another: node 0 takes its red from word 0, green from word 4913 and blue
  // from word 9826, and 65535 stands for 1.0.
  for (size_t i = 0; i < kNodes; ++i) nodes[i] = {value(i), value(kNodes + i), value(2 * kNodes + i)};
  return MakeGrid33(ColourTable(17, std::move(nodes)));
}

}  // namespace zel
