#include "container/picture_end.h"

#include "container/settings_block.h"
#include "container/stream_source.h"

namespace zel {

uint64_t EndOfPictures(CZelStream& file) {
  const OpenScope open(file);
  StreamSource source(file);
  const auto block = FindSettingsBlock(source, source.length(), true);
  return block ? block->tail : source.length();
}

}  // namespace zel
