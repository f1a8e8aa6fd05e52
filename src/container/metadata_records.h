// The record blocks that movie frames and OR3 files carry beside their pictures: embedded TIFF blocks and a few records
// of fixed layout about the exposure of the frame.
#pragma once

#include "container/metadata_setter.h"

namespace zel {

// Which records a block had and could be read.
struct RecordsFound {
  bool tiff08 = false;
  bool tiff09 = false;
  bool aspect = false;
  bool frame = false;
  bool tiff07 = false;

  // 13 when a record is missing that cameras of this age always write.
  ZelError Check(CZelPropertyContainer& data) const;
};

// Walks the records from `start` to `end` of the source. Those that cannot be read are passed over.
void ReadMetadataRecords(CMetaDataSetter& setter, ByteSource& source, CZelPropertyContainer& data, uint64_t start,
                         uint64_t end, RecordsFound& found);

}  // namespace zel
