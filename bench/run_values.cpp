// What the values of a develop run cost, beside a plain copy of as many bytes.
#include <cstdio>
#include <vector>

#include "base/error.h"
#include "base/parallel.h"
#include "bench/timing.h"
#include "colour/curves/tone_levels.h"
#include "colour/curves/tone_tables.h"
#include "colour/profiles/profile_manager.h"
#include "core/memory_stream.h"
#include "lens/coefficients.h"
#include "property/image_area_record.h"
#include "property/setting_rules.h"
#include "run/property_server.h"
#include "run/tables/colour_tables.h"
#include "run/tables/lens_tables.h"
#include "run/tables/preparation.h"
#include "run/tables/tone_tables.h"

using namespace zel;

namespace {

using namespace zel;

// Times three things that a develop run asks of its values: setting up a property server, working
// out the trimmed size, and building the tone tables. The sources are a recipe with its plain
// properties filled with zeros and a few facts about a JPEG picture of 6000 by 4000. One server
// serves both the sizes and the tone tables, so what the first measurement sets, such as the
// distortion correction, is still set during the second.
void Print(const char* what, double microseconds, const char* aim = "") {
  std::printf("%-50s %10.2f us   %s\n", what, microseconds, aim);
}

ZelRef<CZelRecipe> FullRecipe() {
  auto recipe = MakeZel<CZelRecipe>();
  // Source of all values below, so no property may be larger than these 4096 bytes.
  const std::vector<uint8_t> zeros(4096);
  for (const ZelPropertyID id : kRecipeIDs) {
    // A size of 0 in the type table stands for no fixed size; such a property gets 1024 bytes.
    // Objects are left out, since raw bytes cannot stand for them.
    const uint32_t type = ZelGetPropertyValueType(id), bytes = FindPropertyType(id)->bytes;
    if (type && type != CZelAnyValue::kObject)
      Check(recipe->SetPropertyData(id, 0, bytes ? bytes : 1024, zeros.data()));
  }
  return recipe;
}

// The same recipe takes four places of the source, so a lookup that passes through them meets the
// same values each time.
ZelRef<CZelPropertyServer> MakeServer(CZelRecipe& recipe, CZelParseData& parse, CZelStream& stream) {
  return MakeZel<CZelPropertyServer>(
      CZelPropertyServer::Source{&stream, &recipe, &recipe, &recipe, &recipe, &parse, CZelData::Create(48)});
}

void SetToneKeys(CZelProcessData& process) {
  ZelCurvePoints points{};
  points.storedCount = points.count = 3;
  // With point 0 left at zero the curve runs through (0, 0), (4800, 7000) and (16383, 16383).
  points.x[1] = 4800, points.y[1] = 7000, points.x[2] = points.y[2] = 16383;
  points.inputHigh = 16383, points.outputHigh = 4095;
  ZelCurveBlock key{};
  // The six numbers are those that `MeasureToneTables` puts at the front of its level record; the
  // two have to be changed together.
  InitNormalizedGainRecord({12, 0, 4095, 1200, 0, 4095}, points, 0, 0, 0, 0, 0, &key);
  for (const int slot : {12, 13, 14, 15}) process.slot(static_cast<ZelCacheSlot>(slot)).SetKey(key);
}
void DropTables(CZelProcessData& process) {
  // The range takes in slots 12 to 15, for which `SetToneKeys` sets the keys.
  for (int slot = 3; slot <= 20; ++slot) process.slot(static_cast<ZelCacheSlot>(slot)).SetObject(nullptr);
}

void MeasureToneTables(CZelPropertyServer& server) {
  const ZelToneHeader header{0, 100, 1, 1, 2, 0};
  uint8_t block[112] = {};
  // The header fills the front of the block and the rest stays zero.
  std::memcpy(block, &header, sizeof header);
  CZelProcessData& process = *server.processData();
  Check(process.SetPropertyData(kZelPropertyModelToneParameters, 0, sizeof block, block));
  const double levels[39] = {12, 0, 4095, 1200, 0, 4095};
  Check(server.SetPropertyData(kZelPropertyLevelRecord, 0, sizeof levels, levels));
  ZelToneCurveSet curves;
  InitToneCurveSet(&curves);
  curves.master.points[1].y = 240;
  Check(server.SetPropertyData(kZelPropertyToneCurveSet, 0, sizeof curves, &curves));
  // Done once and ahead of the timing, so the figures hold the building of the tone tables alone.
  Check(PrepareModelParameterTables(process, server, nullptr));

  const auto build = [&] {
    // Without this the tables of the run before would still lie in their slots, and there would be
    // nothing to build.
    DropTables(process);
    if (BuildToneTables(process, server) != kZelError_None) std::puts("failed");
  };
  Print("tone curves of a JPEG file", Microseconds(50, build));
  // Has to come after the first measurement, which is meant to run without these keys.
  SetToneKeys(process);
  Print("all tone tables of a RAW file", Microseconds(50, build), "aim 5000");
  SetWorkerCountOverride(1);
  Print("the same on one worker", Microseconds(50, build));
  SetWorkerCountOverride(0);
  // 2,883,584 bytes, or 2.75 MiB.
  const std::vector<uint8_t> from(3 * 524288 + 5 * 262144, 1);
  std::vector<uint8_t> to(from.size());
  Print("a copy of as many bytes", Microseconds(50, [&] { std::copy(from.begin(), from.end(), to.begin()); }));
}

void MeasureSizes(CZelPropertyServer& server) {
  const auto size = [&] {
    tagZelSize result{};
    if (server.GetPropertyData(kZelPropertyTrimmedSize, 0, sizeof result, &result) != kZelError_None)
      std::puts("failed");
  };
  Print("the size of the developed picture", Microseconds(20000, size), "aim 2");
  constexpr double kAmount = 100;
  Check(server.SetPropertyData(kZelPropertyDistortionCorrection, 0, sizeof kAmount, &kAmount));
  Check(server.SetPropertyState(kZelPropertyDistortionCorrection, 1));
  auto& slot = server.processData()->slot(ZelCacheSlot::DistortionTable);
  // The key is taken only after the correction is set and switched on, so that it describes the
  // settings under which the table is looked up.
  slot.SetKey(ZelDistortionKey::Of(server));
  const auto table = CZelData::Create(ZelLensTableEntries(ZelLensTable::Distortion) * 4);
  auto* entries = reinterpret_cast<int32_t*>(table->data());
  // A steady rise over entries 14000 to 26288. The last value, 1,228,800,000, still fits into 32
  // bits with a sign.
  for (int32_t i = 0; i < 12289; ++i) entries[14000 + i] = i * 100000;
  slot.SetObject(table);
  Print("the same with lens correction", Microseconds(2000, size));
}

}  // namespace

int main() {
  // Declared first, so that it outlasts the server and all the measurements.
  const WorkerScope workers;
  const auto recipe = FullRecipe();
  const auto parse = MakeZel<CZelParseData>();
  const auto stream = MakeZel<CZelMemoryStream>();
  ZelImageAreaRecord area{};
  area.validWidth = 6000, area.validHeight = 4000;
  Check(parse->SetPropertyData(kZelPropertyImageArea, 0, sizeof area, &area));
  Check(parse->Set(prop::FileKind, kZelFileKind_JPEG));
  Check(parse->Set(prop::PixelPitch, 6000));
  Check(parse->Set(prop::HasLensData, 1));

  Print("a property server", Microseconds(2000, [&] { (void)MakeServer(*recipe, *parse, *stream); }), "aim 200");
  const auto server = MakeServer(*recipe, *parse, *stream);
  MeasureSizes(*server);
  MeasureToneTables(*server);
}
