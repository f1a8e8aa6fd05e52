// Which group a camera belongs to: what more than one file asks about a camera stands here. A formula or a table of one
// file compares the model index itself (model_table.h). The argument is the model id of the picture
// (kZelPropertyModelID), unless its name says that it is a model index.
#pragma once

#include <cstdint>

namespace zel {

// Families. Ids with bit 31 are cameras whose lens can be changed, known to the table or not.
bool ZelIsHighBitSystemCameraModel(uint32_t modelId);
bool ZelIsOtherIdSystemCameraModel(uint32_t modelId);
bool ZelIsSystemCameraModel(uint32_t modelId);  // either of the two
// Compact cameras by age. The first two go by the form of the id, and so take in some whose lens can be changed.
bool ZelIsOldCompactModel(uint32_t modelId);
bool IsMiddleCompactModel(uint32_t modelId);
bool ZelIsRecentCompactModel(uint32_t modelId);
bool IsEarlyCompactModel(uint32_t modelId);  // the old ones without those

// Generations.
bool IsOldestModel(uint32_t modelId);  // two cameras with white balance, tone tables and lens ids of their own kind
bool IsRecentModel(uint32_t modelId);  // tone curves with more knots, which also serve a series
bool ZelIsGen100GroupModel(uint32_t modelId);
bool ZelIsGen100GroupGeneration(uint32_t modelIndex);
bool ZelIsEarlyGenerationModel(uint32_t modelId);
bool IsLatestModel(uint32_t modelId);  // lens data may end before the corner; the Lira correction takes a reference

// What a camera has or does.
bool HasLooksForEachSpace(uint32_t modelId);   // and not only for Adobe RGB
bool HasOlderElectronics(uint32_t modelId);    // as some later ones do too: noisy mosaics, no highlight range
bool HasToneCurvesOn12Bits(uint32_t modelId);  // all others on 14 bits
bool WeakensVignetting(uint32_t modelId);      // with one lens only 65 percent of it are corrected
bool WritesORW(uint32_t modelId);              // files that need an engine of their own
bool WritesDustData(uint32_t modelId);         // where it found dust on its sensor
bool HasStackableRaw(uint32_t modelId);        // focus stacking takes its RAW files
bool HasHDRMode(uint32_t modelId);
bool HasPlainSmallRaw(uint32_t modelId);    // without a white level; distortion is corrected linearly in all sizes
bool HasPlainHighlights(uint32_t modelId);  // extended the simple way
bool HasOwnMonochromeTables(uint32_t modelId);
bool HasOneAutoWhiteBalance(uint32_t modelId);  // also for kZelLookset_135
bool ClipsChannelsAlike(uint32_t modelId);
bool DemosaicsInSmallParts(uint32_t modelId);
bool SharpensByRowAbove(uint32_t modelId);
bool HighlightRangeReplacesAutoBrightness(uint32_t modelId);

// Whether kZelPropertyShotSetting counts for a shot.
bool HasShotSetting(uint32_t modelId, uint32_t iso, uint32_t fileKind, bool isPackage);

// Tables for colour differences are gains instead of curves.
bool HasEvenChromaTables(uint32_t modelIndex, bool isCompact);
uint32_t ToneTableVariant(uint32_t modelIndex);  // 3, 255 or 0
// Pixels at the edge that the RAW decoders leave out.
uint32_t GetModelRawEdgeMargin(uint32_t modelId);

}  // namespace zel
