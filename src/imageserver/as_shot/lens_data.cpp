#include "imageserver/as_shot/lens_data.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "imageserver/as_shot/captured_values.h"
#include "imageserver/rules/file_rules.h"
#include "lens/data/lens_entry.h"
#include "lens/debug_config.h"
#include "lens/restoration/file_ids.h"
#include "property/process_wide.h"
#include "run/geometry/reduction.h"

namespace zel {
namespace {

// Takes over what the camera was set to. Of recent compact cameras vignetting and distortion do not count.
class CapturedLensSettings {
 public:
  explicit CapturedLensSettings(PhotoState& photo) : photo_(photo), parse_(*photo.parse) {}

  void WriteAll(std::optional<double> distance) {
    if (uint32_t type = 0; parse_.Get(prop::LensTypeCode, &type) == kZelError_None)
      Set(prop::AssumedLensType, type == 0 ? 3 : type);  // 3 allows a teleconverter
    if (distance) {
      Set(prop::SubjectDistance, *distance);
    } else {  // a number would be saved with the photo, and count once there are data
      photo_.atCapture->ResetIfHeld(prop::SubjectDistance);
    }
    if (ZelLensParam camera{}; parse_.ReadRecord(prop::AsShotLensCorrections, &camera)) WriteCorrections(camera);

    uint32_t amount = 0, diffraction = 0;
    if (!isRecentCompact_ && parse_.GetOr(prop::AsShotDistortionOn, 0) != 0 &&
        parse_.Get(prop::AsShotDistortionAmount, &amount) == kZelError_None)
      Set(prop::DistortionCorrection, std::min(amount, 100u));
    // The newest compact cameras are known by this block. They tell diffraction outside of their record of corrections,
    // where it is always off.
    if (photo_.facts.offersDiffractionCorrection && parse_.HasValue(kZelPropertyMakerNote402EBlock) &&
        parse_.Get(prop::AsShotDiffractionOn, &diffraction) == kZelError_None)
      Set(prop::DiffractionCorrection, diffraction);
  }

 private:
  void WriteCorrections(const ZelLensParam& camera) {
    if (!isRecentCompact_ && camera.bApplyVignetting == 1) Set(prop::VignettingCorrection, camera.vignettingValue);
    const uint32_t lens = parse_.GetOr(prop::LensID, 0);
    const bool alwaysTold = lens == 94 || lens == 95;  // hosts expect the amount also where it is off
    if (alwaysTold || camera.bChromaticAberration == 1)
      Set(prop::ChromaticAberrationCorrection, camera.chromaticAberrationValue, camera.bChromaticAberration == 1);
    Set(prop::PurpleFringeCorrection, static_cast<uint32_t>(camera.bApplyBlot));
    Set(prop::DiffractionCorrection, static_cast<uint32_t>(camera.bApplyDiffraction));
    if (parse_.GetOr(prop::AsShotRestorationOn, 0) != 0) WriteRestoration(camera);
  }
  void WriteRestoration(const ZelLensParam& camera) {
    // Files tell the gain in either place.
    const int32_t gain = camera.ImageRecoveryMaxGain != 0 ? camera.ImageRecoveryMaxGain : camera.DiffractionMaxGain;
    const double percent = ZelMapGainToPercent(gain, GetModelIndex(model_), parse_.GetOr(prop::ISOSpeed, 100));
    if (percent != 0) Set(prop::RestorationAmount, percent);
  }
  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value, bool isOn = true) {
    SetCapturedValue(*photo_.atCapture, property, value, isOn);
  }

  PhotoState& photo_;
  CZelParseData& parse_;
  const uint32_t model_ = parse_.GetOr(prop::ModelID, 0);
  const bool isRecentCompact_ = ZelIsRecentCompactModel(model_);
};

constexpr double kFarthest = 10.0;  // for kZelPropertySubjectDistance

// Looks the lens up in the data that the host gave the library, and answers as FindLensData does.
std::optional<double> LookLensUp(PhotoState& photo) {
  CZelParseData& parse = *photo.parse;
  CZelCombinedRecipe view(photo.layersWithoutProcess());
  ZelLensDescription description = BuildLensDescription(view, *photo.cameraParameterData, kFarthest);
  const ZelLensDataDefaults defaults =  // completes the description, too
      EvaluateLensDataDefaults(description, HasValidLensEntry(&parse), parse.GetOr(prop::RecordedSubjectDistance, 0));
  photo.facts.hasDistortionModes = description.isLens13Or490 == 1;  // the only lenses with a choice
  parse.SetIfHeld(prop::LensDataFlags, defaults.flags);
  parse.SetIfHeld(prop::LensDataFileID, description.restorationFileId);
  parse.SetIfHeld(prop::HasDistortionModes, photo.facts.hasDistortionModes);
  ZelLensEntry entry{};
  // A debug configuration counts as data.
  const bool hasData = GetLensEntry(parse, description, &entry) || ActiveLensDebugSettings();
  return hasData ? std::optional(defaults.distance) : std::nullopt;
}

}  // namespace

std::optional<double> FindLensData(PhotoState& photo) {
  std::optional<double> distance;
  if (photo.parse->HasValue(kZelPropertyCompactLensEntry)) {
    distance = kFarthest;  // the file brings correction points along, which hold for every distance
  } else if (photo.cameraParameterData) {
    distance = LookLensUp(photo);
  }
  photo.parse->SetIfHeld(prop::HasLensData, distance.has_value());
  return distance;
}

void SetCapturedLensSettings(PhotoState& photo) { CapturedLensSettings(photo).WriteAll(FindLensData(photo)); }

std::optional<uint32_t> RestorationFileIdOf(CZelParseData& parse) {
  return LookupRestorationLensFileId(parse.GetOr(prop::LensID, 0), ToInt<uint32_t>(parse.GetOr(prop::FocalLength, 0)),
                                     parse.GetOr(prop::ShortestFocalLength, 0),
                                     parse.GetOr(prop::LongestFocalLength, 0));
}

bool HasRestorationLensData(const PhotoState& photo) {
  if (ZelGetCVXLensData()) return true;  // what the host brings counts for every lens
  return ZelIsSystemCameraModel(photo.facts.modelID) && RestorationFileIdOf(*photo.parse).has_value();
}

}  // namespace zel
