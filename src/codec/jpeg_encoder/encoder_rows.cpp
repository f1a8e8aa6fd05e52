// The row driver: cuts a band into groups of MCUs that stay in the first-level cache from the pixels to the bits, and
// gives MCU rows to several workers. A worker learns the DC predictors that it starts from by coding the MCU before its
// first one again, so nothing depends on how the rows were shared out.
#include <algorithm>
#include <new>
#include <vector>

#include "base/parallel.h"
#include "codec/features.h"
#include "codec/jpeg_encoder/encoder_context.h"

namespace zel::codec {
namespace {

// Also the size of CodeGroup's stack arrays: 64 blocks of 64 samples take 8192 bytes.
constexpr uint32_t kGroupBlocks = 64;
// Compared with the MCUs of one call, not of the whole picture, so a picture that arrives in thin
// bands is coded serially.
constexpr uint32_t kParallelMcus = 2048;  // smaller pictures are coded before the workers are awake

// Neighbouring blocks of an MCU that share a quantisation table. With four luma blocks on one
// table and two chroma blocks on another the spans are {0, 4} and {4, 2}.
struct Span {
  uint32_t first, count;
  const QuantSteps* steps;
};

// Holds what stays the same for one band. Its methods are const and write only to what the caller
// passes in, so several workers can use one object at once. It keeps pointers into the encoder and
// the image, which must both outlive it.
class BandCoder {
 public:
  // Reads sampling, tables and steps from the encoder, so BeginFrame must have succeeded before.
  BandCoder(const JpegEncoderContext& encoder, const JpegImageDesc& image, uint32_t rows) {
    job_.pixels = image.data;
    job_.stride = image.stride;
    job_.width = encoder.width;
    job_.rows = rows;
    job_.components = encoder.components;
    job_.h_max = encoder.h_max;
    job_.v_max = encoder.v_max;
    job_.mode = encoder.components != 3 ? ColourMode::AsStored : encoder.rgb ? ColourMode::Rgb : ColourMode::YCbCr;
    job_.averaging = encoder.averaging;
    job_.vector = (encoder.features & kJpegFeatureSse2) != 0;
    for (uint32_t c = 0; c < encoder.components; ++c) {
      const EncoderComponent& component = encoder.component[c];
      job_.h[c] = component.h;
      job_.v[c] = component.v;
      coding_.tables[c] = &encoder.huffman[component.dc][component.ac];
      const QuantSteps* steps = &encoder.steps[component.quant];
      const uint32_t blocks = component.h * component.v;
      // job_.blocks still counts the blocks of the earlier components here, which makes it the
      // index of this component's first one. Tables are compared by address, so equal contents in
      // two slots make two spans.
      if (spans_.empty() || spans_.back().steps != steps) spans_.push_back({job_.blocks, 0, steps});
      spans_.back().count += blocks;
      for (uint32_t b = 0; b < blocks; ++b) coding_.component[job_.blocks++] = static_cast<uint8_t>(c);
    }
    coding_.blocks = job_.blocks;
  }

  const McuJob& job() const { return job_; }
  // Rounded down to whole MCUs: 10 for MCUs of 6 blocks, 21 for those of 3.
  uint32_t GroupSize() const { return kGroupBlocks / job_.blocks; }

  // Codes `count` MCUs of one MCU row, at most GroupSize() of them.
  void CodeGroup(uint32_t column, uint32_t row, uint32_t count, std::array<int32_t, 4>& predictors,
                 BitString& bits) const {
    alignas(32) int16_t blocks[kGroupBlocks * 64];
    CodedBlock coded[kGroupBlocks];
    Transform(column, row, count, blocks, coded);
    // Room for the worst case is reserved before coding, at most 64 * 256 = 16384 bytes for a
    // group, because the coder itself does not check for the end of the buffer.
    CodeMcus(coding_, coded, blocks, count, predictors, bits.Reserve(count * job_.blocks * kMaxCodedBlockBytes));
  }

  void CodeRow(uint32_t row, std::array<int32_t, 4>& predictors, BitString& bits) const {
    const uint32_t columns = job_.McusPerRow(), group = GroupSize();
    for (uint32_t column = 0; column < columns; column += group) {
      CodeGroup(column, row, std::min(group, columns - column), predictors, bits);
    }
  }

  // The DC values that the last MCU of a row leaves behind.
  std::array<int32_t, 4> PredictorsBehind(uint32_t row) const {
    // Prediction depends on quantised DC values alone, so fetching and transforming one MCU is
    // enough; no bits are made and the row before it need not be finished.
    alignas(32) int16_t blocks[kMaxMcuBlocks * 64];
    CodedBlock coded[kMaxMcuBlocks];
    Transform(job_.McusPerRow() - 1, row, 1, blocks, coded);
    std::array<int32_t, 4> predictors = {};
    // Later blocks overwrite earlier ones of the same component. With four luma blocks the value
    // of the fourth stays, as it would after coding.
    for (uint32_t b = 0; b < job_.blocks; ++b) predictors[coding_.component[b]] = blocks[64 * b];
    return predictors;
  }

 private:
  // Fills `blocks` with samples and then replaces them in place with quantised values, MCU after
  // MCU.
  void Transform(uint32_t column, uint32_t row, uint32_t count, int16_t* blocks, CodedBlock* coded) const {
    FetchMcus(job_, column, row, count, blocks);
    if (spans_.size() == 1) {  // one table for everything: no need to look at single MCUs
      TransformBlocks(blocks, count * job_.blocks, *spans_[0].steps, job_.vector, coded);
      return;
    }
    for (uint32_t m = 0; m < count; ++m, blocks += job_.blocks * 64, coded += job_.blocks) {
      for (const Span& span : spans_) {
        TransformBlocks(blocks + span.first * 64, span.count, *span.steps, job_.vector, coded + span.first);
      }
    }
  }

  McuJob job_;
  McuCoding coding_;
  std::vector<Span> spans_;
};

CodecStatus EncodeSerially(JpegEncoderContext& encoder, const BandCoder& coder) {
  BitString bits;
  const McuJob& job = coder.job();
  const uint32_t columns = job.McusPerRow(), interval = encoder.restart_interval;
  for (uint32_t row = 0; row < job.McuRows(); ++row) {
    for (uint32_t column = 0; column < columns;) {
      uint32_t count = std::min(coder.GroupSize(), columns - column);
      // Cuts the group so that it ends exactly on the interval. With 25 columns, groups of 10 and
      // an interval of 12, a first row is coded as 10, 2, 10, 2, 1, with restarts after the 12th
      // and 24th MCU.
      if (interval > 0) count = std::min(count, interval - encoder.mcus_since_restart);
      coder.CodeGroup(column, row, count, encoder.predictors, bits);
      column += count;
      encoder.mcus_since_restart += count;
      // Bits are gathered until the row or the interval ends. With an interval of 0 the counter
      // has just grown past 0, so the comparison never reports a restart.
      if (column < columns && encoder.mcus_since_restart != interval) continue;
      if (const CodecStatus status = JpegPutBitString(encoder.output, bits); Failed(status)) return status;
      // Clear also drops the last 0 to 7 bits, so it has to come after the string was handed over.
      bits.Clear();
      if (encoder.mcus_since_restart != interval) continue;
      // The loop relies on this call to set mcus_since_restart back; otherwise the next count
      // would be 0 and the column would stand still.
      if (const CodecStatus status = JpegEncoderWriteRestart(encoder); Failed(status)) return status;
    }
  }
  return kCodecOk;
}

// Meant for frames without restart intervals: each worker makes one unbroken string, and the
// strings are joined in row order.
CodecStatus EncodeInParallel(JpegEncoderContext& encoder, const BandCoder& coder) {
  const uint32_t rows = coder.job().McuRows();
  std::vector<BitString> parts(rows);  // a part of rows fills that of its first row
  std::array<int32_t, 4> last = {};
  // A first guess of half a byte per pixel, to avoid early growth: a row of 4000 by 16 pixels gets
  // 32000 bytes. CodeGroup reserves more where that is too little.
  const uint64_t row_bytes = uint64_t{coder.job().width} * coder.job().McuHeight() / 2;
  const ZelError result = ParallelRows(static_cast<int32_t>(rows), [&](int32_t begin, int32_t end) {
    // A worker touches only the part of its first row, so the parts need no lock.
    BitString& bits = parts[static_cast<size_t>(begin)];
    bits.Reserve(row_bytes * static_cast<uint64_t>(end - begin));
    // The first rows continue from the band before; other workers work out their start from the
    // row above theirs.
    std::array<int32_t, 4> predictors =
        begin == 0 ? encoder.predictors : coder.PredictorsBehind(static_cast<uint32_t>(begin) - 1);
    for (int32_t row = begin; row < end; ++row) coder.CodeRow(static_cast<uint32_t>(row), predictors, bits);
    // Just one range contains the last row, so `last` has a single writer.
    if (end == static_cast<int32_t>(rows)) last = predictors;
  });
  if (result != kZelError_None) return result == kZelError_OutOfMemory ? kCodecOutOfMemory : kCodecFailed;
  // Reached only on success: a failed run leaves the encoder's predictors as they were.
  encoder.predictors = last;
  // Rows that were not the first of a range have no memory. Removing them keeps the rest in order
  // from top to bottom.
  std::erase_if(parts, [](const BitString& bits) { return bits.data() == nullptr; });
  return JpegPutBitStrings(encoder.output, std::move(parts));
}

// Does its work on the first call alone. Parameters are checked before anything is stored, so
// after a refusal the caller can try again with another description.
CodecStatus BeginFrame(JpegEncoderContext& encoder, const JpegImageDesc& image) {
  if (encoder.headers_written) return kCodecOk;
  // A height of 0 in the encoder means that it is taken from the first image.
  const uint32_t height = encoder.height == 0 ? image.height : encoder.height;
  if (image.width == 0 || image.width > 65535 || height > 65535) return kCodecBadParameter;
  if (image.components < 1 || image.components > 4) return kCodecBadParameter;
  if (image.bitsPerSample != 8) return kCodecNotSupported;
  encoder.height = height;
  encoder.width = image.width;
  encoder.components = image.components;
  encoder.headers_written = true;  // also when they fail: a second attempt would scale the tables twice
  return JpegEncoderWriteHeaders(encoder);
}

}  // namespace

CodecStatus JpegEncoderWriteRows(JpegEncoderContext* encoder, const JpegImageDesc& image, uint32_t rows) try {
  if (!IsEncoder(encoder) || !image.data) return kCodecBadHandle;
  if (rows == 0) return kCodecBadParameter;
  if (encoder->output.failed) return kCodecWriteFailed;
  if (const CodecStatus status = BeginFrame(*encoder, image); Failed(status)) return status;
  // A prepared end-of-block entry includes its length and so is not 0. As headers_written is set
  // even after a failure, this is what stops later calls.
  if (encoder->huffman[0][0].end_of_block == 0) return kCodecWrongState;  // the headers failed
  // Later bands must match the frame that the first one began; the stride may differ. The sums are
  // made in 64 bits so that a large width or row count cannot wrap around and pass.
  if (image.width != encoder->width || image.components != encoder->components || image.bitsPerSample != 8 ||
      image.stride < uint64_t{image.width} * image.components || uint64_t{encoder->lines} + rows > 65535) {
    return kCodecBadParameter;
  }
  const BandCoder coder(*encoder, image, rows);
  // Restart intervals force the serial way, since markers have to go between the MCUs of a row.
  const bool parallel = encoder->restart_interval == 0 && WorkerCount() > 1 &&
                        uint64_t{coder.job().McusPerRow()} * coder.job().McuRows() >= kParallelMcus;
  const CodecStatus status = parallel ? EncodeInParallel(*encoder, coder) : EncodeSerially(*encoder, coder);
  // Counts only bands that were coded to the end.
  if (!Failed(status)) encoder->lines += rows;
  return status;
} catch (const std::bad_alloc&) {
  return kCodecOutOfMemory;
} catch (const CZelException&) {
  return kCodecOutOfMemory;  // from the work buffers
}

}  // namespace zel::codec
