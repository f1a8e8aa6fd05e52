// What one read of a file has learnt so far. The readers of IFDs and boxes fill it; finishing the descriptions and the
// maker-note conversion turn it into properties of the parse data.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "base/byte_source.h"
#include "property/image_area_record.h"

class CZelPropertyContainer;

namespace zel {

// The maker-note tags whose whole values the conversion works on.
inline constexpr uint16_t kMakerNoteTags[] = {
    0x0001, 0x0002, 0x0003, 0x0004, 0x0007, 0x000D, 0x0016, 0x001D, 0x0029, 0x002E, 0x0032, 0x0093,
    0x0097, 0x0098, 0x0099, 0x009A, 0x00A0, 0x00A1, 0x00A4, 0x00A5, 0x00A6, 0x00A7, 0x00A8, 0x00AA,
    0x00AB, 0x00AC, 0x4001, 0x4002, 0x4003, 0x4005, 0x4008, 0x4009, 0x4015, 0x4016, 0x4018, 0x4021,
    0x4026, 0x402E, 0x403A, 0x4031, 0x4033, 0x403F, 0x4047, 0x4049, 0x404C, 0x404D};

class CMetaDataSetter {
 public:
  // The images that a file may describe.
  enum Image { Thumbnail, Preview, Reduced, Main, Second, ImageCount };

  // Every TIFF block of a file sets its own place and order; what was read before stays.
  void Setup(ZelFileKind kind, ByteOrder order, uint64_t tiffBase, ByteSource& source, CZelPropertyContainer& data);
  bool IsSetUp() const { return source_ != nullptr; }

  ByteSource& source() const { return *source_; }
  CZelPropertyContainer& data() const { return *data_; }

  // Turns the descriptions into those that image servers use, converts the maker note and stores everything.
  // 12 when nothing was set up.
  ZelError FinishMetadata();
  // The same for blocks that a caller holds in memory: the maker note only.
  ZelError FinishBlockMetadata();

  // The value of a maker-note tag in little-endian order; empty when the file has none.
  ByteView MakerNoteValue(uint16_t tag) const;
  static bool Keeps(uint16_t makerNoteTag) { return SlotOf(makerNoteTag) < std::size(kMakerNoteTags); }
  // Takes over the value of a tag that is kept; a later value replaces an earlier one.
  void KeepMakerNoteValue(uint16_t tag, std::vector<uint8_t> value);

  // Whether the make is that of the cameras whose notes the engine reads.
  bool MadeByKnownCamera() const;
  // The part of the sensor that shows the picture, as the maker note tells; the whole image when it doesn't.
  void SetValidAreaFromSensor(ZelImageAreaRecord& image) const;

  // Whether `bytes` more may be read from this source for the values of entries. A crafted file can name the same large
  // value thousands of times; honest ones stay far below their own length.
  bool MayRead(uint64_t bytes);

  ZelFileKind kind = kZelFileKind_Unknown;
  ByteOrder order = ByteOrder::Little;
  ByteOrder makerNoteOrder = ByteOrder::Little;
  int64_t makerNoteCorrection = 0;  // added to the TIFF base for the values of a maker note that was moved
  uint64_t tiffBase = 0;            // offsets of IFDs and values count from here

  int32_t modelID = -1;
  uint32_t resolutionUnit = 0;
  uint32_t xResolution = 0;
  uint32_t yResolution = 0;
  uint32_t pixelWidth = 0;
  uint32_t pixelHeight = 0;
  ZelImageAreaRecord images[ImageCount] = {};
  std::optional<uint32_t> exifOffset;
  std::optional<uint32_t> interoperabilityOffset;
  bool tellsAdobeRgb = false;
  bool beginsWithSmallerForm = false;  // the first IFD calls its image a reduced one
  bool hasSubIfds = false;
  std::optional<uint32_t> makerNoteOffset;
  uint32_t makerNoteSize = 0;
  tagZelRect thumbnailArea = {};
  std::array<uint16_t, 17> sensor = {};  // sizes and borders of the sensor; word 0 is 0 when the file has none
  uint32_t makerNoteWord3F = 0;
  uint32_t rawDataOffset = 0;

 private:
  static size_t SlotOf(uint16_t makerNoteTag) {
    return static_cast<size_t>(std::ranges::find(kMakerNoteTags, makerNoteTag) - kMakerNoteTags);
  }
  void FinishRaw();
  void FinishTiffRaw();
  void FinishPicture();
  bool ThumbnailShowsMain();
  bool TakeThumbnailArea();  // false when the maker note tells none

  ByteSource* source_ = nullptr;
  CZelPropertyContainer* data_ = nullptr;
  uint64_t bytesRead_ = 0;
  std::array<std::vector<uint8_t>, std::size(kMakerNoteTags)> makerNoteValues_;
};

}  // namespace zel
