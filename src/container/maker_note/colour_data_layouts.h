// Where each layout of the colour data keeps its parts. All places are bytes from the start of the record.
#pragma once

#include <cstdint>
#include <span>

namespace zel {

enum class TemperatureForm : uint8_t {
  FiveWords,        // as the white-balance record has them
  NoSecondKey,      // without the second one
  NoSecondKeyLast,  // the same, ratios first
};

struct ColorDataLayout {
  uint16_t words;          // that the record must hold
  uint16_t referenceSets;  // six sets of levels
  uint16_t presets[8];
  uint16_t carryKnots;      // 6 words
  uint16_t brightnessKeys;  // 6 words
  uint16_t brightness;      // 2 words
  uint16_t outputBase;      // 2 words
  TemperatureForm temperatureForm;
  uint16_t temperatures;
  uint16_t correctionSet;  // from here on 0 means that the layout has no such part
  uint16_t alternativeSet;
  uint16_t shiftSteps;  // 3 words
  uint16_t words848;    // 2 words
  uint16_t sets852[2];
  uint16_t words868;         // 8 words
  uint16_t blackLevels;      // 4 words
  uint16_t smallRawOffsets;  // 4 words
  uint16_t calibration;
  uint16_t extra;
  uint8_t headGroups;  // how many groups of words near the start go into kZelPropertyColorDataWords
};

// Numbered as in the table of colour_data_layouts.cpp.
enum ColorDataLayoutID : uint8_t {
  kColorData1 = 1,
  kColorData2,
  kColorData3,
  kColorData4,
  kColorData5,
  kColorData6,
  kColorData7,
  kColorData8,
  kColorData9,
  kColorData10,
  kColorData11,
  kColorData12,
  kColorData13,
  kColorData14,
  kColorData15,
  kColorData16,
  kColorData17,
  kColorData18
};
const ColorDataLayout& GetColorDataLayout(ColorDataLayoutID id);

struct ColorDataCamera {
  ColorDataLayoutID layout;
  uint16_t fixedWhiteLevel;                                     // 0: the record tells it
  uint16_t whiteLevel, clipLevel, hdrWhiteLevel, hdrClipLevel;  // 0: none
  bool zeroMeansFull;                                           // a word of 0 stands for the highest level
  uint16_t referenceLevel;                                      // 0: none
  uint16_t referenceOffset;                                     // taken off its word
  std::span<const uint32_t> modelKeys;
};

}  // namespace zel
