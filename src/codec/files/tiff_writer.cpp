// Uncompressed TIFF files: the tag block first, then the rows in one strip.
#include <algorithm>
#include <cstring>

#include "base/parallel.h"
#include "base/plane_memory.h"
#include "codec/files/exif_writer_context.h"
#include "codec/files/tiff_rows.h"

namespace zel::codec {
namespace {

// A call packs at most this much at a time, 4 MiB, so the buffer stays small however tall the
// picture is; a single row that is larger still goes through whole.
constexpr uint64_t kBatchBytes = 4 << 20;

uint64_t RowBytes(const ZelComplibPixelBuffer& image) {
  // Rows are packed without stride padding, and the last partly used byte counts as a whole one:
  // 13 pixels of one bit give (13 + 7) / 8 = 2 bytes. The first factor is 64 bits wide, so the
  // product does not wrap in 32.
  return (uint64_t{image.bitsPerSample} * image.components * image.width + 7) / 8;
}

// Samples that fill their bytes, and pictures of single bits.
CodecStatus CheckFormat(const ZelComplibPixelBuffer& image) {
  if (image.components == 0 || image.components > 4 || image.width == 0 || image.height == 0) return kCodecBadParameter;
  const bool bilevel = image.bitsPerSample == 1 && image.components == 1;
  return bilevel || image.bitsPerSample == 8 || image.bitsPerSample == 16 ? kCodecOk : kCodecBadParameter;
}

// The tags that describe the pixels. A picture of one sample is black or white at zero.
CodecStatus WriteTags(ExifWriterContext& writer, const ZelComplibPixelBuffer& image) {
  const uint64_t row_bytes = RowBytes(image), bytes = row_bytes * image.height;
  // The 64 KiB taken off leave room for the tag block, which stands in front of the strip in the
  // same file.
  if (bytes > UINT32_MAX - (64U << 10)) return kCodecBadParameter;  // offsets have 32 bits
  if (image.components == 1) {
    const CodecStatus status = ExifSetPhotometric(&writer, image.bitsPerSample == 1 ? 0 : 1, 0);
    if (Failed(status)) return status;
  }
  const auto bits = static_cast<uint16_t>(image.bitsPerSample);
  const uint16_t depths[4] = {bits, bits, bits, bits};
  const bool large = image.width > 16383 || image.height > 16383;
  IfdNode* root = nullptr;
  CodecStatus status = ExifGetRootIfd(&writer, root);
  if (Failed(status)) return status;
  root->AddLong(256, image.width);
  root->AddLong(257, image.height);
  root->AddEntry(258, 3, std::min(image.components, 4U), depths);
  root->AddShort(259, 1);
  root->AddImageOffset(273, 0);
  root->AddShort(277, static_cast<uint16_t>(image.components));
  // Whichever value is taken, the picture stays one strip. The check above keeps bytes below
  // UINT32_MAX, so the quotient is never less than the height: 60000 bytes a row give 71582.
  root->AddLong(278, large ? static_cast<uint32_t>(UINT32_MAX / row_bytes) : image.height);
  root->AddLong(279, static_cast<uint32_t>(bytes));
  root->AddShort(296, 2);
  root->AddShort(284, 1);
  std::vector<uint8_t> block;
  status = ExifFlushRootIfd(writer, block);
  if (Failed(status)) return status;
  return writer.file.Write(block.data(), block.size()) == static_cast<int64_t>(block.size()) ? kCodecOk
                                                                                             : kCodecWriteFailed;
}

}  // namespace

// Can be called again and again with successive bands. The first call writes the tags from
// image.height, so that must be the height of the whole picture even when `rows` is smaller; later
// calls only append rows. Each call reads from row 0 of the descriptor it is given.
CodecStatus WriteTiffImage(ExifWriterContext& writer, const ZelComplibPixelBuffer& image, uint32_t rows) {
  if (!writer.file.IsOpen()) return kCodecWrongState;
  WriterRecord& record = writer.records[0];
  if (const CodecStatus status = CheckFormat(image); Failed(status)) return status;
  if (record.height == 0) {
    if (const CodecStatus status = WriteTags(writer, image); Failed(status)) return status;
    // Marks the tags as written. It is set only after success, so a failed WriteTags leaves the
    // record as it was.
    record.height = image.height;
  }
  // TIFF stores RGB (photometric 2) with red first while the buffer holds blue first, hence the
  // swap. Four components are copied in the order they have.
  const bool colour = record.photometric == 2 && image.components == 3;
  const uint64_t row_bytes = RowBytes(image);
  // Rows of 18000 bytes go out 4194304 / 18000 = 233 at a time. A row longer than the batch size
  // would give 0 and is raised to 1, so the loop below always advances.
  const auto batch = static_cast<uint32_t>(std::clamp<uint64_t>(kBatchBytes / row_bytes, 1, rows));
  const auto buffer = MakePlaneBuffer<uint8_t>(batch * row_bytes);
  for (uint32_t done = 0; done < rows;) {
    const uint32_t part = std::min(batch, rows - done);
    // Each row has its own place in the buffer, so the ranges can be filled in any order. The file
    // is written afterwards in one piece, which keeps the rows in sequence.
    const ZelError result = ParallelRows(static_cast<int32_t>(part), [&](int32_t begin, int32_t end) {
      for (auto y = static_cast<uint32_t>(begin); y < static_cast<uint32_t>(end); ++y) {
        const uint8_t* from = image.Row(done + y);
        uint8_t* to = buffer.get() + y * row_bytes;
        if (!colour) {
          std::memcpy(to, from, row_bytes);
        } else {
          (image.bitsPerSample == 8 ? SwapRow8 : SwapRow16)(from, to, image.width);
        }
      }
    });
    if (result != kZelError_None) return kCodecFailed;
    if (writer.file.Write(buffer.get(), part * row_bytes) != static_cast<int64_t>(part * row_bytes)) {
      return kCodecWriteFailed;
    }
    done += part;
    // Counted only after the batch has reached the file; any count above 0 makes
    // WriteTiffThumbnail refuse.
    record.rows_written += part;
  }
  return kCodecOk;
}

// Must come before the first rows of the main picture. It writes nothing to the file itself but
// fills the directory behind the root one.
CodecStatus WriteTiffThumbnail(ExifWriterContext& writer, const ZelComplibPixelBuffer& image) {
  if (writer.records[0].rows_written > 0) return kCodecWrongState;
  if (const CodecStatus status = CheckFormat(image); Failed(status)) return status;
  const uint64_t row_bytes = RowBytes(image), bytes = row_bytes * image.height;
  if (bytes > UINT32_MAX / 2) return kCodecBadParameter;
  std::vector<uint8_t> pixels(bytes);
  for (uint32_t y = 0; y < image.height; ++y) {
    uint8_t* to = pixels.data() + y * row_bytes;
    // Unlike the main picture, three components are swapped here whatever the record's photometric
    // value says, since tag 262 below is set to RGB for them.
    if (image.components == 3) {
      (image.bitsPerSample == 8 ? SwapRow8 : SwapRow16)(image.Row(y), to, image.width);
    } else {
      std::memcpy(to, image.Row(y), row_bytes);
    }
  }
  const auto bits = static_cast<uint16_t>(image.bitsPerSample);
  const uint16_t depths[4] = {bits, bits, bits, bits};
  // A TIFF rational is a numerator and a denominator: 720000 / 10000 = 72.
  constexpr uint32_t kDotsPerInch[2] = {720000, 10000};
  IfdNode *root = nullptr, *ifd = nullptr;
  CodecStatus status = ExifGetRootIfd(&writer, root);
  if (!Failed(status)) status = root->GetNextIfd(ifd);
  if (Failed(status)) return status;
  ifd->AddLong(256, image.width);
  ifd->AddLong(257, image.height);
  ifd->AddEntry(258, 3, image.components, depths);
  ifd->AddShort(259, 1);
  ifd->AddShort(262, image.components == 1 ? 1 : 2);
  ifd->IfdAddDataEntry(273, static_cast<uint32_t>(bytes), pixels.data());
  ifd->AddShort(277, static_cast<uint16_t>(image.components));
  ifd->AddLong(278, image.height);
  ifd->AddLong(279, static_cast<uint32_t>(bytes));
  ifd->AddEntry(282, 5, 1, kDotsPerInch);
  ifd->AddEntry(283, 5, 1, kDotsPerInch);
  ifd->AddShort(284, 1);
  ifd->AddShort(296, 2);
  return kCodecOk;
}

}  // namespace zel::codec
