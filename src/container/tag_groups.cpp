// What the entries of each IFD mean to the engine. Values either become properties at once or wait in the setter for
// the steps that see the whole file.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <ctime>

#include "container/ifd.h"
#include "container/store.h"
#include "lens/debug_config.h"

namespace zel {
namespace {

using Setter = CMetaDataSetter;

// Lists of one or more SHORT or LONG: the first element in its own size.
uint32_t FirstOf(Setter& setter, const IfdEntry& entry) {
  if (entry.count < 2) return entry.Value();
  const std::vector<uint8_t> list = LoadTagValue(setter, entry);
  const ByteView view(list);
  switch (TiffElementSize(entry.type)) {
    case 1:
      return view.GetOr<uint8_t>(0, 0);
    case 2:
      return view.GetOr<uint16_t>(0, 0);
    default:
      return view.GetOr<uint32_t>(0, 0);
  }
}

uint64_t SumOf(Setter& setter, const IfdEntry& entry) {
  if (entry.count < 2) return entry.Value();
  const std::vector<uint8_t> list = LoadTagValue(setter, entry);
  const ByteView view(list);
  const uint32_t step = TiffElementSize(entry.type);
  uint64_t sum = 0;
  for (size_t at = 0; step != 0 && at + step <= list.size(); at += step)
    sum += step == 1 ? list[at] : step == 2 ? view.Get<uint16_t>(at) : view.Get<uint32_t>(at);
  return sum;
}

// Up to its first zero, which some files leave out. An empty text leaves what another tag has told: the camera has no
// name for a lens without contacts, so its owner adds one to the Exif data.
void StoreText(Setter& setter, ZelPropertyID id, const IfdEntry& entry, bool ofMakerNote = false) {
  std::vector<uint8_t> text = LoadTagValue(setter, entry, ofMakerNote);
  if (text.empty()) return;
  text.erase(std::ranges::find(text, 0), text.end());
  if (text.empty() && setter.data().HasValue(id)) return;
  text.push_back(0);
  StoreBytes(setter.data(), id, text);
}

std::optional<tagZelRational> RationalOf(Setter& setter, const IfdEntry& entry) {
  const std::vector<uint8_t> value = LoadTagValue(setter, entry);
  if (value.size() < 8) return std::nullopt;
  const ByteView view(value);
  return tagZelRational{view.Get<int32_t>(0), view.Get<int32_t>(4)};
}

double Quotient(tagZelRational value, double factor = 1) {
  const auto numerator = static_cast<uint32_t>(value.numerator), denominator = static_cast<uint32_t>(value.denominator);
  return denominator == 0 ? 0 : factor * numerator / denominator;
}

void SetResolution(Setter& setter, const IfdEntry& entry, uint32_t& resolution) {
  const auto value = RationalOf(setter, entry);
  if (value && value->denominator != 0)
    resolution = static_cast<uint32_t>(value->numerator) / static_cast<uint32_t>(value->denominator);
}

// By the green one, which no other usual space shares.
bool AreAdobeRgbPrimaries(Setter& setter, const IfdEntry& entry) {
  const std::vector<uint8_t> value = LoadTagValue(setter, entry);
  if (value.size() < 32) return false;
  const ByteView view(value);
  const auto is = [&](size_t at, double wanted) {
    return std::abs(Quotient({view.Get<int32_t>(at), view.Get<int32_t>(at + 4)}) - wanted) < 0.005;
  };
  return is(16, 0.21) && is(24, 0.71);
}

// Size, place and format of the image that an IFD describes.
void SetImage(Setter& setter, const IfdEntry& entry, Setter::Image which) {
  ZelImageAreaRecord& image = setter.images[which];
  switch (entry.tag) {
    case 256:
      image.width = entry.Value();
      image.present = 1;
      break;
    case 257:
      image.height = entry.Value();
      image.present = 1;
      break;
    case 258:
      image.format = static_cast<uint16_t>(FirstOf(setter, entry));
      break;
    case 273:
      image.offset = setter.tiffBase + FirstOf(setter, entry);
      if (entry.count < 2) image.present = 1;
      break;
    case 279:
      image.size = SumOf(setter, entry);
      // Only the RAW image may be known by nothing but its place and size.
      if (which == Setter::Main || which == Setter::Second) image.present = 1;
      break;
  }
}

void SetIfd0(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case 254:
      setter.beginsWithSmallerForm = (entry.Value() & 1) != 0;
      break;
    case 256:
    case 257:
    case 273:
    case 279:
      SetImage(setter, entry, Setter::Preview);
      break;
    case 258:
      Store(data, prop::BitsPerSample, FirstOf(setter, entry));
      break;
    case 262:
      Store(data, prop::PhotometricInterpretation, entry.Value());
      break;
    case 271:
      StoreText(setter, kZelPropertyCameraMake, entry);
      break;
    case 272:
      StoreText(setter, kZelPropertyCameraName, entry);
      break;
    case 274: {  // nothing is mirrored, but what should be (2, 4, 5, 7) stands upright all the same
      constexpr uint16_t kDegrees[] = {0, 0, 0, 180, 180, 90, 90, 270, 270};
      const uint32_t code = entry.Value();
      Store(data, prop::Orientation, code < std::size(kDegrees) ? kDegrees[code] : 0);
      break;
    }
    case 282:
      SetResolution(setter, entry, setter.xResolution);
      break;
    case 283:
      SetResolution(setter, entry, setter.yResolution);
      break;
    case 296:
      setter.resolutionUnit = entry.Value();
      break;
    case 305:
      StoreText(setter, kZelPropertySoftware, entry);
      break;
    case 319:
      if (setter.kind == kZelFileKind_TIFF) setter.tellsAdobeRgb = AreAdobeRgbPrimaries(setter, entry);
      break;
    case 330:
      setter.hasSubIfds = true;
      break;
    case 339:
      Store(data, prop::SampleFormat, FirstOf(setter, entry));
      break;
    case 34665:
      setter.exifOffset = entry.Value();
      break;
    case 34675: {
      if (setter.kind == kZelFileKind_JPEG) break;  // carried along from a TIFF file; their own stands in segments
      const std::vector<uint8_t> profile = LoadTagValue(setter, entry);
      if (profile.empty()) break;
      Store(data, prop::HasICCProfile, 1);
      StoreBytes(data, kZelPropertyICCProfileData, profile);
      break;
    }
  }
}

// The second and third IFD both describe the reduced image; the second also the thumbnail.
void SetIfd1(Setter& setter, const IfdEntry& entry) {
  ZelImageAreaRecord& thumbnail = setter.images[Setter::Thumbnail];
  switch (entry.tag) {
    case 513:
      thumbnail.offset = setter.tiffBase + entry.Value();
      thumbnail.present = 1;
      break;
    case 514:
      thumbnail.size = entry.Value();
      thumbnail.present = 1;
      break;
  }
}

void SetReducedImage(Setter& setter, const IfdEntry& entry) {
  if (entry.tag != 50908) return SetImage(setter, entry, Setter::Reduced);
  const std::vector<uint8_t> area = LoadTagValue(setter, entry);
  if (area.size() < 16) return;
  const ByteView view(area);
  ZelImageAreaRecord& image = setter.images[Setter::Reduced];
  image.validWidth = view.Get<uint32_t>(0);
  image.validHeight = view.Get<uint32_t>(4);
  image.x = view.Get<int32_t>(8);
  image.y = view.Get<int32_t>(12);
}

void SetIfd3(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case 50752: {
      std::vector<uint8_t> slices = LoadTagValue(setter, entry);
      if (slices.size() < 6) break;
      slices.resize(6);
      slices.resize(8);
      StoreBytes(data, kZelPropertyRawSlices, slices);
      break;
    }
    case 50656:
      Store(data, prop::ColorFilterPattern, entry.Value());
      break;
    case 50885:
      Store(data, prop::RawDecodeMode, entry.Value());
      break;
    default:
      SetImage(setter, entry, Setter::Main);
  }
}

void SetIfd4(Setter& setter, const IfdEntry& entry) {
  if (entry.tag != 50909) return SetImage(setter, entry, Setter::Second);
  if (setter.MakerNoteValue(0x403A).empty()) setter.KeepMakerNoteValue(0x403A, LoadTagValue(setter, entry, true));
}

void SetISOSpeed(Setter& setter, uint32_t speed) {
  Store(setter.data(), prop::ISOSpeed, speed);
  Store(setter.data(), prop::RecordedISOSpeed, speed);
}

// "2020:01:02 03:04:05" in local time as milliseconds since 1970; nothing when it is no date and time.
std::optional<int64_t> ParseExifDateTime(const char* text) {
  int year, month, day, hour, minute, second;
  if (std::sscanf(text, "%4d:%2d:%2d %2d:%2d:%2d", &year, &month, &day, &hour, &minute, &second) != 6)
    return std::nullopt;
  if (year < 1 || month < 1 || month > 12 || day < 1 || day > 31 || hour < 0 || hour > 23 || minute < 0 ||
      minute > 59 || second < 0 || second > 60)
    return std::nullopt;
  std::tm time = {};
  time.tm_year = year - 1900;
  time.tm_mon = month - 1;
  time.tm_mday = day;
  time.tm_hour = hour;
  time.tm_min = minute;
  time.tm_sec = second;
  time.tm_isdst = -1;
  time.tm_wday = -1;  // stays so when the time cannot be converted
  std::time_t seconds = std::mktime(&time);
  if (time.tm_wday < 0) return std::nullopt;
  // In autumn the clocks repeat an hour, and mktime takes either pass, by the dates that it was asked before.
  const std::time_t before = seconds - 3600;
  std::tm first;
  if (localtime_r(&before, &first) && first.tm_hour == time.tm_hour && first.tm_min == time.tm_min) seconds = before;
  return int64_t{seconds} * 1000;
}

void SetExif(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case 0x829A:
      if (const auto time = RationalOf(setter, entry)) {
        Store(data, prop::ExposureTime, *time);
        Store(data, prop::RecordedExposureTime, *time);
      }
      break;
    case 0x829D:
      if (const auto number = RationalOf(setter, entry)) {
        Store(data, prop::FNumberTimesTen, Quotient(*number, 10));
        Store(data, prop::FNumber, *number);
        Store(data, prop::RecordedFNumber, *number);
      }
      break;
    case 0x8827: {
      const uint32_t speed = FirstOf(setter, entry);
      SetISOSpeed(setter, speed == 65535 ? 102400 : speed);  // the tag has no room for more
      break;
    }
    case 0x8832:
      SetISOSpeed(setter, entry.Value());
      break;
    case 0x9003: {
      std::vector<uint8_t> text = LoadTagValue(setter, entry);
      if (text.empty()) break;
      text.resize(20);
      text[19] = 0;
      StoreBytes(data, kZelPropertyCaptureDateText, text);
      if (const auto time = ParseExifDateTime(reinterpret_cast<const char*>(text.data())))
        Store(data, prop::CaptureTime, *time);
      break;
    }
    case 0x920A:
      if (const auto length = RationalOf(setter, entry)) {
        Store(data, prop::FocalLength, Quotient(*length));
        Store(data, prop::RecordedFocalLength, Quotient(*length));
      }
      break;
    case 0x927C:
      setter.makerNoteOffset = LoadAs<uint32_t>(entry.field, entry.order);
      setter.makerNoteSize = entry.count;
      break;
    case 0x9291: {
      const std::vector<uint8_t> text = LoadTagValue(setter, entry);
      const auto* begin = reinterpret_cast<const char*>(text.data());
      uint32_t digits = 0;
      const char* end = begin + text.size();
      std::from_chars(std::find_if(begin, end, [](char c) { return c != ' '; }), end, digits);
      Store(data, prop::CaptureSubSecond, digits);
      break;
    }
    case 0xA001:
      Store(data, prop::ColorSpace, entry.Value() == 65535 ? 2 : 1);
      break;
    case 0xA002:
      setter.pixelWidth = entry.Value();
      break;
    case 0xA003:
      setter.pixelHeight = entry.Value();
      break;
    case 0xA005:
      setter.interoperabilityOffset = entry.Value();
      break;
    case 0xA431:
      StoreText(setter, kZelPropertyBodySerialNumber, entry);
      break;
    case 0xA434:
      if (entry.count > 1) StoreText(setter, kZelPropertyLensName, entry);
      break;
  }
}

// Models that record another one's id.
uint32_t RemapModelId(uint32_t id) {
  switch (id) {
    case 0x80000384:
      return 0x80000325;
    case 0x80000427:
      return 0x80000350;
    case 0x80000477:
      return 0x80000437;
    default:
      return id;
  }
}

void SetMakerNote(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case 0x0010: {
      const auto debug = ActiveLensDebugSettings();
      const uint32_t recorded = debug ? debug->ReplacedModelId(entry.Value()) : entry.Value();
      const uint32_t id = RemapModelId(recorded);
      Store(data, prop::RecordedModelID, recorded);
      Store(data, prop::ModelKey, id);
      Store(data, prop::ModelID, id);
      setter.modelID = static_cast<int32_t>(id);
      break;
    }
    case 0x0013: {
      const std::vector<uint8_t> borders = LoadTagValue(setter, entry, true);
      if (borders.size() < 8) break;
      const ByteView view(borders);
      const int32_t left = view.Get<int16_t>(0), right = view.Get<int16_t>(2);
      const int32_t top = view.Get<int16_t>(4), bottom = view.Get<int16_t>(6);
      if (right != 0 && bottom != 0) setter.thumbnailArea = {left, top, right - left + 1, bottom - top + 1};
      break;
    }
    case 0x003F:
      setter.makerNoteWord3F = entry.Value() & 3;
      break;
    case 0x0081:
      setter.makerNoteWord81 = entry.Value();
      break;
    case 0x0095:
      StoreText(setter, kZelPropertyLensName, entry, true);
      break;
    case 0x00E0: {
      const std::vector<uint8_t> words = LoadTagValue(setter, entry, true);
      if (words.size() < sizeof setter.sensor) break;
      std::memcpy(setter.sensor.data(), words.data(), sizeof setter.sensor);
      if (static_cast<uint32_t>(setter.modelID) == 0x80000188) {
        setter.sensor[6] = static_cast<uint16_t>(setter.sensor[6] - 2);
        setter.sensor[8] = static_cast<uint16_t>(setter.sensor[8] - 2);
      }
      break;
    }
    case 0x4010:
      StoreText(setter, kZelPropertyUserLooksetName, entry, true);
      break;
    case 0x4014:
      Store(data, prop::DevelopForbidden, entry.Value());
      break;
    case 0x404B:
      if (entry.count == 1 || entry.count == 2) Store(data, prop::HDRPeakCode, FirstOf(setter, entry) * 64);
      break;
    default:
      if (Setter::Keeps(entry.tag)) setter.KeepMakerNoteValue(entry.tag, LoadTagValue(setter, entry, true));
  }
}

}  // namespace

void SetMetadataByTagGroup(CMetaDataSetter& setter, IfdGroup group, const IfdEntry& entry) {
  switch (group) {
    case IfdGroup::Ifd0:
      return SetIfd0(setter, entry);
    case IfdGroup::Ifd1:
      SetIfd1(setter, entry);
      return SetReducedImage(setter, entry);
    case IfdGroup::Ifd2:
      return SetReducedImage(setter, entry);
    case IfdGroup::Ifd3:
      return SetIfd3(setter, entry);
    case IfdGroup::Ifd4:
      return SetIfd4(setter, entry);
    case IfdGroup::Exif:
      return SetExif(setter, entry);
    case IfdGroup::Interoperability:
      if (entry.tag == 1) setter.tellsAdobeRgb |= std::memcmp(entry.field, "R03", 4) == 0;
      return;
    case IfdGroup::MakerNote:
      return SetMakerNote(setter, entry);
  }
}

}  // namespace zel
