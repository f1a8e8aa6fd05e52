// The smallest complete photo file of each kind that the engine opens. Tests change what they need and compare the
// places that the writers report; the pictures inside are real and decode.
#pragma once

#include "tests/support/jpeg_data.h"
#include "tests/support/tiff_file.h"

namespace zel::test {

// What cameras record about a shot, in the Exif parts of all kinds.
struct ShotOptions {
  std::string make = "OSTRA";  // only notes of this make are read
  std::string model = "Test Camera";
  std::string software;  // none when empty
  std::string date = "2020:01:02 03:04:05";
  uint32_t orientation = 1;
  uint32_t iso = 400;
  uint32_t exposureTime[2] = {1, 250};  // seconds, as a fraction
  uint32_t fNumber10 = 56, focalLength = 50;
  uint32_t modelID = 0x80000424;
  uint32_t width = 64;  // of the main image
  uint32_t height = 48;
  uint32_t border[4] = {2, 2, 61, 45};  // left, top, right, bottom of the valid area; right and bottom 0: all of it
  std::vector<uint32_t> thumbnailArea;  // left, right, top, bottom
  std::vector<uint32_t> toldSize;       // width and height in the first IFD, which other programs leave as they were
  Ifd moreMakerNote;                    // further tags for the maker note
  uint32_t pattern = 2;                 // of the colour filter, 1 to 4 as Sensor has it; 5 infrared
  std::vector<uint8_t> frame;           // RAW data of OR2 and TIFF files in the place of those of a mosaic
  std::vector<uint8_t> preview, thumbnail;  // JPEG streams inside OR2 and OR3 files; grey pictures when empty
  Ifd rawTags;                              // further tags for the IFD of the RAW data of OR2 files
  int64_t makerNoteRecordedAt = -1;         // where the note says it stood; -1: where it stands
  ByteOrder order = ByteOrder::Little;
  ByteOrder makerNoteOrder = ByteOrder::Little;
};

Ifd MainIfd(const ShotOptions& shot);  // make, model, orientation, resolution, software
Ifd ExifIfd(const ShotOptions& shot);  // exposure, date, size
Ifd MakerNoteIfd(const ShotOptions& shot);
std::vector<uint8_t> PreviewOf(const ShotOptions& shot);
std::vector<uint8_t> ThumbnailOf(const ShotOptions& shot);

struct JpegOptions {
  ShotOptions shot;
  bool withExif = true;
  bool withThumbnail = true;
  bool frameSegmentFirst = false;  // an APP0 segment before the Exif block
  bool withScan = true;
  int components = 3;
  std::vector<std::vector<uint8_t>> profileChunks;  // whole payloads of APP2 segments, in file order
  std::vector<uint8_t> picture, thumbnail;          // JPEG streams; grey pictures when empty
};
PhotoFile JpegPhoto(const JpegOptions& options = {});
// The payloads that carry `profile` in `count` chunks.
std::vector<std::vector<uint8_t>> ProfileChunks(std::span<const uint8_t> profile, uint32_t count);

struct TiffPictureOptions {
  uint32_t width = 32;
  uint32_t height = 24;
  uint32_t bits = 8;
  ByteOrder order = ByteOrder::Little;
  uint32_t strips = 1;
  std::vector<uint8_t> profile;
};
PhotoFile TiffPicture(const TiffPictureOptions& options = {});

// RAW data in a TIFF file of the older kind.
PhotoFile TiffRawPhoto(const ShotOptions& shot = {});

// Without a mosaic it is one with soft changes. `reduced`: the linear picture at an eighth of the size, red, green and
// blue of 16 bits side by side; without it there is a grey one of 8 bits.
PhotoFile Or2Photo(const ShotOptions& shot = {}, std::vector<uint16_t> mosaic = {},
                   const std::vector<uint16_t>& reduced = {});

struct Or3Options {
  ShotOptions shot;
  uint32_t frames = 1;
  bool movie = false;  // the second kind: one RAW track, no preview
  bool timedMetadata = true;
  bool sameSampleSizes = false;  // stored as one size for all samples of a track
  std::vector<std::string> brands = {"orx ", "isom"};
  std::vector<uint16_t> mosaic;             // of the main picture; else one with soft changes
  std::vector<uint16_t> secondMosaic = {};  // of the second photodiodes, in a fifth track
  uint8_t depth = 14;                       // bits of its samples
  std::vector<uint16_t> reduced = {};  // mosaic of the reduced picture, at half the size; else one with soft changes
  std::vector<uint32_t> reducedCrop = {};  // left, top, right and bottom of its valid area; else all of it
  uint32_t chunkSamples = 1;               // of a track that lie side by side
  std::vector<Ifd> frameNotes = {};        // what each frame tells about itself
  std::vector<uint8_t> lastRecord = {};    // behind those that cameras write into the timed metadata
};
PhotoFile Or3Photo(const Or3Options& options = {});

struct OrwOptions {
  uint32_t modelID = 0x80000168;
  uint32_t headerSize = 26;
  bool nested = false;  // the model id lies in a block inside the properties
};
PhotoFile OrwPhoto(const OrwOptions& options = {});

struct HeifOptions {
  uint32_t width = 32;
  uint32_t height = 24;
  uint32_t modelID = 0x80000424;
  std::string rating = "4";         // no rating packet when empty
  std::vector<uint8_t> exif;        // a TIFF block for other programs
  std::vector<uint8_t> cameraExif;  // the camera's own block
  bool withThumbnail = false;
  std::string majorBrand = "heix";
  std::vector<uint8_t> picture = std::vector<uint8_t>(64, 0x55);  // the coded data of the main one
  std::vector<std::vector<uint8_t>> properties;                   // further boxes that describe it
  uint8_t columns = 0;  // not 0: it is the first of so many parts, side by side; the others are not there
  std::vector<HeifOptions> others = {};  // pictures in the same file; their metadata stand in front
};
// Boxes only: sizes and metadata are real, the coded pictures are not, unless they are given.
PhotoFile HeifBoxes(const HeifOptions& options = {});

}  // namespace zel::test
