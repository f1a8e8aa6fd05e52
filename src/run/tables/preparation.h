// Fills the process data of a run before it develops: the blocks of the camera model, what each table is made from, and
// then the tables that are missing. Which of them a picture needs follows from its kind and its camera.
// `source` answers the settings; with a property server the request counts as well. Embedded pictures need nothing.
#pragma once

#include "run/model_object.h"
#include "run/process_data.h"

namespace zel {

// The model's blocks, and the keys of all tables: one whose settings changed is dropped. The model may be null for
// files that are no RAW files.
ZelError PrepareModelParameterTables(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject* model);
// Of all that, only what the decoders of RAW data read.
void PrepareForDecoding(CZelProcessData& process, ICZelPropertyContainer& source, CZelModelObject* model);
ZelError PrepareWhiteBalance(CZelProcessData& process, ICZelPropertyContainer& source);
// Lens, tone and colour tables.
ZelError PrepareForImageServer(CZelProcessData& process, ICZelPropertyContainer& source);

// The same for a frame of a RAW movie: lens and tone tables, and colour grids in the place of profiles.
ZelError PrepareDevelopParameters(CZelProcessData& process, ICZelPropertyContainer& source);
ZelError PrepareColourGrids(CZelProcessData& process, ICZelPropertyContainer& source);

}  // namespace zel
