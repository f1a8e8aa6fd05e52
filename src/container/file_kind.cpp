/*
 * Compares the head of a file with known signatures; the first match wins, so the OR2 mark is
 * tried before the byte order mark that leads to the TIFF kinds.
 */
#include "container/file_kind.h"

#include <cstring>
#include <string_view>

#include "container/ifd.h"

namespace zel {

ZelFileKind KindByFirstBytes(const uint8_t (&head)[kFileHeadSize]) {
  const auto has = [&head](size_t at, std::string_view bytes) {
    return std::memcmp(head + at, bytes.data(), bytes.size()) == 0;
  };
  // The furthest comparison ends at byte 14 of the 20.
  if (has(6, "HEAPVCDR")) return kZelFileKind_ORW;
  if (has(8, "heix")) return kZelFileKind_HEIF;
  if (has(8, "orx ")) return kZelFileKind_OR3;
  if (has(0, "\xFF\xD8")) return kZelFileKind_JPEG;
  if (has(8, "OR\2")) return kZelFileKind_OR2;
  if (!ByteOrderMark(head)) return kZelFileKind_Unknown;
  return has(8, "\xBA\xB0\xAC\xBB") ? kZelFileKind_TIFFRAW : kZelFileKind_TIFF;
}

}  // namespace zel
