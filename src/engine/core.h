// The one object behind the exported functions: one operation for each of them, in the order of ZelCore.h. It holds no
// state. Each family has a file of its own here.
#pragma once

#include "ZelCore.h"

// Results travel through pointer parameters, because the return value is taken up by ZelError;
// just Retain and Release answer with a plain number. Servers, recipes, pictures and streams share
// the type ZelHandle, so the compiler cannot tell them apart and the order of arguments needs
// care. The colour operations show how a handle is used: On<CZelImage> finds the object behind it
// and runs a lambda on that object.
class CZelCore {
 public:
  // Objects
  uint32_t Retain(ZelHandle object);
  // A handle handed out through a ZelHandle pointer, such as the stream of
  // CopyICCProfileDataFromImage, carries a reference that has passed to the host. This gives it
  // back.
  uint32_t Release(ZelHandle object);
  // While a CZelPluralProgressWrapper is attached, the object's progress field holds the wrapper's
  // own callback. A value written straight into that field meanwhile would cut the wrapper out and
  // be lost when the wrapper is destroyed. Through the wrapper, a callback may see the same
  // percentage several times, and it asks for a stop by setting the stop word to 1.
  ZelError SetProgressCallback(ZelHandle object, ZelProgressCallback callback, uint32_t option, void* context);

  // System settings and resources
  ZelError GetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
  // The value arrives untyped, so `size` is the one thing here that tells its length; it stands
  // before the pointer, as in the other property methods.
  ZelError SetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
  // The recipe is passed by value, so the call cannot create one: the host brings an existing
  // recipe to be filled. The same goes for the other methods that take a recipe handle without a
  // pointer.
  ZelError GetSystemRecipe(ZelHandle recipe);
  ZelError SetSystemRecipe(ZelHandle recipe);
  // Takes no handle, so the setting cannot belong to one server or request, and since this class
  // keeps no state it has to be held elsewhere.
  ZelError SetSystemTemporaryPath(const ZelWChar* path);
  ZelError SetSystemRecipeCommitMode(uint32_t mode);
  // Two result collections that the host must bring along, names first and ids second. Both are
  // plain handles, so exchanging them compiles.
  ZelError GetAdditionalLooksetArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
  ZelError SetLooksetFile(ZelHandle imageServer, const ZelWChar* path);
  ZelError SetSettingsPerLookset(uint32_t flag);
  ZelError SetLooksetUserProfile(ZelHandle imageServer, ZelHandle profile);
  ZelError GetAdditionalWhiteBalanceArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
  ZelError SetClarivexDataPath(const ZelWChar* path);
  ZelError RefreshResourceData();
  ZelError RefreshEachResourceData(ZelHandle imageServer);
  // Answers kZelError_NotSupported for whatever path it gets, without looking at it. An
  // implementation must replace the stand-by definition in absent.cpp, since a member cannot be
  // defined twice.
  ZelError SetDDDLogFileOutputFolderpath(const ZelWChar* path);
  ZelError SetImageLogInfo(uint32_t mode, const ZelWChar* path);
  ZelError SetImageParameterLogFolder(uint32_t reserved, const ZelWChar* path);

  // Properties and streams
  ZelError GetPropertySize(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size);
  // Computed answers have rules of their own for the buffer. Text from StoredText needs two bytes
  // for each unit and two for the terminator. HDRModeSupport reads file kind and model from the
  // buffer before it writes, so the host must set those words, with 0 for "take it from the
  // object".
  ZelError GetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
  ZelError SetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
  ZelError CreateFileStreamA(const char* path, ZelFileCreation creation, ZelFileAccess access, ZelHandle* stream);
  // Creation comes before access here, the reverse of os::File::Open, which matters when arguments
  // are passed from one to the other.
  ZelError CreateFileStream(const ZelWChar* path, ZelFileCreation creation, ZelFileAccess access, ZelHandle* stream);
  // Buffer before size, unlike the property methods and Read and Write, where the count comes
  // first.
  ZelError CreateMemoryStreamFromPointer(void* buffer, uint32_t size, ZelHandle* stream);
  ZelError CreateMemoryStream(uint32_t size, ZelHandle* stream);
  ZelError GetPointer(ZelHandle stream, void** pointer);
  ZelError CopyPropertyReference(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle destination);
  // The answer has two parts: the error tells whether the question could be answered, the flag
  // holds yes or no. A caller has to test both, as RawDataKind does with the object's method of
  // this name.
  ZelError HasPropertyData(ZelHandle object, ZelPropertyID id, uint32_t* flag);
  ZelError GetRetainedPropertyObject(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle* value);
  ZelError Read(ZelHandle stream, uint32_t count, void* buffer, uint32_t* done);
  ZelError Write(ZelHandle stream, uint32_t count, const void* buffer, uint32_t* done);
  // The offset is a signed 32-bit number while GetPosition reports an unsigned one. A position of
  // 3000000000 can therefore be reported but does not fit into one offset, whose largest value is
  // 2147483647.
  ZelError Seek(ZelHandle stream, int32_t offset, ZelSeekOrigin origin);
  ZelError GetPosition(ZelHandle stream, uint32_t* position);
  ZelError GetLength(ZelHandle stream, uint32_t* length);
  ZelError Open(ZelHandle stream);
  ZelError Close(ZelHandle stream);
  ZelError GetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t* state);
  ZelError SetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t state);
  ZelError IsPropertyDefaultValue(ZelHandle object, ZelPropertyID id, uint32_t* flag);

  // Settings of one request, caches and GPU
  ZelError CreateProcessImageInfo(ZelHandle* info);
  ZelError ReleaseCache(ZelHandle imageServer, uint32_t mode);
  ZelError SetDevelopThreadPriority(ZelHandle info, uint32_t priority);
  ZelError SetDevelopQuality(ZelHandle info, uint32_t quality);
  ZelError SetPreviewRatio(ZelHandle info, uint32_t ratio);
  ZelError SetDevelopThreadCount(ZelHandle info, uint32_t count);
  ZelError SetImageMemoryMode(ZelHandle info, uint32_t mode);
  ZelError SetImageReductionMode(ZelHandle info, uint32_t mode);
  ZelError SetMemoryCacheLevel(ZelHandle imageServer, uint32_t level);
  ZelError SetSIMDPriority(ZelHandle info, uint32_t priority);
  ZelError SetHDRQuality(ZelHandle info, uint32_t quality);
  ZelError CanUseGPUAcceleration(uint32_t* flag);
  ZelError SetGPUAccelerationMode(ZelHandle info, uint32_t mode);
  ZelError IsSupportedGPU(uint32_t* flag);
  // Neither this nor ResumeGPUAcceleration takes a handle, so a pause cannot be limited to one
  // request; SetGPUAccelerationMode is the one that takes an info.
  ZelError SuspendGPUAcceleration();
  ZelError ResumeGPUAcceleration();

  // Image servers and processing
  ZelError CreateImageServer(ZelHandle stream, ZelHandle* imageServer);
  ZelError GetImageSourceList(ZelHandle imageServer, ZelHandle* list);
  ZelError ProcessImage(ZelHandle imageServer, kZelImageSrc source, kZelProcessLV level, tagZelRect rect,
                        tagZelSize size, ZelHandle* image);
  ZelError ProcessImageWithImage(ZelHandle imageServer, ZelHandle input, kZelProcessLV level, tagZelRect rect,
                                 tagZelSize size, ZelHandle* image);
  ZelError GetImageInfo(ZelHandle image, ZelImageInfo* info);
  ZelError OutputImageToStream(ZelHandle image, ZelImageType type, uint32_t rowBytes, ZelHandle stream);
  ZelError SetObjectEventHandler(ZelHandle imageServer, ZelFunction callback, void* context);
  ZelError GetObjectEventHandler(ZelHandle imageServer, ZelFunction* callback, void** context);
  // Compared with ProcessImage, the sequence slips in between source and level and the info before
  // the result, so a call cannot be converted by adding arguments at the end.
  ZelError ProcessImageEx(ZelHandle imageServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                          kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info, ZelHandle* image);
  ZelError ProcessImageWithImageEx(ZelHandle imageServer, ZelHandle input, kZelProcessSequenceType sequence,
                                   kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                   ZelHandle* image);
  ZelError RegisterUserProc(ZelHandle imageServer, uint32_t id, ZelFunction callback, void* context);
  ZelError UnRegisterUserProc(ZelHandle imageServer, uint32_t id);
  ZelError SetFirstProc(ZelHandle imageServer, uint32_t id);
  // The id comes first and its successor second. Both are uint32_t, so exchanged arguments compile
  // and link the two the other way round.
  ZelError SetNextProc(ZelHandle imageServer, uint32_t id, uint32_t next);
  ZelError GetImageFromProc(ZelHandle imageServer, ZelHandle* image);
  // Takes the lock handle, which GetLockObjectFromImageServer hands out, and not the handle of the
  // server.
  ZelError Lock(ZelHandle lock);
  ZelError Unlock(ZelHandle lock);
  ZelError GetLockObjectFromImageServer(ZelHandle imageServer, ZelHandle* lock);
  ZelError SetProcessedProcType(ZelHandle image, uint32_t type);
  ZelError ProcessImageArrayWithImageArrayEx(ZelHandle imageServer, ZelHandle inputs, kZelProcessSequenceType sequence,
                                             kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                             ZelHandle* images);
  ZelError GetEmbeddedImage(ZelHandle imageServer, uint32_t index, ZelHandle stream);

  // Recipes
  ZelError CreateRecipe(ZelHandle* recipe);
  ZelError SetPasteRecipeAttribute(ZelHandle recipe, uint32_t attribute);
  ZelError SetRecipe(ZelHandle recipe, ZelHandle target);
  // Object first and stream second, while Deserialize has the stream first. As both are ZelHandle,
  // a mix-up compiles and shows only at run time.
  ZelError Serialize(ZelHandle object, ZelHandle stream);
  ZelError Deserialize(ZelHandle stream, ZelHandle object);
  ZelError PasteRecipe(ZelHandle recipe, ZelHandle imageServer);
  ZelError ReplaceRecipe(ZelHandle recipe, ZelHandle target);
  ZelError CanPasteRecipe(ZelHandle recipe, ZelHandle imageServer, uint32_t mode, uint32_t* flag);
  // Here and in the getters below, the server comes first and the recipe second; PasteRecipe and
  // CanPasteRecipe have them the other way round.
  ZelError GetFullRecipe(ZelHandle imageServer, ZelHandle recipe);
  ZelError GetMemoryRecipe(ZelHandle imageServer, ZelHandle recipe);
  ZelError GetFileRecipe(ZelHandle imageServer, ZelHandle recipe);
  ZelError GetRecipePropertyCount(ZelHandle recipe, uint32_t* count);
  ZelError GetRecipePropertyID(ZelHandle recipe, uint32_t index, ZelPropertyID* id);
  ZelError GetMemoryRecipeWithSetup(ZelHandle imageServer, ZelHandle recipe);
  ZelError GetFullRecipeWithoutMemoryRecipe(ZelHandle imageServer, ZelHandle recipe);
  ZelError GetDefaultRecipe(ZelHandle imageServer, ZelHandle recipe);
  ZelError RevertRecipeToCaptured(ZelHandle imageServer);
  ZelError RevertRecipeItemToCaptured(ZelHandle imageServer, ZelPropertyID id);
  ZelError RevertRecipeToLastSaved(ZelHandle imageServer);
  ZelError IsRecipeModified(ZelHandle imageServer, uint32_t* flag);
  ZelError CommitRecipe(ZelHandle imageServer);
  ZelError CopyCacheData(ZelHandle source, ZelHandle target);
  ZelError RevertRecipeItemOfSizeToCaptured(ZelHandle imageServer);
  ZelError CanUseEmbeddedJpegForPreview(ZelHandle imageServer, uint32_t* flag);
  ZelError IsRecipeModifiedEx(ZelHandle imageServer, uint32_t mode, uint32_t* flag);
  // `ids` is passed by value, so the list has to exist before the call. The differences cannot
  // come back as a new handle.
  ZelError CompareRecipes(ZelHandle recipe, ZelHandle other, uint32_t reserved, ZelHandle ids);
  ZelError RemoveCopyProhibitionPropertyArray(ZelHandle object);
  ZelError RemoveProperty(ZelHandle recipe, ZelPropertyID id);
  ZelError IsSameRecipe(ZelHandle recipe, ZelHandle other, ZelPropertyID id, uint32_t* flag);
  // Has the same parameters as IsSameRecipeWithNonComparisonArray, so calling the wrong one of the
  // two compiles without a warning.
  ZelError IsSameRecipeWithComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag);
  ZelError IsSameRecipeWithNonComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag);

  // Pictures
  ZelError SetImageType(ZelHandle object, uint32_t kind);
  ZelError CreateImage(ZelImageType type, ZelHandle stream, tagZelSize size, uint32_t rowBytes, ZelHandle* image);
  ZelError CreateNullImage(ZelHandle* image);
  ZelError PartialImage(ZelHandle image, tagZelRect rect, ZelHandle* partial);
  ZelError ResizeImage(ZelHandle image, tagZelSize size, uint32_t method, ZelHandle* resized);
  ZelError PartialImageWithResize(ZelHandle image, tagZelRect rect, tagZelSize size, ZelHandle* resized);
  // `quarterTurn` and `angle` are neighbours whose types convert into each other, so exchanged
  // arguments compile and the angle loses its fraction. There are two results: the size and the
  // picture.
  ZelError RotateImage(ZelHandle image, uint32_t quarterTurn, double angle, uint64_t reserved, tagZelSize* fullSize,
                       ZelHandle* rotated);
  ZelError CreateDummyImage(tagZelSize size, ZelHandle* image);
  ZelError CreateRawHistogramImage(ZelHandle imageServer, ZelHandle image, ZelHandle* reduced);
  ZelError PartialImageWithResizeEx(ZelHandle image, tagZelRect rect, tagZelSize size, uint32_t method,
                                    ZelHandle* resized);
  ZelError ResizeHalfImage(ZelHandle image, uint32_t method, ZelHandle* resized);
  ZelError CopyImage(ZelHandle image, uint32_t bitsPerSample, ZelHandle* copy);
  // Takes a picture besides the size, which CreateDummyImage does without.
  ZelError CreateEmptyImage(ZelHandle image, tagZelSize size, ZelHandle* empty);
  ZelError CreateImageFromStream(ZelHandle stream, uint32_t reserved, ZelHandle* image);
  ZelError GetImageDetailInformation(ZelHandle image, ZelImageDetail* detail);
  ZelError GetImageBufferPointer(ZelHandle image, ZelChannel channel, void** pointer);
  ZelError ConvertImagePixelOrder(ZelHandle image, ZelPixelOrder order, uint32_t channels);
  ZelError SetImageValidRect(ZelHandle image, tagZelRect rect);
  ZelError SetImageAutomaticEncoding(ZelHandle image, uint32_t flag);
  // The point is passed by value, so `converted` may be the address of the very variable that was
  // given; the input has been copied by then. This also holds for the two conversions below.
  ZelError ConvertAtCapturePointToRecipePoint(ZelHandle imageServer, tagZelFPoint point, tagZelFPoint* converted);
  ZelError ConvertRecipePointToAtCapturePoint(ZelHandle imageServer, tagZelFPoint point, tagZelFPoint* converted);
  ZelError ConvertRecipeRectToAtCaptureRect(ZelHandle imageServer, tagZelFRect rect, tagZelFRect* converted);
  ZelError IsFileAnalysisCompleted(ZelHandle imageServer, uint32_t* flag);

  // Clicked colours, histograms, parts of recipes, preparation
  ZelError GetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle rects);
  ZelError CanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag);
  ZelError GetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex, ZelHandle displayed,
                                      ZelHandle recipe);
  ZelError CanClickRGBGamma(ZelHandle imageServer, uint32_t* flag);
  ZelError GetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t reserved, const ZelClickedColor* color,
                                  ZelHandle recipe);
  ZelError GetPartialRecipe(ZelHandle imageServer, ZelHandle ids, ZelHandle recipe);
  ZelError GetGroupRecipe(ZelHandle object, ZelHandle groups, ZelHandle recipe);
  ZelError CalculateClickWhiteBalance(ZelHandle imageServer, int32_t reserved1, uint64_t reserved2);
  // Nothing but `binCount` tells how long `bins` is, so the host has to keep the number and its
  // array in step.
  ZelError CalculateRawHistogram(ZelHandle imageServer, uint32_t reserved, ZelHandle image, int32_t binCount,
                                 double* bins);
  ZelError SetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle image, ZelHandle object,
                                 ZelHandle info);
  ZelError SetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle images, ZelHandle info,
                                   ZelHandle* results);
  ZelError IsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag);

  // Retouching and cropping
  ZelError StartCopyStampProcess(ZelHandle imageServer);
  ZelError EndCopyStampProcess(ZelHandle imageServer);
  ZelError SetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size);
  // Source and destination have one type, so only their order keeps them apart; the same is true
  // of the line and two-picture variants.
  ZelError ApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyDustReduction(ZelHandle imageServer, ZelHandle image, uint32_t mode, tagZelPoint point);
  ZelError ApplyDustDeleteData(ZelHandle imageServer, ZelHandle image);
  // Five flags of one type in a fixed order: exchanged pointers compile and give wrong answers
  // without an error.
  ZelError GetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                  uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll);
  ZelError RevertCopyStamp(ZelHandle imageServer, ZelHandle image);
  ZelError UndoCopyStamp(ZelHandle imageServer, ZelHandle image);
  ZelError RedoCopyStamp(ZelHandle imageServer, ZelHandle image);
  ZelError ApplyAllCopyStamp(ZelHandle imageServer, ZelHandle image);
  ZelError CopyCopyStampHistoryData(ZelHandle imageServer, void* history);
  ZelError SetCopyStampHistoryData(ZelHandle imageServer, ZelHandle history);
  ZelError CommitCopyStamp(ZelHandle imageServer);
  ZelError IsCopyStampMode(ZelHandle imageServer, uint32_t* flag);
  ZelError ResetCopyStampProcess(ZelHandle imageServer);
  ZelError StartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode);
  ZelError SetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength);
  ZelError ApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                          tagZelPoint point);
  ZelError ApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                              tagZelPoint point);
  ZelError ApplyCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage, tagZelPoint source,
                                    tagZelPoint destination);
  ZelError ApplyLineCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                        tagZelPoint source, tagZelPoint destination);
  ZelError GetPartAdjustmentGroupCount(ZelHandle imageServer, uint32_t* count);
  ZelError SelectPartAdjustmentGroup(ZelHandle imageServer, uint32_t group);
  ZelError CropRotateCheckPosition(ZelHandle imageServer, tagZelPoint point, uint32_t* inside);
  // The point is given by pointer, unlike in CropRotateCheckPosition, because it is the one
  // parameter through which a changed position can return.
  ZelError CropRotateAdjustPosition(ZelHandle imageServer, uint64_t reserved, tagZelPoint* point);
  // The rectangle passed by value is reserved and cannot carry anything back; `rect` is the
  // parameter that can. CropRotateAdjustWH is built the same way.
  ZelError CropRotateAdjustXY(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
  ZelError CropRotateAdjustWH(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
  ZelError CropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask reserved, void* mask);

  // Colour profiles
  ZelError CopyICCProfileDataFromImage(ZelHandle image, ZelHandle* stream);
  // Two sets of the same four parameters in the same order: switch, bits, threshold and colour.
  // Keep each set together when changing a call.
  ZelError ApplyWarningColorToImage(ZelHandle image, uint32_t enable1, uint32_t bits1, uint32_t threshold1,
                                    const ZelWarningColor* color1, uint32_t enable2, uint32_t bits2,
                                    uint32_t threshold2, const ZelWarningColor* color2);
  ZelError ApplySimulationProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
  ZelError ApplyDeviceProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
  ZelError GetImageColorSpace(ZelHandle image, uint32_t* colorSpace);
  // `length` must not exceed the real size of the buffer in units, since once a profile file is
  // found all of it is written: a length of 260 clears 520 bytes before the path goes in.
  ZelError CopyColorSpaceProfilePath(ZelColorSpace colorSpace, uint32_t length, ZelWChar* buffer);
  ZelError ConvertImageColorSpace(ZelHandle image, ZelColorSpace colorSpace);
  ZelError ApplyMonitorProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
  ZelError ConvertImageHDRProcessMode(ZelHandle image, uint32_t mode);

  // Writing picture files
  ZelError EncodeImage(ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format, uint32_t quality,
                       const ZelWChar* path);
  // `source` stands ahead of the picture, so the arguments of EncodeImage move one place to the
  // right here, and the path stays last behind the Exif block.
  ZelError EncodeImageEx(ZelHandle source, ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format,
                         uint32_t quality, uint32_t exifFlag, uint32_t exifSize, const void* exif,
                         const ZelWChar* path);

  // HDR, double exposures and merging
  ZelError MergeImage(ZelHandle source, tagZelRect rect, ZelHandle destination, tagZelPoint point);
  ZelError CanRAWExpComposite(ZelHandle imageServer, ZelHandle other, uint32_t* flag);
  // The callback comes as an argument instead of through SetProgressCallback.
  // CZelPluralProgressWrapper takes over what stands in an object's progress field, so it does not
  // reach this callback unless it is put there first.
  ZelError ExpComposite(ZelHandle image, ZelHandle other, tagZelRect rect, tagZelPoint offset, uint32_t flag,
                        uint32_t mode, double weight, ZelProgressCallback callback, void* context,
                        ZelHandle* composite);
  ZelError CreateHDRServer(ZelHandle* hdrServer);
  ZelError SetHDRImageServer(ZelHandle hdrServer, ZelHandle imageServer, uint32_t* sameSize);
  // The callback has the type ZelHDRProgressCallback, not the ZelProgressCallback of ExpComposite
  // and the focus stacking methods.
  ZelError CreateHDRImage(ZelHandle hdrServer, uint32_t align, ZelHDRProgressCallback callback, void* context,
                          uint32_t* aligned);
  ZelError HDRApplyToneMapping(ZelHandle hdrServer, const ZelHDRToneParameter* parameter, uint32_t preview,
                               tagZelRect rect, tagZelSize size, ZelHandle* image);
  // Writes the parameter block that HDRApplyToneMapping takes as const, so a host can start from a
  // preset, change single values and pass the block on.
  ZelError HDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter);

  // Focus stacking
  ZelError CanFocusStacking(ZelHandle imageServer, ZelHandle other, ZelProgressCallback callback, void* context);
  ZelError FSImageRegistration(ZelHandle reference, ZelHandle image, ZelFSHandler* handler, ZelHandle* adjusted,
                               ZelHandle* aligned, ZelProgressCallback callback, void* context);
  ZelError FSCreateCompositMask(ZelFSHandler* handler, ZelHandle image, ZelHandle* mask, ZelHandle best,
                                ZelHandle* newBest, ZelProgressCallback callback, void* context);
  ZelError FSImageCombine(ZelFSHandler* handler, ZelHandle mask, ZelHandle stack, ZelHandle aligned,
                          ZelHandle* combined, ZelProgressCallback callback, void* context);
  // The handler is memory of the host and not a handle: it is passed by plain pointer, so this
  // call cannot supply the block itself, and Release does not apply to it. FSterminateHandler is
  // its counterpart.
  ZelError FSinitHandler(ZelFSHandler* handler, ZelHandle imageServers, uint64_t value, uint64_t reserved);
  ZelError FSterminateHandler(ZelFSHandler* handler);
  // The const handler shows the direction, from handler to cache. FSSetHandlerParam goes the other
  // way and also has its two arguments in the opposite order.
  ZelError FSSetCacheObjectParam(ZelHandle cache, const ZelFSHandler* handler);
  ZelError FSSetHandlerParam(ZelFSHandler* handler, ZelHandle cache);
  ZelError FSAllocCacheObject(ZelHandle* cache);
  ZelError FSRetouchRegistration(ZelHandle image, ZelHandle other, ZelFSHandler* handler, ZelHandle* adjusted,
                                 ZelHandle* aligned, uint32_t index, ZelProgressCallback callback, void* context);
  ZelError FSAdjustRecipe(ZelHandle imageServer);
  ZelError FSCropActiveArea(const ZelFSHandler* handler, ZelHandle image, ZelHandle* cropped);

  // RAW movies, lens data, package files, cloud mode
  ZelError CreateRawMovieParam(ZelHandle imageServer, ZelRawMovieFrame frame, uint32_t blockCount,
                               const uint32_t* blockTypes, const uint32_t* blockSizes, void* const* blocks,
                               void** record, uint32_t* size);
  // The record is a bare pointer, so the host has to keep the size from CreateRawMovieParam with
  // it and give both back here, not through Release.
  ZelError ReleaseRawMovieParam(void* record, uint32_t size);
  ZelError OutputQIPFromCVXData(uint64_t reserved, ZelHandle restorationStream, ZelHandle packageStream);
  ZelError SetupQIPFile(const ZelWChar* path);
  // Data comes before size, the reverse of SetPropertyData, and there is no handle that would tie
  // the data to one server.
  ZelError SetQMLensData(const void* data, uint32_t size);
  ZelError SetCVXLensData(const void* data, uint32_t size);
  // Takes an info, so it belongs with the request settings that follow CreateProcessImageInfo,
  // though it is declared apart from them.
  ZelError SetCloudImageMode(ZelHandle info, uint32_t mode);
};

// The core while the library is started, else null.
CZelCore* ZelGetCoreObject();
