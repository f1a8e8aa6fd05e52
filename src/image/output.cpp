// The valid rectangle of a picture as rows of pixels in a stream.
#include <algorithm>
#include <cstring>

#include "base/vectorised.h"
#include "core/stream.h"
#include "image/image.h"
#include "image/rows.h"

namespace {

// The defaults matter for an unknown type: OutputRows checks the row length before it looks at
// `known`, so such a type is measured as three channels of 8 bits first.
struct Format {
  uint32_t channels = 3, bits = 8;
  bool known = false, reversed = false, bottomUp = false;
};

Format FormatOf(uint32_t imageType) {
  switch (imageType) {
    case kZelImageType_Mosaic16:
    case kZelImageType_Mono16:
      return {1, 16, true};
    case kZelImageType_Mono8:
      return {1, 8, true};
    case kZelImageType_RGB8:
      return {3, 8, true};
    case kZelImageType_RGB16:
      return {3, 16, true};
    case kZelImageType_BGR16:
      return {3, 16, true, true};
    case kZelImageType_BGR8BottomUp:
      return {3, 8, true, true, true};
    case kZelImageType_BGR8:
      return {3, 8, true, true};
    case kZelImageType_RGBPlus16:
      return {4, 16, true};
    default:
      return {};
  }
}

// Where the samples of an output pixel come from: the first pixel of the picture's first row, and the step to the next.
struct Channels {
  // For a one-channel picture the entries in use hold the same pointer, so grey is repeated into
  // each colour of the output.
  std::array<const uint8_t*, 4> start{};
  int32_t step = 1;  // samples
  bool found = false;
};

// Serves the outputs with three or four channels; OutputRows handles single-channel output itself.
// `found` stays false when the picture's colour model cannot give the wanted channels or when a
// channel has no pointer.
Channels FindChannels(const CZelImage& image, const Format& format) {
  Channels result;
  const bool oneChannel = image.channels == 1;
  if (!image.IsPlanar()) {
    const bool rgb = image.colorModel == kZelColorModel_RGB || image.colorModel == kZelColorModel_BGR;
    if (format.channels == 3 ? !rgb : image.colorModel != kZelColorModel_RGBPlus) return result;
    // ComposePixels has loops for a step of 1 and for a step equal to the number of output
    // channels. The colour model test above keeps other interleaved pictures away from them.
    result.step = static_cast<int32_t>(image.channels);
  } else if (format.channels == 4 && !oneChannel && image.colorModel != kZelColorModel_RGBPlus) {
    return result;
  }
  for (uint32_t c = 0; c < format.channels; ++c) {
    // For B, G, R output the codes run from Red + 2 down to Red. The formula holds for three
    // channels; a fourth would make 2 - c wrap around, and the four-channel format is not
    // reversed.
    const uint32_t code = kZelChannel_Red + (format.reversed ? 2 - c : c);
    result.start[c] = oneChannel ? image.planes[0] : image.GetChannelPointerByCode(code);
    if (!result.start[c]) return result;
  }
  result.found = true;
  return result;
}

// Changes depth by a shift of 8 bits: 0x12FF becomes 0x12, without rounding, and 0xFF becomes
// 0xFF00, not 0xFFFF.
template <class From, class To>
inline To Convert(From sample) {
  if constexpr (sizeof(From) == sizeof(To)) return sample;
  if constexpr (sizeof(From) > sizeof(To)) return static_cast<To>(sample >> 8);
  if constexpr (sizeof(From) < sizeof(To)) return static_cast<To>(sample << 8);
}

// The channel count and the step are template arguments, so each instance is a plain loop with
// fixed distances. Pointers of channels beyond kChannels may be null, since their lines are not
// compiled in.
template <class From, class To, int kChannels, int kStep>
ZEL_VECTORISED void ComposeRow(const From* a, const From* b, const From* c, const From* d, To* out, int32_t count) {
  for (int32_t x = 0; x < count; ++x) {
    out[x * kChannels] = Convert<From, To>(a[x * kStep]);
    if constexpr (kChannels > 1) out[x * kChannels + 1] = Convert<From, To>(b[x * kStep]);
    if constexpr (kChannels > 2) out[x * kChannels + 2] = Convert<From, To>(c[x * kStep]);
    if constexpr (kChannels > 3) out[x * kChannels + 3] = Convert<From, To>(d[x * kStep]);
  }
}

// Writes count pixels of `out` from the row that starts `offset` bytes behind the starts.
template <class From, class To>
void ComposePixels(const Channels& in, size_t offset, uint32_t channels, uint8_t* row, int32_t count) {
  // The offset counts bytes, so it is added before the cast to the sample type.
  auto from = [&](int c) { return reinterpret_cast<const From*>(in.start[c] + offset); };
  To* out = reinterpret_cast<To*>(row);
  if (channels == 1) return ComposeRow<From, To, 1, 1>(from(0), nullptr, nullptr, nullptr, out, count);
  if (channels == 3) {
    if (in.step == 1) return ComposeRow<From, To, 3, 1>(from(0), from(1), from(2), nullptr, out, count);
    return ComposeRow<From, To, 3, 3>(from(0), from(1), from(2), nullptr, out, count);
  }
  if (in.step == 1) return ComposeRow<From, To, 4, 1>(from(0), from(1), from(2), from(3), out, count);
  return ComposeRow<From, To, 4, 4>(from(0), from(1), from(2), from(3), out, count);
}

// Picks the instance for the two depths. A depth that is not 8 is taken as 16.
void ComposePixels(uint32_t fromBits, uint32_t toBits, const Channels& in, size_t offset, uint32_t channels,
                   uint8_t* row, int32_t count) {
  if (fromBits == 8 && toBits == 8) return ComposePixels<uint8_t, uint8_t>(in, offset, channels, row, count);
  if (fromBits == 8) return ComposePixels<uint8_t, uint16_t>(in, offset, channels, row, count);
  if (toBits == 8) return ComposePixels<uint16_t, uint8_t>(in, offset, channels, row, count);
  return ComposePixels<uint16_t, uint16_t>(in, offset, channels, row, count);
}

}  // namespace

// Composes `rows` rows from row `first` of the output, the first of them at `to`. With zero rows
// it checks the request and touches no pixel, so `to` may then be null.
ZelError CZelImage::OutputRows(uint32_t imageType, uint32_t rowLength, uint32_t first, uint32_t rows,
                               uint8_t* to) const {
  const Format format = FormatOf(imageType);
  const uint32_t validWidth = ValidWidth(), validHeight = ValidHeight();
  // Reckoned in 64 bits, so a wide picture cannot wrap to a small number and pass. A width of 6000
  // in RGB16 needs 36000 bytes.
  if (rowLength < uint64_t{validWidth} * format.channels * (format.bits / 8)) return kZelError_NullPointer;
  if (!format.known) return kZelError_NotSupported;

  Channels in;
  int32_t count = static_cast<int32_t>(validWidth);
  if (format.channels == 1) {
    // Samples are copied one by one, also behind the valid rectangle, as far as both rows reach.
    if (IsPlanar() && channels != 1 && format.bits == 16) return kZelError_NotSupported;
    in.start[0] = planes[0];
    in.found = planes[0] != nullptr;
    // Counts samples, not pixels. An interleaved picture of three 16-bit channels, 100 wide with
    // its valid rectangle at 10, has 90 * 6 / 2 = 270 left in the row; a rowLength of 200 for
    // Mono8 cuts that to 200.
    const uint64_t rest = uint64_t{width - std::min(width, ValidX())} * (GetBytesPerPixel() / (bitsPerSample / 8));
    count = static_cast<int32_t>(std::min<uint64_t>(rest, rowLength / (format.bits / 8)));
  } else {
    in = FindChannels(*this, format);
  }
  // A picture without memory is told apart from one whose channels do not suit the format.
  if (!in.found) return planes[0] ? kZelError_NotSupported : kZelError_OutOfMemory;

  // Not more than rowLength: colour rows passed the length check above, and single-channel rows
  // were cut to it. The memset below depends on that.
  const uint32_t used = static_cast<uint32_t>(count) * format.channels * (format.bits / 8);
  const size_t left = size_t{ValidX()} * GetBytesPerPixel();
  return zel::ParallelRows(
      static_cast<int32_t>(rows),
      [&](int32_t begin, int32_t end) {
        for (int32_t i = begin; i < end; ++i) {
          // With a valid height of 10, output row 0 of a bottom-up format is picture row 9.
          // `first` counts in output order, so parts written one after another still join up.
          const uint32_t y = format.bottomUp ? validHeight - 1 - (first + i) : first + i;
          uint8_t* row = to + size_t{rowLength} * i;
          ComposePixels(bitsPerSample, format.bits, in, size_t{ValidY() + y} * rowBytes + left, format.channels, row,
                        count);
          // The buffer of OutputToStream is used again for each part; without this the padding
          // would carry bytes of earlier rows, or bytes that were not set at all, into the stream.
          std::memset(row + used, 0, rowLength - used);
        }
      },
      zel::RowsFor(uint64_t{rows} * rowLength));
}

ZelError CZelImage::OutputToStream(uint32_t imageType, uint32_t rowLength, CZelStream* stream) const {
  if (!stream) return kZelError_NullPointer;
  // Zero rows only check the request: a refused one leaves the stream as it is.
  if (const ZelError error = OutputRows(imageType, rowLength, 0, 0, nullptr); error != kZelError_None) return error;
  zel::OpenScope open(*stream);
  zel::Check(stream->Seek(0, CZelStream::Origin::Begin));
  // Some megabytes at a time: the rows of each part are composed side by side and written at once.
  const uint32_t validHeight = ValidHeight();
  // Rows of an odd length would put 16-bit samples at odd addresses: they go one by one.
  const bool alone = FormatOf(imageType).bits == 16 && rowLength % 2 != 0;
  // At least 1 even for an empty picture, because std::clamp needs an upper bound that is not
  // below the lower one.
  const uint32_t most = alone ? 1 : std::max(validHeight, 1u);
  // Rows of 18000 bytes go 233 at a time, 4194304 / 18000. A row longer than 4 MB still goes as a
  // part of its own, and a length of 0 does not divide by zero.
  const uint32_t partRows = std::clamp((4u << 20) / std::max(rowLength, 1u), 1u, most);
  const auto part = zel::MakePlaneBuffer<uint8_t>(uint64_t{partRows} * rowLength);
  // Reckoned from the whole output, not from one part, and in force until the last part is
  // written.
  const zel::WorkerLimit limit(zel::WorkersForCopy(uint64_t{validHeight} * rowLength));
  for (uint32_t done = 0; done < validHeight; done += partRows) {
    const uint32_t rows = std::min(partRows, validHeight - done);
    zel::Check(OutputRows(imageType, rowLength, done, rows, part.get()));
    zel::Check(zel::WriteExactly(*stream, uint64_t{rows} * rowLength, part.get()));
  }
  return kZelError_None;
}
