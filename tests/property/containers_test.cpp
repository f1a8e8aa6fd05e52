/*
 * Checks how property containers keep values, states and marks, and how recipes merge, compare and
 * layer them. The tests call a container, compare the returned code, where 0 is success, and then
 * look at what was kept, through WordsOf or by reading the value back. Copies share a value's
 * storage until one side edits it, which two tests provoke, one of them on two threads. The
 * CombinedRecipe tests stack several containers behind one view and find out which layer answers a
 * read or takes a write.
 */
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "property/combined_recipe.h"
#include "property/parse_data.h"
#include "property/preset_records.h"
#include "property/recipe.h"

using namespace zel;

namespace {

namespace prop = prop;

struct Words {
  // In the tests below a mark of 0 follows a direct call for that word, and 3 a change brought
  // along by the other: Set gives the marks 0 and 3, SetPropertyState without a value gives 3 and
  // 0.
  uint32_t state = 0, valueMark = 0, stateMark = 0;
  bool operator==(const Words&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Words& w) {
  return out << w.state << ' ' << int32_t(w.valueMark) << ' ' << int32_t(w.stateMark);
}
Words WordsOf(const CZelPropertyContainer& set, ZelPropertyID id) {
  // The id must be one the container holds, as the result is used without a check.
  const CZelProperty* p = set.FindProperty(id);
  return {p->state, p->valueMark, p->stateMark};
}

constexpr uint32_t kNever = CZelProperty::kNeverSet;

TEST(PropertyContainer, StateWordsTellHowAValueCameAbout) {
  auto recipe = MakeZel<CZelRecipe>();
  // Cleared first, so that the modified flag seen after Set can only come from that Set.
  recipe->SetModified(false);
  EXPECT_EQ(WordsOf(*recipe, kZelPropertyExposureCompensation), (Words{1, kNever, kNever}));
  ASSERT_EQ(recipe->Set(prop::ExposureCompensation, 0.5), 0);
  EXPECT_EQ(WordsOf(*recipe, kZelPropertyExposureCompensation), (Words{1, 0, 3}));
  EXPECT_TRUE(recipe->IsModified());

  recipe->SetModified(false);
  ASSERT_EQ(recipe->Set(prop::ExposureCompensation, 1.5), 0);
  ASSERT_EQ(recipe->SetPropertyState(kZelPropertyExposureCompensation, 0), 0);
  // The value mark stays 0, so GetEditedIDs still lists the property below, although the recipe no
  // longer counts as modified.
  EXPECT_EQ(WordsOf(*recipe, kZelPropertyExposureCompensation), (Words{0, 0, 0}));
  EXPECT_FALSE(recipe->IsModified());

  ASSERT_EQ(recipe->SetPropertyState(kZelPropertyWhiteBalanceMode, 5), 0);  // a state without a value
  EXPECT_EQ(WordsOf(*recipe, kZelPropertyWhiteBalanceMode), (Words{5, 3, 0}));
  EXPECT_TRUE(recipe->IsModified());
  EXPECT_EQ(recipe->GetEditedIDs(),
            (std::vector<ZelPropertyID>{kZelPropertyExposureCompensation, kZelPropertyWhiteBalanceMode}));

  ASSERT_EQ(recipe->ResetProperty(kZelPropertyExposureCompensation), 0);
  // A reset clears both marks but leaves the state at 0, not at the 1 of a fresh recipe.
  EXPECT_EQ(WordsOf(*recipe, kZelPropertyExposureCompensation), (Words{0, kNever, kNever}));
  const double captured = 0;
  ASSERT_EQ(recipe->SetDefaultPropertyData(kZelPropertyExposureCompensation, 0, 8, &captured), 0);
  uint32_t isDefault = 0;
  EXPECT_EQ(recipe->IsPropertyDefaultValue(kZelPropertyExposureCompensation, &isDefault), 0);
  EXPECT_EQ(isDefault, 1u);
}

TEST(PropertyContainer, RefusesWhatAPropertyCannotHold) {
  auto recipe = MakeZel<CZelRecipe>();
  const uint8_t bytes[16] = {1, 2, 3, 4};
  uint8_t buffer[16];
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyModelID, 0, 4, bytes), 7);  // not among its ids
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyTrimRect, 0, 16, bytes), 3);
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyExposureCompensation, 0, 4, bytes), 100);  // half a double
  EXPECT_FALSE(recipe->HasValue(kZelPropertyExposureCompensation));
  EXPECT_EQ(recipe->GetPropertyData(kZelPropertyExposureCompensation, 0, 8, buffer), 13);
  ASSERT_EQ(recipe->Set(prop::ExposureCompensation, 1), 0);
  // A value of fixed size is not cut to the buffer: one byte too few for a double is an error.
  EXPECT_EQ(recipe->GetPropertyData(kZelPropertyExposureCompensation, 0, 7, buffer), 100);
  EXPECT_EQ(recipe->SetPropertyData(kZelPropertyCustomLookset, 0, 8, nullptr), 0);  // no data: only the words change

  // Blocks of varying size are cut to the buffer.
  ASSERT_EQ(recipe->SetPropertyData(kZelPropertyEmbeddedRecipe, 0, 16, bytes), 0);
  // A sentinel just behind the two bytes asked for shows that the copy stops at the buffer's size,
  // not at the 16 bytes stored.
  buffer[2] = 99;
  EXPECT_EQ(recipe->GetPropertyData(kZelPropertyEmbeddedRecipe, 0, 2, buffer), 0);
  EXPECT_EQ(buffer[1], 2);
  EXPECT_EQ(buffer[2], 99);
}

TEST(PropertyContainer, ACopyKeepsItsOwnValuesWhenTheOtherIsEditedInPlace) {
  auto recipe = MakeZel<CZelRecipe>();
  const std::vector<uint8_t> record(88, 7);  // shorter than the record is today
  ASSERT_EQ(recipe->SetPropertyData(kZelPropertyPresetBlockStandard, 0, 88, record.data()), 0);
  ASSERT_EQ(recipe->Set(prop::ExposureCompensation, 1.0), 0);
  auto copy = recipe->Clone();
  auto& other = *As<CZelRecipe>(copy.get());

  // EditValue has to part this value from the one the clone shares before it hands out a pointer,
  // or the writes below would show in the clone too.
  auto* block = static_cast<uint8_t*>(recipe->EditValue(kZelPropertyPresetBlockStandard));
  block[0] = 1;
  block[135] = 1;  // the whole record can be touched
  *static_cast<double*>(recipe->EditValue(kZelPropertyExposureCompensation)) = 2.0;
  EXPECT_EQ(*static_cast<const uint8_t*>(other.GetValuePointer(kZelPropertyPresetBlockStandard)), 7);
  EXPECT_EQ(other.GetOr(prop::ExposureCompensation, 0), 1.0);
  uint32_t size = 0;
  // The stored size stays at the 88 bytes given, though EditValue made room for at least 136.
  EXPECT_EQ(recipe->GetPropertySize(kZelPropertyPresetBlockStandard, 0, nullptr, &size), 0);
  EXPECT_EQ(size, 88u);
}

// Which of them copies what they share, and which one may keep it, is decided while both edit; the thread sanitizer
// watches.
TEST(PropertyContainer, CopiesAreEditedOnTwoThreads) {
  const ZelLevelRecord levels{};
  CZelAnyValue value;
  std::vector<CZelAnyValue> values;
  for (int i = 0; i < 5000; ++i) {
    ASSERT_EQ(CreatePropertyValue(kZelPropertyLevelRecord, sizeof levels, &levels, value), 0);
    values.push_back(std::move(value));
  }
  // Copying the vector leaves pairs of values with shared storage, so an Edit on one thread can
  // meet its partner's on the other.
  std::vector<CZelAnyValue> copies = values;
  const auto edit = [](std::vector<CZelAnyValue>& own, double number) {
    for (CZelAnyValue& one : own) static_cast<ZelLevelRecord*>(one.Edit())->levels.middle = number;
  };
  std::thread other([&] { edit(copies, 2); });
  edit(values, 1);
  // Nothing else orders the two threads, so both vectors may be read only after the join.
  other.join();
  for (size_t i = 0; i < values.size(); ++i) {
    EXPECT_EQ(static_cast<const ZelLevelRecord*>(values[i].data())->levels.middle, 1);
    EXPECT_EQ(static_cast<const ZelLevelRecord*>(copies[i].data())->levels.middle, 2);
  }
}

TEST(Recipe, MergesAndReplacesWithinOneClassOfFiles) {
  auto raw = MakeZel<CZelRecipe>(), jpeg = MakeZel<CZelRecipe>(CZelRecipe::IDs::WithoutRawOnly);
  EXPECT_EQ(raw->GetPropertyCount(), 153u);
  EXPECT_EQ(jpeg->GetPropertyCount(), 85u);
  raw->SetFileKind(kZelFileKind_OR3);
  jpeg->SetFileKind(kZelFileKind_JPEG);
  ASSERT_EQ(jpeg->Set(prop::Saturation, 80), 0);
  ASSERT_EQ(raw->Set(prop::HueRotation, 5), 0);

  // Both recipes have a file kind here, and a raw one does not mix with a JPEG: either call
  // answers 81.
  EXPECT_EQ(jpeg->MergeFrom(raw.get()), 81);
  EXPECT_EQ(jpeg->ReplaceWith(raw.get()), 81);
  EXPECT_EQ(jpeg->ReplaceWith(jpeg.get()), 0);
  EXPECT_EQ(jpeg->GetOr(prop::Saturation, 0), 80);  // refused calls and a recipe's own settings change nothing

  auto fresh = MakeZel<CZelRecipe>();
  ASSERT_EQ(fresh->Set(prop::Saturation, 120), 0);
  // Marks without a value: the merge takes over the two marks, but the 5 in raw stays, since there
  // is no value to put in its place.
  ASSERT_EQ(fresh->SetValueMark(kZelPropertyHueRotation, 2), 0);
  ASSERT_EQ(fresh->SetStateMark(kZelPropertyHueRotation, 2), 0);  // set back, without a value
  // fresh was given no file kind, so it merges with raw in both directions and takes on OR3 in the
  // second.
  EXPECT_EQ(raw->MergeFrom(fresh.get()), 0);
  EXPECT_EQ(raw->GetOr(prop::Saturation, 0), 120);
  EXPECT_EQ(raw->GetOr(prop::HueRotation, 0), 5);
  EXPECT_EQ(WordsOf(*raw, kZelPropertyHueRotation), (Words{1, 2, 2}));

  EXPECT_EQ(fresh->MergeFrom(raw.get()), 0);
  EXPECT_EQ(fresh->fileKind(), uint32_t{kZelFileKind_OR3});
  // Replacing, unlike merging, also drops what the other recipe lacks, so an empty one leaves no
  // values behind.
  EXPECT_EQ(raw->ReplaceWith(MakeZel<CZelRecipe>().get()), 0);
  EXPECT_TRUE(raw->GetIDsWithValue().empty());
}

TEST(Recipe, DefaultValuesFollowTheirOwnRules) {
  auto recipe = MakeZel<CZelRecipe>();
  const auto isDefault = [&](ZelPropertyID id) {
    // 9 is not a valid answer, so a call that succeeds without writing one is noticed.
    uint32_t answer = 9;
    const ZelError error = recipe->IsPropertyDefaultValue(id, &answer);
    // Errors are returned negative to keep them apart from the answers 0 and 1: -13 is error 13,
    // no value.
    return error ? -static_cast<int>(error) : static_cast<int>(answer);
  };
  ASSERT_EQ(recipe->Set(prop::DistortionCorrection, 100), 0);
  EXPECT_EQ(isDefault(kZelPropertyDistortionCorrection), 0);  // on
  ASSERT_EQ(recipe->SetPropertyState(kZelPropertyDistortionCorrection, 0), 0);
  EXPECT_EQ(isDefault(kZelPropertyDistortionCorrection), 1);
  ASSERT_EQ(recipe->Set(prop::PurpleFringeCorrection, 2), 0);
  EXPECT_EQ(isDefault(kZelPropertyPurpleFringeCorrection), 1);
  EXPECT_EQ(isDefault(kZelPropertySaturation), -13);
  EXPECT_EQ(isDefault(kZelPropertyTrimRect), -13);
  ASSERT_EQ(recipe->Set(prop::FineRotation, 0), 0);
  // TrimRect itself has no value in this test. Its answer follows FineRotation: error 13 while
  // that is unset, default at 0, not default at -0.5.
  EXPECT_EQ(isDefault(kZelPropertyTrimRect), 1);
  ASSERT_EQ(recipe->Set(prop::FineRotation, -0.5), 0);
  EXPECT_EQ(isDefault(kZelPropertyTrimRect), 0);
}

TEST(Recipe, ComparesStateSizeAndContent) {
  auto a = MakeZel<CZelRecipe>(), b = MakeZel<CZelRecipe>();
  EXPECT_TRUE(ZelIsSameRecipeWithNonComparisonArrayImpl(*a, *b, {}));
  ASSERT_EQ(a->Set(prop::ExposureCompensation, 1), 0);
  EXPECT_FALSE(ZelIsSameRecipeWithNonComparisonArrayImpl(*a, *b, {}));
  // The list names the properties to leave out, so the only difference disappears.
  EXPECT_TRUE(ZelIsSameRecipeWithNonComparisonArrayImpl(
      *a, *b, std::array<ZelPropertyID, 1>{kZelPropertyExposureCompensation}));
  ASSERT_EQ(b->Set(prop::ExposureCompensation, 1), 0);
  EXPECT_TRUE(ZelComparePropertyInContainers(*a, *b, kZelPropertyExposureCompensation));
  // Equal values are not enough: the state of a is 1 and that of b is now 0.
  ASSERT_EQ(b->SetPropertyState(kZelPropertyExposureCompensation, 0), 0);
  EXPECT_FALSE(
      ZelIsSameRecipeWithComparisonArrayImpl(*a, *b, std::array<ZelPropertyID, 1>{kZelPropertyExposureCompensation}));
  // This list works the other way round: only the ids in it are compared, so the differing
  // exposure does not count.
  EXPECT_TRUE(
      ZelIsSameRecipeWithComparisonArrayImpl(*a, *b, std::array<ZelPropertyID, 1>{kZelPropertyWhiteBalanceMode}));
}

TEST(ParseData, HoldsWhatFilesTellAsDefaults) {
  auto parse = MakeZel<CZelParseData>();
  EXPECT_EQ(parse->GetPropertyCount(), 267u);
  ASSERT_EQ(parse->Set(prop::FileKind, kZelFileKind_JPEG), 0);
  uint32_t isDefault = 0;
  // What goes into parse data through a plain Set already counts as the default.
  EXPECT_EQ(parse->IsPropertyDefaultValue(kZelPropertyFileKind, &isDefault), 0);
  EXPECT_EQ(isDefault, 1u);
  EXPECT_EQ(As<CZelParseData>(parse->Clone().get())->GetIDsWithValue().size(), 1u);
}

// Which layer answers: each holds its own number.
TEST(CombinedRecipe, AnswersFromTheFirstLayerWithAValue) {
  // The bits follow the constructor's order, not the order of the search: with only P and Q
  // filled, Q answers, so process comes before parse.
  enum { M = 1, F = 2, A = 4, P = 8, Q = 16 };  // memory, file, at capture, parse, process
  constexpr ZelPropertyID kID = kZelPropertyLooksetID;
  const struct {
    // Bit i fills layer i with the number 1 << i, so the value read back names the layer that gave
    // it: 4 is the one at capture.
    int filled;
    ZelPropertyID id;
    uint32_t index;
    uint32_t error, value;
  } cases[] = {
      {M | F | A | P | Q, kID, 0, 0, M},
      {F | A | P | Q, kID, 0, 0, F},
      {A | P | Q, kID, 0, 0, A},
      {P | Q, kID, 0, 0, Q},
      {P, kID, 0, 0, P},
      {0, kID, 0, 7, 0},
      {M | F | A | P | Q, kID, CZelCombinedRecipe::kAtCaptureIndex, 0, A},
      {M | F | A | P | Q, kID | kZelPropertyIDAtCaptureFlag, 0, 0, A},
      {M | F | A | P | Q, kID | kZelPropertyIDSystemFlag, 0, 0, 100},
      {M | F | A | P | Q, kZelPropertyOrientation | kZelPropertyIDSystemFlag, 0, 7, 0},
      {M, kID | kZelPropertyIDAtCaptureFlag, 0, 13, 0},
  };
  for (const auto& c : cases) {
    ZelRef<CZelPropertyContainer> layers[5];
    for (int i = 0; i < 5; ++i) {
      layers[i] = MakeZel<CZelPropertyContainer>();
      layers[i]->AddProperties(std::array<ZelPropertyID, 2>{kID, kZelPropertyAsShotLooksetID});
      const uint32_t value = 1u << i, recorded = 100;
      if (c.filled & (1 << i)) {
        ASSERT_EQ(layers[i]->SetPropertyData(kID, 0, 4, &value), 0);
      }
      // Only the parse layer records an as shot number. The system flag on kID leads to this 100,
      // which no layer's bit can be mistaken for.
      if (i == 3) {
        ASSERT_EQ(layers[i]->SetPropertyData(kZelPropertyAsShotLooksetID, 0, 4, &recorded), 0);
      }
    }
    auto view = MakeZel<CZelCombinedRecipe>(layers[0].get(), layers[1].get(), layers[2].get(), layers[3].get(),
                                            layers[4].get());
    uint32_t value = 0;
    EXPECT_EQ(view->GetPropertyData(c.id, c.index, 4, &value), c.error) << c.filled << ' ' << std::hex << c.id;
    EXPECT_EQ(value, c.value) << c.filled << ' ' << std::hex << c.id;
  }
}

TEST(CombinedRecipe, WritesToTheMemoryRecipeAndRunResultsToTheProcessData) {
  auto memory = MakeZel<CZelRecipe>();
  auto process = MakeZel<CZelPropertyContainer>();
  process->AddProperty(kZelPropertyRunExposure);
  auto view = MakeZel<CZelCombinedRecipe>(ZelLayers{.memory = memory.get(), .process = process.get()});
  const double value = 2;
  EXPECT_EQ(view->SetPropertyData(kZelPropertyExposureCompensation, 0, 8, &value), 0);
  EXPECT_EQ(view->SetPropertyData(kZelPropertyRunExposure, 0, 8, &value), 0);
  EXPECT_TRUE(memory->HasValue(kZelPropertyExposureCompensation));
  EXPECT_TRUE(process->HasValue(kZelPropertyRunExposure));
  // There is no parse layer to serve the system flag, hence 12, the same code as for a write into
  // the empty view below.
  EXPECT_EQ(view->GetPropertyData(kZelPropertyExposureCompensation | kZelPropertyIDSystemFlag, 0, 8, nullptr), 12);
  auto empty = MakeZel<CZelCombinedRecipe>(ZelLayers{});
  EXPECT_EQ(empty->SetPropertyData(kZelPropertyExposureCompensation, 0, 8, &value), 12);
  // Unlike a value, a state is accepted even when there is no layer to keep it.
  EXPECT_EQ(empty->SetPropertyState(kZelPropertyExposureCompensation, 0), 0);
}

}  // namespace
