// Finds a speck of dust: nearly grey pixels that are clearly darker or brighter than the rest of a circle, in compact
// blobs, with their soft edge and a little more.
#pragma once

#include <optional>

#include "retouch/dust/dust_log.h"
#include "retouch/dust/dust_maps.h"

namespace zel::dust {

struct Search {
  int64_t sizeLimit;  // of the radius of bright spots
  bool listed;        // from the camera's list: the spot has to cover the centre, on flat surroundings
  Log* log;
};

std::optional<SpotMap> DetectDustSpot(const Site& site, const Search& search);

}  // namespace zel::dust
