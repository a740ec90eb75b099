/*
 * Presents one hard drive by its ID and leaves the pending rewards and rerolls to the research
 * manager, which it looks up on each call. Without a manager the queries give an empty or false
 * result and the actions do nothing.
 */
#include "Progression/KRHardDrive.h"

#include "KRGameplayEventTags.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHardDrive )

void UKRHardDrive::GetSchematics( TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	if( const AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() ) )
	{
		Manager->GetPendingRewardsForHardDrive( mHardDriveID, out_schematics );
	}
}

bool UKRHardDrive::HasReroll() const
{
	const AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() );
	return Manager && Manager->HasRerollsLeftForHardDrive( mHardDriveID );
}

bool UKRHardDrive::CanReroll() const
{
	const AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() );
	return Manager && Manager->CanRerollHardDrives();
}

void UKRHardDrive::Reroll( AKRPlayerController* controller )
{
	if( HasReroll() && CanReroll() )
	{
		// The manager needs no null check here, because HasReroll returns true only when it was
		// found.
		AKRResearchManager::Get( GetWorld() )->RerollHardDriveRewards( controller, mHardDriveID );
	}
}

void UKRHardDrive::ClaimSchematic( AKRPlayerController* controller, TSubclassOf<UKRSchematic> schematic )
{
	AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() );
	// Claiming needs a player and a chosen schematic, so a missing one also keeps the event below
	// from being dispatched.
	if( Manager && controller && schematic )
	{
		Manager->ClaimHardDrive( controller, this, schematic );
		KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::AlternativeRecipeUnlocked, controller, 1 );
	}
}
