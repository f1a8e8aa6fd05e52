// The settings that develop offers as options: one row each.
#pragma once

#include <span>

#include "ZelCore.h"

struct Choice {
  const char* name;
  uint32_t value;
};
inline constexpr Choice kTurns[] = {{"0", 0}, {"90", 90}, {"180", 180}, {"270", 270}};
inline constexpr Choice kOffOn[] = {{"off", 0}, {"on", 1}};
inline constexpr Choice kLooks[] = {{"standard", kZelLookset_Standard},   {"portrait", kZelLookset_Portrait},
                                    {"landscape", kZelLookset_Landscape}, {"neutral", kZelLookset_Neutral},
                                    {"exact", kZelLookset_Exact},         {"monochrome", kZelLookset_Monochrome}};
inline constexpr Choice kFilters[] = {{"none", 0}, {"yellow", 1}, {"orange", 2}, {"red", 3}, {"green", 4}};
inline constexpr Choice kTonings[] = {{"none", 0}, {"sepia", 1}, {"blue", 2}, {"purple", 3}, {"green", 4}};
inline constexpr Choice kLevels[] = {{"0", 0}, {"1", 1}, {"2", 2}, {"3", 3}, {"4", 4}, {"5", 5}};

// A double in a range, or a uint32_t among choices.
struct Setting {
  const char* name;
  ZelPropertyID id;
  const char* help;
  double least = 0, most = 0;
  std::span<const Choice> choices = {};
  bool switched = false;     // it counts only while its state is 1
  ZelPropertyID modeID = 0;  // it counts only while this further setting is `mode`
  uint32_t mode = 0;
};

// clang-format off
inline constexpr Setting kSettingsOfAllFiles[] = {
  {.name = "turn",         .id = kZelPropertyOrientation,               .help = "degrees clockwise", .choices = kTurns},
  {.name = "straighten",   .id = kZelPropertyFineRotation,              .help = "degrees clockwise", .least = -45, .most = 45},
  {.name = "brightness",   .id = kZelPropertyToneCurveBrightness,       .help = "of the tone curve", .least = -100, .most = 100},
  {.name = "contrast",     .id = kZelPropertyToneCurveContrast,         .help = "of the tone curve", .least = -100, .most = 100},
  {.name = "saturation",   .id = kZelPropertySaturation,                .help = "percent", .most = 200},
  {.name = "hue",          .id = kZelPropertyHueRotation,               .help = "degrees", .least = -30, .most = 30},
  {.name = "sharpness",    .id = kZelPropertyOutputSharpness,           .help = "of the finished picture", .most = 10,
   .modeID = kZelPropertySharpnessMode, .mode = 0},
  {.name = "noise",        .id = kZelPropertyLuminanceNoiseReduction,   .help = "removes grain", .most = 20},
  {.name = "colour-noise", .id = kZelPropertyChrominanceNoiseReduction, .help = "removes spots of colour", .most = 20},
  {.name = "moire",        .id = kZelPropertyColorMoireReduction,       .help = "removes false colours in fine patterns",
   .choices = kLevels, .switched = true},
};

inline constexpr Setting kSettingsOfRawFiles[] = {
  {.name = "exposure",        .id = kZelPropertyExposureCompensation, .help = "stops", .least = -2, .most = 2},
  {.name = "temperature",     .id = kZelPropertyColorTemperature,     .help = "of the light, in kelvin", .least = 2500, .most = 10000,
   .modeID = kZelPropertyWhiteBalanceMode, .mode = kZelWhiteBalance_Temperature},
  {.name = "tint",            .id = kZelPropertyTintShift,            .help = "from magenta to green", .least = -9, .most = 9},
  {.name = "shadows",         .id = kZelPropertyShadow,               .help = "above 0 lifts them", .least = -5, .most = 5},
  {.name = "highlights",      .id = kZelPropertyHighlight,            .help = "below 0 holds them back", .least = -5, .most = 5},
  {.name = "look",            .id = kZelPropertyLooksetID,            .help = "name it before its details", .choices = kLooks},
  {.name = "look-contrast",   .id = kZelPropertyLooksetContrast,      .help = "steps", .least = -4, .most = 4},
  {.name = "look-tone",       .id = kZelPropertyLooksetColor1,        .help = "steps from red to yellow", .least = -4, .most = 4},
  {.name = "look-saturation", .id = kZelPropertyLooksetColor2,        .help = "steps", .least = -4, .most = 4},
  {.name = "filter",          .id = kZelPropertyMonochromeFilter,     .help = "of the monochrome look", .choices = kFilters},
  {.name = "toning",          .id = kZelPropertyMonochromeToning,     .help = "of the monochrome look", .choices = kTonings},
  {.name = "raw-sharpness",   .id = kZelPropertySharpnessStrength,    .help = "in the place of --sharpness", .most = 10,
   .modeID = kZelPropertySharpnessMode, .mode = 1},
  {.name = "fineness",        .id = kZelPropertySharpnessFineness,    .help = "the higher, the wider the edges that it sharpens",
   .least = 1, .most = 5},
  {.name = "threshold",       .id = kZelPropertySharpnessThreshold,   .help = "weaker detail is not sharpened", .most = 10},
};

inline constexpr Setting kSettingsOfLenses[] = {
  {.name = "vignetting",     .id = kZelPropertyVignettingCorrection,          .help = "percent", .most = 100, .switched = true},
  {.name = "distortion",     .id = kZelPropertyDistortionCorrection,          .help = "percent", .most = 100, .switched = true},
  {.name = "fringes",        .id = kZelPropertyChromaticAberrationCorrection, .help = "percent; --restore takes its place",
   .most = 100, .switched = true},
  {.name = "purple-fringes", .id = kZelPropertyPurpleFringeCorrection,        .help = "removes them", .choices = kOffOn},
  {.name = "restore",        .id = kZelPropertyRestorationAmount,             .help = "percent of the blur that --lens-blur tells",
   .most = 100, .switched = true},
};
// clang-format on

struct SettingGroup {
  const char* title;
  std::span<const Setting> settings;
};
inline constexpr SettingGroup kSettingGroups[] = {{"All files", kSettingsOfAllFiles},
                                                  {"RAW files", kSettingsOfRawFiles},
                                                  {"RAW files whose lens is known", kSettingsOfLenses}};
