/*
 * Sorts request codes into preview groups, turns ratios into factors and gives codes a printable
 * name. The widest preview group is composed of the two narrower ones, and both level tests build
 * on it, so a change to a narrow group reaches them all. The names are string literals: they stay
 * valid for the whole run and must not be freed, and an unlisted code gives a fixed text instead
 * of null.
 */
#include "camera/request_names.h"

#include "ZelCore.h"

// The two groups overlap in FastHalfPreview, so four types count in all. FastPreviewForPrint is in
// neither and has to be named here.
bool ZelIsFastPreviewSequence(uint32_t type) {
  return ZelIsScreenFastPreviewSequence(type) || ZelIsFastHalfPreviewSequence(type) ||
         type == kZelProcessSequenceType_FastPreviewForPrint;
}

bool ZelIsScreenFastPreviewSequence(uint32_t type) {
  return type == kZelProcessSequenceType_FastPreview || type == kZelProcessSequenceType_FastHalfPreview;
}

bool ZelIsFastHalfPreviewSequence(uint32_t type) {
  return type == kZelProcessSequenceType_FastHalfPreviewForPrint || type == kZelProcessSequenceType_FastHalfPreview;
}

bool ZelIsFastPreviewFirstLevel(uint32_t type, uint32_t level) {
  return ZelIsFastPreviewSequence(type) && level == kZelProcessLV_1st;
}

// Not the opposite of the first-level test: for a type outside the preview group both are false.
// Any level but the first counts, kZelProcessLV_All included.
bool ZelIsFastPreviewLaterLevel(uint32_t type, uint32_t level) {
  return ZelIsFastPreviewSequence(type) && level != kZelProcessLV_1st;
}

// Full, Unknown and unlisted codes all give 1.0, so the result is never zero and a caller can
// divide by it.
double ZelProcessRatioScale(uint32_t ratio) {
  return ratio == kZelProcessRatio_Half      ? 0.5
         : ratio == kZelProcessRatio_Quarter ? 0.25
         : ratio == kZelProcessRatio_Eighth  ? 0.125
                                             : 1.0;
}

// The text is the constant's own spelling, so a renamed constant changes its diagnostic name too.
// The return keeps a case from running into the next, and the semicolon comes from the place of
// use.
#define ZEL_NAME_OF(code) \
  case code:              \
    return #code

const char* ZelImageSrcName(int32_t source) {
  switch (source) {
    ZEL_NAME_OF(kZelImageSrc_Unknown);
    ZEL_NAME_OF(kZelImageSrc_FullView);
    ZEL_NAME_OF(kZelImageSrc_Thumbnail);
    ZEL_NAME_OF(kZelImageSrc_Preview);
    ZEL_NAME_OF(kZelImageSrc_DCFThumbnail);
    default:
      return "Unknown ImageSource";
  }
}

const char* ZelProcessLVName(uint32_t level) {
  switch (level) {
    ZEL_NAME_OF(kZelProcessLV_All);
    ZEL_NAME_OF(kZelProcessLV_1st);
    ZEL_NAME_OF(kZelProcessLV_2nd);
    ZEL_NAME_OF(kZelProcessLV_3rd);
    default:
      return "Unknown ProcessLevel";
  }
}

// A code named Unknown gives its own name, while the default text marks a value outside the list.
const char* ZelProcessRatioName(uint32_t ratio) {
  switch (ratio) {
    ZEL_NAME_OF(kZelProcessRatio_Unknown);
    ZEL_NAME_OF(kZelProcessRatio_Full);
    ZEL_NAME_OF(kZelProcessRatio_Half);
    ZEL_NAME_OF(kZelProcessRatio_Quarter);
    ZEL_NAME_OF(kZelProcessRatio_Eighth);
    default:
      return "Unknown ProcessRatio";
  }
}

// A type added elsewhere shows up as the default text until it gets a line here; two constants of
// equal value would not compile.
const char* ZelProcessSequenceTypeName(uint32_t type) {
  switch (type) {
    ZEL_NAME_OF(kZelProcessSequenceType_Normal);
    ZEL_NAME_OF(kZelProcessSequenceType_Decode);
    ZEL_NAME_OF(kZelProcessSequenceType_CVX);
    ZEL_NAME_OF(kZelProcessSequenceType_FastPreview);
    ZEL_NAME_OF(kZelProcessSequenceType_LensPreview);
    ZEL_NAME_OF(kZelProcessSequenceType_CopyStamp);
    ZEL_NAME_OF(kZelProcessSequenceType_RGBHistogram);
    ZEL_NAME_OF(kZelProcessSequenceType_RAWHistogram);
    ZEL_NAME_OF(kZelProcessSequenceType_RGBClick);
    ZEL_NAME_OF(kZelProcessSequenceType_PrepareHilightShadowParameter);
    ZEL_NAME_OF(kZelProcessSequenceType_FastPreviewForPrint);
    ZEL_NAME_OF(kZelProcessSequenceType_FastHalfPreviewForPrint);
    ZEL_NAME_OF(kZelProcessSequenceType_FastHalfPreview);
    ZEL_NAME_OF(kZelProcessSequenceType_ExpComposite);
    ZEL_NAME_OF(kZelProcessSequenceType_HDRComposite);
    ZEL_NAME_OF(kZelProcessSequenceType_PartAdjustment);
    default:
      return "Unknown ProcessSequence";
  }
}
