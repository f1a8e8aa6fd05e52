// The RAW data of camera files as the first picture of a develop: one plane of samples, or three of data that the
// camera stored at a reduced size.
#include <algorithm>

#include "base/levels.h"
#include "base/parallel.h"
#include "camera/model_table.h"
#include "camera/request_names.h"
#include "container/or3_parse_record.h"
#include "container/picture_end.h"
#include "image/image_kind.h"
#include "image/resample.h"
#include "modules/orx_decoder.h"
#include "pipeline/codec_reports.h"
#include "pipeline/decoding_server.h"
#include "proc/detail/wavelet_noise.h"
#include "proc/raw/decode/lossless_decode.h"
#include "proc/raw/decode/lossless_mosaic.h"
#include "proc/raw/decode/mosaic_finish.h"
#include "proc/raw/decode/stored_colours.h"
#include "proc/raw/decode/supplied_mosaic.h"
#include "proc/raw/decode/tiff_raw_decode.h"
#include "proc/raw/demosaic/demosaic_fast.h"
#include "proc/raw/demosaic/demosaic_half.h"
#include "property/preset_records.h"
#include "step/step_chain.h"

using namespace zel;

namespace {

using Image = ZelRef<CZelImage>;
constexpr int32_t kThumbnailMargin = 16;
constexpr uint32_t kMovieDepth = 14;

template <class Step>
Image DecodeWith(const ZelRef<CZelPropertyServer>& server) {
  // The step gets no picture from here; it finds its source through the server. Success without an
  // output is turned into an error, so callers need no test for null.
  const auto step = MakeZel<Step>(server);
  Check(step->Execute());
  if (!step->outputImage()) throw CZelException(kZelError_PartMissing);
  // The result takes its own reference, because the step that owns the picture goes away on
  // return.
  return Image::Retain(step->outputImage());
}

uint32_t ModelOf(CZelPropertyServer& run) { return run.GetOr(prop::ModelID, 0); }

// The mosaic with mirrored samples around it, which the steps that shrink it look at.
Image AddMargins(const CZelImage& mosaic) {
  CZelImage::Margins margins{kThumbnailMargin, kThumbnailMargin, kThumbnailMargin, kThumbnailMargin};
  auto bordered = mosaic.CreateMirrorBorderedImage(margins);
  // The valid area moves along with the samples, so that the mirrored rim serves as neighbours and
  // does not count as picture.
  bordered->SetValidRect(mosaic.validRect.x + kThumbnailMargin, mosaic.validRect.y + kThumbnailMargin,
                         mosaic.validRect.width, mosaic.validRect.height);
  return bordered;
}

template <class Step, class Options>
Image Demosaic(const ZelRef<CZelPropertyServer>& server, const Options& options, const CZelImage& mosaic) {
  StepChain chain(server);
  chain.Add<Step>(options);
  // The mirrored rim has done its work once the step is through. Cutting to the valid area takes
  // it off again, so the caller gets the picture alone.
  return chain.Run(*AddMargins(mosaic))->CreateValidRectImage();
}

// Green beside red becomes the first cell.
void AlignColourFilter(CZelImage& mosaic, uint32_t pattern, const ZelImageAreaRecord& area) {
  const CfaPhase phase = GetCfaPhase(pattern);
  MoveMosaicPhase(mosaic.Samples<uint16_t>(0), phase.column, phase.row);
  // The origin of the area follows the samples. With a phase of column 1 and row 0, an area that
  // began at x = 72 begins at 71 and its y stays.
  mosaic.SetValidRect(area.x - static_cast<double>(phase.column), area.y - static_cast<double>(phase.row),
                      area.validWidth, area.validHeight);
}

}  // namespace

// Thumbnails of TIFFRAW and OR2 have a decoding step of their own. The functions for ORW, OR3 and
// movies look at the image source themselves and derive the thumbnail from a mosaic.
CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeRaw(uint32_t fileKind) {
  const bool thumbnail = server_->values.imageSource == kZelImageSrc_Thumbnail;
  switch (fileKind) {
    case kZelFileKind_ORW:
      return DecodeORW();
    case kZelFileKind_TIFFRAW:
      return thumbnail ? DecodeWith<CZelTwainDecodeProc>(server_) : DecodeWith<CZelRawTiffDecodeProc>(server_);
    case kZelFileKind_OR2:
      if (thumbnail) return DecodeWith<CZelTwainDecodeProc>(server_);
      // Only the value 1 leads to the small RAW decoder; a file without the property is decoded as
      // a full mosaic.
      return server_->GetOr(prop::IsSmallRaw, 0) == 1 ? DecodeSmallRaw() : DecodeWith<CZelLosslessDecodeProc>(server_);
    case kZelFileKind_OR3:
      return DecodeOR3();
    case kZelFileKind_RAWMovie:
      return DecodeRawMovieFrame();
    default:
      throw CZelException(kZelError_NotSupported);
  }
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeORW() {
  Image mosaic = DecodeWith<CZelORWDecodeProc>(server_);
  if (server_->values.imageSource != kZelImageSrc_Thumbnail) return mosaic;
  ZelImageAreaRecord area;
  if (!FindArea(prop::ImageArea, area)) throw CZelException(kZelError_NotSupported);
  // This has to come before the shrinking: Demosaic adds its margins around the valid area and
  // cuts the result to it, so samples outside the picture would otherwise end up in the thumbnail.
  // Full views leave above with the area that the decoding step gave them.
  mosaic->SetValidRect(area.x, area.y, area.validWidth, area.validHeight);
  return ShrinkToThumbnail(*mosaic, true);
}

CZelImageDecodingServer::Image CZelImageDecodingServer::ShrinkToThumbnail(const CZelImage& mosaic,
                                                                          bool applyGains) const {
  using Half = ZelHalfDemosaicOptions;
  // Black is subtracted in either case, while the gains are up to the caller: ORW thumbnails ask
  // for them here, movie frames do not.
  return Demosaic<CZelInterpolateHalfProc>(server_,
                                           Half{.reduction = kZelProcessRatio_Eighth,
                                                .applyGains = applyGains,
                                                .subtractBlack = true,
                                                .colours = Half::Colours::RGB},
                                           mosaic);
}

// Luminance and two colour differences at full precision. Filters look past the edges, so these are repeated.
CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeSmallRaw() {
  constexpr uint32_t kMargin = 64;
  const ZelImageAreaRecord area = AreaOf(prop::ImageArea);
  codec::DecodeRequest request{.sampleFormat = 1, .photometric = 2, .mode = 4};
  request.frameOffset = area.offset;
  request.frameLength = area.size;
  request.pictureEnd = EndOfPictures(*server_->stream());
  // Data without a record of slices leave these fields of the request at their defaults.
  if (MosaicSlices slices{}; server_->ReadRecord(kZelPropertyRawSlices, &slices)) {
    request.fullSlices = slices.count;
    request.sliceWidth = slices.width;
    request.lastSliceWidth = slices.lastWidth;
  }
  request.outputWidth = area.width;
  request.outputHeight = area.height;
  request.wholeFrame = GetModelIndex(ModelOf(*server_)) >= 51;
  Image decoded;
  {
    CodecReports reports(*server_);
    uint32_t kind = 0;
    Check(ZelComplibDecodeStream(reports.holder, server_->stream(), 0, request, decoded, kind));
  }
  // The copy below reads three planes of 16 bits. Another count of channels or another depth is
  // refused, and interleaved samples are first put into planes.
  if (!decoded || decoded->channels != 3 || decoded->bitsPerSample != 16) throw CZelException(kZelError_NotInitialized);
  if (!decoded->IsPlanar()) Check(decoded->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  // Memory that is not cleared will do, because the loops write each row in full: 64 repeated
  // samples, the decoded row, and 64 repeated samples again.
  Image output = CZelImage::CreateUncleared({decoded->width + 2 * kMargin, decoded->height + 2 * kMargin},
                                            decoded->colorModel, kZelPixelOrder_Planar, true, 16);
  for (uint32_t c = 0; c < 3; ++c) {
    const auto in = decoded->Samples<const uint16_t>(c);
    const auto out = output->Samples<uint16_t>(c);
    Check(ParallelRows(out.height(), [&](int32_t begin, int32_t end) {
      for (int32_t y = begin; y < end; ++y) {
        // Clamping the row repeats the first and the last one above and below the picture: output
        // row 10 reads row 0, and output row 70 reads row 6.
        const uint16_t* from = in[std::clamp(y - static_cast<int32_t>(kMargin), 0, in.height() - 1)];
        uint16_t* to = std::fill_n(out[y], kMargin, from[0]);
        to = std::copy_n(from, in.width(), to);
        std::fill_n(to, kMargin, from[in.width() - 1]);
      }
    }));
  }
  // The area is given within the decoded data, which now begin 64 samples further in: an area at x
  // = 0 becomes valid from 64.
  output->SetValidRect(area.x + static_cast<double>(kMargin), area.y + static_cast<double>(kMargin), area.validWidth,
                       area.validHeight);
  constexpr uint32_t kStriped = 29;  // the index of a model whose colours have stripes
  // This comes last, when the repeated edges are in place for the filter to look at. It changes
  // the third plane alone.
  if (GetModelIndex(ModelOf(*server_)) == kStriped) Check(WaveletNoiseReduce(output->Samples<uint16_t>(2)));
  return output;
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeCodedTrack(const ZelOR3PictureHeader& header,
                                                                         const ZelImageAreaRecord& area) {
  const std::vector<uint8_t> block = ReadBlock(area);
  // An empty area would pass the size test below, so it is refused first. That test multiplies in
  // 64 bits, where large sides cannot overflow, and allows up to four times the pixels of the
  // header: with 3000 by 2000 there, an area of 24 million samples still passes.
  if (area.width == 0 || area.height == 0) throw CZelException(kZelError_DataMissing);
  // The maker note tells the size of the sensor; a damaged one would cost gigabytes, however small the track.
  if (uint64_t{area.width} * area.height / 4 > uint64_t{header.width} * header.height)
    throw CZelException(kZelError_NotAnImage);
  // Without room between the rows: the decoder writes them as they come. Samples that it does not write are 0.
  auto image =
      CZelImage::Create({area.width, area.height}, kZelColorModel_Mosaic, kZelPixelOrder_Interleaved, false, 16);
  // The decoder is told how many bytes the plane has. The row length is widened before it is
  // multiplied, so the product does not wrap at 32 bits.
  const ZelError error =
      ZelDecodeOrxData(header, ByteView(block), image->planes[0], uint64_t{image->rowBytes} * image->height);
  if (error == kZelError_None) return image;
  IfPossible(error);
  // Has to be noted before the throw. The decoder's own code does not go on from here; the caller
  // sees kZelError_NotAnImage.
  server_->SetIfHeld(prop::RunDecodeFailed, 1);
  throw CZelException(kZelError_NotAnImage);  // a host then shows the embedded preview
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeOR3() {
  const bool thumbnail = server_->values.imageSource == kZelImageSrc_Thumbnail;
  const auto* file = static_cast<const ZelOR3ParseRecord*>(server_->GetValuePointer(kZelPropertyOR3ParseRecord));
  // A supplied mosaic can replace the coded track of a full view and brings its own area, but it
  // is not considered for thumbnails. Otherwise a thumbnail takes track 1 with the reduced area,
  // and the rest take track 2 with the full area.
  const auto supplied = thumbnail ? std::nullopt : SuppliedMosaicArea(*server_);
  const ZelImageAreaRecord area =
      supplied.value_or(AreaOf(thumbnail ? kZelPropertyReducedImageArea : kZelPropertyFullImageArea));
  if (!file) throw CZelException(kZelError_DataMissing);
  Image output =
      supplied ? SuppliedMosaic(*server_) : DecodeCodedTrack(file->tracks[thumbnail ? 1 : 2].pictureHeader, area);
  constexpr uint32_t kDarkRows = 93;
  // Done before the colour filter is aligned, since that can move the rows and the repair counts
  // from the first one.
  if (!thumbnail && GetModelIndex(ModelOf(*server_)) == kDarkRows) RepairFirstRows(output->Samples<uint16_t>(0));
  // The pattern has to belong to the track that was decoded, as the reduced track has a property
  // of its own. It stays 0 when the file does not tell it.
  uint32_t pattern = 0;
  server_->ReadIfPresent(thumbnail ? prop::ReducedColorFilterPattern : prop::ColorFilterPattern, &pattern);
  AlignColourFilter(*output, pattern, area);
  // Thumbnails leave in colour, full views as a mosaic. At the full ratio the reduced track is
  // demosaiced without being made smaller; other ratios take the half-size step. Both run through
  // Demosaic, which adds the margins and removes them.
  if (thumbnail && server_->values.ratio == kZelProcessRatio_Full) {
    output = Demosaic<CZelInterpolateFullLowQualityProc>(
        server_, ZelFastDemosaicOptions{.subtractBlack = true, .reduceToRawSize = false, .withLuminance = false},
        *output);
  } else if (thumbnail) {
    using Half = ZelHalfDemosaicOptions;
    output = Demosaic<CZelInterpolateHalfProc>(
        server_, Half{.applyGains = false, .subtractBlack = true, .colours = Half::Colours::RGB}, *output);
  }
  // MeasureSecondPicture looks for the main picture by this kind and throws when it finds none, so
  // the mark is needed for shots with dual photodiodes.
  if (server_->GetOr(prop::HasDualPhotodiodeImage, 0) != 0) output->imageKind = kImageKind_Decoded;
  return output;
}

CZelImageDecodingServer::Image CZelImageDecodingServer::DecodeRawMovieFrame() {
  const auto* file = static_cast<const ZelOR3ParseRecord*>(server_->GetValuePointer(kZelPropertyOR3ParseRecord));
  if (!file) throw CZelException(kZelError_DataMissing);
  const ZelOR3Track& track = file->MainMovieTrack();
  const ZelImageAreaRecord area = AreaOf(prop::FullImageArea);
  Image output = DecodeCodedTrack(track.pictureHeader, area);
  // Depths from 14 on are refused, which keeps the shift below positive. It brings the samples to
  // the range of 14 bits: at a depth of 12 they move by 2, and 4095 becomes 16380.
  if (track.pictureHeader.depth >= kMovieDepth) throw CZelException(kZelError_NotInitialized);
  output->ShiftSamplesLeft(kMovieDepth - track.pictureHeader.depth);
  AlignColourFilter(*output, server_->GetOr(prop::ColorFilterPattern, 0), area);
  if (server_->values.imageSource != kZelImageSrc_Thumbnail) return output;
  output = ShrinkToThumbnail(*output, false);  // the graph of thumbnails has a white balance of its own
  // The ratio applies to the thumbnail that is already shrunk, not to the frame. Sides are kept
  // from vanishing: 3 pixels at an eighth would be 0.375 and become 1.
  const double scale = ZelProcessRatioScale(server_->values.ratio);
  if (scale == 1) return output;
  return output->CreateResizedImage(
      {std::max(ToInt<uint32_t>(output->width * scale), 1u), std::max(ToInt<uint32_t>(output->height * scale), 1u)},
      kResample_Cubic);
}
