// Writes the photos of the demo into a folder: the same view as a JPEG file and as two kinds of RAW files, as a camera
// that never was would have taken it, and a bracket for examples/hdr.
#include <turbojpeg.h>

#include <cstdio>
#include <string>

#include "tests/support/lens_shots.h"
#include "tests/support/sample_bracket.h"
#include "tests/support/sample_scene.h"

namespace {

using namespace zel::test;

std::vector<uint8_t> CompressJpeg(const std::vector<uint16_t>& photo, uint32_t width, uint32_t height) {
  std::vector<uint8_t> pixels(photo.size());
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<uint8_t>(photo[i] / 257);
  uint8_t* bytes = nullptr;
  unsigned long size = 0;
  const tjhandle encoder = tjInitCompress();
  const int failed = tjCompress2(encoder, pixels.data(), static_cast<int>(width), 0, static_cast<int>(height), TJPF_RGB,
                                 &bytes, &size, TJSAMP_422, 92, 0);
  std::vector<uint8_t> file;
  if (!failed) file.assign(bytes, bytes + size);
  tjFree(bytes);
  tjDestroy(encoder);
  return file;
}

// The picture of a camera that was held on its side: the right edge of the view lies at the top.
std::vector<uint16_t> OnItsSide(const std::vector<uint16_t>& photo, uint32_t width, uint32_t height) {
  std::vector<uint16_t> turned;
  turned.reserve(photo.size());
  for (uint32_t y = 0; y < width; ++y)
    for (uint32_t x = 0; x < height; ++x)
      for (uint32_t c = 0; c < 3; ++c) turned.push_back(photo[(size_t{x} * width + width - 1 - y) * 3 + c]);
  return turned;
}

// What reaches the sensor of a view whose lens darkens the corners.
std::vector<uint16_t> LightThrough(const LensRecord& lens, const std::vector<uint16_t>& photo, uint32_t width,
                                   uint32_t height) {
  const auto white = [](double, double) { return 1.0; };
  auto light = LightBehind(lens.optics, white, width, height, width / 2.0, height / 2.0, lens.pitch / 1e6);
  const auto view = LightOf(photo);
  for (size_t i = 0; i < light.size(); ++i) light[i] = static_cast<uint16_t>(uint32_t{light[i]} * view[i] / 65535);
  return light;
}

bool Save(const std::string& path, const PhotoFile& photo) {
  std::FILE* file = std::fopen(path.c_str(), "wb");
  const bool written = file && std::fwrite(photo.bytes.data(), 1, photo.bytes.size(), file) == photo.bytes.size();
  const bool closed = file && std::fclose(file) == 0;
  if (!written || !closed) std::fprintf(stderr, "cannot write %s\n", path.c_str());
  return written && closed;
}

// Three hand-held shots of a room, two stops apart.
bool SaveBracket(const std::string& folder, uint32_t width, uint32_t height) {
  int number = 0;
  for (const BracketShot& shot : kHandHeldBracket) {
    const auto picture = CompressJpeg(CodesOf(RoomLight(width, height, shot, 1)), width, height);
    if (!Save(folder + "bracket-" + std::to_string(++number) + ".jpg", BracketJpeg(picture, width, height, shot.stops)))
      return false;
  }
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  const bool plain = argc == 3 && std::string(argv[2]) == "--plain";
  if (argc != 2 && !plain) return std::fputs("sample_photos FOLDER [--plain]\n", stderr), 1;
  constexpr uint32_t kWidth = 1536, kHeight = 1024;
  const auto scene = SampleScene(kWidth, kHeight);
  const std::string folder = std::string(argv[1]) + "/";

  JpegOptions jpeg;
  jpeg.shot = ShotOf(kHeight, kWidth);
  jpeg.picture = CompressJpeg(OnItsSide(scene, kWidth, kHeight), kHeight, kWidth);
  jpeg.thumbnail = CompressJpeg(OnItsSide(SampleScene(160, 120, 0), 160, 120), 120, 160);
  Or3Options or3;
  or3.shot = ShotOf(kWidth, kHeight);
  const LensRecord lens{.optics = {.darkening = 0.4}, .pitch = 23400, .switchedOn = true};
  lens.AddTo(or3.shot);
  const auto light = LightThrough(lens, scene, kWidth, kHeight);
  or3.mosaic = MosaicOfLight(light, kWidth, kHeight);
  const bool saved =
      Save(folder + "sample.jpg", JpegPhoto(jpeg)) &&
      Save(folder + "sample.or2", Or2Photo(or3.shot, or3.mosaic, ThumbnailOfLight(light, kWidth, kHeight))) &&
      Save(folder + "sample.or3", Or3Photo(or3));
  return saved && (plain || SaveBracket(folder, kWidth, kHeight)) ? 0 : 1;
}
