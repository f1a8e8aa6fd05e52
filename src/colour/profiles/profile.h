// CZelProfile, a colour profile: an ICC profile from a file or from memory, or one of the raw colour grids of the
// presets.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

#include "core/blob.h"
#include "core/object.h"

class CZelProfile final : public CZelObject {
 public:
  enum class Kind : uint32_t { Grid10 = 1, Icc = 2, Grid33 = 3, Grid17 = 4 };

  // The file is read when its data are asked for.
  explicit CZelProfile(std::u16string_view path, Kind kind = Kind::Icc);
  explicit CZelProfile(zel::ZelRef<CZelData> data, Kind kind = Kind::Icc);

  const Kind kind;
  const std::u16string path;
  // The working space whose numbers the profile reads; 0 unless the engine built it. Set before it is shared.
  uint32_t inputSpace = 0;

  // Whether there is anything to load: the file was there, or the data are.
  bool IsAvailable() const;
  // Reads the file once, for all threads. False when it cannot be read; the next call tries again.
  bool LoadData();
  // The bytes, read on first use; null when they cannot be read. They never change.
  zel::ZelRef<CZelData> GetLoadedData();

  zel::ZelRef<CZelObject> Clone() const override;

 private:
  mutable std::mutex mutex_;
  bool available_;
  zel::ZelRef<CZelData> data_;
};

namespace zel {

// The data as an ICC profile that a colour-matching module may open: that module finds its end by the size that the
// profile itself tells. Empty when the profile is of another kind, damaged or cut off.
ByteView IccBytes(CZelProfile& profile);
ByteView IccBytes(ByteView data);

}  // namespace zel
