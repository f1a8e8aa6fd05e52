/*
 * Reads a value of unknown length in two steps, size before data, and gives the reverted
 * properties of a layer the state mark 0.
 */
#include "imageserver/state/layer_values.h"

namespace zel {

std::vector<uint8_t> ReadBytes(ICZelPropertyContainer& settings, ZelPropertyID id) {
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None || size == 0) return {};
  std::vector<uint8_t> bytes(size);
  // A failed read also ends as empty, so that callers never get the zeros of the fresh buffer.
  if (settings.GetPropertyData(id, 0, size, bytes.data()) != kZelError_None) return {};
  return bytes;
}

void MakeOwnStatesCount(CZelPropertyContainer& layer) {
  constexpr uint32_t kFromThisLayer = 0;
  for (const ZelPropertyID id : layer.GetIDsWithValue()) {
    const uint32_t sourceOfState = layer.FindProperty(id)->stateMark;
    if (CZelProperty::IsReverted(sourceOfState)) IfHeld(layer.SetStateMark(id, kFromThisLayer));
  }
}

}  // namespace zel
