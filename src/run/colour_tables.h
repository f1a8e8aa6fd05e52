// Makes the colour profiles or colour grids of a run, for every slot of the process data that has a key but none yet.
#pragma once

#include "run/process_data.h"

ZelError BuildColourProfiles(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind);
// `renew`: also those that are there.
ZelError BuildColourGrids(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind, bool renew);
