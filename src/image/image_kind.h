// What a picture is within an array of pictures: the values of CZelImage::imageKind.
#pragma once

#include <cstdint>

namespace zel {

enum ImageKind : uint32_t {
  kImageKind_Main = 0,  // an ordinary picture
  // Shots with dual photodiodes, whose files hold a second picture:
  kImageKind_Decoded = 1,     // the main picture: the light of both photodiodes
  kImageKind_SecondHalf = 2,  // the second picture of the file
  kImageKind_FirstHalf = 3,   // the rest of the light
  kImageKind_Stage = 4,       // the main picture, ready to be developed with the maps
  kImageKind_Certainty = 5,   // the two maps of proc/detail/photodiode_maps.h, in the size of the main picture
  kImageKind_Shift = 6,

  kImageKind_Reference = 7,  // for the automatic brightness
};

}  // namespace zel
