#include "pipeline/step_stand_ins.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace zel {
namespace {

// What a stand-in makes of its input.
enum class Output {
  Input,
  Nothing,  // as the real step does when it is switched off
  // MakeOutput treats this like Input; the choice among several inputs is made in Prepare.
  Picture,  // of several inputs the one that is no correction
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
    {GraphStep::KTO, kStepKTO},
    {GraphStep::LiraCorrection, kStepLiraCorrection, Output::Input, {{{kZelPropertyAutoBrightness}}}},
    {GraphStep::Ohyear, kStepOhyear, Output::Nothing, {{{kZelPropertyShadow}, {kZelPropertyHighlight}}}},
    {GraphStep::OhyearMix, kStepOhyear, Output::Picture},
    {GraphStep::TkrCorrection, kStepTkrCorrection, Output::Nothing, {{{kZelPropertyAutoBrightness}}}},
};

// Asks for the size first, then for the data. Any failure gives an empty vector, so a missing
// property and one of size 0 look the same to the caller.
std::vector<uint8_t> Read(ICZelPropertyContainer& settings, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None) return {};
  std::vector<uint8_t> bytes(size);
  if (settings.GetPropertyData(id, 0, size, bytes.data()) != kZelError_None) return {};
  return bytes;
}

class StandInStep final : public CZelBaseProc {
 public:
  StandInStep(const ZelRef<CZelPropertyServer>& run, const StandIn& standIn, const CZelProcScaleMul* scale)
      : CZelBaseProc(run, standIn.kind, scale), standIn_(standIn) {}

 private:
  ZelError Prepare(CZelImage* input) override {
    for (const Setting& setting : standIn_.settings) {
      // Unused places of the array have the id 0 and are passed over.
      if (setting.id != 0 && !IsNeutralOrAsShot(run(), setting.id, setting.strongest)) return kZelError_NotSupported;
    }
    CZelImage* picture = input;
    // Runs only without a direct input. Inputs that carry a correction are skipped, and one
    // without an image lets the search go on to the next.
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
        // An empty output still counts as success.
        return nullptr;
      default:
        break;
    }
    return ZelRef<CZelImage>::Retain(&picture);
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
  // Only doubles are compared with `strongest`, by magnitude: with a limit of 0, a value of 0.5
  // goes on to the comparison with the shot.
  if (type && type->valueType == kZelValueType_Double && value.size() == sizeof(double)) {
    double number = 0;
    std::memcpy(&number, value.data(), sizeof number);
    if (std::abs(number) <= strongest) return true;
  }
  CZelPropertyContainer* asShot = run.layers().atCapture;
  uint32_t shotState = 1;
  // The bytes must match exactly, and so must the on/off state wherever the shot has one.
  return asShot && Read(*asShot, id) == value &&
         (asShot->GetPropertyState(id, &shotState) != kZelError_None || shotState == state);
}

ZelRef<CZelBaseProc> MakeStandIn(GraphStep step, const ZelRef<CZelPropertyServer>& run, const CZelProcScaleMul* scale) {
  // The result of the search is used unchecked, so the step must have a row in kStandIns.
  return MakeZel<StandInStep>(run, *std::ranges::find(kStandIns, step, &StandIn::step), scale);
}

}  // namespace zel
