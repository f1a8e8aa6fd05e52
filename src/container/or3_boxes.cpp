/*
 * Descends recursively through the nested boxes and copies their fields into one flat parse
 * record. Visit chooses a reader by box type, and containers lead back into Walk. The track head
 * selects the track that later boxes of the same track write to, so it has to come before them. An
 * error status ends the walk at every level, and Parse then settles the track sizes and checks the
 * brand. FindOr3Sample works afterwards on the filled tables, going back to the file for entries
 * beyond those kept.
 */
#include "container/or3_boxes.h"

#include <algorithm>
#include <iterator>

#include "base/owned_box.h"

namespace zel {
namespace {

// Bounds the recursion on damaged files; boxes nested deeper are passed over without an error.
constexpr int kDeepest = 32;

struct KnownID {
  BoxUserType id;
  bool remembered;  // counts as a box that may follow the stored recipe
  bool walked;
};
constexpr KnownID kKnownIDs[] = {
    {{0x85, 0xC0, 0xB6, 0x87, 0x82, 0x0F, 0x11, 0xE0, 0x81, 0x11, 0xF4, 0xCE, 0x46, 0x2B, 0x6A, 0x48}, false, true},
    {{0xBE, 0x7A, 0xCF, 0xCB, 0x97, 0xA9, 0x42, 0xE8, 0x9C, 0x71, 0x99, 0x94, 0x91, 0xE3, 0xAF, 0xAC}, true, false},
    {{0xEA, 0xF4, 0x2B, 0x5E, 0x1C, 0x98, 0x4B, 0x88, 0xB9, 0xFB, 0xB7, 0xDC, 0x40, 0x6E, 0x4D, 0x16}, true, true},
    {{0x57, 0x66, 0xB8, 0x29, 0xBB, 0x6A, 0x47, 0xC5, 0xBC, 0xFB, 0x8B, 0x9F, 0x22, 0x60, 0xD0, 0x6D}, true, true},
    {kSettingsUserType, true, true},
};
// Must stay the index of the kSettingsUserType entry: ReadUserBox recognises the recipe box by the
// address of its table entry.
constexpr const KnownID& kRecipeID = kKnownIDs[4];

class Or3Parser {
 public:
  Or3Parser(ByteSource& source, ZelOR3ParseRecord& record) : source_(source), record_(record) {}

  ZelError Parse() {
    Walk(0, source_.length(), 0);
    if (status_ != kZelError_None) return status_;
    if (record_.recipeBoxSize != 0 && recipeIsLast_) record_.recipeBoxIsLast = 1;
    // The brands are still zero when there was no brand box of the expected length, so such a file
    // is refused here too.
    if (std::memcmp(record_.compatibleBrands, "orx ", 4) != 0) return kZelError_NotAnImage;
    for (ZelOR3Track& track : record_.tracks) {
      if (!track.sampleEntryPresent) continue;
      // Only enlarges: the size from the crop box wins where it exceeds the one in the track head
      // or sample entry. A track without a crop box has 0 there and keeps its sizes.
      track.width = std::max(track.width, track.fullWidth);
      track.height = std::max(track.height, track.fullHeight);
      track.entryWidth = std::max(track.entryWidth, track.fullWidth);
      track.entryHeight = std::max(track.entryHeight, track.fullHeight);
    }
    return kZelError_None;
  }

 private:
  void Walk(uint64_t begin, uint64_t end, int depth) {
    if (depth > kDeepest) return;
    ForEachBox(source_, begin, end, [&](const Box& box) {
      if (box.type == BoxType("ftyp") && box.start != 0) return false;  // of a film that was appended
      Visit(box, depth);
      return status_ == kZelError_None;
    });
  }
  void WalkInside(const Box& box, uint64_t from, int depth) {
    // A box too short for its fixed fields can put `from` at or past its end; it then has no
    // children to walk.
    if (from < box.end) Walk(from, box.end, depth + 1);
  }

  void Visit(const Box& box, int depth) {
    BoxFields in(source_, box);
    switch (box.type) {
      case BoxType("moov"):
        recipeIsLast_ = false;
        return WalkInside(box, box.payload, depth);
      case BoxType("trak"):
        // Cleared on both sides, so a track without a usable head cannot write into the one before
        // it, nor can boxes that follow the track.
        track_ = nullptr;
        WalkInside(box, box.payload, depth);
        track_ = nullptr;
        return;
      case BoxType("mdia"):
      case BoxType("minf"):
      case BoxType("dinf"):
      case BoxType("stbl"):
      case BoxType("edts"):
      case BoxType("gmhd"):
      case BoxType("meta"):
        return WalkInside(box, box.payload, depth);
      case BoxType("ftyp"):
        recipeIsLast_ = false;
        record_.fileLength = static_cast<uint32_t>(source_.length());
        record_.majorBrand = in.U32();
        record_.minorVersion = in.U32();
        // Needs a payload of 16 to 19 bytes: two words for brand and version, then the 8 bytes
        // kept here.
        if (box.payloadSize() / 4 == 4) in.Bytes(record_.compatibleBrands, 8);
        return;
      case BoxType("tkhd"):
        return ReadTrackHead(in);
      case BoxType("stsd"):
        return WalkInside(box, box.payload + 8, depth);
      case BoxType("stsc"):
        return ReadChunkMap(in);
      case BoxType("stsz"):
        return ReadSampleSizes(in);
      case BoxType("co64"):
        return ReadChunkOffsets(in);
      case BoxType("uuid"):
        return ReadUserBox(box, depth);
      case BoxType("VRAW"):
        ReadSampleEntry(in);
        // The child boxes begin where the fixed fields end, so ReadSampleEntry must consume all of
        // them even when no track is selected.
        return WalkInside(box, in.position(), depth);
      case BoxType("VMP1"):
        return ReadPictureHeader(in);
      case BoxType("VTMD"):
        if (!track_) return;
        in.Skip(6);
        track_->timedMetadataPresent = 1;
        track_->timedMetadataReference = in.U16();
        track_->timedMetadataValue = in.U32();
        return;
      case BoxType("IAD1"):
        return ReadCrop(in);
      case BoxType("THMB"):
        in.Skip(4);
        record_.thumbnailWidth = in.U16();
        record_.thumbnailHeight = in.U16();
        record_.thumbnailSize = in.U32();
        record_.thumbnailWord = in.U16();
        in.Skip(2);
        // The picture data follows 16 bytes of fields, and only its place is kept.
        record_.thumbnailOffset = in.position();
        return;
      case BoxType("VCTP"):
        record_.vctpVersion = static_cast<uint8_t>(in.U8());
        in.Skip(3);
        record_.vctpValue = in.U32();
        record_.vctpCount = in.U32();
        // Entries are numbered within their parent, so another parent box would fill the slots
        // from the first again.
        codecEntry_ = 0;
        return WalkInside(box, in.position(), depth);
      case BoxType("VCDT"):
        if (codecEntry_ < std::size(record_.vcdt)) {
          ZelOR3CodecEntry& entry = record_.vcdt[codecEntry_++];
          entry.version = static_cast<uint8_t>(in.U8());
          in.Skip(3);
          entry.a = in.U32();
          entry.b = in.U32();
          entry.trackID = in.U32();
        }
        return;
      case BoxType("VDI1"):
        return WalkInside(box, box.payload + 4, depth);
      case BoxType("VMT1"):
      case BoxType("VMT2"):
      case BoxType("VMT3"):
      case BoxType("VMT4"):
        // The last character of the type picks the slot: '3' - '1' gives 2.
        record_.vmtOffsets[(box.type & 0xFF) - '1'] = box.payload;
        return;
      case BoxType("VMTA"):
        record_.vmtaOffset = box.payload;
        return;
      case BoxType("VKOP"):
        // ReadUserBox sets this at the first recipe box and clears it at a further one, whose
        // block therefore does not replace the first.
        if (!record_.recipeEnabled) return;
        record_.recipeOffset = box.payload;
        record_.recipeSize = static_cast<uint32_t>(box.payloadSize());
        return;
    }
  }

  void ReadTrackHead(BoxFields& in) {
    in.Skip(12);
    const uint32_t id = in.U32();
    // IDs run from 1 to 5. With any other, track_ stays null and the readers of track boxes store
    // nothing in the record.
    if (id < 1 || id > kZelOR3TrackCount) return;
    track_ = &record_.tracks[id - 1];
    track_->trackID = id;
    in.Skip(24 + 36);
    // Sizes are 16.16 fixed point: 0x17700000 gives 0x1770, which is 6000.
    track_->width = in.U32() >> 16;
    track_->height = in.U32() >> 16;
  }

  void ReadChunkMap(BoxFields& in) {
    in.Skip(4);
    const uint32_t count = in.U32();
    // The arrays hold 16 entries. This is checked before the track, so a longer map fails the
    // whole file even in a track that the record does not hold.
    if (count > kZelOR3ChunkMapEntries) {
      status_ = kZelError_NotAnImage;
      return;
    }
    if (!track_) return;
    track_->chunkMapCount = count;
    for (uint32_t i = 0; i < count; ++i) {
      track_->firstChunk[i] = in.U32();
      track_->samplesPerChunk[i] = in.U32();
      track_->descriptionIndex[i] = in.U32();
    }
  }

  // Reads the part of a table that the track record keeps, at once.
  template <class T>
  void ReadTable(uint64_t at, uint64_t count, T* to) {
    count = std::min<uint64_t>(count, kZelOR3InlineSamples);
    source_.Read(at, to, count * sizeof(T));
    // The table was read as raw bytes into its destination and is turned from big-endian in place.
    for (uint64_t i = 0; i < count; ++i) to[i] = LoadAs<T>(&to[i], ByteOrder::Big);
  }

  void ReadSampleSizes(BoxFields& in) {
    if (!track_) return;
    in.Skip(4);
    // Points at the common size, not at the first entry. FindOr3Sample reads that word again and
    // finds the entries 8 bytes further on.
    track_->sampleSizeTablePosition = in.position();
    const uint32_t sameSize = in.U32();
    track_->sampleCount = in.U32();
    if (sameSize != 0) {
      // The count may exceed the array, so the fill stops at 1024; the count itself stays as the
      // file gives it.
      std::fill_n(track_->sampleSizes, std::min(track_->sampleCount, kZelOR3InlineSamples), sameSize);
    } else {
      ReadTable(in.position(), in.Holds(track_->sampleCount, 4), track_->sampleSizes);
    }
  }

  void ReadChunkOffsets(BoxFields& in) {
    if (!track_) return;
    in.Skip(4);
    track_->chunkCount = in.U32();
    // Unlike the position kept for sample sizes, this one is that of the first entry.
    track_->chunkTablePosition = in.position();
    ReadTable(in.position(), in.Holds(track_->chunkCount, 8), track_->chunkOffsets);
  }

  void ReadSampleEntry(BoxFields& in) {
    // Takes the fields when no track is selected and is then dropped; the reading position still
    // advances as usual.
    ZelOR3Track unknown;
    ZelOR3Track& track = track_ ? *track_ : unknown;
    in.Skip(6);
    track.sampleEntryPresent = 1;
    track.dataReferenceIndex = in.U16();
    in.Skip(16);
    track.entryWidth = in.U16();
    track.entryHeight = in.U16();
    track.horizontalResolution = in.U32();
    track.verticalResolution = in.U32();
    in.Skip(4);
    track.frameCount = in.U16();
    in.Bytes(track.compressorName, sizeof track.compressorName);
    track.entryDepth = in.U16();
    in.Skip(2);
    track.extension1 = in.U16();
    track.extension2 = in.U16();
  }

  void ReadPictureHeader(BoxFields& in) {
    if (!track_) return;
    track_->pictureHeaderPresent = 1;
    track_->pictureHeaderPosition = in.position();
    ZelOR3PictureHeader& header = track_->pictureHeader;
    in.Skip(4);
    header.version = in.U16();
    in.Skip(2);
    header.width = in.U32();
    header.height = in.U32();
    header.tileWidth = in.U32();
    header.tileHeight = in.U32();
    header.depth = in.U8();
    const uint32_t parts = in.U8(), transform = in.U8(), flags = in.U8();
    // Two values share a byte: 0x21 gives 2 parts and colour filter 1.
    header.partCount = parts >> 4;
    header.colorFilter = parts & 15;
    header.transformHigh = transform >> 4;
    header.transformLow = transform & 15;
    header.flag27Bit7 = flags >> 7;
    header.flag27Bit6 = flags >> 6 & 1;
    header.word28 = in.U32();
    header.extended = in.U32() >> 31;
    if (!header.extended) return;
    // Passes one word for each part and one more, so 2 parts skip 12 bytes.
    in.Skip(4 * header.partCount + 4);
    const uint32_t word = in.U32();
    header.extendedFlag = word >> 30 & 1;
    // Bit 31 announces 24 bytes that lie before the extended byte, so they must be skipped before
    // bit 30 is acted on.
    if (word >> 31) in.Skip(24);
    if (header.extendedFlag) header.extendedByte = in.U8();
  }

  void ReadCrop(BoxFields& in) {
    if (!track_) return;
    in.Skip(4);
    const uint32_t width = in.U16(), height = in.U16(), cropped = in.U16();
    in.Skip(6);
    // The borders are inclusive: left 10 and right 109 give a width of 100. Without a crop they
    // span the full size; a width of 0 wraps to the highest value here and returns to 0 when 1 is
    // added below.
    uint32_t left = 0, top = 0, right = width - 1, bottom = height - 1;
    if (cropped) {
      left = in.U16();
      top = in.U16();
      right = in.U16();
      bottom = in.U16();
    }
    track_->cropLeft = left;
    track_->cropTop = top;
    track_->cropWidth = right - left + 1;
    track_->cropHeight = bottom - top + 1;
    track_->fullWidth = width;
    track_->fullHeight = height;
  }

  void ReadUserBox(const Box& box, int depth) {
    if (box.payloadSize() < 16) return;
    BoxUserType id;
    source_.Read(box.payload, id.data(), id.size());
    const auto* known = std::ranges::find(kKnownIDs, id, &KnownID::id);
    if (known == std::end(kKnownIDs)) return;
    // The latest remembered box decides, so the flag ends up true only if none of the others came
    // after the recipe. IDs not marked as remembered leave it alone.
    if (known->remembered) recipeIsLast_ = known == &kRecipeID;
    if (known == &kRecipeID) {
      // A size other than 0 doubles as the sign that a recipe box was already seen.
      record_.recipeEnabled = record_.recipeBoxSize == 0;  // only the first one counts
      if (record_.recipeEnabled) {
        record_.recipeBoxSize = static_cast<uint32_t>(box.size());
        record_.recipeBoxOffset = box.start;
      }
    }
    if (known->walked) WalkInside(box, box.payload + 16, depth);
  }

  ByteSource& source_;
  ZelOR3ParseRecord& record_;
  ZelOR3Track* track_ = nullptr;  // whose boxes are read; none outside the tracks that the record holds
  uint32_t codecEntry_ = 0;
  bool recipeIsLast_ = false;
  ZelError status_ = kZelError_None;
};

}  // namespace

ZelError ParseOr3Container(ByteSource& source, ZelOR3ParseRecord& record) {
  // Callers may pass uninitialised memory. The zeros matter later, as absent tracks and boxes are
  // told by an ID or offset of 0.
  std::memset(&record, 0, sizeof record);
  const ZelError status = Or3Parser(source, record).Parse();
  if (status == kZelError_NotAnImage) std::memset(&record, 0, sizeof record);
  return status;
}

Or3Sample FindOr3Sample(ByteSource& source, const ZelOR3Track& track, uint32_t sample) {
  // What the track record has no room for is read from the tables in the file.
  const uint32_t sameSize =
      sample < kZelOR3InlineSamples ? 0 : source.Get<uint32_t>(track.sampleSizeTablePosition, ByteOrder::Big);
  const auto sizeOf = [&](uint32_t i) -> uint64_t {
    if (i >= track.sampleCount) return track.sampleSizes[0];  // the table of metadata may be shorter than the series
    if (i < kZelOR3InlineSamples) return track.sampleSizes[i];
    return sameSize != 0 ? sameSize
                         : source.Get<uint32_t>(track.sampleSizeTablePosition + 8 + 4 * uint64_t{i}, ByteOrder::Big);
  };
  // Without a chunk map each chunk holds one sample.
  uint32_t perChunk = 1, mapEntry = 0, first = 0;
  for (uint32_t chunk = 0; chunk < track.chunkCount && chunk <= sample; ++chunk) {
    // The map counts chunks from 1, and an entry holds until the next one begins. With 2 samples
    // per chunk from chunk 1 and 1 from chunk 3, sample 4 is the first of the third chunk.
    if (mapEntry < std::min(track.chunkMapCount, kZelOR3ChunkMapEntries) && track.firstChunk[mapEntry] <= chunk + 1)
      perChunk = track.samplesPerChunk[mapEntry++];
    // `first` never passes `sample`, because it only grows by perChunk after this test has failed;
    // the subtraction cannot wrap.
    if (sample - first < perChunk) {
      uint64_t offset = chunk < kZelOR3InlineSamples
                            ? track.chunkOffsets[chunk]
                            : source.Get<uint64_t>(track.chunkTablePosition + 8 * uint64_t{chunk}, ByteOrder::Big);
      // Samples lie one after another in their chunk, so the sizes of those before this one are
      // added to the chunk's offset.
      for (uint32_t i = first; i < sample; ++i) offset += sizeOf(i);
      return {offset, sizeOf(sample)};
    }
    first += perChunk;
  }
  return {};
}

}  // namespace zel
