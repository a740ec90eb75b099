#include "Debug/KRCheatManager.h"

// TODO(Player): the cheats for the photo mode and its camera.
void UKRCheatManager::Photo_ToggleAdvancedPhotoMode() {}
void UKRCheatManager::Photo_ToggleDebug() {}
void UKRCheatManager::Photo_PlaySequence() {}
void UKRCheatManager::Photo_ToggleSequencer() {}
void UKRCheatManager::Photo_SetManualFocusDistance( float ) {}
void UKRCheatManager::Photo_SetAperture( float ) {}
void UKRCheatManager::Photo_FocusTrackLookedAtObject() {}
void UKRCheatManager::Photo_ResetToDefault() {}
void UKRCheatManager::ShowSequenceList() {}
