// The RAW size of a photo changes, and everything measured in pixels follows it there and back.
#include <array>
#include <map>

#include "imageserver/edits/raw_size_change.h"
#include "imageserver/open/refresh.h"
#include "property/combined_recipe.h"
#include "property/image_area_record.h"
#include "tests/imageserver/read_photo.h"

using namespace zel;
using namespace zel::test;

namespace {

using Bytes = std::vector<uint8_t>;

ZelRef<CZelImageServer> PhotoWithRawSizes() {
  Or3Options options;
  options.shot.width = 640;
  options.shot.height = 480;
  // The border names the first and last pixel, both included, hence 639 and 479 for 640 x 480.
  options.shot.border[0] = options.shot.border[1] = 0;
  options.shot.border[2] = 639;
  options.shot.border[3] = 479;
  auto photo = ReadPhoto(Or3Photo(options));
  // Set after reading, so the tests can change the size whatever the file itself would allow.
  photo->facts.rawSizes = true;
  return photo;
}

// Writing the code is just the request; Refresh carries it out, and the facts show the new code
// afterwards.
void SetRawSize(CZelImageServer& photo, uint32_t code) {
  ASSERT_EQ(photo.SetPropertyData(kZelPropertyRawSizeCode, 0, sizeof code, &code), kZelError_None);
  ASSERT_EQ(Refresh(photo), kZelError_None);
  ASSERT_EQ(photo.facts.rawSizeCode, code);
}

// Every value of a layer with its state, objects in their stored form.
std::map<ZelPropertyID, std::pair<uint32_t, Bytes>> Content(CZelPropertyContainer& layer) {
  std::map<ZelPropertyID, std::pair<uint32_t, Bytes>> content;
  for (const ZelPropertyID id : layer.GetIDsWithValue()) {
    // The entry is made before anything is read, so a value without bytes still counts as present
    // in the comparison.
    auto& [state, bytes] = content[id];
    (void)layer.GetPropertyState(id, &state);
    uint32_t type = 0, size = 0;
    // An object has no plain bytes to copy, so it is written to a memory stream and compared in
    // that form.
    if (auto* object = layer.GetObject<CZelCopyStampHistoryData>(id)) {
      const auto stream = MakeZel<CZelMemoryStream>();
      EXPECT_EQ(object->Write(*stream), kZelError_None);
      const auto view = stream->view().span();
      bytes.assign(view.begin(), view.end());
    } else if (layer.GetPropertySize(id, 0, &type, &size) == kZelError_None && size != 0) {
      bytes.resize(size);
      (void)layer.GetPropertyData(id, 0, size, bytes.data());
    }
  }
  return content;
}

void ExpectSame(CZelPropertyContainer& layer, const std::map<ZelPropertyID, std::pair<uint32_t, Bytes>>& before,
                const char* name) {
  const auto now = Content(layer);
  // Looks for values that were lost or changed, and the next loop for ones that were added. Asking
  // contains first matters because at throws for an id that is absent.
  for (const auto& [id, value] : before) EXPECT_TRUE(now.contains(id) && now.at(id) == value) << name << std::hex << id;
  for (const auto& [id, value] : now) EXPECT_TRUE(before.contains(id)) << name << " new " << std::hex << id;
}

constexpr ZelEditGeometry kEdit{{640, 480}, 0, 0, 0, -1, 0};

}  // namespace

TEST(RawSizeChange, ThereAndBackBringsEveryStoredValueBack) {
  const auto photo = PhotoWithRawSizes();
  photo->file = CreateMemoryRecipe(photo->facts);
  // Odd numbers on purpose: 101 halved to a whole number and doubled again gives 100 or 102, so
  // scaling back alone cannot pass this test.
  const std::array<int32_t, 8> offsets{101, 203, 5, 7, 11, 13, 17, 19};
  Put(*photo->parse, kZelPropertyLensCorrectionOffsets, offsets);
  photo->facts.recordedLensOffsets = offsets;
  Put(*photo->parse, kZelPropertyRecordedPixelPitch, uint32_t{4001});

  ZelGeometryParam trimming;
  ZelInitGeometryParam(&trimming);
  trimming.valid = 1;
  trimming.baseSize = trimming.rotatedSize = {640, 480};
  trimming.rect = {101, 33, 301, 203};
  trimming.orientation = 0;
  trimming.fineAngle = 0;
  Put(*photo->file, kZelPropertyGeometryRecord, trimming);

  const auto stamps = MakeZel<CZelCopyStampHistoryData>(tagZelSize{640, 480});
  stamps->AddCopyStampRecord(kEdit, 0, 31, {101, 41}, {203, 77}, {}, 1);
  CCopyStampPositionInfo spot = CCopyStampPositionInfo::Masked({55, 67}, 0, {}, {});
  Bytes cells(81, 127);
  // One cell differs from the rest, so the mask is not uniform and a mask that was scaled and not
  // restored would be noticed.
  cells[0] = 0;
  ASSERT_EQ(spot.EncodeBrushMask(cells, {9, 9}), kZelError_None);
  stamps->AddDustReductionRecord(kEdit, spot, 1);
  // One step back leaves two records with the current one at 0. The undone record must be scaled
  // and kept as well, or redo would be lost.
  stamps->MoveCurrent(CZelCopyStampHistoryData::Move::Undo);
  const auto strokes = MakeZel<CZelPartAdjustmentHistoryData>(tagZelSize{640, 480});
  strokes->AddPartAdjustmentRecord(kEdit, {301, 11}, 15, 80, 1);
  // Both recipes get the same history objects, and both must show them scaled exactly once: 101
  // becomes 50.5 and not 25.25.
  for (CZelRecipe* recipe : {photo->memory.get(), photo->file.get()}) {
    ASSERT_EQ(recipe->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, stamps.get()), kZelError_None);
    ASSERT_EQ(recipe->SetPropertyData(kZelPropertyPartAdjustmentHistory3, 0, 0, strokes.get()), kZelError_None);
  }
  // The first refresh settles the layers, so the snapshots below already hold whatever it adds and
  // differ later only through the size changes.
  SetRawSize(*photo, 1);
  const auto parse = Content(*photo->parse), memory = Content(*photo->memory), file = Content(*photo->file),
             captured = Content(*photo->atCapture);

  SetRawSize(*photo, 3);
  const auto area = Value<ZelImageAreaRecord>(*photo->parse, kZelPropertyImageArea);
  EXPECT_EQ(area.validWidth, 320u);
  EXPECT_EQ(area.validHeight, 240u);
  // Half as many pixels across the same width are twice as far apart: 4001 becomes 8002.
  EXPECT_EQ(Value<uint32_t>(*photo->parse, kZelPropertyPixelPitch), 8002u);
  EXPECT_EQ(Value<uint32_t>(*photo->parse, kZelPropertyRawSizeIndex), 2u);
  // The trimming was put into the file's recipe alone, and by now the recipe in memory has it too.
  const auto rescaled = Value<ZelGeometryParam>(*photo->memory, kZelPropertyGeometryRecord);
  EXPECT_EQ(rescaled.baseSize.width, 320u);
  // Trimming is kept in whole pixels with halves rounded up: 101 / 2 = 50.5 becomes 51, and 301 /
  // 2 = 150.5 becomes 151.
  EXPECT_EQ(rescaled.rect.x, 51);
  EXPECT_EQ(rescaled.rect.width, 151);
  for (CZelRecipe* recipe : {photo->memory.get(), photo->file.get()}) {
    const auto* history = recipe->GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory);
    ASSERT_TRUE(history);
    ASSERT_EQ(history->records().size(), 2u);
    EXPECT_EQ(history->current(), 0);
    EXPECT_EQ(history->imageSize().width, 320u);
    const CCopyStampPositionInfo& stamp = history->records()[0].positions[0];
    // Stamp positions keep their fraction, unlike the trimming, but the brush size is whole: 31 /
    // 2 = 15.5 becomes 16.
    EXPECT_EQ(stamp.source.x, 50.5);
    EXPECT_EQ(stamp.destination.y, 38.5);
    EXPECT_EQ(stamp.brushSize, 16u);
    const CCopyStampPositionInfo& repair = history->records()[1].positions[0];
    EXPECT_EQ(repair.brushSize, 2u);
    // A repair with a mask lies on whole pixels, so 55 / 2 = 27.5 becomes 27.
    EXPECT_EQ(repair.destination.x, 27);
    const auto* group = recipe->GetObject<CZelPartAdjustmentHistoryData>(kZelPropertyPartAdjustmentHistory3);
    ASSERT_TRUE(group);
    EXPECT_EQ(group->records()[0].positions[0].destination.x, 150.5);
  }

  // The way back goes through a third size, so rounding at one size must not feed into the next.
  // Doubling the trimmed 51 would give 102 and not the 101 that was stored.
  SetRawSize(*photo, 2);
  SetRawSize(*photo, 1);
  ExpectSame(*photo->parse, parse, "parse data ");
  ExpectSame(*photo->memory, memory, "memory ");
  ExpectSame(*photo->file, file, "file ");
  ExpectSame(*photo->atCapture, captured, "as shot ");
}

TEST(RawSizeChange, EditsMadeAtASmallSizeStayWhenItGrows) {
  const auto photo = PhotoWithRawSizes();
  SetRawSize(*photo, 3);
  // The history carries the size it was made at, which has to be that of the photo at this moment.
  // There is no larger original to return to, so growing doubles the numbers: 200 becomes 400 and
  // the brush 10 becomes 20.
  const auto stamps = MakeZel<CZelCopyStampHistoryData>(tagZelSize{320, 240});
  stamps->AddCopyStampRecord(kEdit, 0, 10, {100, 40}, {200, 80}, {}, 1);
  ASSERT_EQ(photo->memory->SetPropertyData(kZelPropertyCopyStampHistory, 0, 0, stamps.get()), kZelError_None);
  SetRawSize(*photo, 1);
  const auto* history = photo->memory->GetObject<CZelCopyStampHistoryData>(kZelPropertyCopyStampHistory);
  ASSERT_TRUE(history);
  EXPECT_EQ(history->records()[0].positions[0].destination.x, 400);
  EXPECT_EQ(history->records()[0].positions[0].brushSize, 20u);
}

TEST(RawSizeChange, StrangeSizesGiveNoStrangeNumbers) {
  const auto photo = PhotoWithRawSizes();
  ZelImageAreaRecord area = Value<ZelImageAreaRecord>(*photo->parse, kZelPropertyFullImageArea);
  // Half of a single pixel is less than one, so this width tries the rounding at its lowest end.
  area.validWidth = 1;
  area.x = area.y = 0;
  Put(*photo->parse, kZelPropertyFullImageArea, area);
  Put(*photo->parse, kZelPropertyColorFilterPattern, uint32_t{3});
  // Twice this pitch would be 8,000,000,000, more than 32 bits can hold. The recorded value is
  // expected to stay instead of a wrapped one.
  Put(*photo->parse, kZelPropertyRecordedPixelPitch, uint32_t{4000000000u});
  EXPECT_EQ(ApplyRawSizeChange(*photo, 3), kZelError_None);
  area = Value<ZelImageAreaRecord>(*photo->parse, kZelPropertyImageArea);
  EXPECT_EQ(area.x, 0);
  EXPECT_EQ(area.y, 0);
  EXPECT_EQ(Value<uint32_t>(*photo->parse, kZelPropertyPixelPitch), 4000000000u);

  (void)photo->parse->ResetProperty(kZelPropertyFullImageArea);
  // Without the full image area there is nothing to measure the new size from. The change is
  // refused and the code stays at the 3 that was applied last.
  EXPECT_EQ(ApplyRawSizeChange(*photo, 2), kZelError_DataMissing);
  EXPECT_EQ(photo->facts.rawSizeCode, 3u);
}
