// RAW movies, lens data of the host and package files.
#include "api/guard.h"

using namespace zel;

// Passes calls for RAW movie records, package files, lens data and the cloud image mode on to
// CZelCore. For a movie record, the caller describes its blocks in three parallel arrays, where
// entry i of each belongs to the same block and blockCount applies to all three. The record and
// its size come back through the last two pointers and are what ZelReleaseRawMovieParam takes
// later.
ZelError ZelCreateRawMovieParam(ZelHandle imageServer, ZelRawMovieFrame frame, uint32_t blockCount,
                                const uint32_t* blockTypes, const uint32_t* blockSizes, void* const* blocks,
                                void** record, uint32_t* size) {
  return Forward(Row("ZelCreateRawMovieParam"), &CZelCore::CreateRawMovieParam, imageServer, frame, blockCount,
                 blockTypes, blockSizes, blocks, record, size);
}

// Takes the record by value, so the caller's own pointer is not cleared and still holds the old
// address afterwards.
ZelError ZelReleaseRawMovieParam(void* record, uint32_t size) {
  return Forward(Row("ZelReleaseRawMovieParam"), &CZelCore::ReleaseRawMovieParam, record, size);
}

ZelError ZelOutputQIPFromCVXData(uint64_t reserved, ZelHandle restorationStream, ZelHandle packageStream) {
  return Forward(Row("ZelOutputQIPFromCVXData"), &CZelCore::OutputQIPFromCVXData, reserved, restorationStream,
                 packageStream);
}

ZelError ZelSetupQIPFile(const ZelWChar* path) {
  return Forward(Row("ZelSetupQIPFile"), &CZelCore::SetupQIPFile, path);
}

ZelError ZelSetQMLensData(const void* data, uint32_t size) {
  return Forward(Row("ZelSetQMLensData"), &CZelCore::SetQMLensData, data, size);
}

ZelError ZelSetCVXLensData(const void* data, uint32_t size) {
  return Forward(Row("ZelSetCVXLensData"), &CZelCore::SetCVXLensData, data, size);
}

ZelError ZelSetCloudImageMode(ZelHandle info, uint32_t mode) {
  return Forward(Row("ZelSetCloudImageMode"), &CZelCore::SetCloudImageMode, info, mode);
}
