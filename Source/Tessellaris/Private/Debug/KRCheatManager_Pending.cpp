#include "Debug/KRCheatManager.h"

// TODO(World): the cheats for world events and gifts.
void UKRCheatManager::Server_TriggerRandomWorldEvent_Implementation() {}
void UKRCheatManager::Server_SpawnFallingGiftBundle_Implementation() {}

// TODO(Player): the cheats for the rich presence, the photo mode and its camera.
void UKRCheatManager::Online_TriggerPresenceUpdate() {}
void UKRCheatManager::Photo_ToggleAdvancedPhotoMode() {}
void UKRCheatManager::Photo_ToggleDebug() {}
void UKRCheatManager::Photo_PlaySequence() {}
void UKRCheatManager::Photo_ToggleSequencer() {}
void UKRCheatManager::Photo_SetManualFocusDistance( float ) {}
void UKRCheatManager::Photo_SetAperture( float ) {}
void UKRCheatManager::Photo_FocusTrackLookedAtObject() {}
void UKRCheatManager::Photo_ResetToDefault() {}
void UKRCheatManager::ShowSequenceList() {}
void UKRCheatManager::ClearMessageCooldown() {}
