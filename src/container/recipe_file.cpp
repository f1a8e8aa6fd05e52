#include "container/recipe_file.h"

#include <algorithm>

#include "base/owned_box.h"
#include "container/file_kind.h"
#include "container/settings_block.h"
#include "container/xmp_rating.h"
#include "core/file_errors.h"
#include "core/folder.h"
#include "core/memory_stream.h"
#include "os/named_descriptor.h"
#include "os/replacement.h"
#include "platform/heif/heif_xmp.h"

namespace zel {
namespace {

using os::FileAccess;
using Bytes = std::vector<uint8_t>;

bool HasBoxes(uint32_t kind) { return kind == kZelFileKind_OR3 || kind == kZelFileKind_RAWMovie; }
bool HasAnyEnd(uint32_t kind) { return kind == kZelFileKind_ORW; }

// The file has the last word: a host can have told another kind, and another program can have put another photo under
// the name.
uint32_t KindOf(ByteSource& source) {
  uint8_t head[kFileHeadSize];
  source.Read(0, head, sizeof head);
  return KindByFirstBytes(head);
}

// Settings in a place where the file's readers do not look would be lost.
void CheckKind(ByteSource& source, uint32_t told) {
  if (told == kZelFileKind_RAWMovie) told = kZelFileKind_OR3;
  if (told == kZelFileKind_TIFF16) told = kZelFileKind_TIFF;
  if (KindOf(source) != told) throw CZelException(kZelError_ImageFileNotOpened);
}

std::string_view TextOf(const Bytes& bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

void CheckSystem(os::SystemError error, ZelError otherwise) {
  if (error != os::kSystemError_None) throw CZelException(MapWin32FileError(error, otherwise));
}

std::optional<SettingsBlock> BlockInBox(ByteSource& source) {
  const auto child = FindSettingsChild(source);
  return child ? SettingsBlockAt(source, child->payload, child->payloadSize()) : std::nullopt;
}

// Also one behind which another program has added something.
std::optional<SettingsBlock> LastBlock(ByteSource& source, uint32_t kind) {
  const auto block = FindSettingsBlock(source, source.length(), HasAnyEnd(kind));
  return block ? block : FindCoveredBlock(source, HasAnyEnd(kind));
}

ZelError ReadInto(CZelRecipe& recipe, ByteSource& source, const std::optional<SettingsBlock>& block) {
  if (!block) return kZelError_DataMissing;
  auto bytes = ReadRecipeRecord(source, *block);
  return bytes ? recipe.Read(*MakeZel<CZelMemoryStream>(bytes->size(), bytes->data())) : kZelError_None;
}

// The recipe as it is stored; without its rating unless the file has no better place for it.
Bytes Serialise(const CZelRecipe& recipe, bool withRating) {
  auto copy = recipe.Clone();
  auto& stored = *As<CZelRecipe>(copy.get());
  if (!withRating) stored.ResetIfHeld(prop::Rating);
  auto stream = MakeZel<CZelMemoryStream>();
  Check(stored.Write(*stream));
  const auto bytes = stream->view().span();
  return {bytes.begin(), bytes.end()};
}

void CheckRoom(const std::u16string& path, size_t recipeSize) {
  uint64_t room = 0;
  Check(GetFreeDiskSpaceForPath(CZelPath(path), &room));
  if (room < uint64_t{2} * recipeSize) throw CZelException(kZelError_DiskFull);
}

// Where a JPEG file was cut short, decoders would take the block for the rest of its picture; an end marker stops them.
Bytes EndMarkerFor(ByteSource& photo, uint64_t end) {
  const bool ends = end >= 2 && photo.Get<uint16_t>(end - 2, ByteOrder::Big) == 0xFFD9;
  return ends ? Bytes{} : Bytes{0xFF, 0xD9};
}

Bytes BlockForBox(ByteSource& source, const CZelRecipe& recipe) {
  const auto old = BlockInBox(source);
  return MakeSettingsBlock(Serialise(recipe, false), old ? ReadOtherRecords(source, *old) : Bytes{}, kJpegEnd);
}

Bytes BlockForEnd(ByteSource& source, const std::optional<SettingsBlock>& old, uint32_t kind,
                  const CZelRecipe& recipe) {
  const Bytes stored = Serialise(recipe, false);
  if (old) return MakeSettingsBlock(stored, ReadOtherRecords(source, *old), old->end);
  const uint64_t end = source.length();
  BlockEnd endBytes = kJpegEnd;
  if (HasAnyEnd(kind)) {  // an ORW file ends with the same bytes as before
    if (end < endBytes.size()) throw CZelException(kZelError_ReadPastEnd);
    source.Read(end - endBytes.size(), endBytes.data(), endBytes.size());
  }
  ByteWriter block;
  if (kind == kZelFileKind_JPEG) block.PutBytes(EndMarkerFor(source, end));
  const auto covered = FindCoveredBlock(source, HasAnyEnd(kind));
  const Bytes others = covered ? ReadOtherRecords(source, *covered) : Bytes{};
  return block.PutBytes(MakeSettingsBlock(stored, others, endBytes)).Take();
}

HeifItems ItemsOf(ByteSource& source) {
  auto items = HeifItems::Read(source);
  if (!items || !items->Find(items->primary)) throw CZelException(kZelError_ImageFileNotOpened);
  return std::move(*items);
}

// A rating stands in the block only because the packet could not take it, so it is the newer one.
ZelError ReadFromHeif(ByteSource& source, CZelRecipe& recipe) {
  const auto rating = ReadXmpRating(TextOf(ReadXmpPacket(source, ItemsOf(source))));
  const ZelError error = ReadInto(recipe, source, BlockInBox(source));
  if (error == kZelError_None && rating && !recipe.HasValue(prop::Rating))
    recipe.SetIfHeld(prop::Rating, static_cast<int32_t>(*rating));
  return error;
}

// Other programs look for the rating in the XMP packet. A new one first goes with the settings, so that a stop leaves
// both old or both new, and stays there where the packet cannot take it.
void StoreInHeif(EditableFile& file, CZelRecipe& recipe) {
  const auto storeBlock = [&](bool withRating) {
    ReplaceSettingsChild(file, MakeSettingsBlock(Serialise(recipe, withRating), {}, kJpegEnd));
  };
  EditableFileSource source(file);
  HeifItems items = ItemsOf(source);
  // In a damaged file an item can lie behind the end, where the block goes.
  const auto isMissing = [end = source.length()](const HeifItem::Extent& extent) {
    return extent.offset > end || extent.size > end - extent.offset;
  };
  for (HeifItem& item : items.items)
    if (std::ranges::any_of(item.extents, isMissing)) item.extents.clear();
  const Bytes packet = ReadXmpPacket(source, items);
  const auto inPacket = ReadXmpRating(TextOf(packet));
  int32_t rating = 0;
  const bool rated = recipe.Get(prop::Rating, &rating) == kZelError_None;
  const bool isNew = rated && (!inPacket || static_cast<int32_t>(*inPacket) != rating);
  storeBlock(isNew);
  const ZelError error = Guarded([&] {
    if (!isNew) return kZelError_None;
    const auto changed = packet.empty() ? ZelMakeXmpRatingPacket(rating) : ZelReplaceXmpRating(TextOf(packet), rating);
    if (!changed || !ReplaceXmpPacket(file, items, {changed->data(), changed->size()})) return kZelError_NotSupported;
    storeBlock(false);
    return kZelError_None;
  });
  if (rated && error == kZelError_None) recipe.ResetIfHeld(prop::Rating);
}

// Where the file ends without its package data.
uint64_t EndWithout(const CZelData& package, ByteSource& source) {
  const uint64_t length = source.length(), size = uint64_t{package.size()} + 4;
  if (length < size || source.Get<uint32_t>(length - 4, ByteOrder::Little) != package.size()) return length;
  const Bytes found = source.ReadBlock(length - size, package.size());
  return std::equal(found.begin(), found.end(), package.data()) ? length - size : length;
}

void Open(SystemFile& file, const std::u16string& path, FileAccess access, uint32_t kind,
          os::FileSharing sharing = os::FileSharing::Usual) {
  const os::SystemError error = file.Open(path, access, sharing);
  if (kind != kZelFileKind_HEIF) return CheckSystem(error, kZelError_OpenFailed);
  if (error == os::kSystemError_None) return;
  // HEIF files tell only whether they could not be read, or not be written.
  const bool readable = access != FileAccess::Read && file.Open(path, FileAccess::Read) == os::kSystemError_None;
  throw CZelException(readable ? kZelError_WriteFailed : kZelError_ImageFileNotOpened);
}

}  // namespace

ZelError ReadStoredRecipe(ByteSource& source, CZelRecipe& recipe) {
  const uint32_t kind = KindOf(source);
  if (kind == kZelFileKind_HEIF) return ReadFromHeif(source, recipe);
  return ReadInto(recipe, source, HasBoxes(kind) ? BlockInBox(source) : LastBlock(source, kind));
}

void StoreRecipe(EditableFile& file, uint32_t kind, CZelRecipe& recipe) {
  EditableFileSource source(file);
  CheckKind(source, kind);
  if (kind == kZelFileKind_HEIF) return StoreInHeif(file, recipe);
  if (HasBoxes(kind)) {
    ReplaceSettingsChild(file, BlockForBox(source, recipe));
  } else {
    const auto old = FindSettingsBlock(source, source.length(), HasAnyEnd(kind));
    ReplaceSettingsBlock(file, old, BlockForEnd(source, old, kind, recipe));
  }
  recipe.ResetIfHeld(prop::Rating);
}

void RewritePackage(std::u16string_view path, const Bytes& photo, const CZelData& package, CZelRecipe* recipe,
                    uint32_t fileKind) {
  const std::u16string target = os::LastingPath(path);
  if (target.empty()) throw CZelException(kZelError_NotSupported);
  os::ReplacementFile replacement;
  CheckSystem(replacement.Begin(target), kZelError_WriteFailed);
  {
    SystemFile file;
    CheckSystem(file.Open(replacement.path(), FileAccess::ReadWrite), kZelError_WriteFailed);
    file.Write(0, photo);
    if (recipe) StoreRecipe(file, fileKind, *recipe);
    ByteWriter tail;
    file.Write(file.length(), tail.PutBytes(package.view().span()).Put(package.size()).bytes());
    file.Close();
  }
  CheckSystem(replacement.Commit(), kZelError_WriteFailed);
}

}  // namespace zel

using namespace zel;

ZelError CZelRecipeFileIO::ReadRecipeBlock(CZelRecipe& recipe) {
  return Guarded([&] {
    SystemFile file;
    Open(file, path_, FileAccess::Read, fileKind_, os::FileSharing::ReadsWhatTheyWrite);
    EditableFileSource source(file);
    return ReadStoredRecipe(source, recipe);
  });
}

ZelError CZelRecipeFileIO::WriteRecipeBlock(CZelRecipe& recipe, const CZelData* package, os::FileSharing sharing) {
  return Guarded([&] {
    SystemFile file;
    Open(file, path_, FileAccess::ReadWrite, fileKind_, sharing);
    CheckRoom(path_, Serialise(recipe, true).size());
    if (package && package->size() != 0 && fileKind_ != kZelFileKind_HEIF) {
      EditableFileSource source(file);
      const Bytes photo = source.ReadBlock(0, EndWithout(*package, source));
      file.Close();
      RewritePackage(path_, photo, *package, &recipe, fileKind_);
    } else {
      StoreRecipe(file, fileKind_, recipe);
    }
    return kZelError_None;
  });
}
