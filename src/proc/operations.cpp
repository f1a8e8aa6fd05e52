#include "proc/operations.h"

namespace zel {
namespace {

using Function = ZelError (*)(const OperationCall& call);

// One line for each operation that exists.
constexpr Function Find(Operation operation) {
  switch (operation) {
    default:
      return nullptr;
  }
}

}  // namespace

bool HasOperation(Operation operation) { return Find(operation) != nullptr; }

ZelError RunOperation(Operation operation, const OperationCall& call) {
  const Function function = Find(operation);
  return function ? function(call) : kZelError_NotSupported;
}

}  // namespace zel
