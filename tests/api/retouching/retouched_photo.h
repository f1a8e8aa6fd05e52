// A photo that a host retouches. Red rises to the right and green downwards, so that every pixel tells its place, and
// blue has waves: a stamp from the wrong place, or at the wrong one, cannot hide.
#pragma once

#include <numbers>

#include "retouch/rgb_view.h"
#include "tests/api/opened_photo.h"
#include "tests/support/raw_photo.h"

namespace zel::test {

using Picture = CZelImage::Ref;
// For a handle that a call has just given out: the reference takes it over, and the caller does
// not close it. Null comes here too, after a failure that `Part` or `GoOn` expected.
inline Picture Adopt(ZelHandle image) { return Picture::Adopt(As<CZelImage>(ObjectOf(image))); }
inline ZelHandle H(const Picture& picture) { return HandleOf(picture.get()); }

// Red, green or blue, counted from the valid corner.
inline int At(const Picture& picture, int32_t x, int32_t y, size_t colour) {
  // An int, so that differences between two values can go below zero. The picture must be one that
  // `RgbView16` can show, and the place must lie inside it.
  return RgbView16::Of(*picture)->planes[colour][y][x];
}

inline Picture Turned(const Picture& picture, uint32_t degrees) {
  ZelHandle turned = nullptr;
  EXPECT_EQ(ZelRotateImage(H(picture), degrees, 0, 0, nullptr, &turned), kZelError_None);
  return Adopt(turned);
}

// The largest difference between a picture and the part of another that begins at `corner`.
inline int Farthest(const Picture& part, const Picture& whole, Point corner = {}) {
  // INT32_MAX makes a check for equality fail when a picture is missing or the part does not fit.
  // It would satisfy a check for a minimum difference, so there both pictures have to be known to
  // fit.
  if (!part || !whole) return INT32_MAX;
  const RgbView16 a = *RgbView16::Of(*part), all = *RgbView16::Of(*whole);
  const Rect place{corner.x, corner.y, a.size().width, a.size().height};
  if (!Rect::Of(all.size()).Contains(place)) return INT32_MAX;
  const RgbView16 b = all.Part(place);
  int farthest = 0;
  for (size_t c = 0; c < 3; ++c)
    for (int32_t y = 0; y < place.height; ++y)
      for (int32_t x = 0; x < place.width; ++x)
        farthest = std::max(farthest, std::abs(a.planes[c][y][x] - b.planes[c][y][x]));
  return farthest;
}

enum class FileKind { Jpeg, Raw };

class RetouchedPhoto : public OpenedPhoto {
 public:
  static constexpr int32_t kWidth = 480, kHeight = 320;

  // `File` and `Name` are static because they run before the base is built. The name must fit the
  // bytes, as `SaveAndReopen` opens the photo by it again.
  explicit RetouchedPhoto(FileKind kind = FileKind::Jpeg) : RetouchedPhoto(kind, File(kind)) {}
  RetouchedPhoto(FileKind kind, const Bytes& file) : RetouchedPhoto({file.begin(), file.end()}, Name(kind)) {}
  RetouchedPhoto(const std::string& file, const char* name) : OpenedPhoto(file, name), name_(name) {}

  // Interleaved red, green and blue.
  static std::vector<uint16_t> Scene() {
    // Red and green lie between 0.2 and 0.8, and blue between 0.3 and 0.7, so nothing clips and
    // black can stand for an empty place. At (240, 80) red is 0.5 and green 0.35.
    std::vector<uint16_t> scene;
    for (int32_t y = 0; y < kHeight; ++y)
      for (int32_t x = 0; x < kWidth; ++x)
        for (const double value :
             {0.2 + 0.6 * x / kWidth, 0.2 + 0.6 * y / kHeight, 0.5 + 0.2 * std::sin(x / 17.0) * std::cos(y / 13.0)})
          scene.push_back(static_cast<uint16_t>(value * 65535));
    return scene;
  }

  static Bytes JpegOf(const std::vector<uint16_t>& scene) {
    Bytes blueFirst(scene.size());
    // Swaps the first and third colour: in a pixel, i % 3 = 0 reads two places on, 1 reads itself
    // and 2 reads two places back. The shift keeps the upper byte, so 32767 becomes 127.
    for (size_t i = 0; i < scene.size(); ++i) blueFirst[i] = static_cast<uint8_t>(scene[i + 2 - 2 * (i % 3)] >> 8);
    return CompressJpeg(blueFirst, kWidth, kHeight, {.quality = 97});
  }

  Picture Part(tagZelRect rect, tagZelSize size = {}, ZelError expected = kZelError_None) const {
    ZelHandle image = nullptr;
    EXPECT_EQ(ZelProcessImageEx(server, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, rect,
                                size, nullptr, &image),
              expected);
    // EXPECT lets the test go on, so a missing picture has to stop it here before its pixels are
    // read.
    if (!image && expected == kZelError_None) throw std::runtime_error("no part");
    return Adopt(image);
  }
  Picture GoOn(const Picture& input, kZelProcessSequenceType sequence, kZelProcessLV level, tagZelRect rect = {},
               tagZelSize size = {}, ZelError expected = kZelError_None) const {
    ZelHandle image = nullptr;
    EXPECT_EQ(ZelProcessImageWithImageEx(server, H(input), sequence, level, rect, size, nullptr, &image), expected);
    if (!image && expected == kZelError_None) throw std::runtime_error("no later level");
    return Adopt(image);
  }

  void SaveAndReopen() {
    ASSERT_EQ(ZelCommitRecipe(server), kZelError_None);
    Open(name_);
  }
  void Turn(uint32_t degrees, double angle = 0) const {
    // Sets both angles, so `Turn(90)` also takes back an earlier fine rotation.
    ASSERT_EQ(Set(server, kZelPropertyOrientation, degrees), kZelError_None);
    ASSERT_EQ(Set(server, kZelPropertyFineRotation, angle), kZelError_None);
  }

  // One stroke through the points, copying from `offset` beside them.
  void Stamp(const Picture& picture, uint32_t shape, uint32_t size, tagZelPoint offset,
             const std::vector<tagZelPoint>& points) const {
    ASSERT_EQ(ZelSetCopyStampMask(server, shape, size), kZelError_None);
    for (const tagZelPoint& p : points) {
      // The first point is known by its address, so the loop must go over references and not
      // copies. It begins the stroke, and the later points draw lines from the one before.
      const auto apply = &p == points.data() ? ZelApplyCopyStamp : ZelApplyLineCopyStamp;
      ASSERT_EQ(apply(server, H(picture), {p.x + offset.x, p.y + offset.y}, p), kZelError_None);
    }
  }
  // One stroke of the selected group; answers what the last move of the brush shows.
  Picture Brush(const std::vector<Picture>& pictures, uint32_t size, uint32_t strength,
                const std::vector<tagZelPoint>& points) const {
    Handle array;
    EXPECT_EQ(ZelCreateImageArray(&array), kZelError_None);
    for (const Picture& picture : pictures) EXPECT_EQ(ZelAddImageArrayItem(array, H(picture)), kZelError_None);
    EXPECT_EQ(ZelSetCopyStampMaskEx(server, 0, size, strength), kZelError_None);
    // Replaced by each move, so the last one is returned. Without points it stays null.
    Picture shown;
    for (const tagZelPoint& p : points) {
      ZelHandle image = nullptr;
      EXPECT_EQ((&p == points.data() ? ZelApplyPartStamp : ZelApplyLinePartStamp)(server, array, &image, {}, p),
                kZelError_None);
      shown = Adopt(image);
    }
    return shown;
  }

 private:
  static const char* Name(FileKind kind) { return kind == FileKind::Jpeg ? "photo.jpg" : "photo.or2"; }
  static Bytes File(FileKind kind) {
    return kind == FileKind::Jpeg ? JpegOf(Scene())
                                  : Or2Photo(ShotOf(kWidth, kHeight), MosaicOf(Scene(), kWidth, kHeight)).bytes;
  }

  const char* const name_;
};

}  // namespace zel::test
