/*
 * Fills the process-wide slots for camera and lens data. LoadCameraParameterData stores the block
 * of the camera models, and ZelLoadParameterTable compares the block from the lens resources with
 * it, so the comparison needs that slot to be filled first. The second function also reads the
 * table file and turns the lens text into a binary table.
 */
#include "engine/parameter_table.h"

#include "base/debug_print.h"
#include "core/plain_text.h"
#include "core/resource_files.h"
#include "lens/cvx_lens_params.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"

using namespace zel;

namespace zel {
namespace {

constexpr uint32_t kParameterBlock = 14;     // value type of such blocks
constexpr uint32_t kParameterDataMark = 48;  // big-endian in bytes 4 and 5

// No data and an empty block both give null, so the slot stays empty and a later load tries again.
ZelRef<CZelData> ReadTableFile() {
  auto data = ReadWholeFile(ResourceFile(u"bin", u"ZELData3.tbl"), kParameterBlock);
  return data && data->size() != 0 ? data : nullptr;
}

// The size test comes before the read of bytes 4 and 5, which must hold 0 and 48. A block of the
// same size as the known one does not count as newer.
bool IsNewer(const CZelData& data, const CZelData& known) {
  return data.size() > known.size() && data.size() >= 6 &&
         data.view().WithOrder(ByteOrder::Big).Get<uint16_t>(4) == kParameterDataMark;
}

}  // namespace

// The size is asked first and the block is made to fit; the slot is set only after the data has
// arrived.
ZelError LoadCameraParameterData(CZelModelObject& model) {
  uint32_t type = 0, size = 0;
  Check(model.GetGlobalPropertySize(kZelPropertyModelCameraParameterData, 0, &type, &size));
  auto data = CZelData::Create(size, kParameterBlock);
  if (!data) return kZelError_OutOfMemory;
  Check(model.GetGlobalPropertyData(kZelPropertyModelCameraParameterData, 0, size, data->data()));
  GetProcessWide().cameraParameterData.Set(data);
  return kZelError_None;
}

}  // namespace zel

void ZelLoadParameterTable() {
  using namespace zel;
  ProcessWide& values = GetProcessWide();
  ZelRef<CZelData> parameters, text;
  if (ZelIsLensResourceOpen()) {
    IfPossible(ZelLensResourceFetchParameterData(&parameters));
    IfPossible(ZelLensResourceFetchLensTable(&text));
  }
  // Without a known block there is nothing to compare with, and the fetched one is dropped.
  const auto known = values.cameraParameterData.Get();
  if (parameters && known && IsNewer(*parameters, *known)) values.versionedParameterData.Set(parameters);

  if (!values.parameterTableFile.Get()) values.parameterTableFile.Set(ReadTableFile());

  if (text && text->size()) {
    auto table = CZelData::Create(kZelLensParameterTableSize, kParameterBlock);
    if (!table) return;
    // A text with a fault counts up to there.
    if (ReadCvxLensParams(TextOf(*text), table->bytes()) != kZelError_None)
      ZelDebugPrint("[Core] The text of lens parameters has a fault\n");
    values.lensParameterTable.Set(table);
  }
}
