/*
 * Drives the C interface for one opened photo and turns its answers into pictures and codes that
 * can be compared. An edit writes what the setting needs, then its value, then its switch, and
 * stops at the first error. A develop works out rectangle, size and quality, takes one call or two
 * levels according to the road, and reads the result into sixteen-bit samples. Edits and develops
 * are entered in one log, so that a failure can print what came before it. A retouched photo is
 * painted, saved and opened again before a test gets it.
 */
#include "tests/api/laws/host.h"
#include "base/bytes.h"
#include "base/fpoint.h"
#include "base/geometry.h"

#include <optional>

namespace zel::test::laws {
namespace {

std::string NameOf(ZelPropertyID id) {
  const auto setting = std::ranges::find(Settings(), id, &Setting::id);
  return setting != Settings().end() ? setting->name : (testing::Message() << "0x" << std::hex << id).GetString();
}

bool IsSwitched(ZelPropertyID id) {
  const auto setting = std::ranges::find(Settings(), id, &Setting::id);
  return setting != Settings().end() && setting->switched;
}

std::optional<Value> Read(ZelHandle server, const Setting& setting) {
  // The first listed value lends a buffer of the right length and is then overwritten, so a
  // setting must list at least one value.
  Value value = setting.values.front();
  const auto size = static_cast<uint32_t>(value.bytes.size());
  if (ZelGetPropertyData(server, setting.id, 0, size, value.bytes.data()) != kZelError_None) return {};
  // Only the length decides: four bytes are read as uint32_t and eight as double, and other
  // lengths keep their raw bytes.
  if (size == sizeof(uint32_t)) return LoadAs<uint32_t>(value.bytes.data());
  if (size == sizeof(double)) return LoadAs<double>(value.bytes.data());
  value.text = "as read";
  return value;
}

}  // namespace

Picture Picture::Of(ZelHandle image) {
  ZelImageDetail detail{};
  const ZelError error = ZelGetImageDetailInformation(image, &detail);
  EXPECT_EQ(error, kZelError_None);
  if (error != kZelError_None) return {error, 0, 0, 0, {}};
  Picture picture{kZelError_None, static_cast<int32_t>(detail.validWidth), static_cast<int32_t>(detail.validHeight),
                  detail.colorSpace, std::vector<uint16_t>(size_t{detail.validWidth} * detail.validHeight * 3)};
  Handle stream;
  const auto bytes = static_cast<uint32_t>(picture.samples.size() * sizeof(uint16_t));
  EXPECT_EQ(ZelCreateMemoryStreamFromPointer(picture.samples.data(), bytes, &stream), kZelError_None);
  // bytes / height is the length of a row without padding: 300 x 200 pixels make 360000 bytes,
  // 1800 of them in a row. At() and AreSame() count on rows that follow each other directly.
  EXPECT_EQ(ZelOutputImageToStream(image, kZelImageType_RGB16, bytes / detail.validHeight, stream), kZelError_None);
  return picture;
}

testing::AssertionResult AreSame(const Picture& a, const Picture& b) {
  if (!a || !b) {
    ADD_FAILURE() << "codes " << a.error << " and " << b.error << " in the place of two pictures";
    return testing::AssertionFailure();
  }
  if (a.width != b.width || a.height != b.height)
    return testing::AssertionFailure() << a.width << " x " << a.height << " and " << b.width << " x " << b.height;
  if (a.colorSpace != b.colorSpace)
    return testing::AssertionFailure() << "colour spaces " << a.colorSpace << " and " << b.colorSpace;
  const auto [first, second] = std::ranges::mismatch(a.samples, b.samples);
  if (first == a.samples.end()) return testing::AssertionSuccess();
  // Sample 3001 of a picture 300 wide lies in pixel 1000, which is reported as 100, 3.
  const auto pixel = (first - a.samples.begin()) / 3;
  return testing::AssertionFailure() << *first << " and " << *second << " at " << pixel % a.width << ", "
                                     << pixel / a.width;
}

ZelError Host::Note(const std::string& call, ZelError answer) {
  calls_ += "\n  " + call + (answer == kZelError_None ? "" : " -> " + std::to_string(answer));
  return answer;
}

// The value goes in before the switch, and a refused value leaves the switch as it was. The code
// returned is the first that failed.
ZelError Host::Write(ZelPropertyID id, const Value& value, bool switchOn) {
  const ZelError error =
      Note(NameOf(id) + " = " + value.text,
           ZelSetPropertyData(server(), id, 0, static_cast<uint32_t>(value.bytes.size()), value.bytes.data()));
  return error != kZelError_None || !switchOn ? error : Note("switch it on", ZelSetPropertyState(server(), id, 1));
}

// Writes in the listed order and stops at the first refusal, so earlier needs may already be
// written. The needs of a need are not followed: they have to be listed in the setting itself.
ZelError Host::WriteNeeds(const Setting& setting) {
  for (const auto& [id, value] : setting.needs)
    if (const ZelError error = Write(id, value, IsSwitched(id)); error != kZelError_None) return error;
  return kZelError_None;
}

ZelError Host::Write(const Setting& setting, const Value& value) {
  const ZelError error = WriteNeeds(setting);
  return error != kZelError_None ? error : Write(setting.id, value, setting.switched);
}

// Soft and gentle: at other sizes and angles an edge may lie a pixel further, and the laws compare pixels.
void Host::Retouch() {
  Handle picture, pictures, adjusted;
  const auto call = [](ZelError answer) { EXPECT_EQ(answer, kZelError_None); };
  call(ZelProcessImageEx(server(), kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                         nullptr, &picture));
  call(ZelCreateImageArray(&pictures));
  call(ZelAddImageArrayItem(pictures, picture));
  call(ZelStartCopyStampProcessEx(server(), 1));
  call(Set(server(), kZelPropertyPartAdjustmentBrightness, 25.0));
  call(ZelApplyPartStamp(server(), pictures, &adjusted, {}, {230, 170}));
  call(ZelEndCopyStampProcess(server()));
  call(ZelStartCopyStampProcess(server()));
  call(ZelSetCopyStampMask(server(), 0, 48));
  call(ZelApplyCopyStamp(server(), picture, {240, 168}, {80, 160}));
  // The source comes first, then the target. This stamp copies from (80, 160), where the one
  // before has just painted, so the picture depends on the order of the strokes.
  call(ZelApplyCopyStamp(server(), picture, {80, 160}, {160, 80}));
  call(ZelApplyCopyStamp(server(), picture, {160, 100}, {24, 200}));  // beside a corner, which straightening empties
  call(ZelEndCopyStampProcess(server()));
  call(ZelCommitRecipe(server()));
  opened_.Open(photo.fileName);
}

// The revert is for the whole recipe, so it has to come before the settings that a test wants to
// keep. On a photo without strokes nothing is called and earlier edits stay.
void Host::DropRetouching() {
  if (!photo.Has(kRetouched)) return;
  EXPECT_EQ(Note("revert to captured", ZelRevertRecipeToCaptured(server())), kZelError_None);
}

void Host::TakeSettingsOf(Host& other) {
  // When the other host has lost its strokes they go here as well, ahead of the loop, because a
  // later revert would undo what the loop writes.
  if (photo.Has(kRetouched) && Get<uint32_t>(other.server(), kZelPropertyCopyStampActive) == 0) DropRetouching();
  for (const Setting& setting : Settings()) {
    const auto wanted = photo.Has(setting.photos) ? Read(other.server(), setting) : std::nullopt;
    if (!wanted) continue;
    const auto own = Read(server(), setting);
    // Both stay 0 for a setting without a switch, so that the comparison below rests on its bytes
    // alone.
    uint32_t state = 0, ownState = 0;
    if (setting.switched) {
      EXPECT_EQ(ZelGetPropertyState(other.server(), setting.id, &state), kZelError_None);
      EXPECT_EQ(ZelGetPropertyState(server(), setting.id, &ownState), kZelError_None);
    }
    if (own && own->bytes == wanted->bytes && state == ownState) continue;
    // Written without switching it on. The state follows as a step of its own, so a value that is
    // switched off over there arrives here and stays off.
    EXPECT_EQ(Write(setting.id, *wanted), kZelError_None) << setting.name;
    if (!setting.switched) continue;
    EXPECT_EQ(Note("state " + std::to_string(state), ZelSetPropertyState(server(), setting.id, state)), kZelError_None);
  }
}

void Host::Reopen() {
  calls_ += "\n  close and open";
  opened_.Open(photo.fileName);
}

tagZelSize Host::Size(kZelImageSrc source) {
  // Indexed by the source, so the order must be that of kZelImageSrc.
  constexpr ZelPropertyID kSizes[] = {kZelPropertyTrimmedSize, kZelPropertyThumbnailSize, kZelPropertyPreviewSize,
                                      kZelPropertyDCFThumbnailSize};
  return Get<tagZelSize>(server(), kSizes[source]);
}

// As a viewer does it: the first level once for the whole sensor, the second for what is on the screen. Or both for a
// part, which the first level counts on the sensor. Composites are turned in the first level already, and have their
// size there.
Picture Host::DevelopInLevels(const Request& request, tagZelRect rect, tagZelSize size, ZelHandle info) {
  using Road = Request::Road;
  constexpr kZelProcessSequenceType kSequences[] = {
      kZelProcessSequenceType_FastPreview,         kZelProcessSequenceType_FastHalfPreview,
      kZelProcessSequenceType_FastPreviewForPrint, kZelProcessSequenceType_FastHalfPreviewForPrint,
      kZelProcessSequenceType_ExpComposite,        kZelProcessSequenceType_HDRComposite};
  // Only for roads from Preview on: a smaller one would wrap around and point outside the table.
  // The HDR composite is road 8 and Preview road 3, which gives entry 5.
  const auto sequence = kSequences[static_cast<size_t>(request.road) - static_cast<size_t>(Road::Preview)];
  const bool half = request.road == Road::HalfPreview || request.road == Road::HalfPrintPreview;
  constexpr auto kAsRecorded = static_cast<uint32_t>(-3);
  tagZelSize sensor{};
  EXPECT_EQ(ZelGetPropertyData(server(), kZelPropertyTrimmedSize, kAsRecorded, sizeof sensor, &sensor), kZelError_None);
  // The first level halves at most. At 1/4 it holds 1/2 and the second level does the rest, while
  // the half roads hold 1/2 whatever divisor is asked.
  const uint32_t divisor = half ? 2 : std::min(request.divisor, 2u);
  const bool composite = request.road >= Road::ExposureComposite;
  tagZelRect held = composite ? rect : Rect::Of({sensor.width, sensor.height}).Record();
  if (request.firstOfPart && !composite) {
    tagZelFRect part{};
    EXPECT_EQ(ZelConvertRecipeRectToAtCaptureRect(server(), ToFRect(rect), &part), kZelError_None);
    // Leaves a margin of 2 pixels in front and 3 behind. A part from 10 with width 20 gives left 8
    // and width 30 + 3 - 8 = 25, thus pixels 8 to 32. At the rim of the sensor the margin is cut
    // off below.
    const auto left = ToInt<int64_t>(part.x) - 2, top = ToInt<int64_t>(part.y) - 2;
    const Rect around{left, top, ToInt<int64_t>(part.x + part.width) + 3 - left,
                      ToInt<int64_t>(part.y + part.height) + 3 - top};
    held = around.Intersect(Rect::From(held)).Record();
  }
  const tagZelSize heldSize{static_cast<uint32_t>(held.width) / divisor, static_cast<uint32_t>(held.height) / divisor};
  Handle first, second;
  ZelError error = ZelProcessImageEx(server(), request.source, sequence, kZelProcessLV_1st, held,
                                     composite ? size : heldSize, info, &first);
  if (error == kZelError_None)
    error = ZelProcessImageWithImageEx(server(), first, sequence, kZelProcessLV_2nd, composite ? tagZelRect{} : rect,
                                       size, info, &second);
  return error == kZelError_None ? Picture::Of(second) : Picture{error, 0, 0, 0, {}};
}

Picture Host::Develop(const Request& request, ZelHandle info) {
  using Road = Request::Road;
  tagZelRect rect = request.part;
  if (rect.width == 0) {
    const tagZelSize whole = Size(request.source);
    rect = {0, 0, static_cast<int32_t>(whole.width), static_cast<int32_t>(whole.height)};
  }
  const tagZelSize size{static_cast<uint32_t>(rect.width) / request.divisor,
                        static_cast<uint32_t>(rect.height) / request.divisor};
  Handle own;
  if (!info) {
    EXPECT_EQ(ZelCreateProcessImageInfo(&own), kZelError_None);
    info = own;
  }
  const uint32_t quality = request.road == Road::FastDemosaic ? 1 : request.road == Road::FineDemosaic ? 4 : 2;
  // This is set on the caller's object too, so a quality chosen there is replaced by that of the
  // road.
  EXPECT_EQ(ZelSetDevelopQuality(info, quality), kZelError_None);

  Picture picture;
  if (request.road >= Road::Preview) {
    picture = DevelopInLevels(request, rect, size, info);
  } else {
    Handle image;
    // Passes request.part and not rect: the whole picture is asked for with an empty rectangle,
    // though its size was worked out from Size().
    picture.error = ZelProcessImageEx(server(), request.source, kZelProcessSequenceType_Normal, kZelProcessLV_All,
                                      request.part, size, info, &image);
    if (picture) picture = Picture::Of(image);
  }
  constexpr const char* kRoads[] = {"develop",      "develop fast",  "develop finely",     "preview",
                                    "half preview", "print preview", "half print preview", "exposure composite",
                                    "HDR composite"};
  testing::Message call;
  call << kRoads[static_cast<int>(request.road)] << " source " << request.source << " (" << rect.x << ", " << rect.y
       << ", " << rect.width << ", " << rect.height << ") at 1/" << request.divisor
       << (request.firstOfPart ? " from a part" : "");
  // A refused develop is noted and returned without failing the test, as the caller decides
  // whether a picture was due. Only a picture is held to the size asked for.
  if (Note(call.GetString(), picture.error) == kZelError_None) {
    EXPECT_TRUE(picture.width == static_cast<int32_t>(size.width) &&
                picture.height == static_cast<int32_t>(size.height))
        << picture.width << " x " << picture.height << " after" << calls_;
  }
  return picture;
}

}  // namespace zel::test::laws
