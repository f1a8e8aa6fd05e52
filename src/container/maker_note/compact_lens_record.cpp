/*
 * Turns the lens record of compact cameras into container properties and answers the lens
 * geometry. The version at the start of the record decides the word size, the places of the fixed
 * fields and which tables follow. The fixed fields are read by offset, but the tables have no
 * recorded positions: SectionsOf lists five curves in record order, and WalkSection moves one
 * shared Words cursor through them. Each section therefore has to be passed in its full recorded
 * length, or whatever follows is read from the wrong place. Counts are cut or refused before they
 * are used to fill the fixed arrays.
 */
#include "container/maker_note/compact_lens_record.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "camera/model_groups.h"
#include "container/store.h"
#include "lens/compact_lens_records.h"
#include "lens/lens_records.h"

namespace zel {
namespace {

using Entry = ZelCompactLensEntry;

// Cameras that write the version as a short word; those of later ones are long.
constexpr uint32_t kShortVersionModels[] = {0x3330000, 0x2720000, 0x1370000, 0x2230000, 0x2460000, 0x2490000,
                                            0x2700000, 0x2920000, 0x2950000, 0x3080000, 0x3110000, 0x3320000,
                                            0x3750000, 0x3340000, 0x3360000, 0x3540000, 0x3550000, 0x3640000,
                                            0x3780000, 0x3850000, 0x3930000, 0x3950000};

constexpr uint32_t kMostPoints = kZelCompactPoints, kMostTableWords = 40;

// Where the words of one curve go. Parameters stand in the order of the record.
struct Section {
  int32_t* count;  // null: as many points as the section before
  // A null parameter takes no word from the record.
  std::array<int32_t*, 3> parameters;
  Entry::Points& points;
  // A third word per point, of which WalkSection keeps only the last.
  bool hasSlopes = false;
};

// The sections point into `entry`, so it must outlive them. Parameters that the version does not
// record are null here and keep the value that the caller gave them.
std::array<Section, 5> SectionsOf(Entry& entry) {
  const bool isShort = entry.version == Entry::kShortWords;
  const auto distortion = [&](Entry::Distortion& curve) -> Section {
    return {&curve.count,
            {entry.version >= Entry::kMoreParameters ? &curve.enlargement : nullptr,
             isShort ? nullptr : &curve.radiusDivisor, &curve.valueDivisor},
            curve.points};
  };
  const auto unread = [&](int32_t* count, Entry::Unread& curve) -> Section {
    return {count, {isShort ? nullptr : &curve.radiusDivisor, &curve.valueDivisor}, curve.points, isShort};
  };
  // The second unread curve has no count word; it goes by the recorded count of the first, so
  // these two must stay next to each other.
  return {distortion(entry.always), distortion(entry.whole), unread(&entry.unreadCount, entry.unread[0]),
          unread(nullptr, entry.unread[1]),
          Section{&entry.light.count, {&entry.light.valueDivisor}, entry.light.points}};
}

// Walks a record of words of 2 or 4 bytes; those behind its end are 0.
class Words {
 public:
  // `start` counts words of `size` bytes, not bytes.
  Words(ByteView record, size_t size, uint64_t start) : record_(record), size_(size), next_(start) {}
  // Takes a place from the start of the record and leaves the cursor alone, so fixed fields can be
  // read in the middle of a walk.
  uint32_t operator[](uint64_t index) const {
    return size_ == 2 ? record_.GetOr<uint16_t>(2 * index, 0) : record_.GetOr<uint32_t>(4 * index, 0);
  }
  uint32_t Next() { return (*this)[next_++]; }
  void Skip(uint64_t count) { next_ += count; }
  uint64_t next() const { return next_; }
  uint64_t Left() const { return record_.Part(next_ * size_).size() / size_; }

 private:
  const ByteView record_;
  const uint64_t size_;
  uint64_t next_;
};

// `recorded` is what the record says and moves the cursor; `kept` is what found room in the entry.
struct Walked {
  uint32_t recorded = 0, kept = 0;
  int32_t lastSlope = 0;
};

Walked WalkSection(Words& words, const Section& section, uint32_t countBefore) {
  Walked walked;
  walked.recorded = section.count ? words.Next() : countBefore;
  for (int32_t* parameter : section.parameters)
    if (parameter) *parameter = static_cast<int32_t>(words.Next());
  const uint64_t perPoint = section.hasSlopes ? 3 : 2;
  // Three limits: the recorded count, the room in the entry and the whole points left in the
  // record. The last one keeps a huge count in a short record from filling the curve with zeros.
  walked.kept = static_cast<uint32_t>(std::min<uint64_t>({walked.recorded, kMostPoints, words.Left() / perPoint}));
  for (uint32_t i = 0; i < walked.kept; ++i) {
    section.points.radii[i] = static_cast<int32_t>(words.Next());
    section.points.values[i] = static_cast<int32_t>(words.Next());
    if (section.hasSlopes) walked.lastSlope = static_cast<int16_t>(words.Next());
  }
  // Passes over the points that were not kept. A count three above kMostPoints skips 6 words, or 9
  // with slopes. The 64-bit product matters because a recorded count can take all 32 bits.
  words.Skip((uint64_t{walked.recorded} - walked.kept) * perPoint);
  if (section.count) *section.count = static_cast<int32_t>(walked.kept);
  return walked;
}

// The distance from the centre of the picture to its corner.
int32_t CornerRadius(const std::array<uint16_t, 17>& sensor) {
  // Both borders belong to the picture, hence the 1: from 0 to 3999 is a width of 4000.
  const int64_t width = sensor[7] - sensor[5] + 1, height = sensor[8] - sensor[6] + 1;
  // The integer steps run from left to right. For 4000 by 3000 they give 2000 * 4000 / 2 = 4000000
  // and 1500 * 3000 / 2 = 2250000, whose sum has the root 2500.
  return ToInt(std::sqrt(static_cast<double>(width / 2 * width / 2 + height / 2 * height / 2)) + 0.5);
}

// Carries the last piece of a curve on to the corner, when there is room for one more point.
void AddCorner(const Section& section, const Walked& walked, int32_t corner) {
  const uint32_t count = walked.kept;
  // If points were cut, the last kept one is not the end of the curve, and its slope must not be
  // carried on from there.
  if (count == 0 || count >= kMostPoints || count != walked.recorded) return;
  auto& [radii, values] = section.points;
  // A slope of 2048 stands for 1. From radius 1000 and value 50 with slope 1024, a corner at 1400
  // adds 400 * 1024 / 2048 = 200, so the new value is 250.
  const int64_t rise = (int64_t{corner} - radii[count - 1]) * walked.lastSlope / 2048;
  radii[count] = corner;
  values[count] = static_cast<int32_t>(rise + values[count - 1]);
  if (section.count) ++*section.count;
}

void StorePoints(CZelPropertyContainer& data, ByteView record) {
  const Words words(record, 2, 0);
  const uint32_t count = words[17];
  // A count that is too large or runs behind the record is refused here, not cut. Five points need
  // 38 + 20 = 58 bytes.
  if (words[3] != 2 || words[7] == 0 || count == 0 || count > kMostPoints || !record.Holds(2 * 19, 4 * count)) return;
  ZelDistortionCurveData curve = {static_cast<int32_t>(count), static_cast<int16_t>(words[18]), 1, {}};
  for (uint32_t i = 0; i < count; ++i)
    curve.points[i] = {static_cast<int16_t>(words[19 + 2 * i]), static_cast<int16_t>(words[20 + 2 * i])};
  Store(data, prop::CompactDistortionCurve, curve);
}

// The same points, with their values as parts of a whole that divides well.
ZelDistortionCurveData CurveOf(const Entry::Distortion& shifts) {
  if (shifts.count == 0 || shifts.radiusDivisor == 0) return {};
  const int32_t divisor = shifts.valueDivisor;
  // The largest multiple of the divisor up to 8192, so that a divisor of 1000 gives 8000. Divisors
  // outside 1 to 8191 are used as they are.
  const int32_t whole = divisor >= 1 && divisor <= 8191 ? divisor * (8192 / divisor) : divisor;
  ZelDistortionCurveData curve = {shifts.count, whole, shifts.radiusDivisor, {}};
  for (int32_t i = 0; i < shifts.count; ++i) {
    const int32_t position = shifts.points.radii[i];
    const double radius = static_cast<double>(position) / shifts.radiusDivisor;
    // The first point and those at radius 0 get the whole, which means no shift. This also keeps
    // the division by the radius below from meeting a 0.
    const bool onlyWhole = i == 0 || position == 0 || divisor == 0;
    const double moved = onlyWhole ? 0 : static_cast<double>(shifts.points.values[i]) / divisor;
    // With a radius divisor of 100, a value divisor of 1000 and a whole of 8000, position 200 and
    // value 250 give (2 - 0.25) / 2 * 8000 = 7000.
    curve.points[i] = {position, onlyWhole ? whole : ToInt((radius - moved) / radius * whole)};
  }
  return curve;
}

// kZelPropertyCompactRadialSharpening: count, 40 upper parts, 40 lower parts.
struct Sharpening {
  uint16_t count, upper[kMostTableWords], lower[kMostTableWords];
};
// The struct is stored as raw bytes, so its size is the format of the property: 1 + 40 + 40 words.
static_assert(sizeof(Sharpening) == 162);

void StoreShortTables(CZelPropertyContainer& data, ByteView record, uint32_t modelID,
                      const std::array<uint16_t, 17>& sensor) {
  // Reads the first curve by fixed positions and stores it at once, so it remains even if a later
  // table makes this method give up.
  StorePoints(data, record);
  Words words(record, 2, 17);
  Entry entry = {};
  entry.modelId = modelID;
  entry.version = Entry::kShortWords;
  // Short records have no radius divisors, and SectionsOf leaves these fields alone.
  entry.always.radiusDivisor = entry.whole.radiusDivisor = 1;
  for (Entry::Unread& curve : entry.unread) curve.radiusDivisor = 1;
  uint32_t recorded = 0;
  for (const Section& section : SectionsOf(entry)) {
    const Walked walked = WalkSection(words, section, recorded);
    recorded = walked.recorded;
    // One oversized section refuses the entry and all tables. Curves with slopes may record 39
    // points at most, which leaves room for the corner.
    if (recorded + section.hasSlopes > 40) return;
    if (section.hasSlopes) AddCorner(section, walked, CornerRadius(sensor));
  }
  if (words[3] != 2 || entry.always.count == 0) entry.always = {};

  Sharpening sharpening = {};
  const uint32_t count = words.Next();
  if (count > kMostTableWords) return;
  sharpening.count = static_cast<uint16_t>(count);
  for (uint32_t i = 0; i < count; ++i) {
    sharpening.lower[i] = static_cast<uint16_t>(words.Next());
    sharpening.upper[i] = static_cast<uint16_t>(words.Next());
  }
  const uint64_t table = words.next();
  // From here the table is read by place: the first word, 33 values, one word passed over, then
  // two packed ones. A `more` of 0x2005 gives 5 from its low seven bits and 2 from bits 12 and 13.
  const uint32_t presence = words[table], more = words[table + 35];
  if (presence > 60) return;
  uint16_t last[64] = {static_cast<uint16_t>(presence), static_cast<uint16_t>(words[table + 36] & 0xFFF),
                       static_cast<uint16_t>(more & 0x7F), static_cast<uint16_t>(more >> 12 & 3)};
  for (uint32_t i = 0; i < 33; ++i) last[4 + i] = static_cast<uint16_t>(words[table + 1 + i]);
  // Nothing is stored until every check has passed, so the entry and its two tables appear
  // together or not at all.
  Store(data, prop::CompactLensEntry, entry);
  StoreBytes(data, kZelPropertyCompactRadialSharpening, &sharpening, sizeof sharpening);
  StoreBytes(data, kZelPropertyCompactLensTable, last, sizeof last);
}

void StoreLongTables(CZelPropertyContainer& data, ByteView record, uint32_t modelID, uint32_t version) {
  Words words(record, 4, version == Entry::kTellsDiffraction ? 26 : 19);
  Entry entry = {};
  entry.modelId = modelID;
  entry.version = version;
  // Peeks at the count of the first curve without moving the cursor. It is needed below to tell a
  // curve that was cut from one that is complete.
  const uint32_t first = words[words.next()];  // as recorded; the entry keeps only what it has room for
  uint32_t recorded = 0;
  for (const Section& section : SectionsOf(entry)) recorded = WalkSection(words, section, recorded).recorded;
  if (version == Entry::kTellsDiffraction) {
    entry.lastWords[0] = words[22];
    entry.lastWords[1] = words[23];
    // Has to follow the walk, which would otherwise overwrite the value. It relies on
    // MakerNote0004Word10 being in the container by now.
    if (modelID == 0x4180000 && data.GetOr(prop::MakerNote0004Word10, 0) == 100) entry.whole.enlargement = 10;
  }

  Sharpening sharpening = {};
  const uint16_t count = static_cast<uint16_t>(words.Next());
  // Unlike in short records, too many entries are cut and not refused.
  sharpening.count = std::min<uint16_t>(count, kMostTableWords);
  for (uint32_t i = 0; i < sharpening.count; ++i) {
    const uint32_t word = words.Next();
    // Both parts share one word: 0x00120034 gives 18 above and 52 below.
    sharpening.upper[i] = word >> 16 & 0x3F;
    sharpening.lower[i] = word & 0xFF;
  }
  // Passes the entries that were cut and one word more. With 43 recorded, 40 are kept and 4 words
  // skipped.
  words.Skip(count - sharpening.count + 1u);

  // A first curve with more points than fit is stored as an empty curve, not as a shortened one.
  const bool hasCurve = words[3] == 2 && words[7] != 0 && first <= kMostPoints;
  Store(data, prop::CompactDistortionCurve, hasCurve ? CurveOf(entry.always) : ZelDistortionCurveData{});
  Store(data, prop::CompactLensEntry, entry);
  StoreBytes(data, kZelPropertyCompactRadialSharpening, &sharpening, sizeof sharpening);
  if (version == Entry::kTellsDiffraction) return;

  uint16_t last[64] = {33};
  for (size_t i = 0; i < 17; ++i) {
    const uint32_t pair = words.Next();
    // Each word holds two values of 12 bits, the lower half first. They start at place 4, as in
    // StoreShortTables, and the closing word fills places 1 to 3.
    last[4 + 2 * i] = pair & 0xFFF;
    last[5 + 2 * i] = pair >> 16 & 0xFFF;
  }
  const uint32_t end = words.Next();
  last[1] = end >> 16 & 0xFFF;
  last[2] = end & 0x7F;
  last[3] = end >> 12 & 3;
  StoreBytes(data, kZelPropertyCompactLensTable, last, sizeof last);
}

}  // namespace

ZelLensGeometry DecodeCompactLensRecord(CZelPropertyContainer& data, ByteView record, bool isOldCompact,
                                        const std::array<uint16_t, 17>& sensor) {
  const uint32_t modelID = data.GetOr(prop::ModelID, 0);
  const auto word = [record](size_t offset) { return record.GetOr<uint16_t>(offset, 0); };
  const auto number = [record](size_t offset) { return record.GetOr<uint32_t>(offset, 0); };
  const bool shortVersion = std::ranges::count(kShortVersionModels, modelID) != 0;
  // The width of the version field depends on the model, so it must be settled before anything
  // else is read. A version out of range stores nothing and answers an empty geometry.
  const uint32_t version = shortVersion ? word(0) : number(0);
  if (version < Entry::kPointsOnly || version > Entry::kTellsDiffraction) return {};

  const auto storeDistortion = [&data](uint32_t amount) {
    Store(data, prop::AsShotDistortionOn, 0);
    Store(data, prop::AsShotDistortionAmount, amount);
  };
  ZelLensParam param = {};
  ZelLensGeometry geometry;
  if (version <= Entry::kShortWords) {
    geometry = {word(20), word(22), word(24)};
    storeDistortion(word(14));
    param.bChromaticAberration = word(8);
    // Whole hundredths only: 250 becomes 2.
    param.chromaticAberrationValue = word(16) / 100;
    for (size_t i : {0, 1})
      param.vignettingOffsetFromCenter[i] = std::clamp<int32_t>(static_cast<int16_t>(word(26 + 2 * i)), -100, 100);
  } else {
    geometry = {number(40), number(44), number(48)};
    if (version == Entry::kLongWords) storeDistortion(number(28));
    // One version keeps the number itself; the later ones reduce it to 0 or 1.
    param.bChromaticAberration = static_cast<int32_t>(version == Entry::kLongWords ? number(16) : number(16) != 0);
    param.chromaticAberrationValue = static_cast<int32_t>(number(32) / 100);
    for (size_t i : {0, 1}) param.vignettingOffsetFromCenter[i] = static_cast<int16_t>(word(52 + 4 * i));
    param.bApplyBlot =
        (number(20) != 0 && !isOldCompact) || (version == Entry::kTellsDiffraction && IsMiddleCompactModel(modelID));
    if (param.bApplyBlot) Store(data, prop::AsShotColorBlurOn, 1);
    if (version == Entry::kTellsDiffraction) Store(data, prop::AsShotDiffractionOn, number(76));
  }
  Store(data, prop::AsShotLensCorrections, param);

  // A table refused in these calls does not affect the geometry or the corrections stored above.
  if (version == Entry::kPointsOnly) StorePoints(data, record);
  if (version == Entry::kShortWords) StoreShortTables(data, record, modelID, sensor);
  if (version >= Entry::kLongWords) StoreLongTables(data, record, modelID, version);
  return geometry;
}

}  // namespace zel
