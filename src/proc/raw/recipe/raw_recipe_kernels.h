// What the RAW stage does to each pixel: white balance, exposure, tone curves and colours that fade towards black and
// white. Free functions on planes; raw_recipe_settings.cpp fills the parameters from a run.
//
// Whole groups of eight columns, counted from the first one, round quotients down; what is left of a row, and the forms
// that say so, cut them off towards zero. Developed pictures are compared byte for byte, so both ways have to stay.
#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "base/geometry.h"
#include "base/plane.h"
#include "proc/raw/raw_values.h"

namespace zel {

// How the gains of the white balance apply: the data have them already, as 1/1024, or against other gains that the data
// got before.
enum class RawGainUse { None, Gain, Ratio };

inline constexpr int32_t kRawLevels = 131072;
inline constexpr int32_t kRawToneEntries = kRawLevels + 1;

// A tone table for every value from 0 to kRawLevels, whatever form the table of the run has.
using RawToneTable = std::array<int32_t, kRawToneEntries>;

// Limits that shrink with the distance from the optical centre, as the correction of vignetting does with the data.
struct RawRadialLimits {
  int32_t blend = 0;  // 0 to 1024; 0 switches it off
  double scale = 1;   // from pixels to entries of the table
  double x = 0, y = 0;
  const uint32_t* gains = nullptr;  // 14000 entries, 1000000 is neutral
};

struct RawHdrTables;

}  // namespace zel

// Channels come in the order red, green, blue.
struct ZelRawRecipeKernelParams {
  bool whiteBalanceOnly = false;

  zel::RawGainUse gainUse = zel::RawGainUse::None;
  std::array<int32_t, 3> gains{1024, 1024, 1024}, divisors{1024, 1024, 1024};
  zel::WhiteRange white;
  int32_t scale = 512;            // of all channels, in 1/512
  int32_t exposurePercent = 100;  // these two only steer how far colours fade
  int32_t exposureGain = 1024;

  struct Limits {
    int32_t whiteBalance = 65535;
    int32_t balanced = 32767;
    int32_t rebuilt = 32767;
    std::array<int32_t, 3> chroma{32767, 32767, 32767};
    std::array<int32_t, 3> exposure{32767, 32767, 32767};
  } limits;
  int32_t toneInputCap = 32767;
  int32_t chromaTermCap = 32767;
  zel::RawRadialLimits radial;

  // Colour differences from the balanced channels, and the channels back from them.
  int32_t redFromRed = 0, redFromBlue = 0, blueFromRed = 0, blueFromBlue = 0;  // 1/1024
  std::array<int32_t, 3> base{};                                               // 1/1024
  int32_t redGainPositive = 128, redGainNegative = 128;                        // 1/128
  int32_t blueGainPositive = 128, blueGainNegative = 128;
  // What each developed colour difference takes from the other; more when that one is negative.
  int32_t crossU = 0, crossV = 0, crossNegativeU = 0, crossNegativeV = 0;

  std::array<int32_t, 3> luminance{1224, 2404, 468};  // 1/4096
  std::array<int32_t, 3> minimumWeights{1024, 1024, 1024};
  std::array<int32_t, 3> toneOffsets{};

  bool indexByMinimum = false;  // colours fade by the smallest channel, not by the luminance
  bool darkChroma = false;      // less colour in the shadows, in one of three ways
  int32_t darkChromaMode = 0;   // 1, 3 or 255
  bool boostU = false;
  bool addToneOffsets = false;
  // Of all but the first cameras: negative values pass the second tone curve mirrored, and the larger colour difference
  // steers both.
  bool chromaByMagnitude = false;
  bool chromaTableIsGain = false;

  // Tables live as long as the step. Those of 1024 entries hold gains in 1/1024.
  const zel::RawToneTable* firstTone = nullptr;
  const zel::RawToneTable* secondTone = nullptr;
  const int32_t* chroma = nullptr;       // 65536 entries for -32768 and up
  const uint16_t* saturation = nullptr;  // 32768 entries in 1/128; null: neutral
  const uint16_t* luminanceLimit = nullptr;
  const uint16_t* greenBlueLimit = nullptr;
  const uint16_t* greenRedLimit = nullptr;  // 2047 entries for -1023 and up
  // Where those three still hold what they hold for black: up to an entry, green to red on both sides of its middle.
  struct LevelLimits {
    int32_t luminanceTo = 0, greenRedFrom = 0, greenRedTo = 0, greenBlueTo = 0;
    bool everywhere() const { return luminanceTo == 1024 && greenRedTo - greenRedFrom == 2047 && greenBlueTo == 1024; }
  } levelLimits;
  const uint16_t* suppressionU = nullptr;  // 256 entries; null: highlights keep their luminance
  const uint16_t* suppressionV = nullptr;
  int32_t suppressionFromU = 1024, suppressionFromV = 1024;

  // Offers a pixel to the special plug-in, see raw_recipe_hooks.h; false when that leaves it alone. The scalar, the
  // linear and the packed kernel ask it where there is one.
  std::function<bool(uint32_t stage, uint32_t column, uint32_t row, uint32_t* bitDepth, std::array<uint32_t, 3>& rgb)>
      pixelHook;

  // For ZelRawRecipePackedKernel.
  const int32_t* regions = nullptr;  // 65 words, see region_colours.h
  std::array<int32_t, 3> regionWeights{};

  const zel::RawHdrTables* hdr = nullptr;  // for ZelRawRecipeHdrKernel

  // For ZelRawRecipeChromaKernel.
  std::array<int32_t, 9> colourMatrix{}, outputMix{};  // 1/128 and 1/512, row by row
  std::array<int32_t, 3> chromaGains{512, 512, 512};
  int32_t chromaDivisor = 512;
  const zel::RawToneTable* redTone = nullptr;  // in place of the first tone table
  const zel::RawToneTable* blueTone = nullptr;
};

// All planes have the size of the picture; those that may be missing are read where they have rows.
struct ZelRawRecipePlanes {
  std::array<zel::Plane<const uint16_t>, 3> in;
  zel::Plane<const uint16_t> luminance;
  zel::Plane<const int16_t> detail;                  // may be missing; added to the luminance, four times
  zel::Plane<const uint16_t> gain;                   // may be missing; 16384 is neutral
  std::array<zel::Plane<const uint16_t>, 3> offset;  // may be missing; taken off the channels
  std::array<zel::Plane<uint16_t>, 3> out;
};

ZelRawRecipeKernelParams::LevelLimits ZelFindLevelLimits(const ZelRawRecipeKernelParams& params);

void ZelRawRecipeMainKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                            const zel::Rect& area);
void ZelRawRecipeMainKernelScalar(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                                  const zel::Rect& area);
// For the newest cameras: moves colours by regions (region_colours.h) and writes luminance and colour differences.
void ZelRawRecipePackedKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                              const zel::Rect& area);
// Without any curve.
void ZelRawRecipeLinearKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                              const zel::Rect& area);
// For cameras with a colour matrix of their own.
void ZelRawRecipeChromaKernel(const ZelRawRecipeKernelParams& params, const ZelRawRecipePlanes& planes,
                              const zel::Rect& area);
