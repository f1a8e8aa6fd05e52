/*
 * Selects the settings that a decode may see and turns them, together with the file's own values,
 * into one string of bytes. Two decodes with equal keys have the same values to go by.
 */
#include "imageserver/develop/source_key.h"

#include "base/bytes.h"

namespace zel {

ZelRef<CZelRecipe> SettingsForDecoding(const ZelLayers& layers) {
  auto settings = MakeZel<CZelRecipe>();
  CZelCombinedRecipe view(layers);
  constexpr ZelPropertyID kReadByDecoders[] = {kZelPropertyDecodeOption};  // they see no other
  for (const ZelPropertyID id : kReadByDecoders)
    if (view.HasValue(id)) Check(view.CopyPropertyTo(*settings, id));
  return settings;
}

std::vector<uint8_t> SourceKeyOf(const CZelPropertyContainer& settingsForDecoding, const CZelPropertyContainer& parse) {
  ByteWriter key;
  // The order is part of the key: settings first, then the file's values.
  for (const CZelPropertyContainer* layer : {&settingsForDecoding, &parse})
    for (const CZelProperty& property : layer->properties()) {
      const CZelAnyValue& value = property.value;
      const bool isObject = value.IsObject();                   // no decoder reads one
      const bool isRating = property.id == kZelPropertyRating;  // the only value that saving a photo changes
      if (!value.data() || isObject || isRating) continue;
      // Id and size precede the bytes, so that neighbouring values cannot run into each other.
      key.Put(property.id).Put(value.size()).PutBytes({static_cast<const uint8_t*>(value.data()), value.size()});
    }
  return key.Take();
}

}  // namespace zel
