// Writes small photos with stored retouching of every kind into a folder: what fuzz_retouching starts from.
#include <cstdio>
#include <fstream>
#include <string>

#include "base/error.h"
#include "property/retouching/stamp_history.h"
#include "tests/support/photo_files.h"

using namespace zel;

namespace {

void StoreEdits(CZelObject& photo) {
  tagZelSize size{};
  Check(photo.GetPropertyData(kZelPropertyTrimmedSize, 0, sizeof size, &size));
  const ZelEditGeometry upright{size}, turned{{size.height, size.width}, 90, 3.5, 100, 0, 24};
  auto spot = CCopyStampPositionInfo::Masked({30, 20}, 2, nullptr, {}, {});
  Check(spot.EncodeBrushMask(std::vector<uint8_t>(25, 127), {5, 5}));

  const auto stamps = MakeZel<CZelCopyStampHistoryData>(size), dust = MakeZel<CZelCopyStampHistoryData>(size);
  const auto strokes = MakeZel<CZelPartAdjustmentHistoryData>(size);
  for (const uint32_t shape : {0, 1}) {
    stamps->AddCopyStampRecord(shape ? turned : upright, shape, 5, {40, 30}, {15, 12}, nullptr, {}, 1);
    stamps->AddPosition(CCopyStampPositionInfo::Stamp({45, 40}, {20, 22}, 6, nullptr, {}, 1));
    stamps->AddDustReductionRecord(shape ? turned : upright, spot, shape);
    strokes->AddPartAdjustmentRecord(shape ? turned : upright, {10, 10}, 6, 50, 1);
    strokes->AddPosition(CCopyStampPositionInfo::SingleValue({35, 25}, 4, 100, 1));
  }
  dust->SetDustDeleteRecords(upright, {spot});
  Check(strokes->groupRecipe().Set(prop::PartAdjustmentContrast, 30));
  Check(strokes->groupRecipe().Set(prop::PartAdjustmentHueRotation, 40));

  constexpr uint32_t kState[] = {1, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1}, kOn = 1;
  Check(photo.SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, stamps.get()));
  Check(photo.SetPropertyData(kZelPropertyDustDeleteHistory, 0, 0, dust.get()));
  Check(photo.SetPropertyData(kZelPropertyDustDeleteActive, 0, sizeof kOn, &kOn));
  Check(photo.SetPropertyState(kZelPropertyDustDeleteActive, kOn));
  Check(photo.SetPropertyData(kZelPropertyPartAdjustmentHistory1, 0, 0, strokes.get()));
  Check(photo.SetPropertyData(kZelPropertyPartAdjustmentHistory6, 0, 0, strokes.get()));
  Check(photo.SetPropertyData(kZelPropertyPartAdjustmentState, 0, sizeof kState, kState));
}

void Write(const std::string& path, const test::PhotoFile& file) {
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.bytes.data()), std::ssize(file.bytes));
  ZelHandle stream = nullptr, photo = nullptr;
  Check(ZelCreateFileStreamA(path.c_str(), kZelFileCreation_OpenExisting, kZelFileAccess_Read, &stream));
  Check(ZelCreateImageServer(stream, &photo));
  StoreEdits(*ObjectOf(photo));
  Check(ZelCommitRecipe(photo));
  ZelRelease(photo);
  ZelRelease(stream);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) {
    std::printf("usage: %s FOLDER\n", arguments[0]);
    return 1;
  }
  Check(ZelInitializeSDK());
  Write(std::string(arguments[1]) + "/retouched.jpg", test::JpegPhoto());
  Write(std::string(arguments[1]) + "/retouched.or2", test::Or2Photo());
  return ZelTerminateSDK();
}
