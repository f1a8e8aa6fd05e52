// Photos cannot be opened yet.
#include "imageserver/image_server_interface.h"

zel::ZelRef<ICZelImageServer> zel::NewImageServer(CZelStream&) { throw CZelException(kZelError_NotSupported); }
