// What a file says about itself: recognises its kind by its content and turns sizes, embedded pictures, dates,
// exposure, colour profile and maker note into properties of the parse data. The image server comes here when it opens
// a file.
#pragma once

#include "core/stream.h"

class CZelPropertyContainer;
struct ZelOR3ParseRecord;

// `options` may select a frame of an OR3 file (kZelPropertyFrameSelection, kZelPropertyMovieFrameSelection); may be
// null. 7: the file was recognised, but the engine does not develop its kind.
ZelError ZelReadFileMetadata(CZelStream* stream, CZelPropertyContainer* data, CZelPropertyContainer* options);

// The same for TIFF and record blocks that the caller holds, as those of RAW movie frames. Types: 0 main IFD, 1 Exif,
// 2 and 3 maker note, 4 metadata records.
ZelError ZelReadMetadataFromBuffer(uint32_t count, const uint32_t* types, const uint32_t* sizes, void* const* blocks,
                                   CZelPropertyContainer* data);
