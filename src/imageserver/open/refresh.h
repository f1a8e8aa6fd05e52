// Keeps a photo up to date: reads its file on first use, and looks again at what edits have changed since.
#pragma once

#include "imageserver/state/photo_state.h"

namespace zel {

// Cheap when there is nothing to do. Takes the lock of the photo.
ZelError Refresh(PhotoState& photo);

// Some changes depend on the stored settings or carry others along. Left to the first refresh, they would meet the
// edits that were made after them too. A file that cannot be read now tells so later.
void ReadBeforeChange(PhotoState& photo);

// Holds the lock of a photo that is up to date: how an operation begins that needs the file. Throws what Refresh
// answers.
class ReadyScope {
 public:
  explicit ReadyScope(PhotoState& photo) : lock_(*photo.lock) { Check(Refresh(photo)); }

 private:
  const LockScope lock_;
};

// For players of RAW movies: the same with what a frame says about itself, in the place of the file's.
ZelError PrepareRawMovieFrame(PhotoState& photo, uint32_t count, const uint32_t* types, const uint32_t* sizes,
                              void* const* blocks);

}  // namespace zel
