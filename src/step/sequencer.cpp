/*
 * Holds the steps of a run and executes them so that each comes after those it reads from. The
 * depth of a step is its longest way to the output, and the run goes from the deepest level down.
 * The first step added must be the source and the last one the output.
 */
#include "step/sequencer.h"

#include <algorithm>

namespace {

void PropagateDepth(CZelBaseProc& step) {
  for (CZelBaseProc* input : step.inputs()) {
    // A step reached again by a longer way is moved deeper, along with its inputs; links in a
    // circle would never end.
    if (input->depth > step.depth) continue;
    input->depth = step.depth + 1;
    PropagateDepth(*input);
  }
}

// Steps of one level in the order in which a walk along the links meets them.
void CollectLevel(CZelBaseProc& from, int32_t level, std::vector<CZelBaseProc*>& order) {
  for (const auto& consumer : from.consumers()) {
    if (consumer->depth == level && std::ranges::find(order, consumer.get()) == order.end())
      order.push_back(consumer.get());
    CollectLevel(*consumer, level, order);
  }
}

}  // namespace

CZelProcSequencer::CZelProcSequencer(zel::ZelRef<CZelPropertyServer> server)
    : CZelObject(kZelObjectType_ProcSequencer), server_(std::move(server)) {
  if (!server_) Invalidate();
}

CZelProcSequencer::~CZelProcSequencer() {
  for (const auto& step : steps_) step->ReleaseOutputImage();
}

CZelBaseProc& CZelProcSequencer::AddProc(zel::ZelRef<CZelBaseProc> step) {
  steps_.push_back(std::move(step));
  return *steps_.back();
}

CZelBaseProc* CZelProcSequencer::FindProcByKind(uint32_t kind) const {
  for (const auto& step : steps_)
    if (step->kind() == kind) return step.get();
  return nullptr;
}

std::vector<CZelBaseProc*> CZelProcSequencer::RunOrder() {
  if (steps_.empty()) return {};
  CZelBaseProc &source = *steps_.front(), &output = *steps_.back();
  PropagateDepth(output);
  std::vector<CZelBaseProc*> order{&source};
  // The source is in the list already, so the walk starts one level below it.
  for (int32_t level = source.depth - 1; level >= output.depth; --level) CollectLevel(source, level, order);
  return order;
}

ZelError CZelProcSequencer::Run() {
  if (!valid()) return kZelError_OutOfMemory;
  if (steps_.empty()) return kZelError_NullPointer;
  for (CZelBaseProc* step : RunOrder())
    if (const ZelError error = step->Execute(); error != kZelError_None) return error;
  return kZelError_None;
}
