/*
 * Works out under which name the table for a Lookset is found, from the camera's index, the colour
 * space and the style. BuildPresetTableFileName first settles the index, since the group, and with
 * it all the rules of Namer, follows from it. Built-in styles and users' presets then take
 * separate paths with their own short names. Both end in a name within the archive, formed from
 * the camera's code, or in that of a general profile.
 */
#include "colour/looks/preset_file_names.h"

#include <algorithm>

#include "camera/model_set.h"
#include "camera/model_table.h"
#include "property/looksets.h"

using namespace zel;

namespace {

// By model index; 0: the camera has no archive.
// clang-format off
constexpr uint16_t kFileCodes[] = {
       0, 6001, 6021, 1021, 6011, 6031, 6032, 6051, 1001, 1011,
    6041, 6061, 6081, 6071, 6091, 6092, 6093, 6141, 6151, 6142,
    6161, 6171, 6181, 6201, 6191,    0, 6211,    0, 6201, 6221,
    6231,    0,    0, 6241, 6251,    0,    0,    0, 6262, 6271,
    6251, 6281, 6291,    0,    0, 6301, 6312,    0,    0,    0,
    6321, 6331, 6311, 6311, 6341,    0,    0, 6312, 6341,    0,
    6261,    0,    0, 6351,    0,    0, 6361, 6361, 6371, 6371,
       0,    0,    0, 6381, 6261, 6391,    0, 6401,    0,    0,
       0, 6381, 6381, 6411, 6381, 6381,    0, 6412, 6261, 6361,
    6381, 6401,    0, 6411, 6421, 6431, 6421, 6441, 6441, 6431,
    6451, 6431, 6451, 6461, 6431,
};
// clang-format on

// Cameras by what their archives hold.
enum class Group { Earliest, FineOnly, Index21, Index22, Complete, Without };

// The index must already be within kFileCodes. Index 85 has a code but still counts as Without.
Group GroupOf(uint32_t index) {
  if (index <= 13) return Group::Earliest;
  if (index <= 20) return Group::FineOnly;
  if (index <= 22) return index == 21 ? Group::Index21 : Group::Index22;
  return kFileCodes[index] != 0 && index != 85 ? Group::Complete : Group::Without;
}

struct StyleNames {
  uint32_t style;
  const char *builtIn, *ofUser;
};
// Monochrome has no entry, so both paths of Namer must deal with it themselves.
constexpr StyleNames kNames[] = {{kLooksetStandard, "S", "std"}, {kLookset135, "S", "std"},
                                 {kLooksetPortrait, "P", "ptr"}, {kLooksetLandscape, "L", "lnd"},
                                 {kLooksetNeutral, "N", "ntl"},  {kLooksetExact, "F", "faf"},
                                 {kLooksetFine, "FD", "dtl"}};

const StyleNames* NamesOf(uint32_t style) {
  const auto found = std::ranges::find(kNames, style, &StyleNames::style);
  return found != std::end(kNames) ? found : nullptr;
}

class Namer {
 public:
  Namer(uint32_t index, bool srgb) : index_(index), group_(GroupOf(index)), srgb_(srgb) {}

  // Nothing means that the camera has no such table; an empty name means that the style is not
  // known.
  std::optional<std::string> OfBuiltIn(uint32_t style) const {
    if (style == kLooksetMonochrome) {
      if (group_ == Group::Earliest) return {};
      return srgb_ ? "sRGB Color Space Profile.icm" : kAdobeRgb;
    }
    const StyleNames* names = NamesOf(style);
    if (!names) return "";
    const bool standard = style == kLooksetStandard || style == kLookset135, neutral = style == kLooksetNeutral;
    // Tables of the earliest cameras carry no letter for the colour space, except those for
    // kLooksetFine, which go on below.
    if (group_ == Group::Earliest && style != kLooksetFine) {
      constexpr ModelSet kWithoutStandard = {4, 5, 6, 10, 11, 13}, kWithoutNeutral = {1, 2, 7, 12};
      if ((standard && kWithoutStandard.Has(index_)) || (neutral && kWithoutNeutral.Has(index_))) return {};
      return InArchive(names->builtIn);
    }
    // Outside Group::Complete these two styles have no sRGB table.
    if (srgb_ && (standard || neutral) && group_ != Group::Complete) return {};
    const std::string stem = names->builtIn + std::string(srgb_ ? "S" : "A");
    // Portrait in Adobe RGB is "6171_PA.BIN" for index 21. Its landscape is not in the archive and
    // becomes the general "LA.ICC".
    const bool own = HasOwn(style) || (group_ == Group::Index22 && style != kLooksetLandscape && style != kLooksetFine);
    return own ? InArchive(stem) : stem + ".ICC";
  }

  // Here the style is the one on which the preset builds. Every path gives a string, though it may
  // be empty.
  std::string OfUser(uint32_t base) const {
    const StyleNames* names = NamesOf(base);
    if (group_ == Group::Earliest && base != kLooksetFine) {
      if (base == kLooksetMonochrome) return InArchive("std");
      return names && base != kLookset135 ? InArchive(names->ofUser) : "";
    }
    // Index 22 has a neutral table for Adobe RGB alone: "6181_ntla.BIN". In sRGB the same preset
    // falls through to "6000.ICC".
    const bool ownOf22 = base == kLooksetPortrait || base == kLooksetExact || (base == kLooksetNeutral && !srgb_);
    if (names && (HasOwn(base) || (group_ == Group::Index22 && ownOf22)))
      return InArchive(names->ofUser + std::string(srgb_ ? "s" : "a"));
    if (group_ != Group::Index22 && group_ != Group::Complete) return kAdobeRgb;
    // Reached by Index22 and Complete when the base has no table of its own, such as monochrome.
    return srgb_ ? "6000.ICC" : InArchive("stda");
  }

 private:
  static constexpr const char* kAdobeRgb = "AdobeRGB.icc";

  // A table for each of the two colour spaces.
  bool HasOwn(uint32_t style) const {
    return group_ == Group::Complete || (group_ == Group::Index21 && style == kLooksetPortrait) ||
           ((group_ == Group::Earliest || group_ == Group::FineOnly) && style == kLooksetFine);
  }
  // Called only for groups whose cameras have a code, so no name begins with 0.
  std::string InArchive(const std::string& stem) const {
    return std::to_string(kFileCodes[index_]) + "_" + stem + ".BIN";
  }

  const uint32_t index_;
  const Group group_;
  const bool srgb_;
};

}  // namespace

bool ZelLooksetQuery::IsOfUser() const { return IsUserLookset(style) || style == kLooksetCustom; }

std::optional<std::string> zel::BuildPresetTableFileName(const ZelLooksetQuery& query) {
  uint32_t index = GetModelIndex(query.model);
  if (index == 0 || index >= std::size(kFileCodes)) return {};
  // Indices 64 and 72 have code 0 and borrow the tables of 66 and 57 for this style. This must
  // come before Namer is made, which fixes the group from the index.
  if (query.style == kLooksetFine || query.variant == kLooksetFine) index = index == 64 ? 66 : index == 72 ? 57 : index;
  const Namer namer(index, query.colourSpace == 1);
  return query.IsOfUser() ? namer.OfUser(query.variant) : namer.OfBuiltIn(query.style);
}
