// Lossless frames of luma and two colour differences, the latter with fewer samples, whose rows are stored as a
// sequence of vertical slices of the picture.
#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "codec/jpeg_decoder/lossless.h"

namespace zel::codec {
namespace {

// The two accepted samplings: the first makes units two rows high, the second one row high. Check
// refuses all others.
constexpr uint32_t kFourPixels = 0x221111, kTwoPixels = 0x211111;

// A unit covers `across` x `down` pixels and stores that many luma samples, then the two colour differences.
struct Units {
  // Only `down` changes, in Check. With 2 a unit has 4 luma samples and 6 in all, with 1 it has 2
  // and 4.
  uint32_t across = 2, down = 2;
  uint32_t Luma() const { return across * down; }
  uint32_t Samples() const { return Luma() + 2; }
};

CodecStatus Check(JpegContext* context, const JpegImageDesc& image, Units& units, uint32_t* sampling) {
  if (!IsValid(context) || !image.data) return kCodecBadHandle;
  if (context->frameMarker != 0xFFC3) return kCodecNotSupported;
  uint32_t packed = 0;
  if (const CodecStatus status = JpegGetSamplingFactors(context, packed); Failed(status)) return status;
  // Handed out before the sampling is judged, so the caller learns it even when it is refused.
  if (sampling) *sampling = packed;
  if (packed != kFourPixels && packed != kTwoPixels) return kCodecNotSupported;
  units.down = packed == kFourPixels ? 2 : 1;
  // Pixels are accessed through uint16_t pointers, so both the address and the stride must be
  // even.
  const bool odd = (reinterpret_cast<uintptr_t>(image.data) | image.stride) % 2;
  if (image.components != 3 || image.bitsPerSample <= 8 || odd) return kCodecNotSupported;
  // A pixel takes three 16-bit samples, hence 6 bytes. The products are formed in 64 bits so that
  // large sides cannot wrap.
  if (image.stride < uint64_t{image.width} * 6 || image.byteSize < uint64_t{image.stride} * image.height) {
    return kCodecBadParameter;
  }
  return PrepareLossless(*context);
}

// One row of units into the context's row buffer, which still holds the row before.
CodecStatus DecodeUnitRow(JpegContext& context, Units units) {
  const uint32_t luma = units.Luma(), samples = units.Samples(), count = context.samplesPerLine / units.across;
  // The middle of the value range, used where nothing precedes: precision 14 with al 0 gives 8192.
  const auto start = static_cast<uint16_t>(1u << (context.precision - context.scan.al - 1));
  const HuffmanTable* tables[3] = {};
  for (const ScanComponent& bound : context.scan.components) {
    if (bound.dc) tables[bound.frame] = bound.dc.get();
  }
  uint16_t* out = context.losslessRow.get();
  // The first unit is predicted from the one above it, its further luma samples from each other.
  uint16_t left[3] = {start, start, start};
  // This must happen before the loop overwrites the buffer. With 4 luma samples a unit, out[4] and
  // out[5] are the colour differences of the first unit above.
  if (!context.intervalStart) left[0] = out[0], left[1] = out[luma], left[2] = out[luma + 1];
  for (uint32_t unit = 0; unit < count; ++unit) {
    if (unit % 8 == 0 && !HasLosslessInput(context, 8 * samples)) return kCodecFailed;
    // Each sample is predicted from the last one of its own component, and sums wrap at 16 bits.
    // With 4 luma samples, i = 0 to 3 is component 0, 4 is component 1 and 5 is component 2.
    for (uint32_t i = 0; i < samples; ++i) {
      const uint32_t component = i < luma ? 0 : i - luma + 1;
      const int32_t difference = TakeDifference(context.position.reader, *tables[component]);
      if (difference == kNoDifference) return kCodecFailed;
      *out++ = left[component] = static_cast<uint16_t>(left[component] + difference);
    }
  }
  context.intervalStart = false;
  if (context.tables.restartInterval == 0) return kCodecOk;
  // Intervals count units; one ends here exactly when its marker follows.
  context.position.restartCount = 1;
  // The 1 set above is a probe: if restartCount is 0 afterwards, a new interval has begun, and the
  // next row starts from the middle value instead of the row above.
  const CodecStatus status = JpegProcessRestartMarker(&context);
  context.intervalStart = context.position.restartCount == 0;
  return status;
}

// Where the units of the stream, one long sequence, lie in the picture.
class SliceLayout {
 public:
  // Slice widths come in samples and are kept in units. A picture 40 wide with 6 samples for 2 x 2
  // pixels has 20 units, or 120 samples, a row; two full slices of 48 and a last one of 24 add up
  // to that and become 8, 8 and 4 units.
  SliceLayout(const JpegSlices& slices, Units units, uint32_t width, uint32_t height)
      : rowUnits_(std::max(1u, width / units.across)), rows_(std::max(1u, height / units.down)) {
    const uint32_t samples = units.Samples();
    const uint64_t sum = uint64_t{slices.fullSlices} * slices.width + slices.lastWidth;
    const bool fits = sum == uint64_t{rowUnits_} * samples && slices.width % samples == 0 &&
                      slices.lastWidth % samples == 0 && slices.width != 0 && slices.fullSlices != 0;
    full_ = fits ? slices.fullSlices : 0;  // widths that do not add up: one slice as wide as the row
    width_ = fits ? slices.width / samples : rowUnits_;
    last_ = fits ? slices.lastWidth / samples : rowUnits_;
  }
  struct Place {
    uint64_t column, row;  // in units
    bool inside;
  };
  // Slices follow each other whole, each running through all its rows. With widths 8, 8, 4 and 10
  // rows, a full slice holds 80 units, so unit 165 is number 5 of slice 2: column 16 + 1 = 17, row
  // 1. Units past the last slice get a row beyond the end and count as outside.
  Place Of(uint64_t unit) const {
    const uint64_t slice = std::min<uint64_t>(unit / (uint64_t{width_} * rows_), full_);
    const uint32_t width = slice < full_ ? width_ : last_;
    // The last width may be 0, which would otherwise be divided by below.
    if (width == 0) return {0, 0, false};
    const uint64_t inside = unit - slice * width_ * rows_, row = inside / width;
    return {slice * width_ + inside % width, row, row < rows_};
  }

 private:
  uint32_t rowUnits_, rows_, full_, width_, last_;
};

uint16_t* PixelAt(const JpegImageDesc& image, uint64_t x, uint64_t y) {
  return reinterpret_cast<uint16_t*>(image.Row(y)) + x * 3;
}

// Writes the row that was just decoded. `average` smooths the colour of the pixel to the left of a new unit.
void PlaceRow(const JpegContext& context, const JpegImageDesc& image, const SliceLayout& layout, Units units,
              uint64_t firstUnit, bool average) {
  const uint16_t* in = context.losslessRow.get();
  const uint32_t count = context.samplesPerLine / units.across, luma = units.Luma();
  for (uint32_t i = 0; i < count; ++i, in += units.Samples()) {
    // A decoded row need not match a picture row: 20 units in slices 8 wide fill two rows of a
    // slice and half of the third.
    const SliceLayout::Place place = layout.Of(firstUnit + i);
    const uint64_t x = place.column * units.across, y = place.row * units.down;
    // Units that would cross the right or lower edge are dropped whole.
    if (!place.inside || x + units.across > image.width || y + units.down > image.height) continue;
    for (uint32_t k = 0; k < luma; ++k) {
      uint16_t* pixel = PixelAt(image, x + k % units.across, y + k / units.across);
      pixel[0] = in[k];
      pixel[1] = in[luma];
      pixel[2] = in[luma + 1];
    }
    if (!average || x == 0) continue;
    // The left neighbour is already in place even at the edge of a slice, because the slice before
    // came earlier in the stream. Its colour becomes the rounded mean: 100 and 103 give 102.
    uint16_t* before = PixelAt(image, x - 1, y);
    for (uint32_t c = 1; c < 3; ++c) before[c] = static_cast<uint16_t>((before[c] + 1 + in[luma + c - 1]) >> 1);
  }
}

CodecStatus DecodeAndPlace(JpegContext& context, const JpegImageDesc& image, const SliceLayout& layout, Units units,
                           uint32_t rows, bool average) {
  const uint32_t rowUnits = context.samplesPerLine / units.across;
  for (uint32_t i = 0; i < rows; ++i) {
    // rowsDelivered counts rows of units here, not of pixels, hence the factor.
    if (context.lines != 0 && uint64_t{context.rowsDelivered} * units.down >= context.lines) break;
    if (const CodecStatus status = DecodeUnitRow(context, units); Failed(status)) return status;
    PlaceRow(context, image, layout, units, uint64_t{context.rowsDelivered} * rowUnits, average);
    ++context.rowsDelivered;
  }
  return kCodecOk;
}

// Colour for every pixel from the nearest units; the first pixel of a unit holds its value.
void InterpolateColour(const JpegImageDesc& image, Units units, uint8_t* destination) {
  const uint32_t columns = image.width / units.across, rows = image.height / units.down;
  JpegImageDesc to = image;
  to.data = destination;
  for (uint32_t y = 0; y < image.height; ++y) {
    // Copies luma for good and colour as a start, so pixels beyond the last whole unit keep what
    // they had. Source and destination must not overlap, since neighbouring units are still read
    // from the source.
    std::memcpy(to.Row(y), image.Row(y), size_t{image.width} * 6);
    const uint32_t row = y / units.down;
    // Also keeps rows - 1 below from wrapping when there is no whole unit row.
    if (row >= rows) continue;
    // The upper pixel row of a unit leans on the unit above, the lower one on the unit below; at
    // the edges the unit itself stands in. Columns do the same.
    const uint32_t other = y % units.down == 0 && units.down > 1 ? (row ? row - 1 : 0) : std::min(row + 1, rows - 1);
    for (uint32_t x = 0; x < columns * units.across; ++x) {
      const uint32_t column = x / units.across;
      const uint32_t beside = x % 2 == 0 ? (column ? column - 1 : 0) : std::min(column + 1, columns - 1);
      const auto unit = [&](uint32_t u, uint32_t v) { return PixelAt(image, u * units.across, v * units.down); };
      const uint16_t *c = unit(column, row), *h = unit(beside, row);
      uint16_t* pixel = PixelAt(to, x, y);
      for (int i = 1; i < 3; ++i) {
        if (units.down == 1) {
          pixel[i] = static_cast<uint16_t>((3 * c[i] + h[i]) / 4);
        } else {
          const uint16_t *v = unit(column, other), *g = unit(beside, other);
          // The weights add up to 16: c = 100, h = 120, v = 140 and g = 160 give 1840 / 16 = 115.
          pixel[i] = static_cast<uint16_t>((9 * c[i] + 3 * h[i] + 3 * v[i] + g[i]) / 16);
        }
      }
    }
  }
}

}  // namespace

// Places units by their number since the start of the scan, so successive calls need the whole
// picture's image and the same slices, not a band. `rows` counts pixel rows and is rounded up to
// whole units: 5 becomes 3 unit rows of height 2.
CodecStatus JpegDecodeYccRows(JpegContext* context, const JpegImageDesc& image, const JpegSlices& slices, uint32_t rows,
                              uint32_t* sampling) {
  Units units;
  if (const CodecStatus status = Check(context, image, units, sampling); Failed(status)) return status;
  if (context->lines != 0 && uint64_t{context->rowsDelivered} * units.down >= context->lines) return kCodecFailed;
  const SliceLayout layout(slices, units, context->samplesPerLine, context->lines ? context->lines : image.height);
  return DecodeAndPlace(*context, image, layout, units, (rows + units.down - 1) / units.down, units.down == 1);
}

// `image` serves as the working copy, with one colour per unit; `destination` gets the smoothed
// result and must hold the same layout, stride included. It stays untouched when decoding fails.
CodecStatus JpegDecodeYccImage(JpegContext* context, JpegImageDesc& image, const JpegSlices& slices, uint32_t width,
                               uint32_t height, uint8_t* destination) {
  if (!destination) return kCodecBadHandle;
  if (const CodecStatus status = JpegImageDescSetup(image, width, height, 3, 16); Failed(status)) return status;
  Units units;
  if (const CodecStatus status = Check(context, image, units, nullptr); Failed(status)) return status;
  const SliceLayout layout(slices, units, width, height);
  const uint32_t lines = context->lines ? context->lines : height;
  const CodecStatus status = DecodeAndPlace(*context, image, layout, units, lines / units.down, false);
  if (!Failed(status)) InterpolateColour(image, units, destination);
  return status;
}

}  // namespace zel::codec
