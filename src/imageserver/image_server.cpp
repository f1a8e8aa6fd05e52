// Opening, copying and the layers of a photo.
#include "imageserver/image_server.h"

#include <span>

#include "camera/raw_levels.h"
#include "core/clone.h"
#include "core/file_stream.h"
#include "image/image.h"
#include "imageserver/develop/develop_parameters.h"
#include "imageserver/open/at_capture_recipe.h"
#include "property/looksets.h"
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
        facts.fileKind = known.fileKind;
        facts.containerKind = known.containerKind;
        facts.package = known.text == u".qip";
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
  copy->facts = facts;
  copy->status = status;
  copy->modes = modes;
  copy->pending = pending;
  copy->kept = kept;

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
  return copy;
}

uint32_t CZelImageServer::GetFileKind() const {
  const LockScope scope(*lock);
  return facts.fileKind;
}

bool CZelImageServer::IsParsed() const {
  const LockScope scope(*lock);
  return status.parsed;
}

const CZelPath* CZelImageServer::GetFilePath() const {
  const auto* file = As<CZelFileStream>(stream.get());
  return file ? &file->GetPath() : nullptr;
}

ZelRef<CZelRecipe> CZelImageServer::CreateMemoryRecipe() const {
  const bool common = facts.fileKind != kZelFileKind_Unknown && !ZelIsRawFileKind(facts.fileKind);
  auto recipe = MakeZel<CZelRecipe>(common ? CZelRecipe::IDs::WithoutRawOnly : CZelRecipe::IDs::All);
  recipe->SetFileKind(facts.fileKind);
  recipe->SetModified(true);
  return recipe;
}

ZelRef<CZelAtCaptureRecipe> CZelImageServer::CreateAtCaptureRecipe() const {
  auto recipe = MakeZel<CZelAtCaptureRecipe>();
  recipe->SetFileKind(facts.fileKind);
  return recipe;
}

bool CZelImageServer::IsAsShotPresetSelected(ICZelPropertyContainer& settings) const {
  return facts.asShotPreset && settings.GetOr(prop::LooksetID, kLooksetStandard) == kLooksetAsShot;
}

void CZelImageServer::SetShotSetting(uint32_t value) {
  const LockScope scope(*lock);
  if (!status.parsed || modes.shotSetting == value) return;
  modes.shotSetting = value;
  Check(SetupAtCaptureRecipe(*this));
}

ZelRef<ICZelImageServer> zel::NewImageServer(CZelStream& stream) { return MakeZel<CZelImageServer>(&stream); }
