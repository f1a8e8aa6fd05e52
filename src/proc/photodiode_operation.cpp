/*
 * Compares the two photodiode halves of a shot and prepares the result for sharpening.
 * MeasurePhotodiodes derives the missing half and, unless they are supplied, a certainty and a
 * shift map; AimPhotodiodeSharpening later takes the maps and attaches the settings as a
 * FocusRecord, without touching samples. Both find pictures by kind and check them against the
 * main one, and failures leave as exceptions.
 */
#include "proc/photodiode_operation.h"

#include <cstring>

#include "colour/white_balance/raw_clip_levels.h"
#include "proc/detail/photodiode_maps.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

using Image = ZelRef<CZelImage>;

constexpr double kUsualLevel = 5, kHighestLevel = 100;
constexpr int32_t kSharpRange = 2000;

CZelImage& Find(const CZelImageArray& images, uint32_t kind) {
  CZelImage* image = ZelFindImageInArray(&images, kind);
  if (!image) throw CZelException(kZelError_DataMissing);
  return *image;
}

// Hosts fill the arrays, so their pictures are checked.
Image Fitting(CZelImage& image, const CZelImage& main, uint32_t bits) {
  // The calls of Samples<T>(0) further on rely on this: one plane, with samples as wide as T.
  // Where the main picture is passed as both arguments, its size agrees with itself and just
  // plane, channels and depth are tested.
  if (!image.planes[0] || image.channels != 1 || image.bitsPerSample != bits || image.width != main.width ||
      image.height != main.height)
    throw CZelException(kZelError_NullPointer);
  return Image::Retain(&image);
}

Image NewLike(const CZelImage& main, uint32_t kind, uint32_t colorModel, uint32_t bits) {
  Image image = CZelImage::CreateLike(main, colorModel, kZelPixelOrder_Interleaved, true, bits);
  image->imageKind = kind;
  return image;
}

FocusRecord RecordOfSettings(CZelPropertyServer& run) {
  const double offset =
      std::clamp(run.GetOr(prop::DualPhotodiodeSharpening, 0), -kLargestPhotodiodeShift, kLargestPhotodiodeShift);
  const double level = std::clamp(run.GetOr(prop::DualPhotodiodeSharpeningLevel, kUsualLevel), 0.0, kHighestLevel);
  // A level of 5 becomes a gain of 1000, that is one in thousandths; 100 becomes 20000 and 0 stays
  // 0.
  return {.version = FocusRecord::kVersion,
          .offset = RoundToInt(1000 * offset),
          .gain = RoundToInt(1000 * level / kUsualLevel),
          .scale = kSharpRange};
}

}  // namespace

FocusRecord FocusRecord::Of(const CZelImage& image) {
  FocusRecord record;
  std::memcpy(static_cast<void*>(&record), image.processingRecord.data(), sizeof record);
  return record;
}

ZelRef<CZelImageArray> MeasurePhotodiodes(CZelPropertyServer& run, const CZelImageArray& inputs) {
  CZelImage& main = Find(inputs, kImageKind_Decoded);
  const auto both = Fitting(main, main, 16)->Samples<const uint16_t>(0);
  const Image second = Fitting(Find(inputs, kImageKind_SecondHalf), main, 16);
  const Image first = NewLike(main, kImageKind_FirstHalf, kZelColorModel_Mosaic, 16);
  const CellValues black = run.GetOr(prop::RawBlackLevels, CellValues::Same(0));
  // The first half has to be filled before the shifts are measured, since the measurement below
  // reads both halves.
  TakeOtherHalf(both, second->Samples<const uint16_t>(0), black, first->Samples<uint16_t>(0));

  Image certainty, shift;
  // One map alone is of no use: unless both are there, both are measured anew.
  if (ZelFindImageInArray(&inputs, kImageKind_Certainty) && ZelFindImageInArray(&inputs, kImageKind_Shift)) {
    certainty = Fitting(Find(inputs, kImageKind_Certainty), main, 8);
    shift = Fitting(Find(inputs, kImageKind_Shift), main, 8);
  } else {
    certainty = NewLike(main, kImageKind_Certainty, kZelColorModel_Mono, 8);
    shift = NewLike(main, kImageKind_Shift, kZelColorModel_Mono, 8);
    MeasurePhotodiodeShifts({both, first->Samples<const uint16_t>(0), second->Samples<const uint16_t>(0),
                             ZelGetFullRawLevel(run, black.green())},
                            shift->Samples<int8_t>(0), certainty->Samples<uint8_t>(0));
  }
  auto made = MakeZel<CZelImageArray>();
  for (const Image& image : {second, first, certainty, shift}) made->Append(image);
  return made;
}

ZelRef<CZelImageArray> AimPhotodiodeSharpening(CZelPropertyServer& run, const CZelImageArray& inputs) {
  CZelImage& main = Find(inputs, kImageKind_Decoded);
  // The view has its own imageKind, so the input keeps the kind by which Find looks it up.
  const Image stage = CZelImage::CreateView(*Fitting(main, main, 16));
  stage->imageKind = kImageKind_Stage;
  const FocusRecord record = RecordOfSettings(run);
  auto made = MakeZel<CZelImageArray>();
  made->Append(stage);
  for (const uint32_t kind : {kImageKind_Certainty, kImageKind_Shift})
    made->Append(CZelImage::CreateView(*Fitting(Find(inputs, kind), main, 8)));
  // All three views carry the same record, so a later step can read it from whichever it has.
  for (const Image& image : *made) std::memcpy(image->processingRecord.data(), &record, sizeof record);
  // The run gets the whole processingRecord, not just the part at its start that FocusRecord
  // fills.
  Check(run.processData()->SetPropertyData(kZelPropertyRunProcessingRecord, 0, sizeof stage->processingRecord,
                                           stage->processingRecord.data()));
  return made;
}

void RefusePhotodiodeSettingsButSharpening(ICZelPropertyContainer& settings) {
  for (const ZelPropertyID id :
       {kZelPropertyDualPhotodiodeLevel, kZelPropertyDualPhotodiodeLevelRegion, kZelPropertyDualPhotodiodeRegion})
    if (settings.IsOn(id)) throw CZelException(kZelError_NotSupported);
}

}  // namespace zel
