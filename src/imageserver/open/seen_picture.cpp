#include "imageserver/open/seen_picture.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "container/ifd.h"
#include "container/jpeg_segments.h"
#include "container/picture_end.h"
#include "container/read_metadata.h"
#include "container/stream_source.h"
#include "image/open_picture.h"
#include "platform/heif/heif_items.h"
#include "property/image_area_record.h"

namespace zel {
namespace {

// The parts of the file in which the data of one picture lie, in their order.
using Places = std::vector<FilePart>;

// Where the coded main picture lies; of a HEIF file its largest part.
Places PlacesOfPicture(CZelStream& stream, CZelParseData& parse) {
  const ZelImageAreaRecord area = parse.GetOr(prop::ImageArea, {});
  const uint32_t kind = parse.GetOr(prop::FileKind, 0);
  StreamSource source(stream);
  if (kind == kZelFileKind_TIFF || kind == kZelFileKind_TIFF16)  // whose first picture need not be the main one
    if (Places strips = StripsOfTiff(source); !strips.empty() && strips[0].start == area.offset) return strips;
  const bool isWholeFile = area.offset == 0;
  if (!isWholeFile) return {{area.offset, area.size}};
  if (kind == kZelFileKind_JPEG) {
    const uint64_t end = EndOfPictures(stream), start = std::min(FindJpegData(source).value_or(end), end);
    return {{start, end - start}};
  }
  FilePart largest;  // of a HEIF file
  if (const auto items = HeifItems::Read(source))
    for (const HeifItem& item : items->items) {
      const bool isCodedPicture = item.configuration.has_value();
      for (const HeifItem::Extent& extent : item.extents)
        if (isCodedPicture && extent.size > largest.size) largest = {extent.offset, extent.size};
    }
  return {largest};
}

constexpr ZelPropertyID kImageAreas[] = {kZelPropertyThumbnailImageArea, kZelPropertyPreviewImageArea,
                                         kZelPropertyReducedImageArea,   kZelPropertyImageArea,
                                         kZelPropertyFullImageArea,      kZelPropertyDualPhotodiodeImageArea};

ImagePlaces PlacesIn(CZelParseData& parse, uint64_t startOfPicture) {
  ImagePlaces places{};
  ZelImageAreaRecord area{};
  for (size_t i = 0; i < std::size(kImageAreas); ++i)
    if (parse.ReadRecord(kImageAreas[i], &area)) places[i] = area.offset;
  places.back() = startOfPicture;  // the area of a JPEG or HEIF picture is the whole file, which tells no move
  return places;
}

// Moves the areas in the photo's metadata as far as the images in its file have moved since this was last done. Only
// the distance counts: the photo can show another frame than the one that `seen` tells of, with its images elsewhere.
void MoveAreas(PhotoState& photo) {
  ZelImageAreaRecord area{};
  for (size_t i = 0; i < std::size(kImageAreas); ++i) {
    const uint64_t distance = photo.seen->places[i] - photo.followedPlaces[i];  // wraps around for a move to the front
    if (distance == 0 || !photo.parse->ReadRecord(kImageAreas[i], &area)) continue;
    if (area.offset == 0) continue;  // the whole file, which cannot have moved
    area.offset += distance;
    Check(photo.parse->WriteRecord(kImageAreas[i], area));
  }
  photo.followedPlaces = photo.seen->places;
}

// `count` bytes of a picture from `offset` on, as if its parts lay in one piece. The last part is read past its end: a
// file that is still being written can tell too small a size.
std::vector<uint8_t> ReadPicture(ByteSource& source, const Places& picture, uint64_t offset, uint64_t count) {
  std::vector<uint8_t> bytes;
  for (const FilePart& part : picture) {
    const uint64_t size = &part == &picture.back() ? UINT64_MAX : part.size;
    const uint64_t skipped = std::min(offset, size), wanted = count - bytes.size();
    const auto more = source.ReadBlock(part.start + skipped, std::min(size - skipped, wanted));
    bytes.insert(bytes.end(), more.begin(), more.end());
    offset -= skipped;
  }
  return bytes;
}

// The blocks are spread over the size that the picture's data had when they were first seen, so that they lie in the
// same places each time. That size is 0 the first time.
SeenPicture LookAtPicture(CZelStream& stream, CZelParseData& parse, const os::FileStamp& file, uint64_t firstSize) {
  const OpenScope open(stream);
  const Places picture = PlacesOfPicture(stream, parse);
  uint64_t size = firstSize;
  if (firstSize == 0)
    for (const FilePart& part : picture) size += part.size;
  SeenPicture seen{file, size, {}, PlacesIn(parse, picture[0].start)};
  StreamSource source(stream);
  // Not up to the end, where the last bytes may still be missing.
  const uint64_t step = size / 4 * 3 / seen.blocks.size(), count = std::min<uint64_t>(step, 1 << 10);
  for (size_t i = 0; i < seen.blocks.size(); ++i) {
    const auto bytes = ReadPicture(source, picture, i * step, count);
    // Where all are 0, a camera may still have to write.
    const bool isWritten = std::ranges::any_of(bytes, [](uint8_t byte) { return byte != 0; });
    if (bytes.size() == count && isWritten)
      seen.blocks[i] = std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), count});
  }
  return seen;
}

constexpr uint64_t kLargestPreview = 4 << 20;
constexpr uint16_t kEndOfJpeg = 0xFFD9;

// Cameras put a larger preview behind the picture. One that has begun and not ended is still being written.
bool EndsInsidePreview(ByteSource& source, uint64_t end) {
  const uint64_t size = std::min(end, kLargestPreview);
  const auto bytes = source.ReadBlock(end - size, size);
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const size_t lastEnd = text.rfind("\xFF\xD9");
  if (lastEnd == text.npos) return false;
  const size_t next = text.find_first_not_of('\0', lastEnd + 2);
  return next != text.npos && text.substr(next).starts_with("\xFF\xD8\xFF");
}

bool Decodes(CZelStream& stream, uint64_t end) {
  ZelComplibCallbacks silent;
  ZelComplibInitDecodeCallback(
      silent, [](uint32_t, uint64_t, uint32_t*) { return 0u; }, 0);
  constexpr uint32_t kEighth = 3;
  uint32_t kind = 0;
  ZelRef<CZelImage> image;
  return ZelComplibDecodeStream(silent, &stream, kEighth, {.sampleFormat = 1, .photometric = 2, .pictureEnd = end},
                                image, kind) == kZelError_None;
}

}  // namespace

bool IsOutOfReach(ZelError error) {
  return error == kZelError_SharingViolation || error == kZelError_ImageFileNotOpened ||
         error == kZelError_OpenFailed || error == kZelError_PositionFailed || error == kZelError_NoBuffer ||
         error == kZelError_OutOfMemory;
}

void NotePicture(PhotoState& photo, const os::FileStamp& file) {
  photo.seen = std::make_shared<SeenPicture>(LookAtPicture(*photo.stream, *photo.parse, file, 0));
  photo.followedPlaces = photo.seen->places;
}

bool HoldsSeenPicture(PhotoState& photo) {
  const LockScope scope(*photo.fileUse->lock);
  const CZelPath* path = photo.filePath();
  os::File file;
  if (!path || !photo.seen ||
      file.Open(path->view(), os::FileAccess::Read, os::FileCreation::OpenExisting) != os::kSystemError_None)
    return true;
  SeenPicture& seen = *photo.seen;
  // The stamp is taken before the file is read: a change in between is found the next time.
  if (const os::FileStamp stamp = file.GetStamp(); stamp != seen.file) {
    const auto parse = MakeZel<CZelParseData>();
    const OpenScope open(*photo.stream);  // all of it from one file, whatever takes its name meanwhile
    const ZelError read = ZelReadFileMetadata(photo.stream.get(), parse.get(), nullptr);
    if (IsOutOfReach(read)) throw CZelException(read);
    if (read != kZelError_None) return false;
    const SeenPicture now = LookAtPicture(*photo.stream, *parse, stamp, seen.size);
    for (size_t i = 0; i < now.blocks.size(); ++i)
      if (seen.blocks[i] != 0 && now.blocks[i] != seen.blocks[i]) return false;
    seen = now;
  }
  MoveAreas(photo);  // always: copies of a photo share `seen`, so another one may have found the move
  return true;
}

void FollowMovedImages(PhotoState& photo) { BestEffort(HoldsSeenPicture(photo)); }  // whatever picture it holds now

bool StillHasItsFile(PhotoState& photo) {
  const CZelPath* path = photo.filePath();
  return path && !os::IsMissing(os::File().Open(path->view(), os::FileAccess::Read, os::FileCreation::OpenExisting)) &&
         HoldsSeenPicture(photo);
}

void RequireSeenPicture(PhotoState& photo) {
  if (!HoldsSeenPicture(photo)) throw CZelException(kZelError_NotAnImage);
}

bool PictureHasMoved(PhotoState& photo) {
  const ImagePlaces placesWhenRead = photo.followedPlaces;
  RequireSeenPicture(photo);
  return photo.followedPlaces != placesWhenRead;
}

bool HoldsWholePicture(PhotoState& photo) {
  CZelStream& stream = *photo.stream;
  const LockScope scope(*photo.fileUse->lock);
  const OpenScope open(stream);
  const uint64_t end = EndOfPictures(stream);
  StreamSource source(stream);
  // Not ImageArea: where a special plug-in has replaced that one, it tells no place in the file.
  const ZelImageAreaRecord area = photo.parse->GetOr(prop::FullImageArea, {});
  const bool seemsWhole = photo.facts.fileKind == kZelFileKind_JPEG
                              ? end >= 2 && source.Get<uint16_t>(end - 2, ByteOrder::Big) == kEndOfJpeg
                              : area.present && area.offset <= end && area.size <= end - area.offset;
  if (seemsWhole) return true;
  if (photo.facts.isRaw()) return false;                           // these tell where their data end
  return !EndsInsidePreview(source, end) && Decodes(stream, end);  // files that end in other bytes can be whole too
}

}  // namespace zel
