// Keeps a photo up to date: reads its file on first use, and looks again at what edits have changed since.
#pragma once

#include "imageserver/rules/limited_mode.h"

namespace zel {

// Cheap when there is nothing to do. Takes the lock of the photo.
ZelError Refresh(PhotoState& photo);

// Holds the lock of a photo that is up to date: how an operation begins that needs the file. Throws what Refresh
// answers.
class ReadyScope {
 public:
  explicit ReadyScope(PhotoState& photo) : lock_(*photo.lock), mode_(photo.modes) { Check(Refresh(photo)); }

 private:
  const LockScope lock_;
  const LimitedModeScope mode_;
};

// Every change of settings begins and ends with a photo that is up to date: it meets those that are stored and those
// that were changed before, and shows at once. A change may consist of others, between which the photo stays as it is.
// While the file cannot be read, changes wait for the first refresh that can.
class ChangeScope {
 public:
  explicit ChangeScope(PhotoState& photo);
  ~ChangeScope();
  ChangeScope(const ChangeScope&) = delete;
  ChangeScope& operator=(const ChangeScope&) = delete;

 private:
  const LockScope lock_;
  PhotoState& photo_;
};

// For players of RAW movies: as Refresh, but with what the blocks of a frame say in the place of what the file says.
// Without blocks the frame that was told last goes on to count.
ZelError PrepareRawMovieFrame(PhotoState& photo, uint32_t count, const uint32_t* types, const uint32_t* sizes,
                              void* const* blocks);

}  // namespace zel
