#include "KRGameState.h"

#include "Buildables/KRBuildableTradingPost.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/GameMode.h"
#include "GameFramework/PlayerState.h"
#include "KRLogCategories.h"
#include "Map/KRMapArea.h"
#include "Progression/KRStartingPod.h"
#include "Progression/KRTutorialIntroManager.h"

/** Returns whether the player who lands first is still in the pod. He is then not saved, and neither are the start items, which he has. */
static bool IsFirstPlayerLanding( const AKRTutorialIntroManager* tutorial )
{
	const AKRStartingPod* const Pod = tutorial ? tutorial->GetStartingPod() : nullptr;
	return IsValid( Pod ) && Pod->IsIntroSequencePlaying();
}

int32 AKRGameState::GetTotalPlayDuration() const { return int32( mPlayDurationWhenLoaded + GetServerWorldTimeSeconds() ); }

void AKRGameState::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	mPlayDurationBeforeSave = mPlayDurationWhenLoaded;
	mPlayDurationWhenLoaded = GetTotalPlayDuration();
	mHasGivenStartingRecipes &= !IsFirstPlayerLanding( mTutorialIntroManager );
}

void AKRGameState::PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	mPlayDurationWhenLoaded = mPlayDurationBeforeSave;
	mHasGivenStartingRecipes |= IsFirstPlayerLanding( mTutorialIntroManager );
}

void AKRGameState::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	const int32 NumEmpty = PlayerArray.RemoveAll( []( const APlayerState* PlayerState ) { return PlayerState == nullptr; } );
	if( NumEmpty > 0 )
	{
		UE_LOG( LogSave, Warning, TEXT( "Warning, found %i nullpointers in PlayerArray during load" ), NumEmpty );
	}

	// Nobody has logged in yet: the players take their states back when they come.
	if( AGameMode* const GameMode = GetWorld()->GetAuthGameMode<AGameMode>() )
	{
		for( APlayerState* PlayerState : PlayerArray )
		{
			GameMode->InactivePlayerArray.AddUnique( PlayerState );
		}
		PlayerArray.Empty();
	}

	mVisitedMapAreas.Remove( nullptr ); // The class of an area may have left the content.
	RepairLightColorSlots();
	RepairSwatchGroups();
	// A save of the moment in which a dismantled HUB dissolves does not hold the HUB, but still says that it is built.
	mIsTradingPostBuilt = bool( TActorIterator<AKRBuildableTradingPost>( GetWorld() ) );
}

void AKRGameState::Serialize( FArchive& Ar )
{
	Super::Serialize( Ar );
	if( Ar.IsSaveGame() )
	{
		// Older saves have a list of objects here, which is read and discarded.
		TArray<UObject*> Unused;
		Ar << Unused;
	}
}
