/*
 * Fills the empty table slots of the process data in three stages. Settings reads the properties
 * once; nothing it holds changes after that, so jobs that run side by side can share it. The
 * builder then turns the slots that have a key but no table into jobs, and each job carries a copy
 * of the key, its own tables and the function that fills them. The tables reach their slots only
 * after all jobs have ended.
 */
#include "run/tables/tone_tables.h"

#include <functional>
#include <initializer_list>

#include "base/levels.h"
#include "base/numbers.h"
#include "base/parallel.h"
#include "camera/model_groups.h"
#include "camera/model_table.h"
#include "colour/curves/curve_tables.h"
#include "colour/curves/tone_tables.h"
#include "colour/looks/lookset_id.h"
#include "colour/model_blocks.h"
#include "property/preset_records.h"
#include "run/develop_predicates.h"
#include "run/property_server.h"
#include "run/tables/tone_blending.h"

namespace zel {
namespace {

using Slot = ZelCacheSlot;

constexpr uint32_t kWide = 131072, kCurve = 65536;  // entries

class Table {
 public:
  explicit Table(uint32_t entries) : data_(CZelData::Create(entries * 4)) {
    if (!data_) throw CZelException(kZelError_OutOfMemory);
  }
  uint32_t* entries() const { return reinterpret_cast<uint32_t*>(data_->data()); }
  int32_t count() const { return static_cast<int32_t>(data_->size() / 4); }
  ZelRef<CZelData> data() const { return data_; }

 private:
  ZelRef<CZelData> data_;
};

struct Settings {
  uint32_t model, modelIndex;
  uint32_t hdrMode, style;
  bool extendedRange;
  bool straight;   // a straight tone curve
  int32_t middle;  // of the exposure, on 12 bits
  ToneLevels levels;
  double shadow, highlight;
  bool oneWay = true;       // shadow and highlight count in one direction only
  bool gamutTable = false;  // RAW movies whose colours come from a table of their own
  bool blends;
  ZelToneHeader header{};
  kZelImageSrc imageSource;
  bool thumbnail;  // no other step lifts its shadows and holds its highlights

  Settings(CZelProcessData& process, ICZelPropertyContainer& source);
};

Settings::Settings(CZelProcessData& process, ICZelPropertyContainer& source) {
  const RunValues& run = RunValuesOf(source);
  model = source.GetOr(prop::ModelID, 0);
  modelIndex = GetModelIndex(model);
  hdrMode = source.GetOr(prop::HDRMode, 0);
  style = BaseLooksetInUse(source);
  const uint32_t range = source.GetOr(prop::HighlightRangeMode, 0);
  extendedRange = range == 2;
  // The main and depth tables are blended from two only without an HDR mode: above index 90 at any
  // range, at 90 itself from range 2 on. It is settled here, before the limited mode below may set
  // hdrMode to 0.
  blends = hdrMode == 0 && (modelIndex > 90 || (modelIndex == 90 && range >= 2));
  straight = source.GetOr(prop::LinearTone, 0) == 1;
  middle = ToInt(source.GetOr(prop::ExposureBase, 1200));

  ZelLevelRecord record{};
  source.ReadIfPresent(prop::LevelRecord, &record);
  const ZelLevels12 on12Bits = ZelLevelsOn12Bits(record.levels);
  levels.black = on12Bits.black, levels.middle = on12Bits.middle, levels.white = on12Bits.white;

  ZelModelToneParameters tone{};
  // The process data come first and the source is asked only when they give nothing; with neither,
  // the header stays zero.
  if (process.Get(prop::ModelToneParameters, &tone) != kZelError_None)
    source.ReadIfPresent(prop::ModelToneParameters, &tone);
  header = tone.header;
  shadow = source.GetOr(prop::Shadow, 0);
  highlight = source.GetOr(prop::Highlight, 0);

  if (DevelopsInLimitedMode(source)) {
    oneWay = false;
    gamutTable = source.GetOr(prop::UseGamutTable, 0) != 0;
    // The table of its own rules out an HDR mode and a straight curve, so both must be cleared
    // before the lines below test them.
    if (gamutTable) hdrMode = 0, straight = false;
  }
  // A straight curve takes its middle from the exposure, not from the level record: 1200 gives
  // 300, and a negative value 0.
  if (straight) levels.middle = static_cast<uint32_t>(std::max(middle, 0) / 4);

  imageSource = run.imageSource;
  const bool hdrOutput = run.hdrSubMode == kHdrKept && source.HasValue(kZelPropertyRunHDRInformation);
  thumbnail = !gamutTable && hdrMode == 0 && !hdrOutput &&
              (imageSource == kZelImageSrc_Thumbnail || imageSource == kZelImageSrc_DCFThumbnail);
}

// Builds the tables that are missing. A photo keeps them for later; only its thumbnail has another main table.
class ToneTableBuilder {
 public:
  ToneTableBuilder(CZelProcessData& process, const Settings& settings) : process_(process), s(settings) {}

  ZelError Build() {
    AddTables();
    // Side by side; stored in the order in which they were asked for, up to the first that failed.
    std::vector<ZelError> errors(jobs_.size());
    // Each job writes only its own tables and its own element of errors, so no lock is needed. The
    // list of jobs must not grow from here on, as they are reached by reference.
    Check(ParallelRows(static_cast<int32_t>(jobs_.size()), [&](int32_t begin, int32_t end) {
      for (int32_t i = begin; i < end; ++i)
        errors[i] = Guarded([&] { return jobs_[i].build(jobs_[i]), kZelError_None; });
    }));
    for (size_t i = 0; i < jobs_.size(); ++i) {
      if (errors[i] != kZelError_None) return errors[i];
      for (const auto& [slot, table] : jobs_[i].tables) process_.slot(slot).SetObject(table.data());
    }
    return kZelError_None;
  }

 private:
  struct Made {
    Slot slot;
    Table table;
  };
  struct Job {
    ZelCurveBlock record{};  // a copy: what the slot's key says must stay
    std::vector<Made> tables;
    std::function<void(Job&)> build;
  };

  bool IsMissing(Slot slot) const { return process_.slot(slot).key() && process_.slot(slot).empty(); }

  void Add(std::initializer_list<Slot> slots, uint32_t entries, std::function<void(Job&)> build) {
    // One missing slot is enough to make all tables of the job again, so that a tone table and its
    // gain table come from the same key.
    if (std::none_of(slots.begin(), slots.end(), [&](Slot slot) { return IsMissing(slot); })) return;
    const auto& key = process_.slot(*slots.begin()).key();
    Job job;
    // The key is copied byte by byte, so it must have exactly the size of the record; otherwise
    // there is no job and the slot stays as it is, without an error.
    if (!key || key->size() != sizeof job.record) return;
    std::memcpy(&job.record, key->data(), sizeof job.record);
    for (const Slot slot : slots) job.tables.push_back({slot, Table(entries)});
    job.build = std::move(build);
    jobs_.push_back(std::move(job));
  }

  void AddTables() {
    const auto buildMain = [this](Job& job) { BuildMainTable(job); };
    if (s.thumbnail) {
      Add({Slot::PreviewToneTable, Slot::PreviewGainTable}, kWide, buildMain);
    } else {
      Add({Slot::ToneTable, Slot::GainTable}, kWide, buildMain);
    }
    Add({Slot::DepthTable}, kWide, [this](Job& job) { BuildDepthTable(job); });
    Add({Slot::ChromaTable}, kCurve, [this](Job& job) { BuildCurve(job, kZelCurveKind_SignedWide); });
    if (s.hdrMode != 0) {
      // Full views and previews get a table that works in one direction, in a slot apart from the
      // one for other images.
      const bool whole = s.imageSource == kZelImageSrc_FullView || s.imageSource == kZelImageSrc_Preview;
      Add({whole ? Slot::SecondToneTable : Slot::SecondPreviewToneTable}, kWide,
          [this, whole](Job& job) { BuildSecondTable(job, whole); });
    }
    for (int channel = 0; channel < 4; ++channel) {
      // Counts on the four user curve slots following each other in the enumeration.
      const auto slot = static_cast<Slot>(static_cast<int>(Slot::UserCurve) + channel);
      Add({slot}, kCurve, [this](Job& job) { BuildCurve(job, kZelCurveKind_PointsWide); });
    }
  }

  void BuildCurve(Job& job, uint32_t kind) const {
    const Table& table = job.tables[0].table;
    // The size goes over in bytes: 65536 entries are 262144. A refusal is thrown and becomes the
    // error of this job.
    if (!ZelBuildCurveTable(s.model, kind, &job.record, reinterpret_cast<int32_t*>(table.entries()),
                            static_cast<uint32_t>(table.count()) * 4))
      throw CZelException(kZelError_PartMissing);
  }

  // The gain table stays as it is, all 0.
  void BuildStraightCurve(Job& job) const {
    ZelCurvePoints& points = job.record.points;
    points.count = 2;
    points.x[0] = points.y[0] = 0;
    points.x[1] = points.y[1] = 16384;
    job.record.shadow = job.record.highlight = 0;
    BuildCurve(job, kZelCurveKind_12BitWide);
  }

  ZelToneRequest RequestFor(const Job& job, uint32_t white, bool oneWay) const {
    return {.header = s.header,
            .points = job.record.points,
            .low = s.levels.black,
            .mid = s.levels.middle,
            .high = white,
            .pivot = s.middle,
            .highlight = s.highlight,
            .shadow = s.shadow,
            .oneWay = oneWay};
  }
  static std::span<uint32_t> SpanOf(const Table& table) {
    return {table.entries(), static_cast<size_t>(table.count())};
  }

  void BuildToneTable(Job& job, const Table& table, uint32_t white, uint32_t outputMax, uint32_t lookupMax,
                      bool oneWay) const {
    ZelToneRequest request = RequestFor(job, white, oneWay);
    if (s.gamutTable) request.highlight = request.shadow = 0;
    request.outputMax = outputMax;
    request.lookupMax = lookupMax;
    // Only the main job has a second table, for the gain; a depth job passes null.
    ZelBuildToneTable(request, SpanOf(table), job.tables.size() > 1 ? job.tables[1].table.entries() : nullptr);
  }

  void BuildMainTable(Job& job) const {
    const Table& tone = job.tables[0].table;
    if (s.hdrMode != 0) {
      ZelFillBaseToneGain(tone.entries(), tone.count(), s.model);
      const Table& gain = job.tables[1].table;
      // With an HDR mode the gain table maps each input to itself: entry 300 holds 300.
      for (int32_t i = 0; i < gain.count(); ++i) gain.entries()[i] = static_cast<uint32_t>(i);
      return;
    }
    if (s.straight) return BuildStraightCurve(job);
    // Thumbnails take shadow and highlight in both directions, even where Settings asks for one; a
    // gamut table asks for one although the limited mode cleared it.
    const bool oneWay = !s.thumbnail && (s.gamutTable || s.oneWay);
    BuildToneTable(job, tone, s.levels.white, 32767, 65535, oneWay);
    if (!s.blends || s.gamutTable) return;
    const uint32_t stretched = StretchedWhite(s.levels.white);
    // Two equal white levels would give the same table twice, with nothing to blend.
    if (stretched == s.levels.white) return;
    const Table second(kWide);
    BuildToneTable(job, second, stretched, 32767, 65535, oneWay);
    BlendToneTables({tone.entries(), kWide}, {second.entries(), kWide});
  }

  void BuildDepthTable(Job& job) const {
    const Table& table = job.tables[0].table;
    ZelCurvePoints& points = job.record.points;
    if (s.hdrMode != 0) return ZelFillBaseToneCurve(table.entries(), table.count(), s.model);
    if (s.gamutTable) return BuildToneTable(job, table, s.levels.white, 32767, 65535, true);
    if (s.straight) {
      // The last point of the key's curve becomes the end of the line: (0, 0), (8000, 9000),
      // (16000, 15000) leave a line to (16000, 15000), and without points it ends at 16383. The
      // count is limited first, since the key could name more points than the array holds.
      const uint16_t last = std::min<uint16_t>(points.count, ZelCurvePoints::kMaxPoints);
      const uint16_t x = last > 0 ? points.x[last - 1] : 16383, y = last > 0 ? points.y[last - 1] : 16383;
      points.count = 2;
      points.x[0] = points.y[0] = 0;
      points.x[1] = x, points.y[1] = y;
      points.inputHigh = 16383;
      points.outputHigh = 32767;
      job.record.shadow = job.record.highlight = 0;
      job.record.rangeSource = 1;
      return BuildCurve(job, kZelCurveKind_ByRangeWide);
    }
    uint32_t outputHigh = ScaleLevelTo12Bit(15, points.outputHigh), outputLow = ScaleLevelTo12Bit(15, points.outputLow);
    if (HasToneCurvesOn12Bits(s.model)) {
      // These models take half of the stored limits instead: 32767 gives 16383.
      outputHigh = points.outputHigh / 2u;
      outputLow = points.outputLow / 2u;
    }
    const auto build = [&](const Table& to, uint32_t white) {
      ZelBuildToneTable12To14(RequestFor(job, white, s.oneWay), SpanOf(to), outputLow, outputHigh);
    };
    build(table, s.levels.white);
    if (!s.blends) return;
    const uint32_t limited = LimitedWhite(s.levels, s.middle, s.modelIndex);
    const Table second(kWide);
    // With equal levels the second table is not built and the first is blended with itself, which
    // still keeps the result from falling.
    if (limited != s.levels.white) build(second, limited);
    BlendDepthTables({table.entries(), kWide}, {(limited != s.levels.white ? second : table).entries(), kWide},
                     s.levels);
  }

  void BuildSecondTable(Job& job, bool oneWay) const {
    // Low and high span the full 12 bits here, 0 to 4095, in place of the levels of the record,
    // and the middle comes from the exposure, 1200 giving 300.
    ZelToneRequest request = RequestFor(job, 4095, oneWay);
    request.highlight = std::max(request.highlight, 0.0);  // below 0 it would take the colours of thumbnails away
    request.low = 0;
    request.mid = static_cast<uint32_t>(std::max(s.middle, 0) / 4);
    request.style = {s.style, s.extendedRange, s.modelIndex};
    ZelBuildToneTable(request, SpanOf(job.tables[0].table));
  }

  // The jobs hold a pointer to this builder, so it must stay where it is until Build returns, and
  // the settings must outlive it.
  CZelProcessData& process_;
  const Settings& s;
  std::vector<Job> jobs_;
};

}  // namespace

ZelError BuildToneTables(CZelProcessData& process, ICZelPropertyContainer& source) {
  const Settings settings(process, source);
  return ToneTableBuilder(process, settings).Build();
}

}  // namespace zel
