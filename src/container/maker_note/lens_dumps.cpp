/*
 * Writes up to two text files next to a picture for people who debug lens corrections: the lens
 * parameters in effect, and the manufacturing record of tag 0x4033. DumpLensData is the way in and
 * does nothing unless lens debugging is on; each file then has its own switch. The Describe
 * functions only build text, LensDumpPath only builds a name, and Write puts the two together. An
 * empty name or a failed write is passed over silently, so a dump cannot make the metadata read
 * fail.
 */
#include "container/maker_note/lens_dumps.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "base/numbers.h"
#include "container/store.h"
#include "core/resource_files.h"
#include "lens/debug_config.h"
#include "os/file.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

class Text {
 public:
  // The format is argument 2 because `this` counts as the first; with the attribute the compiler
  // checks the values against the format.
  __attribute__((format(printf, 2, 3))) void Print(const char* format, ...) {
    // The largest double takes 309 digits, a point and 6 decimals with %f. vsnprintf cuts a longer
    // line instead of writing past the buffer.
    char line[512];  // the longest number has 316 characters
    std::va_list values;
    va_start(values, format);
    std::vsnprintf(line, sizeof line, format, values);
    va_end(values);
    text_ += line;
  }
  std::string Take() { return std::move(text_); }

 private:
  std::string text_;
};

// Hex and Unsigned are unsigned 16-bit words, Signed is a signed one, and Byte is a single signed
// byte.
enum class Kind : uint8_t { Hex, Unsigned, Signed, Byte };

// The manufacturing record from its start, field by field without gaps.
struct Fields {
  const char* section;  // null: as before
  const char* group;
  Kind kind;
  int width;  // to which names are padded
  // Separated by exactly one space: RecordSize counts the spaces, so a doubled or trailing one
  // would add a field.
  const char* names;
};
constexpr char kCenter[] = "RX RY BX BY", kBorder[] = "R1 R2 R3 B1 B2 B3";
constexpr char kFrequency[] =
    "FP0 FP1 FP2 LW1 LW2 LW3 LW4 LW5 LW6 LW7 LW8 RFP0 RFP1 RFP2 RLW1 RLW2 RLW3 RLW4 RLW5 RLW6 RLW7 RLW8 "
    "BFP0 BFP1 BFP2 BLW1 BLW2 BLW3 BLW4 BLW5 BLW6 BLW7 BLW8";
constexpr char kDistortion[] = "A_0 B_0 MAa MAb MAc MBa MBb MBc MC1a MC1b MC1c SAa SAb SAc SBa SBb SBc SC1a SC1b SC1c";
// Offsets are not written down but follow from the rows before: the first two rows hold 1 + 3
// words, so GosaAberCenter begins at byte 8. A row that is added, dropped or moved, or whose kind
// changes size, shifts everything after it.
constexpr Fields kRecord[] = {
    {"LensManufactData", "lensManufactData.", Kind::Hex, 0, "version"},
    {nullptr, "lensManufactData.", Kind::Unsigned, 0, "ILADataFormatVersion ILADataVersion CameraPosition"},
    {"GOSA_ABER_CENTER_DATA", "lensManuParam.GosaAberCenter.", Kind::Signed, 0, kCenter},
    {nullptr, "lensManuParam.GosaAberCenterWide.", Kind::Signed, 0, kCenter},
    {nullptr, "lensManuParam.GosaAberCenterTele.", Kind::Signed, 0, kCenter},
    {"GOSA_ABER__SYUHEN_DATA", "lensManuParam.GosaAberSyuhen.", Kind::Signed, 0, kBorder},
    {nullptr, "lensManuParam.GosaAberSyuhenWide.", Kind::Signed, 0, kBorder},
    {nullptr, "lensManuParam.GosaAberSyuhenTele.", Kind::Signed, 0, kBorder},
    {"GOSA_FREQ_PINZURE_DATA", "lensManuParam.", Kind::Unsigned, 0, "ColorDesignNum ColorNum FreqPinzureAttitudeVal"},
    {nullptr, "lensManuParam.GosaFreqPinzureDesign.", Kind::Signed, 6,
     "S_FP0 S_FP1 S_FP2 S_RFP0 S_RFP1 S_RFP2 S_BFP0 S_BFP1 S_BFP2"},
    {nullptr, "lensManuParam.GosaFreqPinzure.", Kind::Signed, 4, kFrequency},
    {nullptr, "lensManuParam.GosaFreqPinzureRegularPos.", Kind::Signed, 4, kFrequency},
    {nullptr, "lensManuParam.GosaFreqPinzureWide.", Kind::Signed, 4, kFrequency},
    {nullptr, "lensManuParam.GosaFreqPinzureTele.", Kind::Signed, 4, kFrequency},
    {"GOSA_ZWANKYOKU_DATA", "lensManuParam.", Kind::Unsigned, 0, "ZwankyokuAttitudeVal"},
    {nullptr, "lensManuParam.GosaZwankyokuDesign.", Kind::Signed, 0, "MC2a MC2b MC2c SC2a SC2b SC2c"},
    {nullptr, "lensManuParam.GosaZwankyoku.", Kind::Signed, 4, kDistortion},
    {nullptr, "lensManuParam.GosaZwankyokuRegularPos.", Kind::Signed, 4, kDistortion},
    {nullptr, "lensManuParam.GosaZwankyokuWide.", Kind::Signed, 4, kDistortion},
    {nullptr, "lensManuParam.GosaZwankyokuTele.", Kind::Signed, 4, kDistortion},
    {"GOSA_BITSHIFT", "lensManuParam.GosaBitShift.", Kind::Byte, 5,
     "RX RY BX BY R1 R2 R3 B1 B2 B3 LW1 LW2 LW3 LW4 LW5 LW6 LW7 LW8 S_FP0 S_FP1 S_FP2 FP0 FP1 FP2 "
     "MC2a MC2b MC2c SC2a SC2b SC2c A_0 B_0 MAa MAb MAc MBa MBb MBc MC1a MC1b MC1c SAa SAb SAc SBa SBb SBc "
     "SC1a SC1b SC1c"},
    {"GOSA_LIGHT_CENTER_DATA", "lensManuParam.", Kind::Unsigned, 0, "LightCenterAttitudeVal"},
    {nullptr, "lensManuParam.GosaLightCenter.", Kind::Byte, 0, "X0 Y0"},
    {nullptr, "lensManuParam.GosaLightCenterRegularPos.", Kind::Byte, 0, "X0 Y0"},
    {nullptr, "lensManuParam.GosaLightCenterWide.", Kind::Byte, 0, "X0 Y0"},
    {nullptr, "lensManuParam.GosaLightCenterTele.", Kind::Byte, 0, "X0 Y0"},
};
constexpr size_t SizeOf(Kind kind) { return kind == Kind::Byte ? 1 : 2; }
constexpr size_t RecordSize() {
  size_t size = 0;
  for (const Fields& fields : kRecord) {
    const std::string_view names(fields.names);
    // One field more than there are spaces: "RX RY BX BY" has 3 spaces, thus 4 fields, or 8 bytes
    // as signed words.
    size += static_cast<size_t>(std::ranges::count(names, ' ') + 1) * SizeOf(fields.kind);
  }
  return size;
}
// Catches a slip in the name lists at compile time, before it could shift the fields of a dump.
static_assert(RecordSize() == 590);

void Write(const std::u16string& path, const std::string& text) {
  os::File file;
  size_t done = 0;
  // CreateAlways replaces the dump of an earlier read of the same picture.
  if (!path.empty() && file.Open(path, os::FileAccess::Write, os::FileCreation::CreateAlways) == os::kSystemError_None)
    BestEffort(file.WriteAt(0, text.data(), text.size(), done));
}

std::u16string PicturePath(CZelPropertyContainer& data) {
  uint32_t size = 0;
  const void* path = data.GetValuePointer(kZelPropertyImageFilePath);
  if (!path || data.GetPropertySize(kZelPropertyImageFilePath, 0, nullptr, &size) != kZelError_None) return {};
  // The size is in bytes and the text in 16-bit units. Halving rounds down, so the copy below
  // stays within the property even if its size is odd.
  std::u16string text(size / 2, u'\0');
  std::memcpy(text.data(), path, text.size() * 2);
  // Cuts at the first null, since the property may include its terminator; without one, the whole
  // text is kept.
  return text.substr(0, text.find(u'\0'));
}

}  // namespace

// Swaps the last four characters for the suffix: "a.OR1" with "_ILA.txt" gives "a_ILA.txt". The
// fourth character may be anything, but the case of ".OR" matters. Other names, and a name that is
// nothing but the ending, give an empty path, which Write takes as a reason to do nothing.
std::u16string zel::LensDumpPath(std::u16string_view picture, std::u16string_view suffix) {
  constexpr size_t kEnding = 4;
  if (picture.size() <= kEnding || !picture.substr(picture.size() - kEnding).starts_with(u".OR")) return {};
  return std::u16string(picture.substr(0, picture.size() - kEnding)).append(suffix);
}

// `param` is handed in rather than read here because DumpLensData may have weighted it. Everything
// else comes from the container, where an absent property prints as 0.
std::string zel::DescribeLensPacket(CZelPropertyContainer& data, const ZelLensParam& param) {
  Text text;
  text.Print("\n\n[LensParam]\n");
  text.Print("lensParam.bApplyVignetting: %d\n", param.bApplyVignetting);
  text.Print("lensParam.bChromaticAberration: %d\n", param.bChromaticAberration);
  text.Print("lensParam.bApplyBlot: %d\n", param.bApplyBlot);
  text.Print("lensParam.vignettingValue: %d\n", param.vignettingValue);
  text.Print("lensParam.chromaticAberrationValue: %d\n", param.chromaticAberrationValue);
  text.Print("lensParam.vignettingOffsetFromCenter: (%d, %d)\n", param.vignettingOffsetFromCenter[0],
             param.vignettingOffsetFromCenter[1]);
  text.Print("lensParam.bApplyDiffraction: %d\n", param.bApplyDiffraction);
  text.Print("lensParam.DiffractionMaxGain: %d\n", param.DiffractionMaxGain);
  text.Print("lensParam.DiffractionRatio: %d\n", param.DiffractionRatio);
  text.Print("lensParam.ImageRecoveryMaxGain: %d\n", param.ImageRecoveryMaxGain);
  // These properties are stored unsigned; the cast shows a negative amount as such, 0xFFFFFFFF as
  // -1.
  const auto whole = [&](Property<uint32_t> property) { return static_cast<int32_t>(data.GetOr(property, 0)); };
  const auto real = [&](Property<double> property) { return data.GetOr(property, 0); };
  text.Print("ApplyDistortion: %d\n", whole(prop::AsShotDistortionOn));
  text.Print("DistortionValue: %d\n", whole(prop::AsShotDistortionAmount));

  // Without a stored entry all counts stay 0, and the lists below print nothing.
  ZelLensEntry entry = {};
  data.ReadIfPresent(prop::LensEntry, &entry);
  const auto list = [&](const char* name, const int16_t* values, int count) {
    for (int i = 0; i < count; ++i) text.Print("lensEntry.%s[%d]: %d\n", name, i, values[i]);
  };
  // The counts come from the entry, so they are limited to the length of the arrays before
  // anything is listed. The Num lines still print the count as it was recorded.
  const int vignetting = std::min<int>(entry.VignettingNum, ZelLensEntry::kMaxVignetting);
  const int aberration = std::min<int>(entry.ChromaticAberrationNum, ZelLensEntry::kMaxOthers);
  const int distortion = std::min<int>(entry.DistortionNum, ZelLensEntry::kMaxOthers);
  text.Print("\n\n[LensEntry]\n");
  text.Print("lensEntry.version: 0x%4x\n", static_cast<uint16_t>(entry.version));
  text.Print("lensEntry.VignettingNum: %d\n", entry.VignettingNum);
  list("Vignetting", entry.Vignetting, vignetting);
  list("VignettingBase", entry.VignettingBase, vignetting);
  text.Print("lensEntry.ChromaticAberrationNum: %d\n", entry.ChromaticAberrationNum);
  list("ChromaticAberrationR", entry.ChromaticAberrationR, aberration);
  list("ChromaticAberrationB", entry.ChromaticAberrationB, aberration);
  list("ChromaticAberrationBase", entry.ChromaticAberrationBase, aberration);
  text.Print("lensEntry.DistortionNum: %d\n", entry.DistortionNum);
  list("Distortion", entry.Distortion, distortion);
  list("DistortionBase", entry.DistortionBase, distortion);
  text.Print("lensEntry.BlotSwitch: %d\n", entry.BlotSwitch);
  text.Print("lensEntry.BlotColor: %d\n", entry.BlotColor);
  text.Print("lensEntry.lensID: %d\n", static_cast<int32_t>(entry.lensID));
  text.Print("lensEntry.isUseLensEntry2: %d\n", entry.isUseLensEntry2);
  text.Print("lensEntry.isLensCommunicationCamera: %d\n", entry.isLensCommunicationCamera);
  // Divides by a million in all: a recorded 4000 prints as 0.004000 mm.
  text.Print("PixelSize: %f mm\n", data.GetOr(prop::RecordedPixelPitch, 0) / 1000.0 / 1000.0);

  text.Print("\n\n[TS Lens]\n");
  text.Print("TS isTs: %d\n", whole(prop::IsTiltShiftLens));
  text.Print("TS Shift: %f\n", real(prop::LensShift));
  text.Print("TS Tilt: %f\n", real(prop::LensTilt));
  text.Print("TS TsRevo: %f\n", real(prop::LensTiltRotation));
  text.Print("TS AllRevo: %f\n", real(prop::LensRotation));
  text.Print("TS RotationCenter: %f\n", real(prop::LensTiltDistance));
  text.Print("TS OptCenter Offset: (%f, %f)\n", real(prop::OpticalCenterOffsetX), real(prop::OpticalCenterOffsetY));
  return text.Take();
}

// All or nothing: a record shorter than the table gives an empty text, and bytes beyond the table
// are ignored. This one check covers each read below, as the offset moves over exactly
// RecordSize() bytes.
std::string zel::DescribeLensManufactData(ByteView record) {
  if (record.size() < RecordSize()) return {};
  Text text;
  size_t offset = 0;
  for (const Fields& fields : kRecord) {
    if (fields.section) text.Print("\n\n[%s]\n", fields.section);
    std::string_view names(fields.names);
    while (!names.empty()) {
      // The copy gives printf a terminated string, which a part of the list is not. For the last
      // name `find` returns npos, and the rest is taken whole.
      const std::string name(names.substr(0, names.find(' ')));
      // Drops the name and its space. The last name has no space after it, hence the limit.
      names.remove_prefix(std::min(names.size(), name.size() + 1));
      // The type of the read decides the sign: the bytes FF FF print as 65535 when Unsigned and as
      // -1 when Signed.
      const int value = fields.kind == Kind::Byte     ? record.Get<int8_t>(offset)
                        : fields.kind == Kind::Signed ? record.Get<int16_t>(offset)
                                                      : record.Get<uint16_t>(offset);
      text.Print(fields.kind == Kind::Hex ? "%s%-*s: 0x%x\n" : "%s%-*s: %d\n", fields.group, fields.width, name.c_str(),
                 value);
      offset += SizeOf(fields.kind);
    }
  }
  return text.Take();
}

void zel::DumpLensData(MakerNote& note) {
  if (!ZelIsLensDebuggingOn()) return;
  const std::u16string picture = PicturePath(note.data);
  if (const auto settings = ActiveLensDebugSettings(); settings && settings->loggingLensParams) {
    // A local copy, so the weighting below changes the dump but not the stored corrections.
    ZelLensParam param = {};
    note.data.ReadIfPresent(prop::AsShotLensCorrections, &param);
    // Weights of 0 and 100 leave the value alone. Otherwise it is a percentage held within 10 to
    // 120: 50 turns 80 into 40, and 5 turns 80 into 4, which is raised to 10. A negative product
    // becomes 120.
    if (const int32_t weight = settings->vignettingDataWeight; weight != 0 && weight != 100) {
      const double weighted = static_cast<double>(weight) * param.vignettingValue / 100;
      param.vignettingValue = weighted < 0 ? 120 : std::clamp(ToInt(weighted), 10, 120);
    }
    Write(LensDumpPath(picture, u"_LensPacket.txt"), DescribeLensPacket(note.data, param));
  }
  // Independent of the settings above; a switch that cannot be read counts as off.
  if (ReadSwitch(u"LensSetting.ini", "LoggingLensParams").value_or(0) != 0)
    if (const std::string text = DescribeLensManufactData(note.Tag(0x4033)); !text.empty())
      Write(LensDumpPath(picture, u"_ILA.txt"), text);
}
