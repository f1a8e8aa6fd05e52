// What a sequence type means for a develop. Staged work is asked for in levels: the host keeps the picture of the
// first, and later ones go on from it.
#pragma once

#include <cstdint>
#include "ZelCore.h"

namespace zel {

// Some of the levels of a kind of work.
class Levels {
 public:
  enum Which { None, All, First, Later, Unstaged };
  constexpr Levels(Which which) : which_(which) {}

  constexpr bool Has(uint32_t level) const {
    if (which_ == First || which_ == Later) return (level == kZelProcessLV_1st) == (which_ == First);
    return which_ == All || (which_ == Unstaged && level == kZelProcessLV_All);
  }

 private:
  Which which_;
};

struct WorkKind {
  bool startsFromSource;  // of a full view the photo decodes the source and keeps it
  bool decodesByItself;   // without an input the develop server decodes one
  Levels lighting;        // those that pass the steps which judge the lighting of the whole source
  Levels finished;        // those whose picture is made upright and gets its size
  Levels retouched;       // those that show the retouching
  Levels shown;           // those that make a picture to look at; the others one to go on from
};

WorkKind WorkKindOf(uint32_t sequence);

// Its later levels go on from a developed picture; those of other staged work finish what the first one began.
constexpr bool IsRetouching(uint32_t sequence) {
  return sequence == kZelProcessSequenceType_CopyStamp || sequence == kZelProcessSequenceType_PartAdjustment;
}

}  // namespace zel
