// Copy stamps in a develop. A stamp may take its pixels from beside the asked rectangle: those areas are developed too
// and laid on one canvas with it, the stamps are played there, and the rectangle is cut out again.
#include <cstring>

#include "colour/curves/curve_tables.h"
#include "image/picture_operations.h"
#include "pipeline/develop_server.h"
#include "pipeline/finish_geometry.h"
#include "proc/step_pictures.h"
#include "retouch/line_walk.h"
#include "retouch/stamps/copy_stamp_applyer.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

namespace {

// A picture for a double exposure has not been through its tone curve; null for all others.
std::unique_ptr<BlendCurve> CurveOfComposite(CZelPropertyServer& run) {
  CZelProcessData* process = run.processData();
  if (run.values.sequenceType != kZelProcessSequenceType_ExpComposite || !IsRawDevelop(run) || !process) return nullptr;
  const auto& key = process->slot(ZelCacheSlot::ToneTable).key();
  ZelCurveBlock block;
  if (!key || key->size() != sizeof block) return nullptr;
  std::memcpy(&block, key->data(), sizeof block);
  std::vector<int32_t> table(65536);
  if (!ZelBuildCurveTable(run.GetOr(prop::ModelID, 0), kZelCurveKind_12BitWide, &block, table.data(),
                          static_cast<uint32_t>(table.size() * sizeof table[0])))
    return nullptr;
  BlendCurve::Table coded;
  for (size_t sample = 0; sample < coded.size(); ++sample)
    coded[sample] = static_cast<uint16_t>(std::clamp(table[2 * sample] / 4, 0, BlendCurve::kLast));
  return std::make_unique<BlendCurve>(coded);
}

// Each develop has a price of its own, so many small areas are cheaper as one. Empty where they are not.
Rect CheaperAsOne(std::span<const Rect> areas) {
  constexpr uint64_t kPixelsPerDevelop = 1 << 17;
  Rect all;
  uint64_t apart = 0;
  for (const Rect& area : areas) {
    all = Enclosing(all, area);
    apart += WorkBudget::AreaOf(area.size()) + kPixelsPerDevelop;
  }
  return apart > WorkBudget::AreaOf(all.size()) + kPixelsPerDevelop ? all : Rect{};
}

void Paste(const CZelImage& picture, const Rect& place, CZelImage& canvas, const Rect& bounds) {
  const tagZelRect to = Rect{place.x - bounds.x, place.y - bounds.y, place.width, place.height}.Record();
  Check(MergeImage(picture, {0, 0, to.width, to.height}, canvas, {to.x, to.y}));
}

}  // namespace

// `area` counts in pixels of the developed picture. Null when the picture of an earlier level does not hold it.
CZelDevelopServer::Image CZelDevelopServer::DevelopArea(const StampSources* sources, const Rect& area) {
  // The later level of a merged picture works on what it is given, whatever rectangle is asked for.
  if (!sources || sources->values.sequenceType == kZelProcessSequenceType_HDRComposite)
    throw CZelException(kZelError_DataMissing);
  const double scale = run().values.requestScale;
  StageRun stage(run());
  RunValues& values = stage.values = sources->values;
  if (sources->inputGains) run().SetIfHeld(prop::RunPreviewGains, *sources->inputGains);
  const tagZelSize full = SourceSizeOf(run(), kZelSizeIndex_Full);
  const auto side = [&](int64_t start, int64_t end, uint32_t whole, int32_t& first, int32_t& length) {
    const auto most = static_cast<int32_t>(whole);
    first = std::min(RoundToInt(static_cast<double>(start) / scale), most - 1);
    length = std::clamp(RoundToInt(static_cast<double>(end) / scale), first + 1, most) - first;
  };
  side(area.x, area.right(), full.width, values.sourceRect.x, values.sourceRect.width);
  side(area.y, area.bottom(), full.height, values.sourceRect.y, values.sourceRect.height);
  values.outputSize = {static_cast<uint32_t>(area.width), static_cast<uint32_t>(area.height)};
  if (sources->input && !HoldsRequest(*sources->input, scale)) return nullptr;  // stamps round their areas at `scale`

  const Image input = sources->input ? CZelImage::CreateView(*sources->input) : nullptr;
  Image picture = RunDevelop(input.get(), sources->extra, nullptr, 0, {.makesStampSource = true});
  if (!picture) throw CZelException(kZelError_OutOfMemory);
  return picture;
}

CZelDevelopServer::Image CZelDevelopServer::ReplayCopyStamps(Image image, const StampSources* sources) {
  if (!HasActiveCopyStamps(run())) return image;
  const CZelCopyStampCoordinateAxisConverter converter(server_, run().values.requestScale);
  const tagZelSize full = converter.outputGeometry().size;
  const Point corner = ScaledCornerOf(run().values);
  Rect request{corner.x, corner.y, image->ValidWidth(), image->ValidHeight()};
  // Where the asked rectangle reaches outside the photo, only the part inside can show stamps.
  Image around;
  Rect place;
  if (!Rect{0, 0, full.width, full.height}.Contains(Rect::From(run().values.sourceRect))) {
    const Rect inside = request.Intersect(Rect::Of(converter.scaledSize()));
    if (inside.empty()) return image;
    place = {inside.x - request.x, inside.y - request.y, inside.width, inside.height};
    around = OwnPicture(*WithPlanes16(*image));
    tagZelRect part = place.Record();
    image = around->CreatePartialImage(part, 0, 0, true, false, false);
    request = inside;
  }
  const auto finished = [&](Image picture) {
    if (!around) return picture;
    Check(MergeImage(*picture, Rect{0, 0, place.width, place.height}.Record(), *around,
                     {ToInt(place.x), ToInt(place.y)}));
    return around;
  };
  const Rect picture = IsWholePictureAsked(run()) ? request : Enclosing(Rect::Of(converter.scaledSize()), request);
  CZelCopyStampApplyer applyer(picture.size(), request,
                               *run().GetObject<CZelCopyStampHistoryData>(kZelPropertyRunCopyStampHistory), &converter);
  const auto curve = CurveOfComposite(run());
  applyer.SetCurve(curve.get());
  image = OwnPicture(*WithPlanes16(*image));
  const Rect bounds = applyer.GetBounds();
  if (bounds == request) {
    Check(applyer.ApplyToImage(*image, bounds));
    return finished(image);
  }

  const Image canvas = CZelImage::Create({static_cast<uint32_t>(bounds.width), static_cast<uint32_t>(bounds.height)},
                                         image->colorModel, kZelPixelOrder_Planar, true, 16);
  const auto paste = [&](const Rect& area) {
    const Image developed = DevelopArea(sources, area);
    if (developed) Paste(*developed, area, *canvas, bounds);
    return developed != nullptr;
  };
  // An earlier level may hold each area, but not all that lies between them.
  const auto areas = applyer.GetRects();
  if (const Rect all = CheaperAsOne(areas); all.empty() || !paste(all))
    for (const Rect& area : areas)
      if (!paste(area)) throw CZelException(kZelError_DataMissing);
  Paste(*image, request, *canvas, bounds);
  Check(applyer.ApplyToImage(*canvas, bounds));
  Check(MergeImage(*canvas, Rect{request.x - bounds.x, request.y - bounds.y, request.width, request.height}.Record(),
                   *image, {0, 0}));
  return finished(image);
}
