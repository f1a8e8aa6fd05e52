// CZelProcessData, what developing derives from the settings, the file and the camera model: parameter blocks, white
// balance, histories, and the tables and profiles made from them. A picture keeps one for its life, each run works with
// one of its own, and tables travel between the two as long as the settings behind them are the same.
#pragma once

#include <array>

#include "colour/curves/model_curves.h"
#include "property/property_container.h"
#include "run/process_cache.h"

enum class ZelCacheSlot : uint8_t {
  DistortionTable = 0,
  VignettingTable = 1,
  AberrationTable = 2,
  PreviewToneTable = 3,
  PreviewGainTable = 4,
  GainRecordB = 5,  // only the key counts
  GainRecordC = 6,  // only the key counts
  SecondPreviewToneTable = 7,
  PreviewUserCurve = 8,  // 8 to 11 stay empty: thumbnails look values up in the next curves
  ToneTable = 12,
  GainTable = 13,
  DepthTable = 14,  // 12 to 14 bits
  ChromaTable = 15,
  SecondToneTable = 16,
  UserCurve = 17,             // 17 to 20: master, red, green, blue
  InputAltProfile = 21,       // in the place of InputProfile when the automatic tone is in the pixels already
  InputEmbeddedProfile = 22,  // for pictures that lie ready in the file
  InputProfile = 23,
  LooksetProfile = 24,
  HueAxisProfile = 25,
  CustomLooksetProfile = 26,
  SecondLooksetProfile = 27,
  RestorationFilter = 28,
};
inline constexpr size_t kZelCacheSlotCount = 29;

class CZelProcessData : public CZelPropertyContainer {
 public:
  explicit CZelProcessData(zel::ZelRef<CZelData> lensData = nullptr);

  zel::ZelRef<CZelObject> Clone() const override;
  // Tables and profiles in the cache answer under ids of their own.
  ZelError GetPropertySize(ZelPropertyID id, uint32_t index, uint32_t* valueType, uint32_t* size) override;
  ZelError GetPropertyData(ZelPropertyID id, uint32_t index, uint32_t size, void* data) override;
  bool HasValue(ZelPropertyID id) override;

  CZelProcessCacheData& slot(ZelCacheSlot slot) { return slots_[static_cast<size_t>(slot)]; }
  const CZelProcessCacheData& slot(ZelCacheSlot slot) const { return slots_[static_cast<size_t>(slot)]; }
  // One of four curve slots: 0 master, 1 red, 2 green, 3 blue.
  CZelProcessCacheData& curveSlot(ZelCacheSlot first, size_t channel) {
    return slots_[static_cast<size_t>(first) + channel];
  }

  // What the tables were made for; another value drops those that depend on it.
  void SetColorSpace(uint32_t colorSpace);
  void SetRawStageSetting(uint32_t setting);
  uint32_t colorSpace() const { return colorSpace_; }
  uint32_t rawStageSetting() const { return rawStageSetting_; }

  void ClearDerivedCaches();
  void ClearCustomLooksetCaches();
  // Level 0: nearly everything; 1: the large tone tables; others: nothing.
  void ReleaseCachedData(uint32_t level);

  // Before a run builds anything: takes what the picture still has for the same settings.
  void TakeFittingTablesFrom(const CZelProcessData& source);
  // After a run: keeps all that it made.
  void TakeAllTablesFrom(const CZelProcessData& run);

  bool IsLensCacheValid(ICZelPropertyContainer& recipe) const;

  const zel::ZelRef<CZelData>& lensData() const { return lensData_; }
  void SetLensDataBlock(zel::ZelRef<CZelData> data) { lensData_ = std::move(data); }

  bool prepared = false;
  bool looksetVariant = false;  // a variant of the preset applies
  ZelModelCurves modelCurves{};

 private:
  bool SameTables(const CZelProcessData& other) const;
  const CZelProcessCacheData* SlotOfProperty(ZelPropertyID id) const;
  zel::ZelRef<CZelData> PresetProfile() const;

  uint32_t colorSpace_ = zel::kNoValue;
  uint32_t rawStageSetting_ = 0;
  zel::ZelRef<CZelData> lensData_;
  std::array<CZelProcessCacheData, kZelCacheSlotCount> slots_;
};
