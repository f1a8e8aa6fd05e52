/*
 * Works out properties from other properties of the same object. FindComputedAnswer looks up an id
 * in kAnswers and gives back an entry whose compute function takes a Question with the object, the
 * id, the index and the host's buffer. Most of these functions gather their inputs with Read and
 * ReadOr and write the result with Store. Store checks no sizes, so the buffer must hold the bytes
 * that the table names before compute runs; StoredText, whose length varies, checks for itself.
 */
#include "engine/computed_answers.h"

#include <array>
#include <cstring>

#include "camera/model_groups.h"
#include "camera/raw_levels.h"
#include "core/stored_text.h"
#include "property/geometry_record.h"
#include "property/looksets.h"
#include "property/process_wide.h"

namespace zel {
namespace {

// Reads another property of the same object; the value stays what it is when that fails.
template <class T>
ZelError Read(const Question& question, Property<T> property, T& value) {
  // Get works on a copy, so a call that fails after writing something cannot spoil the caller's
  // value.
  T read = value;
  const ZelError error = question.object.Get(property, &read, static_cast<int32_t>(question.index));
  if (error == kZelError_None) value = read;
  return error;
}

// The same for a property that the answer can do without.
template <class T>
T ReadOr(const Question& question, Property<T> property, std::type_identity_t<T> otherwise) {
  // The parameter serves as default and as destination: a failed read leaves it alone. Its type is
  // not deduced, so a plain 0 can be given for a property of another number type.
  IfPossible(Read(question, property, otherwise));
  return otherwise;
}

// Lays the values end to end without padding; two uint32_t fill bytes 0 to 3 and 4 to 7. Copying
// by bytes means that the host's buffer needs no alignment.
template <class... Values>
void Store(const Question& question, const Values&... values) {
  auto* out = static_cast<uint8_t*>(question.data);
  ((std::memcpy(out, &values, sizeof values), out += sizeof values), ...);
}

ZelError StoredText(const Question& question) {
  uint32_t type = 0, size = 0;
  ZelError error = question.object.GetPropertySize(question.id, question.index, &type, &size);
  if (error != kZelError_None) return error;
  std::string stored(size, '\0');
  error = question.object.GetPropertyData(question.id, question.index, size, stored.data());
  if (error != kZelError_None) return error;
  const std::u16string wide = WidenStoredText(stored);
  // Two bytes for each unit and two for the terminator: a name of 5 units needs 12 bytes. A
  // smaller buffer is refused untouched.
  const size_t bytes = 2 * (wide.size() + 1);
  if (question.size < bytes) return kZelError_SizeMismatch;
  std::memcpy(question.data, wide.c_str(), bytes);
  return kZelError_None;
}

// The preset that counts: "as shot" and the user's own presets are looked up.
ZelError ResolvedLookset(const Question& question) {
  const bool atCapture = question.id & kZelPropertyIDAtCaptureFlag;
  uint32_t value = kNoLookset;
  ZelError error = Read(question, atCapture ? prop::LooksetID.AtCapture() : prop::LooksetID, value);
  if (error != kZelError_None) return error;
  // With either flag the value just read gives way to "as shot", so that read then only decides
  // whether the question fails.
  if (question.id & (kZelPropertyIDAtCaptureFlag | kZelPropertyIDSystemFlag)) value = kLooksetAsShot;
  if (value == kLooksetAsShot) {
    error = Read(question, prop::LooksetID.System(), value);
    if (error != kZelError_None) error = Read(question, prop::AsShotLooksetID, value);
    if (error != kZelError_None) return error;
  }
  // Comes after the "as shot" lookup because that may itself yield a user preset, which is
  // answered by its base.
  if (IsUserLookset(value)) {
    error = Read(question, prop::UserLooksetBaseID, value);
    if (error != kZelError_None) return error;
  }
  Store(question, value);
  return kZelError_None;
}

ZelError Teleconverter(const Question& question) {
  uint32_t model = 0, factor = 0, lens = 0;
  ZelError error = Read(question, prop::ModelID, model);
  if (error != kZelError_None) return error;
  if (!ZelIsSystemCameraModel(model)) return kZelError_NotSupported;
  error = Read(question, prop::TeleconverterFactor, factor);
  if (error == kZelError_None) error = Read(question, prop::LensTypeCode, lens);
  if (error != kZelError_None) return error;
  // Two words: whether the lens type code is 0, then 1 for a factor of 14, 2 for 20 and 0 for
  // anything else.
  Store(question, uint32_t{lens == 0}, uint32_t{factor == 14 ? 1u : factor == 20 ? 2u : 0u});
  return kZelError_None;
}

ZelError IsRaw(const Question& question) {
  uint32_t kind = 0;
  const ZelError error = Read(question, prop::FileKind, kind);
  // When the file kind cannot be read, the buffer still gets 0 along with the error.
  Store(question, uint32_t{error == kZelError_None && ZelIsRawFileKind(kind)});
  return error;
}

ZelError RawDataKind(const Question& question) {
  constexpr uint32_t kDualPhotodiode = 0x20000000, kOtherLensData = 0x40000000, kMultiFrame = 0x80000000,
                     kMovie = 0x1000000;
  uint32_t kind = 0;
  ZelError error = Read(question, prop::FileKind, kind);
  if (error != kZelError_None) {
    Store(question, kNoValue);
    return error;
  }
  // Other kinds are settled by the kind alone, without a look at the size index or the flags
  // below.
  if (kind != kZelFileKind_OR2 && kind != kZelFileKind_OR3) {
    const bool older = kind == kZelFileKind_ORW || kind == kZelFileKind_TIFFRAW;
    Store(question, older ? 0u : kind == kZelFileKind_RAWMovie ? kMovie : kNoValue);
    return kZelError_None;
  }
  uint32_t word = 0, has = 0;
  if (question.object.HasPropertyData(prop::RawSizeIndex, &has) == kZelError_None && has) {
    uint32_t sizeIndex = 0, model = 0;
    error = Read(question, prop::RawSizeIndex, sizeIndex);
    if (error == kZelError_None) error = Read(question, prop::ModelKey, model);
    if (error == kZelError_None) {
      const bool dualPhotodiode = ReadOr(question, prop::HasDualPhotodiodeImage, 0) != 0;
      // Index 1 or 2 is passed on as it is, 0 depends on the dual photodiode image, and from 3 on
      // the word is 0.
      word = sizeIndex == 0 ? (dualPhotodiode ? kDualPhotodiode : 0) : sizeIndex <= 2 ? sizeIndex : 0;
    }
  }
  uint32_t lensDataFile = 0, multiFrame = 0;
  question.object.ReadIfPresent(prop::LensDataFileID, &lensDataFile);
  question.object.ReadIfPresent(prop::IsMultiFrameRaw, &multiFrame);
  // Order of rank: multi-frame beats everything, then dual photodiode, then the lens data file,
  // then the size index.
  if (lensDataFile == 7 && word != kDualPhotodiode) word = kOtherLensData;
  Store(question, multiFrame ? kMultiFrame : word);
  // An error from reading the size index or model comes back although a word was stored.
  return error;
}

ZelError WhiteBalanceShift(const Question& question) {
  double temperature = 0, tint = 0;
  ZelError error = Read(question, prop::TemperatureShift, temperature);
  if (error == kZelError_None) error = Read(question, prop::TintShift, tint);
  if (error == kZelError_None) Store(question, temperature, tint);
  return error;
}

struct Aspect {
  uint32_t setting = 0;  // 0 free, 1 custom, from 2 on a fixed ratio
  bool turned = false;   // the picture was turned by a quarter since the setting was made
};

ZelError ReadAspect(const Question& question, Aspect& aspect) {
  const uint32_t orientation = ReadOr(question, prop::Orientation, 0);
  ZelGeometryParam unset;
  ZelInitGeometryParam(&unset);
  const ZelGeometryParam geometry = ReadOr(question, prop::GeometryRecord, unset);
  const auto upright = [](uint32_t degrees) { return degrees == 0 || degrees == 180; };
  const auto lying = [](uint32_t degrees) { return degrees == 90 || degrees == 270; };
  // Compares the present orientation with the one in the geometry record: 0 against 90 counts as
  // turned, 90 against 270 does not. An angle that is no quarter turn fits neither group and never
  // counts.
  aspect.turned =
      (upright(orientation) && lying(geometry.orientation)) || (lying(orientation) && upright(geometry.orientation));
  return Read(question, prop::AspectSetting, aspect.setting);
}

ZelError AspectSetting(const Question& question) {
  Aspect aspect;
  const ZelError error = ReadAspect(question, aspect);
  if (error != kZelError_None) return error;
  // 3:2 and 2:3 and so on are neighbours.
  const bool hasTwin = aspect.setting >= 3 && aspect.setting <= 16;
  // Pairs begin at 3, so the offset from 3 is flipped in its lowest bit: 3 becomes 4, 4 becomes 3,
  // and 16 becomes 15. Settings 0 to 2 have no twin and stay.
  Store(question, aspect.turned && hasTwin ? ((aspect.setting - 3) ^ 1) + 3 : aspect.setting);
  return kZelError_None;
}

ZelError AspectRatio(const Question& question) {
  static constexpr struct {
    double width, height;
  } kRatios[] = {{1, 1},  {3, 2}, {2, 3}, {4, 3}, {3, 4}, {5, 4}, {4, 5}, {16, 9},
                 {9, 16}, {5, 6}, {6, 5}, {6, 7}, {7, 6}, {5, 7}, {7, 5}};  // settings 2 to 16
  Aspect aspect;
  ZelError error = ReadAspect(question, aspect);
  if (error != kZelError_None) return error;
  ZelAspectRatio ratio{1, 1};
  if (aspect.setting == 0) {
    tagZelRect trim{};
    // A free crop takes its ratio from the trim rectangle, so 3000 by 2000 gives 1.5 to 1. A
    // failed read or a zero side leaves 1 to 1.
    error = Read(question, prop::TrimRect, trim);
    if (error == kZelError_None && trim.width && trim.height)
      ratio[0] = static_cast<double>(static_cast<uint32_t>(trim.width)) / static_cast<uint32_t>(trim.height);
    // The rectangle is used as it lies, so the swap below must not touch it.
    aspect.turned = false;
  } else if (aspect.setting == 1) {
    error = Read(question, prop::AspectRatio, ratio);
  } else if (aspect.setting <= 16) {
    // The table starts at setting 2: setting 3 takes entry 1, which is 3 to 2. Settings above 16
    // keep 1 to 1.
    ratio[0] = kRatios[aspect.setting - 2].width;
    ratio[1] = kRatios[aspect.setting - 2].height;
  }
  if (aspect.turned) std::swap(ratio[0], ratio[1]);
  Store(question, ratio);
  return error;
}

ZelError TotalRotation(const Question& question) {
  double angle = 0;
  uint32_t orientation = 0;
  ZelError error = Read(question, prop::FineRotation, angle);
  if (error == kZelError_None) error = Read(question, prop::Orientation, orientation);
  // Stored even on failure: without the orientation the sum is the fine angle alone, and without
  // the fine angle it is 0.
  Store(question, orientation + angle);
  return error;
}

// The host may name file kind and model; what it leaves 0 comes from the object.
ZelError HDRModeSupport(const Question& question) {
  std::array<uint32_t, 4> words;
  // The buffer is input as well as output, so it has to be read before Store overwrites it. Kind
  // and model go back filled in, and one that cannot be read stays 0 without an error.
  std::memcpy(words.data(), question.data, sizeof words);
  auto& [kind, model, supported, recent] = words;
  if (!model) model = ReadOr(question, prop::ModelID, 0);
  if (!kind) kind = ReadOr(question, prop::FileKind, 0);
  const bool movie = kind == kZelFileKind_MOV || kind == kZelFileKind_MP4;
  recent = ZelIsGen100GroupModel(model);
  supported = movie ? recent : HasHDRMode(model);
  Store(question, words);
  return kZelError_None;
}

ZelError LensParameterTable(const Question& question) {
  const auto table = ZelGetLensParameterTable();
  if (!table) return kZelError_DataMissing;
  std::memcpy(question.data, table->data(), kZelLensParameterTableSize);
  return kZelError_None;
}

// The byte counts must match what the functions store: 8 for two words, 16 for two doubles or four
// words. A function that stores more needs a larger number here, or it writes past the host's
// buffer.
constexpr ComputedAnswer kAnswers[] = {
    {kZelPropertyCameraName, 0, false, StoredText},
    {kZelPropertyLensName, 0, false, StoredText},
    {kZelPropertyUserLooksetName, 0, false, StoredText},
    {kZelPropertyCustomLooksetName, 0, false, StoredText},
    {kZelPropertyBodySerialNumber, 0, false, StoredText},
    {kZelPropertyResolvedLooksetID, 4, false, ResolvedLookset},
    {kZelPropertyTeleconverterInfo, 8, false, Teleconverter},
    {kZelPropertyIsRaw, 4, true, IsRaw},
    {kZelPropertyRawDataKind, 4, true, RawDataKind},
    {kZelPropertyWhiteBalanceShift, 16, true, WhiteBalanceShift},
    {kZelPropertyAspectSetting, 4, false, AspectSetting},
    {kZelPropertyAspectRatio, 16, false, AspectRatio},
    {kZelPropertyTotalRotation, 8, false, TotalRotation},
    {kZelPropertyHDRModeSupport, 16, false, HDRModeSupport},
    {kZelPropertyLensParameterTable, kZelLensParameterTableSize, false, LensParameterTable},
};

}  // namespace

const ComputedAnswer* FindComputedAnswer(ZelPropertyID id) {
  const ZelPropertyID plain = id & ~(kZelPropertyIDAtCaptureFlag | kZelPropertyIDSystemFlag);
  // The flags are dropped for the lookup alone; ResolvedLookset still needs them in the question's
  // id. Any other id with a flag matches no entry, which leaves it to the object.
  if (plain == kZelPropertyResolvedLooksetID) id = plain;  // also has values as shot and of the system
  for (const ComputedAnswer& answer : kAnswers)
    if (answer.id == id) return &answer;
  return nullptr;
}

}  // namespace zel
