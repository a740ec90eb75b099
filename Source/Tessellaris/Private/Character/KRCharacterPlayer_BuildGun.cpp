#include "Character/KRCharacterPlayer.h"

// TODO(Equipment): these wait for the states of the build gun, as do HotKeyRecipe, HotKeyPaint and HotKeyBlueprint.

void AKRCharacterPlayer::ToggleBuildGun() {}

void AKRCharacterPlayer::ToggleBuildGunPaint() {}

void AKRCharacterPlayer::HotKeyDismantle() {}

void AKRCharacterPlayer::EquipBuildGunAndGoToMenuState() {}

void AKRCharacterPlayer::Input_CloseBuildGunMenu( const FInputActionValue& actionValue ) {}

void AKRCharacterPlayer::Input_SampleBuilding( const FInputActionValue& actionValue ) {}

TOptional<ECrosshairState> AKRCharacterPlayer::GetBuildGunCrosshairState() const { return {}; }
