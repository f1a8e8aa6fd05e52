// The part of the settings as shot that only RAW files have: what the camera recorded, and one block of settings for
// each preset (Lookset).
#pragma once

#include <array>
#include <optional>

#include "imageserver/state/photo_state.h"

namespace zel {

// The photo has parse data and an at-capture recipe. `hdr`: shot in HDR mode.
void SetCapturedRawSettings(PhotoState& photo, bool hdr);

// How many frames a movie or a file with several has. False for files without tracks.
bool ReadFrameCount(CZelParseData& parse, uint32_t* frames);
// Which frame of a file with several the camera selected: kZelPropertyFrameSelection. None for other files.
std::optional<std::array<uint32_t, 4>> CapturedFrameSelection(CZelParseData& parse);

}  // namespace zel
