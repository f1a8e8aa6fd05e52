// Sets of settings: reading, comparing, pasting, storing.
#include "api/guard.h"

using namespace zel;

// Passes calls about recipes from the exported functions to the CZelCore methods that bear the
// same name without the prefix. Each function makes a single Forward call: Row is given the
// function's own name as text, then come the member pointer and the arguments in the order in
// which they arrived. No state is kept here and no argument is looked at, so a null pointer or an
// odd number travels on as it is. Recipes, image servers and streams share the type ZelHandle, so
// arguments in the wrong order still compile.
ZelError ZelCreateRecipe(ZelHandle* recipe) { return Forward(Row("ZelCreateRecipe"), &CZelCore::CreateRecipe, recipe); }

ZelError ZelSetPasteRecipeAttribute(ZelHandle recipe, uint32_t attribute) {
  return Forward(Row("ZelSetPasteRecipeAttribute"), &CZelCore::SetPasteRecipeAttribute, recipe, attribute);
}

ZelError ZelSetRecipe(ZelHandle recipe, ZelHandle target) {
  return Forward(Row("ZelSetRecipe"), &CZelCore::SetRecipe, recipe, target);
}

// The object comes first and the stream second, while ZelDeserialize takes the stream first. Both
// are ZelHandle, so the compiler does not notice a swap when one function is modelled on the
// other.
ZelError ZelSerialize(ZelHandle object, ZelHandle stream) {
  return Forward(Row("ZelSerialize"), &CZelCore::Serialize, object, stream);
}

ZelError ZelDeserialize(ZelHandle stream, ZelHandle object) {
  return Forward(Row("ZelDeserialize"), &CZelCore::Deserialize, stream, object);
}

// Takes the recipe before the image server; the functions below that fetch a recipe from an image
// server take the server first.
ZelError ZelPasteRecipe(ZelHandle recipe, ZelHandle imageServer) {
  return Forward(Row("ZelPasteRecipe"), &CZelCore::PasteRecipe, recipe, imageServer);
}

ZelError ZelReplaceRecipe(ZelHandle recipe, ZelHandle target) {
  return Forward(Row("ZelReplaceRecipe"), &CZelCore::ReplaceRecipe, recipe, target);
}

ZelError ZelCanPasteRecipe(ZelHandle recipe, ZelHandle imageServer, uint32_t mode, uint32_t* flag) {
  return Forward(Row("ZelCanPasteRecipe"), &CZelCore::CanPasteRecipe, recipe, imageServer, mode, flag);
}

ZelError ZelGetFullRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return Forward(Row("ZelGetFullRecipe"), &CZelCore::GetFullRecipe, imageServer, recipe);
}

ZelError ZelGetMemoryRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return Forward(Row("ZelGetMemoryRecipe"), &CZelCore::GetMemoryRecipe, imageServer, recipe);
}

ZelError ZelGetFileRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return Forward(Row("ZelGetFileRecipe"), &CZelCore::GetFileRecipe, imageServer, recipe);
}

ZelError ZelGetRecipePropertyCount(ZelHandle recipe, uint32_t* count) {
  return Forward(Row("ZelGetRecipePropertyCount"), &CZelCore::GetRecipePropertyCount, recipe, count);
}

// The index goes on as given and is not compared here with what ZelGetRecipePropertyCount answers.
ZelError ZelGetRecipePropertyID(ZelHandle recipe, uint32_t index, ZelPropertyID* id) {
  return Forward(Row("ZelGetRecipePropertyID"), &CZelCore::GetRecipePropertyID, recipe, index, id);
}

ZelError ZelGetMemoryRecipeWithSetup(ZelHandle imageServer, ZelHandle recipe) {
  return Forward(Row("ZelGetMemoryRecipeWithSetup"), &CZelCore::GetMemoryRecipeWithSetup, imageServer, recipe);
}

ZelError ZelGetFullRecipeWithoutMemoryRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return Forward(Row("ZelGetFullRecipeWithoutMemoryRecipe"), &CZelCore::GetFullRecipeWithoutMemoryRecipe, imageServer,
                 recipe);
}

ZelError ZelGetDefaultRecipe(ZelHandle imageServer, ZelHandle recipe) {
  return Forward(Row("ZelGetDefaultRecipe"), &CZelCore::GetDefaultRecipe, imageServer, recipe);
}

ZelError ZelRevertRecipeToCaptured(ZelHandle imageServer) {
  return Forward(Row("ZelRevertRecipeToCaptured"), &CZelCore::RevertRecipeToCaptured, imageServer);
}

// Names one property by its id, whereas ZelRevertRecipeItemOfSizeToCaptured has no id and hands on
// the image server alone.
ZelError ZelRevertRecipeItemToCaptured(ZelHandle imageServer, ZelPropertyID id) {
  return Forward(Row("ZelRevertRecipeItemToCaptured"), &CZelCore::RevertRecipeItemToCaptured, imageServer, id);
}

ZelError ZelRevertRecipeToLastSaved(ZelHandle imageServer) {
  return Forward(Row("ZelRevertRecipeToLastSaved"), &CZelCore::RevertRecipeToLastSaved, imageServer);
}

// Does not go through ZelIsRecipeModifiedEx with some default mode: the two reach separate core
// methods, so a change to one does not carry over to the other.
ZelError ZelIsRecipeModified(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelIsRecipeModified"), &CZelCore::IsRecipeModified, imageServer, flag);
}

ZelError ZelCommitRecipe(ZelHandle imageServer) {
  return Forward(Row("ZelCommitRecipe"), &CZelCore::CommitRecipe, imageServer);
}

ZelError ZelCopyCacheData(ZelHandle source, ZelHandle target) {
  return Forward(Row("ZelCopyCacheData"), &CZelCore::CopyCacheData, source, target);
}

ZelError ZelRevertRecipeItemOfSizeToCaptured(ZelHandle imageServer) {
  return Forward(Row("ZelRevertRecipeItemOfSizeToCaptured"), &CZelCore::RevertRecipeItemOfSizeToCaptured, imageServer);
}

ZelError ZelCanUseEmbeddedJpegForPreview(ZelHandle imageServer, uint32_t* flag) {
  return Forward(Row("ZelCanUseEmbeddedJpegForPreview"), &CZelCore::CanUseEmbeddedJpegForPreview, imageServer, flag);
}

ZelError ZelIsRecipeModifiedEx(ZelHandle imageServer, uint32_t mode, uint32_t* flag) {
  return Forward(Row("ZelIsRecipeModifiedEx"), &CZelCore::IsRecipeModifiedEx, imageServer, mode, flag);
}

// The list of ids is a handle passed by value, so this call cannot give the caller a new handle;
// the object has to exist beforehand. The reserved number is passed on unchanged, not replaced by
// zero.
ZelError ZelCompareRecipes(ZelHandle recipe, ZelHandle other, uint32_t reserved, ZelHandle ids) {
  return Forward(Row("ZelCompareRecipes"), &CZelCore::CompareRecipes, recipe, other, reserved, ids);
}

ZelError ZelRemoveCopyProhibitionPropertyArray(ZelHandle object) {
  return Forward(Row("ZelRemoveCopyProhibitionPropertyArray"), &CZelCore::RemoveCopyProhibitionPropertyArray, object);
}

ZelError ZelRemoveProperty(ZelHandle recipe, ZelPropertyID id) {
  return Forward(Row("ZelRemoveProperty"), &CZelCore::RemoveProperty, recipe, id);
}

ZelError ZelIsSameRecipe(ZelHandle recipe, ZelHandle other, ZelPropertyID id, uint32_t* flag) {
  return Forward(Row("ZelIsSameRecipe"), &CZelCore::IsSameRecipe, recipe, other, id, flag);
}

// Has the same parameter types as ZelIsSameRecipeWithNonComparisonArray. Only the text for Row and
// the member pointer tell the two bodies apart, so a wrong member pointer would compile; change
// both together.
ZelError ZelIsSameRecipeWithComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag) {
  return Forward(Row("ZelIsSameRecipeWithComparisonArray"), &CZelCore::IsSameRecipeWithComparisonArray, recipe, other,
                 ids, flag);
}

ZelError ZelIsSameRecipeWithNonComparisonArray(ZelHandle recipe, ZelHandle other, ZelHandle ids, uint32_t* flag) {
  return Forward(Row("ZelIsSameRecipeWithNonComparisonArray"), &CZelCore::IsSameRecipeWithNonComparisonArray, recipe,
                 other, ids, flag);
}
