#include "imageserver/develop/reference_picture.h"

#include <algorithm>

#include "image/image_kind.h"
#include "imageserver/develop/process_image.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "imageserver/rules/limited_mode.h"
#include "imageserver/settings/properties.h"
#include "imageserver/settings/recipes.h"
#include "proc/operations.h"
#include "property/looksets.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Kinds of work that develop RAW data from their start.
bool TakesReference(const RunValues& values) {
  constexpr uint32_t kByLevels[] = {kZelProcessSequenceType_FastPreview, kZelProcessSequenceType_ExpComposite,
                                    kZelProcessSequenceType_HDRComposite, 15};
  return values.imageSource == kZelImageSrc_FullView &&
         (values.requestedSequenceType == kZelProcessSequenceType_Normal ||
          (values.level == kZelProcessLV_1st && std::ranges::count(kByLevels, values.requestedSequenceType) != 0));
}

// Settings that a file does not have are passed over.
class PlainSettings {
 public:
  explicit PlainSettings(PhotoState& photo) : photo_(photo) {}

  void Write() {
    for (const auto property : {prop::HDRMode, prop::ShotSetting, prop::WhiteBalanceMode, prop::DistortionMode})
      Set(property, 0);
    for (const auto property : {prop::RawSizeCode, prop::SharpnessMode, prop::ColorSpace}) Set(property, 1);
    Set(prop::LooksetID, kLooksetStandard);
    for (const auto property : {prop::LooksetContrast, prop::Shadow, prop::Highlight, prop::ExposureCompensation,
                                prop::FocalLengthOverrideFraction})
      Set(property, 0);
    for (const auto property : {prop::OutputSharpness, prop::SharpnessStrength}) Set(property, 4);
    for (const auto property : {prop::SharpnessFineness, prop::SharpnessThreshold}) Set(property, 2);
    Set(prop::ToneCurveRow, 0);
    Set(prop::Orientation, 0);
    SetOff(prop::AutoBrightness, kNoValue);
    for (const auto property : {prop::RestorationAmount, prop::ChromaticAberrationCorrection,
                                prop::VignettingCorrection, prop::DistortionCorrection})
      SetOff(property, 0);
    for (const auto property : {prop::DiffractionCorrection, prop::PurpleFringeCorrection}) SetOff(property, 0);
    WriteNoiseReduction();

    ZelLevelRecord levels{.levels = kZelDefaultPresetLevels, .pointCount = 0, .points = {}};
    levels.levels.middle = photo_.parse->GetOr(prop::ExposureBase, 0);
    Pass(WriteValue(photo_, prop::LevelRecord, levels));
    photo_.parse->SetIfHeld(prop::HasBaseDistortion, 0);
  }

 private:
  static void Pass(ZelError error) {
    if (error != kZelError_NotSupported) Check(error);
  }
  template <class T>
  void Set(Property<T> property, const std::type_identity_t<T>& value) {
    Pass(WriteValue(photo_, property, value));
  }
  template <class T>
  void SetOff(Property<T> property, const std::type_identity_t<T>& value) {
    Set(property, value);
    Pass(WritePropertyState(photo_, property, 0));
  }

  void WriteNoiseReduction() {
    CZelCombinedRecipe view(photo_.layersWithoutProcess());
    double usual[2];
    if (!photo_.model || photo_.model->GetDevelopPropertyData(view, kZelPropertyModelReferenceNoiseReduction, 0,
                                                              sizeof usual, usual) != kZelError_None)
      return;
    Set(prop::LuminanceNoiseReduction, usual[0]);
    Set(prop::ChrominanceNoiseReduction, usual[1]);
  }

  PhotoState& photo_;
};

ZelRef<CZelImage> MakeReferencePicture(PhotoState& photo, CZelProcessImageInfo& info) {
  const auto edited = BuildDefaultDevelopParameters(photo);
  PhotoState copy(photo);
  Check(RevertRecipeToCaptured(copy));
  copy.imageArrayPass = 1;
  PlainSettings(copy).Write();
  const auto plain = DevelopFullView(copy, kZelProcessSequenceType_Normal, info);

  // The operation lifts the plain picture by the curves of the edited one.
  const auto run = BuildDefaultDevelopParameters(copy);
  for (const ZelPropertyID id : {kZelPropertyRunCurveSegments1, kZelPropertyRunCurveSegments2})
    if (edited->processData()->HasValue(id)) Check(edited->processData()->CopyPropertyTo(*run->processData(), id));
  auto reference = CZelImage::Create({plain->ValidWidth(), plain->ValidHeight()}, kZelColorModel_RGB,
                                     kZelPixelOrder_Planar, false, 16);
  Check(RunOperation(Operation::ImageArrayDevelop, {*run, {plain.get()}, *reference, {}}));
  reference->imageKind = kImageKind_Reference;
  return reference;
}

}  // namespace

ZelRef<CZelImageArray> zel::WithReferencePicture(PhotoState& photo, const CZelImageArray& images,
                                                 const CZelProcessImageInfo* request) {
  const ReadyScope scope(photo);
  const auto system = ZelGetSystemRecipeObject();
  const bool lifts = CZelCombinedRecipe(photo.layers()).StateOf(prop::AutoBrightness) != 0 ||
                     (system && system->HasValue(prop::AutoBrightness) && system->StateOf(prop::AutoBrightness) != 0);
  if (IsLimitedModeSet(photo.modes) || !lifts) return nullptr;
  if (!HasOperation(Operation::ImageArrayDevelop)) throw CZelException(kZelError_NotSupported);
  auto filled = MakeZel<CZelImageArray>();
  for (const auto& image : images) filled->Append(image);
  filled->Append(MakeReferencePicture(photo, *SetUpInformation(request)));
  return filled;
}

void zel::AddReferencePicture(PhotoState& photo, CZelPropertyServer& run, const CZelProcessImageInfo* request) {
  if (!TakesReference(run.values) || run.GetOr(prop::UseLiraReference, 0) != 1) return;
  const CZelImageArray none;
  const CZelImageArray* given = As<CZelImageArray>(run.imageArray.get());
  if (given &&
      std::ranges::any_of(*given, [](const auto& image) { return image && image->imageKind == kImageKind_Reference; }))
    return;
  BestEffort(Guarded([&] {
    if (auto filled = WithReferencePicture(photo, given ? *given : none, request)) run.imageArray = std::move(filled);
    return kZelError_None;
  }));
}
