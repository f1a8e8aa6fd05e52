// The host of the special plug-in (plugin_api/special_plugin.h). A photo whose file it knows has a
// CZelSpecialPluginObject, and each run a copy of that; decoding and the RAW stage ask it.
#pragma once

#include <array>
#include <optional>

#include "image/image.h"
#include "lens/lens_records.h"
#include "modules/module_handle.h"
#include "plugin_api/special_plugin.h"
#include "property/image_area_record.h"

void ZelLoadSpecialPlugin();
// Also drops the gain tables that come with such a plug-in.
void ZelUnloadPlugins();

// Every operation fails, with nothing changed, where the plug-in lacks its function or has ended since.
class CZelSpecialPluginObject final : public CZelObject {
 public:
  // Use CreateSpecialPluginObject.
  CZelSpecialPluginObject(std::u16string_view path, const ZelImageAreaRecord& mainImage);

  // With a handle of its own; null when the plug-in gives none.
  zel::ZelRef<CZelObject> Clone() const override;
  bool HasHandle() const { return handle_.get() != nullptr; }

  struct MainImageInfo {
    ZelImageAreaRecord area;
    uint32_t pattern;
  };
  // Nothing unless the plug-in supplies the mosaic.
  std::optional<MainImageInfo> GetMainImageInfo();
  // The samples as they come, with spare rows below them; null when there are none.
  zel::ZelRef<CZelImage> CreateMainImage();
  bool GetLensInfo(ZelLensEntry& entry) const;

  // Whether the plug-in wants to be offered the pixels of the RAW stage.
  bool ProbeModifyPlanarRGB() const;
  bool ModifyPixelRGB(uint32_t stage, uint32_t column, uint32_t row, uint32_t* bitDepth,
                      std::array<uint32_t, 3>& rgb) const;
  bool ModifyPlanarRGB(uint32_t stage, tagZelSize size, uint16_t* red, uint16_t* green, uint16_t* blue) const;

  bool CanModifyPlanar8bitMap() const;
  bool ModifyPlanar8bitMap(const ZelSPMap& map, const std::array<uint32_t, 3>& parameters, void* data) const;
  bool SetMapInfo(const ZelSPMap& map, void* data) const;

 private:
  void Describe(const ZelImageAreaRecord& mainImage);

  const std::u16string path_;
  ZelImageAreaRecord mainImage_{};
  ZelSPImage description_{};  // of mainImage_, made once: each call for a pixel passes it
  zel::ModuleHandle handle_;
};

namespace zel {

// Null without a plug-in, and for a file that it does not know. `mainImage` is what the file itself tells.
ZelRef<CZelSpecialPluginObject> CreateSpecialPluginObject(std::u16string_view path,
                                                          const ZelImageAreaRecord& mainImage);

}  // namespace zel
