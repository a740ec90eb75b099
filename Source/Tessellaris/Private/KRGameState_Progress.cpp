/*
 * Records what the session has reached: items picked up, map areas visited, the project assembly
 * and the best minigame results. Reporting the same thing again changes nothing, and listeners and
 * the research manager hear only of what is new.
 */
#include "KRGameState.h"

#include "KRLogCategories.h"
#include "Map/KRMapArea.h"
#include "Progression/KRProjectAssembly.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRSchematicManager.h"

void AKRGameState::ItemPickedUp( TSubclassOf<UKRItemDescriptor> itemClass )
{
	// Leaves out classes for which RememberPickUp returns false, and spares the research manager
	// an update for each further item of a known class.
	if( !UKRItemDescriptor::RememberPickUp( itemClass ) || IsItemEverPickedUp( itemClass ) )
	{
		return;
	}
	mPickedUpItems.Add( itemClass );
	if( mResearchManager )
	{
		mResearchManager->UpdateUnlockedResearchTrees();
	}
}

bool AKRGameState::IsItemEverPickedUp( TSubclassOf<UKRItemDescriptor> itemClass ) const { return mPickedUpItems.Contains( itemClass ); }

bool AKRGameState::IsCustomizerRecipeUnlocked() const
{
	// Loads the schematic class on the spot if it is not in memory yet. Without a schematic
	// manager the answer is no.
	return mSchematicManager && mSchematicManager->IsSchematicPurchased( mUnlockCustomizerSchematic.LoadSynchronous() );
}

void AKRGameState::SetProjectAssembly( AKRProjectAssembly* assembly )
{
	if( !HasAuthority() )
	{
		return;
	}
	// A load has restored the pointer before the assembly begins play and reports itself.
	if( IsValid( assembly ) && IsValid( mProjectAssembly ) && assembly != mProjectAssembly )
	{
		UE_LOG( LogGame, Error, TEXT( "More than 1 Project Assembly actor exists: \"%s\" and \"%s\"" ), *mProjectAssembly->GetName(), *assembly->GetName() );
		return;
	}
	// Null passes the check above, so it clears the pointer.
	mProjectAssembly = assembly;
}

void AKRGameState::SetHasInitalTradingPostLandAnimPlayed()
{
	if( HasAuthority() )
	{
		mHasInitalTradingPostLandAnimPlayed = true;
	}
}

void AKRGameState::AddUniqueVisistedMapArea( TSubclassOf<UKRMapArea> mapArea )
{
	if( HasAuthority() && !IsMapAreaVisisted( mapArea ) )
	{
		mVisitedMapAreas.Add( mapArea );
		MapAreaVisistedDelegate.Broadcast( mapArea );
	}
}

bool AKRGameState::IsMapAreaVisisted( TSubclassOf<UKRMapArea> mapArea ) const { return mVisitedMapAreas.Contains( mapArea ); }

// Appends to the array, so what the caller already has in it stays.
void AKRGameState::GetVisitedMapAreas( TArray<TSubclassOf<UKRMapArea>>& out_VisitedAreas ) const { out_VisitedAreas.Append( mVisitedMapAreas ); }

// Keeps one entry per level, with names compared by case. If the best is 500 points, a result of
// 501 replaces it, while 500 or less returns without a broadcast.
void AKRGameState::AddTetrominoResult( const FMiniGameResult& newResult )
{
	FMiniGameResult* const Best = mTetrominoLeaderBoard.FindByPredicate(
		[ &newResult ]( const FMiniGameResult& result ) { return result.LevelName.Equals( newResult.LevelName, ESearchCase::CaseSensitive ); } );
	if( !Best )
	{
		mTetrominoLeaderBoard.Add( newResult );
	}
	else if( newResult.Points > Best->Points )
	{
		*Best = newResult;
	}
	else
	{
		return;
	}
	mOnTetrominoLeaderBoardUpdated.Broadcast();
}
