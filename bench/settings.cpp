// What settings cost: reading one through the five layers of a picture, copying all of them, and saving them into a
// photo of 50 MB beside copying that photo.
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <vector>

#include "base/error.h"
#include "container/recipe_file.h"
#include "core/property_types.h"
#include "os/text.h"
#include "property/combined_recipe.h"
#include "property/parse_data.h"
#include "property/setting_rules.h"
#include "tests/support/jpeg_data.h"

using namespace zel;

namespace {

// Microseconds for one call, of the best of three rounds.
template <class Work>
double Microseconds(int calls, Work&& work) {
  // Higher than any real time, so the first round replaces it.
  double best = 1e30;
  for (int round = 0; round < 3; ++round) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls; ++i) work(i);
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    // Divided by the calls before comparing: 1,000,000 calls in 50,000 us count as 0.05 us.
    best = std::min(best, time.count() / calls);
  }
  return best;
}

ZelRef<CZelRecipe> FullRecipe() {
  auto recipe = MakeZel<CZelRecipe>();
  // Bytes of 1 instead of 0, so a value of four bytes reads 0x01010101. No property may need more
  // than these 4096.
  const std::vector<uint8_t> pattern(4096, 1);
  for (ZelPropertyID id : kRecipeIDs) {
    const uint32_t type = ZelGetPropertyValueType(id), bytes = FindPropertyType(id)->bytes;
    if (type && type != CZelAnyValue::kObject) {
      // A property without a fixed size, listed with 0 bytes, gets 1024.
      Check(recipe->SetPropertyData(id, 0, bytes ? bytes : 1024, pattern.data()));
    }
  }
  return recipe;
}

}  // namespace

int main() {
  const auto full = FullRecipe(), empty = MakeZel<CZelRecipe>();
  const auto parse = MakeZel<CZelParseData>();
  Check(parse->Set(prop::ISOSpeed, 400));
  // Only `parse` is given an ISO speed. One empty recipe takes the other four places, so the
  // search cannot end in them.
  const auto view = MakeZel<CZelCombinedRecipe>(empty.get(), empty.get(), empty.get(), parse.get(), empty.get());
  // Collects the results, so that the compiler cannot drop the measured calls as useless.
  uint64_t sum = 0;
  const double read = Microseconds(1000000, [&](int) {
    uint32_t iso = 0;
    Check(view->GetPropertyData(kZelPropertyISOSpeed, 0, sizeof iso, &iso));
    sum += iso;
  });
  std::printf("a property from the last of five layers  %8.3f us\n", read);
  std::printf("a copy of a full recipe                  %8.3f us\n",
              Microseconds(20000, [&](int) { sum += full->Clone()->type(); }));

  const auto folder = std::filesystem::temp_directory_path() / "zel-bench-settings";
  std::filesystem::create_directories(folder);
  const auto photo = folder / "photo.jpg", copy = folder / "copy.jpg";
  {
    // The block frees the 50 MB in memory before the saves are timed.
    auto bytes = test::GreyJpeg(6000, 4000);
    // Fills up to exactly 52,428,800 bytes. The JPEG has to be smaller than that, or the unsigned
    // difference would wrap round.
    bytes.insert(bytes.end() - 2, (50 << 20) - bytes.size(), 'x');  // more picture data, in front of the end marker
    // The unnamed stream closes at the end of the statement, so the whole photo is written before
    // it is opened below.
    std::ofstream(photo, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  }
  const auto file = MakeZel<CZelRecipeFileIO>(os::WideFromBytes(photo.string()), uint32_t{kZelFileKind_JPEG});
  // Three rounds of five calls save into the same photo 15 times, so all but the first find one
  // that was saved into before.
  const double save = Microseconds(5, [&](int) { Check(file->WriteRecipeBlock(*full)); });
  // The target exists from the second copy on, and without the option `copy_file` would fail
  // there.
  const double copying = Microseconds(
      2, [&](int) { std::filesystem::copy_file(photo, copy, std::filesystem::copy_options::overwrite_existing); });
  std::printf("a save into a photo of 50 MB             %8.0f us, flushed; a plain copy of the photo %.0f us\n", save,
              copying);
  std::filesystem::remove_all(folder);
  // The reads alone add 400 three million times, 1,200,000,000, so a sum of 0 means that nothing
  // was read and the program reports failure.
  return sum == 0;
}
