// Package files, which carry camera and lens data beside their settings; lens data of the host; RAW movies.
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <vector>

#include "base/debug_print.h"
#include "container/recipe_file.h"
#include "container/settings_block.h"
#include "container/stream_source.h"
#include "core/blob.h"
#include "core/file_stream.h"
#include "engine/core.h"
#include "engine/handles.h"
#include "engine/property_access.h"

#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/refresh.h"
#include "imageserver/services/services.h"
#include "imageserver/settings/recipes.h"
#include "lens/restoration/data_files.h"
#include "property/process_wide.h"
#include "property/setting_rules.h"

using namespace zel;

namespace {

// Another program may hold the file for a moment: some two seconds are given to it.
template <class Work>
ZelError Patiently(Work&& work) {
  constexpr int kAttempts = 21;
  ZelError error = kZelError_None;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    if (attempt) std::this_thread::sleep_for(std::chrono::milliseconds(100));
    error = Guarded(work);
    if (error != kZelError_SharingViolation) break;
  }
  return error;
}

// A photo can neither be read nor changed while the file is held, so this comes before it is opened.
ZelError WaitForFile(CZelStream& stream) {
  return Patiently([&] {
    const OpenScope open(stream);
    return kZelError_None;
  });
}

// Null for a stream that is no OR3 file: behind any other photo the block of a package would hide the settings.
ZelRef<CZelImageServer> OpenPackage(CZelStream& package) {
  ZelRef<CZelImageServer> server;
  uint32_t kind = kZelFileKind_Unknown;
  const ZelError error = Guarded([&] {
    server = MakeZel<CZelImageServer>(&package);
    server->facts.package = true;  // whatever its name
    return server->Get(prop::FileKind, &kind);
  });
  return error == kZelError_None && kind == kZelFileKind_OR3 && server->filePath() ? server : nullptr;
}

// The block of a package that is finished a second time makes room for the new one: behind two, no settings are stored.
std::vector<uint8_t> ReadWithoutBlock(CZelStream& package) {
  const OpenScope open(package);
  StreamSource source(package);
  const uint64_t length = source.length();
  const uint64_t block = uint64_t{4} + source.Get<uint32_t>(std::max<uint64_t>(length, 4) - 4, ByteOrder::Little);
  const bool finished = block < length && FindSettingsBlock(source, length - block, false);
  return source.ReadBlock(0, finished ? length - block : length);
}

ZelError CommitPatiently(CZelImageServer& server, CZelStream& stream) {
  return Patiently([&] {
    const ZelError error = zel::CommitRecipeToStream(server, stream);
    if (error != kZelError_None) ZelDebugPrint("CommitRecipe error : 0x%08X\n", static_cast<uint32_t>(error));
    return error;
  });
}

ZelError SetObject(CZelImageServer& server, ZelPropertyID id, CZelObject* object) {
  return ZelSetPropertyDataImpl(server, id, 0, sizeof(void*), object);
}

// Writes the current value into the settings of the photo, so that the package keeps it.
void FixValue(CZelImageServer& server, ZelPropertyID id) {
  const uint32_t size = FindPropertyType(id)->bytes;
  uint8_t value[8];
  if (ZelGetPropertyDataImpl(server, id, 0, size, value) == kZelError_None)
    IfPossible(ZelSetPropertyDataImpl(server, id, 0, size, value));
}

// Null when there are none for the lens.
ZelRef<CZelData> RestorationDataOf(const PhotoLayers& photo) {
  return photo.parse ? SetupRestorationDataFile(*photo.parse) : nullptr;
}

ZelError SetLensData(Published<CZelData>& place, const void* data, uint32_t size) {
  if (!data && size) return kZelError_NullPointer;
  auto blob = size ? CZelData::CreateFrom(data, size, kZelValueType_Record) : CZelData::CreateEmpty();
  const bool stored = blob && blob->size();
  place.Set(std::move(blob));
  return stored ? kZelError_None : kZelError_OutOfMemory;
}

}  // namespace

ZelError CZelCore::SetupQIPFile(const ZelWChar* path) {
  if (!path) return kZelError_NullPointer;
  auto stream =
      ZelNewFileStream(ViewOf(path), CZelFileStream::Creation::OpenExisting, CZelFileStream::Access::ReadWrite);
  Check(WaitForFile(*stream));
  const auto server = OpenPackage(*stream);
  if (!server) return kZelError_NoPackageServer;
  if (const auto camera = ZelGetCameraParameterData())
    IfHeld(SetObject(*server, kZelPropertyCameraParameterData, camera.get()));

  uint32_t restoration = 0;
  IfPossible(ZelGetPropertyStateImpl(*server, prop::RestorationAmount, &restoration));
  if (restoration == 1) {
    if (const auto data = RestorationDataOf(*server)) {
      IfHeld(SetObject(*server, kZelPropertyRestorationData, data.get()));
    } else if (!server->file || !server->file->HasValue(kZelPropertyRestorationFilter)) {
      // Nothing tells the blur of the lens, neither here nor in the saved settings.
      IfPossible(ZelSetPropertyStateImpl(*server, prop::RestorationAmount, 0));
    }
  }
  FixValue(*server, kZelPropertyColorSpace);
  for (const ZelPropertyID id : kDetailSettings) FixValue(*server, id);
  Check(ZelSetPropertyStateImpl(*server, prop::PackagePlanes, 1));
  ChooseFullRawSize(*server);
  return CommitPatiently(*server, *stream);
}

ZelError CZelCore::OutputQIPFromCVXData(uint64_t, ZelHandle restorationHandle, ZelHandle packageHandle) {
  if (!restorationHandle || !packageHandle) return kZelError_NullPointer;
  return On<CZelStream>(restorationHandle, [&](CZelStream& restoration) {
    return On<CZelStream>(packageHandle, [&](CZelStream& package) {
      Check(WaitForFile(package));
      const auto server = OpenPackage(package);
      if (!server) return kZelError_NoPackageServer;
      const auto nothing = CZelData::CreateEmpty();
      IfHeld(SetObject(*server, kZelPropertyCameraParameterData, nothing.get()));
      IfHeld(SetObject(*server, kZelPropertyRestorationData, nothing.get()));
      Check(CommitPatiently(*server, package));

      const OpenScope openRestoration(restoration);
      uint64_t length = 0;
      Check(restoration.GetLength(&length));
      if (!length || length > UINT32_MAX) return kZelError_OutOfMemory;
      const auto data = CZelData::Create(static_cast<uint32_t>(length));
      if (!data) return kZelError_OutOfMemory;
      Check(restoration.Seek(0, CZelStream::Origin::Begin));
      Check(ReadExactly(restoration, length, data->data()));
      return Patiently([&] {
        const LockScope scope(*server->fileUse->lock);
        RewritePackage(server->filePath()->view(), ReadWithoutBlock(*server->stream), *data);
        return kZelError_None;
      });
    });
  });
}

ZelError CZelCore::SetQMLensData(const void* data, uint32_t size) {
  return SetLensData(GetProcessWide().qmLensData, data, size);
}

ZelError CZelCore::SetCVXLensData(const void* data, uint32_t size) {
  return SetLensData(GetProcessWide().cvxLensData, data, size);
}

ZelError CZelCore::CreateRawMovieParam(ZelHandle imageServer, ZelRawMovieFrame, uint32_t blockCount,
                                       const uint32_t* blockTypes, const uint32_t* blockSizes, void* const* blocks,
                                       void** record, uint32_t* size) {
  if (!imageServer || !record || !size) return kZelError_NullPointer;
  return OnServer(imageServer, [&](CZelImageServer& server) {
    Check(zel::PrepareRawMovieFrame(server, blockCount, blockTypes, blockSizes, blocks));
    return zel::CreateRawMovieParam(server, record, size);
  });
}

// The record and the blocks to which its last words point were allocated one by one.
ZelError CZelCore::ReleaseRawMovieParam(void* record, uint32_t size) {
  constexpr size_t kSize = 5280, kBlocks = 24;
  if (!record || size != kSize) return kZelError_NullPointer;
  void* blocks[kBlocks];
  std::memcpy(blocks, static_cast<uint8_t*>(record) + kSize - sizeof blocks, sizeof blocks);
  for (void* block : blocks) std::free(block);
  std::free(record);
  return kZelError_None;
}
