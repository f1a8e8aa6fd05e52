// Settings are saved into damaged files of every kind: the save fails and leaves what the file held, or the settings
// come back.
#include <cstdlib>

#include "container/recipe_file.h"
#include "tests/support/stopped_file.h"

using namespace zel;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace zel;
  for (const uint32_t kind :
       {kZelFileKind_JPEG, kZelFileKind_TIFF, kZelFileKind_ORW, kZelFileKind_OR3, kZelFileKind_HEIF}) {
    test::StoppedFile file({data, data + size});
    const auto stored = [&] {
      const auto recipe = MakeZel<CZelRecipe>();
      EditableFileSource source(file);
      const ZelError error = Guarded([&] { return ReadStoredRecipe(source, *recipe); });
      return error == kZelError_None ? recipe->GetOr(prop::ColorSpace, 0) : 0;
    };
    for (const uint32_t mark : {77u, 78u}) {
      const uint32_t before = stored();
      const auto recipe = MakeZel<CZelRecipe>();
      recipe->SetIfHeld(prop::ColorSpace, mark);
      recipe->SetIfHeld(prop::Rating, -1);
      const bool saved = Guarded([&] { return StoreRecipe(file, kind, *recipe), kZelError_None; }) == kZelError_None;
      if (stored() != (saved ? mark : before)) std::abort();
    }
  }
  return 0;
}
