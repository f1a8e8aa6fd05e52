// Curves that replace built-in ones: text files beside the library, one number in each line, which come with a special
// plug-in. HDR develops ask for them, and use their own curves where they get null.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

namespace zel {

using GainTable = std::array<uint32_t, 65536>;

class GainTableFiles {
 public:
  // A table never changes; a run keeps it for as long as it needs it.
  using Table = std::shared_ptr<const GainTable>;

  // `folder` ends in "/"; in an empty one nothing is found.
  explicit GainTableFiles(std::u16string folder) : folder_(std::move(folder)) {}

  // Gains of the sharpening. Each file is there twice: for shots with a wider range of highlights, and for the others.
  enum class Sharpening { Gain, NegativeGain, DCGain, NegativeDCGain };
  Table Get(Sharpening kind, bool highlightRange);

  // Tones of HDR pictures, blended from two files for the white level of the settings (4095 as shot).
  enum class Hdr { Luminance, Chroma, Second };
  Table Get(Hdr kind, bool highlightRange, uint32_t level);

  void Forget();

 private:
  struct Kept {
    Table table;
    uint32_t key = 0;  // the variant that was read, or the level that was blended
  };
  Table Find(const Kept& kept, uint32_t key);
  Table Keep(Kept& kept, uint32_t key, Table table);

  const std::u16string folder_;
  std::mutex mutex_;
  std::array<Kept, 4> sharpening_;
  std::array<std::array<Kept, 2>, 3> hdr_;
};

// The files in the library's folder.
GainTableFiles& OwnGainTableFiles();

// `base` up to a level of 4095, `half` half a stop above that, and onwards in the same direction. It never falls.
void BlendHdrGainTable(GainTable& blended, const GainTable& base, const GainTable& half, uint32_t level);

}  // namespace zel
