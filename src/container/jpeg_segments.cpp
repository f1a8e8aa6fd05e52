/*
 * Steps through the marker segments of a JPEG stream and picks out the frame size, the place of
 * the Exif block and the colour profile. SegmentWalk yields one segment at a time without reading
 * its payload; ReadFrame and ProfileChunks then read the bytes that they need. Callers stop at the
 * start-of-scan marker, since the picture data behind it have no segment lengths.
 */
#include "container/jpeg_segments.h"

#include <charconv>

namespace zel {
namespace {

struct Segment {
  uint8_t marker;
  uint64_t payload;
  uint32_t size;
};

// Steps over segments with a length. Ends at whatever is no marker, so also behind the end of a cut file.
class SegmentWalk {
 public:
  SegmentWalk(ByteSource& source, uint64_t start, uint64_t end) : source_(source), at_(start), end_(end) {}

  std::optional<Segment> Next() {
    for (;;) {
      uint8_t head[4];
      source_.Read(at_, head, 4);
      if (at_ >= end_ || head[0] != 0xFF || head[1] == 0) return std::nullopt;
      if (head[1] == 0xFF) {  // any number of them may stand before a marker
        at_ += 1;
      } else if (head[1] == 0xD8 || head[1] == 0xD9) {
        at_ += 2;
      } else {
        // The length counts its own two bytes: 16 means 14 bytes of payload, and less than 2
        // cannot be right.
        const uint32_t length = LoadAs<uint16_t>(head + 2, ByteOrder::Big);
        if (length < 2) return std::nullopt;
        const Segment segment{head[1], at_ + 4, length - 2};
        at_ = segment.payload + segment.size;
        return segment;
      }
    }
  }

 private:
  ByteSource& source_;
  uint64_t at_;
  const uint64_t end_;
};

constexpr uint8_t kStartOfScan = 0xDA;

std::optional<JpegFrame> ReadFrame(ByteSource& source, const Segment& segment) {
  if (segment.marker < 0xC0 || segment.marker > 0xC3 || segment.size < 6) return std::nullopt;
  uint8_t head[6 + 4 * 3];
  // The read takes room for four components, whatever the segment holds. The check below makes
  // sure that those it declares lie inside it: one component needs 9 bytes, three need 15.
  source.Read(segment.payload, head, sizeof head);
  // The stream has the height before the width.
  JpegFrame frame{segment.marker,
                  LoadAs<uint16_t>(head + 3, ByteOrder::Big),
                  LoadAs<uint16_t>(head + 1, ByteOrder::Big),
                  head[5],
                  {}};
  if (segment.size < 6 + 3 * frame.components) return std::nullopt;
  for (uint32_t i = 0; i < std::min(frame.components, 4u); ++i) frame.sampling[i] = head[6 + i * 3 + 1];
  return frame;
}

// Puts the chunks of a colour profile together, in whatever order they come.
class ProfileChunks {
 public:
  static constexpr uint32_t kHead = 14;

  bool complete() const { return !chunks_.empty() && seen_ == chunks_.size(); }
  bool broken() const { return broken_; }

  void Take(ByteSource& source, const Segment& segment) {
    if (broken_ || complete() || segment.size <= kHead) return;
    uint8_t head[kHead];
    source.Read(segment.payload, head, kHead);
    if (std::memcmp(head, "ICC_PROFILE", 12) != 0) return;
    const uint32_t number = head[12], count = head[13];
    if (chunks_.empty()) chunks_.resize(count);
    const uint64_t begin = segment.payload + kHead, end = segment.payload + segment.size;
    // Numbers run from 1, so chunk 2 of 3 fills slot 1. A number outside the count, a count that
    // differs from the first one, a slot filled twice or a chunk cut off by the end of the source
    // spoils the whole profile for good.
    if (number < 1 || number > count || count != chunks_.size() || !chunks_[number - 1].empty() ||
        end > source.length()) {
      broken_ = true;
      chunks_.clear();
      return;
    }
    chunks_[number - 1] = source.ReadBlock(begin, end - begin);
    ++seen_;
  }

  std::vector<uint8_t> Profile() {
    if (!complete()) return {};
    if (chunks_.size() == 1) return std::move(chunks_[0]);
    std::vector<uint8_t> profile;
    for (const auto& chunk : chunks_) profile.insert(profile.end(), chunk.begin(), chunk.end());
    return profile;
  }

 private:
  std::vector<std::vector<uint8_t>> chunks_;
  size_t seen_ = 0;
  bool broken_ = false;
};

}  // namespace

JpegScan ScanJpegSegments(ByteSource& source) {
  JpegScan scan;
  ProfileChunks profile;
  SegmentWalk walk(source, 0, source.length());
  for (auto segment = walk.Next(); segment && segment->marker != kStartOfScan; segment = walk.Next()) {
    // Without a profile this never becomes true, and the pass goes on to the scan. Until it does,
    // a later Exif segment replaces an earlier one.
    const bool done = scan.exifOffset && (profile.complete() || profile.broken());
    if (done && scan.frame) break;
    if (segment->marker == 0xE1 && !done && segment->size >= 16) {
      uint8_t head[6];
      source.Read(segment->payload, head, 6);
      // The terminator of the literal is the sixth byte compared; the TIFF header follows it.
      if (std::memcmp(head, "Exif\0", 6) == 0) scan.exifOffset = segment->payload + 6;
    } else if (segment->marker == 0xE2) {
      profile.Take(source, *segment);
    } else if (!scan.frame) {
      scan.frame = ReadFrame(source, *segment);
    }
  }
  scan.profile = profile.Profile();
  return scan;
}

std::optional<JpegFrame> FindJpegFrame(ByteSource& source, uint64_t start, uint64_t end) {
  // A caller that does not know the size passes UINT64_MAX.
  end = std::min(end, source.length());
  if (start >= end || end - start < 4 || source.Get<uint16_t>(start, ByteOrder::Big) != 0xFFD8) return std::nullopt;
  SegmentWalk walk(source, start, end);
  for (auto segment = walk.Next(); segment && segment->marker != kStartOfScan; segment = walk.Next()) {
    if (segment->payload + segment->size > end) break;
    if (const auto frame = ReadFrame(source, *segment)) return frame;
  }
  return std::nullopt;
}

// The data begin right behind the header of the first scan, which has a length like other
// segments.
std::optional<uint64_t> FindJpegData(ByteSource& source) {
  SegmentWalk walk(source, 0, source.length());
  auto segment = walk.Next();
  while (segment && segment->marker != kStartOfScan) segment = walk.Next();
  return segment ? std::optional(segment->payload + segment->size) : std::nullopt;
}

}  // namespace zel
