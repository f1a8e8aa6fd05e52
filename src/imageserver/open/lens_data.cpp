/*
 * Finds out whether the lens of a photo can be corrected, and carries the corrections that the
 * camera recorded over into the settings as shot. PrepareLensData takes the answer from a lens
 * entry in the parse data, or else from FindLens, which can also replace the subject distance.
 * That distance then goes to CapturedLensSettings, so the lookup has to come before the write.
 */
#include "imageserver/open/lens_data.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "imageserver/settings/memory_recipe.h"
#include "lens/debug_config.h"
#include "lens/lens_description.h"
#include "run/geometry/reduction.h"

using namespace zel;

namespace {

using U32 = Property<uint32_t>;
using F64 = Property<double>;

// Keeps only references and dereferences both parse and atCapture, so PrepareLensData checks the
// two before it makes one.
class CapturedLensSettings {
 public:
  explicit CapturedLensSettings(CZelImageServer& server) : s(server), parse_(*server.parse) {}

  void Write(double distance) {
    if (uint32_t type = 0; parse_.Get(U32{kZelPropertyLensTypeCode}, &type) == kZelError_None)
      Set(U32{kZelPropertyAssumedLensType}, type == 0 ? 3 : type, 1);
    Set(F64{kZelPropertySubjectDistance}, distance, 1);
    const uint32_t model = parse_.GetOr(U32{kZelPropertyModelID}, 0);
    const bool compact = ZelIsRecentCompactModel(model);
    ZelLensParam camera{};
    if (ReadRecord(parse_, kZelPropertyAsShotLensCorrections, &camera)) WriteCorrections(camera, model, compact);

    uint32_t amount = 0;
    // The strength is capped: a recorded 120 is stored as 100.0.
    if (!compact && parse_.GetOr(U32{kZelPropertyAsShotDistortionOn}, 0) != 0 &&
        parse_.Get(U32{kZelPropertyAsShotDistortionAmount}, &amount) == kZelError_None)
      Set(F64{kZelPropertyDistortionCorrection}, std::min(amount, 100u), 1);
    uint32_t diffraction = 0;
    // Comes after WriteCorrections, so that where both have a value, this one replaces the one
    // from bApplyDiffraction.
    if (s.offersDiffractionCorrection && parse_.HasValue(kZelPropertyMakerNote402EBlock) &&
        parse_.Get(U32{kZelPropertyAsShotDiffractionOn}, &diffraction) == kZelError_None)
      Set(U32{kZelPropertyDiffractionCorrection}, diffraction, 1);
  }

 private:
  void WriteCorrections(const ZelLensParam& camera, uint32_t model, bool compact) {
    // A compact model gets 100 with state 0 instead of the recorded value, other models their own
    // value with state 1.
    if (camera.bApplyVignetting == 1)
      Set(F64{kZelPropertyVignettingCorrection}, compact ? 100.0 : camera.vignettingValue, !compact);
    const uint32_t lens = parse_.GetOr(U32{kZelPropertyLensID}, 0);
    // For these two lenses the value is kept even when the camera did not apply it; the state is
    // then 0.
    if (lens == 94 || lens == 95 || camera.bChromaticAberration == 1)
      Set(F64{kZelPropertyChromaticAberrationCorrection}, camera.chromaticAberrationValue,
          camera.bChromaticAberration == 1);
    Set(U32{kZelPropertyPurpleFringeCorrection}, static_cast<uint32_t>(camera.bApplyBlot), 1);
    Set(U32{kZelPropertyDiffractionCorrection}, static_cast<uint32_t>(camera.bApplyDiffraction), 1);
    if (parse_.GetOr(U32{kZelPropertyAsShotRestorationOn}, 0) == 0) return;
    // The second gain counts only where the first is 0: 0 and 40 give 40, 25 and 40 give 25.
    const int32_t gain = camera.ImageRecoveryMaxGain != 0 ? camera.ImageRecoveryMaxGain : camera.DiffractionMaxGain;
    const double percent =
        ZelMapGainToPercent(gain, GetModelIndex(model), parse_.GetOr(U32{kZelPropertyISOSpeed}, 100));
    if (percent != 0) Set(F64{kZelPropertyRestorationAmount}, percent, 1);
  }
  // The type comes from the property alone, so an integer passed for an F64 property is converted
  // first and stored with the size of a double.
  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value, uint32_t state) {
    (void)s.atCapture->SetPropertyValue(
        property.id, {.state = state, .state2 = CZelProperty::kCaptured, .state3 = CZelProperty::kCaptured},
        sizeof value, &value);
  }

  CZelImageServer& s;
  CZelParseData& parse_;
};

// Looks the lens up in the data that the engine has. Answers whether they can correct it.
bool FindLens(CZelImageServer& s, double* distance) {
  CZelParseData& parse = *s.parse;
  const CZelData& lensData = *s.cameraParameterData;
  CZelCombinedRecipe view(s.layersWithoutProcess());
  ZelLensDescription description{};
  bool available = false;
  if (BuildLensDescription(view, lensData, *distance, &description)) {
    ZelLensDataDefaults defaults;
    if (EvaluateLensDataDefaults(lensData, HasValidLensEntry(&parse),
                                 parse.GetOr(U32{kZelPropertyRecordedSubjectDistance}, 0), &description, &defaults)) {
      (void)parse.SetPropertyData(kZelPropertyLensDataFlags, 0, sizeof defaults.availability, defaults.availability);
      *distance = defaults.distance;
    }
    ZelLensEntry entry{};
    // The entry itself is not kept; only whether there is one matters here.
    available = GetLensEntry(parse, lensData, description, &entry) || ActiveLensDebugSettings();
    (void)parse.Set(U32{kZelPropertyLensDataFileID}, description.restorationFileId);
  }
  // Outside the branch above, so that the flag of an earlier lookup does not stay when no
  // description can be built.
  s.lensFlag = description.isLens13Or490 == 1;
  (void)parse.Set(U32{kZelPropertyHasDistortionModes}, s.lensFlag);
  return available;
}

}  // namespace

void PrepareLensData(CZelImageServer& server, ZelLensDataParts parts) {
  if (!server.parse) return;
  double distance = 10.0;
  // Files of some cameras bring the data of their lens along.
  bool available = server.parse->HasValue(kZelPropertyCompactLensEntry);
  // Where the file brings its own entry the lookup is skipped, and the distance stays 10.
  if (!available && server.cameraParameterData) available = FindLens(server, &distance);
  (void)server.parse->Set(U32{kZelPropertyHasLensData}, available);
  if (parts == ZelLensDataParts::All && server.atCapture) CapturedLensSettings(server).Write(distance);
}
