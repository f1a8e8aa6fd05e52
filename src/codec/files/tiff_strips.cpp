/*
 * Delivers the rows of a TIFF picture from the top down, whichever way its strips are stored.
 * Create turns down what the readers cannot handle and picks an unpacker; ReadRows then takes one
 * of three paths: JPEG strips, subsampled YCC, or plain and packed rows that pass through Convert.
 * They share next_row_, from which the strip and the row within it are worked out, so
 * rows_per_strip must not be zero and strips needs an entry for each strip reached. Source and
 * picture are held by reference and have to outlive the object.
 */
#include "codec/files/tiff_strips.h"

#include <algorithm>
#include <cstring>

#include "codec/files/exif_reader.h"
#include "codec/files/tiff_packing.h"
#include "codec/files/tiff_rows.h"

namespace zel::codec {
namespace {

constexpr uint64_t kBatchBytes = 1 << 20;

enum : uint32_t { kWhiteIsZero = 0, kBlackIsZero = 1, kRgb = 2, kPalette = 3, kSeparated = 5, kYcc = 6, kLab = 8 };

uint32_t SampleBytes(const TiffPicture& picture) { return (picture.bits + 7) / 8; }

// Bytes in one row of blocks, which covers chroma_v picture rows. A width of 5 with 2 x 2
// subsampling needs 3 blocks of 4 + 2 bytes, so 18.
uint64_t YccUnitBytes(const TiffPicture& picture) {
  const uint64_t units = (uint64_t{picture.width} + picture.chroma_h - 1) / picture.chroma_h;
  return units * (uint64_t{picture.chroma_h} * picture.chroma_v + 2);
}

// Decides whether rows of this picture can be given as `wanted`. Grey with one sample passes even
// for kRgb, but it stays one sample per pixel. Convert relies on the palette case: an index is a
// whole byte there, with no other samples beside it.
CodecStatus CheckInterpretation(const TiffPicture& picture, uint32_t wanted) {
  const bool bytes = picture.bits == 8;
  switch (picture.photometric) {
    case kWhiteIsZero:
    case kBlackIsZero:
    case kSeparated:
    case kLab:
      // Nothing here turns inks or Lab values into colours.
      return wanted == kRgb && picture.samples > 1 ? kCodecNotSupported : kCodecOk;
    case kRgb:
      return wanted == kRgb && picture.samples >= 3 && picture.bits >= 8 ? kCodecOk : kCodecNotSupported;
    case kPalette:
      return wanted == kPalette || (wanted == kRgb && bytes && picture.samples == 1) ? kCodecOk : kCodecNotSupported;
    case kYcc:
      if (picture.compression == kTiffJpegStrips) return kCodecOk;
      if (picture.chroma_h == 0 || picture.chroma_v == 0) return kCodecCorrupt;
      return picture.compression == kTiffUncompressed && (wanted == kRgb || wanted == kYcc) && bytes &&
                     picture.samples == 3 && picture.chroma_h <= 4 && picture.chroma_v <= 4
                 ? kCodecOk
                 : kCodecNotSupported;
    case 4:
      return kCodecNotSupported;
    default:
      return kCodecCorrupt;
  }
}

}  // namespace

bool TiffSource::Read(uint64_t offset, void* to, uint64_t count) const {
  // Comparing count with what is left, after offset is known to be within size, avoids the
  // overflow that offset + count could have.
  if (offset > size || count > size - offset) return false;
  if (count == 0) return true;
  if (memory) {
    std::memcpy(to, memory + offset, count);
    return true;
  }
  return const_cast<CodecFile&>(file).ReadAt(offset, to, count) == static_cast<int64_t>(count);
}

// For a file the result points into `buffer` and holds only until that buffer is used again. The
// buffer grows but never shrinks, so its size says nothing about how many bytes are valid.
const uint8_t* TiffSource::View(uint64_t offset, uint64_t count, std::vector<uint8_t>& buffer) const {
  if (offset > size || count > size - offset) return nullptr;
  if (memory) return memory + offset;
  if (buffer.size() < count) buffer.resize(count);
  return Read(offset, buffer.data(), count) ? buffer.data() : nullptr;
}

uint64_t TiffPicture::RowBytes() const {
  // Below 8 bits this counts one bit per pixel, which fits because Create admits such pictures
  // only with a single 1-bit sample. A width of 10 gives 2 bytes.
  return bits < 8 ? (uint64_t{width} + 7) / 8 : uint64_t{width} * ((bits + 7) / 8) * samples;
}

TiffStrips::TiffStrips(const TiffSource& source, const TiffPicture& picture, uint32_t wanted)
    : source_(source), picture_(picture), wanted_(wanted) {}
// Defined here because the header only declares TiffRowSource, and unique_ptr needs the complete
// type to delete it.
TiffStrips::~TiffStrips() = default;

CodecStatus TiffStrips::Create(const TiffSource& source, const TiffPicture& picture, uint32_t wanted,
                               std::unique_ptr<TiffStrips>& out) {
  if (const CodecStatus status = CheckInterpretation(picture, wanted); Failed(status)) return status;
  if (picture.planar != 1 || picture.bits == 255) return kCodecNotSupported;
  // Samples of other depths are packed without gaps. Rows are read so only where each pixel is a single bit.
  const bool isOneBit = picture.bits == 1 && picture.samples == 1;
  if (picture.bits != 8 && picture.bits != 16 && !isOneBit) return kCodecNotSupported;
  if (picture.compression == kTiffJpegStrips && picture.bits != 8) return kCodecNotSupported;
  // Signed, floating-point and bit-reversed samples would give a wrong picture. JPEG streams have their own order.
  if (picture.sample_format != 1 && picture.sample_format != 4) return kCodecNotSupported;
  if (picture.fill_order != 1 && picture.compression != kTiffJpegStrips) return kCodecNotSupported;
  std::unique_ptr<TiffStrips> strips(new TiffStrips(source, picture, wanted));
  switch (picture.compression) {
    case kTiffUncompressed:
    case kTiffJpegStrips:
      break;
    case kTiffLzw:
      // Differences are undone in whole bytes or 16-bit samples, so predictor 2 cannot go with
      // 1-bit pixels.
      if (picture.predictor > 2 || (picture.predictor == 2 && picture.bits < 8)) return kCodecNotSupported;
      strips->packed_ = std::make_unique<LzwDecoder>();
      break;
    case kTiffPackBits:
      strips->packed_ = std::make_unique<PackBitsDecoder>();
      break;
    default:
      return kCodecNotSupported;
  }
  out = std::move(strips);
  return kCodecOk;
}

// Bytes that Convert writes for a row of this width. The readers compare it with the stride of the
// band before they write; a palette turned into colours needs 3 bytes for each index.
uint64_t TiffStrips::OutputBytes(uint32_t width) const {
  if (picture_.photometric == kPalette && wanted_ == kRgb) return uint64_t{width} * 3;
  if (picture_.bits < 8) return (uint64_t{width} + 7) / 8;
  return uint64_t{width} * SampleBytes(picture_) * picture_.samples;
}

// Turns one unpacked row into the engine's order. `step` is the distance between the source pixels
// taken, and only the RGB branch heeds it, which is enough because ReadReducedRows accepts nothing
// else.
CodecStatus TiffStrips::Convert(const uint8_t* row, uint8_t* to, uint32_t width, uint32_t step) const {
  const bool big = picture_.order == ByteOrder::Big && picture_.bits > 8;
  const uint64_t samples = uint64_t{width} * picture_.samples;
  if (picture_.photometric == kRgb) {
    if (step == 1 && picture_.samples == 3 && picture_.bits <= 16) {
      (picture_.bits <= 8 ? SwapRow8 : big ? ReverseRow16 : SwapRow16)(row, to, width);
      return kCodecOk;
    }
    if (picture_.bits > 16) return kCodecNotSupported;
    const uint32_t bytes = SampleBytes(picture_), pixel = bytes * picture_.samples;
    for (uint32_t x = 0; x < width; ++x, row += uint64_t{pixel} * step, to += pixel) {
      for (uint32_t s = 0; s < picture_.samples; ++s) {
        // Exchanges the first and third samples and leaves further ones in place: R, G, B, X
        // becomes B, G, R, X.
        const uint8_t* sample = row + bytes * (s < 3 ? 2 - s : s);
        if (bytes == 1) {
          to[s] = *sample;
        } else {
          StoreAs(to + 2 * s, LoadAs<uint16_t>(sample, picture_.order));
        }
      }
    }
    return kCodecOk;
  }
  if (picture_.photometric == kPalette && wanted_ == kRgb) {
    for (uint32_t x = 0; x < width; ++x, to += 3) {
      // An index beyond the palette comes out as black instead of reading past the table.
      const std::array<uint8_t, 3> colour =
          row[x] < picture_.colours.size() ? picture_.colours[row[x]] : std::array<uint8_t, 3>{};
      std::copy(colour.begin(), colour.end(), to);
    }
    return kCodecOk;
  }
  const bool grey = picture_.photometric <= kBlackIsZero;
  // Nothing is inverted when the caller asked for the picture's own interpretation. When it asked
  // for kRgb, 8-bit and 16-bit grey ends up with black as zero, and 1-bit pixels with white as
  // zero.
  const bool invert =
      grey && wanted_ != picture_.photometric &&
      (picture_.bits >= 8 ? picture_.photometric == kWhiteIsZero : picture_.photometric == kBlackIsZero);
  const uint64_t bytes = OutputBytes(width);
  if (big && picture_.bits <= 16) {
    SwapBytes16(row, to, samples);
  } else {
    std::memcpy(to, row, bytes);
  }
  if (invert) {
    // Flipping bytes also suits 16-bit samples, as the complement does not depend on byte order.
    for (uint64_t i = 0; i < bytes; ++i) to[i] = static_cast<uint8_t>(~to[i]);
  }
  return kCodecOk;
}

CodecStatus TiffStrips::ReadRows(const JpegImageDesc& band, uint32_t rows) {
  if (!band.data) return kCodecBadHandle;
  // next_row_ never passes the height here, so the subtraction cannot wrap.
  if (rows > picture_.height - next_row_ || band.width < picture_.width) return kCodecBadParameter;
  if (OutputBytes(picture_.width) > band.stride) return kCodecBadParameter;
  if (picture_.compression == kTiffJpegStrips) return ReadJpegRows(band, rows);
  if (picture_.photometric == kYcc) return ReadYccRows(band, rows);
  const uint64_t row_bytes = picture_.RowBytes();
  for (uint32_t done = 0; done < rows;) {
    const uint32_t strip = next_row_ / picture_.rows_per_strip, in_strip = next_row_ % picture_.rows_per_strip;
    // Plain rows are fetched up to 1 MiB at a time: rows of 3000 bytes come in batches of 349. A
    // row longer than that still gets a batch of one.
    const uint64_t batch_limit = std::max<uint64_t>(1, kBatchBytes / row_bytes);
    // A batch stops at the end of its strip, since the next strip may lie anywhere in the source.
    // Packed rows go one by one because buffer_ holds just one of them.
    const auto batch = static_cast<uint32_t>(
        std::min<uint64_t>({rows - done, picture_.rows_per_strip - in_strip, packed_ ? 1 : batch_limit}));
    const uint8_t* from = nullptr;
    if (packed_) {
      // The unpacker is started only at the first row of a strip; later rows, even in later calls,
      // continue from its state.
      if (in_strip == 0) {
        const TiffStrip& at = picture_.strips[strip];
        // A count that reaches beyond the source is cut; what is missing then shows while unpacking.
        const uint64_t bytes = at.offset < source_.size ? std::min<uint64_t>(at.bytes, source_.size - at.offset) : 0;
        // jpeg_bytes_ holds the packed strip when the source is a file. It cannot be buffer_,
        // which receives the unpacked rows while the decoder still reads from the strip.
        const uint8_t* data = source_.View(at.offset, bytes, jpeg_bytes_);
        if (!data) return kCodecReadFailed;
        if (!packed_->Begin(data, bytes)) return kCodecFailed;
      }
      if (buffer_.size() < row_bytes) buffer_.resize(row_bytes);
      if (!packed_->Read(buffer_.data(), row_bytes)) {
        return picture_.compression == kTiffPackBits ? kCodecReadFailed : kCodecFailed;
      }
      if (picture_.predictor == 2 && picture_.compression == kTiffLzw) {
        // Has to come before Convert, because the differences were taken between samples in the
        // file's order and arrangement.
        UndoDifferences(buffer_.data(), picture_.width, picture_.samples, picture_.bits, picture_.order);
      }
      from = buffer_.data();
    } else {
      from = source_.View(picture_.strips[strip].offset + in_strip * row_bytes, batch * row_bytes, buffer_);
      if (!from) return kCodecReadFailed;
    }
    for (uint32_t i = 0; i < batch; ++i, ++done, ++next_row_) {
      if (const CodecStatus status = Convert(from + i * row_bytes, band.Row(done), picture_.width, 1); Failed(status)) {
        return status;
      }
    }
  }
  return kCodecOk;
}

// next_row_ counts reduced rows here, so one object cannot mix these calls with ReadRows. A
// reduction of 2 takes rows 0, 4, 8 and so on; a height of 10 gives two rows, as the remainder is
// dropped. Rows are reached by position, which needs strips stored plainly.
CodecStatus TiffStrips::ReadReducedRows(const JpegImageDesc& band, uint32_t rows, uint32_t reduction) {
  if (!band.data) return kCodecBadHandle;
  if (picture_.compression != kTiffUncompressed || picture_.photometric != kRgb) return kCodecNotSupported;
  const uint32_t width = std::min(picture_.width >> reduction, band.width);
  if (rows > (picture_.height >> reduction) - next_row_ || OutputBytes(width) > band.stride) return kCodecBadParameter;
  const uint64_t row_bytes = picture_.RowBytes();
  for (uint32_t done = 0; done < rows; ++done, ++next_row_) {
    const uint32_t row = next_row_ << reduction;
    const TiffStrip& strip = picture_.strips[row / picture_.rows_per_strip];
    const uint8_t* from = source_.View(strip.offset + row % picture_.rows_per_strip * row_bytes, row_bytes, buffer_);
    if (!from) return kCodecReadFailed;
    if (const CodecStatus status = Convert(from, band.Row(done), width, 1U << reduction); Failed(status)) return status;
  }
  return kCodecOk;
}

// Blocks of luma samples, each followed by its two colour differences.
CodecStatus TiffStrips::ReadYccRows(const JpegImageDesc& band, uint32_t rows) {
  const uint32_t h = picture_.chroma_h, v = picture_.chroma_v;
  const uint64_t unit_bytes = YccUnitBytes(picture_);
  for (uint32_t done = 0; done < rows; ++done, ++next_row_) {
    const uint32_t in_strip = next_row_ % picture_.rows_per_strip;
    const TiffStrip& strip = picture_.strips[next_row_ / picture_.rows_per_strip];
    // Blocks start afresh with each strip, so the row of blocks is counted from the strip's first
    // row. Each of the v rows in it fetches the same bytes again.
    const uint8_t* unit = source_.View(strip.offset + in_strip / v * unit_bytes, unit_bytes, buffer_);
    if (!unit) return kCodecReadFailed;
    uint8_t* to = band.Row(done);
    for (uint32_t x = 0; x < picture_.width; ++x, to += 3) {
      const uint8_t* block = unit + uint64_t{x / h} * (h * v + 2);
      // With h = v = 2 a block is four lumas, cb, cr. Column 3 of strip row 5 lies in block 1 of
      // block row 2, with its luma at index 1 * 2 + 1 = 3 and the differences at 4 and 5. All
      // pixels of a block share them without interpolation.
      const uint8_t y = block[in_strip % v * h + x % h], cb = block[h * v], cr = block[h * v + 1];
      if (wanted_ == kRgb) {
        YccToBgr(y, cb, cr, to);
      } else {
        to[0] = y, to[1] = cb, to[2] = cr;
      }
    }
  }
  return kCodecOk;
}

// Puts the shared tables and the strip together into a stream of its own.
CodecStatus TiffStrips::OpenJpegStrip() {
  const TiffStrip& strip = picture_.strips[next_row_ / picture_.rows_per_strip];
  // A strip has to hold at least the two-byte markers that start and end a stream. Unlike packed
  // strips, one that reaches beyond the source is refused, not cut.
  if (strip.bytes < 4 || strip.offset > source_.size || strip.bytes > source_.size - strip.offset) {
    return strip.bytes < 4 ? kCodecNotSupported : kCodecReadFailed;
  }
  const bool tables = picture_.tables_bytes >= 4 && picture_.tables_offset <= source_.size &&
                      picture_.tables_bytes <= source_.size - picture_.tables_offset;
  const uint64_t head = tables ? picture_.tables_bytes - 2 : 2;  // without the EOI
  // The old decoder was created over jpeg_bytes_, so it goes before those bytes are replaced.
  jpeg_.reset();
  jpeg_bytes_.assign(head + strip.bytes, 0);
  // Supplies the start marker when there are no tables; otherwise the tables bring their own and
  // overwrite it.
  jpeg_bytes_[0] = 0xFF, jpeg_bytes_[1] = 0xD8;
  if (tables && !source_.Read(picture_.tables_offset, jpeg_bytes_.data(), head)) return kCodecReadFailed;
  uint8_t* body = jpeg_bytes_.data() + head;
  if (!source_.Read(strip.offset, body, strip.bytes)) return kCodecReadFailed;
  if (body[0] != 0xFF || body[1] != 0xD8) return kCodecNotSupported;
  // The strip's own start marker must go, as the joined stream already has one. Tables of 574
  // bytes and a strip of 1000 make 572 + 998 = 1570 bytes.
  jpeg_bytes_.erase(jpeg_bytes_.begin() + static_cast<ptrdiff_t>(head),
                    jpeg_bytes_.begin() + static_cast<ptrdiff_t>(head) + 2);
  CodecStatus status = JpegDecoderCreateFromMemory(jpeg_bytes_.data(), static_cast<int64_t>(jpeg_bytes_.size()),
                                                   kJpegSkipEndSearch, jpeg_);
  JpegSize size;
  uint32_t components = 0;
  if (!Failed(status)) status = JpegGetImageSize(jpeg_.get(), size);
  if (!Failed(status)) status = JpegGetComponentCount(jpeg_.get(), components);
  // Called on the first row of a strip, so this is the number of rows the strip has to supply. The
  // last strip may be shorter, and its stream may be taller than needed.
  const uint32_t rows = std::min(picture_.rows_per_strip, picture_.height - next_row_);
  if (!Failed(status) && (size.width != picture_.width || size.height < rows || components != picture_.samples))
    status = kCodecCorrupt;
  if (!Failed(status) && picture_.photometric != kYcc && components == 3) {
    // Keeps the decoder from treating the three components as luma and colour differences when the
    // TIFF tags say they are something else.
    status = JpegSetRawComponentOutput(jpeg_.get());
  }
  if (Failed(status)) jpeg_.reset();
  return status;
}

// Decodes straight into the caller's band, one strip's share at a time. jpeg_ lives on between
// calls, so a strip may be spread over several bands.
CodecStatus TiffStrips::ReadJpegRows(const JpegImageDesc& band, uint32_t rows) {
  for (uint32_t done = 0; done < rows;) {
    const uint32_t in_strip = next_row_ % picture_.rows_per_strip;
    if (in_strip == 0) {
      if (const CodecStatus status = OpenJpegStrip(); Failed(status)) return status;
    }
    if (!jpeg_) return kCodecFailed;  // an earlier call broke off
    const uint32_t part = std::min(rows - done, picture_.rows_per_strip - in_strip);
    if (const CodecStatus status = JpegDecodeRows(jpeg_.get(), band.Band(done, part), part); Failed(status)) {
      // next_row_ has not moved for this part. Within a strip, later calls therefore stop at the
      // null check above, while a failure on its first row lets the next call open the strip
      // again.
      jpeg_.reset();
      return status;
    }
    if (picture_.photometric == kRgb) {
      // The raw components arrive as R, G, B and are exchanged in place.
      for (uint32_t i = 0; i < part; ++i) SwapRow8(band.Row(done + i), band.Row(done + i), picture_.width);
    }
    done += part;
    next_row_ += part;
  }
  return kCodecOk;
}

}  // namespace zel::codec
