#include "imageserver/open/frame_selection.h"

#include "base/bytes.h"
#include "imageserver/as_shot/captured_raw_settings.h"

namespace zel {

ZelRef<CZelRecipe> OtherFrame(const PhotoLayers& photo) {
  if (!photo.parse || !photo.parse->HasValue(prop::ParsedFrameIndex)) return nullptr;
  CZelCombinedRecipe view(photo.layers());
  // Settings of a file of the other kind bring its selection along, which does not count here.
  return OtherFrame(view, *photo.parse, photo.parse->GetOr(prop::FileKind, 0) == kZelFileKind_RAWMovie);
}

ZelRef<CZelRecipe> OtherFrame(ICZelPropertyContainer& settings, CZelParseData& parse, bool movie) {
  constexpr uint32_t kSelected = 12;  // where both records name the frame
  const ZelPropertyID id = movie ? kZelPropertyMovieFrameSelection : kZelPropertyFrameSelection;
  uint32_t type = 0, size = 0;
  if (settings.GetPropertySize(id, 0, &type, &size) != kZelError_None || size < kSelected + sizeof(uint32_t))
    return nullptr;
  const auto* words = static_cast<const uint8_t*>(settings.GetValuePointer(id));
  if (!words) return nullptr;
  const auto selected = LoadAs<uint32_t>(words + kSelected);
  uint32_t frames = 0;
  if (selected == parse.GetOr(prop::ParsedFrameIndex, 0)) return nullptr;
  if (ReadFrameCount(parse, &frames) && selected >= frames) return nullptr;  // the settings came from a longer file

  auto recipe = MakeZel<CZelRecipe>();
  const uint32_t fullSize = movie ? 1024 : 16;
  std::vector<uint8_t> bytes(fullSize);
  if (settings.GetPropertyData(id, 0, fullSize, bytes.data()) == kZelError_None)
    IfHeld(recipe->SetPropertyData(id, 0, fullSize, bytes.data()));
  return recipe;
}

void LeavePlayedFrame(PhotoState& photo) {
  constexpr uint32_t kNone = UINT32_MAX;
  if (photo.status.showsPlayedFrame) photo.parse->SetIfHeld(prop::ParsedFrameIndex, kNone);
}

}  // namespace zel
