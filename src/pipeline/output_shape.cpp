// What a develop takes out of the decoded source, and the size and depth in which its result leaves.

#include "base/numbers.h"
#include "camera/raw_levels.h"
#include "pipeline/develop_server.h"
#include "proc/raw/demosaic/reduced_raw.h"

using namespace zel;

namespace {

constexpr int32_t kRawMargin = 48;  // pixels around the area that RAW steps look at

// A side does not shrink to nothing: one pixel at a scale of an eighth gives 0.625 before the
// conversion, and the result is still 1.
uint32_t ScaledSide(double length, double scale) {
  return static_cast<uint32_t>(std::max(ToInt(length * scale + 0.5), 1));
}

bool IsSize(const CZelImage& image, int32_t width, int32_t height) {
  return image.ValidWidth() == static_cast<uint32_t>(width) && image.ValidHeight() == static_cast<uint32_t>(height);
}

}  // namespace

tagZelSize CZelDevelopServer::ScaledSize(const tagZelRect& part, double scale) {
  return {ScaledSide(part.width, scale), ScaledSide(part.height, scale)};
}

CZelDevelopServer::Image CZelDevelopServer::CropDecodedImage(CZelImage* image, const Area& area,
                                                             double imageScale) const {
  // A missing picture and one with an empty valid area end here, before their sides are used for a
  // crop.
  if (!image || image->ValidWidth() == 0 || image->ValidHeight() == 0) throw CZelException(kZelError_OutOfMemory);
  // Both scales are against the full view, so their quotient is what is left to resize: a picture
  // at 0.5 of which an area is asked at 0.25 has its sides halved.
  return CutOut(image, FindArea(*image, area, imageScale), area.scale / imageScale);
}

// Answers the given picture itself when there is nothing to cut, resize or widen, so a caller must
// not take the result for its own. Pictures made in the last part carry the mark workingCopy.
CZelDevelopServer::Image CZelDevelopServer::CutOut(CZelImage* image, tagZelRect part, double scale) const {
  const tagZelSize size = ScaledSize(part, scale);
  const bool sameSize =
      size.width == static_cast<uint32_t>(part.width) && size.height == static_cast<uint32_t>(part.height);
  const Image whole = Image::Retain(image);

  const bool mosaic = image->colorModel == kZelColorModel_Mosaic;
  // A mosaic comes through here at any scale. `size` is not applied to it, because resampling
  // would mix neighbouring colours of the filter; a later step has to bring it to its size.
  // Pictures in colour take this way only when their size stays.
  if (ZelIsRawFileKind(FileKindOf(run())) && run().values.imageSource == kZelImageSrc_FullView &&
      (mosaic || sameSize)) {
    if (const uint32_t sizeCode = run().GetOr(prop::RawSizeCode, 1); mosaic && sizeCode != 1)
      return CutWholeTiles(*image, part, sizeCode);
    if (IsSize(*image, part.width, part.height)) return whole;
    // The margin gives later steps real neighbours at the edge of the part instead of made-up
    // ones.
    return image->CreatePartialImage(part, kRawMargin, kRawMargin, true, false, mosaic);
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
    // This call can widen while it cuts, so it also takes 8-bit crops that keep their size: a part
    // of 100 by 100 from a picture of 400 by 300 ends here when it needs 16 bits.
    made = image->CreatePartialImageWithResize(part, size, CZelImage::kAutomaticMode, true, widen);
  }
  made->workingCopy = 1;
  return made;
}

CZelDevelopServer::Image CZelDevelopServer::CropDecodedImageWithMargins(CZelImage& image, const Area& area) const {
  // The neighbours that the crop brought along stay: with mirrored ones in their place, sharpened parts would show
  // seams.
  return WithMargins(CropDecodedImage(&image, area, image.scale));
}

CZelDevelopServer::Image CZelDevelopServer::WithMargins(Image crop) {
  CZelImage::Margins margins{8, 8, 8, 8};
  Image bordered = crop->CreateMirrorBorderedImage(margins);
  // The valid area has to move with the samples. With margins of 8, one that began at (0, 0)
  // begins at (8, 8) and keeps its width and height.
  bordered->SetValidRect(crop->ValidX() + static_cast<uint32_t>(margins.left),
                         crop->ValidY() + static_cast<uint32_t>(margins.top), crop->ValidWidth(), crop->ValidHeight());
  bordered->workingCopy = 1;
  return bordered;
}

CZelDevelopServer::Image CZelDevelopServer::ResizeToOutputSize(Image image) const {
  // Borders have to go before the resize: `whole` is taken from the full width and height, so a
  // margin left in place would be scaled into the output as part of the picture.
  if (image->ValidX() != 0 || image->ValidY() != 0 ||
      !IsSize(*image, static_cast<int32_t>(image->width), static_cast<int32_t>(image->height))) {
    image = image->CreateValidRectImage();
    image->workingCopy = 1;
  }
  const tagZelSize size = run().values.outputSize;
  if (size.width == image->width && size.height == image->height) return image;
  tagZelRect whole{0, 0, static_cast<int32_t>(image->width), static_cast<int32_t>(image->height)};
  image = image->CreatePartialImageWithResize(whole, size, CZelImage::kAutomaticMode, true);
  image->workingCopy = 1;
  return image;
}

CZelDevelopServer::Image CZelDevelopServer::ConvertOutputBitDepth(Image image) const {
  const RunValues& values = run().values;
  // RAW develops that are to end in 8 bits leave here with the depth they have, as do embedded
  // pictures. A null picture is handed back as null.
  const uint32_t bits = values.eightBitOutput ? 8 : 16;
  if (!image || IsEmbedded(values.imageSource) || image->bitsPerSample == bits || (bits == 8 && IsRawDevelop(run())))
    return image;
  image = bits == 8 ? image->CreateConverted8Bit() : image->CreateConverted16Bit();
  image->workingCopy = 1;
  return image;
}
