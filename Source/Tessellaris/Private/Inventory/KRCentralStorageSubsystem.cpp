#include "Inventory/KRCentralStorageSubsystem.h"

#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCentralStorageSubsystem)

AKRCentralStorageSubsystem* AKRCentralStorageSubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mCentralStorageSubsystem );
}

AKRCentralStorageSubsystem* AKRCentralStorageSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mCentralStorageSubsystem );
}
