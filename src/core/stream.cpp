/*
 * Copies between two streams from their current positions, until the count is reached, the source
 * ends, a call fails or the progress callback asks to stop.
 */
#include "core/stream.h"

#include <algorithm>
#include <memory>

// One buffer for the whole copy; a source that delivers less than its length promised ends it with 45.
ZelError CZelStream::CopyFrom(uint64_t most, CZelStream& source) {
  constexpr uint64_t kChunk = 0xFF000;
  return zel::Guarded([&]() -> ZelError {
    // Both stay open for the whole loop, so their positions carry over from chunk to chunk. A
    // failing close throws inside the guarded lambda.
    zel::OpenScope openSource(source), openSelf(*this);
    uint64_t position = 0, length = 0;
    zel::Check(source.GetPosition(&position));
    zel::Check(source.GetLength(&length));
    // A position past the end leaves nothing to copy; the bare subtraction would wrap to a huge
    // count.
    uint64_t remaining = std::min(most, length > position ? length - position : 0);
    if (remaining == 0) return kZelError_None;
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(std::min(remaining, kChunk));
    while (remaining > 0) {
      uint64_t read = 0;
      zel::Check(source.ReadData(std::min(remaining, kChunk), buffer.get(), &read));
      if (read == 0) return kZelError_ShortRead;
      zel::Check(zel::WriteExactly(*this, read, buffer.get()));
      remaining -= read;
      if (!copyProgress.function || copyProgressMode == ProgressMode::None) continue;
      zel::Check(source.GetPosition(&position));
      zel::Check(source.GetLength(&length));
      // A copy that `most` ends before the end of the source therefore reports nothing in this
      // mode.
      if (copyProgressMode == ProgressMode::AtEnd && position != length) continue;
      // The percentage is the place in the whole source, not the share of this copy: position 250
      // of 1000 gives 25.
      const auto percent = length == 0 ? 100 : static_cast<uint32_t>(position * 100 / length);
      uint32_t stop = 0;
      zel::Check(static_cast<ZelError>(copyProgress.function(percent, copyProgress.context, &stop)));
      if (stop) {
        Cancel();
        source.Cancel();
        break;  // a cancelled copy is no failure; callers ask IsCancelled()
      }
    }
    return kZelError_None;
  });
}
