// What an OR3 file says about itself: its images from the track tables, its settings from the TIFF blocks in its boxes.
#pragma once

#include "container/metadata_setter.h"

namespace zel {

// `options` may select a frame. 13 when the file lacks the records that cameras write for every frame; its images are
// described all the same.
ZelError ReadOr3Metadata(CMetaDataSetter& setter, ByteSource& source, CZelPropertyContainer& data,
                         CZelPropertyContainer* options);

}  // namespace zel
