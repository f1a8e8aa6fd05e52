// What a request for a picture costs before anything develops: every step of a slider pays it.
#include <cstdio>

#include "base/error.h"
#include "bench/timing.h"
#include "imageserver/open/refresh.h"
#include "imageserver/parameters/develop_parameters.h"
#include "run/property_server.h"
#include "tests/imageserver/read_photo.h"

using namespace zel;

namespace {}  // namespace

// Opens one sample JPEG photo and times four pieces of work on it: making a property server,
// building the whole develop parameters, reading one computed property and refreshing a photo in
// which nothing was changed. The parameters in run are built once before the timing and serve only
// the property reading.
int main() {
  const auto photo = test::ReadPhoto(test::JpegPhoto());
  const auto run = BuildDevelopParameters(*photo);
  CZelPropertyServer::Source source;
  // The source holds plain pointers into the photo, so the photo has to outlive it.
  source.stream = photo->stream.get();
  source.memory = photo->memory.get();
  source.atCapture = photo->atCapture.get();
  source.defaults = photo->defaults.get();
  source.parse = photo->parse.get();
  // The server is made and dropped within the timed work, so its destruction counts too.
  std::printf("property server           %8.2f us  (aim: below 200)\n",
              Microseconds(200, [&] { MakeZel<CZelPropertyServer>(source); }));
  std::printf("whole develop parameters  %8.2f us\n", Microseconds(200, [&] { BuildDevelopParameters(*photo); }));
  tagZelSize size{};
  // Asks the same server again and again, so this is the cost of one read without that of making
  // the server.
  std::printf("one computed size         %8.2f us  (aim: below 2)\n",
              Microseconds(2000, [&] { Check(run->GetPropertyData(kZelPropertyTrimmedSize, 0, sizeof size, &size)); }));
  std::printf("refresh without a change  %8.2f us  (aim: below 1)\n",
              Microseconds(2000, [&] { Check(Refresh(*photo)); }));
}
