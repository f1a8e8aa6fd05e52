/*
 * Develops RAW pictures by cropping the source and sending the crop through a graph of steps, of
 * which each pair holds one for the newest camera group and one for the others. Develop needs a
 * single graph, while previews, composites and retouched pictures are split into stages:
 * CropAndRun makes the first from decoded data, and the later ones work on its colours.
 * StagedInput stands before those later graphs and refuses data that have only been decoded. Where
 * dust data are replayed, this happens on the result of the last graph that the call runs.
 */
#include "pipeline/raw_develop_server.h"

#include <algorithm>

#include "base/luminance.h"
#include "base/parallel.h"
#include "base/vectorised.h"
#include "camera/model_groups.h"
#include "camera/request_names.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/graph_sequencer.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

ZEL_VECTORISED void AddLuminance(const uint16_t* const (&in)[3], uint16_t* const (&out)[4], int32_t width) {
  const uint16_t *red = in[0], *green = in[1], *blue = in[2];
  uint16_t *outRed = out[0], *outGreen = out[1], *outBlue = out[2], *luminance = out[3];
  for (int32_t x = 0; x < width; ++x) {
    const uint32_t r = red[x], g = green[x], b = blue[x];
    outRed[x] = static_cast<uint16_t>(r), outGreen[x] = static_cast<uint16_t>(g), outBlue[x] = static_cast<uint16_t>(b);
    luminance[x] = static_cast<uint16_t>(LuminanceFloor(r, g, b));
  }
}

// Demosaicing looks at the samples around a pixel. Where a mosaic ends with the picture, it goes on as in a mirror;
// nearly all sensors see more than the picture.
ZelRef<CZelImage> WithSamplesAround(ZelRef<CZelImage> mosaic) {
  constexpr int32_t kReach = 24;  // at an eighth of the size
  const tagZelFRect& valid = mosaic->validRect;
  // One side with fewer than 24 real samples is enough to have the whole mosaic bordered: a valid
  // area at x = 20 fails even if the other sides have plenty.
  if (valid.x >= kReach && valid.y >= kReach && valid.x + valid.width + kReach <= mosaic->width &&
      valid.y + valid.height + kReach <= mosaic->height)
    return mosaic;
  // Even, so that the cells of the colour filter stay in step.
  const auto most = static_cast<int32_t>(std::min(mosaic->width, mosaic->height) - 1) & ~1;
  // A mirror reaches no further than the picture less one sample. With a shorter side of 20, 19 is
  // made even and gives a margin of 18; a side of 1 gives 0.
  const int32_t margin = std::min(kReach, most);
  CZelImage::Margins margins{margin, margin, margin, margin};
  auto bordered = mosaic->CreateMirrorBorderedImage(margins);
  // `valid` still refers to the old mosaic, which the parameter keeps alive until the return.
  bordered->SetValidRect(valid.x + margin, valid.y + margin, valid.width, valid.height);
  bordered->workingCopy = 1;
  return bordered;
}

// The four planes that the RAW recipe works on, of a picture in colour.
ZelRef<CZelImage> MakeCompositeInput(const CZelImage& picture) {
  // Needs planes of 16 bits, as StagedInput makes them. The fourth plane is computed from the
  // colours even if the picture brought one along.
  auto made = NewWorkingPicture(picture, kZelColorModel_RGBPlus);
  Plane<const uint16_t> in[3];
  // Asking by colour code instead of by position puts red, green and blue in this order for BGR
  // pictures too.
  for (uint32_t c = 0; c < 3; ++c)
    in[c] = {reinterpret_cast<const uint16_t*>(picture.GetChannelPointerByCode(kZelChannel_Red + c)), picture.rowBytes,
             static_cast<int32_t>(picture.width), static_cast<int32_t>(picture.height)};
  Check(ParallelRows(static_cast<int32_t>(made->height), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      uint16_t* out[4];
      for (uint32_t c = 0; c < 4; ++c) out[c] = made->Samples<uint16_t>(c)[y];
      AddLuminance({in[0][y], in[1][y], in[2][y]}, out, in[0].width());
    }
  }));
  return made;
}

}  // namespace

using Image = CZelDevelopServer::Image;

Image CZelRawDevelopServer::RunGraph(const GraphPair& pair, CZelImage& source) const {
  const bool newest = ZelIsGen100GroupModel(run().GetOr(prop::ModelID, 0));
  const auto sequencer = MakeZel<CZelGraphSequencer>(server(), &source, newest ? pair.newest : pair.usual);
  Check(sequencer->Run());
  // A graph can end without an error and still have made no picture; callers rely on getting one.
  if (!sequencer->GetOutputImage()) throw CZelException(kZelError_OutOfMemory);
  return Image::Retain(sequencer->GetOutputImage());
}

Image CZelRawDevelopServer::CropAndRun(const Work& work, const GraphPair& pair) const {
  CZelImage& input = work.Input(kZelError_OutOfMemory);
  Image crop = CropDecodedImage(&input, work.area, ScaleOfDecoded(input));
  // The crop can only bring neighbours that the source has. Mosaics are therefore completed before
  // the graph demosaics them; pictures in colour go on as they are.
  if (crop->colorModel == kZelColorModel_Mosaic) crop = WithSamplesAround(std::move(crop));
  return RunGraph(pair, *crop);
}

Image CZelRawDevelopServer::Develop(const Work& work, bool composite) {
  return ZelReplayDustDeleteData(server(), CropAndRun(work, composite ? graphs().composite1st : graphs().normal));
}

Image CZelRawDevelopServer::StagedInput(CZelImage& input) const {
  // Small RAW data come out of their decoder in three channels too, but these are no colours yet.
  if (input.processedProcType == kStepDecoded ||
      (input.colorModel != kZelColorModel_RGB && input.colorModel != kZelColorModel_BGR &&
       input.colorModel != kZelColorModel_RGBPlus))
    throw CZelException(kZelError_NotSupported);
  // The caller's picture is not altered. Widening makes a new one; where none was needed, a
  // duplicate is taken before the pixel order is changed in place.
  Image image = input.bitsPerSample == 16 ? Image::Retain(&input) : input.CreateConverted16Bit();
  if (!image->IsPlanar()) {
    if (image.get() == &input) image = input.Duplicate();
    Check(image->ConvertPixelOrder(kZelPixelOrder_Planar, 0));
  }
  return image;
}

Image CZelRawDevelopServer::ProcessExpComposite(const Work& work) {
  if (work.level == kZelProcessLV_1st) return Develop(work, true);
  CZelImage& given = work.Input();
  // The first level gave the picture its size: below that of the graph, it is to be sharpened less.
  const RunValues& values = run().values;
  // An output 1500 wide from a source rectangle 6000 wide gives 0.25. If the ratio of the graph
  // stands for 0.5, the steps are told to work at 0.25. The maximum keeps an empty rectangle from
  // dividing by zero.
  const double scale = values.outputSize.width / static_cast<double>(std::max(values.sourceRect.width, 1));
  if (scale < ZelProcessRatioScale(values.ratio)) WorkAtScale(scale);
  const Image input = MakeCompositeInput(*StagedInput(given));
  return RunGraph(graphs().composite2nd, *input);
}

Image CZelRawDevelopServer::CropForSecondStage(const Work& work, CZelImage& input) {
  return CropDecodedImageWithMargins(input, work.area);
}

Image CZelRawDevelopServer::RunSecondStage(const Work& work) {
  // Checked and brought to planes of 16 bits before the crop, so that the margins are mirrored
  // from samples the graph can take.
  const Image input = StagedInput(work.Input());
  return RunGraph(graphs().fast2nd, *CropForSecondStage(work, *input));
}

Image CZelRawDevelopServer::ProcessFastPreview(const Work& work) {
  // The first level goes out without the dust data being replayed; that is left to the level that
  // finishes the picture.
  if (work.level == kZelProcessLV_1st) return CropAndRun(work, graphs().fast1st);
  return ZelReplayDustDeleteData(server(), RunSecondStage(work));
}

Image CZelRawDevelopServer::RunBothStages(const Work& work, bool decoded) {
  if (!decoded) return RunSecondStage(work);
  const Image first = CropAndRun(work, graphs().fast1st);
  // CropDecodedImageWithMargins divides the wanted scale by this one. With 0.25 for both, the
  // quotient is 1 and the second stage does not resize what the first has already made small.
  first->scale = run().values.requestScale;  // as the host would hand it back
  // The caller's work stays as it is. The copy points at the first picture without owning it, so
  // `first` has to live until the second stage is through.
  Work second = work;
  second.input = first.get();
  return RunSecondStage(second);
}

Image CZelRawDevelopServer::ProcessCopyStamp(const Work& work) {
  const CZelImage& input = work.Input();
  if (work.level != kZelProcessLV_1st) return FinishStamped(work, StampInput::Cropped);
  // A mosaic has to pass both stages, whereas a picture in colour is taken as the result of the
  // first and enters at the second.
  return RunBothStages(work, input.colorModel == kZelColorModel_Mosaic);
}

Image CZelRawDevelopServer::ProcessPartAdjustment(const Work& work) {
  if (work.level != kZelProcessLV_1st) return AdjustParts(work);
  const CZelImage& input = work.Input();
  StageRun preview(run());  // the steps work as for a preview
  preview.values.sequenceType = kZelProcessSequenceType_FastPreview;
  // The colour model alone does not tell whether the first stage is still to come: small RAW data
  // are decoded into three channels. The sequence type that the picture carries settles it for
  // them.
  return ZelReplayDustDeleteData(server(),
                                 RunBothStages(work, input.colorModel == kZelColorModel_Mosaic ||
                                                         input.processSequenceType == kZelProcessSequenceType_Decode));
}
