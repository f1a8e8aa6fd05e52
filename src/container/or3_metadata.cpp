/*
 * Turns the parse record of an OR3 file into image areas and settings. The boxes are parsed first,
 * then the embedded TIFF blocks are read, since the model and sensor data they supply shape the
 * image descriptions that follow. A photo and a movie take different tracks for their images. The
 * timed records of the selected frame come last, when model and file kind are already stored, and
 * their completeness decides the final status.
 */
#include "container/or3_metadata.h"

#include <memory>

#include "camera/model_groups.h"
#include "container/ifd.h"
#include "container/metadata_records.h"
#include "container/or3_boxes.h"
#include "container/store.h"

namespace zel {
namespace {

// The frame that the options select, if the file may have it.
uint32_t SelectedFrame(CZelPropertyContainer* options) {
  constexpr uint32_t kMostFrames = 1 << 20;  // half a day; more takes long to find in damaged tables
  uint32_t frame = 0;
  if (!options) return frame;
  uint8_t selection[1024];
  const auto take = [&](ZelPropertyID id, uint32_t size) {
    // A selection that cannot be fetched leaves the frame as it was, at first 0. So does one whose
    // index is not below its count, which rules out a count of 0.
    if (options->GetPropertyData(id, 0, size, selection) != kZelError_None) return;
    const ByteView view(selection, size);
    const auto count = view.Get<uint32_t>(0), index = view.Get<uint32_t>(12);
    if (index < count && index < kMostFrames) frame = index;
  };
  take(kZelPropertyFrameSelection, 16);
  // Taken second, so a valid movie selection replaces the other one.
  take(kZelPropertyMovieFrameSelection, 1024);
  return frame;
}

class Or3Reader {
 public:
  Or3Reader(CMetaDataSetter& setter, ByteSource& source, CZelPropertyContainer& data, uint32_t frame)
      : setter_(setter), source_(source), data_(data), frame_(frame) {}

  ZelError Read() {
    const ZelError status = ParseOr3Container(source_, *record_);
    // Leaves before anything is stored, so a file of another kind adds no properties.
    if (status != kZelError_None) return status;
    ReadTiff(record_->vmtOffsets[0], IfdGroup::Ifd0, kZelFileKind_OR3);
    ReadTiff(record_->vmtOffsets[1], IfdGroup::Exif, kZelFileKind_OR3);
    ReadTiff(record_->vmtOffsets[2], IfdGroup::MakerNote, kZelFileKind_OR3);
    const uint32_t model = data_.GetOr(prop::RecordedModelID, 0);
    // Parse only enlarged the track sizes; for these models the full size also replaces a larger
    // one. It has to happen before the movie frame is described, because DescribeSample copies the
    // track's width and height.
    if (record_->vctpValue == 0 && ZelIsGen100GroupModel(model))
      for (ZelOR3Track& track : record_->tracks)
        if (track.fullWidth != 0 && track.fullHeight != 0) {
          track.width = track.fullWidth;
          track.height = track.fullHeight;
        }
    if (record_->vctpValue == 0) {
      DescribeMovieFrame();
    } else {
      DescribePhoto();
    }
    Store(data_, prop::RawBitsPerSample, 14);
    const auto& r = *record_;
    Keep(CMetaDataSetter::Thumbnail, prop::ThumbnailImageArea,
         {1, kZelImageDataFormat_JPEG, 0, r.thumbnailOffset, r.thumbnailSize, r.thumbnailWidth, r.thumbnailHeight, 0, 0,
          r.thumbnailWidth, r.thumbnailHeight});
    // Stored after the sizes were adjusted, so readers of the property see the same ones as the
    // image areas.
    StoreBytes(data_, kZelPropertyOR3ParseRecord, record_.get(), sizeof *record_);
    return ReadTimedMetadata();
  }

 private:
  ZelImageAreaRecord DescribeSample(const ZelOR3Track& track, uint16_t format) {
    // A frame that the track does not have gives an area with offset and size 0.
    const auto [offset, size] = FindOr3Sample(source_, track, frame_);
    return {1, format, 0, offset, size, track.width, track.height, 0, 0, track.width, track.height};
  }

  void ReadTiff(uint64_t offset, IfdGroup group, ZelFileKind kind) {
    // The record starts zeroed, so 0 means that the box was not there.
    if (offset == 0) return;
    const auto order = ByteOrderMarkAt(source_, offset);
    if (!order) return;
    setter_.Setup(kind, *order, offset, source_, data_);
    ReadIfd(setter_, group, *order, offset + 8);
  }

  void Keep(CMetaDataSetter::Image which, Property<ZelImageAreaRecord> property, const ZelImageAreaRecord& image) {
    // Kept twice: in the setter for the finishing step, and as a property.
    setter_.images[which] = image;
    Store(data_, property, image);
  }

  void StoreMain(const ZelImageAreaRecord& main) {
    Keep(CMetaDataSetter::Main, prop::ImageArea, main);
    Store(data_, prop::FullImageArea, main);
  }

  void DescribeMovieFrame() {
    const auto& tracks = record_->tracks;
    // Must precede the timed records: the frame-info reader asks for this kind before it masks the
    // speed.
    Store(data_, prop::FileKind, kZelFileKind_RAWMovie);
    ReadTiff(record_->vmtaOffset, IfdGroup::MakerNote, kZelFileKind_RAWMovie);
    // The header holds the pattern less 1, so 0 becomes pattern 1.
    Store(data_, prop::ColorFilterPattern, tracks[0].pictureHeader.colorFilter + 1);
    ZelImageAreaRecord main = DescribeSample(record_->MainMovieTrack(), kZelImageDataFormat_OR3Track);
    // Comes before StoreMain, which writes the area to two properties, and before the reduced area
    // is derived from it.
    setter_.SetValidAreaFromSensor(main);
    StoreMain(main);
    Keep(CMetaDataSetter::Reduced, prop::ReducedImageArea, EighthOf(main));
  }

  void DescribePhoto() {
    const auto& tracks = record_->tracks;
    Store(data_, prop::FileKind, kZelFileKind_OR3);
    Store(data_, prop::ColorFilterPattern, tracks[2].pictureHeader.colorFilter + 1);
    Store(data_, prop::ReducedColorFilterPattern, tracks[1].pictureHeader.colorFilter + 1);

    ZelImageAreaRecord main = DescribeSample(tracks[2], kZelImageDataFormat_OR3Track);
    setter_.SetValidAreaFromSensor(main);
    StoreMain(main);
    if (tracks[4].trackID != 0) {
      // Takes format, size and valid area from the main image; only the place of its data differs.
      // It is stored only when the track really has this frame.
      ZelImageAreaRecord second = main;
      const auto [offset, size] = FindOr3Sample(source_, tracks[4], frame_);
      second.offset = offset;
      second.size = size;
      if (second.offset != 0 && second.size != 0) {
        Store(data_, prop::DualPhotodiodeImageArea, second);
        Store(data_, prop::HasDualPhotodiodeImage, 1);
      }
    }
    ZelImageAreaRecord reduced = DescribeSample(tracks[1], kZelImageDataFormat_OR3Track);
    // The reduced image has its own borders from the crop box of its track, in place of the whole
    // area that DescribeSample assumes.
    reduced.x = static_cast<int32_t>(tracks[1].cropLeft);
    reduced.y = static_cast<int32_t>(tracks[1].cropTop);
    reduced.validWidth = tracks[1].cropWidth;
    reduced.validHeight = tracks[1].cropHeight;
    Keep(CMetaDataSetter::Reduced, prop::ReducedImageArea, reduced);
    Keep(CMetaDataSetter::Preview, prop::PreviewImageArea, DescribeSample(tracks[0], kZelImageDataFormat_JPEG));
  }

  ZelError ReadTimedMetadata() {
    // Shared by all the tracks, so the required records may be spread over several of them.
    RecordsFound found;
    for (const ZelOR3Track& track : record_->tracks) {
      if (!track.timedMetadataPresent) continue;
      const auto [offset, size] = FindOr3Sample(source_, track, frame_);
      if (offset == 0 || offset >= source_.length()) continue;
      // The end may lie past the file; the walk cuts it to the source's length.
      ReadMetadataRecords(setter_, source_, data_, offset, offset + size, found);
    }
    const ZelError missing = found.Check(data_);
    // Stored only when no required record is missing, so the index also shows that the frame's
    // records were complete.
    if (missing == kZelError_None) Store(data_, prop::ParsedFrameIndex, frame_);
    return missing;
  }

  CMetaDataSetter& setter_;
  ByteSource& source_;
  CZelPropertyContainer& data_;
  const uint32_t frame_;
  // Left uninitialised, as ParseOr3Container clears it before use. On the heap because it takes
  // 63736 bytes.
  const std::unique_ptr<ZelOR3ParseRecord> record_ = std::make_unique_for_overwrite<ZelOR3ParseRecord>();
};

}  // namespace

ZelError ReadOr3Metadata(CMetaDataSetter& setter, ByteSource& source, CZelPropertyContainer& data,
                         CZelPropertyContainer* options) {
  return Or3Reader(setter, source, data, SelectedFrame(options)).Read();
}

}  // namespace zel
