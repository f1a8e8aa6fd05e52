#include "container/read_metadata.h"

#include <deque>
#include <optional>

#include "container/file_kind.h"
#include "container/heif_metadata.h"
#include "container/ifd.h"
#include "container/jpeg_segments.h"
#include "container/maker_note/conversion.h"
#include "container/metadata_records.h"
#include "container/or3_boxes.h"
#include "container/or3_metadata.h"
#include "container/orw_heap.h"
#include "container/store.h"
#include "container/stream_source.h"
#include "core/file_stream.h"
#include "image/open_picture.h"

using namespace zel;

namespace zel {
namespace {

constexpr uint64_t kPrefetch = 0x20000;

// Holds the first part of a file in memory while its metadata are read.
class PrefetchScope {
 public:
  explicit PrefetchScope(CZelStream& stream) : stream_(stream) {
    if (auto* file = As<CZelFileStream>(&stream)) BestEffort(file->Prefetch(kPrefetch));
  }
  ~PrefetchScope() {
    stream_.FreePrefetchBuffer();
    stream_.SetBufferedMode(false);
  }
  PrefetchScope(const PrefetchScope&) = delete;
  PrefetchScope& operator=(const PrefetchScope&) = delete;

 private:
  CZelStream& stream_;
};

class FileReader {
 public:
  FileReader(CZelStream& stream, CZelPropertyContainer& data, CZelPropertyContainer* options)
      : stream_(stream), data_(data), options_(options), file_(stream), source_(&file_) {}

  ZelError Read() {
    ReadHead();
    kind_ = KindByFirstBytes(head_);
    if (kind_ == kZelFileKind_ORW) return ReadOrwHeap(stream_, file_, data_);
    FindTiffHeader();
    if (kind_ == kZelFileKind_HEIF) OpenHeif();
    if (kind_ == kZelFileKind_Unknown && std::memcmp(head_, "XPDS", 4) == 0) return kZelError_NotSupported;

    const ZelError status = ReadContent();
    ZelImageAreaRecord main;
    if (data_.Get(prop::ImageArea, &main) == kZelError_None)
      Store(data_, prop::MainImageOffset, static_cast<uint32_t>(main.offset) - 1);
    return status;
  }

 private:
  void ReadHead() { source_->Read(0, head_, sizeof head_); }

  // A TIFF header at the start, or in the Exif segment right behind the start of a JPEG file.
  void FindTiffHeader() {
    tiffBase_ = std::memcmp(head_, "\xFF\xD8\xFF\xE1", 4) == 0 ? 12 : 0;
    order_ = ByteOrderMark(head_ + tiffBase_);
    if (order_) ifdOffset_ = tiffBase_ + LoadAs<uint32_t>(head_ + tiffBase_ + 4, *order_);
  }

  void OpenHeif() {
    kind_ = kZelFileKind_Unknown;  // unless a camera of ours took it
    const auto* file = As<CZelFileStream>(&stream_);
    if (!file) return;
    heif_ = HeifMetadata::Open(file->GetPath().view());
    if (!heif_ || !heif_->IsCameras()) return;
    kind_ = kZelFileKind_HEIF;
    if (heif_->exif().empty()) return;
    source_ = &exifSource_.emplace(heif_->exif());
    ReadHead();
    FindTiffHeader();
  }

  ZelError ReadContent() {
    if (kind_ == kZelFileKind_JPEG) ReadJpeg();
    if (const auto* file = As<CZelFileStream>(&stream_); file && source_ == &file_) {
      const std::u16string path(file->GetPath().view());
      StoreBytes(data_, kZelPropertyImageFilePath, path.c_str(), 2 * path.size() + 2);
    }
    setter_.Setup(kind_, order_.value_or(ByteOrder::Big), tiffBase_, *source_, data_);
    if (order_) ReadIfds();

    ZelError status = kZelError_None;
    if (kind_ == kZelFileKind_JPEG) DescribeJpeg();
    if (kind_ == kZelFileKind_JPEG || kind_ == kZelFileKind_TIFF) CheckColourSpace();
    if (kind_ == kZelFileKind_OR3) {
      status = ReadOr3Metadata(setter_, file_, data_, options_);
      setter_.kind = static_cast<ZelFileKind>(data_.GetOr(prop::FileKind, kind_));
    }
    if (kind_ == kZelFileKind_HEIF) heif_->Describe(setter_, data_);
    if (status == kZelError_None) status = setter_.FinishMetadata();
    if (status == kZelError_None) status = ReadLosslessSampling();
    return heif_ ? heif_->Finish(data_, status) : status;
  }

  void ReadJpeg() {
    scan_ = ScanJpegSegments(file_);
    if (!order_) FindExifTiff();
    if (scan_.profile.empty()) return;
    Store(data_, prop::HasICCProfile, 1);
    StoreBytes(data_, kZelPropertyICCProfileData, scan_.profile);
  }

  // The Exif block of a JPEG file that has other segments in front of it.
  void FindExifTiff() {
    if (!scan_.exifOffset) return;
    uint8_t head[8];
    file_.Read(*scan_.exifOffset, head, sizeof head);
    const auto order = ByteOrderMark(head);
    if (!order || LoadAs<uint16_t>(head + 2, *order) != 42) return;
    order_ = order;
    tiffBase_ = *scan_.exifOffset;
    ifdOffset_ = tiffBase_ + LoadAs<uint32_t>(head + 4, *order);
  }

  void ReadIfds() {
    const ByteOrder order = *order_;
    const uint64_t length = source_->length();
    uint32_t next = ReadIfd(setter_, IfdGroup::Ifd0, order, ifdOffset_);
    if (setter_.exifOffset.value_or(0) != 0 && tiffBase_ + *setter_.exifOffset < length) {
      ReadIfd(setter_, IfdGroup::Exif, order, tiffBase_ + *setter_.exifOffset);
      const bool knowsNote = setter_.MadeByKnownCamera();
      if (kind_ == kZelFileKind_HEIF) ReadCorrections();  // the camera's note still has the last word
      if (setter_.makerNoteOffset && tiffBase_ + *setter_.makerNoteOffset < length && knowsNote)
        ReadMakerNote(tiffBase_ + *setter_.makerNoteOffset);
      if (setter_.interoperabilityOffset && tiffBase_ + *setter_.interoperabilityOffset < length)
        ReadIfd(setter_, IfdGroup::Interoperability, order, tiffBase_ + *setter_.interoperabilityOffset);
    }
    for (const auto group : {IfdGroup::Ifd1, IfdGroup::Ifd2, IfdGroup::Ifd3, IfdGroup::Ifd4}) {
      if (next == 0 || tiffBase_ + next >= length) break;
      next = ReadIfd(setter_, group, order, tiffBase_ + next);
    }
  }

  void ReadCorrections() {
    const std::vector<uint8_t> exif = heif_->CorrectedExif();
    if (exif.empty()) return;
    MemorySource source{ByteView(exif)};
    CMetaDataSetter setter;  // places in the whole block stay with the other one
    setter.Setup(kind_, ByteOrder::Little, 0, source, data_);
    ReadIfd(setter, IfdGroup::Ifd0, ByteOrder::Little, 8);
    if (setter.exifOffset) ReadIfd(setter, IfdGroup::Exif, ByteOrder::Little, *setter.exifOffset);
  }

  // Programs that move a maker note leave its offsets as they were. Its last 8 bytes tell where it stood.
  void ReadMakerNote(uint64_t offset) {
    constexpr uint32_t kTrailer = 8;
    setter_.makerNoteOrder = *order_;
    if (setter_.makerNoteSize >= kTrailer) {
      uint8_t trailer[kTrailer];
      source_->Read(offset + setter_.makerNoteSize - kTrailer, trailer, kTrailer);
      if (const auto order = ByteOrderMark(trailer)) {
        setter_.makerNoteOrder = *order;
        setter_.makerNoteCorrection = int64_t{*setter_.makerNoteOffset} - LoadAs<uint32_t>(trailer + 4, *order);
      }
    }
    ReadIfd(setter_, IfdGroup::MakerNote, setter_.makerNoteOrder, offset);
  }

  // Phones call all but sRGB "uncalibrated" and add a profile, which other programs drop without changing the tag. The
  // picture is shown as sRGB then. Adobe RGB without a profile has a mark of its own.
  void CheckColourSpace() {
    if (data_.GetOr(prop::ColorSpace, 0) == kZelColorSpace_AdobeRGB && data_.GetOr(prop::HasICCProfile, 0) == 0 &&
        !setter_.tellsAdobeRgb && !setter_.MadeByKnownCamera())
      Store(data_, prop::ColorSpace, kZelColorSpace_sRGB);
  }

  void DescribeJpeg() {
    if (!scan_.frame) return DescribeUncommonJpeg();
    Store(data_, prop::IsMonochromeFrame, scan_.frame->components == 1);
    setter_.images[CMetaDataSetter::Main] =
        WholeFileImage(kZelImageDataFormat_MainJPEG, file_.length(), scan_.frame->width, scan_.frame->height);
  }

  // A file without one of the usual frame heads: the codec may know its size.
  void DescribeUncommonJpeg() {
    ZelComplibImageInfo info;
    if (ZelComplibReadImageInfo(&stream_, 0, info) == kZelError_None)
      setter_.images[CMetaDataSetter::Main] =
          WholeFileImage(static_cast<uint16_t>(info.components), file_.length(), info.width, info.height);
  }

  // Colour differences of RAW data that was stored as a lossless picture at reduced size.
  ZelError ReadLosslessSampling() {
    ZelImageAreaRecord main;
    if (data_.GetOr(prop::IsSmallRaw, 0) == 0 || data_.Get(prop::ImageArea, &main) != kZelError_None)
      return kZelError_None;
    const bool isJpegStream = kind_ == kZelFileKind_TIFFRAW || kind_ == kZelFileKind_OR2;
    if (isJpegStream && file_.Get<uint16_t>(main.offset, ByteOrder::Big) != 0xFFD8) return kZelError_NotAnImage;
    const auto frame = FindJpegFrame(file_, main.offset, file_.length());
    if (!frame || frame->marker != 0xC3 || frame->components != 3) return kZelError_None;
    const auto& sampling = frame->sampling;
    uint32_t code = UINT32_MAX;
    if (sampling[1] >> 4 == 1 && sampling[2] >> 4 == 1) {
      if (sampling[0] == 0x21) code = 1;
      if (sampling[0] == 0x22) code = 2;
      if (sampling[0] == 0x41) code = 3;
    }
    Store(data_, prop::LosslessSampling, code);
    return kZelError_None;
  }

  CZelStream& stream_;
  CZelPropertyContainer& data_;
  CZelPropertyContainer* const options_;
  StreamSource file_;
  ByteSource* source_;  // of the TIFF structures: the file, or the Exif block of a HEIF file
  CMetaDataSetter setter_;

  uint8_t head_[kFileHeadSize] = {};
  ZelFileKind kind_ = kZelFileKind_Unknown;
  std::optional<ByteOrder> order_;  // none: the file has no TIFF header
  uint64_t tiffBase_ = 0;
  uint64_t ifdOffset_ = 0;
  JpegScan scan_;

  std::optional<HeifMetadata> heif_;  // also of a file that is no camera's
  std::optional<MemorySource> exifSource_;
};

// The block types of ZelReadMetadataFromBuffer.
enum BlockType : uint32_t {
  kBlock_Main = 0,
  kBlock_Exif = 1,
  kBlock_MakerNote = 2,
  kBlock_MakerNote2 = 3,
  kBlock_Records = 4
};

ZelError ReadBlock(CMetaDataSetter& setter, uint32_t type, ByteSource& source, CZelPropertyContainer& data) {
  if (type == kBlock_Records) {
    RecordsFound found;
    ReadMetadataRecords(setter, source, data, 0, source.length(), found);
    return found.Check(data);
  }
  if (type > kBlock_Records) return kZelError_None;
  const auto order = ByteOrderMarkAt(source, 0);
  if (!order) return kZelError_None;
  const auto kind = static_cast<ZelFileKind>(data.GetOr(prop::FileKind, 0));
  setter.Setup(kind, *order, 0, source, data);
  const IfdGroup group = type == kBlock_Main   ? IfdGroup::Ifd0
                         : type == kBlock_Exif ? IfdGroup::Exif
                                               : IfdGroup::MakerNote;
  ReadIfd(setter, group, *order, 8);
  return kZelError_None;
}

}  // namespace
}  // namespace zel

ZelError ZelReadFileMetadata(CZelStream* stream, CZelPropertyContainer* data, CZelPropertyContainer* options) {
  if (!stream || !data) return kZelError_NullPointer;
  return Guarded([&] {
    const OpenScope open(*stream);
    const PrefetchScope prefetch(*stream);
    return FileReader(*stream, *data, options).Read();
  });
}

ZelError ZelReadMetadataFromBuffer(uint32_t count, const uint32_t* types, const uint32_t* sizes, void* const* blocks,
                                   CZelPropertyContainer* data) {
  if (!data || (count != 0 && (!types || !sizes || !blocks))) return kZelError_NullPointer;
  return Guarded([&]() -> ZelError {
    CMetaDataSetter setter;
    std::deque<MemorySource> sources;  // the setter looks back at the last one
    ZelError status = kZelError_None;
    for (uint32_t i = 0; i < count; ++i)
      status = ReadBlock(setter, types[i], sources.emplace_back(ByteView(blocks[i], sizes[i])), *data);
    return status != kZelError_None ? status : setter.FinishBlockMetadata();
  });
}
