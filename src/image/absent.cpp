// What this room does not do yet.
#include "image/image.h"

namespace {
// Does not return, so the picture-making functions below can call it without a return statement of
// their own.
[[noreturn]] CZelImage::Ref Absent() { throw CZelException(kZelError_NotSupported); }
}  // namespace

CZelImage::Ref CZelImage::CreateDummy(tagZelSize) { Absent(); }
// Clone goes through here, so it throws as well.
CZelImage::Ref CZelImage::Duplicate() const { Absent(); }
CZelImage::Ref CZelImage::CreateConverted8Bit() const { Absent(); }
CZelImage::Ref CZelImage::CreateConverted16Bit() const { Absent(); }
CZelImage::Ref CZelImage::CreateCompactCopy() const { Absent(); }
CZelImage::Ref CZelImage::CreateValidRectImage() const { Absent(); }
CZelImage::Ref CZelImage::CreatePartialImage(tagZelRect&, int32_t, int32_t, bool, bool, bool) const { Absent(); }
CZelImage::Ref CZelImage::CreateMirrorBorderedImage(Margins&) const { Absent(); }
// These three change a picture in place but have no result code to answer with, so they throw too,
// before a sample is touched.
void CZelImage::MirrorOutsideValidRect() { Absent(); }
void CZelImage::ShiftSamplesLeft(uint32_t) { Absent(); }
void CZelImage::ClampSamples(int32_t, int32_t) { Absent(); }
CZelImage::Ref CZelImage::CreateResizedImage(tagZelSize, uint32_t) const { Absent(); }
CZelImage::Ref CZelImage::CreatePartialImageWithResize(tagZelRect&, tagZelSize, uint32_t, bool) const { Absent(); }
// From here on the functions have a result code and return it instead of throwing. `size` and the
// picture handle stay unwritten, so a caller must look at the code before using them.
ZelError CZelImage::CreateRotatedImage(int32_t, double, tagZelSize*, Ref*) const { return kZelError_NotSupported; }
ZelError CZelImage::ConvertPixelOrder(uint32_t, uint32_t) { return kZelError_NotSupported; }
ZelError CZelImage::OutputToStream(uint32_t, uint32_t, CZelStream*) const { return kZelError_NotSupported; }
ZelError CZelImage::ApplyWarningColor(const Warning&, const Warning&) { return kZelError_NotSupported; }
ZelError CZelImage::Write(CZelStream&) { return kZelError_NotSupported; }
ZelError CZelImage::Read(CZelStream&) { return kZelError_NotSupported; }
