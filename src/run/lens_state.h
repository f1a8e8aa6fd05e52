// Which lens corrections a picture can have.
#pragma once

#include "property/property_container.h"

namespace zel {

// Whether the lens-aberration restoration is switched on, has its data and the size of a pixel, and applies to the RAW
// size in use.
bool ZelIsCVXEnabled(ICZelPropertyContainer& settings, ICZelPropertyContainer& parseData);

// Whether there are restoration data for the photo's lens (1) or not (0); 7 for photos that cannot have any.
ZelError ZelCheckCVXLensData(ICZelPropertyContainer* parseData, uint32_t* available);

// No step corrects diffraction, nor the fringes of cameras that bring curves of their own, so a host cannot ask for an
// amount of them other than as shot. Amounts of the shot, and of another photo or program, may stand: the photo
// develops without.
bool IsMissingLensCorrection(ICZelPropertyContainer& settings, ICZelPropertyContainer* asShot, ZelPropertyID id,
                             double amount);

// Passes over settings that do not have the correction.
void SetLensState(ICZelPropertyContainer& settings, ZelPropertyID id, bool on);
// What a layer further down says can only be covered by a value and a state together.
template <class T>
void SetLensSetting(ICZelPropertyContainer& settings, Property<T> setting, T value, bool on) {
  if (settings.Set(setting, value) == kZelError_None) SetLensState(settings, setting, on);
}

}  // namespace zel
