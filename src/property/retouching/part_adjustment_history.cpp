/*
 * Pairs the strokes of a part-adjustment group with the recipe holding the group's settings.
 * Cloning, merging, comparing and storing leave the strokes to the base class and add the recipe
 * to its result. The stored form is two blocks, strokes first and settings second, each led by its
 * length. Reading replaces the settings only after both blocks have been read.
 */
#include "core/clone.h"
#include "core/memory_stream.h"
#include "property/retouching/stamp_history.h"
#include "property/stream_reader.h"

using namespace zel;

namespace {

constexpr ZelPropertyID kGroupIDs[] = {kZelPropertyPartAdjustmentBrightness, kZelPropertyPartAdjustmentContrast,
                                       kZelPropertyPartAdjustmentHueRotation, kZelPropertyPartAdjustmentSaturation,
                                       kZelPropertyPartAdjustmentMoireReduction};

// A block of the stored form: its length, then what the object writes.
void PutObject(ByteWriter& out, CZelObject& object, ZelError (*write)(CZelObject&, CZelStream&)) {
  // The length goes before the content but is known only once the object has been written, so the
  // object is written to memory first.
  auto memory = MakeZel<CZelMemoryStream>();
  Check(write(object, *memory));
  if (memory->view().size() > UINT32_MAX) throw CZelException(kZelError_WriteFailed);
  out.Put(static_cast<uint32_t>(memory->view().size())).PutBytes(memory->view().span());
}

}  // namespace

bool zel::IsPartAdjustmentProperty(ZelPropertyID id) {
  return std::find(std::begin(kGroupIDs), std::end(kGroupIDs), id) != std::end(kGroupIDs);
}

// The neutral value differs from the default for brightness alone: 0 instead of 50. Moire
// reduction also gets its state set, in both cases.
void zel::ResetGroupRecipeProperty(CZelRecipe* recipe, ZelPropertyID id, bool neutral) {
  if (!recipe) return;
  const auto set = [&](double value) { recipe->SetIfHeld(id, value); };
  switch (id) {
    case kZelPropertyPartAdjustmentBrightness:
      return set(neutral ? 0.0 : 50.0);
    case kZelPropertyPartAdjustmentContrast:
    case kZelPropertyPartAdjustmentHueRotation:
      return set(0.0);
    case kZelPropertyPartAdjustmentSaturation:
      return set(100.0);
    case kZelPropertyPartAdjustmentMoireReduction: {
      const uint32_t fifths = 4;
      recipe->SetIfHeld(id, fifths);
      recipe->SetStateIfHeld(id, 1);
      return;
    }
    default:
      return;
  }
}

CZelPartAdjustmentHistoryData::CZelPartAdjustmentHistoryData(const tagZelSize& imageSize)
    : CZelCopyStampHistoryData(kZelObjectType_PartAdjustmentHistoryData, imageSize),
      groupRecipe_(MakeZel<CZelRecipe>()) {
  for (ZelPropertyID id : kGroupIDs) ResetGroupRecipeProperty(groupRecipe_.get(), id);
}

ZelRef<CZelObject> CZelPartAdjustmentHistoryData::Clone() const {
  auto copy = MakeZel<CZelPartAdjustmentHistoryData>();
  copy->TakeAllFrom(*this);  // strokes have no saved areas
  copy->groupRecipe_ = CloneOf(*groupRecipe_);
  return copy;
}

// The settings of the edited copy win. A plain history has none to offer, so this object's own are
// kept then.
ZelRef<CZelCopyStampHistoryData> CZelPartAdjustmentHistoryData::MergeFrom(
    const CZelCopyStampHistoryData& edited) const {
  auto merged = MakeZel<CZelPartAdjustmentHistoryData>();
  MergeRecordsInto(edited, *merged);
  const auto* other = dynamic_cast<const CZelPartAdjustmentHistoryData*>(&edited);
  merged->SetGroupRecipe((other ? other : this)->groupRecipe_.get());
  return merged;
}

ZelError CZelPartAdjustmentHistoryData::IsEqual(CZelObject& other, uint32_t* equal) {
  const ZelError error = CompareRecords(other, equal);
  // With no stroke that counts, the settings paint nothing, so two such histories are equal
  // whatever their recipes hold. The cast below relies on CompareRecords, which reports equality
  // only for objects of the same type.
  if (error == kZelError_None && *equal && current() >= 0) {
    auto& history = static_cast<CZelPartAdjustmentHistoryData&>(other);
    *equal = ZelIsSameRecipeWithNonComparisonArrayImpl(*groupRecipe_, *history.groupRecipe_, {});
  }
  return error;
}

ZelError CZelPartAdjustmentHistoryData::Write(CZelStream& stream) {
  ByteWriter out;
  // The call names the base class because a virtual call would come back to this method and never
  // end.
  PutObject(out, *this, [](CZelObject& object, CZelStream& to) {
    return static_cast<CZelPartAdjustmentHistoryData&>(object).CZelCopyStampHistoryData::Write(to);
  });
  PutObject(out, *groupRecipe_, [](CZelObject& object, CZelStream& to) { return object.Write(to); });
  OpenScope open(stream);
  return WriteExactly(stream, out.size(), out.bytes().data());
}

ZelError CZelPartAdjustmentHistoryData::Read(CZelStream& stream) {
  return Guarded([&] {
    OpenScope open(stream);
    StreamReader in(stream);
    const auto block = [&] { return in.GetBlock(in.GetCount(1)); };
    // The two are initialized from left to right, which matches the order in Write.
    auto history = block(), recipe = block();

    auto settings = MakeZel<CZelRecipe>();  // without the defaults of a new group
    if (!recipe.empty()) {
      Check(settings->Read(*MakeZel<CZelMemoryStream>(recipe.size(), recipe.data())));
    }
    // The base class changes its records only when its whole block was readable. Setting the
    // recipe after it means that a failure in either block leaves strokes and settings as they
    // were.
    Check(CZelCopyStampHistoryData::Read(*MakeZel<CZelMemoryStream>(history.size(), history.data())));
    groupRecipe_ = std::move(settings);
    return kZelError_None;
  });
}
