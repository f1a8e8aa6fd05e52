// What is not built yet in this room, with the answers of a missing service.
#include "pipeline/develop_server.h"

CZelDevelopServer::CZelDevelopServer(zel::ZelRef<CZelPropertyServer> server)
    : CZelObject(kZelObjectType_DevelopServer), server_(std::move(server)) {
  if (!server_) Invalidate();
}

ZelError CZelDevelopServer::ProcessImage(CZelImage*, zel::ZelRef<CZelImage>&, CZelObject*, zel::ZelRef<CZelImageArray>*,
                                         uint32_t) {
  return kZelError_NotSupported;
}
ZelError CZelDevelopServer::MakeOhyearShrinkImage(CZelImage&, zel::ZelRef<CZelImage>&, bool) {
  return kZelError_NotSupported;
}

zel::ZelRef<CZelDevelopServer> ZelCreateDevelopServer(const zel::ZelRef<CZelPropertyServer>&,
                                                      const zel::ZelRef<CZelModelObject>&) {
  return nullptr;
}
