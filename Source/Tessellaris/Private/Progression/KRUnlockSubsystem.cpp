#include "Progression/KRUnlockSubsystem.h"

#include "Inventory/KRCentralStorageSettings.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRUnlockSubsystem)

AKRUnlockSubsystem* AKRUnlockSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mUnlockSubsystem ); }

AKRUnlockSubsystem* AKRUnlockSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mUnlockSubsystem );
}

int32 AKRUnlockSubsystem::GetCentralStorageItemStackLimit() const { return GetDefault<UKRCentralStorageSettings>()->mDefaultItemStackLimit; }

float AKRUnlockSubsystem::GetCentralStorageTimeToUpload() const { return GetDefault<UKRCentralStorageSettings>()->mDefaultTimeToUpload; }

int32 AKRUnlockSubsystem::GetCentralStorageNumUploadSlots() const { return GetDefault<UKRPlayerSettings>()->mDefaultUploadSlots; }

void AKRUnlockSubsystem::Init() { UE_LOG( LogSchematics, Verbose, TEXT( "No schematic can be bought: the session unlocks nothing" ) ); }
