// The rating in the XMP packet of a picture file, where other programs look for it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace zel {

// The text inside the rating element of an XMP packet, or nothing. The packet goes on behind the element.
std::optional<std::string_view> FindXmpRating(std::string_view packet);
// The rating, when its text has at most two characters; an empty text counts as 0.
std::optional<uint32_t> ReadXmpRating(std::string_view packet);

// A packet that holds nothing but the rating.
std::string ZelMakeXmpRatingPacket(int32_t rating);
// The packet with another rating; nothing when it has no rating element to change.
std::optional<std::string> ZelReplaceXmpRating(std::string_view packet, int32_t rating);

}  // namespace zel
