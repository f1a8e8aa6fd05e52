/*
 * Produces the 14-bit mosaic of a RAW file and prepares it for the steps that follow. Prepare
 * finds the picture's area and loads its compressed bytes, unless a supplied mosaic makes them
 * needless; Process then has Decode choose the source, repairs and denoises the samples for
 * certain models, and shifts the mosaic to its colour phase. Prepare must come first, because
 * size_, stream_ and supplied_ are set there, and Process releases the bytes once they are
 * decoded.
 */
#include "proc/raw/decode/lossless_decode.h"

#include <algorithm>

#include "base/levels.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "container/picture_end.h"
#include "core/file_stream.h"
#include "image/image_kind.h"
#include "proc/detail/wavelet_noise.h"
#include "proc/raw/decode/lossless_mosaic.h"
#include "proc/raw/decode/mosaic_finish.h"
#include "proc/raw/decode/supplied_mosaic.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

constexpr ZelError kNotDecoded = static_cast<ZelError>(2);

template <size_t N>
bool IsOneOf(uint32_t index, const uint8_t (&list)[N]) {
  return std::find(std::begin(list), std::end(list), index) != std::end(list);
}

// For looking for faults: the plain samples of a file that a host named take the place of the picture's.
ZelRef<CZelImage> ReadLogFile(const CZelPath& path, tagZelSize size) {
  const tagZelSize allocated{size.width + 32, size.height + 32};
  auto image = CZelImage::Create(size, 1, kZelPixelOrder_Interleaved, false, 16, allocated);
  const auto file = ZelNewFileForReading(path.view());
  const ZelError error = ReadExactly(*file, uint64_t{size.width} * size.height * 2, image->planes[0]);
  // Null is no failure for the caller: Decode then goes on to the picture's own data.
  return error == kZelError_None ? image : nullptr;
}

}  // namespace

tagZelSize CZelLosslessDecodeProc::GetOutputSize() const { return size_; }

ZelError CZelLosslessDecodeProc::Prepare(CZelImage*) {
  CZelStream* stream = run().stream();
  ZelImageAreaRecord area{};
  if (!stream || run().Get(prop::FullImageArea, &area) != kZelError_None || !area.present || !area.width ||
      !area.height)
    return kZelError_DataMissing;
  size_ = {area.width, area.height};
  // With a supplied mosaic the stream is neither opened nor read, and stream_ stays empty.
  supplied_ = SuppliedMosaicArea(run());
  if (supplied_) return kZelError_None;
  const OpenScope open(*stream);
  const uint64_t end = EndOfPictures(*stream);
  // Comparing with what is left behind the offset avoids the sum of offset and size, which could
  // overflow in a damaged record.
  if (area.offset > end || area.size > end - area.offset) return kZelError_ReadPastEnd;
  stream_ = MakePlaneBuffer<uint8_t>(std::max<uint64_t>(area.size, 1));
  streamBytes_ = area.size;
  Check(stream->Seek(static_cast<int64_t>(area.offset), CZelStream::Origin::Begin));
  uint64_t read = 0;
  Check(stream->ReadData(area.size, stream_.get(), &read));
  return read == area.size ? kZelError_None : kZelError_ReadPastEnd;
}

ZelRef<CZelImage> CZelLosslessDecodeProc::Decode(Band& band, bool& fromLogFile) const {
  if (const auto log = ZelGetImageLogFolder513(); log && !log->IsEmpty()) {
    if (auto image = ReadLogFile(*log, size_)) {
      ScaleTo14Bits(*image, run().GetOr(prop::RawBitsPerSample, 14));
      fromLogFile = true;
      return image;
    }
  }
  if (supplied_) {
    auto image = SuppliedMosaic(run());
    ScaleTo14Bits(*image, run().GetOr(prop::RawBitsPerSample, 14));
    return image;
  }
  MosaicRequest request;
  request.size = size_;
  MosaicSlices slices{};
  // Without this property the slices stay zero, which the decoder takes as one strip over the
  // whole width.
  if (run().GetPropertyData(kZelPropertyRawSlices, 0, sizeof slices, &slices) == kZelError_None)
    request.slices = slices;
  // A report that answers anything but success makes the decoder stop.
  request.progress = [&band](double percent) { return band.ReportPercent(percent) == kZelError_None; };
  return DecodeLosslessMosaic({stream_.get(), streamBytes_}, request);
}

ZelError CZelLosslessDecodeProc::Process(Band& band) {
  uint32_t model = 0, pattern = 0, bits = 0;
  ZelImageAreaRecord area{};
  if (run().Get(prop::ModelID, &model) != kZelError_None ||
      run().Get(prop::ColorFilterPattern, &pattern) != kZelError_None ||
      run().Get(prop::RawBitsPerSample, &bits) != kZelError_None ||
      run().Get(prop::FullImageArea, &area) != kZelError_None)
    return kZelError_DataMissing;
  const auto log = ZelGetImageLogFolder513();
  const bool hasLogFile = log && !log->IsEmpty();
  bool fromLogFile = false;
  const ZelRef<CZelImage> mosaic = Decode(band, fromLogFile);
  stream_.reset();
  // The valid area must describe the mosaic in use, so a supplied one brings its own record,
  // unless the log file took its place.
  if (supplied_ && !fromLogFile) area = *supplied_;

  const uint32_t index = GetModelIndex(model);
  if (index == 83) RepairFirstRows(mosaic->Samples<uint16_t>(0));
  const Rect valid = ValidAreaOf(area, mosaic->width, mosaic->height);
  if (!fromLogFile) Check(FillMosaicBottom(*mosaic, GetModelRawEdgeMargin(model), valid.bottom()));

  // The guard turns whatever failure comes out of the noise reduction into the one code for data
  // that could not be decoded.
  if (IsOneOf(index, {29, 33, 34, 38, 40}) &&
      Guarded([&] { return WaveletNoiseReduceRaw(mosaic->Samples<uint16_t>(0)); }) != kZelError_None)
    return kNotDecoded;
  // The pattern passed here is the recorded one, so this has to come before MoveMosaicPhase
  // changes where the colours lie.
  if (HasOlderElectronics(model))
    Check(ReduceMosaicNoise(run(), *mosaic, pattern, IsOneOf(index, {14, 15, 16, 17, 22, 31, 32, 35, 36, 37})));

  if (hasLogFile) {
    mosaic->SetValidRect(area.x, area.y, area.validWidth, area.validHeight);
  } else {
    const CfaPhase phase = GetCfaPhase(pattern);
    MoveMosaicPhase(mosaic->Samples<uint16_t>(0), phase.column, phase.row);
    // The rectangle moves along with the samples. The factor makes the subtraction one of doubles,
    // so that an x of 0 with a phase column of 1 gives -1 instead of wrapping round.
    mosaic->SetValidRect(double{1} * area.x - phase.column, double{1} * area.y - phase.row, area.validWidth,
                         area.validHeight);
    // MeasurePhotodiodes looks for its main picture by this kind.
    if (run().GetOr(prop::HasDualPhotodiodeImage, 0) != 0) mosaic->imageKind = kImageKind_Decoded;
  }
  SetOutputImage(mosaic);
  return kZelError_None;
}
