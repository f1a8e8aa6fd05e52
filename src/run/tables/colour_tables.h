// Makes the colour profiles or colour grids of a run, for every slot of the process data that has a key but is empty.
#pragma once

#include "colour/profiles/profile.h"
#include "run/process_data.h"

namespace zel {

// What each profile or grid is made from; one whose settings changed is dropped.
void SetColourCacheKeys(CZelProcessData& process, ICZelPropertyContainer& source, bool isRaw);

ZelError BuildColourProfiles(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind);
// `renew`: also those that are there.
ZelError BuildColourGrids(CZelProcessData& process, ICZelPropertyContainer& source, uint32_t fileKind, bool renew);

// Shots whose preset needs a profile of its own: reduced RAW sizes, high sensitivities, automatic brightness.
bool ZelIsLooksetVariantRequired(ICZelPropertyContainer& source);

}  // namespace zel
