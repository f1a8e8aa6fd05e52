// Lens blocks, parameter texts, lists, debug configurations, table files and restoration data from anywhere: the same
// bytes go to every reader, and each answers a code or a defined table.
#include <cstring>

#include "lens/coefficients.h"
#include "lens/cvx_lens_params.h"
#include "lens/data/lens_entry.h"
#include "lens/data/table_files.h"
#include "lens/debug_config.h"
#include "lens/radius_tables.h"
#include "lens/restoration/file_ids.h"
#include "lens/restoration/lens_blur.h"
#include "proc/lens/deconvolution.h"
#include "property/parse_data.h"
#include "property/process_wide.h"

using namespace zel;

namespace {

// The bytes of the header that no reader looks at tell the shot.
void ReadAsBlock(ByteView bytes) {
  using Lens = Field<uint32_t, 28>;
  using FocalLength = Field<uint8_t, 32>;
  using Shortest = Field<uint8_t, 33>;
  using Open = Field<uint16_t, 34>;
  using Set = Field<uint16_t, 36>;
  using Distance = Field<uint16_t, 38>;
  ZelLensDescription lens{};
  lens.modelId = 0x80000355;
  lens.lensId = Lens::Read(bytes) + 1;
  // The XOR turns a zero byte into 50 and still reaches every value from 0 to 255; only a byte of
  // 50 gives a focal length of 0.
  lens.focalLength = lens.longestFocalLength = FocalLength::Read(bytes) ^ 50;
  lens.shortestFocalLength = Shortest::Read(bytes);
  lens.openAperture = Open::Read(bytes);
  lens.setAperture = Set::Read(bytes);
  lens.coarseDistance = Distance::Read(bytes);
  // Points into the input without a copy, so the description must not outlive this call.
  lens.lensData = bytes.data();
  lens.lensDataSize = static_cast<uint32_t>(bytes.size());
  EvaluateLensDataDefaults(lens, false, Distance::Read(bytes));
  // Made once and shared by all inputs, which spares building it for each.
  static const auto shot = MakeZel<CZelParseData>();
  for (const auto kind : {ZelLensTable::Vignetting, ZelLensTable::Distortion, ZelLensTable::ChromaticAberration}) {
    std::vector<int32_t> table(ZelLensTableEntries(kind));
    BuildLensCorrectionParams(*shot, kind, lens, table);
  }
}

void ReadAsCompactRecords(ByteView bytes) {
  if (bytes.size() < sizeof(ZelCompactLensEntry)) return;
  ZelCompactLensEntry entry;
  ZelDistortionCurveData curve;
  // Both records are taken from the first byte, so the same input serves as either. Copying avoids
  // reading them in place at an address that may not be aligned.
  std::memcpy(&entry, bytes.data(), sizeof entry);
  std::memcpy(&curve, bytes.data(), sizeof curve);
  BuildRadiusScaleTable(entry, entry.always);
  BuildVignettingTable(entry.light, 1);
  BuildDistortionTable(curve);
}

void Restore(const std::optional<LensBlur>& blur) {
  if (!blur) return;
  constexpr int32_t kSide = 8;
  // One bright sample in the corner and 63 zeros. Rows lie 16 bytes apart: 8 samples of 2 bytes.
  uint16_t from[kSide * kSide] = {16000}, to[kSide * kSide];
  const Deconvolution filter(*blur, {3.0, {0, 0}, 16383}, 1);
  Check(filter.Restore({from, 2 * kSide, kSide, kSide}, {to, 2 * kSide, kSide, kSide}, {0, 0, kSide, kSide}));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const ByteView bytes(data, size);
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  ReadAsBlock(bytes);
  ReadAsCompactRecords(bytes);

  // The buffer has just the size of a parameter table, so no text can be to blame for a size
  // mismatch. That answer traps, which the fuzzer reports as a crash.
  std::vector<uint8_t> parameters(kZelLensParameterTableSize);
  if (ReadCvxLensParams(text, parameters) == kZelError_SizeMismatch) __builtin_trap();
  // Runs whatever the reader answered, so the search also meets a table left zero or filled in
  // part.
  FindCvxLensParams(parameters, 137);

  ParseLensList(text);
  const auto settings = ZelLensDebugSettings::From(IniFile(bytes));
  settings.Describe();
  settings.ReplacedModelId(0x80000355);
  int32_t table[16] = {};
  ReadScaledTable(text, table);

  // Two formats lead to the same kind of blur, so both share the filter run in Restore.
  Restore(LensBlur::FromRestorationData(text, 50, 5.6));
  Restore(LensBlur::FromFilterData(bytes));
  return 0;
}
