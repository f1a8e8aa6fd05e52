// Takes one speck of dust out of the pixels around it, by the way that suits its size and its surroundings.
#pragma once

#include "retouch/dust/dust_log.h"
#include "retouch/dust/dust_maps.h"

namespace zel::dust {

// A map that was just found has to show a spot among clean pixels; a stored one is repaired whatever lies there now.
enum class MapSource { Found, Stored };

// After false the pixels are of no use.
bool RepairDustSpot(Site& site, SpotMap map, MapSource source, Log* log);

}  // namespace zel::dust
