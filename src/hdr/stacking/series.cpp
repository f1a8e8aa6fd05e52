/*
 * Moves the state of a series between the host's handler, typed copies and a stream. The handler
 * is treated as one head followed by a row of equal records, and each access copies bytes out or
 * in, so a changed copy counts only once it is stored. The numbers in a record are checked when it
 * is turned into a transform, a gain or an area, not when it is loaded.
 */
#include "hdr/stacking/series.h"

#include <cmath>
#include <cstring>

#include "core/stream.h"

using namespace zel;

namespace {

constexpr uint32_t kCacheVersion = 1;

void Require(bool sound) {
  if (!sound) throw CZelException(kZelError_NullPointer);
}

// No picture is that large; the limit also keeps sums of products finite.
bool IsPlausible(double number) { return std::abs(number) < 1e9; }

// The head takes 10544 bytes and a record 616, so index 2 lies at 10544 + 1232 = 11776. The check
// keeps the place within the handler.
size_t PlaceOf(uint32_t index) {
  if (index >= kMostStackedShots) throw CZelException(kZelError_IndexOutOfRange);
  return sizeof(SeriesState) + index * sizeof(ZelFSRegistrationRecord);
}

}  // namespace

ZelFSRegistrationRecord ZelFSRegistrationRecord::Of(const stacking::Transform& t, const stacking::Gain& gain) {
  ZelFSRegistrationRecord record{};
  // All five transforms become valid identities before the first gets the real one; the area stays
  // zero and not in use until SetArea.
  for (Transform& each : record.transforms) each = {1, 0, {1, 0, 0, 0, 1, 0, 0, 0}};
  record.transforms[0] = {1, 0, {t.xx, t.xy, t.x0, t.yx, t.yy, t.y0, 0, 0}};
  std::copy(gain.begin(), gain.end(), record.gains);
  return record;
}

void ZelFSRegistrationRecord::SetArea(const Rect& area) {
  left = static_cast<uint32_t>(area.x), right = static_cast<uint32_t>(area.right() - 1);
  top = static_cast<uint32_t>(area.y), bottom = static_cast<uint32_t>(area.bottom() - 1);
  areaInUse = 1;
}

stacking::Transform ZelFSRegistrationRecord::transform() const {
  const double* h = transforms[0].h;
  // Anything but 0 in the last two would be projective, which the six numbers handed back cannot
  // express. Not-a-number fails the comparison in IsPlausible and is refused too.
  Require(transforms[0].valid == 1 && std::all_of(h, h + 6, IsPlausible) && h[6] == 0 && h[7] == 0);
  return {h[0], h[1], h[2], h[3], h[4], h[5]};
}

stacking::Gain ZelFSRegistrationRecord::gain() const {
  Require(std::all_of(gains, gains + 3, IsPlausible));
  return {gains[0], gains[1], gains[2]};
}

Rect ZelFSRegistrationRecord::AreaIn(Size picture) const {
  // Both ends are inclusive, so left 10 and right 109 make a width of 100. Widening to 64 bits
  // first lets a right below left come out as an empty area rather than wrap around.
  const Rect area{left, top, int64_t{right} - left + 1, int64_t{bottom} - top + 1};
  Require(!area.empty() && Rect::Of(picture).Contains(area));
  return area;
}

namespace zel {

SeriesState SeriesStateOf(const ZelFSHandler& handler) {
  SeriesState state;
  std::memcpy(&state, &handler, sizeof state);
  return state;
}

void Store(ZelFSHandler& handler, const SeriesState& state) { std::memcpy(&handler, &state, sizeof state); }

ZelFSRegistrationRecord RecordOf(const ZelFSHandler& handler, uint32_t index) {
  ZelFSRegistrationRecord record;
  std::memcpy(&record, reinterpret_cast<const uint8_t*>(&handler) + PlaceOf(index), sizeof record);
  return record;
}

void Store(ZelFSHandler& handler, uint32_t index, const ZelFSRegistrationRecord& record) {
  std::memcpy(reinterpret_cast<uint8_t*>(&handler) + PlaceOf(index), &record, sizeof record);
}

}  // namespace zel

void CZelFocusStackingCache::SetParam(const ZelFSHandler& handler) {
  const SeriesState state = SeriesStateOf(handler);
  // Gathered apart, so that an index too large throws before records_ is touched.
  std::vector<ZelFSRegistrationRecord> records;
  for (uint32_t i = 0; i < state.index; ++i) records.push_back(RecordOf(handler, i));
  records_ = std::move(records);
  adjustsGain_ = state.adjustsGain;
}

void CZelFocusStackingCache::GetParam(ZelFSHandler& handler) const {
  // Starts from the handler's own head, so its size, mode and retouching flag survive.
  SeriesState state = SeriesStateOf(handler);
  state.index = static_cast<uint32_t>(records_.size());
  state.adjustsGain = adjustsGain_;
  Store(handler, state);
  for (uint32_t i = 0; i < state.index; ++i) Store(handler, i, records_[i]);
}

ZelError CZelFocusStackingCache::Write(CZelStream& stream) {
  const OpenScope open(stream);
  const uint32_t head[] = {kCacheVersion, adjustsGain_, static_cast<uint32_t>(records_.size())};
  Check(WriteExactly(stream, sizeof head, head));
  return records_.empty() ? kZelError_None
                          : WriteExactly(stream, records_.size() * sizeof records_[0], records_.data());
}

ZelError CZelFocusStackingCache::Read(CZelStream& stream) {
  return Guarded([&] {
    const OpenScope open(stream);
    const auto word = [&] {
      uint32_t value = 0;
      Check(ReadExactly(stream, sizeof value, &value));
      return value;
    };
    if (word() != kCacheVersion) return kZelError_None;
    const uint32_t adjustsGain = word(), count = word();
    // Checked before the vector is made, so a damaged count cannot ask for a huge allocation.
    if (count > kMostStackedShots) return kZelError_InvalidObject;
    std::vector<ZelFSRegistrationRecord> records(count);
    if (count > 0) Check(ReadExactly(stream, count * sizeof records[0], records.data()));
    records_ = std::move(records);
    adjustsGain_ = adjustsGain;
    return kZelError_None;
  });
}
