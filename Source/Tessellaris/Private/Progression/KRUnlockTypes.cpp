/*
 * Defines what each kind of unlock does, mostly by passing its entries on to the unlock subsystem
 * or to the recipe and schematic managers. Most kinds override only ApplyEffect, which the base
 * class calls with a valid subsystem. Kinds that override Unlock or Apply can get a null subsystem
 * and check for it themselves.
 */
#include "Progression/KRUnlockTypes.h"

#include "Engine/Texture2D.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUnlockTypes )

void UKRUnlockRecipe::Unlock( AKRUnlockSubsystem* unlockSubsystem )
{
	// The base call ends in ApplyEffect, so recipes are available before they are marked as new.
	// Apply on its own makes them available without the mark.
	Super::Unlock( unlockSubsystem );
	for( const TSubclassOf<UKRRecipe> Recipe : mRecipes )
	{
		if( Recipe && unlockSubsystem )
		{
			unlockSubsystem->MarkRecipeAsNew( Recipe );
		}
	}
}

void UKRUnlockRecipe::ApplyEffect( AKRUnlockSubsystem& unlocks )
{
	AKRRecipeManager* const Manager = AKRRecipeManager::Get( &unlocks );
	for( const TSubclassOf<UKRRecipe> Recipe : mRecipes )
	{
		if( Recipe && Manager )
		{
			Manager->AddAvailableRecipe( Recipe );
		}
	}
}

void UKRUnlockBlueprints::ApplyEffect( AKRUnlockSubsystem& unlocks )
{
	Super::ApplyEffect( unlocks );
	unlocks.UnlockBlueprints();
}

void UKRUnlockSchematic::ApplyEffect( AKRUnlockSubsystem& unlocks )
{
	AKRSchematicManager* const Manager = AKRSchematicManager::Get( &unlocks );
	for( const TSubclassOf<UKRSchematic> Schematic : mSchematics )
	{
		// Skips schematics that are already purchased, so their unlocks are not run a second time
		// from here.
		if( Schematic && Manager && !Manager->IsSchematicPurchased( Schematic ) )
		{
			// The grant names no character, because an unlock does not know who caused it.
			Manager->GiveAccessToSchematic( Schematic, nullptr );
		}
	}
}

bool UKRUnlockCheckmark::HasPlayerUnlockedCheckmark( APlayerController* playerController, AKRUnlockSubsystem* unlockSubsystem ) const
{
	const AKRPlayerState* const PlayerState = playerController ? playerController->GetPlayerState<AKRPlayerState>() : nullptr;
	return PlayerState && unlockSubsystem && unlockSubsystem->DoesPlayerHaveCheckmarkUnlocked( PlayerState->GetPlayerName() );
}

void UKRUnlockEmote::ApplyEffect( AKRUnlockSubsystem& unlocks )
{
	for( const TSubclassOf<UKREmote> Emote : mEmotes )
	{
		unlocks.UnlockEmote( Emote );
	}
}

void UKRUnlockTape::UnlockTapes( AKRUnlockSubsystem* unlockSubsystem ) const
{
	for( const TSubclassOf<UKRTapeData> Tape : mTapeUnlocks )
	{
		if( unlockSubsystem )
		{
			unlockSubsystem->UnlockTape( Tape );
		}
	}
}

void UKRUnlockTape::Unlock( AKRUnlockSubsystem* unlockSubsystem )
{
	// Unlocks the tapes before OnUnlock fires, so that event already finds them. The base call
	// then reaches Apply, which goes through them again; UnlockTape ignores the repeats.
	UnlockTapes( unlockSubsystem );
	Super::Unlock( unlockSubsystem );
}

void UKRUnlockTape::Apply( AKRUnlockSubsystem* unlockSubsystem )
{
	UnlockTapes( unlockSubsystem );
	Super::Apply( unlockSubsystem );
}

void UKRUnlockCustomization::Apply( AKRUnlockSubsystem* unlockSubsystem )
{
	// Done ahead of the base call, so OnApply already sees the customizations unlocked. An
	// ApplyEffect would run only after that event.
	for( const TSubclassOf<UKRPlayerCustomizationDesc> Customization : mCustomizationUnlocks )
	{
		if( unlockSubsystem )
		{
			unlockSubsystem->UnlockPlayerCustomization( Customization );
		}
	}
	Super::Apply( unlockSubsystem );
}

void UKRUnlockScannableObject::ApplyEffect( AKRUnlockSubsystem& unlocks )
{
	for( const FScannableObjectData& Entry : mScannableObjects )
	{
		if( Entry.ItemDescriptor )
		{
			unlocks.UnlockScannableObject( Entry );
		}
	}
}

void UKRUnlockScannableResource::ApplyEffect( AKRUnlockSubsystem& unlocks )
{
	for( const FScannableResourcePair& Pair : mResourcePairsToAddToScanner )
	{
		if( Pair.ResourceDescriptor )
		{
			unlocks.UnlockScannableResource( Pair );
		}
	}
}

void UKRUnlockScannableResource::PostLoad()
{
	Super::PostLoad();

	// Only assets from before the pairs have entries in the older list.
	for( const TSubclassOf<UKRResourceDescriptor> Resource : mResourcesToAddToScanner )
	{
		// The older list had no node type, so its entries are taken as Node.
		mResourcePairsToAddToScanner.Add( { Resource, EResourceNodeType::Node } );
	}
	// Emptied so that an asset saved after the conversion does not add the same pairs again on its
	// next load.
	mResourcesToAddToScanner.Empty();
}
