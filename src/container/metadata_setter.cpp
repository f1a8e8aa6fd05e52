/*
 * Points the setter at one TIFF block after another, keeps maker-note values by tag and limits the
 * bytes read for values.
 */
#include "container/metadata_setter.h"

#include <algorithm>

namespace zel {

void CMetaDataSetter::Setup(ZelFileKind fileKind, ByteOrder byteOrder, uint64_t base, ByteSource& source,
                            CZelPropertyContainer& data) {
  if (source_ != &source) bytesRead_ = 0;
  kind = fileKind;
  order = makerNoteOrder = byteOrder;
  tiffBase = base;
  source_ = &source;
  data_ = &data;
}

ByteView CMetaDataSetter::MakerNoteValue(uint16_t tag) const {
  if (!Keeps(tag)) return {};
  return makerNoteValues_[SlotOf(tag)];
}

void CMetaDataSetter::KeepMakerNoteValue(uint16_t tag, std::vector<uint8_t> value) {
  if (Keeps(tag) && !value.empty()) makerNoteValues_[SlotOf(tag)] = std::move(value);
}

bool CMetaDataSetter::MayRead(uint64_t bytes) {
  constexpr uint64_t kTimes = 8;
  // A request adds at most one byte more than the limit, so a huge one cannot wrap the sum: 100
  // source bytes allow 800, and it adds 801.
  bytesRead_ += std::min(bytes, source_->length() * kTimes + 1);
  return bytesRead_ <= source_->length() * kTimes;
}

}  // namespace zel
