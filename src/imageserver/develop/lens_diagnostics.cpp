/*
 * When lens debugging is on for the process, logs a restored photo that comes from a file, then
 * lets a settings file override the run's purple fringe correction; otherwise the run stays
 * untouched.
 */
#include "imageserver/develop/lens_diagnostics.h"

#include "core/file_stream.h"
#include "core/plain_text.h"
#include "core/resource_files.h"
#include "property/process_wide.h"
#include "run/lens_state.h"

namespace zel {

void ApplyLensDiagnostics(CZelPropertyServer& run) {
  if (!ZelIsLensDebuggingOn()) return;
  const bool isRestored = run.values.sequenceType == kZelProcessSequenceType_CVX && run.IsOn(prop::RestorationAmount);
  const auto* file = As<CZelFileStream>(run.stream());  // null for a photo in memory
  if (isRestored && file)
    AppendToTextFile(ResourceFile(u"prs", u"log.txt"), "File : " + Narrow(file->GetPath().view()) + "\n");
  // With no number read, the run keeps its own setting; 1 gives value 1 and on, while another
  // number, such as 2, gives 0 and off.
  if (const auto number = ReadSwitch(u"prs.ini", "PurpleFringeCorrection")) {
    const bool on = *number == 1;
    SetLensSetting(run, prop::PurpleFringeCorrection, /*value=*/uint32_t{on}, /*on=*/on);
  }
}

}  // namespace zel
