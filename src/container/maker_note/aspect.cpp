// The aspect ratio and the crop margins that the photographer chose in the camera, over a sensor image that is stored
// whole.

#include <cstdlib>
#include <utility>

#include "camera/model_set.h"
#include "camera/raw_levels.h"
#include "container/maker_note/steps.h"
#include "container/store.h"
#include "property/geometry_record.h"

namespace zel {
namespace {

constexpr uint32_t kNoLong = 0x7FFFFFFF;

struct Aspect {
  double x, y;
  uint32_t code;  // of kZelPropertyAspectSetting
};
struct AspectKind {
  Aspect landscape, portrait;
};
constexpr double k4To3 = 4.0 / 3, k7To6 = 7.0 / 6, k16To9 = 16.0 / 9;
constexpr AspectKind k3To2 = {{1.5, 1, 3}, {1, 1.5, 4}};
constexpr AspectKind kAspects[] = {
    k3To2,                              // 0
    {{1, 1, 2}, {1, 1, 2}},             //
    {{k4To3, 1, 5}, {1, k4To3, 6}},     //
    {{1.25, 1, 7}, {1, 1.25, 8}},       //
    {{k7To6, 1, 14}, {1, k7To6, 13}},   // 4
    {{1.2, 1, 12}, {1, 1.2, 11}},       //
    {{1.4, 1, 16}, {1, 1.4, 15}},       //
    {{k16To9, 1, 9}, {1, k16To9, 10}},  //
    {{1, 1.25, 8}, {1.25, 1, 7}},       // 8: the upright ones
    {{1, k4To3, 6}, {k4To3, 1, 5}},     //
    {{1, 1.5, 4}, {1.5, 1, 3}},         //
    {{1, k16To9, 10}, {k16To9, 1, 9}},  //
    k3To2,                              // 12
    k3To2,
};

bool IsUpright(const MakerNote& note) {
  const uint32_t orientation = note.data.GetOr(prop::Orientation, 0);
  return orientation == 90 || orientation == 270;
}

bool LiesIn(const ZelImageAreaRecord& image, const int64_t (&rect)[4]) {
  const auto [x, y, width, height] = rect;
  return width != 0 && height != 0 && x >= 0 && y >= 0 && x + width <= image.validWidth &&
         y + height <= image.validHeight;
}

// Cameras crop about the middle.
bool IsMiddleOf(const ZelImageAreaRecord& image, const int64_t (&rect)[4]) {
  const auto isCentred = [](int64_t at, int64_t length, int64_t whole) {
    return std::abs(2 * at + length - whole) <= whole / 50;
  };
  return LiesIn(image, rect) && isCentred(rect[0], rect[2], image.validWidth) &&
         isCentred(rect[1], rect[3], image.validHeight);
}

bool IsCrop(const int64_t (&rect)[4], const ZelImageAreaRecord& image) {
  return LiesIn(image, rect) && (rect[2] != image.validWidth || rect[3] != image.validHeight);
}

}  // namespace

void TakeAspect(MakerNote& note) {
  const ByteView longs = note.Tag(0x009A);
  if (!longs.Holds(0, 5 * 4)) return;
  const auto recorded = [longs](size_t index) { return longs.Get<uint32_t>(4 * index) != kNoLong; };
  const auto number = [&](size_t index) -> int64_t { return recorded(index) ? longs.Get<int32_t>(4 * index) : 0; };
  const auto size = [&](size_t index) -> int64_t { return recorded(index) ? longs.Get<uint32_t>(4 * index) : 0; };

  note.aspectKind = longs.Get<uint32_t>(0);
  note.hasAspectRect = recorded(1);
  int64_t(&rect)[4] = note.aspectRect;
  rect[0] = number(3);
  rect[1] = number(4);
  rect[2] = size(1);
  rect[3] = size(2);
  if (rect[2] != 0 && rect[3] != 0) {
    const bool wide = rect[3] < rect[2];
    note.aspectScaleX = wide ? double(rect[2]) / double(rect[3]) : 1;
    note.aspectScaleY = wide ? 1 : double(rect[3]) / double(rect[2]);
  }
  if (!recorded(0)) return;

  // A crop has the orientation of the stored image; otherwise the aspect counts in the picture as it is held.
  const bool portrait = !IsCrop(rect, note.setter.images[CMetaDataSetter::Main]) && IsUpright(note);
  const uint32_t kind = note.aspectKind & 0xFF;
  Aspect aspect = {1, 1, note.aspectCode};
  if (kind < std::size(kAspects)) aspect = portrait ? kAspects[kind].portrait : kAspects[kind].landscape;
  note.aspectScaleX = aspect.x;
  note.aspectScaleY = aspect.y;
  note.aspectCode = aspect.code;
}

void TakeCropMargins(MakerNote& note) {
  const ByteView words = note.Tag(0x0098);
  if (!words.Holds(0, 8)) return;
  note.hasCropMargins = true;
  note.cropLeft = words.Get<uint16_t>(0);
  note.cropRight = words.Get<uint16_t>(2);
  note.cropTop = words.Get<uint16_t>(4);
  note.cropBottom = words.Get<uint16_t>(6);
}

void PublishAspect(MakerNote& note) {
  // Cameras that tell the size of the picture that they made, not that of the RAW image.
  constexpr ModelSet kOtherSize{18, 19, 23, 24, 28, 29, 30, 33, 34, 38, 39, 40};
  if (!note.hasAspectRect) return;
  const ZelImageAreaRecord& image = note.setter.images[CMetaDataSetter::Main];
  int64_t(&rect)[4] = note.aspectRect;
  if (kOtherSize.Has(note.modelIndex) && note.aspectScaleX == 1.5 && note.aspectScaleY == 1) {
    if (IsCrop(rect, image) && IsUpright(note)) {  // it was taken for a crop, whose shape does not turn
      std::swap(note.aspectScaleX, note.aspectScaleY);
      if (note.aspectCode == k3To2.landscape.code) note.aspectCode = k3To2.portrait.code;
    }
    rect[2] = image.validWidth;
    rect[3] = image.validHeight;
  }
  if (rect[2] == 0 || rect[3] == 0) return;
  // A camera that has cut a picture itself may tell the place on its sensor. In any other size another program has cut,
  // turned or resized the picture: the rectangle means nothing in it.
  const bool whole = rect[2] == image.validWidth && rect[3] == image.validHeight;
  if (!ZelIsRawFileKind(note.setter.kind) && !whole && !IsMiddleOf(image, rect)) return;
  const double scales[] = {note.aspectScaleX, note.aspectScaleY};
  Store(note.data, prop::AspectSetting, note.aspectCode);
  StoreBytes(note.data, prop::AspectRatio, scales, sizeof scales);
  if (!IsCrop(rect, image)) return;

  ZelGeometryParam trimming;
  ZelInitGeometryParam(&trimming);
  trimming.valid = 1;
  trimming.rotatedSize = trimming.baseSize = {image.validWidth, image.validHeight};
  trimming.rect = {static_cast<int32_t>(rect[0]), static_cast<int32_t>(rect[1]), static_cast<int32_t>(rect[2]),
                   static_cast<int32_t>(rect[3])};
  trimming.orientation = 0;
  trimming.fineAngle = 0;
  Store(note.data, prop::GeometryRecord, trimming);
}

tagZelRect CroppedRectangle(const MakerNote& note) {
  const ZelImageAreaRecord& image = note.setter.images[CMetaDataSetter::Main];
  return {static_cast<int32_t>(int64_t{image.x} + note.cropLeft), static_cast<int32_t>(int64_t{image.y} + note.cropTop),
          static_cast<int32_t>(int64_t{image.validWidth} - note.cropLeft - note.cropRight),
          static_cast<int32_t>(int64_t{image.validHeight} - note.cropTop - note.cropBottom)};
}

// The parse data keep no trimming rectangle and refuse it; whoever needs it goes by the margins.
void PublishCropRectangle(MakerNote& note) {
  if (!note.hasCropMargins) return;
  const tagZelRect rect = CroppedRectangle(note);
  Store(note.data, prop::TrimRect, rect);
}

}  // namespace zel
