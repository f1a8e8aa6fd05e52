/* The engine's inner ids: what files record, what recipes hold in their stored form, and the values of a develop run.
   Modules use some of them; a host seldom needs one. ZelCore.h includes this in the middle of its enumeration of ids:
   include that. */
/* clang-format off */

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

  /* Edit data and object-valued properties */
  kZelPropertyTotalRotation =
      0xF0001, /* double: orientation plus fine rotation in degrees; computed, images store it */
  kZelPropertyGeometryRecord =
      0xF0100, /* committed trimming: rectangle and the image size, rotation and lens settings it belongs to */
  kZelPropertyImageAttributeWord =
      0xF0300, /* unsigned 32-bit attribute that an image carries along, 2 at first; nothing interprets it */
  kZelPropertySkipColorProfiles = 0xF0410, /* 1 makes the colour-profile steps pass the image through */
  kZelPropertyCustomLookset = 0xF0500,     /* custom colour and tone preset, preset object */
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
  kZelPropertyRunDecodeFailed = 0x2F0099, /* 1 when the RAW data could not be decoded */
  kZelPropertyRunProcessingRecord =
      0x3E0010,                          /* processing record of the sub-engine: one unsigned 32-bit, then 128 bytes */
  kZelPropertyImageValidRect = 0x3E0100, /* valid area of an image in pixels */
