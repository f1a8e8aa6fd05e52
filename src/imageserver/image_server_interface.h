// What the rest of the engine can ask of an opened photo. The C interface and the combined pictures know this class
// only, so their tests put a double in its place. Operations that an image server does not offer answer 7.
#pragma once

#include <span>

#include "core/lock.h"
#include "core/object.h"
#include "core/path.h"
#include "core/stream.h"
#include "image/image_array.h"
#include "property/recipe.h"
#include "run/request_settings.h"

class CZelProfile;

class ICZelImageServer : public CZelObject {
 public:
  using Image = zel::ZelRef<CZelImage>;
  using Images = zel::ZelRef<CZelImageArray>;

  ICZelImageServer() : CZelObject(kZelObjectType_ImageServer) {}

  // 0 while the kind of the file is not known; then there is nothing to develop.
  virtual uint32_t GetFileKind() const = 0;
  virtual CZelLockObject& GetLockObject() = 0;
  // Whether the file has been read.
  virtual bool IsParsed() const = 0;
  // Whether it is a RAW file with planes of its own at the end.
  virtual bool IsPackage() const { return false; }
  // The path of the file, or null when the photo comes from memory. Hold the lock while using it.
  virtual const CZelPath* GetFilePath() const = 0;

  // Recipes: each fills an existing one.
  virtual ZelError GetFullRecipe(CZelRecipe& recipe);
  virtual ZelError GetFullRecipeWithoutMemoryRecipe(CZelRecipe& recipe);
  virtual ZelError GetMemoryRecipe(CZelRecipe& recipe);
  virtual ZelError GetMemoryRecipeWithSetup(CZelRecipe& recipe);
  virtual ZelError GetDefaultRecipe(CZelRecipe& recipe);
  virtual ZelError GetFileRecipe(CZelRecipe& recipe);
  virtual ZelError GetPartialRecipe(const CZelNumberArray& ids, CZelRecipe& recipe);
  virtual ZelError CanPasteRecipe(CZelRecipe& recipe, uint32_t mode, uint32_t* flag);
  virtual ZelError PasteRecipe(CZelRecipe& recipe);
  virtual ZelError SetRecipe(CZelRecipe* recipe);      // null sets everything back
  virtual ZelError ReplaceRecipe(CZelRecipe* recipe);  // null sets everything back
  virtual ZelError RevertRecipeToCaptured();
  virtual ZelError RevertRecipeItemToCaptured(ZelPropertyID id);
  virtual ZelError RevertRecipeItemOfSizeToCaptured();
  virtual ZelError RevertRecipeToLastSaved();
  virtual ZelError IsRecipeModified(uint32_t* flag);
  virtual ZelError IsRecipeModifiedEx(uint32_t mode, uint32_t* flag);
  virtual ZelError CanUseEmbeddedJpegForPreview(uint32_t* flag);
  virtual ZelError CommitRecipe();
  virtual ZelError CommitRecipeToStream(CZelStream& stream);

  // Pictures. `info` may be null.
  virtual ZelError ProcessImage(kZelImageSrc source, kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                Image& image);
  virtual ZelError ProcessImageWithImage(CZelImage& input, kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                         Image& image);
  virtual ZelError ProcessImageEx(kZelImageSrc source, kZelProcessSequenceType sequence, kZelProcessLV level,
                                  tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image);
  // The last two arguments serve callers inside the engine: a further input, and a place for an array of results.
  virtual ZelError ProcessImageWithImageEx(CZelImage& input, kZelProcessSequenceType sequence, kZelProcessLV level,
                                           tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image,
                                           CZelObject* extra = nullptr, Images* images = nullptr);
  virtual ZelError ProcessImageArrayWithImageArrayEx(CZelImageArray& inputs, kZelProcessSequenceType sequence,
                                                     kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                                     CZelProcessImageInfo* info, Images& images);
  // The bytes of an image in the file: 0 the main one, 1 to 3 smaller ones.
  virtual ZelError GetEmbeddedImage(uint32_t index, CZelStream& output);
  virtual ZelError CreateRawHistogramImage(CZelImage& source, Image& image);
  virtual ZelError GetProcessRectArrayForDisplayRect(tagZelFRect displayRect, CZelFRectArray& rects);

  // Caches and resources.
  virtual ZelError SetMemoryCacheLevel(uint32_t level);
  virtual ZelError ReleaseCache(uint32_t level);
  virtual ZelError CopyCacheDataTo(ICZelImageServer& target);
  virtual ZelError RefreshEachResourceData();
  virtual ZelError SetLooksetFile(const CZelPath& path);
  virtual ZelError SetLooksetUserProfile(CZelProfile* profile);
  virtual ZelError GetAdditionalLooksetArray(CZelWCHARArray& names, CZelNumberArray& ids);
  virtual ZelError GetAdditionalWhiteBalanceArray(CZelWCHARArray& names, CZelNumberArray& ids);

  // Clicked colours, histograms and work ahead of a request.
  virtual ZelError CanClickWhiteBalance(uint32_t* flag);
  virtual ZelError GetClickWhiteBalanceRecipe(tagZelPoint point, uint32_t trimIndex, CZelImage* displayed,
                                              CZelRecipe& recipe);
  virtual ZelError CanClickRGBGamma(uint32_t* flag);
  virtual ZelError GetClickRGBGammaRecipe(const ZelClickedColor& color, CZelRecipe& recipe);
  virtual ZelError CalculateClickWhiteBalance();
  virtual ZelError CalculateRawHistogram(CZelImage& image, std::span<double> bins);
  virtual ZelError SetupProcessParameter(ZelPropertyID item, CZelImage* image, CZelObject* object,
                                         CZelProcessImageInfo* info, CZelImageArray* images, Images* results);
  virtual ZelError IsSetupProcessParameterNeeded(uint32_t* flag);

  // Retouching.
  virtual ZelError StartCopyStampProcess(uint32_t mode);
  virtual ZelError StartCopyStampProcessEx(uint32_t mode);
  virtual ZelError EndCopyStampProcess();
  virtual ZelError ResetCopyStampProcessStep1();
  virtual ZelError ResetCopyStampProcessStep2();
  // 0 copy stamp, 1 local adjustments, 2 from a second image, 3 none yet.
  virtual uint32_t editMode() const { return 3; }
  virtual ZelError IsCopyStampMode(uint32_t* flag);
  virtual ZelError SetCopyStampMask(uint32_t shape, uint32_t size);
  virtual ZelError SetCopyStampMaskEx(uint32_t shape, uint32_t size, uint32_t strength);
  virtual ZelError ApplyCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination);
  virtual ZelError ApplyLineCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination);
  virtual ZelError ApplyCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                            tagZelPoint destination);
  virtual ZelError ApplyLineCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                                tagZelPoint destination);
  // `image` is made when it is null, else adjusted; `offset` is where it lies in the picture.
  virtual ZelError ApplyPartStamp(CZelImageArray& images, Image& image, tagZelPoint offset, tagZelPoint point);
  virtual ZelError ApplyLinePartStamp(CZelImageArray& images, Image& image, tagZelPoint offset, tagZelPoint point);
  virtual ZelError ApplyDustReduction(CZelImage& image, uint32_t mode, tagZelPoint point);
  virtual ZelError ApplyDustDeleteData(CZelImage& image);
  // Whether dust data can be applied, then undo, revert, redo, apply all; each may be null.
  virtual ZelError GetCopyStampCapability(uint32_t* dust, uint32_t* undo, uint32_t* revert, uint32_t* redo,
                                          uint32_t* applyAll);
  virtual ZelError RevertCopyStamp(CZelImage* image);
  virtual ZelError UndoCopyStamp(CZelImage* image);
  virtual ZelError RedoCopyStamp(CZelImage* image);
  virtual ZelError ApplyAllCopyStamp(CZelImage* image);
  virtual ZelError CommitCopyStamp();
  virtual ZelError GetPartAdjustmentGroupCount(uint32_t* count);
  virtual ZelError SelectPartAdjustmentGroup(uint32_t group);

  // Geometry.
  virtual ZelError CropRotateCheckPosition(tagZelPoint point, uint32_t* inside);
  virtual ZelError CropRotateAdjustPosition(tagZelPoint* point);
  virtual ZelError CropRotateAdjustXY(tagZelRect* rect);
  virtual ZelError CropRotateAdjustWH(tagZelRect* rect);
  virtual ZelError CropRotateAdjustCircularMask();
  virtual ZelError ConvertAtCapturePointToRecipePoint(tagZelFPoint point, tagZelFPoint* converted);
  virtual ZelError ConvertRecipePointToAtCapturePoint(tagZelFPoint point, tagZelFPoint* converted);
  virtual ZelError ConvertRecipeRectToAtCaptureRect(tagZelFRect rect, tagZelFRect* converted);

  // RAW movies: takes in what a frame says about itself, then makes the record for the player.
  virtual ZelError PrepareRawMovieFrame(uint32_t count, const uint32_t* types, const uint32_t* sizes,
                                        void* const* blocks);
  virtual ZelError CreateRawMovieParam(const ZelRawMovieFrame& frame, void** record, uint32_t* size);

  // What a host keeps with a photo.
  virtual ZelError SetObjectEventHandler(ZelFunction callback, void* context);
  virtual ZelError GetObjectEventHandler(ZelFunction* callback, void** context);
};

namespace zel {

// Opens the photo in a stream, of which the image server keeps a copy of its own.
ZelRef<ICZelImageServer> NewImageServer(CZelStream& stream);

}  // namespace zel
