/*
 * Reads a camera's dust list and turns its entries into circles to search in the photo, then has
 * the dust found there repaired. ZelDustDeleteParameters::Of gathers the settings;
 * ReadDustDeleteEntries checks list and photo against each other and passes the entries to
 * ConvertEntry, which goes from the list's grid to the sensor and on to the photo.
 * DetectDustDeleteData charges the searches to a budget first, then skips places inside faces and
 * hands the others to CreateDustDeletePosition. The repairs change the image one after another, so
 * a later search sees what earlier ones left.
 */
#include "retouch/dust/dust_list.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/arrays.h"
#include "property/image_area_record.h"
#include "retouch/dust/dust_maps.h"
#include "retouch/dust/dust_reduction.h"
#include "retouch/rgb_view.h"

using namespace zel;

namespace {

using Circle = ZelDustDeleteEntry::Circle;

// The list begins so; all of it is big-endian.
struct Header {
  static constexpr size_t kBytes = 50, kEntryBytes = 6;

  explicit Header(ByteView list) : bytes(list.data(), list.size(), ByteOrder::Big) {}
  template <class T>
  T At(size_t offset) const {
    // A read past the end gives 0, so a list that is cut short still builds a Header, which
    // MakesSense then turns down.
    return bytes.GetOr<T>(offset, 0);
  }

  // Has to stay the first member: members are initialised in the order of their declaration, and
  // those below read through it.
  ByteView bytes;
  uint8_t version = At<uint8_t>(0);
  uint32_t referencePupil = At<uint32_t>(2), pupil = At<uint32_t>(6);  // distances, in 1/100 mm
  uint32_t apertureNumerator = At<uint32_t>(10), apertureDenominator = At<uint32_t>(14);
  uint16_t isSet = At<uint16_t>(20);
  uint16_t gridWidth = At<uint16_t>(22), gridHeight = At<uint16_t>(24);
  uint16_t sensorWidth = At<uint16_t>(26), sensorHeight = At<uint16_t>(28);
  uint8_t top = At<uint8_t>(30), bottom = At<uint8_t>(31), left = At<uint8_t>(32), right = At<uint8_t>(33);
  // A stored pitch of 5000 becomes 0.005 mm and a stored distance of 1500 becomes 1.5 mm.
  // MakesSense lets a 0 in either pass.
  double pitch = At<uint16_t>(34) / 1e6, dustDistance = At<uint16_t>(36) / 1e3;  // mm
  uint16_t count = At<uint16_t>(48);

  bool MakesSense() const {
    // The grid, both pupils and both parts of the aperture are divisors in ConvertEntry, so none
    // may be 0, and the margins must leave some of the sensor over.
    return bytes.size() >= kBytes && version <= 3 && referencePupil && pupil && apertureNumerator &&
           apertureDenominator && isSet && gridWidth && gridHeight && sensorWidth > left + right &&
           sensorHeight > top + bottom;
  }
  Circle Entry(size_t index) const {
    // An entry is three signed 16-bit values; entry 2, for example, starts at byte 62.
    const size_t at = kBytes + kEntryBytes * index;
    return {{At<int16_t>(at), At<int16_t>(at + 2)}, At<int16_t>(at + 4)};
  }
};

// The factor by which a point this far from the middle moves outwards, interpolated from the
// table. Fewer than two entries mean no distortion.
double DistortionFactor(std::span<const int32_t> table, double millimetres) {
  if (table.size() < 2) return 1;
  const double place = std::min(millimetres / 21.635 * 4095, static_cast<double>(table.size() - 1));
  const size_t index = std::min(ToInt<size_t>(place), table.size() - 2);
  // Below place 1 the first entry holds unmixed. At the far end the index is size - 2 and the
  // fraction 1, which gives the last entry. An interpolated value of 500 makes the factor 1.005.
  return 1 + std::lerp(table[index], table[index + 1], place >= 1 ? place - static_cast<double>(index) : 0) / 1e5;
}

ZelDustDeleteEntry ConvertEntry(const Circle& listed, const Header& h, const ZelDustDeleteParameters& photo,
                                const tagZelFPoint& toImage) {
  const tagZelFPoint toSensor{static_cast<double>(h.sensorWidth - h.left - h.right) / h.gridWidth,
                              static_cast<double>(h.sensorHeight - h.top - h.bottom) / h.gridHeight};
  const tagZelFPoint sensor{listed.centre.x * toSensor.x + h.left, listed.centre.y * toSensor.y + h.top};

  // The sum of both scales is twice their mean, so this is a diameter: with a scale of 2 each way,
  // a listed radius of 3 gives 12 sensor pixels.
  const int32_t diameter = ToInt((toSensor.x + toSensor.y) * listed.radius + 0.5);
  const double referenceAperture = static_cast<double>(h.apertureNumerator) / h.apertureDenominator;
  // The blur grows by the dust's distance times the difference of the reciprocal f-numbers. At 1.5
  // mm, f/8 against a reference of f/22 and a pitch of 0.005 mm, that adds about 24 pixels.
  const double widened = diameter + h.dustDistance * (1 / photo.aperture - 1 / referenceAperture) / h.pitch;
  // A pitch of 0 makes the widened size infinite or not a number; the listed diameter then stands.
  // It is also the lower bound.
  const int32_t shadow = std::isfinite(widened) ? std::max(diameter, ToInt(widened * 0.5 + 0.5)) : diameter;
  // The search circle is wider than the shadow: a shadow of 12 at a scale of 1 gives 12 * 5 / 2 +
  // 3 = 33. The product is 64-bit, and the clamp below keeps the result between 10 and 100.
  const int64_t radius = int64_t{ToInt(shadow * (toImage.x + toImage.y) / 2 + 0.5)} * 5 / 2 + 3;

  // How far the shadow moves from the middle when the pupil is not where it was in the reference
  // shot. The hundredths cancel out. With pupils at 100 mm then and 50 mm now and dust at 1 mm, it
  // is 0.99 * 50 / 49, about 1.01; equal pupils give 1.
  double outwards =
      (h.referencePupil / 100.0 - h.dustDistance) * h.pupil / (h.pupil / 100.0 - h.dustDistance) / h.referencePupil;
  const tagZelFPoint middle{h.sensorWidth / 2.0, h.sensorHeight / 2.0}, away{sensor.x - middle.x, sensor.y - middle.y};
  // The table is looked up at the distance the shadow has after the pupil's shift, in millimetres,
  // so this has to follow the line above.
  outwards *= DistortionFactor(photo.distortion, std::abs(outwards) * std::hypot(away.x, away.y) * h.pitch);
  return {listed,
          {RoundFPoint(sensor), diameter / 2},
          {{ToInt((middle.x + away.x * outwards - photo.margins.left) * toImage.x + 0.5),
            ToInt((middle.y + away.y * outwards - photo.margins.top) * toImage.y + 0.5)},
           static_cast<int32_t>(std::clamp<int64_t>(radius, 10, 100))}};
}

// No dust is looked for in faces, whose details resemble it. Those at the edge of the picture do not count.
std::vector<Circle> BuildFaceCircles(std::span<const ZelFaceInfo> faces, Size size) {
  std::vector<Circle> circles;
  for (const ZelFaceInfo& face : faces) {
    Rect box;
    for (const tagZelPoint& corner : face.corners) box = Enclosing(box, {corner.x, corner.y, 1, 1});
    // Besides faces that reach over the edge, this drops those whose space has no width or height,
    // by which the scales below divide.
    if (!Rect{0, 0, face.spaceWidth, face.spaceHeight}.Contains(box)) continue;
    const Point half{(box.width - 1) / 2, (box.height - 1) / 2};
    const double across = static_cast<double>(size.width) / face.spaceWidth,
                 down = static_cast<double>(size.height) / face.spaceHeight;
    // The smaller half side and the smaller scale keep the circle within the face's box: halves of
    // 100 and 60 at a scale of 2 give a radius of 120.
    const Circle circle{
        {ToInt(static_cast<double>(box.x + half.x) * across), ToInt(static_cast<double>(box.y + half.y) * down)},
        ToInt(static_cast<double>(std::min(half.x, half.y)) * std::min(across, down))};
    if (Rect::Of(size).Contains(SquareAround({circle.centre.x, circle.centre.y}, circle.radius)))
      circles.push_back(circle);
  }
  return circles;
}

bool IsOutsideFaces(std::span<const Circle> faces, tagZelPoint point) {
  const tagZelPoint near = WithinReach(point);
  return std::ranges::none_of(faces, [&](const Circle& face) {
    // A point exactly on the circle counts as outside. The radius is widened before it is squared
    // so that the product cannot overflow 32 bits.
    return dust::SquaredDistance({near.x, near.y}, {face.centre.x, face.centre.y}) < int64_t{face.radius} * face.radius;
  });
}

std::string Described(const Circle& circle, const char* then) {
  char text[64];
  std::snprintf(text, sizeof text, "(%4d, %4d) R=%3d %s ", circle.centre.x, circle.centre.y, circle.radius, then);
  return text;
}

std::optional<dust::Log> StartLog(const Header& h) {
  char text[64];
  std::snprintf(text, sizeof text, "po=%u.%02u poDDD=%u.%02u\n", h.pupil / 100, h.pupil % 100, h.referencePupil / 100,
                h.referencePupil % 100);
  return dust::Log::Start(text);
}

}  // namespace

ZelDustDeleteParameters ZelDustDeleteParameters::Of(ICZelPropertyContainer& settings) {
  ZelDustDeleteParameters parameters;
  uint32_t type = 0, bytes = 0;
  // The list is a view into the container's own data, not a copy.
  if (settings.GetPropertySize(kZelPropertyDustDeleteData, 0, &type, &bytes) == kZelError_None)
    parameters.list = {static_cast<const uint8_t*>(settings.GetValuePointer(kZelPropertyDustDeleteData)), bytes};
  const ZelImageAreaRecord area = settings.GetOr(prop::ImageArea, {});
  parameters.imageSize = {area.validWidth, area.validHeight};
  parameters.margins = settings.GetOr(RecordProperty<Margins, kZelPropertyCropMargins>(), {});
  // A missing f-number leaves 0, which ReadDustDeleteEntries turns down.
  parameters.aperture = settings.GetOr(prop::FNumberTimesTen, 0) / 10;
  if (const auto* faces = settings.GetObject<CZelFaceInfoArray>(kZelPropertyFaceInfo))
    for (uint32_t i = 0; const ZelFaceInfo* face = faces->Item(i); ++i) parameters.faces.push_back(*face);

  const uint32_t kind = settings.GetOr(prop::FileKind, 0);
  if ((kind == kZelFileKind_JPEG || kind == kZelFileKind_HEIF) && settings.GetOr(prop::HasBaseDistortion, 0) != 0) {
    constexpr uint32_t kEntries = 26289, kFirstInverse = 14000, kInverse = 12288;
    std::vector<int32_t> table(kEntries);
    // Only the part from entry 14000 up to, but without, entry 26288 is kept. When the table
    // cannot be read, distortion stays empty and DistortionFactor answers 1.
    if (settings.GetPropertyData(kZelPropertyRunDistortionTable, 0, kEntries * sizeof table[0], table.data()) ==
        kZelError_None)
      parameters.distortion.assign(&table[kFirstInverse], &table[kFirstInverse + kInverse]);
  }
  return parameters;
}

std::vector<ZelDustDeleteEntry> zel::ReadDustDeleteEntries(const ZelDustDeleteParameters& photo) {
  const Header h(photo.list);
  // Widened to signed 64 bits so that margins larger than the sensor give a negative size, which
  // is rejected below, rather than wrapping round.
  const Size shown{int64_t{h.sensorWidth} - photo.margins.left - photo.margins.right,
                   int64_t{h.sensorHeight} - photo.margins.top - photo.margins.bottom};
  // The negated comparison also turns down an aperture that is not a number. A list of 3 entries
  // needs 50 + 3 * 6 = 68 bytes.
  if (!h.MakesSense() || shown.empty() || !(photo.aperture >= 1.0) ||
      h.bytes.size() < Header::kBytes + h.count * Header::kEntryBytes)
    return {};
  const tagZelFPoint toImage{photo.imageSize.width / static_cast<double>(shown.width),
                             photo.imageSize.height / static_cast<double>(shown.height)};
  // The places in the list count on the whole sensor. A picture of another shape was cut or turned by another program,
  // and nothing tells where they lie in it.
  if (std::abs(toImage.x - toImage.y) > toImage.y / 20) return {};
  std::vector<ZelDustDeleteEntry> entries;
  for (size_t index = h.count; index-- > 0;) entries.push_back(ConvertEntry(h.Entry(index), h, photo, toImage));
  return entries;
}

std::vector<CCopyStampPositionInfo> zel::DetectDustDeleteData(CZelImage& image,
                                                              const ZelDustDeleteParameters& parameters) {
  const std::vector<ZelDustDeleteEntry> entries = ReadDustDeleteEntries(parameters);
  if (entries.empty()) return {};
  // The searches are charged together before the first one runs, by the area of their squares.
  WorkBudget budget(ValidSizeOf(image));  // the list comes from a file
  for (const ZelDustDeleteEntry& entry : entries)
    budget.Spend(static_cast<double>(WorkBudget::AreaOf(SquareAround({}, entry.searched.radius).size())),
                 price::kSearchedCell);

  const std::vector<Circle> faces = BuildFaceCircles(parameters.faces, ValidSizeOf(image));
  std::optional<dust::Log> file = StartLog(Header(parameters.list));
  dust::Log* const log = file ? &*file : nullptr;
  std::vector<CCopyStampPositionInfo> repaired;
  for (const auto& [listed, onSensor, searched] : entries) {
    // The text has no line end yet, so the log holds it back until the outcome of this spot is
    // added.
    if (log) log->Write(Described(listed, "->") + Described(onSensor, "->") + Described(searched, ":"));
    if (!IsOutsideFaces(faces, searched.centre)) {
      Tell(log, "\n");
    } else if (auto position =
                   CreateDustDeletePosition(image, searched.centre, static_cast<uint32_t>(searched.radius), log)) {
      repaired.push_back(std::move(*position));
    }
  }
  return repaired;
}
