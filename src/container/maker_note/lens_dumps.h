// Text files beside a picture that tell what its maker note says about the lens, for the people who measure lenses.
#pragma once

#include <string>
#include <string_view>

#include "container/maker_note/conversion.h"
#include "lens/lens_records.h"

namespace zel {

// "photo.OR3" becomes "photo_ILA.txt" and "photo_LensPacket.txt". Only RAW files whose ending is written in capitals
// get them; for others the answer is empty.
std::u16string LensDumpPath(std::u16string_view picture, std::u16string_view suffix);

std::string DescribeLensPacket(CZelPropertyContainer& data, const ZelLensParam& param);
// Empty for a record that does not hold all fields.
std::string DescribeLensManufactData(ByteView record);

// Writes both files, each when its own switch is on.
void DumpLensData(MakerNote& note);

}  // namespace zel
