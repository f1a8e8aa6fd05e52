// A photo as one request sees it.
#pragma once

#include "imageserver/open/refresh.h"

namespace zel {

// A copy that is taken under one lock before anything is decoded. All that a request needs of the photo comes from
// here, so that settings can be changed meanwhile; such changes are for the next picture. What the runs of the request
// have made for later ones goes back to the photo in the end.
class PhotoMoment : public PhotoState {
 public:
  // Throws what Refresh answers.
  explicit PhotoMoment(PhotoState& photo) : PhotoMoment(photo, ReadyScope(photo)) {}
  ~PhotoMoment();

  // Whom the request was made to; only for the log.
  const PhotoState& photo() const { return photo_; }

 private:
  PhotoMoment(PhotoState& photo, const ReadyScope&);
  void HandBack();
  bool StillFitsPhoto() const;
  void HandBackTables();
  void HandBackAnalysis();

  PhotoState& photo_;
  const ZelRef<CZelProcessData> processOfPhoto_;  // as it was when this copy was taken
};

}  // namespace zel
