#include "container/picture_end.h"

#include <algorithm>

#include "container/file_kind.h"
#include "container/settings_block.h"
#include "container/stream_source.h"
#include "core/file_stream.h"

namespace zel {
namespace {

bool HasCodedPictures(ByteSource& source) {
  uint8_t head[kFileHeadSize];
  source.Read(0, head, sizeof head);
  const ZelFileKind kind = KindByFirstBytes(head);
  return kind == kZelFileKind_JPEG || kind == kZelFileKind_OR2 || kind == kZelFileKind_TIFFRAW;
}

// A copy can have its full length before all of it is written, with zeros in the place of the rest. Coded pictures hold
// no such row of zeros, and whole ones end with a marker, behind which a file may be filled up.
uint64_t EndOfWritten(ByteSource& source, uint64_t end) {
  constexpr uint64_t kFewest = 16, kStep = 64 << 10;
  uint64_t written = end;
  for (uint64_t step = kFewest; written > 0; step = kStep) {
    const uint64_t start = written - std::min(written, step);
    const auto bytes = source.ReadBlock(start, written - start);
    const auto last = std::find_if(bytes.rbegin(), bytes.rend(), [](uint8_t byte) { return byte != 0; });
    written = start + static_cast<uint64_t>(bytes.rend() - last);
    if (last != bytes.rend()) break;
  }
  const bool isWhole = written >= 2 && source.Get<uint16_t>(written - 2, ByteOrder::Big) == 0xFFD9;
  return isWhole || end - written < kFewest ? end : written;
}

}  // namespace

uint64_t EndOfPictures(CZelStream& file, bool coded) {
  os::File settled;  // settings that another thread or program is just saving would pass for a part of the pictures
  if (const auto* named = As<CZelFileStream>(&file))
    BestEffort(settled.Open(named->GetPath().view(), os::FileAccess::Read, os::FileCreation::OpenExisting,
                            os::FileSharing::ReadsWhatTheyWrite));
  const OpenScope open(file);
  StreamSource source(file);
  const auto block = FindSettingsBlock(source, source.length(), true);
  const uint64_t end = block ? block->tail : source.length();
  return coded && HasCodedPictures(source) ? EndOfWritten(source, end) : end;
}

}  // namespace zel
