// An editor takes edits back, keeps recipes for its undo, saves and reopens, and does not look at the photo between two
// calls. Each such session has to end where a short way to the same settings ends.
#include <functional>

#include "tests/api/laws/host.h"

namespace zel::test::laws {
namespace {

// What a step works on: an opened photo, and a recipe beside it that stands for the undo store of
// the host. A session is a list of steps; the long and the short list run on an Editor each, and
// the two are compared at the end.
struct Editor {
  // The recipe starts out new, so a session that writes to it without a Keep step hands over just
  // the values it wrote.
  explicit Editor(const char* photo) : host(PhotoNamed(photo)) { EXPECT_EQ(ZelCreateRecipe(&kept), kZelError_None); }
  Host host;
  Handle kept;
};
using Step = std::function<ZelError(Editor&)>;

// The value is captured by copy, since the step runs long after this call. T follows from the
// argument: 40.0 reaches Set as a double and 1u as an unsigned integer, so the literal has to
// match the type of the property.
template <class T>
Step Write(ZelPropertyID id, T value) {
  return [=](Editor& editor) { return Set(editor.host.server(), id, value); };
}
// Changes the recipe alone. The photo learns of it when a later Give step hands the recipe over.
template <class T>
Step WriteToKept(ZelPropertyID id, T value) {
  return [=](Editor& editor) { return Set(editor.kept, id, value); };
}
Step Call(ZelError (*function)(ZelHandle)) {
  return [=](Editor& editor) { return function(editor.host.server()); };
}
Step TakeBack(ZelPropertyID id) {
  return [=](Editor& editor) { return ZelRevertRecipeItemToCaptured(editor.host.server(), id); };
}
// Copies from the photo into the kept recipe. The function passed in decides which recipe of the
// photo is read, the full one or the one in memory.
Step Keep(ZelError (*get)(ZelHandle, ZelHandle)) {
  return [=](Editor& editor) { return get(editor.host.server(), editor.kept); };
}
// The handles go in the opposite order to Keep: the recipe is the source and the photo the target.
// Sessions use it with ZelSetRecipe as well as ZelReplaceRecipe, which have to be told apart when
// the recipe holds few settings.
Step Give(ZelError (*give)(ZelHandle, ZelHandle)) {
  return [=](Editor& editor) { return give(editor.kept, editor.host.server()); };
}

// The picture is dropped and just the error is passed on. The step is there so that later edits
// meet a photo that has already been developed with the earlier settings.
ZelError Look(Editor& editor) { return editor.host.Develop().error; }
ZelError Save(Editor& editor) { return ZelCommitRecipe(editor.host.server()); }
// The photo is reopened even if saving failed; the error of the save is held back until then, so
// the test still reports it.
ZelError SaveAndReopen(Editor& editor) {
  const ZelError error = Save(editor);
  editor.host.Reopen();
  return error;
}
// Without a source recipe the photo goes back to what its file holds, not to the shot: in the
// session with RetouchedJpeg the saved retouching has to be there again after it.
ZelError DropEdits(Editor& editor) { return ZelReplaceRecipe(nullptr, editor.host.server()); }

// As a host does that stores settings in a form of its own.
ZelError CopyCurveValues(Editor& editor) {
  Handle fresh;
  EXPECT_EQ(ZelCreateRecipe(&fresh), kZelError_None);
  // The curve has to be written before the sliders. A curve written after them counts as drawn
  // anew and takes their place, as the sessions with drawPoints expect.
  EXPECT_EQ(Set(fresh, kZelPropertyToneCurveSet, Get<ZelToneCurveSet>(editor.kept, kZelPropertyToneCurveSet)),
            kZelError_None);
  for (const ZelPropertyID id : {kZelPropertyToneCurveBrightness, kZelPropertyToneCurveContrast})
    EXPECT_EQ(Set(fresh, id, Get<double>(editor.kept, id)), kZelError_None);
  // The contents move into the recipe the editor already holds, so the Give step that follows
  // finds them under the same handle.
  return ZelReplaceRecipe(fresh, editor.kept);
}

// Retouches the photo with a picture of itself, developed with the settings of that moment.
// Position and size of the stamp therefore belong to the size code in force, which is why the
// sessions put size(3) before this step in both ways.
ZelError Brighten(Editor& editor) {
  const ZelHandle photo = editor.host.server();
  Handle picture, pictures, adjusted;
  EXPECT_EQ(ZelProcessImageEx(photo, kZelImageSrc_FullView, kZelProcessSequenceType_Normal, kZelProcessLV_All, {}, {},
                              nullptr, &picture),
            kZelError_None);
  EXPECT_EQ(ZelCreateImageArray(&pictures), kZelError_None);
  EXPECT_EQ(ZelAddImageArrayItem(pictures, picture), kZelError_None);
  // The stamp has to be applied between the start and the end of the process. Errors on the way
  // are reported on the spot; the result of the end call becomes that of the step.
  EXPECT_EQ(ZelStartCopyStampProcessEx(photo, 1), kZelError_None);
  EXPECT_EQ(ZelApplyPartStamp(photo, pictures, &adjusted, {}, {80, 60}), kZelError_None);
  return ZelEndCopyStampProcess(photo);
}

struct Session {
  const char* name;
  const char* photo;
  std::vector<Step> steps, shortWay;  // the photo is looked at after each step of the short way
};

// The table of sessions. The lambdas in front of it build steps from a value, so that an entry
// reads like a list of what the user did.
std::vector<Session> Sessions() {
  const auto size = [](uint32_t code) { return Write(kZelPropertyRawSizeCode, code); };
  const auto hdr = [](uint32_t mode) { return Write(kZelPropertyHDRMode, mode); };
  const auto limited = [](uint32_t mode) { return Write(kZelPropertyImageLimitedMode, mode); };
  const auto look = [](ZelLookset id) { return Write(kZelPropertyLooksetID, id); };
  const Step pale = Write(kZelPropertySaturation, 40.0), trim = Write(kZelPropertyTrimRect, tagZelRect{40, 44, 48, 32});
  const Step brighter = Write(kZelPropertyToneCurveBrightness, 40.0), asShot = Call(ZelRevertRecipeToCaptured);
  const auto contrast = [](double value) { return Write(kZelPropertyToneCurveContrast, value); };
  const ZelToneCurve straight{8, 0, 255, 0, 255, 2, {{0, 0}, {255, 255}}};
  // The ends lie at 10 and 245 while the limits stay at 0 and 255, so a mix-up of end points and
  // limits changes the picture.
  const ZelToneCurve bent{8, 0, 255, 0, 255, 4, {{10, 0}, {64, 50}, {192, 205}, {245, 255}}};
  const Step drawn = Write(kZelPropertyToneCurveSet, ZelToneCurveSet{0, 0, bent, straight, straight, straight});
  // Reads the present curves, replaces the points of the master curve and writes the whole set
  // back. What sliders had done to those points is gone, so the sessions expect the same end as
  // with the curve drawn alone.
  const auto drawPoints = [bent](ZelHandle settings) {  // as a panel for curves does, which leaves the limits alone
    auto curves = Get<ZelToneCurveSet>(settings, kZelPropertyToneCurveSet);
    curves.master.pointCount = bent.pointCount;
    // Copies the whole array, not just the four points in use, so no point of a longer curve stays
    // behind them.
    std::ranges::copy(bent.points, curves.master.points);
    return Set(settings, kZelPropertyToneCurveSet, curves);
  };
  // Moves one point of the blue curve and writes the master curve back just as it was read. With a
  // brightness of 40 in force, that must neither add the slider a second time nor lose it:
  // brighter then bluer has to equal bluer then brighter.
  const auto drawBlue = [](ZelHandle settings) {
    auto curves = Get<ZelToneCurveSet>(settings, kZelPropertyToneCurveSet);
    curves.blue.points[0].y = 40;
    return Set(settings, kZelPropertyToneCurveSet, curves);
  };
  const Step bluer = [=](Editor& editor) { return drawBlue(editor.host.server()); };
  const Step sharper = Write(kZelPropertySharpnessStrength, 9.0);
  constexpr const char* kHdr = "Or3OfNewestCamera";
  // Some ends are not obvious. Taking back a size leads to the shot, so after a saved size(3) the
  // short way ends with size(1), not 3. HDR mode switched on and off leaves size(1) as well,
  // although 3 had been saved. An empty short way means that the photo has to look untouched.
  return {
      {"a slider moves after it was taken back",
       "Or2",
       {Look, TakeBack(kZelPropertySharpnessStrength), sharper},
       {sharper}},
      {"a turn is taken back at once",
       "Jpeg",
       {Write(kZelPropertyQuarterTurn, 1u), TakeBack(kZelPropertyOrientation)},
       {}},
      {"a slider takes its curve back", "Jpeg", {Look, brighter, TakeBack(kZelPropertyToneCurveBrightness)}, {}},
      {"a curve takes its sliders back", "Jpeg", {Look, brighter, TakeBack(kZelPropertyToneCurveSet)}, {}},
      {"a contrast goes and the brightness stays", "Jpeg", {contrast(30), brighter, contrast(0)}, {brighter}},
      {"a drawn curve is back when its contrast is", "Jpeg", {drawn, contrast(95), contrast(40), contrast(0)}, {drawn}},
      {"a curve is drawn where sliders had moved it",
       "Jpeg",
       {contrast(30), brighter, [=](Editor& editor) { return drawPoints(editor.host.server()); }},
       {drawn}},
      {"the curve of one channel is drawn beside a slider", "Jpeg", {brighter, bluer}, {bluer, brighter}},
      {"a curve is drawn in a recipe where a slider had moved it",
       "Jpeg",
       {contrast(30), brighter, Keep(ZelGetFullRecipe), [=](Editor& editor) { return drawPoints(editor.kept); },
        Give(ZelReplaceRecipe)},
       {drawn}},
      {"the curve of one channel is drawn in a recipe beside a slider",
       "Jpeg",
       {brighter, Keep(ZelGetFullRecipe), [=](Editor& editor) { return drawBlue(editor.kept); },
        Give(ZelReplaceRecipe)},
       {bluer, brighter}},
      {"a contrast goes from a recipe and the brightness stays",
       "Jpeg",
       {contrast(30), Keep(ZelGetFullRecipe), WriteToKept(kZelPropertyToneCurveBrightness, 40.0),
        WriteToKept(kZelPropertyToneCurveContrast, 0.0), Give(ZelReplaceRecipe)},
       {brighter}},
      {"a curve drawn in a recipe is back when its contrast is",
       "Jpeg",
       {drawn, Keep(ZelGetFullRecipe), WriteToKept(kZelPropertyToneCurveContrast, 95.0),
        WriteToKept(kZelPropertyToneCurveContrast, 0.0), Give(ZelReplaceRecipe)},
       {drawn}},
      {"a curve and its sliders are kept value by value",
       "Jpeg",
       {drawn, contrast(30), brighter, Keep(ZelGetFullRecipe), CopyCurveValues, Give(ZelReplaceRecipe)},
       {drawn, contrast(30), brighter}},
      {"trimmed after a saved turn was taken back",
       "Jpeg",
       {Write(kZelPropertyOrientation, 90u), SaveAndReopen, asShot, trim},
       {trim}},
      {"trimmed after a size was dropped", "Or3", {Look, size(3), DropEdits, trim}, {trim}},
      {"a way back to the shot is undone", "RetouchedJpeg", {Look, asShot, DropEdits, pale, SaveAndReopen}, {pale}},

      {"a whole recipe is set again",
       "Or2",
       {look(kZelLookset_Landscape), Keep(ZelGetFullRecipe), sharper, Give(ZelSetRecipe)},
       {look(kZelLookset_Landscape)}},
      {"a whole recipe is set after its look was taken back",
       "Or2",
       {Look, look(kZelLookset_Neutral), TakeBack(kZelPropertyLooksetID), Keep(ZelGetFullRecipe), Give(ZelSetRecipe)},
       {}},
      {"one setting of a look replaces all",
       "Or2",
       {WriteToKept(kZelPropertySharpnessStrength, 9.0), Give(ZelReplaceRecipe)},
       {sharper}},
      {"a slider without its curve is set",
       "Jpeg",
       {WriteToKept(kZelPropertyToneCurveBrightness, 40.0), Give(ZelSetRecipe)},
       {brighter}},
      {"a slider without its curve replaces all",
       "Jpeg",
       {WriteToKept(kZelPropertyToneCurveBrightness, 40.0), Give(ZelReplaceRecipe)},
       {brighter}},

      {"retouched at a saved size that goes back",
       "Or3",
       {size(3), SaveAndReopen, Brighten, TakeBack(kZelPropertyRawSizeCode)},
       {size(3), Brighten, size(1)}},
      {"another size comes first after opening",
       "Or3",
       {size(3), Brighten, SaveAndReopen, size(1)},
       {size(3), Brighten, size(1)}},
      {"trimmed and saved at two sizes", "Or3", {size(3), trim, Save, size(2), Save, size(3)}, {size(3), trim}},

      {"limited for a while",
       "RetouchedOr3",
       {pale, Save, limited(1), limited(0), sharper, SaveAndReopen},
       {pale, sharper}},
      {"limited for a while at another size", "RetouchedOr3", {size(3), limited(1), limited(0)}, {size(3)}},

      {"HDR mode is undone",
       kHdr,
       {pale, Brighten, Save, Keep(ZelGetMemoryRecipe), hdr(1), Give(ZelReplaceRecipe)},
       {pale, Brighten}},
      {"HDR mode on and off at a saved size", kHdr, {size(3), trim, Save, hdr(1), hdr(0)}, {size(3), trim, size(1)}},
      {"a saved HDR mode keeps its size and tone",
       kHdr,
       {hdr(1), SaveAndReopen, Write(kZelPropertyLinearTone, 1u), size(3)},
       {hdr(1)}},
      {"HDR mode keeps its size against a recipe",
       kHdr,
       {hdr(1), WriteToKept(kZelPropertyRawSizeCode, 3u), Give(ZelSetRecipe)},
       {hdr(1)}},
      {"limited mode hides HDR mode", kHdr, {hdr(1), Look, limited(1)}, {limited(1)}},
  };
}

using EditingSessions = Started;

TEST_F(EditingSessions, EndWhereTheShortWayEnds) {
  for (const Session& session : Sessions()) {
    SCOPED_TRACE(session.name);
    // Two separate hosts with the same photo, so nothing that one of them remembers can help the
    // other.
    Editor editor(session.photo), other(session.photo);
    for (const Step& step : session.steps) EXPECT_EQ(step(editor), kZelError_None);
    // The short way asks for the size before its first step and after each one. The long way is
    // left alone unless it has a Look step, so edits whose effects are worked out too late or from
    // old values end differently.
    other.host.Size();
    for (const Step& step : session.shortWay) {
      EXPECT_EQ(step(other), kZelError_None);
      other.host.Size();
    }
    EXPECT_TRUE(AreSame(editor.host.Develop(), other.host.Develop()));
    // Equal pictures are not enough: a slider at the wrong value could be hidden by a curve that
    // makes up for it. So the settings a host would show are compared too.
    const auto shown = [](const Host& host) {
      const auto trim = Get<tagZelRect>(host.server(), kZelPropertyTrimRect);
      return std::tuple(trim.x, trim.y, trim.width, trim.height,
                        Get<double>(host.server(), kZelPropertyToneCurveBrightness),
                        Get<double>(host.server(), kZelPropertyToneCurveContrast),
                        Get<double>(host.server(), kZelPropertyOutputSharpness));
    };
    EXPECT_EQ(shown(editor.host), shown(other.host));
  }
}

// Here the end is not a picture but the answer of the library to the question whether the recipe
// was modified.
TEST_F(EditingSessions, ThatLeadBackToTheShotLeaveNothingChanged) {
  const Session sessions[] = {
      {"its own recipe", "Or2", {Keep(ZelGetFullRecipe), Give(ZelSetRecipe)}, {}},
      {"saved retouching is taken back", "RetouchedJpeg", {Call(ZelRevertRecipeToCaptured)}, {}}};
  for (const Session& session : sessions) {
    Editor editor(session.photo);
    for (const Step& step : session.steps) EXPECT_EQ(step(editor), kZelError_None);
    // Starts at a value that is not expected, so a call that succeeds without writing an answer
    // fails the check below.
    uint32_t differs = 9;
    EXPECT_EQ(ZelIsRecipeModifiedEx(editor.host.server(), 0, &differs), kZelError_None);
    EXPECT_EQ(differs, 0u) << session.name;
  }
}

}  // namespace
}  // namespace zel::test::laws
