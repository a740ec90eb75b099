/*
 * Does the work of each frame: it removes creatures out of range, moves the crabs, and starts or
 * stops spawners. The order in Tick matters, since UpdateSpawners refreshes the kill records and
 * player distances that ManageSpawningNewCreatures then uses. Started spawners ask for their
 * creatures one by one through BeginSpawningCreature, which enforces the limit again. Without
 * authority, only the lists are cleared of creatures that are gone.
 */
#include "Async/ParallelFor.h"
#include "Creature/KRCreatureSpawner.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Creature/KRFlyingBabyCrab.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/WorldSettings.h"
#include "World/KRTimeSubsystem.h"
#include "World/KRWorldPartitionRuntimeSpatialHash.h"
#include "WorldPartition/WorldPartition.h"

/** The grid of the world partition whose cells decide which creatures exist. */
static const FName CreatureGridName( TEXT( "MainGrid" ) );

void AKRCreatureSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	ManageCreatures();
	if( HasAuthority() )
	{
		ManageFlyingBabyCrabs( deltaTime );
		UpdateSpawners();
		ManageSpawningNewCreatures();
	}
}

int32 AKRCreatureSubsystem::GetPassedDays() const
{
	const AKRTimeOfDaySubsystem* const Time = AKRTimeOfDaySubsystem::Get( GetWorld() );
	return Time ? Time->GetPassedDays() : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// Creatures that are too far away

void AKRCreatureSubsystem::ManageCreatures()
{
	if( HasAuthority() )
	{
		// DespawnCreature removes a creature that is not persistent from the list during the loop,
		// and the next one moves into its slot. If index 3 is removed, the former 4 is now 3 and
		// the index stays. A persistent creature is only disabled and keeps its slot, so the index
		// moves on.
		for( int32 Index = 0; Index < mAllCreatures.Num(); )
		{
			AKRCreature* const Creature = mAllCreatures[ Index ];
			if( IsValid( Creature ) && ShouldDespawn( *Creature ) )
			{
				DespawnCreature( *Creature );
			}
			else if( IsValid( Creature ) && Creature->IsPersistent() )
			{
				// Undoes the disabling by DespawnCreature once the creature no longer qualifies
				// for despawning.
				Creature->SetEnabled( EEnabled::E_Enabled );
			}
			// A creature that was despawned has left the list.
			Index += mAllCreatures.IsValidIndex( Index ) && mAllCreatures[ Index ] == Creature;
		}
	}
	const auto IsGone = []( const AKRCreature* creature ) { return !IsValid( creature ); };
	mAllCreatures.RemoveAll( IsGone );
	mAllPersistentCreatures.RemoveAll( IsGone );
}

bool AKRCreatureSubsystem::ShouldDespawn( const AKRCreature& creature ) const
{
	// Unloaded ground overrules everything else: neither the distance nor IsReadyToDespawn is
	// asked.
	if( !IsLocationLoaded( creature.GetActorLocation() ) )
	{
		return true;
	}
	const AKRCreatureSpawner* const Spawner = creature.GetSpawner();
	const float Override = IsValid( Spawner ) ? Spawner->GetDespawnDistanceOverride() : 0.f;
	// An override of 0 or less means none. With an override of 5000 on the spawner and 8000 on the
	// creature, 5000 counts.
	const float DespawnDistance = Override > 0.f ? Override : creature.GetDespawnDistance();
	return GetPlayerDistance( creature ) >= DespawnDistance && creature.IsReadyToDespawn();
}

bool AKRCreatureSubsystem::IsLocationLoaded( const FVector& location ) const
{
	const UWorldPartition* const Partition = GetWorld()->GetWorldPartition();
	// Without a streaming partition, or with another kind of runtime hash, every location counts
	// as loaded.
	const UKRWorldPartitionRuntimeSpatialHash* const Hash = Partition && Partition->IsStreamingEnabled()
		? Cast<UKRWorldPartitionRuntimeSpatialHash>( Partition->GetRuntimeHash() )
		: nullptr;
	// Where the map has no actors, there is no cell, and nothing that could be missing.
	return !Hash || Hash->IsCellContainingWorldLocationLoaded( CreatureGridName, location )
		|| !Hash->HasCellContainingWorldLocation( CreatureGridName, location );
}

// The distance to the nearest player, measured to the creature or its spawner, whichever is
// closer. A creature 9000 away whose spawner is 2000 away counts as 2000, so it is kept while a
// player is near its origin. Without any player pawn the result is -1, which lies below any
// positive despawn distance.
float AKRCreatureSubsystem::GetPlayerDistance( const AKRCreature& creature ) const
{
	const AKRCreatureSpawner* const Spawner = creature.GetSpawner();
	float Nearest = -1.f;
	for( auto It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		const APawn* const Pawn = It->IsValid() ? ( *It )->GetPawn() : nullptr;
		if( !Pawn )
		{
			continue;
		}
		float Distance = static_cast<float>( FVector::Dist( Pawn->GetActorLocation(), creature.GetActorLocation() ) );
		if( IsValid( Spawner ) )
		{
			Distance = FMath::Min( Distance, static_cast<float>( FVector::Dist( Pawn->GetActorLocation(), Spawner->GetActorLocation() ) ) );
		}
		Nearest = Nearest < 0.f ? Distance : FMath::Min( Nearest, Distance );
	}
	return Nearest;
}

// Persistent creatures are switched off but stay registered, so ManageCreatures can enable them
// again. Others leave the lists before they are destroyed.
void AKRCreatureSubsystem::DespawnCreature( AKRCreature& creature )
{
	if( creature.IsPersistent() )
	{
		creature.SetEnabled( EEnabled::E_Disabled );
	}
	else
	{
		UnregisterCreature( &creature );
		creature.Destroy();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Flying crabs

void AKRCreatureSubsystem::ManageFlyingBabyCrabs( float deltaTime )
{
	// The swarm is filled before the parallel loop starts, because every task reads it under the
	// index of its crab in mAllFlyingBabyCrabs. The tasks run in no fixed order and may overlap,
	// so the work of one crab must not rely on another having moved already, and the list must not
	// change meanwhile.
	mFlyingBabyCrabSwarm.Assign( mAllFlyingBabyCrabs );
	ParallelFor( mAllFlyingBabyCrabs.Num(),
		[ this, deltaTime ]( int32 index )
		{
			if( AKRFlyingBabyCrab* const Crab = mAllFlyingBabyCrabs[ index ]; IsValid( Crab ) )
			{
				Crab->FindNeighbours( mFlyingBabyCrabSwarm, index );
				Crab->TickMovement( deltaTime );
			}
		} );
}

// ---------------------------------------------------------------------------------------------------------------------
// Spawners

void AKRCreatureSubsystem::UpdateSpawners()
{
	const int32 Day = GetPassedDays();
	for( FSpawnerInfo& Info : mAllSpawners )
	{
		if( !IsValid( Info.Spawner ) )
		{
			continue;
		}
		Info.Spawner->UpdateKillStatus( Day );

		// Without a player pawn the distance stays at the maximum. An active spawner is then
		// stopped below, and none comes into range.
		Info.PlayerDistanceSq = TNumericLimits<float>::Max();
		for( auto It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
		{
			if( const APawn* const Pawn = It->IsValid() ? ( *It )->GetPawn() : nullptr )
			{
				const double DistanceSq = FVector::DistSquared( Pawn->GetActorLocation(), Info.Spawner->GetActorLocation() );
				Info.PlayerDistanceSq = FMath::Min( Info.PlayerDistanceSq, static_cast<float>( DistanceSq ) );
			}
		}
		// Distances are compared as squares, which saves the root. A spawner exactly at its spawn
		// distance keeps running, matching the inclusive test that starts one.
		if( Info.Spawner->IsSpawnerActive() && Info.PlayerDistanceSq > FMath::Square( Info.Spawner->GetSpawnDistance() ) )
		{
			Info.Spawner->StopSpawning();
		}
	}
}

void AKRCreatureSubsystem::ManageSpawningNewCreatures()
{
	int32 NumCreatures = GetNumActiveCreatures( false );
	TArray<AKRCreatureSpawner*, TInlineAllocator<16>> Candidates;
	for( const FSpawnerInfo& Info : mAllSpawners )
	{
		if( !IsValid( Info.Spawner ) )
		{
			continue;
		}
		if( Info.Spawner->IsSpawnerActive() )
		{
			// Creatures that active spawners still owe count as if they were there, so the same
			// room is not promised twice.
			NumCreatures += Info.Spawner->GetNumUnspawnedCreatures();
		}
		else if( FMath::Square( Info.Spawner->GetSpawnDistance() ) >= Info.PlayerDistanceSq && Info.Spawner->IsReadyToSpawn() )
		{
			Candidates.Add( Info.Spawner );
		}
	}
	if( NumCreatures >= mMaxNumCreatures )
	{
		return;
	}

	// The first candidate always starts. The last one may ask for more creatures than there is room for; BeginSpawningCreature then refuses the rest.
	for( AKRCreatureSpawner* const Spawner : Candidates )
	{
		// With a limit of 100, 96 creatures counted and candidates that want 3, 4 and 5, the first
		// two start and bring the sum to 99 and then 103; the third has to wait for a later frame.
		const int32 NumUnspawned = Spawner->GetNumUnspawnedCreatures();
		if( NumCreatures > mMaxNumCreatures )
		{
			break;
		}
		Spawner->SpawnCreatures();
		NumCreatures += NumUnspawned;
	}
}

// Starts spawners in range without asking IsReadyToSpawn, so the time of day does not matter.
// Distances are those of the last UpdateSpawners, and the limit still holds in
// BeginSpawningCreature.
void AKRCreatureSubsystem::ForceTriggerSpawnersInRange()
{
	const int32 Day = GetPassedDays();
	for( const FSpawnerInfo& Info : mAllSpawners )
	{
		if( IsValid( Info.Spawner ) && !Info.Spawner->IsSpawnerActive() && FMath::Square( Info.Spawner->GetSpawnDistance() ) >= Info.PlayerDistanceSq )
		{
			// Adding the respawn time makes every past kill look old enough. With a kill today on
			// day 7 and a respawn time of 3, 10 - 7 reaches 3 and the place opens. Spawners with a
			// negative respawn time are left unchanged by UpdateKillStatus.
			Info.Spawner->UpdateKillStatus( Day + Info.Spawner->GetRespawnTimeInDays() );
			Info.Spawner->SpawnCreatures();
		}
	}
}

AKRCreature* AKRCreatureSubsystem::BeginSpawningCreature( TSubclassOf<AKRCreature> creatureClass, const FTransform& transform )
{
	if( GetNumActiveCreatures( false ) >= mMaxNumCreatures )
	{
		return nullptr;
	}
	// The registered override comes first, then the hook that Blueprints can implement. The
	// arachnid rule is applied to the final class, so neither step can get past it.
	const TSubclassOf<AKRCreature> SpawnedClass = OverrideSpawnedCreatureClass( GetOverriddenCreatureClass( creatureClass ) );
	if( !IsValid( SpawnedClass ) || ( mArachnidCreaturesDisabled && SpawnedClass.GetDefaultObject()->GetIsArachnid() ) )
	{
		return nullptr;
	}
	// The actor is returned unfinished: the caller has to call FinishSpawning on it. Null tells
	// the spawner that it was refused.
	return GetWorld()->SpawnActorDeferred<AKRCreature>( SpawnedClass, transform, nullptr, nullptr,
		ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn, ESpawnActorScaleMethod::MultiplyWithRoot );
}

TSubclassOf<AKRCreature> AKRCreatureSubsystem::OverrideSpawnedCreatureClass_Implementation( TSubclassOf<AKRCreature> creatureClassToSpawn )
{
	return creatureClassToSpawn;
}
