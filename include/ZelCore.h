/*
 * ZelCore: a photo development engine behind a flat C interface.
 *
 * Everything a host needs stands in this file: result codes, enumerations, records, functions, and at its end the
 * properties, first of all the settings that a host changes. The usual way through it, as examples/editor goes it:
 *
 *   ZelInitializeSDK                                      once
 *   ZelCreateFileStreamA, ZelCreateImageServer            open a photo; an "image server" is an opened photo
 *   ZelSetPropertyData, ZelSetPropertyState               change its settings; a "recipe" is a set of settings
 *   ZelProcessImageEx                                     develop a picture, an "image"
 *   ZelGetImageBufferPointer or ZelEncodeImage            show it or write it
 *   ZelCommitRecipe                                       keep the settings in the file, beside its pixels
 *   ZelRelease, ZelTerminateSDK
 *
 * Text is UTF-16 in 16-bit units; "A" entries take UTF-8. A handle owns one reference: release it with ZelRelease.
 *
 * Threads. The library spreads its work over threads of its own; none of them runs between calls.
 * - Start and end it while no other call is under way. Between the two, any thread may call, and retain and release.
 *   Each thread needs a reference of its own for as long as its call runs. Wait for the calls before the process ends,
 *   or end it by _exit(): exit() and a return from main can crash during a call.
 * - Threads may share a photo: each call locks it for as long as it must. A develop works on a copy of the photo as it
 *   is at the start, so settings can be changed and saved meanwhile, which counts for the next picture, and several
 *   develops can run at once. ZelGetLockObjectFromImageServer is for calls that must not mix with others. Set a photo's
 *   progress callback before it is shared.
 * - Pictures, recipes, arrays and the settings of a request have no lock: threads may read one together, but nobody may
 *   change it meanwhile. A stream, an HDR server, a ZelFSHandler and the retouching of a photo serve one thread at a
 *   time.
 * - The progress of a develop is told on the thread that asked for it. Other callbacks may come on any thread that
 *   takes part in the work.
 * - Calls, and callbacks with them, compute with ordinary rounding and without floating-point traps, whatever the
 *   thread has set; it has its own settings again afterwards.
 *
 * Loading the library sets KMP_DUPLICATE_LIB_OK=TRUE in the environment of the process, so that an optional module and
 * the host can each bring a threading runtime. ZELCORE_DEBUG in the environment makes it print diagnostics.
 */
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

/* Every function answers one of these; a callback's own non-zero answer travels through unchanged. */
ZEL_RESULT_ENUM(ZelError){
    kZelError_None = 0,                 /* success */
    kZelError_NotProvided = 1,          /* the operation is not provided */
    kZelError_NotInitialized = 2,       /* the library is not initialised, or a failure without a code of its own */
    kZelError_OutOfMemory = 3,          /* out of memory, or a required object was not created */
    kZelError_Stopped = 5,              /* stopped through the progress callback */
    kZelError_BadSignature = 6,         /* bad signature or version of serialised data */
    kZelError_NotSupported = 7,         /* wrong kind of object, property absent, or not supported */
    kZelError_NoPackageServer = 8,      /* the file is no package */
    kZelError_ModuleMissing = 10,       /* a module, entry or handle that the operation calls on is absent */
    kZelError_PartMissing = 12,         /* a part that the operation needs is absent */
    kZelError_DataMissing = 13,         /* required data are missing */
    kZelError_FileNotRead = 14,         /* the file could not be read */
    kZelError_ImageFileNotOpened = 32,  /* no settings can be stored: the file does not open, or is of another kind */
    kZelError_FileNotFound = 34,        /* file not found */
    kZelError_NeedsFile = 35,           /* RAW data in a TIFF file are developed from a file stream only */
    kZelError_ReadPastEnd = 39,         /* a read asked for more than the stream holds, or stored text does not parse */
    kZelError_WriteFailed = 40,         /* a write failed or was short, or data are too large to write */
    kZelError_AccessDenied = 41,        /* access denied or medium write-protected */
    kZelError_DiskFull = 42,            /* not enough disk space to store settings in an image file */
    kZelError_AlreadyExists = 43,       /* the file or folder already exists */
    kZelError_NotAnImage = 44,          /* the object cannot serve as an image source, or its image does not decode */
    kZelError_ShortRead = 45,           /* a read returned fewer bytes than asked */
    kZelError_SharingViolation = 47,    /* the file is held by somebody else */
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
    kZelError_OpenFailed = 163,         /* opening a file failed */
    kZelError_SeekFailed = 165,         /* a seek beyond the end or with an unlisted origin */
    kZelError_PositionFailed = 166,     /* the position query failed */
    kZelError_NoBuffer = 167,           /* a memory stream without a buffer */
    kZelError_WriteBeyondEnd = 168,     /* a write beyond a fixed buffer, or the system write failed */
    kZelError_BadOpenCode = 171,        /* an unlisted access or creation code for a file stream */
    kZelError_InvalidObject = 208,      /* invalid object or malformed data */
    kZelError_NoInputImage = 224,       /* a processing step has no input image */
};

/* ---- Objects and records ----------------------------------------------------------------------------------------- */

/* An object of the engine as it crosses this interface. */
typedef struct __ZelObject* ZelHandle;

/* What kind of object a handle is. */
ZEL_ENUM(ZelObjectType){kZelObjectType_Object = 0xF000,
                        kZelObjectType_Stream = 0xF001,
                        kZelObjectType_Data = 0xF002,
                        kZelObjectType_List = 0xF003,
                        kZelObjectType_String = 0xF005,
                        kZelObjectType_Path = 0xF006,
                        kZelObjectType_KeyObject = 0xF008,
                        kZelObjectType_Dictionary = 0xF009,
                        kZelObjectType_NumberArray = 0xF00A,
                        kZelObjectType_PathArray = 0xF00B,
                        kZelObjectType_StringArray = 0xF00C,
                        kZelObjectType_Number64Array = 0xF00D,
                        kZelObjectType_AFFrameArray = 0xF00E,
                        kZelObjectType_PointArray = 0xF00F,
                        kZelObjectType_FaceInfoArray = 0xF010,
                        kZelObjectType_Image = 0xF011,
                        kZelObjectType_Thread = 0xF012,
                        kZelObjectType_PropertyServerProgress = 0xF013,
                        kZelObjectType_Lock = 0xF014,
                        kZelObjectType_FRectArray = 0xF015,
                        kZelObjectType_StringKeyObject = 0xF016,
                        kZelObjectType_ImageArray = 0xF017,
                        kZelObjectType_ImageServerArray = 0xF018,
                        kZelObjectType_Value = 0xF100,
                        kZelObjectType_Property = 0xF101,
                        kZelObjectType_PropertyContainer = 0xF102,
                        kZelObjectType_Recipe = 0xF103,
                        kZelObjectType_ParseData = 0xF104,
                        kZelObjectType_ProcessData = 0xF105,
                        kZelObjectType_CustomLKData = 0xF106,
                        kZelObjectType_ProcessImageInfo = 0xF107,
                        kZelObjectType_Profile = 0xF108,
                        kZelObjectType_ProcessCacheData = 0xF109,
                        kZelObjectType_PropertyServer = 0xF200,
                        kZelObjectType_ImageServer = 0xF201,
                        kZelObjectType_DevelopServer = 0xF202,
                        kZelObjectType_ImageDecodingServer = 0xF203,
                        kZelObjectType_CopyStampServer = 0xF204,
                        kZelObjectType_RecipeFileIO = 0xF205,
                        kZelObjectType_ProcContext = 0xF400,
                        kZelObjectType_Proc = 0xF401,
                        kZelObjectType_ProcSequencer = 0xF403,
                        kZelObjectType_CopyStampApplyer = 0xF405,
                        kZelObjectType_CopyStampHistoryData = 0xF406,
                        kZelObjectType_HDRServer = 0xF407,
                        kZelObjectType_ProcScaleMul = 0xF408,
                        kZelObjectType_PartAdjustmentHistoryData = 0xF409,
                        kZelObjectType_First = 0xF000,
                        kZelObjectType_Last = 0xF51C};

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

/* An autofocus frame as the camera stored it. */
typedef struct tagZelAFFrame {
  uint32_t words[9];
} tagZelAFFrame;

/* A face that was found in a picture. */
typedef struct ZelFaceInfo {
  uint32_t word0;
  tagZelPoint corners[4];
  uint32_t word36;                  /* the turn of the face in degrees, signed: 0, 45, 90, -45 or -90 */
  uint32_t score;                   /* faces below 500 do not count */
  uint32_t spaceWidth, spaceHeight; /* the size to which the corners belong; only dust deletion looks at it */
} ZelFaceInfo;

/* ---- Codes ------------------------------------------------------------------------------------------------------- */

/* Which picture of a file is asked for: the photo itself, its thumbnail, which shows the settings of the photo, or one
   of the two that lie ready in the file. Those are turned with the photo, but neither straightened nor corrected; all
   frames of a series or movie share one DCF thumbnail. In the thumbnail of a RAW file shadows and highlights follow a
   simpler rule, and very bright places can be brighter. */
enum {
  kZelImageSrc_Unknown = -1,
  kZelImageSrc_FullView = 0,
  kZelImageSrc_Thumbnail = 1,
  kZelImageSrc_Preview = 2,
  kZelImageSrc_DCFThumbnail = 3
};
typedef int32_t kZelImageSrc;

/* The kind of work. Normal with kZelProcessLV_All develops a finished picture. Types 5, 13, 14 and 16 are made in two
   levels, as previews are: in one go they answer 7 or show the source without its settings. For sliders, FastPreview at
   the first level makes a picture of the unturned photo to keep; ZelProcessImageWithImageEx at the second finishes that
   with the settings of the moment. Four zeros as the rectangle of the first level fit every second one. Any other
   rectangle of a first level (types 3, 10, 11 and 12) counts in the photo as recorded, of the size
   kZelPropertyTrimmedSize has at index -3: pass what ZelConvertRecipeRectToAtCaptureRect answers for the part to be
   shown, rounded outwards and with 2 pixels more on each side, and that part itself to the second level. It answers 96
   for what the first one does not hold. These need a new first level: noise reduction, colour and purple fringes,
   restoration, the row of built-in curves, RAW size, the frame, kZelPropertyDecodeOption, for newer cameras
   automatic brightness and vignetting, and for print (types 10 and 11) white balance. While automatic brightness of
   these cameras or that row is on, exposure, white balance, linear tone and HDR mode need one too: a photo whose
   exposure is raised would show up to 25 of 255 brighter than it develops. Where white balance moves and the exposure
   is lowered, places brighter than white in shots by lamp light can have another tint in previews than in finished
   pictures. In another white balance than that of the shot, black at high ISO speeds has more tint in them, and sharp
   stripes of two or three pixels, as of cloth, can have another colour; FastPreviewForPrint shows those as they
   develop. */
ZEL_ENUM(kZelProcessSequenceType){kZelProcessSequenceType_Normal = 0,
                                  kZelProcessSequenceType_Decode = 1,
                                  kZelProcessSequenceType_CVX = 2, /* restores a decoded input; else there is none */
                                  kZelProcessSequenceType_FastPreview = 3,
                                  kZelProcessSequenceType_LensPreview = 4,
                                  kZelProcessSequenceType_CopyStamp = 5,
                                  kZelProcessSequenceType_RGBHistogram = 6, /* none: count the pixels of a preview */
                                  kZelProcessSequenceType_RAWHistogram = 7,
                                  kZelProcessSequenceType_RGBClick = 8, /* without the host's curves and colours */
                                  kZelProcessSequenceType_PrepareHilightShadowParameter = 9, /* no picture */
                                  kZelProcessSequenceType_FastPreviewForPrint = 10,
                                  kZelProcessSequenceType_FastHalfPreviewForPrint = 11,
                                  kZelProcessSequenceType_FastHalfPreview = 12,
                                  kZelProcessSequenceType_ExpComposite = 13,
                                  kZelProcessSequenceType_HDRComposite = 14,
                                  kZelProcessSequenceType_Photodiodes = 15, /* this and 17 for arrays of pictures */
                                  kZelProcessSequenceType_PartAdjustment = 16,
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

/* Layouts in which pixels come in and go out, row after row. */
ZEL_ENUM(ZelImageType){
    kZelImageType_Mosaic16 = 1, kZelImageType_RGB8 = 9,          kZelImageType_RGB16 = 10,
    kZelImageType_BGR16 = 11,   kZelImageType_BGR8BottomUp = 12, /* the last row comes first */
    kZelImageType_BGR8 = 13,    kZelImageType_RGBPlus16 = 30,    /* with a fourth channel; it only goes out */
    kZelImageType_Mono8 = 31,   kZelImageType_Mono16 = 32};

ZEL_ENUM(ZelColorSpace){
    kZelColorSpace_sRGB = 1,          kZelColorSpace_AdobeRGB = 2,
    kZelColorSpace_WideGamutRGB = 3,  kZelColorSpace_AppleRGB = 4,
    kZelColorSpace_ColorMatchRGB = 5, kZelColorSpace_Extra = 32, /* a further working space */
    kZelColorSpace_BT2020 = 80,                                  /* as a target of ZelConvertImageColorSpace only */
    kZelColorSpace_BT2020Coded = 81                              /* as a target of ZelConvertImageColorSpace only */
};

/* File formats of ZelEncodeImage and ZelEncodeImageEx; HEIF only in the latter. */
ZEL_ENUM(ZelEncodeFormat){kZelEncodeFormat_JPEG = 1, kZelEncodeFormat_TIFF = 16, kZelEncodeFormat_HEIF = 18};

/* The looks of a RAW photo: tone and colour presets (kZelPropertyLooksetID). They are our own, the same for every
   camera. */
ZEL_ENUM(ZelLookset){
    kZelLookset_User1 = 33, /* the three slots that a camera's owner fills; a photo has the one that it was shot with,
                               and gives others the look on which that builds */
    kZelLookset_User2 = 34,
    kZelLookset_User3 = 35,
    kZelLookset_Standard = 129, /* the colours of the scene */
    kZelLookset_Portrait = 130,
    kZelLookset_Landscape = 131,
    kZelLookset_Neutral = 132,
    kZelLookset_Exact = 133, /* as standard, with less sharpening */
    kZelLookset_Monochrome = 134,
    kZelLookset_135 = 135,    /* as standard; only where ZelGetAdditionalLooksetArray lists it */
    kZelLookset_Fine = 136,   /* only where ZelGetAdditionalLooksetArray lists it */
    kZelLookset_AsShot = 240, /* also when copied: each photo has that of its own shot */
    kZelLookset_Custom = 255, /* from ZelSetLooksetFile */
};

/* Where the white balance of a RAW photo comes from (kZelPropertyWhiteBalanceMode). */
/* clang-format off */
ZEL_ENUM(ZelWhiteBalance){
    kZelWhiteBalance_Auto = 0,    /* what the camera measured */
    kZelWhiteBalance_Preset1 = 1, /* the levels that the camera stored for its kinds of light */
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

/* The number of a property; all of them stand at the end of this file. */
typedef uint32_t ZelPropertyID;

/* ---- Records and callbacks of single functions ------------------------------------------------------------------- */

/* What ZelGetImageInfo tells about a picture. */
typedef struct ZelImageInfo {
  uint32_t width, height, channels, bitsPerSample;
} ZelImageInfo;

/* What ZelGetImageDetailInformation tells about a picture. */
typedef struct ZelImageDetail {
  uint32_t headerWord;
  uint32_t colorSpace; /* ZelColorSpace */
  uint32_t valueF0300; /* the value of property 0xF0300 */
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

/* A tone curve on a scale from 0 to 255. The first point is its lower end, the last its upper end; beyond them it is
   level: move these two to stretch faded tones. The four limits belong to the sliders of the curve and bend nothing by
   themselves: leave them alone. */
typedef struct ZelToneCurvePoint {
  uint32_t x, y;
} ZelToneCurvePoint;
typedef struct ZelToneCurve {
  uint32_t bitDepth; /* 8 */
  uint32_t inputMin, inputMax;
  uint32_t outputMin, outputMax;
  uint32_t pointCount; /* 2 to 10; of more only the first 9 and the last count */
  ZelToneCurvePoint points[16];
} ZelToneCurve;

/* The value of kZelPropertyToneCurveSet. Read it, change its curves, write it back. The master curve comes first, so in
   both modes more contrast brings a strong tint back that the curves of single channels have taken away, and more
   brightness turns it into its opposite. In mode 0, moving only the last point of the master curve does neither. */
typedef struct ZelToneCurveSet {
  uint32_t mode;          /* 0: the master curve acts on each channel, 1: on luminance, others: not at all */
  uint32_t interpolation; /* 0: smooth, which overshoots beside steep pieces; others: straight lines */
  ZelToneCurve master, red, green, blue;
} ZelToneCurveSet;

/* The value of kZelPropertyColorAdjustRed to ...Magenta: what becomes of the colours around one hue. The hue counts in
   whole degrees, the others in tenths; below 0 by one step less, so that -2 degrees turn by 1. */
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
 *   0 brightness    50 leaves it as it is
 *   1 saturation    0 grey, 50 as it is; above 100 the tone mapping fails
 *   2 contrast      0 adds none
 *   3 compression   brings bright and dark places closer and keeps what is in them; 0 none. It does more the
 *                   larger the shots are, and fails on a picture that is equally bright everywhere
 *   4 smoothness    of the compression: low values stress edges, high ones keep the light even and take longer
 *   5 detail        raises the finest structure; 0 not at all */
typedef struct ZelHDRToneParameter {
  uint16_t values[6];
} ZelHDRToneParameter;

/* One frame of a RAW movie, as the player describes it. */
typedef struct ZelRawMovieFrame {
  uint32_t words[5];
} ZelRawMovieFrame;

/* clang-format off */
/*
 * What a player needs to develop the frames of a RAW movie itself. Colours come as red, green, blue, and the four
 * cells of the filter as red, green, green, blue. A block belongs to the record; it is null when its size is 0.
 */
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

  /* The properties of these names; the Lookset as shot is resolved. */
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
  void* looksetGrid;    /* a colour grid for behind the tones, where the Lookset changes colours */
  int32_t* secondTone;  /* the same for the colour differences; in HDR mode from the first to 4/3 of a PQ code */
  int32_t* chroma;      /* 65536 entries for the differences from -32768 on */
  void* presetGrid;     /* the same of a preset that is stored in the file or comes from the host */
  uint16_t* highlightSuppression[2]; /* 256 entries for each difference; both or none */
  void* lensTables[3];  /* distortion, vignetting, chromatic aberration */
  void* userCurves[4];  /* master, red, green, blue */
  void* adjustmentGrid; /* the same of the colour adjustments */
} ZelRawMovieParam;
/* clang-format on */

/* Working memory of one focus-stacking series: the host allocates it zeroed and hands it to every call. */
typedef struct ZelFSHandler {
  uint64_t storage[78241];
} ZelFSHandler;

/* Reports progress; a non-zero answer, or 1 stored in stop, ends the running call. */
typedef uint32_t (*ZelProgressCallback)(uint32_t percent, void* context, uint32_t* stop);

/* Reports the progress of ZelCreateHDRImage; 1 stored in cancel ends it. The answer is not used. */
typedef uint32_t (*ZelHDRProgressCallback)(ZelHandle hdrServer, uint32_t stage, uint32_t percent, void* context,
                                           uint32_t* cancel);

/* A function that is kept for the host and never called. */
typedef void (*ZelFunction)(void);

/* ---- Library start and end --------------------------------------------------------------------------------------- */

/* Starts the library; every other function but the array functions and ZelCopyObject needs it. 2 when it runs already,
   10 when a module or a colour profile is missing that belongs beside it. */
ZEL_API ZelError ZelInitializeSDK(void);
/* Ends the library. Release all objects first. Folders, lens data and the settings of the library are forgotten; the
   commit mode, the flag of ZelSetSettingsPerLookset, the switch for the GPU and kZelPropertyWorkerCount hold for the
   next start too. */
ZEL_API ZelError ZelTerminateSDK(void);
/* Starts the library; flag 1 reports every object to the monitoring module, when the host has loaded one. */
ZEL_API ZelError ZelInitializeSDK2(uint32_t flags);

/* ---- Objects ----------------------------------------------------------------------------------------------------- */

/* Adds a reference and answers the new count; 0 for an object that is none, 96 for null. */
ZEL_API uint32_t ZelRetain(ZelHandle object);
/* Gives a reference back and answers the new count; at 0 the object is gone, and a call with its handle may crash. 96
   for null. */
ZEL_API uint32_t ZelRelease(ZelHandle object);
/* Sets the callback to which long operations of this object report. With a non-zero option a develop ends with a
   further report of 100. */
ZEL_API ZelError ZelSetProgressCallback(ZelHandle object, ZelProgressCallback callback, uint32_t option, void* context);
/* Makes a copy of an object, when its kind can be copied. That of a photo has its unsaved edits, but no open mode of
   retouching. That of the settings of a request shares the photo settings in them, so a change counts for both: give it
   some of its own with ZelReplaceRecipe. */
ZEL_API ZelError ZelCopyObject(ZelHandle object, ZelHandle* copy);

/* ---- System settings and resources ------------------------------------------------------------------------------- */

/* Reads kZelPropertySystemLimitedMode, kZelPropertyHostValue1 or 2 (else 7): ZelGetSystemRecipe has the others. */
ZEL_API ZelError ZelGetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
/* Changes a setting of the whole library. */
ZEL_API ZelError ZelSetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
/* Merges the settings of the whole library into a recipe. */
ZEL_API ZelError ZelGetSystemRecipe(ZelHandle recipe);
/* Merges a recipe into the settings of the whole library. Photos that are opened afterwards start with them, and are
   set back to them; open ones and saved edits stay as they are. HDR mode, the sliders of the tone curve, the steps,
   levels and tones of a Lookset, and how a photo is turned, trimmed and retouched are no such start; the values of
   sharpness are one together with its mode. JPEG, TIFF and HEIF files do not start with sharpness and noise reduction.
   Once the recipe of a photo was merged, all settings of the library count for files of its kind only, RAW or others,
   and a recipe of the other kind answers 81. One that the host has made and filled itself counts for both. */
ZEL_API ZelError ZelSetSystemRecipe(ZelHandle recipe);
/* Names the folder for commit mode 1; without one a commit in that mode answers 3. */
ZEL_API ZelError ZelSetSystemTemporaryPath(const ZelWChar* path);
/* Chooses where settings are stored and read: 0 in the file of the photo, 1 in the temporary folder, as for files that
   must stay as they are. Neither mode sees what the other has stored. Choose it before photos are opened: an open one
   keeps the settings of the mode in which it was read, and its next save with a new edit puts them in the place of what
   the other mode has stored. The folder knows a photo by its path: under a new name it has no settings, and another one
   that takes its place gets them. One that is named by a descriptor and stands in no folder answers 7. */
ZEL_API ZelError ZelSetSystemRecipeCommitMode(uint32_t mode);
/* Fills two arrays with the looksets that a file offers beyond the standard ones: their names, which are empty for
   those that ZelLookset names, and their ids. */
ZEL_API ZelError ZelGetAdditionalLooksetArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
/* Gives a RAW picture a lookset from a file, whose name has to end in ".pf2" or ".pf3" in small letters (else 96);
   kZelLookset_Custom then chooses it. The photo keeps what was in the file, and needs it no more. A develop answers 7
   when the file is damaged, or has no colours for the colour space. */
ZEL_API ZelError ZelSetLooksetFile(ZelHandle imageServer, const ZelWChar* path);
/* Keeps settings for each lookset apart (1) or shares them (0). */
ZEL_API ZelError ZelSetSettingsPerLookset(uint32_t flag);
/* Takes a colour profile of the host from a picture. No function makes one, so only null can be given. */
ZEL_API ZelError ZelSetLooksetUserProfile(ZelHandle imageServer, ZelHandle profile);
/* The same for white-balance modes. */
ZEL_API ZelError ZelGetAdditionalWhiteBalanceArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
/* Names the folder that holds the data for restoring lens aberrations: "ID.bin" for each lens, where ID is
   kZelPropertyRestorationFileID. ZelSetCVXLensData describes their text. */
ZEL_API ZelError ZelSetClarivexDataPath(const ZelWChar* path);
/* Reads the camera and lens data again. */
ZEL_API ZelError ZelRefreshResourceData(void);
/* Hands the current camera and lens data to an opened picture. */
ZEL_API ZelError ZelRefreshEachResourceData(ZelHandle imageServer);
/* Names the folder for logs of dust deletion. */
ZEL_API ZelError ZelSetDDDLogFileOutputFolderpath(const ZelWChar* path);
/* For work on the engine itself; an empty path switches each off. Mode 513 names a file of RAW samples, which is read
   in the place of those of an OR2 photo, 514 a file that exchanges its samples with the luminance of each develop. Any
   other mode names the folder of the image log; 0 changes nothing. */
ZEL_API ZelError ZelSetImageLogInfo(uint32_t mode, const ZelWChar* path);
/* Switches the log of develop parameters on and names its folder. */
ZEL_API ZelError ZelSetImageParameterLogFolder(uint32_t reserved, const ZelWChar* path);

/* ---- Properties and streams -------------------------------------------------------------------------------------- */

/* Tells the type (ZelValueType) and the byte size of a property. */
ZEL_API ZelError ZelGetPropertySize(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                    uint32_t* size);
/* Reads a property; 7 when the object does not have it. The index is 0 unless the property says otherwise. */
ZEL_API ZelError ZelGetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
/* Changes a property. The value must have the property's own type: one that is too short is refused (100), a longer one
   too or read as if it had it. For a property that holds an object `data` is the object's handle, of which a copy is
   kept. */
ZEL_API ZelError ZelSetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size,
                                    const void* data);
/* As ZelCreateFileStream, with a path in UTF-8. */
ZEL_API ZelError ZelCreateFileStreamA(const char* path, ZelFileCreation creation, ZelFileAccess access,
                                      ZelHandle* stream);
/* Makes a stream on a file; it is opened when first used. */
ZEL_API ZelError ZelCreateFileStream(const ZelWChar* path, ZelFileCreation creation, ZelFileAccess access,
                                     ZelHandle* stream);
/* Makes a stream on the host's own memory, which must outlive it and all photos that are opened from it. A photo in a
   memory stream opens without the settings that were saved in it, and HEIF files (44) and RAW data in TIFF files (35)
   do not develop from one. A file of memfd_create, opened as /proc/self/fd/5, has all that. */
ZEL_API ZelError ZelCreateMemoryStreamFromPointer(void* buffer, uint32_t size, ZelHandle* stream);
/* Makes a stream in memory that grows when written to. */
ZEL_API ZelError ZelCreateMemoryStream(uint32_t size, ZelHandle* stream);
/* Answers the memory of a memory stream, or the path object of a file stream. */
ZEL_API ZelError ZelGetPointer(ZelHandle stream, void** pointer);
/* Not supported: answers 7. */
ZEL_API ZelError ZelCopyPropertyReference(ZelHandle object, ZelPropertyID id, uint32_t index, ZelHandle destination);
/* Tells whether an object has a value for a property. */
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
/* Opens a stream; without it, each call opens and closes the file, and begins at its start. While it is open,
   ZelCommitRecipe answers 47 for a photo of that file, or 40 for a HEIF file. */
ZEL_API ZelError ZelOpen(ZelHandle stream);
/* Closes a stream; the next call opens it again. After writing look at the answer, also of this call: a network folder
   may tell only now that it is full (168). */
ZEL_API ZelError ZelClose(ZelHandle stream);
/* Tells the state of a property: 0 off, 1 on. */
ZEL_API ZelError ZelGetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t* state);
/* Switches a property on or off without touching its value. Only those that are called "switched" below heed it. */
ZEL_API ZelError ZelSetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t state);
/* Tells whether a property has the value with which it started; for a correction of the lens, whether it is off.
   Stamps, the subject distance, the distortion mode and the shifts of red and blue never count here;
   ZelIsRecipeModifiedEx does count them. */
ZEL_API ZelError ZelIsPropertyDefaultValue(ZelHandle object, ZelPropertyID id, uint32_t* flag);

/* ---- Settings of one request, caches and GPU --------------------------------------------------------------------- */

/* Makes the settings of one request, for ZelProcessImageEx and ZelProcessImageWithImageEx. It can have photo settings
   of its own (ZelSetRecipe, ZelReplaceRecipe, then ZelSetPropertyData). They take the place of all unsaved edits of the
   photo, with stamps and all, as ZelReplaceRecipe would give them to it, also where they are empty; only the RAW size
   and the frame of a series stay then. So begin with what ZelGetMemoryRecipe gives, or ZelGetFullRecipe for a picture
   that is made later, whatever the user changes and saves meanwhile. Where the photo would refuse them (81) the request
   does. It has no states (7): switch a setting on in a recipe, and merge that. A copy (ZelCopyObject) shares the photo
   settings, so that a change of one counts for both, until ZelReplaceRecipe gives one of them its own. */
ZEL_API ZelError ZelCreateProcessImageInfo(ZelHandle* info);
/* Drops what a picture keeps for later requests, as if its cache level were the given one for a moment. Beside that the
   process holds up to 1 GB of free memory for the next develop, also when no photo is open; the system may take most of
   it back. */
ZEL_API ZelError ZelReleaseCache(ZelHandle imageServer, uint32_t mode);
/* Sets the priority of the work: 1 to 7, 4 is normal. */
ZEL_API ZelError ZelSetDevelopThreadPriority(ZelHandle info, uint32_t priority);
/* Sets the quality of the work on RAW data: 2 full, as at first; 1 fast, without most of the noise reduction; 4 as 2,
   but keeps the colour of fine detail. In photos of the newest cameras 2 gives lines and specks of one or two pixels
   the colour around them: twigs before a blue sky turn blue. */
ZEL_API ZelError ZelSetDevelopQuality(ZelHandle info, uint32_t quality);
/* Is accepted and changes no picture: previews are resized by one method, whatever the value. */
ZEL_API ZelError ZelSetPreviewRatio(ZelHandle info, uint32_t ratio);
/* Sets the number of threads; 0xFFFFFFFF lets the library choose. */
ZEL_API ZelError ZelSetDevelopThreadCount(ZelHandle info, uint32_t count);
/* Sets the depth of the developed picture: 0 gives 16 bits, as at first; any other mode 8, but not for RAW files.
   Photos of 8 bits keep their codes exactly in mode 1; in 16 bits their white is 65280. Keep 16 bits for HDR pictures:
   made ordinary in 8, they have other colours and paler ones. */
ZEL_API ZelError ZelSetImageMemoryMode(ZelHandle info, uint32_t mode);
/* Sets how a picture is reduced while it is developed; 1 lets the library choose by the size asked for. */
ZEL_API ZelError ZelSetImageReductionMode(ZelHandle info, uint32_t mode);
/* Sets how much a picture keeps for later requests: 0 nothing, 1 some, 2 all. */
ZEL_API ZelError ZelSetMemoryCacheLevel(ZelHandle imageServer, uint32_t level);
/* Sets the way in which vector instructions are preferred. */
ZEL_API ZelError ZelSetSIMDPriority(ZelHandle info, uint32_t priority);
/* Sets what becomes of an HDR picture: 0, as at first, leaves it to ZelConvertImageHDRProcessMode; 1 makes an ordinary
   picture of it at once; 2 keeps it for HDR output, and it cannot be converted then. With 2, RAW files without edits
   of curves and colours, local ones too, give light instead of PQ codes: 65535 is the peak that
   kZelPropertyRunHDRInformation tells. */
ZEL_API ZelError ZelSetHDRQuality(ZelHandle info, uint32_t quality);
/* Tells whether pictures can be developed on the GPU now: that needs a GPU module and kZelPropertyUseGPU. */
ZEL_API ZelError ZelCanUseGPUAcceleration(uint32_t* flag);
/*
 * Sets whether this request uses the GPU: 0 no, 1 yes or no picture, 2 yes or else without it. It counts for ordinary
 * develops of the full view of RAW files, but not in HDR mode, with retouching, lifted shadows, held highlights or the
 * second photodiodes, at a RAW size, for finished package files or for the newest cameras.
 */
ZEL_API ZelError ZelSetGPUAccelerationMode(ZelHandle info, uint32_t mode);
/* Tells whether the GPU of this machine is supported. */
ZEL_API ZelError ZelIsSupportedGPU(uint32_t* flag);
/* Keeps off the GPU until ZelResumeGPUAcceleration. */
ZEL_API ZelError ZelSuspendGPUAcceleration(void);
/* Ends ZelSuspendGPUAcceleration. */
ZEL_API ZelError ZelResumeGPUAcceleration(void);

/* ---- Image servers and processing -------------------------------------------------------------------------------- */

/* Opens the photo in a stream. The image server keeps a stream of its own, which only reads; settings are saved
   whatever access this one has. A file that is named by a descriptor, as /proc/self/fd/5, gets another one too, so the
   host may close its own then. The file is read by the first call that needs it or changes a setting. One that is
   damaged, of a kind that the engine does not read, or still being written answers 2, 13, 14, 39 or 44 to calls that
   need it; only pictures without compression may be shown before they are whole, black where the rest is missing.
   Open a photo anew when its file is whole, and when another program has changed it. Until then nothing is saved in a
   part of a file (14 or 32), nor in one that holds another picture now (32), which answers 44 to a develop or still
   shows the old picture. */
ZEL_API ZelError ZelCreateImageServer(ZelHandle stream, ZelHandle* imageServer);
/* Not supported: answers 7. */
ZEL_API ZelError ZelGetImageSourceList(ZelHandle imageServer, ZelHandle* list);
/* As ZelProcessImageEx for normal work, but it answers 96 for an empty rectangle or size. */
ZEL_API ZelError ZelProcessImage(ZelHandle imageServer, kZelImageSrc source, kZelProcessLV level, tagZelRect rect,
                                 tagZelSize size, ZelHandle* image);
/* Develops a decoded picture (kZelProcessSequenceType_Decode) as ZelProcessImage does that of the file. Normal work has
   no levels: a finished picture would get the settings of a JPEG, TIFF or HEIF photo once more. */
ZEL_API ZelError ZelProcessImageWithImage(ZelHandle imageServer, ZelHandle input, kZelProcessLV level, tagZelRect rect,
                                          tagZelSize size, ZelHandle* image);
/* Tells size, channels and bits of a picture. */
ZEL_API ZelError ZelGetImageInfo(ZelHandle image, ZelImageInfo* info);
/* Writes the pixels of a picture in the given layout, each row filled up to rowBytes. It begins at the start of the
   stream, wherever that stands, and leaves what lies behind the rows: for rows behind a file header take a stream of
   their own. The layouts with one channel are for grey pictures: of others they give the first plane, or 7. */
ZEL_API ZelError ZelOutputImageToStream(ZelHandle image, ZelImageType type, uint32_t rowBytes, ZelHandle stream);
/* As ZelCreateImageServer; the second argument is not used. */
ZEL_API ZelError ZelCreateImageServerEx(ZelHandle stream, uint32_t reserved, ZelHandle* imageServer);
/* Keeps a function and its context with a photo. */
ZEL_API ZelError ZelSetObjectEventHandler(ZelHandle imageServer, ZelFunction callback, void* context);
/* Answers what ZelSetObjectEventHandler kept; each output may be null. */
ZEL_API ZelError ZelGetObjectEventHandler(ZelHandle imageServer, ZelFunction* callback, void** context);
/* Develops a rectangle of the photo to a picture of the given size; by default planar RGB of 16 bits.
     rect  counts in pixels of the picture that `source` names, as it is shown: kZelPropertyTrimmedSize tells the size
           of the turned and straightened photo, kZelPropertyThumbnailSize that of its thumbnail; the first level of
           fast previews counts otherwise (see kZelProcessSequenceType). Four zeros mean all of it; any other empty
           rectangle answers 96. One that reaches outside is moved inside, unless the photo is straightened or its
           distortion corrected; one that is larger than the photo gives a stretched picture. The trimming does not
           count by itself: for that, pass the value of kZelPropertyTrimRect, made smaller for a thumbnail as the photo
           is. Where moire is reduced or the finished picture sharpened, a part differs a little from the same part of
           the whole: at 1:1 the setting kZelPropertyDevelopWholeImage makes them equal, but develops the whole photo
           for each part. An enlarged part differs at its edges: let the strips of a large print overlap by three pixels
           of the photo. Of RAW photos at half size and less a part begins and ends at even pixels of the sensor.
     size  a width of 0 means the size of the rectangle; a height of 0 beside a width answers 96. Proportions are not
           kept. At half size and less more contrast makes small print and thin lines fade, and RAW photos lack most
           noise reduction and other detail settings, and show fine patterns, as of cloth, in false colours: for
           exports, reduce the full size with ZelResizeImage.
     info  the settings of this request, or null; with them, progress goes to their callback and not to the photo's. */
ZEL_API ZelError ZelProcessImageEx(ZelHandle imageServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                                   kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                   ZelHandle* image);
/* Goes on from an image that an earlier level of the same kind of work made, or develops a decoded one. `info` holds
   the settings of this request, or is null. */
ZEL_API ZelError ZelProcessImageWithImageEx(ZelHandle imageServer, ZelHandle input, kZelProcessSequenceType sequence,
                                            kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                            ZelHandle* image);
/* Not supported: answers 7. */
ZEL_API ZelError ZelRegisterUserProc(ZelHandle imageServer, uint32_t id, ZelFunction callback, void* context);
/* Not supported: answers 7. */
ZEL_API ZelError ZelUnRegisterUserProc(ZelHandle imageServer, uint32_t id);
/* Not supported: answers 7. */
ZEL_API ZelError ZelSetFirstProc(ZelHandle imageServer, uint32_t id);
/* Not supported: answers 7. */
ZEL_API ZelError ZelSetNextProc(ZelHandle imageServer, uint32_t id, uint32_t next);
/* Not supported: answers 7. */
ZEL_API ZelError ZelGetImageFromProc(ZelHandle imageServer, ZelHandle* image);
/* Locks; the same thread may do so again. */
ZEL_API ZelError ZelLock(ZelHandle lock);
/* Gives a lock back. */
ZEL_API ZelError ZelUnlock(ZelHandle lock);
/* Answers the lock of a photo, for calls that must not mix with others. It lives as long as the photo: no release. */
ZEL_API ZelError ZelGetLockObjectFromImageServer(ZelHandle imageServer, ZelHandle* lock);
/* Notes which processing step a picture has been through. */
ZEL_API ZelError ZelSetProcessedProcType(ZelHandle image, uint32_t type);
/*
 * As ZelProcessImageWithImageEx with the first picture of `inputs`; without any, the full view is developed. `info` is
 * required. In `images` the picture follows what comes with it: the record of HDR output, and with
 * kZelPropertyDevelopWholeImage, a second picture in the file and a mask engine, the record of the shot and the mask.
 * While the sixth group of adjustments is on, the same picture without colour stripes comes last.
 *
 * kZelProcessSequenceType_ColorMoire adds that to `inputs`, which holds one developed picture, and answers `inputs`.
 * kZelProcessSequenceType_PartAdjustment takes the further pictures as masks. Levels 1 and 2 answer them turned like
 * the picture, level 2 behind that.
 * kZelProcessSequenceType_Photodiodes goes by ZelImageDetail.kind. Level 1 makes of the decoded picture (1) the two
 * halves of the light (2, 3), a map of how far they lie apart (6: signed, 127 are 6 pixels) and one of how sure that is
 * (5). Level 2 makes of 1, 5 and 6 and the settings the pictures 4, 5 and 6, which level 0 develops.
 */
ZEL_API ZelError ZelProcessImageArrayWithImageArrayEx(ZelHandle imageServer, ZelHandle inputs,
                                                      kZelProcessSequenceType sequence, kZelProcessLV level,
                                                      tagZelRect rect, tagZelSize size, ZelHandle info,
                                                      ZelHandle* images);
/* Copies an image that is stored in the file, byte for byte, to the start of a stream: 0 the main one, 1 to 3 smaller
   ones. */
ZEL_API ZelError ZelGetEmbeddedImage(ZelHandle imageServer, uint32_t index, ZelHandle stream);

/* ---- Recipes ----------------------------------------------------------------------------------------------------- */

/* Makes an empty recipe: a set of settings. */
ZEL_API ZelError ZelCreateRecipe(ZelHandle* recipe);
/* Keeps a number with a recipe; it changes no paste. */
ZEL_API ZelError ZelSetPasteRecipeAttribute(ZelHandle recipe, uint32_t attribute);
/* Merges a recipe into a photo, another recipe or the settings of one request. Null drops the unsaved edits of a photo,
   and empties the others. Recipes of RAW files and of other files do not mix: 81. Nor does a photo take retouching from
   one of another size: 81 where there is nothing else, else it keeps its own. A recipe takes it, and loses its own.
   Amounts of sharpening that are merged stay when another look is chosen: edits that were taken out for a view of the
   photo as it was go back with ZelReplaceRecipe. Settings that are merged from another camera, but that the photo
   lacks, can be read then and do nothing: ZelPasteRecipe leaves them out. */
ZEL_API ZelError ZelSetRecipe(ZelHandle recipe, ZelHandle target);
/* Writes an object to a stream. */
ZEL_API ZelError ZelSerialize(ZelHandle object, ZelHandle stream);
/* Reads an object back from a stream. It is added to what a recipe or an array holds: take a new one. */
ZEL_API ZelError ZelDeserialize(ZelHandle stream, ZelHandle object);
/* Gives a photo the settings that were copied from another one, without those that it cannot have or that belong to the
   other shot. An editor copies with ZelGetGroupRecipe, groups 1 to 7, 9 to 11, 14 and 18: 8 and 12 would turn and crop
   like the other photo, as ZelGetFullRecipe does, and ZelGetMemoryRecipe is empty after a save. Retouching that a
   recipe brings (groups 13 and 15, all settings, or what was changed) takes the place of the photo's own, also where it
   is none: what was covered there shows again. Group 4, which all settings have too, brings the sharpness of the look
   along, and that stays when another look is chosen: leave it out where the user has not changed the sharpness. A look
   from a file brings its sharpness along where the recipe has none; a look that the photo lacks stays out, with the
   contrast, tones and sharpness beside it. To see the result beforehand, paste to a copy of the photo (ZelCopyObject)
   and develop that: a recipe in a request counts as with ZelSetRecipe. 81, and no change: one is a RAW file and the
   other not, their HDR modes differ, or the recipe is only retouching of another size. */
ZEL_API ZelError ZelPasteRecipe(ZelHandle recipe, ZelHandle imageServer);
/* Replaces all settings of another recipe or of one request, or the unsaved edits of a photo: what the recipe lacks is
   then as it was saved. An editor's undo keeps ZelGetFullRecipe and gives it back here. */
ZEL_API ZelError ZelReplaceRecipe(ZelHandle recipe, ZelHandle target);
/* Tells whether the stamps of a recipe fit the size of a photo. The mode has to be kZelPropertyCopyStampHistory (else
   7); 14 until the file was read. */
ZEL_API ZelError ZelCanPasteRecipe(ZelHandle recipe, ZelHandle imageServer, uint32_t mode, uint32_t* flag);
/* Fills an existing recipe with all settings of a photo. This and the next ones add to what the recipe holds: take a
   new one each time, or a setting that the photo no longer has stays in it. */
ZEL_API ZelError ZelGetFullRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills an existing recipe with what the host has changed since the photo was opened or saved. A look that was chosen
   brings all settings of its group, a slider of the tone curve brings the curve, and kZelWhiteBalance_Temperature the
   temperature. */
ZEL_API ZelError ZelGetMemoryRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills an existing recipe with the settings stored in the file. */
ZEL_API ZelError ZelGetFileRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Tells how many settings of a recipe have a value. */
ZEL_API ZelError ZelGetRecipePropertyCount(ZelHandle recipe, uint32_t* count);
/* Tells the id of one of them. */
ZEL_API ZelError ZelGetRecipePropertyID(ZelHandle recipe, uint32_t index, ZelPropertyID* id);
/* As ZelGetMemoryRecipe, with the values that were worked out from them. */
ZEL_API ZelError ZelGetMemoryRecipeWithSetup(ZelHandle imageServer, ZelHandle recipe);
/* As ZelGetFullRecipe, without what the host has changed. */
ZEL_API ZelError ZelGetFullRecipeWithoutMemoryRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills an existing recipe with the settings that a photo has from its camera, without those of the library. */
ZEL_API ZelError ZelGetDefaultRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Takes a photo back to the settings of the camera. */
ZEL_API ZelError ZelRevertRecipeToCaptured(ZelHandle imageServer);
/* Takes one setting back to that of the camera. A setting of the look takes others of the look along, the tone curves
   take their two sliders. */
ZEL_API ZelError ZelRevertRecipeItemToCaptured(ZelHandle imageServer, ZelPropertyID id);
/* Takes a photo back to the settings stored in its file. */
ZEL_API ZelError ZelRevertRecipeToLastSaved(ZelHandle imageServer);
/* Tells whether there are settings that the file does not hold. One that was set back by hand, a revert to the camera's
   settings, and a full recipe that is given back, even the saved one, count too. What a photo has only from
   ZelSetSystemRecipe does not, and ZelCommitRecipe does not store it by itself: paste it to keep it. */
ZEL_API ZelError ZelIsRecipeModified(ZelHandle imageServer, uint32_t* flag);
/* Stores the settings of a photo in its file, whose pixels stay as they are; 7 for a photo in memory, and for edits
   without kZelPropertyDevelopSupported. Only HEIF files keep a rating. In limited mode, which does not read the stored
   settings, they are replaced as a whole. So are those that another image server of the same file, also in another
   program, has stored since this one read it, unless nothing but the rating is new. To keep both, take
   ZelGetMemoryRecipe, call ZelRevertRecipeToLastSaved, which reads the file again, merge the recipe with ZelSetRecipe,
   and save. While others read the file it waits up to a second, then answers 47 (HEIF files 40). */
ZEL_API ZelError ZelCommitRecipe(ZelHandle imageServer);
/* Hands what one photo has read and worked out to another one of the same file. That is not checked: from another file,
   or from before another program has turned the photo, it brings a wrong picture. */
ZEL_API ZelError ZelCopyCacheData(ZelHandle source, ZelHandle target);
/* Takes the trimming back to that of the camera, and sets orientation, fine rotation and distortion correction to 0. */
ZEL_API ZelError ZelRevertRecipeItemOfSizeToCaptured(ZelHandle imageServer);
/* Tells whether the JPEG inside the file looks as the photo would be developed. */
ZEL_API ZelError ZelCanUseEmbeddedJpegForPreview(ZelHandle imageServer, uint32_t* flag);
/* Mode 1 is ZelIsRecipeModified; any other tells whether the settings, saved or not, differ from the camera's. */
ZEL_API ZelError ZelIsRecipeModifiedEx(ZelHandle imageServer, uint32_t mode, uint32_t* flag);
/* Appends the ids of the settings in which two recipes differ to an existing number array. It passes over settings that
   only one of them has (but for tone curves and levels of the first) and over retouching: ZelIsSameRecipe sees all. */
ZEL_API ZelError ZelCompareRecipes(ZelHandle recipe, ZelHandle other, uint32_t reserved, ZelHandle ids);
/* Does nothing and answers 0. */
ZEL_API ZelError ZelRemoveCopyProhibitionPropertyArray(ZelHandle object);
/* Takes the value of a setting away: ZelSetRecipe and ZelPasteRecipe then leave the photo's own. The tone curve and its
   two sliders go together: take out all three. kZelPropertyLooksetID takes kZelPropertyRawAutoBrightness along. */
ZEL_API ZelError ZelRemoveProperty(ZelHandle recipe, ZelPropertyID id);
/* Tells whether one setting is the same in two recipes. */
ZEL_API ZelError ZelIsSameRecipe(ZelHandle recipe, ZelHandle other, ZelPropertyID id, uint32_t* flag);
/* Tells whether two recipes have the same settings, looking at the ids of the array only. */
ZEL_API ZelError ZelIsSameRecipeWithComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag);
/* Tells whether two recipes have the same settings but for the ids of the array. What a revert set back differs from
   what was never set: after ZelRevertRecipeToCaptured this tells 0 where ZelCompareRecipes finds no difference. */
ZEL_API ZelError ZelIsSameRecipeWithNonComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids,
                                                       uint32_t* flag);

/* ---- Pictures ---------------------------------------------------------------------------------------------------- */

/* Tells a recipe of which kind its file is (ZelFileKind). Photos find that out by themselves; one that is told another
   kind than its file has cannot be saved (32). */
ZEL_API ZelError ZelSetImageType(ZelHandle object, uint32_t kind);
/* Makes a planar picture from rows of rowBytes bytes in a stream, or an empty one without a stream. The rows begin at
   the start of the stream, wherever that stands; what they are too short for is black. The first row is the top one,
   also for kZelImageType_BGR8BottomUp. The result counts as an ordinary picture in sRGB. To give back pixels of an HDR
   picture, or of one in another colour space, copy that picture (ZelCopyObject, or ZelCreateEmptyImage for another
   size), and put them in with ZelMergeImage or write into its planes. */
ZEL_API ZelError ZelCreateImage(ZelImageType type, ZelHandle stream, tagZelSize size, uint32_t rowBytes,
                                ZelHandle* image);
/* Makes a picture without pixels. */
ZEL_API ZelError ZelCreateNullImage(ZelHandle* image);
/* Cuts a rectangle out of a picture. It counts from the corner of the valid rectangle, and is made no larger than that,
   but may reach beyond it. */
ZEL_API ZelError ZelPartialImage(ZelHandle image, tagZelRect rect, ZelHandle* partial);
/* Makes a copy whose valid rectangle has another size. Method 0 enlarges by cubic interpolation, 2 by linear. */
ZEL_API ZelError ZelResizeImage(ZelHandle image, tagZelSize size, uint32_t method, ZelHandle* resized);
/* Makes a copy of another size from a rectangle of a picture, which counts from the same corner. */
ZEL_API ZelError ZelPartialImageWithResize(ZelHandle image, tagZelRect rect, tagZelSize size, ZelHandle* resized);
/* Turns a picture by 0, 90, 180 or 270 degrees and then by a fine angle; fullSize (may be null) receives the size. */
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
/* Answers where the samples of a channel start; the picture keeps them. Rows lie `rowBytes` of ZelImageDetail apart,
   mostly more than the width takes, and the part that counts begins at its validX and validY. For rows without gaps
   take ZelOutputImageToStream. */
ZEL_API ZelError ZelGetImageBufferPointer(ZelHandle image, ZelChannel channel, void** pointer);
/* Brings the pixels of a picture into another order; channels: 0 as they are, 1 red first, 2 blue first. A picture that
   has the order already stays as it is, also when its channels come in another one. Ask for the pointers to the
   samples anew. Leave grey pictures planar: else composites, profiles and layouts in colour refuse them. */
ZEL_API ZelError ZelConvertImagePixelOrder(ZelHandle image, ZelPixelOrder order, uint32_t channels);
/* Sets the part of a picture that counts. The functions for colour profiles change all of its pixels all the same: for
   a window that lies on two monitors, take a copy of each part (ZelPartialImage). */
ZEL_API ZelError ZelSetImageValidRect(ZelHandle image, tagZelRect rect);
/* Lets ZelSerialize write the pixels of a picture with one channel packed (1) or plain (0). */
ZEL_API ZelError ZelSetImageAutomaticEncoding(ZelHandle image, uint32_t flag);
/* Finds a point of the captured image in the developed one. The captured one has the size that kZelPropertyTrimmedSize
   tells at index -3, and that changes with the RAW size: keep marks as parts of it. */
ZEL_API ZelError ZelConvertAtCapturePointToRecipePoint(ZelHandle imageServer, tagZelFPoint point,
                                                       tagZelFPoint* converted);
/* Finds a point of the developed image in the captured one. */
ZEL_API ZelError ZelConvertRecipePointToAtCapturePoint(ZelHandle imageServer, tagZelFPoint point,
                                                       tagZelFPoint* converted);
/* Finds a rectangle of the developed image in the captured one. */
ZEL_API ZelError ZelConvertRecipeRectToAtCaptureRect(ZelHandle imageServer, tagZelFRect rect, tagZelFRect* converted);
/* Tells whether the file of a photo has been read. */
ZEL_API ZelError ZelIsFileAnalysisCompleted(ZelHandle imageServer, uint32_t* flag);

/* ---- Clicked colours, histograms, parts of recipes, preparation -------------------------------------------------- */

/* Appends the rectangles of the captured image that must be developed to redraw a part of the display; none when the
   photo has neither stamps nor dust data. For a reduced picture ask with two of its pixels more on each side. */
ZEL_API ZelError ZelGetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle rects);
/* Tells whether white balance can be set by a click. */
ZEL_API ZelError ZelCanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag);
/* Fills an existing recipe with the white balance that makes the clicked point grey, whatever shift there was before.
   It counts the RAW data, 20 x 20 of their pixels around the point. Those that filled the sensor have no colour left
   and do not count: where there are no others, and in black, the balance becomes kZelWhiteBalance_Auto's. `displayed`
   is any picture of the photo that the engine made. `point` does not count in that: it counts in the photo as it is
   developed now, of the size kZelPropertyTrimmedSize, or with a trimIndex of 1, 2 or 3 in its thumbnail, preview or DCF
   thumbnail (a kZelImageSrc). The last two are shown without straightening and lens correction, but `point` counts as
   if they had them: there, let users click in a developed picture. Most cameras raise red and blue to 16 times green at
   most, so under deep water sand stays bluish; the curve of red can do the rest. Answers 7 where
   ZelCanClickWhiteBalance tells 0. */
ZEL_API ZelError ZelGetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex,
                                               ZelHandle displayed, ZelHandle recipe);
/* Tells whether the tone curves can be set by a click. */
ZEL_API ZelError ZelCanClickRGBGamma(ZelHandle imageServer, uint32_t* flag);
/* Fills an existing recipe with tone curves that move the clicked colour towards grey, in place of those in use. So
   take `color` from a picture of kZelProcessSequenceType_RGBClick, which has none and is made in two levels, as a fast
   preview is. After brightening by curves the colour can end beyond grey, as strong as it was. Bright places, as snow,
   keep much of their tint, and a white cloth by candle light turns lilac: for them let each channel's curve end at
   (255 * channel / strongest channel, 255). That also suits dark photos: brighten them by the last point of the master
   curve, as (150, 255), and the clicked grey stays grey. */
ZEL_API ZelError ZelGetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t reserved, const ZelClickedColor* color,
                                           ZelHandle recipe);
/* Fills an existing recipe with the settings whose ids are in a number array. For HEIF files and in HDR mode
   kZelPropertyHDRMode has to be among them: else ZelPasteRecipe answers 81. */
ZEL_API ZelError ZelGetPartialRecipe(ZelHandle imageServer, ZelHandle ids, ZelHandle recipe);
/* Fills an existing recipe with groups of settings (ZelPropertyGroup) of a photo or a recipe. It tells the HDR mode
   too: ZelPasteRecipe answers 81 where that differs, but ZelSetRecipe changes the mode, which takes other settings
   back. To merge groups between versions in different modes, take kZelPropertyHDRMode out first (ZelRemoveProperty). */
ZEL_API ZelError ZelGetGroupRecipe(ZelHandle object, ZelHandle groups, ZelHandle recipe);
/* Prepares white balance by click; the last two arguments are not used. */
ZEL_API ZelError ZelCalculateClickWhiteBalance(ZelHandle imageServer, int32_t reserved1, uint64_t reserved2);
/* Counts the histogram of the RAW data into the given number of bins, from 0 to 1; higher ones are cut. The bins share
   17 stops, and kZelPropertyExposureBase lies 11 stops above the first; 16383 fills the sensor. `image` is the decoded
   picture (kZelProcessSequenceType_Decode), what ZelCreateRawHistogramImage makes of it, or the first level of
   a fast preview, where automatic brightness counts too; for finished pictures the answer is 7. */
ZEL_API ZelError ZelCalculateRawHistogram(ZelHandle imageServer, uint32_t reserved, ZelHandle image, int32_t binCount,
                                          double* bins);
/* Works out automatic settings ahead of a request: one property id, or 0 for all that are due. `image` is the decoded
   full view and may be null. The photo stays locked meanwhile.
   Both kinds of automatic brightness need a face array in kZelPropertyFaceInfo, empty or not (else 13). Its corners are
   pixels of `object`, counted from the first one and not from the valid rectangle; a face that is turned by another
   angle than ZelFaceInfo lists answers 2. `object` is the first level of a fast preview, which is not turned and has no
   setting in it: what is measured on an edited picture stays when the edit goes.
   - kZelPropertyAutoBrightness, JPEG and TIFF: until this call the setting changes nothing. What was measured is
     saved, and travels with ZelSetRecipe and ZelReplaceRecipe; after ZelPasteRecipe it is due again. Night stays dark.
   - kZelPropertyRawAutoBrightness, RAW files, never due: `object` is linear light with 16 bits (else 96), and has
     margins: add validX and validY of its ZelImageDetail to the corners of a face. Sets the levels, shadow and
     highlight of the Lookset, its contrast step to 0, and switches kZelPropertyAutoBrightness off. Every shot without
     bright places gains up to 1.5 EV, with faces up to 1, also a grey wall that is well exposed: nothing for a whole
     folder. kZelPropertyExposureCompensation stays and comes on top; while kZelPropertyLinearTone is 1, the middle
     level stays. Does nothing in limited or HDR mode. To take it back, revert kZelPropertyShadow
     (ZelRevertRecipeItemToCaptured), with which the rest of the look goes back too, and switch
     kZelPropertyAutoBrightness on again where it was on.
   - kZelPropertyRestorationAmount: the analysis of the lens restoration.
   - kZelPropertyDustDeleteActive: deletes the dust that the file's data tell in `object`, the picture that
     ZelApplyDustDeleteData describes. Of a JPEG photo the first level of a fast preview will do, so that one picture
     serves item 0. In a picture of another size or turned, dust is missed. */
ZEL_API ZelError ZelSetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle image, ZelHandle object,
                                          ZelHandle info);
/* As ZelSetupProcessParameter, for settings that need several images. */
ZEL_API ZelError ZelSetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle images, ZelHandle info,
                                            ZelHandle* results);
/* Tells whether ZelSetupProcessParameter has something to do. */
ZEL_API ZelError ZelIsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag);

/* ---- Retouching and cropping ------------------------------------------------------------------------------------- */

/* Retouching happens in an editing mode. The host develops the whole photo at its full size, starts the mode, and hands
   that picture to each edit: 16 bits in planes, as ZelProcessImageEx gives by default (else 7). Edits are recorded in
   its pixels, counted from the corner of its valid rectangle. Nobody checks its size: what is stamped in a cropped or
   smaller view lies elsewhere in the photo. ZelEndCopyStampProcess or ZelCommitCopyStamp puts them into the settings,
   ZelCommitRecipe into the file. From then on every develop of the full view shows them, in every part, size and
   geometry: dust deletion first, then local adjustments, then stamps and dust repairs. So a stamped place has the local
   adjustments of the place from which it was copied, also where the brush has shown its own. Thumbnails and embedded
   previews show none: what was covered, such as a number plate, can be seen there.

   The mode keeps the geometry that the photo had at its start, and follows kZelPropertyQuarterTurn (turn the picture
   too). After any other change of geometry, develop and start again. Outside a mode the functions answer 12.
   It keeps its edits too: end it before a revert or a recipe changes them, or its next commit brings them back.
   Places are kept in the picture as it was shown. Made with distortion correction on, they are missed in a shot through
   another lens or at another focal length: to copy stamps on dust, switch that off while stamping.

   What is recorded develops. An edit answers 3 and is not recorded once all of them together would take minutes of a
   processor's time: as much as ten minutes of painting with a brush that covers a quarter of the picture. A develop
   answers 3 only for edits from elsewhere that would take longer still, and 13 when a stamp copies from a place that
   the picture of an earlier level does not show. examples/retouch shows the calls in their order. */

/* Starts the mode for stamps and dust. In an open mode: commits, and goes on in the geometry that the photo has now. */
ZEL_API ZelError ZelStartCopyStampProcess(ZelHandle imageServer);
/* Ends the mode and commits; what was undone is forgotten. */
ZEL_API ZelError ZelEndCopyStampProcess(ZelHandle imageServer);
/* Sets the brush; a new mode has none. Shape 0 is soft and has all but faded at the radius `size`; shape 1 is hard with
   that radius. Stamps answer 12 for other shapes. Paint a little wider than a red pupil, or a red rim can show in small
   pictures. */
ZEL_API ZelError ZelSetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size);
/* Begins a stroke: copies what lies at the source over the destination. 13 when nothing of it lies in the picture, or
   the brush would cover the picture more than twice; the stroke can go on all the same. 12 in the mode for local
   adjustments. */
ZEL_API ZelError ZelApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination);
/* Goes on with the stroke, in a line from its last destination to this one; the source keeps its offset along it. 12
   without a stroke, for another shape than it began with, and for a stroke from another geometry or from before a turn.
 */
ZEL_API ZelError ZelApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source,
                                       tagZelPoint destination);
/* Removes a speck of dust near a point: a dark one in mode 0, a bright one in mode 1. The size of the brush is the
   radius that is searched, and has to lie well above the speck's: below three times that a shade of a large one can
   stay. 7: nothing was found, as always in strong colours, such as those of a sunset: stamp there. At the edge of a
   local adjustment the speck can be missed, and something beside it repaired: remove dust before, or from a picture
   that was developed with the groups switched off (kZelPropertyPartAdjustmentState). */
ZEL_API ZelError ZelApplyDustReduction(ZelHandle imageServer, ZelHandle image, uint32_t mode, tagZelPoint point);
/* Removes the dust that the camera has listed, once and before any stamp (else 12). The list belongs to the picture
   before it is turned: that of kZelProcessSequenceType_CopyStamp at level 1. Faces in kZelPropertyFaceInfo are spared.
   7: the file has no list; 13: nothing was found, or another program has changed the shape of the picture. Later
   develops show it only after ZelSetPropertyState(imageServer, kZelPropertyDustDeleteActive, 1): that switch is off as
   shot, and is saved. */
ZEL_API ZelError ZelApplyDustDeleteData(ZelHandle imageServer, ZelHandle image);
/* Tells what can be done next; each output may be null. */
ZEL_API ZelError ZelGetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                           uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll);
/* Takes all strokes back. With a null image, in the mode for stamps, it forgets them and the dust deletion, and
 * commits. */
ZEL_API ZelError ZelRevertCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Takes the last stroke or repair back, and gives the picture its earlier pixels. Files do not hold those, and they
   have the light and colours of their time: for edits of an earlier mode, or from before another setting was changed,
   start first, develop kZelProcessSequenceType_CopyStamp at level 1, and hand that picture to
   ZelProcessImageWithImageEx at level 2, whole and at full size. Without this, undo and revert answer 0 and count for
   later develops, but the host's picture stays as it is, or gets patches of the old colours. */
ZEL_API ZelError ZelUndoCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Repeats the edit that was taken back. */
ZEL_API ZelError ZelRedoCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Repeats all edits that were taken back. */
ZEL_API ZelError ZelApplyAllCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Not provided: answers 1. */
ZEL_API ZelError ZelCopyCopyStampHistoryData(ZelHandle imageServer, void* history);
/* Not provided: answers 1. */
ZEL_API ZelError ZelSetCopyStampHistoryData(ZelHandle imageServer, ZelHandle history);
/* Keeps what was done so far in the settings of the photo. */
ZEL_API ZelError ZelCommitCopyStamp(ZelHandle imageServer);
/* Tells whether retouching is under way. */
ZEL_API ZelError ZelIsCopyStampMode(ZelHandle imageServer, uint32_t* flag);
/* Drops what was not committed, and keeps the brush and the kind of the open mode. 96 in mode 2, and unless
   ZelStartCopyStampProcessEx was last called with 0 or 1. */
ZEL_API ZelError ZelResetCopyStampProcess(ZelHandle imageServer);
/* Starts a mode: 0 stamps and dust, 1 local adjustments, 2 stamps from a second image. An open mode keeps its kind. */
ZEL_API ZelError ZelStartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode);
/* Sets the brush of the open mode. In modes 1 and 2 the shape does not count: `size` is the radius (32 at first), and
   `strength` the soft edge around it in percent of it (100 at first). */
ZEL_API ZelError ZelSetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength);
/* Begins a stroke of the selected group of local adjustments, commits it, and renders all strokes of all groups onto
   *image. Item 0 of `images` is the picture without adjustments. When *image is null it receives a copy of that; else
   it is a fresh cut-out of it whose corner lies at offset.x, offset.y. Never pass the last result: it would be adjusted
   twice. A changed setting or an undo (whose image may be null) shows with the next stroke or develop.

   Groups 1 to 5 have brightness (50 in a new group), contrast, hue and saturation: in this mode the photo's
   kZelPropertyPartAdjustment... settings are those of the selected group. Group 6 reduces moire. Develops do that by
   themselves; under the brush it shows item 1 of `images`, the picture with its moire reduced. Once group 6 has strokes
   that item has to be there (12), and both items need the size of *image (96). 3 also for a brush that would cover the
   photo more than twice. */
ZEL_API ZelError ZelApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                   tagZelPoint point);
/* The same for a line from the last point of the stroke. */
ZEL_API ZelError ZelApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                       tagZelPoint point);
/* As ZelApplyCopyStamp, in mode 2, copying from a second image of the same size (else 96). It changes the host's
   picture only; nothing is stored. Without a second image it is ZelApplyCopyStamp. */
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
/* Moves a trimming rectangle into the straightened photo. This and the next leave corners outside where a rectangle is
   too large, the next one also beside a slanting edge; writing kZelPropertyTrimRect does not. */
ZEL_API ZelError ZelCropRotateAdjustXY(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
/* Shrinks a trimming rectangle into the straightened photo. One that is larger than the photo loses its shape;
   writing kZelPropertyTrimRect keeps it. */
ZEL_API ZelError ZelCropRotateAdjustWH(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
/* Leaves the circle as it is. */
ZEL_API ZelError ZelCropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask reserved, void* mask);

/* ---- Colour profiles --------------------------------------------------------------------------------------------- */

/* Makes a memory stream with the ICC profile of a picture's colour space. The codes of an HDR picture mean other
   colours: make it an ordinary one first, with ZelConvertImageHDRProcessMode. */
ZEL_API ZelError ZelCopyICCProfileDataFromImage(ZelHandle image, ZelHandle* stream);
/* Paints clipped shadows (the first warning) and highlights. A threshold is a luminance from 0 to 255 in every picture,
   also where `bits`, which has to be 8 or 16, is 16: everything up to the first, and from the second on, is painted. */
ZEL_API ZelError ZelApplyWarningColorToImage(ZelHandle image, uint32_t enable1, uint32_t bits1, uint32_t threshold1,
                                             const ZelWarningColor* color1, uint32_t enable2, uint32_t bits2,
                                             uint32_t threshold2, const ZelWarningColor* color2);
/* Shows a picture as a printer with this profile would print it. Here and below, intent 1 is perceptual and any other
   relative colorimetric. */
ZEL_API ZelError ZelApplySimulationProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Brings a picture into the colours of an output device. This and the monitor take RGB profiles only (else 44), and
   sRGB for a file that is missing or empty; 14 for one that cannot be read. The simulation takes grey and CMYK too. The
   picture goes on telling its old colour space: the profile to embed in a file is the one that was applied. HDR
   pictures stay as they are. */
ZEL_API ZelError ZelApplyDeviceProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Tells the colour space (ZelColorSpace) of a picture. Make an HDR picture an ordinary one first. */
ZEL_API ZelError ZelGetImageColorSpace(ZelHandle image, uint32_t* colorSpace);
/* Copies the path of the ICC profile of a colour space; length counts characters, and 100 tells that it was cut. */
ZEL_API ZelError ZelCopyColorSpaceProfilePath(ZelColorSpace colorSpace, uint32_t length, ZelWChar* buffer);
/* Brings a picture into another colour space. The two BT2020 codes need 16 bits and keep the recorded space:
   kZelColorSpace_BT2020 takes the pixels from those primaries to the ones of sRGB. The others answer 7 for an HDR
   picture: make it an ordinary one first. */
ZEL_API ZelError ZelConvertImageColorSpace(ZelHandle image, ZelColorSpace colorSpace);
/* Brings a picture into the colours of a monitor. A profile that is written over the last one counts at once. */
ZEL_API ZelError ZelApplyMonitorProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* With mode 0, turns an HDR picture into an ordinary one; an ordinary one stays as it is. Each place is weighed against
   what lies around it, so a part that is turned by itself can be up to 10 of 255 off the whole. */
ZEL_API ZelError ZelConvertImageHDRProcessMode(ZelHandle image, uint32_t mode);

/* ---- Writing picture files --------------------------------------------------------------------------------------- */

/* Release a photo before a picture is written over its file: an open one would add its settings to the new picture. */

/* Writes a picture as JPEG or TIFF, without the thumbnail (which may be null) and without a colour profile. TIFF files
   always tell 180 pixels per inch and JPEG files nothing, also where a scan told its resolution. The codes are written
   as they are, and other programs take them for sRGB: make an HDR picture an ordinary one first, then convert it with
   ZelConvertImageColorSpace. Only TIFF files tell Adobe RGB, by tags that few programs read. JPEG quality is 1 to 10,
   more counts as 10, and 0 answers 2, as does a file that cannot be written. kZelEncodeFormat_HEIF answers 7. */
ZEL_API ZelError ZelEncodeImage(ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format, uint32_t quality,
                                const ZelWChar* path);
/* As ZelEncodeImage, and also as HEIF, which leaves out an odd last column and has one quality, whatever `quality`.
   HEIF output is for HDR pictures: an ordinary one is not converted, and shows wrong tones and colours. 7 for the light
   that ZelSetHDRQuality 2 can give: develop with 0. A HEIF file gets the rating and the model of the photo `source`;
   without one the engine cannot open it, as it does not tell a camera. When exifFlag is 1 it gets `exif`, a TIFF
   structure; other programs see that only when it is little-endian. JPEG and TIFF files get none of this. */
ZEL_API ZelError ZelEncodeImageEx(ZelHandle source, ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format,
                                  uint32_t quality, uint32_t exifFlag, uint32_t exifSize, const void* exif,
                                  const ZelWChar* path);

/* ---- HDR, double exposures and merging --------------------------------------------------------------------------- */

/* Copies a rectangle of a picture into another one; 3 for 8 bits into 16. Colours are not converted: bring a logo into
   the colour space of the picture first. */
ZEL_API ZelError ZelMergeImage(ZelHandle source, tagZelRect rect, ZelHandle destination, tagZelPoint point);
/* Tells whether two photos can be combined into a RAW double exposure: RAW photos, but no movies or .qip files, of one
 * camera model, size and ISO speed. */
ZEL_API ZelError ZelCanRAWExpComposite(ZelHandle imageServer, ZelHandle other, uint32_t* flag);
/* Lays `other` over a picture, with its top left corner at `offset`, and makes a picture of 16 bits of the rectangle,
 * which must lie inside `image`. Where `other` does not reach the rectangle at all, that part is copied as it is, and
 * keeps its 8 bits.
 *   mode    0 the sum, 1 the mean, 2 `weight` percent of `other` and the rest of `image`, 3 the brighter and 4 the
 *           darker of each channel. The weight must be 0 to 100 in every mode.
 *   flag    0 takes any pictures. 1 is for a RAW double exposure, in which light adds up as in a camera. Ask
 *           ZelCanRAWExpComposite first: codes of other photos are taken too, and mean no light. Then
 *           develop both photos with ZelProcessImageEx (kZelProcessSequenceType_ExpComposite, kZelProcessLV_1st),
 *           combine them, and finish with ZelProcessImageWithImageEx (first photo, same type, kZelProcessLV_2nd).
 *           That finishes all of the combined picture at its size, whatever rectangle and size it is given. Each photo
 *           brings its own white balance, exposure, shadows and highlights; what they raise above white is cut before
 *           the light adds up. It brings its stamps, but no dust repairs, and its local adjustments under the curves
 *           and the look of the first photo: where those are strong, what was painted looks otherwise than in the
 *           photo by itself.
 * Codes are combined as they are: bring both pictures into one colour space first, and HDR pictures not with others.
 * Fractions are cut: a mean of 100 pictures that is made one by one ends 25 of 65535 too dark.
 * The callback (may be null) is called from any thread, one at a time; only 1 stored in stop ends the call, with 5. */
ZEL_API ZelError ZelExpComposite(ZelHandle image, ZelHandle other, tagZelRect rect, tagZelPoint offset, uint32_t flag,
                                 uint32_t mode, double weight, ZelProgressCallback callback, void* context,
                                 ZelHandle* composite);
/* Makes an HDR server, which merges up to three shots of a bracket; one thread at a time may use it. After the merge
 * its kZelPropertyTrimmedSize is the size of the merged picture. examples/hdr shows the whole way. */
ZEL_API ZelError ZelCreateHDRServer(ZelHandle* hdrServer);
/* Adds a photo, in any order; 96 for a fourth. sameSize (may be null) becomes 1 when there are two or three, all
 * trimmed to one size. */
ZEL_API ZelError ZelSetHDRImageServer(ZelHandle hdrServer, ZelHandle imageServer, uint32_t* sameSize);
/* Merges the photos, once, as they are developed and trimmed; their exposure time, ISO speed and F-number (a
 * lens without contacts tells none) tell how bright each is. Shots that all tell the same exposure, or none, as exports
 * do, give only their mean, much paler than they are. A photo with another colour space than the first is set to that;
 * nothing else of them changes. RAW files go in without automatic brightness and exposure compensation, HDR pictures as
 * ordinary ones.
 * With `align`, shots that have moved are brought onto the darkest, whose trimming counts for all of one size; aligned
 * (may be null) becomes 1 when one was, and the picture then loses a 45th on every side. Straighten all shots alike:
 * one that is turned by itself may not be found. Otherwise shots of different sizes share their centre.
 * Stages of the callback (may be null): 0 the start, 1 to 3 the shots, 4 aligning, 5 merged. Within a shot the percent
 * may step back. A stop answers 5, and the call can be repeated. */
ZEL_API ZelError ZelCreateHDRImage(ZelHandle hdrServer, uint32_t align, ZelHDRProgressCallback callback, void* context,
                                   uint32_t* aligned);
/* Makes an ordinary picture of 16 bits from a rectangle of the merged one, at any size. Its tones follow the light of
 * its shots: pictures that are merged one by one for a panorama differ where they overlap, by up to 50 of 255.
 *   preview 0 full quality; 1 for sliders: at half the size where a side is above 2500, which shows less of the detail,
 *           and from what the last preview left; 2 the same, but compression and detail are made anew. The rectangle
 *           counts in the full size always.
 * It reports to the server's progress callback, and answers 2 when it is stopped or fails, 12 before the merge, and 3
 * for a rectangle that reaches outside. */
ZEL_API ZelError ZelHDRApplyToneMapping(ZelHandle hdrServer, const ZelHDRToneParameter* parameter, uint32_t preview,
                                        tagZelRect rect, tagZelSize size, ZelHandle* image);
/* Fills the values of a preset: 0 only the global curve, 1 to 4 with detail and rising compression. Else 96. */
ZEL_API ZelError ZelHDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter);

/* ---- Focus stacking ---------------------------------------------------------------------------------------------- */

/* Shots of one view, each with its focus elsewhere, become one picture that is sharp throughout, as bright as the first
   shot. The host hands in one developed shot after the other, up to 999, so memory does not grow with their number:

     ZelFSinitHandler(handler, NULL, 0, 0);
     stack = best = NULL;
     for each shot, the first one too:
       ZelFSImageRegistration(stack ? stack : shot, shot, handler, &adjusted, &aligned, NULL, NULL);
       ZelFSCreateCompositMask(handler, aligned, &mask, best, &newBest, NULL, NULL);
       ZelFSImageCombine(handler, mask, stack, aligned, &newStack, NULL, NULL);
       release all but newBest and newStack, which become best and stack;
     ZelFSCropActiveArea(handler, stack, &picture);
     ZelFSterminateHandler(handler);

   examples/stack does just that. Pictures count by their valid rectangle, have to be of one size (else 81), and come
   back planar with 16 bits. Develop the shots in one colour space and not straightened, or cut off the empty corners:
   these would be aligned, and not the view. Callbacks may be null; after a stop (5) or a failure all outputs are
   null. */

/* Tells whether two photos were shot alike: 0 yes, 81 no. 7 unless both have 1600 to 6666 pixels on the shorter side
   and less than 10000 on the longer, and a maker note that names the camera; 7 also for HEIF files, tilt-shift lenses,
   and RAW files in HDR mode or of all but nine newer cameras. The other functions do not ask this: they take any
   pictures. */
ZEL_API ZelError ZelCanFocusStacking(ZelHandle imageServer, ZelHandle other, ZelProgressCallback callback,
                                     void* context);
/* Brings the next shot onto the reference, which is the first shot or the stack so far. `adjusted` is the shot with the
   reference's brightness, `aligned` is also shifted, turned and scaled. 7 for a shot that shows something else. Until
   ZelFSImageCombine has taken the first shot, both are `reference`, whatever `image` shows: to align two photos and no
   more, go through the whole loop for the first one. */
ZEL_API ZelError ZelFSImageRegistration(ZelHandle reference, ZelHandle image, ZelFSHandler* handler,
                                        ZelHandle* adjusted, ZelHandle* aligned, ZelProgressCallback callback,
                                        void* context);
/* Finds where an aligned shot is the sharpest so far: `mask` is its weight, 0 to 65535. `best` is the greatest
   sharpness before this shot, null for the first one, and `newBest` that with it. */
ZEL_API ZelError ZelFSCreateCompositMask(ZelFSHandler* handler, ZelHandle image, ZelHandle* mask, ZelHandle best,
                                         ZelHandle* newBest, ZelProgressCallback callback, void* context);
/* Blends the aligned shot into the stack so far, null for the first shot, and goes on to the next one. 7 when less than
   800 pixels each way are left that all shots cover. */
ZEL_API ZelError ZelFSImageCombine(ZelFSHandler* handler, ZelHandle mask, ZelHandle stack, ZelHandle aligned,
                                   ZelHandle* combined, ZelProgressCallback callback, void* context);
/* Starts a series, also in a handler that was used before. The array of its photos may be null; the last two arguments
   are not used. */
ZEL_API ZelError ZelFSinitHandler(ZelFSHandler* handler, ZelHandle imageServers, uint64_t value, uint64_t reserved);
/* Ends a series. */
ZEL_API ZelError ZelFSterminateHandler(ZelFSHandler* handler);
/* Keeps the alignment of a series in a cache object, which ZelSerialize can write for another day. */
ZEL_API ZelError ZelFSSetCacheObjectParam(ZelHandle cache, const ZelFSHandler* handler);
/* Takes the alignment of a series back from a cache object, after ZelDeserialize and ZelFSinitHandler. */
ZEL_API ZelError ZelFSSetHandlerParam(ZelFSHandler* handler, ZelHandle cache);
/* Makes a cache object. */
ZEL_API ZelError ZelFSAllocCacheObject(ZelHandle* cache);
/* For retouching: gives shot `index` (from 0) exactly as it was aligned and brightened, cut like the cropped stack. In
   `adjusted` the stack fills what the shot lacks: that is the second image for ZelApplyCopyStampWith2Image. */
ZEL_API ZelError ZelFSRetouchRegistration(ZelHandle stack, ZelHandle image, ZelFSHandler* handler, ZelHandle* adjusted,
                                          ZelHandle* aligned, uint32_t index, ZelProgressCallback callback,
                                          void* context);
/* Takes out of a photo's settings what differs from shot to shot or depends on where things lie: retouching,
   straightening, automatic brightness, shadows and highlights, moire reduction, changes of single hues, the RAW size.
 */
ZEL_API ZelError ZelFSAdjustRecipe(ZelHandle imageServer);
/* Cuts a picture to the area that all shots cover. */
ZEL_API ZelError ZelFSCropActiveArea(const ZelFSHandler* handler, ZelHandle image, ZelHandle* cropped);

/* ---- RAW movies, lens data, package files, cloud mode ------------------------------------------------------------ */

/*
 * Makes the ZelRawMovieParam from which a player develops a frame of a RAW movie itself; 7 for other files. The blocks
 * are what the frame tells about itself, each a TIFF structure: type 0 the main tags, 1 Exif, 2 and 3 the maker note;
 * type 4 holds metadata records. Without blocks the last frame counts. Pictures stay those of the selected frame.
 */
ZEL_API ZelError ZelCreateRawMovieParam(ZelHandle imageServer, ZelRawMovieFrame frame, uint32_t blockCount,
                                        const uint32_t* blockTypes, const uint32_t* blockSizes, void* const* blocks,
                                        void** record, uint32_t* size);
/* Frees such a record. */
ZEL_API ZelError ZelReleaseRawMovieParam(void* record, uint32_t size);
/* Appends lens restoration data to a package file and stores its settings; 8 for any other file. */
ZEL_API ZelError ZelOutputQIPFromCVXData(uint64_t reserved, ZelHandle restorationStream, ZelHandle packageStream);
/* Prepares a package file, an OR3 file named ".qip" (else 8): stores camera and lens data and its settings in it. */
ZEL_API ZelError ZelSetupQIPFile(const ZelWChar* path);
/* Hands a block of lens data to the library, which then prefers it. It corrects the RAW files without correction
   points of their own that are opened afterwards, and others after ZelRefreshEachResourceData. */
ZEL_API ZelError ZelSetQMLensData(const void* data, uint32_t size);
/* Hands lens restoration data to the library; they count for every photo, before those of the folder. They are a text:

     ZELBLUR 1
     50 2.0  6 6 6.5 7 7.5 8.5 9.5 11 12 13
     50 5.6  5 5 5   5 5.5 5.5 6   6.5 7 7.5

   Each line is one setting of the lens: focal length in mm, f-number, and ten sigmas of a Gaussian blur in micrometres,
   at equal steps from the optical centre to 21.635 mm. The line nearest to the shot counts; sigmas of more than 6.4
   pixels count as that. With other bytes a develop that restores answers 39. Saved settings keep the ten sigmas, so the
   photo is restored without the data too. */
ZEL_API ZelError ZelSetCVXLensData(const void* data, uint32_t size);
/* Mode 0x10001 develops RAW files for a service that goes on with them: with automatic white balance, without
   vignetting correction, and with the margins of the sensor. The picture is neither turned nor straightened, and can
   be larger than asked for. At full size it is the mosaic of the newest cameras, and the answer 224 for others. */
ZEL_API ZelError ZelSetCloudImageMode(ZelHandle info, uint32_t mode);

/* ---- Arrays: they work without ZelInitializeSDK ------------------------------------------------------------------ */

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
/* Copy a text; capacity counts characters, and 100 tells that it was cut. */
ZEL_API ZelError ZelCopyPathArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer);
ZEL_API ZelError ZelCopyStringArrayItem(ZelHandle array, uint32_t index, uint32_t capacity, ZelWChar* buffer);
ZEL_API ZelError ZelGetAFFrameArrayItem(ZelHandle array, uint32_t index, tagZelAFFrame* frame);
ZEL_API ZelError ZelGetPointArrayItem(ZelHandle array, uint32_t index, tagZelPoint* point);
ZEL_API ZelError ZelGetFaceInfoArrayItem(ZelHandle array, uint32_t index, ZelFaceInfo* face);
ZEL_API ZelError ZelGetFRectArrayItem(ZelHandle array, uint32_t index, tagZelFRect* rect);
ZEL_API ZelError ZelGetImageArrayItem(ZelHandle array, uint32_t index, ZelHandle* image);
ZEL_API ZelError ZelGetImageServerArrayItem(ZelHandle array, uint32_t index, ZelHandle* imageServer);

/* ---- Not provided: these answer 1 -------------------------------------------------------------------------------- */

ZEL_API ZelError ZelCalculateAutoWhiteBalance(void);
ZEL_API ZelError ZelCalculateAutoRawGamma(void);
ZEL_API ZelError ZelCalculateLightingAssist(void);

/* ---- Property ids ------------------------------------------------------------------------------------------------ */

/* Flags that are added to an id to ask for another layer of the same setting. */
#define kZelPropertyIDAtCaptureFlag 0x80000000u /* the value as captured by the camera */
#define kZelPropertyIDSystemFlag 0x40000000u    /* a system-wide value */
#define kZelPropertyIDForwardFlag 0x20000000u   /* the auxiliary container of a develop run */

#ifdef __cplusplus
enum : uint32_t {
#else
enum {
#endif
  /* ==== The settings that a host changes ========================================================================== */

  /* Each tells its type, its range, the value that leaves the picture alone, and the files that have it: "all",
     "RAW", or "lens", which are the RAW files with kZelPropertyHasLensData. None is for a photo without
     kZelPropertyDevelopSupported. A photo starts with what its camera recorded, else with the neutral value, and then
     with what ZelCommitRecipe has stored. Ranges are those that a slider should offer: the library stores values
     outside them too. A "switched" setting counts only while ZelSetPropertyState has made its state 1; writing its
     value does not do that.

     Read a setting before you offer it: 7 tells that the photo lacks it, or lacks it in its present mode. Writing such
     a one may answer 0 and count for nothing. So may a value that the photo cannot have: read it back to know. */

  /* -- Geometry -- */
  /* uint32_t: 0, 90, 180 or 270 degrees clockwise; neutral 0; all. */
  kZelPropertyOrientation = 0x10002,
  /* uint32_t, only written: 0 turns the photo a quarter further to the left, 1 to the right; all. */
  kZelPropertyQuarterTurn = 0x10015,
  /* double, -45 to 45 degrees clockwise, beside the orientation; neutral 0; all. The photo grows by empty corners,
     and the trimming shrinks to leave them out. */
  kZelPropertyFineRotation = 0x10003,
  /* tagZelRect within kZelPropertyTrimmedSize; neutral all of it, and of a straightened photo what
     ZelRevertRecipeItemToCaptured gives; all. The host passes it to ZelProcessImageEx. It follows later turns
     and angles and is made to fit each: while a user drags the angle, only read it. Back at the angle at which it was
     written it is as it was. One that outgrows the photo on two opposite sides shrinks in its own shape; one beyond all
     four means all of it. Each side has 8 pixels at least, also when four zeros are written: to take it back, use
     ZelRevertRecipeItemToCaptured. Copied to another photo, it covers the same part of the recorded width and height,
     whatever the shape of that photo and however it was held or turned. Recipes hold it, but only photos tell and take
     it: for a request with a kept recipe, give that to a copy of the photo (ZelCopyObject) and read it there. */
  kZelPropertyTrimRect = 0x30100,
  /* uint32_t: the shape of the trimming that a straightened photo has by itself; a host keeps that of its crop frame.
     0 free (neutral), 1 kZelPropertyAspectRatio, 2 to 16: 1:1, 3:2, 2:3, 4:3, 3:4, 5:4, 4:5, 16:9, 9:16, 5:6, 6:5, 6:7,
     7:6, 5:7, 7:5; all. It turns with the photo: 3:2 becomes 2:3. This and the next are no reason to save until the
     photo is trimmed or straightened. */
  kZelPropertyAspectSetting = 0x30101,
  /* Two doubles above 0: width and height of the shape of setting 1; all. In other settings a read tells their shape,
     in 0 that of the trimming. */
  kZelPropertyAspectRatio = 0x30102,
  /* uint32_t: 1 full size (neutral), 2 scaled by 0.8125, 3 by 0.5; OR3 files that offer RAW sizes, not in HDR mode
     or with kZelPropertyShotSetting. */
  kZelPropertyRawSizeCode = 0x10400,
  /* Four uint32_t: frame count, 0, last frame, selected frame. Read it, change the last, write it back (96 for a frame
     that the file does not have); RAW files with kZelPropertyIsMultiFrameRaw. */
  kZelPropertyFrameSelection = 0x20C40,

  /* -- Light -- */
  /* double, -2 to 2 stops; neutral 0; RAW. Below 0 light greys of newer cameras get up to 18 of 255 darker than in a
     shot of that exposure: bring a series to its brightest shot. With them what filled the sensor, as the sun does,
     turns light grey; kZelPropertyHighlight above 0 makes it nearly white again. Of a strong colour that was brighter
     than white, as in petals or lamps, not all comes back: reds and magentas get paler by up to 45 of 255, and yellows
     whose green filled the sensor turn orange. */
  kZelPropertyExposureCompensation = 0x20001,
  /* double, -5 to 5; neutral 0; RAW. Above 0 lifts the shadows by up to 0.3 stops a step and keeps their detail,
     below 0 deepens them. */
  kZelPropertyShadow = 0x2030B,
  /* double, -5 to 5; neutral 0; RAW. Below 0 holds the highlights back and leaves what filled the sensor white,
     above 0 raises them. */
  kZelPropertyHighlight = 0x2030C,
  /* uint32_t, switched: 0 weak, 1 normal, 2 strong, 0xFFFFFFFF none; neutral off. JPEG and TIFF files, which need
     ZelSetupProcessParameter too, and RAW files but those of the oldest and some compact cameras; not with
     kZelPropertyLinearTone. In HDR mode it can be read, but does nothing. RAW files of newer cameras are lifted by as
     much as they are dark, but their thumbnails (kZelImageSrc_Thumbnail) all by one curve. */
  kZelPropertyAutoBrightness = 0x20500,
  /* No value: the item of ZelSetupProcessParameter that sets the levels of a photo from its light; RAW. In a choice of
     settings (ZelGetPartialRecipe, ZelRemoveProperty) it stands for these levels. */
  kZelPropertyRawAutoBrightness = 0x20350,
  /* int16_t, 0 to 4: lifts the dark tones by one of the built-in curves; neutral 0; RAW files of the newest cameras,
     not in HDR mode. */
  kZelPropertyToneCurveRow = 0x20C41,
  /* uint32_t: 1 develops with a straight tone curve, much darker, and without shadow, highlight and the contrast of
     the look; neutral 0; RAW, not in HDR mode. In kZelLookset_Standard and sRGB twice the light is then twice the code;
     other looks and colour spaces change that picture like any other. */
  kZelPropertyLinearTone = 0x20200,
  /* ZelToneCurveSet; neutral straight lines from (0, 0) to (255, 255); all. */
  kZelPropertyToneCurveSet = 0x20400,
  /* double, -100 to 100; neutral 0; all. These two move the master curve of the set, and follow it; back where they
     were they leave it as it was. The ends are harsh: a contrast of 100 leaves each channel only black or white. Where
     the curve falls, as for a scanned negative, brightness only cuts its ends: move a point in the middle. On the PQ
     codes of HDR pictures brightness does about twice as much, and more contrast darkens all below paper white.
     Brightness adds the same to dark and bright tones. To match a darker JPEG shot to another of the scene, let its
     master curve end at (255 * c / w, 255) instead, where c and w are the codes of a white thing in the two. */
  kZelPropertyToneCurveBrightness = 0x20410,
  kZelPropertyToneCurveContrast = 0x20411,
  /* uint32_t: 1 develops an HDR picture, PQ codes in the colours of BT.2020 up to 1000 cd/m2; neutral 0; RAW files
     with kZelPropertyOffersHDRMode. Always 1 for HEIF files. A change takes RAW size, linear tone, tone curves, all of
     the group "Colour" and retouching back to how the photo was shot. ZelPasteRecipe answers 81 unless the recipe has
     the mode of the photo; one that tells none has 0. */
  kZelPropertyHDRMode = 0x10250,

  /* -- White balance -- */
  /* These count by the colour data that the camera stored in the file; without those only a click balances, and for
     infrared shots nothing does. */

  /* uint32_t, a ZelWhiteBalance; neutral kZelWhiteBalance_AsShot; RAW. */
  kZelPropertyWhiteBalanceMode = 0x20101,
  /* double, 2500 to 10000 kelvin: the light, so higher is warmer; at first that of the shot, or 5200; RAW. It counts
     only while the mode is kZelWhiteBalance_Temperature, and writing it does not choose that. That mode gives a clicked
     balance up, and where the file tells no temperature the first touch of its slider can turn a shot under lamps
     orange. The shift below starts from the colours that the photo has. */
  kZelPropertyColorTemperature = 0x20102,
  /* double, -9 (bluer) to 9 (warmer) steps, in every mode; neutral 0; RAW. */
  kZelPropertyTemperatureShift = 0x20106,
  /* double, -9 (magenta) to 9 (green) steps, in every mode; neutral 0; RAW. */
  kZelPropertyTintShift = 0x20105,
  /* Two doubles: those two at once, temperature first. Recipes hold them singly, and so they are set back. */
  kZelPropertyWhiteBalanceShift = 0x20108,

  /* -- The look -- */
  /* Each look has its own values of the settings in this group, of shadow, highlight and linear tone, and of the
     amounts of sharpening: choose the look first. A change goes to all looks unless ZelSetSettingsPerLookset keeps
     them apart. ZelRevertRecipeItemToCaptured takes the four amounts of sharpening back together; for any other of
     these values it takes all of them back, and in an HDR mode that is not the shot's also the choice of the look. */

  /* uint32_t, a ZelLookset; neutral kZelLookset_Standard, at first kZelLookset_AsShot; RAW. */
  kZelPropertyLooksetID = 0x20301,
  /* double, -4 to 4; neutral 0; RAW. */
  kZelPropertyLooksetContrast = 0x20303,
  /* Colour tone: double, -4 to 4, each step turns red and orange 2 degrees towards yellow; neutral 0; RAW, not in
     black and white. */
  kZelPropertyLooksetColor1 = 0x20304,
  /* Saturation: double, -4 to 4, 8 percent for each step; neutral 0; RAW, not in black and white. */
  kZelPropertyLooksetColor2 = 0x20305,
  /* uint32_t: 0 none (neutral), 1 yellow, 2 orange, 3 red, 4 green; RAW, in kZelLookset_Monochrome. */
  kZelPropertyMonochromeFilter = 0x20307,
  /* uint32_t: 0 none (neutral), 1 sepia, 2 blue, 3 purple, 4 green; RAW, in kZelLookset_Monochrome. */
  kZelPropertyMonochromeToning = 0x20306,

  /* -- Colour -- */
  /* uint32_t, a ZelColorSpace from 1 to 5: that of the developed picture; neutral that of the file, which writing 0
     chooses; all, not in HDR mode. 3 to 5 are converted from Adobe RGB, and stronger colours are lost. Tone curves and
     the settings below work on the codes of this space: a photo that has them looks otherwise in another one, by 40 of
     255 in strong reds and yellows and by 70 in strong greens. Set it before the user judges a preview, or convert the
     finished picture with ZelConvertImageColorSpace, which keeps its look. */
  kZelPropertyColorSpace = 0x10200,
  /* double, 0 (grey) to 200 percent; neutral 100; all. It comes behind the tone curves and before the changes of single
     hues: at 0 those change nothing, and curves of single channels do not tint, so that a host makes sepia of a JPEG
     photo in the pixels of the grey picture. For a black and white in which the luminance of single hues counts, as
     with a filter, leave this at 100 and take the saturation of all eight to -10: up to 3 of 255 of colour stay. */
  kZelPropertySaturation = 0x20901,
  /* double, -30 to 30 degrees, above 0 from red towards yellow; neutral 0; all. */
  kZelPropertyHueRotation = 0x20900,
  /* ZelHueAxisChange, hue -30 to 30, the others -10 to 10; neutral zeros; all. The hues of each in degrees: */
  kZelPropertyColorAdjustRed = 0x20910,     /* 345 to 15 */
  kZelPropertyColorAdjustOrange = 0x20911,  /* 15 to 45 */
  kZelPropertyColorAdjustYellow = 0x20912,  /* 45 to 75 */
  kZelPropertyColorAdjustGreen = 0x20913,   /* 75 to 165 */
  kZelPropertyColorAdjustAqua = 0x20914,    /* 165 to 210 */
  kZelPropertyColorAdjustBlue = 0x20915,    /* 210 to 255 */
  kZelPropertyColorAdjustPurple = 0x20916,  /* 255 to 300 */
  kZelPropertyColorAdjustMagenta = 0x20917, /* 300 to 345 */

  /* -- Detail -- */
  /* uint32_t, switched, on at first: 0 sharpens the finished picture, for all files; 1 sharpens RAW data by
     strength, fineness and threshold, as RAW files do at first. Other files keep 0. Neutral off. */
  kZelPropertySharpnessMode = 0x20310,
  /* double, 0 to 10; neutral 0; all, in sharpness mode 0. Below full size the fast previews of RAW files show less of
     it than a normal develop. */
  kZelPropertyOutputSharpness = 0x20311,
  /* double, 0 to 10; neutral 0; RAW, in sharpness mode 1. At half size and less the finished picture is sharpened by
     it, as by kZelPropertyOutputSharpness. */
  kZelPropertySharpnessStrength = 0x20308,
  /* double, 1 to 5: the higher, the wider the edges that are sharpened; at first that of the look; RAW, in sharpness
     mode 1 above half size. */
  kZelPropertySharpnessFineness = 0x20309,
  /* double, 0 to 10: weaker detail, such as noise, is not sharpened; neutral 0; RAW, in sharpness mode 1 above half
     size. */
  kZelPropertySharpnessThreshold = 0x2030A,
  /* double, switched: either of them sharpens what the second photodiodes show to be in focus; neutral off; RAW
     files with kZelPropertyHasDualPhotodiodeImage, above half size, but not while they are retouched (types 5, 16). */
  kZelPropertyDualPhotodiodeSharpening = 0x20B10,      /* -6 to 6 pixels: moves that focus; 0 at first */
  kZelPropertyDualPhotodiodeSharpeningLevel = 0x20B12, /* 0 to 100: the strength; 5 at first */
  /* double, 0 to 20; neutral 0; all. One for grain, one for spots of colour. RAW data at full size are filtered by
     the noise of their ISO speed: 5 halves it. At half size and less a simpler filter starts above 3, 5 or 10, by
     the camera, and from 10 on a second one for colour, which fast previews lack. The fast develop quality has none,
     except for frames of a series and RAW data that the camera reduced. Other files have none where the developed
     picture has a side of less than 100 pixels. In them strong colours run up to 13 pixels of the result into places
     just as bright, the more the higher the level for colour. */
  kZelPropertyLuminanceNoiseReduction = 0x20600,
  kZelPropertyChrominanceNoiseReduction = 0x20601,
  /* uint32_t, 1 to 5, switched; neutral off, or 0; all, but not RAW files in HDR mode. 2 at first, which HEIF files
     keep. From 2 on true colours inside a fine bright pattern fade too, as of the ground under lace, and in patches:
     take the lowest value that helps, or the brush (ZelApplyPartStamp, group 6). */
  kZelPropertyColorMoireReduction = 0x20670,
  /* uint32_t: non-zero filters the blocks of coarse baseline JPEG files; neutral 0; JPEG. */
  kZelPropertyDecodeOption = 0x20650,

  /* -- The lens -- */
  /* double, 0 to 100 percent (an even field), switched; neutral off; lens. Like the next ones it answers 7
     when the file does not tell its pixel pitch. Recent compact cameras keep, also when it is off, the share that they
     recorded, and the amount counts from there. A sky that filled the sensor in the middle only is brighter in the
     corners once the exposure is lowered. */
  kZelPropertyVignettingCorrection = 0x20702,
  /* double, percent from kZelPropertyDistortionMinimum to Maximum, 100 for straight lines, switched; neutral off;
     lens. It can change the size of the photo, in a series by a few pixels from shot to shot where the focus moved: cut
     all to one size around their middles. */
  kZelPropertyDistortionCorrection = 0x20705,
  /* uint32_t, 0 to 4, 0 at first: which of the corrections counts that the lens data have for a very wide lens; lens,
     with kZelPropertyHasDistortionModes. */
  kZelPropertyDistortionMode = 0x20709,
  /* double, 0 to 1: the focal length that the correction uses, up to 2 mm either side of that of the shot and within
     the range of the lens; at first that of the shot; zoom lenses in distortion mode 1, unless the file brings
     correction points of its own. */
  kZelPropertyFocalLengthOverrideFraction = 0x2070A,
  /* double, 0 to 100 percent of the colour fringes, switched; neutral off; lens, above half size. For the older
     compact cameras no develop makes it: it and the next two answer 7 unless they are off, as shot or 0. */
  kZelPropertyChromaticAberrationCorrection = 0x20703,
  /* double, -10 to 10: by how many hundredths of a millimetre red, or blue, is moved further inwards at 21.635 mm
     from the centre; neutral 0; lens, while that correction is on. */
  kZelPropertyChromaticAberrationRed = 0x20707,
  kZelPropertyChromaticAberrationBlue = 0x20708,
  /* uint32_t: 1 removes purple seams beside very bright light; neutral 0; lens, in full quality and above half size.
     RAW data that the camera reduced lose them at every size. */
  kZelPropertyPurpleFringeCorrection = 0x20704,
  /* double, 0 to 100 percent of the blur of the lens, switched; neutral off; lens, with restoration data
     (ZelSetCVXLensData), at full RAW size and 1:1. It removes colour fringes too, and their three settings answer 7
     when read meanwhile. kZelPropertyRestorationDataMissing tells when there are no data. */
  kZelPropertyRestorationAmount = 0x20706,
  /* double, 0 (nearest) to 10 (farthest): where the lens data are read; at first that of the shot; lens, unless the
     file brings correction points of its own. */
  kZelPropertySubjectDistance = 0x20701,
  /* uint32_t: 1 tells of a correction of diffraction, which no develop makes: unless the photo was shot so it answers
     7. Recipes of other photos may bring it along. Neutral 0; lens, for some cameras. */
  kZelPropertyDiffractionCorrection = 0x2070B,

  /* -- Retouching; its functions make the edits -- */
  /* uint32_t, read: 1 when there are stamps. Switched, on at first: state 0 leaves them out; all. */
  kZelPropertyCopyStampActive = 0x20800,
  /* uint32_t, read: 1 when dust was deleted by the list of the camera, else 0, or the code with which that has failed
     since the photo was opened. Switched, off at first; files with such a list. */
  kZelPropertyDustDeleteActive = 0x20801,
  /* Twelve uint32_t, 0 or 1: whether groups 1 to 6 have strokes, then whether they are switched on; all. Read
     it, change the last six, write it back. */
  kZelPropertyPartAdjustmentState = 0x20802,
  /* The selected group 1 to 5; they count only in the mode for local adjustments; double each; all. In HDR pictures
     brightness does about twice as much here, too: the 50 of a new group makes a bright sky white. */
  kZelPropertyPartAdjustmentBrightness = 0x20C10,  /* -100 to 100; neutral 0; 50 in a new group */
  kZelPropertyPartAdjustmentContrast = 0x20C12,    /* -100 to 100; neutral 0 */
  kZelPropertyPartAdjustmentHueRotation = 0x20C20, /* -30 to 30 degrees; neutral 0 */
  kZelPropertyPartAdjustmentSaturation = 0x20C22,  /* 0 to 200 percent; neutral 100 */
  /* Group 6: uint32_t, 0 to 5 fifths, switched; neutral 0; 4 and on in a new group; all. */
  kZelPropertyPartAdjustmentMoireReduction = 0x20C30,

  /* -- Others -- */
  /* int32_t, 0 to 5 stars; all, but only HEIF files have one at first and keep it. It is not pasted, and once saved
     it is not set back. */
  kZelPropertyRating = 0x10100,
  /* A face array, for the automatic brightness; none at first, and never saved; all. */
  kZelPropertyFaceInfo = 0xF0530,
  /* uint32_t: 1 when the engine can develop the file; else the smaller picture in it stands in, and recipes that are
     given to the photo answer 7. A host may write 0 to switch developing off, which drops its edits and hides its
     settings until developing is on again; all. OR3 files with compressed RAW data tell 1 too, as do grey scans and
     other TIFF files that are not read, but a develop answers 44. */
  kZelPropertyDevelopSupported = 0x10F00,
  /* Only for ZelSetSystemPropertyData: uint32_t, the number of threads that work; 0, as at first, is one for
     each processor. Small pictures take fewer. */
  kZelPropertyWorkerCount = 0xF0523,

  /* ==== What a host reads about a photo =========================================================================== */

  /* 7 tells that the file does not say; for a flag it means 0. Wide text needs twice the bytes that ZelGetPropertySize
     tells. For many values that are worked out, as the sizes, kZelPropertyTrimRect and kZelPropertyIsRaw, that
     function answers 7 and ZelHasPropertyData tells 0, although they can be read. */

  kZelPropertyFileKind = 0x10000, /* uint32_t, a ZelFileKind */
  kZelPropertyIsRaw = 0x10F01,    /* uint32_t, 0 or 1 */
  /* tagZelSize of the whole photo, not trimmed: index 0 after distortion correction, orientation and fine rotation;
     as int32_t, index -1 after distortion correction only, -2 without fine rotation, -3 as recorded, -5 as recorded but
     turned. */
  kZelPropertyTrimmedSize = 0x30002,
  /* tagZelSize of the smaller pictures (kZelImageSrc), with the same indices. The last two are shown at index -5. */
  kZelPropertyThumbnailSize = 0x30001,
  kZelPropertyPreviewSize = 0x30003,
  kZelPropertyDCFThumbnailSize = 0x30004,

  kZelPropertyModelID = 0x10001,           /* uint32_t: the camera */
  kZelPropertyCameraName = 0x10008,        /* wide text */
  kZelPropertyLensName = 0x10009,          /* wide text */
  kZelPropertyBodySerialNumber = 0x10023,  /* wide text */
  kZelPropertyCaptureDateText = 0x10005,   /* 8-bit text of 20 bytes: date and time of the shot */
  kZelPropertyCaptureTime = 0x10007,       /* int64_t: milliseconds since 1970, from local time: in the night in
                                              which clocks go forward, two hours have the same */
  kZelPropertyISOSpeed = 0x1000A,          /* uint32_t */
  kZelPropertyExposureTime = 0x1000B,      /* tagZelRational, seconds; a denominator of 0: not known */
  kZelPropertyFNumber = 0x1000C,           /* tagZelRational, the same */
  kZelPropertyFocalLength = 0x1000D,       /* double, millimetres; 0 when it is not known */
  kZelPropertyResolvedLooksetID = 0x10016, /* uint32_t: the ZelLookset behind "as shot" and the user slots */
  /* uint32_t each, 0 or 1. */
  kZelPropertyOffersHDRMode = 0x1FF583,         /* the camera does; that counts for RAW files only */
  kZelPropertyIsMultiFrameRaw = 0x10F07,        /* the file holds a series of frames */
  kZelPropertyHasDualPhotodiodeImage = 0x10F03, /* it holds the picture of the second photodiodes */
  kZelPropertyHasLensData = 0x10F50,            /* it brings the points of its lens, or the lens data know that */
  kZelPropertyHasDistortionModes = 0x10F60,
  kZelPropertyRestorationAvailable = 0x10F51,   /* there are restoration data for the lens, or the host has set some */
  kZelPropertyRestorationDataMissing = 0x10F52, /* restoration is on at full RAW size, but has no data */
  /* uint32_t, although the type says text: the number of the restoration data of the lens. */
  kZelPropertyRestorationFileID = 0x10050,
  /* double each: the range of kZelPropertyDistortionCorrection, -20 to 120 or 0 to 100. */
  kZelPropertyDistortionMinimum = 0x30302,
  kZelPropertyDistortionMaximum = 0x30301,

  /* ==== The engine's inner ids ==================================================================================== */

  /* What files record, what recipes hold in their stored form, and the values of a develop run. Modules use some of
     them; a host seldom needs one. */

  /* Image and shooting attributes */
  kZelPropertyCaptureSubSecond = 0x1000E,   /* digits after the second of the time of the shot, as a whole number */
  kZelPropertyHighlightRangeMode = 0x10010, /* 1 normal shot, 2 shot with extended highlight range */
  kZelPropertyPendingRotation = 0x10018,    /* quarter turns that wait to be added to the orientation, in degrees */
  kZelPropertyUserLooksetName =
      0x10020, /* name of the user Lookset stored in the file, 8-bit text (hosts read it as wide text) */
  kZelPropertyCustomLooksetName =
      0x10021, /* name of the custom Lookset read from a preset file, 8-bit text (hosts read it as wide text) */
  kZelPropertyRecordedISOSpeed = 0x10026,          /* ISO speed as first read from the file */
  kZelPropertyRecordedExposureTime = 0x10027,      /* exposure time in seconds as first read from the file */
  kZelPropertyRecordedFNumber = 0x10028,           /* f-number as first read from the file */
  kZelPropertyRecordedFocalLength = 0x10029,       /* focal length in millimetres as first read from the file */
  kZelPropertyCameraMake = 0x10030,                /* camera maker, 8-bit text */
  kZelPropertySoftware = 0x10031,                  /* program that wrote the file, 8-bit text */
  kZelPropertyBitsPerSample = 0x10040,             /* bits per sample of a TIFF image */
  kZelPropertySampleFormat = 0x10041,              /* TIFF sample format; absent counts as 1 */
  kZelPropertyPhotometricInterpretation = 0x10042, /* TIFF photometric interpretation; absent counts as 2 */
  kZelPropertyLensTypeCode = 0x10060,              /* lens type: 1, 3, 5 or 6; 0 unknown; 3 allows a teleconverter */
  kZelPropertyAssumedLensType = 0x10061,   /* lens type that counts while the lens type code is 0; as shot the lens type
                                              code, or 3 when that is 0 */
  kZelPropertyTeleconverterInfo = 0x10062, /* two unsigned 32-bit: 1 when the lens type is unknown; 1 for a 1.4x, 2 for
                                              a 2x teleconverter, 0 none; computed */
  kZelPropertyTeleconverterFactor =
      0x10065, /* ten times the teleconverter's factor: 14 or 20; absent counts as 65535 */
  kZelPropertyRatingCompanion =
      0x10101, /* signed word kept, copied and reset together with the rating; nothing interprets it */
  kZelPropertyUnused10201 = 0x10201, /* 0 as shot; kept in recipes, read by nothing */
  kZelPropertySourceColorSpace =
      0x10202, /* colour space id that the file's own pixels have; hosts read 48 when an ICC profile is embedded */
  kZelPropertyDevelopWholeImage =
      0x10255, /* non-zero develops the whole image first and cuts the asked rectangle from it */
  kZelPropertyImageFilePath = 0x10300,    /* path of the image file, wide text with its terminator */
  kZelPropertyMainImageOffset = 0x10350,  /* low 32 bits of the main image's position in the file, minus 1 */
  kZelPropertyIsNeutralColor = 0x10F02,   /* 1 when the camera marked the shot as neutral in colour; white balance and
                                             lens corrections are then not offered */
  kZelPropertyDevelopForbidden = 0x10F05, /* non-zero when the camera marked the file as not to be developed */
  kZelPropertyDevelopOffKeepOrientation =
      0x10F06, /* unsigned 32-bit, only written: 1 switches development off but keeps the orientation */
  kZelPropertyShotSetting =
      0x10F08, /* setting of the newest cameras' RAW files below ISO 819200; non-zero forces full RAW size, 0 off */
  kZelPropertyUseLiraReference = 0x10F09,  /* 1 develops a reference image first and hands it to the Lira correction */
  kZelPropertyIsLooksetVariant1 = 0x10F10, /* 1 when the camera's variant code of the shot is 1 */
  kZelPropertyUnused10F20 = 0x10F20,       /* kept in recipes, read by nothing */
  kZelPropertyHasICCProfile = 0x10F55,     /* 1 when the file embeds an ICC profile */
  kZelPropertyLensDataFlags =
      0x10F70, /* four unsigned 32-bit: special lens, distance matters, two further words of special lenses */
  kZelPropertyCameraVersionText = 0x10F80, /* version text of the camera's own software, 8-bit text */
  kZelPropertyRawDataKind = 0x10F90, /* unsigned 32-bit: 0 full size, 1 and 2 reduced sizes, single high bits further
                                        kinds such as movies, 0xFFFFFFFF no RAW data; computed */
  kZelPropertyHDRPeakCode = 0x10FF0, /* brightest level of an HDR image as a 16-bit PQ code; 0 unknown */
  kZelPropertyKeepCorrectionsInHDR = 0x10FF1, /* system setting: 1 keeps automatic brightness and moire reduction in HDR
                                                 mode where the model allows it */
  kZelPropertySystemLimitedMode =
      0x10FF2, /* system setting: non-zero offers only a few settings for RAW images and ignores stored recipes */
  kZelPropertyImageLimitedMode = 0x10FF3, /* unsigned 32-bit: the limited mode for one image only. In both modes
                                             full recipes have the other settings off: such a one that replaces the
                                             edits of a photo takes them away behind the mode too */

  /* Development settings */
  kZelPropertyClickWhiteBalanceLevels =
      0x20107, /* four signed 32-bit levels R, G1, G2, B worked out from the clicked sample, 1024 neutral */
  kZelPropertyClickWhiteBalanceSample =
      0x20125, /* clicked sample: 14 for its bits, then R, G1, G2, B, all unsigned 32-bit; four zeros mean automatic */
  kZelPropertyClickWhiteBalanceRecord = 0x20126, /* white-balance record of the image in which the sample was clicked */
  kZelPropertyWhiteBalanceOnly = 0x20210, /* 1 makes the RAW stage apply white balance alone, without tone tables */
  kZelPropertyLinearRawStage = 0x20220,   /* non-zero makes the RAW stage use its linear kernel */
  kZelPropertyCameraToneTables =
      0x20221, /* 1 develops the as-shot Lookset with tone tables made from the camera's curve points */
  kZelPropertyLevelRecord =
      0x20302, /* doubles: bit depth, black, white, middle, output low and high, point count, up to 16 curve points */
  kZelPropertyModelLevelRecord =
      0x20401, /* level record with the camera model's curve points, from which automatic brightness starts */
  kZelPropertyChannelToneCurves =
      0x20407, /* red, green and blue tone curve of 152 bytes each; older layout, folded into the tone-curve set */
  kZelPropertyUnused20501 = 0x20501, /* 1 as shot; kept in recipes, read by nothing */
  kZelPropertyUnused20502 = 0x20502, /* 0.0 as shot; kept in recipes, read by nothing */
  kZelPropertyTkrRecord = 0x20505,   /* camera record of the Tkr correction; its first word 1 allows the correction */
  kZelPropertyLiraRecord = 0x20506,  /* camera record of the Lira correction; 1 at byte 288 allows the correction */
  kZelPropertyColorDataTable = 0x20507, /* 586 unsigned 16-bit words of the camera's colour data; a develop run answers
                                           its image-array flag (4 bytes) instead */
  kZelPropertyLiraReferenceRecord =
      0x20508, /* camera record of the Lira correction with reference image; non-zero at byte 270 allows it */
  kZelPropertyPackagePlanes =
      0x20610, /* state 1 marks a finished package file, which develops like its photo; the value itself stays 0.0 */
  kZelPropertyPresetBlockAsShot = 0x20A00,     /* preset settings of Lookset 240 (as shot) */
  kZelPropertyPresetBlock135 = 0x20A01,        /* preset settings of Lookset 135 */
  kZelPropertyPresetBlockStandard = 0x20A02,   /* preset settings of Lookset 129 (standard) */
  kZelPropertyPresetBlockPortrait = 0x20A03,   /* preset settings of Lookset 130 (portrait) */
  kZelPropertyPresetBlockLandscape = 0x20A04,  /* preset settings of Lookset 131 (landscape) */
  kZelPropertyPresetBlockNeutral = 0x20A05,    /* preset settings of Lookset 132 (neutral) */
  kZelPropertyPresetBlockExact = 0x20A06,      /* preset settings of Lookset 133 (exact) */
  kZelPropertyPresetBlockMonochrome = 0x20A07, /* preset settings of Lookset 134 (monochrome) */
  kZelPropertyPresetBlockUser = 0x20A08,       /* preset settings of the user slots, Looksets 33 to 35 */
  kZelPropertyPresetBlockCustom = 0x20A09,     /* preset settings of Lookset 255 (custom file) */
  kZelPropertyPresetBlockFine = 0x20A20,       /* preset settings of Lookset 136 (fine) */
  kZelPropertyDualPhotodiodeLevel = 0x20B20,   /* 0.0 as shot; with state 1 of this or the next two every develop of the
                                                  full view answers 7, and thumbnails leave them out */
  kZelPropertyDualPhotodiodeLevelRegion =
      0x20B21, /* image area that belongs to the dual-photodiode level; (-1, -1, 0, 0) none */
  kZelPropertyDualPhotodiodeRegion =
      0x20B30, /* image area of a further dual-photodiode processing; (-1, -1, 0, 0) none */
  kZelPropertyMovieFrameSelection = 0x20C42, /* eight records of 128 bytes; the first begins with frame count, 0, frame
                                                count, selected frame of a RAW movie */
  kZelPropertyGamutColorSpace = 0x20C43,     /* colour space of the built-in gamut table for RAW movies: 1 or 2 */
  kZelPropertyGamutValue1 = 0x20C44, /* first value that the camera stored with the gamut table; read by nothing */
  kZelPropertyGamutValue3 = 0x20C45, /* third value that the camera stored with the gamut table; read by nothing */
  kZelPropertyGamutValue2 = 0x20C46, /* second value that the camera stored with the gamut table; read by nothing */
  kZelPropertyVignettingLocked =
      0x20C47, /* RAW movies: 1 keeps the vignetting correction as shot and refuses another */
  kZelPropertyChromaticAberrationLocked =
      0x20C48, /* RAW movies: 1 keeps the chromatic-aberration correction as shot and refuses another */
  kZelPropertyLimitedModeSwitch =
      0x20C49, /* RAW movies in limited mode: 0 hides the two limited-mode values; 1 as shot */
  kZelPropertyLimitedModeValue1 = 0x20C4A, /* RAW movies in limited mode: 0 as shot; read by nothing */
  kZelPropertyLimitedModeValue2 = 0x20C4B, /* RAW movies in limited mode: 0 as shot; read by nothing */
  kZelPropertyEmbeddedRecipe = 0x20C4C,    /* a whole serialised recipe kept inside this one */
  kZelPropertyHasEmbeddedRecipe = 0x20C4D, /* unsigned 32-bit: 1 when there is an embedded recipe; computed */
  kZelPropertyUseGamutTable =
      0x20C4E, /* RAW movies in limited mode: non-zero develops with the built-in gamut table instead of the Lookset */
  kZelPropertyModelCodeText = 0x20C4F, /* short code made from the camera model id, 8-bit text with its terminator, only
                                          for the newest cameras; computed */
  kZelPropertyResolvedMovieFrameSelection =
      0x20C50, /* the movie frame selection of the embedded recipe, or this recipe's own without one; computed */
  kZelPropertyGamutMatrixCode = 0x20C51, /* colour matrix of the gamut table: 80 BT.709, any other BT.2020 */

  /* Trimming and geometry */
  kZelPropertyRecipeEndEntry =
      0x30103, /* three unsigned 32-bit 0, 0, 8; its empty entry closes every serialised recipe */
  kZelPropertyUnrotatedFrame =
      0x30150, /* rectangle of the unrotated image inside the rotated one: x, y, width, height 32-bit; computed */
  kZelPropertyImageGeometryWord =
      0x30200, /* unsigned 32-bit attribute that an image carries along; nothing interprets it */
  kZelPropertyImageGeometryRect = 0x30202, /* rectangle attribute that an image carries along; nothing interprets it */
  kZelPropertyDistortionScale =
      0x30300, /* double: scale that distortion correction gives the image, 1.0 without correction; computed */

  /* Single data blocks and requests */
  kZelPropertyIsHighSensitivityShot =
      0x71000,                              /* 1 for shots of one camera model at ISO 3200 and above; read by nothing */
  kZelPropertyPackageBlockLength = 0x71005, /* byte length of the block at the end of a package file, 0 none */
  kZelPropertyCameraParameterData = 0x71010, /* lens-data block attached to a package file, data object */
  kZelPropertyRestorationData = 0x71011, /* lens-aberration restoration data attached to a package file, data object */
  kZelPropertyKeptPath = 0xA000C, /* wide text, only written: path that the opened image keeps; read by nothing */
  kZelPropertyUseGPU = 0xC0001,   /* system setting: non-zero allows the GPU plug-in */

  /* Edit data and object-valued properties */
  kZelPropertyTotalRotation =
      0xF0001, /* double: orientation plus fine rotation in degrees; computed, images store it */
  kZelPropertyGeometryRecord =
      0xF0100, /* committed trimming: rectangle and the image size, rotation and lens settings it belongs to */
  kZelPropertyImageAttributeWord =
      0xF0300, /* unsigned 32-bit attribute that an image carries along, 2 at first; nothing interprets it */
  kZelPropertySkipColorProfiles = 0xF0410, /* 1 makes the colour-profile steps pass the image through */
  kZelPropertyCustomLookset = 0xF0500,     /* custom colour and tone preset, preset object */
  kZelPropertyCopyStampHistory = 0xF0510,  /* copy-stamp and dust-reduction edits, history object */
  kZelPropertyDustDeleteHistory = 0xF0511, /* automatic dust-delete edits, history object */
  kZelPropertyFocalLengthOverride =
      0xF0512, /* focal length in millimetres that the distortion correction uses in distortion mode 1 */
  kZelPropertyRestorationAnalysis =
      0xF0520,                             /* analysis of the image for the lens-aberration restoration, data object */
  kZelPropertyRestorationFilter = 0xF0521, /* filter data of the lens-aberration restoration, data object */
  kZelPropertyLensDiagnostics =
      0xF0522, /* system setting, unsigned 32-bit: non-zero switches lens debugging files on */
  kZelPropertyRestorationActive = 0xF0525, /* unsigned 32-bit: 1 when the lens-aberration restoration is on, above 0 and
                                              possible for the image; computed */
  kZelPropertyHDRModeSupport = 0xF0541, /* four unsigned 32-bit: file kind and model id asked about (0 the image's own),
                                           1 when the model has HDR mode, 1 when it is one of the newest; computed */
  kZelPropertyUseStoredLensEntry = 0xF0550,     /* system setting: 0 ignores the lens points in files that are opened
                                                   afterwards; they count while it is not set */
  kZelPropertyPartAdjustmentHistory1 = 0xF0561, /* edits of part-adjustment group 1, history object */
  kZelPropertyPartAdjustmentHistory2 = 0xF0562, /* edits of part-adjustment group 2, history object */
  kZelPropertyPartAdjustmentHistory3 = 0xF0563, /* edits of part-adjustment group 3, history object */
  kZelPropertyPartAdjustmentHistory4 = 0xF0564, /* edits of part-adjustment group 4, history object */
  kZelPropertyPartAdjustmentHistory5 = 0xF0565, /* edits of part-adjustment group 5, history object */
  kZelPropertyPartAdjustmentHistory6 = 0xF0566, /* edits of part-adjustment group 6 (moire reduction), history object */
  kZelPropertyAutoBrightnessCurveWeak =
      0xF0600, /* 577 signed 32-bit: weak automatic brightness curve of a JPEG or TIFF image */
  kZelPropertyAutoBrightnessCurveNormal =
      0xF0601, /* 577 signed 32-bit: normal automatic brightness curve of a JPEG or TIFF image */
  kZelPropertyAutoBrightnessCurveStrong =
      0xF0602, /* 577 signed 32-bit: strong automatic brightness curve of a JPEG or TIFF image */
  kZelPropertyImageHasAttachedProperty =
      0xF0710, /* unsigned 32-bit: 1 when an image hands out its first plane as the value of a property; computed */
  kZelPropertyHEIFDecoderPath =
      0xF0760, /* system setting, wide text, only written: path of the module that decodes HEIF pictures */
  kZelPropertyHEIFEncoderPath =
      0xF0761, /* system setting, wide text, only written: path of the module that codes HEIF pictures */
  kZelPropertyUnusedF0762 = 0xF0762, /* kept in recipes, read by nothing */

  /* What the file says about itself */
  kZelPropertyIsSmallRaw = 0x1E0001,           /* 1 when the file holds RAW data of reduced size */
  kZelPropertyOffersLookset135 = 0x1E0002,     /* 1 when the file offers Lookset 135 */
  kZelPropertyOffersFineLookset = 0x1E0003,    /* 1 when the file offers Lookset 136 (fine) */
  kZelPropertyOffersWhiteBalance23 = 0x1E0004, /* 1 when the file offers white-balance mode 23 */
  kZelPropertyThumbnailReduction =
      0x1E0005, /* thumbnail made from the main image: 1 full, 2 half, 3 quarter, 4 eighth size */
  kZelPropertyOffersDiffractionCorrection = 0x1E0006, /* 1 when the camera's images can have diffraction correction */
  kZelPropertyUsesKTOStep = 0x1E0007, /* 1 when the camera's RAW data goes through the KTO step before demosaicing */
  kZelPropertyPastedUsesKTOStep = 0x1E0008,  /* in a recipe to paste: the KTO flag of the image it was taken from */
  kZelPropertyThumbnailImageArea = 0x1E0010, /* place in the file, size and valid area of the embedded thumbnail */
  kZelPropertyPreviewImageArea = 0x1E0011,   /* place in the file, size and valid area of the embedded preview */
  kZelPropertyReducedImageArea = 0x1E0012,   /* place in the file, size and valid area of the reduced image */
  kZelPropertyImageArea =
      0x1E0013, /* place in the file, size and valid area of the main image at the RAW size in use */
  kZelPropertyFullImageArea = 0x1E0014, /* place in the file, size and valid area of the main image at full RAW size */
  kZelPropertyModelKey =
      0x1E0015, /* camera model id with its aliases replaced; chooses the layout of the colour data */
  kZelPropertyDualPhotodiodeImageArea = 0x1E0016, /* place in the file, size and valid area of the second main image */
  kZelPropertyKeptDevelopObject1 =
      0x1E0017, /* pointer to an object that the first develop run makes and later runs use again */
  kZelPropertyKeptDevelopObject2 =
      0x1E0018, /* pointer to a second object that the first develop run makes and later runs use again */
  kZelPropertyRawSlices =
      0x1E0020, /* four unsigned 16-bit: count of full slices, slice width, width of the last slice, 0 */
  kZelPropertyRawDecodeMode = 0x1E0021,      /* 4 when the main image is an embedded lossless YCbCr frame */
  kZelPropertyColorFilterPattern = 0x1E0022, /* Bayer pattern of the main image, 1 to 4; 5 infrared data */
  kZelPropertyChannelGains = 0x1E0023,       /* four signed 32-bit gains R, G1, G2, B of the camera, 1024 neutral */
  kZelPropertyRawBitsPerSample = 0x1E0024,   /* bits per sample of the RAW data */
  kZelPropertyThumbnailBlackLevels =
      0x1E0025, /* four unsigned 32-bit black levels R, G1, G2, B of the RGB thumbnail; absent counts as 2048 */
  kZelPropertySmallRawChannelOffsets =
      0x1E0026, /* four signed 32-bit offsets R, G1, G2, B taken off RAW data of reduced size */
  kZelPropertyReducedColorFilterPattern = 0x1E0027, /* Bayer pattern of the reduced image, 1 to 4 */
  kZelPropertyRecordedModelID = 0x1E0030,           /* camera model id exactly as the file has it */
  kZelPropertyIsLegacyEngineModel = 0x1E0031,       /* 1 when the legacy engine develops the camera's images */
  kZelPropertyUnused1E0032 = 0x1E0032,              /* never written, read by nothing */
  kZelPropertyOffersToneCurveRow =
      0x1E0033, /* 1 when a row of the built-in curves can be mixed into the camera's tone segments */
  kZelPropertyPastedOffersToneCurveRow =
      0x1E0034, /* in a recipe to paste: the tone-curve-row flag of the image it was taken from */
  kZelPropertyRawBlackLevels = 0x1E0040,    /* four signed 32-bit black levels R, G1, G2, B on 14 bits */
  kZelPropertyThumbnailCropRect = 0x1E0045, /* area of the thumbnail that shows the picture, in pixels */
  kZelPropertyResolution = 0x1E0046,        /* horizontal and vertical pixels per inch, unsigned 32-bit */
  kZelPropertyExposureBase = 0x1E0050,      /* middle level of the level record at 0 EV, 1200 at first */
  kZelPropertyPastedExposureBase =
      0x1E0051, /* in a recipe to paste: the exposure base of the image it was taken from */
  kZelPropertyLosslessSampling =
      0x1E0060, /* chroma sampling of the lossless frame: 1 4:2:2, 2 4:2:0, 3 4:1:1, -1 any other */
  kZelPropertyIsMonochromeFrame = 0x1E0061, /* 1 when the JPEG frame has a single component */
  kZelPropertyLensID = 0x1EE030,            /* lens id; 0xFFFFFFFF unknown; fixed lenses have 0xFFFF in the low half */
  kZelPropertyLongestFocalLength =
      0x1EE031, /* longest focal length of the lens in millimetres times the focal-length divisor */
  kZelPropertyShortestFocalLength =
      0x1EE032, /* shortest focal length of the lens in the same unit; 0 for a single focal length */
  kZelPropertyFocalLengthDivisor = 0x1EE033, /* units per millimetre of the recorded focal lengths */
  kZelPropertyUnused1EE034 = 0x1EE034,       /* never written, read by nothing */
  kZelPropertyOpenAperture = 0x1EE035,       /* widest aperture of the lens: log2 of the f-number times 64 */
  kZelPropertySecondAperture =
      0x1EE036,                        /* aperture word that the camera records after the widest aperture, same scale */
  kZelPropertyShotAperture = 0x1EE037, /* aperture of the shot: log2 of the f-number times 64 */
  kZelPropertyCoarseSubjectDistance = 0x1EE039, /* subject distance in the coarse unit of the lens data */
  kZelPropertyUnused1EE03A = 0x1EE03A,          /* never written, read by nothing */
  kZelPropertyFNumberTimesTen = 0x1EE03B,       /* ten times the f-number of the shot */
  kZelPropertyAsShotWhiteBalanceLevels =
      0x1EF100, /* white-balance levels as shot: four signed 32-bit R, G1, G2, B, 1024 neutral */
  kZelPropertyWhiteBalanceRow1 =
      0x1EF101, /* four signed 32-bit white-balance levels, row 1 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow4 =
      0x1EF102, /* four signed 32-bit white-balance levels, row 4 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow6 =
      0x1EF103, /* four signed 32-bit white-balance levels, row 6 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow7 =
      0x1EF104, /* four signed 32-bit white-balance levels, row 7 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow8 =
      0x1EF105, /* four signed 32-bit white-balance levels, row 8 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow10 =
      0x1EF106, /* four signed 32-bit white-balance levels, row 10 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow5 =
      0x1EF107, /* four signed 32-bit white-balance levels, row 5 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow9 =
      0x1EF108, /* four signed 32-bit white-balance levels, row 9 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow11 =
      0x1EF201, /* four signed 32-bit white-balance levels, row 11 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow12 =
      0x1EF202, /* four signed 32-bit white-balance levels, row 12 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow13 =
      0x1EF203, /* four signed 32-bit white-balance levels, row 13 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow14 =
      0x1EF204, /* four signed 32-bit white-balance levels, row 14 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow15 =
      0x1EF205, /* four signed 32-bit white-balance levels, row 15 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow16 =
      0x1EF301, /* four signed 32-bit white-balance levels, row 16 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow17 =
      0x1EF302, /* four signed 32-bit white-balance levels, row 17 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow18 =
      0x1EF303, /* four signed 32-bit white-balance levels, row 18 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow19 =
      0x1EF304, /* four signed 32-bit white-balance levels, row 19 of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRow20 =
      0x1EF305, /* four signed 32-bit white-balance levels, row 20 of the colour data; read by nothing */
  kZelPropertySampleConversionTable =
      0x1EF400,                              /* 256 unsigned 16-bit: level of each 8-bit sample of the RGB thumbnail */
  kZelPropertyMakerNote403ABlock = 0x1EF410, /* words of maker-note tag 0x403A; read by nothing */
  kZelPropertyMakerNote4031Block = 0x1EF411, /* words of maker-note tag 0x4031; read by nothing */
  kZelPropertyOR3ParseRecord = 0x1EF420, /* boxes and tracks found in an OR3 file and the place of its stored recipe */
  kZelPropertyParsedFrameIndex = 0x1EF450, /* frame that was read from a file with several frames */
  kZelPropertyCachedKeepCorrectionsInHDR =
      0x1EF500, /* copy of the system setting that keeps automatic brightness and moire reduction in HDR mode */
  kZelPropertyCachedSystemLimitedMode =
      0x1EF501, /* copy of the system's limited mode; non-zero offers only a few settings */
  kZelPropertyCachedImageLimitedMode =
      0x1EF502, /* copy of the image's own limited mode; non-zero offers only a few settings */

  /* What the camera recorded */
  kZelPropertyRecordingFormat =
      0x1FF501, /* recording format code; 1 or 20 for RAW data of reduced size; read by nothing */
  kZelPropertyMakerNote0001Word9 = 0x1FF502,   /* word 9 of maker-note tag 0x0001; read by nothing */
  kZelPropertyAsShotMonochromeMode = 0x1FF503, /* 0 colour, 1 monochrome, 2 monochrome with toning */
  kZelPropertyMakerNote0001Word17 = 0x1FF504,  /* word 17 of maker-note tag 0x0001; read by nothing */
  kZelPropertyShootingMode = 0x1FF505,         /* shooting mode code; bit 15 set: variant code of the Lookset instead */
  kZelPropertyOpenFNumberTimesHundred = 0x1FF506, /* a hundred times the widest f-number of the lens */
  kZelPropertyRawSizeIndex = 0x1FF508,            /* RAW size in use: 0 full, 1 and 2 the two reduced sizes */
  kZelPropertyAsShotQuarterTurns = 0x1FF509,      /* how the camera was held: 0, 1, 2, 3 for 0, 90, 180, 270 degrees */
  kZelPropertyAsShotWhiteBalanceMode = 0x1FF50A,  /* white-balance mode that was set in the camera */
  kZelPropertyMakerNote0004Word10 =
      0x1FF50B, /* word 10 of maker-note tag 0x0004; 100 changes the lens data of one compact camera */
  kZelPropertyMakerNote001DWord2 = 0x1FF50C,    /* word 2 of maker-note tag 0x001D; read by nothing */
  kZelPropertyMakerNote0099Entry201 = 0x1FF50D, /* entry 0x201 of maker-note tag 0x0099; read by nothing */
  kZelPropertyMakerNote0099Entry202 =
      0x1FF50E, /* entry 0x202 of maker-note tag 0x0099, or the word that replaces it; read by nothing */
  kZelPropertyAsShotLooksetID =
      0x1FF50F, /* Lookset as shot, for which Lookset 240 stands; 129 when HDR mode does not have it */
  kZelPropertyAsShotMonochromeFilter = 0x1FF510, /* colour filter of a monochrome shot: 0 none, 1 to 4 */
  kZelPropertyAsShotMonochromeToning = 0x1FF511, /* toning of a monochrome shot: 0 none, 1 to 4 */
  kZelPropertyRecordedSubjectDistance =
      0x1FF512, /* subject distance of the shot in the unit of the lens data; only 1 to 65534 count */
  kZelPropertyMakerNote0093Word22 =
      0x1FF513, /* word 22 of maker-note tag 0x0093; the newest cameras offer HDR mode only when it is 0 */
  kZelPropertyTeleconverterKind = 0x1FF514,  /* 1 and 2 the two kinds of teleconverter, any other value none */
  kZelPropertyFocalPositionIndex = 0x1FF515, /* zoom position of lenses that report it, 0 longest to 31 shortest */
  kZelPropertyLensState = 0x1FF516,          /* lens state word; 31 when the focal position index counts */
  kZelPropertyAsShotTemperatureShift =
      0x1FF518,                           /* white-balance shift set in the camera along the colour temperature */
  kZelPropertyAsShotTintShift = 0x1FF519, /* white-balance shift set in the camera along the tint */
  kZelPropertyWhiteBalanceMode6Levels =
      0x1FF51A,                      /* four unsigned 32-bit levels recorded in white-balance mode 6; read by nothing */
  kZelPropertyWhiteLevel = 0x1FF51B, /* white level on the 12-bit scale; absent counts as 4095 */
  kZelPropertyColorDataWords = 0x1FF51C, /* fourteen unsigned 16-bit of the colour data; read by nothing */
  kZelPropertyWhiteBalanceRecord =
      0x1FF51D, /* white-balance levels, gains and colour-temperature table of the camera */
  kZelPropertyAsShotLensCorrections =
      0x1FF51E, /* eleven signed 32-bit: lens-correction switches and amounts of the camera */
  kZelPropertySmallRawWhiteLevel = 0x1FF51F, /* white level of RAW data of reduced size on the 12-bit scale */
  kZelPropertyAsShotLooksetStrengths =
      0x1FF520, /* four unsigned 32-bit strengths of the Lookset's colour changes in percent */
  kZelPropertyAsShotLooksetCurves = 0x1FF521,    /* tone and colour curves of the Lookset as shot */
  kZelPropertyAsShotAutoBrightnessOn = 0x1FF522, /* 1 when the camera's automatic brightness was on */
  kZelPropertyUnused1FF523 = 0x1FF523,           /* never written, read by nothing */
  kZelPropertyAutoBrightnessFaceLimit =
      0x1FF524, /* recorded value that sets how far automatic brightness of a JPEG image may lift faces */
  kZelPropertyAutoBrightnessLift =
      0x1FF525, /* recorded value that sets lift and knee of the automatic brightness of a JPEG image */
  kZelPropertyAutoBrightnessTargetWeight0 =
      0x1FF526, /* weight of the first target set of the automatic brightness of a JPEG image, 0 to 100 */
  kZelPropertyAutoBrightnessTargetWeight1 =
      0x1FF527, /* weight of the second target set of the automatic brightness of a JPEG image, 0 to 100 */
  kZelPropertyUserLooksetGridSRGB = 0x1FF528,  /* colour grid of the user Lookset for sRGB */
  kZelPropertyUserLooksetGridOther = 0x1FF529, /* colour grid of the user Lookset for the other colour spaces */
  kZelPropertyUserLooksetBaseID =
      0x1FF52A, /* Lookset on which the user Looksets 33 to 35 build; 65 to 67 a nested user Lookset */
  kZelPropertyNestedLooksetBaseID = 0x1FF52B, /* Lookset on which the nested user Looksets 65 to 67 build */
  kZelPropertyCustomLooksetBaseID = 0x1FF52C, /* Lookset on which the custom Lookset 255 builds */
  kZelPropertyClipLevel =
      0x1FF52D, /* level at which the sensor clips on the 12-bit scale; when absent the white level counts */
  kZelPropertyMakerNote003FValue = 0x1FF52E,  /* low two bits of maker-note tag 0x003F; read by nothing */
  kZelPropertyMakerNote4016Word1 = 0x1FF52F,  /* word 1 of maker-note tag 0x4016; read by nothing */
  kZelPropertyColorCalibration = 0x1FF530,    /* calibration values of the colour data; read by nothing */
  kZelPropertyColorCalibrationEnd = 0x1FF531, /* word that follows the calibration values; read by nothing */
  kZelPropertyAsShotDistortionOn = 0x1FF532,  /* 1 when the camera's distortion correction was on */
  kZelPropertyAsShotDistortionAmount =
      0x1FF533, /* distortion correction of the camera in percent, for the legacy engine in hundredths */
  kZelPropertyVignettingWeight = 0x1FF534, /* weight of the vignetting correction for this lens, 1.0 full */
  kZelPropertyDistortionEnlargement =
      0x1FF535, /* enlargement to the recorded size after distortion correction, 1.0 none */
  kZelPropertyStandardWhiteLevel = 0x1FF536, /* white level of ordinary development on the 12-bit scale */
  kZelPropertyStandardClipLevel = 0x1FF537,  /* clip level of ordinary development on the 12-bit scale */
  kZelPropertyHDRWhiteLevel = 0x1FF538,      /* white level of HDR development on the 12-bit scale */
  kZelPropertyHDRClipLevel = 0x1FF539,       /* clip level of HDR development on the 12-bit scale */
  kZelPropertyCompactDistortionCurve =
      0x1FF540, /* distortion curve of a compact camera: count, two divisors and 20 points, signed 32-bit */
  kZelPropertyAsShotLooksetVariant =
      0x1FF541, /* variant code of the Lookset as shot; 20, 66, 68 and 79 have their own colour tables */
  kZelPropertyAsShotLooksetOverride =
      0x1FF542,                               /* Lookset id that counts instead of the one as shot for those variants */
  kZelPropertyAsShotDiffractionOn = 0x1FF543, /* 1 when the camera's diffraction correction was on */
  kZelPropertyMakerNote402EBlock =
      0x1FF544, /* words of maker-note tag 0x402E; only with them the diffraction switch is taken over */
  kZelPropertyDiffractionMaximumGain =
      0x1FF545,                               /* highest gain of the camera's diffraction correction; read by nothing */
  kZelPropertyLensParameterTable = 0x1FF546,  /* lens parameters by lens id, one table for all images */
  kZelPropertyAsShotRestorationOn = 0x1FF547, /* 1 when the camera's lens-aberration restoration was on */
  kZelPropertyWhiteLevelBias = 0x1FF548,      /* exposure bias in EV by which the white level of the shot is raised */
  kZelPropertyHasUserData = 0x1FF549,         /* 1 when the shot carries data of the user; read by nothing */
  kZelPropertyRecordedLooksetID = 0x1FF54A,   /* Lookset that was set in the camera, whether or not HDR mode has it */
  kZelPropertyAsShotToneCurveRow =
      0x1FF54B,                     /* row of the built-in curves mixed into the tone segments as shot, 0 none */
  kZelPropertyIsHDRShot = 0x1FF54C, /* 1 when the shot was taken in HDR mode */
  kZelPropertyMakerNote0093Word45 =
      0x1FF54D, /* word 45 of maker-note tag 0x0093; travels on in the curves of the Lookset */
  kZelPropertyCompactRadialSharpening =
      0x1FF550, /* 81 unsigned 16-bit; from word 41 on: sharpening from the centre to the corner, 128 neutral */
  kZelPropertyCompactLensTable = 0x1FF551,     /* 64 unsigned 16-bit of a compact camera's lens data; read by nothing */
  kZelPropertyLensShift = 0x1FF552,            /* shift of a tilt-shift lens in millimetres */
  kZelPropertyLensTilt = 0x1FF553,             /* tilt of a tilt-shift lens in degrees */
  kZelPropertyLensRotation = 0x1FF554,         /* rotation of a whole tilt-shift lens in degrees */
  kZelPropertyLensTiltRotation = 0x1FF555,     /* rotation of the tilt against the shift in degrees */
  kZelPropertyLensTiltDistance = 0x1FF556,     /* distance of the centre about which the lens tilts, in millimetres */
  kZelPropertyIsTiltShiftLens = 0x1FF557,      /* 1 when the lens is a tilt-shift lens */
  kZelPropertyOpticalCenterOffsetX = 0x1FF558, /* offset of a tilt-shift lens's optical centre in pixels */
  kZelPropertyOpticalCenterOffsetY = 0x1FF559, /* offset of a tilt-shift lens's optical centre in pixels */
  kZelPropertyRunClipLevelRed =
      0x1FF560, /* fixed clip level of red after white balance; when absent it is worked out */
  kZelPropertyRunClipLevelGreen =
      0x1FF561, /* fixed clip level of green after white balance; when absent it is worked out */
  kZelPropertyRunClipLevelBlue =
      0x1FF562, /* fixed clip level of blue after white balance; when absent it is worked out */
  kZelPropertyLegacyWhiteBalanceSelector =
      0x1FF563, /* white-balance selector of the oldest cameras; 4 makes their shift count */
  kZelPropertyLegacyWhiteBalanceShift = 0x1FF564, /* white-balance shift of the oldest cameras, 32 for one step */
  kZelPropertyMakerNote0004Word5 = 0x1FF565,      /* word 5 of maker-note tag 0x0004; read by nothing */
  kZelPropertyMakerNote0004Word24 = 0x1FF566,     /* word 24 of maker-note tag 0x0004; read by nothing */
  kZelPropertyAsShotCameraToneTables =
      0x1FF567, /* non-zero when the as-shot Lookset develops with tone tables made from curve points */
  kZelPropertyMakerNote00A1Table =
      0x1FF568, /* unsigned 16-bit: count, then 13 entries of 24 words of maker-note tag 0x00A1; read by nothing */
  kZelPropertyMakerNote00A7Table =
      0x1FF569, /* unsigned 16-bit: count, then 45 entries of 4 words of maker-note tag 0x00A7; read by nothing */
  kZelPropertyMakerNote00A8Table =
      0x1FF56A, /* unsigned 16-bit: count, then 45 entries of 4 words of maker-note tag 0x00A8; read by nothing */
  kZelPropertyRecordedHighlightRangeMode = 0x1FF56B, /* extended highlight range set in the camera: 0 off, 1 and 2 on */
  kZelPropertyHasColorEdit = 0x1FF56C,               /* 1 when colours were edited in the camera */
  kZelPropertyIsSeriesShot = 0x1FF56D,               /* 1 when the shot belongs to a focus-stacking series */
  kZelPropertySeriesMark = 0x1FF56E,                 /* eight unsigned 32-bit, equal in all shots of one series */
  kZelPropertyCachedOpticalCenterX = 0x1FF570,       /* never written: each develop works the centre out anew */
  kZelPropertyCachedOpticalCenterY = 0x1FF571,
  kZelPropertyLensManufacturingCorrection =
      0x1FF572, /* deviations of this one lens: a valid byte, then twelve doubles from byte 8 */
  kZelPropertyMakerNote0093Word56 = 0x1FF573, /* word 56 of maker-note tag 0x0093; read by nothing */
  kZelPropertyHasBaseDistortion =
      0x1FF574, /* 1 when distortion settings count from the correction that the camera already made */
  kZelPropertyHasVignettingCurve = 0x1FF575, /* 1 when the file brings its own vignetting curve */
  kZelPropertyVignettingGains = 0x1FF576, /* 4096 doubles: vignetting gains from the centre out to 21.635 millimetres */
  kZelPropertyVignettingCenterShift =
      0x1FF577, /* two signed 16-bit pairs x, y; their sum moves the centre of the vignetting, in pixels */
  kZelPropertyMakerNote0093Flag59 = 0x1FF578, /* 1 when word 59 of maker-note tag 0x0093 is 1; read by nothing */
  kZelPropertyMakerNote0093Word63 = 0x1FF579, /* word 63 of maker-note tag 0x0093; read by nothing */
  kZelPropertyLensExtensionWords = 0x1FF580,  /* four unsigned 16-bit of the extended lens data; read by nothing */
  kZelPropertyLensExtensionMode =
      0x1FF581, /* mode 0, 1, 2, 3 or 5 and two words of the extended lens data; read by nothing */
  kZelPropertyLensExtensionFlag = 0x1FF582, /* flag, value and two words of the extended lens data; read by nothing */
  kZelPropertyLensCorrectionOffsets =
      0x1FF584, /* centre offsets x, y of the lens corrections in pixels, eight signed 32-bit; valid at state 1 */
  kZelPropertyUnused1FF585 = 0x1FF585,          /* never written, read by nothing */
  kZelPropertyAsShotGamutMatrixCode = 0x1FF590, /* colour matrix of the gamut table for the shot: 80 or 81 */
  kZelPropertyAsShotUseGamutTable =
      0x1FF591, /* 1 when the shot is meant for the gamut table; it develops 1 EV brighter */
  kZelPropertyAsShotGamutValue1 = 0x1FF592,        /* first value that the camera stored with the gamut table */
  kZelPropertyAsShotGamutValue2 = 0x1FF593,        /* second value that the camera stored with the gamut table */
  kZelPropertyAsShotGamutValue3 = 0x1FF594,        /* third value that the camera stored with the gamut table */
  kZelPropertyAsShotGamutColorSpace = 0x1FF595,    /* colour space of the gamut table for the shot: 1 or 2 */
  kZelPropertyRecordedPixelPitch = 0x1FF600,       /* pixel pitch as recorded, in nanometres */
  kZelPropertyPixelPitchReferenceWidth = 0x1FF601, /* image width in pixels to which the recorded pixel pitch belongs */
  kZelPropertyLensGeometryWord3 = 0x1FF602,        /* third geometry word of the lens data; read by nothing */
  kZelPropertyPixelPitch = 0x1FF605,               /* pixel pitch at the RAW size in use, in nanometres */
  kZelPropertyDustDeleteData = 0x1FF606, /* dust spots on the sensor as the camera recorded them, big-endian */
  kZelPropertyCropMargins =
      0x1FF607, /* top, bottom, left and right margin of the picture on the sensor in pixels, unsigned 32-bit */
  kZelPropertyDefaultFrameIndex = 0x1FF608, /* frame that is selected at first in a file with several frames */
  kZelPropertyLensDataFileID = 0x1FF610,    /* lens data file of the restoration; before the lens lookup the recording
                                               format code, where 7 marks OR3 files with a choice of RAW sizes */
  kZelPropertyAsShotColorBlurOn = 0x1FF650, /* 1 when the camera's colour-blur correction was on; read by nothing */
  kZelPropertyICCProfileData = 0x1FF700,    /* ICC profile that the file embeds */
  kZelPropertyExifData = 0x1FF800,          /* Exif block of a HEIF file */
  kZelPropertyXMPData = 0x1FF801,           /* XMP packet of a HEIF file */

  /* Values of one develop run */
  kZelPropertyRunCenter = 0x2E0101,        /* centre of the image at the scale of the run, in pixels */
  kZelPropertyRunPaddedOrigin = 0x2E0103,  /* origin of the processed window with its margin, in pixels */
  kZelPropertyRunClippedAmount = 0x2E0109, /* how much of that margin lies outside the image, in pixels */
  kZelPropertyRunRegionRect = 0x2E0110,    /* region that a step processes, in pixels */
  kZelPropertyRunAlignedOrigin = 0x2E0111, /* aligned origin of the demosaicing input at reduced RAW sizes, in pixels */
  kZelPropertyRunOrigin = 0x2E0112,        /* origin of the requested area at the scale of the run, in pixels */
  kZelPropertyRunDevelopQuality = 0x2E0150, /* unsigned 32-bit: 0 reduced size, 1 fast demosaicing, 2 full quality */
  kZelPropertyRunThreadPriority = 0x2E0152, /* unsigned 32-bit: priority of the develop threads, 1 to 7, 4 by default */
  kZelPropertyRunHDRSubMode =
      0x2E0160, /* unsigned 32-bit: 1 converted to SDR, 2 kept as HDR output, 4 converted at quarter size, 0 neither */
  kZelPropertyRunWhiteBalanceGains = 0x2E0200, /* four signed 32-bit gains R, G1, G2, B, 1024 neutral */
  kZelPropertyRunExtraGains =
      0x2E0201, /* second set of white-balance gains that two camera models need, 1024 neutral */
  kZelPropertyRunExtraCompanionGains = 0x2E0202, /* gains that go with the second set, 1024 neutral */
  kZelPropertyRunPreviewGains = 0x2E0212,        /* white-balance gains of fast previews, 1024 neutral */
  kZelPropertyRunPackageGains = 0x2E0213, /* white-balance gains of the planes stored in a package file, 1024 neutral */
  kZelPropertyRunGainClipLevel =
      0x2E0215, /* unsigned 32-bit: highest level after white balance; absent counts as 65535 */
  kZelPropertyRunPackageClipLevels =
      0x2E0216, /* three unsigned 32-bit clip levels R, G, B of the planes stored in a package file */
  kZelPropertyRunSensorLevel =
      0x2E0275, /* sensor level from which the shadow and highlight steps take their clip points */
  kZelPropertyRunHueAxisTable = 0x2E0276,  /* eight records of 32 bytes with the limits of the hue axes */
  kZelPropertyLensEntry = 0x2E0300,        /* vignetting, chromatic-aberration and distortion points of the lens */
  kZelPropertyCompactLensEntry = 0x2E0301, /* lens-correction data of the older compact cameras */
  kZelPropertyRunRestorationProfile =
      0x2E0302, /* ten doubles: gains of the lens-aberration restoration from the centre outwards */
  kZelPropertyRunRestorationProfileRadius = 0x2E0303, /* double: radius to which that profile reaches, in millimetres */
  kZelPropertyRunRestorationGainTable = 0x2E0304, /* 33 signed 32-bit: gains of the lens-aberration restoration from the
                                                     optical centre outwards; computed */
  kZelPropertyRunProcessRatio = 0x2E0350, /* unsigned 32-bit: 1 full, 2 half, 3 quarter, 4 eighth size, 0 free scale */
  kZelPropertyRunFreeScale = 0x2E0351,    /* double: scale of the run where the process ratio is 0, 1.0 by default */
  kZelPropertyRunThumbnailToneTable =
      0x2E0400, /* tone table of thumbnails, 1024 unsigned 32-bit from 0 to 1023; only names the kind of table */
  kZelPropertyRunThumbnailToneTable12To14 =
      0x2E0401, /* tone table of thumbnails from 12 to 14 bits, 1024 unsigned 32-bit; only names the kind of table */
  kZelPropertyRunThumbnailChromaTable = 0x2E0402, /* colour-difference table of thumbnails, 2048 signed 32-bit from
                                                     -1023 to 1023; only names the kind of table */
  kZelPropertyRunThumbnailUserCurve =
      0x2E0403, /* the user's tone curve for thumbnails, 1024 unsigned 32-bit; only names the kind of table */
  kZelPropertyRunVignettingTable =
      0x2E0404, /* relative illumination by distance from the optical centre, signed 32-bit in millionths */
  kZelPropertyRunDistortionTable = 0x2E0405, /* distortion by distance from the optical centre, signed 32-bit */
  kZelPropertyRunToneTable = 0x2E0500,       /* main tone table of RAW images, 131072 unsigned 32-bit */
  kZelPropertyRunToneTable12To14 = 0x2E0501, /* tone table from 12 to 14 bits, 131072 unsigned 32-bit */
  kZelPropertyRunChromaTable = 0x2E0502,     /* colour-difference table, 65536 signed 32-bit from -32767 to 32767 */
  kZelPropertyRunUserCurve =
      0x2E0503, /* the user's tone curve for RAW images, 65536 unsigned 32-bit; only names the kind of table */
  kZelPropertyRunToneGainTable = 0x2E0504, /* gain table that belongs to the main tone table, 131072 unsigned 32-bit */
  kZelPropertyRunToneTable14To14 =
      0x2E0505, /* tone table from 14 to 14 bits, 16384 unsigned 32-bit; only names the kind of table */
  kZelPropertyRunHDRToneTable = 0x2E0506,      /* tone table of HDR mode, 131072 unsigned 32-bit */
  kZelPropertyRunCopyStampHistory = 0x2E0510,  /* copy-stamp edits at the scale of the run, history object */
  kZelPropertyRunDustDeleteHistory = 0x2E0511, /* dust-delete edits at the scale of the run, history object */
  kZelPropertyRunPartAdjustmentHistory1 =
      0x2E0551, /* edits of part-adjustment group 1 at the scale of the run, history object */
  kZelPropertyRunPartAdjustmentHistory2 =
      0x2E0552, /* edits of part-adjustment group 2 at the scale of the run, history object */
  kZelPropertyRunPartAdjustmentHistory3 =
      0x2E0553, /* edits of part-adjustment group 3 at the scale of the run, history object */
  kZelPropertyRunPartAdjustmentHistory4 =
      0x2E0554, /* edits of part-adjustment group 4 at the scale of the run, history object */
  kZelPropertyRunPartAdjustmentHistory5 =
      0x2E0555, /* edits of part-adjustment group 5 at the scale of the run, history object */
  kZelPropertyRunPartAdjustmentHistory6 =
      0x2E0556, /* edits of part-adjustment group 6 (moire reduction) at the scale of the run, history object */
  kZelPropertyUnused2E0600 = 0x2E0600, /* never written; only a debugging dump would read it */
  kZelPropertyRunCurveSegments1 =
      0x2E0700, /* tone curve of the Lookset in segments: four unsigned 32-bit, then 17 knots */
  kZelPropertyRunCurveSegments2 = 0x2E0701,     /* second curve of newer cameras in the same form */
  kZelPropertyRunExposure = 0x2E0710,           /* exposure compensation in EV before it goes into the levels */
  kZelPropertyRunColorSpace = 0x2E0711,         /* colour space id that the run develops into */
  kZelPropertyRunLooksetProfile = 0x2E0712,     /* ICC profile of the custom Lookset or of the camera model */
  kZelPropertyUnused2E0713 = 0x2E0713,          /* never written, read by nothing */
  kZelPropertySpecialProcessingPath = 0x2E0810, /* system setting, wide text: kept, read by nothing */
  kZelPropertyModelParameters =
      0x2E0F00, /* develop parameters of the camera model: colour matrices, weights, output range */
  kZelPropertyModelCurves = 0x2E0F01,      /* curve points and levels of the camera model, ordinary and HDR */
  kZelPropertyModelLevelPoints = 0x2E0F02, /* curve points and middle level of the camera model, from which the model
                                              level record as shot is made */
  kZelPropertyModelCameraParameterData = 0x2E0F03, /* lens-data block that comes with the camera models */
  kZelPropertyModelNoiseReductionDefaults =
      0x2E0F04, /* two doubles of the camera model: luminance and chrominance noise reduction as shot */
  kZelPropertyModelSharpnessDefaults =
      0x2E0F05, /* two doubles of the camera model: sharpness fineness and threshold as shot where the file has none */
  kZelPropertyModelRestorationValue =
      0x2E0F06, /* value of the camera model for the lens-aberration restoration; absent counts as 32 */
  kZelPropertyModelSharpening = 0x2E0F07,      /* sharpening parameters of the camera model */
  kZelPropertyModelMovieParameters = 0x2E0F08, /* parameters of the camera model that RAW movie frames take over */
  kZelPropertyModelToneParameters =
      0x2E0F09, /* highlight compression of the tone tables and limits of the highlight correction */
  kZelPropertyModelShadowHighlight =
      0x2E0F0A, /* shadow and highlight steps of the camera model: sizes, smoothing, thresholds */
  kZelPropertyModelAutoBrightness = 0x2E0F0B, /* automatic brightness of the camera model: ranges, targets, limits */
  kZelPropertyModelBlock0F0C = 0x2E0F0C,      /* parameters of the camera model; read by nothing */
  kZelPropertyModelBayerNoiseReduction =
      0x2E0F0D,                          /* noise reduction on Bayer data: five doubles, then an enable word */
  kZelPropertyModelBlock0F0E = 0x2E0F0E, /* parameters of the camera model; read by nothing */
  kZelPropertyModelReferenceNoiseReduction = 0x2E0F0F, /* two doubles of the camera model: luminance and chrominance
                                                          noise reduction of the Lira reference image */
  kZelPropertyRunRawSizeScale = 0x2E0F40,              /* scale of the RAW size in 1/256: 256, 208 or 128 */
  kZelPropertyRunHDRInformation = 0x2E0FF0, /* code values and luminance of middle grey and maximum in HDR output */
  kZelPropertyUnused2E0FF9 = 0x2E0FF9,      /* never written, read by nothing */
  kZelPropertyRunSpecialProcessingRecord =
      0x2E0FFA,                                /* what the special processing was given, handed out with its image */
  kZelPropertyUnused2EFF01 = 0x2EFF01,         /* wide text; never written, read by nothing */
  kZelPropertyUnused2EFF02 = 0x2EFF02,         /* wide text; never written, read by nothing */
  kZelPropertyUnused2EFF03 = 0x2EFF03,         /* wide text; never written, read by nothing */
  kZelPropertyUnused2EFF04 = 0x2EFF04,         /* wide text; never written, read by nothing */
  kZelPropertyRunDumpFolder = 0x2EFF05,        /* folder for text dumps of the tone tables */
  kZelPropertyRunDumpMode = 0x2EFF06,          /* 0 no dumps, 2 writes the tone tables into the dump folder */
  kZelPropertyRunDemosaicOnly = 0x2EFF07,      /* 1 ends the run after demosaicing */
  kZelPropertyUnused2EFF11 = 0x2EFF11,         /* never written, read by nothing */
  kZelPropertyModelHDRTables = 0x2EFF12,       /* 65536 doubles and, from byte 1394968 on, a colour grid for HDR mode */
  kZelPropertyRunChromaLimitTable0 = 0x2EFF20, /* replaces chroma limit table 0; bytes after these do not count */
  kZelPropertyRunChromaLimitTable1 = 0x2EFF21, /* replaces chroma limit table 1; bytes after these do not count */
  kZelPropertyRunChromaLimitTable2 = 0x2EFF22, /* replaces chroma limit table 2; bytes after these do not count */
  kZelPropertyRunChromaLimitTable3 = 0x2EFF23, /* replaces chroma limit table 3; bytes after these do not count */
  kZelPropertyRunHDRFullScale = 0x2EFF30,      /* 1 fixes the levels of HDR output at full scale */
  kZelPropertyRunLevelRecord = 0x2EFF31, /* level record with the levels of the Lookset, before exposure goes into it */
  kZelPropertyRunCloudImageMode =
      0x2EFF40, /* 0x10001 hands out the developed image without the steps that follow development */
  kZelPropertyRunScalesHighlightRamps =
      0x2F0060, /* non-zero scales the highlight correction by the white level; absent counts as 1 */
  kZelPropertyRunSIMDPriority =
      0x2F0070, /* 1 uses scalar kernels where there is a choice, any other value vector kernels */
  kZelPropertyUnused2F0071 = 0x2F0071, /* never written, read by nothing */
  kZelPropertyDebugFolder = 0x2F0080,  /* wide text: second debugging folder; none unless a debugging hook sets it */
  kZelPropertyHostValue1 =
      0x2F0090, /* system setting, unsigned 32-bit: a number that the host keeps here; read by nothing else */
  kZelPropertyHostValue2 =
      0x2F0091, /* system setting, unsigned 32-bit: a second number that the host keeps here; read by nothing else */
  kZelPropertyRunDecodeFailed = 0x2F0099, /* 1 when the RAW data could not be decoded */
  kZelPropertyRunProcessingRecord =
      0x3E0010,                          /* processing record of the sub-engine: one unsigned 32-bit, then 128 bytes */
  kZelPropertyImageValidRect = 0x3E0100, /* valid area of an image in pixels */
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
