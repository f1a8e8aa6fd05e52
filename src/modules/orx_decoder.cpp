/*
 * Decodes picture data with a decoder library that is loaded at start or, failing that, at the
 * first picture. ZelDecodeOrxData checks the output size, turns the header into the module's
 * record and maps the resulting code to an error of the library. RunOrxDecode does the work
 * between: it opens a picture, compares the announced layout with the buffer, sets the input,
 * decodes the parts in parallel and then reads the rows in parallel. The mutex guards loading and
 * unloading, not the decoding itself.
 */
#include "modules/orx_decoder.h"

#include <cstring>
#include <mutex>
#include <string>
#include <utility>

#include "base/parallel.h"
#include "os/module.h"
#include "plugin_api/orx_module.h"

using namespace zel;

namespace {

constexpr uint32_t kMostParts = 32;
constexpr uint32_t kBytesPerOutputSample = 2;

// ZelDecodeOrxData copies the header into the record byte by byte, so the two must have the same
// size.
static_assert(sizeof(OrxRecord) == sizeof(ZelOR3PictureHeader));

struct Library {
  OrxObjectTable objects{};
  OrxDecoder* decoder = nullptr;
};

std::mutex mutex;       // for the two below
std::u16string folder;  // empty until the start and after the end
Library library;

// The caller holds the mutex. `library` is assigned after every check has passed, so it holds
// either a complete decoder or none; an empty folder means that loading is not wanted.
void Load() {
  if (library.decoder || folder.empty()) return;
  auto module = os::Module::Load(folder + u"orxdec.so");
  const auto create = module ? module.Entry<OrxCreateObject>("CreateObject") : nullptr;
  Library found;
  if (!create || create(&found.objects) != kOrx_None || !found.objects.Create || !found.objects.Destroy ||
      found.objects.Create(&found.decoder) != kOrx_None || !found.decoder)
    return;
  module.Keep();
  library = found;
}

// Tries again what could not be loaded at the start, as with too many open files.
OrxDecoder* Decoder() {
  const std::lock_guard lock(mutex);
  Load();
  return library.decoder;
}

// Codes of the module travel through the parallel loop as they are.
constexpr ZelError Carry(uint32_t code) { return static_cast<ZelError>(code); }

class OpenPicture {
 public:
  OpenPicture(const OrxInterface& decoder, const OrxRecord& record) : decoder_(decoder) {
    code_ = decoder.Open(&record, &picture_);
    // Success without a picture is turned into an error here, so that later steps can rely on a
    // handle whenever the code is kOrx_None.
    if (code_ == kOrx_None && !picture_) code_ = kOrx_NoHandle;
  }
  ~OpenPicture() {
    if (picture_) decoder_.Close(picture_);
  }
  OpenPicture(const OpenPicture&) = delete;
  OpenPicture& operator=(const OpenPicture&) = delete;

  uint32_t code() const { return code_; }
  OrxPicture* get() const { return picture_; }
  // Takes the handle out first, so the destructor does not close it again. Unlike the destructor
  // it passes on the code, which RunOrxDecode uses as its final answer.
  uint32_t Close() { return decoder_.Close(std::exchange(picture_, nullptr)); }

 private:
  const OrxInterface& decoder_;
  OrxPicture* picture_ = nullptr;
  uint32_t code_;
};

uint32_t RunOrxDecode(const OrxRecord& record, ByteView data, uint8_t* output, uint64_t outputBytes) {
  OrxDecoder* const loaded = Decoder();
  if (!loaded) return kOrx_NotLoaded;
  if (record.partCount < 1 || record.partCount > kMostParts) return kOrx_BadData;
  const OrxInterface& decoder = *loaded->functions->GetInterface(loaded);
  OpenPicture picture(decoder, record);
  if (picture.code() != kOrx_None) return picture.code();

  uint32_t units = 0, rows = 0;
  if (const uint32_t code = decoder.GetInformation(picture.get(), 0, &units, &rows); code != kOrx_None) return code;
  // Bits are rounded up to whole bytes for each part: 10 bits give (10 + 7) / 8 = 2 bytes, and
  // with 4 parts a unit takes 8.
  const uint64_t bytesPerUnit = (uint64_t{record.bitsPerSample} + 7) / 8 * record.partCount;
  // Limits a unit to 4 * 32 = 128 bytes, so that the product with a 32-bit number of units fits in
  // 64 bits. The rows must fit int32_t because the parallel loop counts in it.
  if (bytesPerUnit > 4 * kMostParts || rows > INT32_MAX) return kOrx_BadData;
  const uint64_t rowBytes = bytesPerUnit * units;
  const uint64_t pictureBytes = uint64_t{record.width} * record.height * kBytesPerOutputSample;
  // Divides instead of multiplying, so a huge number of rows cannot overflow. With 8000 bytes a
  // row and an output of 24000000 bytes, 3000 rows pass and 3001 do not.
  if (rowBytes != 0 && rows > outputBytes / rowBytes) return kOrx_OutputTooSmall;
  if (rowBytes * rows < pictureBytes) return kOrx_BadData;  // part of the picture would stay grey

  if (const uint32_t code = decoder.SetInput(picture.get(), data.data(), data.size()); code != kOrx_None) return code;
  if (const uint32_t code = decoder.Prepare(picture.get(), 0); code != kOrx_None) return code;
  // Here the loop runs over parts, not rows. It must be finished before the rows are read, since
  // they are put together from the decoded parts.
  ZelError failed = ParallelRows(static_cast<int32_t>(record.partCount), [&](int32_t begin, int32_t end) {
    for (int32_t part = begin; part < end; ++part)
      if (const uint32_t code = decoder.DecodePart(picture.get(), static_cast<uint32_t>(part)); code != kOrx_None)
        return Carry(code);
    return kZelError_None;
  });
  if (failed != kZelError_None) return failed;
  failed = ParallelRows(static_cast<int32_t>(rows), [&](int32_t begin, int32_t end) {
    const auto count = static_cast<uint32_t>(end - begin);
    // Each range writes from its own first row, at rowBytes * begin, so the threads fill separate
    // stretches of the output.
    return Carry(decoder.ReadRows(picture.get(), static_cast<uint32_t>(begin), count, output + rowBytes * begin,
                                  rowBytes * count));
  });
  return failed != kZelError_None ? static_cast<uint32_t>(failed) : picture.Close();
}

}  // namespace

ZelError ZelLoadOrxDecoder(std::u16string_view given) {
  const std::lock_guard lock(mutex);
  // The folder is kept even if loading fails, which is what lets Decoder try again later. Once a
  // decoder is there, another folder is ignored.
  if (!library.decoder) folder = given;
  Load();
  return library.decoder ? kZelError_None : kZelError_NotInitialized;
}

void ZelUnloadOrxDecoder() {
  const std::lock_guard lock(mutex);
  // Destroy comes from the table that is cleared next, so it has to run first. Clearing the folder
  // keeps a later decode from loading the library again.
  if (library.decoder) library.objects.Destroy(library.decoder);
  library = {};
  folder.clear();
}

ZelError ZelDecodeOrxData(const ZelOR3PictureHeader& header, ByteView data, void* output, uint64_t outputBytes) {
  if (!output) return kZelError_NullPointer;
  const uint64_t samples = uint64_t{header.width} * header.height;
  // Also divided to avoid overflow: an output of 1000 bytes has room for 500 samples of two bytes.
  if (samples > outputBytes / kBytesPerOutputSample) return kZelError_NullPointer;
  if (samples == 0 || data.empty()) return kZelError_NotAnImage;
  OrxRecord record;
  std::memcpy(&record, &header, sizeof record);
  // Codes of two kinds arrive here, the module's own and those of the parallel loop, hence the two
  // cases for lack of memory. A decoder that could not be loaded falls under the default.
  switch (RunOrxDecode(record, data, static_cast<uint8_t*>(output), outputBytes)) {
    case kOrx_None:
      return kZelError_None;
    case kOrx_OutOfMemory:
    case kZelError_OutOfMemory:
      return kZelError_OutOfMemory;
    case kOrx_NotSupported:
      return kZelError_NotSupported;
    default:
      return kZelError_NotAnImage;
  }
}
