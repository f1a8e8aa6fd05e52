#include "proc/raw/decode/row_positions.h"

#include <algorithm>

#include "base/parallel.h"

namespace zel {
namespace {

constexpr uint32_t kMarkStep = 256;  // samples between two remembered positions
constexpr uint32_t kMeeting = 4096;  // the first samples of a part, among which the part before it must fall into step
constexpr int kLanes = 6;            // parts that one worker reads in turns, because each look-up waits for the last

struct Part {
  uint64_t begin = 0, end = 0;  // bits
  uint64_t position = 0;        // behind the samples that were read
  int64_t samples = 0;          // from the guessed start to there
  std::vector<uint64_t> first;  // where the first samples start
  std::vector<uint64_t> marks;  // where every kMarkStep-th sample starts
  int64_t offset = 0;           // the number of sample 0 in the whole frame
  int64_t validFrom = 0;        // the first sample, counted in the whole frame, that is read rightly
};

struct Reader {
  const uint8_t* data;
  const DifferenceCodes* codes[4];  // of four samples in turn

  // An invalid code counts as one bit: before a reading has fallen into step it means nothing, and later whoever
  // decodes the row finds it again.
  uint64_t Next(uint64_t position, uint32_t phase) const {
    const uint32_t bits = codes[phase]->Length(BitsAt(data, position));
    return position + (bits ? bits : 1);
  }
};

// kMarkStep samples of several parts.
template <int Lanes>
inline void ReadStep(const Reader& reader, Part* const* parts) {
  uint64_t position[Lanes];
  for (int lane = 0; lane < Lanes; ++lane) {
    position[lane] = parts[lane]->position;
    parts[lane]->marks.push_back(position[lane]);
  }
  for (uint32_t i = 0; i < kMarkStep; i += 4)
    for (uint32_t phase = 0; phase < 4; ++phase)
      for (int lane = 0; lane < Lanes; ++lane) position[lane] = reader.Next(position[lane], phase);
  for (int lane = 0; lane < Lanes; ++lane) {
    parts[lane]->position = position[lane];
    parts[lane]->samples += kMarkStep;
  }
}

template <int Lanes>
inline void ReadStepOf(const Reader& reader, Part* const* parts, int count) {
  if (count == Lanes) {
    ReadStep<Lanes>(reader, parts);
  } else if constexpr (Lanes > 1) {
    ReadStepOf<Lanes - 1>(reader, parts, count);
  }
}

void ReadMeeting(const Reader& reader, Part& part) {
  part.position = part.begin;
  part.first.reserve(kMeeting);
  while (part.samples < kMeeting && part.position < part.end) {
    part.marks.push_back(part.position);
    for (uint32_t i = 0; i < kMarkStep; ++i, ++part.samples) {
      part.first.push_back(part.position);
      part.position = reader.Next(part.position, i % 4);
    }
  }
}

[[gnu::flatten]] void ReadParts(const Reader& reader, Part* parts, int count) {
  for (int i = 0; i < count; ++i) ReadMeeting(reader, parts[i]);
  Part* running[kLanes];
  int left = 0;
  const auto keepRunning = [&] {
    left = static_cast<int>(
        std::remove_if(running, running + left, [](const Part* part) { return part->position >= part->end; }) -
        running);
  };
  for (int i = 0; i < count; ++i) running[left++] = parts + i;
  keepRunning();
  while (left > 0) {
    ReadStepOf<kLanes>(reader, running, left);
    keepRunning();
  }
}

// Before the first sample of the frame numbers are negative.
constexpr uint32_t PhaseOf(int64_t number) { return static_cast<uint32_t>(number & 3); }

// Reads on from the end of `part` until a sample starts where `next` has one. `period`: samples after which the codes
// repeat.
bool Meet(const Reader& reader, const Part& part, Part& next, uint32_t period) {
  uint64_t position = part.position;
  int64_t number = part.offset + part.samples;
  // The part may have read into the next one already, at most so far as a step reaches.
  for (auto place = next.first.begin();;) {
    place = std::lower_bound(place, next.first.end(), position);
    if (place == next.first.end()) return false;
    const int64_t local = place - next.first.begin();
    if (*place == position && (number - local) % period == 0) {
      next.offset = number - local;
      next.validFrom = number;
      return true;
    }
    position = reader.Next(position, PhaseOf(number++));
  }
}

}  // namespace

std::vector<uint64_t> FindRowPositions(const LosslessFrame& frame, uint32_t partBytes) {
  // Rows of another length would change which code follows which.
  if (frame.rowSamples % frame.components != 0) return {};
  Reader reader{frame.data.get(), {}};
  for (uint32_t i = 0; i < 4; ++i) reader.codes[i] = &frame.CodesOf(i % frame.components);
  const uint32_t period = frame.sameCodes ? 1 : frame.components;

  const uint64_t bytes = frame.dataBits / 8;
  const int32_t groups = static_cast<int32_t>(
      std::min<uint64_t>(static_cast<uint64_t>(WorkerCount()) * 2, bytes / (uint64_t{partBytes} * kLanes)));
  if (groups < 2) return {};
  std::vector<Part> parts(static_cast<size_t>(groups) * kLanes);
  for (size_t i = 0; i < parts.size(); ++i) {
    parts[i].begin = bytes * i / parts.size() * 8;
    parts[i].end = bytes * (i + 1) / parts.size() * 8;
  }
  Check(ParallelRows(groups, [&](int32_t first, int32_t last) {
    for (int32_t i = first; i < last; ++i) ReadParts(reader, &parts[static_cast<size_t>(i) * kLanes], kLanes);
  }));
  for (size_t i = 1; i < parts.size(); ++i)
    if (!Meet(reader, parts[i - 1], parts[i], period)) return {};

  std::vector<uint64_t> positions(frame.rows);
  Check(ParallelRows(static_cast<int32_t>(frame.rows), [&](int32_t first, int32_t last) {
    auto part = parts.begin();
    for (int32_t y = first; y < last; ++y) {
      const int64_t number = int64_t{y} * frame.rowSamples;
      while (part + 1 != parts.end() && (part + 1)->validFrom <= number) ++part;
      const int64_t mark =
          std::min<int64_t>((number - part->offset) / kMarkStep, static_cast<int64_t>(part->marks.size()) - 1);
      uint64_t position = part->marks[static_cast<size_t>(mark)];
      for (int64_t at = part->offset + mark * kMarkStep; at < number && !frame.IsPastEnd(position); ++at)
        position = reader.Next(position, PhaseOf(at));
      positions[static_cast<size_t>(y)] = position;
    }
  }));
  return positions;
}

}  // namespace zel
