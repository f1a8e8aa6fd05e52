/*
 * Assembles whole photo files out of IFDs, JPEG streams and RAW frames. Small functions turn the
 * options of a shot into the main, EXIF and maker note directories, and the functions that return
 * a PhotoFile join these with pictures in the layout of each format. Beside the bytes, a PhotoFile
 * keeps in `places` the offset and size of named parts. Where a directory itself must state an
 * offset, the data go directly behind the 8-byte TIFF header, so that it is known beforehand.
 */
#include "tests/support/photo_files.h"

#include <numeric>

namespace zel::test {

Ifd MainIfd(const ShotOptions& shot) {
  Ifd ifd;
  ifd.Text(271, shot.make).Text(272, shot.model).Short(274, {shot.orientation});
  ifd.Rational(282, 300, 1).Rational(283, 300, 1).Short(296, {2});
  if (!shot.software.empty()) ifd.Text(305, shot.software);
  // Once toldSize is not empty it needs both numbers, width and height.
  if (!shot.toldSize.empty()) ifd.Long(256, {shot.toldSize[0]}).Long(257, {shot.toldSize[1]});
  return ifd;
}

Ifd ExifIfd(const ShotOptions& shot) {
  Ifd ifd;
  ifd.Rational(0x829A, shot.exposureTime[0], shot.exposureTime[1]);
  // The f-number is a fraction of tenths: 56 means f/5.6.
  ifd.Rational(0x829D, shot.fNumber10, 10).Short(0x8827, {shot.iso}).Text(0x9003, shot.date);
  ifd.Rational(0x920A, shot.focalLength, 1).Short(0xA001, {1}).Long(0xA002, {shot.width}).Long(0xA003, {shot.height});
  if (shot.iso > 65535) ifd.Long(0x8832, {shot.iso});  // the usual tag has no room for it
  return ifd;
}

Ifd MakerNoteIfd(const ShotOptions& shot) {
  // Starts from a copy of the caller's tags, such as those of LensRecord::AddTo, and leaves the
  // shot unchanged.
  Ifd ifd = shot.moreMakerNote;
  ifd.Long(0x0010, {shot.modelID});
  if (!shot.thumbnailArea.empty()) ifd.Short(0x0013, shot.thumbnailArea);
  const auto& b = shot.border;
  // The first number is the size of the tag in bytes, 34 for 17 numbers of 16 bits, and has to
  // change with their count.
  ifd.Short(0x00E0, {34, shot.width, shot.height, 1, 1, b[0], b[1], b[2], b[3], 0, 0, 0, 0, 0, 0, 0, 0});
  return ifd;
}

std::vector<uint8_t> PreviewOf(const ShotOptions& shot) {
  return shot.preview.empty() ? GreyJpeg(shot.width, shot.height) : shot.preview;
}
std::vector<uint8_t> ThumbnailOf(const ShotOptions& shot) {
  return shot.thumbnail.empty() ? GreyJpeg(160, 120) : shot.thumbnail;
}

std::vector<std::vector<uint8_t>> ProfileChunks(std::span<const uint8_t> profile, uint32_t count) {
  std::vector<std::vector<uint8_t>> chunks;
  // Rounded up, so that count chunks hold the whole profile: 10 bytes in 4 chunks give 3, 3, 3 and
  // 1. count must not be 0.
  const size_t step = (profile.size() + count - 1) / count;
  for (uint32_t i = 0; i < count; ++i) {
    ByteWriter out;
    out.PutText("ICC_PROFILE").Put<uint8_t>(0).Put(static_cast<uint8_t>(i + 1)).Put(static_cast<uint8_t>(count));
    // Short profiles can run out early: 5 bytes in 4 chunks give 2, 2, 1 and an empty one, whose
    // start would lie behind the end without this limit.
    const size_t from = std::min(profile.size(), i * step);
    out.PutBytes(profile.subspan(from, std::min(step, profile.size() - from)));
    chunks.push_back(out.Take());
  }
  return chunks;
}

PhotoFile JpegPhoto(const JpegOptions& options) {
  PhotoFile file;
  const auto picture = !options.picture.empty()
                           ? options.picture
                           : GreyJpeg(options.shot.width, options.shot.height, options.components, options.withScan);
  ByteWriter out(ByteOrder::Big);
  out.Put<uint16_t>(0xFFD8);
  if (options.frameSegmentFirst) {
    const uint8_t frame[] = {'J', 'F', 'I', 'F', 0, 1, 1, 1, 0, 72, 0, 72, 0, 0};
    out.PutBytes(JpegSegment(0xE0, frame));
  }
  if (options.withExif) {
    Ifd exif = ExifIfd(options.shot);
    exif.MakerNote(MakerNoteIfd(options.shot), options.shot.makerNoteRecordedAt);
    std::vector<Ifd> chain{MainIfd(options.shot).Sub(34665, exif)};
    if (options.withThumbnail) {
      chain.push_back(Ifd().Short(259, {6}).Data("thumbnail", 513, 514,
                                                 options.thumbnail.empty() ? GreyJpeg(160, 120) : options.thumbnail));
    }
    const PhotoFile tiff = WriteTiff(chain, {options.shot.order, options.shot.makerNoteOrder, {}});
    ByteWriter payload;
    payload.PutText("Exif").Put<uint16_t>(0).PutBytes(tiff.bytes);
    // Marker, length, "Exif" and two zeros take 10 bytes in front of the TIFF data. The size of
    // out must be read before the segment is appended: without the JFIF segment it is 2, and the
    // TIFF data begin at 12.
    file.TakeOver(tiff, out.size() + 10);
    file.places["exif"] = {out.size() + 10, tiff.bytes.size()};
    out.PutBytes(JpegSegment(0xE1, payload.bytes()));
  }
  for (const auto& chunk : options.profileChunks) out.PutBytes(JpegSegment(0xE2, chunk));
  // Skips the start marker of the picture, as out already has one in front of the metadata. A
  // picture from the options must therefore begin with that marker.
  out.PutBytes(std::span(picture).subspan(2));
  file.bytes = out.Take();
  file.places["main"] = {0, file.bytes.size()};
  return file;
}

PhotoFile TiffPicture(const TiffPictureOptions& options) {
  // Rounded up, so the last strip can be shorter: 10 rows in 4 strips give 3, 3, 3 and 1. There
  // can also be fewer strips than asked for: 5 rows give 2, 2 and 1.
  const uint32_t rows = (options.height + options.strips - 1) / options.strips;
  ByteWriter samples(options.order);
  for (uint32_t y = 0; y < options.height; ++y)
    for (uint32_t x = 0; x < options.width; ++x)
      for (uint32_t value : {x * 255 / options.width, y * 255 / options.height, 128u}) {
        if (options.bits == 16) {
          // The factor 257 repeats the byte in both halves, so that 8 and 16 bits show the same
          // picture: 128 becomes 32896.
          samples.Put(static_cast<uint16_t>(value * 257));
        } else {
          samples.Put(static_cast<uint8_t>(value));
        }
      }
  Ifd ifd;
  ifd.Long(256, {options.width}).Long(257, {options.height}).Short(258, {options.bits, options.bits, options.bits});
  ifd.Short(259, {1}).Short(262, {2}).Short(277, {3}).Long(278, {rows}).Short(284, {1});
  if (!options.profile.empty()) ifd.Bytes(34675, options.profile);
  if (options.strips == 1) {
    ifd.Data("main", 273, 279, samples.Take());
    return WriteTiff({ifd}, {options.order, options.order, {}});
  }
  // The picture comes directly behind the header, so that the places of its strips are known before the IFD is written.
  std::vector<uint32_t> offsets, sizes;
  const uint32_t rowBytes = options.width * 3 * options.bits / 8;
  for (uint32_t y = 0; y < options.height; y += rows) {
    offsets.push_back(8 + y * rowBytes);
    sizes.push_back(std::min(rows, options.height - y) * rowBytes);
  }
  ifd.Long(273, offsets).Long(279, sizes);
  PhotoFile file = WriteTiff({ifd}, {options.order, options.order, samples.Take()});
  file.places["main"] = {8, uint64_t{rowBytes} * options.height};
  return file;
}

PhotoFile TiffRawPhoto(const ShotOptions& shot) {
  const auto raw =
      !shot.frame.empty() ? shot.frame : LosslessJpeg(shot.width, shot.height, SampleMosaic(shot.width, shot.height));
  // The maker note tells the place of the RAW data: it lies in front of the IFDs.
  std::vector<uint8_t> extra{0xBA, 0xB0, 0xAC, 0xBB, 0, 0, 0, 0};
  extra.insert(extra.end(), raw.begin(), raw.end());
  // Keeps what follows at an even offset, as TIFF asks of its IFDs. The size noted in `places`
  // leaves this byte out.
  if (extra.size() % 2 != 0) extra.push_back(0);
  Ifd note = MakerNoteIfd(shot);
  // 8 bytes of TIFF header and the 8 that open `extra` put the RAW data at 16. This must agree
  // with places["main"] below.
  note.Long(0x0081, {16});
  Ifd main = MainIfd(shot);
  std::vector<uint8_t> triples(160 * 120 * 3);
  // The bytes count from 0 to 255 and start again, through all 57600 of the uncompressed preview.
  std::iota(triples.begin(), triples.end(), uint8_t{0});
  main.Long(256, {160}).Long(257, {120}).Data("preview", 273, 279, triples);
  main.Sub(34665, ExifIfd(shot).MakerNote(note, shot.makerNoteRecordedAt));
  PhotoFile file = WriteTiff({main}, {shot.order, shot.makerNoteOrder, extra});
  file.places["main"] = {16, raw.size()};
  return file;
}

PhotoFile Or2Photo(const ShotOptions& shot, std::vector<uint16_t> mosaic, const std::vector<uint16_t>& linear) {
  // The mosaic matters only while shot.frame is empty, since a given frame is stored as it is.
  if (mosaic.empty()) mosaic = SampleMosaic(shot.width, shot.height);
  Ifd main = MainIfd(shot);
  main.Long(256, {shot.width}).Long(257, {shot.height}).Data("preview", 273, 279, PreviewOf(shot));
  main.Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot), shot.makerNoteRecordedAt));
  Ifd thumbnail;
  thumbnail.Data("thumbnail", 513, 514, ThumbnailOf(shot));
  const uint32_t width = shot.width / 8, height = shot.height / 8;
  Ifd reduced;
  reduced.Long(256, {width}).Long(257, {height});
  // The sides of the reduced picture are an eighth, rounded down. Without `linear` it is an even
  // grey of 8 bits; otherwise `linear` has to hold three values for each of its pixels, which is
  // not checked here.
  if (linear.empty()) {
    reduced.Short(258, {8, 8, 8}).Data("reduced", 273, 279, std::vector<uint8_t>(size_t{width} * height * 3, 128));
  } else {
    const auto* bytes = reinterpret_cast<const uint8_t*>(linear.data());
    reduced.Short(258, {16, 16, 16}).Data("reduced", 273, 279, {bytes, bytes + linear.size() * 2});
  }
  Ifd raw = shot.rawTags;
  raw.Data("main", 273, 279, shot.frame.empty() ? LosslessJpeg(shot.width, shot.height, mosaic) : shot.frame);
  raw.Long(50656, {shot.pattern});
  // The position in the chain tells the pictures apart: preview, thumbnail, reduced picture, RAW
  // data. The last eight bytes given here come directly behind the TIFF header.
  return WriteTiff({main, thumbnail, reduced, raw}, {shot.order, shot.makerNoteOrder, {'O', 'R', 2, 0, 0, 0, 0, 0}});
}

PhotoFile OrwPhoto(const OrwOptions& options) {
  const auto preview = GreyJpeg(160, 107);
  const auto jpegSize = static_cast<uint32_t>(preview.size());
  ByteWriter out;
  out.PutText("II").Put(options.headerSize).PutText("HEAPVCDR").PutZeros(12);
  PhotoFile file;
  file.places["preview"] = {out.size(), jpegSize};
  out.PutBytes(preview);

  ByteWriter heap;  // its directory holds the model id in the place of a size
  // One entry of type, size and offset, then the offset of the directory itself: 0, as no data lie
  // in front of it.
  heap.Put<uint16_t>(1).Put<uint16_t>(0x5834).Put(options.modelID).Put<uint32_t>(0).Put<uint32_t>(0);
  if (options.nested) {
    const auto size = static_cast<uint32_t>(heap.size());
    // Wraps the first heap in a second one. The inner heap is its data, at offset 0 and `size`
    // long, so the outer directory begins at `size`, which is the closing number.
    heap.Put<uint16_t>(1).Put<uint16_t>(0x300B).Put(size).Put<uint32_t>(0).Put(size);
  }
  const auto heapSize = static_cast<uint32_t>(heap.size());
  out.PutBytes(heap.bytes());
  // Offsets count from the end of the header, 26 bytes into the file. The preview is therefore at
  // 0 and the heap at jpegSize.
  const auto directory = static_cast<uint32_t>(out.size() - 26);
  out.Put<uint16_t>(2);
  out.Put<uint16_t>(0x2007).Put(jpegSize).Put<uint32_t>(0);
  out.Put<uint16_t>(0x300A).Put(heapSize).Put(jpegSize);
  // The offset of the directory must be the last four bytes of the file, as a reader starts from
  // there.
  out.Put(directory);
  file.bytes = out.Take();
  return file;
}

}  // namespace zel::test
