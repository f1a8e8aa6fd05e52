// The boxes of an OR3 file: fills the parse record in one walk. The reader of OR3 metadata and hosts that ask for the
// record alone come here.
#pragma once

#include "base/byte_source.h"
#include "container/or3_parse_record.h"

namespace zel {

// 44 when the file is not of this kind; the record is then empty.
ZelError ParseOr3Container(ByteSource& source, ZelOR3ParseRecord& record);

// Where a sample lies in the file; 0 when the track does not have it. Only the samples that a track record keeps can be
// asked for.
uint64_t GetOr3SampleOffset(const ZelOR3Track& track, uint32_t sample);
inline uint32_t GetOr3SampleSize(const ZelOR3Track& track, uint32_t sample) {
  return sample < kZelOR3InlineSamples ? track.sampleSizes[sample] : 0;
}

}  // namespace zel
