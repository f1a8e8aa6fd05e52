/*
 * Simulates a lens with faults and describes the same faults in three kinds of record, so that a
 * picture and its correction data fit together. LightBehind works back from each sensor pixel to
 * the place in the scene that the lens draws there. The records sample the same curves of Optics
 * at fixed radii and store them as whole numbers: as maker note tags, as a list of words, or as
 * binary grids.
 */
#include "tests/support/lens_shots.h"

#include <algorithm>
#include <cmath>

namespace zel::test {
namespace {

constexpr double kCorner = 21.635, kStepsToCorner = 4095;

// The numbers of points at a radius of `steps`.
int LightPoint(const Optics& optics, int steps) {
  return static_cast<int>(std::lround(8191 * optics.Light(steps / kStepsToCorner)));
}
int BulgePoint(const Optics& optics, int steps) {
  const double r = steps / kStepsToCorner;
  // 16384 means no distortion. A bulge of -0.08 gives 14746 at the corner, where steps is 4095.
  return static_cast<int>(std::lround(16384 + optics.bulge * r * r * 16383 / 0.8));
}
int ShiftPoint(double atCorner, int steps) {
  // Grows in proportion to the radius, where the bulge grows with its square: 0.02 mm at the
  // corner gives 18022.
  return static_cast<int>(std::lround(16384 + atCorner * steps / kStepsToCorner * 16384 / 0.2));
}

// Writes 14 thresholds, then for each focal length its apertures, if there are several, and the
// cells with the index running fastest. This fixes the sizes that LensDataBlock states: 4
// apertures and 6 values make 414 numbers of 16 bits, with the end mark 832 bytes.
void PutGrid(ByteWriter& out, const LensDataRecord& record, const LensDataRecord::Cell& cell, int apertures, int values,
             uint32_t endMark) {
  const auto put = [&out](const auto& numbers) {
    for (const int number : numbers) out.Put(static_cast<int16_t>(number));
  };
  put(record.focals), put(record.distances), put(record.radii);
  for (int focal = 0; focal < 4; ++focal) {
    if (apertures > 1) put(record.apertures[static_cast<size_t>(focal)]);
    for (int distance = 0; distance < 4; ++distance)
      for (int aperture = 0; aperture < apertures; ++aperture)
        for (int index = 0; index < values; ++index)
          out.Put(static_cast<int16_t>(cell(focal, distance, aperture, index)));
  }
  out.Put(endMark);
}

}  // namespace

std::vector<uint16_t> LightBehind(const Optics& optics, const GreyScene& scene, uint32_t width, uint32_t height,
                                  double centreX, double centreY, double pitch) {
  const double shifts[] = {optics.redShift, 0, optics.blueShift};
  std::vector<uint16_t> light;
  light.reserve(size_t{width} * height * 3);
  for (uint32_t row = 0; row < height; ++row)
    for (uint32_t column = 0; column < width; ++column) {
      const double x = column + 0.5 - centreX, y = row + 0.5 - centreY;
      // The lower bound keeps the divisions by r finite for a pixel exactly on the axis.
      const double r = std::max(std::sqrt(x * x + y * y) * pitch / kCorner, 1e-9);
      double ideal = r;
      // Newton's method finds the radius that Drawn maps to r. With a bulge of -0.1 and r = 1 it
      // goes from 1 to 1.143, 1.1534 and 1.1535.
      for (int i = 0; i < 3 && optics.bulge != 0; ++i)
        ideal -= (optics.Drawn(ideal) - r) / (1 + 3 * optics.bulge * ideal * ideal);
      const double green = scene(x * ideal / r, y * ideal / r);
      for (const double shift : shifts) {
        // A colour drawn farther out has to be fetched from nearer the axis, hence the division.
        // The darkening depends on the drawn radius r and so is the same for all three colours.
        const double k = ideal / r / (1 + shift / kCorner), seen = shift == 0 ? green : scene(x * k, y * k);
        light.push_back(static_cast<uint16_t>(std::clamp(seen * optics.Light(r), 0.0, 1.0) * 65535 + 0.5));
      }
    }
  return light;
}

// Besides adding tags, this sets the focal length and f-number of the shot, so that EXIF data made
// from it agree. The first word of settings, shotSettings and fileSettings is their own size in
// bytes: 60 words give 120.
void LensRecord::AddTo(ShotOptions& shot) const {
  std::vector<uint32_t> settings(60, 0xFFFF), shotSettings(34);
  settings[0] = 120, settings[3] = recordingFormat, settings[46] = smallRaw ? 1 : 0xFFFF;
  settings[13] = settings[14] = settings[15] = settings[42] = settings[50] = settings[51] = 0;
  settings[22] = lensId, settings[23] = longest, settings[24] = shortest, settings[25] = 1, settings[26] = widest;
  shotSettings[0] = 68, shotSettings[7] = 0xFFFF, shotSettings[21] = aperture;
  shot.focalLength = focalLength;
  // An aperture of 160 means 2^2.5 = 5.66, which is cut to 56 tenths.
  shot.fNumber10 = static_cast<uint32_t>(10 * std::exp2(aperture / 64.0));

  // In words.
  struct Layout {
    uint32_t version;
    size_t amounts, pitch, counts, lightRoom, flags, size;
  };
  constexpr size_t kSwitches = 2, kPoints = 23, kCentres = 668;
  const Layout at = centres ? Layout{0x3060, 8, 16, 64, 115, 485, 690} : Layout{0x2000, 6, 10, 58, kPoints, 225, 240};
  std::vector<uint32_t> lens(at.size);
  lens[0] = at.version;
  for (size_t correction = 0; correction < 3; ++correction) {
    lens[kSwitches + correction] = switchedOn;
    lens[at.amounts + correction] = 100;
    lens[at.counts + correction] = kPoints;
  }
  lens[at.pitch] = pitch, lens[at.pitch + 1] = sensorWidth;
  lens[at.flags] = withPoints;
  if (shift && !centres) lens[0] = 0x2130;
  if (shift) lens[at.flags + 2] = 2;
  if (shift || distance) {
    std::vector<uint32_t> fileSettings(70);
    const auto [amount, direction] = shift.value_or(std::array<int32_t, 2>{});
    // A negative shift keeps its lower 16 bits: -50 becomes 65486. If just the distance is given,
    // shift and direction are 0.
    fileSettings[0] = 140, fileSettings[39] = static_cast<uint16_t>(amount);
    fileSettings[41] = static_cast<uint16_t>(direction);
    fileSettings[20] = distance.value_or(0);
    shot.moreMakerNote.Short(0x0093, fileSettings);
  }
  for (size_t k = 0; k < kPoints; ++k) {
    const int steps = static_cast<int>(k) * (centres ? 250 : 200);  // to the farthest corner
    const int rows[] = {LightPoint(optics, steps),
                        steps,
                        ShiftPoint(optics.redShift, steps),
                        ShiftPoint(optics.blueShift, steps),
                        steps,
                        BulgePoint(optics, steps),
                        steps};
    // The first three rows start lightRoom words apart, the later ones 23. With centres they start
    // at 67, 182, 297, 320 and so on; without, the seven rows fill the words 61 to 221 with no
    // gap.
    for (size_t row = 0, start = at.counts + 3; row < std::size(rows); start += row++ < 2 ? at.lightRoom : kPoints)
      lens[start + k] = static_cast<uint32_t>(rows[row]);
  }
  if (centres) {
    lens[kSwitches + 4] = switchedDiffractionOn;
    lens[1] = static_cast<uint32_t>(2 * lens.size());
    // Each coordinate takes two words, the lower half first: -3 becomes 0xFFFD, 0xFFFF. The four
    // points fill the words 668 to 683 of 690.
    size_t word = kCentres;
    for (const tagZelPoint& centre : *centres)
      for (const int32_t number : {centre.x, centre.y})
        for (const int shift : {0, 16}) lens[word++] = static_cast<uint32_t>(number) >> shift & 0xFFFF;
  }
  shot.moreMakerNote.Short(0x0001, settings).Short(0x0004, shotSettings).Short(0x4015, lens);
}

std::vector<uint32_t> CompactLensRecord::Words() const {
  constexpr uint32_t kOne = 1 << 14;
  constexpr double kMillimetres = 0.065;  // of a pixel
  std::vector<uint32_t> words(19);
  words[0] = enlargement ? 0x8004 : 0x8003;
  words[4] = correctedFringes, words[8] = 100 * 100;
  // Appends the parameters, then pairs of a radius in pixels, 24 apart, and a value in which 16384
  // stands for 1. Negative values are stored as two's complement.
  const auto addCurve = [&](std::initializer_list<uint32_t> parameters, auto&& valueAt) {
    words.insert(words.end(), parameters);
    for (uint32_t radius = 0; radius < points * 24; radius += 24)
      words.insert(
          words.end(),
          {radius, static_cast<uint32_t>(std::lround(kOne * valueAt(radius, radius * kMillimetres / kCorner)))});
  };
  for (const double part : {0.5, 1.0}) {
    words.push_back(points);
    if (enlargement) words.push_back(*enlargement);
    // The shift in pixels that undoes the fault, hence the minus: with a bulge of -0.1 at 384
    // pixels, where r is 1.154, the full curve holds 51.1.
    addCurve({1, kOne}, [&](double pixels, double r) { return -pixels * optics.bulge * part * r * r; });
  }
  words.insert(words.end(), 5, 0);
  addCurve({points, kOne}, [&](double, double r) { return optics.Light(r); });
  words.resize(words.size() + 30);
  return words;
}

LensDataRecord LensDataRecord::Of(const Optics& optics) {
  LensDataRecord record;
  // Copies the radii, so that the cell functions can outlive this call. Changing the radii of the
  // returned record afterwards does not change what its cells give.
  const auto steps = [radii = record.radii](int point) { return radii[static_cast<size_t>(point)]; };
  record.vignetting = [=](int, int, int, int i) { return LightPoint(optics, steps(i)); };
  record.distortion = [=](int, int, int, int i) { return BulgePoint(optics, steps(i)); };
  record.aberration = [=](int, int, int, int i) {
    // Red and blue alternate at each radius: index 7 is blue at radii[3].
    return ShiftPoint(i % 2 == 0 ? optics.redShift : optics.blueShift, steps(i / 2));
  };
  return record;
}

std::vector<uint8_t> LensDataBlock(const std::vector<LensDataRecord>& records) {
  ByteWriter out(ByteOrder::Big);
  out.PutZeros(2).Put(static_cast<uint16_t>(records.size())).Put<uint16_t>(48).PutZeros(10);
  // The sizes in bytes of the six parts of a record, in the order in which the loop below writes
  // them. They must change together with PutGrid and the arrays of the record.
  for (const int size : {48, 832, 16, 224, 1600, 48}) out.Put(static_cast<uint16_t>(size));
  out.PutZeros(20);
  for (const LensDataRecord& record : records) {
    for (const uint16_t word : record.key) out.Put(word);
    out.PutBytes(record.marks).PutZeros(14).Put(record.farCode);
    PutGrid(out, record, record.vignetting, 4, 6, 0x44444444);
    for (const int32_t coefficient : record.openAperture) out.Put(coefficient);
    PutGrid(out, record, record.distortion, 1, 6, 0x33333333);
    PutGrid(out, record, record.aberration, 4, 12, 0x22222222);
    for (const auto& thresholds : {record.focals, record.distances})
      for (const int threshold : thresholds) out.Put(static_cast<uint16_t>(threshold));
    out.PutBytes(record.blot);
  }
  return out.Take();
}

}  // namespace zel::test
