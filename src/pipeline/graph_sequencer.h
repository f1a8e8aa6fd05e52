// Runs a graph on a picture, which belongs to somebody else unless its workingCopy says that the run made it.
#pragma once

#include "pipeline/graphs.h"
#include "step/sequencer.h"

class CZelGraphSequencer final : public CZelProcSequencer {
 public:
  CZelGraphSequencer(zel::ZelRef<CZelPropertyServer> server, CZelImage* source, const zel::Graph& graph);

  // The place of a step that this sequencer made.
  static zel::GraphStep PlaceOf(const CZelBaseProc& step) { return static_cast<zel::GraphStep>(step.tag); }
};
