// The graphs that develop RAW data: which steps a run has, and what each hands to which. Each is a function that makes
// links; the order of a step's inputs and the order in which steps run follow from the order of these.
//
// Where the name of a graph has "Dv", it is that of the newest group of cameras. Those with "1st" and "2nd" are the
// stages of work that the host sees, or combines with other pictures, in between.
#pragma once

#include <initializer_list>
#include <vector>

#include "pipeline/step_catalogue.h"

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
  NewestCamera = 1 << 10,
};

class Traits {
 public:
  bool Has(Trait trait) const { return (bits_ & static_cast<uint32_t>(trait)) != 0; }
  void Set(Trait trait, bool holds) {
    const auto bit = static_cast<uint32_t>(trait);
    bits_ = holds ? bits_ | bit : bits_ & ~bit;
  }

 private:
  uint32_t bits_ = 0;
};

// The links of one run, in the order in which they are made. Every graph starts at GraphStep::Through; a link starts
// there or at a step that an earlier link led to.
class Wiring {
 public:
  struct Link {
    GraphStep from, to;
  };

  explicit Wiring(Traits traits) : traits_(traits) {}
  bool Has(Trait trait) const { return traits_.Has(trait); }
  const std::vector<Link>& links() const { return links_; }

  // Each step hands its picture to the next one. Answers the last.
  GraphStep Chain(std::initializer_list<GraphStep> steps) {
    for (const GraphStep* step = steps.begin() + 1; step != steps.end(); ++step) links_.push_back({step[-1], *step});
    return steps.end()[-1];
  }

 private:
  Traits traits_;
  std::vector<Link> links_;
};

struct Graph {
  const char* name;
  void (*wire)(Wiring&);
  void (*wireDemosaicOnly)(Wiring&) = nullptr;  // for runs that end there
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
