// The images that lie ready in the file, byte for byte.
#include "container/image_area_record.h"
#include "imageserver/image_server.h"

using namespace zel;

// The index picks by place in kAreas: 0 the image, 1 the reduced one, 2 the preview, 3 the
// thumbnail. Hosts pass these numbers, so the order has to stay.
ZelError CZelImageServer::GetEmbeddedImage(uint32_t index, CZelStream& output) {
  using Area = Property<ZelImageAreaRecord>;
  static constexpr Area kAreas[] = {Area{kZelPropertyImageArea}, Area{kZelPropertyReducedImageArea},
                                    Area{kZelPropertyPreviewImageArea}, Area{kZelPropertyThumbnailImageArea}};
  return Guarded([&]() -> ZelError {
    const LockScope scope(*lock);
    Check(Refresh());
    ZelImageAreaRecord area{};
    // The index is tested first, because kAreas[index] further on would read past the table from 4
    // upwards.
    if (index >= std::size(kAreas) || !parse || parse->Get(kAreas[index], &area) != kZelError_None)
      return kZelError_DataMissing;

    const OpenScope openInput(*stream);
    uint64_t length = 0;
    Check(stream->GetLength(&length));
    // Subtracting instead of adding offset and size keeps large values from wrapping around. With
    // length 100, offset 90 and size 20, 20 is more than the 10 bytes left, so nothing is read.
    if (area.offset > length || area.size > length - area.offset) return kZelError_ReadPastEnd;
    // The 64-bit size is held against the limit before the cast, which would otherwise cut it to
    // 32 bits.
    const auto bytes = area.size < CZelData::kSizeLimit ? CZelData::Create(static_cast<uint32_t>(area.size)) : nullptr;
    if (!bytes) return kZelError_OutOfMemory;
    Check(stream->Seek(static_cast<int64_t>(area.offset), CZelStream::Origin::Begin));
    uint64_t read = 0;
    Check(stream->ReadData(bytes->size(), bytes->data(), &read));
    if (read != bytes->size()) return kZelError_ReadPastEnd;

    const OpenScope openOutput(output);
    Check(output.Seek(0, CZelStream::Origin::Begin));
    return WriteExactly(output, bytes->size(), bytes->data());
  });
}
