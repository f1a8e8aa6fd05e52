// All mapping is done on the middles of pixels, so that quarter turns take a pixel onto a pixel.
#include "retouch/coordinate_converter.h"

#include <algorithm>
#include <cmath>

#include "base/rotation.h"
#include "retouch/line_walk.h"
#include "run/geometry/lens_map.h"
#include "run/geometry/output_geometry.h"

using namespace zel;

namespace {

constexpr size_t kMostLensSettings = 200;  // each costs a table
constexpr double kMostLensValue = 1000;

// NaN and the infinities become 0. A NaN would pass through std::clamp and is unequal to itself,
// so IsSameLens would never recognise such settings and LensOf would build another table at each
// call.
double Finite(double value) { return std::isfinite(value) ? value : 0; }

ZelEditGeometry WithPlainValues(ZelEditGeometry geometry) {
  geometry.orientation = ZelNormalizeAngle360(geometry.orientation);
  geometry.rotation = Finite(geometry.rotation);
  geometry.lensValue = std::clamp(Finite(geometry.lensValue), -kMostLensValue, kMostLensValue);
  geometry.lensFactor = Finite(geometry.lensFactor);
  return geometry;
}

ZelEditGeometry GeometryOf(CZelPropertyServer& run) {
  ZelEditGeometry geometry;
  geometry.size = run.Require(prop::TrimmedSize, kZelSizeIndex_Full);
  geometry.orientation = static_cast<int32_t>(run.GetOr(prop::Orientation, 0));
  geometry.rotation = run.GetOr(prop::FineRotation, 0);
  if (run.StateOf(prop::DistortionCorrection) != 0) {
    geometry.lensValue = run.GetOr(prop::DistortionCorrection, 0);
    geometry.lensVariant = static_cast<int32_t>(run.GetOr(prop::DistortionMode, kNoValue));
    geometry.lensFactor = run.GetOr(prop::FocalLengthOverride, 0);
  }
  return WithPlainValues(geometry);
}

bool IsSameLens(const ZelEditGeometry& a, const ZelEditGeometry& b) {
  return a.lensValue == b.lensValue && a.lensVariant == b.lensVariant && a.lensFactor == b.lensFactor;
}

tagZelSize TurnedSize(tagZelSize size, double degrees) {
  double width = 0, height = 0;
  GetRotatedBoundingSize(&width, &height, ToInt(size.width), ToInt(size.height), degrees);
  return {RoundToInt<uint32_t>(width), RoundToInt<uint32_t>(height)};
}

// A copy of the run with the lens corrected as it was for the edit.
ZelRef<CZelPropertyServer> RunWithLens(const CZelPropertyServer& run, const ZelEditGeometry& edit) {
  const ZelLayers layers = run.layers();
  const auto settings = MakeZel<CZelRecipe>();
  if (layers.memory) layers.memory->CopyAllTo(*settings);
  Check(settings->Set(prop::DistortionCorrection, edit.lensValue));
  // An edit with value 0 and variant -1 had no correction, so the state goes off; a variant
  // switches it on even at value 0.
  Check(settings->SetPropertyState(prop::DistortionCorrection, edit.lensValue != 0 || edit.lensVariant != -1));
  if (edit.lensVariant != -1) {
    Check(settings->Set(prop::DistortionMode, static_cast<uint32_t>(edit.lensVariant)));
    Check(settings->Set(prop::FocalLengthOverride, edit.lensFactor));
  }
  // The changed settings take the place of the memory layer; stream, file and capture layers and
  // lens data are the run's own.
  auto other = MakeZel<CZelPropertyServer>(CZelPropertyServer::Source{run.stream(), settings.get(), layers.file,
                                                                      layers.atCapture, nullptr, layers.parse,
                                                                      run.processData()->lensData()});
  run.processData()->CopyAllTo(*other->processData());
  return other;
}

// Narrows the columns to those where start + column * step is at most `reach` from 0.
void KeepWithin(double start, double step, double reach, CZelCopyStampCoordinateAxisConverter::Span& span) {
  // Without a step the coordinate is the same in all columns, so they stay or go together, and the
  // division below is avoided.
  if (step == 0) {
    if (std::abs(start) > reach) span.end = span.first;
    return;
  }
  // Solves for the columns where the coordinate is -reach and reach; a negative step swaps the
  // two, hence min and max. With start -10, step 1 and reach 8 they are 2 and 18, so columns 2 to
  // 18 stay and end becomes 19.
  const double a = (-reach - start) / step, b = (reach - start) / step;
  span.first = std::max<int64_t>(span.first, ToInt(std::ceil(std::min(a, b))));
  span.end = std::min(span.end, int64_t{ToInt(std::floor(std::max(a, b)))} + 1);
}

}  // namespace

FrameTurn::FrameTurn(double degrees) {
  degrees = ZelNormalizeAngle360F(degrees);
  cosine_ = std::cos(DegreesToRadians(degrees)), sine_ = std::sin(DegreesToRadians(degrees));
  // The cosine of 90 degrees comes out as a tiny number instead of 0; rounding makes quarter turns
  // exact.
  if (std::fmod(degrees, 90) == 0) cosine_ = std::round(cosine_), sine_ = std::round(sine_);
}

// An empty size as `from` means that p already counts from the centre, and as `to` that the result
// does. Turning 6 x 4 by 90 degrees into 4 x 6 takes (0.5, 0.5) to (-2.5, -1.5) from the centre,
// then (1.5, -2.5), then (3.5, 0.5): the top left pixel becomes the top right one.
tagZelFPoint FrameTurn::operator()(const tagZelFPoint& p, tagZelSize from, tagZelSize to) const {
  const tagZelFPoint turned = (*this)(p.x - from.width * 0.5, p.y - from.height * 0.5);
  return {turned.x + to.width * 0.5, turned.y + to.height * 0.5};
}

// The initialisers depend on the order of the members: run_ comes before what is read from it, and
// geometry_ before toSensor_, since OutputAngle reads it.
CZelCopyStampCoordinateAxisConverter::CZelCopyStampCoordinateAxisConverter(ZelRef<CZelPropertyServer> run, double scale)
    : run_(std::move(run)),
      scale_(scale),
      lens_(std::make_shared<LensFrame>(*run_)),
      lensLeavesGaps_(!lens_->map.scales.empty() && run_->GetOr(prop::HasDistortionModes, 0) == 1),
      geometry_(GeometryOf(*run_)),
      toSensor_(-OutputAngle()) {
  // Until told otherwise, edits come from the output's own geometry; this also gives edit_ its
  // lens and size.
  SetEditGeometry(geometry_);
}

Size CZelCopyStampCoordinateAxisConverter::scaledSize() const {
  return {std::max(RoundToInt(geometry_.size.width * scale_), 1),
          std::max(RoundToInt(geometry_.size.height * scale_), 1)};
}

void CZelCopyStampCoordinateAxisConverter::RotateQuarterTurn(ZelQuarterTurn direction) {
  // Adding 270 instead of -90 keeps the sum from going negative, where % would give a negative
  // angle: 0 turned back becomes 270.
  geometry_.orientation = (geometry_.orientation + (direction == ZelQuarterTurn::Clockwise ? 90 : 270)) % 360;
  std::swap(geometry_.size.width, geometry_.size.height);
  // edit_ still holds the angle and size measured against the old orientation, so SetEditGeometry
  // has to come before the next point is converted.
  toSensor_ = FrameTurn(-OutputAngle());
}

// Looks through the lenses already built, comparing the lens fields alone, and builds one from a
// second run when none fits.
CZelCopyStampCoordinateAxisConverter::Lens CZelCopyStampCoordinateAxisConverter::LensOf(const ZelEditGeometry& edit) {
  for (const KnownLens& known : lenses_)
    if (IsSameLens(known.settings, edit)) return known.lens;
  if (lenses_.size() == kMostLensSettings) throw CZelException(kZelError_OutOfMemory);
  lenses_.push_back({edit, std::make_shared<LensFrame>(*RunWithLens(*run_, edit))});
  return lenses_.back().lens;
}

void CZelCopyStampCoordinateAxisConverter::SetEditGeometry(const ZelEditGeometry& stored) {
  const ZelEditGeometry edit = WithPlainValues(stored);
  edit_.otherLens = !IsSameLens(edit, geometry_);
  edit_.otherAngle = edit.orientation != geometry_.orientation || edit.rotation != geometry_.rotation;
  // Orientation and fine rotation are subtracted apart, so equal fine rotations cancel to exactly
  // 0 and a quarter turn stays exact. From 90 and 1.5 to 180 and 4 the angle is 90 + 2.5 = 92.5.
  edit_.angle = (geometry_.orientation - edit.orientation) + (geometry_.rotation - edit.rotation);
  edit_.ownAngle = edit.orientation + edit.rotation;
  edit_.lens = edit_.otherLens ? LensOf(edit) : lens_;
  edit_.size = edit_.otherLens || edit_.otherAngle ? TurnedSize(edit_.lens->size, edit_.ownAngle) : geometry_.size;
}

// From the edit's picture to that of the run, both at full size.
tagZelFPoint CZelCopyStampCoordinateAxisConverter::MapPoint(const tagZelFPoint& point) const {
  const tagZelPoint pixel = RoundFPoint(point);  // where it was painted
  tagZelFPoint middle{pixel.x + 0.5, pixel.y + 0.5};
  if (edit_.otherLens) {
    const tagZelFPoint captured = edit_.lens->ToCaptured(FrameTurn(-edit_.ownAngle)(middle, edit_.size, {}));
    middle = FrameTurn(OutputAngle())(lens_->FromCaptured(captured), {}, geometry_.size);
  } else {
    // With the same lens on both sides its bending cancels out, and one turn by the difference is
    // enough.
    middle = FrameTurn(edit_.angle)(middle, edit_.size, geometry_.size);
  }
  return {middle.x - 0.5, middle.y - 0.5};
}

tagZelFPoint CZelCopyStampCoordinateAxisConverter::ConvertPoint(const tagZelFPoint& point) const {
  const tagZelFPoint mapped = MapPoint(point);
  // Scaling works on distances from the picture's edge, hence the half added and taken off: at
  // scale 0.5 pixel 10 becomes 10.5 * 0.5 - 0.5 = 4.75.
  return {(mapped.x + 0.5) * scale_ - 0.5, (mapped.y + 0.5) * scale_ - 0.5};
}

// Every new cell takes the old one under its middle. Across a speck of dust a lens bends nothing that would show.
void CZelCopyStampCoordinateAxisConverter::ConvertMask(CCopyStampPositionInfo& position) const {
  std::vector<uint8_t> cells;
  tagZelSize size{};
  const bool readable = position.DecodeBrushMask(cells, &size) == kZelError_None;
  const int64_t oldRadius = position.brushSize;
  // The side 2r + 1 is scaled, not the radius, and halving drops the remainder, so the new side is
  // odd again: radius 10 at scale 0.5 gives 21 * 0.5 = 10.5, hence radius 5 and side 11.
  const int64_t radius = ToInt<int64_t>(static_cast<double>(2 * oldRadius + 1) * scale_) / 2;
  // Both positions are needed before destination is overwritten: centre is at full size, pixel at
  // the output's scale.
  const tagZelFPoint centre = MapPoint(position.destination);
  const tagZelFPoint pixel = ToFPoint(RoundFPoint(ConvertPoint(position.destination)));
  position.destination = pixel;
  position.brushSize = static_cast<uint32_t>(std::min<int64_t>(radius, UINT32_MAX));
  position.mask.clear();
  if (!readable) return;

  const FrameTurn back(-edit_.angle);
  const auto cellAt = [&](double offset) { return RoundToInt<int64_t>(offset) + oldRadius; };
  const auto side = static_cast<uint32_t>(2 * radius + 1);
  std::vector<uint8_t> converted;
  converted.reserve(size_t{side} * side);
  for (int64_t y = -radius; y <= radius; ++y) {
    for (int64_t x = -radius; x <= radius; ++x) {
      // Takes the middle of the output pixel back to full size, as an offset from the centre, and
      // turns it back to the edit. At scale 0.5 pixel 5 lies at 5.5 / 0.5 - 0.5 = 10.5.
      const tagZelFPoint old = back((pixel.x + static_cast<double>(x) + 0.5) / scale_ - 0.5 - centre.x,
                                    (pixel.y + static_cast<double>(y) + 0.5) / scale_ - 0.5 - centre.y);
      const Rect cell{cellAt(old.x), cellAt(old.y), 1, 1};
      const bool inside = Rect{0, 0, size.width, size.height}.Contains(cell);
      converted.push_back(inside ? cells[static_cast<size_t>(cell.y * size.width + cell.x)] : 0);
    }
  }
  Check(position.EncodeBrushMask(converted, {side, side}));
}

CZelCopyStampCoordinateAxisConverter::Span CZelCopyStampCoordinateAxisConverter::GetRowSpan(int64_t row, Span columns,
                                                                                            WorkBudget* budget) const {
  // The middles of the row's pixels in the unturned picture, counted from its centre.
  const double pixel = 1 / scale_;
  const tagZelFPoint step = toSensor_(pixel, 0);
  const tagZelFPoint start = toSensor_({0.5 * pixel, (static_cast<double>(row) + 0.5) * pixel}, geometry_.size, {});

  // Orientation alone leaves no corner empty, so a picture without fine rotation skips this.
  if (geometry_.rotation != 0) {
    // A rim of one pixel stays free: it is mixed with the black beside it.
    KeepWithin(start.x, step.x, lens_->size.width / 2.0 - pixel, columns);
    KeepWithin(start.y, step.y, lens_->size.height / 2.0 - pixel, columns);
  }
  if (lensLeavesGaps_) {
    const auto isGap = [&](int64_t column) {
      const auto steps = static_cast<double>(column);
      return !lens_->Shows({start.x + steps * step.x, start.y + steps * step.y});
    };
    // Counted after the narrowing above, so the budget pays for the columns dropped by the lens
    // test alone. The loops work inwards from both ends; a gap between two shown pixels stays in
    // the span.
    const int64_t before = columns.count();
    while (columns.first < columns.end && isGap(columns.first)) ++columns.first;
    while (columns.first < columns.end && isGap(columns.end - 1)) --columns.end;
    if (budget) budget->Spend(static_cast<double>(before - columns.count()), price::kLensPixel);
  }
  return {columns.first, columns.first + columns.count()};
}
