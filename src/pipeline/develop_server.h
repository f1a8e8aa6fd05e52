// CZelDevelopServer turns one request of an opened photo into a picture. There is one class for each kind of source;
// the factory chooses. The image server makes one for every request and lets it go afterwards.
//
// A request runs through three layers: ProcessImage looks at the retouching (develop_entry.cpp), RunDevelop decodes,
// develops and finishes the picture (develop_stages.cpp), DevelopBySequenceType calls the operation for the kind of
// work. Subclasses provide the operations. All that they and their helpers make they return, and failures are thrown;
// ProcessImage and DecodeWholeSource answer codes.
#pragma once

#include <optional>

#include "base/geometry.h"
#include "image/image_array.h"
#include "proc/raw/raw_values.h"
#include "retouch/parts/part_applyer.h"
#include "run/model_object.h"
#include "run/stage_run.h"

class CZelDevelopServer : public CZelObject {
 public:
  using Image = zel::ZelRef<CZelImage>;
  using Images = zel::ZelRef<CZelImageArray>;

  explicit CZelDevelopServer(zel::ZelRef<CZelPropertyServer> server);

  // Develops the request that the property server describes, with the retouching that the photo's settings hold.
  // `input` may be null: then the source is decoded. Its pixels are changed only when its workingCopy says that it
  // belongs to this run. `extra` and `images` may be null. `output` is empty on failure, and never shares its pixels
  // with the input.
  ZelError ProcessImage(CZelImage* input, Image& output, CZelObject* extra, Images* images, uint32_t gpuMode);

  // The full view as its file holds it, for later requests to start from.
  ZelError DecodeWholeSource(Image& output);

  // A small picture of the source that some corrections compare with; kept by the photo for later requests. The source
  // is decoded unless `input` is all of it.
  Image MakeShrinkImage(CZelImage* input);

  // The size at which the request is developed and retouched, against the full one.
  virtual double GetOutputScale() const;

 protected:
  ~CZelDevelopServer() override = default;
  CZelPropertyServer& run() const { return *server_; }
  const zel::ZelRef<CZelPropertyServer>& server() const { return server_; }

  // The part of the source that an operation develops, and the size it has to have.
  struct Area {
    tagZelFRect rect{};   // in pixels of the decoded source
    tagZelFPoint size{};  // of the whole request before it was turned and cut
    double trimFactor = 1;
    double scale = 1;  // of the output against the source
  };
  struct Work {
    uint32_t level = kZelProcessLV_All;  // 1: the first stage of a staged request
    CZelImage* input = nullptr;          // the decoded source, or what an earlier stage made
    Area area;
    CZelObject* extra = nullptr;  // the request's array of images, for part adjustments
    uint32_t gpuMode = 0;

    // The input of work that needs one.
    CZelImage& Input(ZelError missing = kZelError_PartMissing) const {
      if (!input) throw CZelException(missing);
      return *input;
    }
  };

  // One for each kind of work; they throw 1 where a kind of source does not offer it.
  virtual Image Decode();
  virtual Image ProcessCVX(const Work&) { return NotProvided(); }
  virtual Image ProcessFastPreview(const Work&) { return NotProvided(); }
  virtual Image ProcessLensPreview(const Work&) { return NotProvided(); }
  virtual Image ProcessCopyStamp(const Work&) { return NotProvided(); }
  virtual Image ProcessRGBHistogram(const Work&) { return NotProvided(); }
  virtual Image ProcessRAWHistogram(const Work&) { return NotProvided(); }
  virtual Image ProcessNormal(const Work&) { return NotProvided(); }
  virtual Image ProcessExpComposite(const Work&) { return NotProvided(); }
  virtual Image ProcessPartAdjustment(const Work&) { return NotProvided(); }
  [[noreturn]] static Image NotProvided() { throw CZelException(kZelError_NotProvided); }

  // ---- where the request lies in its source (source_area.cpp) ----
  // The whole pixels of the picture's valid rectangle that show the area, at least one; of a mosaic, those that it has
  // at the RAW size. `imageScale` is that of the picture against the source. Writes what they show to
  // RunValues::sourceArea.
  tagZelRect FindArea(const CZelImage& image, const Area& area, double imageScale) const;
  // From here on the steps work at this scale, whatever the ratio.
  void WorkAtScale(double scale) const;

  // ---- shaping what goes in and comes out (output_shape.cpp) ----
  // The area at the scale of the output, a mosaic at its own; throws 3 without a picture. See FindArea.
  Image CropDecodedImage(CZelImage* image, const Area& area, double imageScale = 1) const;
  // The same for what FindArea answered.
  Image CutOut(CZelImage* image, tagZelRect part, double scale) const;
  // The same of an earlier stage's picture, with mirrored pixels around it for filters; it may be changed.
  Image CropDecodedImageWithMargins(CZelImage& image, const Area& area) const;
  static Image WithMargins(Image crop);
  static tagZelSize ScaledSize(const tagZelRect& part, double scale);
  // The valid part alone, in the size that the request asks for.
  Image ResizeToOutputSize(Image image) const;
  Image ConvertOutputBitDepth(Image image) const;

  // ---- the later stages of work on retouching: the input is developed already (retouching_stages.cpp) ----
  enum class StampInput { Whole, Cropped };
  Image FinishStamped(const Work& work, StampInput taken);
  Image AdjustParts(const Work& work);

  // ---- copy stamps (area_develop.cpp) ----
  // What the request began with: areas beside it are developed from the same.
  struct StampSources {
    CZelImage* input;
    CZelObject* extra;
    zel::RunValues values;
    std::optional<zel::CellValues> inputGains;  // as the request began: a develop changes them
  };
  // On the upright picture of the request, at the scale of the run. Throws 13 when a stamp copies from an area that
  // cannot be had.
  Image ReplayCopyStamps(Image image, const StampSources* sources = nullptr);

 private:
  struct Pass {
    const StampSources* stamps = nullptr;  // null: it shows none
    bool makesStampSource = false;         // the picture is not the host's: it keeps its depth and gets no record
  };
  Image RunDevelop(CZelImage* input, CZelObject* extra, Images* images, uint32_t gpuMode, const Pass& pass);
  Image DevelopArea(const StampSources* sources, const zel::Rect& area);
  Image DevelopBySequenceType(const Work& work);
  // `given`: the area is known already, only what follows from it is worked out.
  Area MeasureRequest(const Area* given) const;
  Image DecodeSource();
  Image FinishDeveloped(const StampSources* stamps, Image image);
  // Gives the run its shrink image, where it needs one and has none.
  void CacheShrinkImage(CZelImage* input);
  void TellSourceArea(const tagZelFRect& rect, const Area& area) const;
  // The part of a photo that the first level of a preview shows when `asked` is requested.
  static tagZelFRect ShownPart(const tagZelRect& asked, tagZelSize photo);
  // False when `input` is the first level of a preview and lacks a part of the request.
  bool HoldsRequest(const CZelImage& input, double scale = 1) const;
  void DescribeHdr(CZelImage& image) const;
  Image MakeOrdinary(Image output) const;
  void AppendHdrRecord(Images* images) const;
  void DescribeOutput(double inputScale, CZelImage& image) const;

  // ---- with the GPU module (gpu_develop.cpp) ----
  Image DevelopNormally(const Work& work);
  Image DevelopOnGpu(const Work& work);
  Image DevelopSourceOnGpu(CZelImage& source);

  // ---- the mask of a whole picture (special_processing.cpp); where there is none, the arrays are null ----
  Images FindMapsForMask(CZelImage* input);
  // The record of the shot and the mask.
  Images MakeMask(const CZelImageArray& maps, CZelImage& developed);
  Image TransformMapImage(const CZelImage& map);

  const zel::ZelRef<CZelPropertyServer> server_;
  zel::StageRun stage_{*server_};  // of the whole request: takes what source_area.cpp finds out on the way
  CZelPartAdjustmentApplyer parts_;
};

// The develop server for a request; null when the kind of file or image source has none. `model` may be null.
zel::ZelRef<CZelDevelopServer> ZelCreateDevelopServer(const zel::ZelRef<CZelPropertyServer>& server,
                                                      const zel::ZelRef<CZelModelObject>& model);

namespace zel {

uint32_t FileKindOf(CZelPropertyServer& run);
constexpr bool IsEmbedded(kZelImageSrc source) {
  return source == kZelImageSrc_Preview || source == kZelImageSrc_DCFThumbnail;
}
// The size of the picture that the run asks for (full view, thumbnail ...), after the steps of a ZelSizeIndex.
tagZelSize SourceSizeOf(CZelPropertyServer& run, int32_t sizeIndex);
// RAW data are developed, not a picture embedded in the file.
bool IsRawDevelop(CZelPropertyServer& run);

}  // namespace zel
