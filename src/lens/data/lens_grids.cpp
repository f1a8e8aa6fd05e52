/*
 * Turns a lens record into six points for each correction of one shot. The shot is first brought
 * to the units of the record: focal length, distance from the focus position, and effective
 * f-number. A Grid finds its place on each axis once, when it is built, and Value then mixes the
 * cells around that place for each number asked for. The first grid without its end mark stops the
 * evaluation. The blot flags come last and use only the zones, not the weights.
 */
#include "lens/data/lens_grids.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"

namespace zel {
namespace {

constexpr size_t kZones = 4, kLastZone = kZones - 1, kPoints = 6;

// Every grid starts with its thresholds and the radii of its points.
constexpr size_t kFocalThresholds = 0, kDistanceThresholds = 8, kRadii = 16, kCells = 28;

struct GridLayout {
  size_t values;     // in a cell
  bool byAperture;   // each focal zone starts with aperture thresholds and has four cells for each distance
  uint32_t endMark;  // in the last four bytes
};
constexpr GridLayout kVignettingGrid{kPoints, true, 0x44444444};
constexpr GridLayout kDistortionGrid{kPoints, false, 0x33333333};
constexpr GridLayout kAberrationGrid{2 * kPoints, true, 0x22222222};  // red and blue in turn

// The distance is in the usual unit even for a coarse record. The focal length is in tenths of a
// millimetre for extended ids.
struct Shot {
  double focalLength;
  uint32_t distance;
  uint32_t fNumber10;
};

using Thresholds = std::array<double, kZones>;

template <class Word = int16_t>
Thresholds ThresholdsAt(ByteView part, size_t offset) {
  Thresholds thresholds;
  for (size_t i = 0; i < kZones; ++i) thresholds[i] = part.Get<Word>(offset + 2 * i);
  return thresholds;
}

// A place on one axis: between a zone and the next, which gets the rest of the weight.
struct Place {
  size_t zone;
  double weight = 1;
};

// The share of own when values are linear in 1/value. With own 50, other 100 and value 75 it is 25
// * 50 / (50 * 75), a third. A divisor of 0, as from equal thresholds, leaves all the weight to
// other.
double ReciprocalWeight(double own, double other, double value) {
  const double divisor = (other - own) * value;
  return divisor == 0 ? 0 : (other - value) * own / divisor;
}

// Values outside the thresholds take the end zone alone; a value equal to a threshold belongs to
// the zone which that threshold starts.
Place RisingPlace(const Thresholds& t, double value) {
  if (value > t[3]) return {kLastZone};
  if (value < t[0]) return {0};
  const size_t zone = value >= t[3] ? 3 : value >= t[2] ? 2 : value >= t[1] ? 1 : 0;
  return zone == kLastZone ? Place{zone} : Place{zone, ReciprocalWeight(t[zone], t[zone + 1], value)};
}

// With a last threshold of 0 only the first two zones are used. If the second is 0 as well, the
// weight comes out as 1: thresholds 50 and 0 at 80 mm give -80 * 50 / (-50 * 80).
Place FocalPlace(const Thresholds& t, double focalLength) {
  if (t[3] != 0) return RisingPlace(t, focalLength);
  return focalLength < t[0] ? Place{0} : Place{0, ReciprocalWeight(t[0], t[1], focalLength)};
}

// The thresholds are inverse distances and fall.
Place DistancePlace(const Thresholds& r, uint32_t distance) {
  constexpr uint32_t kInverseUnit = 100000;
  // A division of whole numbers that needs a distance other than 0; EvaluateLensCorrectionData
  // turns such shots away.
  const double inverse = distance == ZelLensDataRecordContext::kInfinity ? 0 : kInverseUnit / distance;
  if (inverse < r[3]) return {kLastZone};
  if (inverse > r[0]) return {0};
  const size_t zone = inverse > r[1] ? 0 : inverse > r[2] ? 1 : inverse > r[3] ? 2 : 3;
  if (zone == kLastZone) return {zone};
  // Takes the distance itself, not the truncated inverse. Thresholds 500 and 250 at distance 250
  // give (100000 - 62500) / (250 * 250) = 0.6.
  const double divisor = (r[zone] - r[zone + 1]) * distance;
  return {zone, divisor == 0 ? 0 : (kInverseUnit - distance * r[zone + 1]) / divisor};
}

int16_t Mix(int16_t own, int16_t other, double weight) { return ToInt<int16_t>(own * weight + other * (1 - weight)); }

template <class ValueOfZone>
int16_t Along(const Place& place, ValueOfZone&& value) {
  // The last zone is read alone, so the callback does not get an index past it. Each Mix returns
  // to int16_t, so another order of the axes can change the result.
  return place.zone == kLastZone ? value(place.zone) : Mix(value(place.zone), value(place.zone + 1), place.weight);
}

class Grid {
 public:
  Grid(ByteView part, const GridLayout& layout, const Shot& shot)
      : part_(part),
        layout_(layout),
        focal_(FocalPlace(ThresholdsAt(part, kFocalThresholds), shot.focalLength)),
        distance_(DistancePlace(ThresholdsAt(part, kDistanceThresholds), shot.distance)),
        aperture_(layout.byAperture ? RisingPlace(Apertures(focal_.zone), shot.fNumber10) : Place{0}) {}

  bool IsWhole() const { return part_.Get<uint32_t>(part_.size() - 4) == layout_.endMark; }
  int16_t Radius(size_t point) const { return part_.Get<int16_t>(kRadii + 2 * point); }

  // Focal length is mixed innermost, then distance, then aperture. The aperture place belongs to
  // the thresholds of focal_.zone, so cells of the next focal zone are brought to those apertures
  // before they are mixed in. The result is at least 1.
  int16_t Value(size_t index) const {
    const auto atAperture = [&](size_t aperture) {
      return Along(distance_, [&](size_t distance) {
        return Along(focal_, [&](size_t focal) {
          return focal == focal_.zone || !layout_.byAperture ? Cell(focal, distance, aperture, index)
                                                             : CellOfNextFocal(distance, aperture, index);
        });
      });
    };
    return std::max<int16_t>(layout_.byAperture ? Along(aperture_, atAperture) : atAperture(0), 1);
  }

 private:
  size_t CellsPerDistance() const { return layout_.byAperture ? kZones : 1; }
  size_t ThresholdBytes() const { return layout_.byAperture ? 2 * kZones : 0; }
  size_t StartOf(size_t focal) const {
    return kCells + focal * (ThresholdBytes() + kZones * CellsPerDistance() * 2 * layout_.values);
  }
  Thresholds Apertures(size_t focal) const { return ThresholdsAt(part_, StartOf(focal)); }

  // In the vignetting grid, focal zone 1 starts at 28 + 200 = 228. Its cell for distance 2 and
  // aperture 3 is number 11, so value 4 lies at 228 + 8 + 2 * (11 * 6 + 4) = 376.
  int16_t Cell(size_t focal, size_t distance, size_t aperture, size_t index) const {
    const size_t cell = distance * CellsPerDistance() + aperture;
    return part_.Get<int16_t>(StartOf(focal) + ThresholdBytes() + 2 * (cell * layout_.values + index));
  }

  // What the next focal zone, which was measured at other apertures, has at the aperture of this one.
  int16_t CellOfNextFocal(size_t distance, size_t aperture, size_t index) const {
    // The last aperture has none after it and pairs with the one before. If this zone has 35 where
    // the next was measured at 28 and 40, the cell at 28 gets 5 * 28 / (12 * 35), a third.
    const size_t next = focal_.zone + 1, other = aperture == kLastZone ? aperture - 1 : aperture + 1;
    const Thresholds measured = Apertures(next);
    const double weight = ReciprocalWeight(measured[aperture], measured[other], Apertures(focal_.zone)[aperture]);
    // An aperture outside the two measured ones gives a weight outside 0 to 1, and the mix could
    // then fall below 0.
    return std::max<int16_t>(Mix(Cell(next, distance, aperture, index), Cell(next, distance, other, index), weight), 0);
  }

  const ByteView part_;
  const GridLayout layout_;
  // Members are initialised in this order, and aperture_ is worked out from focal_, part_ and
  // layout_, so it has to stay behind them.
  const Place focal_, distance_, aperture_;
};

// `colours` get the values of a cell in turn.
bool EvaluateGrid(const Grid& grid, int16_t* radii, std::initializer_list<int16_t*> colours) {
  if (!grid.IsWhole()) return false;
  size_t index = 0;
  for (size_t point = 0; point < kPoints; ++point) {
    radii[point] = grid.Radius(point);
    for (int16_t* values : colours) values[point] = grid.Value(index++);
  }
  return true;
}

// Looks at the zone and its next on both axes, up to four flags in each 4 by 4 table. Switch flags
// alone give colour 1, both kinds 2, colour flags alone 0, and none 3.
void EvaluateBlotSwitch(ZelLensEntry& entry, ByteView part, const Shot& shot) {
  constexpr size_t kSwitches = 16, kColours = 32;
  const size_t focal = FocalPlace(ThresholdsAt<uint16_t>(part, kFocalThresholds), shot.focalLength).zone;
  const size_t distance = DistancePlace(ThresholdsAt<uint16_t>(part, kDistanceThresholds), shot.distance).zone;
  const auto anyAround = [&](size_t start) {
    for (const size_t f : {focal, std::min(focal + 1, kLastZone)})
      for (const size_t d : {distance, std::min(distance + 1, kLastZone)})
        if (part.Get<uint8_t>(start + kZones * f + d) != 0) return true;
    return false;
  };
  const bool switched = anyAround(kSwitches), coloured = anyAround(kColours);
  entry.BlotSwitch = switched || coloured;
  entry.BlotColor = switched ? (coloured ? 2 : 1) : (coloured ? 0 : 3);
}

// With near 10, far 1000 and position 506, the reciprocal formula gives 1023 / (0.099 * 506 +
// 1.023), about 20 tenths, so 2. Outside the coarse unit, a near limit of 0 gives 0 at any
// position but 0, and the caller then gives up.
uint32_t ConvertFocusPositionToDistance(const ZelLensDataRecordContext& record, uint32_t position) {
  const double near = record.nearLimit, far = record.farLimit;
  double tenths = far;
  if (position != 0 && record.coarseUnit) {
    tenths = far - (far - near) * position / 1023;
  } else if (position != 0) {
    tenths = near == 0 ? 0 : 1023 / ((1 / near - 1 / far) * position + 1023 / far);
  }
  const uint32_t distance =
      std::max(std::min(ToInt<uint32_t>(tenths + 0.5) / 10, record.farLimit / 10), record.nearLimit / 10);
  return record.coarseUnit ? distance * 10 : distance;
}

// Two cameras tell the widest aperture more finely than the lenses were measured.
int32_t SnapOpenApertureValue(int32_t value) {
  constexpr std::pair<int16_t, int16_t> kSnaps[] = {
      {9, 12},    {17, 20},   {31, 32},   {43, 44},   {54, 52},   {73, 76},   {85, 84},   {95, 96},
      {107, 108}, {139, 140}, {149, 148}, {159, 160}, {170, 172}, {181, 180}, {203, 204}, {213, 212},
      {221, 224}, {237, 236}, {267, 268}, {277, 276}, {285, 288}, {297, 300}, {311, 308}, {331, 332},
      {341, 340}, {351, 352}, {363, 364}, {373, 372}, {395, 396}, {406, 404}};
  for (const auto& [told, measured] : kSnaps)
    if (told == value) return measured;
  return value;
}

// A polynomial in the reciprocal of the focal length, in hundredths; nothing where the record has none.
std::optional<double> ComputeOpenFNumberAtFocal(ByteView polynomial, double focalLength) {
  // Stored from the third power down, so the constant is in bytes 12 to 15.
  const auto c = [&](size_t power) { return polynomial.Get<int32_t>(4 * (3 - power)) / 100.0; };
  if ((c(3) == 0 && c(2) == 0 && c(1) == 0) || focalLength == 0) return std::nullopt;
  const double u = 1 / focalLength;
  return c(3) * u * u * u + c(2) * u * u + c(1) * u + c(0);
}

// Takes how far the aperture is closed from the widest and applies it to the widest f-number at
// this focal length. Open 128 and set 176 give 2^0.75, about 1.68; with a widest of 4.2 the result
// is 71. A zoom whose set aperture is below its open one keeps fNumber10.
uint32_t ComputeEffectiveFNumber(const ZelLensDataQuery& query, const ZelLensDataRecordContext& record,
                                 double focalLength) {
  const bool snaps = query.modelIndex == 16 || query.modelIndex == 17;
  const int32_t open = snaps ? SnapOpenApertureValue(query.openAperture) : query.openAperture;
  double widest = std::exp2(open / 64.0);
  if (ToInt(query.shortestFocalLength) != 0) {
    if (open > query.setAperture) return query.fNumber10;
    widest = ComputeOpenFNumberAtFocal(record.openAperture, focalLength).value_or(widest);
  }
  return ToInt<uint32_t>(std::exp2((query.setAperture - open) / 64.0) * widest * 10 + 0.5);
}

}  // namespace

bool EvaluateLensCorrectionData(ZelLensEntry& entry, const ZelLensDataQuery& query, ByteView block) {
  const auto record = FindLensDataRecord(block, query);
  if (!record) return false;
  // The lenses with extended ids are those of compact cameras, whose records count in tenths of a millimetre.
  const double focalLength = query.focalLength * (query.HasExtendedId() ? 10 : 1);
  const Shot shot{focalLength, ConvertFocusPositionToDistance(*record, query.focusPosition),
                  ComputeEffectiveFNumber(query, *record, focalLength)};
  if (shot.distance == 0) return false;
  Shot lit = shot;
  // For these lenses vignetting goes by the f-number as given, while the other grids keep the
  // effective one.
  if (query.HasExtendedId()) lit.fNumber10 = query.fNumber10;

  if (!EvaluateGrid({record->vignetting, kVignettingGrid, lit}, entry.VignettingBase, {entry.Vignetting}) ||
      !EvaluateGrid({record->aberration, kAberrationGrid, shot}, entry.ChromaticAberrationBase,
                    {entry.ChromaticAberrationR, entry.ChromaticAberrationB}) ||
      !EvaluateGrid({record->distortion, kDistortionGrid, shot}, entry.DistortionBase, {entry.Distortion}))
    return false;
  EvaluateBlotSwitch(entry, record->blot, shot);
  return true;
}

}  // namespace zel
