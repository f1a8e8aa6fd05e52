#include "container/xmp_rating.h"

#include "container/jpeg_segments.h"

namespace zel {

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
