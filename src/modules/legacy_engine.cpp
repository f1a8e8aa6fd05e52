/*
 * Runs the legacy engine for the cameras it supports. Loading fills one table of engine functions,
 * opens the shared handle list and registers a function that sets up parse data; unloading undoes
 * this in reverse. A CZel3EngineModel has the engine open its stream and passes that file handle
 * along with later requests. For pictures it first creates an image of the right layout, lets the
 * engine write into it through Fill, and hands it out once the engine has succeeded and the layout
 * is unchanged.
 */
#include "modules/legacy_engine.h"

#include <optional>
#include <tuple>

#include "camera/model_table.h"
#include "camera/request_names.h"
#include "container/orw_heap.h"
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "modules/own_module.h"
#include "os/module_table.h"
#include "property/property_container.h"

using namespace zel;

namespace {

constexpr uint32_t kDecoded = 4;  // the step kind of decoded pictures

struct Entries {
  decltype(&Z3EInitialize) initialize;
  decltype(&Z3ETerminate) terminate;
  decltype(&Z3ESetImageHandler) setImageHandler;
  decltype(&Z3EIsSupportModel) supports;
  decltype(&Z3ECreateZel3ImageServer) openFile;
  decltype(&Z3ECreateZel3ImageServerWithMemory) openMemory;
  decltype(&Z3EReleaseZel3ImageServer) release;
  decltype(&Z3EGetPropertyData) getPropertyData;
  decltype(&Z3EGetDevelopPropertyData) getDevelopPropertyData;
  decltype(&Z3EProcessImage) processImage;
  decltype(&Z3ESetupParseData) setupParseData;
};
// One name for each member of Entries, in the same order, because FillTable is given nothing else
// to match them by.
constexpr const char* kNames[] = {"Z3EInitialize",
                                  "Z3ETerminate",
                                  "Z3ESetImageHandler",
                                  "Z3EIsSupportModel",
                                  "Z3ECreateZel3ImageServer",
                                  "Z3ECreateZel3ImageServerWithMemory",
                                  "Z3EReleaseZel3ImageServer",
                                  "Z3EGetPropertyData",
                                  "Z3EGetDevelopPropertyData",
                                  "Z3EProcessImage",
                                  "Z3ESetupParseData"};

std::optional<Entries> engine;  // changes at start and end only

// Shared by the ModuleHandle of every CZel3EngineModel, whose destructor locks the mutex in here.
// The list is therefore allocated once and not deleted.
OpenHandles& Files() {
  static auto& files = *new OpenHandles;  // photos may outlive static objects
  return files;
}

// The way into the engine for the model object's requests. It tests `engine` each time, since a
// photo may outlive the engine; after unloading, the answer is kZelError_ModuleMissing instead of
// a call through an empty table.
template <class Entry, class... Arguments>
ZelError Call(Entry Entries::*entry, Arguments... arguments) {
  return engine ? static_cast<ZelError>((*engine.*entry)(arguments...)) : kZelError_ModuleMissing;
}

// Works through a temporary model object: its constructor opens the stream in the engine, and its
// destructor gives the handle back when the statement ends.
ZelError SetupOrwParseData(uint32_t model, CZelStream& stream, CZelPropertyContainer& data) {
  return MakeZel<CZel3EngineModel>(model, stream)->SetupParseData(data);
}

// Taken before and after the engine's call in Fill, and compared there member by member.
auto LayoutOf(const CZelImage& image) {
  return std::tuple(image.width, image.height, image.colorModel, image.pixelOrder, image.bitsPerSample);
}

ZelRef<CZelImage> MakeMosaic(tagZelSize size, std::optional<tagZelSize> allocated) {
  auto mosaic = CZelImage::Create(size, kZelColorModel_Mosaic, kZelPixelOrder_Interleaved, false, 16, allocated);
  mosaic->imageSource = kZelImageSrc_FullView;
  mosaic->SetProcessedProcType(kDecoded);
  return mosaic;
}

// The comparison is exact. A scale that is merely close to one of the four, for instance because a
// width was rounded, counts as kZelProcessRatio_Unknown.
uint32_t RatioOfScale(double scale) {
  for (const kZelProcessRatio ratio :
       {kZelProcessRatio_Full, kZelProcessRatio_Half, kZelProcessRatio_Quarter, kZelProcessRatio_Eighth})
    if (scale == ZelProcessRatioScale(ratio)) return ratio;
  return kZelProcessRatio_Unknown;
}

}  // namespace

void zel::LoadLegacyEngine() {
  auto module = LoadOwnModule(u"Zel3Engine.so");
  Entries found;
  if (!os::FillTable(module, kNames, found)) return;
  module.Keep();
  found.initialize();
  // `engine` must be set before the next two lines: handles and the parse-data function both lead
  // to calls through it.
  engine = found;
  Files().Open(found.release);
  SetLegacyParseDataSetup(&SetupOrwParseData);
}

void zel::UnloadLegacyEngine() {
  if (!engine) return;
  // The order matters. First no new parse-data setup can begin, then Close gives the open files
  // back while the engine still runs, and then the engine ends. Giving handles back after
  // terminate would call into an engine that has stopped.
  SetLegacyParseDataSetup(nullptr);
  Files().Close();
  engine->terminate();
  engine.reset();
}

// False without an engine, when the question itself fails, and when the engine answers 0.
bool zel::LegacyEngineSupports(uint32_t model) {
  uint32_t supported = 0;
  return engine && engine->supports(GetModelIndex(model), &supported) == 0 && supported != 0;
}

void ZelZ3ESetImageHandler(Z3EGetData getData, Z3EGetSize getSize, Z3EGetState getState,
                           Z3EGetDetailInformation getDetail, Z3EGetBufferPointer getPointer, Z3ESetData setData) {
  if (engine) engine->setImageHandler(getData, getSize, getState, getDetail, getPointer, setData);
}

// `stream_` is declared before `file_`, so it is destroyed after it: the engine's file is given
// back while the memory it may read still exists. Keep that order in the header.
CZel3EngineModel::CZel3EngineModel(uint32_t model, CZelStream& stream)
    : CZelModelObject(-1, model), stream_(ZelRef<CZelStream>::Retain(&stream)), file_(Files()) {
  const uint32_t index = GetModelIndex(model);
  // A file stream with a path is opened by its path, a memory stream by its bytes. For other
  // streams, or when the engine fails to open the file, `file_` stays null, and the constructor
  // reports nothing; later requests then pass null as the file.
  if (const auto* file = As<CZelFileStream>(&stream); file && !file->GetPath().IsEmpty()) {
    file_.Fill([&](void** handle) { return Call(&Entries::openFile, index, file->GetPath().GetString(), handle); });
  } else if (const auto* memory = As<CZelMemoryStream>(&stream)) {
    const ByteView bytes = memory->view();
    file_.Fill([&](void** handle) {
      return Call(&Entries::openMemory, index, bytes.data(), static_cast<uint32_t>(bytes.size()), handle);
    });
  }
}

ZelRef<CZelObject> CZel3EngineModel::Clone() const { return MakeZel<CZel3EngineModel>(GetModelId(), *stream_); }

// Passes null for the file, because these properties depend on the model alone. The index from the
// caller is not handed on.
ZelError CZel3EngineModel::GetGlobalPropertyData(ZelPropertyID id, uint32_t, uint32_t size, void* data) {
  return Call(&Entries::getPropertyData, nullptr, id, GetModelIndex(GetModelId()), size, data);
}

ZelError CZel3EngineModel::GetDevelopPropertyData(CZelObject& source, ZelPropertyID id, uint32_t index, uint32_t size,
                                                  void* data) {
  return Call(&Entries::getDevelopPropertyData, file_.get(), HandleOf(&source), id, index, size, data);
}

ZelError CZel3EngineModel::SetupParseData(CZelObject& parseData) {
  return Call(&Entries::setupParseData, file_.get(), HandleOf(&parseData));
}

// `image` tells its source and level. The engine can change all of it, so its layout is checked behind that.
ZelError CZel3EngineModel::Fill(ZelRef<CZelImage> image, CZelObject& propertyServer, kZelProcessSequenceType sequence,
                                tagZelRect rect, CZelImage* input, ZelRef<CZelImage>& output) const {
  // Remembered before the call, because the engine gets a handle to the image itself. Were the
  // layout to change, later code would read the samples with the wrong size or depth.
  const auto layout = LayoutOf(*image);
  const ZelError error =
      Call(&Entries::processImage, file_.get(), HandleOf(&propertyServer), image->imageSource, sequence,
           image->processLevel, &rect, tagZelSize{image->width, image->height}, HandleOf(input), HandleOf(image.get()));
  if (error == kZelError_Stopped) return kZelError_NotInitialized;  // only a host may stop a develop
  if (error != kZelError_None) return error;
  if (LayoutOf(*image) != layout) return kZelError_InvalidObject;
  // Reached on success alone, so `output` stays as the caller left it after an error; both callers
  // set it to null first.
  image->SetValidRect(0, 0, image->width, image->height);
  image->workingCopy = 1;
  output = std::move(image);
  return kZelError_None;
}

ZelError CZel3EngineModel::ProcessImage(CZelObject& propertyServer, kZelImageSrc source,
                                        kZelProcessSequenceType sequence, kZelProcessLV level, tagZelRect rect,
                                        tagZelSize size, CZelImage* input, ZelRef<CZelImage>& output) {
  output = nullptr;
  // The width of `rect` is the divisor of the scale below, so 0 is refused here.
  if (rect.width == 0) return kZelError_NullPointer;
  const bool fullView = source == kZelImageSrc_FullView;
  ZelRef<CZelImage> image;
  // Decoding the full view yields a mosaic of 16 bits. Every other request yields planar colour,
  // with the RGBPlus model for the full view at the first level and plain RGB otherwise.
  if (fullView && sequence == kZelProcessSequenceType_Decode) {
    image = MakeMosaic(size, {});
  } else {
    const uint32_t colours = fullView && level == kZelProcessLV_1st ? kZelColorModel_RGBPlus : kZelColorModel_RGB;
    image = CZelImage::Create(size, colours, kZelPixelOrder_Planar, true, 16);
    image->imageSource = source;
    // Output width over the width of the part taken from the source: 1500 from a `rect` 6000 wide
    // gives 0.25. RatioOfScale then looks for the ratio with exactly this scale.
    image->scale = static_cast<double>(size.width) / static_cast<uint32_t>(rect.width);
    image->processRatio = RatioOfScale(image->scale);
  }
  // Set before Fill, which reads the level from the image to tell the engine.
  image->processLevel = level;
  return Fill(std::move(image), propertyServer, sequence, rect, input, output);
}

ZelError CZel3EngineModel::DecodeRawToImage(CZelObject& propertyServer, tagZelSize size, tagZelSize allocated,
                                            ZelRef<CZelImage>& output) {
  output = nullptr;
  const tagZelRect whole{0, 0, static_cast<int32_t>(size.width), static_cast<int32_t>(size.height)};
  return Fill(MakeMosaic(size, allocated), propertyServer, kZelProcessSequenceType_Decode, whole, nullptr, output);
}
