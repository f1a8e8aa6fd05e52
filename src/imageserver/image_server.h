// CZelImageServer, one opened photo: its file, the layers of its settings, and what was worked out for developing it.
// Hosts reach it through its operations; the functions of this room work on its fields, whose groups stand in
// photo_state.h. A function that needs one group only takes that.
//
// Whoever reads or writes a field holds the lock of the photo (LockScope), also while another field of the same photo
// is worked out. Nobody holds it while a picture develops: a run works on copies (see develop_parameters.h).
#pragma once

#include "imageserver/image_server_interface.h"
#include "imageserver/photo_state.h"
#include "run/model_object.h"

class CZelImageServer final : public ICZelImageServer, public zel::PhotoLayers {
 public:
  // Looks at the name of the file only. A null stream, or no memory, gives an object that is not valid.
  explicit CZelImageServer(CZelStream* stream);

  // A photo of its own with copies of all layers, and the same tables as long as neither side changes them.
  zel::ZelRef<CZelObject> Clone() const override;

  uint32_t GetFileKind() const override;
  CZelLockObject& GetLockObject() override { return *lock; }
  bool IsParsed() const override;
  bool IsPackage() const override { return facts.package; }
  const CZelPath* GetFilePath() const override;

  // ---- getting ready (refresh.cpp) ----
  // Reads the file on first use and brings everything derived up to date; every operation that needs the file begins
  // with it.
  ZelError Refresh();
  // Drops all that a file gives which the engine cannot develop.
  void CleanUpParseData();

  // ---- properties (property_reads.cpp, property_writes.cpp) ----
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  ZelError GetRetainedPropertyObject(ZelPropertyID id, uint32_t index, zel::ZelRef<CZelObject>& object) override;
  ZelError HasPropertyData(ZelPropertyID id, uint32_t* has) override;
  ZelError GetPropertyState(ZelPropertyID id, uint32_t* state) override;
  ZelError IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) override;
  ZelError SetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data) override;
  ZelError SetPropertyState(ZelPropertyID id, uint32_t state) override;
  ZelError SetImageType(uint32_t kind) override;

  // ---- settings as a whole (recipe_output.cpp, recipe_paste.cpp, recipe_changes.cpp, recipe_commit.cpp) ----
  ZelError GetPartialRecipe(const CZelNumberArray& ids, CZelRecipe& recipe) override;
  ZelError GetGroupRecipe(CZelNumberArray& groups, CZelObject& recipe) override;
  ZelError GetFullRecipe(CZelRecipe& recipe) override;
  ZelError GetFullRecipeWithoutMemoryRecipe(CZelRecipe& recipe) override;
  ZelError GetMemoryRecipe(CZelRecipe& recipe) override;
  ZelError GetMemoryRecipeWithSetup(CZelRecipe& recipe) override;
  ZelError GetDefaultRecipe(CZelRecipe& recipe) override;
  ZelError GetFileRecipe(CZelRecipe& recipe) override;
  ZelError CanPasteRecipe(CZelRecipe& recipe, uint32_t id, uint32_t* flag) override;
  ZelError PasteRecipe(CZelRecipe& recipe) override;
  ZelError SetRecipe(CZelRecipe* recipe) override;
  ZelError ReplaceRecipe(CZelRecipe* recipe) override;
  ZelError RevertRecipeToCaptured() override;
  ZelError RevertRecipeItemToCaptured(ZelPropertyID id) override;
  ZelError RevertRecipeItemOfSizeToCaptured() override;
  ZelError RevertRecipeToLastSaved() override;
  ZelError IsRecipeModified(uint32_t* flag) override;
  ZelError IsRecipeModifiedEx(uint32_t mode, uint32_t* flag) override;
  ZelError CanUseEmbeddedJpegForPreview(uint32_t* flag) override;
  ZelError CommitRecipe() override;
  ZelError CommitRecipeToStream(CZelStream& stream) override;

  // ---- pictures (process_image.cpp) ----
  ZelError ProcessImage(kZelImageSrc source, kZelProcessLV level, tagZelRect rect, tagZelSize size,
                        Image& image) override;
  ZelError ProcessImageWithImage(CZelImage& input, kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                 Image& image) override;
  ZelError ProcessImageEx(kZelImageSrc source, kZelProcessSequenceType sequence, kZelProcessLV level, tagZelRect rect,
                          tagZelSize size, CZelProcessImageInfo* info, Image& image) override;
  ZelError ProcessImageWithImageEx(CZelImage& input, kZelProcessSequenceType sequence, kZelProcessLV level,
                                   tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image,
                                   CZelObject* extra = nullptr, Images* images = nullptr) override;
  // image_arrays.cpp
  ZelError ProcessImageArrayWithImageArrayEx(CZelImageArray& inputs, kZelProcessSequenceType sequence,
                                             kZelProcessLV level, tagZelRect rect, tagZelSize size,
                                             CZelProcessImageInfo* info, Images& images) override;

  // ---- for players of RAW movies (refresh.cpp, raw_movie.cpp) ----
  ZelError PrepareRawMovieFrame(uint32_t count, const uint32_t* types, const uint32_t* sizes,
                                void* const* blocks) override;
  ZelError CreateRawMovieParam(const ZelRawMovieFrame& frame, void** record, uint32_t* size) override;

  // ---- work ahead of a develop (set_up.cpp, reference_picture.cpp) ----
  ZelError IsSetupProcessParameterNeeded(uint32_t* flag) override;
  ZelError SetupProcessParameter(ZelPropertyID item, CZelImage* image, CZelObject* object, CZelProcessImageInfo* info,
                                 CZelImageArray* images, Images* results) override;
  // The pictures of `images` and the reference picture (kind 7) in a new array; none where the photo needs no
  // reference.
  ZelError FillImageArray(const CZelImageArray* images, const CZelProcessImageInfo* info, Images* results);

  // ---- without developing (embedded_images.cpp, geometry_services.cpp) ----
  ZelError GetEmbeddedImage(uint32_t index, CZelStream& output) override;
  ZelError CreateRawHistogramImage(CZelImage& source, Image& image) override;
  ZelError CropRotateCheckPosition(tagZelPoint point, uint32_t* inside) override;
  ZelError CropRotateAdjustPosition(tagZelPoint* point) override;
  ZelError CropRotateAdjustXY(tagZelRect* rect) override;
  ZelError CropRotateAdjustWH(tagZelRect* rect) override;
  ZelError CropRotateAdjustCircularMask() override;
  ZelError ConvertAtCapturePointToRecipePoint(tagZelFPoint point, tagZelFPoint* converted) override;
  ZelError ConvertRecipePointToAtCapturePoint(tagZelFPoint point, tagZelFPoint* converted) override;
  ZelError ConvertRecipeRectToAtCaptureRect(tagZelFRect rect, tagZelFRect* converted) override;

  // ---- retouching (editing_mode.cpp, process_rects.cpp) ----
  ZelError StartCopyStampProcess(uint32_t wanted) override;
  ZelError StartCopyStampProcessEx(uint32_t wanted) override;
  ZelError EndCopyStampProcess() override;
  ZelError ResetCopyStampProcessStep1() override;
  ZelError ResetCopyStampProcessStep2() override;
  ZelError IsCopyStampMode(uint32_t* flag) override;
  ZelError SetCopyStampMask(uint32_t shape, uint32_t size) override;
  ZelError SetCopyStampMaskEx(uint32_t shape, uint32_t size, uint32_t strength) override;
  ZelError ApplyCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) override;
  ZelError ApplyLineCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination) override;
  ZelError ApplyCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                    tagZelPoint destination) override;
  ZelError ApplyLineCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                        tagZelPoint destination) override;
  ZelError ApplyPartStamp(CZelImageArray& images, Image& image, tagZelPoint offset, tagZelPoint point) override;
  ZelError ApplyLinePartStamp(CZelImageArray& images, Image& image, tagZelPoint offset, tagZelPoint point) override;
  ZelError ApplyDustReduction(CZelImage& image, uint32_t spot, tagZelPoint point) override;
  ZelError ApplyDustDeleteData(CZelImage& image) override;
  ZelError GetCopyStampCapability(uint32_t* dust, uint32_t* undo, uint32_t* revert, uint32_t* redo,
                                  uint32_t* applyAll) override;
  ZelError RevertCopyStamp(CZelImage* image) override;
  ZelError UndoCopyStamp(CZelImage* image) override;
  ZelError RedoCopyStamp(CZelImage* image) override;
  ZelError ApplyAllCopyStamp(CZelImage* image) override;
  ZelError CommitCopyStamp() override;
  ZelError GetPartAdjustmentGroupCount(uint32_t* count) override;
  ZelError SelectPartAdjustmentGroup(uint32_t group) override;
  ZelError GetProcessRectArrayForDisplayRect(tagZelFRect displayRect, CZelFRectArray& rects) override;

  // ---- clicks and histograms (click_colours.cpp, raw_histogram.cpp) ----
  ZelError CanClickWhiteBalance(uint32_t* flag) override;
  ZelError GetClickWhiteBalanceRecipe(tagZelPoint point, uint32_t trimIndex, CZelImage* displayed,
                                      CZelRecipe& recipe) override;
  ZelError CanClickRGBGamma(uint32_t* flag) override;
  ZelError GetClickRGBGammaRecipe(const ZelClickedColor& color, CZelRecipe& recipe) override;
  ZelError CalculateClickWhiteBalance() override;
  ZelError CalculateRawHistogram(CZelImage& image, std::span<double> bins) override;

  // ---- presets of the host (lookset_files.cpp) ----
  ZelError SetLooksetFile(const CZelPath& path) override;
  ZelError SetLooksetUserProfile(CZelProfile* profile) override;

  // ---- for hosts (host_services.cpp) ----
  ZelError CopyCacheDataTo(ICZelImageServer& target) override;
  ZelError RefreshEachResourceData() override;
  ZelError GetAdditionalLooksetArray(CZelWCHARArray& names, CZelNumberArray& ids) override;
  ZelError GetAdditionalWhiteBalanceArray(CZelWCHARArray& names, CZelNumberArray& ids) override;
  ZelError SetObjectEventHandler(ZelFunction callback, void* context) override;
  ZelError GetObjectEventHandler(ZelFunction* callback, void** context) override;

  // ---- what is kept between requests (memory_cache.cpp) ----
  ZelError SetMemoryCacheLevel(uint32_t level) override;
  ZelError ReleaseCache(uint32_t level) override;
  void ApplyMemoryCacheLevel();

  // ---- making layers ----
  zel::ZelRef<CZelAtCaptureRecipe> CreateAtCaptureRecipe() const;
  zel::ZelRef<CZelRecipe> CreateMemoryRecipe() const;  // without the settings that only RAW files have, for other files

  // ---- fields ----
  const zel::ZelRef<CZelLockObject> lock = zel::MakeZel<CZelLockObject>();

  zel::ZelRef<CZelStream> stream;               // a copy of the one that the host gave
  zel::ZelRef<CZelModelObject> model;           // null without a known camera: then there is nothing to develop
  zel::ZelRef<CZelData> cameraParameterData;    // the lens data that process data are made with
  zel::ZelRef<CZelObject> specialPluginObject;  // null: there is no special plug-in

  zel::FileFacts facts;
  zel::PhotoStatus status;
  zel::PhotoModes modes;
  zel::PendingWork pending;
  zel::KeptResults kept;
  zel::Editor editor;           // a copy of the photo starts without
  uint32_t imageArrayPass = 0;  // this photo is a copy that makes an array of images

  uint32_t editMode() const override { return editor.mode; }

  // Whether the preset in use is the one as shot.
  bool IsAsShotPresetSelected(ICZelPropertyContainer& settings) const;
  // Stores another value on a photo that was read, and works out the settings as shot anew.
  void SetShotSetting(uint32_t value);
  // Changes between HDR and ordinary developing, with all settings that depend on it.
  void ApplyHDRMode(uint32_t hdr);

 private:
  ~CZelImageServer() override;

  bool refreshing_ = false;  // Refresh is at work, so its result is not there yet
  ZelFunction eventHandler_ = nullptr;
  void* eventContext_ = nullptr;
};
