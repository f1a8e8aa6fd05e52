// Properties that no object holds, or not in the form in which hosts get them: each is worked out from others of the
// same object, so it works for a photo as well as for a recipe.
#pragma once

#include "core/object.h"

namespace zel {

struct Question {
  CZelObject& object;
  ZelPropertyID id;
  uint32_t index;
  uint32_t size;  // of the buffer; at least the size that the answer has
  void* data;
};

struct ComputedAnswer {
  ZelPropertyID id;
  uint32_t bytes;  // 0: varies
  bool exactSize;  // any other buffer is refused
  ZelError (*compute)(const Question& question);
};

// Null for a property that its object answers.
const ComputedAnswer* FindComputedAnswer(ZelPropertyID id);

}  // namespace zel
