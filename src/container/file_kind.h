// The kind of a photo file by its first bytes. Whoever reads the metadata of a file comes here, and whoever stores
// settings in it.
#pragma once

#include <cstddef>
#include <cstdint>

#include "ZelCore.h"

namespace zel {

constexpr size_t kFileHeadSize = 20;

// RAW movies count as OR3 files here, and TIFF files of every depth as kZelFileKind_TIFF.
ZelFileKind KindByFirstBytes(const uint8_t (&head)[kFileHeadSize]);

}  // namespace zel
