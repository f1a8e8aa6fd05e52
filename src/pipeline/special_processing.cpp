// The mask that a mask engine makes of a whole developed picture and the maps of its second photodiodes. It goes the
// way of the picture, so that both show the same place. Whatever fails here, the picture is developed without a mask.
#include <cstring>

#include "base/parallel.h"
#include "camera/model_table.h"
#include "core/file_stream.h"
#include "image/image_kind.h"
#include "modules/mask_engine.h"
#include "pipeline/develop_server.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/photodiode_images.h"
#include "proc/colour/hdr_levels.h"
#include "proc/colour/image_conversions.h"
#include "proc/detail/photodiode_maps.h"
#include "proc/photodiode_operation.h"
#include "proc/step_pictures.h"
#include "run/develop_predicates.h"
#include "step/step_kinds.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;

// The two halves of the light are as far apart as the opening of the lens is wide. Known for two cameras.
uint32_t ApertureFactor(uint32_t model, tagZelRational fNumber) {
  const uint32_t index = GetModelIndex(model);
  if ((index != 77 && index != 91) || fNumber.numerator == 0) return 0;
  return ToInt<uint32_t>(1e6 * fNumber.denominator / fNumber.numerator);
}

uint32_t FocusShift(const CZelImage& certainty) {
  const FocusRecord record = FocusRecord::Of(certainty);
  const double pixels = record.version == FocusRecord::kVersion ? record.offset / 1000.0 : 0;
  return static_cast<uint32_t>(128 + std::clamp(RoundToInt(pixels * 127 / kLargestPhotodiodeShift), -128, 127));
}

// A picture that carries the record. The path in it lives as long as that picture.
Image DescribeShot(CZelPropertyServer& run, const CZelImage& certainty, RMXShot& shot) {
  Image carrier = CZelImage::Create({sizeof shot, 1}, kZelColorModel_Mono, kZelPixelOrder_Planar, false, 8);
  carrier->attachedPropertyID = kZelPropertyRunSpecialProcessingRecord;
  const auto* file = As<CZelFileStream>(run.stream());
  if (file) carrier->sourcePath = file->GetPath();
  const tagZelRational fNumber = run.GetOr(prop::FNumber, {});
  shot = {.path = file ? carrier->sourcePath.GetString() : nullptr,
          .constants = {1, 1, 7, 7, 38},
          .focusShift = FocusShift(certainty),
          .lowestShift = -ToInt(kLargestPhotodiodeShift),
          .highestShift = ToInt(kLargestPhotodiodeShift),
          .reserved40 = 0,
          .highestMapValue = 255,
          .apertureFactor = ApertureFactor(run.GetOr(prop::ModelID, 0), fNumber),
          .pixelPitch = static_cast<uint32_t>(run.GetOr(prop::PixelPitch, 0)),
          .fNumber = fNumber,
          .iso = run.GetOr(prop::ISOSpeed, 0),
          .reserved = {}};
  std::memcpy(carrier->planes[0], &shot, sizeof shot);
  return carrier;
}

// The steps that turn and bend pictures work on colours of 16 bits.
Image ZelConvertMap8ToRGB16(const CZelImage& map) {
  Image colours = NewWorkingPicture(map, kZelColorModel_RGB);
  const auto in = map.Samples<const uint8_t>(0);
  Check(ParallelRows(in.height(), [&](int32_t begin, int32_t end) {
    for (uint32_t c = 0; c < 3; ++c)
      for (int32_t y = begin; y < end; ++y)
        std::transform(in[y], in[y] + in.width(), colours->Samples<uint16_t>(c)[y],
                       [](uint8_t value) { return static_cast<uint16_t>(value << 8); });
  }));
  return colours;
}

Image ZelConvertRGB16ToMap8(const CZelImage& colours) {
  Image map = CZelImage::CreateLike(colours, kZelColorModel_Mono, kZelPixelOrder_Interleaved, true, 8);
  const auto in = colours.Samples<const uint16_t>(1);
  Check(ParallelRows(in.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y)
      std::transform(in[y], in[y] + in.width(), map->Samples<uint8_t>(0)[y],
                     [](uint16_t value) { return static_cast<uint8_t>(value >> 8); });
  }));
  return map;
}

// What `make` makes; null after any failure but the host's wish to stop.
template <class Make>
ZelRef<CZelImageArray> Optionally(Make&& make) {
  ZelRef<CZelImageArray> made;
  const ZelError error = Guarded([&] {
    made = make();
    return kZelError_None;
  });
  if (error == kZelError_Stopped) throw CZelException(error);
  return made;
}

}  // namespace

// Before the develop, which may change its input.
CZelDevelopServer::Images CZelDevelopServer::FindMapsForMask(CZelImage* input) {
  if (!IsRawDevelop(run()) || run().GetOr(prop::HasDualPhotodiodeImage, 0) == 0 || !EnsureMaskEngine()) return nullptr;
  auto* given = As<CZelImageArray>(run().imageArray.get());
  if (ZelFindImageInArray(given, kImageKind_Certainty) && ZelFindImageInArray(given, kImageKind_Shift))
    return Images::Retain(given);
  return Optionally([&] {
    Image main = Image::Retain(input);
    if (!main || main->imageKind != kImageKind_Decoded || main->processedProcType != kStepDecoded) main = Decode();
    const auto inputs = MakeZel<CZelImageArray>();
    inputs->Append(main);
    return MeasureSecondPicture(server_, *inputs);
  });
}

CZelDevelopServer::Image CZelDevelopServer::TransformMapImage(const CZelImage& map) {
  const Image colours = CorrectDistortionAndRotate(server_, ZelConvertMap8ToRGB16(map));
  Image turned = ZelConvertRGB16ToMap8(*ResizeToOutputSize(ReplayCopyStamps(colours)));
  tagZelRect trimmed{};
  if (run().Get(prop::TrimRect, &trimmed) != kZelError_None || trimmed.width == 0 || trimmed.height == 0) return turned;
  turned->SetValidRect(trimmed);
  return turned->CreateValidRectImage();
}

CZelDevelopServer::Images CZelDevelopServer::MakeMask(const CZelImageArray& maps, CZelImage& developed) {
  return Optionally([&] {
    Image picture = Image::Retain(&developed);
    if (run().values.hdrSubMode == kHdrToSdr &&
        run().GetOr(prop::HDRMode, 0) == 1) {  // the engine sees what the host gets
      picture = developed.Duplicate();
      DescribeHdr(*picture);
      Check(ConvertHDRProcessMode(picture.get(), 0));
    }
    const CZelImage& wholeCertainty = *ZelFindImageInArray(&maps, kImageKind_Certainty);
    const Image certainty = wholeCertainty.CreateValidRectImage();
    const Image shift = ZelFindImageInArray(&maps, kImageKind_Shift)->CreateValidRectImage();
    const Image mask = certainty->Duplicate();
    RMXShot shot;
    const Image carrier = DescribeShot(run(), wholeCertainty, shot);
    ZelHdrImageRecord hdr;
    const bool isHdr = ZelBuildHdrImageRecord(run(), hdr);
    Check(ZelCalculateMaskEngineMap(*mask, *picture, *shift, *certainty, shot, isHdr ? &hdr : nullptr));

    mask->imageKind = kImageKind_Main;
    const Image result = TransformMapImage(*mask);
    auto made = MakeZel<CZelImageArray>();
    made->Append(carrier);
    made->Append(result);
    return made;
  });
}
