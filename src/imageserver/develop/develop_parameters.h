// One request for a picture, and what it is developed with: a property server that holds copies of the photo's layers,
// adjusted to the request. Nothing that steps do with it changes the photo.
#pragma once

#include "imageserver/image_server.h"
#include "run/property_server.h"

// Filled from top to bottom on the way from the host's call to the develop server.
struct ZelDevelopRequest {
  // What the host asks for.
  kZelImageSrc source = kZelImageSrc_FullView;
  kZelProcessSequenceType sequence = kZelProcessSequenceType_Normal;
  kZelProcessLV level = kZelProcessLV_All;
  tagZelRect rect{0, 0, 1, 1};  // of the full view
  tagZelSize outputSize{1, 1};
  CZelImage* input = nullptr;  // a picture that an earlier request developed up to some point
  CZelProcessImageInfo* info = nullptr;
  CZelObject* extra = nullptr;                 // a further input, for callers inside the engine
  ICZelImageServer::Images* images = nullptr;  // where an array of results goes

  // Stands in the place of the memory recipe, the photo's or that of `info`, for this request only; may be null.
  CZelRecipe* recipe = nullptr;
  bool withoutFileRecipe = false;
  // Where the runner leaves the SourceKeyOf what it ran with; may be null.
  std::vector<uint8_t>* sourceKey = nullptr;

  // What the runner works out.
  kZelProcessRatio ratio = kZelProcessRatio_Full;
  uint32_t threadPriority = 4;  // 1 to 7
  uint32_t developQuality = 2;  // 1: fast demosaicing
  uint32_t hdrSubMode = 0;
  bool halfSizeAtMost = false;
  bool keepSourceDepth = false;  // see RunValues
  bool ownSource = false;
  uint32_t sourceHalvings = 0;
  bool prepare = true;          // also white balance, lens data and tables
  uint32_t cloudImageMode = 0;  // 0x10001 takes the white balance from the cloud's settings
  zel::ProgressTarget progress;
};

namespace zel {

// The property server for a request. Throws 12 when the photo was not read, and the code of a preparation that fails.
// Takes the lock of the photo for the whole build.
ZelRef<CZelPropertyServer> BuildDevelopParameters(CZelImageServer& server, const ZelDevelopRequest& request);
// For a develop of the whole picture with the photo's settings: what operations ask that need values, not a picture.
ZelRef<CZelPropertyServer> BuildDefaultDevelopParameters(CZelImageServer& server);

// Whether the settings differ from those as shot in a way that shows.
bool HasDevelopEdits(CZelPropertyServer& parameters);

// The property that holds the preset block of a Lookset; 0 for ids without one.
ZelPropertyID ZelLooksetPropertyId(int32_t lookset);
// The file can be developed at the reduced RAW sizes.
bool SupportsReducedRawSizes(const FileFacts& facts);
bool ZelAllowsWideColourSpaceModel(uint32_t model);

// What the settings of one layer lose when only few may be changed (see kZelPropertySystemLimitedMode).
void ResetEditsForDevelopMode(CZelPropertyContainer& layer, bool withCurves, uint32_t modelIndex);
void ResetFeatureC4Settings(CZelPropertyContainer& layer);
void ResetPresetSettings(CZelPropertyContainer& layer);

}  // namespace zel
