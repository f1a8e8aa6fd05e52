// What is declared for others already and still to be written.
#include "platform/heif/heif_library.h"
#include "platform/heif/heif_reader.h"
#include "platform/heif/heif_writer.h"

namespace zel {

// codec_module.cpp and heif_items.cpp define some of the same names, so a program links either
// this file or those.
struct HeifItems {};

// No reader comes from here: callers have to take null as a picture that cannot be opened.
std::unique_ptr<HeifReader> HeifReader::Open(std::u16string_view) { return nullptr; }
HeifReader::~HeifReader() = default;
uint32_t HeifReader::width() const { return 0; }
uint32_t HeifReader::height() const { return 0; }
uint32_t HeifReader::ThumbnailCount() const { return 0; }
bool HeifReader::ThumbnailSize(uint32_t, uint32_t&, uint32_t&) const { return false; }
// Asking for pixels throws, while the questions about metadata below answer with nothing.
HeifPicture HeifReader::PrimaryPicture() { throw CZelException(kZelError_ModuleMissing); }
HeifPicture HeifReader::Thumbnail(uint32_t) { throw CZelException(kZelError_ModuleMissing); }
std::vector<uint8_t> HeifReader::ExifBlock() { return {}; }
std::vector<uint8_t> HeifReader::CameraExifBlock() { return {}; }
std::vector<uint8_t> HeifReader::XmpPacket() { return {}; }
std::vector<uint8_t> HeifReader::AttributeBlock() { return {}; }
std::vector<uint8_t> HeifReader::RecipeBlock() { return {}; }
bool HeifReader::HasCameraMakerNote() { return false; }
bool HeifReader::ReplaceXmpPacket(ByteView) { return false; }
bool HeifReader::StoreRecipeBlock(ByteView) { return false; }
bool WriteHeifFile(std::u16string_view, const HeifContent&) { return false; }

// Starting reports success although there is nothing to start; only naming a module is refused.
bool StartHeifLibrary() { return true; }
bool SetHeifDecoderPath(std::u16string_view) { return false; }
bool SetHeifEncoderPath(std::u16string_view) { return false; }

}  // namespace zel
