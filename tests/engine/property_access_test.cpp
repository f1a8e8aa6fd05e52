/*
 * Checks the access layer that computes answers from stored properties and converts values on
 * their way in. Photo builds a container with the basic inputs, and the tests then change single
 * values and compare what the access functions return. Raw SetPropertyData and GetPropertyData
 * calls on the container serve to place inputs or to look at the stored form, while the ...Impl
 * functions are what is tested. One test also sets a table shared by the whole process and takes
 * it back at the end.
 */
#include "engine/property_access.h"

#include <gtest/gtest.h>

#include "property/geometry_record.h"
#include "property/process_wide.h"

namespace {

using zel::MakeZel;

// Everything that the computed properties are made of.
zel::ZelRef<CZelPropertyContainer> Photo() {
  auto photo = MakeZel<CZelPropertyContainer>();
  // The property is added before its value is set. The type of the argument decides how many bytes
  // are stored, so the u suffixes and decimal points in the calls below matter: 14u stores 4
  // bytes, 2.0 stores 8.
  const auto add = [&](ZelPropertyID id, auto value) {
    photo->AddProperty(id);
    EXPECT_EQ(photo->SetPropertyData(id, 0, sizeof value, &value), 0) << std::hex << id;
  };
  add(kZelPropertyFileKind, uint32_t{kZelFileKind_OR3});
  add(kZelPropertyModelID, 0x80000424u);
  add(kZelPropertyTeleconverterFactor, 14u);
  add(kZelPropertyLensTypeCode, 3u);
  add(kZelPropertyOrientation, 90u);
  add(kZelPropertyFineRotation, 1.5);
  add(kZelPropertyAspectSetting, 9u);
  add(kZelPropertyLooksetID, 34u);
  add(kZelPropertyUserLooksetBaseID, 131u);
  add(kZelPropertyTemperatureShift, 2.0);
  add(kZelPropertyTintShift, -3.0);
  ZelGeometryParam geometry;
  ZelInitGeometryParam(&geometry);
  add(kZelPropertyGeometryRecord, geometry);
  photo->AddProperty(kZelPropertyCameraName);
  // Three bytes without a terminator, so a reader must go by the stored size.
  EXPECT_EQ(photo->SetPropertyData(kZelPropertyCameraName, 0, 3, "abc"), 0);
  return photo;
}

TEST(PropertyAccess, ABufferThatIsTooSmallStaysUntouched) {
  // The last entry of the list below is answered from this process-wide table, not from the photo.
  zel::GetProcessWide().lensParameterTable.Set(CZelData::Create(kZelLensParameterTableSize));
  auto photo = Photo();
  // Sizes in bytes. The name is stored as 3 bytes but answered in 16-bit units with a terminator:
  // (3 + 1) * 2 = 8.
  const struct {
    ZelPropertyID id;
    uint32_t size;
  } answers[] = {{kZelPropertyCameraName, 8},
                 {kZelPropertyResolvedLooksetID, 4},
                 {kZelPropertyTeleconverterInfo, 8},
                 {kZelPropertyIsRaw, 4},
                 {kZelPropertyRawDataKind, 4},
                 {kZelPropertyWhiteBalanceShift, 16},
                 {kZelPropertyAspectSetting, 4},
                 {kZelPropertyAspectRatio, 16},
                 {kZelPropertyTotalRotation, 8},
                 {kZelPropertyHDRModeSupport, 16},
                 {kZelPropertyLensParameterTable, kZelLensParameterTableSize}};
  for (const auto& answer : answers) {
    // Eight extra bytes behind the answer act as a guard. With one byte too few nothing in the
    // buffer may change, and with the exact size the guard must remain as it was.
    std::vector<uint8_t> buffer(answer.size + 8, 0xEE);
    const std::vector<uint8_t> untouched = buffer;
    EXPECT_NE(ZelGetPropertyDataImpl(*photo, answer.id, 0, answer.size - 1, buffer.data()), 0) << std::hex << answer.id;
    EXPECT_EQ(buffer, untouched) << std::hex << answer.id;
    EXPECT_EQ(ZelGetPropertyDataImpl(*photo, answer.id, 0, answer.size, buffer.data()), 0) << std::hex << answer.id;
    EXPECT_TRUE(std::equal(buffer.end() - 8, buffer.end(), untouched.begin())) << std::hex << answer.id;
  }
  // Takes the table back, so that later tests in the same process do not see it. The same question
  // now answers 100.
  zel::GetProcessWide().lensParameterTable.Set(nullptr);
  uint8_t byte;
  EXPECT_EQ(ZelGetPropertyDataImpl(*photo, kZelPropertyLensParameterTable, 0, 1, &byte), 100);
}

TEST(PropertyAccess, TheAspectTurnsWithThePicture) {
  auto photo = Photo();
  // Stores a setting in the container as it is, then asks for the ratio and the setting that are
  // computed from it.
  const auto ratio = [&](uint32_t setting) {
    EXPECT_EQ(photo->SetPropertyData(kZelPropertyAspectSetting, 0, 4, &setting), 0);
    std::array<double, 2> answer{};
    uint32_t turned = 0;
    (void)ZelGetPropertyDataImpl(*photo, kZelPropertyAspectRatio, 0, 16, answer.data());
    EXPECT_EQ(ZelGetPropertyDataImpl(*photo, kZelPropertyAspectSetting, 0, 4, &turned), 0);
    return std::tuple(answer[0], answer[1], turned);
  };
  // The geometry record is not marked valid yet, so the stored orientation of 90 alone does not
  // turn the aspect.
  EXPECT_EQ(ratio(9), std::tuple(16, 9, 9u));
  EXPECT_EQ(ratio(16), std::tuple(7, 5, 16u));
  EXPECT_EQ(ratio(17), std::tuple(1, 1, 17u));
  // EditValue points into the stored record, so the changes count without another SetPropertyData.
  auto* geometry = static_cast<ZelGeometryParam*>(photo->EditValue(kZelPropertyGeometryRecord));
  geometry->valid = 1;
  // The record says 180 and the photo itself 90, and the difference of 90 is what turns the
  // aspect. 16:9 becomes 9:16 and setting 9 becomes 10; 16 likewise becomes 15. A square has no
  // turned partner and keeps its setting.
  geometry->orientation = 180;  // the picture lies at 90 degrees now
  EXPECT_EQ(ratio(9), std::tuple(9, 16, 10u));
  EXPECT_EQ(ratio(16), std::tuple(5, 7, 15u));
  EXPECT_EQ(ratio(2), std::tuple(1, 1, 2u));
}

TEST(PropertyAccess, WritesArriveInTheirStoredForm) {
  auto recipe = MakeZel<CZelRecipe>();
  int32_t angle = -90;
  EXPECT_EQ(ZelSetPropertyDataImpl(*recipe, kZelPropertyOrientation, 0, 4, &angle), 0);
  EXPECT_EQ(recipe->GetPropertyData(kZelPropertyOrientation, 0, 4, &angle), 0);
  // Angles are brought into the range of a full turn before they are stored: -90 + 360 = 270.
  EXPECT_EQ(angle, 270);
  const double shift[2] = {4, 5};
  // Two doubles need 16 bytes. With 8 the call fails before it stores the first half, so the
  // temperature must still be without a value.
  EXPECT_EQ(ZelSetPropertyDataImpl(*recipe, kZelPropertyWhiteBalanceShift, 0, 8, shift), 96);
  EXPECT_FALSE(recipe->HasValue(kZelPropertyTemperatureShift));
  EXPECT_EQ(ZelSetPropertyDataImpl(*recipe, kZelPropertyWhiteBalanceShift, 0, 16, shift), 0);
  // One write fills two separate properties, the first number as temperature and the second as
  // tint.
  EXPECT_EQ(recipe->GetOr(zel::prop::TemperatureShift, 0), 4);
  EXPECT_EQ(recipe->GetOr(zel::prop::TintShift, 0), 5);
}

TEST(PropertyAccess, AnswersFollowFromWhatIsStored) {
  using Words = std::vector<uint32_t>;
  // The stored values are laid over those from Photo, so an empty list is not an empty container.
  // The first row gets 131 from the user base there, as lookset 34 is already set.
  const struct {
    ZelPropertyID asked;
    std::vector<std::pair<ZelPropertyID, uint32_t>> stored;
    Words answer;
  } cases[] = {
      {kZelPropertyResolvedLooksetID, {}, {131}},
      {kZelPropertyResolvedLooksetID, {{kZelPropertyLooksetID, 240}, {kZelPropertyAsShotLooksetID, 130}}, {130}},
      {kZelPropertyResolvedLooksetID | kZelPropertyIDSystemFlag, {{kZelPropertyAsShotLooksetID, 132}}, {132}},
      {kZelPropertyTeleconverterInfo, {}, {0, 1}},
      {kZelPropertyTeleconverterInfo, {{kZelPropertyTeleconverterFactor, 20}, {kZelPropertyLensTypeCode, 0}}, {1, 2}},
      {kZelPropertyIsRaw, {}, {1}},
      {kZelPropertyIsRaw, {{kZelPropertyFileKind, kZelFileKind_JPEG}}, {0}},
      {kZelPropertyRawDataKind, {{kZelPropertyRawSizeIndex, 2}, {kZelPropertyModelKey, 1}}, {2}},
      {kZelPropertyRawDataKind, {{kZelPropertyIsMultiFrameRaw, 1}}, {0x80000000}},
      {kZelPropertyRawDataKind, {{kZelPropertyFileKind, kZelFileKind_TIFF}}, {0xFFFFFFFF}},
      {kZelPropertyHDRModeSupport, {{kZelPropertyModelID, 0x80000169}}, {kZelFileKind_OR3, 0x80000169, 0, 0}},
      {kZelPropertyHDRModeSupport, {{kZelPropertyModelID, 0x80000421}}, {kZelFileKind_OR3, 0x80000421, 1, 1}},
  };
  for (const auto& c : cases) {
    auto photo = Photo();
    for (const auto& [id, value] : c.stored) {
      // Some of the properties come with Photo and are only overwritten; others have to be added
      // before they can take a value.
      if (!photo->Exists(id)) photo->AddProperty(id);
      ASSERT_EQ(photo->SetPropertyData(id, 0, sizeof value, &value), 0) << std::hex << id;
    }
    // The expected answer sets the buffer size: four words for the HDR question make 16 bytes.
    Words answer(c.answer.size());
    EXPECT_EQ(ZelGetPropertyDataImpl(*photo, c.asked, 0, static_cast<uint32_t>(4 * answer.size()), answer.data()), 0);
    EXPECT_EQ(answer, c.answer) << std::hex << c.asked;
  }
}

TEST(PropertyAccess, NamesAreUtf8OrLatin1) {
  std::u16string longName;
  for (int i = 0; i < 700; ++i) longName += u'n';
  // 0xE9 at the end is not valid UTF-8 and is read as Latin-1, while C3 A9 is valid and gives the
  // same letter. The four-byte sequence becomes two 16-bit units. Text ends at the first zero
  // byte, or at the stored size if there is none.
  for (const auto& [stored, text] : {std::pair<std::string, std::u16string>{"Caf\xE9", u"Café"},
                                     {"Caf\xC3\xA9", u"Café"},
                                     {"\xF0\x9F\x92\xA1", u"\U0001F4A1"},
                                     {"short" + std::string(700, '\0'), u"short"},
                                     {std::string(700, 'n'), longName}}) {
    auto photo = Photo();
    ASSERT_EQ(photo->SetPropertyData(kZelPropertyCameraName, 0, static_cast<uint32_t>(stored.size()), stored.data()),
              0);
    // 700 characters and the terminator, which the comparison below needs to find the end of the
    // name.
    char16_t name[701];
    ASSERT_EQ(ZelGetPropertyDataImpl(*photo, kZelPropertyCameraName, 0, sizeof name, name), 0);
    EXPECT_EQ(name, text);
  }
}

}  // namespace
