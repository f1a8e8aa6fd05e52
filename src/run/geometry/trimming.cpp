#include "run/geometry/trimming.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "base/geometry.h"
#include "base/numbers.h"
#include "base/rotation.h"

using namespace zel;

namespace {

struct AspectShape {
  double width, height;  // 0: none
  double leastHalfWidth, leastHalfHeight;
};

constexpr AspectShape kAspects[] = {
    {0, 0, 4, 4},  // free
    {0, 0, 4, 4},  // custom
    {1, 1, 4, 4},  //
    {3, 2, 6, 4},   {2, 3, 4, 6},   {4, 3, 5.333333333333333, 4},  {3, 4, 4, 5.333333333333333},
    {5, 4, 5, 4},   {4, 5, 4, 5},   {16, 9, 7.111111111111111, 4}, {9, 16, 4, 7.111111111111111},
    {5, 6, 4, 4.8}, {6, 5, 4.8, 4}, {6, 7, 4, 4.666666666666666},  {7, 6, 4.666666666666666, 4},
    {5, 7, 4, 5.6}, {7, 5, 5.6, 4},
};

uint32_t ReadAspect(ICZelPropertyContainer& settings, ZelAspectRatio& ratio) {
  const uint32_t aspect = settings.GetOr(prop::AspectSetting, 0);
  ratio = {1.0, 1.0};
  settings.ReadIfPresent(prop::AspectRatio, &ratio);
  return aspect;
}

tagZelFPoint LeastHalfSize(ICZelPropertyContainer& settings) {
  ZelAspectRatio ratio;
  const uint32_t aspect = ReadAspect(settings, ratio);
  if (aspect == 1) {
    const double a = ratio[0], b = ratio[1];
    if (!(a > 0 && b > 0 && std::isfinite(a) && std::isfinite(b))) return {4, 4};
    return b <= a ? tagZelFPoint{4 * a / b, 4} : tagZelFPoint{4, 4 * b / a};
  }
  if (aspect >= std::size(kAspects)) return {4, 4};
  return {kAspects[aspect].leastHalfWidth, kAspects[aspect].leastHalfHeight};
}

int32_t Rounded(double value) { return ToInt(value + 0.5); }

// A line through two points, asked where another line or a side of a rectangle meets it.
struct Edge {
  tagZelFPoint p, q;

  std::optional<tagZelFPoint> MeetsSlope(double slope, double intercept) const {
    if (p.x == q.x) return tagZelFPoint{p.x, slope * p.x + intercept};
    const double own = (q.y - p.y) / (q.x - p.x);
    if (own == slope) return std::nullopt;
    const double x = (p.y - own * p.x - intercept) / (slope - own);
    return tagZelFPoint{x, slope * x + intercept};
  }
  std::optional<double> YAt(double x) const {
    if (p.x == q.x) return std::nullopt;
    return p.y + (q.y - p.y) / (q.x - p.x) * (x - p.x);
  }
  std::optional<double> XAt(double y) const {
    if (p.y == q.y) return std::nullopt;
    return p.x + (q.x - p.x) / (q.y - p.y) * (y - p.y);
  }
};

// The outline of a picture inside the upright box of its turned form, clockwise from the top left corner.
struct Outline {
  std::array<tagZelFPoint, 4> corner;

  Outline(tagZelSize size, double angle) {
    const double w = size.width, h = size.height;
    tagZelFPoint turned[4];
    RotateQuadBoundingBox({{0, 0}, {w, 0}, {w, h}, {0, h}}, {0, 0}, angle, turned, nullptr);
    double left = turned[0].x, top = turned[0].y;
    for (const auto& c : turned) left = std::min(left, c.x), top = std::min(top, c.y);
    for (size_t i = 0; i < 4; ++i) corner[i] = {turned[i].x - left, turned[i].y - top};
  }
  Edge edge(int from, int to) const { return {corner[static_cast<size_t>(from)], corner[static_cast<size_t>(to)]}; }
};

enum Corner { kTopLeft, kTopRight, kBottomRight, kBottomLeft };
enum Move { kDiagonal, kVertical, kHorizontal };
struct Push {
  Corner corner;
  Move move;
  int turnedRight[2], turnedLeft[2];  // corners of the outline's edge for an angle above and below 0
  int atZero;                         // which of the two counts when the angle is 0
};
constexpr Push kPushes[] = {
    {kTopLeft, kDiagonal, {3, 0}, {0, 1}, 1},    {kBottomRight, kDiagonal, {2, 1}, {3, 2}, 1},
    {kTopRight, kDiagonal, {0, 1}, {2, 1}, 1},   {kBottomLeft, kDiagonal, {3, 2}, {3, 0}, 1},
    {kTopLeft, kVertical, {3, 0}, {0, 1}, 1},    {kBottomRight, kVertical, {2, 1}, {3, 2}, 1},
    {kTopRight, kVertical, {0, 1}, {2, 1}, 0},   {kBottomLeft, kVertical, {3, 2}, {3, 0}, 0},
    {kTopLeft, kHorizontal, {3, 0}, {0, 1}, 0},  {kBottomRight, kHorizontal, {2, 1}, {3, 2}, 0},
    {kTopRight, kHorizontal, {0, 1}, {2, 1}, 1}, {kBottomLeft, kHorizontal, {3, 2}, {3, 0}, 1},
};

// Moves a rectangle, at its size, until all its corners lie on the picture.
void PushOntoOutline(tagZelFRect* r, const Outline& outline, double angle) {
  for (const Push& push : kPushes) {
    const bool right = angle > 0 || (angle == 0 && push.atZero == 0);
    const int* ends = right ? push.turnedRight : push.turnedLeft;
    const Edge edge = outline.edge(ends[0], ends[1]);
    const bool atLeft = push.corner == kTopLeft || push.corner == kBottomLeft;
    const bool atTop = push.corner == kTopLeft || push.corner == kTopRight;
    const double cx = atLeft ? r->x : r->x + r->width, cy = atTop ? r->y : r->y + r->height;
    auto moveX = [&](double x) { r->x = atLeft ? std::ceil(x) : std::floor(x - r->width); };
    auto moveY = [&](double y) { r->y = atTop ? std::ceil(y) : std::floor(y - r->height); };
    if (push.move == kDiagonal) {
      const double steep = r->height / r->width;
      const bool falling = push.corner == kTopLeft || push.corner == kBottomRight;
      const double slope = falling ? steep : -steep;
      const double through = falling ? r->y : r->y + r->height;
      const auto met = edge.MeetsSlope(slope, through - slope * r->x);
      if (met && (atLeft ? met->x > cx : met->x < cx) && (atTop ? met->y > cy : met->y < cy)) {
        moveX(met->x);
        moveY(met->y);
      }
    } else if (push.move == kVertical) {
      if (const auto y = edge.YAt(cx); y && (atTop ? *y > cy : *y < cy)) moveY(*y);
    } else {
      if (const auto x = edge.XAt(cy); x && (atLeft ? *x > cx : *x < cx)) moveX(*x);
    }
  }
}

// A picture without an orientation is upright.
int32_t OrientationOf(const ZelGeometryParam& record) {
  return record.orientation == 0xFFFFFFFF ? 0 : ZelNormalizeAngle360(static_cast<int32_t>(record.orientation));
}

}  // namespace

bool ZelIsSameGeometryParam(const ZelGeometryParam* a, const ZelGeometryParam* b) {
  if (!a || !b) return false;
  auto same = [](const tagZelRect& p, const tagZelRect& q) {
    return p.x == q.x && p.y == q.y && p.width == q.width && p.height == q.height;
  };
  return a->valid == b->valid && a->rotatedSize.width == b->rotatedSize.width &&
         a->rotatedSize.height == b->rotatedSize.height && same(a->rect, b->rect) && a->orientation == b->orientation &&
         a->fineAngle == b->fineAngle;
}

uint32_t ZelTransposedAspect(uint32_t aspect) {
  return aspect >= 3 && aspect <= 16 ? (aspect % 2 ? aspect + 1 : aspect - 1) : aspect;
}

void ZelSwapAspectForRotation(int32_t newOrientation, int32_t oldOrientation, uint32_t* aspect, ZelAspectRatio* ratio) {
  auto upright = [](int32_t o) { return o == 0 || o == 180; };
  auto sideways = [](int32_t o) { return o == 90 || o == 270; };
  const bool turned =
      (upright(newOrientation) && sideways(oldOrientation)) || (sideways(newOrientation) && upright(oldOrientation));
  if (!turned) return;
  *aspect = ZelTransposedAspect(*aspect);
  std::swap((*ratio)[0], (*ratio)[1]);
}

ZelError ZelFitTrimRectToRotatedImage(ICZelPropertyContainer* settings, CZelProcessData* process,
                                      const ZelGeometryParam& record, tagZelRect* result, bool limit) {
  if (!result) return kZelError_None;
  if (!settings) {
    *result = record.rect;
    return kZelError_None;
  }
  tagZelSize size;
  if (const ZelError error = ZelCalcRotatedImageSize(&size, settings, process, {.fineAngle = 0});
      error != kZelError_None)
    return error;
  const double halfWidth = size.width / 2.0, halfHeight = size.height / 2.0;
  const double frameX = record.rotatedSize.width / 2, frameY = record.rotatedSize.height / 2;
  const double width = static_cast<uint32_t>(record.rect.width), height = static_cast<uint32_t>(record.rect.height);
  const double x0 = record.rect.x - frameX, y0 = record.rect.y - frameY;
  const double angle = std::isfinite(record.fineAngle) && ZelIsAngleSet(record.fineAngle) ? record.fineAngle : 0;

  tagZelFPoint corner[4], back[4];
  RotateQuadBoundingBox({{x0, y0}, {x0 + width, y0}, {x0 + width, y0 + height}, {x0, y0 + height}}, {0, 0}, -angle,
                        corner, nullptr);
  bool adjusted = false;
  auto fit = [&](double tagZelFPoint::*axis, double half) {
    double low = half, high = -half;
    for (const auto& c : corner) low = std::min(low, c.*axis), high = std::max(high, c.*axis);
    if (low < -half) {
      for (auto& c : corner) c.*axis -= low + half;
      high -= low + half;
      adjusted = true;
    }
    if (high > half) {
      for (auto& c : corner) c.*axis = limit ? std::min(c.*axis, half) : c.*axis - (high - half);
      adjusted = true;
    }
  };
  fit(&tagZelFPoint::x, halfWidth);
  fit(&tagZelFPoint::y, halfHeight);
  if (!adjusted) {
    *result = record.rect;
    return kZelError_None;
  }
  tagZelFRect box;
  RotateQuadBoundingBox(corner, {0, 0}, angle, back, &box);
  double left = frameX, top = frameY;
  for (const auto& c : back) left = std::min(left, c.x), top = std::min(top, c.y);
  *result = {std::max(Rounded(frameX + left), 0), std::max(Rounded(frameY + top), 0),
             limit ? Rounded(box.width) : record.rect.width, limit ? Rounded(box.height) : record.rect.height};
  return kZelError_None;
}

ZelError ZelFitRectToRotatedImage(ICZelPropertyContainer* settings, CZelProcessData* process,
                                  const ZelGeometryParam& record, tagZelRect* result, bool refit) {
  if (!result) return kZelError_None;
  if (!settings) {
    *result = record.rect;
    return kZelError_None;
  }
  tagZelSize upright, rotated;
  uint32_t orientation = 0;
  double angle = 0;
  if (const ZelError error = ZelCalcRotatedImageSize(&upright, settings, process, {.fineAngle = 0});
      error != kZelError_None)
    return error;
  if (const ZelError error = settings->Get(prop::Orientation, &orientation); error != kZelError_None) return error;
  if (const ZelError error = settings->Get(prop::FineRotation, &angle); error != kZelError_None) return error;
  if (const ZelError error = ZelCalcRotatedImageSize(&rotated, settings, process); error != kZelError_None)
    return error;
  if (!std::isfinite(angle)) angle = 0;

  const int32_t turn =
      ZelNormalizeAngle360(ZelNormalizeAngle360(static_cast<int32_t>(orientation)) - OrientationOf(record));
  const Size frame{record.rotatedSize.width, record.rotatedSize.height};
  const tagZelRect turned = Rect{record.rect.x, record.rect.y, static_cast<uint32_t>(record.rect.width),
                                 static_cast<uint32_t>(record.rect.height)}
                                .Turned(frame, turn)
                                .Record();
  const double limitX = rotated.width, limitY = rotated.height;
  tagZelFRect r{static_cast<double>(turned.x), static_cast<double>(turned.y),
                std::min<double>(static_cast<uint32_t>(turned.width), limitX),
                std::min<double>(static_cast<uint32_t>(turned.height), limitY)};
  if (r.width <= 0 || r.height <= 0) {
    *result = turned;
    return kZelError_None;
  }
  const Outline outline(upright, angle);

  if (!refit && record.fineAngle == angle) {
    r.x = std::clamp(r.x, 0.0, limitX - r.width);
    r.y = std::clamp(r.y, 0.0, limitY - r.height);
    PushOntoOutline(&r, outline, angle);
    *result = {ToInt(r.x), ToInt(r.y), ToInt(r.width), ToInt(r.height)};
    return kZelError_None;
  }

  tagZelFPoint centre{r.x + r.width / 2, r.y + r.height / 2};
  if (record.fineAngle != angle) {
    const Size turnedFrame = frame.Turned(turn);  // the rectangle lies in this one by now
    const auto frameX = static_cast<double>(turnedFrame.width / 2),
               frameY = static_cast<double>(turnedFrame.height / 2);
    const double from = ZelIsAngleSet(record.fineAngle) && std::isfinite(record.fineAngle) ? record.fineAngle : 0;
    tagZelFPoint moved;
    RotateFPoint(&moved, centre, {frameX, frameY}, angle - from);
    centre = {moved.x - frameX + rotated.width / 2, moved.y - frameY + rotated.height / 2};
  }
  tagZelFPoint half{r.width / 2, r.height / 2}, most{limitX, limitY};
  const double slope = r.height / r.width;
  const int edges[4][2][2] = {{{1, 2}, {3, 2}}, {{0, 3}, {0, 1}}, {{3, 2}, {0, 3}}, {{0, 1}, {1, 2}}};
  for (int i = 0; i < 4; ++i) {
    const int* ends = edges[i][angle > 0 ? 0 : 1];
    const double m = i < 2 ? slope : -slope;
    const auto met = outline.edge(ends[0], ends[1]).MeetsSlope(m, centre.y - m * centre.x);
    if (!met) continue;
    const double dx = std::abs(met->x - centre.x), dy = std::abs(met->y - centre.y);
    for (tagZelFPoint* pair : {&half, &most})
      if (pair->x > dx || pair->y > dy) *pair = {dx, dy};
  }
  if (const tagZelFPoint least = LeastHalfSize(*settings); half.x < least.x || half.y < least.y) half = least;
  if (most.x < half.x || most.y < half.y) half = most;
  *result = {std::max(Rounded(centre.x - half.x), 0), std::max(Rounded(centre.y - half.y), 0), Rounded(2 * half.x),
             Rounded(2 * half.y)};
  return kZelError_None;
}

ZelError ZelComputeTrimRectForAspect(tagZelRect* result, ICZelPropertyContainer& view, CZelProcessData* process,
                                     double angle, int32_t orientation) {
  tagZelSize size;
  if (const ZelError error = ZelCalcRotatedImageSize(
          &size, &view, process, {.orientation = static_cast<uint32_t>(orientation), .fineAngle = angle});
      error != kZelError_None)
    return error;
  tagZelSize upright;
  if (const ZelError error = ZelCalcRotatedImageSize(
          &upright, &view, process, {.orientation = static_cast<uint32_t>(orientation), .fineAngle = 0});
      error != kZelError_None)
    return error;

  ZelGeometryParam record;
  ZelInitGeometryParam(&record);
  view.ReadIfPresent(prop::GeometryRecord, &record);
  if (record.valid == 0 || record.valid == 2) {
    if (record.valid == 0 && angle == 0) {
      *result = {0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
      return kZelError_None;
    }
    ZelAspectRatio ratio;
    const uint32_t aspect = ReadAspect(view, ratio);
    tagZelFPoint shape{};
    if (aspect == 0)
      shape = {static_cast<double>(upright.width), static_cast<double>(upright.height)};
    else if (aspect == 1)
      shape = {ratio[0], ratio[1]};
    else if (aspect < std::size(kAspects))
      shape = {kAspects[aspect].width, kAspects[aspect].height};
    FitAspectRectInRotatedImage(result, static_cast<int32_t>(upright.width), static_cast<int32_t>(upright.height),
                                angle, shape);
    return kZelError_None;
  }

  const int32_t storedOrientation = OrientationOf(record);
  const double storedAngle = ZelIsAngleSet(record.fineAngle) && std::isfinite(record.fineAngle) ? record.fineAngle : 0;
  const tagZelFPoint frame{record.rotatedSize.width / 2.0, record.rotatedSize.height / 2.0};
  double width = static_cast<uint32_t>(record.rect.width), height = static_cast<uint32_t>(record.rect.height);
  tagZelFPoint centre;
  RotateFPoint(&centre, {record.rect.x + width / 2, record.rect.y + height / 2}, frame,
               angle - storedAngle + orientation - storedOrientation);
  const int32_t turn = ZelNormalizeAngle360(orientation - storedOrientation);
  if (turn == 90 || turn == 270) std::swap(width, height);
  ZelGeometryParam now = record;
  now.rotatedSize = size;
  now.orientation = static_cast<uint32_t>(orientation);
  now.fineAngle = angle;
  now.rect = {Rounded(centre.x - frame.x + size.width / 2.0 - width / 2),
              Rounded(centre.y - frame.y + size.height / 2.0 - height / 2), ToInt(width), ToInt(height)};
  return ZelFitRectToRotatedImage(&view, process, now, result, true);
}

ZelError ZelCommitTrimRect(const ZelLayers& layers, const tagZelRect& rect) {
  CZelCombinedRecipe view(layers);
  auto* process = As<CZelProcessData>(layers.process);
  ZelGeometryParam record;
  ZelInitGeometryParam(&record);
  view.ReadIfPresent(prop::FineRotation, &record.fineAngle);
  view.ReadIfPresent(prop::Orientation, &record.orientation);
  view.ReadIfPresent(prop::DistortionCorrection, &record.distortionAmount);
  view.ReadIfPresent(prop::DistortionMode, &record.distortionMode);
  view.ReadIfPresent(prop::FocalLengthOverrideFraction, &record.focalLengthFraction);

  // Everything that can fail comes before the first write.
  std::optional<uint32_t> turned;
  int32_t pending = 0;
  if (layers.memory && layers.memory->HasValue(prop::PendingRotation) &&
      layers.memory->Get(prop::PendingRotation, &pending) == kZelError_None) {
    if (layers.parse) {
      turned = static_cast<uint32_t>(ZelNormalizeAngle360(OrientationOf(record) + pending % 360));
      record.orientation = *turned;
    } else {
      record.pendingTurn = static_cast<uint32_t>(pending);
    }
  }

  ZelGeometryParam before;
  ZelInitGeometryParam(&before);
  uint32_t aspect = 0;
  ZelAspectRatio ratio = {1.0, 1.0};
  if (layers.parse) {
    if (view.Get(prop::AspectSetting, &aspect) != kZelError_None ||
        view.Get(prop::AspectRatio, &ratio) != kZelError_None)
      return kZelError_PartMissing;
    ZelImageAreaRecord area{};
    if (const ZelError error = view.Get(prop::ImageArea, &area); error != kZelError_None) return error;
    record.baseSize = {area.validWidth, area.validHeight};
    ZelGeometryOverride instead{.orientation = turned};
    if (!process) instead.fineAngle = 0;
    if (const ZelError error = ZelCalcRotatedImageSize(&record.rotatedSize, &view, process, instead);
        error != kZelError_None)
      return error;
    view.ReadIfPresent(prop::GeometryRecord, &before);
  }
  record.valid = 1;
  record.rect = rect;

  if (turned) {
    const int32_t none = 0;
    if (const ZelError error = layers.memory->Set(prop::PendingRotation, none); error != kZelError_None) return error;
    if (const ZelError error = layers.memory->Set(prop::Orientation, *turned); error != kZelError_None) return error;
  }
  if (layers.parse) {
    if (const ZelError error = ZelFitTrimRectToRotatedImage(&view, process, record, &record.rect, false);
        error != kZelError_None)
      return error;
    if (before.valid) {
      ZelSwapAspectForRotation(OrientationOf(record), OrientationOf(before), &aspect, &ratio);
      if (const ZelError error = view.Set(prop::AspectSetting, aspect); error != kZelError_None) return error;
      if (const ZelError error = view.Set(prop::AspectRatio, ratio); error != kZelError_None) return error;
    }
  }
  if (layers.memory) layers.memory->SetModified(true);
  return view.Set(prop::GeometryRecord, record);
}
