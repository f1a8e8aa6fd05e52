/*
 * Decodes a lossless frame into a 14-bit mosaic, using several workers where it can.
 * DecodeLosslessMosaic settles the size and first tries DecodeAtOnce, which takes the bit position
 * of each row from FindRowPositions and checks those positions while decoding. If that fails
 * without the host having asked to stop, DecodeInOrder starts again from the first bit and
 * overwrites what was written. Both use the same row decoders and hand their rows to StripWriter,
 * which puts the samples where the slices want them.
 */
#include "proc/raw/decode/lossless_mosaic.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "base/parallel.h"
#include "base/scratch.h"
#include "codec/features.h"
#include "proc/raw/decode/row_positions.h"

namespace zel {
namespace {

[[noreturn]] void Fail() { throw CZelException(static_cast<ZelError>(2)); }

// Where decoded samples belong: strips side by side, or one over the whole width.
class StripWriter {
 public:
  StripWriter(Plane<uint16_t> mosaic, const MosaicSlices& slices, uint32_t precision)
      : mosaic_(mosaic),
        count_(slices.width ? slices.count : 0),
        width_(slices.width),
        lastWidth_(count_ ? slices.lastWidth : static_cast<uint32_t>(mosaic.width())),
        up_(precision < 14 ? 14 - precision : 0),
        down_(precision > 14 ? precision - 14 : 0) {
    // The sum is made in 64 bits so that it cannot wrap; strips wider than the mosaic would write
    // beyond its rows.
    if (uint64_t{count_} * width_ + lastWidth_ > static_cast<uint64_t>(mosaic.width())) Fail();
  }
  uint64_t capacity() const {
    return (uint64_t{count_} * width_ + lastWidth_) * static_cast<uint64_t>(mosaic_.height());
  }

  // `number` counts samples in the order of the frame, whose rows need not be as long as those of
  // a strip, so one call may cross several rows and strips. Samples beyond the capacity are
  // dropped.
  void Write(const uint16_t* samples, uint64_t number, uint64_t count) const {
    count = number < capacity() ? std::min(count, capacity() - number) : 0;
    const auto height = static_cast<uint64_t>(mosaic_.height());
    // With two strips of 100, a last one of 60 and a height of 50, sample 12000 falls into strip 2
    // with a rest of 2000. That is row 33 and column 20 of the strip, thus column 220 of the
    // mosaic.
    uint64_t strip = width_ && count_ ? std::min<uint64_t>(number / (width_ * height), count_) : 0;
    uint64_t rest = number - strip * width_ * height;
    while (count > 0) {
      const uint64_t width = strip < count_ ? width_ : lastWidth_;
      const uint64_t column = rest % width, run = std::min(width - column, count);
      uint16_t* to = mosaic_.Row(static_cast<int32_t>(rest / width)) + strip * width_ + column;
      // At least one of the two shifts is zero. Samples of 12 bits go up by 2, so 4095 becomes
      // 16380; those of 16 bits go down by 2.
      for (uint64_t i = 0; i < run; ++i) to[i] = static_cast<uint16_t>(samples[i] << up_ >> down_);
      samples += run;
      count -= run;
      rest += run;
      if (rest == width * height) {
        ++strip;
        rest = 0;
      }
    }
  }

 private:
  const Plane<uint16_t> mosaic_;
  const uint32_t count_, width_, lastWidth_;
  const uint32_t up_, down_;
};

struct Row {
  uint64_t position;  // of its first difference; behind the last one when it is decoded
  uint16_t left[4];   // what its first samples are predicted from
  uint16_t* samples;
};

// Samples between two looks at the end of the data; far less than the padding behind them.
constexpr uint32_t kRun = 1024;

// Decodes rows in turns, because each look-up has to wait for the one before it.
template <uint32_t Components, int Lanes>
inline bool DecodeRows(const LosslessFrame& frame, Row* rows) {
  const uint8_t* data = frame.data.get();
  const DifferenceCodes* codes[Components];
  for (uint32_t c = 0; c < Components; ++c) codes[c] = &frame.CodesOf(c);
  uint64_t position[Lanes];
  uint32_t left[Lanes][Components];
  for (int lane = 0; lane < Lanes; ++lane) {
    position[lane] = rows[lane].position;
    for (uint32_t c = 0; c < Components; ++c) left[lane][c] = rows[lane].left[c];
  }
  bool valid = true;
  for (uint32_t x = 0; x < frame.rowSamples;) {
    const uint32_t end = std::min(x + kRun, frame.rowSamples);
    for (; x + Components <= end; x += Components) {
      for (uint32_t c = 0; c < Components; ++c) {
        for (int lane = 0; lane < Lanes; ++lane) {
          const Difference difference = codes[c]->Read(BitsAt(data, position[lane]));
          // Validity is gathered here and tested once a run, which spares a branch for each
          // sample. An invalid code takes 0 bits, so the position stays where it is until then.
          valid &= difference.bits != 0;
          position[lane] += difference.bits;
          // Sums wrap, and storing the low 16 bits gives the prediction modulo 65536 that lossless
          // JPEG uses.
          left[lane][c] += static_cast<uint32_t>(difference.value);
          rows[lane].samples[x + c] = static_cast<uint16_t>(left[lane][c]);
        }
      }
    }
    for (uint32_t c = 0; x < end; ++x, ++c) {  // a last sample without a partner
      for (int lane = 0; lane < Lanes; ++lane) {
        const Difference difference = codes[c]->Read(BitsAt(data, position[lane]));
        valid &= difference.bits != 0;
        position[lane] += difference.bits;
        rows[lane].samples[x] = static_cast<uint16_t>(left[lane][c] + static_cast<uint32_t>(difference.value));
      }
    }
    // A difference takes at most 31 bits, so the 1024 samples of a run advance by less than 4 KiB
    // before this look, within the padding of 8192 bytes.
    for (int lane = 0; lane < Lanes; ++lane) valid &= !frame.IsPastEnd(position[lane]);
    if (!valid) return false;
  }
  // Both callers need the end: DecodeInOrder goes on from it, and DecodeAtOnce compares it with
  // the start of the next row. After a failure the old position remains.
  for (int lane = 0; lane < Lanes; ++lane) rows[lane].position = position[lane];
  return true;
}

using RowDecoder = bool (*)(const LosslessFrame&, Row*);
template <uint32_t Components, int Lanes>
[[gnu::flatten]] bool Plain(const LosslessFrame& frame, Row* rows) {
  return DecodeRows<Components, Lanes>(frame, rows);
}
#if defined(__x86_64__)
// Flattening pulls the shared loop into this function, so that it is compiled for the instructions
// named here. SelectDecoder must therefore ask for the processor's features first.
template <uint32_t Components, int Lanes>
__attribute__((target("avx2,bmi,bmi2"), flatten)) bool Fast(const LosslessFrame& frame, Row* rows) {
  return DecodeRows<Components, Lanes>(frame, rows);
}
#else
template <uint32_t Components, int Lanes>
constexpr auto Fast = Plain<Components, Lanes>;
#endif

constexpr int kLanes = 3;

template <int Lanes>
RowDecoder SelectDecoder(const LosslessFrame& frame) {
  if (frame.components == 4) return codec::HasAvx2() ? Fast<4, Lanes> : Plain<4, Lanes>;
  return codec::HasAvx2() ? Fast<2, Lanes> : Plain<2, Lanes>;
}

// Reports finished rows, whoever finished them.
class RowProgress {
 public:
  RowProgress(const MosaicRequest& request, uint32_t rows) : request_(request), rows_(rows) {}
  // False when decoding has to stop.
  bool Add(uint32_t rows) {
    const uint32_t before = done_.fetch_add(rows);
    // Reports come when the count passes a multiple of 64: going from 62 to 65 rows reports, from
    // 65 to 68 does not. Workers may get here at the same time, so the host's function can be
    // called from several threads.
    if (request_.progress && before / 64 != (before + rows) / 64 && !request_.progress((before + rows) * 100.0 / rows_))
      stopped_ = true;
    return !stopped_;
  }
  bool stopped() const { return stopped_; }

 private:
  const MosaicRequest& request_;
  const uint32_t rows_;
  std::atomic<uint32_t> done_{0};
  std::atomic<bool> stopped_{false};
};

Row FirstRow(const LosslessFrame& frame) {
  Row row{};
  // Prediction starts in the middle of the range, at 8192 for 14 bits.
  for (uint16_t& left : row.left) left = static_cast<uint16_t>(1u << (frame.precision - 1));
  return row;
}

// The first samples of each row follow from those of the row above.
bool FindFirstSamples(const LosslessFrame& frame, const std::vector<uint64_t>& positions, std::vector<Row>& rows) {
  rows.resize(frame.rows, FirstRow(frame));
  for (size_t y = 0; y < rows.size(); ++y) {
    rows[y].position = positions[y];
    if (frame.IsPastEnd(positions[y])) return false;
    if (y + 1 == rows.size()) break;
    uint64_t position = positions[y];
    for (uint32_t c = 0; c < frame.components; ++c) {
      const Difference difference = frame.CodesOf(c).Read(BitsAt(frame.data.get(), position));
      position += difference.bits;
      // Just the first difference of each component is decoded here, which is enough to give each
      // row its starting values before the rows are decoded apart from each other.
      rows[y + 1].left[c] = static_cast<uint16_t>(rows[y].left[c] + difference.value);
    }
  }
  return true;
}

// False when the positions were wrong or the data are damaged; reading in order then decides.
bool DecodeAtOnce(const LosslessFrame& frame, uint32_t partBytes, const StripWriter& writer, RowProgress& progress) {
  const std::vector<uint64_t> positions = FindRowPositions(frame, partBytes);
  std::vector<Row> rows;
  // Nothing has been written or reported at this point, so reading in order can simply take over.
  if (positions.empty() || !FindFirstSamples(frame, positions, rows)) return false;
  const RowDecoder decodeOne = SelectDecoder<1>(frame), decodeAll = SelectDecoder<kLanes>(frame);
  std::atomic<bool> right{true};
  Check(ParallelRows(static_cast<int32_t>(frame.rows), [&](int32_t first, int32_t last) {
    Scratch<uint16_t> buffer;
    uint16_t* samples = buffer.Get(uint64_t{frame.rowSamples} * kLanes);
    for (int32_t y = first; y < last && right;) {
      // When fewer than three rows are left in a worker's range, they go one by one.
      const int32_t count = last - y >= kLanes ? kLanes : 1;
      Row* row = &rows[static_cast<size_t>(y)];
      for (int32_t i = 0; i < count; ++i) row[i].samples = samples + static_cast<size_t>(i) * frame.rowSamples;
      bool good = (count == 1 ? decodeOne : decodeAll)(frame, row);
      for (int32_t i = 0; i < count; ++i, ++y) {
        const auto next = static_cast<size_t>(y) + 1;
        // A row must end at the very bit where the next is said to begin. This is what shows a
        // wrong position, since decoding from a wrong bit can still yield valid codes. The last
        // row has no successor to compare with.
        good = good && (next == positions.size() || row[i].position == positions[next]);
        writer.Write(row[i].samples, static_cast<uint64_t>(y) * frame.rowSamples, frame.rowSamples);
      }
      // A failure and a stop both end the work of all workers; the caller tells them apart by
      // progress.stopped().
      if (!good || !progress.Add(static_cast<uint32_t>(count))) right = false;
    }
  }));
  return right;
}

// Needs no positions, because each row begins where the one before ended. It is slower, as a
// single worker decodes one row at a time.
bool DecodeInOrder(const LosslessFrame& frame, const StripWriter& writer, RowProgress& progress) {
  Scratch<uint16_t> buffer;
  Row row = FirstRow(frame);
  row.samples = buffer.Get(frame.rowSamples);
  const RowDecoder decode = SelectDecoder<1>(frame);
  for (uint32_t y = 0; y < frame.rows; ++y) {
    if (!decode(frame, &row)) return false;
    writer.Write(row.samples, uint64_t{y} * frame.rowSamples, frame.rowSamples);
    // The next row is predicted from the first samples of this one, so they are saved before the
    // buffer is filled again.
    std::copy_n(row.samples, std::min(frame.components, frame.rowSamples), row.left);
    if (!progress.Add(1)) return false;
  }
  return true;
}

}  // namespace

CZelImage::Ref DecodeLosslessMosaic(ByteView stream, const MosaicRequest& request) {
  const LosslessFrame frame = ReadLosslessFrame(stream);
  tagZelSize size{frame.rowSamples, frame.rows};
  if (request.size.width && request.size.height) {
    const uint64_t width = uint64_t{request.size.width} * frame.widthFactor;
    // The cap keeps the product within 32 bits, and is still large enough for the next check to
    // refuse it.
    size = {static_cast<uint32_t>(std::min<uint64_t>(width, UINT32_MAX / 2)),
            request.size.height / frame.heightDivisor};
  }
  if (size.width > INT32_MAX / 2 - 32 || size.height > INT32_MAX - 32) Fail();
  // A damaged record of the sensor can tell any size.
  if (uint64_t{frame.rowSamples} * frame.rows < uint64_t{size.width} * size.height)
    throw CZelException(kZelError_NotAnImage);
  const tagZelSize allocated{size.width + 32, size.height + 32};
  const bool sliced = request.slices.count && request.slices.width;
  // Memory may stay uncleared just when the strips cover the full width. Otherwise no sample
  // reaches the columns to the right of them, and they have to be zero from the start.
  const bool covered =
      !sliced || uint32_t{request.slices.count} * request.slices.width + request.slices.lastWidth == size.width;
  const auto image = covered ? CZelImage::CreateUncleared(size, 1, kZelPixelOrder_Interleaved, false, 16, allocated)
                             : CZelImage::Create(size, 1, kZelPixelOrder_Interleaved, false, 16, allocated);
  const StripWriter writer(image->Samples<uint16_t>(0), request.slices, frame.precision);
  RowProgress progress(request, frame.rows);
  if (DecodeAtOnce(frame, request.partBytes, writer, progress)) return image;
  // The second attempt counts from zero, as the rows of the first would bring its percentage
  // beyond 100.
  RowProgress again(request, frame.rows);
  if (progress.stopped() || !DecodeInOrder(frame, writer, again)) Fail();
  return image;
}

}  // namespace zel
