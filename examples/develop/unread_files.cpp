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
    for (size_t i = 0; i < size; ++i) number = number << 8 | static_cast<uint8_t>(bytes[little_ ? size - 1 - i : i]);
    return number;
  }
  bool Reaches(uint64_t at) { return Bytes(at, 1), in_.good(); }

 private:
  std::string Bytes(uint64_t at, size_t size) {
    std::string bytes(size, '\0');
    in_.clear();
    in_.seekg(static_cast<std::streamoff>(at)).read(bytes.data(), static_cast<std::streamsize>(size));
    return bytes;
  }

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
  bool huffmanTables = false;
  for (uint64_t at = 2; file.Number(at, 1) == 0xFF; at += 2 + file.Number(at + 2, 2)) {
    const uint32_t marker = file.Number(at + 1, 1);
    if (marker == kScan) return huffmanTables ? nullptr : "JPEG without Huffman tables";
    huffmanTables |= marker == kHuffman;
    if (marker < kBaseline || marker > kLastFrame || marker == kHuffman || !file.Reaches(at + 9)) continue;
    if (marker >= kArithmetic) return "JPEG with arithmetic coding";
    if (marker > kProgressive || file.Number(at + 4, 1) != 8) return "JPEG that is lossless or has more than 8 bits";
    if (file.Number(at + 9, 1) != 3) return "JPEG in grey or CMYK";
  }
  return nullptr;
}

const char* KindOfTiff(File& file) {
  enum Tag { kCompression = 259, kColours = 262, kSamples = 277, kPlanes = 284, kTileWidth = 322 };
  enum Compression { kNone = 1, kLzw = 5, kJpeg = 7, kPackBits = 32773 };
  enum Colours { kRgb = 2, kYCbCr = 6 };
  if (file.Number(2, 2) == 43) return "BigTIFF";
  const uint64_t directory = file.Number(4, 4);
  for (uint64_t entry = directory + 2, left = file.Number(directory, 2); left > 0 && file.Reaches(entry + 11);
       --left, entry += 12) {
    const uint32_t tag = file.Number(entry, 2), value = file.Number(entry + 8, file.Number(entry + 2, 2) == 3 ? 2 : 4);
    if (tag == kCompression && value != kNone && value != kLzw && value != kJpeg && value != kPackBits)
      return "TIFF with this compression";
    if (tag == kColours && value != kRgb && value != kYCbCr) return "TIFF in grey, CMYK or with a palette";
    if (tag == kSamples && value > 3) return "TIFF with transparency";
    if (tag == kPlanes && value == 2) return "TIFF with separate planes";
    if (tag == kTileWidth) return "TIFF with tiles";
  }
  return nullptr;
}

const char* KindOf(File& file) {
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
  const char* kind = KindOf(file);
  return kind ? std::string("of a kind that is not supported: ") + kind : "damaged";
}
