// The photo files that are made of boxes.
#include <algorithm>

#include "tests/support/photo_files.h"

namespace zel::test {
namespace {

// The size of a box stands before its contents but is known only after them, so Scope puts a zero
// when it is made and patches it when it is destroyed. Nested boxes close from the inside out, and
// an outer size thus includes the whole of each inner box.
class BoxWriter {
 public:
  class Scope {
   public:
    // start_ is read before the body writes, so it is the position of the size field itself. The
    // size therefore counts its own 4 bytes and the 4 of the type: an empty box has size 8.
    Scope(BoxWriter& boxes, const char* type) : boxes_(boxes), start_(boxes.out.size()) {
      boxes.out.Put<uint32_t>(0).PutText(type);
    }
    ~Scope() { boxes_.out.Patch(start_, static_cast<uint32_t>(boxes_.out.size() - start_)); }
    // A copy would patch the same size field a second time, at whatever end the output had by
    // then.
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    BoxWriter& boxes_;
    size_t start_;
  };
  template <class Fill>
  void Box(const char* type, Fill&& fill) {
    // The scope needs a name to live until fill() has returned; an unnamed one would be destroyed
    // at once and leave the size at 8.
    const Scope scope(*this, type);
    fill();
  }
  ByteWriter out{ByteOrder::Big};
};

constexpr uint8_t kSettingsID[] = {0x85, 0xC0, 0xB6, 0x87, 0x82, 0x0F, 0x11, 0xE0,
                                   0x81, 0x11, 0xF4, 0xCE, 0x46, 0x2B, 0x6A, 0x48};

struct Track {
  enum class Codec { Preview, Raw, Metadata };
  Codec codec;
  uint32_t width, height;
  // One entry for each frame. The mdat loop in Or3Photo indexes them by frame number.
  std::vector<std::vector<uint8_t>> samples;
  // These two reach the file for raw tracks only. The pattern is stored less one, so it must be at
  // least 1.
  uint8_t depth = 14, pattern = 2;
  // Must not be 0: PutTrack divides by it.
  uint32_t chunkSamples = 1;
  std::vector<uint32_t> crop = {};  // left, top, right, bottom
  // Where the first co64 entry stands in the output. PutTrack sets it, and Or3Photo fills the
  // entries once it knows where the chunks land.
  size_t offsetTable = 0;
};

// A record is its size, its type, the fixed part and a TIFF block. The block is made first because
// the size in front counts it too, along with the 8 bytes of size and type.
void PutRecord(ByteWriter& out, uint32_t type, size_t fixedBytes, const Ifd& note = {}) {
  const PhotoFile tiff = WriteTiff({note});
  out.Put(static_cast<uint32_t>(8 + fixedBytes + tiff.bytes.size())).Put(type).PutZeros(fixedBytes);
  out.PutBytes(tiff.bytes);
}

std::vector<uint8_t> TimedMetadata(bool longForm, const Ifd& note) {
  ByteWriter out;
  PutRecord(out, 0x1010008, 12);
  PutRecord(out, 0x1010009, 12, note);
  if (longForm) {
    // These two records are written by hand, so their sizes must be kept in step with the fields:
    // 12 + 4 + 8 = 24 here, and 12 + 16 + 8 + 4 = 40 for the next.
    out.Put<uint32_t>(24).Put<uint32_t>(4).PutZeros(4);
    out.Put<uint16_t>(35).Put<uint16_t>(1).PutZeros(8);  // focal length 35 mm
    out.Put<uint32_t>(40).Put<uint32_t>(5).PutZeros(4);
    out.Put<uint16_t>(28).Put<uint16_t>(10).Put<uint16_t>(1).Put<uint16_t>(125).Put<uint32_t>(800).Put<uint32_t>(1);
    out.PutZeros(8).Put<uint8_t>(1).Put<uint8_t>(1).Put<uint8_t>(1).Put<uint8_t>(0);
    PutRecord(out, 0x1010007, 30);
  }
  return out.Take();
}

void PutSampleEntry(BoxWriter& boxes, const Track& track) {
  auto& out = boxes.out;
  if (track.codec == Track::Codec::Metadata) {
    boxes.Box("VTMD", [&] { out.PutZeros(6).Put<uint16_t>(1).Put<uint32_t>(0); });
    return;
  }
  const bool raw = track.codec == Track::Codec::Raw;
  // The common picture fields have 16 bits, so a side above 65535 would be cut here; VMP1 below
  // repeats the sides in 32 bits.
  const auto width = static_cast<uint16_t>(track.width), height = static_cast<uint16_t>(track.height);
  boxes.Box("VRAW", [&] {
    out.PutZeros(6).Put<uint16_t>(1).PutZeros(16).Put(width).Put(height);
    // The resolutions are 16.16 fixed-point numbers, hence 72 << 16 for 72 dpi. The 32 zero bytes
    // are an empty compressor name of fixed length.
    out.Put<uint32_t>(72 << 16).Put<uint32_t>(72 << 16).PutZeros(4).Put<uint16_t>(1).PutZeros(32);
    out.Put<uint16_t>(24).PutZeros(2).Put<uint16_t>(raw ? 1 : 0).Put<uint16_t>(0);
    // A preview ends here. Up to this point its entry differs from a raw one only in the flag just
    // written.
    if (!raw) return;
    boxes.Box("VMP1", [&] {
      out.PutZeros(4).Put<uint16_t>(0x100).PutZeros(2).Put(track.width).Put(track.height).Put(track.width);
      // Two values share the last byte: 4 in the upper half and the pattern less one in the lower,
      // so pattern 2 gives 0x41.
      out.Put(track.height).Put(track.depth).Put(static_cast<uint8_t>(4 << 4 | (track.pattern - 1)));
      out.PutZeros(10);
    });
    boxes.Box("VDI1", [&] {
      out.PutZeros(4);
      boxes.Box("IAD1", [&] {
        // The flag is 1 when a crop follows and 0 otherwise. No count is written, so a crop has to
        // bring all four edges.
        out.PutZeros(4).Put(width).Put(height).Put<uint16_t>(!track.crop.empty()).PutZeros(6);
        for (const uint32_t edge : track.crop) out.Put(static_cast<uint16_t>(edge));
      });
    });
  });
}

// Writes all that describes a track except where its chunks are. The track is not const because
// its offsetTable is set on the way.
void PutTrack(BoxWriter& boxes, uint32_t id, Track& track, bool sameSizes) {
  auto& out = boxes.out;
  const auto count = static_cast<uint32_t>(track.samples.size());
  // Rounded up, so that a last chunk with fewer samples counts too: 5 samples with 2 in a chunk
  // make (5 + 2 - 1) / 2 = 3 chunks.
  const uint32_t chunks = (count + track.chunkSamples - 1) / track.chunkSamples;
  boxes.Box("trak", [&] {
    // The 24 zero bytes after the id cover the duration, layer and volume with the reserved
    // fields, the 36 the matrix. Width and height are 16.16 fixed-point numbers.
    boxes.Box("tkhd",
              [&] { out.PutZeros(12).Put(id).PutZeros(24 + 36).Put(track.width << 16).Put(track.height << 16); });
    boxes.Box("mdia", [&] {
      boxes.Box("minf", [&] {
        boxes.Box("stbl", [&] {
          boxes.Box("stsd", [&] {
            // The four zero bytes here, as at the start of the other tables, are the version and
            // flags; the number of entries follows.
            out.PutZeros(4).Put<uint32_t>(1);
            PutSampleEntry(boxes, track);
          });
          boxes.Box("stsc", [&] {
            // A single run from chunk 1 on, with chunkSamples samples in a chunk, all described by
            // the first entry of stsd.
            out.PutZeros(4).Put<uint32_t>(1).Put<uint32_t>(1).Put(track.chunkSamples).Put<uint32_t>(1);
          });
          boxes.Box("stsz", [&] {
            // A size other than 0 holds for all samples and no table follows; 0 announces a table
            // with one size for each. The common size is taken from the first sample, so the track
            // must have one and the others must match it.
            out.PutZeros(4).Put(sameSizes ? static_cast<uint32_t>(track.samples[0].size()) : 0).Put(count);
            if (!sameSizes)
              for (const auto& sample : track.samples) out.Put(static_cast<uint32_t>(sample.size()));
          });
          boxes.Box("co64", [&] {
            out.PutZeros(4).Put(chunks);
            // The zeros only reserve room, 8 bytes for each chunk. The mdat box comes later in the
            // file, so the offsets are not known yet.
            track.offsetTable = out.size();
            out.PutZeros(size_t{chunks} * 8);
          });
        });
      });
    });
  });
}

std::vector<uint8_t> BytesOf(const std::vector<uint16_t>& mosaic) {
  ByteWriter out;
  for (const uint16_t sample : mosaic) out.Put(sample);
  return out.Take();
}

std::vector<uint8_t> RawSample(const ShotOptions& shot, uint32_t frame) {
  return BytesOf(SampleMosaic(shot.width, shot.height, frame));
}

}  // namespace

// Collects the tracks first, since moov has to describe samples that are only written after it.
// Then moov goes out with empty offset tables, and the mdat loop fills them while it puts the
// samples. Positions in the writer are positions in the file, because everything goes through one
// writer from the first byte.
PhotoFile Or3Photo(const Or3Options& options) {
  const ShotOptions& shot = options.shot;
  const uint32_t frames = options.frames;
  // The order decides the track ids, which count from 1. The name is the key under which the
  // samples appear in file.places.
  std::vector<std::pair<std::string, Track>> tracks;
  // Calls sample once for each frame. If sizes are to differ, frame i grows by 2 * i zero bytes:
  // frame 0 keeps its length and frame 2 gets 4 more.
  const auto add = [&](const char* name, Track::Codec codec, uint32_t width, uint32_t height, auto&& sample) {
    Track track{codec, width, height, {}, options.depth, static_cast<uint8_t>(shot.pattern), options.chunkSamples};
    for (uint32_t i = 0; i < frames; ++i) {
      track.samples.push_back(sample(i));
      // Without a common size the samples of a track differ, so that a mixed-up size is seen.
      if (!options.sameSampleSizes && codec != Track::Codec::Metadata)
        track.samples.back().resize(track.samples.back().size() + i * 2);
    }
    tracks.emplace_back(name, std::move(track));
  };
  // Halves are rounded down, so a width of 385 becomes 192. A mosaic given in options.reduced has
  // to fit these sides.
  ShotOptions small = shot;
  small.width = shot.width / 2;
  small.height = shot.height / 2;
  // A movie has neither of these two, which makes "main" its track 1 instead of 3.
  if (!options.movie) {
    add("preview", Track::Codec::Preview, shot.width, shot.height, [&](uint32_t) { return PreviewOf(shot); });
    add("reduced", Track::Codec::Raw, small.width, small.height,
        [&](uint32_t i) { return options.reduced.empty() ? RawSample(small, i) : BytesOf(options.reduced); });
    // add takes no crop, so it is set afterwards; this must stay directly behind the add of
    // "reduced", as back() is whichever track came last.
    tracks.back().second.crop = options.reducedCrop;
  }
  add("main", Track::Codec::Raw, shot.width, shot.height,
      [&](uint32_t i) { return options.mosaic.empty() ? RawSample(shot, i) : BytesOf(options.mosaic); });
  if (options.timedMetadata) {
    constexpr uint32_t kNewestModels[] = {0x811, 0x812, 0x80000421, 0x80000428, 0x80000437, 0x80000453, 0x80000468};
    const bool longForm = std::ranges::find(kNewestModels, shot.modelID) != std::end(kNewestModels);
    add("metadata", Track::Codec::Metadata, 0, 0, [&](uint32_t i) {
      // Frames beyond the end of frameNotes get an empty note. Each frame ends with the bytes of
      // lastRecord, put as they are.
      auto records = TimedMetadata(longForm, i < options.frameNotes.size() ? options.frameNotes[i] : Ifd());
      records.insert(records.end(), options.lastRecord.begin(), options.lastRecord.end());
      return records;
    });
  }
  // Added last, so that the ids of the other tracks are the same with and without it.
  if (!options.secondMosaic.empty())
    add("second", Track::Codec::Raw, shot.width, shot.height, [&](uint32_t) { return BytesOf(options.secondMosaic); });

  PhotoFile file;
  BoxWriter boxes;
  auto& out = boxes.out;
  // The byte orders of the shot apply inside the TIFF blocks only; the boxes around them stay
  // big-endian.
  const TiffOptions tiffOptions{shot.order, shot.makerNoteOrder, {}};
  boxes.Box("ftyp", [&] {
    out.PutText("orx ").Put<uint32_t>(1);
    for (const auto& brand : options.brands) out.PutText(brand.c_str());
  });
  boxes.Box("moov", [&] {
    boxes.Box("uuid", [&] {
      // A uuid box is recognised by the 16 bytes right behind its type, so they go before the
      // inner boxes.
      out.PutBytes(kSettingsID);
      boxes.Box("VCTP", [&] {
        const auto count = static_cast<uint32_t>(tracks.size());
        out.PutZeros(4).Put<uint32_t>(options.movie ? 0 : 1).Put(count);
        for (uint32_t i = 0; i < count; ++i)
          boxes.Box("VCDT", [&] { out.PutZeros(4).Put<uint32_t>(i == 0 ? 0 : i).Put<uint32_t>(0).Put(i + 1); });
      });
      const auto block = [&](const char* type, const Ifd& ifd) {
        boxes.Box(type, [&] {
          const PhotoFile tiff = WriteTiff({ifd}, tiffOptions);
          // Noted after the box header is out and before the block is, so the place is that of the
          // TIFF block itself.
          file.places[type] = {out.size(), tiff.bytes.size()};
          out.PutBytes(tiff.bytes);
        });
      };
      block("VMT1", MainIfd(shot));
      block("VMT2", ExifIfd(shot));
      block("VMT3", MakerNoteIfd(shot));
      if (options.movie) block("VMTA", Ifd());
      boxes.Box("THMB", [&] {
        const auto thumbnail = ThumbnailOf(shot);
        out.PutZeros(4).Put<uint16_t>(160).Put<uint16_t>(120).Put(static_cast<uint32_t>(thumbnail.size()));
        out.Put<uint16_t>(1).Put<uint16_t>(0);
        file.places["thumbnail"] = {out.size(), thumbnail.size()};
        out.PutBytes(thumbnail);
      });
    });
    // The ids given here must agree with the i + 1 in the VCDT boxes above.
    for (uint32_t i = 0; i < tracks.size(); ++i) PutTrack(boxes, i + 1, tracks[i].second, options.sameSampleSizes);
  });
  boxes.Box("mdat", [&] {
    // The chunks of the tracks alternate: chunk 0 of each track, then chunk 1 of each. With 5
    // frames and 2 in a chunk, first is 0, 2 and 4, which are the 3 chunks PutTrack made room for.
    for (uint32_t first = 0, chunk = 0; first < frames; first += options.chunkSamples, ++chunk)
      for (auto& [name, track] : tracks) {
        // Overwrites 8 reserved bytes in the closed moov box, so no box size changes. The value
        // has to be 64 bits wide to fill a co64 entry.
        out.Patch(track.offsetTable + chunk * 8, static_cast<uint64_t>(out.size()));
        for (uint32_t frame = first; frame < std::min(first + options.chunkSamples, frames); ++frame) {
          const Place place{out.size(), track.samples[frame].size()};
          // The first frame is found under the bare name as well as under its number, as "main"
          // and "main 0".
          if (frame == 0) file.places[name] = place;
          file.places[name + " " + std::to_string(frame)] = place;
          out.PutBytes(track.samples[frame]);
        }
      }
  });
  file.bytes = out.Take();
  return file;
}

// Builds the list of items first and then the boxes that refer to it. The id of an item is its
// index plus 1, so nothing may be inserted or reordered once an id has been handed out.
PhotoFile HeifBoxes(const HeifOptions& options) {
  struct Item {
    const char* name;
    const char* type;
    const char* contentType;
    std::vector<uint8_t> data;
    // Where the item's offset stands in iloc, kept until mdat is written and the offset is known.
    size_t offsetField = 0;
    uint16_t describes = 0;  // a picture; 0: the file does not tell
  };
  // The picture must come first, because pitm names item 1, and the thumbnail second, because the
  // thmb reference below starts from item 2.
  std::vector<Item> items{{"main", "hvc1", "", options.picture}};
  if (options.withThumbnail) items.push_back({"thumbnail", "hvc1", "", std::vector<uint8_t>(16, 0x66)});
  // The id the next item will get: 2 without a thumbnail, 3 with one. 0 means that there is no
  // grid.
  const auto part = static_cast<uint16_t>(options.columns != 0 ? items.size() + 1 : 0);
  if (part != 0) {
    items.push_back({"part", "hvc1", "", options.picture});
    items[0].type = "grid";
    // The grid has one row. Rows and columns are stored less one, so 3 columns give a 2 in the
    // fourth byte.
    items[0].data = {0, 0, 0, static_cast<uint8_t>(options.columns - 1), 0, 0, 0, 0};
  }
  const auto describe = [&items](const HeifOptions& picture, uint16_t id) {
    const auto add = [&](const char* name, const char* type, const char* contentType, std::vector<uint8_t> data) {
      items.push_back({name, type, contentType, std::move(data), 0, id});
    };
    const auto addTiff = [&](const char* name, const char* type, const std::vector<uint8_t>& tiff) {
      if (tiff.empty()) return;
      ByteWriter data;
      // The first letter tells "Exif" from "zexf". The distance is 0 because the TIFF header
      // follows it directly.
      data.PutZeros(type[0] == 'E' ? 4 : 0).PutBytes(tiff);  // the common item begins with the distance to the header
      add(name, type, "", data.Take());
    };
    addTiff("exif", "Exif", picture.exif);
    addTiff("camera exif", "zexf", picture.cameraExif);
    if (!picture.rating.empty()) {
      const std::string packet =
          "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\"><xmp:Rating>" + picture.rating + "</xmp:Rating></x:xmpmeta>";
      add("xmp", "mime", "application/rdf+xml", {packet.begin(), packet.end()});
    }
    ByteWriter attributes;
    // This count must match the list below. Three entries of 12 bytes and the closing zero make an
    // item of 2 + 36 + 1 = 39 bytes.
    attributes.Put<uint16_t>(3);
    for (const auto& [key, value] : {std::pair{0x40001u, 12u}, {0x40002u, 0x800u}, {0x40010u, picture.modelID}})
      attributes.Put(key).Put<uint32_t>(1).Put(value);
    add("attributes", "zatt", "", attributes.Put<uint8_t>(0).Take());
  };
  for (const HeifOptions& other : options.others) {
    items.push_back({"other", "hvc1", "", other.picture});
    // Right after the push, the number of items is the id of that picture.
    describe(other, static_cast<uint16_t>(items.size()));
  }
  // Comes last, so that an item name used for several pictures ends up in file.places with the one
  // added for the main picture.
  describe(options, options.others.empty() ? 0 : 1);

  PhotoFile file;
  BoxWriter boxes;
  auto& out = boxes.out;
  boxes.Box("ftyp", [&] { out.PutText(options.majorBrand.c_str()).Put<uint32_t>(0).PutText("mif1").PutText("heix"); });
  boxes.Box("meta", [&] {
    out.PutZeros(4);
    boxes.Box("hdlr", [&] { out.PutZeros(8).PutText("pict").PutZeros(13); });
    boxes.Box("pitm", [&] { out.PutZeros(4).Put<uint16_t>(1); });
    boxes.Box("iinf", [&] {
      out.PutZeros(4).Put(static_cast<uint16_t>(items.size()));
      for (size_t i = 0; i < items.size(); ++i)
        boxes.Box("infe", [&] {
          // Version 2 stands in the top byte, above the flags. The zero byte after the type is an
          // empty item name.
          out.Put<uint32_t>(2 << 24).Put(static_cast<uint16_t>(i + 1)).Put<uint16_t>(0).PutText(items[i].type);
          out.Put<uint8_t>(0);
          if (*items[i].contentType) out.PutText(items[i].contentType).Put<uint8_t>(0);
        });
    });
    boxes.Box("iref", [&] {
      out.PutZeros(4);
      const auto refer = [&](const char* type, size_t from, uint16_t to) {
        boxes.Box(type, [&] { out.Put(static_cast<uint16_t>(from)).Put<uint16_t>(1).Put(to); });
      };
      if (options.withThumbnail) refer("thmb", 2, 1);
      if (part != 0)
        boxes.Box("dimg", [&] {
          // The count speaks of all columns, but only the first reference names the part; the
          // others are 0. With 3 columns that is one id and 4 zero bytes.
          out.Put<uint16_t>(1).Put<uint16_t>(options.columns).Put(part).PutZeros(2 * (options.columns - 1u));
        });
      for (size_t i = 0; i < items.size(); ++i)
        if (items[i].describes != 0) refer("cdsc", i + 1, items[i].describes);
    });
    boxes.Box("iprp", [&] {
      boxes.Box("ipco", [&] {
        boxes.Box("ispe", [&] { out.PutZeros(4).Put(options.width).Put(options.height); });
        // Properties are numbered by their order in ipco, from 1. The two sizes are 1 and 2, so
        // those from the options begin at 3, which is the 0x83 below.
        boxes.Box("ispe", [&] { out.PutZeros(4).Put<uint32_t>(16).Put<uint32_t>(12); });
        for (const auto& property : options.properties) out.PutBytes(property);
      });
      boxes.Box("ipma", [&] {
        const uint32_t count = part != 0 ? part : options.withThumbnail ? 2 : 1;
        out.PutZeros(4).Put(count);
        for (uint16_t id = 1; id <= count; ++id) {
          // The further properties go to the coded picture: the part if there is a grid, otherwise
          // item 1. With one of them and no grid, item 1 gets the count 2 and the bytes 0x81 and
          // 0x83, where 0x80 marks a property as essential.
          const size_t further = id == std::max<uint16_t>(part, 1) ? options.properties.size() : 0;
          out.Put(id).Put(static_cast<uint8_t>(1 + further)).Put(static_cast<uint8_t>(0x80 | id));
          for (size_t i = 0; i < further; ++i) out.Put(static_cast<uint8_t>(0x83 + i));
        }
      });
    });
    boxes.Box("idat", [&] { out.PutZeros(8); });  // other files keep small items here; these have none
    boxes.Box("iloc", [&] {
      // 0x4400 says that offsets and lengths take 4 bytes each and that there is no base offset,
      // which the fields below have to follow.
      out.PutZeros(4).Put<uint16_t>(0x4400).Put(static_cast<uint16_t>(items.size()));
      for (size_t i = 0; i < items.size(); ++i) {
        out.Put(static_cast<uint16_t>(i + 1)).Put<uint16_t>(0).Put<uint16_t>(1);
        items[i].offsetField = out.size();
        out.Put<uint32_t>(0).Put(static_cast<uint32_t>(items[i].data.size()));
      }
    });
  });
  boxes.Box("mdat", [&] {
    for (const auto& item : items) {
      // Offsets count from the start of the file, so they can be filled in only now that all boxes
      // before the data are complete.
      out.Patch(item.offsetField, static_cast<uint32_t>(out.size()));
      file.places[item.name] = {out.size(), item.data.size()};
      out.PutBytes(item.data);
    }
  });
  file.bytes = out.Take();
  return file;
}

}  // namespace zel::test
