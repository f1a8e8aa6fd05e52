#include "colour/profiles/profile.h"

#include <cstring>

#include "core/file_stream.h"
#include "core/path.h"

namespace {

zel::ZelRef<CZelData> ReadWholeFile(std::u16string_view path) {
  auto file =
      zel::MakeZel<CZelWinFileStream>(path, CZelFileStream::Access::Read, CZelFileStream::Creation::OpenExisting);
  zel::OpenScope open(*file);
  uint64_t length = 0;
  zel::Check(file->GetLength(&length));
  if (length == 0 || length >= CZelData::kSizeLimit) return nullptr;
  auto data = CZelData::Create(static_cast<uint32_t>(length));
  if (data) zel::Check(zel::ReadExactly(*file, length, data->data()));
  return data;
}

}  // namespace

CZelProfile::CZelProfile(std::u16string_view file, Kind wantedKind)
    : CZelObject(kZelObjectType_Profile), kind(wantedKind), path(file), available_(CZelPath(file).FileExists()) {}

CZelProfile::CZelProfile(zel::ZelRef<CZelData> data, Kind wantedKind)
    : CZelObject(kZelObjectType_Profile),
      kind(wantedKind),
      available_(static_cast<bool>(data)),
      data_(std::move(data)) {}

bool CZelProfile::IsAvailable() const {
  const std::lock_guard lock(mutex_);
  return available_;
}

bool CZelProfile::LoadData() { return static_cast<bool>(GetLoadedData()); }

zel::ZelRef<CZelData> CZelProfile::GetLoadedData() {
  const std::lock_guard lock(mutex_);
  if (!data_ && !path.empty()) {
    (void)zel::Guarded([&] {
      data_ = ReadWholeFile(path);
      return kZelError_None;
    });
  }
  available_ = static_cast<bool>(data_);
  return data_;
}

zel::ZelRef<CZelObject> CZelProfile::Clone() const {
  const std::lock_guard lock(mutex_);
  if (data_) return zel::MakeZel<CZelProfile>(data_, kind);
  return zel::MakeZel<CZelProfile>(path, kind);
}

zel::ByteView zel::IccBytes(CZelProfile& profile) {
  constexpr uint32_t kHeader = 128, kShortest = kHeader + 4;
  if (profile.kind != CZelProfile::Kind::Icc) return {};
  const ZelRef<CZelData> data = profile.GetLoadedData();
  if (!data || data->size() < kShortest || std::memcmp(data->data() + 36, "acsp", 4) != 0) return {};
  const auto told = LoadAs<uint32_t>(data->data(), ByteOrder::Big);
  return told >= kShortest && told <= data->size() ? ByteView(data->data(), told) : ByteView();
}
