// The retouching operations of a photo. The work is an editing server's (retouch/editing/); here it is started and
// ended, and what it has recorded goes into the memory recipe. Every operation goes by the class of the server that
// exists, and answers 12 without one.
#pragma once

#include "image/image_array.h"
#include "imageserver/state/photo_state.h"
#include "run/property_server.h"

class CZelCopyStampServer;
class CZelPartAdjustmentServer;

namespace zel {

class Retouching {
 public:
  explicit Retouching(PhotoState& photo);
  Retouching(const Retouching&) = delete;
  Retouching& operator=(const Retouching&) = delete;
  ~Retouching();

  // ---- beginning and ending; modes are 0 copy stamp, 1 part adjustments, 2 from a second image ----
  ZelError StartCopyStampProcess(uint32_t wanted);
  // The same, for hosts that go by numbers. Only they can reset a mode.
  ZelError StartCopyStampProcessEx(uint32_t wanted);
  ZelError EndCopyStampProcess();
  // Drops what was not committed. Answers 96 in mode 2, of which nothing is stored from which it could start anew.
  ZelError ResetCopyStampProcess();
  ZelError IsCopyStampMode(uint32_t* flag);
  ZelError CommitEdits();

  // ---- painting ----
  ZelError SetCopyStampMask(uint32_t shape, uint32_t size);
  ZelError SetCopyStampMaskEx(uint32_t shape, uint32_t size, uint32_t strength);
  ZelError ApplyCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyLineCopyStamp(CZelImage* image, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source, tagZelPoint destination);
  ZelError ApplyLineCopyStampWith2Image(CZelImage* image, CZelImage& second, tagZelPoint source,
                                        tagZelPoint destination);
  ZelError ApplyDustReduction(CZelImage& image, uint32_t mode, tagZelPoint point);
  ZelError ApplyDustDeleteData(CZelImage& image);
  // `image` is made when it is null, else adjusted; `offset` is where it lies in the picture.
  ZelError ApplyPartStamp(CZelImageArray& images, CZelImage::Ref& image, tagZelPoint offset, tagZelPoint point);
  ZelError ApplyLinePartStamp(CZelImageArray& images, CZelImage::Ref& image, tagZelPoint offset, tagZelPoint point);
  ZelError GetPartAdjustmentGroupCount(uint32_t* count);
  ZelError SelectPartAdjustmentGroup(uint32_t group);

  // ---- back and forth ----
  // Whether dust data can be applied, then undo, revert, redo, apply all; each may be null.
  ZelError GetCopyStampCapability(uint32_t* dust, uint32_t* undo, uint32_t* revert, uint32_t* redo, uint32_t* applyAll);
  ZelError RevertCopyStamp(CZelImage* image);
  ZelError UndoCopyStamp(CZelImage* image);
  ZelError RedoCopyStamp(CZelImage* image);
  ZelError ApplyAllCopyStamp(CZelImage* image);

  // ---- where the settings and the runs of the photo meet an open mode; under the lock of the photo ----
  bool isOpen() const { return static_cast<bool>(server_); }
  // While part adjustments are open, the editing server holds the five settings of the selected group: they are read
  // and written there, and then committed. Null for other settings, and in other modes.
  CZelObject* EditorThatHolds(ZelPropertyID id) const;
  // For a setting that an editing server holds.
  ZelError RevertGroupSetting(ZelPropertyID id);
  // `direction` is the value of kZelPropertyQuarterTurn.
  void FollowQuarterTurn(uint32_t direction);
  // The next commit must not put the earlier dust deletion back.
  void FollowSetRecipe(CZelRecipe& given);
  // What a finished run has saved for undoing stamps. Takes the lock.
  void TakeSavedAreas(CZelPropertyServer& run);

 private:
  using Move = ZelError (CZelCopyStampServer::*)(CZelImage*);
  using Stroke = ZelError (CZelCopyStampServer::*)(CZelImage*, tagZelPoint, tagZelPoint);

  CZelPartAdjustmentServer* parts() const;
  // `otherKind` is the answer in a mode of another class.
  template <class Server = CZelCopyStampServer, class Work>
  ZelError WhileEditing(Work&& work, ZelError otherKind = kZelError_NotSupported);
  ZelError Navigate(Move move, CZelImage* image);
  ZelError PaintPart(Stroke stroke, CZelImageArray& images, CZelImage::Ref& image, tagZelPoint offset,
                     tagZelPoint point);

  PhotoState& photo_;
  ZelRef<CZelCopyStampServer> server_;  // while a mode is open
  // Hosts know it so: resets are refused until a mode was started by its number, and after number 2, even where that
  // left another mode open.
  bool lastNumberAllowsReset_ = false;
};

}  // namespace zel
