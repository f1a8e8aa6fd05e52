#include "proc/raw/demosaic/demosaic_full.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "camera/request_names.h"
#include "colour/white_balance/raw_clip_levels.h"
#include "proc/detail/lighting/automatic_lighting.h"
#include "proc/detail/raw_noise/purple_fringes.h"
#include "proc/lens/colour_fringes.h"
#include "proc/raw/decode/stored_planes.h"
#include "proc/raw/demosaic/divided_raw.h"
#include "proc/raw/demosaic/reduced_raw.h"
#include "proc/raw/raw_values.h"
#include "property/image_area_record.h"
#include "run/request_settings.h"

using namespace zel;

namespace {

uint32_t SizeCode(CZelPropertyServer& run) { return run.GetOr(prop::RawSizeCode, 1); }

tagZelRect RegionOf(CZelPropertyServer& run) {
  const tagZelFRect& r = run.values.sourceArea;
  return {ToInt(r.x + 0.5), ToInt(r.y + 0.5), ToInt(r.width + 0.5), ToInt(r.height + 0.5)};
}

// The graphs of the newest cameras have a step of their own for it.
bool DoesAutomaticLighting(CZelPropertyServer& run) {
  return WantsAutomaticLighting(run) && !ZelIsGen100GroupModel(run.GetOr(prop::ModelID, 0));
}

// The planes of a package file have gains and clip levels of their own.
void TellPackageLevels(CZelPropertyServer& run) {
  const int32_t white = RaisedWhiteLevel(run);
  const auto highest = static_cast<uint32_t>(HighestRawValue(white));
  uint32_t levels[3] = {highest, highest, highest};
  if (ZelIsScreenFastPreviewSequence(static_cast<uint32_t>(run.values.sequenceType))) {
    const CellValues gains = ReadCellValues(run, kZelPropertyRunPackageGains, CellValues::Same(1024));
    Check(run.SetPropertyData(kZelPropertyRunWhiteBalanceGains, 0, sizeof gains, &gains));
  } else if (white < 4607) {
    const CellValues gains = ReadCellValues(run, kZelPropertyRunWhiteBalanceGains, CellValues::Same(1024));
    const uint32_t words[4] = {static_cast<uint32_t>(gains.red), static_cast<uint32_t>(gains.green1),
                               static_cast<uint32_t>(gains.green2), static_cast<uint32_t>(gains.blue)};
    int64_t clip[3] = {};
    ZelGetRawClipLevels(&clip[0], &clip[1], &clip[2], &run, words);
    for (int c = 0; c < 3; ++c) {
      const auto level = ToInt(static_cast<double>(clip[c]));
      levels[c] =
          static_cast<uint32_t>(white > 4095 ? InterpolateClampedLinear({4095, level}, {4607, 18431}, white) : level);
    }
  }
  if (run.GetOr(prop::HDRMode, 0) != 0) levels[0] = levels[2] = levels[1];
  Check(run.SetPropertyData(kZelPropertyRunPackageClipLevels, 0, sizeof levels, levels));
}

// The picture that a package file is developed from: the mosaic alone where the file lacks the other planes.
ZelRef<CZelImage> PackageSource(CZelPropertyServer& run, const ZelRef<CZelImage>& mosaic, const tagZelRect& region) {
  const auto stored = run.stream() ? ReadStoredPlanes(*run.stream()) : std::nullopt;
  if (!stored) return mosaic;
  ZelImageAreaRecord area{};
  run.ReadIfPresent(prop::ImageArea, &area);
  const auto corner = [](int32_t start, int32_t offset, uint32_t valid) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{start} + offset - valid, -(1 << 24), 1 << 24));
  };
  return JoinStoredPlanes(*mosaic, *stored,
                          {corner(region.x, area.x, mosaic->ValidX()), corner(region.y, area.y, mosaic->ValidY())});
}

}  // namespace

ZelError CZelInterpolateFullHQProc::Prepare(CZelImage* given) {
  CZelImage* input = sourceImage(given);
  if (!input) return kZelError_NoInputImage;
  source_ = ZelRef<CZelImage>::Retain(input);
  const uint32_t sizeCode = SizeCode(run());
  auto output = sizeCode == 1 ? CZelImage::CreateLike(*input, kZelColorModel_RGBPlus, kZelPixelOrder_Planar, true, 16)
                              : CreateAtRawSize(*input, kZelColorModel_RGBPlus, sizeCode);
  output->workingCopy = 1;
  SetOutputImage(std::move(output));
  return kZelError_None;
}

ZelError CZelInterpolateFullHQProc::Process(Band& band) {
  const ZelRef<CZelImage> source = std::move(source_);
  const tagZelRect region = RegionOf(run());
  if (CZelProcessData* process = run().processData()) process->SetIfHeld(prop::RunRegionRect, region);

  const bool fringes = WantsFringeCorrection(run());
  OperationCall call{run(), {source.get(), nullptr, nullptr}, *outputImage(), {}, &band, 0, fringes ? 90.0 : 100.0};
  ZelError result = kZelError_None;
  if (SizeCode(run()) != 1) {
    result = RunOperation(Operation::DemosaicReduced, call);
  } else if (run().GetOr(prop::RunCloudImageMode, 0) == kZelCloudImage) {
    SetOutputCopy(*source);  // who asked for this wants the mosaic
    done_ = true;
    return kZelError_None;
  } else if (run().IsOn(prop::PackagePlanes)) {
    const ZelRef<CZelImage> package = PackageSource(run(), source, region);
    call.sources[0] = package.get();
    TellPackageLevels(run());
    result = RunDividedRawOperation(Operation::DemosaicWithTrailer, call, region);
  } else {
    result = RunDividedRawOperation(Operation::DemosaicFull, call, region);
  }
  if (result == kZelError_None && fringes)
    result = RunOperation(Operation::PurpleFringes, {run(), {outputImage()}, *outputImage(), {}, &band, call.end, 100});
  if (result == kZelError_None && DoesAutomaticLighting(run()))
    result = ApplyAutomaticLighting({run(), {outputImage()}, *outputImage(), {}, &band, 100, 100});
  outputImage()->workingCopy = 1;
  done_ = true;
  return result;
}

// Once for the whole picture, also when it was made in parts.
void CZelInterpolateFullHQProc::Finish(CZelImage*) {
  if (done_ && outputImage()->colorModel != kZelColorModel_Mosaic) Check(CorrectColourFringes(run(), *outputImage()));
}
