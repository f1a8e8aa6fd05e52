/*
 * Asks the plug-in attached to the run for the main picture, in two separate steps: its area from
 * the plug-in's image info, without making any samples, and then the samples themselves, held
 * against the size the file states.
 */
#include "proc/raw/decode/supplied_mosaic.h"

#include "modules/special_plugin.h"

namespace zel {
namespace {

// A plug-in knows the main picture only.
bool DecodesSecondPicture(CZelPropertyServer& run) {
  ZelImageAreaRecord second{};
  return run.Get(prop::DualPhotodiodeImageArea, &second) == kZelError_None && second.present != 0 &&
         second.offset == run.GetOr(prop::FullImageArea, {}).offset;
}

}  // namespace

std::optional<ZelImageAreaRecord> SuppliedMosaicArea(CZelPropertyServer& run) {
  auto* plugin = As<CZelSpecialPluginObject>(run.attachedObject());
  if (!plugin || DecodesSecondPicture(run)) return std::nullopt;
  const auto info = plugin->GetMainImageInfo();
  return info ? std::optional(info->area) : std::nullopt;
}

ZelRef<CZelImage> SuppliedMosaic(CZelPropertyServer& run) {
  auto* plugin = As<CZelSpecialPluginObject>(run.attachedObject());
  // Which picture is being decoded is not asked here, so SuppliedMosaicArea has to have given an
  // area first.
  auto mosaic = plugin ? plugin->CreateMainImage() : nullptr;
  const ZelImageAreaRecord file = run.GetOr(prop::FullImageArea, {});
  if (!mosaic || mosaic->width < file.width || mosaic->height < file.height)
    throw CZelException(kZelError_NotInitialized);
  return mosaic;
}

}  // namespace zel
