/*
 * Turns the number of a picture operation into a call of the function that does it. RunOperation
 * asks Find for the function and passes the OperationCall on as it came, so area, progress and
 * failure codes are the business of that function. Nothing is kept between calls.
 */
#include "proc/operations.h"

#include "proc/colour/hdr_compression.h"
#include "proc/detail/lighting/automatic_lighting.h"
#include "proc/detail/lighting/flare.h"
#include "proc/detail/lighting/shadows_highlights.h"
#include "proc/detail/raw_noise/purple_fringes.h"
#include "proc/detail/raw_noise/small_raw_noise.h"
#include "proc/detail/sharpening/detail_operations.h"
#include "proc/raw/demosaic/demosaic_operations.h"

namespace zel {
namespace {

using Function = ZelError (*)(const OperationCall& call);

// The automatic tone of RAW data, and that of developed HDR pictures, which come in three planes.
ZelError ToneOperation(const OperationCall& call) {
  // The output's colour model decides, so the caller has to set it before the call; whatever is
  // not RGB gets the automatic lighting.
  return call.output.colorModel == kZelColorModel_RGB ? HdrCompressionOperation(call)
                                                      : AutomaticLightingOperation(call);
}

// One line for each operation that exists.
constexpr Function Find(Operation operation) {
  switch (operation) {
    case Operation::DemosaicFull:
      return DemosaicFullOperation;
    case Operation::PurpleFringes:
      return PurpleFringeOperation;
    case Operation::SmallRawNoise:
      return SmallRawNoiseOperation;
    case Operation::QuickSmallRawNoise:
      return QuickSmallRawNoiseOperation;
    case Operation::DemosaicReduced:
      return DemosaicReducedOperation;
    case Operation::Tkr:
      return FlareOperation;
    case Operation::Ohyear:
      return ShadowHighlightOperation;
    case Operation::Kto:
      return ToneOperation;
    case Operation::Lipton:
      return FindDetailOperation;
    case Operation::PostApc:
      return AddDetailOperation;
    case Operation::DemosaicWithTrailer:
      return DemosaicPackageOperation;
    // Lira, DecodedPicture and ImageArrayDevelop have a number but no function, so they end here
    // and RunOperation answers kZelError_NotSupported.
    default:
      return nullptr;
  }
}

}  // namespace

ZelError RunOperation(Operation operation, const OperationCall& call) {
  const Function function = Find(operation);
  return function ? function(call) : kZelError_NotSupported;
}

}  // namespace zel
