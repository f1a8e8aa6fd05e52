// Makes the tone and curve tables of a run, for every slot of the process data that has a key but no table.
#pragma once

#include "run/process_data.h"

namespace zel {

ZelError BuildToneTables(CZelProcessData& process, ICZelPropertyContainer& source);

}  // namespace zel
