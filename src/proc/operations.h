// The numbered picture operations that processing steps ask for. Not every one exists.
// Number 41 works on arrays of pictures and stands in photodiode_operation.h.
#pragma once

#include "image/image.h"
#include "run/property_server.h"
#include "step/band.h"

namespace zel {

enum class Operation : uint32_t {
  DemosaicFull = 11,
  PurpleFringes = 34,
  Lira = 35,
  Tkr = 36,
  Ohyear = 37,
  SmallRawNoise = 38,
  QuickSmallRawNoise = 39,
  Kto = 40,
  DemosaicReduced = 42,
  DecodedPicture = 43,
  Lipton = 44,
  PostApc = 45,
  DemosaicWithTrailer = 46,
  ImageArrayDevelop = 47,
};

struct OperationCall {
  CZelPropertyServer& run;      // settings are read from here
  const CZelImage* sources[3];  // the second and third may be null
  CZelImage& output;            // exists before the call
  tagZelRect area;              // what is filled; all zero: the whole output
  Band* band = nullptr;         // takes the reports and tells when to stop
  double begin = 0, end = 100;  // the share of the band's progress that this call makes, in percent

  // How far this call is. Answers 0, or the code with which to stop.
  ZelError Report(double percent) const {
    return band ? band->ReportPercent(begin + percent * (end - begin) / 100) : kZelError_None;
  }
};

// 7 for an operation that is missing.
ZelError RunOperation(Operation operation, const OperationCall& call);

}  // namespace zel
