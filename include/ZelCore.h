/*
 * ZelCore: a photo development engine behind a flat C interface.
 *
 * Everything a host needs stands in this file: result codes, enumerations, records, functions and property ids.
 * Text is UTF-16 in 16-bit units; "A" entries take UTF-8. A handle owns one reference: release it with ZelRelease.
 */
#ifndef ZELCORE_H
#define ZELCORE_H

#include <stddef.h>
#include <stdint.h>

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
    kZelError_NotInitialized = 2,       /* the library is not initialised */
    kZelError_OutOfMemory = 3,          /* out of memory, or a required object was not created */
    kZelError_Stopped = 5,              /* stopped through the progress callback */
    kZelError_BadSignature = 6,         /* bad signature or version of serialised data */
    kZelError_NotSupported = 7,         /* wrong kind of object, property absent, or not supported */
    kZelError_NoPackageServer = 8,      /* no image server could be made on a package stream */
    kZelError_ModuleMissing = 10,       /* a module, entry or handle that the operation calls on is absent */
    kZelError_PartMissing = 12,         /* a part that the operation needs is absent */
    kZelError_DataMissing = 13,         /* required data are missing */
    kZelError_FileNotRead = 14,         /* the file could not be read */
    kZelError_ImageFileNotOpened = 32,  /* the image file cannot be opened for storing settings in it */
    kZelError_FileNotFound = 34,        /* file not found */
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
  uint32_t word36;
  uint32_t score;                   /* faces below 500 do not count */
  uint32_t spaceWidth, spaceHeight; /* the size to which the corners belong */
} ZelFaceInfo;

/* ---- Codes ------------------------------------------------------------------------------------------------------- */

/* Which picture of a file is asked for. */
enum {
  kZelImageSrc_Unknown = -1,
  kZelImageSrc_FullView = 0,
  kZelImageSrc_Thumbnail = 1,
  kZelImageSrc_Preview = 2,
  kZelImageSrc_DCFThumbnail = 3
};
typedef int32_t kZelImageSrc;

ZEL_ENUM(kZelProcessSequenceType){kZelProcessSequenceType_Normal = 0,
                                  kZelProcessSequenceType_Decode = 1,
                                  kZelProcessSequenceType_CVX = 2,
                                  kZelProcessSequenceType_FastPreview = 3,
                                  kZelProcessSequenceType_LensPreview = 4,
                                  kZelProcessSequenceType_CopyStamp = 5,
                                  kZelProcessSequenceType_RGBHistogram = 6,
                                  kZelProcessSequenceType_RAWHistogram = 7,
                                  kZelProcessSequenceType_RGBClick = 8,
                                  kZelProcessSequenceType_PrepareHilightShadowParameter = 9,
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
    kZelImageType_BGR8 = 13,    kZelImageType_RGBPlus16 = 30,    /* red, green, blue and a fourth channel */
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
  uint32_t rowBytes;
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

/* A tone curve on a scale from 0 to 255. The first point is its lower end, the last its upper end. */
typedef struct ZelToneCurvePoint {
  uint32_t x, y;
} ZelToneCurvePoint;
typedef struct ZelToneCurve {
  uint32_t bitDepth; /* 8 */
  uint32_t inputMin, inputMax;
  uint32_t outputMin, outputMax;
  uint32_t pointCount; /* 2 to 16 */
  ZelToneCurvePoint points[16];
} ZelToneCurve;

/* The value of kZelPropertyToneCurveSet. Read it, change its curves, write it back. */
typedef struct ZelToneCurveSet {
  uint32_t mode;          /* 0: the master curve acts on each channel, 1: on luminance, others: not at all */
  uint32_t interpolation; /* 0: smooth, others: straight lines */
  ZelToneCurve master, red, green, blue;
} ZelToneCurveSet;

/* The value of kZelPropertyColorAdjustRed to ...Magenta: what becomes of the colours around one hue. */
typedef struct ZelHueAxisChange {
  double hue;                   /* degrees */
  double saturation, luminance; /* -10 takes all away, 10 doubles */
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

/* The six values of HDR tone mapping; ZelHDRInitializePresetParameter fills them. */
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

/* Starts the library; every other function but the array functions and ZelCopyObject needs it. 2 when it runs. */
ZEL_API ZelError ZelInitializeSDK(void);
/* Ends the library. Release all objects first. */
ZEL_API ZelError ZelTerminateSDK(void);
/* Starts the library; flag 1 reports every object to the monitoring module, when the host has loaded one. */
ZEL_API ZelError ZelInitializeSDK2(uint32_t flags);

/* ---- Objects ----------------------------------------------------------------------------------------------------- */

/* Adds a reference and answers the new count; 0 for an object that is none. */
ZEL_API uint32_t ZelRetain(ZelHandle object);
/* Gives a reference back and answers the new count; at 0 the object is gone. */
ZEL_API uint32_t ZelRelease(ZelHandle object);
/* Sets the callback to which long operations of this object report. */
ZEL_API ZelError ZelSetProgressCallback(ZelHandle object, ZelProgressCallback callback, uint32_t option, void* context);
/* Makes a copy of an object, when its kind can be copied. */
ZEL_API ZelError ZelCopyObject(ZelHandle object, ZelHandle* copy);

/* ---- System settings and resources ------------------------------------------------------------------------------- */

/* Reads a setting of the whole library. */
ZEL_API ZelError ZelGetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
/* Changes a setting of the whole library. */
ZEL_API ZelError ZelSetSystemPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, const void* data);
/* Merges the settings of the whole library into a recipe. */
ZEL_API ZelError ZelGetSystemRecipe(ZelHandle recipe);
/* Merges a recipe into the settings of the whole library. */
ZEL_API ZelError ZelSetSystemRecipe(ZelHandle recipe);
/* Names the folder in which settings of read-only pictures are kept. */
ZEL_API ZelError ZelSetSystemTemporaryPath(const ZelWChar* path);
/* Chooses where ZelCommitRecipe stores settings. */
ZEL_API ZelError ZelSetSystemRecipeCommitMode(uint32_t mode);
/* Appends the looksets that a file offers beyond the standard ones: names to one array, ids to the other. */
ZEL_API ZelError ZelGetAdditionalLooksetArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
/* Gives a picture a lookset from a file. */
ZEL_API ZelError ZelSetLooksetFile(ZelHandle imageServer, const ZelWChar* path);
/* Keeps settings for each lookset apart (1) or shares them (0). */
ZEL_API ZelError ZelSetSettingsPerLookset(uint32_t flag);
/* Sets the colour profile of a picture's own lookset; null takes it away. */
ZEL_API ZelError ZelSetLooksetUserProfile(ZelHandle imageServer, ZelHandle profile);
/* Appends the white-balance modes that a file offers beyond the standard ones. */
ZEL_API ZelError ZelGetAdditionalWhiteBalanceArray(ZelHandle imageServer, ZelHandle names, ZelHandle ids);
/* Names the folder that holds the data for restoring lens aberrations. */
ZEL_API ZelError ZelSetClarivexDataPath(const ZelWChar* path);
/* Reads the camera and lens data again. */
ZEL_API ZelError ZelRefreshResourceData(void);
/* Hands the current camera and lens data to an opened picture. */
ZEL_API ZelError ZelRefreshEachResourceData(ZelHandle imageServer);
/* Names the folder for logs of dust deletion. */
ZEL_API ZelError ZelSetDDDLogFileOutputFolderpath(const ZelWChar* path);
/* Switches the image log on: 513 and 514 choose what is written, 0 changes nothing. */
ZEL_API ZelError ZelSetImageLogInfo(uint32_t mode, const ZelWChar* path);
/* Switches the log of develop parameters on and names its folder. */
ZEL_API ZelError ZelSetImageParameterLogFolder(uint32_t reserved, const ZelWChar* path);

/* ---- Properties and streams -------------------------------------------------------------------------------------- */

/* Tells the type (ZelValueType) and the byte size of a property. */
ZEL_API ZelError ZelGetPropertySize(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t* valueType,
                                    uint32_t* size);
/* Reads a property. */
ZEL_API ZelError ZelGetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size, void* buffer);
/* Changes a property. For one that holds an object `data` is the object's handle, of which a copy is kept. */
ZEL_API ZelError ZelSetPropertyData(ZelHandle object, ZelPropertyID id, uint32_t index, uint32_t size,
                                    const void* data);
/* As ZelCreateFileStream, with a path in UTF-8. */
ZEL_API ZelError ZelCreateFileStreamA(const char* path, ZelFileCreation creation, ZelFileAccess access,
                                      ZelHandle* stream);
/* Makes a stream on a file; it is opened when first used. */
ZEL_API ZelError ZelCreateFileStream(const ZelWChar* path, ZelFileCreation creation, ZelFileAccess access,
                                     ZelHandle* stream);
/* Makes a stream on the host's own memory, which must outlive it. */
ZEL_API ZelError ZelCreateMemoryStreamFromPointer(void* buffer, uint32_t size, ZelHandle* stream);
/* Makes a stream in memory that grows when written to. */
ZEL_API ZelError ZelCreateMemoryStream(uint32_t size, ZelHandle* stream);
/* Answers the memory of a memory stream, or the path object of a file stream. */
ZEL_API ZelError ZelGetPointer(ZelHandle stream, void** pointer);
/* Lets another object share the value of a property. */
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
/* Opens a stream; without it, each call opens and closes the file. */
ZEL_API ZelError ZelOpen(ZelHandle stream);
/* Closes a stream; the next call opens it again. */
ZEL_API ZelError ZelClose(ZelHandle stream);
/* Tells the state of a property: 0 off, 1 on. */
ZEL_API ZelError ZelGetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t* state);
/* Switches a property on or off without touching its value. */
ZEL_API ZelError ZelSetPropertyState(ZelHandle object, ZelPropertyID id, uint32_t state);
/* Tells whether a property has the value with which it started. */
ZEL_API ZelError ZelIsPropertyDefaultValue(ZelHandle object, ZelPropertyID id, uint32_t* flag);

/* ---- Settings of one request, caches and GPU --------------------------------------------------------------------- */

/* Makes the settings of one request, for ZelProcessImageEx and ZelProcessImageWithImageEx. */
ZEL_API ZelError ZelCreateProcessImageInfo(ZelHandle* info);
/* Drops what a picture keeps for later requests, as if its cache level were the given one for a moment. */
ZEL_API ZelError ZelReleaseCache(ZelHandle imageServer, uint32_t mode);
/* Sets the priority of the work: 1 to 7, 4 is normal. */
ZEL_API ZelError ZelSetDevelopThreadPriority(ZelHandle info, uint32_t priority);
/* Sets the quality of the work. */
ZEL_API ZelError ZelSetDevelopQuality(ZelHandle info, uint32_t quality);
/* Sets the ratio at which a preview is developed. */
ZEL_API ZelError ZelSetPreviewRatio(ZelHandle info, uint32_t ratio);
/* Sets the number of threads; 0xFFFFFFFF lets the library choose. */
ZEL_API ZelError ZelSetDevelopThreadCount(ZelHandle info, uint32_t count);
/* Sets how pictures are held in memory. */
ZEL_API ZelError ZelSetImageMemoryMode(ZelHandle info, uint32_t mode);
/* Sets how a picture is reduced while it is developed; 1 lets the library choose by the size asked for. */
ZEL_API ZelError ZelSetImageReductionMode(ZelHandle info, uint32_t mode);
/* Sets how much a picture keeps for later requests: 0 nothing, 1 some, 2 all. */
ZEL_API ZelError ZelSetMemoryCacheLevel(ZelHandle imageServer, uint32_t level);
/* Sets the way in which vector instructions are preferred. */
ZEL_API ZelError ZelSetSIMDPriority(ZelHandle info, uint32_t priority);
/* Sets the quality of HDR work. */
ZEL_API ZelError ZelSetHDRQuality(ZelHandle info, uint32_t quality);
/* Tells whether pictures can be developed on the GPU now: that needs a GPU module and kZelPropertyUseGPU. */
ZEL_API ZelError ZelCanUseGPUAcceleration(uint32_t* flag);
/*
 * Sets whether this request uses the GPU: 0 no, 1 yes or no picture, 2 yes or else without it. It counts for ordinary
 * develops of the full view of RAW files, but not in HDR mode, with retouching, at a RAW size or for the newest
 * cameras.
 */
ZEL_API ZelError ZelSetGPUAccelerationMode(ZelHandle info, uint32_t mode);
/* Tells whether the GPU of this machine is supported. */
ZEL_API ZelError ZelIsSupportedGPU(uint32_t* flag);
/* Keeps off the GPU until ZelResumeGPUAcceleration. */
ZEL_API ZelError ZelSuspendGPUAcceleration(void);
/* Ends ZelSuspendGPUAcceleration. */
ZEL_API ZelError ZelResumeGPUAcceleration(void);

/* ---- Image servers and processing -------------------------------------------------------------------------------- */

/* Opens the photo in a stream. The image server keeps a stream of its own. */
ZEL_API ZelError ZelCreateImageServer(ZelHandle stream, ZelHandle* imageServer);
/* Not supported: answers 7. */
ZEL_API ZelError ZelGetImageSourceList(ZelHandle imageServer, ZelHandle* list);
/* Develops a rectangle of the photo to a picture of the given size. */
ZEL_API ZelError ZelProcessImage(ZelHandle imageServer, kZelImageSrc source, kZelProcessLV level, tagZelRect rect,
                                 tagZelSize size, ZelHandle* image);
/* Goes on from an image that an earlier level made. */
ZEL_API ZelError ZelProcessImageWithImage(ZelHandle imageServer, ZelHandle input, kZelProcessLV level, tagZelRect rect,
                                          tagZelSize size, ZelHandle* image);
/* Tells size, channels and bits of a picture. */
ZEL_API ZelError ZelGetImageInfo(ZelHandle image, ZelImageInfo* info);
/* Writes the pixels of a picture in the given layout, each row filled up to rowBytes. */
ZEL_API ZelError ZelOutputImageToStream(ZelHandle image, ZelImageType type, uint32_t rowBytes, ZelHandle stream);
/* As ZelCreateImageServer; the second argument is not used. */
ZEL_API ZelError ZelCreateImageServerEx(ZelHandle stream, uint32_t reserved, ZelHandle* imageServer);
/* Keeps a function and its context with a photo. */
ZEL_API ZelError ZelSetObjectEventHandler(ZelHandle imageServer, ZelFunction callback, void* context);
/* Answers what ZelSetObjectEventHandler kept; each output may be null. */
ZEL_API ZelError ZelGetObjectEventHandler(ZelHandle imageServer, ZelFunction* callback, void** context);
/* As ZelProcessImage, with the kind of work and the settings of this request (or null). */
ZEL_API ZelError ZelProcessImageEx(ZelHandle imageServer, kZelImageSrc source, kZelProcessSequenceType sequence,
                                   kZelProcessLV level, tagZelRect rect, tagZelSize size, ZelHandle info,
                                   ZelHandle* image);
/* As ZelProcessImageWithImage, with the kind of work and the settings of this request (or null). */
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
/* Copies an image that is stored in the file, byte for byte, to a stream: 0 the main one, 1 to 3 smaller ones. */
ZEL_API ZelError ZelGetEmbeddedImage(ZelHandle imageServer, uint32_t index, ZelHandle stream);

/* ---- Recipes ----------------------------------------------------------------------------------------------------- */

/* Makes an empty recipe: a set of settings. */
ZEL_API ZelError ZelCreateRecipe(ZelHandle* recipe);
/* Sets how a recipe behaves when it is pasted. */
ZEL_API ZelError ZelSetPasteRecipeAttribute(ZelHandle recipe, uint32_t attribute);
/* Merges a recipe (null resets) into a photo, another recipe or the settings of one request. */
ZEL_API ZelError ZelSetRecipe(ZelHandle recipe, ZelHandle target);
/* Writes an object to a stream. */
ZEL_API ZelError ZelSerialize(ZelHandle object, ZelHandle stream);
/* Reads an object back from a stream. */
ZEL_API ZelError ZelDeserialize(ZelHandle stream, ZelHandle object);
/* Gives a photo the settings that were copied from another one. */
ZEL_API ZelError ZelPasteRecipe(ZelHandle recipe, ZelHandle imageServer);
/* Replaces all settings of a photo, another recipe or the settings of one request. */
ZEL_API ZelError ZelReplaceRecipe(ZelHandle recipe, ZelHandle target);
/* Tells whether a recipe can be pasted. */
ZEL_API ZelError ZelCanPasteRecipe(ZelHandle recipe, ZelHandle imageServer, uint32_t mode, uint32_t* flag);
/* Fills an existing recipe with all settings of a photo. */
ZEL_API ZelError ZelGetFullRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Fills an existing recipe with what the host has changed. */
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
/* Fills an existing recipe with the settings that a photo starts with. */
ZEL_API ZelError ZelGetDefaultRecipe(ZelHandle imageServer, ZelHandle recipe);
/* Takes a photo back to the settings of the camera. */
ZEL_API ZelError ZelRevertRecipeToCaptured(ZelHandle imageServer);
/* Takes one setting back to that of the camera. */
ZEL_API ZelError ZelRevertRecipeItemToCaptured(ZelHandle imageServer, ZelPropertyID id);
/* Takes a photo back to the settings stored in its file. */
ZEL_API ZelError ZelRevertRecipeToLastSaved(ZelHandle imageServer);
/* Tells whether there are settings that the file does not hold yet. */
ZEL_API ZelError ZelIsRecipeModified(ZelHandle imageServer, uint32_t* flag);
/* Stores the settings of a photo in its file. */
ZEL_API ZelError ZelCommitRecipe(ZelHandle imageServer);
/* Hands what one photo has worked out to another one of the same file. */
ZEL_API ZelError ZelCopyCacheData(ZelHandle source, ZelHandle target);
/* Takes the settings that decide the size back to those of the camera. */
ZEL_API ZelError ZelRevertRecipeItemOfSizeToCaptured(ZelHandle imageServer);
/* Tells whether the JPEG inside the file looks as the photo would be developed. */
ZEL_API ZelError ZelCanUseEmbeddedJpegForPreview(ZelHandle imageServer, uint32_t* flag);
/* As ZelIsRecipeModified; the mode chooses what counts. */
ZEL_API ZelError ZelIsRecipeModifiedEx(ZelHandle imageServer, uint32_t mode, uint32_t* flag);
/* Appends the ids of the settings in which two recipes differ to an existing number array. */
ZEL_API ZelError ZelCompareRecipes(ZelHandle recipe, ZelHandle other, uint32_t reserved, ZelHandle ids);
/* Does nothing. */
ZEL_API ZelError ZelRemoveCopyProhibitionPropertyArray(ZelHandle object);
/* Takes the value of a setting away. */
ZEL_API ZelError ZelRemoveProperty(ZelHandle recipe, ZelPropertyID id);
/* Tells whether one setting is the same in two recipes. */
ZEL_API ZelError ZelIsSameRecipe(ZelHandle recipe, ZelHandle other, ZelPropertyID id, uint32_t* flag);
/* Tells whether two recipes have the same settings, looking at the ids of the array only. */
ZEL_API ZelError ZelIsSameRecipeWithComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag);
/* Tells whether two recipes have the same settings but for the ids of the array. */
ZEL_API ZelError ZelIsSameRecipeWithNonComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids,
                                                       uint32_t* flag);

/* ---- Pictures ---------------------------------------------------------------------------------------------------- */

/* Tells a photo or a recipe of which kind its file is (ZelFileKind). */
ZEL_API ZelError ZelSetImageType(ZelHandle object, uint32_t kind);
/* Makes a picture from rows of rowBytes bytes in a stream, or an empty one without a stream. */
ZEL_API ZelError ZelCreateImage(ZelImageType type, ZelHandle stream, tagZelSize size, uint32_t rowBytes,
                                ZelHandle* image);
/* Makes a picture without pixels. */
ZEL_API ZelError ZelCreateNullImage(ZelHandle* image);
/* Cuts a rectangle out of a picture. */
ZEL_API ZelError ZelPartialImage(ZelHandle image, tagZelRect rect, ZelHandle* partial);
/* Makes a copy of another size. */
ZEL_API ZelError ZelResizeImage(ZelHandle image, tagZelSize size, uint32_t method, ZelHandle* resized);
/* Makes a copy of another size from a rectangle of a picture. */
ZEL_API ZelError ZelPartialImageWithResize(ZelHandle image, tagZelRect rect, tagZelSize size, ZelHandle* resized);
/* Turns a picture by 0, 90, 180 or 270 degrees and then by a fine angle; fullSize (may be null) receives the size. */
ZEL_API ZelError ZelRotateImage(ZelHandle image, uint32_t quarterTurn, double angle, uint64_t reserved,
                                tagZelSize* fullSize, ZelHandle* rotated);
/* Makes a picture that has a size but no content. */
ZEL_API ZelError ZelCreateDummyImage(tagZelSize size, ZelHandle* image);
/* Makes the small copy from which a RAW histogram is counted. */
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
/* Answers where the samples of a channel start; the picture keeps them. */
ZEL_API ZelError ZelGetImageBufferPointer(ZelHandle image, ZelChannel channel, void** pointer);
/* Brings the pixels of a picture into another order; channels: 0 as they are, 1 red first, 2 blue first. */
ZEL_API ZelError ZelConvertImagePixelOrder(ZelHandle image, ZelPixelOrder order, uint32_t channels);
/* Sets the part of a picture that counts. */
ZEL_API ZelError ZelSetImageValidRect(ZelHandle image, tagZelRect rect);
/* Lets ZelSerialize write the pixels packed (1) or plain (0). */
ZEL_API ZelError ZelSetImageAutomaticEncoding(ZelHandle image, uint32_t flag);
/* Finds a point of the captured image in the developed one. */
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

/* Appends the rectangles of the captured image that must be developed to redraw a part of the display. */
ZEL_API ZelError ZelGetProcessRectArrayForDisplayRect(ZelHandle imageServer, tagZelFRect displayRect, ZelHandle rects);
/* Tells whether white balance can be set by a click. */
ZEL_API ZelError ZelCanClickWhiteBalance(ZelHandle imageServer, uint32_t* flag);
/* Fills an existing recipe with the white balance that makes the clicked point grey. */
ZEL_API ZelError ZelGetClickWhiteBalanceRecipe(ZelHandle imageServer, tagZelPoint point, uint32_t trimIndex,
                                               ZelHandle displayed, ZelHandle recipe);
/* Tells whether the tone curves can be set by a click. */
ZEL_API ZelError ZelCanClickRGBGamma(ZelHandle imageServer, uint32_t* flag);
/* Fills an existing recipe with the tone curves that make the clicked colour grey. */
ZEL_API ZelError ZelGetClickRGBGammaRecipe(ZelHandle imageServer, uint32_t reserved, const ZelClickedColor* color,
                                           ZelHandle recipe);
/* Fills an existing recipe with the settings whose ids are in a number array. */
ZEL_API ZelError ZelGetPartialRecipe(ZelHandle imageServer, ZelHandle ids, ZelHandle recipe);
/* Fills an existing recipe with groups of settings (ZelPropertyGroup) of a photo or a recipe. */
ZEL_API ZelError ZelGetGroupRecipe(ZelHandle object, ZelHandle groups, ZelHandle recipe);
/* Prepares white balance by click; the last two arguments are not used. */
ZEL_API ZelError ZelCalculateClickWhiteBalance(ZelHandle imageServer, int32_t reserved1, uint64_t reserved2);
/* Counts the histogram of a RAW picture into the given number of bins. */
ZEL_API ZelError ZelCalculateRawHistogram(ZelHandle imageServer, uint32_t reserved, ZelHandle image, int32_t binCount,
                                          double* bins);
/* Works out automatic settings ahead of a request: one property id, or 0 for all that are due. */
ZEL_API ZelError ZelSetupProcessParameter(ZelHandle imageServer, ZelPropertyID item, ZelHandle image, ZelHandle object,
                                          ZelHandle info);
/* As ZelSetupProcessParameter, for settings that need several images. */
ZEL_API ZelError ZelSetupProcessParameterEx(ZelHandle imageServer, ZelPropertyID item, ZelHandle images, ZelHandle info,
                                            ZelHandle* results);
/* Tells whether ZelSetupProcessParameter has something to do. */
ZEL_API ZelError ZelIsSetupProcessParameterNeeded(ZelHandle imageServer, uint32_t* flag);

/* ---- Retouching and cropping ------------------------------------------------------------------------------------- */

/* Starts retouching with the copy stamp. */
ZEL_API ZelError ZelStartCopyStampProcess(ZelHandle imageServer);
/* Ends retouching and keeps what was done. */
ZEL_API ZelError ZelEndCopyStampProcess(ZelHandle imageServer);
/* Sets shape and size of the brush. */
ZEL_API ZelError ZelSetCopyStampMask(ZelHandle imageServer, uint32_t shape, uint32_t size);
/* Copies what lies at the source over the destination. */
ZEL_API ZelError ZelApplyCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint source, tagZelPoint destination);
/* Goes on with the last stamp along a line. */
ZEL_API ZelError ZelApplyLineCopyStamp(ZelHandle imageServer, ZelHandle image, tagZelPoint start, tagZelPoint end);
/* Removes a speck of dust at a point: mode 0 or 1. */
ZEL_API ZelError ZelApplyDustReduction(ZelHandle imageServer, ZelHandle image, uint32_t mode, tagZelPoint point);
/* Removes the dust that the camera has recorded. */
ZEL_API ZelError ZelApplyDustDeleteData(ZelHandle imageServer, ZelHandle image);
/* Tells what can be done next; each output may be null. */
ZEL_API ZelError ZelGetCopyStampCapability(ZelHandle imageServer, uint32_t* canDeleteDust, uint32_t* canUndo,
                                           uint32_t* canRevert, uint32_t* canRedo, uint32_t* canApplyAll);
/* Takes all retouching back; the image may be null. */
ZEL_API ZelError ZelRevertCopyStamp(ZelHandle imageServer, ZelHandle image);
/* Takes the last edit back. */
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
/* Starts the running kind of retouching again. */
ZEL_API ZelError ZelResetCopyStampProcess(ZelHandle imageServer);
/* Starts retouching: 0 copy stamp, 1 local adjustments, 2 from a second image. */
ZEL_API ZelError ZelStartCopyStampProcessEx(ZelHandle imageServer, uint32_t mode);
/* Sets the brush of the running kind of retouching. */
ZEL_API ZelError ZelSetCopyStampMaskEx(ZelHandle imageServer, uint32_t shape, uint32_t size, uint32_t strength);
/* Brushes a local adjustment onto a point and renders it into the image. */
ZEL_API ZelError ZelApplyPartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                   tagZelPoint point);
/* Goes on with the last local adjustment along a line. */
ZEL_API ZelError ZelApplyLinePartStamp(ZelHandle imageServer, ZelHandle images, ZelHandle* image, tagZelRect offset,
                                       tagZelPoint point);
/* As ZelApplyCopyStamp, copying from a second image when there is one. */
ZEL_API ZelError ZelApplyCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                             tagZelPoint source, tagZelPoint destination);
/* As ZelApplyLineCopyStamp, copying from a second image when there is one. */
ZEL_API ZelError ZelApplyLineCopyStampWith2Image(ZelHandle imageServer, ZelHandle image, ZelHandle secondImage,
                                                 tagZelPoint start, tagZelPoint end);
/* Tells how many groups of local adjustments there are. */
ZEL_API ZelError ZelGetPartAdjustmentGroupCount(ZelHandle imageServer, uint32_t* count);
/* Chooses the group that the next brush strokes belong to: 1 to 6. */
ZEL_API ZelError ZelSelectPartAdjustmentGroup(ZelHandle imageServer, uint32_t group);
/* Tells whether a point lies inside the straightened photo. */
ZEL_API ZelError ZelCropRotateCheckPosition(ZelHandle imageServer, tagZelPoint point, uint32_t* inside);
/* Moves a point to the nearest place inside the straightened photo. */
ZEL_API ZelError ZelCropRotateAdjustPosition(ZelHandle imageServer, uint64_t reserved, tagZelPoint* point);
/* Moves a trimming rectangle into the straightened photo. */
ZEL_API ZelError ZelCropRotateAdjustXY(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
/* Shrinks a trimming rectangle into the straightened photo. */
ZEL_API ZelError ZelCropRotateAdjustWH(ZelHandle imageServer, tagZelRect reserved, tagZelRect* rect);
/* Leaves the circle as it is. */
ZEL_API ZelError ZelCropRotateAdjustCircularMask(ZelHandle imageServer, ZelCircularMask reserved, void* mask);

/* ---- Colour profiles --------------------------------------------------------------------------------------------- */

/* Makes a memory stream with the ICC profile of a picture's colour space. */
ZEL_API ZelError ZelCopyICCProfileDataFromImage(ZelHandle image, ZelHandle* stream);
/* Paints clipped shadows and highlights; each of the two warnings has a switch, a threshold and a colour. */
ZEL_API ZelError ZelApplyWarningColorToImage(ZelHandle image, uint32_t enable1, uint32_t bits1, uint32_t threshold1,
                                             const ZelWarningColor* color1, uint32_t enable2, uint32_t bits2,
                                             uint32_t threshold2, const ZelWarningColor* color2);
/* Shows a picture as a printer with this profile would print it. */
ZEL_API ZelError ZelApplySimulationProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Brings a picture into the colours of an output device. */
ZEL_API ZelError ZelApplyDeviceProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Tells the colour space of a picture (ZelColorSpace). */
ZEL_API ZelError ZelGetImageColorSpace(ZelHandle image, uint32_t* colorSpace);
/* Copies the path of the ICC profile of a colour space; length counts characters, and 100 tells that it was cut. */
ZEL_API ZelError ZelCopyColorSpaceProfilePath(ZelColorSpace colorSpace, uint32_t length, ZelWChar* buffer);
/* Brings a picture into another colour space. */
ZEL_API ZelError ZelConvertImageColorSpace(ZelHandle image, ZelColorSpace colorSpace);
/* Brings a picture into the colours of a monitor. */
ZEL_API ZelError ZelApplyMonitorProfile(ZelHandle image, uint32_t intent, const ZelWChar* path);
/* Turns an HDR picture (1) into an ordinary one (0). */
ZEL_API ZelError ZelConvertImageHDRProcessMode(ZelHandle image, uint32_t mode);

/* ---- Writing picture files --------------------------------------------------------------------------------------- */

/* Writes a picture as JPEG (quality 0 to 10) or TIFF; the thumbnail may be null. */
ZEL_API ZelError ZelEncodeImage(ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format, uint32_t quality,
                                const ZelWChar* path);
/* As ZelEncodeImage and also as HEIF, with the rating and model of a photo and Exif data when exifFlag is 1. */
ZEL_API ZelError ZelEncodeImageEx(ZelHandle source, ZelHandle image, ZelHandle thumbnail, ZelEncodeFormat format,
                                  uint32_t quality, uint32_t exifFlag, uint32_t exifSize, const void* exif,
                                  const ZelWChar* path);

/* ---- HDR, double exposures and merging --------------------------------------------------------------------------- */

/* Copies a rectangle of a picture into another one. */
ZEL_API ZelError ZelMergeImage(ZelHandle source, tagZelRect rect, ZelHandle destination, tagZelPoint point);
/* Tells whether two photos can be combined into a double exposure. */
ZEL_API ZelError ZelCanRAWExpComposite(ZelHandle imageServer, ZelHandle other, uint32_t* flag);
/* Combines two pictures into a double exposure. */
ZEL_API ZelError ZelExpComposite(ZelHandle image, ZelHandle other, tagZelRect rect, tagZelPoint offset, uint32_t flag,
                                 uint32_t mode, double weight, ZelProgressCallback callback, void* context,
                                 ZelHandle* composite);
/* Makes an HDR server, which merges up to three photos. */
ZEL_API ZelError ZelCreateHDRServer(ZelHandle* hdrServer);
/* Adds a photo; sameSize (may be null) becomes 1 while all of them have one size. */
ZEL_API ZelError ZelSetHDRImageServer(ZelHandle hdrServer, ZelHandle imageServer, uint32_t* sameSize);
/* Merges the photos; aligned (may be null) becomes 1 when they could be aligned. */
ZEL_API ZelError ZelCreateHDRImage(ZelHandle hdrServer, uint32_t align, ZelHDRProgressCallback callback, void* context,
                                   uint32_t* aligned);
/* Makes an ordinary picture from the merged one. */
ZEL_API ZelError ZelHDRApplyToneMapping(ZelHandle hdrServer, const ZelHDRToneParameter* parameter, uint32_t preview,
                                        tagZelRect rect, tagZelSize size, ZelHandle* image);
/* Fills the tone-mapping values with a preset: 0 to 4. */
ZEL_API ZelError ZelHDRInitializePresetParameter(uint32_t preset, ZelHDRToneParameter* parameter);

/* ---- Focus stacking ---------------------------------------------------------------------------------------------- */

/* Tells whether two photos can belong to one series: 0 yes, 81 no. */
ZEL_API ZelError ZelCanFocusStacking(ZelHandle imageServer, ZelHandle other, ZelProgressCallback callback,
                                     void* context);
/* Aligns the next picture of the series to the reference. */
ZEL_API ZelError ZelFSImageRegistration(ZelHandle reference, ZelHandle image, ZelFSHandler* handler,
                                        ZelHandle* adjusted, ZelHandle* aligned, ZelProgressCallback callback,
                                        void* context);
/* Finds out where an aligned picture is the sharpest one so far. */
ZEL_API ZelError ZelFSCreateCompositMask(ZelFSHandler* handler, ZelHandle image, ZelHandle* mask, ZelHandle givenMask,
                                         ZelHandle* alignedMask, ZelProgressCallback callback, void* context);
/* Puts the sharp parts of a picture into the stacked one. */
ZEL_API ZelError ZelFSImageCombine(ZelFSHandler* handler, ZelHandle mask, ZelHandle source, ZelHandle reference,
                                   ZelHandle* combined, ZelProgressCallback callback, void* context);
/* Starts a series; the array of its photos may be null. */
ZEL_API ZelError ZelFSinitHandler(ZelFSHandler* handler, ZelHandle imageServers, uint64_t value, uint64_t reserved);
/* Ends a series. */
ZEL_API ZelError ZelFSterminateHandler(ZelFSHandler* handler);
/* Keeps the alignment of a series in a cache object, which can be serialised. */
ZEL_API ZelError ZelFSSetCacheObjectParam(ZelHandle cache, const ZelFSHandler* handler);
/* Takes the alignment of a series back from a cache object. */
ZEL_API ZelError ZelFSSetHandlerParam(ZelFSHandler* handler, ZelHandle cache);
/* Makes a cache object. */
ZEL_API ZelError ZelFSAllocCacheObject(ZelHandle* cache);
/* Aligns two pictures as one shot of the series was, for retouching. */
ZEL_API ZelError ZelFSRetouchRegistration(ZelHandle image, ZelHandle other, ZelFSHandler* handler, ZelHandle* adjusted,
                                          ZelHandle* aligned, uint32_t index, ZelProgressCallback callback,
                                          void* context);
/* Adapts the settings of the photo that shows the stacked picture. */
ZEL_API ZelError ZelFSAdjustRecipe(ZelHandle imageServer);
/* Cuts a picture to the area that all shots cover. */
ZEL_API ZelError ZelFSCropActiveArea(const ZelFSHandler* handler, ZelHandle image, ZelHandle* cropped);

/* ---- RAW movies, lens data, package files, cloud mode ------------------------------------------------------------ */

/*
 * Makes the ZelRawMovieParam from which a player develops a frame of a RAW movie itself; 7 for other files. The blocks
 * are what the frame tells about itself, each a TIFF structure: type 0 the main tags, 1 Exif, 2 and 3 the maker note;
 * type 4 holds metadata records. Without blocks the last frame counts.
 */
ZEL_API ZelError ZelCreateRawMovieParam(ZelHandle imageServer, ZelRawMovieFrame frame, uint32_t blockCount,
                                        const uint32_t* blockTypes, const uint32_t* blockSizes, void* const* blocks,
                                        void** record, uint32_t* size);
/* Frees such a record. */
ZEL_API ZelError ZelReleaseRawMovieParam(void* record, uint32_t size);
/* Appends lens restoration data to a package file and stores its settings. */
ZEL_API ZelError ZelOutputQIPFromCVXData(uint64_t reserved, ZelHandle restorationStream, ZelHandle packageStream);
/* Prepares a package file: stores camera and lens data and its settings in it. */
ZEL_API ZelError ZelSetupQIPFile(const ZelWChar* path);
/* Hands camera parameter data of the host to the library, which then prefers them. */
ZEL_API ZelError ZelSetQMLensData(const void* data, uint32_t size);
/* Hands lens restoration data of the host to the library. */
ZEL_API ZelError ZelSetCVXLensData(const void* data, uint32_t size);
/* Sets the cloud mode of one request. */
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
  /* Image and shooting attributes */
  kZelPropertyFileKind = 0x10000, /* kind of the image file: 1 JPEG, 2 ORW, 4 RAW in TIFF, 6 OR2, 7 OR3, 8 RAW movie, 16
                                     TIFF, 17 TIFF with 16 bits, 18 HEIF, 0 unknown */
  kZelPropertyModelID = 0x10001,  /* camera model id */
  kZelPropertyOrientation = 0x10002,        /* clockwise turn in degrees: 0, 90, 180 or 270 */
  kZelPropertyFineRotation = 0x10003,       /* fine rotation in degrees, added to the orientation */
  kZelPropertyCaptureDateText = 0x10005,    /* date and time of the shot as text with its terminator */
  kZelPropertyCaptureTime = 0x10007,        /* time of the shot in milliseconds since 1970, made from local time */
  kZelPropertyCameraName = 0x10008,         /* camera model name, 8-bit text (hosts read it as wide text) */
  kZelPropertyLensName = 0x10009,           /* lens name, 8-bit text (hosts read it as wide text) */
  kZelPropertyISOSpeed = 0x1000A,           /* ISO speed of the shot */
  kZelPropertyExposureTime = 0x1000B,       /* exposure time in seconds */
  kZelPropertyFNumber = 0x1000C,            /* f-number of the shot */
  kZelPropertyFocalLength = 0x1000D,        /* focal length of the shot in millimetres */
  kZelPropertyCaptureSubSecond = 0x1000E,   /* digits after the second of the time of the shot, as a whole number */
  kZelPropertyHighlightRangeMode = 0x10010, /* 1 normal shot, 2 shot with extended highlight range */
  kZelPropertyQuarterTurn = 0x10015, /* unsigned 32-bit, only written: 0 turns the image a quarter to the left, 1 to the
                                        right; goes into the pending rotation */
  kZelPropertyResolvedLooksetID = 0x10016, /* unsigned 32-bit: the Lookset id, where as shot and the user slots are
                                              replaced by the Lookset behind them; computed */
  kZelPropertyPendingRotation = 0x10018, /* quarter turns asked for and not yet added to the orientation, in degrees */
  kZelPropertyUserLooksetName =
      0x10020, /* name of the user Lookset stored in the file, 8-bit text (hosts read it as wide text) */
  kZelPropertyCustomLooksetName =
      0x10021, /* name of the custom Lookset read from a preset file, 8-bit text (hosts read it as wide text) */
  kZelPropertyBodySerialNumber =
      0x10023, /* serial number of the camera body, 8-bit text (hosts read it as wide text) */
  kZelPropertyRecordedISOSpeed = 0x10026,          /* ISO speed as first read from the file */
  kZelPropertyRecordedExposureTime = 0x10027,      /* exposure time in seconds as first read from the file */
  kZelPropertyRecordedFNumber = 0x10028,           /* f-number as first read from the file */
  kZelPropertyRecordedFocalLength = 0x10029,       /* focal length in millimetres as first read from the file */
  kZelPropertyCameraMake = 0x10030,                /* camera maker, 8-bit text */
  kZelPropertySoftware = 0x10031,                  /* program that wrote the file, 8-bit text */
  kZelPropertyBitsPerSample = 0x10040,             /* bits per sample of a TIFF image */
  kZelPropertySampleFormat = 0x10041,              /* TIFF sample format; absent counts as 1 */
  kZelPropertyPhotometricInterpretation = 0x10042, /* TIFF photometric interpretation; absent counts as 2 */
  kZelPropertyRestorationFileID = 0x10050, /* number of the lens-aberration restoration file of the lens, unsigned
                                              32-bit although the type says text */
  kZelPropertyLensTypeCode = 0x10060,      /* lens type: 1, 3, 5 or 6; 0 unknown; 3 allows a teleconverter */
  kZelPropertyAssumedLensType = 0x10061,   /* lens type that counts while the lens type code is 0; as shot the lens type
                                              code, or 3 when that is 0 */
  kZelPropertyTeleconverterInfo = 0x10062, /* two unsigned 32-bit: 1 when the lens type is unknown; 1 for a 1.4x, 2 for
                                              a 2x teleconverter, 0 none; computed */
  kZelPropertyTeleconverterFactor =
      0x10065,                  /* ten times the teleconverter's factor: 14 or 20; absent counts as 65535 */
  kZelPropertyRating = 0x10100, /* rating in stars */
  kZelPropertyRatingCompanion =
      0x10101, /* signed word kept, copied and reset together with the rating; nothing interprets it */
  kZelPropertyColorSpace =
      0x10200, /* colour space id of the developed image: 1 sRGB, 2 to 5 further working spaces; 0 takes the file's */
  kZelPropertyUnused10201 = 0x10201, /* 0 as shot; kept in recipes, read by nothing */
  kZelPropertySourceColorSpace =
      0x10202, /* colour space id that the file's own pixels have; hosts read 48 when an ICC profile is embedded */
  kZelPropertyHDRMode = 0x10250, /* 1 HDR development, 0 ordinary; always 1 for HEIF files */
  kZelPropertyDevelopWholeImage =
      0x10255, /* non-zero develops the whole image first and cuts the asked rectangle from it */
  kZelPropertyImageFilePath = 0x10300,   /* path of the image file, wide text with its terminator */
  kZelPropertyMainImageOffset = 0x10350, /* low 32 bits of the main image's position in the file, minus 1 */
  kZelPropertyRawSizeCode = 0x10400,     /* RAW size to develop: 1 full, 2 scaled by 0.8125, 3 scaled by 0.5 */
  kZelPropertyDevelopSupported =
      0x10F00,                 /* 1 when the engine can develop the file; hosts may write 0 to switch development off */
  kZelPropertyIsRaw = 0x10F01, /* unsigned 32-bit: 1 for RAW file kinds, else 0; computed */
  kZelPropertyIsNeutralColor = 0x10F02, /* 1 when the camera marked the shot as neutral in colour; white balance and
                                           lens corrections are then not offered */
  kZelPropertyHasDualPhotodiodeImage =
      0x10F03, /* 1 when the file holds a second main image from the sensor's second photodiodes */
  kZelPropertyDevelopForbidden = 0x10F05, /* non-zero when the camera marked the file as not to be developed */
  kZelPropertyDevelopOffKeepOrientation =
      0x10F06, /* unsigned 32-bit, only written: 1 switches development off but keeps the orientation */
  kZelPropertyIsMultiFrameRaw = 0x10F07, /* 1 when the RAW file holds a series of frames, one of which is selected */
  kZelPropertyShotSetting =
      0x10F08, /* setting of the newest cameras' RAW files below ISO 819200; non-zero forces full RAW size, 0 off */
  kZelPropertyUseLiraReference = 0x10F09,  /* 1 develops a reference image first and hands it to the Lira correction */
  kZelPropertyIsLooksetVariant1 = 0x10F10, /* 1 when the camera's variant code of the shot is 1 */
  kZelPropertyUnused10F20 = 0x10F20,       /* kept in recipes, read by nothing */
  kZelPropertyHasLensData = 0x10F50,       /* 1 when lens-correction data exist for the lens */
  kZelPropertyRestorationAvailable = 0x10F51, /* 1 when lens-aberration restoration data exist for the lens */
  kZelPropertyRestorationDataMissing =
      0x10F52,                         /* 1 when restoration is switched on at full RAW size but its data are missing */
  kZelPropertyHasICCProfile = 0x10F55, /* 1 when the file embeds an ICC profile */
  kZelPropertyHasDistortionModes = 0x10F60, /* 1 for the few lenses whose distortion correction has a choice of modes */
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
  kZelPropertyImageLimitedMode = 0x10FF3, /* unsigned 32-bit: the limited mode for one image only */

  /* Development settings */
  kZelPropertyExposureCompensation = 0x20001, /* exposure compensation in EV */
  kZelPropertyWhiteBalanceMode = 0x20101, /* 255 as shot, 9 colour temperature, 0xFFFFFFFF clicked sample; 0 to 5, 8 and
                                             23 use the camera's stored levels */
  kZelPropertyColorTemperature = 0x20102, /* colour temperature in kelvin, used by white-balance mode 9 */
  kZelPropertyTintShift = 0x20105,        /* fine shift of the white balance along the tint; 0 none */
  kZelPropertyTemperatureShift = 0x20106, /* fine shift of the white balance along the colour temperature; 0 none */
  kZelPropertyClickWhiteBalanceLevels =
      0x20107, /* four signed 32-bit levels R, G1, G2, B worked out from the clicked sample, 1024 neutral */
  kZelPropertyWhiteBalanceShift =
      0x20108, /* two doubles, temperature shift then tint shift; stored as those two settings */
  kZelPropertyClickWhiteBalanceSample =
      0x20125, /* clicked sample: bit depth, then R, G1, G2, B, all unsigned 32-bit; four zeros mean automatic */
  kZelPropertyClickWhiteBalanceRecord = 0x20126, /* white-balance record of the image in which the sample was clicked */
  kZelPropertyLinearTone = 0x20200,              /* 1 develops with a straight tone curve */
  kZelPropertyWhiteBalanceOnly = 0x20210, /* 1 makes the RAW stage apply white balance alone, without tone tables */
  kZelPropertyLinearRawStage = 0x20220,   /* non-zero makes the RAW stage use its linear kernel */
  kZelPropertyCameraToneTables =
      0x20221, /* 1 develops the as-shot Lookset with tone tables made from the camera's curve points */
  kZelPropertyLooksetID = 0x20301, /* 129 standard, 130 portrait, 131 landscape, 132 neutral, 133 exact, 134 monochrome,
                                      135, 136 fine, 240 as shot, 33 to 35 user slots, 255 custom file */
  kZelPropertyLevelRecord =
      0x20302, /* doubles: bit depth, black, white, middle, output low and high, point count, up to 16 curve points */
  kZelPropertyLooksetContrast = 0x20303, /* contrast step of the Lookset, 0 normal */
  kZelPropertyLooksetColor1 =
      0x20304, /* first of two colour steps that go into the colour tables of the Lookset, 0 normal */
  kZelPropertyLooksetColor2 =
      0x20305, /* second of two colour steps that go into the colour tables of the Lookset, 0 normal */
  kZelPropertyMonochromeToning = 0x20306,   /* toning of the monochrome Lookset: 0 none, 1 to 4 */
  kZelPropertyMonochromeFilter = 0x20307,   /* colour filter of the monochrome Lookset: 0 none, 1 to 4 */
  kZelPropertySharpnessStrength = 0x20308,  /* strength of the RAW sharpening (sharpness mode 1) */
  kZelPropertySharpnessFineness = 0x20309,  /* fineness of the RAW sharpening */
  kZelPropertySharpnessThreshold = 0x2030A, /* threshold of the RAW sharpening */
  kZelPropertyShadow = 0x2030B,             /* above 0 lifts the shadows, 0 none */
  kZelPropertyHighlight = 0x2030C,          /* below 0 holds the highlights back, 0 none */
  kZelPropertySharpnessMode = 0x20310, /* 1 RAW sharpening by strength, fineness and threshold, 0 output sharpness only;
                                          state 0 switches sharpening off */
  kZelPropertyOutputSharpness = 0x20311, /* strength of the sharpening after development (sharpness mode 0) */
  kZelPropertyRawAutoBrightness =
      0x20350, /* names the automatic brightness and contrast analysis of a RAW image when a host asks for it */
  kZelPropertyToneCurveSet = 0x20400, /* the tone curves, a ZelToneCurveSet */
  kZelPropertyModelLevelRecord =
      0x20401, /* level record with the camera model's curve points, from which automatic brightness starts */
  kZelPropertyChannelToneCurves =
      0x20407, /* red, green and blue tone curve of 152 bytes each; older layout, folded into the tone-curve set */
  kZelPropertyToneCurveBrightness = 0x20410, /* brightness of the master tone curve, -100 to 100 */
  kZelPropertyToneCurveContrast = 0x20411,   /* contrast of the master tone curve, -100 to 100 */
  kZelPropertyAutoBrightness = 0x20500, /* automatic brightness and contrast: 0 weak, 1 normal, 2 strong, 0xFFFFFFFF
                                           none; state 1 switches it on */
  kZelPropertyUnused20501 = 0x20501,    /* 1 as shot; kept in recipes, read by nothing */
  kZelPropertyUnused20502 = 0x20502,    /* 0.0 as shot; kept in recipes, read by nothing */
  kZelPropertyTkrRecord = 0x20505,  /* camera record of the Tkr correction; its first word 1 allows the correction */
  kZelPropertyLiraRecord = 0x20506, /* camera record of the Lira correction; 1 at byte 288 allows the correction */
  kZelPropertyColorDataTable = 0x20507, /* 586 unsigned 16-bit words of the camera's colour data; a develop run answers
                                           its image-array flag (4 bytes) instead */
  kZelPropertyLiraReferenceRecord =
      0x20508, /* camera record of the Lira correction with reference image; non-zero at byte 270 allows it */
  kZelPropertyLuminanceNoiseReduction = 0x20600,   /* strength 0 to 20 */
  kZelPropertyChrominanceNoiseReduction = 0x20601, /* strength 0 to 20 */
  kZelPropertyPackagePlanes =
      0x20610, /* state 1 develops a package file from the planes stored at its end; the value itself stays 0.0 */
  kZelPropertyDecodeOption = 0x20650,         /* option word handed to the decoder of the image file, 0 normal */
  kZelPropertyColorMoireReduction = 0x20670,  /* level 1 to 5; -1 and 0 off; state 1 switches it on */
  kZelPropertySubjectDistance = 0x20701,      /* subject distance of the lens corrections, 0 nearest to 10 farthest */
  kZelPropertyVignettingCorrection = 0x20702, /* strength in percent; state 1 switches it on */
  kZelPropertyChromaticAberrationCorrection = 0x20703, /* strength in percent; state 1 switches it on */
  kZelPropertyPurpleFringeCorrection = 0x20704,        /* 1 removes purple fringes */
  kZelPropertyDistortionCorrection = 0x20705,          /* strength in percent; state 1 switches it on */
  kZelPropertyRestorationAmount =
      0x20706, /* strength of the lens-aberration restoration, 0 to 100; state 1 switches it on */
  kZelPropertyChromaticAberrationRed = 0x20707,  /* extra linear shift of red against green, 0 none */
  kZelPropertyChromaticAberrationBlue = 0x20708, /* extra linear shift of blue against green, 0 none */
  kZelPropertyDistortionMode =
      0x20709, /* 0 to 4, only for lenses with a choice of modes; 1 uses the focal-length override */
  kZelPropertyFocalLengthOverrideFraction =
      0x2070A,                                 /* focal-length override as a fraction 0 to 1 of the allowed range */
  kZelPropertyDiffractionCorrection = 0x2070B, /* 1 corrects diffraction */
  kZelPropertyCopyStampActive =
      0x20800, /* 1 when the copy-stamp history holds an active stamp; state 0 leaves stamps out */
  kZelPropertyDustDeleteActive =
      0x20801, /* non-zero when the dust-delete history has records; state 0 leaves dust deletion out */
  kZelPropertyPartAdjustmentState =
      0x20802, /* twelve unsigned 32-bit: groups 1 to 6 have edits, groups 1 to 6 are switched on */
  kZelPropertyHueRotation = 0x20900,       /* hue rotation of the developed image in degrees */
  kZelPropertySaturation = 0x20901,        /* saturation of the developed image in percent, 100 unchanged */
  kZelPropertyColorAdjustRed = 0x20910,    /* a ZelHueAxisChange for hues 345 to 15 degrees */
  kZelPropertyColorAdjustOrange = 0x20911, /* hue, saturation and luminance change (doubles) of hues 15 to 45 degrees */
  kZelPropertyColorAdjustYellow = 0x20912, /* hue, saturation and luminance change (doubles) of hues 45 to 75 degrees */
  kZelPropertyColorAdjustGreen = 0x20913, /* hue, saturation and luminance change (doubles) of hues 75 to 165 degrees */
  kZelPropertyColorAdjustAqua = 0x20914, /* hue, saturation and luminance change (doubles) of hues 165 to 210 degrees */
  kZelPropertyColorAdjustBlue = 0x20915, /* hue, saturation and luminance change (doubles) of hues 210 to 255 degrees */
  kZelPropertyColorAdjustPurple =
      0x20916, /* hue, saturation and luminance change (doubles) of hues 255 to 300 degrees */
  kZelPropertyColorAdjustMagenta =
      0x20917, /* hue, saturation and luminance change (doubles) of hues 300 to 345 degrees */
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
  kZelPropertyDualPhotodiodeSharpening =
      0x20B10, /* double, -6 to 6, 0 as shot; RAW files with a second picture, above half size and at full quality. With
                  state 1 what lies so many pixels apart in the two halves of the light gets sharper, the rest softer */
  kZelPropertyDualPhotodiodeSharpeningLevel =
      0x20B12, /* double, 0 (nothing) to 100, 5 as shot: how much; its state 1 switches that sharpening on too */
  kZelPropertyDualPhotodiodeLevel = 0x20B20, /* 0.0 as shot; with state 1 of this or the next two a develop answers 7 */
  kZelPropertyDualPhotodiodeLevelRegion =
      0x20B21, /* image area that belongs to the dual-photodiode level; (-1, -1, 0, 0) none */
  kZelPropertyDualPhotodiodeRegion =
      0x20B30, /* image area of a further dual-photodiode processing; (-1, -1, 0, 0) none */
  kZelPropertyPartAdjustmentBrightness = 0x20C10,  /* brightness of a part-adjustment group, -100 to 100 */
  kZelPropertyPartAdjustmentContrast = 0x20C12,    /* contrast of a part-adjustment group, -100 to 100 */
  kZelPropertyPartAdjustmentHueRotation = 0x20C20, /* hue rotation of a part-adjustment group in degrees */
  kZelPropertyPartAdjustmentSaturation = 0x20C22,  /* saturation of a part-adjustment group in percent, 100 unchanged */
  kZelPropertyPartAdjustmentMoireReduction =
      0x20C30, /* moire reduction of part-adjustment group 6 in fifths: 0 off, 5 full; state 1 switches it on */
  kZelPropertyFrameSelection =
      0x20C40, /* frame of a multi-frame RAW file, unsigned 32-bit: frame count, 0, last frame, selected frame */
  kZelPropertyToneCurveRow =
      0x20C41, /* row of the built-in curves mixed into the tone segments of the newest cameras, 0 none */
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
  kZelPropertyThumbnailSize = 0x30001, /* width and height (unsigned 32-bit) of the thumbnail image, turned and
                                          corrected like the full image's size; computed */
  kZelPropertyTrimmedSize = 0x30002, /* width and height (unsigned 32-bit) of the full image, not trimmed: index 0 after
                                        distortion correction, orientation and fine rotation, -1 after distortion
                                        correction only, -2 without fine rotation, -3 as recorded; computed */
  kZelPropertyPreviewSize = 0x30003, /* width and height (unsigned 32-bit) of the preview image, turned and corrected
                                        like the full image's size; computed */
  kZelPropertyDCFThumbnailSize = 0x30004, /* width and height (unsigned 32-bit) of the embedded DCF thumbnail, turned
                                             and corrected like the full image's size; computed */
  kZelPropertyTrimRect = 0x30100,         /* trimming rectangle: x, y signed, width, height unsigned 32-bit; kept in the
                                             geometry record, no recipe holds a value */
  kZelPropertyAspectSetting =
      0x30101, /* aspect ratio of the trimming: 0 free, 1 custom, 2 1:1, 3 3:2, 4 2:3, 5 4:3, 6 3:4 and so on to 16 */
  kZelPropertyAspectRatio = 0x30102, /* width and height of the custom aspect ratio, two doubles */
  kZelPropertyRecipeEndEntry =
      0x30103, /* three unsigned 32-bit 0, 0, 8; its empty entry closes every serialised recipe */
  kZelPropertyUnrotatedFrame =
      0x30150, /* rectangle of the unrotated image inside the rotated one: x, y, width, height 32-bit; computed */
  kZelPropertyImageGeometryWord =
      0x30200, /* unsigned 32-bit attribute that an image carries along; nothing interprets it */
  kZelPropertyImageGeometryRect = 0x30202, /* rectangle attribute that an image carries along; nothing interprets it */
  kZelPropertyDistortionScale =
      0x30300, /* double: scale that distortion correction gives the image, 1.0 without correction; computed */
  kZelPropertyDistortionMaximum =
      0x30301, /* largest distortion strength offered: 120.0 with lens data, else 100.0; computed */
  kZelPropertyDistortionMinimum =
      0x30302, /* smallest distortion strength offered: -20.0 with lens data, else 0.0; computed */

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
  kZelPropertyWorkerCount =
      0xF0523, /* system setting, unsigned 32-bit: number of worker threads, 0 as many as processors */
  kZelPropertyRestorationActive = 0xF0525, /* unsigned 32-bit: 1 when the lens-aberration restoration is on, above 0 and
                                              possible for the image; computed */
  kZelPropertyFaceInfo = 0xF0530,          /* faces found in the image, face array object; never saved */
  kZelPropertyHDRModeSupport = 0xF0541, /* four unsigned 32-bit: file kind and model id asked about (0 the image's own),
                                           1 when the model has HDR mode, 1 when it is one of the newest; computed */
  kZelPropertyUseStoredLensEntry = 0xF0550, /* system setting: 0 ignores the lens-correction entry stored in the file */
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
  kZelPropertyRawBlackLevels = 0x1E0040,    /* four signed 32-bit black levels R, G1, G2, B */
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
  kZelPropertyCachedOpticalCenterX =
      0x1FF570, /* optical-centre offset after distortion correction in pixels; valid at state 1 */
  kZelPropertyCachedOpticalCenterY =
      0x1FF571, /* optical-centre offset after distortion correction in pixels; valid at state 1 */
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
  kZelPropertyOffersHDRMode = 0x1FF583,     /* 1 when the image can be developed in HDR mode */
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
  kZelPropertySpecialProcessingPath = 0x2E0810, /* system setting, wide text: path that the special processing uses */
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

static_assert(sizeof(tagZelRect) == 16 && sizeof(tagZelFRect) == 32 && sizeof(tagZelPoint) == 8);
static_assert(sizeof(tagZelFPoint) == 16 && sizeof(tagZelSize) == 8 && sizeof(tagZelRational) == 8);
static_assert(sizeof(tagZelAFFrame) == 36 && sizeof(ZelFaceInfo) == 52);
static_assert(sizeof(ZelToneCurve) == 152 && sizeof(ZelToneCurveSet) == 616 && sizeof(ZelHueAxisChange) == 24);
static_assert(sizeof(ZelImageDetail) == 192 && sizeof(ZelRawMovieFrame) == 20 && sizeof(ZelFSHandler) == 625928);
#endif

#endif
