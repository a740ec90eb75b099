/*
 * Looks after the players of the session, from their slots and colours to the shared to-do list
 * and the start items. AddPlayerState picks a slot on the server and subscribes to the colour
 * updates of the player state, and RemovePlayerState ends the subscription. Colours come from a
 * pool that claiming empties and releasing refills. The start items go to the character whose
 * arrival is reported while the flag for them is still unset, and setting the flag closes that
 * path for everyone else.
 */
#include "KRGameState.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRConstants.h"
#include "KRGameMode.h"
#include "KRGameRulesSubsystem.h"
#include "KRLogCategories.h"
#include "OnlineUserInfo.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Settings/KRAdvancedGameSettings.h"

void AKRGameState::AddPlayerState( APlayerState* playerState )
{
	// The base class puts the state into PlayerArray, so FindFreeSlot below meets the new player
	// there and has to leave him out.
	Super::AddPlayerState( playerState );
	if( AKRPlayerState* const Added = Cast<AKRPlayerState>( playerState ) )
	{
		// Slots are given out by the server alone. An inactive state keeps the number it has.
		if( HasAuthority() && !Added->IsInactive() )
		{
			Added->SetSlotNum( FindFreeSlot( Added ) );
		}
		// Keeps a single binding if the same state is added again, so that one colour change is
		// not passed on twice.
		Added->mOnColorDataUpdated.AddUniqueDynamic( this, &AKRGameState::OnPlayerStateSlotDataUpdated );
	}
	if( HasBegunPlay() )
	{
		SubmitNumPlayersTelemetry();
	}
}

void AKRGameState::RemovePlayerState( APlayerState* playerState )
{
	if( AKRPlayerState* const Removed = Cast<AKRPlayerState>( playerState ) )
	{
		Removed->mOnColorDataUpdated.RemoveDynamic( this, &AKRGameState::OnPlayerStateSlotDataUpdated );
	}
	Super::RemovePlayerState( playerState );
	if( HasBegunPlay() )
	{
		SubmitNumPlayersTelemetry();
	}
}

// A player keeps his slot as long as nobody else has it; otherwise he gets the lowest free one.
// With 0, 1 and 3 taken, a new player gets 2. Others who have no slot yet put INDEX_NONE into the
// set, which does no harm because the search starts at 0. The player state must not be null.
int32 AKRGameState::FindFreeSlot( const AKRPlayerState* playerState ) const
{
	TSet<int32> TakenSlots;
	for( const APlayerState* const Each : PlayerArray )
	{
		if( const AKRPlayerState* const Other = Cast<AKRPlayerState>( Each ); Other && Other != playerState )
		{
			TakenSlots.Add( Other->GetSlotNum() );
		}
	}
	if( playerState->GetSlotNum() != INDEX_NONE && !TakenSlots.Contains( playerState->GetSlotNum() ) )
	{
		return playerState->GetSlotNum();
	}
	int32 Slot = 0;
	while( TakenSlots.Contains( Slot ) )
	{
		++Slot;
	}
	return Slot;
}

// One user can have accounts on several backends, so each player is compared with all of the
// user's links. The first match decides, and no match gives null.
AKRPlayerState* AKRGameState::FindPlayerStateForOnlineUser( UOnlineUserInfo* userInfo ) const
{
	if( !userInfo )
	{
		return nullptr;
	}
	for( APlayerState* const Player : PlayerArray )
	{
		// GetV2 may only be called on an id of that kind, so players with another id are skipped
		// first.
		if( !Player || !Player->GetUniqueId().IsV2() )
		{
			continue;
		}
		for( const UOnlineUserBackendLink* const Link : userInfo->GetUserBackendLinks() )
		{
			if( Link->GetAccountId().IsValid() && Link->GetAccountId() == Player->GetUniqueId().GetV2() )
			{
				return Cast<AKRPlayerState>( Player );
			}
		}
	}
	return nullptr;
}

void AKRGameState::Server_SetPublicTodoList( const FString& newTodoList )
{
	if( !HasAuthority() )
	{
		return;
	}
	mPublicTodoList = newTodoList;
	for( APlayerState* const Each : PlayerArray )
	{
		if( AKRPlayerState* const Player = Cast<AKRPlayerState>( Each ) )
		{
			Player->Client_UpdatePublicTodoList( newTodoList );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Player colours

void AKRGameState::ClaimPlayerColor( AKRPlayerState* playerState )
{
	// An exhausted pool starts over with the full list, and players then share colours. With 4
	// colours and none released, the fifth player gets the first colour again.
	if( mAvailablePlayerColors.IsEmpty() )
	{
		mAvailablePlayerColors = mAllPlayerColors;
	}
	// The pool is still empty here only if there are no player colours at all; the player then
	// keeps the data he has.
	if( !mAvailablePlayerColors.IsEmpty() )
	{
		playerState->SetPlayerColorData( mAvailablePlayerColors[ 0 ] );
		mAvailablePlayerColors.RemoveAt( 0 );
	}
}

void AKRGameState::ReleasePlayerColor( AKRPlayerState* playerState )
{
	// A player whose login failed leaves without ever having had a colour.
	if( mAllPlayerColors.Contains( playerState->GetPlayerColorData() ) )
	{
		// After the pool has started over, two players can hold the same colour. When both leave,
		// it must go back only once.
		mAvailablePlayerColors.AddUnique( playerState->GetPlayerColorData() );
	}
}

void AKRGameState::OnPlayerStateSlotDataUpdated( AKRPlayerState* playerState ) { mOnPlayerStateSlotDataUpdated.Broadcast( playerState ); }

// ---------------------------------------------------------------------------------------------------------------------
// Start items

void AKRGameState::NotifyPlayerAdded( AKRCharacterPlayer* character )
{
	if( mTutorialIntroManager )
	{
		mTutorialIntroManager->AddPlayer( character );
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "No story tutorial intro manager created when calling NotifyPlayerAdded" ) );
	}
	// Does not depend on the tutorial manager, so the items are also given when the warning above
	// was logged.
	TryGiveStartingRecipes( character );
}

// In creative mode the higher of the option and the saved tier counts: option 0 and saved tier 3
// give 3. Otherwise the tier is 1 if onboarding is skipped and 0 if not.
int32 AKRGameState::GetTierOfStartItems() const
{
	if( mIsCreativeModeEnabled )
	{
		// The option is not saved. If the session restarts before its first player joins, only the rules still know the tier.
		const int32 SavedTier = mGameRulesSubsystem ? mGameRulesSubsystem->GetStartingTier() : 0;
		return FMath::Max( GetWorld()->GetSubsystem<UKRAdvancedGameSettings>()->GetIntOptionValue( KRGameRules::StartingTier ), SavedTier );
	}
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	return GameMode && GameMode->ShouldSkipOnboarding() ? 1 : 0;
}

void AKRGameState::TryGiveStartingRecipes( AKRCharacterPlayer* character )
{
	if( !HasAuthority() || mHasGivenStartingRecipes )
	{
		return;
	}
	// The flag stands for the whole session and not for one player, so whoever joins later gets
	// nothing. PreSaveGame clears it for the duration of a save while the first player is still
	// landing.
	mHasGivenStartingRecipes = true;

	const int32 StartingTier = GetTierOfStartItems();
	for( const auto& [ Tier, Recipes ] : GetDefault<UKRPlayerSettings>()->mRecipesToGivePlayersPerTier )
	{
		// Tiers add up: starting tier 2 gives the lists of tiers 0, 1 and 2. Skipping instead of
		// stopping means that the tiers need not be sorted.
		if( Tier > StartingTier )
		{
			continue;
		}
		for( const FRecipeAmountPair& Pair : Recipes.RecipeAmountPairs )
		{
			const TSubclassOf<UKRRecipe> Recipe = Pair.Recipe.LoadSynchronous();
			// The player gets the ingredients and not the product. A pair with amount 3, whose
			// recipe takes 2 of one item and 5 of another, gives 6 and 15. A recipe that fails to
			// load gives nothing.
			for( const FItemAmount& Ingredient : Recipe ? UKRRecipe::GetIngredients( Recipe ) : TArray<FItemAmount>() )
			{
				character->GetInventory()->AddStack( FInventoryStack( Pair.Amount * Ingredient.Amount, Ingredient.ItemClass ) );
			}
		}
	}
}
