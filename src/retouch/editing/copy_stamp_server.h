// The state of a photo while somebody retouches it: the history, the brush, and the geometry of the picture that the
// host shows. Each edit is painted into that picture at once and recorded, so that it can be undone, redone and stored.
// Calls come under the lock of the photo, and may throw what they do not answer.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "property/retouching/stamp_history.h"
#include "retouch/stamps/stamp_pixels.h"

struct ZelDustDeleteParameters;

class CZelCopyStampServer : public CZelObject {
 public:
  using History = CZelCopyStampHistoryData;

  CZelCopyStampServer() : CZelObject(kZelObjectType_CopyStampServer) {}

  // Edits go on from those in `settings`, on the full view of `run`, whose captured picture has `photoSize`.
  void Start(zel::ZelRef<CZelPropertyServer> run, ICZelPropertyContainer& settings, tagZelSize photoSize);
  // The host has turned its picture.
  void RotateQuarterTurn(zel::ZelQuarterTurn direction);

  // ---- painting: 96 without a picture, 7 for one that is no RgbView16, 3 for more than a develop would play ----
  virtual ZelError SetMaskParams(uint32_t shape, uint32_t size);
  virtual ZelError SetMaskParamsEx(uint32_t shape, uint32_t size, uint32_t strength);
  virtual void TakeBrushFrom(const CZelCopyStampServer& other);
  // Begins a stroke, also when nothing of it lies inside the picture (13).
  virtual ZelError ApplyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination);
  // Goes on with the current stroke; 12 without one.
  virtual ZelError ApplyLineStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination);
  // 7 when there is no spot.
  virtual ZelError ApplyDustReduction(CZelImage& image, uint32_t mode, tagZelPoint point);
  // Repairs what the camera has listed. 7 without a list, 12 after any other edit, 13 when nothing was found; the
  // dust-delete history keeps the code as its status.
  ZelError ApplyDustDeleteData(CZelImage& image, const ZelDustDeleteParameters& parameters);

  // ---- back and forth: 12 when there is nothing to move over ----
  struct Capability {
    bool deleteDust, undo, redo;
  };
  Capability GetCapability() const;
  // Without a picture all edits are forgotten, also the dust deletion.
  virtual ZelError Revert(CZelImage* image);
  virtual ZelError Undo(CZelImage* image);
  virtual ZelError Redo(CZelImage* image);
  ZelError ApplyAll(CZelImage* image);
  virtual void DiscardRedo();
  // Takes over what `played` covered on the host's picture, when this history begins with the same records.
  virtual void TakeSavedAreas(const History& played);

  // ---- what the photo keeps ----
  struct Edited {
    ZelPropertyID id;
    const History* history;  // to be merged into the stored one
  };
  // Forgets a last stroke that changed nothing.
  virtual std::vector<Edited> Commit();
  // The size in which edits count, whatever RAW size the photo has got since the start.
  const tagZelSize& photoSize() const { return photoSize_; }
  bool modified() const { return modified_; }
  void MarkCommitted() { modified_ = false; }
  // Null for servers without dust deletion.
  const History* GetDustDeleteHistory() const { return dustHistory_.get(); }
  void SetDustDeleteHistory(const History& history);

 protected:
  ~CZelCopyStampServer() override = default;

  virtual void LoadHistories(ICZelPropertyContainer& settings);
  virtual void TurnHistories(zel::ZelQuarterTurn direction);
  virtual void PayForHistory(zel::WorkBudget& budget) const;

  const ZelEditGeometry& geometry() const { return converter_->outputGeometry(); }
  // The stroke that a line can go on with, or null.
  zel::CCopyStampInfo* OpenStroke(uint32_t kind);
  // What is left for painting. Other changes of the history have to forget it.
  zel::WorkBudget& Budget();
  void ForgetBudget() { budget_ = nullptr; }
  // Paints one position of `stroke`, or the first of a new one.
  zel::CCopyStampPositionInfo Paint(ZelStampCanvas canvas, tagZelPoint source, tagZelPoint destination,
                                    const zel::CCopyStampInfo* stroke, ZelBrushMask& brush);
  // Paints the records from `first` to before `end` again.
  virtual ZelError Replay(CZelImage& image, size_t first, size_t end);
  // Takes back all but the first records.
  virtual ZelError TakeBack(CZelImage& image, size_t left, History::Move move);
  void Move(History::Move move);

  std::optional<CZelCopyStampCoordinateAxisConverter> converter_;
  zel::ZelRef<History> history_;
  ZelCoveredPixels covered_;
  bool modified_ = false;

 private:
  bool CanDeleteDust() const { return hasDustList_ && dustHistory_->IsEmpty() && !history_->CanUndo(); }

  tagZelSize photoSize_{};
  CZelStampMask mask_;
  zel::ZelRef<History> dustHistory_;
  bool hasDustList_ = false;
  std::unique_ptr<zel::WorkBudget> budget_;
};
