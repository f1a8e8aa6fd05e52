/*
 * Fills, copies, merges and compares the development settings of pictures. A recipe starts with a
 * fixed list of ids and no values; whole recipes come in through MergeFrom and ReplaceWith, and
 * groups of settings go out through CopyListedPropertiesTo. The file kind travels beside the
 * properties and decides whether two recipes may be merged. A property that was never set has no
 * state as far as a recipe answers, and the comparisons build on that: they ask for the state
 * first and look at the values afterwards.
 */
#include "property/recipe.h"

#include <algorithm>
#include <cstring>

#include "camera/raw_levels.h"
#include "core/arrays.h"
#include "property/geometry_record.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// A kind of 0 fits every other one. Two known kinds clash only when exactly one of them is RAW.
bool RawClassesDiffer(const CZelRecipe& a, const CZelRecipe& b) {
  return a.fileKind() && b.fileKind() && ZelIsRawFileKind(a.fileKind()) != ZelIsRawFileKind(b.fileKind());
}

constexpr bool IsForAllFiles(const SettingRule& rule) { return !rule.Is(InRawRecipes); }

}  // namespace

CZelRecipe::CZelRecipe(IDs ids) : CZelPropertyContainer(kZelObjectType_Recipe) {
  if (ids == IDs::All) {
    AddProperties(kRecipeIDs);
  } else {
    AddProperties(kSettingsWhere<&IsForAllFiles>);
  }
  // Has to follow the adding, because AddProperty ends the sorted order that searches by halves
  // need.
  BuildIndex();
  SetModified(true);
}

// Yields a plain CZelRecipe, also for a CZelAtCaptureRecipe, so the copy's value marks read as
// they are stored. The slider curve, the paste attribute and the conversion flag start afresh.
ZelRef<CZelObject> CZelRecipe::Clone() const {
  auto copy = MakeZel<CZelRecipe>();
  CopyAllTo(*copy);
  copy->fileKind_ = fileKind_;
  copy->modelID_ = modelID_;
  return copy;
}

ZelError CZelRecipe::GetGroupRecipe(CZelNumberArray& groups, CZelObject& recipe) {
  auto* destination = As<CZelRecipe>(&recipe);
  if (!destination) return kZelError_NotSupported;
  const ZelError error = CopyListedPropertiesTo(*this, groups.items(), *destination);
  // Levels count from those as shot, so they travel with them.
  if (destination->HasValue(kZelPropertyLevelRecord)) CopyIfHeld(*destination, kZelPropertyModelLevelRecord);
  return error;
}

// A fresh property already has state 1, so the state word alone cannot tell "switched on" from
// "never set"; the marks can.
ZelError CZelRecipe::GetPropertyState(ZelPropertyID id, uint32_t* state) {
  const CZelProperty* property = FindProperty(id);
  if (!property || property->WasNeverSet()) return kZelError_NotSupported;
  return CZelPropertyContainer::GetPropertyState(id, state);
}

ZelError CZelRecipe::SetImageType(uint32_t fileKind) {
  fileKind_ = fileKind;
  return kZelError_None;
}

ZelError CZelRecipe::IsPropertyDefaultValue(ZelPropertyID id, uint32_t* isDefault) {
  if (!isDefault) return kZelError_NullPointer;
  // Lens corrections are off as shot: what counts is whether they are switched on, not their strength.
  if (const SettingRule rule = RuleOf(id); rule.Is(LensDetail) || rule.Is(LensCorrection)) {
    uint32_t on = 0;
    // An amount of 8 bytes has its switch in the state word; a correction of another size is
    // itself the switch, with 1 for on. An amount that was never set leaves `on` at 0 and so
    // counts as default.
    const bool isAmount = FindPropertyType(id)->bytes == sizeof(double);  // with a switch beside it
    IfPossible(isAmount ? GetPropertyState(id, &on) : GetPropertyData(id, 0, sizeof on, &on));
    *isDefault = rule.Is(LensDetail) || on != 1;
    return kZelError_None;
  }
  switch (id) {
    case kZelPropertyTrimRect: {  // computed from the rotation and the committed rectangle
      *isDefault = 1;
      double rotation = 0;
      if (Get(prop::FineRotation, &rotation) != kZelError_None) {
        return kZelError_DataMissing;
      }
      ZelGeometryParam committed;
      ZelInitGeometryParam(&committed);
      ReadIfPresent(prop::GeometryRecord, &committed);
      // An angle can also be stored as not set, which is no turn. A rotation of 1.5 gives 0 even
      // without a committed rectangle; a rotation of 0 with an unset fineAngle and valid 0 leaves
      // the answer at 1.
      const auto turned = [](double angle) { return ZelIsAngleSet(angle) && angle != 0.0; };
      if (committed.valid == 1 || turned(committed.fineAngle) || turned(rotation)) *isDefault = 0;
      return kZelError_None;
    }
    default:
      if (!HasValue(id)) return kZelError_DataMissing;
      return CZelPropertyContainer::IsPropertyDefaultValue(id, isDefault);
  }
}

// Beside the settings only the file kind is taken over, and only where ours is 0; the model id
// stays.
ZelError CZelRecipe::MergeFrom(const CZelRecipe* other) {
  if (!other) {
    ResetAll();
    return kZelError_None;
  }
  if (RawClassesDiffer(*this, *other)) return kZelError_NotCompatible;
  if (!fileKind_) fileKind_ = other->fileKind_;
  // Merging a recipe into itself only marks it as modified; the loop would otherwise write to the
  // list it walks.
  if (other != this) {
    for (const CZelProperty& from : other->properties()) {
      const ZelStateWords words{from.state, from.valueMark, from.stateMark};
      if (from.value.data()) {
        IfHeld(AdoptPropertyValue(from.id, words, from.value));
      } else if (from.value || from.stateMark != CZelProperty::kNeverSet) {
        IfHeld(SetPropertyValue(from.id, words, 0, nullptr));  // set back, or only its state was set: our value stays
      }
    }
  }
  SetModified(true);
  return kZelError_None;
}

// The own address comes first, because ResetAll would empty the source too. The kinds are compared
// here as well, since a refusal by MergeFrom would come after the reset. A file kind other than 0
// survives the replacement.
ZelError CZelRecipe::ReplaceWith(const CZelRecipe* other) {
  if (other == this) return kZelError_None;
  if (other && RawClassesDiffer(*this, *other)) return kZelError_NotCompatible;
  ResetAll();
  return other ? MergeFrom(other) : kZelError_None;
}

void CZelRecipe::ResetRawOnlyProperties() {
  for (ZelPropertyID id : kSettingsWith<InRawRecipes>) ResetIfHeld(id);
}

// Changes the answer, not the stored mark: code that walks properties(), as MergeFrom does, still
// sees what is stored.
ZelError CZelAtCaptureRecipe::GetValueMark(ZelPropertyID id, uint32_t* word) {
  const ZelError error = CZelRecipe::GetValueMark(id, word);
  if (error == kZelError_None && word) *word = CZelProperty::kCaptured;
  return error;
}

ZelError zel::ZelGetGroupPropertyIds(uint32_t group, std::vector<ZelPropertyID>& ids) {
  if (group == 0) return kZelError_NotSupported;
  // The list may arrive filled, so success is measured by its growth, and a failed call leaves it
  // as it was.
  const size_t before = ids.size();
  for (const SettingRule& rule : kSettingRules)
    if (rule.group == group) ids.push_back(rule.id);
  if (ids.size() == before) return kZelError_NotSupported;
  ids.push_back(kZelPropertyHDRMode);
  return kZelError_None;
}

ZelError zel::CopyListedPropertiesTo(ICZelPropertyContainer& source, std::span<const uint32_t> groups,
                                     CZelPropertyContainer& destination) {
  return Guarded([&] {
    std::vector<ZelPropertyID> ids;
    for (uint32_t group : groups) {
      // The lookup appends, so the ids of the previous group have to go first.
      ids.clear();
      if (ZelGetGroupPropertyIds(group, ids) != kZelError_None) continue;
      for (ZelPropertyID id : ids) source.CopyIfHeld(destination, id);
    }
    if (auto* recipe = As<CZelRecipe>(&source)) {
      // A HEIF picture is always developed in HDR mode, whether or not anybody set it.
      if (recipe->fileKind() == kZelFileKind_HEIF) recipe->SetIfHeld(prop::HDRMode, 1);
      // Kind and model go along only when the source is itself a CZelRecipe.
      IfHeld(destination.SetImageType(recipe->fileKind()));
      if (auto* target = As<CZelRecipe>(&destination)) target->SetModelID(recipe->modelID());
    }
    return kZelError_None;
  });
}

// The marks are not compared, so a value as shot equals an edit to the same number.
bool zel::ZelComparePropertyInContainers(CZelPropertyContainer& a, CZelPropertyContainer& b, ZelPropertyID id) {
  id = HeldAs(id);
  uint32_t stateA = 0, stateB = 0;
  const bool hasStateA = a.GetPropertyState(id, &stateA) == kZelError_None;
  const bool hasStateB = b.GetPropertyState(id, &stateB) == kZelError_None;
  if (hasStateA != hasStateB || (hasStateA && stateA != stateB)) return false;

  const CZelProperty* inA = a.FindProperty(id);
  const CZelProperty* inB = b.FindProperty(id);
  const bool hasValueA = inA && inA->value, hasValueB = inB && inB->value;
  if (hasValueA != hasValueB) return false;
  if (!hasValueA) return true;
  const CZelAnyValue &valueA = inA->value, &valueB = inB->value;
  if (valueA.type() != valueB.type() || valueA.size() != valueB.size()) return false;
  if (!valueA.data() || !valueB.data()) return !valueA.data() && !valueB.data();
  if (valueA.data() == valueB.data()) return true;  // shared
  // Plain values are compared byte by byte, so 0.0 and -0.0 count as different.
  if (!valueA.IsObject()) return std::memcmp(valueA.data(), valueB.data(), valueA.size()) == 0;
  // An IsEqual that fails counts as equal.
  uint32_t equal = 1;
  return valueA.object()->IsEqual(*valueB.object(), &equal) != kZelError_None || equal != 0;
}

bool zel::ZelIsSameRecipeWithComparisonArrayImpl(CZelPropertyContainer& a, CZelPropertyContainer& b,
                                                 std::span<const ZelPropertyID> compared) {
  // An id of 0 is passed over, and with an empty list the answer is true.
  return std::all_of(compared.begin(), compared.end(),
                     [&](ZelPropertyID id) { return id == 0 || ZelComparePropertyInContainers(a, b, id); });
}

bool zel::ZelIsSameRecipeWithNonComparisonArrayImpl(CZelPropertyContainer& a, CZelPropertyContainer& b,
                                                    std::span<const ZelPropertyID> leftOut) {
  // Walks the properties of `a` only: one that just `b` holds goes unnoticed, and swapping the two
  // can change the answer. The list is mapped by HeldAs, so naming the trim rectangle leaves out
  // the geometry record.
  return std::all_of(a.properties().begin(), a.properties().end(), [&](const CZelProperty& property) {
    // Reading marks the entry that closes a stored recipe as set; it is no setting.
    return property.id == kZelPropertyRecipeEndEntry ||
           std::ranges::find(leftOut, property.id, HeldAs) != leftOut.end() ||
           ZelComparePropertyInContainers(a, b, property.id);
  });
}
