// The colour data that a camera records with a RAW image: white-balance presets, their temperatures, level tables and
// calibration. Eighteen layouts over the years; all of them end in one ZelWbRecord.
#pragma once

#include <cstdint>

#include "base/bytes.h"

class CZelPropertyContainer;

namespace zel {

struct ColorDataCamera;  // a group of camera models that record alike

// By the model id with its aliases replaced; null when no layout is known.
const ColorDataCamera* FindColorDataCamera(uint32_t modelKey);

// Stores the white levels that the record tells and answers the reference white level of small RAW images, 0 when there
// is none. Levels behind the end of the record are left out.
int32_t StoreColorDataLevels(ByteView record, const ColorDataCamera& camera, CZelPropertyContainer& data);

// Turns the record into kZelPropertyWhiteBalanceRecord and its companions. False, with nothing stored, when the record
// is shorter than its layout.
bool DecodeColorDataRecord(ByteView record, const ColorDataCamera& camera, CZelPropertyContainer& data);

// The signed word at `at` as a white level on the 12-bit scale.
constexpr int32_t ColorDataLevel(int32_t word) { return word / 4 + 1 < 4095 ? word / 4 + 1 : 4095; }

}  // namespace zel
