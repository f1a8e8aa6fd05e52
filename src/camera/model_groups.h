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
bool ZelIsGen90PlusModel(uint32_t modelId);
bool ZelIsGen90Or77To87Model(uint32_t modelId);
bool ZelIsEarlyGenerationModel(uint32_t modelId);
bool ZelIsModelIndexAtLeast102(uint32_t modelId);
bool ZelIsModelIndexAtLeast29Except30(uint32_t modelId);
bool ZelIsModelGeneration78Or80Or86(uint32_t modelId);
// Whether the first model is at least as recent as the second.
bool ZelIsModelNotOlder(uint32_t modelId, uint32_t referenceId);

// What a camera has or does.
bool HasLooksForEachSpace(uint32_t modelId);   // and not only for Adobe RGB
bool HasOlderElectronics(uint32_t modelId);    // as some later ones do too: noisy mosaics, no highlight range
bool HasToneCurvesOn12Bits(uint32_t modelId);  // all others on 14 bits
bool WeakensVignetting(uint32_t modelId);      // with one lens only 65 percent of it are corrected
bool WritesORW(uint32_t modelId);              // files that need an engine of their own
bool ZelIsModelInListA(uint32_t modelId);      // its RAW files can be stacked
bool ZelIsModelInListB(uint32_t modelId);
inline bool HasHDRMode(uint32_t modelId) { return ZelIsModelInListB(modelId); }
bool ZelIsGen100GroupModelInListB(uint32_t modelId);  // in movies too
bool ZelIsModelInListC(uint32_t modelId);  // small RAW files without a white level; distortion is corrected linearly
bool ZelIsModelInListD(uint32_t modelId);
inline bool HasPlainHighlights(uint32_t modelId) { return ZelIsModelInListD(modelId); }  // extended the simple way
bool ZelIsGenerationInListE(uint32_t modelIndex);
bool ZelIsModelGenerationInListE(uint32_t modelId);  // Monochrome needs tables of its own
// Fourteen lists (1 to 14), each of which holds all that the one before it holds.
bool ZelIsModelInCumulativeList(uint32_t list, uint32_t modelId);

// Whether kZelPropertyShotSetting counts for a shot. The flag is 1 for a file that was opened under the second
// extension of its kind.
bool ZelIsGen100GroupKind7Shot(uint32_t modelId, uint32_t iso, uint32_t fileKind, uint32_t secondExtension);

// 1 when tables for colour differences are even ones for this model index: gains instead of curves. Kind 1: asked for a
// compact camera.
uint32_t CheckModelIndexFeature(int32_t kind, uint16_t modelIndex);

// The variant of the tone tables: 3, 255 or 0.
uint32_t GetModelIndexGroup(uint32_t modelIndex);
// Pixels at the edge that the RAW decoders leave out.
uint32_t GetModelRawEdgeMargin(uint32_t modelId);

// Cameras with interchangeable lenses whose shots carry dust-delete data, with few exceptions. The value, for those
// that take one, is 11.0.
bool ZelIsModelWithValue11(double* value, uint32_t modelId);

}  // namespace zel
