#include "Player/KRPlayerState.h"

#include "Character/KRCharacterPlayer.h"
#include "Narrative/KRMessage.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockSubsystem.h"

void AKRPlayerState::AddNewRecipe( TSubclassOf<UKRRecipe> recipe ) { mNewRecipes.AddUnique( recipe ); }

bool AKRPlayerState::HasMessageBeenPlayed( const UKRMessage* message ) const { return mPlayedMessages.Contains( message ); }

void AKRPlayerState::GiveAccessToPlayerSpecificSchematic( TSubclassOf<UKRSchematic> schematic ) { mPlayerSpecificSchematics.AddUnique( schematic ); }

bool AKRPlayerState::IsPlayerSpecificSchematicPurchased( TSubclassOf<UKRSchematic> schematic )
{
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	if( Unlocks && UKRUnlockSettings::IsCheckmarkSchematic( schematic ) && !Unlocks->DoesPlayerHaveCheckmarkUnlocked( GetPlayerName() ) )
	{
		mPlayerSpecificSchematics.Remove( schematic );
	}
	return mPlayerSpecificSchematics.Contains( schematic );
}

void AKRPlayerState::OnRep_PlayerSpecificSchematics( const TArray<TSubclassOf<UKRSchematic>>& previousPlayerSpecificSchematics )
{
	AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() );
	if( !Manager )
	{
		return;
	}
	const TArray<TSubclassOf<UKRSchematic>> Purchased = mPlayerSpecificSchematics.FilterByPredicate(
		[ & ]( TSubclassOf<UKRSchematic> schematic ) { return schematic && !previousPlayerSpecificSchematics.Contains( schematic ); } );
	AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetPawn() );
	for( const TSubclassOf<UKRSchematic> Schematic : Purchased )
	{
		Manager->PurchasedSchematicDelegate.Broadcast( Schematic );
		Manager->PurchasedSchematicInstigatorDelegate.Broadcast( Schematic, Character );
	}
	Manager->PurchasedSchematicsInstigatorDelegate.Broadcast( Purchased, Character );
}
