/*
 * Keeps the bytes of a colour profile and reads them from disk when they are first asked for,
 * unless they were given at construction. One mutex guards the bytes and the availability flag, so
 * threads that ask together share a single successful read. The ICC views build on this and cut
 * the bytes to the size that the profile header states.
 */
#include "colour/profiles/profile.h"

#include <cstring>

#include "core/path.h"
#include "core/plain_text.h"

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
    try {
      if (auto read = zel::ReadWholeFile(path); read && read->size() != 0) data_ = std::move(read);
    } catch (const std::exception&) {  // the next call tries again
    }
  }
  available_ = static_cast<bool>(data_);
  return data_;
}

zel::ZelRef<CZelObject> CZelProfile::Clone() const {
  const std::lock_guard lock(mutex_);
  // Once loaded, the copy gets the bytes and an empty path; before that it gets the path and reads
  // the file itself.
  auto copy = data_ ? zel::MakeZel<CZelProfile>(data_, kind) : zel::MakeZel<CZelProfile>(path, kind);
  copy->inputSpace = inputSpace;
  return copy;
}

zel::ByteView zel::IccBytes(CZelProfile& profile) {
  if (profile.kind != CZelProfile::Kind::Icc) return {};
  // The view returned below outlives this local reference, because the profile keeps its own and
  // does not replace loaded bytes.
  const ZelRef<CZelData> data = profile.GetLoadedData();
  return data ? IccBytes(data->view()) : ByteView();
}

zel::ByteView zel::IccBytes(ByteView data) {
  constexpr uint32_t kHeader = 128, kShortest = kHeader + 4;
  if (data.size() < kShortest || std::memcmp(data.data() + 36, "acsp", 4) != 0) return {};
  const auto told = LoadAs<uint32_t>(data.data(), ByteOrder::Big);
  // A stated size of 200 in 180 bytes means a cut-off profile and gives an empty view; in 260
  // bytes it gives the first 200.
  return told >= kShortest && told <= data.size() ? data.Part(0, told) : ByteView();
}
