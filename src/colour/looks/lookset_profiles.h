// Colour profiles of a develop run that are made from its settings: the preset, the automatic brightness, the eight hue
// axes. All of them answer null when there is nothing to change.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "colour/curves/curve_records.h"
#include "colour/profiles/profile.h"

// A luma curve over 0 to 576, twice the scale of 8 bits; 510 is white.
constexpr uint32_t kZelLumaCurveEntries = 577;

// The looks of the presets 129 to 136; null for others and without their profiles.
zel::ZelRef<CZelProfile> BuildLooksetProfileFromArchive(uint32_t colourSpace, uint32_t style);

// The preset 134, by the numbers of its filter and its toning.
zel::ZelRef<CZelProfile> BuildMonochromeProfile(uint32_t filter, uint32_t toning);

// The automatic brightness: colours keep their saturation where the curve lifts them.
zel::ZelRef<CZelProfile> WrapProfileData(std::span<const int32_t> lumaCurve);
// One of the three luma curves that a camera sends with its preset (process property 0x1FF521); empty without one.
std::vector<int32_t> ZelCameraLumaCurve(std::span<const uint16_t, 940> block, uint32_t strength, bool secondGroup);

// One change for each of the eight hue axes.
zel::ZelRef<CZelProfile> BuildColorAdjustProfile(uint32_t colourSpace, const ZelHueAxisChange (&axes)[kHueAxisCount]);
