// What opening a file costs before any picture is decoded: hosts open folders of thousands of photos. Beside it one
// plain read of the same first 128 KB. Files lie in a warm cache; the second run counts.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <string>

#include "base/error.h"
#include "container/maker_note/conversion.h"
#include "container/read_metadata.h"
#include "core/file_stream.h"
#include "property/parse_data.h"
#include "tests/support/photo_files.h"

using namespace zel;

namespace {

// Times the reading of metadata from JPEG, raw and HEIF files, and the conversion of a maker note
// by itself. Measure repeats one piece of work and prints the time and the number of read calls
// for a single file. MeasureFile writes a generated photo to a temporary file, measures our reader
// and a plain read on it, and removes it. Writing the file just before also brings it into the
// cache.
constexpr int kFiles = 1000;

uint64_t SystemReads() {
  // Linux lists a name and a count on each line here, and syscr is the number of read calls that
  // the process has made. Without that line the result is 0.
  std::ifstream io("/proc/self/io");
  std::string name;
  for (uint64_t count; io >> name >> count;)
    if (name == "syscr:") return count;
  return 0;
}

template <class Work>
void Measure(const char* what, Work&& work) {
  double milliseconds = 0;
  uint64_t reads = 0;
  for (int run = 0; run < 2; ++run) {
    // Both figures are overwritten in the second run. Reading the counter makes read calls itself,
    // but one extra call spread over 1000 files adds only 0.001.
    const uint64_t before = SystemReads();
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < kFiles; ++i) work();
    milliseconds = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    reads = SystemReads() - before;
  }
  std::printf("%-28s %6.3f ms   %4.1f reads\n", what, milliseconds / kFiles, static_cast<double>(reads) / kFiles);
}

void MeasureFile(const char* what, const test::PhotoFile& photo) {
  // The process number keeps two benchmarks running at once from writing to the same file.
  const std::string name = "/tmp/zel_bench_" + std::to_string(getpid());
  // The stream is a temporary that closes at the end of this statement, so the file is complete
  // before it is read.
  std::ofstream(name, std::ios::binary)
      .write(reinterpret_cast<const char*>(photo.bytes.data()), std::ssize(photo.bytes));
  // Widens the name character by character, which is correct because it is plain ASCII.
  const std::u16string path(name.begin(), name.end());
  Measure(what, [&] {
    // The stream and the data are new for each file, so opening and closing are part of the time.
    const auto stream =
        MakeZel<CZelWinFileStream>(path, CZelFileStream::Access::Read, CZelFileStream::Creation::OpenExisting);
    const auto data = MakeZel<CZelParseData>();
    if (ZelReadFileMetadata(stream.get(), data.get(), nullptr) != kZelError_None) std::printf("not read\n");
  });
  // 0x20000 bytes are 128 KB. In a shorter file the read simply stops at the end.
  std::vector<char> buffer(0x20000);
  Measure("  one plain read", [&] { std::ifstream(name, std::ios::binary).read(buffer.data(), std::ssize(buffer)); });
  std::remove(name.c_str());
}

// The maker note alone, with all that one camera can record.
void MeasureConversion() {
  const auto data = MakeZel<CZelParseData>();
  // The source is empty, because the values are handed to the setter directly below.
  MemorySource source{ByteView()};
  CMetaDataSetter setter;
  setter.Setup(kZelFileKind_OR3, ByteOrder::Little, 0, source, *data);
  for (const uint16_t tag : kMakerNoteTags) setter.KeepMakerNoteValue(tag, std::vector<uint8_t>(400, 1));
  setter.KeepMakerNoteValue(0x4001, std::vector<uint8_t>(2 * 2461, 1));
  std::vector<uint8_t> presets(80'000, 1);
  StoreAs(presets.data() + 4, 0x2000000Eu);
  setter.KeepMakerNoteValue(0x4005, presets);
  std::vector<uint8_t> lens(1380, 1);
  // Writes 16-bit values at byte offsets into a block otherwise filled with ones; the value at
  // offset 2 is the block's own length, 1380.
  for (const auto& [offset, value] : {std::pair{0, 0x3060}, {2, 1380}, {128, 115}, {1024, 1}})
    StoreAs(lens.data() + offset, static_cast<uint16_t>(value));
  // The 115 entries take the bytes from 364 to 593, well inside the block, and rise from 0 to
  // 3990.
  for (uint16_t i = 0; i < 115; ++i) StoreAs<uint16_t>(lens.data() + 364 + 2 * i, 35 * i);
  setter.KeepMakerNoteValue(0x4015, lens);
  for (const uint32_t model : {0x80000421u, 0x80000167u}) {
    // The setter was set up with this data object, so the same values are converted again for
    // another model.
    Check(data->Set(prop::ModelID, model));
    Measure(model == 0x80000421 ? "Maker note, newest camera" : "Maker note, oldest camera",
            [&] { SetMetadataProperties(setter); });
  }
}

}  // namespace

int main() {
  MeasureConversion();
  using namespace zel::test;
  // As much as cameras write: some 40 KB of Exif.
  ShotOptions shot;
  shot.width = 6000;
  shot.height = 4000;
  shot.moreMakerNote.Short(0x0001, std::vector<uint32_t>(53, 3)).Short(0x4001, std::vector<uint32_t>(1500, 1024));
  shot.moreMakerNote.Bytes(0x4005, std::vector<uint8_t>(24'000, 1));
  JpegOptions jpeg;
  // The options keep a copy of the shot, so the smaller size set below applies only to the other
  // formats.
  jpeg.shot = shot;
  MeasureFile("JPEG, 40 KB of Exif", JpegPhoto(jpeg));
  shot.width = 1200;
  shot.height = 800;
  MeasureFile("OR2", Or2Photo(shot));
  Or3Options or3;
  or3.shot = shot;
  MeasureFile("OR3", Or3Photo(or3));
  HeifOptions heif;
  // Nests the directories as Exif does: tag 34665 in the main directory points to the Exif
  // directory, which holds the maker note.
  heif.cameraExif = WriteTiff({MainIfd(shot).Sub(34665, ExifIfd(shot).MakerNote(MakerNoteIfd(shot)))}).bytes;
  const PhotoFile boxes = HeifBoxes(heif);
  MeasureFile("HEIF", boxes);
}
