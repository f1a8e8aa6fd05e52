/*
 * Decodes the lens-info record into properties and returns the sensor geometry. The version in the
 * first word picks a layout, and a short-lived LensInfo then reads the record through it: switches
 * and amounts first, then points, tilt and weights, and last the parts that only long versions
 * have. The correction parameters are gathered in one member along the way and stored once the
 * weighing is done. The lens id has to be in the container beforehand, because several steps
 * depend on it.
 */
#include "container/maker_note/lens_info_record.h"

#include <algorithm>
#include <array>

#include "container/maker_note/vignetting_weight.h"
#include "container/store.h"
#include "lens/coefficients.h"
#include "lens/lens_records.h"
#include "lens/radius_tables.h"

namespace zel {
namespace {

// Where the versions keep their fields, in 16-bit words; 0: nowhere. The switches always start at word 2. The points
// follow their counts: first those of the vignetting, for which there is room, then 23 of each other kind. From version
// 0x3040 on more follows, at places that all versions so far share: the constants below.
struct Layout {
  uint16_t from;  // the first version
  uint16_t amounts, diffraction, geometry;
  uint16_t counts, vignettingRoom;
  uint16_t flags, moreFlags;  // which tell whether the points count
  uint16_t tiltDistance, baseDistortion;
};
// Must stay in rising order of version, since LayoutOf keeps the last row that is not above the
// version it looks for.
constexpr Layout kLayouts[] = {
    {0x1000, 6, 0, 10, 0, 0, 0, 0, 0, 0},
    {0x2000, 6, 0, 10, 58, 23, 225, 0, 0, 0},
    {0x2130, 6, 0, 10, 58, 23, 225, 0, 230, 0},
    {0x3000, 8, 12, 16, 64, 23, 301, 0, 0, 0},
    {0x3010, 8, 12, 16, 64, 23, 301, 0, 307, 0},
    {0x3020, 8, 12, 16, 64, 23, 301, 308, 307, 0},
    {0x3030, 8, 12, 16, 64, 115, 485, 492, 491, 511},
};
constexpr uint16_t kTellsFocalLength = 0x2100;
constexpr uint16_t kTellsLength = 0x3040;  // and all that follows
constexpr uint16_t kExtended = 0x3050, kTellsFlag = 0x3051, kTellsArea = 0x3060;

// In bytes, of the versions that tell their length.
constexpr size_t kCenterShift = 1014, kVignettingCurve = 1024, kExtension1 = 1258, kExtension2 = 1280;
struct Extension1 {  // begins with four words that are kept as they are
  using Mode = Field<uint16_t, 8>;
  using ModeValue1 = Field<uint16_t, 10>;
  using ModeValue2 = Field<uint16_t, 12>;
  using Flag = Field<uint16_t, 14>;
  using FlagValue1 = Field<uint16_t, 16>;
  using FlagValue2 = Field<uint16_t, 18>;
};
struct Extension2 {
  // Counted from the start of this extension, like the fields below. The eight 32-bit offsets take
  // bytes 56 to 87.
  static constexpr size_t kOffsets = 56;
  using FlagValue4 = Field<uint16_t, 96>;
  using FlagValue3 = Field<uint16_t, 98>;
};

// Lens ids that Take treats apart from the rest: the first has no points read, the second gets a
// further weighing, and the third may replace the focal length.
constexpr uint32_t kSendsNoPoints = 4154, kWeighedByModel = 4153, kTellsItsFocalLength = 504;

const Layout* LayoutOf(uint16_t version) {
  // Below 0x2000 only 0x1000 is known, so 0x1100 is refused. Other versions take the nearest row
  // below them: 0x2110 reads as 0x2000, and 0x3060 as 0x3030.
  if (version < 0x2000 && version != 0x1000) return nullptr;
  const Layout* found = kLayouts;
  for (const Layout& layout : kLayouts)
    if (layout.from <= version) found = &layout;
  return found;
}

class LensInfo {
 public:
  // Members are set up in the order of their declaration. Word(0) needs record_, and tellsLength_
  // needs version_, so the fields at the end of the class must not be reordered.
  LensInfo(CZelPropertyContainer& data, ByteView record, const Layout& layout)
      : data_(data),
        record_(record),
        layout_(layout),
        version_(Word(0)),
        tellsLength_(version_ >= kTellsLength),
        lensID_(data.GetOr(prop::LensID, 0)) {}

  ZelLensGeometry Take(bool isOldCompact) {
    StoreSwitches(isOldCompact);
    const bool sendsPoints = layout_.counts != 0 && lensID_ != kSendsNoPoints;
    // Any of bits 0, 4 and 15 makes the points count, or any of the three lowest bits of the
    // second word of flags. The test for place 0 matters: without it Word(0) would offer the
    // version as flags.
    const bool valid = sendsPoints && ((Word(layout_.flags) & 0x8011) != 0 ||
                                       (layout_.moreFlags != 0 && (Word(layout_.moreFlags) & 7) != 0));
    // The focal length follows the flags, at word 226 for version 0x2130. It replaces the one
    // stored earlier unless it is 0.
    if (sendsPoints && lensID_ == kTellsItsFocalLength && version_ >= kTellsFocalLength)
      if (const uint16_t focalLength = Word(layout_.flags + 1u)) Store(data_, prop::FocalLength, focalLength);
    if (valid) StorePoints();
    // Long versions tell the tilt even when the lens sends no points.
    if (layout_.tiltDistance != 0 && (sendsPoints || tellsLength_)) StoreTilt();
    // Stands in when there are no points that count. The weighing by model below comes on top of
    // that and does not depend on the points.
    if (!valid) WeighVignettingByLens(lensID_, param_, data_);
    if (lensID_ == kWeighedByModel) WeighVignettingByModel(data_, param_);
    Store(data_, prop::AsShotLensCorrections, param_);
    if (tellsLength_) {
      StoreVignettingCurve();
      StoreExtensions();
    }
    return {Word(layout_.geometry), Word(layout_.geometry + 1u), Word(layout_.geometry + 2u)};
  }

 private:
  // Words past the end read as 0, which lets a record of the older versions end anywhere.
  uint16_t Word(size_t index) const { return record_.GetOr<uint16_t>(2 * index, 0); }
  int16_t Signed(size_t index) const { return static_cast<int16_t>(Word(index)); }
  // A switch of 2 is on in version 0x3030 but off from 0x3040 on, where only 1 counts.
  bool IsOn(size_t index) const { return tellsLength_ ? Word(index) == 1 : Word(index) != 0; }
  // The word 0xFFFF is 65535 up to version 0x3030 and -1 from 0x3040 on.
  int32_t Amount(size_t index) const { return tellsLength_ ? Signed(index) : Word(index); }

  void StoreSwitches(bool isOldCompact) {
    param_.bApplyVignetting = IsOn(2);
    param_.bChromaticAberration = IsOn(4);
    param_.bApplyBlot = IsOn(5) && !isOldCompact;
    param_.vignettingValue = Amount(layout_.amounts);
    param_.chromaticAberrationValue = Amount(layout_.amounts + 2u);
    // Word 5 drives two settings with different exceptions. On an old compact camera the blot
    // correction stays off in each version, while colour blur is left out only for the long
    // versions.
    if (IsOn(5) && !(tellsLength_ && isOldCompact)) Store(data_, prop::AsShotColorBlurOn, 1);
    if (layout_.diffraction != 0) {
      param_.bApplyDiffraction = IsOn(6);
      param_.DiffractionMaxGain = Signed(layout_.diffraction);
      param_.DiffractionRatio = Amount(layout_.diffraction + 1u);
      param_.ImageRecoveryMaxGain = Amount(layout_.diffraction + 2u);
    }
    // Layouts without a place for diffraction come here with the zeros of param_, so the property
    // says off rather than staying unset.
    Store(data_, prop::AsShotDiffractionOn, static_cast<uint32_t>(param_.bApplyDiffraction));
    if (param_.DiffractionMaxGain > 0)
      Store(data_, prop::DiffractionMaximumGain, static_cast<int16_t>(param_.DiffractionMaxGain));
    // With the switch off, neither the distortion switch nor its amount is touched.
    if (IsOn(3)) StoreDistortion(Amount(layout_.amounts + 1u));
  }

  // Amounts of shots that the camera corrected already count from there.
  void StoreDistortion(int32_t amount) {
    const uint16_t base = data_.GetOr(prop::HasBaseDistortion, 0);
    if (tellsLength_) {
      // With a base of 1 the switch stays as it was, and only the amount is stored. A negative
      // amount goes into the unsigned property by wrapping: -1 becomes 0xFFFFFFFF.
      if (base != 1) Store(data_, prop::AsShotDistortionOn, 1);
      Store(data_, prop::AsShotDistortionAmount, static_cast<uint32_t>(amount));
    } else {
      // In older versions, a shot that was corrected already has the switch turned off and the
      // amount set to 100, whatever the record says. A layout without a place for the base does
      // not take part in this.
      const bool corrected = layout_.baseDistortion != 0 && base != 0;
      Store(data_, prop::AsShotDistortionOn, !corrected);
      Store(data_, prop::AsShotDistortionAmount, corrected ? 100 : static_cast<uint32_t>(amount));
    }
  }

  void StorePoints() {
    ZelLensEntry entry{};
    entry.version = static_cast<int16_t>(version_);
    entry.lensID = lensID_;
    entry.isUseLensEntry2 = entry.isLensCommunicationCamera = 1;
    // A count of 0xFFFF reads as -1 and becomes 0, and 40 becomes 23 where there is room for 23.
    // Without the upper limit a kind would take in the points of the next one.
    const auto count = [this](size_t index, int most) {
      return static_cast<int16_t>(std::clamp<int>(Signed(layout_.counts + index), 0, most));
    };
    entry.VignettingNum = count(0, layout_.vignettingRoom);
    entry.ChromaticAberrationNum = count(1, ZelLensEntry::kMaxOthers);
    entry.DistortionNum = count(2, ZelLensEntry::kMaxOthers);

    // Each kind moves on by its full room and not by its count, because unused places are still
    // there in the record. In version 0x3000 the counts are at word 64, so vignetting starts at
    // 67, its base at 90 and the red points at 113, even if only five are used.
    size_t at = layout_.counts + 3u;
    const auto take = [&](int16_t* values, int16_t number, size_t room) {
      for (int16_t i = 0; i < number; ++i) values[i] = Signed(at + static_cast<size_t>(i));
      at += room;
    };
    take(entry.Vignetting, entry.VignettingNum, layout_.vignettingRoom);
    take(entry.VignettingBase, entry.VignettingNum, layout_.vignettingRoom);
    for (int16_t* values : {entry.ChromaticAberrationR, entry.ChromaticAberrationB, entry.ChromaticAberrationBase})
      take(values, entry.ChromaticAberrationNum, ZelLensEntry::kMaxOthers);
    for (int16_t* values : {entry.Distortion, entry.DistortionBase})
      take(values, entry.DistortionNum, ZelLensEntry::kMaxOthers);

    // Takes the share that the picture already has off the distortion points, so that it is not
    // corrected twice. The points of DistortionBase stay as recorded.
    if (layout_.baseDistortion != 0 && data_.GetOr(prop::HasBaseDistortion, 0) == 1)
      if (const uint16_t base = Word(layout_.baseDistortion))
        SubtractClampU16(reinterpret_cast<uint16_t*>(entry.Distortion), static_cast<uint32_t>(entry.DistortionNum),
                         base);
    const auto isSet = [&](const int16_t* values) {
      return std::any_of(values, values + entry.DistortionNum, [](int16_t value) { return value != 0; });
    };
    // Looks at the points after the subtraction. An entry whose distortion points are all zero, or
    // which has none, is not stored, even when it holds points for vignetting or chromatic
    // aberration.
    if (isSet(entry.Distortion) || isSet(entry.DistortionBase)) Store(data_, prop::LensEntry, entry);
  }

  void StoreTilt() {
    // Recorded in fiftieths, so -1235 stands for -24.7. Lenses 94 and 95 get that distance
    // whatever the record says.
    const double distance = lensID_ == 94 || lensID_ == 95 ? -24.7 : Signed(layout_.tiltDistance) / 50.0;
    // The word after next from the flags holds this bit: word 303 in version 0x3010.
    Store(data_, prop::IsTiltShiftLens, (Word(layout_.flags + 2u) & 2) != 0);
    Store(data_, prop::LensTiltDistance, distance);
  }

  void StoreVignettingCurve() {
    // Left unset here, as it is stored only after the table was built. HasVignettingCurve was put
    // to 0 before decoding and stays so when building fails.
    std::array<double, 4096> gains;
    if (Signed(layout_.counts) > 0 && BuildVignettingGainTableFromMakerNote(gains, record_.Part(2u * layout_.counts),
                                                                            record_.Part(kVignettingCurve))) {
      StoreBytes(data_, kZelPropertyVignettingGains, gains.data(), sizeof gains);
      Store(data_, prop::HasVignettingCurve, 1);
    }
    StoreBytes(data_, prop::VignettingCenterShift, record_.Part(kCenterShift, 8));
  }

  void StoreExtensions() {
    const uint16_t length = Word(1);
    // Goes by the length that the record tells of itself. One of exactly 1258 bytes ends where the
    // first extension would begin and so has none.
    if (version_ < kExtended || length <= kExtension1) return;
    const ByteView first = record_.Part(kExtension1), second = record_.Part(kExtension2);
    StoreMode(first);
    // Extensions grew by version: 0x3050 has the mode, 0x3051 adds the flag, and 0x3060 adds the
    // second extension if the length reaches beyond byte 1280.
    if (version_ < kTellsFlag) return;

    // Stored as the flag followed by values 1 to 4, with 0 for those not read. Values 1 and 2
    // count only when the flag is set; 3 and 4 do not depend on it.
    uint16_t flag[5] = {Extension1::Flag::Read(first)};
    if (flag[0]) flag[1] = Extension1::FlagValue1::Read(first), flag[2] = Extension1::FlagValue2::Read(first);
    if (version_ >= kTellsArea && length > kExtension2) {
      flag[3] = Extension2::FlagValue3::Read(second), flag[4] = Extension2::FlagValue4::Read(second);
      StoreCorrectionOffsets(second.Part(Extension2::kOffsets));
    }
    StoreBytes(data_, kZelPropertyLensExtensionFlag, flag, sizeof flag);
  }

  void StoreMode(ByteView extension) {
    constexpr uint16_t kModes[] = {0, 1, 2, 3, 5};
    uint16_t words[4];
    for (size_t i = 0; i < std::size(words); ++i) words[i] = extension.GetOr<uint16_t>(2 * i, 0);
    StoreBytes(data_, kZelPropertyLensExtensionWords, words, sizeof words);
    // Codes 0 to 3 stand for themselves, 4 becomes 5, and higher ones become 0. The second of the
    // four stored words is always 0.
    const uint16_t code = Extension1::Mode::Read(extension);
    const uint16_t mode[] = {code < std::size(kModes) ? kModes[code] : uint16_t{0}, 0,
                             Extension1::ModeValue1::Read(extension), Extension1::ModeValue2::Read(extension)};
    StoreBytes(data_, kZelPropertyLensExtensionMode, mode, sizeof mode);
  }

  void StoreCorrectionOffsets(ByteView numbers) {
    int32_t offsets[8];
    for (size_t i = 0; i < std::size(offsets); ++i) offsets[i] = numbers.GetOr<int32_t>(4 * i, 0);
    // Reverses the state of 0 that DecodeLensInfoRecord set, which remains for records that bring
    // no offsets.
    data_.SetStateIfHeld(kZelPropertyLensCorrectionOffsets, 1);
    StoreBytes(data_, kZelPropertyLensCorrectionOffsets, offsets, sizeof offsets);
  }

  CZelPropertyContainer& data_;
  const ByteView record_;
  const Layout& layout_;
  const uint16_t version_;
  const bool tellsLength_;
  const uint32_t lensID_;
  ZelLensParam param_ = {};
};

}  // namespace

ZelLensGeometry DecodeLensInfoRecord(CZelPropertyContainer& data, ByteView record, bool isOldCompact) {
  // These defaults come before any test of the record, so that a refused record does not leave the
  // values of an earlier one in place.
  Store(data, prop::VignettingWeight, 1.0);
  Store(data, prop::HasVignettingCurve, 0);
  data.SetStateIfHeld(kZelPropertyLensCorrectionOffsets, 0);
  const auto version = record.GetOr<uint16_t>(0, 0);
  const Layout* layout = LayoutOf(version);
  // Long versions must both hold 1258 bytes and say so in their second word. The size is tested
  // first, which makes the read of that word valid. Shorter versions have no such limit, as their
  // missing words count as 0.
  const bool tooShort =
      version >= kTellsLength && (record.size() < kExtension1 || record.Get<uint16_t>(2) < kExtension1);
  return layout && !tooShort ? LensInfo(data, record, *layout).Take(isOldCompact) : ZelLensGeometry{};
}

}  // namespace zel
