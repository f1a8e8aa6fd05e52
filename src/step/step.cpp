/*
 * Runs a single step and passes its picture along the graph. LinkTo first counts who waits for a
 * picture; Execute then prepares the output, has the bands processed, reports progress through
 * relay_ and lastly lets go of the inputs. That count decides when a picture is released, so the
 * links have to be complete before the first step runs. CZelThroughProc brings the source into a
 * graph without copying it.
 */
#include "step/step.h"

#include <algorithm>

#include "base/parallel.h"
#include "modules/analyzer.h"

namespace {

constexpr int32_t kMostWorkers = 16;

// Workers are never equally quick. With several bands for each, the quick ones take over from the others; that pays
// from a size on.
int32_t BandsFor(zel::Size size, int32_t workers) {
  // 1200 x 1000 pixels reach 1 << 20 = 1048576, so 8 workers get 32 bands; 1000 x 1000 stay below
  // it and get 8.
  constexpr int64_t kLarge = 1 << 20;
  return workers > 1 && size.width * size.height >= kLarge ? 4 * workers : workers;
}

uint32_t ScaledWeight(uint32_t kind, const CZelProcScaleMul* scale) {
  return zel::StepWeight(kind) * (scale ? scale->factor : 1);
}

}  // namespace

// relay_ is declared after server_ and so may read it here; the parameter has been moved from by
// then.
CZelBaseProc::CZelBaseProc(zel::ZelRef<CZelPropertyServer> server, uint32_t kind, const CZelProcScaleMul* scale)
    : CZelObject(kZelObjectType_Proc),
      kind_(kind),
      server_(std::move(server)),
      relay_(server_.get(), ScaledWeight(kind, scale), scale != nullptr) {}

// A null consumer is only counted: no step counts it down again, so ReleaseInputs of the linked
// consumers leaves the picture in place.
void CZelBaseProc::LinkTo(CZelBaseProc* consumer) {
  ++pendingConsumers_;
  if (!consumer) return;
  consumers_.push_back(zel::ZelRef<CZelBaseProc>::Retain(consumer));
  consumer->inputs_.push_back(this);
}

CZelBaseProc* CZelBaseProc::FindInputByKind(uint32_t kind) const {
  const auto found = std::ranges::find(inputs_, kind, &CZelBaseProc::kind_);
  return found == inputs_.end() ? nullptr : *found;
}

tagZelSize CZelBaseProc::GetOutputSize() const {
  return output_ ? tagZelSize{output_->width, output_->height} : tagZelSize{};
}

ZelError CZelBaseProc::Prepare(CZelImage*) { return kZelError_None; }
void CZelBaseProc::Finish(CZelImage*) {}

// A picture goes as soon as the last step that waits for it has run; this bounds the memory of a graph.
void CZelBaseProc::ReleaseInputs() {
  for (CZelBaseProc* input : inputs_)
    if (--input->pendingConsumers_ < 1) input->ReleaseOutputImage();
}

int32_t CZelBaseProc::WorkersOfRun() const {
  const zel::RunValues& values = server_->values;
  return std::min(zel::WorkersFor(values.threadPriority, values.developThreadCount), kMostWorkers);
}

ZelError CZelBaseProc::Execute(CZelImage* input) {
  if (!server_) return kZelError_PartMissing;
  ZelAnalyzerStartProcess(kind_, input);
  const zel::ZelRef<CZelImage> keepInput = zel::ZelRef<CZelImage>::Retain(input);
  const CZelImage* primary = inputImage();
  const zel::Size primarySize = primary ? zel::Size{primary->width, primary->height} : zel::Size{};

  if (const ZelError error = zel::Guarded([&] { return Prepare(input); }); error != kZelError_None) return error;

  const tagZelSize made = GetOutputSize();
  // The bands cover the output; a step without one is split by the picture it was given, else by
  // its primary input as it was before Prepare.
  zel::Size size{made.width, made.height};
  if (size.empty()) size = input ? zel::Size{input->width, input->height} : primarySize;
  if (size.empty()) return kZelError_PartMissing;

  if (const ZelError error = relay_.Start(); error != kZelError_None) return error;

  const int32_t workers = WorkersOfRun();
  const zel::WorkerLimit limit(workers);
  const bool thumbnail = server_->values.imageSource == kZelImageSrc_Thumbnail;
  ZelError result = zel::Guarded(
      [&] { return RunBands(zel::PlanBands(size, bands, thumbnail ? 1 : BandsFor(size, workers)), input); });

  if (result == kZelError_None) result = relay_.End();
  // Finish runs after failed bands too, but its code counts only if nothing failed before it.
  const ZelError finished = zel::Guarded([&]() -> ZelError {
    Finish(input);
    return kZelError_None;
  });
  if (result == kZelError_None) result = finished;
  ZelAnalyzerEndProcess(kind_, output_.get());
  if (output_) output_->SetProcessedProcType(kind_);
  // Whichever of several consumers runs first must leave the picture as it is for the others.
  if (output_ && pendingConsumers_ > 1) output_->workingCopy = 0;
  ReleaseInputs();
  return result;
}

// The relay gets pointers into `all`, so the vector must be full before they are taken, and they
// are cleared before it goes out of scope.
ZelError CZelBaseProc::RunBands(const zel::BandPlan& plan, CZelImage* input) {
  std::vector<zel::Band> all;
  all.reserve(static_cast<size_t>(plan.count));
  for (int32_t i = 0; i < plan.count; ++i) all.emplace_back(*this, input, plan.BandRect(i));
  std::vector<zel::Band*> places;
  for (zel::Band& band : all) places.push_back(&band);
  relay_.SetBands(places);
  const auto process = [&](int32_t begin, int32_t end) {
    ZelError first = kZelError_None;
    // A failing band does not stop the ones after it in this range; the first code is what comes
    // back.
    for (int32_t i = begin; i < end; ++i) {
      const ZelError error = zel::Guarded([&] { return Process(all[static_cast<size_t>(i)]); });
      if (first == kZelError_None) first = error;
    }
    return first;
  };
  // One band is no part of a parallel loop: its step spreads its own kernels over the workers.
  const ZelError result =
      plan.count == 1 ? process(0, 1) : zel::ParallelRows(plan.count, process, {.workers = plan.count});
  relay_.ClearBands();
  return result;
}

// An output set beforehand stays. A linked step ignores `input` and takes the picture of its
// primary input.
ZelError CZelThroughProc::Prepare(CZelImage* input) {
  if (outputImage()) return kZelError_None;
  CZelImage* source = inputs().empty() ? input : inputImage();
  if (!source) return kZelError_NoInputImage;
  SetOutputImage(zel::ZelRef<CZelImage>::Retain(source));
  return kZelError_None;
}
