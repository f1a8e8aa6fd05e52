#include "engine/parameter_table.h"

#include "base/editable_file.h"
#include "core/resource_files.h"
#include "lens/cvx_lens_params.h"
#include "platform/lensresources/lens_resources.h"
#include "property/process_wide.h"

namespace zel {
namespace {

constexpr uint32_t kParameterBlock = 14;     // value type of such blocks
constexpr uint32_t kParameterDataMark = 48;  // big-endian in bytes 4 and 5

ZelRef<CZelData> ReadTableFile() {
  const std::u16string path = ResourceFile(u"bin", u"ZELData3.tbl");
  SystemFile file;
  if (path.empty() || file.Open(path, platform::FileAccess::Read) != platform::kSystemError_None) return nullptr;
  const uint64_t size = file.length();
  auto data = size < CZelData::kSizeLimit ? CZelData::Create(static_cast<uint32_t>(size), kParameterBlock) : nullptr;
  return data && file.ReadAt(0, data->data(), data->size()) == size ? data : nullptr;
}

bool IsNewer(const CZelData& data, const CZelData& known) {
  return data.size() > known.size() && data.size() >= 6 &&
         data.view().WithOrder(ByteOrder::Big).Get<uint16_t>(4) == kParameterDataMark;
}

}  // namespace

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
    (void)ZelLensResourceFetchParameterData(&parameters);
    (void)ZelLensResourceFetchLensTable(&text);
  }
  const auto known = values.cameraParameterData.Get();
  if (parameters && known && IsNewer(*parameters, *known)) values.versionedParameterData.Set(parameters);

  if (!values.parameterTableFile.Get()) values.parameterTableFile.Set(ReadTableFile());

  if (text && text->size()) {
    auto table = CZelData::Create(kZelLensParameterTableSize, kParameterBlock);
    const std::string_view characters(reinterpret_cast<const char*>(text->data()), text->size());
    // A text with a fault counts up to there.
    if (table && ReadCvxLensParams(characters, table->bytes()) != kZelError_NotSupported) {
      values.lensParameterTable.Set(table);
    }
  }
}
