// The blocks of camera and lens data that start-up loads; see property/process_wide.h for who reads them.
#pragma once

#include "run/model_object.h"

namespace zel {

// The lens-data block that comes with the camera models.
ZelError LoadCameraParameterData(CZelModelObject& model);

}  // namespace zel

// Looks for newer blocks in the lens resources and in the file "bin/ZELData3.tbl" beside the library's folder.
void ZelLoadParameterTable();
