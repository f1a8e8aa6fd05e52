// From opened photos to radiance: orders the shots, develops them, aligns them if asked, and merges them.
#pragma once

#include <functional>
#include <span>

#include "hdr/hdr_image.h"
#include "imageserver/image_server_interface.h"

namespace zel::hdr {

struct MergeRequest {
  std::span<const ZelRef<ICZelImageServer>> photos;  // one to three, in any order
  bool align = false;
  uint32_t colorSpace = 1;  // photos with another one are set to it
  // Answers true to stop. While a photo develops it is called by the workers, one at a time.
  std::function<bool(uint32_t stage, uint32_t percent)> progress;
};

// Throws 5 when it is stopped, 96 for a size that cannot be merged, and what reading or developing a photo answers.
ZelHdrMergeResult ZelMergeHdrImages(const MergeRequest& request);

}  // namespace zel::hdr
