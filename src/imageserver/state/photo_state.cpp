#include "imageserver/state/photo_state.h"

#include <map>
#include <mutex>

#include "core/clone.h"
#include "core/file_stream.h"
#include "os/folder.h"
#include "property/process_wide.h"

namespace zel {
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

// Leads to the file for as long as the photo is open: meanwhile the host may go to another folder, or close a
// descriptor whose number another file gets. A file that only a descriptor names (/proc/self/fd/5) keeps that name, and
// UseOfFile holds the descriptor.
std::u16string PathToOpen(const CZelFileStream& file) {
  const std::u16string path = os::NameBehind(file.GetPath().view());
  return path.empty() || path.starts_with(u'/') ? path : os::AbsolutePath(path);
}

// All photos of a file get the same one, also when they were opened one by one.
std::shared_ptr<FileUse> UseOfFile(const CZelStream* source) {
  const auto* onDisk = dynamic_cast<const CZelFileStream*>(source);
  if (!onDisk) return std::make_shared<FileUse>();
  const std::u16string path = PathToOpen(*onDisk);
  os::KeptDescriptor descriptor(path);
  static std::mutex lock;
  // By path; files without a name by the identity of their descriptor. Never destroyed, for threads that still open
  // photos while the process ends.
  static auto& files = *new std::map<std::u16string, std::weak_ptr<FileUse>>;
  const std::lock_guard guard(lock);
  std::erase_if(files, [](const auto& file) { return file.second.expired(); });
  auto& known = files[descriptor ? descriptor.identity() : path];
  auto use = known.lock();
  if (use) return use;
  known = use = std::make_shared<FileUse>();
  use->descriptor = std::move(descriptor);
  return use;
}

}  // namespace

PhotoState::PhotoState(const CZelStream* source) : fileUse(UseOfFile(source)) {
  if (source) stream = CloneOf(*source);  // replaced below for a file
  if (const auto* file = As<CZelFileStream>(stream.get())) {
    // The stream of the host may be open for writing, which would keep others and this photo from the file.
    stream = ZelNewFileForReading(fileUse->descriptor ? fileUse->descriptor.path() : PathToOpen(*file));
    const std::u16string_view extension = ExtensionOf(filePath()->view());
    for (const Extension& known : kExtensions)
      if (EqualFolded(extension, known.text)) {
        facts.fileKind = known.fileKind;
        facts.containerKind = known.containerKind;
        facts.package = known.text == u".qip";
      }
  }
  cameraParameterData = ZelGetCameraParameterData();
  memory = CreateMemoryRecipe(facts);
}

PhotoState::PhotoState(const PhotoState& other) : PhotoState(other, ForRequest{}) {
  modes.limitedOfLibrary.reset();  // an operation on the other photo has set it for its own duration
  savedFile = CloneOf(other.savedFile);
  curveOnSliders = other.curveOnSliders;
  model = CloneOf(other.model);
  specialPluginObject = CloneOf(other.specialPluginObject);
  // Cloned recipes have room for every setting: hosts would be offered those that the file lacks.
  memory->RemoveWhatIsMissingIn(*other.memory);
  if (atCapture) atCapture->RemoveWhatIsMissingIn(*other.atCapture);
  if (defaults) defaults->RemoveWhatIsMissingIn(*other.defaults);
}

PhotoState::PhotoState(const PhotoState& other, ForRequest) : PhotoLayers(), fileUse(other.fileUse) {
  stream = CloneOf(other.stream);
  if (!stream) throw CZelException(kZelError_OutOfMemory);
  facts = other.facts;
  status = other.status;
  modes = other.modes;
  pending = other.pending;
  kept = other.kept;
  seen = other.seen;
  followedPlaces = other.followedPlaces;

  memory = CloneOf(other.memory);
  memory->SetModified(other.memory->IsModified());
  file = CloneOf(other.file);
  atCapture = CloneOf(other.atCapture);
  defaults = CloneOf(other.defaults);
  parse = CloneOf(other.parse);
  process = CloneOf(other.process);
  model = other.model;
  cameraParameterData = other.cameraParameterData;
  specialPluginObject = other.specialPluginObject;
  looksetProfile = other.looksetProfile;
}

const CZelPath* PhotoState::filePath() const {
  const auto* onDisk = As<CZelFileStream>(stream.get());
  return onDisk ? &onDisk->GetPath() : nullptr;
}

ZelRef<CZelRecipe> CreateMemoryRecipe(const FileFacts& facts) {
  const bool isPicture = facts.fileKind != kZelFileKind_Unknown && !facts.isRaw();
  auto recipe = MakeZel<CZelRecipe>(isPicture ? CZelRecipe::IDs::WithoutRawOnly : CZelRecipe::IDs::All);
  recipe->SetFileKind(facts.fileKind);
  recipe->SetModified(true);
  return recipe;
}

CZelProcessData& EnsureProcessData(PhotoState& photo) {
  if (!photo.process) photo.process = MakeZel<CZelProcessData>(photo.cameraParameterData);
  return *photo.process;
}

CZelProcessData* ProcessDataToChange(PhotoState& photo) {
  photo.process = CloneOf(photo.process);
  return photo.process.get();
}

void DropAllSettings(PhotoState& photo) {
  for (CZelRecipe* recipe : {photo.defaults.get(), photo.atCapture.get(), photo.memory.get(), photo.file.get()}) {
    if (!recipe) continue;
    if (photo.status.keepOrientation) {
      recipe->RemoveAllPropertiesExcept(prop::Orientation);
    } else {
      recipe->RemoveAllProperties();
    }
  }
  if (!photo.parse) return;
  photo.parse->ResetIfHeld(prop::GeometryRecord);  // its orientation would still swap the sides of the aspect ratio
  // The parse data answer some settings too, as the camera had them. Hosts go on reading those from a picture, but not
  // from a movie.
  const bool isMovie = photo.facts.containerKind == kZelFileKind_MOV || photo.facts.containerKind == kZelFileKind_MP4;
  if (isMovie)
    for (const ZelPropertyID id : photo.facts.unsupportedIds) photo.parse->RemoveProperty(id);
}

}  // namespace zel
