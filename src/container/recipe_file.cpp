#include "container/recipe_file.h"

#include "base/owned_box.h"
#include "container/jpeg_segments.h"
#include "container/or3_parse_record.h"
#include "container/settings_block.h"
#include "container/xmp_rating.h"
#include "core/file_errors.h"
#include "core/folder.h"
#include "core/memory_stream.h"
#include "os/replacement.h"
#include "platform/heif/heif_reader.h"

namespace {

using zel::platform::FileAccess;
using Bytes = std::vector<uint8_t>;

constexpr uint32_t kBlockBox = zel::BoxType("VKOP");

void CheckSystem(zel::platform::SystemError error, ZelError otherwise) {
  if (error != zel::platform::kSystemError_None) throw CZelException(MapWin32FileError(error, otherwise));
}

// The children of our box: the block, and what others put beside it.
struct OwnedChildren {
  std::optional<zel::Box> block;
  Bytes others;
};

OwnedChildren ChildrenOf(zel::ByteSource& source) {
  OwnedChildren children;
  const auto parent = zel::FindOwnedBox(source, zel::kSettingsUserType);
  if (!parent) return children;
  zel::ForEachBox(source, parent->payload, parent->end, [&](const zel::Box& box) {
    uint64_t size = source.Get<uint32_t>(box.start, zel::ByteOrder::Big);
    if (size == 1) size = source.Get<uint64_t>(box.start + 8, zel::ByteOrder::Big);
    if (size != 0 && size != box.size()) return false;  // damaged from here on
    if (box.type != kBlockBox) {
      const Bytes child = source.ReadBlock(box.start, box.size());
      children.others.insert(children.others.end(), child.begin(), child.end());
    } else if (!children.block) {
      children.block = box;
    }
    return true;
  });
  return children;
}

Bytes MakeBlockBox(const Bytes& others, const Bytes& block) {
  zel::ByteWriter out(zel::ByteOrder::Big);
  out.PutBytes(others).Put(static_cast<uint32_t>(block.size() + 8)).Put(kBlockBox).PutBytes(block);
  return out.Take();
}

ZelError ReadInto(CZelRecipe& recipe, zel::ByteSource& source, const std::optional<zel::SettingsBlock>& block) {
  if (!block) return kZelError_DataMissing;
  auto bytes = zel::ReadRecipeRecord(source, *block);
  return bytes ? recipe.Read(*zel::MakeZel<CZelMemoryStream>(bytes->size(), bytes->data())) : kZelError_None;
}

// The recipe as it is stored; without its rating unless the file has no better place for it.
Bytes Serialise(const CZelRecipe& recipe, bool withRating) {
  auto copy = recipe.Clone();
  auto& stored = *zel::As<CZelRecipe>(copy.get());
  if (!withRating) (void)stored.ResetProperty(kZelPropertyRating);
  auto stream = zel::MakeZel<CZelMemoryStream>();
  zel::Check(stored.Write(*stream));
  const auto bytes = stream->view().span();
  return {bytes.begin(), bytes.end()};
}

void CheckRoom(const std::u16string& path, size_t recipeSize) {
  uint64_t room = 0;
  zel::Check(GetFreeDiskSpaceForPath(CZelPath(path), &room));
  if (room < uint64_t{2} * recipeSize) throw CZelException(kZelError_DiskFull);
}

// Where a JPEG file was cut short, decoders would take the block for the rest of its picture; an end marker stops them.
Bytes EndMarkerFor(zel::ByteSource& photo, uint64_t end) {
  const bool ends = end >= 2 && photo.Get<uint16_t>(end - 2, zel::ByteOrder::Big) == 0xFFD9;
  return ends ? Bytes{} : Bytes{0xFF, 0xD9};
}

// A package file ends with data that every reader looks for there, so nothing may stand behind them for a moment: the
// whole file is written anew beside the old one.
void RewritePackage(const std::u16string& path, const Bytes& photo, const Bytes& block, bool inBox,
                    const CZelData& package) {
  zel::platform::ReplacementFile replacement;
  CheckSystem(replacement.Begin(path), kZelError_WriteFailed);
  {
    zel::SystemFile file;
    CheckSystem(file.Open(replacement.path(), FileAccess::ReadWrite), kZelError_WriteFailed);
    file.Write(0, photo);
    if (inBox) {
      zel::ReplaceOwnedBox(file, zel::kSettingsUserType, block);
    } else {
      file.Write(file.length(), block);
    }
    file.Write(file.length(), package.view());
    zel::ByteWriter size;
    file.Write(file.length(), size.Put(package.size()).bytes());
  }
  CheckSystem(replacement.Commit(), kZelError_WriteFailed);
}

// Where the file ends without its package data.
uint64_t EndWithout(const CZelData& package, zel::ByteSource& source) {
  const uint64_t length = source.length(), size = uint64_t{package.size()} + 4;
  if (length < size || source.Get<uint32_t>(length - 4, zel::ByteOrder::Little) != package.size()) return length;
  const Bytes found = source.ReadBlock(length - size, package.size());
  return std::equal(found.begin(), found.end(), package.data()) ? length - size : length;
}

}  // namespace

ZelError CZelRecipeFileIO::SetPropertyData(ZelPropertyID id, uint32_t, uint32_t, const void*) {
  return id == kZelPropertyOR3ParseRecord ? kZelError_None : kZelError_NotSupported;
}

ZelError CZelRecipeFileIO::ReadRecipeBlock(CZelRecipe& recipe) {
  return zel::Guarded([&] {
    if (fileKind_ == kZelFileKind_HEIF) return ReadFromHeif(recipe);
    zel::SystemFile file;
    CheckSystem(file.Open(path_, FileAccess::Read), kZelError_OpenFailed);
    zel::EditableFileSource source(file);
    if (HasBoxes()) {
      const auto box = ChildrenOf(source).block;
      return box ? ReadInto(recipe, source, zel::SettingsBlockAt(source, box->payload, box->payloadSize(), false))
                 : kZelError_DataMissing;
    }
    return ReadInto(recipe, source,
                    location_ ? zel::SettingsBlockAt(source, location_->offset, location_->length, HasAnyEnd())
                              : zel::FindSettingsBlock(source, source.length(), HasAnyEnd()));
  });
}

ZelError CZelRecipeFileIO::WriteRecipeBlock(CZelRecipe& recipe, const CZelData* package) {
  return zel::Guarded([&] {
    if (fileKind_ == kZelFileKind_HEIF) return WriteToHeif(recipe);
    const Bytes stored = Serialise(recipe, false);
    zel::SystemFile file;
    CheckSystem(file.Open(path_, FileAccess::ReadWrite), kZelError_OpenFailed);
    CheckRoom(path_, stored.size());

    zel::EditableFileSource source(file);
    const bool isPackage = package && package->size() != 0;
    const uint64_t end = isPackage ? EndWithout(*package, source) : source.length();
    if (HasBoxes()) {
      const OwnedChildren old = ChildrenOf(source);
      const auto oldBlock =
          old.block ? zel::SettingsBlockAt(source, old.block->payload, old.block->payloadSize(), false) : std::nullopt;
      const Bytes records = oldBlock ? zel::ReadOtherRecords(source, *oldBlock) : Bytes{};
      const Bytes content = MakeBlockBox(old.others, zel::MakeSettingsBlock(stored, records, zel::kJpegEnd));
      if (isPackage) {
        const Bytes photo = source.ReadBlock(0, end);
        file.Close();
        RewritePackage(path_, photo, content, true, *package);
      } else {
        zel::ReplaceOwnedBox(file, zel::kSettingsUserType, content);
      }
    } else {
      const auto old = zel::FindSettingsBlock(source, end, HasAnyEnd());
      zel::BlockEnd endBytes = zel::kJpegEnd;
      if (old) {
        endBytes = old->end;
      } else if (HasAnyEnd()) {  // an ORW file ends with the same bytes as before
        if (end < endBytes.size()) return kZelError_ReadPastEnd;
        source.Read(end - endBytes.size(), endBytes.data(), endBytes.size());
      }
      const Bytes records = old ? zel::ReadOtherRecords(source, *old) : Bytes{};
      Bytes block = zel::MakeSettingsBlock(stored, records, endBytes);
      if (!old && fileKind_ == kZelFileKind_JPEG) {
        const Bytes marker = EndMarkerFor(source, end);
        block.insert(block.begin(), marker.begin(), marker.end());
      }
      if (isPackage) {
        const Bytes photo = source.ReadBlock(0, old ? old->tail : end);
        file.Close();
        RewritePackage(path_, photo, block, false, *package);
      } else {
        zel::ReplaceSettingsBlock(file, old, block);
      }
    }
    (void)recipe.ResetProperty(kZelPropertyRating);
    return kZelError_None;
  });
}

ZelError CZelRecipeFileIO::ReadFromHeif(CZelRecipe& recipe) {
  const auto reader = zel::HeifReader::Open(path_);
  if (!reader) return kZelError_ImageFileNotOpened;
  const Bytes packet = reader->XmpPacket(), block = reader->RecipeBlock();
  zel::MemorySource source(block);
  const ZelError error = ReadInto(recipe, source, zel::SettingsBlockAt(source, 0, block.size(), false));
  const auto rating = zel::ReadXmpRating({reinterpret_cast<const char*>(packet.data()), packet.size()});
  if (error == kZelError_None && rating) (void)recipe.Set(zel::prop::Rating, static_cast<int32_t>(*rating));
  return error;
}

ZelError CZelRecipeFileIO::WriteToHeif(CZelRecipe& recipe) {
  const auto reader = zel::HeifReader::Open(path_);
  if (!reader) return kZelError_ImageFileNotOpened;
  CheckRoom(path_, Serialise(recipe, true).size());

  // Other programs look for the rating in the XMP packet. Where that cannot take it, it stays with the settings.
  bool ratingIsStored = false;
  int32_t rating = 0;
  if (recipe.Get(zel::prop::Rating, &rating) == kZelError_None) {
    const Bytes packet = reader->XmpPacket();
    const std::optional<std::string> changed =
        packet.empty()
            ? zel::ZelMakeXmpRatingPacket(rating)
            : zel::ZelReplaceXmpRating({reinterpret_cast<const char*>(packet.data()), packet.size()}, rating);
    ratingIsStored = changed && reader->ReplaceXmpPacket({changed->data(), changed->size()});
  }
  const Bytes block = zel::MakeSettingsBlock(Serialise(recipe, !ratingIsStored), {}, zel::kJpegEnd);
  if (!reader->StoreRecipeBlock(block)) return kZelError_WriteFailed;
  if (ratingIsStored) (void)recipe.ResetProperty(kZelPropertyRating);
  return kZelError_None;
}
