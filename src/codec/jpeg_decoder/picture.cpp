// The whole picture in one call: rows of MCUs side by side on all workers, with the result of the serial road. Where a
// file is not in perfect order, the serial road does the work and decides what comes out.
#include <atomic>
#include <thread>
#include <vector>

#include "base/error.h"
#include "base/parallel.h"
#include "codec/jpeg_decoder/coefficient_store.h"
#include "codec/jpeg_decoder/mcu_row.h"
#include "codec/jpeg_decoder/row_starts.h"

namespace zel::codec {
namespace {

constexpr uint32_t kReportedRows = 32;
constexpr uint64_t kSmallPicture = 2'000'000;  // pixels; below it the helpers cost more than they bring

// Tells the caller of finished rows: in order, in fixed steps, on its own thread.
class RowReport {
 public:
  RowReport(const JpegRowsDone& rowsDone, uint32_t height, uint32_t mcuRows, uint32_t mcuHeight)
      : rowsDone_(rowsDone), height_(height), mcuHeight_(mcuHeight), finished_(mcuRows) {}

  bool stopped() const { return stopped_; }
  void Finish(uint32_t mcuRow) {
    finished_[mcuRow].store(true, std::memory_order_release);
    if (std::this_thread::get_id() == caller_) Tell();
  }
  void Tell() {
    while (next_ < finished_.size() && finished_[next_].load(std::memory_order_acquire)) ++next_;
    Tell(next_ == finished_.size() ? height_ : static_cast<uint32_t>(next_) * mcuHeight_);
  }
  // Reading all scans counts as the first half of the rows. The caller can stop here even when the count has not grown.
  bool TellOfScans(double part) {
    Tell(static_cast<uint32_t>(std::min(part, 1.0) * height_ / 2));
    if (rowsDone_ && !stopped_ && !rowsDone_(told_)) stopped_ = true;
    return !stopped_;
  }
  void Tell(uint32_t rows) {
    rows = std::min(rows, height_);
    while (rowsDone_ && !stopped_ && told_ < height_) {
      const uint32_t step = std::min(told_ + kReportedRows, height_);
      if (step > rows) return;
      told_ = step;
      if (!rowsDone_(told_)) stopped_ = true;
    }
  }

 private:
  const JpegRowsDone& rowsDone_;
  const uint32_t height_, mcuHeight_;
  const std::thread::id caller_ = std::this_thread::get_id();
  std::vector<std::atomic<bool>> finished_;
  size_t next_ = 0;
  uint32_t told_ = 0;
  std::atomic<bool> stopped_{false};
};

// A worker only goes on where everything is in order.
class OrderlyInput final : public ScanInput {
 public:
  OrderlyInput(const EntropyData& all, uint32_t interval) {
    data = &all;
    restartInterval = interval;
  }
  bool HasInput(ScanPosition& position) override { return position.reader.Position(data->data()) <= data->size() * 8; }
  bool AtRestart(ScanPosition& position) override {
    const EntropyData::Marker* marker = data->MarkerAt((position.reader.Position(data->data()) + 7) / 8);
    if (!marker || !marker->IsRestart()) return false;
    position = {};
    position.reader = BitReader::At(data->data(), (marker->clean + marker->length) * 8);
    return true;
  }
};

constexpr ZelError kNotInOrder = static_cast<ZelError>(1);

// False when the serial road has to do it.
bool DecodeSideBySide(const JpegContext& context, const RowTarget& target, int32_t scale, RowReport& report) {
  std::vector<RowStart> starts;
  if (!context.store) {
    starts = FindRowStarts(context);
    if (starts.empty()) return false;
  }
  const uint32_t interval =
      starts.size() > 1 && !context.data.markers().empty() && context.data.markers()[0].IsRestart()
          ? context.tables.restartInterval
          : 0;
  const auto rows = static_cast<int32_t>(context.mcuRows);
  const auto part = [&](int32_t begin, int32_t end) -> ZelError {
    McuRowDecoder decoder(context, scale);
    OrderlyInput input(context.data, interval);
    for (int32_t row = begin; row < end && !report.stopped(); ++row) {
      const auto index = static_cast<uint32_t>(row);
      const uint32_t top = index * decoder.height();
      if (context.store) {
        TransformStoredRow(decoder, context, index);
      } else {
        const RowStart& start = starts[index];
        ScanPosition position;
        position.reader = BitReader::At(context.data.data(), start.bit);
        position.dc = start.dc;
        position.restartCount = start.restartCount;
        const bool last = row + 1 == rows;
        if (Failed(decoder.Decode(input, position, !last))) return kNotInOrder;
        const uint64_t bit = position.reader.Position(context.data.data());
        const bool meets =
            last ? bit <= context.data.size() * 8 : bit == starts[index + 1].bit && position.dc == starts[index + 1].dc;
        if (!meets) return kNotInOrder;
      }
      if (top < target.height) {
        decoder.Write(target.From(top), 0, std::min(decoder.height(), target.height - top));
      }
      report.Finish(index);
    }
    return kZelError_None;
  };
  const ZelError error = ParallelRows(rows, part);
  if (error != kZelError_None) return false;
  report.Tell();
  return true;
}

CodecStatus DecodeWhole(JpegContext* context, const RowTarget& target, int32_t scale, const JpegRowsDone& rowsDone) {
  if (!IsValid(context)) return kCodecBadHandle;
  if (scale < 0 || scale > 3) return kCodecBadParameter;
  if (!context->IsDct() || (!context->IsSequential() && scale != 3)) return kCodecNotSupported;
  context->started = false;
  RowReport report(rowsDone, target.height, context->mcuRows, context->vMax << scale);
  context->scansGoOn = [&report](double part) { return report.TellOfScans(part); };
  const std::unique_ptr<JpegContext, void (*)(JpegContext*)> forget(context, [](JpegContext* c) { c->scansGoOn = {}; });
  WorkerScope workers;
  const uint64_t pixels = uint64_t{context->samplesPerLine} * context->lines;
  if (WorkerCount() > 1 && pixels >= kSmallPicture && !context->replaceableInput) {
    if (const CodecStatus status = PrepareRows(*context, target, scale); Failed(status)) return status;
    if (!context->store) context->data.ExtendToScanEnd();
    if (DecodeSideBySide(*context, target, scale, report)) {
      context->ended = true;
      context->nextMcuRow = context->mcuRows;
      context->rowsDelivered = ScaledSide(context->lines, scale);
      return report.stopped() ? kCodecNothing : kCodecOk;
    }
    if (!context->store) context->started = false;
  }
  for (uint32_t y = 0; y < target.height;) {
    const uint32_t rows = std::min(kReportedRows, target.height - y);
    if (const CodecStatus status = DeliverRows(*context, target.From(y), rows, scale); Failed(status)) return status;
    y += rows;
    report.Tell(y);
    if (report.stopped()) return kCodecNothing;
  }
  return kCodecOk;
}

}  // namespace

CodecStatus JpegDecodePicture(JpegContext* context, const JpegImageDesc& band, int32_t scale,
                              const JpegRowsDone& rowsDone) {
  return DecodeWhole(context, RowTarget::Of(band), scale, rowsDone);
}

CodecStatus JpegDecodePlanes(JpegContext* context, const JpegPlanes& picture, int32_t scale,
                             const JpegRowsDone& rowsDone) {
  return DecodeWhole(context, RowTarget::Of(picture), scale, rowsDone);
}

}  // namespace zel::codec
