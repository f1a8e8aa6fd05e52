// The part of the settings as shot that only RAW files have: what the camera recorded, and one block of settings for
// each preset (Lookset).
#pragma once

#include "imageserver/image_server.h"

// The photo has parse data and an at-capture recipe. `hdr`: shot in HDR mode.
void SetCapturedRawSettings(CZelImageServer& server, bool hdr);

// Switches a setting on or off without making it an edit.
void SetCapturedState(CZelPropertyContainer& recipe, ZelPropertyID id, uint32_t state);
