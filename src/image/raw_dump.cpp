/*
 * Writes the rows of a picture to raw files whose names carry its dimensions, so that a viewer can
 * be told how to read them. Both entry points build the path, open a DumpFile and hand it one
 * vector per row, covering the allocated area and not just the valid rectangle. All of it runs
 * inside Silently, and DumpFile turns into a sink when its file cannot be opened, so callers get
 * no answer either way. Row padding is left out: a file holds only allocatedWidth pixels per row.
 */
#include "image/raw_dump.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/file_stream.h"
#include "core/text.h"
#include "image/image.h"

namespace zel {
namespace {

// "_size(WxH)_valid(X,Y)(WxH)"
std::u16string Sizes(const CZelImage& image) {
  // The first pair is the one needed to read the file, since the dumps write allocatedHeight rows
  // of allocatedWidth pixels; the valid rectangle only tells where the picture lies in them.
  return u"_size(" + WideNumber(image.allocatedWidth) + u"x" + WideNumber(image.allocatedHeight) + u")_valid(" +
         WideNumber(image.ValidX()) + u"," + WideNumber(image.ValidY()) + u")(" + WideNumber(image.ValidWidth()) +
         u"x" + WideNumber(image.ValidHeight()) + u")";
}

// An open file, or one that takes nothing.
class DumpFile {
 public:
  explicit DumpFile(const std::u16string& path)
      : file_(ZelNewFileStream(path, CZelFileStream::Creation::CreateAlways, CZelFileStream::Access::Write)) {
    // A file that did not open is dropped, so that Write and the destructor have just one thing to
    // ask.
    if (file_ && file_->Open() != kZelError_None) file_ = nullptr;
  }
  ~DumpFile() {
    if (file_) BestEffort(file_->Close());
  }
  // Samples go out as they stand in memory, in the byte order of the machine.
  template <class T>
  void Write(const std::vector<T>& row) {
    if (file_) BestEffort(file_->WriteData(row.size() * sizeof(T), row.data(), nullptr));
  }

 private:
  ZelRef<CZelFileStream> file_;
};

template <class Work>
void Silently(Work&& work) {
  // The work has no result of its own, so the lambda answers success for it.
  BestEffort(Guarded([&] {
    work();
    return kZelError_None;
  }));
}

// The buffers hold allocatedHeight rows; their rows lie as far apart as those of the picture.
const uint16_t* Row16(const CZelImage& image, uint32_t plane, uint32_t y) {
  // The row distance is in bytes, so the offset is added before the cast; size_t keeps the product
  // from wrapping at 32 bits.
  return reinterpret_cast<const uint16_t*>(image.planes[plane] + size_t{y} * image.rowBytes);
}

}  // namespace

void DumpSignedRawImage(const CZelImage& image, std::u16string_view folder, std::u16string_view name, bool isSigned) {
  if (image.channels != 1 || image.bitsPerSample != 16 || !image.planes[0]) return;
  Silently([&] {
    const std::u16string path = JoinPath(folder, name) + Sizes(image);
    // For unsigned pictures `minus` is empty, so the loop over it below does nothing and `plus`
    // keeps the plain copy of the row.
    std::vector<uint16_t> plus(image.allocatedWidth), minus(isSigned ? image.allocatedWidth : 0);
    DumpFile plusFile(path + u"_plus.raw");
    // Optional, so that an unsigned picture leaves no empty second file behind.
    std::optional<DumpFile> minusFile;
    if (isSigned) minusFile.emplace(path + u"_minus.raw");
    for (uint32_t y = 0; y < image.allocatedHeight; ++y) {
      const uint16_t* row = Row16(image, 0, y);
      std::copy_n(row, plus.size(), plus.begin());
      for (size_t x = 0; x < minus.size(); ++x) {
        // A sample of 0xFFFB is -5 and gives 0 in the first file and 5 in the second. The 32-bit
        // value lets -32768 be negated; its magnitude 32768 still fits an unsigned sample.
        const int32_t value = static_cast<int16_t>(row[x]);
        plus[x] = static_cast<uint16_t>(std::max(value, 0));
        minus[x] = static_cast<uint16_t>(std::max(-value, 0));
      }
      plusFile.Write(plus);
      if (minusFile) minusFile->Write(minus);
    }
  });
}

void DumpRawImage(const CZelImage& image, std::u16string_view pathPrefix) {
  if (!image.planes[0]) return;
  Silently([&] {
    DumpFile file(std::u16string(pathPrefix) + Sizes(image) + u".raw");
    if (image.colorModel == kZelColorModel_Mono && image.bitsPerSample == 8) {
      for (uint32_t y = 0; y < image.allocatedHeight; ++y) {
        const uint8_t* row = image.planes[0] + size_t{y} * image.rowBytes;
        file.Write(std::vector<uint8_t>(row, row + image.allocatedWidth));
      }
      // Leaves only the lambda; the file is closed as it goes out of scope.
      return;
    }
    // A fourth channel is left out, and a picture with two shows only its first. `step` is the
    // distance between two samples of a channel in the source row.
    const uint32_t samples = image.channels >= 3 ? 3 : 1, step = image.IsPlanar() ? 1 : image.channels;
    std::vector<uint16_t> row(size_t{image.allocatedWidth} * samples);
    for (uint32_t y = 0; y < image.allocatedHeight; ++y) {
      for (uint32_t c = 0; c < samples; ++c) {
        const uint32_t plane = image.IsPlanar() ? c : 0, offset = image.IsPlanar() ? 0 : c;
        const uint8_t* from8 = image.planes[plane] + size_t{y} * image.rowBytes;
        for (size_t x = 0; x < image.allocatedWidth; ++x) {
          const size_t at = x * step + offset;
          // Eight bits move to the upper byte, so 0x80 becomes 0x8000 and both depths fill the
          // same range.
          row[x * samples + c] =
              image.bitsPerSample == 8 ? static_cast<uint16_t>(from8[at] << 8) : Row16(image, plane, y)[at];
        }
      }
      file.Write(row);
    }
  });
}

}  // namespace zel
