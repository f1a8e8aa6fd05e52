/*
 * Encodes up to three pictures and their metadata into one HEIF file. WriteHeifFile checks the
 * pictures, describes them to the codec module through borrowed pointers and receives the finished
 * file in memory through the TakeFile callback. SetBrand and MendThumbnails then change bytes in
 * place without altering the length, so offsets written in the file still hold. Save comes last
 * and puts the result at the path by way of a replacement file.
 */
#include "platform/heif/heif_writer.h"

#include <algorithm>

#include "base/bytes.h"
#include "os/replacement.h"
#include "platform/heif/codec_module.h"
#include "platform/heif/heif_items.h"

namespace zel {
namespace {

ZelHeifCodecPicture View(const HeifPicture& picture) {
  // Copies no samples: the view points into `picture`, which has to outlive it and keep its
  // vectors unchanged. Rows have no gaps, so each takes two bytes per sample.
  ZelHeifCodecPicture view = {};
  view.width = picture.width;
  view.height = picture.height;
  view.bits = picture.bits;
  view.chroma = static_cast<uint32_t>(picture.chroma);
  view.fullRange = picture.fullRange;
  view.primaries = picture.primaries;
  view.transfer = picture.transfer;
  view.matrix = picture.matrix;
  for (int i = 0; i < 3; ++i) {
    const HeifPlane& plane = picture.planes[i];
    view.planes[i] = {plane.samples.data(), uint64_t{plane.width} * 2, plane.width, plane.height};
  }
  return view;
}

// Whether the planes hold what the description promises.
bool IsWhole(const HeifPicture& picture) {
  // View passes pointers without a sample count, so a short plane has to be refused before the
  // module reads it. Colour sides are rounded up: 101 x 50 in C422 needs colour planes of 51 x 50.
  for (int i = 0; i < 3; ++i) {
    const HeifPlane& plane = picture.planes[i];
    uint32_t width = picture.width, height = picture.height;
    if (i > 0 && picture.chroma == HeifChroma::None) break;
    if (i > 0 && picture.chroma != HeifChroma::C444) width = (width + 1) / 2;
    if (i > 0 && picture.chroma == HeifChroma::C420) height = (height + 1) / 2;
    if (width == 0 || height == 0 || plane.width != width || plane.height != height ||
        plane.samples.size() < size_t{width} * height)
      return false;
  }
  return true;
}

// Names the brand of pictures with more than 8 bits, as readers expect it: coders are content with the common one.
void SetBrand(std::vector<uint8_t>& file) {
  MemorySource source{ByteView(file)};
  const auto type = BoxAt(source, 0, file.size());
  if (!type || type->type != BoxType("ftyp") || type->payloadSize() < 8) return;
  // The payload is the major brand, a 4-byte version and then compatible brands of 4 bytes each,
  // which is why the loop starts at 8.
  std::memcpy(file.data() + type->payload, "heix", 4);
  for (uint64_t at = type->payload + 8; at + 4 <= type->end; at += 4)
    if (std::memcmp(file.data() + at, "heic", 4) == 0) std::memcpy(file.data() + at, "heix", 4);
}

// A smaller version refers to the main picture. Some releases of the coder write it the other way round.
void MendThumbnails(std::vector<uint8_t>& file) {
  MemorySource source{ByteView(file)};
  const auto items = HeifItems::Read(source);
  if (!items) return;
  ForEachBox(source, 0, file.size(), [&](const Box& meta) {
    if (meta.type != BoxType("meta")) return true;
    ForEachBox(source, meta.payload + 4, meta.end, [&](const Box& references) {
      if (references.type != BoxType("iref")) return true;
      // The top byte is the version of the box; 0 means item ids of 16 bits, others 32.
      const bool wide = BoxFields(source, references).U32() >> 24 != 0;
      const size_t idSize = wide ? 4 : 2;
      ForEachBox(source, references.payload + 4, references.end, [&](const Box& thumbnail) {
        BoxFields in(source, thumbnail);
        const uint32_t from = wide ? in.U32() : in.U16();
        // The payload is the referring id, a 16-bit count and the ids referred to. With primary 1,
        // the values 1, 1, 2 become 2, 1, 1. References that come from another item stay as they
        // are, and the swap needs a count of exactly 1.
        if (thumbnail.type == BoxType("thmb") && from == items->primary && in.U16() == 1) {
          uint8_t* ids = file.data() + thumbnail.payload;
          std::swap_ranges(ids, ids + idSize, ids + idSize + 2);
        }
        return true;
      });
      return true;
    });
    return false;
  });
}

struct TakenFile {
  std::vector<uint8_t> bytes;
};

void TakeFile(void* context, const void* data, uint64_t size) {
  try {
    const auto* bytes = static_cast<const uint8_t*>(data);
    static_cast<TakenFile*>(context)->bytes.assign(bytes, bytes + size);
  } catch (...) {  // nothing may pass through the module; the file stays empty
  }
}

bool Save(std::u16string_view path, const std::vector<uint8_t>& bytes) {
  using namespace os;
  ReplacementFile replacement;
  if (replacement.Begin(path) != kSystemError_None) return false;
  {
    File file;
    size_t done = 0;
    // Closing is checked like writing, and Commit is reached only after both succeeded. The inner
    // scope also ends the File before that.
    if (file.Open(replacement.path(), FileAccess::Write, FileCreation::OpenExisting) != kSystemError_None ||
        !file.WriteAt(0, bytes.data(), bytes.size(), done) || file.Close() != kSystemError_None)
      return false;
  }
  return replacement.Commit() == kSystemError_None;
}

}  // namespace

bool WriteHeifFile(std::u16string_view path, const HeifContent& content) {
  const ZelHeifCodec* codec = HeifEncoder();
  if (!codec) return false;
  std::vector<ZelHeifCodecPicture> pictures;
  for (const HeifPicture* picture : {&content.primary, content.thumbnail ? &*content.thumbnail : nullptr,
                                     content.preview ? &*content.preview : nullptr}) {
    // Absent pictures leave no gap, so a preview without a thumbnail comes second.
    if (!picture) continue;
    if (!IsWhole(*picture)) return false;
    pictures.push_back(View(*picture));
  }
  std::vector<ZelHeifCodecItem> items;
  const auto add = [&](const char* type, const std::vector<uint8_t>& data) {
    if (!data.empty()) items.push_back({type, nullptr, data.data(), data.size()});
  };
  add("Exif", content.exif);
  add("zexf", content.cameraExif);
  add("mime", content.xmp);
  add("zatt", content.attributes);

  TakenFile file;
  // An empty file counts as failure even with answer 1, since TakeFile cannot report that its copy
  // threw.
  if (codec->Encode(pictures.data(), static_cast<uint32_t>(pictures.size()), items.data(),
                    static_cast<uint32_t>(items.size()), TakeFile, &file) != 1 ||
      file.bytes.empty())
    return false;
  SetBrand(file.bytes);
  MendThumbnails(file.bytes);
  return Save(path, file.bytes);
}

}  // namespace zel
