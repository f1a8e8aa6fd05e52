#include "imageserver/develop/decode_source.h"

#include "imageserver/develop/source_key.h"
#include "imageserver/open/seen_picture.h"
#include "pipeline/develop_server.h"
#include "property/image_area_record.h"
#include "run/tables/preparation.h"

namespace zel {
namespace {

ZelRef<CZelPropertyServer> RunForDecoding(const PhotoState& photo, CZelRecipe& settingsForDecoding,
                                          const CZelProcessImageInfo::Values& wanted, uint32_t halvings) {
  ZelImageAreaRecord area{};
  if (photo.parse->Get(prop::ImageArea, &area) != kZelError_None) throw CZelException(kZelError_NotAnImage);
  if (area.validWidth == 0 || area.validHeight == 0)
    throw CZelException(kZelError_NullPointer);  // as other requests answer for a picture without a size
  CZelPropertyServer::Source layers;
  layers.stream = photo.stream.get();
  layers.memory = &settingsForDecoding;  // in the place of the memory and the file recipe
  layers.atCapture = photo.atCapture.get();
  layers.defaults = photo.defaults.get();
  layers.parse = photo.parse.get();
  layers.lensData = photo.cameraParameterData;
  const RunValues values{
      .sequenceType = kZelProcessSequenceType_Decode,
      .requestedSequenceType = kZelProcessSequenceType_Decode,
      .sourceRect = {0, 0, static_cast<int32_t>(area.validWidth), static_cast<int32_t>(area.validHeight)},
      .outputSize = {area.validWidth, area.validHeight},
      .threadPriority = wanted.threadPriority.value_or(kUsualPriority),
      .developThreadCount = ThreadCountOf(wanted),
      .sourceHalvings = halvings};
  auto run = MakeZel<CZelPropertyServer>(layers, values);
  run->SetAttachedObject(photo.specialPluginObject.get());
  PrepareForDecoding(*run->processData(), *run, photo.model.get());
  return run;
}

// For files whose decoder takes the size from the file itself, where another program can have put another picture. RAW
// decoders go by the areas that the photo knows.
void CheckSize(const CZelImage& picture, const PhotoState& photo, uint32_t halvings) {
  const ZelImageAreaRecord area = photo.parse->Require(prop::ImageArea);
  const auto isHalved = [&](uint32_t side, uint32_t whole) {  // rounded down or up, as decoders do
    return side == whole >> halvings || side == (whole + (1u << halvings) - 1) >> halvings;
  };
  if (!isHalved(picture.ValidWidth(), area.validWidth) || !isHalved(picture.ValidHeight(), area.validHeight))
    throw CZelException(kZelError_NotAnImage);
}

}  // namespace

Source DecodeSource(PhotoMoment& photo, const ZelDevelopRequest& request, const ProgressTarget& progress,
                    uint32_t halvings) {
  Source source;
  const auto settings = SettingsForDecoding(LayersOf(photo, request));
  if (photo.modes.memoryCacheLevel != 0) {
    source.store = photo.kept.decoded;
    source.key = SourceKeyOf(*settings, *photo.parse);
    source.picture = source.store->Find(source.key, /*slot=*/halvings);
    if (source.picture) return source;
  }
  RequireSeenPicture(photo);
  const auto run = RunForDecoding(photo, *settings, request.wanted(), halvings);
  run->progress = progress;
  const auto decoder = ZelCreateDevelopServer(run, photo.model);
  if (!decoder) throw CZelException(kZelError_OutOfMemory);
  const ZelError error = decoder->DecodeWholeSource(source.picture);
  // Another program moved the picture while it was read. Whatever came of that, an error too, does not count: once
  // more, from the place that the photo knows by now.
  if (PictureHasMoved(photo)) return DecodeSource(photo, request, progress, halvings);
  if (error != kZelError_None) {
    NoteDecodeFailure(photo, *run);
    throw CZelException(error);
  }
  if (!photo.facts.isRaw()) CheckSize(*source.picture, photo, halvings);
  source.picture->workingCopy = source.store ? 0 : 1;  // 1: the develop may change it
  if (source.store) source.store->Keep(source.key, source.picture, /*slot=*/halvings);
  return source;
}

void NoteDecodeFailure(PhotoState& photo, CZelPropertyServer& run) {
  if (run.GetOr(prop::RunDecodeFailed, 0) == 1) EnsureProcessData(photo).SetIfHeld(prop::RunDecodeFailed, 1);
}

}  // namespace zel
