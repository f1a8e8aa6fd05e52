// Works out the white balance of a run from the mode that is set and the records of the camera.
#pragma once

#include "run/process_data.h"

ZelError BuildWhiteBalance(CZelProcessData& process, ICZelPropertyContainer& source);
