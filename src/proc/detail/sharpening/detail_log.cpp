/*
 * Collects the intermediate results of sharpening in one 16-bit plane each and dumps them into the
 * folder of the image log. With the log off no plane is created, and on() then keeps the other
 * methods from doing anything.
 */
#include "proc/detail/sharpening/detail_log.h"

#include <string>

#include "image/raw_dump.h"
#include "property/process_wide.h"

namespace zel::sharpening {

DetailLog::DetailLog(const CZelImage& picture) {
  if (!ZelIsImageLogEnabled()) return;
  for (CZelImage::Ref& plane : planes_)
    plane = CZelImage::Create({picture.width, picture.height}, kZelColorModel_Work, kZelPixelOrder_Planar, true, 16);
}

void DetailLog::Write() const {
  // In the order of Logged, which picks the plane; the assertion below checks the number of names
  // but not their order.
  constexpr std::u16string_view kNames[] = {u"in",        u"RAPC",      u"HLPF",     u"VLPF",    u"XBPF",
                                            u"APC_PP",    u"APC",       u"H_VBPF",   u"H_VHPF",  u"V_HBPF",
                                            u"V_HHPF",    u"APC_Gain",  u"APC_Mul",  u"RAPC_PP", u"H_VBPF_PP",
                                            u"H_VHPF_PP", u"V_HBPF_PP", u"V_HHPF_PP"};
  static_assert(std::size(kNames) == std::tuple_size_v<decltype(planes_)>);
  const auto folder = ZelGetImageLogFolder();
  if (!on() || !folder) return;
  for (size_t i = 0; i < planes_.size(); ++i)
    DumpSignedRawImage(*planes_[i], folder->view(), u"UnSharpMask_" + std::u16string(kNames[i]),
                       i != static_cast<size_t>(Logged::Level));
}

}  // namespace zel::sharpening
