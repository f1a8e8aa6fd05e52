// Opening, copying and the layers of a photo.
#include "imageserver/image_server.h"

#include <span>

#include "camera/raw_levels.h"
#include "core/file_stream.h"
#include "image/image.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "property/process_wide.h"
#include "retouch/editing/copy_stamp_server.h"

using namespace zel;

namespace {

struct Extension {
  std::u16string_view text;
  uint32_t fileKind;
  uint32_t containerKind;
};
constexpr Extension kExtensions[] = {
    {u".or3", kZelFileKind_OR3, kZelFileKind_OR3},     {u".qip", kZelFileKind_OR3, kZelFileKind_OR3},
    {u".or2", kZelFileKind_OR2, kZelFileKind_OR2},     {u".jpg", kZelFileKind_JPEG, kZelFileKind_JPEG},
    {u".jpeg", kZelFileKind_JPEG, kZelFileKind_JPEG},  {u".orw", kZelFileKind_ORW, kZelFileKind_ORW},
    {u".mov", kZelFileKind_Unknown, kZelFileKind_MOV}, {u".mp4", kZelFileKind_Unknown, kZelFileKind_MP4},
    {u".heic", kZelFileKind_HEIF, kZelFileKind_HEIF},  {u".hif", kZelFileKind_HEIF, kZelFileKind_HEIF},
};

template <class T>
ZelRef<T> CloneOf(const ZelRef<T>& object) {
  if (!object) return nullptr;
  const ZelRef<CZelObject> copy = object->Clone();
  return ZelRef<T>::Retain(As<T>(copy.get()));
}

}  // namespace

CZelImageServer::CZelImageServer(CZelStream* source) {
  if (source) {
    const ZelRef<CZelObject> copy = source->Clone();
    stream = ZelRef<CZelStream>::Retain(As<CZelStream>(copy.get()));
  }
  if (!stream) {
    Invalidate();
    return;
  }
  if (const CZelPath* path = GetFilePath()) {
    const std::u16string_view extension = ExtensionOf(path->view());
    for (const Extension& known : kExtensions)
      if (EqualFolded(extension, known.text)) {
        fileKind = known.fileKind;
        containerKind = known.containerKind;
        package = known.text == u".qip";
      }
  }
  cameraParameterData = ZelGetCameraParameterData();
  memory = CreateMemoryRecipe();
}

CZelImageServer::~CZelImageServer() = default;

ZelRef<CZelObject> CZelImageServer::Clone() const {
  const LockScope scope(*lock);
  auto copy = MakeZel<CZelImageServer>(stream.get());
  copy->progress = progress;
  copy->TakeFileFacts(*this);
  copy->parsed = parsed;
  copy->developable = developable;
  copy->developSwitchedOff = developSwitchedOff;
  copy->keepOrientation = keepOrientation;
  copy->rereadFileRecipe = rereadFileRecipe;

  copy->userProfile = userProfile;

  copy->hdrMode = hdrMode;
  copy->shotSetting = shotSetting;
  copy->limitedMode = limitedMode;
  copy->memoryCacheLevel = memoryCacheLevel;

  copy->convertToneCurve = convertToneCurve;
  copy->convertGeometry = convertGeometry;
  copy->pastedPreset = pastedPreset;
  copy->pastedExposureBase = pastedExposureBase;
  copy->earlyPresets = earlyPresets;
  copy->revertedPresets = revertedPresets;

  copy->memory = CloneOf(memory);
  copy->memory->SetModified(memory->IsModified());
  copy->memory->SetOption(memory->GetOption());
  copy->file = CloneOf(file);
  copy->atCapture = CloneOf(atCapture);
  copy->defaults = CloneOf(defaults);
  copy->parse = CloneOf(parse);
  copy->process = CloneOf(process);
  copy->model = CloneOf(model);  // none for files without a camera of their own, which do not ask it anything
  copy->cameraParameterData = cameraParameterData;
  copy->specialPluginObject = CloneOf(specialPluginObject);
  copy->decoded = decoded;
  copy->shrinkImage = shrinkImage;
  copy->shrinkKey = shrinkKey;
  copy->keptObject1 = keptObject1;
  copy->keptObject2 = keptObject2;
  copy->rescaledEdits = rescaledEdits;
  return copy;
}

uint32_t CZelImageServer::GetFileKind() const {
  const LockScope scope(*lock);
  return fileKind;
}

bool CZelImageServer::IsParsed() const {
  const LockScope scope(*lock);
  return parsed;
}

const CZelPath* CZelImageServer::GetFilePath() const {
  const auto* file = As<CZelFileStream>(stream.get());
  return file ? &file->GetPath() : nullptr;
}

ZelRef<CZelRecipe> CZelImageServer::CreateMemoryRecipe() const {
  const bool common = fileKind != kZelFileKind_Unknown && !ZelIsRawFileKind(fileKind);
  auto recipe = MakeZel<CZelRecipe>(common ? CZelRecipe::IDs::WithoutRawOnly : CZelRecipe::IDs::All);
  recipe->SetFileKind(fileKind);
  recipe->SetModified(true);
  return recipe;
}

ZelRef<CZelAtCaptureRecipe> CZelImageServer::CreateAtCaptureRecipe() const {
  auto recipe = MakeZel<CZelAtCaptureRecipe>();
  recipe->SetFileKind(fileKind);
  return recipe;
}

bool CZelImageServer::IsAsShotPresetSelected(ICZelPropertyContainer& settings) const {
  return asShotPreset && settings.GetOr(prop::LooksetID, 129) == 240;
}

void CZelImageServer::SetShotSetting(uint32_t value) {
  const LockScope scope(*lock);
  if (!parsed || shotSetting == value) return;
  shotSetting = value;
  Check(SetupAtCaptureRecipe(*this));
}

ZelRef<ICZelImageServer> zel::NewImageServer(CZelStream& stream) { return MakeZel<CZelImageServer>(&stream); }
