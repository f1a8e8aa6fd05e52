// Stacks shots of one view, each with its focus elsewhere, into one picture that is sharp throughout. Only one shot is
// in memory at a time. A host that lets its user pick the shots can ask ZelCanFocusStacking first.
#include <memory>
#include <span>

#include "../host.h"

using namespace host;

namespace {

void Stack(std::span<char*> paths, const char* output) {
  // Whoever forgets to name the output names the first shot there.
  if (std::filesystem::exists(output)) throw std::runtime_error(std::string(output) + ": exists already");
  const auto memory = std::make_unique<ZelFSHandler>();  // too large for the stack of some threads
  ZelFSHandler* const series = memory.get();
  Check("starting", ZelFSinitHandler(series, nullptr, 0, 0));

  Object stack, best;  // the picture so far, and how sharp each of its places is
  for (const char* path : paths) {
    const Object photo = Open(path);
    Set(path, photo, kZelPropertyFineRotation, 0.0);  // else its empty corners would be aligned, not the view
    const Object shot = Develop(photo);
    Object adjusted, aligned, mask, newBest, newStack;
    Check(path,
          ZelFSImageRegistration(stack ? stack : shot, shot, series, adjusted.Out(), aligned.Out(), nullptr, nullptr));
    Check(path, ZelFSCreateCompositMask(series, aligned, mask.Out(), best, newBest.Out(), nullptr, nullptr));
    Check(path, ZelFSImageCombine(series, mask, stack, aligned, newStack.Out(), nullptr, nullptr));
    best = std::move(newBest);
    stack = std::move(newStack);
    std::printf("%s: added\n", path);
  }

  Object picture;
  Check("cutting to what all shots show", ZelFSCropActiveArea(series, stack, picture.Out()));
  Check("ending", ZelFSterminateHandler(series));
  Write(picture, output);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 4)
    return std::fputs("stack OUTPUT.jpg SHOT SHOT...    in the order in which they were taken\n", stderr), 1;
  return WithEngine("stack", [&] { Stack({argv + 2, argv + argc}, argv[1]); });
}
