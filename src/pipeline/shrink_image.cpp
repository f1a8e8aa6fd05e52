// The small picture of the source that the steps for shadows and highlights compare with.
#include "pipeline/develop_server.h"

using namespace zel;

namespace {

bool IsShrinkImageNeeded(CZelPropertyServer& run) {
  if (run.GetOr(prop::Shadow, 0) > 0) return true;
  if (run.GetOr(prop::Highlight, 0) < 0) return true;
  if (run.GetOr(prop::UsesKTOStep, 0) == 0) return false;
  uint32_t state = 0;
  if (run.GetPropertyState(kZelPropertyAutoBrightness, &state) == kZelError_None && state == 1) return true;
  return run.GetOr(prop::OffersToneCurveRow, 0) != 0 && run.GetOr(prop::ToneCurveRow, 0) != 0;
}

}  // namespace

ZelError CZelDevelopServer::MakeOhyearShrinkImage(CZelImage&, Image& shrunk, bool forced) {
  shrunk = nullptr;
  if (!server_) return kZelError_PartMissing;
  if (!forced &&
      (!IsRawDevelop(run()) || run().values.imageSource != kZelImageSrc_FullView || !IsShrinkImageNeeded(run())))
    return kZelError_None;
  return kZelError_NotSupported;  // the step that makes it does not exist yet
}
