// Stored retouching from anywhere: whatever the bytes of a history, its photo develops to a picture or a code, soon and
// within its own memory. A part shows the stamps of the whole, and taking them back gives the photo without them. Start
// it on what fuzz_retouched_samples writes.
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "core/memory_stream.h"
#include "property/retouching/stamp_history.h"
#include "retouch/dust/dust_list.h"
#include "retouch/parts/part_groups.h"
#include "retouch/rgb_view.h"
#include "tests/fuzz/retouching_input.h"
#include "tests/support/lens_shots.h"

using namespace zel;

namespace {

using Choices = test::RetouchingChoices;
using Picture = CZelImage::Ref;

constexpr tagZelSize kSize = Choices::kPhotoSize;
constexpr tagZelRect kPart{6, 8, 16, 12};

Picture Adopted(ZelHandle image) { return Picture::Adopt(As<CZelImage>(ObjectOf(image))); }

// Grey waves with a speck in the middle, through a lens whose correction leaves parts of its frame empty.
test::PhotoFile RawFile() {
  constexpr uint32_t kPitch = 750000;  // so that the corners lie where those of a real sensor do
  constexpr test::Optics kOptics{.bulge = 0.08};
  const auto scene = [](double x, double y) { return std::hypot(x, y) < 3 ? 0.1 : 0.3 + 0.01 * std::sin(x + 2 * y); };
  test::ShotOptions shot = test::ShotOf(kSize.width, kSize.height);
  test::LensRecord{.optics = kOptics, .lensId = 13, .pitch = kPitch}.AddTo(shot);
  const auto light =
      test::LightBehind(kOptics, scene, kSize.width, kSize.height, kSize.width / 2, kSize.height / 2, kPitch / 1e6);
  return test::Or2Photo(shot, test::MosaicOfLight(light, kSize.width, kSize.height));
}

test::PhotoFile TiffFile() { return test::TiffPicture({.width = kSize.width, .height = kSize.height, .profile = {}}); }

// Opening a photo and building its tables takes far longer than its retouching, so each stays open for all inputs.
class Photo {
 public:
  explicit Photo(Choices::Photo kind) : file_((kind == Choices::kRawWithLens ? RawFile() : TiffFile()).bytes) {
    ZelHandle stream = nullptr;
    Check(ZelCreateMemoryStreamFromPointer(file_.data(), static_cast<uint32_t>(file_.size()), &stream));
    Check(ZelCreateImageServer(stream, &handle));
    ZelRelease(stream);
    Check(ZelSetMemoryCacheLevel(handle, 2));
    Set(kZelPropertyOrientation, kind == Choices::kTurned ? 90u : 0u);
    Set(kZelPropertyFineRotation, kind == Choices::kStraightened ? 7.0 : 0.0);
    if (kind == Choices::kRawWithLens) {
      Set(kZelPropertyDistortionCorrection, 100.0);
      Set(kZelPropertyDistortionMode, 2u);
      Check(ZelSetPropertyState(handle, kZelPropertyDistortionCorrection, 1));
    }
    Set(kZelPropertyDustDeleteActive, 1u);
    Check(ZelSetPropertyState(handle, kZelPropertyDustDeleteActive, 1));
    plain = Develop();
    stage = Develop({}, {}, kZelProcessSequenceType_CopyStamp, kZelProcessLV_1st);
    if (!plain || !stage) std::abort();
  }

  template <class T>
  void Set(ZelPropertyID id, const T& value) const {
    Check(ZelSetPropertyData(handle, id, 0, sizeof value, &value));
  }
  void SetHistory(ZelPropertyID id, CZelCopyStampHistoryData& history) const {
    history.SetImageSize(kSize);  // any other is dropped
    Check(ObjectOf(handle)->SetPropertyData(id, 0, 0, &history));
  }

  // Null when it answers a code.
  Picture Develop(tagZelRect rect = {}, tagZelSize size = {},
                  kZelProcessSequenceType sequence = kZelProcessSequenceType_Normal,
                  kZelProcessLV level = kZelProcessLV_All) const {
    ZelHandle image = nullptr;
    const ZelError error =
        ZelProcessImageEx(handle, kZelImageSrc_FullView, sequence, level, rect, size, nullptr, &image);
    return error == kZelError_None ? Adopted(image) : nullptr;
  }

  ZelHandle handle = nullptr;
  Picture plain, stage;  // without edits; and before they are played, for taking them back

 private:
  std::vector<uint8_t> file_;
};

const Photo& PhotoOf(uint8_t kind) {
  static const Photo* photos[Choices::kPhotos];
  if (!photos[kind]) photos[kind] = new Photo(static_cast<Choices::Photo>(kind));
  return *photos[kind];
}

void DemandSame(const CZelImage& part, const CZelImage& whole, Point corner = {}) {
  const RgbView16 shown = *RgbView16::Of(part);
  const Size size = shown.size();
  const RgbView16 wanted = RgbView16::Of(whole)->Part({corner.x, corner.y, size.width, size.height});
  for (size_t c = 0; c < 3; ++c)
    for (int32_t y = 0; y < size.height; ++y)
      if (!std::equal(shown.planes[c][y], shown.planes[c][y] + size.width, wanted.planes[c][y])) std::abort();
}

// As a host that takes back the edits of an earlier day, and turns the photo meanwhile.
void Edit(const Photo& photo, bool stamps) {
  if (ZelStartCopyStampProcessEx(photo.handle, stamps ? 0 : 1) != kZelError_None) return;
  ZelHandle image = nullptr;
  const ZelError error =
      ZelProcessImageWithImageEx(photo.handle, HandleOf(photo.stage.get()), kZelProcessSequenceType_CopyStamp,
                                 kZelProcessLV_2nd, {}, {}, nullptr, &image);
  const Picture shown = Adopted(image);
  if (error == kZelError_None && ZelUndoCopyStamp(photo.handle, image) == kZelError_None &&
      ZelRedoCopyStamp(photo.handle, image) == kZelError_None &&
      ZelRevertCopyStamp(photo.handle, image) == kZelError_None && stamps)
    DemandSame(*shown, *photo.plain);
  for (const uint32_t direction : {0, 1}) photo.Set(kZelPropertyQuarterTurn, direction);
  Check(ZelEndCopyStampProcess(photo.handle));
}

void Use(const Photo& photo, const Choices& choices) {
  const bool stamps = choices.edits == Choices::kStamps;
  if (choices.use == Choices::kEdited) return Edit(photo, stamps);
  if (choices.use == Choices::kReduced) {
    photo.Develop(kPart, {kPart.width / 2, kPart.height / 2});
    return;
  }
  const Picture whole = photo.Develop();
  // Resampled pictures differ in their last bit, and dust and moire depend on where a part begins.
  const bool exact = choices.photo <= Choices::kTurned && (stamps || choices.edits == Choices::kTones);
  if (const Picture part = photo.Develop(kPart); whole && part && exact) DemandSame(*part, *whole, {kPart.x, kPart.y});
}

template <class History>
void UseHistory(const Choices& choices, ZelPropertyID id, std::vector<uint8_t> bytes) {
  const auto history = MakeZel<History>();
  if (history->Read(*MakeZel<CZelMemoryStream>(bytes.size(), bytes.data())) != kZelError_None) return;
  const Photo& photo = PhotoOf(choices.photo);
  photo.Set(kZelPropertyPartAdjustmentState, ZelPartAdjustmentState{1, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1});
  photo.SetHistory(id, *history);
  Use(photo, choices);
  photo.SetHistory(id, *MakeZel<History>());
}

void UseCameraList(const Choices& choices, ByteView list) {
  const ZelDustDeleteParameters parameters{
      .list = list, .imageSize = kSize, .aperture = 1.0 + 4 * choices.use, .distortion = {0, 500, -3000}, .faces = {}};
  const ZelError error = Guarded([&] {
    DetectDustDeleteData(*PhotoOf(choices.photo).stage->Duplicate(), parameters);
    return kZelError_None;
  });
  if (error != kZelError_OutOfMemory) Check(error);
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  Check(ZelInitializeSDK());
  SetWorkerCountOverride(1);  // starting threads would cost more than the work
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  Choices choices{};
  if (size < sizeof choices) return 0;
  std::memcpy(&choices, data, sizeof choices);
  choices.edits %= Choices::kKindsOfEdits, choices.photo %= Choices::kPhotos, choices.use %= Choices::kUses;
  const std::vector<uint8_t> bytes(data + sizeof choices, data + size);
  switch (choices.edits) {
    case Choices::kStamps:
      UseHistory<CZelCopyStampHistoryData>(choices, kZelPropertyCopyStampHistory, bytes);
      break;
    case Choices::kListedDust:
      UseHistory<CZelCopyStampHistoryData>(choices, kZelPropertyDustDeleteHistory, bytes);
      break;
    case Choices::kTones:
      UseHistory<CZelPartAdjustmentHistoryData>(choices, kZelPropertyPartAdjustmentHistory1, bytes);
      break;
    case Choices::kMoire:
      UseHistory<CZelPartAdjustmentHistoryData>(choices, kZelPropertyPartAdjustmentHistory6, bytes);
      break;
    default:
      UseCameraList(choices, {bytes.data(), bytes.size()});
  }
  return 0;
}
