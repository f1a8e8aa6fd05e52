/*
 * Owns the one set of process-wide values, makes and releases its objects, and chooses which block
 * of lens data counts. Creation must come before the system recipe can be changed, and it can
 * follow a release again. Readers take their own reference, so a release during their work does
 * not take the object from them.
 */
#include "property/process_wide.h"

#include "os/module.h"

namespace zel {

ProcessWide& GetProcessWide() {
  static ProcessWide& values = *new ProcessWide;  // for threads that still ask while the process ends
  return values;
}

ZelError CreateSystemObjects() {
  ProcessWide& values = GetProcessWide();
  if (!values.systemRecipe.Get()) values.systemRecipe.Set(MakeZel<CZelRecipe>());
  // Only what is absent is made, so a second call keeps paths already set. The folders 513 and 514
  // are not made here and stay null until somebody sets them.
  for (auto* path : {&values.temporaryPath, &values.specialProcessingPath, &values.clarivexDataPath,
                     &values.imageLogFolder, &values.parameterLogFolder}) {
    if (!path->Get()) path->Set(MakeZel<CZelPath>());
  }
  return kZelError_None;
}

void ReleaseSystemObjects() {
  ProcessWide& values = GetProcessWide();
  values.systemRecipe.Set(nullptr);
  for (auto* path :
       {&values.temporaryPath, &values.specialProcessingPath, &values.clarivexDataPath, &values.imageLogFolder,
        &values.imageLogFolder513, &values.imageLogFolder514, &values.parameterLogFolder}) {
    path->Set(nullptr);
  }
  for (auto* data : {&values.cameraParameterData, &values.versionedParameterData, &values.parameterTableFile,
                     &values.qmLensData, &values.cvxLensData, &values.lensParameterTable}) {
    data->Set(nullptr);
  }
}

}  // namespace zel

zel::ZelRef<CZelData> ZelGetCameraParameterData() {
  const zel::ProcessWide& values = zel::GetProcessWide();
  // Data in qmLensData wins even while lens diagnostics are on; the switch only passes over the
  // two newer blocks, which leaves cameraParameterData.
  if (auto data = values.qmLensData.Get()) return data;
  if (!values.lensDiagnostics) {
    if (auto data = values.parameterTableFile.Get()) return data;
    if (auto data = values.versionedParameterData.Get()) return data;
  }
  return values.cameraParameterData.Get();
}

zel::ZelRef<CZelData> ZelGetLensParameterTable() {
  auto table = zel::GetProcessWide().lensParameterTable.Get();
  // A table that is too short counts as none, so readers can rely on the full size.
  return table && table->size() >= kZelLensParameterTableSize ? table : nullptr;
}

std::u16string ZelGetCoreParentFolder() {
  const auto own = zel::ParentOf(zel::os::OwnFolder());  // takes away the separator at its end
  const auto parent = own ? zel::ParentOf(*own) : std::nullopt;
  return std::u16string(parent.value_or(std::u16string_view()));
}
