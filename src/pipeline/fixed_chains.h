// The fixed runs of steps that develop pictures which are in colour already: JPEG, TIFF and HEIF files and the pictures
// embedded in RAW files. Each answers its picture, which may be the source itself.
#pragma once

#include "image/image.h"
#include "pipeline/step_catalogue.h"

namespace zel {

// kColourSteps from `first` on.
ZelRef<CZelImage> RunColourSteps(const ZelRef<CZelPropertyServer>& run, CZelImage& source, GraphStep first,
                                 bool sharpens);

}  // namespace zel

zel::ZelRef<CZelImage> ZelRunJpegDevelopChain(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source);
// Without profile and sharpening, for histograms.
zel::ZelRef<CZelImage> ZelRunRGBColorChain(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source);
// From the colours of an embedded picture to those that the request asks for.
zel::ZelRef<CZelImage> ZelRunEmbeddedImageColorChain(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source);
zel::ZelRef<CZelImage> ZelRunJpegNoiseReduction(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source);
// For runs that end after demosaicing.
zel::ZelRef<CZelImage> ZelConvertRGBYOutputToRGB(const zel::ZelRef<CZelPropertyServer>& run, CZelImage& source);
