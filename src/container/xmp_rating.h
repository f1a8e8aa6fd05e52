// The rating in the XMP packet of a picture file, where other programs look for it. See FindXmpRating for reading.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace zel {

// A packet that holds nothing but the rating.
std::string ZelMakeXmpRatingPacket(int32_t rating);
// The packet with another rating; nothing when it has no rating element to change.
std::optional<std::string> ZelReplaceXmpRating(std::string_view packet, int32_t rating);

}  // namespace zel
