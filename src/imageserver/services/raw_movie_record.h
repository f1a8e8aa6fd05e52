// The record that ZelCreateRawMovieParam makes.
#pragma once

#include "ZelCore.h"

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
