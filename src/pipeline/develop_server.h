// CZelDevelopServer turns one request of an opened photo into a picture. There is one class for each kind of source;
// the factory chooses. The image server makes one for every request and lets it go afterwards.
#pragma once

#include "image/image_array.h"
#include "run/model_object.h"
#include "run/property_server.h"

class CZelDevelopServer : public CZelObject {
 public:
  explicit CZelDevelopServer(zel::ZelRef<CZelPropertyServer> server);

  // Develops the request that the property server describes, with the retouching that the photo's settings hold.
  // `input` may be null: then the source is decoded. `extra` and `images` may be null. `output` is empty on failure.
  ZelError ProcessImage(CZelImage* input, zel::ZelRef<CZelImage>& output, CZelObject* extra,
                        zel::ZelRef<CZelImageArray>* images, uint32_t gpuMode);

  // A small picture of the source that some corrections compare with; kept by the photo for later requests. 0 without a
  // picture when none is needed.
  ZelError MakeOhyearShrinkImage(CZelImage& input, zel::ZelRef<CZelImage>& shrunk, bool forced);

 protected:
  ~CZelDevelopServer() override = default;
  CZelPropertyServer& run() const { return *server_; }

 private:
  const zel::ZelRef<CZelPropertyServer> server_;
};

// The develop server for a request; null when the kind of file or image source has none. `model` may be null.
zel::ZelRef<CZelDevelopServer> ZelCreateDevelopServer(const zel::ZelRef<CZelPropertyServer>& server,
                                                      const zel::ZelRef<CZelModelObject>& model);
