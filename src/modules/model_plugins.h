// The camera-model plug-ins: modules in the folder "Model" beside the library. Start-up loads them and gives the rooms
// below the means to make model objects; shutdown ends them.
#pragma once

#include <string_view>

namespace zel {

// Loads every plug-in of the folder, in the order of their names; files that are none are passed over. The legacy
// engine is loaded and ended with them.
void ZelLoadModelModules();
void LoadModelPlugins(std::u16string_view folder);
void ZelUnloadModelModules();

}  // namespace zel
