// The last word on a file's images: which is the thumbnail, the preview, the reduced and the main image, how large they
// are and which part of them shows the picture.
#include "container/jpeg_segments.h"
#include "container/maker_note/conversion.h"
#include "container/store.h"

using namespace zel;

namespace {

constexpr uint32_t kThumbnailWidth = 160, kThumbnailHeight = 120;

void ShowAll(ZelImageAreaRecord& image) {
  image.x = image.y = 0;
  image.validWidth = image.width;
  image.validHeight = image.height;
}

void SetEmbeddedJpeg(ZelImageAreaRecord& image, uint32_t width, uint32_t height) {
  image.format = kZelImageDataFormat_JPEG;
  image.width = width;
  image.height = height;
  ShowAll(image);
}

// The JPEG frame of an image that the file tells to be more than so many times as large: a develop would stretch it to
// gigabytes.
std::optional<JpegFrame> MuchSmallerFrame(ByteSource& source, const ZelImageAreaRecord& image, uint32_t times) {
  const auto frame = FindJpegFrame(source, image.offset, image.size != 0 ? image.offset + image.size : UINT64_MAX);
  const uint64_t told = uint64_t{image.validWidth} * image.validHeight;
  return frame && told > uint64_t{frame->width} * frame->height * times ? frame : std::nullopt;
}

void FillValidSize(ZelImageAreaRecord& image) {
  if (!image.present) return;
  if (image.validWidth == 0) image.validWidth = image.width;
  if (image.validHeight == 0) image.validHeight = image.height;
}

// The largest size inside the thumbnail box that has the sides of the main image. Upright images keep the whole box.
void FitThumbnail(ZelImageAreaRecord& thumbnail, const ZelImageAreaRecord& main) {
  const double width = main.validWidth, height = main.validHeight;
  if (height == 0 || height > width) return;
  double scale = kThumbnailWidth / width;
  if (static_cast<uint32_t>(height * scale) > kThumbnailHeight) scale = kThumbnailHeight / height;
  thumbnail.width = static_cast<uint32_t>(width * scale);
  thumbnail.height = static_cast<uint32_t>(height * scale);
  ShowAll(thumbnail);
}

// The main image, decoded at a half, a quarter or an eighth of its size, in place of a thumbnail.
void ReduceMainImage(CMetaDataSetter& setter) {
  ZelImageAreaRecord& thumbnail = setter.images[CMetaDataSetter::Thumbnail];
  thumbnail = setter.images[CMetaDataSetter::Main];
  const uint32_t largest = std::max(thumbnail.validWidth, thumbnail.validHeight);
  uint32_t halvings = 0;
  while (halvings < 3 && largest >> (halvings + 1) >= kThumbnailWidth) ++halvings;
  Store(setter.data(), prop::ThumbnailReduction, halvings + 1);
  thumbnail.width >>= halvings;
  thumbnail.height >>= halvings;
  thumbnail.x /= 1 << halvings;
  thumbnail.y /= 1 << halvings;
  thumbnail.validWidth >>= halvings;
  thumbnail.validHeight >>= halvings;
}

bool HasText(CZelPropertyContainer& data, ZelPropertyID id, std::string_view wanted) {
  char text[33] = {};
  return data.GetPropertyData(id, 0, 32, text) == kZelError_None && text == wanted;
}

// To a pixel of the smaller one.
bool HasSidesOf(double width, double height, const ZelImageAreaRecord& main) {
  const double mainWidth = main.validWidth, mainHeight = main.validHeight;
  return std::abs(width * mainHeight - height * mainWidth) <= std::max(mainWidth, mainHeight);
}

// The second page of a TIFF file can be another picture.
bool IsReducedForm(const ZelImageAreaRecord& image, const ZelImageAreaRecord& main) {
  if (!image.present || image.validWidth >= main.validWidth || image.validHeight >= main.validHeight) return false;
  return HasSidesOf(image.validWidth, image.validHeight, main);
}

// RAW files of other makers are TIFF files with a small picture in front, which is not the photo.
bool BeginsWithThumbnail(const CMetaDataSetter& setter) {
  return setter.kind == kZelFileKind_TIFF && setter.beginsWithSmallerForm &&
         (setter.hasSubIfds ||
          setter.images[CMetaDataSetter::Reduced].width > setter.images[CMetaDataSetter::Preview].width);
}

}  // namespace

bool CMetaDataSetter::MadeByKnownCamera() const { return HasText(data(), kZelPropertyCameraMake, "OSTRA"); }

ZelError CMetaDataSetter::FinishBlockMetadata() {
  if (!IsSetUp()) return kZelError_PartMissing;
  SetMetadataProperties(*this);
  return kZelError_None;
}

ZelError CMetaDataSetter::FinishMetadata() {
  if (!IsSetUp()) return kZelError_PartMissing;
  Store(data(), prop::FileKind, kind);
  if (resolutionUnit == 2 && xResolution > 0 && yResolution > 0) {
    const uint32_t resolution[] = {xResolution, yResolution};
    StoreBytes(data(), kZelPropertyResolution, resolution, sizeof resolution);
  }
  const bool developForbidden = data().GetOr(prop::DevelopForbidden, 0) != 0;
  switch (kind) {
    case kZelFileKind_OR2:
    case kZelFileKind_OR3:
    case kZelFileKind_RAWMovie:
      StoreBytes(data(), kZelPropertyCameraVersionText, MakerNoteValue(0x0007));
      if (developForbidden) return kZelError_None;
      FinishRaw();
      break;
    case kZelFileKind_TIFFRAW:
      FinishTiffRaw();
      break;
    default:
      Store(data(), prop::AutoBrightness, 1);
      data().SetStateIfHeld(prop::AutoBrightness, 0);
      Store(data(), prop::AsShotAutoBrightnessOn, 0);
      if (developForbidden || data().GetOr(prop::IsMonochromeFrame, 0) != 0 || BeginsWithThumbnail(*this))
        return kZelError_None;
      FinishPicture();
  }
  SetMetadataProperties(*this);
  return kZelError_None;
}

void CMetaDataSetter::FinishRaw() {
  ZelImageAreaRecord& main = images[Main];
  ZelImageAreaRecord& preview = images[Preview];
  if (preview.present) {
    SetEmbeddedJpeg(preview, preview.width, preview.height);
    // Some files tell the size of the sensor instead.
    if (const auto frame = MuchSmallerFrame(source(), preview, 16))
      SetEmbeddedJpeg(preview, frame->width, frame->height);
  }
  FillValidSize(images[Reduced]);
  if (main.present && sensor[0] != 0) {
    if (static_cast<uint32_t>(modelID) == 0x80000188) {
      sensor[6] = static_cast<uint16_t>(sensor[6] - 1);
      sensor[8] = static_cast<uint16_t>(sensor[8] - 1);
    }
    main.format = kZelImageDataFormat_RAW14;
    main.width = sensor[1];
    main.height = sensor[2];
    SetValidAreaFromSensor(main);
  }
  if (images[Second].present && sensor[0] != 0) {
    const ZelImageAreaRecord own = images[Second];
    images[Second] = main;
    images[Second].present = 1;
    images[Second].offset = own.offset;
    images[Second].size = own.size;
  }
  if (images[Thumbnail].present) {
    SetEmbeddedJpeg(images[Thumbnail], kThumbnailWidth, kThumbnailHeight);
    if (!TakeThumbnailArea()) FitThumbnail(images[Thumbnail], main);
  }
}

void CMetaDataSetter::FinishTiffRaw() {
  if (images[Preview].present) SetEmbeddedJpeg(images[Preview], images[Preview].width, images[Preview].height);
  images[Thumbnail] = images[Preview];
  FillValidSize(images[Reduced]);
  ZelImageAreaRecord& main = images[Main];
  main = {1, kZelImageDataFormat_RAW12, 0, rawDataOffset, 0, 0, 0, 0, 0, pixelWidth, pixelHeight};
  if (const auto frame = MuchSmallerFrame(source(), main, 2)) {  // each of its rows holds two
    main.validWidth = frame->width;
    main.validHeight = 2 * frame->height;
  }
}

void CMetaDataSetter::FinishPicture() {
  ZelImageAreaRecord& thumbnail = images[Thumbnail];
  ZelImageAreaRecord& main = images[Main];
  // What the first IFD of these kinds describes is the main picture, in the size that it had before other programs
  // cropped or shrank it.
  if (main.present && (kind == kZelFileKind_JPEG || kind == kZelFileKind_HEIF)) images[Preview] = {};
  if (images[Preview].present) SetEmbeddedJpeg(images[Preview], images[Preview].width, images[Preview].height);
  FillValidSize(images[Reduced]);
  if (!main.present && images[Preview].present) main = images[Preview];

  bool replace = !IsReducedForm(images[Reduced], main);
  if (thumbnail.present) {
    SetEmbeddedJpeg(thumbnail, kThumbnailWidth, kThumbnailHeight);
    if (const auto frame = FindJpegFrame(source(), thumbnail.offset, thumbnail.offset + thumbnail.size))
      SetEmbeddedJpeg(thumbnail, frame->width, frame->height);
    // The host application always writes the thumbnail that belongs to the picture.
    replace = !ThumbnailShowsMain() && !HasText(data(), kZelPropertySoftware, "Zelstudio");
  }
  if (thumbnail.present || replace) images[Reduced].present = 0;
  if (replace) ReduceMainImage(*this);
  if (kind == kZelFileKind_TIFF && data().GetOr(prop::BitsPerSample, 0) == 16)
    Store(data(), prop::FileKind, kZelFileKind_TIFF16);
}

// Programs that turn, crop or shrink a photo copy its thumbnail, and with it the sizes that the camera told.
bool CMetaDataSetter::ThumbnailShowsMain() {
  const ZelImageAreaRecord &thumbnail = images[Thumbnail], &main = images[Main];
  const bool resized = kind == kZelFileKind_JPEG && pixelWidth != 0 && pixelHeight != 0 &&
                       (pixelWidth != main.width || pixelHeight != main.height);
  if (resized || thumbnail.width != kThumbnailWidth || thumbnail.height != kThumbnailHeight) return false;
  // Without an area that shows the picture, all but those of 4:3 have black bars.
  if (thumbnailArea.width == 0) return 3.0 * main.validWidth == 4.0 * main.validHeight;
  return HasSidesOf(thumbnailArea.width, thumbnailArea.height, main) && TakeThumbnailArea();
}

bool CMetaDataSetter::TakeThumbnailArea() {
  if (thumbnailArea.width == 0 || thumbnailArea.height == 0) return false;
  Store(data(), prop::ThumbnailCropRect, thumbnailArea);
  ZelImageAreaRecord& thumbnail = images[Thumbnail];
  thumbnail.x = thumbnailArea.x;
  thumbnail.y = thumbnailArea.y;
  thumbnail.validWidth = static_cast<uint32_t>(thumbnailArea.width);
  thumbnail.validHeight = static_cast<uint32_t>(thumbnailArea.height);
  return true;
}

void CMetaDataSetter::SetValidAreaFromSensor(ZelImageAreaRecord& image) const {
  const auto word = [this](size_t i) { return static_cast<int32_t>(static_cast<int16_t>(sensor[i])); };
  // Borders that do not lie inside the image were not recorded: all of it counts.
  const auto setSide = [](int32_t first, int32_t last, uint32_t length, int32_t& start, uint32_t& valid) {
    const bool recorded = last != 0 && 0 <= first && first <= last && static_cast<uint32_t>(last) < length;
    start = recorded ? first : 0;
    valid = recorded ? static_cast<uint32_t>(last - first + 1) : length;
  };
  setSide(word(5), word(7), image.width, image.x, image.validWidth);
  setSide(word(6), word(8), image.height, image.y, image.validHeight);
}
