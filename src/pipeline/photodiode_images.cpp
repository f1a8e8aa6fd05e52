/*
 * Decodes the second picture by pointing the area records of the run's parse data at it for the
 * time of one decode, then puts it in front of the given pictures and has MeasurePhotodiodes work
 * on them together. The records are state that the whole run shares, so they are put back before
 * an error of the decoder goes on to the caller.
 */
#include "pipeline/photodiode_images.h"

#include "pipeline/decoding_server.h"
#include "proc/detail/lighting/inner_steps.h"
#include "proc/photodiode_operation.h"
#include "run/develop_predicates.h"

namespace zel {
namespace {

// For the time of one decode the run believes that the second picture is the main one.
ZelRef<CZelImage> DecodeSecondImage(const ZelRef<CZelPropertyServer>& run) {
  CZelPropertyContainer& parse = *run->parseData();
  ZelImageAreaRecord second{};
  if (parse.Get(prop::DualPhotodiodeImageArea, &second) != kZelError_None) throw CZelException(kZelError_DataMissing);
  const auto describe = [&parse](const ZelImageAreaRecord& area, const ZelImageAreaRecord& full) {
    Check(parse.Set(prop::ImageArea, area));
    Check(parse.Set(prop::FullImageArea, full));
  };
  const ZelImageAreaRecord area = parse.GetOr(prop::ImageArea, {}), full = parse.GetOr(prop::FullImageArea, {});
  describe(second, second);
  ZelRef<CZelImage> image;
  // The error is kept as a code here, so that the areas are restored after a failed decode too;
  // Check raises it afterwards.
  const ZelError error = Guarded([&] {
    const SilentProgress silent(*run);
    image = CZelImageDecodingServer(run).DecodeSourceImage();
    return kZelError_None;
  });
  describe(area, full);
  Check(error);
  // The kind tells this half from the main picture, which is marked kImageKind_Decoded.
  image->imageKind = kImageKind_SecondHalf;
  return image;
}

}  // namespace

ZelRef<CZelImageArray> MeasureSecondPicture(const ZelRef<CZelPropertyServer>& run, const CZelImageArray& inputs) {
  // Looked for first, so that no second decode is made in vain.
  if (!ZelFindImageInArray(&inputs, kImageKind_Decoded)) throw CZelException(kZelError_DataMissing);
  const auto all = MakeZel<CZelImageArray>();
  all->Append(DecodeSecondImage(run));
  for (const auto& image : inputs) all->Append(image);
  return MeasurePhotodiodes(*run, *all);
}

}  // namespace zel
