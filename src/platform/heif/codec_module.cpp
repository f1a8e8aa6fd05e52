/*
 * Finds and loads the modules that decode and encode HEIF pictures, when a codec is first asked
 * for. Each direction has its own place, which holds the path set by the host and the codec once
 * loaded, both behind one lock. Setting a path drops the codec held there, so the next request
 * loads again.
 */
#include "platform/heif/codec_module.h"

#include <mutex>
#include <string>

#include "os/module.h"
#include "platform/heif/heif_library.h"

namespace zel {
namespace {

constexpr std::u16string_view kModuleName = u"ZelHeif.so";

const ZelHeifCodec* Load(const std::u16string& path) {
  os::Module module = os::Module::Load(path);
  const auto get = module.Entry<std::remove_pointer_t<ZelGetHeifCodecFunction>>("ZelGetHeifCodec");
  const ZelHeifCodec* codec = get ? get() : nullptr;
  if (!codec || codec->version != ZEL_HEIF_CODEC_VERSION) return nullptr;
  // Kept only after the checks, because the codec handed out belongs to the module.
  module.Keep();
  return codec;
}

// The module for one direction: the host's, when it named one that is there, else the engine's own.
class CodecPlace {
 public:
  // True means that the path was noted, not that a module is there.
  bool SetPath(std::u16string_view path) {
    if (path.empty()) return false;
    const std::scoped_lock lock(mutex_);
    path_ = path;
    codec_ = nullptr;
    return true;
  }
  const ZelHeifCodec* Get() {
    const std::scoped_lock lock(mutex_);
    // The path may name the module itself or its folder. A failure is not remembered, so the next
    // call tries again. OwnFolder() has to end with a slash, as none is added.
    if (!codec_ && !path_.empty()) codec_ = Load(path_);
    if (!codec_ && !path_.empty()) codec_ = Load(path_ + u"/" + std::u16string(kModuleName));
    if (!codec_ && !os::OwnFolder().empty()) codec_ = Load(os::OwnFolder() + std::u16string(kModuleName));
    return codec_;
  }

 private:
  std::mutex mutex_;
  std::u16string path_;
  const ZelHeifCodec* codec_ = nullptr;
};

CodecPlace& DecoderPlace() {
  // Never deleted, so it can still be used while the program ends.
  static auto* place = new CodecPlace;
  return *place;
}
CodecPlace& EncoderPlace() {
  static auto* place = new CodecPlace;
  return *place;
}

}  // namespace

const ZelHeifCodec* HeifDecoder() { return DecoderPlace().Get(); }
const ZelHeifCodec* HeifEncoder() { return EncoderPlace().Get(); }

bool StartHeifLibrary() { return true; }  // everything else waits for the first picture
bool SetHeifDecoderPath(std::u16string_view path) { return DecoderPlace().SetPath(path); }
bool SetHeifEncoderPath(std::u16string_view path) { return EncoderPlace().SetPath(path); }

}  // namespace zel
