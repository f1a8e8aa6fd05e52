/*
 * Reads the curves of a Lookset and the values beside them out of a binary block and stores them
 * with the shot. The version of the block, or the model, selects a CurveLayout of byte places, and
 * TakeCurves does the rest for any layout. CurveReader must find the block complete before
 * anything is copied, because the copies themselves check no bounds. The separate value of newer
 * cameras takes the same path with a layout of its own.
 */
#include "container/maker_note/preset_curves.h"

#include <algorithm>

#include "camera/model_groups.h"
#include "colour/curves/preset_curve_block.h"
#include "container/maker_note/steps.h"
#include "container/store.h"

namespace zel {
namespace {

// Places in bytes; 0: the version has no such part.
struct CurveLayout {
  uint32_t pointCount;
  uint32_t curves;
  uint32_t asShotCurves;  // 0: the same as the others
  uint32_t matrix;
  uint32_t reference;
  uint32_t strengths;
  uint32_t looksetOverride;
  uint32_t whiteLevelBias;
  uint32_t tail;
  uint32_t hdrBias;
  bool orderedPoints;   // curves never fall
  bool usualReference;  // known without being recorded
};

// clang-format off
constexpr CurveLayout kOwnModels =  {9, 0x2130, 0x2204, 0x5C94, 0x5D84, 0x21FC, 0x22C4, 0, 0, 0, false, false};
// The index is the version less 0x20000003, so 0x2000000B finds the ninth entry, the first with 14
// points. An entry put in between would shift the later versions.
constexpr CurveLayout kVersions[] = {  // from 0x20000003 on
    {7, 0x2130, 0, 0x3F28, 0x4018, 0, 0, 0, 0, 0, false, false},
    {9, 0x2130, 0, 0x3F40, 0x4030, 0, 0, 0, 0, 0, false, false},
    {9, 0x2130, 0, 0x3FC0, 0x40B0, 0x2274, 0, 0, 0, 0, false, false},
    {9, 0x2130, 0x227C, 0x4080, 0x4170, 0x2274, 0, 0, 0, 0, false, false},
    {9, 0x2130, 0x227C, 0x4084, 0x4174, 0x2274, 0x233C, 0, 0, 0, false, false},
    {9, 0x2130, 0x227C, 0x5D0C, 0x5DFC, 0x2274, 0x233C, 0, 0, 0, false, false},
    {9, 0x4130, 0x427C, 0x7D0C, 0x7DFC, 0x4274, 0x433C, 0, 0, 0, false, false},
    {9, 0x2130, 0, 0x3FC4, 0x40B4, 0x2274, 0x227C, 0, 0, 0, false, false},
    {14, 0x4130, 0x42F4, 0, 0, 0x42EC, 0x43F0, 0x43F4, 0, 0, false, false},
    {14, 0x4130, 0x4294, 0, 0, 0x428C, 0x433C, 0x4340, 0x4342, 0, true, false},
    {14, 0x13444, 0x134F4, 0, 0, 0x134EC, 0x13440, 0x1359C, 0x1359E, 0, true, true},
    {14, 0x13444, 0x134F4, 0, 0, 0x134EC, 0x13440, 0x1359C, 0x1359E, 0x135F4, true, true},
};
// clang-format on
constexpr uint32_t kFirstWithCurves = 0x20000003, kVersion0B = 0x2000000B;
constexpr uint16_t kReferenceX[] = {0, 32, 64, 96, 128, 160, 192, 224, 256, 288};
constexpr uint16_t kReferenceY[] = {0, 90, 128, 156, 181, 202, 221, 239, 256, 288};

constexpr int kTailWords = 42;

class CurveReader {
 public:
  CurveReader(ByteView block, const CurveLayout& layout) : block_(block), layout_(layout) {}

  // The curves are checked against the block directly, because for them place 0 is a real one, as
  // in TakeSeparatePresetCurves. The other parts may be absent and then pass.
  bool IsComplete() const {
    // Three curves with an x and a y list each, two bytes a number: 14 points take 168 bytes.
    const uint32_t curves = 6 * layout_.pointCount * 2;
    return block_.Holds(layout_.curves, curves) && Holds(layout_.asShotCurves, curves) &&
           Holds(layout_.matrix, 60 * 4) && Holds(layout_.reference, 40) && Holds(layout_.strengths, 8) &&
           Holds(layout_.looksetOverride, 2) && Holds(layout_.whiteLevelBias, 2) && Holds(layout_.tail, 2 * kTailWords);
  }

  // The lists follow one another without gaps: with 9 points the first x list is at `from`, its y
  // list 18 bytes on and the next curve 36 bytes on. Call this after IsComplete.
  void ReadCurves(ZelPresetCurve (&curves)[3], uint32_t from) const {
    for (ZelPresetCurve& curve : curves)
      for (uint16_t* points : {curve.x, curve.y}) {
        std::memcpy(points, block_.data() + from, 2 * layout_.pointCount);
        from += 2 * layout_.pointCount;
      }
  }
  // An absent part and one past the end of the block both give 0; the HDR bias depends on this, as
  // IsComplete does not ask for it.
  double TenThousandth(uint32_t at) const { return at == 0 ? 0 : block_.GetOr<int16_t>(at, 0) / 10000.0; }

 private:
  bool Holds(uint32_t at, uint32_t bytes) const { return at == 0 || block_.Holds(at, bytes); }

  ByteView block_;
  const CurveLayout& layout_;
};

// Carries the highest y so far along the curve: 10, 30, 20, 40 becomes 10, 30, 30, 40. Points
// whose x is 0 are left alone.
void RaiseFallingPoints(ZelPresetCurve (&curves)[3], uint32_t count) {
  for (ZelPresetCurve& curve : curves)
    for (uint32_t i = 1; i < count; ++i)
      if (curve.x[i] != 0) curve.y[i] = std::max(curve.y[i], curve.y[i - 1]);
}

// Fills words 0 to 42 of the tail; word 43 keeps the 0 that the caller gave it.
void ReadTail(uint16_t (&tail)[44], ByteView words, uint16_t first) {
  uint16_t s[kTailWords];
  std::memcpy(s, words.data(), sizeof s);
  tail[0] = first;
  std::copy(s, s + 25, tail + 1);
  std::copy(s + 30, s + 35, tail + 26);  // two groups of five change places
  std::copy(s + 25, s + 30, tail + 31);
  std::copy(s + 35, s + 42, tail + 36);
  // The first recorded word is dropped when it is greater than the second.
  if (s[1] < s[0]) tail[1] = 0;
}

void TakeCurves(MakerNote& note, ByteView block, const CurveLayout& layout, bool ordered) {
  const CurveReader reader(block, layout);
  if (!reader.IsComplete()) return;
  // Starts at zero, so parts that the layout lacks and points beyond its count are stored as 0.
  ZelPresetCurveBlock curves = {};
  curves.pointCount = layout.pointCount;
  reader.ReadCurves(curves.curves, layout.curves);
  reader.ReadCurves(curves.asShotCurves, layout.asShotCurves ? layout.asShotCurves : layout.curves);
  if (layout.matrix) std::memcpy(curves.matrix, block.data() + layout.matrix, sizeof curves.matrix);
  if (layout.reference) {
    std::memcpy(curves.referenceX, block.data() + layout.reference, 20);
    std::memcpy(curves.referenceY, block.data() + layout.reference + 20, 20);
  } else if (layout.usualReference) {
    std::ranges::copy(kReferenceX, curves.referenceX);
    std::ranges::copy(kReferenceY, curves.referenceY);
  }
  if (layout.tail) ReadTail(curves.tail, block.Part(layout.tail), note.Word(kCurveTail));
  // Raising has to come before the block is stored, since the bytes are handed over as they stand
  // then.
  if (ordered) {
    RaiseFallingPoints(curves.curves, layout.pointCount);
    RaiseFallingPoints(curves.asShotCurves, layout.pointCount);
  }
  StoreBytes(note.data, kZelPropertyAsShotLooksetCurves, &curves, sizeof curves);

  if (layout.strengths) {
    uint32_t strengths[4];
    // Recorded in 16 bits, stored in 32, so they cannot be copied in one piece.
    for (uint32_t i = 0; i < 4; ++i) strengths[i] = block.Get<uint16_t>(layout.strengths + 2 * i);
    StoreBytes(note.data, kZelPropertyAsShotLooksetStrengths, strengths, sizeof strengths);
  }
  if (layout.looksetOverride) Store(note.data, prop::AsShotLooksetOverride, block.Get<int16_t>(layout.looksetOverride));
  if (layout.whiteLevelBias) Store(note.data, prop::WhiteLevelBias, reader.TenThousandth(layout.whiteLevelBias));
  // This is set for each complete block, to 0 where the layout has no such place.
  note.hdrBias = reader.TenThousandth(layout.hdrBias);
}

}  // namespace

// The model group comes first and ignores the version. A version outside the table, or a block too
// short to have one, stores nothing.
void TakePresetCurves(MakerNote& note, ByteView block) {
  const uint32_t version = block.GetOr<uint32_t>(4, 0);
  if (IsMiddleCompactModel(note.modelID)) {
    TakeCurves(note, block, kOwnModels, false);
  } else if (version >= kFirstWithCurves && version - kFirstWithCurves < std::size(kVersions)) {
    const CurveLayout& layout = kVersions[version - kFirstWithCurves];
    // Version 0x2000000B is raised for model indexes above 90 alone, which the table cannot
    // express.
    TakeCurves(note, block, layout, layout.orderedPoints || (version == kVersion0B && note.modelIndex > 90));
  }
}

void TakeSeparatePresetCurves(MakerNote& note) {
  // Placed one after the other in a value of their own.
  constexpr size_t kBytes = 0x1B2;
  // The first curves fill 0xA8 bytes, then come 8 bytes of strengths and the as-shot curves up to
  // 0x158. The last part, two bytes at 0x1B0, explains kBytes.
  CurveLayout layout = {14, 0, 0xB0, 0, 0, 0xA8, 0, 0x158, 0, 0x1B0, true, true};
  if (!ZelIsGen100GroupModel(note.modelKey) || !note.Tag(0x404D).Holds(0, kBytes)) return;
  // Place 0 makes the bias read as 0 for this model; the layout is a local copy, so no other call
  // is affected.
  if (note.modelID == 0x80000428) layout.hdrBias = 0;
  TakeCurves(note, note.Tag(0x404D), layout, true);
}

}  // namespace zel
