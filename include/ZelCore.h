/* ZelCore: a photo development engine behind a flat C interface.

   The settings of a photo stand at the end of this file. The usual way, as examples/editor goes it:

     ZelInitializeSDK                                      once
     ZelCreateFileStreamA, ZelCreateImageServer            open a photo; an "image server" is an opened photo
     ZelSetPropertyData, ZelSetPropertyState               change its settings; a "recipe" is a set of settings
     ZelProcessImageEx                                     develop a picture, an "image"
     ZelConvertImageHDRProcessMode, ZelConvertImageColorSpace    make it an ordinary one in sRGB
     ZelOutputImageToStream or ZelEncodeImage              show it or write it
     ZelCommitRecipe                                       store the settings in the file, behind its pixels
     ZelRelease, ZelTerminateSDK

   Where the answers stand. Names in quotes are titles: of how-tos before functions, or as "-- Light --".

     load a photo; width and height; missing file     ZelCreateImageServer, kZelPropertyTrimmedSize; ZelOpen
     upload, photo in memory                          ZelCreateMemoryStreamFromPointer
     gallery, grid, JPEG inside a RAW file            "Thumbnails", ZelGetEmbeddedImage; LIMITS.md, "Previews"
     live preview, lag, fit to the window             "Sliders", ZelProcessImageEx; LIMITS.md, "Previews"
     zoom, 100 percent, pan                           "Tiles at 1:1", "Sliders while zoomed in"; LIMITS.md, "Previews"
     bitmap for the screen; dull HEIC pictures        ZelConvertImageHDRProcessMode, ZelOutputImageToStream
     pixels, effects of your own, watermark, logo     ZelGetImageBufferPointer, ZelMergeImage
     marks, places in the original                    ZelConvertRecipePointToAtCapturePoint
     sliders: ranges, neutral, which to grey out      "The settings that a host changes"
     histogram                                        kZelProcessSequenceType_RGBHistogram, ZelCalculateRawHistogram
     overexposed, burnt out, clipping, zebra          ZelApplyWarningColorToImage
     history of edits; comparison with the original   "Undo and redo"; "Before and after"
     reset all, one setting; discard unsaved edits    ZelRevertRecipeToCaptured and the two functions below it
     save edits; unsaved changes; what was edited     ZelCommitRecipe, ZelIsRecipeModified, ZelIsPropertyDefaultValue
     read-only photos, sidecar files                  ZelSetSystemRecipeCommitMode
     presets, versions, photos alike, sensor dust     "Copying settings", ZelSerialize, ZelCreateProcessImageInfo
     settings for new photos                          ZelSetSystemRecipe
     crop, rotate, horizon, straighten, upright       "Geometry", ZelCropRotateAdjustWH
     exposure, curves, contrast, too dark, burnt out  "Light"; LIMITS.md, "Light"
     auto enhance                                     "Automatic brightness"; LIMITS.md, "Light"
     kelvin, warmer, tint                             "White balance", ZelWhiteBalance; LIMITS.md, "Colours"
     colour cast, eyedropper, grey card               "A click on grey"; LIMITS.md, "Colours", "Light"
     stronger colours, grass, sky, skin tones         "Colour"; LIMITS.md, "Colours"
     black and white, sepia, styles of the camera     "The look", kZelPropertySaturation; LIMITS.md, "Colours"
     film look, LUT                                   ZelSetLooksetFile
     scanned negatives                                LIMITS.md, "Colours"
     sharpen, noise, grain, high ISO, moire           "Detail"; LIMITS.md, "Noise and detail"
     purple edges, rims, dark corners, bent lines     "The lens"; LIMITS.md, "Lenses"
     lighten a face, local, brush, mask, gradient     "Local adjustments"; LIMITS.md, "Retouching"
     spots, dust, blemishes, clone, heal; hide it     "Retouching", kZelPropertyCopyStampActive; LIMITS.md, "Retouching"
     red eyes, number plate, privacy                  LIMITS.md, "Retouching"
     burst, frames of one RAW file                    kZelPropertyFrameSelection
     bracket, exposure series, HDR of several shots   "A bracket", ZelHDRToneParameter; LIMITS.md, "Brackets"
     focus series, macro                              "Focus stacking"; LIMITS.md, "Brackets"
     blend two photos                                 ZelExpComposite; LIMITS.md, "Brackets"
     HDR display                                      kZelPropertyHDRMode, ZelSetHDRQuality; LIMITS.md, "Light"
     export, resize, enlarge, web, sRGB               "An export"; LIMITS.md, "Small pictures", "Exported pictures"
     JPEG quality, in memory; TIFF, PNG, 16 bits      ZelEncodeImage, ZelOutputImageToStream
     exports: EXIF, date, GPS, copyright, dpi         LIMITS.md, "Exported pictures"
     monitor, colour profile                          ZelApplyMonitorProfile
     colour space, Adobe RGB                          ZelGetImageColorSpace, ZelConvertImageColorSpace
     print, photo lab, soft proof                     ZelApplyDeviceProfile, ZelApplySimulationProfile
     file type, EXIF, date, camera, serial, ISO       "What a host reads about a photo"
     two users or programs, network                   "Two programs on one photo"
     stars, keywords, GPS, XMP, card, other programs  LIMITS.md, "Files that others use too"
     progress bar, cancel                             ZelSetProgressCallback, ZelProgressCallback
     batch, many photos, background, processors       "Threads", kZelPropertyWorkerCount
     ownership, freeing objects                       ZelRelease
     memory, size limits, megapixels, speed           ZelReleaseCache; LIMITS.md, "Size, memory and time"
     error texts, messages, log                       ZelError, ZELCORE_DEBUG; WhyNotRead in examples/develop
     formats: RAW, phone, HEIC, PNG, CMYK; damaged    LIMITS.md, "Photos that do not open or develop"
     mirror, flip, perspective, panorama, vignette    README.md, "What it does not do"
     haze, graphics card (GPU)                        README.md, "What it does not do"
     build, install or ship a program                 README.md, "Installing"

   LIMITS.md tells the limits of the pictures: what one sees, when, and what helps.

   Text is UTF-16 in 16-bit units; "A" entries take UTF-8. A handle owns one reference: release it once, with
   ZelRelease. Functions that fill a recipe or an array do not empty it first: pass a new one each time. Arguments
   called "reserved" are not used.

   Threads. The library spreads its work over threads of its own; none of them runs between calls.
   - Start and end the library while no other call is under way. Between the two any thread may call. Retain what
     another thread could release while you use it. Wait for the calls before the process ends.
   - Threads may share a photo. A develop takes the settings that the photo has at its start, which can be changed and
     saved meanwhile, and several develops can run at once. An export that may start later needs a copy of the photo.
   - Pictures, recipes, arrays and the settings of a request may be read by several threads, but not while one changes
     them. Set the progress callback of a photo before threads share it. A stream, an HDR server, a ZelFSHandler and
     the retouching of a photo serve one thread at a time.
   - The progress of a develop is told on the thread that asked for it. Other callbacks may come on any thread.
   - Many photos: as many threads as processors, if memory allows, each with one photo at a time and
     ZelSetDevelopThreadCount 1.
   - Forked processes: see LIMITS.md.

   Loading the library sets KMP_DUPLICATE_LIB_OK=TRUE in the environment. ZELCORE_DEBUG=1 there prints a few diagnostics
   to stderr. */
#ifndef ZELCORE_H
#define ZELCORE_H

#include <stddef.h>
#include <stdint.h>

#define ZEL_VERSION_MAJOR 1
#define ZEL_VERSION_MINOR 0
#define ZEL_VERSION_PATCH 0

#ifdef __cplusplus
#define ZEL_ENUM(name) enum name : uint32_t
#define ZEL_RESULT_ENUM(name) enum [[nodiscard]] name : uint32_t
typedef char16_t ZelWChar;
extern "C" {
#else
#define ZEL_ENUM(name)   \
  typedef uint32_t name; \
  enum
#define ZEL_RESULT_ENUM(name) \
  typedef uint32_t name;      \
  enum
typedef uint_least16_t ZelWChar;
#endif

#if defined(__GNUC__)
#define ZEL_API __attribute__((visibility("default")))
#else
#define ZEL_API
#endif

/* ---- Result codes ------------------------------------------------------------------------------------------------ */

/* What functions answer; a callback of the host can bring in numbers of its own. */
ZEL_RESULT_ENUM(ZelError){
    kZelError_None = 0,                 /* success */
    kZelError_NotProvided = 1,          /* the operation is not provided */
    kZelError_NotInitialized = 2,       /* the library is not initialised, or a failure without a code of its own */
    kZelError_OutOfMemory = 3,          /* out of memory, or a required object was not created */
    kZelError_Stopped = 5,              /* stopped through the progress callback */
    kZelError_BadSignature = 6,         /* bad signature or version of serialised data */
    kZelError_NotSupported = 7,         /* wrong kind of object, property absent, or not supported */
    kZelError_NoPackageServer = 8,      /* the file is no OR3 file, so no package can be made of it */
    kZelError_ModuleMissing = 10,       /* a module, entry or handle that the operation calls on is absent */
    kZelError_PartMissing = 12,         /* a part that the operation needs is absent */
    kZelError_DataMissing = 13,         /* required data are missing */
    kZelError_FileNotRead = 14,         /* the file could not be read */
    kZelError_ImageFileNotOpened = 32,  /* no settings can be stored: the file does not open, or is of another kind */
    kZelError_FileNotFound = 34,        /* file not found */
    kZelError_NeedsFile = 35,           /* RAW data in a TIFF file are developed from a file stream only */
    kZelError_ReadPastEnd = 39,         /* a read asked for more than the stream holds, or stored text does not parse */
    kZelError_WriteFailed = 40,         /* a write failed or is too large, or a HEIF file is open or write-protected */
    kZelError_AccessDenied = 41,        /* access denied or medium write-protected */
    kZelError_DiskFull = 42,            /* not enough disk space to store settings in an image file */
    kZelError_AlreadyExists = 43,       /* the file or folder already exists */
    kZelError_NotAnImage = 44,          /* the object cannot serve as an image source, or its image does not decode */
    kZelError_ShortRead = 45,           /* a read returned fewer bytes than asked */
    kZelError_SharingViolation = 47,    /* the file is open elsewhere, mostly in a stream of the program itself */
    kZelError_PathNotFound = 64,        /* path not found */
    kZelError_FileOperationFailed = 65, /* testing or creating a file or folder failed */
    kZelError_ParentMissing = 66,       /* the path in which a folder or file is to be created does not exist */
    kZelError_NotCompatible = 81,       /* the two objects are not compatible */
    kZelError_NullPointer = 96,         /* a null pointer or an argument out of range */
    kZelError_CallbackObject = 97,      /* a callback got a null or a wrong object */
    kZelError_NullOutput = 98,          /* a null output pointer */
    kZelError_IndexOutOfRange = 99,     /* an index out of range */
    kZelError_SizeMismatch = 100,       /* a buffer size does not match the data */
    kZelError_StreamNotOpen = 161,      /* the stream is not open */
    kZelError_OpenFailed = 163,         /* opening a file failed, mostly as its folder is missing */
    kZelError_SeekFailed = 165,         /* a seek beyond the end or with an unlisted origin */
    kZelError_PositionFailed = 166,     /* the position query failed */
    kZelError_NoBuffer = 167,           /* a memory stream without a buffer */
    kZelError_WriteBeyondEnd = 168,     /* a write beyond a fixed buffer, or the system write failed */
    kZelError_BadOpenCode = 171,        /* an unlisted access or creation code for a file stream */
    kZelError_InvalidObject = 208,      /* invalid object or malformed data */
    kZelError_NoInputImage = 224,       /* a processing step has no input image */
};

/* ---- Objects and records ----------------------------------------------------------------------------------------- */

/* An object of the engine. */
typedef struct __ZelObject* ZelHandle;

#include "ZelCoreObjectTypes.h" /* the kinds of objects, as a monitoring module gets them */

typedef struct tagZelRect {
  int32_t x, y, width, height;
} tagZelRect;
typedef struct tagZelFRect {
  double x, y, width, height;
} tagZelFRect;
typedef struct tagZelPoint {
  int32_t x, y;
} tagZelPoint;
typedef struct tagZelFPoint {
  double x, y;
} tagZelFPoint;
typedef struct tagZelSize {
  uint32_t width, height;
} tagZelSize;
typedef struct tagZelRational {
  int32_t numerator, denominator;
} tagZelRational;

/* Nine numbers for the host's own use; no photo gives any. */
typedef struct tagZelAFFrame {
  uint32_t words[9];
} tagZelAFFrame;

typedef struct ZelFaceInfo {
  uint32_t word0;
  tagZelPoint corners[4];           /* top left, top right, bottom left, bottom right */
  uint32_t word36;                  /* looking aside 45 or 90: its left half counts, -45 or -90: its right; else 0 */
  uint32_t score;                   /* faces below 500 do not count */
  uint32_t spaceWidth, spaceHeight; /* the size to which the corners belong; only dust deletion looks at it */
} ZelFaceInfo;

/* ---- Codes ------------------------------------------------------------------------------------------------------- */

/* Which picture of a file is asked for. The last two lie ready in the file: they turn with the photo and show no other
   setting. */
enum {
  kZelImageSrc_Unknown = -1,
  kZelImageSrc_FullView = 0,  /* the photo itself */
  kZelImageSrc_Thumbnail = 1, /* small and fast, with most settings of the photo: see "Thumbnails" */
  kZelImageSrc_Preview = 2,
  kZelImageSrc_DCFThumbnail = 3
};
typedef int32_t kZelImageSrc;

/* The kind of work. Those with "two levels" need kZelProcessLV_1st and then kZelProcessLV_2nd, as "Sliders" shows it;
   the others take kZelProcessLV_All. */
ZEL_ENUM(kZelProcessSequenceType){
    kZelProcessSequenceType_Normal = 0,       /* a finished picture */
    kZelProcessSequenceType_Decode = 1,       /* the picture as it lies in the file, without any setting */
    kZelProcessSequenceType_CVX = 2,          /* restores a decoded input; else there is none */
    kZelProcessSequenceType_FastPreview = 3,  /* for sliders; two levels */
    kZelProcessSequenceType_LensPreview = 4,  /* not provided */
    kZelProcessSequenceType_CopyStamp = 5,    /* for retouching; two levels */
    kZelProcessSequenceType_RGBHistogram = 6, /* not supported: count the pixels of a preview */
    kZelProcessSequenceType_RAWHistogram = 7, /* take ZelCalculateRawHistogram */
    kZelProcessSequenceType_RGBClick = 8, /* without the host's curves and colours, for a click on grey; two levels */
    kZelProcessSequenceType_PrepareHilightShadowParameter = 9, /* no picture */
    kZelProcessSequenceType_FastPreviewForPrint = 10,          /* closer to the finished picture; two levels */
    kZelProcessSequenceType_FastHalfPreviewForPrint = 11,      /* this and the next from half the size; two levels */
    kZelProcessSequenceType_FastHalfPreview = 12,
    kZelProcessSequenceType_ExpComposite = 13,   /* for a RAW double exposure; two levels */
    kZelProcessSequenceType_HDRComposite = 14,   /* two levels */
    kZelProcessSequenceType_Photodiodes = 15,    /* this and 17 for arrays of pictures */
    kZelProcessSequenceType_PartAdjustment = 16, /* for local adjustments; two levels */
    kZelProcessSequenceType_ColorMoire = 17};

ZEL_ENUM(kZelProcessLV){kZelProcessLV_All = 0, kZelProcessLV_1st = 1, kZelProcessLV_2nd = 2, kZelProcessLV_3rd = 3};

ZEL_ENUM(kZelProcessRatio){kZelProcessRatio_Unknown = 0, kZelProcessRatio_Full = 1, kZelProcessRatio_Half = 2,
                           kZelProcessRatio_Quarter = 3, kZelProcessRatio_Eighth = 4};

/* Kinds of image files (kZelPropertyFileKind). */
ZEL_ENUM(ZelFileKind){kZelFileKind_Unknown = 0,  kZelFileKind_JPEG = 1,  kZelFileKind_ORW = 2,
                      kZelFileKind_TIFFRAW = 4,  kZelFileKind_OR2 = 6,   kZelFileKind_OR3 = 7,
                      kZelFileKind_RAWMovie = 8, kZelFileKind_TIFF = 16, kZelFileKind_TIFF16 = 17,
                      kZelFileKind_HEIF = 18,    kZelFileKind_MOV = 80,  kZelFileKind_MP4 = 81};

/* How the value of a property is stored. */
ZEL_ENUM(ZelValueType){kZelValueType_None = 0,        kZelValueType_Number = 1, /* int32_t as well */
                       kZelValueType_Text = 2,                                  /* 8-bit text with its terminator */
                       kZelValueType_WideText = 3,    kZelValueType_Int8 = 4,
                       kZelValueType_UInt8 = 5,       kZelValueType_Int16 = 6,
                       kZelValueType_UInt16 = 7,      kZelValueType_Int32 = 8,
                       kZelValueType_UInt32 = 9,      kZelValueType_Int64 = 10,
                       kZelValueType_UInt64 = 11,     kZelValueType_Float = 12,
                       kZelValueType_Double = 13,     kZelValueType_Record = 14, /* so are 30 to 38 and 101 */
                       kZelValueType_Rational = 20,   kZelValueType_Point = 21,
                       kZelValueType_FPoint = 22,     kZelValueType_Size = 23,
                       kZelValueType_Rect = 24,       kZelValueType_Curve = 33,
                       kZelValueType_Doubles = 38,    kZelValueType_VariableBytes = 253,
                       kZelValueType_Object = 254, /* a handle */
                       kZelValueType_FixedBytes = 255};

/* How a file stream treats an existing or a missing file when it is opened. */
ZEL_ENUM(ZelFileCreation){
    kZelFileCreation_CreateNew = 0,     /* fails when the file exists */
    kZelFileCreation_CreateAlways = 1,  /* empties an existing file */
    kZelFileCreation_OpenExisting = 2,  /* fails when the file is missing */
    kZelFileCreation_OpenAlways = 3,    /* creates a missing file */
    kZelFileCreation_EmptyExisting = 4, /* empties the file; fails when it is missing */
};

ZEL_ENUM(ZelFileAccess){kZelFileAccess_Read = 0, kZelFileAccess_Write = 1, kZelFileAccess_ReadWrite = 2};

ZEL_ENUM(ZelSeekOrigin){kZelSeekOrigin_Current = 0, kZelSeekOrigin_Begin = 1, kZelSeekOrigin_End = 2};

/* Which colours the channels of a picture hold. */
ZEL_ENUM(ZelColorModel){
    kZelColorModel_None = 0,
    kZelColorModel_Mosaic = 1, /* one channel: data of the colour filter, or grey with 16 bits */
    kZelColorModel_RGB = 2,
    kZelColorModel_BGR = 3,
    kZelColorModel_Three = 4,   /* three channels that are not red, green and blue */
    kZelColorModel_RGBPlus = 5, /* red, green, blue and a fourth channel */
    kZelColorModel_Work = 9,    /* one channel of a processing step */
    kZelColorModel_Mono = 12    /* one channel: a mask or grey */
};

ZEL_ENUM(ZelPixelOrder){kZelPixelOrder_Planar = 1, kZelPixelOrder_Interleaved = 2};

/* A channel by its colour, whatever the order in which a picture keeps it. */
ZEL_ENUM(ZelChannel){kZelChannel_Red = 6,     kZelChannel_Green = 7, kZelChannel_Blue = 8,
                     kZelChannel_First = 9, /* of kZelColorModel_Three; the fourth one of kZelColorModel_RGBPlus */
                     kZelChannel_Second = 10, kZelChannel_Third = 11};

/* Layouts in which pixels come in and go out, row after row; none has alpha. Of a colour picture Mono8 gives one
   channel, not its grey. */
ZEL_ENUM(ZelImageType){
    kZelImageType_Mosaic16 = 1, kZelImageType_RGB8 = 9,          kZelImageType_RGB16 = 10,
    kZelImageType_BGR16 = 11,   kZelImageType_BGR8BottomUp = 12, /* goes out last row first, comes in as BGR8 */
    kZelImageType_BGR8 = 13,    kZelImageType_RGBPlus16 = 30,    /* with a fourth channel; it only goes out */
    kZelImageType_Mono8 = 31,   kZelImageType_Mono16 = 32};

ZEL_ENUM(ZelColorSpace){
    kZelColorSpace_sRGB = 1,          kZelColorSpace_AdobeRGB = 2,
    kZelColorSpace_WideGamutRGB = 3,  kZelColorSpace_AppleRGB = 4,
    kZelColorSpace_ColorMatchRGB = 5, kZelColorSpace_Extra = 32, /* a further working space */
    kZelColorSpace_BT2020 = 80,                                  /* as a target of ZelConvertImageColorSpace only */
    kZelColorSpace_BT2020Coded = 81                              /* the same */
};

/* File formats of ZelEncodeImage and ZelEncodeImageEx; HEIF only in the latter. */
ZEL_ENUM(ZelEncodeFormat){kZelEncodeFormat_JPEG = 1, kZelEncodeFormat_TIFF = 16, kZelEncodeFormat_HEIF = 18};

/* The looks of a RAW photo: tone and colour presets (kZelPropertyLooksetID), the same for every camera. For black and
   white take kZelLookset_Monochrome. */
ZEL_ENUM(ZelLookset){
    kZelLookset_User1 = 33, /* the three slots that a camera's owner fills; a photo has only the one that it was shot
                               with: writing another changes nothing, and a paste gives the look on which it builds */
    kZelLookset_User2 = 34,
    kZelLookset_User3 = 35,
    kZelLookset_Standard = 129, /* the colours of the scene */
    kZelLookset_Portrait = 130,
    kZelLookset_Landscape = 131,
    kZelLookset_Neutral = 132,
    kZelLookset_Exact = 133, /* as standard, with less sharpening */
    kZelLookset_Monochrome = 134,
    kZelLookset_135 = 135,    /* as standard; only where ZelGetAdditionalLooksetArray lists it */
    kZelLookset_Fine = 136,   /* only where that lists it */
    kZelLookset_AsShot = 240, /* also when copied: each photo has that of its own shot */
    kZelLookset_Custom = 255, /* from ZelSetLooksetFile */
};

/* Where the white balance of a RAW photo comes from (kZelPropertyWhiteBalanceMode). */
/* clang-format off */
ZEL_ENUM(ZelWhiteBalance){
    kZelWhiteBalance_Auto = 0,    /* what the camera measured */
    kZelWhiteBalance_Preset1 = 1, /* levels that the camera stored for its kinds of light, which nothing names. For a
                                     menu take kZelWhiteBalance_Temperature: daylight 5200, clouds 6000, lamps 3000 */
    kZelWhiteBalance_Preset2 = 2,
    kZelWhiteBalance_Preset3 = 3,
    kZelWhiteBalance_Preset4 = 4,
    kZelWhiteBalance_Preset5 = 5,
    kZelWhiteBalance_Preset8 = 8,
    kZelWhiteBalance_Temperature = 9, /* kZelPropertyColorTemperature */
    kZelWhiteBalance_SecondAuto = 23, /* only where ZelGetAdditionalWhiteBalanceArray lists it */
    kZelWhiteBalance_AsShot = 255,    /* also when copied: each photo has that of its own shot */
};
/* clang-format on */
#define kZelWhiteBalance_Clicked 0xFFFFFFFFu /* from ZelGetClickWhiteBalanceRecipe */

/* Settings that are edited and copied together; see ZelGetGroupRecipe. */
ZEL_ENUM(ZelPropertyGroup){kZelPropertyGroup_Exposure = 1,        kZelPropertyGroup_WhiteBalance = 2,
                           kZelPropertyGroup_Lookset = 3,         kZelPropertyGroup_Sharpness = 4,
                           kZelPropertyGroup_AutoBrightness = 5,  kZelPropertyGroup_ToneCurve = 6,
                           kZelPropertyGroup_NoiseReduction = 7,  kZelPropertyGroup_Orientation = 8,
                           kZelPropertyGroup_ColorSpace = 9,      kZelPropertyGroup_ColorAdjustment = 10,
                           kZelPropertyGroup_LensCorrection = 11, kZelPropertyGroup_Trimming = 12,
                           kZelPropertyGroup_Retouching = 13,     kZelPropertyGroup_DualPhotodiode = 14,
                           kZelPropertyGroup_PartAdjustment = 15, kZelPropertyGroup_RawSize = 16,
                           kZelPropertyGroup_ToneCurveRow = 18,   kZelPropertyGroup_EmbeddedRecipe = 19,
                           kZelPropertyGroup_ShotSetting = 20};

typedef uint32_t ZelPropertyID;

/* ---- Records and callbacks of single functions ------------------------------------------------------------------- */

/* From ZelGetImageInfo. */
typedef struct ZelImageInfo {
  uint32_t width, height, channels, bitsPerSample;
} ZelImageInfo;

/* From ZelGetImageDetailInformation. */
typedef struct ZelImageDetail {
  uint32_t headerWord;
  uint32_t colorSpace; /* ZelColorSpace; HDR pictures tell sRGB too */
  uint32_t valueF0300;
  uint32_t width, height;
  int32_t validX, validY; /* the part of the picture that counts */
  uint32_t validWidth, validHeight;
  uint32_t rowBytes;   /* from one row to the next, in memory */
  uint32_t colorModel; /* ZelColorModel */
  uint32_t pixelOrder; /* ZelPixelOrder */
  uint32_t bitsPerSample;
  uint32_t planes, channels;
  uint32_t kind;
  uint32_t attribute;
  uint32_t processRatio; /* kZelProcessRatio */
  double scale;          /* size relative to the full picture */
  uint32_t reserved[28];
} ZelImageDetail;

/* A tone curve on a scale from 0 to 255. Left of its first point and right of its last one it is flat: to give faded
   tones their full range, move these two inwards. Leave the four limits alone: they belong to the sliders of the
   curve. */
typedef struct ZelToneCurvePoint {
  uint32_t x, y;
} ZelToneCurvePoint;
typedef struct ZelToneCurve {
  uint32_t bitDepth; /* 8 */
  uint32_t inputMin, inputMax;
  uint32_t outputMin, outputMax;
  uint32_t pointCount;          /* 2 to 10; of more only the first 9 and the last count */
  ZelToneCurvePoint points[16]; /* from left to right, each at an x of its own */
} ZelToneCurve;

/* The value of kZelPropertyToneCurveSet. Read it, change its curves, write it back. The master curve comes first. */
typedef struct ZelToneCurveSet {
  uint32_t mode;          /* 0: the master curve acts on each channel, 1: on luminance, others: not at all */
  uint32_t interpolation; /* 0: smooth, which overshoots beside steep pieces; others: straight lines */
  ZelToneCurve master, red, green, blue;
} ZelToneCurveSet;

/* The value of kZelPropertyColorAdjustRed to ...Magenta: what becomes of the colours around one hue. */
typedef struct ZelHueAxisChange {
  double hue;                   /* degrees */
  double saturation, luminance; /* -10 takes all colour away and halves the codes of strong colours, 10
                                   doubles the colour and raises the codes by half; pale colours change less */
} ZelHueAxisChange;

/* The colour that marks clipped pixels, as samples of 8 or 16 bits. */
typedef struct ZelWarningColor {
  uint32_t bitsPerSample, red, green, blue;
} ZelWarningColor;

/* A colour that was clicked, as samples of 8 or 16 bits. */
typedef struct ZelClickedColor {
  uint32_t bitsPerSample, red, green, blue;
} ZelClickedColor;

/* The circle given to ZelCropRotateAdjustCircularMask. */
typedef struct ZelCircularMask {
  double radius;
  uint32_t word;
} ZelCircularMask;

/* The six values of HDR tone mapping, each 0 to 100; ZelHDRInitializePresetParameter fills them.
     0 brightness    50 leaves it as it is
     1 saturation    0 grey, 50 as it is
     2 contrast      0 adds none
     3 compression   brings bright and dark places closer and keeps what is in them; 0 none
     4 smoothness    of the compression: low values stress edges, high ones keep the light even and take longer
     5 detail        raises the finest structure; 0 not at all */
typedef struct ZelHDRToneParameter {
  uint16_t values[6];
} ZelHDRToneParameter;

/* One frame of a RAW movie, as the player describes it. */
typedef struct ZelRawMovieFrame {
  uint32_t words[5];
} ZelRawMovieFrame;

/* clang-format off */
/* What a player needs to develop the frames of a RAW movie itself. Colours come as red, green, blue, and the four cells
   of the filter as red, green, green, blue. A block belongs to the record; it is null when its size is 0. Left to the
   player: the mode of the curves, shadow, highlight, automatic brightness, saturation, hue, sharpness, colour spaces
   above 2, and in HDR mode the look. */
typedef struct ZelRawMovieParam {
  int32_t blackLevels[4];    /* of this frame, on 14 bits */
  int32_t gains[4];          /* of its white balance; 1024 is 1 */
  uint32_t whiteLevel;       /* of the sensor, on 12 bits */
  uint32_t vignettingLocked; /* not 0: the next two are as shot, whatever the settings say */
  uint32_t vignettingOn;
  float vignetting;          /* percent */
  uint32_t clipLevel;        /* on 12 bits; 0 when the camera tells none */
  float exposure;            /* EV; the levels and the tone tables hold it already */
  float toneValue;           /* this and the next two from kZelPropertyModelToneParameters */
  uint32_t toneSwitch;
  float toneValues[4];
  uint32_t aberrationLocked; /* not 0: the next four are as shot */
  uint32_t aberrationOn;
  float aberration, aberrationRed, aberrationBlue;
  float luminanceNoiseReduction, chrominanceNoiseReduction;
  uint8_t modelParameters[444]; /* bytes 72 to 515 of kZelPropertyModelMovieParameters */

  /* The properties of these names; looksetID is the Lookset behind "as shot", or the one on which a preset builds. */
  uint32_t modelID, looksetID, hdrMode, highlightRangeMode, isoSpeed, colorSpace, linearTone;
  uint32_t gamutColorSpace, useGamutTable, gamutMatrixCode;
  uint32_t levels[3];            /* black, middle and white of the settings; 4095 is the white as shot */
  uint32_t channelClipLevels[3]; /* where the balanced colours end, on 14 bits */
  uint32_t exposurePercent;      /* by which the colour limits are read */
  int32_t luminanceWeights[3];   /* 4096 is 1 */
  int32_t baseWeights[3];        /* of the grey that the colour differences are added to; 1024 is 1 */
  int32_t differenceMatrix[4];   /* red from red and from blue, blue from red and from blue; 1024 is 1 */
  uint32_t unused1[664];

  /* The sizes of the blocks below, in bytes. */
  uint32_t colorLimitBytes[4], saturationBytes, cameraLimitBytes[4];
  uint32_t firstToneBytes, looksetGridBytes, secondToneBytes, chromaBytes, presetGridBytes;
  uint32_t unused2[409];
  uint32_t lensTableBytes[3], unused3[2], userCurveBytes[4], unused4[2], adjustmentGridBytes, unused5[8];

  /*
   * How much colour stays, 1024 entries of which 1024 is all: by how far green lies above red, and above blue, by
   * brightness, and by how far red lies above green. Fitted to the white of the settings, and as the camera has them.
   */
  uint32_t* colorLimits[4];
  uint16_t* saturation; /* 32768 gains by the size of a colour difference; 128 is 1 */
  uint16_t* cameraLimits[4];
  int32_t* firstTone;   /* 131072 entries from linear light (32767 is white) to 16 bits; it makes the luminance */
  void* looksetGrid;    /* a colour grid for behind the tones, where the Lookset changes colours: 33 x 33 x 33 nodes of
                           three uint16_t, red, green and blue; red varies fastest */
  int32_t* secondTone;  /* the same for the colour differences; in HDR mode from the first to 4/3 of a PQ code */
  int32_t* chroma;      /* 65536 entries for the differences from -32768 on: gains, of which entry 32768 is 1; where
                           that is 0, the new differences */
  void* presetGrid;     /* the same of a preset that is stored in the file or comes from the host; it comes second */
  uint16_t* highlightSuppression[2]; /* 256 entries for each difference; both or none */
  void* lensTables[3];  /* distortion, vignetting, chromatic aberration: int32_t, as src/lens/coefficients.h tells */
  void* userCurves[4];  /* master, red, green, blue: 65536 int32_t each, from and to 16 bits */
  void* adjustmentGrid; /* the same of the colour adjustments */
} ZelRawMovieParam;
/* clang-format on */

/* Working memory of one focus-stacking series: the host allocates it zeroed and hands it to every call. */
typedef struct ZelFSHandler {
  uint64_t storage[78241];
} ZelFSHandler;

/* Reports progress. Answer 0; to end the running call store 1 in `stop`, and it answers kZelError_Stopped, but for
   ZelHDRApplyToneMapping. Another answer than 0 ends most calls too, and they answer that number. */
typedef uint32_t (*ZelProgressCallback)(uint32_t percent, void* context, uint32_t* stop);

/* Reports the progress of ZelCreateHDRImage; 1 stored in `cancel` ends it (kZelError_Stopped). Stages: 0 the start, 1
   to 3 the shots, 4 aligning, 5 merged. */
typedef uint32_t (*ZelHDRProgressCallback)(ZelHandle hdrServer, uint32_t stage, uint32_t percent, void* context,
                                           uint32_t* cancel);

/* Kept for the host and never called. */
typedef void (*ZelFunction)(void);

/* ---- Library start and end --------------------------------------------------------------------------------------- */

/* Starts the library; every other function but the array functions and ZelCopyObject needs it. kZelError_NotInitialized
   when it runs already, kZelError_ModuleMissing or kZelError_DataMissing when a module is missing that belongs beside
   it. */
ZEL_API ZelError ZelInitializeSDK(void);
/* Ends the library; release all objects first, or their memory stays taken. What was set for the whole library is
   forgotten, but for the commit mode, ZelSetSettingsPerLookset, kZelPropertyUseGPU, kZelPropertyWorkerCount,
   kZelPropertyHostValue1 and 2. */
ZEL_API ZelError ZelTerminateSDK(void);
/* As ZelInitializeSDK. Flag 1 reports every object to the monitoring module, when the host has loaded one. */
ZEL_API ZelError ZelInitializeSDK2(uint32_t flags);

/* ---- Objects ----------------------------------------------------------------------------------------------------- */

/* Adds a reference. Answers the new count, no code. */
ZEL_API uint32_t ZelRetain(ZelHandle object);
/* Gives a reference back; null is allowed. Answers the new count; at 0 the object is gone. */
ZEL_API uint32_t ZelRelease(ZelHandle object);
/* Sets the callback to which long operations of this object report, and through which they can be stopped: to cancel,
   set a flag at which the callback stores 1 in `stop`; most calls answer kZelError_Stopped. Resizing, converting and
   writing pictures cannot be stopped. A non-zero option adds a last report of 100. */
ZEL_API ZelError ZelSetProgressCallback(ZelHandle object, ZelProgressCallback callback, uint32_t option, void* context);
/* Copies an object, when its kind can be copied: a photo with its unsaved edits, but without an open mode of
   retouching. The copy of a request shares its photo settings until ZelReplaceRecipe gives one of the two its own. */
ZEL_API ZelError ZelCopyObject(ZelHandle object, ZelHandle* copy);

/* ---- System settings and resources ------------------------------------------------------------------------------- */

/* Reads kZelPropertySystemLimitedMode, kZelPropertyHostValue1 or 2; ZelGetSystemRecipe has the others. */
ZEL_API ZelError ZelGetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
/* Changes a setting of the whole library. */
ZEL_API ZelError ZelSetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
/* Adds the settings of the whole library to a recipe. */
ZEL_API ZelError ZelGetSystemRecipe(ZelHandle recipe);
/* Merges a recipe into the settings with which photos start from now on, and to which a revert takes them; what is
   saved in a photo goes before them. What belongs to one shot stays out, as its crop and HDR mode; values of a look, as
   shadow, count only from ZelGetMemoryRecipe or ZelGetFullRecipe. A recipe with its neutral value takes a setting back,
   but only ZelTerminateSDK brings back what cameras recorded, as the values of a look. Until then, from the first
   recipe of a photo on, all count for its kind only, RAW files or the others, and one of the other kind answers
   kZelError_NotCompatible. */
ZEL_API ZelError ZelSetSystemRecipe(ZelHandle recipe);
/* Names the folder in which commit mode 1 keeps settings. While there is none, saving fails. The library deletes
   nothing there. */
ZEL_API ZelError ZelSetSystemTemporaryPath(const ZelWChar* path);
/* Chooses where settings lie: 0 in the file of the photo, 1 in the folder of ZelSetSystemTemporaryPath, for photos that
   must not change. Neither place shows what was saved in the other. Choose both at each start, before photos are
   opened, and take a folder that lasts. It goes by paths: a moved photo has no settings there, and another one at its
   old path gets them. */
ZEL_API ZelError ZelSetSystemRecipeCommitMode(uint32_t mode);
/* Fills two arrays with the looks that a RAW photo offers beyond the standard ones: their names, which are empty for
   those that ZelLookset names, and their ids. Other files can get entries too, which do nothing there. */
ZEL_API ZelError ZelGetAdditionalLooksetArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
/* Gives a RAW photo a look from a file named ".pf2" or ".pf3" (else, as for .cube files, kZelError_NullPointer);
   kZelLookset_Custom then chooses it. The photo keeps what was in the file. A develop answers kZelError_NotSupported in
   a colour space for which the file has no colours. */
ZEL_API ZelError ZelSetLooksetFile(ZelHandle imageServer, const ZelWChar* path);
/* Keeps the settings of each look apart (1) or shares them (0, as at first). */
ZEL_API ZelError ZelSetSettingsPerLookset(uint32_t flag);
/* Takes only null, as no function makes a profile. */
ZEL_API ZelError ZelSetLooksetUserProfile(ZelHandle imageServer, ZelHandle profile);
/* As ZelGetAdditionalLooksetArray, for white-balance modes. */
ZEL_API ZelError ZelGetAdditionalWhiteBalanceArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
/* Names the folder with the data for lens restoration: "ID.bin" for each lens, where ID is
   kZelPropertyRestorationFileID. ZelSetCVXLensData describes their text. */
ZEL_API ZelError ZelSetClarivexDataPath(const ZelWChar* path);
/* Reads the camera and lens data again. */
ZEL_API ZelError ZelRefreshResourceData(void);
/* Hands the current camera and lens data to an opened photo. */
ZEL_API ZelError ZelRefreshEachResourceData(ZelHandle imageServer);
/* Names the folder for logs of dust deletion. */
ZEL_API ZelError ZelSetDDDLogFileOutputFolderpath(const ZelWChar* path);
/* For work on the engine itself: ARCHITECTURE.md tells the modes. An empty path switches off. */
ZEL_API ZelError ZelSetImageLogInfo(uint32_t mode, const ZelWChar* path);
/* Names a folder for the tables of vignetting correction and automatic brightness. */
ZEL_API ZelError ZelSetImageParameterLogFolder(uint32_t reserved, const ZelWChar* path);

/* ---- Properties and streams -------------------------------------------------------------------------------------- */

/* Tells the type (ZelValueType) and the byte size of a property. */
ZEL_API ZelError ZelGetPropertySize(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                    uint32_t* size);
/* Reads a property; kZelError_NotSupported when the object does not have it. The index is 0 unless the property says
   otherwise. */
ZEL_API ZelError ZelGetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
/* Changes a property. The value must have the property's own type and size. For a property that holds an object,
   `data` is its handle, and a copy of the object is kept. */
ZEL_API ZelError ZelSetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size,
                                    const void* data);
/* As ZelCreateFileStream, with a path in UTF-8. */
ZEL_API ZelError ZelCreateFileStreamA(const char* path, ZelFileCreation creation, ZelFileAccess access,
                                      ZelHandle* stream);
/* Makes a stream on a file, which is opened when first used: ZelOpen tells at once whether it is there. */
ZEL_API ZelError ZelCreateFileStream(const ZelWChar* path, ZelFileCreation creation, ZelFileAccess access,
                                     ZelHandle* stream);
/* Makes a stream on the host's own memory, which must outlive it and all photos that are opened from it. Photos there
   lack saved settings, and HEIF files do not open: "Memory streams" in LIMITS.md tells a way round. */
ZEL_API ZelError ZelCreateMemoryStreamFromPointer(void* buffer, uint32_t size, ZelHandle* stream);
/* Makes a stream in memory, of `size` bytes at first (pass 0), that grows when written to. */
ZEL_API ZelError ZelCreateMemoryStream(uint32_t size, ZelHandle* stream);
/* Answers the memory of a memory stream, or the path object of a file stream. */
ZEL_API ZelError ZelGetPointer(ZelHandle stream, void** pointer);
/* Not supported. */
ZEL_API ZelError ZelCopyPropertyReference(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle destination);
/* Tells whether an object holds a value for a property. It does not tell whether a photo offers a setting:
   ZelGetPropertyData does. */
ZEL_API ZelError ZelHasPropertyData(ZelHandle object, ZelPropertyID id, uint32_t* flag);
/* Answers the object that a property holds, with a reference for the host. */
ZEL_API ZelError ZelGetRetainedPropertyObject(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle* value);
/* Reads up to count bytes; done (may be null) receives how many there were. */
ZEL_API ZelError ZelRead(ZelHandle stream, uint32_t count, void* buffer, uint32_t* done);
/* Writes count bytes; done (may be null) receives how many were written. */
ZEL_API ZelError ZelWrite(ZelHandle stream, uint32_t count, const void* buffer, uint32_t* done);
/* Moves the position. */
ZEL_API ZelError ZelSeek(ZelHandle stream, int32_t offset, ZelSeekOrigin origin);
/* Tells the position, its low 32 bits. */
ZEL_API ZelError ZelGetPosition(ZelHandle stream, uint32_t* position);
/* Tells the length, its low 32 bits. */
ZEL_API ZelError ZelGetLength(ZelHandle stream, uint32_t* length);
/* Opens a stream and keeps it open; without it, each call opens the file, begins at its start and closes it. Close it
   before ZelCommitRecipe, which needs the file. */
ZEL_API ZelError ZelOpen(ZelHandle stream);
/* Closes a stream. After writing look at this answer too: a network folder may tell only now that it is full. */
ZEL_API ZelError ZelClose(ZelHandle stream);
/* Tells the state of a property: 0 off, 1 on. */
ZEL_API ZelError ZelGetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t* state);
/* Switches a property on or off and keeps its value. Only settings that are called "switched" below heed it. */
ZEL_API ZelError ZelSetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t state);
/* Tells whether a property has the value to which ZelRevertRecipeToCaptured takes it; for a correction of the lens,
   whether that is off. It always tells 1 for stamps, the subject distance, the distortion mode and the shifts of red
   and blue. */
ZEL_API ZelError ZelIsPropertyDefaultValue(ZelHandle object, ZelPropertyID id, uint32_t* flag);

/* ---- Settings of one request, caches and GPU --------------------------------------------------------------------- */

/* Makes the settings of one request. To develop one picture with other photo settings, fill a recipe by
   ZelGetFullRecipe, change it, and give it to the request by ZelReplaceRecipe: the photo keeps its own. */
ZEL_API ZelError ZelCreateProcessImageInfo(ZelHandle* info);
/* Drops what a photo keeps for later requests; `mode` is what may stay, as in ZelSetMemoryCacheLevel. Mode 0 also gives
   back the memory that the process keeps for later develops, up to 1 GB: call it before you release the last photo. */
ZEL_API ZelError ZelReleaseCache(ZelHandle imageServer, uint32_t mode);
/* Sets how many threads work, unless ZelSetDevelopThreadCount does: 1 one, 2 half of them, others all. */
ZEL_API ZelError ZelSetDevelopThreadPriority(ZelHandle info, uint32_t priority);
/* Sets the quality of the work on RAW data: 2 full, as at first; 1 fast, without most of the noise reduction; 4 as 2,
   but keeps the colour of fine detail. */
ZEL_API ZelError ZelSetDevelopQuality(ZelHandle info, uint32_t quality);
/* Changes no picture. */
ZEL_API ZelError ZelSetPreviewRatio(ZelHandle info, uint32_t ratio);
/* Sets the number of threads of this request; 0xFFFFFFFF lets the library choose. kZelPropertyWorkerCount is for
   all other work. */
ZEL_API ZelError ZelSetDevelopThreadCount(ZelHandle info, uint32_t count);
/* Sets the depth of the picture: 0 gives 16 bits, as at first; 1 gives 8 bits, but not for RAW files. The white of a
   photo of 8 bits is 65280 in 16 bits. Keep 0 for HDR pictures and for retouching. */
ZEL_API ZelError ZelSetImageMemoryMode(ZelHandle info, uint32_t mode);
/* Sets how small previews are reduced; leave it at 0. */
ZEL_API ZelError ZelSetImageReductionMode(ZelHandle info, uint32_t mode);
/* Sets how much a photo keeps, such as the decoded picture, for later requests, which are faster then: 0 nothing, 1
   some, 2 all. */
ZEL_API ZelError ZelSetMemoryCacheLevel(ZelHandle imageServer, uint32_t level);
/* Sets how vector instructions are preferred; leave it alone. */
ZEL_API ZelError ZelSetSIMDPriority(ZelHandle info, uint32_t priority);
/* Sets what becomes of an HDR picture (kZelPropertyHDRMode): 0, as at first, gives its PQ codes, which
   ZelConvertImageHDRProcessMode makes ordinary; 1 makes it ordinary at once; 2 is for HDR output alone: RAW files
   without edits of curves and colours then give light instead of codes, which no HEIF file takes. */
ZEL_API ZelError ZelSetHDRQuality(ZelHandle info, uint32_t quality);
/* Tells whether pictures can be developed on the GPU now: that needs a GPU module and kZelPropertyUseGPU. */
ZEL_API ZelError ZelCanUseGPUAcceleration(uint32_t* flag);
/* Sets whether this request uses the GPU: 0 no, 1 yes or no picture, 2 yes or else without it. Only ordinary develops
   of the full view of RAW files can use it. */
ZEL_API ZelError ZelSetGPUAccelerationMode(ZelHandle info, uint32_t mode);
/* Tells whether the GPU of this machine is supported. */
ZEL_API ZelError ZelIsSupportedGPU(uint32_t* flag);
/* Keeps off the GPU until ZelResumeGPUAcceleration. */
ZEL_API ZelError ZelSuspendGPUAcceleration(void);
/* Ends ZelSuspendGPUAcceleration. */
ZEL_API ZelError ZelResumeGPUAcceleration(void);

/* ---- Image servers and processing -------------------------------------------------------------------------------- */

/* Sliders. Make the first level once, for the whole photo, and the second for each move:

     const tagZelRect all = {0};
     const tagZelSize same = {0};
     ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_FastPreview, kZelProcessLV_1st, all, same,
                       NULL, &start);
     ZelSetPropertyData(photo, kZelPropertySaturation, 0, sizeof saturation, &saturation);
     ZelGetPropertyData(photo, kZelPropertyTrimRect, 0, sizeof crop, &crop);
     ZelProcessImageWithImageEx(photo, start, kZelProcessSequenceType_FastPreview, kZelProcessLV_2nd, crop, fitted,
                                NULL, &picture);      `fitted`: the size of the crop, scaled to the window

   These settings need a new first level: noise reduction, the corrections of the lens, kZelPropertyAutoBrightness,
   kZelPropertyHDRMode, kZelPropertyRawSizeCode, kZelPropertyFrameSelection, kZelPropertyToneCurveRow and
   kZelPropertyDecodeOption. So do exposure, white balance and linear tone while kZelPropertyAutoBrightness is on or
   kZelPropertyToneCurveRow is not 0, and white balance always with the two previews for print.

   Where another thread makes the pictures, give it a copy of the photo for each (ZelCopyObject): the user changes
   settings between its calls.

   Sliders while zoomed in: a first level of the visible part is enough. Its rectangle, unlike all others, is in pixels
   of the photo as recorded: pass what ZelConvertRecipeRectToAtCaptureRect answers for the part, rounded outwards and
   with 2 pixels more on each side. kZelError_DataMissing at the second level: a stamp copies from outside the part, so
   take the whole photo.

   Thumbnails count in pixels of their own. `small` is the crop (kZelPropertyTrimRect), its four numbers multiplied by
   the width of kZelPropertyThumbnailSize and divided by that of kZelPropertyTrimmedSize. They lack retouching,
   sharpening and more: see LIMITS.md.

     ZelProcessImageEx(photo, kZelImageSrc_Thumbnail, kZelProcessSequenceType_Normal, kZelProcessLV_All, small, same,
                       NULL, &picture);

   Tiles at 1:1. Develop each tile by itself, by ZelProcessImageEx with kZelProcessSequenceType_Normal: `rect` in pixels
   of the whole photo, zeros as `size` (for 200 percent twice that of `rect`). Ask for one pixel more on each side, but
   not beyond the photo, and cut it off with ZelPartialImage: else seams can show in JPEG files and sharpened photos.
   While moire is reduced, or colour noise outside RAW files, tiles join only with kZelPropertyDevelopWholeImage. */

/* Opens the photo in a stream, and keeps a stream of its own: release this one. The file is open only during calls, and
   only a save changes it. To learn at once whether it is a photo, read kZelPropertyTrimmedSize; LIMITS.md tells what
   still does not develop. When another program has changed the picture, open the photo anew. */
ZEL_API ZelError ZelCreateImageServer(ZelHandle stream, ZelHandle* imageServer);
/* Not supported. */
ZEL_API ZelError ZelGetImageSourceList(ZelHandle imageServer, ZelHandle* list);
/* As ZelProcessImageEx for normal work, but it refuses an empty rectangle or size (kZelError_NullPointer). */
ZEL_API ZelError ZelProcessImage(ZelHandle imageServer, kZelImageSrc source, kZelProcessLV level, tagZelRect rect,
                                 tagZelSize size, ZelHandle* image);
/* Develops a decoded picture (kZelProcessSequenceType_Decode) as ZelProcessImage does that of the file. */
ZEL_API ZelError ZelProcessImageWithImage(ZelHandle imageServer, ZelHandle input, kZelProcessLV level, tagZelRect rect,
                                          tagZelSize size, ZelHandle* image);
/* Tells size, channels and bits of a picture. */
ZEL_API ZelError ZelGetImageInfo(ZelHandle image, ZelImageInfo* info);
/* Writes the valid part of a picture to the start of a stream, each row filled up to rowBytes; 16 bits become 8 where
   the layout has that; none has alpha. For bytes without gaps in your own buffer take ZelCreateMemoryStreamFromPointer,
   and 3 * validWidth (ZelImageDetail) as rowBytes for kZelImageType_RGB8, or BGR8 where blue comes first. */
ZEL_API ZelError ZelOutputImageToStream(ZelHandle image, ZelImageType type, uint32_t rowBytes, ZelHandle stream);
/* As ZelCreateImageServer. */
ZEL_API ZelError ZelCreateImageServerEx(ZelHandle stream, uint32_t reserved, ZelHandle* imageServer);
/* Keeps a function and its context with a photo. */
ZEL_API ZelError ZelSetObjectEventHandler(ZelHandle imageServer, ZelFunction callback, void* context);
/* Answers what ZelSetObjectEventHandler kept; each output may be null. */
ZEL_API ZelError ZelGetObjectEventHandler(ZelHandle imageServer, ZelFunction* callback, void** context);
/* Develops a rectangle of the photo to a picture of the given size, planar RGB of 16 bits by default.
     rect  in pixels of the whole photo as it is shown (kZelPropertyTrimmedSize); four zeros: all of it. The crop does
           not count by itself: pass the value of kZelPropertyTrimRect, and for a thumbnail see "Thumbnails".
     size  zeros: that of the rectangle. A larger one enlarges. Proportions are not kept.
     info  the settings of this request, or null; with them, progress goes to their callback and not to the photo's. */
ZEL_API ZelError ZelProcessImageEx(ZelHandle imageServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                                   kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                   ZelHandle* image);
/* Goes on from the picture that the first level of the same kind of work made, or develops a decoded one. */
ZEL_API ZelError ZelProcessImageWithImageEx(ZelHandle imageServer, ZelHandle input, kZelProcessSequenceType sequence,
                                            kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                            ZelHandle* image);
/* The next five are not supported. */
ZEL_API ZelError ZelRegisterUserProc(ZelHandle imageServer, uint32_t id, ZelFunction callback, void* context);
ZEL_API ZelError ZelUnRegisterUserProc(ZelHandle imageServer, uint32_t id);
ZEL_API ZelError ZelSetFirstProc(ZelHandle imageServer, uint32_t id);
ZEL_API ZelError ZelSetNextProc(ZelHandle imageServer, uint32_t id, uint32_t next);
ZEL_API ZelError ZelGetImageFromProc(ZelHandle imageServer, ZelHandle* image);
/* Locks; the same thread may do so again. */
ZEL_API ZelError ZelLock(ZelHandle lock);
/* Gives a lock back. */
ZEL_API ZelError ZelUnlock(ZelHandle lock);
/* Answers the lock of a photo, for calls that must not mix with others. It lives as long as the photo: do not release
   it. */
ZEL_API ZelError ZelGetLockObjectFromImageServer(ZelHandle imageServer, ZelHandle* lock);
/* Notes which processing step a picture has been through. */
ZEL_API ZelError ZelSetProcessedProcType(ZelHandle image, uint32_t type);
/* As ZelProcessImageWithImageEx with the first picture of `inputs`; without any, the full view is developed. `info` is
   required. In `images` other things can come before the picture: the record of HDR output
   (kZelPropertyRunHDRInformation), and the mask of a mask engine, which always shows kZelPropertyTrimRect. The picture
   without colour stripes comes behind it, while group 6 of the local adjustments is on.

     kZelProcessSequenceType_ColorMoire      adds that last one to `inputs`, which holds one developed picture
     kZelProcessSequenceType_PartAdjustment  takes the further pictures as masks, and answers them turned like the first
     kZelProcessSequenceType_Photodiodes     goes by ZelImageDetail.kind:
         level 1 takes the decoded picture (1), and gives the two halves of its light (2, 3), a map of how far they lie
                 apart (6: signed, 127 are 6 pixels) and one of how sure that is (5)
         level 2 takes 1, 5, 6 and the settings, and gives 4, 5, 6
         level 0 develops these */
ZEL_API ZelError ZelProcessImageArrayWithImageArrayEx(ZelHandle imageServer, ZelHandle inputs,
                                                      kZelProcessSequenceType sequence, kZelProcessLV level,
                                                      tagZelRect rect, tagZelSize size, ZelHandle info,
                                                      ZelHandle* images);
/* Copies a picture that lies in the file, byte for byte, to the start of a stream: 0 the main one, 1 to 3 smaller ones
   (2: the preview of a RAW file). For a gallery see "Thumbnails". */
ZEL_API ZelError ZelGetEmbeddedImage(ZelHandle imageServer, uint32_t index, ZelHandle stream);

/* ---- Recipes ----------------------------------------------------------------------------------------------------- */

/* Undo and redo. Keep the settings in a new recipe before each change (a whole drag of a slider is one), and once more
   before the first undo, for redo (ZelGetFullRecipe); ZelReplaceRecipe gives any of them back to the photo, also after
   a save. Strokes of an open retouching mode have ZelUndoCopyStamp.

   Before and after. Copy the photo (ZelCopyObject), and take the copy back to how it was shot
   (ZelRevertRecipeToCaptured). For the same crop, merge these settings of the photo into the copy (ZelGetPartialRecipe,
   ZelSetRecipe): kZelPropertyOrientation, kZelPropertyFineRotation, kZelPropertyDistortionCorrection,
   kZelPropertyRawSizeCode, kZelPropertyTrimRect and kZelPropertyHDRMode. Develop the copy with its own
   kZelPropertyTrimRect.

   Copying settings to other photos, or to a preset file. ZelGetGroupRecipe fills a recipe with groups of settings, and
   ZelPasteRecipe gives it to each photo, which ZelCommitRecipe then saves. Put these ZelPropertyGroup into a number
   array: Exposure, WhiteBalance, Lookset, AutoBrightness, ToneCurve, NoiseReduction, ColorSpace, ColorAdjustment,
   LensCorrection, DualPhotodiode and ToneCurveRow; and Sharpness where the user has changed it, as the look brings its
   own. The other groups belong to one shot, as its crop; add Retouching to take sensor dust out of a series. Between
   RAW files and others copy one by one what the user has changed (ZelIsPropertyDefaultValue) of the settings marked
   "all" at the end of this file, but no geometry, and kZelPropertyOutputSharpness only from sharpness mode 0. For a
   preset write the recipe to a file by ZelSerialize(recipe, file), and read it by ZelDeserialize(file, recipe).

   Two programs on one photo. A save replaces all settings in the file, also those that another program has stored
   since this one read them. To keep the changes of both, save as follows; after an undo by ZelReplaceRecipe all
   settings count as yours, and the others are lost.

     ZelGetMemoryRecipe(photo, mine);
     ZelRevertRecipeToLastSaved(photo);      reads what the file holds now
     ZelSetRecipe(mine, photo);
     ZelCommitRecipe(photo); */

/* Makes an empty recipe. */
ZEL_API ZelError ZelCreateRecipe(ZelHandle* recipe);
/* Keeps a number with a recipe; it changes no paste. */
ZEL_API ZelError ZelSetPasteRecipeAttribute(ZelHandle recipe, uint32_t attribute);
/* Merges a recipe into a photo, another recipe or the settings of one request; null drops the unsaved edits of a
   photo, and empties the others. kZelError_NotCompatible: one is of a RAW file and the other not. To give settings to
   another shot, take ZelPasteRecipe. */
ZEL_API ZelError ZelSetRecipe(ZelHandle recipe, ZelHandle target);
/* Writes an object to a stream: a recipe becomes a preset file, or a version of a photo (from ZelGetFullRecipe, and
   back by ZelReplaceRecipe). For a database write to a stream of ZelCreateMemoryStream, whose bytes ZelGetPointer
   and ZelGetLength tell. */
ZEL_API ZelError ZelSerialize(ZelHandle object, ZelHandle stream);
/* Reads it back, from where the stream stands, into a new object of its kind. */
ZEL_API ZelError ZelDeserialize(ZelHandle stream, ZelHandle object);
/* Gives a photo settings that were copied from another one. What it cannot have stays out without a code, and a missing
   look takes its values with it, as shadow and sharpening: read them back. kZelPropertyGroup_Retouching replaces stamps
   and dust repairs of the photo, also by none, so what was covered shows again. kZelError_NotCompatible, and no change:
   one is a RAW file and the other not, their HDR modes differ, or stamps alone do not fit the photo's size. */
ZEL_API ZelError ZelPasteRecipe(ZelHandle recipe, ZelHandle imageServer);
/* Replaces the unsaved edits of a photo, or all settings of another recipe or of one request. What the recipe does not
   hold goes back to its last saved value. */
ZEL_API ZelError ZelReplaceRecipe(ZelHandle recipe, ZelHandle target);
/* Tells whether the stamps of a recipe fit the size of a photo, which must have been read. `mode` is
   kZelPropertyCopyStampHistory. */
ZEL_API ZelError ZelCanPasteRecipe(ZelHandle recipe, ZelHandle imageServer, uint32_t mode, uint32_t* flag);
/* Fills a recipe with all settings of a photo. */
ZEL_API ZelError ZelGetFullRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills a recipe with what the host has changed since the photo was opened or saved, and with what belongs to that: a
   look brings all settings of its group. */
ZEL_API ZelError ZelGetMemoryRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills a recipe with the settings stored in the file. */
ZEL_API ZelError ZelGetFileRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Tells how many settings of a recipe have a value. */
ZEL_API ZelError ZelGetRecipePropertyCount(ZelHandle recipe, uint32_t* count);
/* Tells the id of one of them. */
ZEL_API ZelError ZelGetRecipePropertyID(ZelHandle recipe, uint32_t index, ZelPropertyID* id);
/* As ZelGetMemoryRecipe, with the values that were worked out from them. */
ZEL_API ZelError ZelGetMemoryRecipeWithSetup(ZelHandle imageServer, ZelHandle recipe);
/* As ZelGetFullRecipe, without the unsaved edits. */
ZEL_API ZelError ZelGetFullRecipeWithoutMemoryRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills a recipe with the settings of the camera, without the noise reduction of newer ones. */
ZEL_API ZelError ZelGetDefaultRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Resets all settings, saved ones too, to those of the camera, or of ZelSetSystemRecipe where that has set some. End an
   open mode of retouching before. The file keeps the old ones until ZelCommitRecipe. */
ZEL_API ZelError ZelRevertRecipeToCaptured(ZelHandle imageServer);
/* Resets one setting in the same way. A setting of the look takes others of the look along: to reset it alone, do this
   in a copy (ZelCopyObject) and write the value from there. The tone curves take their two sliders along. */
ZEL_API ZelError ZelRevertRecipeItemToCaptured(ZelHandle imageServer, ZelPropertyID id);
/* Drops the unsaved edits of a photo, and reads the settings in its file again. */
ZEL_API ZelError ZelRevertRecipeToLastSaved(ZelHandle imageServer);
/* Tells whether the photo has edits that ZelCommitRecipe would store: 1 after any change since it was opened or saved,
   even one that was taken back by hand. ZelIsRecipeModifiedEx tells of saved ones too. */
ZEL_API ZelError ZelIsRecipeModified(ZelHandle imageServer, uint32_t* flag);
/* Stores all settings of a photo at the end of its file, over those saved before; its pixels stay as they are; without
   an edit or a revert it does nothing. Where power fails or the disk is full, the old settings stay, or the new ones
   are there. For files that cannot or must not change see ZelSetSystemRecipeCommitMode. kZelError_SharingViolation, for
   HEIF files kZelError_WriteFailed: the file is still open, mostly in a stream of your own: ZelClose that. */
ZEL_API ZelError ZelCommitRecipe(ZelHandle imageServer);
/* Hands what one photo has read and worked out to another image server of the same, unchanged file. That is not
   checked. */
ZEL_API ZelError ZelCopyCacheData(ZelHandle source, ZelHandle target);
/* Takes the crop back, and sets orientation, fine rotation and distortion correction to 0: the photo lies as the
   sensor saw it. */
ZEL_API ZelError ZelRevertRecipeItemOfSizeToCaptured(ZelHandle imageServer);
/* Tells whether the JPEG in the file can be shown in the place of a develop: 1 for files of newer cameras with a large
   preview, while nothing was edited. */
ZEL_API ZelError ZelCanUseEmbeddedJpegForPreview(ZelHandle imageServer, uint32_t* flag);
/* Mode 1 is ZelIsRecipeModified; any other tells whether a revert would change settings of the picture, saved or not. A
   crop that was drawn back to the whole photo by hand still counts, kZelPropertyDecodeOption never. */
ZEL_API ZelError ZelIsRecipeModifiedEx(ZelHandle imageServer, uint32_t mode, uint32_t* flag);
/* Appends the ids of the settings that both recipes have and that differ to a number array. Of retouching it sees only
   whether there is any. */
ZEL_API ZelError ZelCompareRecipes(ZelHandle recipe, ZelHandle other, uint32_t reserved, ZelHandle ids);
/* Does nothing and answers 0. */
ZEL_API ZelError ZelRemoveCopyProhibitionPropertyArray(ZelHandle object);
/* Takes a setting out of a recipe: the photo that gets it keeps its own. The tone curve and its two sliders go
   together: take out all three. */
ZEL_API ZelError ZelRemoveProperty(ZelHandle recipe, ZelPropertyID id);
/* Tells whether one setting is the same in two recipes. */
ZEL_API ZelError ZelIsSameRecipe(ZelHandle recipe, ZelHandle other, ZelPropertyID id, uint32_t* flag);
/* Tells whether two recipes have the same settings, looking at the ids of the array only. */
ZEL_API ZelError ZelIsSameRecipeWithComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag);
/* Tells whether two recipes have the same settings but for the ids of the array. What was set back counts as set. */
ZEL_API ZelError ZelIsSameRecipeWithNonComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids,
                                                       uint32_t* flag);

/* ---- Pictures ---------------------------------------------------------------------------------------------------- */

/* Tells a recipe for which kind of file it is (ZelFileKind). Photos find that out by themselves. */
ZEL_API ZelError ZelSetImageType(ZelHandle object, uint32_t kind);
/* Makes a planar picture in sRGB from the rows at the start of a stream, the top one first, or an empty one without a
   stream. To give back pixels of an HDR picture, or of one in another colour space, write into a copy of that. */
ZEL_API ZelError ZelCreateImage(ZelImageType type, ZelHandle stream, tagZelSize size, uint32_t rowBytes,
                                ZelHandle* image);
/* Makes a picture without pixels. */
ZEL_API ZelError ZelCreateNullImage(ZelHandle* image);
/* Cuts a rectangle out of a picture. It counts from the corner of the valid rectangle. */
ZEL_API ZelError ZelPartialImage(ZelHandle image, tagZelRect rect, ZelHandle* partial);
/* Makes a copy of another size. Method 0 enlarges by cubic interpolation, 2 by linear; both reduce in the same way. */
ZEL_API ZelError ZelResizeImage(ZelHandle image, tagZelSize size, uint32_t method, ZelHandle* resized);
/* Makes a copy of another size from a rectangle of a picture. */
ZEL_API ZelError ZelPartialImageWithResize(ZelHandle image, tagZelRect rect, tagZelSize size, ZelHandle* resized);
/* Turns a picture clockwise by 0, 90, 180 or 270 degrees, then by a fine angle; fullSize (may be null) receives the
   size. */
ZEL_API ZelError ZelRotateImage(ZelHandle image, uint32_t quarterTurn, double angle, uint64_t reserved,
                                tagZelSize* fullSize, ZelHandle* rotated);
/* Makes a picture that has a size but no content. */
ZEL_API ZelError ZelCreateDummyImage(tagZelSize size, ZelHandle* image);
/* Makes a small copy from which ZelCalculateRawHistogram can count. */
ZEL_API ZelError ZelCreateRawHistogramImage(ZelHandle imageServer, ZelHandle image, ZelHandle* reduced);
/* As ZelPartialImageWithResize, with a method. */
ZEL_API ZelError ZelPartialImageWithResizeEx(ZelHandle image, tagZelRect rect, tagZelSize size, uint32_t method,
                                             ZelHandle* resized);
/* Makes a copy of half the width and height. */
ZEL_API ZelError ZelResizeHalfImage(ZelHandle image, uint32_t method, ZelHandle* resized);
/* Makes a copy with 8 or 16 bits for each sample; 8 cannot become 16. */
ZEL_API ZelError ZelCopyImage(ZelHandle image, uint32_t bitsPerSample, ZelHandle* copy);
/* Makes an empty picture of another size that is like the given one in all else. */
ZEL_API ZelError ZelCreateEmptyImage(ZelHandle image, tagZelSize size, ZelHandle* empty);
/* Makes nothing and answers 0 with a null picture. */
ZEL_API ZelError ZelCreateImageFromStream(ZelHandle stream, uint32_t reserved, ZelHandle* image);
/* Tells all about a picture. */
ZEL_API ZelError ZelGetImageDetailInformation(ZelHandle image, ZelImageDetail* detail);
/* Answers where the samples of a channel start, for reading and changing, until the picture is converted or released.
   With `d` from ZelGetImageDetailInformation the sample at x, y of a picture of 16 bits is

     ((uint16_t*)((char*)pointer + (d.validY + y) * d.rowBytes))[d.validX + x] */
ZEL_API ZelError ZelGetImageBufferPointer(ZelHandle image, ZelChannel channel, void** pointer);
/* Brings the pixels of a picture into another order, unless it has that already; channels: 0 as they are, 1 red first,
   2 blue first. Leave grey pictures planar. */
ZEL_API ZelError ZelConvertImagePixelOrder(ZelHandle image, ZelPixelOrder order, uint32_t channels);
/* Sets the part of a picture that counts. */
ZEL_API ZelError ZelSetImageValidRect(ZelHandle image, tagZelRect rect);
/* Lets ZelSerialize write the pixels of a picture with one channel packed (1) or plain (0). */
ZEL_API ZelError ZelSetImageAutomaticEncoding(ZelHandle image, uint32_t flag);
/* Tells where a point of the recorded photo lies in the photo as it is shown, before its crop. Keep marks as fractions
   of the recorded size (kZelPropertyTrimmedSize at index -3), which changes with the RAW size. */
ZEL_API ZelError ZelConvertAtCapturePointToRecipePoint(ZelHandle imageServer, tagZelFPoint point,
                                                       tagZelFPoint* converted);
/* The other way round, from the photo as shown to the recorded one. */
ZEL_API ZelError ZelConvertRecipePointToAtCapturePoint(ZelHandle imageServer, tagZelFPoint point,
                                                       tagZelFPoint* converted);
/* The same for a rectangle. */
ZEL_API ZelError ZelConvertRecipeRectToAtCaptureRect(ZelHandle imageServer, tagZelFRect rect, tagZelFRect* converted);
/* Tells whether the file was read, be it a photo or not. */
ZEL_API ZelError ZelIsFileAnalysisCompleted(ZelHandle imageServer, uint32_t* flag);

/* ---- Clicked colours, histograms, parts of recipes, preparation -------------------------------------------------- */

/* A click on grey. Where ZelCanClickWhiteBalance tells 1, ZelGetClickWhiteBalanceRecipe makes a white balance of the
   place (20 x 20 pixels), in pixels of the whole photo: crop.x + x * crop.width / width for a view of the crop. For
   others, as JPEG files, develop the clicked pixel by kZelProcessSequenceType_RGBClick, in two levels as for sliders,
   and give its samples as they are (ZelGetImageBufferPointer) to ZelGetClickRGBGammaRecipe, which makes tone curves.
   The mean of a few pixels is steadier than one. Merge either recipe into the photo with ZelSetRecipe.

   Automatic brightness. The engine measures the first level of a preview and keeps what it finds in the photo. Not for
   HEIF files or in HDR mode.

     ZelCreateFaceInfoArray(&faces);                                   it may stay empty
     ZelSetPropertyData(photo, kZelPropertyFaceInfo, 0, 0, faces);
     ZelSetPropertyState(photo, kZelPropertyAutoBrightness, 0);        some cameras: kZelError_NotSupported; go on
     ZelProcessImageEx(...);                                           `start`, the first level as for sliders
   RAW files:
     ZelSetupProcessParameter(photo, kZelPropertyRawAutoBrightness, NULL, start, NULL);
   JPEG and TIFF files:
     ZelSetPropertyData(photo, kZelPropertyAutoBrightness, 0, sizeof normal, &normal);  a uint32_t: 0 weak, 1, 2 strong
     ZelSetPropertyState(photo, kZelPropertyAutoBrightness, 1);
     ZelSetupProcessParameter(photo, kZelPropertyAutoBrightness, NULL, start, NULL);

   Corners of faces are pixels of that picture, its margins included. In a RAW file this sets the levels, shadow,
   highlight and contrast of the look. To take it back, revert kZelPropertyShadow (ZelRevertRecipeItemToCaptured), which
   takes all values of the look along, and switch kZelPropertyAutoBrightness on again where it was on. In other files
   the brightness has to be measured again after a paste (ZelIsSetupProcessParameterNeeded). */

/* Appends the rectangles of the recorded photo that the first level of a preview needs for a part of the photo as it is
   shown: develop one around them all, 2 pixels of the preview wider on each side. None without stamps and dust data: go
   by "Sliders while zoomed in". */
ZEL_API ZelError ZelGetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle rects);
/* Tells whether white balance can be set by a click: for RAW files, not for shots by infrared light. */
ZEL_API ZelError ZelCanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag);
/* Fills a recipe with the white balance that makes the clicked point grey, by 20 x 20 pixels of the RAW data around
   it. Where these are all black or filled the sensor, it becomes automatic.
     point      in pixels of the whole photo as it is shown (kZelPropertyTrimmedSize), whatever the size of `displayed`
     trimIndex  0, or the kZelImageSrc of the smaller picture in whose pixels the point counts
     displayed  any picture of the photo that the engine made */
ZEL_API ZelError ZelGetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex,
                                               ZelHandle displayed, ZelHandle recipe);
/* Tells whether the tone curves can be set by a click. */
ZEL_API ZelError ZelCanClickRGBGamma(ZelHandle imageServer, uint32_t* flag);
/* Fills a recipe with tone curves that move the clicked colour towards grey. They take the place of those in use, so
   take `color` from a picture without them: kZelProcessSequenceType_RGBClick. */
ZEL_API ZelError ZelGetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t reserved, const ZelClickedColor* color,
                                           ZelHandle recipe);
/* Fills a recipe with the settings whose ids are in a number array. For HEIF files and in HDR mode kZelPropertyHDRMode
   has to be among them, or the recipe cannot be pasted. */
ZEL_API ZelError ZelGetPartialRecipe(ZelHandle imageServer, ZelHandle ids, ZelHandle recipe);
/* Fills a recipe with groups of settings of a photo or a recipe, and with the HDR mode; `groups` is a number array of
   ZelPropertyGroup. ZelPasteRecipe needs that mode in it. Before ZelSetRecipe gives it to a photo in the other mode,
   take kZelPropertyHDRMode out (ZelRemoveProperty). */
ZEL_API ZelError ZelGetGroupRecipe(ZelHandle object, ZelHandle groups, ZelHandle recipe);
/* Only reads the file: no click needs it. */
ZEL_API ZelError ZelCalculateClickWhiteBalance(ZelHandle imageServer, int32_t reserved1, uint64_t reserved2);
/* Counts the histogram of the RAW data (that of the finished picture a host counts in the pixels of a preview), each
   bin from 0 to 1. The bins share 17 stops, and kZelPropertyExposureBase lies 11 stops above the first. `image` is the
   decoded picture (kZelProcessSequenceType_Decode), what ZelCreateRawHistogramImage makes of it, or the first level of
   a fast preview. */
ZEL_API ZelError ZelCalculateRawHistogram(ZelHandle imageServer, uint32_t reserved, ZelHandle image, int32_t binCount,
                                          double* bins);
/* Works out an automatic setting ahead of a request: one property id, or 0 for all that are due. Pass the picture to
   be measured as `object`, and null as `image`. See "Automatic brightness". kZelPropertyRestorationAmount analyses the
   blur of the lens; kZelPropertyDustDeleteActive deletes the dust of the camera's list, in the picture for
   ZelApplyDustDeleteData. */
ZEL_API ZelError ZelSetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle image, ZelHandle object,
                                          ZelHandle info);
/* As ZelSetupProcessParameter, for settings that need several pictures. */
ZEL_API ZelError ZelSetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle images, ZelHandle info,
                                            ZelHandle* results);
/* Tells whether ZelSetupProcessParameter has something to do. */
ZEL_API ZelError ZelIsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag);

/* ---- Retouching and cropping ------------------------------------------------------------------------------------- */

/* Retouching. Develop the whole photo at its full size, start the mode, and hand that picture to each edit, which
   changes it. Points count in its pixels.

     ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, all, same, NULL,
                       &picture);
     ZelStartCopyStampProcessEx(photo, 0);
     ZelSetCopyStampMask(photo, 0, 40);                                the radius of the brush
     ZelApplyCopyStamp(photo, picture, source, destination);           the button goes down
     ZelApplyLineCopyStamp(photo, picture, source, destination);       it moves, and the source with it, by a fifth of
                                                                       the radius or more: else a soft stroke gets wider
     ZelApplyDustReduction(photo, picture, 0, speck);                  dark dust (1: bright); brush: 3 times its radius
     ZelEndCopyStampProcess(photo);                                    the edits are settings now
     ZelCommitRecipe(photo);                                           and in the file

   From then on develops of the full view show them; thumbnails and the pictures for local adjustments do not. Outside a
   mode the functions answer kZelError_PartMissing. End the mode before you revert or replace the settings of the photo,
   or its edits come back. The edits follow later turns, angles and crops. To go on in an open mode after such a change,
   first start it again, and then develop a new picture, or turn the old one after kZelPropertyQuarterTurn.

   Undo gives the picture the pixels back that it had in this mode, and ZelGetCopyStampCapability tells what can be
   undone. ZelRevertCopyStamp can delete all repairs for good. To undo strokes of a mode that has ended, first start a
   new one, and then make the picture for ZelUndoCopyStamp by kZelProcessSequenceType_CopyStamp, in two levels, whole
   and at full size.

   Local adjustments make places brighter or darker, or change their contrast, hue and saturation, as in
   examples/retouch; saturation 0 and brightness -60 take red eyes away. Up to five groups have a setting each, which in
   a later mode changes their old strokes too. `images` is an array of the photo without any of them: develop it by
   kZelProcessSequenceType_PartAdjustment, in two levels as for sliders. To see stamps while you paint, take instead an
   ordinary develop whose request has all groups switched off (ZelCreateProcessImageInfo,
   kZelPropertyPartAdjustmentState).

     ZelStartCopyStampProcessEx(photo, 1);
     ZelSelectPartAdjustmentGroup(photo, 1);
     ZelSetPropertyData(photo, kZelPropertyPartAdjustmentBrightness, 0, sizeof brightness, &brightness);
     ZelSetCopyStampMaskEx(photo, 0, 40, 100);
     ZelApplyPartStamp(photo, images, &shown, none, point);            `shown` and `next` are null before
     ZelApplyLinePartStamp(photo, images, &next, none, point);         `none` is four zeros
     ZelEndCopyStampProcess(photo); */

/* Starts the mode for stamps and dust. In an open mode it commits, and goes on in the geometry that the photo has
   now. */
ZEL_API ZelError ZelStartCopyStampProcess(ZelHandle imageServer);
/* Ends the mode and commits; what was undone is forgotten. */
ZEL_API ZelError ZelEndCopyStampProcess(ZelHandle imageServer);
/* Sets the brush; a new mode has none. Shape 0 is soft and covers only half at 0.44 of the radius `size`: for a spot
   take four times its radius, and click twice. Shape 1 is hard. */
ZEL_API ZelError ZelSetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size);
/* Begins a stroke: copies what lies at the source over the destination. kZelError_DataMissing: this dab painted
   nothing, as the brush is missing or far too large, or its source lies outside the picture; the stroke can go on. */
ZEL_API ZelError ZelApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination);
/* Goes on with the stroke, in a line from its last destination to this one; the source keeps its offset along it. */
ZEL_API ZelError ZelApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source,
                                       tagZelPoint destination);
/* Removes a speck of dust near a point: a dark one in mode 0, a bright one in mode 1. The size of the brush is the
   radius that is searched: take three times the radius of the speck. kZelError_NotSupported: there is none, or no
   brush. */
ZEL_API ZelError ZelApplyDustReduction(ZelHandle imageServer, ZelHandle image, uint32_t mode, tagZelPoint point);
/* Removes the dust that the camera has listed, once and before any stamp. `image` is the photo before it is turned:
   kZelProcessSequenceType_CopyStamp at level 1. Then switch kZelPropertyDustDeleteActive on. kZelError_NotSupported:
   the file has no list; kZelError_DataMissing: nothing was found. */
ZEL_API ZelError ZelApplyDustDeleteData(ZelHandle imageServer, ZelHandle image);
/* Tells what can be done next, as undo; each output may be null. */
ZEL_API ZelError ZelGetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                           uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll);
/* Takes all strokes back. With a null image, after ZelStartCopyStampProcess, it deletes all stamps and dust repairs of
   the photo for good. */
ZEL_API ZelError ZelRevertCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Takes the last stroke or repair back, and gives the picture its earlier pixels. Of local adjustments only the next
   develop shows this, and a redo. */
ZEL_API ZelError ZelUndoCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Repeats the edit that was taken back. */
ZEL_API ZelError ZelRedoCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Repeats all edits that were taken back. */
ZEL_API ZelError ZelApplyAllCopyStamp(ZelHandle imageServer, ZelHandle image);
/* The next two are not provided. */
ZEL_API ZelError ZelCopyCopyStampHistoryData(ZelHandle imageServer, void* history);
ZEL_API ZelError ZelSetCopyStampHistoryData(ZelHandle imageServer, ZelHandle history);
/* Keeps what was done so far in the settings of the photo. */
ZEL_API ZelError ZelCommitCopyStamp(ZelHandle imageServer);
/* Tells whether retouching is under way. */
ZEL_API ZelError ZelIsCopyStampMode(ZelHandle imageServer, uint32_t* flag);
/* Cancels stamps and dust repairs that were not committed, in a mode that ZelStartCopyStampProcessEx(photo, 0) has
   started, and keeps the brush. Strokes of local adjustments stay: to cancel these, keep the settings from before
   (ZelGetFullRecipe), and give them back by ZelReplaceRecipe after the end of the mode. */
ZEL_API ZelError ZelResetCopyStampProcess(ZelHandle imageServer);
/* Starts a mode: 0 stamps and dust, 1 local adjustments, 2 stamps from a second image. An open mode keeps its kind. */
ZEL_API ZelError ZelStartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode);
/* Sets the brush of the open mode. In modes 1 and 2 the shape does not count: `size` is the radius (32 at first),
   `strength` the soft edge around it in percent of it (100 at first). */
ZEL_API ZelError ZelSetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength);
/* Begins a stroke of the selected group, commits it, and renders all strokes of all groups onto *image.
     images  item 0 is the photo without local adjustments; from the first stroke of group 6 on, item 1 is the same
             with its moire reduced (ZelProcessImageArrayWithImageArrayEx adds it, by
             kZelProcessSequenceType_ColorMoire)
     image   null: it receives the whole picture. To redraw a part only, let `images` hold cut-outs of it,
             and pass a fresh one of item 0, whose corner lies at offset.x, offset.y. */
ZEL_API ZelError ZelApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                   tagZelPoint point);
/* The same for a line from the last point of the stroke. */
ZEL_API ZelError ZelApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                       tagZelPoint point);
/* As ZelApplyCopyStamp, in mode 2, copying from a second picture of the same size. It changes the host's picture only;
   nothing is stored. */
ZEL_API ZelError ZelApplyCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                             tagZelPoint source, tagZelPoint destination);
/* The same for ZelApplyLineCopyStamp. */
ZEL_API ZelError ZelApplyLineCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                                 tagZelPoint source, tagZelPoint destination);
/* Tells how many groups of local adjustments there are. */
ZEL_API ZelError ZelGetPartAdjustmentGroupCount(ZelHandle imageServer, uint32_t* count);
/* Chooses the group that the next strokes, settings and undos belong to: 1 (as at the start) to 6. */
ZEL_API ZelError ZelSelectPartAdjustmentGroup(ZelHandle imageServer, uint32_t group);
/* Tells whether a point lies inside the straightened photo. */
ZEL_API ZelError ZelCropRotateCheckPosition(ZelHandle imageServer, tagZelPoint point, uint32_t* inside);
/* Moves a point to the nearest place inside the straightened photo. */
ZEL_API ZelError ZelCropRotateAdjustPosition(ZelHandle imageServer, uint64_t reserved, tagZelPoint* point);
/* Moves a crop frame (kZelPropertyTrimRect) back into the photo, also into a straightened one. */
ZEL_API ZelError ZelCropRotateAdjustXY(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
/* Stops the sides of a crop frame where the photo ends, which can change its shape. */
ZEL_API ZelError ZelCropRotateAdjustWH(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
/* Leaves the circle as it is. */
ZEL_API ZelError ZelCropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask reserved, void* mask);

/* ---- Colour profiles --------------------------------------------------------------------------------------------- */

/* Makes a memory stream with the ICC profile of a picture's colour space. Make an HDR picture an ordinary one first. */
ZEL_API ZelError ZelCopyICCProfileDataFromImage(ZelHandle image, ZelHandle* stream);
/* Paints clipped shadows (the first warning) and highlights: everything up to the first threshold, and from the second
   on. They are luminances from 0 to 255 in every picture. `bits` is 8 or 16, as in the colour. */
ZEL_API ZelError ZelApplyWarningColorToImage(ZelHandle image, uint32_t enable1, uint32_t bits1, uint32_t threshold1,
                                             const ZelWarningColor* color1, uint32_t enable2, uint32_t bits2,
                                             uint32_t threshold2, const ZelWarningColor* color2);
/* Shows a picture as a printer with this profile, also one for CMYK or grey, would print it. Here and below, intent 1
   is perceptual: take it for photos. Any other is relative colorimetric, without black point compensation: tones darker
   than the black of the paper become one. */
ZEL_API ZelError ZelApplySimulationProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Brings a picture into the colours of an output device. ZelGetImageColorSpace tells its old colour space afterwards:
   in a file embed the profile that was applied. */
ZEL_API ZelError ZelApplyDeviceProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Tells the colour space (ZelColorSpace) of a picture. */
ZEL_API ZelError ZelGetImageColorSpace(ZelHandle image, uint32_t* colorSpace);
/* Copies the path of the ICC profile of a colour space; length counts characters. kZelError_SizeMismatch: it was
   cut. */
ZEL_API ZelError ZelCopyColorSpaceProfilePath(ZelColorSpace colorSpace, uint32_t length, ZelWChar* buffer);
/* Brings a picture into another colour space. Make an HDR picture an ordinary one first. The two BT2020 codes are for
   HDR output of 16 bits; despite its name kZelColorSpace_BT2020 leads from those primaries to the ones of sRGB. */
ZEL_API ZelError ZelConvertImageColorSpace(ZelHandle image, ZelColorSpace colorSpace);
/* Brings a developed picture, whatever its colour space, into the colours of a monitor: the last step, after a proof.
   Intent 1 is perceptual. This and ZelApplyDeviceProfile take RGB profiles only; an empty or missing file counts as
   sRGB. HDR pictures stay as they are. */
ZEL_API ZelError ZelApplyMonitorProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* With mode 0, turns an HDR picture into an ordinary one; an ordinary one stays as it is. */
ZEL_API ZelError ZelConvertImageHDRProcessMode(ZelHandle image, uint32_t mode);

/* ---- Writing picture files --------------------------------------------------------------------------------------- */

/* An export that other programs show as it was meant. A smaller develop would lack detail, so the full size is reduced.
   At the end ZelMergeImage copies a logo of 16 bits into it, without transparency. While the user goes on, export a
   copy of the photo that ZelCopyObject made at the click.

     ZelCreateProcessImageInfo(&info);
     ZelSetDevelopQuality(info, 4);                                    truer fine detail from the newest cameras
     ZelGetPropertyData(photo, kZelPropertyTrimRect, 0, sizeof crop, &crop);
     ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, crop, same,
                       info, &picture);
     ZelResizeImage(picture, size, 0, &smaller);                       `size`: any in its proportions; call it for each
     ZelConvertImageHDRProcessMode(smaller, 0);                        HDR pictures become ordinary ones
     ZelConvertImageColorSpace(smaller, kZelColorSpace_sRGB);
     ZelEncodeImage(smaller, NULL, kZelEncodeFormat_JPEG, 7, path);    without Exif data and colour profile */

/* Writes a picture as JPEG, or as TIFF with its 8 or 16 bits (ZelCopyImage makes 8), without a colour profile: other
   programs take it for sRGB. For PNG or WebP give the bytes of ZelOutputImageToStream to their library. JPEG quality is
   1 to 10: 5, 7 and 9 are the usual 75, 91 and 99. `thumbnail` may be null and is not written. An old file is replaced
   without asking, but stays when writing failed (kZelError_NotInitialized). For a file in memory write to
   /proc/self/fd/N, where N is a descriptor of memfd_create. Never write over the photo itself: that loses what the
   camera took. */
ZEL_API ZelError ZelEncodeImage(ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format, uint32_t quality,
                                const ZelWChar* path);
/* As ZelEncodeImage, and also as HEIF, for HDR pictures only. A HEIF file has one quality. It gets the rating and the
   camera of the photo `source`; without a camera the engine cannot open it. Only HEIF files get `exif`, a little-endian
   TIFF structure, when exifFlag is 1. */
ZEL_API ZelError ZelEncodeImageEx(ZelHandle source, ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format,
                                  uint32_t quality, uint32_t exifFlag, uint32_t exifSize, const void* exif,
                                  const ZelWChar* path);

/* ---- HDR, double exposures and merging --------------------------------------------------------------------------- */

/* A bracket. Up to three shots, whose files tell their exposure, become one ordinary picture that shows all of their
   light, as in examples/hdr; written as TIFF, that opens like a photo:

     ZelCreateHDRServer(&series);
     ZelSetHDRImageServer(series, photo, NULL);                        for each shot
     ZelCreateHDRImage(series, 1, NULL, NULL, NULL);
     ZelGetPropertyData(series, kZelPropertyTrimmedSize, 0, sizeof size, &size);
     ZelHDRInitializePresetParameter(1, &look);                        0 mild to 3 strong, 4 pale; sliders change `look`
     ZelHDRApplyToneMapping(series, &look, 0, whole, size, &picture);  `whole` is the rectangle of that size

   A RAW double exposure. Where ZelCanRAWExpComposite tells 1, develop both photos by
   kZelProcessSequenceType_ExpComposite at the first level, lay one over the other with ZelExpComposite and flag 1, and
   finish the result at the second level of the first photo, which gives all of it at its full size. */

/* Copies a rectangle of a picture into another one; 8 bits do not go into 16. Colours are not converted, and none is
   transparent. */
ZEL_API ZelError ZelMergeImage(ZelHandle source, tagZelRect rect, ZelHandle destination, tagZelPoint point);
/* Tells whether two photos can be combined into a RAW double exposure: RAW photos, but no movies or package files, of
   one camera model, size and ISO speed. */
ZEL_API ZelError ZelCanRAWExpComposite(ZelHandle imageServer, ZelHandle other, uint32_t* flag);
/* Lays `other` over a picture, with its top left corner at `offset`, and makes a picture of 16 bits of the rectangle,
   which must lie inside `image`. Codes are combined as they are: bring both pictures into one colour space first.
     flag      0; 1 for a RAW double exposure, in which light adds up as in a camera
     mode      0 the sum, 1 the mean, 2 `weight` (0 to 100) percent of `other` and the rest of `image`, 3 the brighter
               and 4 the darker of each channel
     callback  may be null; it is called from any thread, one at a time, and only `stop` ends the call */
ZEL_API ZelError ZelExpComposite(ZelHandle image, ZelHandle other, tagZelRect rect, tagZelPoint offset, uint32_t flag,
                                 uint32_t mode, double weight, ZelProgressCallback callback, void* context,
                                 ZelHandle* composite);
/* Makes an HDR server for a bracket. */
ZEL_API ZelError ZelCreateHDRServer(ZelHandle* hdrServer);
/* Adds a photo, in any order. Give all one size and one kZelPropertyOrientation, which a camera that looks down can mix
   up: others lie over the rest like a double exposure. Their crops may differ where ZelCreateHDRImage aligns them.
   sameSize (may be null) becomes 1 when there are two or three, all trimmed to one size. */
ZEL_API ZelError ZelSetHDRImageServer(ZelHandle hdrServer, ZelHandle imageServer, uint32_t* sameSize);
/* Merges the photos, once, as they are developed and trimmed, and sets them all to the colour space of the first. With
   `align`, shots that have moved are brought onto the darkest; aligned (may be null) becomes 1 when one was, and the
   picture is a little smaller then. The callback may be null. */
ZEL_API ZelError ZelCreateHDRImage(ZelHandle hdrServer, uint32_t align, ZelHDRProgressCallback callback, void* context,
                                   uint32_t* aligned);
/* Makes an ordinary picture of 16 bits from a rectangle of the merged one, at any size (no zeros). `preview` 0 gives
   full quality, 1 a fast picture for sliders, 2 the same, but slower. It reports to the callback of the server, and
   answers kZelError_NotInitialized when that has stopped it. */
ZEL_API ZelError ZelHDRApplyToneMapping(ZelHandle hdrServer, const ZelHDRToneParameter* parameter, uint32_t preview,
                                        tagZelRect rect, tagZelSize size, ZelHandle* image);
/* Fills the values of a preset: 0 only the global curve, 1 to 4 with detail and rising compression. */
ZEL_API ZelError ZelHDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter);

/* ---- Focus stacking ---------------------------------------------------------------------------------------------- */

/* Shots of one view, hand-held too, each with its focus elsewhere, become one picture that is sharp throughout, as in
   examples/stack:

     ZelFSinitHandler(handler, NULL, 0, 0);
     stack = best = NULL;
     for each shot, from the first taken to the last:
       ZelFSImageRegistration(stack ? stack : shot, shot, handler, &adjusted, &aligned, NULL, NULL);
       ZelFSCreateCompositMask(handler, aligned, &mask, best, &newBest, NULL, NULL);
       ZelFSImageCombine(handler, mask, stack, aligned, &newStack, NULL, NULL);
       release all but newBest and newStack, which become best and stack;
     ZelFSCropActiveArea(handler, stack, &picture);
     ZelFSterminateHandler(handler);

   Develop the shots in one colour space, of one size and not straightened. There can be 999. Callbacks may be null. */

/* Tells whether two photos were shot alike: kZelError_None yes, kZelError_NotCompatible no, kZelError_NotSupported for
   photos that it does not judge. The other functions do not ask this: they take any pictures. */
ZEL_API ZelError ZelCanFocusStacking(ZelHandle imageServer, ZelHandle other, ZelProgressCallback callback,
                                     void* context);
/* Brings the next shot onto the reference, which is the first shot or the stack so far. `adjusted` is the shot with the
   reference's brightness, `aligned` is also shifted, turned and scaled. kZelError_NotSupported: it shows something
   else. */
ZEL_API ZelError ZelFSImageRegistration(ZelHandle reference, ZelHandle image, ZelFSHandler* handler,
                                        ZelHandle* adjusted, ZelHandle* aligned, ZelProgressCallback callback,
                                        void* context);
/* Finds where an aligned shot is the sharpest so far: `mask` is its weight, 0 to 65535. `best` is the greatest
   sharpness before this shot, null for the first one, and `newBest` that with it. */
ZEL_API ZelError ZelFSCreateCompositMask(ZelFSHandler* handler, ZelHandle image, ZelHandle* mask, ZelHandle best,
                                         ZelHandle* newBest, ZelProgressCallback callback, void* context);
/* Blends the aligned shot into the stack so far, null for the first shot. kZelError_NotSupported: the shots share less
   than 800 x 800 pixels. */
ZEL_API ZelError ZelFSImageCombine(ZelFSHandler* handler, ZelHandle mask, ZelHandle stack, ZelHandle aligned,
                                   ZelHandle* combined, ZelProgressCallback callback, void* context);
/* Starts a series, also in a handler that was used before. The array of its photos may be null. */
ZEL_API ZelError ZelFSinitHandler(ZelFSHandler* handler, ZelHandle imageServers, uint64_t value, uint64_t reserved);
/* Ends a series. */
ZEL_API ZelError ZelFSterminateHandler(ZelFSHandler* handler);
/* Keeps the alignment of a series in a cache object, which ZelSerialize can write for another day. */
ZEL_API ZelError ZelFSSetCacheObjectParam(ZelHandle cache, const ZelFSHandler* handler);
/* Takes the alignment of a series back from a cache object, after ZelDeserialize and ZelFSinitHandler. */
ZEL_API ZelError ZelFSSetHandlerParam(ZelFSHandler* handler, ZelHandle cache);
/* Makes a cache object. */
ZEL_API ZelError ZelFSAllocCacheObject(ZelHandle* cache);
/* For retouching: gives a shot exactly as it was aligned and brightened, cut like `stack`, which is the cropped one.
   `index` counts the shots that were combined, from 0. `adjusted` is the second picture for
   ZelApplyCopyStampWith2Image, whose `imageServer` can be any photo. */
ZEL_API ZelError ZelFSRetouchRegistration(ZelHandle stack, ZelHandle image, ZelFSHandler* handler, ZelHandle* adjusted,
                                          ZelHandle* aligned, uint32_t index, ZelProgressCallback callback,
                                          void* context);
/* Takes out of a photo's settings what a series cannot share: retouching, straightening, automatic brightness, shadows
   and highlights, moire reduction, changes of single hues, the RAW size. Optional, and best on a copy of the photo. */
ZEL_API ZelError ZelFSAdjustRecipe(ZelHandle imageServer);
/* Cuts a picture to the area that all shots cover. */
ZEL_API ZelError ZelFSCropActiveArea(const ZelFSHandler* handler, ZelHandle image, ZelHandle* cropped);

/* ---- RAW movies, lens data, package files, cloud mode ------------------------------------------------------------ */

/* Makes the ZelRawMovieParam from which a player develops a frame of a RAW movie itself. The blocks are what the frame
   tells about itself, each a TIFF structure: type 0 the main tags, 1 Exif, 2 and 3 the maker note; type 4 holds
   metadata records. Without blocks the frame of the last call counts. `frame` is not used. */
ZEL_API ZelError ZelCreateRawMovieParam(ZelHandle imageServer, ZelRawMovieFrame frame, uint32_t blockCount,
                                        const uint32_t* blockTypes, const uint32_t* blockSizes, void* const* blocks,
                                        void** record, uint32_t* size);
/* Frees such a record. */
ZEL_API ZelError ZelReleaseRawMovieParam(void* record, uint32_t size);
/* Appends lens restoration data, which no develop here uses, to an OR3 file, and stores its settings. */
ZEL_API ZelError ZelOutputQIPFromCVXData(uint64_t reserved, ZelHandle restorationStream, ZelHandle packageStream);
/* Makes an OR3 file a package, whatever its name: stores camera and lens data and its settings in it, in both commit
   modes. The photo goes to its full RAW size. Open it anew afterwards: a save of one that was open before takes all
   that out again. */
ZEL_API ZelError ZelSetupQIPFile(const ZelWChar* path);
/* Hands over a block of lens data; nothing here makes one. RAW files without correction points of their own are
   corrected only with it, those already open after ZelRefreshEachResourceData. */
ZEL_API ZelError ZelSetQMLensData(const void* data, uint32_t size);
/* Hands lens restoration data to the library; they count for every photo, before those of the folder and of saved
   settings. They are a text:

     ZELBLUR 1
     50 2.0  6 6 6.5 7 7.5 8.5 9.5 11 12 13
     50 5.6  5 5 5   5 5.5 5.5 6   6.5 7 7.5

   Each line is one setting of the lens: focal length in mm, f-number, and ten sigmas of a Gaussian blur in micrometres,
   at equal steps from the optical centre to 21.635 mm. The line nearest to the shot counts. Settings that are saved
   meanwhile keep them. */
ZEL_API ZelError ZelSetCVXLensData(const void* data, uint32_t size);
/* Mode 0x10001 develops RAW files for a service that goes on with them: with automatic white balance and the margins of
   the sensor, neither corrected, turned nor retouched, so what was covered can be seen. At full size it is a mosaic,
   for the newest cameras only; half and less give half. */
ZEL_API ZelError ZelSetCloudImageMode(ZelHandle info, uint32_t mode);

/* ---- Arrays: they work without ZelInitializeSDK, but for ZelRelease ---------------------------------------------- */

/* Make an empty array. */
ZEL_API ZelError ZelCreateNumberArray(ZelHandle* array);
ZEL_API ZelError ZelCreateNumber64Array(ZelHandle* array);
ZEL_API ZelError ZelCreatePathArray(ZelHandle* array);
ZEL_API ZelError ZelCreateStringArray(ZelHandle* array);
ZEL_API ZelError ZelCreateAFFrameArray(ZelHandle* array);
ZEL_API ZelError ZelCreatePointArray(ZelHandle* array);
ZEL_API ZelError ZelCreateFaceInfoArray(ZelHandle* array);
ZEL_API ZelError ZelCreateFRectArray(ZelHandle* array);
ZEL_API ZelError ZelCreateImageArray(ZelHandle* array);
ZEL_API ZelError ZelCreateImageServerArray(ZelHandle* array);

/* Append a copy of a value; the last two add a reference to the object. */
ZEL_API ZelError ZelAddNumberArrayItem(ZelHandle array, uint32_t value);
ZEL_API ZelError ZelAddNumber64ArrayItem(ZelHandle array, uint64_t value);
ZEL_API ZelError ZelAddPathArrayItem(ZelHandle array, const ZelWChar* path);
ZEL_API ZelError ZelAddStringArrayItem(ZelHandle array, const ZelWChar* text);
ZEL_API ZelError ZelAddAFFrameArrayItem(ZelHandle array, const tagZelAFFrame* frame);
ZEL_API ZelError ZelAddPointArrayItem(ZelHandle array, tagZelPoint point);
ZEL_API ZelError ZelAddFaceInfoArrayItem(ZelHandle array, const ZelFaceInfo* face);
ZEL_API ZelError ZelAddFRectArrayItem(ZelHandle array, const tagZelFRect* rect);
ZEL_API ZelError ZelAddImageArrayItem(ZelHandle array, ZelHandle image);
ZEL_API ZelError ZelAddImageServerArray(ZelHandle array, ZelHandle imageServer);

/* Tells how many elements any array has. */
ZEL_API ZelError ZelGetArrayCount(ZelHandle array, uint32_t* count);
/* Takes all elements out of any array. */
ZEL_API ZelError ZelClearArray(ZelHandle array);

/* Read an element. Texts and objects stay with the array: copy or retain what must outlive it. */
ZEL_API ZelError ZelGetNumberArrayItem(ZelHandle array, uint32_t index, uint32_t* value);
ZEL_API ZelError ZelGetNumber64ArrayItem(ZelHandle array, uint32_t index, uint64_t* value);
ZEL_API ZelError ZelGetPathArrayItem(ZelHandle array, uint32_t index, const ZelWChar** path);
ZEL_API ZelError ZelGetStringArrayItem(ZelHandle array, uint32_t index, const ZelWChar** text);
/* Copy a text; capacity counts characters. kZelError_SizeMismatch: it was cut. */
ZEL_API ZelError ZelCopyPathArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer);
ZEL_API ZelError ZelCopyStringArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer);
ZEL_API ZelError ZelGetAFFrameArrayItem(ZelHandle array, uint32_t index, tagZelAFFrame* frame);
ZEL_API ZelError ZelGetPointArrayItem(ZelHandle array, uint32_t index, tagZelPoint* point);
ZEL_API ZelError ZelGetFaceInfoArrayItem(ZelHandle array, uint32_t index, ZelFaceInfo* face);
ZEL_API ZelError ZelGetFRectArrayItem(ZelHandle array, uint32_t index, tagZelFRect* rect);
ZEL_API ZelError ZelGetImageArrayItem(ZelHandle array, uint32_t index, ZelHandle* image);
ZEL_API ZelError ZelGetImageServerArrayItem(ZelHandle array, uint32_t index, ZelHandle* imageServer);

/* ---- Not provided ------------------------------------------------------------------------------------------------ */

ZEL_API ZelError ZelCalculateAutoWhiteBalance(void);
ZEL_API ZelError ZelCalculateAutoRawGamma(void);
ZEL_API ZelError ZelCalculateLightingAssist(void);

/* ---- Property ids ------------------------------------------------------------------------------------------------ */

/* Flags that are added to an id to ask for another layer of the same setting. */
#define kZelPropertyIDAtCaptureFlag 0x80000000u /* the value without any edit, saved or not */
#define kZelPropertyIDSystemFlag 0x40000000u    /* with kZelPropertyLooksetID only: the look of the camera */
#define kZelPropertyIDForwardFlag 0x20000000u   /* the auxiliary container of a develop run */

#ifdef __cplusplus
enum : uint32_t {
#else
enum {
#endif
  /* ==== The settings that a host changes ========================================================================== */

  /* Each tells its type, its range, the neutral value, which leaves the picture alone, and the files that have it:
     "all", "RAW", or "lens", which are the RAW files with kZelPropertyHasLensData. A photo starts with what its camera
     recorded, else with the neutral value, and then with what ZelCommitRecipe has stored. A "switched" setting counts
     only while ZelSetPropertyState has made its state 1; writing its value does not do that.

     Read a setting (ZelGetPropertyData) before you offer it: kZelError_NotSupported tells that this photo lacks it, now
     or always, and writing it may change nothing then. A few can be read where they do nothing, as automatic brightness
     in HDR mode: each tells where it counts. Read it back after writing: the photo may have taken another value. Keep
     to the ranges: they are not checked. ZelIsPropertyDefaultValue tells whether one was changed. */

  /* -- Geometry -- */
  /* To turn, straighten and crop: write kZelPropertyQuarterTurn and kZelPropertyFineRotation, read
     kZelPropertyTrimRect, which keeps out of the empty corners, and write a rectangle of the wanted shape inside that
     one. A crop that was there before follows by itself. While the user pulls a side or corner of the crop frame, pass
     it through ZelCropRotateAdjustWH, and while all of it is moved, through ZelCropRotateAdjustXY. */

  /* uint32_t: 0, 90, 180 or 270 degrees clockwise from the picture as the sensor saw it; at first such that the photo
     stands upright; all. To turn the photo as it is shown, write the next one. */
  kZelPropertyOrientation = 0x10002,
  /* uint32_t, only written: 0 turns the photo a quarter further to the left, 1 to the right; all. */
  kZelPropertyQuarterTurn = 0x10015,
  /* double, -45 to 45 degrees clockwise, beside the orientation; neutral 0; all. The photo grows by empty corners, and
     the trimming shrinks to leave them out. */
  kZelPropertyFineRotation = 0x10003,
  /* The crop: tagZelRect in pixels of kZelPropertyTrimmedSize, from its top left corner; neutral the whole photo, at
     first as the camera cropped it; all. A develop crops only to the `rect` that it gets: read this and pass it. A
     crop that reaches outside is moved inside, and reduced if need be. It follows later turns and angles: do not write
     it while the user drags the angle. ZelRevertRecipeItemToCaptured takes it back; four zeros do not. In a recipe it
     cannot be read: give that to a copy of the photo, and read it there. */
  kZelPropertyTrimRect = 0x30100,
  /* uint32_t: the shape that the user chose for the crop frame, which the photo remembers; all. It crops nothing, but
     for one case: a straightened photo without a crop gets this shape. 0 free (neutral), 1 kZelPropertyAspectRatio, 2
     1:1, 3 3:2, 4 2:3, 5 4:3, 6 3:4, 7 5:4, 8 4:5, 9 16:9, 10 9:16, 11 5:6, 12 6:5, 13 6:7, 14 7:6, 15 5:7, 16 7:5. */
  kZelPropertyAspectSetting = 0x30101,
  /* Two doubles above 0: width and height of the shape of setting 1; all. A read tells the shape of any setting. */
  kZelPropertyAspectRatio = 0x30102,
  /* uint32_t: 1 full size (neutral), 2 scaled by 0.8125, 3 by 0.5; OR3 files that offer RAW sizes, not in HDR mode
     or with kZelPropertyShotSetting. */
  kZelPropertyRawSizeCode = 0x10400,
  /* Four uint32_t: frame count, 0, last frame and selected frame, counted from 0; RAW files with
     kZelPropertyIsMultiFrameRaw, whose frames share their settings. Read them, change the fourth, write them back. That
     is an edit, which only ZelRevertRecipeItemToCaptured or an undo takes back: look through the frames in a copy of
     the photo (ZelCopyObject). */
  kZelPropertyFrameSelection = 0x20C40,

  /* -- Light -- */
  /* double, -2 to 2 stops; neutral 0; RAW. In other files offer kZelPropertyToneCurveBrightness, or the last point of
     the master curve: at (186, 255) it adds about one stop. */
  kZelPropertyExposureCompensation = 0x20001,
  /* double, -5 to 5; neutral 0; RAW. Above 0 lifts the shadows by up to 0.3 stops a step and keeps their detail, below
     0 deepens them. In other files raise a dark point of the master curve (kZelPropertyToneCurveSet). */
  kZelPropertyShadow = 0x2030B,
  /* double, -5 to 5; neutral 0; RAW. Below 0 holds the highlights back, but not what filled the sensor; above 0 raises
     them. In other files hold the master curve at (64, 64) and (128, 128), and lower a point above these. */
  kZelPropertyHighlight = 0x2030C,
  /* uint32_t: 0 weak, 1 normal, 2 strong, 0xFFFFFFFF none; switched on by ZelSetPropertyState; RAW files of newer
     cameras, not with kZelPropertyLinearTone or in HDR mode; JPEG and TIFF files: see "Automatic brightness". */
  kZelPropertyAutoBrightness = 0x20500,
  /* No setting: pass it to ZelSetupProcessParameter, which brightens a RAW photo of any camera once. */
  kZelPropertyRawAutoBrightness = 0x20350,
  /* int16_t, 0 to 4: brightens by one of the built-in curves, dark tones most, by up to 1.5 stops; neutral 0; some RAW
     files, not in HDR mode. */
  kZelPropertyToneCurveRow = 0x20C41,
  /* uint32_t: 1 develops with a straight tone curve, much darker, and without shadow, highlight and the contrast of
     the look; neutral 0; RAW, not in HDR mode. In kZelLookset_Standard and sRGB twice the light is then twice the
     code. */
  kZelPropertyLinearTone = 0x20200,
  /* ZelToneCurveSet: master, red, green and blue; neutral straight lines from (0, 0) to (255, 255); all. */
  kZelPropertyToneCurveSet = 0x20400,
  /* Brightness and contrast: double, -100 to 100; neutral 0; all. These change the master curve of the set,
     and change when that is edited; moved back, they restore it. */
  kZelPropertyToneCurveBrightness = 0x20410,
  kZelPropertyToneCurveContrast = 0x20411,
  /* uint32_t: 1 develops an HDR picture, PQ codes in the colours of BT.2020 up to 1000 cd/m2; neutral 0; RAW files
     with kZelPropertyOffersHDRMode. Always 1 for HEIF files. A change takes RAW size, linear tone, tone curves, the
     group "Colour" and retouching back to how the photo was shot. */
  kZelPropertyHDRMode = 0x10250,

  /* -- White balance -- */
  /* uint32_t, a ZelWhiteBalance; neutral kZelWhiteBalance_AsShot; RAW. */
  kZelPropertyWhiteBalanceMode = 0x20101,
  /* double, 2500 to 10000 kelvin: the light, so higher is warmer; at first that of the shot, or 5200; RAW. It counts
     only while kZelPropertyWhiteBalanceMode is kZelWhiteBalance_Temperature: write that too. In other files offer a
     click on grey. */
  kZelPropertyColorTemperature = 0x20102,
  /* double, -9 (bluer) to 9 (warmer) steps, in every mode; neutral 0; RAW. */
  kZelPropertyTemperatureShift = 0x20106,
  /* double, -9 (magenta) to 9 (green) steps, in every mode; neutral 0; RAW. */
  kZelPropertyTintShift = 0x20105,
  /* Two doubles: those two at once, temperature first. To revert, copy, compare or remove them, name the single
     ones. */
  kZelPropertyWhiteBalanceShift = 0x20108,

  /* -- The look -- */
  /* Each look has its own values of this group, of shadow, highlight and linear tone, and of the amounts of sharpening:
     choose the look first. A change goes to all looks unless ZelSetSettingsPerLookset keeps them apart. Reverting one
     of these values reverts all of them but the look, which goes back alone. Reverting an amount of sharpening reverts
     only the four amounts, and reverting its mode these too. */

  /* uint32_t, a ZelLookset; neutral kZelLookset_Standard, at first kZelLookset_AsShot, of which
     kZelPropertyResolvedLooksetID tells the look; RAW. */
  kZelPropertyLooksetID = 0x20301,
  /* Contrast of the look, beside kZelPropertyToneCurveContrast: double, -4 to 4; neutral 0; RAW. */
  kZelPropertyLooksetContrast = 0x20303,
  /* Colour tone: double, -4 to 4, each step turns red and orange 2 degrees towards yellow; neutral 0; RAW, not in
     black and white. */
  kZelPropertyLooksetColor1 = 0x20304,
  /* Saturation of the look, beside kZelPropertySaturation: double, -4 to 4, 8 percent for each step; neutral 0; RAW,
     not in black and white. */
  kZelPropertyLooksetColor2 = 0x20305,
  /* uint32_t: 0 none (neutral), 1 yellow, 2 orange, 3 red (the darkest sky), 4 green; RAW, in
     kZelLookset_Monochrome. */
  kZelPropertyMonochromeFilter = 0x20307,
  /* uint32_t: 0 none (neutral), 1 sepia, 2 blue, 3 purple, 4 green; RAW, in kZelLookset_Monochrome. */
  kZelPropertyMonochromeToning = 0x20306,

  /* -- Colour -- */
  /* uint32_t, a ZelColorSpace from 1 to 5: that of the developed picture; neutral that of the file (sRGB where it tells
     none of these), which writing 0 chooses; all, not in HDR mode. Tone curves and colour settings work on its codes:
     choose it before them, or convert the finished picture with ZelConvertImageColorSpace. Of photos in other wide
     spaces, as Display P3, 2 keeps more of the strong colours. */
  kZelPropertyColorSpace = 0x10200,
  /* double, 0 (black and white) to 200 percent; neutral 100; all. It comes behind the tone curves and before the
     changes of single hues. */
  kZelPropertySaturation = 0x20901,
  /* double, -30 to 30 degrees, above 0 from red towards yellow; neutral 0; all. */
  kZelPropertyHueRotation = 0x20900,
  /* ZelHueAxisChange, hue -30 to 30, the others -10 to 10; neutral zeros; all. Each acts most at one hue, in degrees,
     and fades out up to those of its neighbours: */
  kZelPropertyColorAdjustRed = 0x20910,     /* 0 */
  kZelPropertyColorAdjustOrange = 0x20911,  /* 30 */
  kZelPropertyColorAdjustYellow = 0x20912,  /* 60 */
  kZelPropertyColorAdjustGreen = 0x20913,   /* 120 */
  kZelPropertyColorAdjustAqua = 0x20914,    /* 187 */
  kZelPropertyColorAdjustBlue = 0x20915,    /* 232 */
  kZelPropertyColorAdjustPurple = 0x20916,  /* 277 */
  kZelPropertyColorAdjustMagenta = 0x20917, /* 322 */

  /* -- Detail -- */
  /* uint32_t, switched, on at first. State 0 switches all sharpening off. The value chooses its kind: 0 sharpens the
     finished picture, by kZelPropertyOutputSharpness; 1 sharpens RAW data, by strength, fineness and threshold, as RAW
     files do at first. Other files keep 0. */
  kZelPropertySharpnessMode = 0x20310,
  /* double, 0 to 10; neutral 0; all, in sharpness mode 0. */
  kZelPropertyOutputSharpness = 0x20311,
  /* double, 0 to 10; neutral 0; RAW, in sharpness mode 1. At half size and less it works as
     kZelPropertyOutputSharpness. */
  kZelPropertySharpnessStrength = 0x20308,
  /* double, 1 to 5: the higher, the wider the edges that are sharpened; at first that of the look; RAW, in sharpness
     mode 1 above half size. */
  kZelPropertySharpnessFineness = 0x20309,
  /* double, 0 to 10: weaker detail, such as noise, is not sharpened; neutral 0; RAW, in sharpness mode 1 above half
     size. */
  kZelPropertySharpnessThreshold = 0x2030A,
  /* double, switched: switch either on, and what is in focus gets sharper and the rest softer, as the camera's second
     photodiodes tell; neutral off; RAW files with kZelPropertyHasDualPhotodiodeImage, above half size. */
  kZelPropertyDualPhotodiodeSharpening = 0x20B10,      /* -6 to 6 pixels: moves that focus; 0 at first */
  kZelPropertyDualPhotodiodeSharpeningLevel = 0x20B12, /* 0 to 10: the strength; 5 at first */
  /* double, 0 to 20; neutral 0; all. One for grain, one for spots of colour. RAW data are filtered by the noise of
     their ISO speed: 5 halves it. RAW files at half size and less ignore both up to 3, 5 or 10, depending on the
     camera. */
  kZelPropertyLuminanceNoiseReduction = 0x20600,
  kZelPropertyChrominanceNoiseReduction = 0x20601,
  /* Takes false colours out of fine patterns, as of cloth: uint32_t, 1 to 5; switched on by ZelSetPropertyState; all,
     but not RAW files in HDR mode. */
  kZelPropertyColorMoireReduction = 0x20670,
  /* uint32_t: non-zero filters the blocks of coarse baseline JPEG files; neutral 0; JPEG. */
  kZelPropertyDecodeOption = 0x20650,

  /* -- The lens -- */
  /* RAW photos with kZelPropertyHasLensData have these; they start as the camera had them, mostly off:

       ZelSetPropertyState(photo, kZelPropertyDistortionCorrection, 1);
       ZelSetPropertyData(photo, kZelPropertyDistortionCorrection, 0, sizeof percent, &percent); */

  /* double, 0 to 100 percent (an even field); switched on by ZelSetPropertyState; lens. Like the next ones it cannot be
     read when the file does not tell its pixel pitch. */
  kZelPropertyVignettingCorrection = 0x20702,
  /* double, percent from kZelPropertyDistortionMinimum to Maximum, 100 for straight lines; switched on by
     ZelSetPropertyState; lens. It can change the size of the photo. */
  kZelPropertyDistortionCorrection = 0x20705,
  /* uint32_t, 0 to 4, 0 at first: chooses one of the corrections that the lens data offer for a very wide lens; lens,
     with kZelPropertyHasDistortionModes. */
  kZelPropertyDistortionMode = 0x20709,
  /* double, 0 to 1: the focal length that the correction uses, up to 2 mm either side of that of the shot; at first
     that of the shot; zoom lenses in distortion mode 1, unless the file brings correction points of its own. */
  kZelPropertyFocalLengthOverrideFraction = 0x2070A,
  /* double, 0 to 100 percent of the colour fringes; switched on by ZelSetPropertyState; lens, above half size. */
  kZelPropertyChromaticAberrationCorrection = 0x20703,
  /* double, -10 to 10: by how many hundredths of a millimetre red, or blue, is moved further inwards at 21.635 mm
     from the centre; neutral 0; lens, while that correction is on. */
  kZelPropertyChromaticAberrationRed = 0x20707,
  kZelPropertyChromaticAberrationBlue = 0x20708,
  /* uint32_t: 1 removes purple seams beside very bright light; neutral 0; lens, in full quality and above half size. */
  kZelPropertyPurpleFringeCorrection = 0x20704,
  /* double, 0 to 100 percent of the blur of the lens; switched on by ZelSetPropertyState; lens, with restoration data
     (ZelSetCVXLensData), at full RAW size and 1:1. It removes colour fringes too, whose three settings cannot be read
     meanwhile. */
  kZelPropertyRestorationAmount = 0x20706,
  /* double, 0 (nearest) to 10 (farthest): where the lens data are read; at first that of the shot; lens, unless the
     file brings correction points of its own. */
  kZelPropertySubjectDistance = 0x20701,
  /* uint32_t: 1 tells of a correction of diffraction, which no develop makes; neutral 0; lens, for some cameras. */
  kZelPropertyDiffractionCorrection = 0x2070B,

  /* -- Retouching; its functions make the edits -- */
  /* uint32_t, read: 1 when there are stamps or dust repairs by hand. Switched, on at first: state 0 leaves them out;
     all. */
  kZelPropertyCopyStampActive = 0x20800,
  /* uint32_t, read: 1 when dust was deleted by the list of the camera, else 0, or the code with which that has failed.
     Switched, off at first; files with such a list. */
  kZelPropertyDustDeleteActive = 0x20801,
  /* Twelve uint32_t, 0 or 1: whether groups 1 to 6 have strokes, then whether they are switched on; all. Read it,
     change the last six, write it back. */
  kZelPropertyPartAdjustmentState = 0x20802,
  /* The selected group 1 to 5; they count only in the mode of "Local adjustments", and a change shows with the next
     stroke or develop; double each; all. */
  kZelPropertyPartAdjustmentBrightness = 0x20C10,  /* -100 to 100; neutral 0; 50 in a new group */
  kZelPropertyPartAdjustmentContrast = 0x20C12,    /* -100 to 100; neutral 0 */
  kZelPropertyPartAdjustmentHueRotation = 0x20C20, /* -30 to 30 degrees, as kZelPropertyHueRotation; neutral 0 */
  kZelPropertyPartAdjustmentSaturation = 0x20C22,  /* 0 to 200 percent; neutral 100 */
  /* Group 6: uint32_t, 0 to 5 fifths, switched; neutral 0; 4 and on in a new group; all. */
  kZelPropertyPartAdjustmentMoireReduction = 0x20C30,

  /* -- Others; most cannot be read before they are written -- */
  /* int32_t, 0 to 5 stars. Only HEIF files keep it; others lose it, though ZelCommitRecipe succeeds. It is not
     pasted. */
  kZelPropertyRating = 0x10100,
  /* A face array, for the automatic brightness; none at first, and never saved; all. */
  kZelPropertyFaceInfo = 0xF0530,
  /* uint32_t: 1 when the engine develops files of this kind; else the smaller picture in the file stands in, and
     recipes cannot be given to the photo. A host may write 0 to switch developing off, which drops its edits; all. */
  kZelPropertyDevelopSupported = 0x10F00,
  /* The next four are for ZelSetSystemPropertyData only, uint32_t each. The number of threads, of which most steps of a
     develop use 16 at most; 0, as at first: one for each processor. */
  kZelPropertyWorkerCount = 0xF0523,
  /* 1 allows the GPU module. */
  kZelPropertyUseGPU = 0xC0001,
  /* Two numbers that the host keeps here. */
  kZelPropertyHostValue1 = 0x2F0090,
  kZelPropertyHostValue2 = 0x2F0091,
  /* uint32_t: 1 hides a few settings of RAW files, as HDR mode, retouching and most of the lens, and passes over what
     is stored in files; for the whole library (ZelSetSystemPropertyData), and for one RAW photo. A save in this mode
     loses what was stored. */
  kZelPropertySystemLimitedMode = 0x10FF2,
  kZelPropertyImageLimitedMode = 0x10FF3,
  /* uint32_t: 1 develops the whole photo for each part, so that parts at 1:1 equal the whole; all. It is saved like an
     edit: better give it to the request alone, as ZelCreateProcessImageInfo tells. */
  kZelPropertyDevelopWholeImage = 0x10255,
  /* The `mode` of ZelCanPasteRecipe. */
  kZelPropertyCopyStampHistory = 0xF0510,

  /* ==== What a host reads about a photo =========================================================================== */

  /* To open a photo and read these takes less than a millisecond, without a develop. kZelError_NotSupported tells that
     the file does not say; for a flag it means 0. Wide text (UTF-16) needs twice the bytes that ZelGetPropertySize
     tells. That function and ZelHasPropertyData do not know values that are worked out, such as sizes. */

  kZelPropertyFileKind = 0x10000, /* uint32_t, a ZelFileKind */
  kZelPropertyIsRaw = 0x10F01,    /* uint32_t, 0 or 1 */
  /* tagZelSize of the photo as it is shown, but not cropped, despite its name; the user sees that of
     kZelPropertyTrimRect. Pass 0 as the index, or another one for the size at an earlier stage: (uint32_t)-1 with
     distortion correction only, -2 without fine rotation, -3 as recorded, -5 as recorded but turned. */
  kZelPropertyTrimmedSize = 0x30002,
  /* tagZelSize of the smaller pictures (kZelImageSrc), with the same indices. For the preview and the DCF thumbnail
     pass (uint32_t)-5. */
  kZelPropertyThumbnailSize = 0x30001,
  kZelPropertyPreviewSize = 0x30003,
  kZelPropertyDCFThumbnailSize = 0x30004,

  kZelPropertyModelID = 0x10001,           /* uint32_t: the camera */
  kZelPropertyCameraName = 0x10008,        /* wide text */
  kZelPropertyLensName = 0x10009,          /* wide text */
  kZelPropertyBodySerialNumber = 0x10023,  /* wide text */
  kZelPropertyCaptureDateText = 0x10005,   /* 8-bit text of 20 bytes: date and time of the shot */
  kZelPropertyCaptureTime = 0x10007,       /* int64_t: milliseconds since 1970, from local time */
  kZelPropertyISOSpeed = 0x1000A,          /* uint32_t */
  kZelPropertyExposureTime = 0x1000B,      /* tagZelRational, seconds; a denominator of 0: not known */
  kZelPropertyFNumber = 0x1000C,           /* tagZelRational, the same */
  kZelPropertyFocalLength = 0x1000D,       /* double, millimetres; 0 when it is not known */
  kZelPropertyResolvedLooksetID = 0x10016, /* uint32_t: the ZelLookset in use, also behind "as shot" */
  /* uint32_t each, 0 or 1. */
  kZelPropertyOffersHDRMode = 0x1FF583,         /* the camera does; that counts for RAW files only */
  kZelPropertyIsMultiFrameRaw = 0x10F07,        /* the file holds a series of frames */
  kZelPropertyHasDualPhotodiodeImage = 0x10F03, /* it holds the picture of the second photodiodes */
  kZelPropertyHasLensData = 0x10F50,            /* its lens can be corrected */
  kZelPropertyHasDistortionModes = 0x10F60,
  kZelPropertyRestorationAvailable = 0x10F51,   /* there are restoration data for the lens, or the host has set some */
  kZelPropertyRestorationDataMissing = 0x10F52, /* restoration is on at full RAW size, but has no data */
  /* uint32_t, although the type says text: the number of the restoration data of the lens. */
  kZelPropertyRestorationFileID = 0x10050,
  /* double each: the range of kZelPropertyDistortionCorrection, -20 to 120 or 0 to 100. */
  kZelPropertyDistortionMinimum = 0x30302,
  kZelPropertyDistortionMaximum = 0x30301,

  kZelPropertyExposureBase = 0x1E0050,      /* uint32_t: the middle of the RAW levels, for ZelCalculateRawHistogram */
  kZelPropertyRunHDRInformation = 0x2E0FF0, /* 160 bytes, of a record in ZelProcessImageArrayWithImageArrayEx: at byte
                                               16 the code (int32_t) and cd/m2 (float) of middle grey, or zeros, then
                                               those of the peak, which is 65535 in a picture of light */

/* ==== The engine's inner ids: a host seldom needs one =========================================================== */

#include "ZelCoreInnerIds.h"
};

#ifdef __cplusplus
} /* extern "C" */

static_assert(sizeof(tagZelRect) == 16 && sizeof(tagZelFRect) == 32 && sizeof(tagZelPoint) == 8, "");
static_assert(sizeof(tagZelFPoint) == 16 && sizeof(tagZelSize) == 8 && sizeof(tagZelRational) == 8, "");
static_assert(sizeof(tagZelAFFrame) == 36 && sizeof(ZelFaceInfo) == 52, "");
static_assert(sizeof(ZelToneCurve) == 152 && sizeof(ZelToneCurveSet) == 616 && sizeof(ZelHueAxisChange) == 24, "");
static_assert(sizeof(ZelImageDetail) == 192 && sizeof(ZelRawMovieFrame) == 20 && sizeof(ZelFSHandler) == 625928, "");
#endif

#endif
