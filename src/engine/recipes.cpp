// Sets of settings: those of photos, those that hosts hold, and what goes to and fro between them.
#include "property/recipe.h"

#include "colour/whole_settings.h"
#include "core/arrays.h"
#include "core/clone.h"
#include "engine/core.h"
#include "engine/handles.h"
#include "engine/recipe_differences.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/as_captured.h"
#include "imageserver/settings/recipes.h"
#include "property/setting_rules.h"
#include "run/model_object.h"

using namespace zel;

namespace {

// Fills a recipe of the host from a photo.
template <class Operation>
ZelError FillRecipe(ZelHandle imageServer, ZelHandle recipe, Operation operation) {
  // The photo is looked up first and the recipe only inside its callback, so the operation runs
  // only when both were found. It writes straight into the recipe of the host, not into a copy.
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return On<CZelRecipe>(recipe, [&](CZelRecipe& filled) { return operation(server, filled); });
  });
}

// Compares two sets with an operation that answers whether they are the same.
template <class Compare>
ZelError CompareSets(ZelHandle first, ZelHandle second, uint32_t* flag, Compare&& compare) {
  // The second set is looked up inside the callback of the first, so both are at hand when they
  // are compared. The flag is written only there: if either lookup fails, it keeps the value the
  // host had in it.
  return On<CZelPropertyContainer>(first, [&](CZelPropertyContainer& a) {
    return On<CZelPropertyContainer>(second, [&](CZelPropertyContainer& b) {
      *flag = compare(a, b);
      return kZelError_None;
    });
  });
}

// Photos of some older cameras are developed by another engine, which knows whole steps only and no retouching.
ZelRef<CZelRecipe> ForOtherEngine(const CZelRecipe& recipe) {
  // The changes below go into a clone, because the recipe belongs to the host, who may give it to
  // other photos with its fractions and retouching intact.
  auto prepared = CloneOf(recipe);
  // Thrown, not returned as null: SetRecipe takes a null recipe to mean that none was given, and
  // would clear or merge nothing instead of reporting the lack of memory.
  if (!prepared) throw CZelException(kZelError_OutOfMemory);
  for (const ZelPropertyID id : kSettingsWith<WholeSteps>) TruncatePropertyDouble(id, *prepared);
  TruncateAdjustmentRecords(*prepared);
  // ResetIfHeld is used for whole lists of ids, of which a recipe may hold only some or none.
  for (const ZelPropertyID id : kSettingsOfGroup<kZelPropertyGroup_Retouching>) prepared->ResetIfHeld(id);
  for (const ZelPropertyID id : {kZelPropertyTintShift, kZelPropertyTemperatureShift}) prepared->ResetIfHeld(id);
  return prepared;
}

// Both conditions must hold: the file kind can be read and is OR2, and the model belongs to engine
// kind 2. A target that cannot tell its file kind therefore gets the recipe unchanged. The model
// stays 0 if the target has none, and its engine is asked for only after the file kind has
// matched.
bool NeedsOtherEngine(CZelObject& target) {
  uint32_t model = 0, kind = 0;
  target.ReadIfPresent(prop::ModelKey, &model);
  return target.Get(prop::FileKind, &kind) == kZelError_None && kind == kZelFileKind_OR2 &&
         ZelGetModelEngineKind(model) == 2;
}

}  // namespace

ZelError CZelCore::CreateRecipe(ZelHandle* recipe) {
  HandOut(MakeZel<CZelRecipe>(), recipe);
  return kZelError_None;
}

// The attribute is stored in the recipe as it comes, without a check of its range. A handle behind
// which there is no recipe is refused.
ZelError CZelCore::SetPasteRecipeAttribute(ZelHandle handle, uint32_t attribute) {
  auto* recipe = As<CZelRecipe>(ObjectOf(handle));
  if (!recipe) return kZelError_NullPointer;
  recipe->pasteAttribute = attribute;
  return kZelError_None;
}

// Merges a recipe into a photo, the info of a request or another recipe. A null recipe handle is
// allowed and has a meaning of its own for each kind of target, while a handle to something else
// is refused at once.
ZelError CZelCore::SetRecipe(ZelHandle handle, ZelHandle targetHandle) {
  const Given<CZelRecipe> given(handle);
  if (given.wrong) return kZelError_NullPointer;
  CZelObject* target = ObjectOf(targetHandle);
  auto recipe = ZelRef<CZelRecipe>::Retain(given.object);
  // Only the local reference moves to the prepared clone. This comes before the kinds of target
  // are told apart, so that each branch below works with the same recipe.
  if (recipe && NeedsOtherEngine(*target)) recipe = ForOtherEngine(*recipe);
  // A photo also needs its retouching here, since a recipe can bring edits with it. It accepts a
  // null recipe too, so this branch comes before the test for one.
  if (auto* server = As<CZelImageServer>(target)) return zel::SetRecipe(*server, server->retouching, recipe.get());
  auto* info = As<CZelProcessImageInfo>(target);
  auto* other = As<CZelRecipe>(target);
  if (!info && !other) return kZelError_NotSupported;
  // Without a recipe, an info loses the one it has, while a target recipe is left to decide in
  // MergeFrom what null means. From here on, recipe is not null and can be dereferenced.
  if (!recipe) return info ? info->ReplaceRecipe(nullptr) : other->MergeFrom(nullptr);
  // A merge needs something to merge into, so an info without a recipe first gets a new one. It
  // thus holds an object of its own and not the one of the host.
  if (info && !info->recipe) info->recipe = MakeZel<CZelRecipe>();
  return MergeIntoRecipe(info ? *info->recipe : *other, *recipe);
}

// Puts the given recipe in the place of what the target has, where SetRecipe merges the two. Null
// is passed on to each kind of target, and a target of no known kind is refused.
ZelError CZelCore::ReplaceRecipe(ZelHandle handle, ZelHandle targetHandle) {
  const Given<CZelRecipe> given(handle);
  if (given.wrong) return kZelError_NullPointer;
  CZelObject* target = ObjectOf(targetHandle);
  // A recipe put in its own place is already there. The test comes before the branches, so that
  // ReplaceWith never has to read from the object it is overwriting.
  if (target == given.object) return kZelError_None;
  if (auto* server = As<CZelImageServer>(target)) return zel::ReplaceRecipe(*server, given.object);
  if (auto* other = As<CZelRecipe>(target)) return other->ReplaceWith(given.object);
  if (auto* info = As<CZelProcessImageInfo>(target)) return info->ReplaceRecipe(given.object);
  return kZelError_NotSupported;
}

// Unlike SetRecipe, pasting needs a recipe: a null handle is an error here, found before the photo
// is looked up.
ZelError CZelCore::PasteRecipe(ZelHandle handle, ZelHandle imageServer) {
  auto* recipe = As<CZelRecipe>(ObjectOf(handle));
  if (!recipe) return kZelError_NullPointer;
  return OnServer(imageServer,
                  [&](CZelImageServer& server) { return zel::PasteRecipe(server, server.retouching, *recipe); });
}

ZelError CZelCore::CanPasteRecipe(ZelHandle handle, ZelHandle imageServer, uint32_t mode, uint32_t* flag) {
  auto* recipe = As<CZelRecipe>(ObjectOf(handle));
  if (!recipe || !flag) return kZelError_NullPointer;
  return OnServer(imageServer,
                  [&](CZelImageServer& server) { return zel::CanPasteRecipe(server, *recipe, mode, flag); });
}

// This and the next five differ only in the operation they hand to FillRecipe. The prefix zel:: is
// needed: within a member, the bare name would find the member of CZelCore itself.
ZelError CZelCore::GetFullRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return FillRecipe(imageServer, recipe, zel::GetFullRecipe);
}
ZelError CZelCore::GetFullRecipeWithoutMemoryRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return FillRecipe(imageServer, recipe, zel::GetFullRecipeWithoutMemoryRecipe);
}
ZelError CZelCore::GetMemoryRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return FillRecipe(imageServer, recipe, zel::GetMemoryRecipe);
}
ZelError CZelCore::GetMemoryRecipeWithSetup(ZelHandle imageServer, ZelHandle recipe) {
  return FillRecipe(imageServer, recipe, zel::GetMemoryRecipeWithSetup);
}
ZelError CZelCore::GetDefaultRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return FillRecipe(imageServer, recipe, zel::GetDefaultRecipe);
}
ZelError CZelCore::GetFileRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return FillRecipe(imageServer, recipe, zel::GetFileRecipe);
}

// Gives the upper bound for GetRecipePropertyID. With a count of 3, the indexes 0, 1 and 2 are
// valid.
ZelError CZelCore::GetRecipePropertyCount(ZelHandle recipe, uint32_t* count) {
  return On<CZelRecipe>(recipe, [&](CZelRecipe& asked) {
    *count = static_cast<uint32_t>(asked.GetIDsWithValue().size());
    return kZelError_None;
  });
}

ZelError CZelCore::GetRecipePropertyID(ZelHandle recipe, uint32_t index, ZelPropertyID* id) {
  return On<CZelRecipe>(recipe, [&](CZelRecipe& asked) {
    // The list is built anew at each call, so an index holds only as long as the recipe is
    // unchanged. A host that removes settings while it walks through them may find the later ids
    // at other indexes.
    const std::vector<ZelPropertyID> ids = asked.GetIDsWithValue();
    // The index is unsigned, so this one comparison covers the whole range, and an empty recipe
    // refuses even index 0.
    if (index >= ids.size()) return kZelError_IndexOutOfRange;
    *id = ids[index];
    return kZelError_None;
  });
}

ZelError CZelCore::RevertRecipeToCaptured(ZelHandle imageServer) {
  return Tell(imageServer, zel::RevertRecipeToCaptured);
}
ZelError CZelCore::RevertRecipeItemToCaptured(ZelHandle imageServer, ZelPropertyID id) {
  // Written out instead of using Tell, because the operation needs the retouching of the same
  // photo as an argument, which is known only once the photo is found.
  return OnServer(imageServer, [&](CZelImageServer& server) {
    return zel::RevertRecipeItemToCaptured(server, server.retouching, id);
  });
}
ZelError CZelCore::RevertRecipeItemOfSizeToCaptured(ZelHandle imageServer) {
  return Tell(imageServer, zel::RevertRecipeItemOfSizeToCaptured);
}
ZelError CZelCore::RevertRecipeToLastSaved(ZelHandle imageServer) {
  return Tell(imageServer, zel::RevertRecipeToLastSaved);
}
ZelError CZelCore::IsRecipeModified(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, zel::IsRecipeModified, flag);
}
ZelError CZelCore::IsRecipeModifiedEx(ZelHandle imageServer, uint32_t mode, uint32_t* flag) {
  return Tell(imageServer, zel::IsRecipeModifiedEx, mode, flag);
}
ZelError CZelCore::CanUseEmbeddedJpegForPreview(ZelHandle imageServer, uint32_t* flag) {
  return Tell(imageServer, zel::CanUseEmbeddedJpegForPreview, flag);
}
ZelError CZelCore::CommitRecipe(ZelHandle imageServer) { return Tell(imageServer, zel::CommitRecipe); }

ZelError CZelCore::CopyCacheData(ZelHandle source, ZelHandle target) {
  return OnServer(source, [&](CZelImageServer& from) {
    return OnServer(target, [&](CZelImageServer& to) { return CopyCacheDataTo(from, to); });
  });
}

// Collects the differing ids in the array of the host. They are appended to what it already holds:
// with two ids in it and three differences, it ends with five. Differences are not an error, and
// the unnamed mode has no influence.
ZelError CZelCore::CompareRecipes(ZelHandle recipe, ZelHandle other, uint32_t, ZelHandle ids) {
  // CompareSets needs a place for its answer, which is not passed on: the host sees the outcome in
  // the array.
  uint32_t same = 0;
  return On<CZelNumberArray>(ids, [&](CZelNumberArray& array) {
    return CompareSets(recipe, other, &same, [&](CZelPropertyContainer& a, CZelPropertyContainer& b) {
      const std::vector<ZelPropertyID> differences = FindDifferences(a, b);
      for (const ZelPropertyID id : differences) array.Append(id);
      return differences.empty();
    });
  });
}

ZelError CZelCore::RemoveCopyProhibitionPropertyArray(ZelHandle) { return kZelError_None; }

// A recipe has its own way of giving up a setting, so it goes through TakeOutOfRecipe, while other
// sets just reset the property. HeldAs is applied to the id in both cases.
ZelError CZelCore::RemoveProperty(ZelHandle recipe, ZelPropertyID id) {
  return On<CZelPropertyContainer>(recipe, [&](CZelPropertyContainer& set) {
    auto* settings = As<CZelRecipe>(&set);
    return settings ? TakeOutOfRecipe(*settings, HeldAs(id)) : set.ResetProperty(HeldAs(id));
  });
}

ZelError CZelCore::IsSameRecipe(ZelHandle recipe, ZelHandle other, ZelPropertyID id, uint32_t* flag) {
  return CompareSets(recipe, other, flag, [&](CZelPropertyContainer& a, CZelPropertyContainer& b) {
    return ZelComparePropertyInContainers(a, b, id);
  });
}

ZelError CZelCore::IsSameRecipeWithComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag) {
  // Here the list says what to compare, so it must be given. IsSameRecipeWithNonComparisonArray,
  // whose list says what to leave out, can do without.
  if (!ids) return kZelError_NullPointer;
  return On<CZelNumberArray>(ids, [&](CZelNumberArray& compared) {
    return CompareSets(recipe, other, flag, [&](CZelPropertyContainer& a, CZelPropertyContainer& b) {
      return ZelIsSameRecipeWithComparisonArrayImpl(a, b, compared.items());
    });
  });
}

ZelError CZelCore::IsSameRecipeWithNonComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids,
                                                      uint32_t* flag) {
  // A null handle means that nothing is left out. Only a handle to something other than a number
  // array is refused.
  const Given<CZelNumberArray> leftOut(ids);
  if (leftOut.wrong) return kZelError_NotSupported;
  // The span only views the numbers inside the array and copies none, so it must not outlive this
  // call.
  const std::span<const uint32_t> items = leftOut.object ? leftOut.object->items() : std::span<const uint32_t>();
  return CompareSets(recipe, other, flag, [&](CZelPropertyContainer& a, CZelPropertyContainer& b) {
    return ZelIsSameRecipeWithNonComparisonArrayImpl(a, b, items);
  });
}
