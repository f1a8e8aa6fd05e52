// Settings of the writer, and JPEG files.
#include "codec/files/exif_writer.h"

#include <algorithm>
#include <new>

#include "base/parallel.h"
#include "base/plane_memory.h"
#include "base/vectorised.h"
#include "codec/files/exif_writer_context.h"

namespace zel::codec {
namespace {

constexpr uint16_t kExifIfdTag = 34665;
constexpr uint32_t kJpeg = 6, kUncompressed = 1;

// Hands over the settings of one record. Both callers do this before the first row, so later
// changes to sampling or quality do not reach a picture that has begun.
CodecStatus Apply(const WriterRecord& record, JpegEncoderContext* encoder) {
  const CodecStatus status = JpegEncoderSetSampling(encoder, record.sampling);
  return Failed(status) ? status : JpegEncoderSetQuality(encoder, record.quality);
}

// The shift is the depth less 8: with 10 bits, 1023 >> 2 gives 255. Samples must stay within their
// depth, because the cast drops higher bits and 1024 >> 2 = 256 would become 0.
ZEL_VECTORISED void NarrowRow(const uint16_t* from, uint8_t* to, uint64_t samples, uint32_t shift) {
  for (uint64_t i = 0; i < samples; ++i) to[i] = static_cast<uint8_t>(from[i] >> shift);
}

// Hands rows to the encoder, deep samples with their upper 8 bits.
CodecStatus EncodeRows(JpegEncoderContext* encoder, const ZelComplibPixelBuffer& image, uint32_t rows) {
  if (image.bitsPerSample == 8) return JpegEncoderWriteRows(encoder, image, rows);
  if (image.bitsPerSample < 9 || image.bitsPerSample > 16) return kCodecNotSupported;
  const uint64_t samples = uint64_t{image.width} * image.components;
  // Room for the rows of this band only, packed without padding. It is freed on return.
  const auto memory = MakePlaneBuffer<uint8_t>(samples * rows);
  // Each row has its own stretch of the buffer, so the threads need no lock. Row 0 is the first
  // row of the band, not of the picture.
  const ZelError result = ParallelRows(static_cast<int32_t>(rows), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) {
      NarrowRow(reinterpret_cast<const uint16_t*>(image.Row(static_cast<uint64_t>(y))),
                memory.get() + samples * static_cast<uint64_t>(y), samples, image.bitsPerSample - 8);
    }
  });
  if (result != kZelError_None) return kCodecFailed;
  // Width and height stay those of the whole picture. Only the fields that describe samples and
  // memory change to fit the packed copy.
  ZelComplibPixelBuffer narrow = image;
  narrow.bitsPerSample = 8;
  narrow.bitsPerPixel = 8 * image.components;
  narrow.stride = static_cast<uint32_t>(samples);
  narrow.data = memory.get();
  narrow.byteSize = samples * rows;
  return JpegEncoderWriteRows(encoder, narrow, rows);
}

// The tags behind the name "Exif", as a segment holds them.
CodecStatus MakeExifBlock(ExifWriterContext& writer) {
  std::vector<uint8_t> tags;
  // The tags are gone after this call even if it fails, so a block can be made only once for each
  // writer.
  if (const CodecStatus status = ExifFlushRootIfd(writer, tags); Failed(status)) return status;
  writer.exif_block.assign({'E', 'x', 'i', 'f', 0, 0});
  writer.exif_block.insert(writer.exif_block.end(), tags.begin(), tags.end());
  return kCodecOk;
}

CodecStatus WriteExifSegment(ExifWriterContext& writer) {
  IfdNode *root = nullptr, *exif = nullptr;
  CodecStatus status = ExifGetRootIfd(&writer, root);
  if (Failed(status)) return status;
  // Inserting replaces an entry with the same tag, so these values override what the caller may
  // have set.
  root->AddShort(531, 1);
  root->AddShort(296, 2);
  // Returns the Exif IFD that the caller has already filled, or makes an empty one.
  status = root->GetSubIfd(kExifIfdTag, exif);
  if (Failed(status)) return status;
  // The fourth byte is the zero that ends the string literal.
  exif->AddEntry(37121, 7, 4, "\1\2\3");  // luma, two differences, nothing
  status = MakeExifBlock(writer);
  if (Failed(status)) return status;
  // The length field of a JPEG segment has 16 bits and counts its own two bytes, which leaves
  // 65535 - 2 = 65533 for the block. A thumbnail that is too large shows up here, with the first
  // band of the picture, and not when it is added.
  return writer.exif_block.size() > 65533 ? kCodecCorrupt : kCodecOk;
}

CodecStatus WriteJpegImage(ExifWriterContext& writer, const ZelComplibPixelBuffer& image, uint32_t rows) {
  JpegEncoderContext* encoder = writer.encoder.get();
  WriterRecord& record = writer.records[0];
  // The first band also writes all that precedes the rows: the Exif segment, the added segments,
  // then the settings and size of the picture.
  if (record.rows_written == 0) {
    // JPEG stores both dimensions in 16 bits.
    if (image.width > 65535 || image.height > 65535) return kCodecBadParameter;
    if (writer.tags_written) return kCodecWrongState;  // an earlier attempt failed
    CodecStatus status = WriteExifSegment(writer);
    if (!Failed(status)) {
      status = JpegEncoderWriteSegment(encoder, 0xFFE1, writer.exif_block.data(),
                                       static_cast<uint32_t>(writer.exif_block.size()));
    }
    for (const AppSegment& segment : writer.segments) {
      if (Failed(status)) break;
      status = JpegEncoderWriteSegment(encoder, segment.marker, segment.data.data(),
                                       static_cast<uint32_t>(segment.data.size()));
    }
    if (!Failed(status)) status = Apply(record, encoder);
    if (!Failed(status)) status = JpegEncoderSetImageSize(encoder, image.width, image.height);
    if (Failed(status)) return status;
    // Later bands must repeat this height, which ExifWriteImage checks.
    record.height = image.height;
  }
  const CodecStatus status = EncodeRows(encoder, image, rows);
  // Only bands that were written count. If the first one fails the number stays 0, and the next
  // call stops at the test of tags_written.
  if (!Failed(status)) record.rows_written += rows;
  return status;
}

}  // namespace

void ExifWriterDeleter::operator()(ExifWriterContext* writer) const {
  writer->magic = 0;
  delete writer;
}

// Creates no file; ExifSetMode does that. A writer for the block alone gets its mode here, so it
// needs no path, and a later ExifSetMode answers kCodecWrongState. `out` changes only on success.
CodecStatus ExifOpen(const std::u16string& path, uint32_t mode, ExifWriter& out) {
  const bool block_only = (mode & kExifBlockOnly) != 0;
  if (path.empty() && !block_only) return kCodecBadHandle;
  ExifWriter writer(new ExifWriterContext);
  writer->path = path;
  // Must be set before ExifSetMode, which would otherwise create a JPEG file.
  writer->block_only = block_only;
  if (block_only) {
    if (const CodecStatus status = ExifSetMode(writer.get(), kExifWriteJpeg); Failed(status)) return status;
  }
  out = std::move(writer);
  return kCodecOk;
}

// Takes the writer over, so it is destroyed on return whatever the status.
CodecStatus ExifClose(ExifWriter writer) {
  if (!IsWriter(writer.get())) return kCodecBadHandle;
  CodecStatus status = kCodecOk;
  if (writer->encoder) status = JpegEncoderClose(std::move(writer->encoder));
  if (writer->file.IsOpen()) {
    const CodecStatus closed = writer->file.Close();
    // The file is closed in either case. Missing rows outrank the result of closing: 60 rows of
    // 100 give kCodecFailed. With no picture begun both numbers are 0 and the result of closing
    // counts.
    status = writer->records[0].rows_written < writer->records[0].height ? kCodecFailed : closed;
  }
  return status;
}

CodecStatus ExifSetMode(ExifWriterContext* writer, uint32_t mode) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  // Mode 3 is accepted too, but opens nothing and leaves the compression of both records at 0,
  // which ExifWriteImage refuses.
  if (mode != 3 && mode != kExifWriteTiff && mode != kExifWriteJpeg) return kCodecBadParameter;
  if (writer->mode != 0) return kCodecWrongState;  // would lose the open file
  if (mode == kExifWriteJpeg) {
    if (!writer->block_only) {
      if (const CodecStatus status = JpegEncoderCreateFile(writer->path, writer->encoder); Failed(status))
        return status;
    }
    for (WriterRecord& record : writer->records) record.compression = kJpeg;
  } else if (mode == kExifWriteTiff) {
    if (!writer->file.Open(writer->path, FileMode::Create)) return kCodecSourceNotOpened;
    for (WriterRecord& record : writer->records) record.compression = kUncompressed;
  }
  // Set last, so that a file that could not be created leaves the mode at 0 and the call can be
  // repeated.
  writer->mode = mode;
  return kCodecOk;
}

CodecStatus ExifSetCompression(ExifWriterContext* writer, uint32_t code, uint32_t index) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  if (index > 1) return kCodecBadParameter;
  WriterRecord& record = writer->records[index];
  // Once the picture has a compression, only a TIFF writer may change it. The code itself is not
  // checked here: ExifWriteImage refuses all but 6 and 1.
  if (index == 0 && record.compression != 0 && writer->mode != kExifWriteTiff) return kCodecBadParameter;
  record.compression = code;
  return kCodecOk;
}

CodecStatus ExifSetPhotometric(ExifWriterContext* writer, uint32_t photometric, uint32_t index) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  if (index > 1 || (photometric > 2 && photometric != 5)) return kCodecBadParameter;
  writer->records[index].photometric = photometric;
  if (index > 0) return kCodecFailed;
  IfdNode* root = nullptr;
  const CodecStatus status = ExifGetRootIfd(writer, root);
  // For the picture the value also becomes a tag of IFD0, so the call has to come before the tags
  // are written.
  if (!Failed(status)) root->AddShort(262, static_cast<uint16_t>(photometric));
  return status;
}

CodecStatus ExifSetSampling(ExifWriterContext* writer, uint32_t packed, uint32_t index) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  if (index > 1) return kCodecBadParameter;
  writer->records[index].sampling = packed;
  return kCodecOk;
}

CodecStatus ExifSetQuality(ExifWriterContext* writer, uint32_t quality, uint32_t index) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  if (index > 1) return kCodecBadParameter;
  writer->records[index].quality = quality;
  return kCodecOk;
}

CodecStatus ExifAddAppSegment(ExifWriterContext* writer, uint16_t marker, const void* data, uint32_t length) {
  if (!IsWriter(writer) || !data) return kCodecBadHandle;
  // At most 65533 bytes, the same limit as for the Exif segment.
  if (length == 0 || length >= 65534) return kCodecBadParameter;
  if (writer->records[0].compression == kUncompressed) return kCodecNoAccess;
  const auto* bytes = static_cast<const uint8_t*>(data);
  // The bytes are copied, so the caller may free them. Segments go out with the first band; one
  // added after that stays in the list.
  writer->segments.push_back({marker, {bytes, bytes + length}});
  return kCodecOk;
}

// Makes the tree on first use. The node belongs to the writer and, like all nodes below it, is
// destroyed when the tags are flushed, so callers must not keep pointers beyond that.
CodecStatus ExifGetRootIfd(ExifWriterContext* writer, IfdNode*& root) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  if (writer->tags_written) return kCodecWrongState;
  if (!writer->tags) writer->tags = std::make_unique<IfdTree>();
  root = &writer->tags->root();
  return kCodecOk;
}

CodecStatus ExifFlushRootIfd(ExifWriterContext& writer, std::vector<uint8_t>& block) {
  IfdNode* root = nullptr;
  // Makes sure there is a tree even if no tag was added.
  CodecStatus status = ExifGetRootIfd(&writer, root);
  if (!Failed(status)) status = writer.tags->Serialise(block);
  // Done on failure as well: the tags end here, and ExifGetRootIfd answers kCodecWrongState from
  // now on.
  writer.tags.reset();
  writer.tags_written = true;
  return status;
}

CodecStatus ExifGetExifBlock(ExifWriterContext* writer, const std::vector<uint8_t>*& block) {
  if (!IsWriter(writer)) return kCodecBadHandle;
  if (!writer->block_only) return kCodecWrongState;
  // Only the first call builds the block; later ones return the same bytes.
  if (!writer->tags_written) {
    if (const CodecStatus status = MakeExifBlock(*writer); Failed(status)) return status;
  }
  if (writer->exif_block.size() > 65536) return kCodecWriteFailed;  // no segment could hold it
  block = &writer->exif_block;
  return kCodecOk;
}

CodecStatus ExifWriteImage(ExifWriterContext* writer, const ZelComplibPixelBuffer& image, uint32_t rows,
                           uint32_t index) try {
  if (!IsWriter(writer) || !image.data) return kCodecBadHandle;
  if (index > 1) return kCodecBadParameter;
  if (index == 0 && writer->block_only) return kCodecWrongState;
  const uint32_t compression = writer->records[index].compression;
  if (compression == 0) return kCodecWrongState;
  if (compression != kJpeg && compression != kUncompressed) return kCodecNotSupported;
  // A thumbnail is written whole, so `rows` has no say in it.
  if (index == 1) return compression == kJpeg ? ExifEncodeThumbnail(writer, image) : WriteTiffThumbnail(*writer, image);
  const WriterRecord& record = writer->records[0];
  // The inner minimum keeps the difference from wrapping if a later band names a smaller height.
  // With 64 of 100 rows written 36 remain, and a band of 40 is refused.
  if (rows == 0 || rows > image.height - std::min(image.height, record.rows_written) ||
      (record.rows_written > 0 && image.height != record.height)) {
    return kCodecBadParameter;
  }
  if (compression == kUncompressed) return WriteTiffImage(*writer, image, rows);
  return writer->encoder ? WriteJpegImage(*writer, image, rows) : kCodecWrongState;
} catch (const std::bad_alloc&) {
  return kCodecOutOfMemory;
} catch (const CZelException&) {
  return kCodecOutOfMemory;  // from the work buffers
}

CodecStatus ExifEncodeThumbnail(ExifWriterContext* writer, const ZelComplibPixelBuffer& image) {
  if (!IsWriter(writer) || !image.data) return kCodecBadHandle;
  // The thumbnail travels inside the Exif segment, which goes out with the first band, so it must
  // be there before any row of the picture. A writer for the block alone has no such limit.
  if (!writer->block_only && (!writer->encoder || writer->records[0].rows_written > 0)) return kCodecWrongState;
  JpegEncoder encoder;
  std::vector<uint8_t> stream;
  CodecStatus status = JpegEncoderCreateMemory(encoder);
  if (!Failed(status)) status = Apply(writer->records[1], encoder.get());
  // Encoded completely before the tags are touched, so a failure up to here leaves no half-filled
  // IFD1.
  if (!Failed(status)) status = EncodeRows(encoder.get(), image, image.height);
  if (!Failed(status)) status = JpegEncoderCloseGetBuffer(std::move(encoder), stream);
  if (Failed(status)) return kCodecWriteFailed;

  IfdNode *root = nullptr, *ifd = nullptr;
  status = ExifGetRootIfd(writer, root);
  // Answers kCodecFailed if IFD1 exists already, which keeps a second thumbnail from mixing with
  // the first.
  if (!Failed(status)) status = root->GetNextIfd(ifd);
  // A rational of 720000 / 10000, which is 72.
  constexpr uint32_t kDotsPerInch[2] = {720000, 10000};
  if (Failed(status)) return status;
  ifd->AddShort(259, kJpeg);
  ifd->AddEntry(282, 5, 1, kDotsPerInch);
  ifd->AddEntry(283, 5, 1, kDotsPerInch);
  ifd->AddShort(296, 2);
  // The stream goes into the data area, and the entry will hold its offset. Running out of memory
  // here is only noted in the tree and surfaces when the tags are serialised.
  ifd->IfdAddDataEntry(513, static_cast<uint32_t>(stream.size()), stream.data());
  ifd->AddLong(514, static_cast<uint32_t>(stream.size()));
  return kCodecOk;
}

}  // namespace zel::codec
