// A file in memory whose writer can be stopped at any byte, to see what a killed process or a power failure leaves, or
// whose medium refuses everything from there on.
// A write inside one page happens wholly or not at all, as the system does it.
#pragma once

#include <random>

#include "base/editable_file.h"

namespace zel::test {

struct Stopped {};  // thrown where the process would have ended

class StoppedFile final : public EditableFile {
 public:
  using Bytes = std::vector<uint8_t>;
  static constexpr uint64_t kNever = UINT64_MAX;

  explicit StoppedFile(Bytes bytes, uint64_t stopAfter = kNever)
      : bytes_(std::move(bytes)), flushed_(bytes_), left_(stopAfter) {}

  const Bytes& bytes() const { return bytes_; }
  // What the last flush that succeeded has left there for certain.
  const Bytes& disk() const { return flushed_; }
  uint64_t written() const { return written_; }
  // Also when whoever writes has caught what was thrown.
  bool stopped() const { return stopped_; }
  // Writes and flushes fail where the process would have ended, and the program goes on.
  void RefuseInstead() { refuses_ = true; }
  // Only the first of them fails.
  void RefuseOnce() { refuses_ = refusesOnce_ = true; }
  // From here on the disk is full: the file cannot grow beyond this.
  void SetLimit(uint64_t limit) { limit_ = limit; }

  // What the disk holds when the power fails instead: of everything since the last flush some steps are missing.
  Bytes AfterPowerFailure(uint32_t seed) const {
    std::minstd_rand random(seed);
    Bytes disk = flushed_;
    for (const Step& step : steps_) {
      if (random() % 2) Apply(disk, step);
    }
    return disk;
  }

  uint64_t length() const override { return bytes_.size(); }
  size_t ReadAt(uint64_t at, void* to, size_t count) const override {
    const size_t there = at < bytes_.size() ? std::min<size_t>(count, bytes_.size() - at) : 0;
    if (there) std::memcpy(to, bytes_.data() + at, there);
    return there;
  }
  void Write(uint64_t at, ByteView bytes) override {
    while (!bytes.empty()) {
      const uint64_t inPage = std::min<uint64_t>(bytes.size(), kFilePage - at % kFilePage);
      if (at + inPage > limit_) throw CZelException(kZelError_WriteFailed);
      // Long writes are told apart by the byte, so that every prefix is seen.
      const uint64_t count = inPage <= 64 ? inPage : std::min(inPage, left_);
      if (stopped_ || left_ < count || count == 0) Stop();
      Do({at, false, {bytes.data(), bytes.data() + count}});
      left_ -= left_ == kNever ? 0 : count;
      written_ += count;
      at += count;
      bytes = bytes.Part(count);
    }
  }
  void SetLength(uint64_t length) override {
    if (!refuses_) Count();
    Do({length, true, {}});
  }
  void Flush() override {
    Count();
    flushed_ = bytes_;
    steps_.clear();
  }

 private:
  struct Step {
    uint64_t at;
    bool isLength;
    Bytes bytes;
  };
  static void Apply(Bytes& file, const Step& step) {
    if (step.isLength) {
      file.resize(step.at);
    } else {
      if (file.size() < step.at + step.bytes.size()) file.resize(step.at + step.bytes.size());
      std::copy(step.bytes.begin(), step.bytes.end(), file.begin() + static_cast<ptrdiff_t>(step.at));
    }
  }
  void Do(Step step) {
    Apply(bytes_, step);
    steps_.push_back(std::move(step));
  }
  [[noreturn]] void Stop() {
    stopped_ = !refusesOnce_;
    if (refusesOnce_) left_ = kNever;
    if (refuses_) throw CZelException(kZelError_WriteFailed);
    throw Stopped{};
  }
  void Count() {  // a step of its own, where the process can end too
    if (stopped_ || left_ == 0) Stop();
    if (left_ != kNever) --left_;
    ++written_;
  }

  Bytes bytes_, flushed_;
  std::vector<Step> steps_;
  uint64_t left_, written_ = 0, limit_ = UINT64_MAX;
  bool stopped_ = false, refuses_ = false, refusesOnce_ = false;
};

}  // namespace zel::test
