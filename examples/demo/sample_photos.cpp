// Writes the photos of the demo into a folder, as a camera that never was would have taken them. With --plain only one
// small view, as a JPEG file and as two kinds of RAW files.
#include <turbojpeg.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <future>
#include <string>

#include "tests/support/sample_bracket.h"
#include "views.h"

namespace {

using namespace zel::test;

// Draws views of a lake and a room, gives them the faults that the demo is to mend, and writes
// them as JPEG and RAW files into the current folder. `main` moves to the folder given, then
// writes either the plain view alone or the whole set. For the whole set one lake is drawn and
// shared, read-only, by five jobs that run side by side, while the calling thread makes the
// bracket. A failure in any of them reaches `main` as an exception and ends the program with 1.
constexpr uint32_t kWidth = 1272, kHeight = 848;  // stacking needs 800 pixels each way
constexpr uint32_t kSensorWidth = 36'000'000;     // nanometres

std::vector<uint8_t> JpegStream(const View& view) {
  std::vector<uint8_t> pixels;
  // Brings 16 bits down to 8: 65535 / 257 = 255.
  for (const uint16_t code : CodesOf(view.light)) pixels.push_back(static_cast<uint8_t>(code / 257));
  uint8_t* bytes = nullptr;
  unsigned long size = 0;
  const tjhandle encoder = tjInitCompress();
  // The 0 after the width says that the rows lie close together. `bytes` starts as null, so the
  // library allocates the output, and `tjFree` has to give it back.
  const int failed = tjCompress2(encoder, pixels.data(), static_cast<int>(view.width), 0, static_cast<int>(view.height),
                                 TJPF_RGB, &bytes, &size, TJSAMP_422, 92, 0);
  std::vector<uint8_t> stream;
  if (!failed) stream.assign(bytes, bytes + size);
  tjFree(bytes);
  tjDestroy(encoder);
  // Thrown only after the buffer and the encoder are given back.
  if (failed) throw std::runtime_error("cannot code a picture");
  return stream;
}

void Save(const std::string& name, std::span<const uint8_t> bytes) {
  std::ofstream file(name, std::ios::binary);
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // The stream buffers what it is given, so a full disk may show only at the flush.
  if (!file.flush()) throw std::runtime_error("cannot write " + name);
}

void SaveOr2(const std::string& name, const View& view, const ShotOptions& shot, bool noisy = false) {
  auto mosaic = MosaicOfLight(view.light, view.width, view.height);
  // Only the mosaic gets noise, by the ISO speed of the shot; the thumbnail is made from the clean
  // light.
  if (noisy) AddNoise(mosaic, shot.iso);
  Save(name, Or2Photo(shot, mosaic, ThumbnailOfLight(view.light, view.width, view.height)).bytes);
}

// The JPEG file comes from a camera that was held on its side and did not notice.
void SavePlainPhotos(const View& lake) {
  JpegOptions jpeg;
  // Height and width change places, to match the picture turned on its side.
  jpeg.shot = ShotOf(lake.height, lake.width);
  jpeg.picture = JpegStream(lake.OnItsSide());
  jpeg.thumbnail = JpegStream(View::Lake(160, 120, 0).OnItsSide());
  Save("sample.jpg", JpegPhoto(jpeg).bytes);

  Or3Options or3;
  or3.shot = ShotOf(lake.width, lake.height);
  or3.mosaic = MosaicOfLight(lake.light, lake.width, lake.height);
  // The reduced picture is a view drawn at half the width and height, not a shrunken copy of the
  // large one.
  const View half = View::Lake(lake.width / 2, lake.height / 2, 1);
  or3.reduced = MosaicOfLight(half.light, half.width, half.height);
  Save("sample.or3", Or3Photo(or3).bytes);
  SaveOr2("sample.or2", lake, or3.shot);
}

void SaveShotsInLittleLight(const View& lake) {
  ShotOptions shot = ShotOf(kWidth, kHeight);
  SaveOr2("dark.or2", lake.Dimmed(2), shot);
  // Set after the dark photo is written, so only the noisy one carries this speed.
  shot.iso = 12800;
  SaveOr2("noisy.or2", lake.Blurred(0.7), shot, true);
}

// The file tells the faults of the lens, and a text beside it the blur.
void SaveShotThroughAPoorLens(const View& lake) {
  constexpr double kSigma = 1.2;  // pixels
  // The same lens data goes into the file and into the drawing of the view, so a correction that
  // follows the file fits the faults. The pitch is 36,000,000 / 1272 = 28301 nanometres.
  const LensRecord lens{.optics = {.darkening = 0.9, .bulge = -0.07, .redShift = 0.07, .blueShift = -0.07},
                        .pitch = kSensorWidth / kWidth};
  ShotOptions shot = ShotOf(kWidth, kHeight);
  lens.AddTo(shot);
  SaveOr2("lens.or2", lake.BehindAWindow().Through(lens.optics, lens.pitch).Blurred(kSigma), shot);

  std::string text = "ZELBLUR 1\n50 5.6";
  // Turns the blur from pixels into micrometres: 1.2 * 28301 / 1000 is 33.9612, written ten times.
  for (int step = 0; step < 10; ++step) text.append(" ").append(std::to_string(kSigma * lens.pitch / 1000));
  text += '\n';
  Save("lens-blur.txt", std::vector<uint8_t>(text.begin(), text.end()));
}

void SaveDustyPhoto(const View& lake) {
  // Positions as x and y in pixels, all in the upper quarter of the picture.
  constexpr std::array<int, 2> kSpecks[] = {{180, 90}, {640, 130}, {1050, 180}};
  Save("dusty.jpg", JpegStream(lake.WithDust(kSpecks)));
}

// Three hand-held shots of a room, two stops apart.
void SaveBracket() {
  for (int number = 0; const BracketShot& shot : kHandHeldBracket) {
    const View room{kWidth, kHeight, RoomLight(kWidth, kHeight, shot, 1)};
    // Counted up before use, so the names start at bracket-1.
    Save("bracket-" + std::to_string(++number) + ".jpg",
         BracketJpeg(JpegStream(room), kWidth, kHeight, shot.stops).bytes);
  }
}

void SaveFocusSeries(const View& lake) {
  Save("focus-1.jpg", JpegStream(lake.BehindFlowers(4, 0)));
  // The second shot is also 1.5 percent larger, about 19 pixels over the width, and a little
  // darker, so the two do not simply lie on top of each other.
  Save("focus-2.jpg", JpegStream(lake.BehindFlowers(0, 4).Enlarged(1.015).Dimmed(0.1)));
}

void SaveAll() {
  const View lake = View::Lake(kWidth, kHeight, 1);
  // Declared after `lake`, so it is destroyed before it. If the bracket fails, the futures of
  // `std::async` wait for their jobs while the view they refer to is still alive.
  std::vector<std::future<void>> jobs;
  // The jobs write files of different names, so they do not get in each other's way.
  for (const auto job :
       {SavePlainPhotos, SaveShotsInLittleLight, SaveShotThroughAPoorLens, SaveDustyPhoto, SaveFocusSeries})
    jobs.push_back(std::async(std::launch::async, job, std::cref(lake)));
  SaveBracket();
  // Waits for the job and throws again here what it threw.
  for (auto& job : jobs) job.get();
}

}  // namespace

int main(int argc, char** argv) try {
  const bool plain = argc == 3 && std::string(argv[2]) == "--plain";
  if (argc != 2 && !plain) return std::fputs("sample_photos FOLDER [--plain]\n", stderr), 1;
  // The current folder belongs to the whole process and `Save` uses bare names, so this has to
  // come before the jobs start. A folder that does not exist throws and ends in the handler below.
  std::filesystem::current_path(argv[1]);
  plain ? SavePlainPhotos(View::Lake(480, 320, 1)) : SaveAll();
  return 0;
} catch (const std::exception& failure) {
  std::fprintf(stderr, "sample_photos: %s\n", failure.what());
  return 1;
}
