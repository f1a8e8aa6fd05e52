/*
 * Works out whether a photo has usable lens data and, when all parts are asked for, copies the
 * lens corrections that the camera was set to into the at-capture recipe. PrepareLensData first
 * looks for a compact lens entry in the parse data, and failing that builds a lens description
 * from the camera parameter data. It notes the answer in the parse data. CapturedLensSettings then
 * reads the recorded corrections from the same parse data and writes to the at-capture recipe, so
 * it is used where both exist.
 */
#include "imageserver/lens_data.h"

#include <algorithm>
#include <array>

#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "lens/lens_description.h"
#include "run/reduction.h"

using namespace zel;

namespace {

using U32 = Property<uint32_t>;
using F64 = Property<double>;

// The corrections that the camera was set to.
struct CameraCorrections {
  uint32_t vignettingOn, chromaticAberrationOn, purpleFringe, vignetting, chromaticAberration;
  uint32_t word5, word6, diffraction, gain, word9, laterGain;
};
// ReadRecord fills the struct as one block, so the eleven 4-byte words must keep their order and
// size: 11 * 4 = 44.
static_assert(sizeof(CameraCorrections) == 44);

class CapturedLensSettings {
 public:
  explicit CapturedLensSettings(CZelImageServer& server) : s(server), parse_(*server.parse) {}

  void Write() {
    // A recorded type of 0 is stored as 3; other types go in unchanged.
    if (uint32_t type = 0; parse_.Get(U32{kZelPropertyLensTypeCode}, &type) == kZelError_None)
      Set(U32{kZelPropertyAssumedLensType}, type == 0 ? 3 : type, 1);
    constexpr double kUsualDistance = 10.0;
    Set(F64{kZelPropertySubjectDistance}, kUsualDistance, 1);
    const uint32_t model = parse_.GetOr(U32{kZelPropertyModelID}, 0);
    const bool compact = ZelIsRecentCompactModel(model);
    CameraCorrections camera{};
    if (ReadRecord(parse_, kZelPropertyAsShotLensCorrections, &camera)) WriteCorrections(camera, model, compact);

    uint32_t amount = 0;
    // The amount is capped at 100, so a recorded 130 becomes 100.
    if (!compact && parse_.GetOr(U32{kZelPropertyAsShotDistortionOn}, 0) != 0 &&
        parse_.Get(U32{kZelPropertyAsShotDistortionAmount}, &amount) == kZelError_None)
      Set(F64{kZelPropertyDistortionCorrection}, std::min(amount, 100u), 1);
    // Comes after WriteCorrections on purpose: a value found here replaces the one from the
    // corrections record.
    uint32_t diffraction = 0;
    if (s.offersDiffractionCorrection && parse_.HasValue(kZelPropertyMakerNote402EBlock) &&
        parse_.Get(U32{kZelPropertyAsShotDiffractionOn}, &diffraction) == kZelError_None)
      Set(U32{kZelPropertyDiffractionCorrection}, diffraction, 1);
  }

 private:
  void WriteCorrections(const CameraCorrections& camera, uint32_t model, bool compact) {
    // Recent compact models get 100 with state 0, whatever amount was recorded; other models get
    // the recorded amount with state 1.
    if (camera.vignettingOn == 1)
      Set(F64{kZelPropertyVignettingCorrection}, compact ? 100.0 : camera.vignetting, !compact);
    const uint32_t lens = parse_.GetOr(U32{kZelPropertyLensID}, 0);
    // Lenses 94 and 95 get their amount even if the camera had the correction off; the state is
    // then 0.
    if (lens == 94 || lens == 95 || camera.chromaticAberrationOn == 1)
      Set(F64{kZelPropertyChromaticAberrationCorrection}, camera.chromaticAberration,
          camera.chromaticAberrationOn == 1);
    Set(U32{kZelPropertyPurpleFringeCorrection}, camera.purpleFringe, 1);
    Set(U32{kZelPropertyDiffractionCorrection}, camera.diffraction, 1);
    if (parse_.GetOr(U32{kZelPropertyAsShotRestorationOn}, 0) == 0) return;
    // The later word wins unless it is 0.
    const uint32_t gain = camera.laterGain != 0 ? camera.laterGain : camera.gain;
    const double percent = ZelMapGainToPercent(static_cast<int32_t>(gain), GetModelIndex(model),
                                               parse_.GetOr(U32{kZelPropertyISOSpeed}, 100));
    if (percent != 0) Set(F64{kZelPropertyRestorationAmount}, percent, 1);
  }
  // T comes from the property alone, so a plain integer is converted to double before its bytes
  // are stored. The result is dropped: one refused setting does not stop the rest.
  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value, uint32_t state) {
    (void)s.atCapture->SetPropertyValue(
        property.id, {.state = state, .state2 = CZelProperty::kCaptured, .state3 = CZelProperty::kCaptured},
        sizeof value, &value);
  }

  CZelImageServer& s;
  CZelParseData& parse_;
};

}  // namespace

void PrepareLensData(CZelImageServer& server, ZelLensDataParts parts) {
  if (!server.parse) return;
  // Only files that bring the data of their lens along have any.
  bool available = server.parse->HasValue(kZelPropertyCompactLensEntry);
  // Lens entries found this way count only if the shift check accepts them too.
  if (!available && server.cameraParameterData) {
    constexpr double kUsualDistance = 10.0;
    ZelLensDescription lens{};
    ZelLensEntry entry{};
    (void)BuildLensDescription(*server.parse, *server.cameraParameterData, kUsualDistance, &lens);
    available = GetLensEntry(*server.parse, lens, &entry) && IsShiftLensEntryUsable(*server.parse, lens.lensId);
    if (available) {
      constexpr uint32_t kDistanceMatters[4] = {0, 1, 0, 0};
      (void)server.parse->SetPropertyData(kZelPropertyLensDataFlags, 0, sizeof kDistanceMatters, kDistanceMatters);
    }
    server.lensFlag = lens.isLens13Or490 != 0;
    (void)server.parse->Set(U32{kZelPropertyHasDistortionModes}, lens.isLens13Or490);
  }
  (void)server.parse->Set(U32{kZelPropertyHasLensData}, available);
  if (parts == ZelLensDataParts::All && server.atCapture) CapturedLensSettings(server).Write();
}
