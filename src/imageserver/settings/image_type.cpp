// Telling a photo which kind of file it is.
#include <utility>

#include "imageserver/settings/recipes.h"

using namespace zel;

ZelError zel::SetImageType(PhotoState& photo, uint32_t kind) {
  const LockScope scope(*photo.lock);
  const bool changed = kind != photo.facts.fileKind;
  for (auto* layer : {&photo.atCapture, &photo.file, &photo.memory}) {
    if (!*layer) continue;
    if (changed) {
      auto recipe =
          MakeZel<CZelRecipe>(ZelIsRawFileKind(kind) || kind == kZelFileKind_Unknown ? CZelRecipe::IDs::All
                                                                                     : CZelRecipe::IDs::WithoutRawOnly);
      Check(recipe->MergeFrom(layer->get()));
      *layer = std::move(recipe);
    }
    (*layer)->SetFileKind(kind);
  }
  if (changed && photo.status.parsed && kind == photo.parse->GetOr(prop::FileKind, kind)) {
    // The kind is that of the file again: what recipes of the other kind had no room for is read from the file.
    photo.atCapture = nullptr;
    photo.modes.hdr = -1;
    photo.status.parsed = false;
  }
  photo.facts.fileKind = kind;
  return kZelError_None;
}
