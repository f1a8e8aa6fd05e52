/*
 * Keeps a list of properties, each with a value, a state and a mark for both, and answers
 * questions about them by id. An id has to be in the list before it can be set; otherwise the
 * answer is kZelError_NotSupported. Setters store the value first and then let ApplyWords write
 * state and marks, which tell captured, reverted and never set properties apart. Searches go
 * through the whole list until BuildIndex has sorted it; adding an id ends that until the next
 * BuildIndex.
 */
#include "property/property_container.h"

#include <algorithm>
#include <cstring>

using namespace zel;

// The interface itself holds nothing. Each operation declines until a container overrides it, and
// the two without an error code answer as if there were no value.
ZelError ICZelPropertyContainer::GetPropertySize(ZelPropertyID, uint32_t, uint32_t*, uint32_t*) {
  return kZelError_NotProvided;
}
ZelError ICZelPropertyContainer::GetPropertyData(ZelPropertyID, uint32_t, uint32_t, void*) {
  return kZelError_NotProvided;
}
ZelError ICZelPropertyContainer::SetPropertyData(ZelPropertyID, uint32_t, uint32_t, const void*) {
  return kZelError_NotProvided;
}
ZelError ICZelPropertyContainer::HasPropertyData(ZelPropertyID, uint32_t*) { return kZelError_NotProvided; }
ZelError ICZelPropertyContainer::GetPropertyState(ZelPropertyID, uint32_t*) { return kZelError_NotProvided; }
ZelError ICZelPropertyContainer::SetPropertyState(ZelPropertyID, uint32_t) { return kZelError_NotProvided; }
ZelError ICZelPropertyContainer::IsPropertyDefaultValue(ZelPropertyID, uint32_t*) { return kZelError_NotProvided; }
ZelError ICZelPropertyContainer::GetPropertyObjectCopy(ZelPropertyID, uint32_t, ZelRef<CZelObject>&) {
  return kZelError_NotProvided;
}
bool ICZelPropertyContainer::HasValue(ZelPropertyID) { return false; }
const void* ICZelPropertyContainer::GetValuePointer(ZelPropertyID) { return nullptr; }
ZelError ICZelPropertyContainer::GetValueMark(ZelPropertyID, uint32_t*) { return kZelError_NotProvided; }
ZelError ICZelPropertyContainer::GetStateMark(ZelPropertyID, uint32_t*) { return kZelError_NotProvided; }
ZelError ICZelPropertyContainer::CopyPropertyTo(CZelPropertyContainer&, ZelPropertyID) { return kZelError_NotProvided; }

ZelRef<CZelObject> CZelPropertyContainer::Clone() const {
  auto copy = MakeZel<CZelPropertyContainer>();
  CopyAllTo(*copy);
  copy->indexed_ = indexed_;
  return copy;
}

// The answer points into the list, so adding, removing or sorting can make it stale. With equal
// ids, both ways of searching find the first one.
const CZelProperty* CZelPropertyContainer::FindProperty(ZelPropertyID id) const {
  const auto found =
      indexed_
          ? std::lower_bound(properties_.begin(), properties_.end(), id,
                             [](const CZelProperty& p, ZelPropertyID wanted) { return p.id < wanted; })
          : std::find_if(properties_.begin(), properties_.end(), [&](const CZelProperty& p) { return p.id == id; });
  // The binary search stops at the first id that is not smaller, which can be a larger one:
  // looking for 5 among 3 and 8 ends at 8. Hence the second comparison.
  return found != properties_.end() && found->id == id ? &*found : nullptr;
}

// Both results are optional. With neither, the call still tells an unknown id from one without a
// value.
ZelError CZelPropertyContainer::GetPropertySize(ZelPropertyID id, uint32_t, uint32_t* valueType, uint32_t* size) {
  const CZelProperty* property = FindProperty(id);
  if (!property) return kZelError_NotSupported;
  if (!property->value) return kZelError_DataMissing;
  if (valueType) *valueType = property->value.type();
  if (size) *size = property->value.size();
  return kZelError_None;
}

// Fixed values need room for all their bytes: 8 bytes into a buffer of 4 is a size mismatch, 4
// bytes into 8 leaves the other 4 untouched. Objects cannot be read this way;
// GetPropertyObjectCopy hands those out.
ZelError CZelPropertyContainer::GetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) {
  const CZelProperty* property = FindProperty(id);
  if (!property) return kZelError_NotSupported;
  const CZelAnyValue& value = property->value;
  if (!value) return kZelError_DataMissing;
  if (value.IsObject()) return kZelError_NotSupported;
  uint32_t count = value.size();
  if (value.type() == CZelAnyValue::kVariableBlock) {
    // A variable block is cut to the buffer without an error: of 10 bytes, a buffer of 4 gets the
    // first 4. Callers who need all of it ask GetPropertySize first.
    count = std::min(count, size);
  } else if (count > size) {
    return kZelError_SizeMismatch;
  }
  // An empty variable block is a valid value, so reading it succeeds, even without a buffer.
  if (!value.data()) return value.type() == CZelAnyValue::kVariableBlock ? kZelError_None : kZelError_DataMissing;
  if (!data) return kZelError_NullPointer;
  std::memcpy(data, value.data(), count);
  return kZelError_None;
}

ZelError CZelPropertyContainer::SetPropertyData(ZelPropertyID id, uint32_t, uint32_t size, const void* data) {
  // An absent word means leave it alone, whereas 0 is written. An ordinary write therefore clears
  // the value's mark and keeps the state.
  return SetPropertyValue(id, {.state = {}, .valueMark = 0, .stateMark = {}}, size, data);
}

ZelError CZelPropertyContainer::SetDefaultPropertyData(ZelPropertyID id, uint32_t, uint32_t size, const void* data) {
  return SetPropertyValue(id, {.state = 1, .valueMark = CZelProperty::kCaptured, .stateMark = CZelProperty::kCaptured},
                          size, data);
}

// Without data only the words change and the old value stays. If the value cannot be created, the
// words are left as they were.
ZelError CZelPropertyContainer::SetPropertyValue(ZelPropertyID id, const ZelStateWords& words, uint64_t size,
                                                 const void* data) {
  CZelProperty* property = FindForWriting(id);
  if (!property) return kZelError_NotSupported;
  // Has to be asked before the new value is stored, because ApplyWords treats a first value
  // differently.
  const bool hadValue = static_cast<bool>(property->value);
  if (data) {
    const ZelError error = CreatePropertyValue(id, size, data, property->value);
    if (error != kZelError_None) return error;
  }
  ApplyWords(*property, words, hadValue);
  return kZelError_None;
}

// Takes over a finished value, with no check here that its type or size suits the id. An empty
// value is accepted and removes the old one.
ZelError CZelPropertyContainer::AdoptPropertyValue(ZelPropertyID id, const ZelStateWords& words, CZelAnyValue value) {
  CZelProperty* property = FindForWriting(id);
  if (!property) return kZelError_NotSupported;
  const bool hadValue = static_cast<bool>(property->value);
  property->value = std::move(value);
  ApplyWords(*property, words, hadValue);
  return kZelError_None;
}

void CZelPropertyContainer::ApplyWords(CZelProperty& property, const ZelStateWords& words, bool hadValue) {
  if (words.state) property.state = *words.state;
  if (words.valueMark) property.valueMark = *words.valueMark;
  if (words.stateMark) property.stateMark = *words.stateMark;
  // A first value says nothing about the state: that one still comes from the saved settings.
  if (!hadValue && !words.state && !words.stateMark && property.stateMark == CZelProperty::kNeverSet) {
    // For example, SetPropertyData on a fresh property leaves its value mark at 0 and its state
    // mark at kRevertedToSaved. SetDefaultPropertyData never gets here, as it brings its own state
    // and mark.
    property.stateMark = CZelProperty::kRevertedToSaved;
    modified_ = true;
  }
}

ZelError CZelPropertyContainer::HasPropertyData(ZelPropertyID id, uint32_t* has) {
  if (!has) return kZelError_NullPointer;
  *has = HasValue(id) ? 1 : 0;
  return kZelError_None;
}

ZelError CZelPropertyContainer::GetPropertyState(ZelPropertyID id, uint32_t* state) {
  const CZelProperty* property = FindProperty(id);
  if (!property) return kZelError_NotSupported;
  if (state) *state = property->state;
  return kZelError_None;
}

ZelError CZelPropertyContainer::SetPropertyState(ZelPropertyID id, uint32_t state) {
  CZelProperty* property = FindForWriting(id);
  if (!property) return kZelError_NotSupported;
  property->state = state;
  property->stateMark = 0;
  // The counterpart of a first value in ApplyWords: a state set alone leaves the value to the
  // saved settings. Here this happens whatever the value mark was before.
  if (!property->value) {
    property->valueMark = CZelProperty::kRevertedToSaved;
    modified_ = true;
  }
  return kZelError_None;
}

// Goes by the marks and never compares values. After SetDefaultPropertyData the answer is 1; a
// later SetPropertyData makes it 0, even with the same bytes.
ZelError CZelPropertyContainer::IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) {
  uint32_t value = 0, state = 0;
  ZelError error = GetValueMark(id, &value);
  if (error == kZelError_None) error = GetStateMark(id, &state);
  if (error == kZelError_None && isDefault) {
    *isDefault = value == CZelProperty::kCaptured && state == CZelProperty::kCaptured;
  }
  return error;
}

// The caller gets a clone, so changing it does not reach the container. On each error the caller's
// reference stays as it was.
ZelError CZelPropertyContainer::GetPropertyObjectCopy(ZelPropertyID id, uint32_t, ZelRef<CZelObject>& object) {
  const CZelProperty* property = FindProperty(id);
  if (!property) return kZelError_NotSupported;
  if (!property->value) return kZelError_DataMissing;
  if (!property->value.IsObject()) return kZelError_NotSupported;
  if (!property->value.object()) return kZelError_DataMissing;
  return Guarded([&] {
    auto copy = property->value.object()->Clone();
    if (!copy) return kZelError_OutOfMemory;
    object = std::move(copy);
    return kZelError_None;
  });
}

bool CZelPropertyContainer::HasValue(ZelPropertyID id) {
  const CZelProperty* property = FindProperty(id);
  return property && property->value;
}

// The container keeps the ownership; a later write, reset or removal can end the life of what the
// pointer shows.
const void* CZelPropertyContainer::GetValuePointer(ZelPropertyID id) {
  const CZelProperty* property = FindProperty(id);
  return property ? property->value.data() : nullptr;
}

// A property marked as reverted can still hold its old value. This hides that value, while
// GetValuePointer would return it.
const void* CZelPropertyContainer::GetUnrevertedValuePointer(ZelPropertyID id) {
  const CZelProperty* property = FindProperty(id);
  return property && !CZelProperty::IsReverted(property->valueMark) ? property->value.data() : nullptr;
}

// Writing through this pointer goes past ApplyWords. A caller who wants the change to show in the
// marks has to call SetValueMark as well.
void* CZelPropertyContainer::EditValue(ZelPropertyID id) {
  CZelProperty* property = FindForWriting(id);
  return property ? property->value.Edit() : nullptr;
}

ZelRef<CZelObject> CZelPropertyContainer::LendObject(ZelPropertyID id) {
  CZelProperty* property = FindForWriting(id);
  return property ? property->value.Lend() : nullptr;
}

ZelError CZelPropertyContainer::GetValueMark(ZelPropertyID id, uint32_t* word) {
  const CZelProperty* property = FindProperty(id);
  if (!property) return kZelError_NotSupported;
  if (word) *word = property->valueMark;
  return kZelError_None;
}

ZelError CZelPropertyContainer::GetStateMark(ZelPropertyID id, uint32_t* word) {
  const CZelProperty* property = FindProperty(id);
  if (!property) return kZelError_NotSupported;
  if (word) *word = property->stateMark;
  return kZelError_None;
}

ZelError CZelPropertyContainer::SetValueMark(ZelPropertyID id, uint32_t word) {
  CZelProperty* property = FindForWriting(id);
  if (!property) return kZelError_NotSupported;
  property->valueMark = word;
  // A reverted mark raises modified_, and a later ordinary mark does not lower it again.
  modified_ |= CZelProperty::IsReverted(word);
  return kZelError_None;
}

ZelError CZelPropertyContainer::SetStateMark(ZelPropertyID id, uint32_t word) {
  CZelProperty* property = FindForWriting(id);
  if (!property) return kZelError_NotSupported;
  property->stateMark = word;
  modified_ |= CZelProperty::IsReverted(word);
  return kZelError_None;
}

// The id stays in the list and can be set again, unlike after RemoveProperty. The state word keeps
// its number; its mark says that it was never set.
ZelError CZelPropertyContainer::ResetProperty(ZelPropertyID id) {
  CZelProperty* property = FindForWriting(id);
  if (!property) return kZelError_NotSupported;
  property->value = {};
  property->valueMark = property->stateMark = CZelProperty::kNeverSet;
  return kZelError_None;
}

void CZelPropertyContainer::ResetAll() {
  for (CZelProperty& property : properties_) {
    property.value = {};
    property.valueMark = property.stateMark = CZelProperty::kNeverSet;
  }
}

// The index is a place in the list, not tied to an id: sorting or removing shifts it. Counting up
// from 0 until kZelError_IndexOutOfRange visits the whole list.
ZelError CZelPropertyContainer::GetPropertyIDAt(uint32_t index, ZelPropertyID* id) const {
  if (!id) return kZelError_NullPointer;
  if (index >= properties_.size()) return kZelError_IndexOutOfRange;
  *id = properties_[index].id;
  return kZelError_None;
}

namespace {

// The ids come in list order, which rises only when the list is sorted. They are copies, so a
// caller may change the container while going through them.
template <class Wanted>
std::vector<ZelPropertyID> IDsOf(const std::vector<CZelProperty>& properties, Wanted wanted) {
  std::vector<ZelPropertyID> ids;
  for (const CZelProperty& property : properties) {
    if (wanted(property)) ids.push_back(property.id);
  }
  return ids;
}

}  // namespace

std::vector<ZelPropertyID> CZelPropertyContainer::GetIDsWithValue() const {
  return IDsOf(properties_, [](const CZelProperty& p) { return static_cast<bool>(p.value); });
}

std::vector<ZelPropertyID> CZelPropertyContainer::GetIDsWithoutValue() const {
  return IDsOf(properties_, [](const CZelProperty& p) { return !p.value; });
}

std::vector<ZelPropertyID> CZelPropertyContainer::GetEditedIDs() const {
  return IDsOf(properties_, [](const CZelProperty& p) {
    // A reverted property counts as edited even without a value, because going back to an earlier
    // value is a change too.
    return p.value || CZelProperty::IsReverted(p.valueMark) || CZelProperty::IsReverted(p.stateMark);
  });
}

ZelError CZelPropertyContainer::CopyPropertyTo(CZelPropertyContainer& destination, ZelPropertyID id) {
  const CZelProperty* from = FindProperty(id);
  CZelProperty* to = destination.FindForWriting(id);
  if (!from || !to) return kZelError_NotSupported;
  return CopyProperty(*from, *to);
}

ZelError CZelPropertyContainer::CopyProperty(const CZelProperty& from, CZelProperty& to) {
  to.state = from.state;
  to.valueMark = from.valueMark;
  to.stateMark = from.stateMark;
  // State and marks have gone over by now. When the source has no data, the destination keeps its
  // old value under the new marks, and the error tells the caller so.
  if (!from.value.data()) return kZelError_DataMissing;
  to.value = from.value;
  return kZelError_None;
}

// Fills only ids that the destination lists already; others are passed over and none is added.
// CloneInto is the one that brings ids along.
void CZelPropertyContainer::CopyAllTo(CZelPropertyContainer& destination) const {
  const bool inStep = indexed_ && destination.indexed_;  // both lists rise: no id has to be searched
  // This place only moves forward. With 2, 5, 9 here and 5, 9, 12 there, 2 finds nothing and stays
  // at 5, 5 matches, and 9 moves on by one. Both lists are walked once.
  auto next = destination.properties_.begin();
  const auto find = [&](ZelPropertyID id) {
    if (!inStep) return destination.FindForWriting(id);
    while (next != destination.properties_.end() && next->id < id) ++next;
    return next != destination.properties_.end() && next->id == id ? &*next : nullptr;
  };
  for (const CZelProperty& property : properties_) {
    if (CZelProperty* to = find(property.id)) IfHeld(CopyProperty(property, *to));
  }
}

// The destination must be another container, as a list cannot be inserted into itself. Where both
// have an id, both entries stay; the stable sort puts the destination's own first, so searches
// find that one.
void CZelPropertyContainer::CloneInto(CZelPropertyContainer& destination) const {
  destination.properties_.insert(destination.properties_.end(), properties_.begin(), properties_.end());
  destination.BuildIndex();
}

void CZelPropertyContainer::AddProperty(ZelPropertyID id) {
  properties_.emplace_back().id = id;
  // The new id stands at the end, whatever its number. A binary search over such a list could miss
  // ids that are there.
  indexed_ = false;
}

void CZelPropertyContainer::AddProperties(std::span<const ZelPropertyID> ids) {
  properties_.reserve(properties_.size() + ids.size());
  for (ZelPropertyID id : ids) AddProperty(id);
}

// Removing leaves the others in order, so a sorted list needs no new BuildIndex. Of equal ids only
// the first goes.
void CZelPropertyContainer::RemoveProperty(ZelPropertyID id) {
  if (const CZelProperty* property = FindProperty(id))
    properties_.erase(properties_.begin() + (property - properties_.data()));
}

// Only the id counts: a property that the other container lists without a value stays here.
void CZelPropertyContainer::RemoveWhatIsMissingIn(const CZelPropertyContainer& other) {
  std::erase_if(properties_, [&](const CZelProperty& property) { return !other.FindProperty(property.id); });
}

void CZelPropertyContainer::RemoveAllPropertiesExcept(ZelPropertyID id) {
  std::vector<CZelProperty> kept;
  // Moved out before the old list is dropped. If the id is unknown, the container ends up empty.
  if (CZelProperty* property = FindForWriting(id)) kept.push_back(std::move(*property));
  properties_ = std::move(kept);
}

// Belongs after the last addition. Sorting moves the properties, so pointers to them from before
// no longer fit; equal ids keep the order in which they were added.
void CZelPropertyContainer::BuildIndex() {
  const auto byID = [](const CZelProperty& a, const CZelProperty& b) { return a.id < b.id; };
  if (!std::is_sorted(properties_.begin(), properties_.end(), byID)) {
    std::stable_sort(properties_.begin(), properties_.end(), byID);
  }
  indexed_ = true;
}
