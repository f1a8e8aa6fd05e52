#include "property/debug_override.h"

#include <charconv>
#include <string_view>

#include "base/editable_file.h"
#include "core/path.h"
#include "platform/os/module.h"
#include "property/process_wide.h"

std::optional<uint32_t> zel::ForcedRestorationState() {
  if (!ZelGetSystemSettingF0522()) return std::nullopt;
  const auto parent = ParentOf(platform::OwnFolder());
  if (!parent) return std::nullopt;
  SystemFile file;
  if (file.Open(JoinPath(*parent, u"prs/prs.ini"), platform::FileAccess::Read) != platform::kSystemError_None) {
    return std::nullopt;
  }
  constexpr std::string_view kKey = "modeRecovery=";
  std::string text(64 << 10, '\0');  // a hand-written file of a few lines
  text.resize(file.ReadAt(0, text.data(), text.size()));
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (!line.starts_with(kKey)) continue;
    int32_t number = 0;
    std::from_chars(line.data() + kKey.size(), line.data() + line.size(), number);
    return number == 1 ? 1 : 0;
  }
  return std::nullopt;
}
