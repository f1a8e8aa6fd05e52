#include "imageserver/open/frame_selection.h"

namespace zel {

ZelRef<CZelRecipe> SelectionOfOtherFrame(const PhotoLayers& photo) {
  const bool hasFrames = photo.parse && photo.parse->HasValue(prop::ParsedFrameIndex);
  if (!hasFrames) return nullptr;
  CZelCombinedRecipe view(photo.layers());
  return SelectionOfOtherFrame(view, *photo.parse);
}

ZelRef<CZelRecipe> SelectionOfOtherFrame(ICZelPropertyContainer& settings, CZelParseData& parse) {
  // Pasted settings can hold both selections, so the kind of the file decides which counts.
  const ZelPropertyID id = parse.GetOr(prop::FileKind, 0) == kZelFileKind_RAWMovie ? kZelPropertyMovieFrameSelection
                                                                                   : kZelPropertyFrameSelection;
  FrameSelection selection{};
  uint32_t frames = 0;
  if (!settings.ReadRecord(id, &selection) || selection.selected == parse.GetOr(prop::ParsedFrameIndex, 0))
    return nullptr;
  if (ReadFrameCount(parse, &frames) && selection.selected >= frames)
    return nullptr;  // the settings came from a longer file
  auto recipe = MakeZel<CZelRecipe>();
  IfHeld(settings.CopyPropertyTo(*recipe, id));
  return recipe;
}

void LeavePlayedFrame(PhotoState& photo) {
  constexpr uint32_t kNone = UINT32_MAX;  // no frame, so the next refresh reads the selected one
  if (photo.status.showsPlayedFrame) photo.parse->SetIfHeld(prop::ParsedFrameIndex, kNone);
}

}  // namespace zel
