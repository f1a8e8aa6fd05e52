// The settings with which the people who measure lenses steer the corrections: "LensDebugConfig.ini" beside the host
// program. Whoever lets such a setting take the place of a recorded value asks here; the file is read at every call.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "core/ini_file.h"

// Numbers of 0 and empty texts leave things as they are.
struct ZelLensDebugSettings {
  std::string lensListPath, cvxBinFolderPath, cvxTextFolderPath, recFolderPath;
  std::string modelIdReplace;  // "[0x80000355=>0x80000421]"
  int32_t replaceLensId = 0;
  bool disableDividedRaw = false, loggingLensParams = false;
  std::string outputPath;  // where the settings are written as they were understood

  int32_t vignettingDataWeight = 0;  // percent
  bool distortionSliderExpand = false, purpleFringeCorrection = false;
  struct TableFiles {
    std::string vignetting, distortion, red, blue;
  } input, output;

  // For restoration engines that have such knobs.
  struct {
    bool modeRecovery = true, satuRingingDecrease = true, restLimit = true;
    int32_t restLimitParam = 75;
    bool limitColorDiff = true;
    int32_t createFilterMode = 0;
    bool outputRawFile = false;
    std::string debugOutputRoot;
    int32_t rawRecoveryMode = 0;
    double Gwmax = 0, Gwmin = 0, lowMTF1 = 0, lowFrequencyThreshold = 0, aRatio = 0, gainThreshold = 0, lowN = 0;
    double ampMShift = 0;
    bool enableACGain = false;
    double acGain = 0;
    bool offOlpfPixCorrect = true, nrLinkOff = false;
  } cvx;
  struct {
    int32_t coefficientMode = 2, outputMode = 0;
    std::string outputFolder, inputPlaneOutput;
  } aberrationDetection;

  struct {
    double R_H = 0, R_V = 0, R_c1 = 0, R_c2 = 0, R_c3 = 0;
    double B_H = 0, B_V = 0, B_c1 = 0, B_c2 = 0, B_c3 = 0;
    double G_H = 0, G_V = 0;
    int32_t bitshiftCenter = 0, bitshiftRB1 = 0, bitshiftRB2 = 0, bitshiftRB3 = 0, position = 0;
    std::string positionFolder;
    int32_t mode = 0;
    bool errorLog = false;
    std::string errorLogFolder;
  } manufacturingCorrection;

  double shiftX = 0, shiftY = 0;  // of the optical centre in millimetres, to the right and upwards
  bool tsLensEnable = false;
  double tsLensShift = 0, tsLensTilt = 0, tsLensAllRevo = 0, tsLensTsRevo = 0;
  bool showOpticalCenter = false;

  static ZelLensDebugSettings From(const zel::IniFile& file);
  std::string Describe() const;
  bool ReplacesTables() const;
  uint32_t ReplacedModelId(uint32_t recorded) const;
};

namespace zel {

// Nothing when there is no such file, or not the one to which it points.
std::optional<ZelLensDebugSettings> LoadLensDebugConfig();

// Nothing unless lens diagnostics are switched on; no file is looked for then.
std::optional<ZelLensDebugSettings> ActiveLensDebugSettings();

}  // namespace zel
