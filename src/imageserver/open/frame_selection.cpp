#include "imageserver/open/frame_selection.h"

#include "imageserver/as_shot/captured_raw_settings.h"

namespace zel {

ZelRef<CZelRecipe> OtherFrame(const PhotoLayers& photo) {
  if (!photo.parse || !photo.parse->HasValue(prop::ParsedFrameIndex)) return nullptr;
  CZelCombinedRecipe view(photo.layers());
  return OtherFrame(view, *photo.parse);
}

ZelRef<CZelRecipe> OtherFrame(ICZelPropertyContainer& settings, CZelParseData& parse) {
  // Settings of a file of the other kind bring its selection along, which does not count here.
  const ZelPropertyID id = parse.GetOr(prop::FileKind, 0) == kZelFileKind_RAWMovie ? kZelPropertyMovieFrameSelection
                                                                                   : kZelPropertyFrameSelection;
  std::array<uint32_t, 4> selection{};  // frame count, first and last frame, the selected one
  uint32_t frames = 0;
  if (!settings.ReadRecord(id, &selection) || selection[3] == parse.GetOr(prop::ParsedFrameIndex, 0)) return nullptr;
  if (ReadFrameCount(parse, &frames) && selection[3] >= frames) return nullptr;  // the settings came from a longer file
  auto recipe = MakeZel<CZelRecipe>();
  IfHeld(settings.CopyPropertyTo(*recipe, id));
  return recipe;
}

void LeavePlayedFrame(PhotoState& photo) {
  constexpr uint32_t kNone = UINT32_MAX;
  if (photo.status.showsPlayedFrame) photo.parse->SetIfHeld(prop::ParsedFrameIndex, kNone);
}

}  // namespace zel
