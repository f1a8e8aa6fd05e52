// Writes camera-style picture files: JPEG with an Exif segment and thumbnail, or uncompressed TIFF. Open a writer, set
// its mode, add tags and segments, write the thumbnail if there is one, then the picture, and close it: the file is
// complete only when closing succeeded.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "codec/files/ifd_tree.h"
#include "codec/image_desc.h"
#include "codec/status.h"

namespace zel::codec {

struct ExifWriterContext;

struct ExifWriterDeleter {
  void operator()(ExifWriterContext* writer) const;
};
using ExifWriter = std::unique_ptr<ExifWriterContext, ExifWriterDeleter>;

inline constexpr uint32_t kExifBlockOnly = 2;  // no file: the Exif block is all that is wanted
enum : uint32_t { kExifWriteTiff = 4, kExifWriteJpeg = 5 };

CodecStatus ExifOpen(const std::u16string& path, uint32_t mode, ExifWriter& out);
// The first failure of finishing, flushing and closing the file.
CodecStatus ExifClose(ExifWriter writer);

// Creates the file. Once for each writer.
CodecStatus ExifSetMode(ExifWriterContext* writer, uint32_t mode);
// Index 0 is the picture, 1 the thumbnail.
CodecStatus ExifSetPhotometric(ExifWriterContext* writer, uint32_t photometric, uint32_t index);
CodecStatus ExifSetQuality(ExifWriterContext* writer, uint32_t quality, uint32_t index);
// IFD0. There is none once the tags are written.
CodecStatus ExifGetRootIfd(ExifWriterContext* writer, IfdNode*& root);

// Writes `rows` rows, which begin at image.data, of a picture of image.height rows; further calls continue it. Bands of
// a JPEG picture hold whole MCU rows. Samples above 8 bits enter a JPEG picture with their upper 8.
CodecStatus ExifWriteImage(ExifWriterContext* writer, const ZelComplibPixelBuffer& image, uint32_t rows,
                           uint32_t index);
// A JPEG thumbnail; it must come before the picture.
CodecStatus ExifEncodeThumbnail(ExifWriterContext* writer, const ZelComplibPixelBuffer& image);

// --- for completeness; the engine does without ---
CodecStatus ExifSetCompression(ExifWriterContext* writer, uint32_t code, uint32_t index);
CodecStatus ExifSetSampling(ExifWriterContext* writer, uint32_t packed, uint32_t index);
// A marker segment of a JPEG file, behind the Exif segment and in the order in which they are added.
CodecStatus ExifAddAppSegment(ExifWriterContext* writer, uint16_t marker, const void* data, uint32_t length);
// Ends the tags of a writer without a file. The block begins with "Exif" and stays with the writer.
CodecStatus ExifGetExifBlock(ExifWriterContext* writer, const std::vector<uint8_t>*& block);

}  // namespace zel::codec
