// A graph of steps for one kind of develop, run from its source to its output. Each concrete graph is a subclass whose
// constructor makes and links the steps.
#pragma once

#include <vector>

#include "step/step.h"

class CZelProcSequencer : public CZelObject {
 public:
  explicit CZelProcSequencer(zel::ZelRef<CZelPropertyServer> server);

  // Runs every step after all the steps that feed it; the first failing step ends the run.
  ZelError Run();
  // The picture of the last step, or null.
  CZelImage* GetOutputImage() const { return steps_.empty() ? nullptr : steps_.back()->outputImage(); }
  CZelBaseProc* FindProcByKind(uint32_t kind) const;
  const std::vector<zel::ZelRef<CZelBaseProc>>& steps() const { return steps_; }

  // The steps in the order in which Run executes them.
  std::vector<CZelBaseProc*> RunOrder();

 protected:
  ~CZelProcSequencer() override;
  // The first step added is the source, the last one the output.
  CZelBaseProc& AddProc(zel::ZelRef<CZelBaseProc> step);
  const zel::ZelRef<CZelPropertyServer>& server() const { return server_; }

 private:
  const zel::ZelRef<CZelPropertyServer> server_;
  std::vector<zel::ZelRef<CZelBaseProc>> steps_;
};
