#include "pipeline/step_stand_ins.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "base/parallel.h"
#include "base/vectorised.h"
#include "proc/colour/colour_models.h"
#include "proc/step_pictures.h"
#include "step/step_chain.h"

namespace zel {
namespace {

// What a stand-in makes of its input.
enum class Output {
  Input,
  Nothing,        // as the real step does when it is switched off
  Picture,        // of several inputs the one that is no correction
  WithLuminance,  // the input, its fourth plane filled
  LumaAndColour,  // where the next step wants luma and differences
};

struct Setting {
  ZelPropertyID id;
  double strongest = 0;  // numbers up to this one change nothing
};

struct StandIn {
  GraphStep step;
  uint32_t kind;
  Output output = Output::Input;
  std::array<Setting, 4> settings{};  // ended by an id of 0
};

constexpr StandIn kStandIns[] = {
    {GraphStep::SRAWNoiseReduction,
     kStepSRAWNoiseReduction,
     Output::WithLuminance,
     {{{kZelPropertyLuminanceNoiseReduction}, {kZelPropertyChrominanceNoiseReduction}}}},
    {GraphStep::Pony,
     kStepPony,
     Output::LumaAndColour,
     {{{kZelPropertyLuminanceNoiseReduction}, {kZelPropertyChrominanceNoiseReduction}}}},
    {GraphStep::AfterGammaPony, kStepPony, Output::Input, {{{kZelPropertyChrominanceNoiseReduction, 10}}}},
    {GraphStep::KTO, kStepKTO},
    {GraphStep::LiraCorrection, kStepLiraCorrection, Output::Input, {{{kZelPropertyAutoBrightness}}}},
    {GraphStep::Ohyear, kStepOhyear, Output::Nothing, {{{kZelPropertyShadow}, {kZelPropertyHighlight}}}},
    {GraphStep::OhyearMix, kStepOhyear, Output::Picture},
    {GraphStep::TkrCorrection, kStepTkrCorrection, Output::Nothing, {{{kZelPropertyAutoBrightness}}}},
    {GraphStep::Median, kStepMedian},
};

std::vector<uint8_t> Read(ICZelPropertyContainer& settings, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None) return {};
  std::vector<uint8_t> bytes(size);
  if (settings.GetPropertyData(id, 0, size, bytes.data()) != kZelError_None) return {};
  return bytes;
}

ZEL_VECTORISED void LuminanceOf(const uint16_t* red, const uint16_t* green, const uint16_t* blue, uint16_t* out,
                                int32_t width) {
  for (int32_t x = 0; x < width; ++x)
    out[x] = static_cast<uint16_t>((1224u * red[x] + 2404u * green[x] + 468u * blue[x]) >> 12);
}

// The output of one step that is run on a picture by itself.
template <class Step>
ZelRef<CZelImage> Convert(const ZelRef<CZelPropertyServer>& run, CZelImage& picture) {
  StepChain chain(run);
  chain.Add<Step>();
  ZelRef<CZelImage> converted;
  Check(chain.Run(picture, converted));
  return converted;
}

class StandInStep final : public CZelBaseProc {
 public:
  StandInStep(const ZelRef<CZelPropertyServer>& run, const StandIn& standIn, const CZelProcScaleMul* scale)
      : CZelBaseProc(run, standIn.kind, scale), standIn_(standIn) {}

 private:
  ZelError Prepare(CZelImage* input) override {
    for (const Setting& setting : standIn_.settings) {
      if (setting.id != 0 && !IsNeutralOrAsShot(run(), setting.id, setting.strongest)) return kZelError_NotSupported;
    }
    CZelImage* picture = input;
    for (size_t i = 0; i < inputs().size() && !picture; ++i) {
      const uint32_t kind = inputs()[i]->kind();
      const bool correction = kind == kStepOhyear || kind == kStepTkrCorrection;
      if (!correction) picture = inputImage(i);
    }
    if (!picture) return kZelError_NoInputImage;
    SetOutputImage(MakeOutput(*picture));
    return kZelError_None;
  }
  ZelError Process(Band&) override { return kZelError_None; }

  ZelRef<CZelImage> MakeOutput(CZelImage& picture) const {
    switch (standIn_.output) {
      case Output::Nothing:
        return nullptr;
      case Output::WithLuminance:
        return AddLuminance(picture);
      case Output::LumaAndColour:
        if (picture.colorModel != kZelColorModel_Three) return Convert<CZelRGB2YUVProc>(server(), picture);
        break;
      default:
        break;
    }
    return ZelRef<CZelImage>::Retain(&picture);
  }

  static ZelRef<CZelImage> AddLuminance(CZelImage& picture) {
    if (picture.channels != 4 || picture.bitsPerSample != 16 || !picture.IsPlanar())
      throw CZelException(kZelError_NoInputImage);
    auto output = OwnPicture(picture);
    Plane<uint16_t> planes[4];
    for (uint32_t c = 0; c < 4; ++c) planes[c] = output->Samples<uint16_t>(c);
    Check(ParallelRows(planes[0].height(), [&](int32_t begin, int32_t end) {
      for (int32_t y = begin; y < end; ++y)
        LuminanceOf(planes[0][y], planes[1][y], planes[2][y], planes[3][y], planes[0].width());
    }));
    return output;
  }

  const StandIn& standIn_;
};

}  // namespace

bool IsNeutralOrAsShot(CZelPropertyServer& run, ZelPropertyID id, double strongest) {
  uint32_t state = 1;
  if (run.GetPropertyState(id, &state) == kZelError_None && state == 0) return true;  // switched off
  const std::vector<uint8_t> value = Read(run, id);
  if (value.empty()) return true;
  const PropertyType* type = FindPropertyType(id);
  if (type && type->valueType == kZelValueType_Double && value.size() == sizeof(double)) {
    double number = 0;
    std::memcpy(&number, value.data(), sizeof number);
    if (std::abs(number) <= strongest) return true;
  }
  CZelPropertyContainer* asShot = run.layers().atCapture;
  uint32_t shotState = 1;
  return asShot && Read(*asShot, id) == value &&
         (asShot->GetPropertyState(id, &shotState) != kZelError_None || shotState == state);
}

ZelRef<CZelBaseProc> MakeStandIn(GraphStep step, const ZelRef<CZelPropertyServer>& run, const CZelProcScaleMul* scale) {
  return MakeZel<StandInStep>(run, *std::ranges::find(kStandIns, step, &StandIn::step), scale);
}

}  // namespace zel
