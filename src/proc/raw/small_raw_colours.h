// Turns RAW data of reduced size, which cameras store as luminance and two colour differences, into the red, green and
// blue of the RAW stage.
#pragma once

#include <optional>
#include <string_view>

#include "proc/raw/raw_values.h"
#include "step/step.h"

namespace zel {

struct SmallRawConversion {
  bool precise = false;  // early cameras; the others store plain sums
  int32_t chromaScale = 1, chromaOffset = 3;
  CellValues offsets = CellValues::Same(0);
  bool fadesHighlights = true;
  int32_t referenceIso = 0;
  CellValues cameraGains = CellValues::Same(1024);
  int32_t red = 1024, green = 1024, blue = 1024;  // white balance with exposure

  enum class Finish { None, Clamp, CameraGains, AllGains, WhiteBalance } finish = Finish::None;
  bool withLuminance = false;  // the fourth plane; else it repeats green
};

void ConvertSmallRaw(const SmallRawConversion& conversion, const Plane<const uint16_t> (&in)[3],
                     const Plane<uint16_t> (&out)[4], const Rect& area);

}  // namespace zel

class CZelSRAW2RGBYProc final : public CZelBaseProc {
 public:
  enum class Output { Plain, WithLuminance, CameraGains, Clamped, AllGains };

  explicit CZelSRAW2RGBYProc(zel::ZelRef<CZelPropertyServer> server, Output output = Output::Plain);

 protected:
  ZelError Prepare(CZelImage* input) override;
  ZelError Process(zel::Band& band) override;

 private:
  const Output output_;
  zel::SmallRawConversion conversion_;
};

// "1.0.6" becomes 1000006. Nothing without a digit.
std::optional<int32_t> ZelParseVersionNumber(std::string_view text);
