/*
 * Finds, loads and calls the mask engine. The folder comes from a small text file, the library is
 * accepted if it has both functions and a new enough version, and its table then stays in `engine`
 * until unloading. A calculation checks the picture and its three maps, packs the picture's valid
 * rectangle into interleaved samples, makes the shift map unsigned and passes descriptions of them
 * to the engine. One mutex covers loading, unloading and calculating, so calculations run one at a
 * time.
 */
#include "modules/mask_engine.h"

#include <mutex>

#include "base/parallel.h"
#include "base/plane_memory.h"
#include "core/plain_text.h"
#include "os/module_table.h"
#include "os/text.h"

namespace zel {
namespace {

constexpr uint32_t kOldestVersion = 0x10000;
constexpr uint32_t kOtherColours = 3;

struct Entries {
  decltype(&RMX_GetEngineVersion) getVersion;
  decltype(&RMX_CalculateRMXMask) calculate;
};
constexpr const char* kNames[] = {"RMX_GetEngineVersion", "RMX_CalculateRMXMask"};

std::mutex engineLock;  // for loading and for every calculation
std::optional<Entries> engine;

// The folder of the engine, told by a file beside the library: who may write that may replace any module. The
// environment and the current folder have no say. Empty when it is not told.
std::u16string GetMaskEngineFolder() {
  if (os::OwnFolder().empty()) return {};
  const std::u16string extensions = os::OwnFolder() + u"Extension/";
  const auto key = ReadWholeFile(extensions + u"Wexo2Module.ini");
  std::string_view path;
  // The first line with a value wins. An "InstallPath=" with nothing behind it leaves `path`
  // empty, so a later line can still set it.
  for (const std::string_view line : SplitLines(key ? TextOf(*key) : ""))
    if (TextScanner text(line); path.empty() && text.Take("InstallPath=")) path = TrimBlanks(text.rest());
  if (path.empty()) return {};
  // Cuts off the last part of the path: "/opt/masks/tool" becomes "/opt/masks". A path without a
  // separator stays whole.
  path = path.substr(0, path.find_last_of("/\\"));
  // A path that is empty after the cut was directly under the root, as "/tool" is, and gives "/".
  // A relative one such as "masks/tool" is taken from the Extension folder and gives "masks/"
  // below it.
  const bool absolute = path.empty() || path.starts_with('/');
  return (absolute ? u"" : extensions) + os::WideFromBytes(path) + u"/";
}

// The caller must hold engineLock. `engine` is filled after the last check, so a failure leaves it
// empty and the next call starts afresh.
bool LoadMaskEngine() {
  if (engine) return true;
  const std::u16string folder = GetMaskEngineFolder();
  if (folder.empty()) return false;
  auto module = os::Module::Load(folder + u"RMX.so");
  Entries found;
  if (!os::FillTable(module, kNames, found)) return false;
  // Starts at 0 so that an engine that writes no version fails the test below.
  uint32_t version = 0;
  found.getVersion(&version);
  if (version < kOldestVersion) return false;
  module.Keep();
  engine = found;
  return true;
}

// Compares with the valid size and not with the full size of the picture, since Pack takes just
// the valid rectangle and the engine sees both side by side.
bool IsMapOf(const CZelImage& map, const CZelImage& picture) {
  return map.planes[0] && map.channels == 1 && map.bitsPerSample == 8 && map.width == picture.ValidWidth() &&
         map.height == picture.ValidHeight();
}

RMXImage DescribeMap(const CZelImage& map) {
  return {map.width, map.height, map.rowBytes, 1, 8, 0, kOtherColours, 0, map.planes[0]};
}

// Red, green and blue of the valid rectangle, side by side.
PlaneBuffer<uint16_t> Pack(const CZelImage& picture) {
  const size_t width = picture.ValidWidth();
  auto packed = MakePlaneBuffer<uint16_t>(3 * width * picture.ValidHeight());
  Check(ParallelRows(static_cast<int32_t>(picture.ValidHeight()), [&](int32_t begin, int32_t end) {
    for (auto y = static_cast<size_t>(begin); y < static_cast<size_t>(end); ++y) {
      for (uint32_t c = 0; c < 3; ++c) {
        // The row is found in bytes and the column in samples: rowBytes counts bytes, so ValidX is
        // added after the cast to 16-bit samples.
        const uint8_t* row =
            picture.GetChannelPointerByCode(kZelChannel_Red + c) + (picture.ValidY() + y) * picture.rowBytes;
        const uint16_t* from = reinterpret_cast<const uint16_t*>(row) + picture.ValidX();
        // With a width of 100, green (c = 1) of row 2 starts at sample 3 * 100 * 2 + 1 = 601, and
        // each next pixel lies three samples on.
        uint16_t* to = packed.get() + 3 * width * y + c;
        for (size_t x = 0; x < width; ++x) to[3 * x] = from[x];
      }
    }
  }));
  return packed;
}

// Flipping the top bit adds 128 to a signed value: -128 becomes 0, 0 becomes 128 and 127 becomes
// 255. A second pass would undo it, so a map must go through once.
void MakeUnsigned(Plane<uint8_t> map) {
  Check(ParallelRows(map.height(), [&](int32_t begin, int32_t end) {
    for (int32_t y = begin; y < end; ++y)
      for (uint8_t *value = map[y], *last = value + map.width(); value != last; ++value) *value ^= 0x80;
  }));
}

}  // namespace

bool EnsureMaskEngine() {
  const std::lock_guard lock(engineLock);
  return LoadMaskEngine();
}

// Waits for a running calculation. It drops the table but not the module, and a later call may
// load the engine again.
void ZelUnloadMaskEngine() {
  const std::lock_guard lock(engineLock);
  engine.reset();
}

ZelError ZelCalculateMaskEngineMap(CZelImage& mask, const CZelImage& developed, CZelImage& shift,
                                   const CZelImage& certainty, const RMXShot& shot, const void* hdr) {
  if (!developed.IsPlanar() || developed.bitsPerSample != 16 || developed.channels < 3 ||
      !developed.GetChannelPointerByCode(kZelChannel_Red) || !IsMapOf(mask, developed) || !IsMapOf(shift, developed) ||
      !IsMapOf(certainty, developed))
    return kZelError_NullPointer;
  const std::lock_guard lock(engineLock);
  if (!LoadMaskEngine()) return kZelError_ModuleMissing;
  const auto packed = Pack(developed);
  // Done after the engine is known to be there, so `shift` is still signed after
  // kZelError_ModuleMissing. When the engine itself fails, the map has been changed already.
  MakeUnsigned(shift.Samples<uint8_t>(0));
  // Colour spaces 1 and 2 become 0 and 1 for the engine; everything else becomes 3.
  const uint32_t colours =
      developed.colorSpace == 1 || developed.colorSpace == 2 ? developed.colorSpace - 1 : kOtherColours;
  // Three samples of two bytes make 6 bytes a pixel, with no padding: a row of 100 pixels takes
  // 600 bytes, just as Pack lays it out. The mask's size serves for the picture because IsMapOf
  // has found them equal.
  const RMXImage picture{mask.width, mask.height, uint64_t{mask.width} * 6, 3, 16, 1, colours, 0, packed.get()};
  const RMXImage maps[] = {DescribeMap(shift), DescribeMap(mask), DescribeMap(certainty)};
  return engine->calculate(&maps[0], &maps[1], &maps[2], &picture, &shot, hdr) == 0 ? kZelError_None
                                                                                    : kZelError_NotInitialized;
}

}  // namespace zel
