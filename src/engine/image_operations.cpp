// Pictures as hosts use them: handles in, handles out.
#include "core/stream.h"
#include "engine/core.h"
#include "engine/handles.h"
#include "image/picture_operations.h"

using namespace zel;

namespace {

// Hands out what `make` makes of a picture; 3 when it cannot be made, whatever the reason.
template <class Make>
ZelError MakeImage(ZelHandle handle, ZelHandle* out, Make&& make) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    try {
      *out = HandleOf(CZelImage::Ref(make(image)).Detach());
      return kZelError_None;
    } catch (const std::exception&) {
      return kZelError_OutOfMemory;
    }
  });
}

}  // namespace

ZelError CZelCore::SetImageType(ZelHandle object, uint32_t kind) { return ObjectOf(object)->SetImageType(kind); }

ZelError CZelCore::CreateImage(ZelImageType type, ZelHandle handle, tagZelSize size, uint32_t rowBytes,
                               ZelHandle* image) {
  auto* stream = As<CZelStream>(ObjectOf(handle));
  if (handle && !stream) return kZelError_NotSupported;
  CZelImage::Ref made;
  const ZelError error = zel::CreateImage(type, stream, size, rowBytes, made);
  *image = HandleOf(made.Detach());
  return error;
}

ZelError CZelCore::CreateNullImage(ZelHandle* image) {
  *image = HandleOf(CZelImage::CreateNull().Detach());
  return kZelError_None;
}

ZelError CZelCore::CreateDummyImage(tagZelSize size, ZelHandle* image) {
  *image = HandleOf(CZelImage::CreateDummy(size).Detach());
  return kZelError_None;
}

// Makes nothing and answers 0: hosts have no use for such a picture.
ZelError CZelCore::CreateImageFromStream(ZelHandle, uint32_t, ZelHandle*) { return kZelError_None; }

ZelError CZelCore::CreateEmptyImage(ZelHandle handle, tagZelSize size, ZelHandle* empty) {
  if (!handle) return kZelError_NullPointer;
  return MakeImage(handle, empty, [&](CZelImage& image) { return zel::CreateEmptyImage(image, size); });
}

ZelError CZelCore::CopyImage(ZelHandle handle, uint32_t bitsPerSample, ZelHandle* copy) {
  return MakeImage(handle, copy, [&](CZelImage& image) { return zel::CopyImage(image, bitsPerSample); });
}

ZelError CZelCore::PartialImage(ZelHandle handle, tagZelRect rect, ZelHandle* partial) {
  return MakeImage(handle, partial,
                   [&](CZelImage& image) { return image.CreatePartialImage(rect, 0, 0, true, false, true); });
}

ZelError CZelCore::ResizeImage(ZelHandle handle, tagZelSize size, uint32_t method, ZelHandle* resized) {
  return MakeImage(handle, resized, [&](CZelImage& image) { return zel::ResizeImage(image, size, method); });
}

ZelError CZelCore::ResizeHalfImage(ZelHandle handle, uint32_t method, ZelHandle* resized) {
  return MakeImage(handle, resized, [&](CZelImage& image) { return zel::ResizeHalfImage(image, method); });
}

ZelError CZelCore::PartialImageWithResize(ZelHandle handle, tagZelRect rect, tagZelSize size, ZelHandle* resized) {
  return PartialImageWithResizeEx(handle, rect, size, CZelImage::kAutomaticMode, resized);
}

ZelError CZelCore::PartialImageWithResizeEx(ZelHandle handle, tagZelRect rect, tagZelSize size, uint32_t method,
                                            ZelHandle* resized) {
  return MakeImage(handle, resized,
                   [&](CZelImage& image) { return zel::PartialImageWithResize(image, rect, size, method); });
}

ZelError CZelCore::RotateImage(ZelHandle handle, uint32_t quarterTurn, double angle, uint64_t, tagZelSize* fullSize,
                               ZelHandle* rotated) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    CZelImage::Ref turned;
    const ZelError error =
        image.CreateRotatedImage(static_cast<int32_t>(quarterTurn), angle, fullSize, rotated ? &turned : nullptr);
    if (rotated) *rotated = HandleOf(turned.Detach());
    return error;
  });
}

ZelError CZelCore::MergeImage(ZelHandle source, tagZelRect rect, ZelHandle destination, tagZelPoint point) {
  auto *from = As<CZelImage>(ObjectOf(source)), *to = As<CZelImage>(ObjectOf(destination));
  return from && to ? zel::MergeImage(*from, rect, *to, point) : kZelError_NullPointer;
}

ZelError CZelCore::GetImageInfo(ZelHandle handle, ZelImageInfo* info) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    *info = ImageInfoOf(image);
    return kZelError_None;
  });
}

ZelError CZelCore::GetImageDetailInformation(ZelHandle handle, ZelImageDetail* detail) {
  if (!handle || !detail) return kZelError_None;
  return On<CZelImage>(handle, [&](CZelImage& image) {
    *detail = ImageDetailOf(image);
    return kZelError_None;
  });
}

ZelError CZelCore::GetImageBufferPointer(ZelHandle handle, ZelChannel channel, void** pointer) {
  if (!handle || !pointer) return kZelError_None;
  return On<CZelImage>(handle, [&](CZelImage& image) {
    *pointer = image.GetChannelPointerByCode(channel);
    return kZelError_None;
  });
}

ZelError CZelCore::OutputImageToStream(ZelHandle handle, ZelImageType type, uint32_t rowBytes, ZelHandle stream) {
  auto* to = As<CZelStream>(ObjectOf(stream));
  if (stream && !to) return kZelError_NotSupported;
  return On<CZelImage>(handle, [&](CZelImage& image) { return image.OutputToStream(type, rowBytes, to); });
}

ZelError CZelCore::ConvertImagePixelOrder(ZelHandle handle, ZelPixelOrder order, uint32_t channels) {
  if (!handle) return kZelError_None;
  return On<CZelImage>(handle, [&](CZelImage& image) { return image.ConvertPixelOrder(order, channels); });
}

ZelError CZelCore::SetImageValidRect(ZelHandle handle, tagZelRect rect) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    image.SetValidRect(rect);
    return kZelError_None;
  });
}

ZelError CZelCore::SetImageAutomaticEncoding(ZelHandle handle, uint32_t flag) {
  if (!handle) return kZelError_None;
  return On<CZelImage>(handle, [&](CZelImage& image) {
    image.automaticEncoding = flag;
    return kZelError_None;
  });
}

ZelError CZelCore::SetProcessedProcType(ZelHandle handle, uint32_t type) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    image.SetProcessedProcType(type);
    return kZelError_None;
  });
}

// Any object, not pictures alone: whoever has no stored form answers 7.
ZelError CZelCore::Serialize(ZelHandle object, ZelHandle stream) {
  auto* to = As<CZelStream>(ObjectOf(stream));
  return to && IsObjectType(ObjectOf(object)->type()) ? ObjectOf(object)->Write(*to) : kZelError_NotSupported;
}

ZelError CZelCore::Deserialize(ZelHandle stream, ZelHandle object) {
  auto* from = As<CZelStream>(ObjectOf(stream));
  return from && IsObjectType(ObjectOf(object)->type()) ? ObjectOf(object)->Read(*from) : kZelError_NotSupported;
}

ZelError CZelCore::GetImageColorSpace(ZelHandle handle, uint32_t* colorSpace) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    *colorSpace = image.colorSpace;
    return kZelError_None;
  });
}

ZelError CZelCore::ApplyWarningColorToImage(ZelHandle handle, uint32_t enable1, uint32_t bits1, uint32_t threshold1,
                                            const ZelWarningColor* color1, uint32_t enable2, uint32_t bits2,
                                            uint32_t threshold2, const ZelWarningColor* color2) {
  return On<CZelImage>(handle, [&](CZelImage& image) {
    return image.ApplyWarningColor({enable1 != 0, bits1, threshold1, color1},
                                   {enable2 != 0, bits2, threshold2, color2});
  });
}
