// The decoder module for the pictures of OR3 files. It reads one plain form: all samples of the picture, row by row,
// as little-endian numbers of 16 bits. Everything else is refused, so that nobody takes noise for a picture.
#include <bit>
#include <cstring>
#include <new>

#include "ZelCore.h"
#include "plugin_api/orx_module.h"

// The four colours of the mosaic are four parts: a row of the module is two rows of the picture.
struct OrxPicture {
  uint32_t width, height, bitsPerSample;
  const uint8_t* data;
  uint64_t rowBytes() const { return uint64_t{width} * 4; }
  uint32_t rows() const { return height / 2; }
};

namespace {

static_assert(std::endian::native == std::endian::little);
constexpr uint32_t kParts = 4;

uint32_t Open(const OrxRecord* record, OrxPicture** picture) {
  *picture = nullptr;
  const uint32_t bits = record->bitsPerSample;
  if (record->partCount != kParts || bits < 9 || bits > 16) return kOrx_BadData;
  if (record->width == 0 || record->height == 0 || record->width % 2 || record->height % 2) return kOrx_BadData;
  *picture = new (std::nothrow) OrxPicture{record->width, record->height, bits, nullptr};
  return *picture ? kOrx_None : kOrx_OutOfMemory;
}

uint32_t GetInformation(OrxPicture* picture, uint32_t, uint32_t* units, uint32_t* rows) {
  *units = picture->width / 2;
  *rows = picture->rows();
  return kOrx_None;
}

// A little may follow the samples; coded data of another kind have another size.
uint32_t SetInput(OrxPicture* picture, const void* data, uint64_t bytes) {
  const uint64_t needed = picture->rowBytes() * picture->rows();
  if (!data || bytes < needed || bytes - needed >= picture->rowBytes()) return kOrx_BadData;
  picture->data = static_cast<const uint8_t*>(data);
  return kOrx_None;
}

uint32_t Prepare(OrxPicture* picture, uint32_t) { return picture->data ? kOrx_None : kOrx_BadData; }

// A quarter of the rows: their samples must fit into the precision that the file tells.
uint32_t DecodePart(OrxPicture* picture, uint32_t part) {
  if (part >= kParts) return kOrx_BadData;
  const uint64_t first = uint64_t{picture->rows()} * part / kParts,
                 end = uint64_t{picture->rows()} * (part + 1) / kParts;
  const uint8_t* from = picture->data + first * picture->rowBytes();
  uint64_t all = 0;
  for (uint64_t left = (end - first) * picture->rowBytes() / 4; left > 0; --left, from += 4) {
    uint32_t two;
    std::memcpy(&two, from, sizeof two);
    all |= two;
  }
  return (all | all >> 16) % 0x10000 >> picture->bitsPerSample == 0 ? kOrx_None : kOrx_BadData;
}

uint32_t ReadRows(OrxPicture* picture, uint32_t first, uint32_t count, void* output, uint64_t bytes) {
  if (first > picture->rows() || count > picture->rows() - first) return kOrx_BadData;
  if (bytes < count * picture->rowBytes()) return kOrx_OutputTooSmall;
  std::memcpy(output, picture->data + first * picture->rowBytes(), count * picture->rowBytes());
  return kOrx_None;
}

uint32_t Close(OrxPicture* picture) {
  delete picture;
  return kOrx_None;
}

constexpr OrxInterface kInterface{nullptr, Open,       GetInformation, nullptr,  SetInput,
                                  Prepare, DecodePart, nullptr,        ReadRows, Close};

const OrxInterface* GetInterface(OrxDecoder*) { return &kInterface; }
constexpr OrxDecoder::OrxDecoderFunctions kFunctions{nullptr, GetInterface};

// The decoder keeps nothing between pictures, so that one object serves everybody.
uint32_t Create(OrxDecoder** decoder) {
  static OrxDecoder only{&kFunctions};
  *decoder = &only;
  return kOrx_None;
}
void Destroy(OrxDecoder*) {}

}  // namespace

extern "C" ZEL_API uint32_t CreateObject(OrxObjectTable* table) {
  if (!table) return kOrx_BadData;
  *table = {Create, Destroy};
  return kOrx_None;
}
