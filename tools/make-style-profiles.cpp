// Writes the profiles of the styles from our own looks, beside the profile of sRGB:
//   make-style-profiles FOLDER
// The build runs it. Both files of a style read sRGB numbers and tell the same colours.
#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>

#include "colour/looks/own_looks.h"
#include "platform/profiledata/profile_data.h"
#include "property/looksets.h"

using namespace zel;

int main(int count, char** arguments) {
  if (count != 2) return std::fprintf(stderr, "usage: %s FOLDER\n", arguments[0]), 1;
  const std::string folder = arguments[1] + std::string("/");
  std::ifstream in(folder + "sRGB Profile.icc", std::ios::binary);
  const std::vector<uint8_t> srgb{std::istreambuf_iterator<char>(in), {}};
  const auto space = RgbSpace::Read(srgb);
  if (!space) return std::fprintf(stderr, "no profile of sRGB in %s\n", arguments[1]), 1;

  constexpr std::pair<uint32_t, const char*> kStyles[] = {{kLooksetStandard, "S"},  {kLooksetPortrait, "P"},
                                                          {kLooksetLandscape, "L"}, {kLooksetNeutral, "N"},
                                                          {kLooksetExact, "F"},     {kLooksetFine, "FD"}};
  for (const auto& [style, letters] : kStyles) {
    const OwnLook look(style);
    const std::vector<uint8_t> profile = look.ChangesNothing() ? srgb : MakeProfileData(*space, look);
    for (const char* ending : {"S.ICC", "A.ICC"}) {
      std::ofstream out(folder + letters + ending, std::ios::binary);
      if (!out.write(reinterpret_cast<const char*>(profile.data()), std::ssize(profile)).flush())
        return std::fprintf(stderr, "cannot write into %s\n", arguments[1]), 1;
    }
  }
  return 0;
}
