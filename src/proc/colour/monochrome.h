// The monochrome look of older cameras: luma through a colour filter, toned, in the working space.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

// A planar picture with 16 bits, in place. 2, with nothing changed, for an unknown filter; 7 for other pictures.
ZelError ZelRenderMonochrome(CZelPropertyServer& run, CZelImage& picture);
