// What the entries of each IFD mean to the engine. Values either become properties at once or wait in the setter for
// the steps that see the whole file.
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <ctime>

#include "container/ifd.h"
#include "container/store.h"
#include "container/tags.h"
#include "lens/debug_config.h"

namespace zel {
namespace {

using Setter = CMetaDataSetter;

// Reads one element at byte position `at`. A size other than 1 or 2 is read as 32 bits, and 0
// stands in where the list has no such element.
uint32_t NumberAt(ByteView list, size_t at, uint32_t size) {
  return size == 1 ? list.GetOr<uint8_t>(at, 0) : size == 2 ? list.GetOr<uint16_t>(at, 0) : list.GetOr<uint32_t>(at, 0);
}

// A single number is taken from the entry itself; only a longer list has to be loaded. Bits per
// sample of 8, 8, 8 need six bytes, more than the entry's four-byte field holds, and give 8.
uint32_t FirstOf(Setter& setter, const IfdEntry& entry) {
  return entry.count < 2 ? entry.Value() : NumberAt(LoadTagValue(setter, entry), 0, TiffElementSize(entry.type));
}

// Strips of 1000, 1000 and 500 bytes give 2500. The sum has 64 bits because many 32-bit counts
// together can exceed 32; an empty list gives 0.
uint64_t SumOf(Setter& setter, const IfdEntry& entry) {
  if (entry.count < 2) return entry.Value();
  const std::vector<uint8_t> list = LoadTagValue(setter, entry);
  const uint32_t size = TiffElementSize(entry.type);
  uint64_t sum = 0;
  for (size_t at = 0; at < list.size(); at += size) sum += NumberAt(list, at, size);
  return sum;
}

// Up to its first zero, which some files leave out. An empty text leaves what another tag has told: the camera has no
// name for a lens without contacts, so its owner adds one to the Exif data.
void StoreText(Setter& setter, ZelPropertyID id, const IfdEntry& entry, bool ofMakerNote = false) {
  std::vector<uint8_t> text = LoadTagValue(setter, entry, ofMakerNote);
  if (text.empty()) return;
  text.erase(std::ranges::find(text, 0), text.end());
  // Where the property has no value yet, the empty text goes on and is stored as a single zero
  // byte. A text with content is handed on whatever was stored before.
  if (text.empty() && setter.data().HasValue(id)) return;
  text.push_back(0);
  StoreBytes(setter.data(), id, text);
}

// The numerator comes first, and both halves are kept as signed fields with their bits unchanged.
// Nothing is returned for a value shorter than 8 bytes; further rationals behind the first are
// ignored.
std::optional<tagZelRational> RationalOf(Setter& setter, const IfdEntry& entry) {
  const std::vector<uint8_t> value = LoadTagValue(setter, entry);
  if (value.size() < 8) return std::nullopt;
  const ByteView view(value);
  return tagZelRational{view.Get<int32_t>(0), view.Get<int32_t>(4)};
}

// Turns the signed fields back into the unsigned numbers that a TIFF RATIONAL holds, so a stored
// -1 counts as 4294967295. A zero denominator gives 0 instead of a division by zero.
double Quotient(tagZelRational value, double factor = 1) {
  const auto numerator = static_cast<uint32_t>(value.numerator), denominator = static_cast<uint32_t>(value.denominator);
  return denominator == 0 ? 0 : factor * numerator / denominator;
}

// Whole numbers only: 720000/10000 gives 72, and 7299/100 also gives 72. A missing value or a zero
// denominator leaves the resolution as it was.
void SetResolution(Setter& setter, const IfdEntry& entry, uint32_t& resolution) {
  const auto value = RationalOf(setter, entry);
  if (value && value->denominator != 0)
    resolution = static_cast<uint32_t>(value->numerator) / static_cast<uint32_t>(value->denominator);
}

// No other usual space shares the green one.
bool AreAdobeRgbPrimaries(Setter& setter, const IfdEntry& entry) {
  const std::vector<uint8_t> value = LoadTagValue(setter, entry);
  // The primaries are x and y of red, green and blue, eight bytes each, so the green pair stands
  // at 16 and 24. The blue pair behind byte 32 is not needed.
  if (value.size() < 32) return false;
  const ByteView view(value);
  const auto is = [&](size_t at, double wanted) {
    // A zero denominator yields 0 here, which is too far from either wanted value to match. The
    // green of sRGB, 0.30 and 0.60, fails as well.
    return std::abs(Quotient({view.Get<int32_t>(at), view.Get<int32_t>(at + 4)}) - wanted) < 0.005;
  };
  return is(16, 0.21) && is(24, 0.71);
}

// Size, place and format of the image that an IFD describes.
void SetImage(Setter& setter, const IfdEntry& entry, Setter::Image which) {
  ZelImageAreaRecord& image = setter.images[which];
  switch (entry.tag) {
    case tag::ImageWidth:
      image.width = entry.Value();
      image.present = 1;
      break;
    case tag::ImageLength:
      image.height = entry.Value();
      image.present = 1;
      break;
    case tag::BitsPerSample:
      image.format = static_cast<uint16_t>(FirstOf(setter, entry));
      break;
    case tag::StripOffsets:
      // Offsets in the tags count from the TIFF header, which may stand inside another file, so
      // tiffBase is added. Of several strips the first offset is kept, while the size below is the
      // sum of them all. Such a list does not mark the image as present by itself.
      image.offset = setter.tiffBase + FirstOf(setter, entry);
      if (entry.count < 2) image.present = 1;
      break;
    case tag::StripByteCounts:
      image.size = SumOf(setter, entry);
      // Only the RAW image may be known by nothing but its place and size.
      if (which == Setter::Main || which == Setter::Second) image.present = 1;
      break;
  }
}

// Tags that are named here become properties or wait in the setter; the rest go to SetImage,
// because this IFD describes the preview.
void SetIfd0(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case tag::NewSubfileType:
      // Bit 0 marks an image of reduced resolution. A value of 1 sets the flag; 2, a page of
      // several, does not.
      setter.beginsWithSmallerForm = (entry.Value() & 1) != 0;
      break;
    case tag::BitsPerSample:
      // This returns before SetImage can see the tag, so the format of the preview record is not
      // set from here.
      return Store(data, prop::BitsPerSample, FirstOf(setter, entry));
    case tag::PhotometricInterpretation:
      return Store(data, prop::PhotometricInterpretation, entry.Value());
    case tag::Make:
      return StoreText(setter, kZelPropertyCameraMake, entry);
    case tag::Model:
      return StoreText(setter, kZelPropertyCameraName, entry);
    case tag::Orientation: {  // nothing is mirrored, but what should be (2, 4, 5, 7) stands upright all the same
      constexpr uint16_t kDegrees[] = {0, 0, 0, 180, 180, 90, 90, 270, 270};
      // The code is the index: 3 gives 180, 6 gives 90 and 8 gives 270. Codes 0 and 1 give 0, as
      // does anything above 8, which would lie outside the table.
      const uint32_t code = entry.Value();
      return Store(data, prop::Orientation, code < std::size(kDegrees) ? kDegrees[code] : 0);
    }
    case tag::XResolution:
      return SetResolution(setter, entry, setter.xResolution);
    case tag::YResolution:
      return SetResolution(setter, entry, setter.yResolution);
    case tag::ResolutionUnit:
      setter.resolutionUnit = entry.Value();
      break;
    case tag::Software:
      return StoreText(setter, kZelPropertySoftware, entry);
    case tag::PrimaryChromaticities:
      // Other kinds pass over the tag; for them the flag can still come from the interoperability
      // IFD, which adds its finding with OR. Here the flag is assigned, so an earlier value is
      // replaced.
      if (setter.kind == kZelFileKind_TIFF) setter.tellsAdobeRgb = AreAdobeRgbPrimaries(setter, entry);
      break;
    case tag::SubIfds:
      setter.hasSubIfds = true;
      break;
    case tag::SampleFormat:
      return Store(data, prop::SampleFormat, FirstOf(setter, entry));
    case tag::ExifIfd:
      // Kept as recorded, without tiffBase, unlike the image offsets. Whoever follows it has to
      // add the base.
      setter.exifOffset = entry.Value();
      break;
    case tag::IccProfile: {
      if (setter.kind == kZelFileKind_JPEG) break;  // theirs stands in segments; this one is of an earlier TIFF file
      const std::vector<uint8_t> profile = LoadTagValue(setter, entry);
      // Leaving before either store means that HasICCProfile is not set for a profile that could
      // not be loaded.
      if (profile.empty()) break;
      Store(data, prop::HasICCProfile, 1);
      return StoreBytes(data, kZelPropertyICCProfileData, profile);
    }
    default:
      SetImage(setter, entry, Setter::Preview);
  }
}

// The second and third IFD both describe the reduced image; the second also the thumbnail.
void SetReducedImage(Setter& setter, const IfdEntry& entry) {
  if (entry.tag != tag::ReducedValidArea) return SetImage(setter, entry, Setter::Reduced);
  const std::vector<uint8_t> area = LoadTagValue(setter, entry);
  // The area is four 32-bit numbers: width, height, x and y. A shorter value leaves the whole
  // record as it was rather than half filled.
  if (area.size() < 16) return;
  const ByteView view(area);
  ZelImageAreaRecord& image = setter.images[Setter::Reduced];
  image.validWidth = view.Get<uint32_t>(0);
  image.validHeight = view.Get<uint32_t>(4);
  image.x = view.Get<int32_t>(8);
  image.y = view.Get<int32_t>(12);
}

// The two JPEG tags describe the thumbnail, and either one marks it as present. All other tags of
// this IFD describe the reduced image.
void SetIfd1(Setter& setter, const IfdEntry& entry) {
  ZelImageAreaRecord& thumbnail = setter.images[Setter::Thumbnail];
  switch (entry.tag) {
    case tag::JpegOffset:
      thumbnail.offset = setter.tiffBase + entry.Value();
      thumbnail.present = 1;
      break;
    case tag::JpegSize:
      thumbnail.size = entry.Value();
      thumbnail.present = 1;
      break;
    default:
      SetReducedImage(setter, entry);
  }
}

void SetIfd3(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case tag::RawSlices: {
      std::vector<uint8_t> slices = LoadTagValue(setter, entry);
      if (slices.size() < 6) break;
      // Cutting to three 16-bit words first and growing afterwards makes the last two bytes zero,
      // whatever the file held behind the third word. The property is thus always 8 bytes long.
      slices.resize(6);
      slices.resize(8);
      return StoreBytes(data, kZelPropertyRawSlices, slices);
    }
    case tag::FilterPattern:
      return Store(data, prop::ColorFilterPattern, entry.Value());
    case tag::RawDecodeMode:
      return Store(data, prop::RawDecodeMode, entry.Value());
    default:
      SetImage(setter, entry, Setter::Main);
  }
}

void SetIfd4(Setter& setter, const IfdEntry& entry) {
  if (entry.tag != tag::ColourTable403A) return SetImage(setter, entry, Setter::Second);
  // A table that was kept earlier and is not empty wins over this one. The value is loaded as one
  // of the maker note, although the entry stands in an ordinary IFD.
  if (setter.MakerNoteValue(0x403A).empty()) setter.KeepMakerNoteValue(0x403A, LoadTagValue(setter, entry, true));
}

// Both properties are overwritten on each call, so the tag visited last decides. A rating of 65535
// first stores 102400; a recommended index of 204800 visited after it replaces that.
void SetISOSpeed(Setter& setter, uint32_t speed) {
  Store(setter.data(), prop::ISOSpeed, speed);
  Store(setter.data(), prop::RecordedISOSpeed, speed);
}

// "2020:01:02 03:04:05" in local time as milliseconds since 1970; nothing when it is no date and time.
std::optional<int64_t> ParseExifDateTime(const char* text) {
  int year, month, day, hour, minute, second;
  // All six numbers must be there, so a date of blanks and colons ends here. The widths also keep
  // each number small enough for an int.
  if (std::sscanf(text, "%4d:%2d:%2d %2d:%2d:%2d", &year, &month, &day, &hour, &minute, &second) != 6)
    return std::nullopt;
  // The day is not checked against its month: mktime carries 30 February 2021 on to 2 March.
  // Second 60 is allowed for leap seconds and carries into the next minute.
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
  // A negative value leaves it to mktime to find out whether summer time was in force on that
  // date.
  time.tm_isdst = -1;
  time.tm_wday = -1;  // stays so when the time cannot be converted
  std::time_t seconds = std::mktime(&time);
  // The weekday is tested because the result cannot tell: -1 is also the valid time one second
  // before 1970 began in UTC.
  if (time.tm_wday < 0) return std::nullopt;
  // In autumn the clocks repeat an hour, and mktime takes either pass, by the dates that it was asked before.
  const std::time_t before = seconds - 3600;
  std::tm first;
  // The earlier pass is always chosen. If 02:30 comes twice and mktime took the second, an hour
  // less shows 02:30 again and is used. If it took the first, or on an ordinary day, an hour less
  // shows 01:30 and the time stays.
  if (localtime_r(&before, &first) && first.tm_hour == time.tm_hour && first.tm_min == time.tm_min) seconds = before;
  // Widened before the multiplication, so that milliseconds do not overflow where time_t has 32
  // bits.
  return int64_t{seconds} * 1000;
}

void SetExif(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case tag::ExposureTime:
      if (const auto time = RationalOf(setter, entry)) {
        Store(data, prop::ExposureTime, *time);
        Store(data, prop::RecordedExposureTime, *time);
      }
      break;
    case tag::FNumber:
      if (const auto number = RationalOf(setter, entry)) {
        // The factor goes into the quotient, so 28/10 gives 28. The rational itself is stored
        // unrounded beside it.
        Store(data, prop::FNumberTimesTen, Quotient(*number, 10));
        Store(data, prop::FNumber, *number);
        Store(data, prop::RecordedFNumber, *number);
      }
      break;
    case tag::IsoSpeedRatings: {
      const uint32_t speed = FirstOf(setter, entry);
      return SetISOSpeed(setter, speed == 65535 ? 102400 : speed);  // the tag has no room for more
    }
    case tag::RecommendedExposureIndex:
      return SetISOSpeed(setter, entry.Value());
    case tag::DateTimeOriginal: {
      std::vector<uint8_t> text = LoadTagValue(setter, entry);
      if (text.empty()) break;
      // Nineteen characters and a zero: a shorter text is padded with zeros and a longer one cut,
      // so sscanf finds an end in either case. The text is stored even when it cannot be parsed;
      // only CaptureTime is then left out.
      text.resize(20);
      text[19] = 0;
      StoreBytes(data, kZelPropertyCaptureDateText, text);
      if (const auto time = ParseExifDateTime(reinterpret_cast<const char*>(text.data())))
        Store(data, prop::CaptureTime, *time);
      break;
    }
    case tag::FocalLength:
      if (const auto length = RationalOf(setter, entry)) {
        Store(data, prop::FocalLength, Quotient(*length));
        Store(data, prop::RecordedFocalLength, Quotient(*length));
      }
      break;
    case tag::MakerNote:
      // The note is not loaded here. Its field is read directly as an offset, and tiffBase is not
      // added; the count serves as the size because the elements are single bytes.
      setter.makerNoteOffset = LoadAs<uint32_t>(entry.field, entry.order);
      setter.makerNoteSize = entry.count;
      break;
    case tag::SubSecond: {
      const std::vector<uint8_t> text = LoadTagValue(setter, entry);
      const auto* begin = reinterpret_cast<const char*>(text.data());
      uint32_t digits = 0;
      const char* end = begin + text.size();
      // from_chars does not skip blanks itself, and it stops at the end pointer, so the text needs
      // no closing zero. "  45" gives 45; without digits, or with a number beyond 32 bits, the
      // result stays 0.
      std::from_chars(std::find_if(begin, end, [](char c) { return c != ' '; }), end, digits);
      return Store(data, prop::CaptureSubSecond, digits);
    }
    case tag::ColorSpace:
      // 65535 is Exif's value for an uncalibrated space and is stored as 2; every other value is
      // stored as 1.
      return Store(data, prop::ColorSpace, entry.Value() == 65535 ? 2 : 1);
    case tag::PixelWidth:
      setter.pixelWidth = entry.Value();
      break;
    case tag::PixelHeight:
      setter.pixelHeight = entry.Value();
      break;
    case tag::InteroperabilityIfd:
      setter.interoperabilityOffset = entry.Value();
      break;
    case tag::BodySerialNumber:
      return StoreText(setter, kZelPropertyBodySerialNumber, entry);
    case tag::LensModel:
      // One byte has room for the closing zero alone. StoreText would record an empty lens name
      // from it where none is known yet.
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

constexpr uint16_t kNoteModelID = 0x0010, kNoteThumbnailArea = 0x0013, kNoteWord3F = 0x003F;
constexpr uint16_t kNoteRawDataOffset = 0x0081, kNoteLensName = 0x0095, kNoteSensor = 0x00E0;
constexpr uint16_t kNoteUserLooksetName = 0x4010, kNoteDevelopForbidden = 0x4014, kNoteHDRPeak = 0x404B;

void SetMakerNote(Setter& setter, const IfdEntry& entry) {
  CZelPropertyContainer& data = setter.data();
  switch (entry.tag) {
    case kNoteModelID: {
      const auto debug = ActiveLensDebugSettings();
      const uint32_t recorded = debug ? debug->ReplacedModelId(entry.Value()) : entry.Value();
      const uint32_t id = RemapModelId(recorded);
      // The recorded id is taken after the debug replacement but before the remapping. For
      // 0x80000384 it stays so, while ModelKey and ModelID become 0x80000325.
      Store(data, prop::RecordedModelID, recorded);
      Store(data, prop::ModelKey, id);
      Store(data, prop::ModelID, id);
      setter.modelID = static_cast<int32_t>(id);
      break;
    }
    case kNoteThumbnailArea: {
      const std::vector<uint8_t> borders = LoadTagValue(setter, entry, true);
      if (borders.size() < 8) break;
      const ByteView view(borders);
      const int32_t left = view.Get<int16_t>(0), right = view.Get<int16_t>(2);
      const int32_t top = view.Get<int16_t>(4), bottom = view.Get<int16_t>(6);
      // Borders are inclusive, hence the added 1: left 0, right 159, top 7 and bottom 112 give 160
      // by 106 at (0, 7). A right or bottom border of 0 leaves the area as it was.
      if (right != 0 && bottom != 0) setter.thumbnailArea = {left, top, right - left + 1, bottom - top + 1};
      break;
    }
    case kNoteWord3F:
      setter.makerNoteWord3F = entry.Value() & 3;
      break;
    case kNoteRawDataOffset:
      setter.rawDataOffset = entry.Value();
      break;
    case kNoteLensName:
      return StoreText(setter, kZelPropertyLensName, entry, true);
    case kNoteSensor: {
      const std::vector<uint8_t> words = LoadTagValue(setter, entry, true);
      // A value shorter than the array leaves it untouched; of a longer one the surplus is
      // dropped.
      if (words.size() < sizeof setter.sensor) break;
      std::memcpy(setter.sensor.data(), words.data(), sizeof setter.sensor);
      // Depends on the model tag having been visited already. Entries sorted by tag, as TIFF
      // demands, bring 0x0010 before 0x00E0. The id compared is the remapped one.
      if (static_cast<uint32_t>(setter.modelID) == 0x80000188) {
        setter.sensor[6] = static_cast<uint16_t>(setter.sensor[6] - 2);
        setter.sensor[8] = static_cast<uint16_t>(setter.sensor[8] - 2);
      }
      break;
    }
    case kNoteUserLooksetName:
      return StoreText(setter, kZelPropertyUserLooksetName, entry, true);
    case kNoteDevelopForbidden:
      return Store(data, prop::DevelopForbidden, entry.Value());
    case kNoteHDRPeak:
      // A count other than 1 or 2 is ignored. Of two numbers the first is used, so 16 gives 1024.
      if (entry.count == 1 || entry.count == 2) Store(data, prop::HDRPeakCode, FirstOf(setter, entry) * 64);
      break;
    default:
      // Tags that Keeps refuses are not even loaded, which spares reading values that nobody asks
      // for.
      if (Setter::Keeps(entry.tag)) setter.KeepMakerNoteValue(entry.tag, LoadTagValue(setter, entry, true));
  }
}

}  // namespace

// The group decides what a tag means. ImageWidth, for one, describes the preview in Ifd0, the
// reduced image in Ifd1 and Ifd2, the main one in Ifd3 and the second one in Ifd4.
void SetMetadataByTagGroup(CMetaDataSetter& setter, IfdGroup group, const IfdEntry& entry) {
  switch (group) {
    case IfdGroup::Ifd0:
      return SetIfd0(setter, entry);
    case IfdGroup::Ifd1:
      return SetIfd1(setter, entry);
    case IfdGroup::Ifd2:
      return SetReducedImage(setter, entry);
    case IfdGroup::Ifd3:
      return SetIfd3(setter, entry);
    case IfdGroup::Ifd4:
      return SetIfd4(setter, entry);
    case IfdGroup::Exif:
      return SetExif(setter, entry);
    case IfdGroup::Interoperability:
      // Three letters and their zero fill the four-byte field, so the text is compared in place.
      // The OR keeps a finding made earlier from the primaries.
      if (entry.tag == 1) setter.tellsAdobeRgb |= std::memcmp(entry.field, "R03", 4) == 0;
      return;
    case IfdGroup::MakerNote:
      return SetMakerNote(setter, entry);
  }
}

}  // namespace zel
