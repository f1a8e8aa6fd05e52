// The items of a HEIF file: which pictures and metadata it holds, and where. Reader and editor of HEIF files share it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/boxes.h"

namespace zel {

struct HeifItem {
  uint32_t id = 0;
  uint32_t type = 0;        // as a box type
  std::string contentType;  // of "mime" items
  uint32_t width = 0;       // of what is shown
  uint32_t height = 0;
  uint32_t left = 0;  // where that begins in the coded picture
  uint32_t top = 0;
  std::optional<Box> configuration;  // of a coded picture
  std::optional<Box> colour;         // codes of its colours
  uint32_t thumbnailOf = 0;
  std::vector<uint32_t> parts;      // of a picture that is put together from others
  std::vector<uint32_t> describes;  // the pictures to which metadata belong; files need not tell them

  struct Extent {
    uint64_t offset;  // in the file
    uint64_t size;
  };
  std::vector<Extent> extents;

  // Where the place is written, so that it can be changed: an item of one extent that lies in the file itself.
  struct Place {
    uint64_t position;  // of the extent's offset
    uint32_t offsetSize;
    uint32_t sizeSize;
    uint64_t base;  // the offset counts from here
  };
  std::optional<Place> place;
};

struct HeifItems {
  uint32_t primary = 0;
  std::vector<HeifItem> items;

  // Nothing for a file without items.
  static std::optional<HeifItems> Read(ByteSource& source);

  const HeifItem* Find(uint32_t id) const;
  bool IsOfOtherPicture(const HeifItem& item) const;
  // Metadata of another picture only where the primary one has none.
  const HeifItem* FindType(uint32_t type, std::string_view contentType = {}) const;
  std::vector<const HeifItem*> Thumbnails() const;
};

// All bytes of an item; empty when the file does not hold them.
std::vector<uint8_t> ReadItem(ByteSource& source, const HeifItem& item);

// Item types of this engine's own: the Exif block as the camera or host gave it, and the attribute block.
inline constexpr uint32_t kHeifItem_CameraExif = BoxType("zexf");
inline constexpr uint32_t kHeifItem_Attributes = BoxType("zatt");
inline constexpr uint32_t kHeifItem_Exif = BoxType("Exif");
inline constexpr uint32_t kHeifItem_Grid = BoxType("grid");
inline constexpr uint32_t kHeifItem_Mime = BoxType("mime");
inline constexpr std::string_view kXmpContentType = "application/rdf+xml";

}  // namespace zel
