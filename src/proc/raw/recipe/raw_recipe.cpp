/*
 * Runs the RAW stage as a step: it gathers the main picture and the pictures beside it, then lets
 * the kernel chosen by the settings develop them into a new picture. Prepare fills the settings
 * and the planes, Process reads both for its strip of rows, and Finish corrects the valid
 * rectangle before it lets go of them. Missing settings are the sign that the input was handed on,
 * and the later calls then leave the picture alone.
 */
#include "proc/raw/recipe/raw_recipe.h"

#include <algorithm>
#include <cstring>

#include "base/error.h"
#include "base/parallel.h"
#include "proc/colour/luminance_rows.h"
#include "proc/detail/lighting/flare.h"
#include "proc/raw/recipe/tone_dump.h"
#include "proc/side_inputs.h"
#include "proc/step_pictures.h"

using namespace zel;

namespace {

ZelRef<CZelImage> MakeLuminance(const CZelImage& picture) {
  auto luminance = CZelImage::CreateLike(picture, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
  const auto out = luminance->Samples<uint16_t>(0);
  const auto red = picture.Samples<const uint16_t>(0), green = picture.Samples<const uint16_t>(1),
             blue = picture.Samples<const uint16_t>(2);
  // Rows depend on nothing but their own three input rows, so they can be shared out among
  // threads.
  Check(ParallelRows(out.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y) FillLuminance(red[y], green[y], blue[y], out[y], out.width());
  }));
  return luminance;
}

// A channel of a picture that comes beside the main one.
template <class T>
Plane<const T> SidePlane(const CZelImage& side, uint32_t channel, const CZelImage& main) {
  // Kernels read side planes at the columns of the main picture, so a narrower one is refused, as
  // is one whose samples could not be read as 16-bit planes.
  if (side.bitsPerSample != 16 || !side.IsPlanar() || channel >= side.channels || side.width < main.width)
    throw CZelException(kZelError_DataMissing);
  return side.Samples<const T>(channel);
}

}  // namespace

CZelRawRecipeProc::CZelRawRecipeProc(ZelRef<CZelPropertyServer> server) : CZelRawRecipeProc(std::move(server), {}) {}

CZelRawRecipeProc::CZelRawRecipeProc(ZelRef<CZelPropertyServer> server, Options options)
    : CZelBaseProc(std::move(server), kStepRawRecipe), options_(options) {
  bands.banding = true;
}

// A picture meant only for the Tkr correction is developed just where the camera removes flare.
bool CZelRawRecipeProc::IsWanted() const { return !options_.feedsTkr || CameraRemovesFlare(run()); }

ZelError CZelRawRecipeProc::Prepare(CZelImage* input) {
  // Comes before every early return, so that Process and Finish never work with settings of a
  // former run.
  settings_.reset();
  CZelImage* main = MainPicture(*this, input);
  if (!main) return kZelError_NoInputImage;
  if (!IsWanted()) {
    // The output is the input picture itself here, not a copy, which is why nothing may write to
    // it afterwards.
    SetOutputImage(ZelRef<CZelImage>::Retain(main));
    return kZelError_None;
  }
  if (main->bitsPerSample != 16 || main->channels < 3) return kZelError_NoInputImage;
  source_ = ZelRef<CZelImage>::Retain(main);
  if (!main->IsPlanar()) {  // others may still need it as it is
    source_ = main->Duplicate();
    Check(source_->ConvertPixelOrder(kZelPixelOrder_Planar, 1));
  }
  settings_ = std::make_unique<RawRecipeSettings>(run(), options_.extraGains,
                                                  tagZelFPoint{source_->validRect.x, source_->validRect.y});
  if (settings_->params.pixelHook) bands.banding = false;  // a handle of the special plug-in is for one thread
  DumpToneTables(run());

  auto output = NewWorkingPicture(*source_, kZelColorModel_RGB);
  // Side planes are set below only where their picture exists; clearing them first leaves the
  // others without rows, which kernels take as missing.
  planes_ = {};
  for (uint32_t c = 0; c < 3; ++c) {
    planes_.in[c] = source_->Samples<const uint16_t>(c);
    planes_.out[c] = output->Samples<uint16_t>(c);
  }
  const bool hasLuminance = source_->channels == 4;
  // The member keeps this picture alive, since the plane taken from it is read until Finish.
  if (!hasLuminance) luminance_ = MakeLuminance(*source_);
  planes_.luminance = hasLuminance ? source_->Samples<const uint16_t>(3) : luminance_->Samples<const uint16_t>(0);

  // Switched off, the unsharp mask hands on the picture itself, which is no detail.
  const auto side = [this](uint32_t kind) { return PictureOfInput(*this, kind); };
  if (const CZelImage* detail = side(kStepUnSharpMask); detail && detail->colorModel == kZelColorModel_Work)
    planes_.detail = SidePlane<int16_t>(*detail, 0, *output);
  if (const CZelImage* gain = side(kStepOhyear)) planes_.gain = SidePlane<uint16_t>(*gain, 0, *output);
  if (const CZelImage* offset = side(kStepTkrCorrection))
    for (uint32_t c = 0; c < 3; ++c) planes_.offset[c] = SidePlane<uint16_t>(*offset, c, *output);
  SetOutputImage(std::move(output));
  return kZelError_None;
}

ZelError CZelRawRecipeProc::Process(Band& band) {
  if (!settings_) return kZelError_None;
  constexpr int32_t kRows = 8;  // between two reports
  for (int32_t y = band.top(); y < band.bottom(); y += kRows) {
    const int32_t rows = std::min(kRows, band.bottom() - y);
    settings_->kernel(settings_->params, planes_, {band.rect().x, y, band.rect().width, rows});
    // Reports the last finished row rounded down to a multiple of 8: rows 16 to 23 report 16, and
    // a strip from 4 to 11 reports 8.
    if (const ZelError error = band.ReportRow((y + rows - 1) & ~7); error != kZelError_None) return error;
  }
  return kZelError_None;
}

void CZelRawRecipeProc::Finish(CZelImage*) {
  // Has to come before the reset: the settings tell that the output is a picture of this step's
  // own. When the input was handed on, its rectangle must stay as it is.
  if (settings_) MoveValidRect();
  settings_.reset();
  source_ = nullptr;
  luminance_ = nullptr;
  planes_ = {};
}

// Sharpening with the second photodiodes moves the picture; its record tells how far.
void CZelRawRecipeProc::MoveValidRect() {
  std::array<uint8_t, 132> record{};
  if (run().GetOr(prop::HasDualPhotodiodeImage, 0) == 0) return;
  if (run().StateOf(prop::DualPhotodiodeSharpening) == 0) return;
  if (!run().processData() || run().processData()->GetPropertyData(kZelPropertyRunProcessingRecord, 0, record.size(),
                                                                   record.data()) != kZelError_None)
    return;
  int32_t shift;
  // The shift lies at byte 24 of a plain byte array, so it is copied out and not read through a
  // cast pointer.
  std::memcpy(&shift, record.data() + 24, sizeof shift);
  CZelImage& image = *outputImage();
  // Keeps the rectangle inside the picture without shrinking it: a start of 50 with a length of 90
  // in a whole of 100 moves back to 10.
  const auto place = [](int64_t start, int64_t length, int64_t whole) {
    start = std::clamp<int64_t>(start, 0, whole - 1);
    return std::max<int64_t>(std::min(start, whole - length), 0);
  };
  const int64_t width = std::min(image.ValidWidth(), image.width), height = std::min(image.ValidHeight(), image.height);
  // Only the horizontal start moves; the sum is made on 64 bits so that no shift from the record
  // can overflow it.
  const int64_t x = place(ToInt(image.validRect.x) + int64_t{shift}, width, image.width);
  const int64_t y = place(ToInt(image.validRect.y), height, image.height);
  image.SetValidRect(static_cast<double>(x), static_cast<double>(y), static_cast<double>(width),
                     static_cast<double>(height));
}
