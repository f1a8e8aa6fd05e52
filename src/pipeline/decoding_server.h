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

  // 0 without a picture: there is none to decode, and that is no fault (the preview of a movie frame).
  ZelError DecodeSourceImage(Image& output);

 private:
  ZelError DecodeJpegOrTiff(Image& output);
  ZelError DecodeHeif(Image& output);
  ZelError DecodeRawFile(uint32_t fileKind, Image& output);
  // The embedded pictures of RAW files (embedded_pictures.cpp).
  ZelError DecodeEmbedded(uint32_t fileKind, Image& output);
  ZelError DecodeEmbeddedPreview(Image& output);
  ZelError DecodeEmbeddedThumbnail(Image& output);
  ZelError DecodeScaledPreview(Image& output);
  ZelError CopyRgbThumbnail(Image& output);
  // RAW data, for the full view and for thumbnails (raw_decoding.cpp).
  ZelError DecodeRaw(uint32_t fileKind, Image& output);
  ZelError DecodeORW(Image& output);
  ZelError DecodeSmallRaw(Image& output);
  ZelError DecodeOR3(Image& output);
  ZelError DecodeRawMovieFrame(Image& output);
  ZelError DecodeCodedTrack(const ZelOR3PictureHeader& header, const ZelImageAreaRecord& area, Image& output);
  ZelError ShrinkToThumbnail(Image& mosaic, bool applyGains) const;

  // 13 without such an image.
  ZelImageAreaRecord AreaOf(ZelPropertyID id) const;
  bool FindArea(ZelPropertyID id, ZelImageAreaRecord& area) const;
  std::vector<uint8_t> ReadBlock(const ZelImageAreaRecord& area) const;
  // Leaves the part that shows the picture; a part that is not inside leaves all of it.
  void CutThumbnail(Image& image, const ZelImageAreaRecord& thumbnail) const;

  const zel::ZelRef<CZelPropertyServer> server_;
};
