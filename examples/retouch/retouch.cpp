// Retouches a photo as a host with a mouse would: a stroke is one call where the button goes down and one for each
// move. The edits become settings of the photo, which every later develop shows; ZelCommitRecipe would keep them in its
// file.
#include <span>

#include "../host.h"

using namespace host;

namespace {

constexpr char kUsage[] =
    "retouch PHOTO OUTPUT.jpg EDIT...    places count in pixels of the whole developed photo\n\n"
    "  dust=X,Y,RADIUS                    removes a dark speck; RADIUS: three times its own\n"
    "  stamp=X,Y,X2,Y2,RADIUS,RIGHT,DOWN  paints a line with what lies that far beside it\n"
    "  light=X,Y,X2,Y2,RADIUS,AMOUNT      brightens a line, or darkens it: -100 to 100; at most five of these\n";

enum Mode : uint32_t { kStampsAndDust = 0, kLocalAdjustments = 1 };
enum Brush : uint32_t { kSoft = 0, kHard = 1 };

struct Stroke {
  tagZelPoint from, to;
  uint32_t radius;
};

// A host keeps the mode open and shows `picture`, which each edit changes in place.
void RemoveDust(ZelHandle photo, tagZelPoint point, uint32_t radius) {
  const Object picture = Develop(photo);
  Check("dust", ZelStartCopyStampProcessEx(photo, kStampsAndDust));
  Check("dust", ZelSetCopyStampMask(photo, kSoft, radius));
  const ZelError error = ZelApplyDustReduction(photo, picture, /*bright=*/0, point);
  if (error == kZelError_NotSupported)
    throw std::runtime_error("no speck near " + std::to_string(point.x) + ", " + std::to_string(point.y));
  Check("dust", error);
  Check("dust", ZelEndCopyStampProcess(photo));
}

void Stamp(ZelHandle photo, const Stroke& stroke, tagZelPoint offset) {
  const auto sourceOf = [offset](tagZelPoint point) { return tagZelPoint{point.x + offset.x, point.y + offset.y}; };
  const Object picture = Develop(photo);
  Check("stamp", ZelStartCopyStampProcessEx(photo, kStampsAndDust));
  Check("stamp", ZelSetCopyStampMask(photo, kSoft, stroke.radius));
  Check("stamp", ZelApplyCopyStamp(photo, picture, sourceOf(stroke.from), stroke.from));
  Check("stamp", ZelApplyLineCopyStamp(photo, picture, sourceOf(stroke.to), stroke.to));
  Check("stamp", ZelEndCopyStampProcess(photo));
}

// The photo as it is without any local adjustment, for ZelApplyPartStamp to show all of them on.
Object WithoutAdjustments(ZelHandle photo) {
  Object start, picture;
  Check("light", ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_PartAdjustment,
                                   kZelProcessLV_1st, {}, {}, nullptr, start.Out()));
  Check("light", ZelProcessImageWithImageEx(photo, start, kZelProcessSequenceType_PartAdjustment, kZelProcessLV_2nd, {},
                                            {}, nullptr, picture.Out()));
  return picture;
}

// All strokes of a group share its settings. `shown` is what the host would put on the screen.
void Light(ZelHandle photo, uint32_t group, const Stroke& stroke, double brightness) {
  Object pictures, shown;
  Check("light", ZelCreateImageArray(pictures.Out()));
  Check("light", ZelAddImageArrayItem(pictures, WithoutAdjustments(photo)));
  Check("light", ZelStartCopyStampProcessEx(photo, kLocalAdjustments));
  Check("light", ZelSelectPartAdjustmentGroup(photo, group));
  Set<double>("light", photo, kZelPropertyPartAdjustmentBrightness, brightness);
  Check("light", ZelSetCopyStampMaskEx(photo, kSoft, stroke.radius, /*soft edge in percent=*/100));
  Check("light", ZelApplyPartStamp(photo, pictures, shown.Out(), {}, stroke.from));
  Check("light", ZelApplyLinePartStamp(photo, pictures, shown.Out(), {}, stroke.to));
  Check("light", ZelEndCopyStampProcess(photo));
}

void Retouch(const char* path, std::span<char*> edits, const char* output) {
  KeepPhoto(path, output);
  const Object photo = Open(path);
  uint32_t groups = 0;
  for (const char* edit : edits) {
    Stroke s = {};
    tagZelPoint offset = {};
    double amount = 0;
    if (std::sscanf(edit, "dust=%6d,%6d,%6u", &s.from.x, &s.from.y, &s.radius) == 3)
      RemoveDust(photo, s.from, s.radius);
    else if (std::sscanf(edit, "stamp=%6d,%6d,%6d,%6d,%6u,%6d,%6d", &s.from.x, &s.from.y, &s.to.x, &s.to.y, &s.radius,
                         &offset.x, &offset.y) == 7)
      Stamp(photo, s, offset);
    else if (groups < 5 && std::sscanf(edit, "light=%6d,%6d,%6d,%6d,%6u,%lf", &s.from.x, &s.from.y, &s.to.x, &s.to.y,
                                       &s.radius, &amount) == 6)
      Light(photo, ++groups, s, amount);
    else
      throw std::runtime_error(std::string("what is ") + edit + "? retouch alone tells the edits");
  }
  Write(Develop(photo), output);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 4) return std::fputs(kUsage, stderr), 1;
  return WithEngine("retouch", [&] { Retouch(argv[1], {argv + 3, argv + argc}, argv[2]); });
}
