// What a develop takes out of the decoded source, and the size and depth in which its result leaves.
#include <cmath>

#include "base/numbers.h"
#include "camera/raw_levels.h"
#include "pipeline/develop_server.h"

using namespace zel;

namespace {

constexpr uint32_t kAutomaticMode = 0xFFFFFFFF;
constexpr int32_t kRawMargin = 48;  // pixels around the area that RAW steps look at

// The same limits as those of a valid rectangle: too large sides shrink, then the rectangle moves inside.
void CutToImage(tagZelFRect& rect, const CZelImage& image) {
  const auto cut = [](double& start, double& length, double whole) {
    if (!std::isfinite(start) || !std::isfinite(length)) start = 0, length = whole;
    start = std::clamp(start, 0.0, std::max(whole - 1, 0.0));
    length = std::clamp(length, 0.0, whole);
    start = std::min(start, whole - length);
  };
  cut(rect.x, rect.width, image.width);
  cut(rect.y, rect.height, image.height);
}

struct Side {
  int32_t start, length;
};
Side RoundedSide(double start, double length, uint32_t whole) {
  const auto most = static_cast<int32_t>(whole);
  const int32_t size = std::clamp(ToInt(length + 0.5), 1, most);
  return {std::clamp(ToInt(start + 0.5), 0, most - size), size};
}

uint32_t ScaledSide(double length, double scale) {
  return static_cast<uint32_t>(std::max(ToInt(length * scale + 0.5), 1));
}

bool IsSize(const CZelImage& image, int32_t width, int32_t height) {
  return image.ValidWidth() == static_cast<uint32_t>(width) && image.ValidHeight() == static_cast<uint32_t>(height);
}

}  // namespace

CZelDevelopServer::Image CZelDevelopServer::CropDecodedImage(CZelImage* image, Area& area) const {
  if (!image || image->width == 0 || image->height == 0) return nullptr;
  CutToImage(area.rect, *image);
  tagZelFRect rect = area.rect;
  const uint32_t sizeCode = run().GetOr(prop::RawSizeCode, 1);
  const bool mosaic = image->colorModel == kZelColorModel_Mosaic;
  if (sizeCode != 1 && mosaic) {
    const double shrunk = ZelGetRawSizeScale(sizeCode);
    rect = {rect.x / shrunk, rect.y / shrunk, rect.width / shrunk, rect.height / shrunk};
  }
  const Side x = RoundedSide(rect.x, rect.width, image->width), y = RoundedSide(rect.y, rect.height, image->height);
  tagZelRect part{x.start, y.start, x.length, y.length};
  const tagZelSize size{ScaledSide(rect.width, area.scale), ScaledSide(rect.height, area.scale)};
  const bool sameSize =
      size.width == static_cast<uint32_t>(part.width) && size.height == static_cast<uint32_t>(part.height);
  const Image whole = Image::Retain(image);

  if (ZelIsRawFileKind(FileKindOf(run()))) {
    if (run().values.imageSource == kZelImageSrc_FullView && (mosaic || sameSize)) {
      if (IsSize(*image, part.width, part.height)) return whole;
      if (sizeCode != 1) {
        const double shrunk = ZelGetRawSizeScale(sizeCode);
        if (ToInt(image->ValidWidth() * shrunk) == ToInt(area.rect.width) &&
            ToInt(image->ValidHeight() * shrunk) == ToInt(area.rect.height))
          return whole;
      }
      return image->CreatePartialImage(part, kRawMargin, kRawMargin, true, false, mosaic);
    }
  }
  // Steps work on 16 bits; only embedded pictures are shown as they are.
  const bool widen = image->bitsPerSample == 8 && image->IsPlanar() && !IsEmbedded(run().values.imageSource);
  Image made;
  if (sameSize && IsSize(*image, part.width, part.height)) {
    if (!widen) return whole;  // steps copy it when it belongs to somebody else
    made = image->CreateConverted16Bit();
  } else if (sameSize && !widen) {
    made = image->CreatePartialImage(part, 0, 0, true, false, false);
  } else {
    made = image->CreatePartialImageWithResize(part, size, kAutomaticMode, true, widen);
  }
  made->workingCopy = 1;
  return made;
}

CZelDevelopServer::Image CZelDevelopServer::CropDecodedImageWithMargins(CZelImage* image, Area area,
                                                                        CZelImage::Margins margins) const {
  Image crop = CropDecodedImage(image, area);
  if (!crop) return nullptr;
  const bool wholeValid = crop->ValidWidth() == crop->width && crop->ValidHeight() == crop->height;
  if (!wholeValid && crop->bitsPerSample == 16) {
    if (crop->workingCopy == 0) crop = crop->Duplicate();
    crop->MirrorOutsideValidRect();
  }
  Image bordered = crop->CreateMirrorBorderedImage(margins);
  bordered->SetValidRect(crop->ValidX() + static_cast<uint32_t>(margins.left),
                         crop->ValidY() + static_cast<uint32_t>(margins.top), crop->ValidWidth(), crop->ValidHeight());
  bordered->workingCopy = 1;
  return bordered;
}

void CZelDevelopServer::ResizeToOutputSize(Image& image) const {
  if (!image) return;
  if (image->ValidX() != 0 || image->ValidY() != 0 ||
      !IsSize(*image, static_cast<int32_t>(image->width), static_cast<int32_t>(image->height))) {
    image = image->CreateValidRectImage();
    image->workingCopy = 1;
  }
  const tagZelSize size = run().values.outputSize;
  if (size.width == image->width && size.height == image->height) return;
  tagZelRect whole{0, 0, static_cast<int32_t>(image->width), static_cast<int32_t>(image->height)};
  const Image before = std::exchange(image, nullptr);
  image = before->CreatePartialImageWithResize(whole, size, kAutomaticMode, true);
  image->workingCopy = 1;
}

void CZelDevelopServer::ConvertOutputBitDepth(Image& image) const {
  const RunValues& values = run().values;
  if (!image || IsEmbedded(values.imageSource)) return;
  if (values.eightBitOutput) {
    if (IsRawDevelop(run()) || image->bitsPerSample == 8) return;
    image = image->CreateConverted8Bit();
  } else {
    if (image->bitsPerSample == 16) return;
    image = image->CreateConverted16Bit();
  }
  image->workingCopy = 1;
}
