#include "imageserver/open/frame_selection.h"

#include "imageserver/as_shot/captured_raw_settings.h"

namespace zel {

ZelRef<CZelRecipe> SelectionOfOtherFrame(const PhotoLayers& photo) {
  if (!photo.parse || !photo.parse->HasValue(prop::ParsedFrameIndex)) return nullptr;
  CZelCombinedRecipe view(photo.layers());
  return SelectionOfOtherFrame(view, *photo.parse);
}

ZelRef<CZelRecipe> SelectionOfOtherFrame(ICZelPropertyContainer& settings, CZelParseData& parse) {
  // RAW movies and other files have a selection each. Pasted settings can hold that of the other kind.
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
  constexpr uint32_t kNone = UINT32_MAX;  // so that the selected frame is another one
  if (photo.status.showsPlayedFrame) photo.parse->SetIfHeld(prop::ParsedFrameIndex, kNone);
}

}  // namespace zel
