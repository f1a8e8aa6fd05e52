/*
 * Reads the settings for lens debugging from an INI file and can write them out as text.
 * ForEachKey ties keys to members and serves both directions: From passes a Reader that fills the
 * members, Describe a visitor that prints them. The type of a member picks the overload, so a new
 * type needs one in Reader and one of Printed. Nothing is kept between calls:
 * ActiveLensDebugSettings loads the file anew each time while debugging is on, so an edit counts
 * from the next call.
 */
#include "lens/debug_config.h"

#include <charconv>

#include "core/plain_text.h"
#include "os/module.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// Calls visit(section, key, member) in the order in which the settings are described.
template <class Settings, class Visit>
void ForEachKey(Settings& s, Visit&& visit) {
  // The lambda holds this by reference, so each assignment below moves the keys after it into
  // another section. Settings is const when Describe calls and not when From does.
  std::string_view section;
  const auto key = [&](std::string_view name, auto& member) { visit(section, name, member); };

  section = "Common";
  key("LensListPath", s.lensListPath);
  key("CvxBinFolderPath", s.cvxBinFolderPath);
  key("CvxTextFolderPath", s.cvxTextFolderPath);
  key("RecFolderPath", s.recFolderPath);
  key("ModelID_Replace", s.modelIdReplace);
  key("ReplaceLensId", s.replaceLensId);
  // The key is matched as spelled here, so correcting the spelling would leave the setting unread
  // in existing files.
  key("DisableDevidedRaw", s.disableDividedRaw);
  key("LoggingLensParams", s.loggingLensParams);

  section = "LensCorrection";
  key("VignettingDataWeight", s.vignettingDataWeight);
  key("DistortionSliderExpand", s.distortionSliderExpand);
  key("PurpleFringeCorrection", s.purpleFringeCorrection);
  key("VignettingLensData_Input", s.input.vignetting);
  key("DistortionLensData_Input", s.input.distortion);
  key("ColorAberrationLensDataR_Input", s.input.red);
  key("ColorAberrationLensDataB_Input", s.input.blue);
  key("VignettingLensData_Output", s.output.vignetting);
  key("DistortionLensData_Output", s.output.distortion);
  key("ColorAberrationLensDataR_Output", s.output.red);
  key("ColorAberrationLensDataB_Output", s.output.blue);

  section = "CVX";
  key("ModeRecovery", s.cvx.modeRecovery);
  key("SatuRingingDecrease", s.cvx.satuRingingDecrease);
  key("RestLimit", s.cvx.restLimit);
  key("RestLimitParam", s.cvx.restLimitParam);
  key("LimitColorDiff", s.cvx.limitColorDiff);
  key("CreateFilterMode", s.cvx.createFilterMode);
  key("OutputRawFile", s.cvx.outputRawFile);
  key("PrsDebugOutputRoot", s.cvx.debugOutputRoot);
  key("RawRecoveryModeIpl", s.cvx.rawRecoveryMode);
  key("Gwmax", s.cvx.Gwmax);
  key("Gwmin", s.cvx.Gwmin);
  key("LowMtf1", s.cvx.lowMTF1);
  key("LowFreq_Th", s.cvx.lowFrequencyThreshold);
  key("Aratio_para", s.cvx.aRatio);
  key("Gain_THR", s.cvx.gainThreshold);
  key("Low_n", s.cvx.lowN);
  key("EnableACGain", s.cvx.enableACGain);
  key("ACGain", s.cvx.acGain);
  key("OffOlpfPixCorrect", s.cvx.offOlpfPixCorrect);
  key("NrLinkOffMode", s.cvx.nrLinkOff);

  section = "DetectColorAberration";
  key("ModeImageColorAberrationCoeff", s.aberrationDetection.coefficientMode);
  key("AberrationEstimateOutputMode", s.aberrationDetection.outputMode);
  key("AberrationEstimateOutputDir", s.aberrationDetection.outputFolder);
  key("OutputDetectColorAbeInputPlane", s.aberrationDetection.inputPlaneOutput);

  section = "ManufacturingCorrection";
  auto& made = s.manufacturingCorrection;
  key("R_H", made.R_H);
  key("R_V", made.R_V);
  key("R_c1", made.R_c1);
  key("R_c2", made.R_c2);
  key("R_c3", made.R_c3);
  key("B_H", made.B_H);
  key("B_V", made.B_V);
  key("B_c1", made.B_c1);
  key("B_c2", made.B_c2);
  key("B_c3", made.B_c3);
  key("G_H", made.G_H);
  key("G_V", made.G_V);
  key("Bitshift_Center", made.bitshiftCenter);
  key("Bitshift_RB1", made.bitshiftRB1);
  key("Bitshift_RB2", made.bitshiftRB2);
  key("Bitshift_RB3", made.bitshiftRB3);
  key("AbePosition", made.position);
  key("AbePositionDir", made.positionFolder);
  key("AbeMode", made.mode);
  key("ManufacturingErrorLog", made.errorLog);
  key("ManufacturingErrorLogDir", made.errorLogFolder);

  section = "TS";
  key("ShiftValue_X", s.shiftX);
  key("ShiftValue_Y", s.shiftY);
  key("TsLensEnable", s.tsLensEnable);
  key("TsLensShift", s.tsLensShift);
  key("TsLensTilt", s.tsLensTilt);
  key("TsLensAllRevo", s.tsLensAllRevo);
  key("TsLensTsRevo", s.tsLensTsRevo);
  key("ShowOpticalCenter", s.showOpticalCenter);
}

// A key that is missing leaves the value.
struct Reader {
  using Name = std::string_view;
  const IniFile& file;

  void operator()(Name section, Name key, std::string& value) const { value = file.Text(section, key).value_or(value); }
  void operator()(Name section, Name key, int32_t& value) const { value = file.IntegerOr(section, key, value); }
  // Only 1 is true, so 2 reads as false. For a missing key the current value comes back as 0 or 1,
  // and the comparison keeps it.
  void operator()(Name section, Name key, bool& value) const { value = file.IntegerOr(section, key, value) == 1; }
  void operator()(Name section, Name key, double& value) const {
    // Text that does not yield a number leaves the value too.
    if (const auto text = file.Text(section, key)) value = TextScanner(*text).Number().value_or(value);
  }
};

std::string Printed(const std::string& text) { return text; }
// Takes the bool members as well, since bool promotes to int, and prints them as 0 or 1.
std::string Printed(int32_t number) { return std::to_string(number); }
std::string Printed(double number) {
  // A sign, 309 digits, the point and 6 decimals make 317 characters, which fit.
  char digits[320];  // the largest number has 309 before the point
  return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, 6).ptr};
}

}  // namespace

ZelLensDebugSettings ZelLensDebugSettings::From(const IniFile& file) {
  ZelLensDebugSettings settings;
  const Reader read{file};
  ForEachKey(settings, read);
  // This path and AmpM_shift are not in ForEachKey, so Describe leaves them out.
  read("Common", "LensDebugConfigOutputPath", settings.outputPath);
  read("CVX", "AmpM_shift", settings.cvx.ampMShift);
  // Has to come after ForEachKey, which reads the same key by the stricter rule: a 2 gives false
  // there and true here.
  settings.cvx.nrLinkOff = file.IntegerOr("CVX", "NrLinkOffMode", 0) != 0;  // the other switches want exactly 1
  return settings;
}

std::string ZelLensDebugSettings::Describe() const {
  std::string text;
  std::string_view current;
  ForEachKey(*this, [&](std::string_view section, std::string_view key, const auto& value) {
    // A heading is written when the section changes, so the keys of one section have to stay
    // together in ForEachKey. The text begins with an empty line.
    if (section != current) text.append(text.empty() ? "\n[" : "\n\n[").append(section).append("]\n");
    current = section;
    text.append(key).append(": ").append(Printed(value)).append("\n");
  });
  return text;
}

// Output files alone do not count, so a mere dump leaves the query of the picture in place.
bool ZelLensDebugSettings::ReplacesTables() const {
  return !input.vignetting.empty() || !input.distortion.empty() || !input.red.empty() || !input.blue.empty();
}

// With [0x11=>0x22] a recorded 0x11 becomes 0x22 and other models stay. Each call moves on through
// the text, so their order is the format; what follows the second number is not looked at. An
// empty setting changes nothing.
uint32_t ZelLensDebugSettings::ReplacedModelId(uint32_t recorded) const {
  TextScanner text(modelIdReplace);
  if (!text.Take("[0x") || text.Hexadecimal() != recorded || !text.Take("=>0x")) return recorded;
  return text.Hexadecimal().value_or(recorded);
}

std::optional<ZelLensDebugSettings> zel::LoadLensDebugConfig() {
  const std::u16string folder = os::ProgramFolder();
  auto file = folder.empty() ? std::nullopt : IniFile::Open(folder + u"LensDebugConfig.ini");
  if (!file) return std::nullopt;
  // The other file takes the place of the first entirely. If it cannot be opened there are no
  // settings, and a path given inside it is not followed.
  if (const auto other = file->Text("Common", "LensDebugConfigPath")) file = IniFile::Open(Widen(*other));
  if (!file) return std::nullopt;
  const auto settings = ZelLensDebugSettings::From(*file);
  // Happens at each load, so the description is written again whenever the settings are asked for.
  if (!settings.outputPath.empty()) WriteTextFile(Widen(settings.outputPath), settings.Describe());
  return settings;
}

std::optional<ZelLensDebugSettings> zel::ActiveLensDebugSettings() {
  return ZelIsLensDebuggingOn() ? LoadLensDebugConfig() : std::nullopt;
}
