/*
 * Finds, reads and changes the rating in an XMP packet by plain text search, without an XML
 * parser. Reading and replacing both rest on the same search, whose result is a view into the
 * packet and not a copy. Replacing needs this, because it works out the place of the text from the
 * pointers.
 */
#include "container/xmp_rating.h"

#include <charconv>
#include <utility>

namespace zel {
namespace {

// Declares the xmp prefix but not rdf, so it has to go inside an rdf:RDF element.
std::string Description(int32_t rating) {
  return "<rdf:Description rdf:about=\"\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\"><xmp:Rating>" +
         std::to_string(rating) + "</xmp:Rating></rdf:Description>";
}

}  // namespace

std::optional<std::string_view> FindXmpRating(std::string_view packet) {
  // Cameras write an element, most other programs an attribute.
  constexpr std::pair<std::string_view, std::string_view> kForms[] = {
      {"<xmp:Rating>", "</xmp:Rating>"}, {"xmp:Rating=\"", "\""}, {"xmp:Rating='", "'"}};
  if (!packet.empty()) packet.remove_suffix(1);
  // The order decides: an element wins over an attribute that stands earlier in the packet.
  for (const auto& [open, close] : kForms) {
    const size_t at = packet.find(open);
    if (at == packet.npos) continue;
    const std::string_view text = packet.substr(at + open.size());
    const size_t end = text.find(close);
    if (end != text.npos) return text.substr(0, end);
  }
  return std::nullopt;
}

std::optional<uint32_t> ReadXmpRating(std::string_view packet) {
  const auto text = FindXmpRating(packet);
  // "-1" passes and comes back as 4294967295; "3.5" has three characters and gives nothing.
  if (!text || text->size() > 2) return std::nullopt;
  int32_t rating = 0;
  std::from_chars(text->data(), text->data() + text->size(), rating);
  return static_cast<uint32_t>(rating);
}

std::string ZelMakeXmpRatingPacket(int32_t rating) {
  return "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>"
         "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
         "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">" +
         Description(rating) + "</rdf:RDF></x:xmpmeta>";
}

std::optional<std::string> ZelReplaceXmpRating(std::string_view packet, int32_t rating) {
  std::string changed(packet);
  const auto text = FindXmpRating(packet);
  if (!text) {
    const size_t end = packet.rfind("</rdf:RDF>");
    // A rating in an unknown form prevents the insertion, or the packet would hold two.
    if (end == packet.npos || packet.find("xmp:Rating") != packet.npos) return std::nullopt;
    return changed.insert(end, Description(rating));
  }
  return changed.replace(static_cast<size_t>(text->data() - packet.data()), text->size(), std::to_string(rating));
}

}  // namespace zel
