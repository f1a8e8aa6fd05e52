/*
 * Decodes the RAW data of two kinds of file into a 16-bit mosaic scaled to 14 bits: one kind from
 * a lossless JPEG frame, the other through the legacy engine. In both steps Prepare demands a
 * stream that is a file with a path and settles the size, and Process decodes, scales and passes
 * the mosaic to FinishMosaic. Process relies on the decoder or engine that Prepare made, so it
 * must not run after a failed Prepare. The TIFF step also writes the area and colour pattern it
 * settles on back among the facts of the run.
 */
#include "proc/raw/decode/tiff_raw_decode.h"

#include "base/levels.h"
#include "camera/model_groups.h"
#include "container/picture_end.h"
#include "core/file_stream.h"
#include "proc/raw/decode/mosaic_finish.h"

using namespace zel;

namespace {

constexpr ZelError kNotDecoded = kZelError_NotInitialized;

// A record that can be read but is not marked as present counts as missing too.
bool ReadArea(CZelPropertyServer& run, ZelImageAreaRecord& area) {
  return run.Get(prop::FullImageArea, &area) == kZelError_None && area.present;
}

// What the file did not tell: later steps read it like everything that was learnt from the file.
template <class T>
void Remember(CZelPropertyServer& run, Property<T> property, const std::type_identity_t<T>& value) {
  // The run itself takes the value only when it has no parse data.
  CZelObject& facts = run.parseData() ? static_cast<CZelObject&>(*run.parseData()) : run;
  Check(facts.Set(property, value));
}

void FinishMosaic(CZelPropertyServer& run, CZelImage& mosaic, uint32_t model, uint32_t pattern, const Rect& valid) {
  // ReduceMosaicNoise is given the pattern as it was before the shift, so it has to come before
  // MoveMosaicPhase. The valid area then moves along with the samples: with a phase of column 1
  // and row 0, an area at x 16 is recorded at x 15.
  Check(FillMosaicBottom(mosaic, GetModelRawEdgeMargin(model), valid.bottom()));
  Check(ReduceMosaicNoise(run, mosaic, pattern, true));
  const CfaPhase phase = GetCfaPhase(pattern);
  MoveMosaicPhase(mosaic.Samples<uint16_t>(0), phase.column, phase.row);
  mosaic.SetValidRect(static_cast<double>(valid.x) - phase.column, static_cast<double>(valid.y) - phase.row,
                      static_cast<double>(valid.width), static_cast<double>(valid.height));
}

}  // namespace

ZelError CZelRawTiffDecodeProc::Prepare(CZelImage*) {
  ZelImageAreaRecord area{};
  if (!run().stream() || !ReadArea(run(), area)) return kZelError_DataMissing;
  const auto* file = dynamic_cast<const CZelFileStream*>(run().stream());
  if (!file || file->GetPath().IsEmpty()) return kZelError_NeedsFile;
  decoder_ = nullptr;
  const uint64_t end = EndOfPictures(*run().stream());
  // The offset is compared first because the length is an unsigned difference: with an end of 1000
  // and an offset of 1200 it would wrap round to a huge number.
  if (area.offset >= end ||
      codec::Failed(codec::JpegDecoderCreateFromFile(std::u16string(file->GetPath().view()),
                                                     static_cast<int64_t>(area.offset),
                                                     static_cast<int64_t>(end - area.offset), 0, decoder_)) ||
      codec::Failed(codec::JpegGetImageSize(decoder_.get(), frame_)) || !frame_.width || !frame_.height) {
    // The decoder may already exist when the size cannot be read or is zero, so it is dropped
    // here.
    decoder_ = nullptr;
    return kNotDecoded;
  }
  // Each pixel of the frame has two components, so a decoded row holds twice the frame's width in
  // samples, which is two sensor rows. A frame of 4082 by 1360 gives an area of 4082 by 2720.
  area.width = frame_.width;
  area.height = 2 * frame_.height;
  Remember(run(), prop::FullImageArea, area);
  return kZelError_None;
}

ZelError CZelRawTiffDecodeProc::Process(Band&) {
  // Moved into a local, the decoder is released on every way out, and another Process needs
  // another Prepare.
  const codec::JpegDecoder decoder = std::move(decoder_);
  uint32_t model = 0, bits = 0, process = 0, components = 0, precision = 0;
  ZelImageAreaRecord area{};
  if (run().Get(prop::ModelID, &model) != kZelError_None ||
      run().Get(prop::RawBitsPerSample, &bits) != kZelError_None || !ReadArea(run(), area))
    return kZelError_DataMissing;
  if (codec::Failed(codec::JpegGetProcessType(decoder.get(), process)) || process != codec::kJpegLossless ||
      codec::Failed(codec::JpegGetComponentCount(decoder.get(), components)) || components != 2 ||
      codec::Failed(codec::JpegGetPrecision(decoder.get(), precision)) || precision < 9 || precision > 16)
    return kNotDecoded;

  // The first half of a decoded row is a row of the sensor, the second half the next one: they lie one behind the
  // other.
  const tagZelSize size{frame_.width, 2 * frame_.height};
  const auto mosaic = CZelImage::CreateUncleared(size, 1, kZelPixelOrder_Interleaved, false, 16,
                                                 tagZelSize{size.width + 32, size.height + 32});
  // One decoded row fills two rows of the mosaic, hence the doubled stride: at a width of 4082 it
  // takes 4082 * 2 * 2 = 16328 bytes, and a mosaic row takes 8164.
  const codec::JpegImageDesc rows{.width = frame_.width,
                                  .height = frame_.height,
                                  .stride = 2 * mosaic->rowBytes,
                                  .bitsPerPixel = 32,
                                  .components = 2,
                                  .bitsPerSample = 16,
                                  .data = mosaic->planes[0],
                                  .byteSize = uint64_t{mosaic->rowBytes} * size.height};
  // Padding at the end of a mosaic row would put the second half of each decoded row in the wrong
  // columns, so rows must be exactly two bytes per sample wide before decoding starts.
  if (mosaic->rowBytes != size.width * 2 ||
      codec::Failed(codec::JpegDecodeLosslessFrame(decoder.get(), rows, static_cast<int32_t>(frame_.height))))
    return kNotDecoded;
  ScaleTo14Bits(*mosaic, precision);

  // These files do not tell which part of the sensor shows the picture; there are two sensors.
  constexpr uint32_t kPattern = 2;
  // Width alone tells the sensors apart, and every width other than 4082 gets the second set of
  // numbers.
  area.x = size.width == 4082 ? 9 : 16;
  area.y = 6;
  area.validWidth = size.width == 4082 ? 4064 : 2464;
  area.validHeight = size.width == 4082 ? 2704 : 1648;
  const Rect valid = ValidAreaOf(area, size.width, size.height);
  if (valid.empty()) return kNotDecoded;
  // The record keeps the size that ValidAreaOf returned, not the nominal one set above.
  area.validWidth = static_cast<uint32_t>(valid.width);
  area.validHeight = static_cast<uint32_t>(valid.height);
  Remember(run(), prop::FullImageArea, area);
  Remember(run(), prop::ColorFilterPattern, kPattern);

  FinishMosaic(run(), *mosaic, model, kPattern, valid);
  SetOutputImage(mosaic);
  return kZelError_None;
}

ZelError CZelORWDecodeProc::Prepare(CZelImage*) {
  ZelImageAreaRecord area{};
  if (!run().stream() || !ReadArea(run(), area)) return kZelError_DataMissing;
  auto* file = As<CZelFileStream>(run().stream());
  if (!file || file->GetPath().IsEmpty()) return kZelError_NeedsFile;
  // The engine made here stays until Finish drops it.
  model_ = MakeZel<CZel3EngineModel>(run().GetOr(prop::ModelID, 0), *file);
  size_ = {area.width, area.height};
  return kZelError_None;
}

ZelError CZelORWDecodeProc::Process(Band&) {
  uint32_t model = 0, bits = 0;
  ZelImageAreaRecord area{};
  if (run().Get(prop::ModelID, &model) != kZelError_None ||
      run().Get(prop::RawBitsPerSample, &bits) != kZelError_None || !ReadArea(run(), area))
    return kZelError_DataMissing;
  ZelRef<CZelImage> mosaic;
  Check(model_->DecodeRawToImage(run(), size_, {size_.width + 32, size_.height + 32}, mosaic));
  // The depth comes from the file's property here, while the TIFF step takes it from the frame.
  ScaleTo14Bits(*mosaic, bits);
  const Rect valid = ValidAreaOf(area, size_.width, size_.height);
  if (valid.empty()) return kNotDecoded;
  FinishMosaic(run(), *mosaic, model, run().GetOr(prop::ColorFilterPattern, 2), valid);
  SetOutputImage(mosaic);
  return kZelError_None;
}
