/*
 * Finds the blur for one shot in a text of measurements and turns it into a fixed block of bytes
 * and back. AttachLensObject runs the whole way from data file over the nearest measurement to the
 * property of the target. Both readers take only finite sigmas that are not negative, and one bad
 * value makes them refuse the whole input.
 */
#include "lens/restoration/lens_blur.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "core/plain_text.h"
#include "lens/lens_description.h"
#include "lens/radial_distortion.h"
#include "lens/restoration/data_files.h"

namespace zel {
namespace {

constexpr std::string_view kFirstLine = "ZELBLUR 1";
constexpr char kFilterMark[] = "ZELSIGMA";  // before the ten numbers of filter data
// Without the closing zero: 8 bytes, so that a block with its ten doubles has 88.
constexpr size_t kMarkBytes = sizeof kFilterMark - 1;

bool IsSigma(double value) { return std::isfinite(value) && value >= 0; }
bool IsPositive(double value) { return std::isfinite(value) && value > 0; }

struct Measurement {
  double focalLength, fNumber;
  LensBlur blur;
};

std::optional<Measurement> ParseMeasurement(std::string_view line) {
  TextScanner text(line);
  // A missing or unreadable number becomes -1, which IsPositive and IsSigma both refuse. Short
  // lines therefore need no check of their own.
  const auto next = [&text] { return text.Number().value_or(-1); };
  Measurement measured{.focalLength = next(), .fNumber = next(), .blur = {}};
  for (double& sigma : measured.blur.sigmas) sigma = next();
  // Exactly twelve numbers: anything but blanks after the last sigma spoils the line.
  const bool whole = IsPositive(measured.focalLength) && IsPositive(measured.fNumber) &&
                     std::ranges::all_of(measured.blur.sigmas, IsSigma) && TrimBlanks(text.rest()).empty();
  return whole ? std::optional(measured) : std::nullopt;
}

// What the shot does not tell does not count.
double RatioDistance(double measured, double shot) {
  // Compares by ratio, so that twice and half the value are equally far: 100 mm and 25 mm are both
  // 0.69 from 50 mm.
  return IsPositive(shot) ? std::abs(std::log(measured / shot)) : 0;
}

}  // namespace

double LensBlur::SigmaAt(double millimetres) const {
  const double place = std::clamp(millimetres / kLensRadius, 0.0, 1.0) * (kPlaces - 1);
  // At most 8, so that the entry after it exists. At the rim `place` is 9, and the lerp from entry
  // 8 with weight 1 gives entry 9.
  const size_t below = std::min(ToInt<size_t>(place), kPlaces - 2);
  return std::lerp(sigmas[below], sigmas[below + 1], place - static_cast<double>(below));
}

std::optional<LensBlur> LensBlur::FromRestorationData(std::string_view text, double focalLength, double fNumber) {
  if (!text.starts_with(kFirstLine)) return std::nullopt;
  const auto lines = SplitLines(text);
  // The prefix alone would also let "ZELBLUR 12" pass.
  if (TrimBlanks(lines.front()) != kFirstLine) return std::nullopt;
  std::optional<LensBlur> nearest;
  double least = 0;
  for (const std::string_view line : std::span(lines).subspan(1)) {
    if (TrimBlanks(line).empty()) continue;
    const auto measured = ParseMeasurement(line);
    if (!measured) return std::nullopt;
    const double distance =
        RatioDistance(measured->focalLength, focalLength) + RatioDistance(measured->fNumber, fNumber);
    // Only a smaller distance replaces the choice, so the earlier line wins a tie. If the shot
    // tells neither value, all distances are 0 and the first measurement stays.
    if (!nearest || distance < least) nearest = measured->blur, least = distance;
  }
  return nearest;
}

ZelRef<CZelData> LensBlur::ToFilterData() const {
  ByteWriter bytes;
  bytes.PutText(kFilterMark);
  for (const double sigma : sigmas) bytes.Put(sigma);
  auto data = CZelData::CreateFrom(bytes.bytes().data(), bytes.size());
  if (!data) throw CZelException(kZelError_OutOfMemory);
  return data;
}

std::optional<LensBlur> LensBlur::FromFilterData(ByteView bytes) {
  LensBlur blur;
  // The size is compared first, so that memcmp and the reads below stay inside the block.
  if (bytes.size() != kMarkBytes + sizeof blur.sigmas || std::memcmp(bytes.data(), kFilterMark, kMarkBytes) != 0)
    return std::nullopt;
  for (size_t i = 0; i < kPlaces; ++i) blur.sigmas[i] = bytes.Get<double>(kMarkBytes + i * sizeof(double));
  return std::ranges::all_of(blur.sigmas, IsSigma) ? std::optional(blur) : std::nullopt;
}

ZelError AttachLensObject(ICZelPropertyContainer& target, ICZelPropertyContainer& parseData) {
  const auto data = SetupRestorationDataFile(parseData);
  // No data is no error, unlike text that does not parse.
  if (!data) return kZelError_None;
  // The f-number comes in tenths, 28 for 2.8. A missing focal length becomes 0, which
  // RatioDistance leaves out.
  const auto blur = LensBlur::FromRestorationData(TextOf(*data), parseData.GetOr(prop::FocalLength, 0),
                                                  RecordedFNumber10(parseData) / 10.0);
  if (!blur) return kZelError_ReadPastEnd;
  return target.SetPropertyData(kZelPropertyRestorationFilter, 0, 0, blur->ToFilterData().get());
}

}  // namespace zel
