// The two kinds of work that only requests with arrays of pictures have.
#pragma once

#include "ZelCore.h"

inline constexpr auto kZelProcessSequenceType_Photodiodes = static_cast<kZelProcessSequenceType>(15);
inline constexpr auto kZelProcessSequenceType_ColorMoire = static_cast<kZelProcessSequenceType>(17);
