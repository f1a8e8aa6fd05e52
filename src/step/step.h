// The base of every processing step. A step makes one output picture from the pictures of its inputs: Prepare() tests
// the inputs, makes the output and reads all settings; Process() fills one band of it and may run on several threads at
// once; Finish() comes last. Steps are linked into graphs and each runs once.
#pragma once

#include <memory>
#include <vector>

#include "run/property_server.h"
#include "step/band.h"
#include "step/step_kinds.h"
#include "step/step_progress.h"

// Given to a step that takes far longer than its kind says: multiplies its weight and keeps its progress alive.
class CZelProcScaleMul : public CZelObject {
 public:
  explicit CZelProcScaleMul(uint32_t factor) : CZelObject(kZelObjectType_ProcScaleMul), factor(factor) {}
  const uint32_t factor;
};

class CZelBaseProc : public CZelObject {
 public:
  CZelBaseProc(zel::ZelRef<CZelPropertyServer> server, uint32_t kind, const CZelProcScaleMul* scale = nullptr);

  // ---- the graph ----
  // This step's output becomes an input of `consumer`; the first link made is the consumer's primary input.
  virtual void LinkTo(CZelBaseProc* consumer);
  CZelBaseProc* FindInputByKind(uint32_t kind) const;
  const std::vector<CZelBaseProc*>& inputs() const { return inputs_; }
  const std::vector<zel::ZelRef<CZelBaseProc>>& consumers() const { return consumers_; }
  int32_t depth = 0;  // 0 for the output step of a graph, larger towards the source
  uint32_t tag = 0;   // lets a consumer tell its inputs apart

  // ---- running ----
  // Runs the step over its whole output. `input` may be null for a step that is fed by other steps.
  ZelError Execute(CZelImage* input = nullptr);

  uint32_t kind() const { return kind_; }
  CZelImage* outputImage() const { return output_.get(); }
  virtual tagZelSize GetOutputSize() const;
  void SetOutputImage(zel::ZelRef<CZelImage> image) { output_ = std::move(image); }
  void SetOutputCopy(const CZelImage& image) { output_ = image.Duplicate(); }
  virtual void ReleaseOutputImage() { output_ = nullptr; }

 protected:
  ~CZelBaseProc() override = default;

  virtual ZelError Prepare(CZelImage* input);
  virtual ZelError Process(zel::Band& band) = 0;
  virtual void Finish(CZelImage* input);

  // The settings of the run; a step is not prepared without them.
  CZelPropertyServer& run() const { return *server_; }
  const zel::ZelRef<CZelPropertyServer>& server() const { return server_; }
  // The picture of input `i`, or null.
  CZelImage* inputImage(size_t i = 0) const { return i < inputs_.size() ? inputs_[i]->outputImage() : nullptr; }
  // The picture to work on: what Execute was given, else that of the primary input.
  CZelImage* sourceImage(CZelImage* given) const { return given ? given : inputImage(); }

  // How the picture is handed to Process: set in the constructor or Prepare. A filter needs no rim: it reads beyond the
  // edges with ClampedRow. A step that has one clears it in Prepare.
  zel::BandRules bands;

 private:
  friend class zel::Band;
  void ReleaseInputs();
  int32_t WorkersOfRun() const;
  ZelError RunBands(const zel::BandPlan& plan, CZelImage* input);

  const uint32_t kind_;
  const zel::ZelRef<CZelPropertyServer> server_;
  zel::ZelRef<CZelImage> output_;
  std::vector<zel::ZelRef<CZelBaseProc>> consumers_;
  std::vector<CZelBaseProc*> inputs_;  // their consumer lists keep this step alive, never the other way round
  int32_t pendingConsumers_ = 0;
  CZelPropertyServerProgress relay_;
};

// Stands first in every graph: hands on the picture it was given, without copying it.
class CZelThroughProc final : public CZelBaseProc {
 public:
  explicit CZelThroughProc(zel::ZelRef<CZelPropertyServer> server)
      : CZelBaseProc(std::move(server), zel::kStepThrough) {}

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band&) override { return kZelError_None; }
};

template <class T>
zel::Plane<T> zel::Band::out(int channel) const {
  CZelImage& image = *step_.outputImage();
  return {reinterpret_cast<T*>(image.GetPlanePointer(static_cast<uint32_t>(channel))), image.rowBytes,
          static_cast<int32_t>(image.width), static_cast<int32_t>(image.height)};
}

template <class T>
zel::Plane<const T> zel::Band::in(int channel, int input) const {
  const CZelImage& image = *(input == 0 ? step_.sourceImage(input_) : step_.inputImage(static_cast<size_t>(input)));
  return {reinterpret_cast<const T*>(image.GetPlanePointer(static_cast<uint32_t>(channel))), image.rowBytes,
          static_cast<int32_t>(image.width), static_cast<int32_t>(image.height)};
}
