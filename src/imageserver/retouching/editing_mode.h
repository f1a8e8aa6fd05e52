// Where the settings of a photo meet an open editing mode. Callers hold the lock of the photo. What answers nothing
// has found no such mode, or a setting that is none of its own: the photo then deals with it as usual.
#pragma once

#include <functional>
#include <optional>

#include "imageserver/image_server.h"

// The five settings of the selected group of part adjustments live in the editing server. `call` reads or writes one
// of them there; a write is committed at once.
using ZelGroupCall = std::function<ZelError(CZelObject& group)>;
std::optional<ZelError> ZelReadGroupSetting(CZelImageServer& server, ZelPropertyID id, const ZelGroupCall& call);
std::optional<ZelError> ZelWriteGroupSetting(CZelImageServer& server, ZelPropertyID id, const ZelGroupCall& call);
std::optional<ZelError> ZelRevertGroupSetting(CZelImageServer& server, ZelPropertyID id);

// `direction` is the value of kZelPropertyQuarterTurn.
void ZelTurnEditingMode(CZelImageServer& server, uint32_t direction);
// A recipe was set: the next commit must not put the earlier dust deletion back.
void ZelFollowSetRecipe(CZelImageServer& server, CZelRecipe& given);
