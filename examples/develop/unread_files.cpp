/*
 * Sorts a file by its leading bytes and, for JPEG and TIFF, by walking its segments or page
 * directories until some trait explains the refusal. WhyNotRead opens one File and hands it by
 * reference through KindOf to the check for that format. A null pointer coming back means that no
 * such trait was found, and becomes "damaged". Each read seeks to its own absolute offset, so the
 * checks share no position. A file that cannot be opened yields only zeros and ends as "damaged"
 * too.
 */
#include "unread_files.h"

#include <cstdint>
#include <fstream>

namespace {

// Whatever lies behind the end of the file reads as 0.
class File {
 public:
  explicit File(const std::string& path) : in_(path, std::ios::binary), little_(Has(0, "II")) {}

  bool Has(uint64_t at, const std::string& text) { return Bytes(at, text.size()) == text; }
  uint32_t Number(uint64_t at, size_t size) {
    const std::string bytes = Bytes(at, size);
    uint32_t number = 0;
    // In an "II" file the bytes 2A 00 are taken from the back, 00 and then 2A, which gives 42;
    // other files, JPEG among them, count from the front. The cast keeps bytes above 7F from
    // turning negative.
    for (size_t i = 0; i < size; ++i) number = number << 8 | static_cast<uint8_t>(bytes[little_ ? size - 1 - i : i]);
    return number;
  }
  // The read has to come first: one that falls short clears good().
  bool Reaches(uint64_t at) { return Bytes(at, 1), in_.good(); }

 private:
  std::string Bytes(uint64_t at, size_t size) {
    std::string bytes(size, '\0');
    // A read past the end leaves the stream failed, and without this every later seek and read
    // would do nothing.
    in_.clear();
    in_.seekg(static_cast<std::streamoff>(at)).read(bytes.data(), static_cast<std::streamsize>(size));
    return bytes;
  }

  // Stays declared before little_, whose initializer already reads from it.
  std::ifstream in_;
  const bool little_;
};

// These answer null for a kind that the engine reads.
const char* KindOfJpeg(File& file) {
  enum Marker {
    kBaseline = 0xC0,
    kProgressive = 0xC2,
    kHuffman = 0xC4,
    kArithmetic = 0xC9,
    kLastFrame = 0xCF,
    kScan = 0xDA
  };
  bool frame = false, huffmanTables = false, strayBytes = false;
  // The length counts its own two bytes but not the marker's: a segment at 2 with length 16 leads
  // to 20. Even a length of 0 moves on by 2, so the loop ends.
  for (uint64_t at = 2; file.Reaches(at + 3); at += 2 + file.Number(at + 2, 2)) {
    for (; file.Reaches(at) && file.Number(at, 1) != 0xFF; ++at) strayBytes = true;
    while (file.Number(at + 1, 1) == 0xFF) ++at;  // these may fill any gap
    const uint32_t marker = file.Number(at + 1, 1);
    if (marker < kBaseline || (marker == kScan && !frame)) return nullptr;
    if (marker == kScan && strayBytes) return huffmanTables ? "JPEG with stray bytes between its segments" : nullptr;
    if (marker == kScan) return huffmanTables ? nullptr : "JPEG without Huffman tables";
    huffmanTables |= marker == kHuffman;
    // C4 lies among the frame markers but holds tables. In a frame, the sample depth is at 4 and
    // the number of components at 9.
    if (marker > kLastFrame || marker == kHuffman || !file.Reaches(at + 9)) continue;
    if (marker >= kArithmetic) return "JPEG with arithmetic coding";
    // C9 and above have left already, so only C0 to C2 with 8 bits get past this.
    if (marker > kProgressive || file.Number(at + 4, 1) != 8) return "JPEG that is lossless or has more than 8 bits";
    if (file.Number(at + 9, 1) != 3) return "JPEG in grey or CMYK";
    frame = true;
  }
  return nullptr;
}

// The directory of one page of a TIFF file.
class TiffPage {
 public:
  TiffPage(File& file, uint64_t at) : file_(&file), first_(at + 2), end_(first_ + 12 * file.Number(at, 2)) {}

  // A link of 0, which ends the chain, gives first_ = 2 and fails here, as does any directory
  // inside the 8-byte header or without entries. The last 4 bytes are the link that Next follows.
  bool IsWhole() const { return first_ >= 10 && end_ > first_ && file_->Reaches(end_ + 3); }
  TiffPage Next() const { return {*file_, file_->Number(end_, 4)}; }

  uint32_t FirstValue(uint32_t tag, uint32_t otherwise) const {
    for (uint64_t entry = first_; entry < end_; entry += 12) {
      if (file_->Number(entry, 2) != tag) continue;
      const size_t size = file_->Number(entry + 2, 2) == 3 ? 2 : 4;
      // Three 16-bit values need 6 bytes, so the entry holds their offset; a single one sits in
      // the entry itself.
      const bool inEntry = size * file_->Number(entry + 4, 4) <= 4;
      const uint64_t at = inEntry ? entry + 8 : file_->Number(entry + 8, 4);
      return file_->Reaches(at + size - 1) ? file_->Number(at, size) : otherwise;
    }
    return otherwise;
  }

 private:
  File* file_;
  uint64_t first_, end_;
};

const char* KindOfTiff(File& file) {
  enum Tag {
    kBits = 258,
    kCompression = 259,
    kColours = 262,
    kBitOrder = 266,
    kStrips = 273,
    kSamples = 277,
    kPlanes = 284,
    kTileWidth = 322,
    kSampleFormat = 339
  };
  enum Compression { kNone = 1, kLzw = 5, kJpeg = 7, kPackBits = 32773 };
  enum Colours { kRgb = 2, kYCbCr = 6 };
  if (file.Number(2, 2) == 43) return "BigTIFF";
  const TiffPage page(file, file.Number(4, 4));
  if (!page.IsWhole()) return nullptr;
  // Absent tags take values that pass the checks below. A strip of 0 points at the "I" or "M" of
  // the header, which cannot look like old LZW.
  const uint32_t compression = page.FirstValue(kCompression, kNone), colours = page.FirstValue(kColours, kRgb),
                 bits = page.FirstValue(kBits, 8), strip = page.FirstValue(kStrips, 0);
  if (compression != kNone && compression != kLzw && compression != kJpeg && compression != kPackBits)
    return "TIFF with this compression";
  // LZW data start with the 9-bit code 256. Packed from the lowest bit up, it gives 00 and then an
  // odd byte; packed from the highest, it gives 80.
  if (compression == kLzw && file.Number(strip, 1) == 0 && file.Number(strip + 1, 1) % 2 == 1)
    return "TIFF with old LZW";
  if (colours != kRgb && colours != kYCbCr) return "TIFF in grey, CMYK or with a palette";
  if (colours == kYCbCr && compression != kNone && compression != kJpeg) return "TIFF with packed YCbCr";
  if (page.FirstValue(kSamples, 3) > 3) return "TIFF with transparency";
  if ((bits != 8 && bits != 16) || page.FirstValue(kSampleFormat, 1) != 1 || page.FirstValue(kBitOrder, 1) != 1)
    return "TIFF with samples other than plain whole numbers of 8 or 16 bits";
  if (page.FirstValue(kPlanes, 1) == 2) return "TIFF with separate planes";
  if (page.FirstValue(kTileWidth, 0) != 0) return "TIFF with tiles";
  // Follows two links at most, so a chain that loops cannot hang it.
  return page.Next().IsWhole() && page.Next().Next().IsWhole() ? "TIFF with more than two pages" : nullptr;
}

const char* KindOf(File& file) {
  // Tested before "II" and "MM", as a file with one of these marks may begin with those too and
  // would go to the TIFF check.
  const bool raw =
      file.Has(8, "OR\2") || file.Has(8, "orx ") || file.Has(8, "\xBA\xB0\xAC\xBB") || file.Has(6, "HEAPVCDR");
  if (raw || !file.Reaches(0)) return nullptr;
  if (file.Has(0, "\xFF\xD8")) return KindOfJpeg(file);
  if (file.Has(0, "II") || file.Has(0, "MM")) return KindOfTiff(file);
  return file.Has(8, "heix") ? nullptr : "no JPEG, TIFF or RAW file, nor the HEIF file of a camera";
}

}  // namespace

std::string WhyNotRead(const std::string& path) {
  File file(path);
  // Has to precede KindOf, which takes "orx " at 8 for a readable kind and would leave only
  // "damaged".
  if (file.Has(4, "ftyporx ")) return "OR3 with RAW data that are compressed, which is not supported, or damaged";
  const char* kind = KindOf(file);
  return kind ? std::string("of a kind that is not supported: ") + kind : "damaged";
}
