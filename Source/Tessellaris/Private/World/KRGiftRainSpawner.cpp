/*
 * Drops gift bundles from the sky around players, on a random timer or on request. Each time the
 * timer fires, it makes room under the limit by destroying old gifts far from all players, spawns
 * a gift near a random living player and starts itself again. The spawn methods narrow down from
 * any player to one player to a location, where a class is drawn by weight. mSpawnedGiftBundles
 * tracks the living gifts and is kept up to date by their destruction event.
 */
#include "World/KRGiftRainSpawner.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Player/KRPlayerController.h"
#include "TimerManager.h"
#include "World/KRFallingGiftBundle.h"
#include "World/KRGiftDraw.h"
#include "World/KRWorldGridSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGiftRainSpawner )

void AKRGiftRainSpawner::BeginPlay()
{
	Super::BeginPlay();
	UpdateGiftSpawnerTimer();
}

// ---------------------------------------------------------------------------------------------------------------------
// The automatic rain

bool AKRGiftRainSpawner::ShouldAutomaticallySpawnGifts() const
{
	// Both bounds must be positive, so an interval with a zero in it switches the automatic rain
	// off.
	return mEnableAutomaticGiftSpawning && mGiftSpawnInterval.Min > 0.f && mGiftSpawnInterval.Max > 0.f;
}

void AKRGiftRainSpawner::SetAutomaticGiftSpawningEnabled( bool enabled )
{
	mEnableAutomaticGiftSpawning = enabled;
	UpdateGiftSpawnerTimer();
}

void AKRGiftRainSpawner::SetGiftSpawnIntervalMinMax( float intervalSecondsMin, float intervalSecondsMax )
{
	SetGiftSpawnInterval( FFloatInterval( intervalSecondsMin, intervalSecondsMax ) );
}

void AKRGiftRainSpawner::SetGiftSpawnInterval( const FFloatInterval& intervalSeconds )
{
	mGiftSpawnInterval = intervalSeconds;
	UpdateGiftSpawnerTimer();
}

// Applies changed settings without pushing the next gift back. If 40 seconds remain and the new
// delay is 15, the timer restarts with 15; if 8 remain, it is left alone. A paused timer counts as
// not running.
void AKRGiftRainSpawner::UpdateGiftSpawnerTimer()
{
	FTimerManager& Timers = GetWorldTimerManager();
	if( !ShouldAutomaticallySpawnGifts() )
	{
		Timers.ClearTimer( mGiftSpawnTimer );
		return;
	}
	const float Delay = FMath::FRandRange( mGiftSpawnInterval.Min, mGiftSpawnInterval.Max );
	const bool IsRunning = Timers.TimerExists( mGiftSpawnTimer ) && !Timers.IsTimerPaused( mGiftSpawnTimer );
	if( !IsRunning || Timers.GetTimerRemaining( mGiftSpawnTimer ) > Delay )
	{
		StartGiftSpawnerTimer( Delay );
	}
}

void AKRGiftRainSpawner::StartGiftSpawnerTimer( float delay )
{
	// Setting a timer on the same handle replaces the earlier one, so at most one is pending. It
	// does not loop, because each round draws a new delay.
	GetWorldTimerManager().SetTimer( mGiftSpawnTimer, this, &AKRGiftRainSpawner::OnGiftSpawnerTimerFinished, delay );
}

void AKRGiftRainSpawner::OnGiftSpawnerTimerFinished()
{
	// The added 1 makes room for the gift about to spawn: 5 gifts with a limit of 5 give 1 to
	// destroy, while 3 gifts give -1 and none.
	const int32 NumBeyondLimit = mSpawnedGiftBundles.Num() - mAutomaticGiftSpawnLimit + 1;
	if( mAutomaticGiftSpawnLimit > 0 && NumBeyondLimit > 0 )
	{
		TryDestroyOldestGiftBundles( NumBeyondLimit );
	}
	// Counted again, because destroyed gifts have left the list through OnGiftBundleActorDestroyed
	// by now. If all of them were too close to players to be destroyed, this round spawns nothing
	// and the timer simply goes on.
	if( mSpawnedGiftBundles.Num() < mAutomaticGiftSpawnLimit )
	{
		SpawnRandomGiftAroundAnyPlayer( FMath::FRandRange( mGiftSpawnRadius.Min, mGiftSpawnRadius.Max ) );
	}
	StartGiftSpawnerTimer( FMath::FRandRange( mGiftSpawnInterval.Min, mGiftSpawnInterval.Max ) );
}

// Destroys up to the given number of gifts, oldest first, and returns how many went. Gifts near a
// player are spared, so it may be fewer.
int32 AKRGiftRainSpawner::TryDestroyOldestGiftBundles( int32 numToDestroy ) const
{
	TArray<AKRCharacterPlayer*> Players;
	GetRelevantPlayerCharacters( Players );
	// The limit is the middle of the spawn radius: 1000 to 3000 gives 2000. Distances are measured
	// horizontally, so the height of a falling gift does not count.
	const float FarDistanceSquared = FMath::Square( ( mGiftSpawnRadius.Min + mGiftSpawnRadius.Max ) / 2.f );
	// The filter returns a new array, which matters because each Destroy below removes an entry
	// from mSpawnedGiftBundles.
	TArray<AKRFallingGiftBundle*> Candidates = GetSpawnedGiftBundles().FilterByPredicate(
		[ & ]( const AKRFallingGiftBundle* bundle )
		{
			return !Players.ContainsByPredicate( [ & ]( const AKRCharacterPlayer* player )
				{ return static_cast<float>( FVector::DistSquaredXY( bundle->GetActorLocation(), player->GetActorLocation() ) ) <= FarDistanceSquared; } );
		} );

	int32 NumDestroyed = 0;
	while( NumDestroyed < numToDestroy && !Candidates.IsEmpty() )
	{
		AKRFallingGiftBundle* const Oldest = Candidates[ 0 ]; // They are in the order of their creation.
		Candidates.RemoveAt( 0 );
		Oldest->Destroy();
		++NumDestroyed;
	}
	return NumDestroyed;
}

// ---------------------------------------------------------------------------------------------------------------------
// Spawning a gift

void AKRGiftRainSpawner::GetRelevantPlayerCharacters( TArray<AKRCharacterPlayer*>& out_players ) const
{
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		const AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() );
		AKRCharacterPlayer* const Character = Controller ? Cast<AKRCharacterPlayer>( Controller->GetControlledCharacter() ) : nullptr;
		// Dead players and controllers without a character are left out, so no gift is aimed at
		// them.
		if( IsValid( Character ) && Character->IsAliveAndWell() )
		{
			out_players.AddUnique( Character );
		}
	}
}

AKRFallingGiftBundle* AKRGiftRainSpawner::SpawnRandomGiftAroundAnyPlayer( float spawnDistance )
{
	TArray<AKRCharacterPlayer*> Players;
	GetRelevantPlayerCharacters( Players );
	return Players.IsEmpty() ? nullptr : SpawnRandomGiftAroundPlayer( Players[ FMath::RandHelper( Players.Num() ) ], spawnDistance );
}

AKRFallingGiftBundle* AKRGiftRainSpawner::SpawnRandomGiftAroundPlayer( AKRCharacterPlayer* player, float spawnDistance )
{
	if( !IsValid( player ) )
	{
		return nullptr;
	}
	FVector Location = player->GetActorLocation();
	if( spawnDistance > 0.f )
	{
		// A random direction in the horizontal plane: angle 0 with a distance of 500 moves the
		// location by 500 along X. A distance of 0 or less keeps the player's own position.
		const float Angle = FMath::FRand() * UE_TWO_PI;
		Location += FVector( FMath::Cos( Angle ), FMath::Sin( Angle ), 0.f ) * spawnDistance;
	}
	return SpawnRandomGiftAtLocation( Location );
}

AKRFallingGiftBundle* AKRGiftRainSpawner::SpawnRandomGiftAtLocation( const FVector& location )
{
	// Gifts are spawned on the authority alone. The class may also be null there, if none can be
	// drawn or the drawn one is blocked.
	const TSubclassOf<AKRFallingGiftBundle> BundleClass = HasAuthority() ? GetGiftBundleClassToSpawn() : nullptr;
	if( !BundleClass )
	{
		return nullptr;
	}
	FVector SpawnPoint = location;
	if( const AKRWorldGridSubsystem* const Grid = AKRWorldGridSubsystem::Get( GetWorld() ) )
	{
		// The grid's elevation replaces the height of the given location, so the drop height below
		// is counted from the cell and not from the player.
		SpawnPoint.Z = Grid->GetCellElevationFromWorldLocation( location );
	}
	if( const float Height = FMath::FRandRange( mGiftRainSpawnHeightIncrease.Min, mGiftRainSpawnHeightIncrease.Max ); Height > 0.f )
	{
		SpawnPoint.Z += Height;
	}

	const FTransform Transform( FRotator( 0.0, FMath::FRand() * 360.f, 0.0 ), SpawnPoint );
	// Spawning is deferred so that the spawner, the destruction handler and the list entry are in
	// place before FinishSpawning runs the gift's BeginPlay. A gift destroyed that early is still
	// found and removed by the handler.
	AKRFallingGiftBundle* const Bundle = GetWorld()->SpawnActorDeferred<AKRFallingGiftBundle>(
		BundleClass, Transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn );
	if( !Bundle )
	{
		return nullptr;
	}
	Bundle->SetGiftSpawner( this );
	Bundle->OnDestroyed.AddUniqueDynamic( this, &AKRGiftRainSpawner::OnGiftBundleActorDestroyed );
	mSpawnedGiftBundles.Add( Bundle );
	Bundle->FinishSpawning( Transform );
	OnGiftBundleSpawned_Native( Bundle );
	return Bundle;
}

void AKRGiftRainSpawner::OnGiftBundleSpawned_Native( AKRFallingGiftBundle* giftBundle ) { OnGiftBundleSpawned( giftBundle ); }

void AKRGiftRainSpawner::OnGiftBundleActorDestroyed( AActor* giftBundleActor )
{
	AKRFallingGiftBundle* const Bundle = Cast<AKRFallingGiftBundle>( giftBundleActor );
	// Reports a gift only if it was still in the list, so each is reported once.
	if( Bundle && mSpawnedGiftBundles.Remove( Bundle ) > 0 )
	{
		Bundle->OnDestroyed.RemoveDynamic( this, &AKRGiftRainSpawner::OnGiftBundleActorDestroyed );
		OnGiftBundleDestroyed( Bundle );
	}
}

void AKRGiftRainSpawner::SetGiftBundleClassBlockedFromSpawning( TSubclassOf<AKRFallingGiftBundle> giftBundleClass, bool blocked )
{
	if( !giftBundleClass )
	{
		return;
	}
	if( blocked )
	{
		mBlockedGiftBundleSpawnClasses.Add( giftBundleClass );
	}
	else
	{
		mBlockedGiftBundleSpawnClasses.Remove( giftBundleClass );
	}
}

TSubclassOf<AKRFallingGiftBundle> AKRGiftRainSpawner::GetGiftBundleClassToSpawn_Implementation()
{
	TArray<int32> Candidates;
	for( int32 Index = 0; Index < mGiftClasses.Num(); ++Index )
	{
		// Entries without a class or with no positive weight cannot be drawn. DrawByWeight needs
		// at least one candidate, hence the return below.
		if( IsValid( mGiftClasses[ Index ].Class.Get() ) && mGiftClasses[ Index ].SpawnChanceWeight > 0 )
		{
			Candidates.Add( Index );
		}
	}
	if( Candidates.IsEmpty() )
	{
		return nullptr;
	}
	const int32 Drawn = KRGiftDraw::DrawByWeight( Candidates, [ this ]( int32 index ) { return mGiftClasses[ index ].SpawnChanceWeight; } );
	const TSubclassOf<AKRFallingGiftBundle> Class = mGiftClasses[ Drawn ].Class;
	// Blocking is tested after the draw, so a blocked class keeps its share and yields no gift
	// instead of passing its chance on. With weights 1 and 3 the draw gives them 2 and 3 chances
	// in 5; if the heavier one is blocked, 3 draws in 5 spawn nothing.
	return mBlockedGiftBundleSpawnClasses.Contains( Class ) ? nullptr : Class;
}
