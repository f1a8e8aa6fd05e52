/*
 * Turns a colour change, given as a function, into a profile or a 33-point grid. Profiles are
 * built on a working space from the existing profile manager and then go through ProfileOfBytes,
 * which checks them; grids need no manager and go through a record of doubles.
 */
#include "colour/profiles/grid_profile.h"

#include <memory>

#include "colour/profiles/colour_grid.h"
#include "colour/profiles/profile_manager.h"
#include "platform/profiledata/profile_data.h"

namespace zel {
namespace {

std::optional<RgbSpace> WorkingSpace(uint32_t colourSpace) {
  auto* manager = CZelColorProfileManager::GetExisting();
  CZelProfile* profile = manager ? manager->RequireWorkingSpace(static_cast<int32_t>(colourSpace)) : nullptr;
  return profile ? RgbSpace::Read(IccBytes(*profile)) : std::nullopt;
}

}  // namespace

ZelRef<CZelProfile> MakeGridProfile(uint32_t colourSpace, const ColourChange& change) {
  const auto space = WorkingSpace(colourSpace);
  if (!space) return nullptr;
  auto profile = ProfileOfBytes(MakeProfileData(*space, change));
  profile->inputSpace = colourSpace;
  return profile;
}

ZelRef<CZelProfile> MakeGrid33(const ColourChange& change) {
  using Record = ZelGridRecord33;
  const ColourTable table = ColourTable::Of(Record::kPoints, change);
  // On the heap, as the record takes more than 800 KB.
  const auto record = std::make_unique<Record>();
  record->channels = 3, record->points = Record::kPoints, record->byteSize = Record::kBytes;
  for (size_t i = 0; i < Record::kNodes; ++i) {
    const auto& [red, green, blue] = table.nodes()[i];
    record->values[0][i] = 255 * red, record->values[1][i] = 255 * green, record->values[2][i] = 255 * blue;
  }
  auto grid = ZelConvertLutToGrid16(record.get());
  // The sizes were set just above, so null can only mean that there was no memory for the data.
  if (!grid) throw CZelException(kZelError_OutOfMemory);
  return grid;
}

ColourChange FromSrgbInto(uint32_t colourSpace) {
  // Needs no manager, unlike the other spaces, which give an empty change when either working
  // space is missing.
  if (colourSpace == kSrgbSpace) return [](RgbColour colour) { return colour; };
  const auto from = WorkingSpace(kSrgbSpace), to = WorkingSpace(colourSpace);
  return from && to ? from->ConversionTo(*to) : nullptr;
}

ZelRef<CZelProfile> ProfileOfBytes(ByteView icc) {
  if (icc.empty()) return nullptr;
  ZelRef<CZelData> data = CZelData::CreateFrom(icc.data(), icc.size());
  if (!data) throw CZelException(kZelError_OutOfMemory);
  auto profile = MakeZel<CZelProfile>(std::move(data));
  // Bytes that do not hold a usable ICC profile give null, whereas lack of memory throws.
  return IccBytes(*profile).empty() ? nullptr : profile;
}

}  // namespace zel
