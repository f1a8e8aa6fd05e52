// Makes the profiles of the working colour spaces from their published primaries:
//   make-icc-profiles FOLDER
// The results are committed in resources/icc. Do not renew them without need: every run writes a new date into them,
// and the engine tells by its bytes in which space a picture was saved.
#include <lcms2.h>

#include <cmath>
#include <cstdio>
#include <string>

namespace {

struct Space {
  const char* file;
  const char* description;
  cmsCIExyY white;
  cmsCIExyYTRIPLE primaries;
  double gamma;  // 0: the curve of sRGB
};

constexpr cmsCIExyY kD65{0.3127, 0.3290, 1}, kD50{0.3457, 0.3585, 1};
constexpr double kGamma22 = 563.0 / 256;

constexpr Space kSpaces[] = {
    {"sRGB Profile.icc", "sRGB", kD65, {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}}, 0},
    {"AdobeRGB.icc",
     "Adobe RGB (1998) compatible",
     kD65,
     {{0.64, 0.33, 1}, {0.21, 0.71, 1}, {0.15, 0.06, 1}},
     kGamma22},
    {"WideGamutRGB.icc", "Wide Gamut RGB", kD50, {{0.735, 0.265, 1}, {0.115, 0.826, 1}, {0.157, 0.018, 1}}, kGamma22},
    {"AppleRGB.icc", "Apple RGB", kD65, {{0.625, 0.34, 1}, {0.28, 0.595, 1}, {0.155, 0.07, 1}}, 1.8},
    {"ColorMatchRGB.icc", "ColorMatch RGB", kD50, {{0.63, 0.34, 1}, {0.295, 0.605, 1}, {0.15, 0.075, 1}}, 1.8},
};

// Stored primaries have 16 binary places. Rounded one by one they would no longer add up to white, and grey would get a
// tint; the largest of each three takes the difference.
bool MakeWhiteExact(cmsHPROFILE profile) {
  constexpr cmsTagSignature kTags[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag};
  cmsCIEXYZ stored[3];
  for (int i = 0; i < 3; ++i) {
    const auto* value = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, kTags[i]));
    if (!value) return false;
    stored[i] = *value;
  }
  const cmsCIEXYZ white = *cmsD50_XYZ();
  for (double cmsCIEXYZ::*axis : {&cmsCIEXYZ::X, &cmsCIEXYZ::Y, &cmsCIEXYZ::Z}) {
    const auto rounded = [](double value) { return std::round(value * 65536) / 65536; };
    double rest = rounded(white.*axis);
    int largest = 0;
    for (int i = 0; i < 3; ++i) {
      stored[i].*axis = rounded(stored[i].*axis);
      rest -= stored[i].*axis;
      if (stored[i].*axis > stored[largest].*axis) largest = i;
    }
    stored[largest].*axis += rest;
  }
  for (int i = 0; i < 3; ++i) {
    if (!cmsWriteTag(profile, kTags[i], &stored[i])) return false;
  }
  return true;
}

bool Describe(cmsHPROFILE profile, const char* text) {
  cmsMLU* words = cmsMLUalloc(nullptr, 1);
  const bool done = cmsMLUsetASCII(words, "en", "US", text) && cmsWriteTag(profile, cmsSigProfileDescriptionTag, words);
  cmsMLUfree(words);
  return done;
}

bool Make(const Space& space, const std::string& folder) {
  const double srgb[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
  cmsToneCurve* curve =
      space.gamma == 0 ? cmsBuildParametricToneCurve(nullptr, 4, srgb) : cmsBuildGamma(nullptr, space.gamma);
  cmsToneCurve* curves[] = {curve, curve, curve};
  cmsHPROFILE profile = cmsCreateRGBProfile(&space.white, &space.primaries, curves);
  const bool done = profile && MakeWhiteExact(profile) && Describe(profile, space.description) &&
                    cmsSaveProfileToFile(profile, (folder + "/" + space.file).c_str());
  if (profile) cmsCloseProfile(profile);
  cmsFreeToneCurve(curve);
  return done;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return std::fprintf(stderr, "usage: make-icc-profiles FOLDER\n"), 2;
  for (const Space& space : kSpaces) {
    if (!Make(space, arguments[1])) return std::fprintf(stderr, "cannot make %s\n", space.file), 1;
  }
  return 0;
}
