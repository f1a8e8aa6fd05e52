/*
 * Picks the class that develops a request, and holds the base class's decoding. The factory looks
 * at the kind of file, then for RAW files at the image source, and for their full view also at the
 * model, the small RAW property and the ratio.
 */
#include "pipeline/develop_server.h"

#include "camera/raw_levels.h"
#include "camera/request_names.h"
#include "pipeline/decoding_server.h"
#include "pipeline/jpeg_develop_server.h"
#include "pipeline/legacy_develop_server.h"
#include "pipeline/raw_develop_server.h"
#include "step/step_kinds.h"

using namespace zel;

// A run without the property counts as unknown, for which the factory returns null.
uint32_t zel::FileKindOf(CZelPropertyServer& run) { return run.GetOr(prop::FileKind, kZelFileKind_Unknown); }

bool zel::IsRawDevelop(CZelPropertyServer& run) {
  return ZelIsRawFileKind(FileKindOf(run)) && !IsEmbedded(run.values.imageSource);
}

CZelDevelopServer::CZelDevelopServer(ZelRef<CZelPropertyServer> server)
    : CZelObject(kZelObjectType_DevelopServer), server_(std::move(server)) {}

double CZelDevelopServer::GetOutputScale() const { return ZelProcessRatioScale(run().values.ratio); }

// Marks the fresh picture as the run's own, so that later steps may change its pixels. An empty
// result is passed on unmarked.
CZelDevelopServer::Image CZelDevelopServer::Decode() {
  Image decoded = CZelImageDecodingServer(server_).DecodeSourceImage();
  if (decoded) {
    decoded->SetProcessedProcType(kStepDecoded);
    decoded->workingCopy = 1;
  }
  return decoded;
}

ZelRef<CZelDevelopServer> ZelCreateDevelopServer(const ZelRef<CZelPropertyServer>& server,
                                                 const ZelRef<CZelModelObject>& model) {
  if (!server) return nullptr;
  // The property alone is not enough: without a model the ordinary classes are used.
  const bool legacy = model && server->GetOr(prop::IsLegacyEngineModel, 0) != 0;
  switch (FileKindOf(*server)) {
    case kZelFileKind_JPEG:
    case kZelFileKind_TIFF:
    case kZelFileKind_TIFF16:
    case kZelFileKind_HEIF:
      return MakeZel<CZelDevelopServerJpeg>(server);
    case kZelFileKind_ORW:
    case kZelFileKind_TIFFRAW:
    case kZelFileKind_OR2:
    case kZelFileKind_OR3:
    case kZelFileKind_RAWMovie:
      switch (server->values.imageSource) {
        // Pictures embedded in RAW files share the class of JPEG files, whatever the legacy
        // setting.
        case kZelImageSrc_Preview:
        case kZelImageSrc_DCFThumbnail:
          return MakeZel<CZelDevelopServerJpeg>(server);
        case kZelImageSrc_Thumbnail:
          if (legacy) return MakeZel<CZelDevelopServerZ3EThumbnail>(server, model);
          return MakeZel<CZelDevelopServerRawThumbnail>(server);
        case kZelImageSrc_FullView:
          // The order decides: legacy goes before small RAW, and small RAW before the ratio. A
          // small RAW at full ratio therefore gets its own class and not the full view one.
          if (legacy) return MakeZel<CZelDevelopServerZ3E>(server, model);
          if (server->GetOr(prop::IsSmallRaw, 0) == 1) return MakeZel<CZelDevelopServerSmallRaw>(server);
          if (server->values.ratio == kZelProcessRatio_Full) return MakeZel<CZelDevelopServerRawFullview>(server);
          return MakeZel<CZelDevelopServerRawReductionImage>(server);
        default:
          return nullptr;
      }
    default:
      return nullptr;
  }
}
