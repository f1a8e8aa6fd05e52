// An opened photo for those who only want pictures of it, and its properties: combined pictures, and the exported
// functions that hand pictures out. Their tests put a double in its place. All else is in image_server.h.
#pragma once

#include "core/object.h"
#include "core/stream.h"
#include "image/image_array.h"
#include "run/request_settings.h"

class ICZelImageServer : public CZelObject {
 public:
  using Image = zel::ZelRef<CZelImage>;
  using Images = zel::ZelRef<CZelImageArray>;

  ICZelImageServer() : CZelObject(kZelObjectType_ImageServer) {}

  // Whether it is a RAW file with planes of its own at the end.
  virtual bool IsPackage() const = 0;
  // Adds the edits that are not saved. The settings of a request replace these, so whoever changes one setting for a
  // request begins with them.
  virtual ZelError GetMemoryRecipe(CZelRecipe& recipe) = 0;

  // `info` may be null. Kinds of work that only prepare values leave `image` empty.
  virtual ZelError ProcessImageEx(kZelImageSrc source, kZelProcessSequenceType sequence, kZelProcessLV level,
                                  tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info, Image& image) = 0;
  // Goes on from a picture that an earlier request developed up to some point.
  virtual ZelError ProcessImageWithImageEx(CZelImage& input, kZelProcessSequenceType sequence, kZelProcessLV level,
                                           tagZelRect rect, tagZelSize size, CZelProcessImageInfo* info,
                                           Image& image) = 0;
};
