/*
 * Records what one player has gained, seen and planned, from recipes and played messages to his
 * own schematics and shopping list. Some setters can be called on a client: they send themselves
 * to the server through a Server_ twin, which runs the same method again with authority.
 * Schematics that arrive by replication are announced through the schematic manager, whose
 * delegate leads back here and takes them off the shopping list. Each change to that list is
 * followed by mOnShoppingListUpdated, so its listeners see the list as it is after the change.
 */
#include "Player/KRPlayerState.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/GameStateBase.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Map/KRMapArea.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRStorySubsystem.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockSubsystem.h"

void AKRPlayerState::AddNewRecipe( TSubclassOf<UKRRecipe> recipe ) { mNewRecipes.AddUnique( recipe ); }

void AKRPlayerState::RemoveRecipe( TSubclassOf<UKRRecipe> recipe )
{
	// A client only asks and leaves its own list alone. The request comes back to this method on
	// the server, where the other branch does the removal.
	if( !HasAuthority() )
	{
		Server_RemoveRecipe( recipe );
	}
	else
	{
		mNewRecipes.Remove( recipe );
	}
}

void AKRPlayerState::Server_RemoveRecipe_Implementation( TSubclassOf<UKRRecipe> recipe ) { RemoveRecipe( recipe ); }

bool AKRPlayerState::HasMessageBeenPlayed( const UKRMessage* message ) const { return mPlayedMessages.Contains( message ); }

void AKRPlayerState::MarkMessageAsPlayed( UKRMessage* message )
{
	if( !HasAuthority() )
	{
		Server_MarkMessageAsPlayed( message );
	}
	else if( message )
	{
		// The test for null comes after the one for authority, so a client sends even a null
		// message and it is dropped here.
		mPlayedMessages.AddUnique( message );
	}
}

void AKRPlayerState::Server_MarkMessageAsPlayed_Implementation( UKRMessage* message ) { MarkMessageAsPlayed( message ); }

void AKRPlayerState::FetchImportantMessages()
{
	const AKRStorySubsystem* const Story = AKRStorySubsystem::Get( GetWorld() );
	if( !Story )
	{
		return;
	}
	for( UKRMessage* const Message : Story->mAllPlayedMessages )
	{
		// AddUnique lets this run again at any time without doubling entries. IsValid also skips
		// messages that are about to be destroyed.
		if( IsValid( Message ) && Message->IsMessageConsideredImportant() )
		{
			mPlayedMessages.AddUnique( Message );
		}
	}
}

// Returns true once for each exact class, not for each object: the first of two items of one class
// gives true, the second false. A subclass counts as a class of its own. Null gives false and
// records nothing.
bool AKRPlayerState::GetAndSetFirstTimeEquipped( AKREquipment* equipment )
{
	const TSubclassOf<AKREquipment> Class = equipment ? equipment->GetClass() : nullptr;
	if( !Class || mRememberedFirstTimeEquipmentClasses.Contains( Class ) )
	{
		return false;
	}
	mRememberedFirstTimeEquipmentClasses.Add( Class );
	return true;
}

void AKRPlayerState::AddArmSlots( int32 slotsToAdd )
{
	if( !HasAuthority() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Called AddArmSlots in playerstate from client. Doing nothing!" ) );
		return;
	}
	// The argument is a difference, not a new total: 2 slots and a call with 1 give 3.
	mNumArmSlots += slotsToAdd;
}

void AKRPlayerState::UpdateNumObservedInventorySlots()
{
	// There is no return here, so a client also updates its own count at once. The request carries
	// no number, because the server works out its own.
	if( !HasAuthority() )
	{
		Server_UpdateNumObservedInventorySlots();
	}
	// Without a count from the pawn the optional is unset, and the last observed number stays.
	mNumObservedInventorySlots = GetNumPawnInventorySlots().Get( mNumObservedInventorySlots );
}

void AKRPlayerState::Server_UpdateNumObservedInventorySlots_Implementation() { UpdateNumObservedInventorySlots(); }

void AKRPlayerState::AddVisitedArea( TSubclassOf<UKRMapArea> area ) { mVisitedAreas.AddUnique( area ); }

// ---------------------------------------------------------------------------------------------------------------------
// Schematics of this player alone

void AKRPlayerState::GiveAccessToPlayerSpecificSchematic( TSubclassOf<UKRSchematic> schematic ) { mPlayerSpecificSchematics.AddUnique( schematic ); }

// Without the unlock subsystem the list alone decides. On the server this question can change the
// list: a checkmark schematic without its checkmark is taken out, and a later checkmark does not
// bring it back by itself.
bool AKRPlayerState::IsPlayerSpecificSchematicPurchased( TSubclassOf<UKRSchematic> schematic )
{
	const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	const bool HasNoCheckmark = Unlocks && UKRUnlockSettings::IsCheckmarkSchematic( schematic ) && !Unlocks->DoesPlayerHaveCheckmarkUnlocked( GetPlayerName() );
	if( HasNoCheckmark && HasAuthority() )
	{
		// A client may receive the purchase before the checkmark, so it must keep what it has received.
		mPlayerSpecificSchematics.Remove( schematic );
	}
	// The checkmark counts here too, since on a client the schematic may still be in the list.
	return !HasNoCheckmark && mPlayerSpecificSchematics.Contains( schematic );
}

void AKRPlayerState::OnRep_PlayerSpecificSchematics( const TArray<TSubclassOf<UKRSchematic>>& previousPlayerSpecificSchematics )
{
	AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() );
	if( !Manager )
	{
		return;
	}
	// Only additions are announced: if the list held one schematic and now holds it, a second one
	// and a null, the result is the second alone. After a pure removal the result is empty, and
	// the last broadcast below still goes out with an empty array.
	const TArray<TSubclassOf<UKRSchematic>> Purchased = mPlayerSpecificSchematics.FilterByPredicate(
		[ & ]( TSubclassOf<UKRSchematic> schematic ) { return schematic && !previousPlayerSpecificSchematics.Contains( schematic ); } );
	// This is null while the player has no such pawn, and the listeners then receive a null
	// instigator.
	AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetPawn() );
	for( const TSubclassOf<UKRSchematic> Schematic : Purchased )
	{
		Manager->PurchasedSchematicDelegate.Broadcast( Schematic );
		Manager->PurchasedSchematicInstigatorDelegate.Broadcast( Schematic, Character );
	}
	Manager->PurchasedSchematicsInstigatorDelegate.Broadcast( Purchased, Character );
}

// ---------------------------------------------------------------------------------------------------------------------
// The shopping list

void AKRPlayerState::ListenForSchematicPurchased()
{
	// AddUniqueDynamic keeps a repeated call from binding the handler twice.
	UKRWhenReady::Call( this, [ this ]( AKRSchematicManager& schematics )
		{ schematics.PurchasedSchematicDelegate.AddUniqueDynamic( this, &AKRPlayerState::Native_OnSchematicPurchased ); } );
}

void AKRPlayerState::Native_OnSchematicPurchased( TSubclassOf<UKRSchematic> schematic )
{
	mShoppingListComponent->RemoveFromShoppingList( schematic.Get() );
	mOnShoppingListUpdated.Broadcast();
}

void AKRPlayerState::Native_OnRecipeConstructed( TSubclassOf<UKRRecipe> recipe, int32 numConstructed )
{
	mShoppingListComponent->RemoveAmountFromShoppingList( recipe.Get(), numConstructed );
	mOnShoppingListUpdated.Broadcast();
}

void AKRPlayerState::Client_OnRecipeConstructed_Implementation( TSubclassOf<UKRRecipe> recipe, int32 numConstructed )
{
	Native_OnRecipeConstructed( recipe, numConstructed );
}

void AKRPlayerState::Native_OnBlueprintConstructed( const FString& blueprintName, int32 numConstructed )
{
	mShoppingListComponent->RemoveBlueprintFromShoppingList( blueprintName, numConstructed );
	mOnShoppingListUpdated.Broadcast();
}

void AKRPlayerState::Server_OnBlueprintRemoved_Implementation( const FString& blueprintName )
{
	if( blueprintName.Len() > UKRBlueprintDescriptor::MaxNameLength )
	{
		return; // No shopping list has such a name.
	}
	// Any player may have listed the blueprint, so the server changes its copy of every player's
	// list and then tells each owner to do the same with his.
	for( APlayerState* const Each : GetWorld()->GetGameState()->PlayerArray )
	{
		if( AKRPlayerState* const Player = Cast<AKRPlayerState>( Each ) )
		{
			Player->mShoppingListComponent->OnBlueprintRemoved( blueprintName );
			Player->mOnShoppingListUpdated.Broadcast();
			Player->Client_OnBlueprintRemoved( blueprintName );
		}
	}
}

void AKRPlayerState::Client_OnBlueprintRemoved_Implementation( const FString& blueprintName )
{
	mShoppingListComponent->OnBlueprintRemoved( blueprintName );
	mOnShoppingListUpdated.Broadcast();
}
