// What one walk over the boxes of an OR3 file finds: tracks with their sample tables, the places of the boxes that hold
// settings, thumbnail and stored recipe. Kept whole as kZelPropertyOR3ParseRecord; the RAW decoder and the writer of
// recipes read it there.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>

inline constexpr uint32_t kZelOR3TrackCount = 5;
inline constexpr uint32_t kZelOR3InlineSamples = 1024;
inline constexpr uint32_t kZelOR3ChunkMapEntries = 16;

// The header of the coded picture, one word for each of its fields.
struct ZelOR3PictureHeader {
  uint32_t version;
  uint32_t width;
  uint32_t height;
  uint32_t tileWidth;
  uint32_t tileHeight;
  uint32_t depth;
  uint32_t partCount;      // high and low half of byte 25
  uint32_t colorFilter;    // colour-filter pattern less 1
  uint32_t transformHigh;  // high and low half of byte 26
  uint32_t transformLow;
  uint32_t flag27Bit7;
  uint32_t flag27Bit6;
  uint32_t word28;
  uint32_t extended;  // 1 when further fields follow
  uint32_t extendedFlag;
  uint32_t extendedByte;
};
static_assert(sizeof(ZelOR3PictureHeader) == 64);

struct ZelOR3Track {
  uint32_t trackID;
  uint32_t width;
  uint32_t height;
  uint32_t sampleEntryPresent;
  uint32_t dataReferenceIndex;
  uint32_t entryWidth;
  uint32_t entryHeight;
  uint32_t horizontalResolution;
  uint32_t verticalResolution;
  uint32_t frameCount;
  uint8_t compressorName[32];
  uint32_t entryDepth;
  uint32_t extension1;
  uint32_t extension2;
  uint32_t pictureHeaderPresent;
  uint64_t pictureHeaderPosition;
  ZelOR3PictureHeader pictureHeader;
  uint32_t timedMetadataPresent;
  uint32_t timedMetadataReference;
  uint32_t timedMetadataValue;
  uint32_t chunkMapCount;
  uint32_t firstChunk[kZelOR3ChunkMapEntries];
  uint32_t samplesPerChunk[kZelOR3ChunkMapEntries];
  uint32_t descriptionIndex[kZelOR3ChunkMapEntries];
  uint32_t sampleCount;  // as the file gives it, also when the table below is shorter
  uint32_t sampleSizes[kZelOR3InlineSamples];
  uint32_t chunkCount;
  uint64_t chunkOffsets[kZelOR3InlineSamples];
  uint32_t cropLeft;
  uint32_t cropTop;
  uint32_t cropWidth;
  uint32_t cropHeight;
  uint64_t sampleSizeTablePosition;
  uint64_t chunkTablePosition;
  uint32_t fullWidth;
  uint32_t fullHeight;
};
static_assert(sizeof(ZelOR3Track) == 12704);
static_assert(offsetof(ZelOR3Track, pictureHeaderPosition) == 88);
static_assert(offsetof(ZelOR3Track, pictureHeader) == 96);
static_assert(offsetof(ZelOR3Track, sampleCount) == 368);
static_assert(offsetof(ZelOR3Track, sampleSizes) == 372);
static_assert(offsetof(ZelOR3Track, chunkCount) == 4468);
static_assert(offsetof(ZelOR3Track, chunkOffsets) == 4472);
static_assert(offsetof(ZelOR3Track, cropLeft) == 12664);
static_assert(offsetof(ZelOR3Track, fullWidth) == 12696);

struct ZelOR3CodecEntry {
  uint8_t version;
  uint8_t reserved[3];
  uint32_t a;
  uint32_t b;
  uint32_t trackID;
};

struct ZelOR3ParseRecord {
  uint32_t fileLength;
  uint32_t majorBrand;
  uint32_t minorVersion;
  uint8_t compatibleBrands[8];
  uint32_t padding1;
  ZelOR3Track tracks[kZelOR3TrackCount];  // track ID less 1
  uint64_t vmtOffsets[4];                 // TIFF blocks: main, Exif, maker note, GPS
  uint32_t thumbnailWidth;
  uint32_t thumbnailHeight;
  uint32_t thumbnailWord;
  uint32_t thumbnailSize;
  uint64_t thumbnailOffset;
  uint32_t recipeBoxIsLast;  // 1 when no other known box follows the stored recipe
  uint32_t recipeBoxSize;    // 0: the file holds no stored recipe
  uint64_t recipeBoxOffset;
  uint32_t recipeEnabled;
  uint32_t recipeSize;  // the recipe block inside the box
  uint64_t recipeOffset;
  uint8_t vctpVersion;
  uint8_t padding2[3];
  uint32_t vctpValue;  // 0 marks a RAW movie
  uint32_t vctpCount;
  ZelOR3CodecEntry vcdt[5];
  uint32_t padding3;
  uint64_t vmtaOffset;

  // The first entry without a kind names the track with the frames; without one it is the first track.
  const ZelOR3Track& MainMovieTrack() const {
    for (uint32_t i = 0; i < vctpCount && i < std::size(vcdt); ++i) {
      if ((vcdt[i].a & 0xFFF) != 0) continue;
      for (const ZelOR3Track& track : tracks)
        if (track.trackID != 0 && track.trackID == vcdt[i].trackID) return track;
      break;
    }
    return tracks[0];
  }
};
static_assert(sizeof(ZelOR3ParseRecord) == 63736);
static_assert(offsetof(ZelOR3ParseRecord, tracks) == 24);
static_assert(offsetof(ZelOR3ParseRecord, vmtOffsets) == 63544);
static_assert(offsetof(ZelOR3ParseRecord, thumbnailWidth) == 63576);
static_assert(offsetof(ZelOR3ParseRecord, recipeBoxIsLast) == 63600);
static_assert(offsetof(ZelOR3ParseRecord, recipeBoxSize) == 63604);
static_assert(offsetof(ZelOR3ParseRecord, recipeBoxOffset) == 63608);
static_assert(offsetof(ZelOR3ParseRecord, recipeEnabled) == 63616);
static_assert(offsetof(ZelOR3ParseRecord, recipeSize) == 63620);
static_assert(offsetof(ZelOR3ParseRecord, recipeOffset) == 63624);
static_assert(offsetof(ZelOR3ParseRecord, vctpVersion) == 63632);
static_assert(offsetof(ZelOR3ParseRecord, vctpValue) == 63636);
static_assert(offsetof(ZelOR3ParseRecord, vctpCount) == 63640);
static_assert(offsetof(ZelOR3ParseRecord, vcdt) == 63644);
static_assert(offsetof(ZelOR3ParseRecord, vmtaOffset) == 63728);
