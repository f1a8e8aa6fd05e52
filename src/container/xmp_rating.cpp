#include "container/xmp_rating.h"

#include <charconv>

namespace zel {

std::optional<std::string_view> FindXmpRating(std::string_view packet) {
  constexpr std::string_view kOpen = "<xmp:Rating>", kClose = "</xmp:Rating>";
  if (!packet.empty()) packet.remove_suffix(1);
  const size_t open = packet.find(kOpen);
  if (open == packet.npos) return std::nullopt;
  packet.remove_prefix(open + kOpen.size());
  const size_t close = packet.find(kClose);
  if (close == packet.npos) return std::nullopt;
  return packet.substr(0, close);
}

std::optional<uint32_t> ReadXmpRating(std::string_view packet) {
  const auto text = FindXmpRating(packet);
  if (!text || text->size() > 2) return std::nullopt;
  int32_t rating = 0;
  std::from_chars(text->data(), text->data() + text->size(), rating);
  return static_cast<uint32_t>(rating);
}

std::string ZelMakeXmpRatingPacket(int32_t rating) {
  return "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>"
         "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
         "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">"
         "<rdf:Description rdf:about=\"\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\">"
         "<xmp:Rating>" +
         std::to_string(rating) + "</xmp:Rating></rdf:Description></rdf:RDF></x:xmpmeta>";
}

std::optional<std::string> ZelReplaceXmpRating(std::string_view packet, int32_t rating) {
  const auto text = FindXmpRating(packet);
  if (!text) return std::nullopt;
  std::string changed(packet);
  return changed.replace(static_cast<size_t>(text->data() - packet.data()), text->size(), std::to_string(rating));
}

}  // namespace zel
