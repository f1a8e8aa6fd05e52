// The boxes of an OR3 file: fills the parse record in one walk. The reader of OR3 metadata and hosts that ask for the
// record alone come here.
#pragma once

#include "base/byte_source.h"
#include "container/or3_parse_record.h"

namespace zel {

// 44 when the file is not of this kind; the record is then empty.
ZelError ParseOr3Container(ByteSource& source, ZelOR3ParseRecord& record);

// Where a sample lies in the file; zeros when the track does not have it.
struct Or3Sample {
  uint64_t offset = 0, size = 0;
};
Or3Sample FindOr3Sample(ByteSource& source, const ZelOR3Track& track, uint32_t sample);

}  // namespace zel
