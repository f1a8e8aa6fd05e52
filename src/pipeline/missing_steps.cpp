/*
 * Decides whether a develop may go on without a certain step. LeaveOut goes through the table rows
 * of that step, and IsUntouched compares the value in force with the neutral number and with the
 * value at capture. One changed setting is enough to refuse.
 */
#include "pipeline/missing_steps.h"

#include <cstring>
#include <optional>
#include <vector>

namespace zel {
namespace {

struct Setting {
  MissingStep step;
  ZelPropertyID id;
  std::optional<double> neutral = {};  // of settings that are numbers
};

constexpr Setting kSettings[] = {
    {MissingStep::Sharpness, kZelPropertyOutputSharpness, 0},
    {MissingStep::JpegNoiseReduction, kZelPropertyLuminanceNoiseReduction, 0},
    {MissingStep::JpegNoiseReduction, kZelPropertyChrominanceNoiseReduction, 0},
    {MissingStep::ColorMoireReduction, kZelPropertyColorMoireReduction},
    {MissingStep::LensCorrection, kZelPropertyFineRotation, 0},
};

// A setting that is absent, cannot be read or has no bytes gives an empty vector, which
// IsUntouched takes for "no value here".
std::vector<uint8_t> Read(ICZelPropertyContainer& settings, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None) return {};
  std::vector<uint8_t> bytes(size);
  if (settings.GetPropertyData(id, 0, size, bytes.data()) != kZelError_None) return {};
  return bytes;
}

// Changed means: the photo's own settings or those saved in the file hold another value than the camera's.
bool IsUntouched(CZelPropertyServer& run, const Setting& setting) {
  const ZelLayers layers = run.layers();
  std::vector<uint8_t> value;
  // Memory goes before the file, whose value counts only when memory has none.
  for (CZelPropertyContainer* layer : {layers.memory, layers.file})
    if (layer && value.empty()) value = Read(*layer, setting.id);
  if (value.empty()) return true;
  // Compared as a number, so that -0.0 passes for 0 although its bytes differ. Without a neutral
  // number in the table, as for colour moire, only the comparison with the camera's value is left.
  if (setting.neutral && value.size() == sizeof(double)) {
    double number = 0;
    std::memcpy(&number, value.data(), sizeof number);
    if (number == *setting.neutral) return true;
  }
  // Without settings from the capture, a value that is not neutral counts as changed.
  return layers.atCapture && Read(*layers.atCapture, setting.id) == value;
}

}  // namespace

ZelError LeaveOut(CZelPropertyServer& run, MissingStep step) {
  for (const Setting& setting : kSettings)
    if (setting.step == step && !IsUntouched(run, setting)) return kZelError_NotSupported;
  return kZelError_None;
}

}  // namespace zel
