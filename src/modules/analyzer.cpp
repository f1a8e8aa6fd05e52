/*
 * Passes the start and end of processing steps on to an optional plugin. Loading sets `analyzer`
 * only after its table of functions is filled and the plugin initialized; before that and after
 * unloading, the step calls do nothing.
 */
#include "modules/analyzer.h"

#include <optional>

#include "modules/own_module.h"
#include "os/module_table.h"
#include "plugin_api/analyzer.h"

using namespace zel;

namespace {

struct Entries {
  decltype(&Initialize) initialize;
  decltype(&Terminate) terminate;
  decltype(&StartProcess) start;
  decltype(&EndProcess) end;
};
// In the order of the fields of Entries, which FillTable fills from these names.
constexpr const char* kNames[] = {"Initialize", "Terminate", "StartProcess", "EndProcess"};

std::optional<Entries> analyzer;  // changes at start and end only

}  // namespace

void ZelLoadAnalyzerPlugin() {
  auto module = LoadOwnModule(u"ZelAnalyzer.so");
  Entries found;
  if (!os::FillTable(module, kNames, found)) return;
  module.Keep();
  found.initialize();
  analyzer = found;
}

void ZelUnloadAnalyzerPlugin() {
  // The plugin ends before its entries are dropped; a second unload does nothing.
  if (analyzer) analyzer->terminate();
  analyzer.reset();
}

void ZelAnalyzerStartProcess(uint32_t stepKind, CZelImage* input) {
  if (analyzer) analyzer->start(stepKind, HandleOf(input));
}

void ZelAnalyzerEndProcess(uint32_t stepKind, CZelImage* output) {
  if (analyzer) analyzer->end(stepKind, HandleOf(output));
}
