// The rating in the XMP packet of a picture file, where other programs look for it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace zel {

// The text of the rating in an XMP packet, or nothing. The packet goes on behind it.
std::optional<std::string_view> FindXmpRating(std::string_view packet);
// The rating, when its text has at most two characters; an empty text counts as 0.
std::optional<uint32_t> ReadXmpRating(std::string_view packet);

// A packet that holds nothing but the rating.
std::string ZelMakeXmpRatingPacket(int32_t rating);
// The packet with another rating, or a first one; nothing when it has one in a form that is not known here.
std::optional<std::string> ZelReplaceXmpRating(std::string_view packet, int32_t rating);

}  // namespace zel
