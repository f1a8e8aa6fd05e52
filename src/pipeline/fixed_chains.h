// The fixed runs of steps that develop pictures which are in colour already: JPEG, TIFF and HEIF files and the pictures
// embedded in RAW files. Each puts its picture into `output`, which may hold the source, and leaves it alone on
// failure.
#pragma once

#include "image/image.h"
#include "run/property_server.h"

using ZelImageRef = zel::ZelRef<CZelImage>;

ZelError ZelRunJpegDevelopChain(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output);
// Without profile and sharpening, for histograms.
ZelError ZelRunRGBColorChain(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output);
// From the colours of an embedded picture to those that the request asks for.
ZelError ZelRunEmbeddedImageColorChain(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source,
                                       ZelImageRef& output);
// Hands on the source itself when both amounts are 0.
ZelError ZelRunJpegNoiseReduction(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output);
// For runs that end after demosaicing.
ZelError ZelConvertRGBYOutputToRGB(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source, ZelImageRef& output);
