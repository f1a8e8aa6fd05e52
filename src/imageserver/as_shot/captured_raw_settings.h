// The part of the settings as shot that only RAW files have: what the camera recorded, and one block of settings for
// each preset (Lookset).
#pragma once

#include <optional>

#include "imageserver/state/photo_state.h"

namespace zel {

// The photo has parse data and an at-capture recipe. `hdr`: shot in HDR mode.
void SetCapturedRawSettings(PhotoState& photo, bool hdr);

// How many frames a movie or a file with several has. False for files without tracks.
bool ReadFrameCount(CZelParseData& parse, uint32_t* frames);

// How kZelPropertyFrameSelection and kZelPropertyMovieFrameSelection begin.
struct FrameSelection {
  uint32_t count, first, last, selected;
};
// Which frame the camera selected. None for movies, and for files with a single frame.
std::optional<FrameSelection> CapturedFrameSelection(CZelParseData& parse);

}  // namespace zel
