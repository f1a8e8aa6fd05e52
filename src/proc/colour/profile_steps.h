// The steps that bring a developed picture into its colour space. In a chain: CZelProfileProc, the RGB recipe, the
// eight-axis step, then the actual colour space.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "colour/profiles/profile.h"
#include "step/step.h"

// What the three have in common: Prepare works out which conversions the settings ask for. Without any the step hands
// its input on as it is; else it works on a picture of its own. kZelPropertySkipColorProfiles switches all of them off.
// A profile that is missing or damaged only leaves out its own conversion.
class CZelProfileStep : public CZelBaseProc {
 protected:
  using CZelBaseProc::CZelBaseProc;

  virtual void Plan(const CZelImage& picture) = 0;
  // One of the colour spaces 1 to 5 and 32; null for others. Throws 10 where there are no profiles.
  CZelProfile* Space(int32_t id) const;
  CZelProfile* FixedSpace() const { return Space(32); }
  // Null profiles, and two of the same colours, need no conversion.
  void Match(CZelProfile* source, CZelProfile* destination);
  void MatchThrough(CZelProfile* source, CZelProfile* first, CZelProfile* second, CZelProfile* destination);
  void Do(std::function<ZelError(CZelImage&)> conversion) { conversions_.push_back(std::move(conversion)); }

  uint32_t Format() const;

  std::optional<uint32_t> resultingSpace;  // where Plan knows the colour space that the pixels end in
  uint32_t selector = 0;                   // which colour-matching module: newer cameras have one of their own

 private:
  ZelError Prepare(CZelImage* input) final;
  ZelError Process(zel::Band& band) final;
  std::vector<std::function<ZelError(CZelImage&)>> conversions_;
};

// From the colours that the file or the RAW stage gives to the working space, through the profiles of the preset.
class CZelProfileProc final : public CZelProfileStep {
 public:
  explicit CZelProfileProc(zel::ZelRef<CZelPropertyServer> server);
  bool withoutPreset = false;  // set it for pictures that lie ready in the file: the preset is in them already

 private:
  void Plan(const CZelImage& picture) override;
  void PlanPreset(uint32_t lookset);
  void PlanHDR();
  void PlanSourceColours();
  CZelProfile* InputProfile(const CZelImage& picture) const;
};

// The user's eight colour axes.
class CZel8AxisProfileProc final : public CZelProfileStep {
 public:
  explicit CZel8AxisProfileProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  void Plan(const CZelImage& picture) override;
};

// From the working space to the colour space that the request wants (kZelPropertyRunColorSpace).
class CZelActualColorSpaceProfileProc final : public CZelProfileStep {
 public:
  explicit CZelActualColorSpaceProfileProc(zel::ZelRef<CZelPropertyServer> server);

 private:
  void Plan(const CZelImage& picture) override;
};
