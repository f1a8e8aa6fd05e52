// RAW photos that were taken through a lens with faults, as a host opens them, and the light in what it gets back.
#pragma once

#include "base/geometry.h"
#include "camera/model_table.h"
#include "tests/api/opened_photo.h"
#include "tests/support/lens_shots.h"

namespace zel::test {

// Few but large pixels, so that the corners lie where those of a 36 x 24 mm picture do.
struct LensShot {
  static constexpr uint32_t kWidth = 512, kHeight = 384, kPitch = 65000;
  // The pitch is in nanometres: 65000 are 0.065 mm. A corner is 320 pixels from the centre, which
  // makes 20.8 mm.
  static constexpr double kMillimetres = kPitch / 1e6;
  static constexpr Optics kOptics{.darkening = 0.5, .bulge = -0.06, .redShift = 0.13, .blueShift = -0.13};

  GreyScene scene = {};
  Optics optics = kOptics;
  // Describes the optics this shot is created with, so that a correction fits the faults. Whoever
  // changes the optics afterwards has to change those of the record too.
  LensRecord record{.optics = optics, .pitch = kPitch};
  uint32_t camera = 0;  // its index; 0 for the sample camera
  bool or3 = false;
  bool bordered = true;  // the sensor is larger than the picture
  tagZelFPoint axis{};   // how far the lens is shifted, in pixels
  Ifd moreTags = {};     // where there are some, in the place of the record

  std::string File(bool withRecord = true) const {
    // With borders the sensor has 64 + 512 + 16 = 592 columns and 40 + 384 + 16 = 440 rows.
    const uint32_t left = bordered ? 64 : 0, top = bordered ? 40 : 0, behind = bordered ? 16 : 0;
    const uint32_t columns = left + kWidth + behind, rows = top + kHeight + behind;
    const Sensor sensor = camera == 0 ? Sensor{} : Sensor{.black = 0};
    ShotOptions shot = ShotOf(columns, rows, sensor);
    // The sample camera keeps the defaults of the shot, so moreTags has no effect when camera is
    // 0.
    if (camera != 0) shot.modelID = GetModelIdFromIndex(camera), shot.moreMakerNote = moreTags;
    // The last column and row are inclusive: 64, 40, 575, 423 with borders.
    std::ranges::copy(std::array{left, top, left + kWidth - 1, top + kHeight - 1}, shot.border);
    if (withRecord) record.AddTo(shot);
    // The optical centre is the middle of the picture, not of the larger sensor, moved by the
    // axis.
    const auto light =
        LightBehind(optics, scene, columns, rows, left + kWidth / 2 + axis.x, top + kHeight / 2 + axis.y, kMillimetres);
    const auto mosaic = MosaicOfLight(light, columns, rows, sensor);
    const auto file = or3 ? Or3Photo({.shot = shot, .mosaic = mosaic})
                          : Or2Photo(shot, mosaic, ThumbnailOfLight(light, columns, rows, sensor));
    return {file.bytes.begin(), file.bytes.end()};
  }
};

// The valid area of a developed picture, from 0 to 1.
class Light {
 public:
  explicit Light(const CZelImage& image)
      : width(static_cast<int32_t>(image.ValidWidth())), height(static_cast<int32_t>(image.ValidHeight())) {
    // Built once for all pictures: a lookup for each of the 65536 codes spares the conversion of
    // every single sample.
    static const std::vector<float> kOfCode = [] {
      std::vector<float> table(65536);
      for (size_t code = 0; code < table.size(); ++code) table[code] = static_cast<float>(LightOfCode(code / 65535.0));
      return table;
    }();
    // Appends whole planes in the order red, green, blue, each row by row from the top; At relies
    // on this layout.
    for (uint32_t c = 0; c < 3; ++c)
      for (uint32_t y = 0; y < image.ValidHeight(); ++y) {
        // The channel pointer belongs to the whole image, so ValidX and ValidY skip what lies
        // outside the valid area. Samples are read as 16 bits, which the image must have.
        const uint8_t* row =
            image.GetChannelPointerByCode(kZelChannel_Red + c) + size_t{y + image.ValidY()} * image.rowBytes;
        for (uint32_t x = 0; x < image.ValidWidth(); ++x)
          samples_.push_back(kOfCode[LoadAs<uint16_t>(row + size_t{x + image.ValidX()} * image.GetBytesPerPixel())]);
      }
  }
  // Colour 0 is red, 1 green and 2 blue. The position has to lie inside the picture; x = width
  // would already be the first pixel of the next row.
  double At(int32_t x, int32_t y, int32_t colour = 1) const {
    return samples_[static_cast<size_t>((colour * height + y) * width + x)];
  }
  // Compares the size and every sample exactly, without tolerance.
  friend bool operator==(const Light&, const Light&) = default;
  // Keeps a failed comparison from printing several hundred thousand samples.
  friend void PrintTo(const Light& light, std::ostream* out) { *out << light.width << " x " << light.height; }

  int32_t width, height;

 private:
  std::vector<float> samples_;
};

class LensPhoto : public OpenedPhoto {
 public:
  explicit LensPhoto(const std::string& file, const char* name = "photo.or2") : OpenedPhoto(file, name) {}
  explicit LensPhoto(const LensShot& shot) : LensPhoto(shot.File(), shot.or3 ? "photo.or3" : "photo.or2") {}

  // Sets the amount before the state, also when switching off: without a third argument the amount
  // is 100 again afterwards.
  void Switch(ZelPropertyID id, bool on, double amount = 100) const {
    EXPECT_EQ(Set(server, id, amount), kZelError_None) << std::hex << id;
    EXPECT_EQ(ZelSetPropertyState(server, id, on), kZelError_None) << std::hex << id;
  }

  struct Request {
    uint32_t divisor = 1;
    tagZelRect part{};  // empty: the whole picture
    kZelImageSrc source = kZelImageSrc_FullView;
    bool fast = false;
  };
  ZelError Try(const Request& request, ZelHandle* image) const {
    const auto whole = Get<tagZelSize>(
        server, request.source == kZelImageSrc_FullView ? kZelPropertyTrimmedSize : kZelPropertyThumbnailSize);
    // The width alone tells whether a part was asked for. The size of the whole comes from the
    // photo and depends on the source, picture or thumbnail.
    const tagZelRect rect = request.part.width != 0 ? request.part : Rect::Of({whole.width, whole.height}).Record();
    Handle info;
    EXPECT_EQ(ZelCreateProcessImageInfo(&info), kZelError_None);
    if (request.fast) {
      EXPECT_EQ(ZelSetDevelopQuality(info, 1), kZelError_None);
    }
    // The divisor reduces the output, not the part: 512 x 384 with divisor 2 gives 256 x 192.
    // Remainders are dropped.
    return ZelProcessImageEx(server, request.source, kZelProcessSequenceType_Normal, kZelProcessLV_All, rect,
                             {rect.width / request.divisor, rect.height / request.divisor}, info, image);
  }
  ZelError Answer() const {
    Handle image;
    return Try({}, &image);
  }
  // Throws when the develop fails, which ends the test there; use Answer or Try where an error is
  // expected.
  Light See(const Request& request) const {
    Handle image;
    if (const ZelError error = Try(request, &image); error != kZelError_None)
      throw std::runtime_error("the develop answers " + std::to_string(error));
    return Light(*As<CZelImage>(ObjectOf(image)));
  }
  Light See() const { return See({}); }
};

}  // namespace zel::test
