// The graphs that develop RAW data: which steps a run has, and what each hands to which. They are lists of links in the
// order in which they are made; the order of a step's inputs and the order in which steps run follow from it.
//
// Where the name of a graph has "Dv", it is that of the newest group of cameras. Those with "1st" and "2nd" are the
// stages of work that the host sees, or combines with other pictures, in between.
#pragma once

#include <span>

#include "pipeline/step_catalogue.h"
#include "step/sequencer.h"

namespace zel {

// What a run wants, as far as its graph depends on it.
enum class Trait : uint32_t {
  FastDemosaic = 1 << 0,
  MultiFrame = 1 << 1,
  FullRawSize = 1 << 2,
  DualPhotodiodes = 1 << 3,
  ImageLog = 1 << 4,
  HalfSizeNoise = 1 << 5,
  NeedsKTO = 1 << 6,
  ExtendedISO = 1 << 7,
  WhiteLevelKnown = 1 << 8,
  WhiteLevelMoved = 1 << 9,
  OldestCamera = 1 << 10,
  NewestCamera = 1 << 11,
};

struct Condition {
  uint32_t with = 0, without = 0;

  constexpr Condition() = default;
  constexpr Condition(Trait trait) : with(static_cast<uint32_t>(trait)) {}
  constexpr bool Holds(uint32_t traits) const { return (traits & with) == with && (traits & without) == 0; }
  friend constexpr Condition operator&&(Condition a, Condition b) {
    a.with |= b.with, a.without |= b.without;
    return a;
  }
};
constexpr Condition operator!(Trait trait) {
  Condition none;
  none.without = static_cast<uint32_t>(trait);
  return none;
}
constexpr Condition operator&&(Trait a, Trait b) { return Condition(a) && Condition(b); }

// Without its condition there is no link. A step that no link leads to is left out; links from it then start at the
// step that would have fed it.
struct Link {
  GraphStep from, to;
  Condition when{};
};

struct Graph {
  const char* name;
  std::span<const Link> links;
  std::span<const Link> demosaicOnly{};  // for runs that end there
  // How many times longer than usual the demosaicing takes; 0: that depends on the file.
  uint32_t demosaicScale = 1;
  bool endsForCloud = false;  // runs for the cloud end after demosaicing too
};

extern const Graph kRAWFullHQ, kRAWFullDvHQ, kRAWFullIR, kRAWFullExpComposite1st, kRAWFullDvExpComposite1st;
extern const Graph kRAWFullFast1st, kRAWFullDvFast1st, kRAWFullFast2nd, kRAWFullDvFast2nd;
extern const Graph kRAWFullExpComposite2nd, kRAWFullDvExpComposite2nd;

extern const Graph kRAWHalf, kRAWHalfDv, kRAWHalfExpComposite1st, kRAWHalfDvExpComposite1st;
extern const Graph kRAWHalfFast1st, kRAWHalfDvFast1st, kRAWHalfFast2nd, kRAWHalfDvFast2nd;
extern const Graph kRAWHalfExpComposite2nd, kRAWHalfDvExpComposite2nd;

extern const Graph kRAWThumbnail, kRAWDvThumbnail, kRAWThumbnailExpComposite1st;
extern const Graph kRAWThumbnailHistogram, kRAWDvThumbnailHistogram;  // end in the colours of the profile
extern const Graph kRAWThumbnailFast1st, kRAWThumbnailFast2nd, kRAWDvThumbnailFast2nd;
extern const Graph kRAWThumbnailExpComposite2nd, kRAWDvThumbnailExpComposite2nd;

extern const Graph kSmallRAW, kSmallRAWExpComposite1st, kSmallRAWFast1st, kSmallRAWFast2nd, kSmallRAWExpComposite2nd;

}  // namespace zel

// Runs a graph on a picture, which belongs to somebody else unless its workingCopy says that the run made it.
class CZelGraphSequencer final : public CZelProcSequencer {
 public:
  CZelGraphSequencer(zel::ZelRef<CZelPropertyServer> server, CZelImage* source, const zel::Graph& graph);

  // The place of a step that this sequencer made.
  static zel::GraphStep PlaceOf(const CZelBaseProc& step) { return static_cast<zel::GraphStep>(step.tag); }
};
