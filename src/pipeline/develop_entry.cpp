// The entry for one request: decides whether it shows copy stamps, and keeps what others gave it as it was.
#include <cmath>

#include "pipeline/develop_server.h"
#include "pipeline/finish_geometry.h"
#include "pipeline/work_kinds.h"

using namespace zel;

namespace {

// Work that may end well without a picture: there is nothing to restore or to hand on, or a movie has no preview.
bool MayBeEmpty(CZelPropertyServer& run, const CZelImage* input) {
  switch (run.values.sequenceType) {
    case kZelProcessSequenceType_CVX:
      return true;
    case kZelProcessSequenceType_ExpComposite:
    case kZelProcessSequenceType_HDRComposite:
      return run.values.level != kZelProcessLV_1st && !input;
    default:
      return FileKindOf(run) == kZelFileKind_RAWMovie && run.values.imageSource == kZelImageSrc_Preview;
  }
}

}  // namespace

ZelError CZelDevelopServer::ProcessImage(CZelImage* input, Image& output, CZelObject* extra, Images* images,
                                         uint32_t gpuMode) {
  output = nullptr;
  if (input && !(std::isfinite(input->scale) && input->scale > 0)) return kZelError_NullPointer;
  Image made;
  ZelError error = Guarded([&] {
    const bool retouches = WorkKindOf(run().values.sequenceType).retouched.Has(run().values.level);
    const bool stamps = retouches && HasActiveCopyStamps(run());
    if (stamps || (retouches && HasActivePartAdjustments(run()))) gpuMode = 0;
    // Somebody else's picture keeps its pixels and attributes, and so does one that stamps may need again.
    const bool kept = input && (input->workingCopy == 0 || (stamps && !IsWholePictureAsked(run())));
    const Image source = kept ? CZelImage::CreateView(*input) : Image::Retain(input);
    const StampSources sources{input, extra, run().values, run().TryGet(prop::RunPreviewGains)};
    made = RunDevelop(source.get(), extra, images, gpuMode, {stamps ? &sources : nullptr});
    if (!made && !MayBeEmpty(run(), input)) throw CZelException(kZelError_OutOfMemory);
    if (made && made->IsView()) made = made->Duplicate();
    return kZelError_None;
  });
  // A step that was stopped may answer whatever it makes of its unfinished work.
  if (const ZelError stopped = server_->reports.stopCode(); stopped != kZelError_None) error = stopped;
  if (error == kZelError_None) output = std::move(made);
  if (error != kZelError_None && images) *images = nullptr;
  return error;
}
