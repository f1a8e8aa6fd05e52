// CZelImageDecodingServer turns the source file of a request into a first picture, without developing it. The road
// depends on the kind of file and on the image that the request asks for; where images lie in the file was found out
// when it was opened.
#pragma once

#include <vector>

#include "container/or3_parse_record.h"
#include "image/image.h"
#include "property/image_area_record.h"
#include "run/property_server.h"

class CZelImageDecodingServer {
 public:
  using Image = zel::ZelRef<CZelImage>;

  explicit CZelImageDecodingServer(zel::ZelRef<CZelPropertyServer> server) : server_(std::move(server)) {}

  // Null when there is none to decode, and that is no fault (the preview of a movie frame).
  Image DecodeSourceImage();

 private:
  Image DecodeJpegOrTiff();
  Image DecodeHeif();
  Image DecodeRawFile(uint32_t fileKind);
  // The embedded pictures of RAW files (embedded_pictures.cpp).
  Image DecodeEmbedded(uint32_t fileKind);
  Image DecodeEmbeddedThumbnail();
  Image DecodeScaledPreview();
  Image CopyRgbThumbnail();
  // RAW data, for the full view and for thumbnails (raw_decoding.cpp).
  Image DecodeRaw(uint32_t fileKind);
  Image DecodeORW();
  Image DecodeSmallRaw();
  Image DecodeOR3();
  Image DecodeRawMovieFrame();
  Image DecodeCodedTrack(const ZelOR3PictureHeader& header, const ZelImageAreaRecord& area);
  Image ShrinkToThumbnail(const CZelImage& mosaic, bool applyGains) const;

  // 13 without such an image.
  ZelImageAreaRecord AreaOf(ZelPropertyID id) const;
  bool FindArea(ZelPropertyID id, ZelImageAreaRecord& area) const;
  std::vector<uint8_t> ReadBlock(const ZelImageAreaRecord& area, bool coded = true) const;
  // Leaves the part that shows the picture; a part that is not inside leaves all of it.
  void CutThumbnail(Image& image, const ZelImageAreaRecord& thumbnail) const;

  const zel::ZelRef<CZelPropertyServer> server_;
};
