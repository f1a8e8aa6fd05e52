// How bright a picture with HDR output is: the codes of its middle grey and of its maximum, and the light they stand
// for.
#pragma once

#include <optional>

#include "colour/curves/gain_table_files.h"
#include "run/property_server.h"

// The two tone tables through which the doubled light of RAW data becomes a code of 16 bits.
class ZelHdrToneCurves {
 public:
  // Nothing while the run lacks one.
  static std::optional<ZelHdrToneCurves> Of(CZelPropertyServer& run);
  double At(int32_t light) const;

 private:
  zel::ByteView first_, second_;
  zel::GainTableFiles::Table firstFile_, secondFile_;  // where files replace them
};

struct ZelHdrLevels {
  double midCode, maxCode;  // 16-bit PQ codes
  double midNits, maxNits;  // cd/m2
};
// Nothing for pictures without levels, and for RAW files while the run lacks its tone tables.
std::optional<ZelHdrLevels> ZelCalcHdrPqLevels(CZelPropertyServer& run);

// What an HDR picture tells those who show it.
struct ZelHdrImageRecord {
  uint32_t word0;
  uint32_t transfer;  // 2 for levels that follow the settings, 0 for fixed ones
  uint64_t word8;
  int32_t midCode;
  float midNits;
  int32_t maxCode;
  float maxNits;
  uint8_t information[128];
};
static_assert(sizeof(ZelHdrImageRecord) == 160 && offsetof(ZelHdrImageRecord, information) == 32);

// False, with an empty record, unless the request asks for HDR output. Unknown levels stay as the settings have them.
bool ZelBuildHdrImageRecord(CZelPropertyServer& run, ZelHdrImageRecord& record);
