// What is declared for others already and still to be written.
#include "container/or3_parse_record.h"
#include "container/read_metadata.h"

ZelError ZelReadFileMetadata(CZelStream*, CZelPropertyContainer*, CZelPropertyContainer*) {
  return kZelError_NotSupported;
}
ZelError ZelReadMetadataFromBuffer(uint32_t, const uint32_t*, const uint32_t*, void* const*, CZelPropertyContainer*) {
  return kZelError_NotSupported;
}
ZelError ZelParseOR3Container(CZelStream*, ZelOR3ParseRecord*) { return kZelError_NotSupported; }
