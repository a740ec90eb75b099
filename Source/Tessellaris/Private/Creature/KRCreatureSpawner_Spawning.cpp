/*
 * Fills the places of an active spawner, at most one creature per tick. SpawnCreatures only
 * switches on the navigation invoker and the tick; each tick then looks for a random reachable
 * point, has the subsystem create the creature and links the two. The spawner stops itself once no
 * place is left to fill or the subsystem refuses, and the subsystem can start it again later.
 */
#include "AIController.h"
#include "Creature/KRAttachedLootComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSpawner.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "NavFilters/NavigationQueryFilter.h"
#include "NavigationSystem.h"
#include "Rendering/KRSplinePath.h"

void AKRCreatureSpawner::SpawnCreatures()
{
	if( mIsActive )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRCreatureSpawner::SpawnCreatures - Spawner \"%s\" is already active." ), *GetFullName() );
		return;
	}
	if( NeedsSpawnData() )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s spawner had no spawn data when trying to spawn creatures. Forcing a respawn" ), *GetFullName() );
		PopulateSpawnData();
	}
	// The invoker makes the navigation system build the mesh around the spawner. Until there is
	// mesh to stand on, FindSpawnTransform fails and the following ticks try again.
	RegisterAsNavigationInvoker( true );
	mIsActive = true;
	SetActorTickEnabled( true );
}

void AKRCreatureSpawner::StopSpawning()
{
	if( mIsActive )
	{
		mIsActive = false;
		RegisterAsNavigationInvoker( false );
	}
	SetActorTickEnabled( false );
}

void AKRCreatureSpawner::RegisterAsNavigationInvoker( bool shouldRegister )
{
	UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() );
	// The flag keeps register and unregister calls paired, however often this is called. It
	// changes only when the navigation system was really told.
	if( mIsRegisteredAsNavigationInvoker == shouldRegister || !IsValid( Navigation ) )
	{
		return;
	}
	if( !shouldRegister )
	{
		Navigation->UnregisterInvoker( *this );
		mIsRegisteredAsNavigationInvoker = false;
		return;
	}
	if( !IsValid( mCreatureClass ) )
	{
		UE_LOG( LogCreature, Error, TEXT( "Did not register spawner \"%s\" as navigation invoker because creature class is invalid." ), *GetName() );
		return;
	}

	// The removal radius lies just outside the generation radius, so tiles at the edge are not
	// removed while they are still wanted.
	const float RemovalRadius = mSpawnRadius + 1.f;
	if( const ANavigationData* const NavData = Navigation->GetNavDataForAgentName( mCreatureClass.GetDefaultObject()->GetNavAgentName() ) )
	{
		// Starts with no agents and adds the one of this creature class, so mesh is not built for
		// the other agents. The fallback below names no agent and leaves the choice to the
		// defaults of the navigation system.
		FNavAgentSelector Agents( 0 );
		Agents.Set( Navigation->GetSupportedAgentIndex( NavData ) );
		Navigation->RegisterInvoker( *this, mSpawnRadius, RemovalRadius, Agents, ENavigationInvokerPriority::MAX );
	}
	else
	{
		Navigation->RegisterInvoker( *this, mSpawnRadius, RemovalRadius );
	}
	mIsRegisteredAsNavigationInvoker = true;
}

void AKRCreatureSpawner::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	SpawnSingleCreature();
}

void AKRCreatureSpawner::SpawnSingleCreature()
{
	if( !mIsActive )
	{
		return;
	}
	ESpawnResult Result = ESpawnResult::NoPlace;
	if( UNavigationSystemV1* const Navigation = UNavigationSystemV1::GetCurrent( GetWorld() ) )
	{
		// A failed search moves on to the next open place, which amounts to another random try.
		// The first success or refusal ends the loop.
		for( int32 Index = 0; Index < mSpawnData.Num() && Result == ESpawnResult::NoPlace; ++Index )
		{
			if( CanSpawnCreature( mSpawnData[ Index ] ) )
			{
				Result = SpawnCreatureFor( mSpawnData[ Index ], *Navigation );
			}
		}
	}
	// A refusal comes from the limit or the class rules of the subsystem and would hit the other
	// places too, so the spawner gives up. NoPlace keeps it active for the next tick.
	if( Result == ESpawnResult::Refused || GetNumUnspawnedCreatures() == 0 )
	{
		StopSpawning();
	}
}

AKRCreatureSpawner::ESpawnResult AKRCreatureSpawner::SpawnCreatureFor( FSpawnData& spawnData, UNavigationSystemV1& navigation )
{
	const TSubclassOf<AKRCreature> CreatureClass = GetCreatureToSpawn();
	FTransform Transform;
	if( !CreatureClass || !FindSpawnTransform( *CreatureClass.GetDefaultObject(), navigation, Transform ) )
	{
		return ESpawnResult::NoPlace;
	}

	AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	AKRCreature* const Creature = Subsystem ? Subsystem->BeginSpawningCreature( CreatureClass, Transform ) : nullptr;
	if( !IsValid( Creature ) )
	{
		return ESpawnResult::Refused;
	}
	// The actor is still deferred here. Place, spawner and spline are set before FinishSpawning,
	// so they are known when the creature begins play. The old spline index is cleared so that a
	// new creature draws its own.
	spawnData.Creature = Creature;
	Creature->SetSpawner( this );
	spawnData.SplineIndex = INDEX_NONE;
	SetSplineOfCreature( spawnData );
	Creature->FinishSpawning( Transform );
	// Components that a Blueprint adds exist only after FinishSpawning, so loot attached earlier
	// would miss them.
	AttachLoot( *Creature );
	return ESpawnResult::Spawned;
}

bool AKRCreatureSpawner::FindSpawnTransform( const AKRCreature& defaultCreature, UNavigationSystemV1& navigation, FTransform& out_transform ) const
{
	FNavAgentProperties Agent;
	const ANavigationData* const NavData = defaultCreature.GetAdjustedNavAgentProps( Agent, GetWorld() ) ? navigation.GetNavDataForProps( Agent ) : nullptr;
	if( !NavData )
	{
		return false;
	}

	const AAIController* const DefaultController = Cast<AAIController>( defaultCreature.AIControllerClass.GetDefaultObject() );
	const TSubclassOf<UNavigationQueryFilter> FilterClass = DefaultController ? DefaultController->GetDefaultNavigationFilterClass() : nullptr;
	// Without a filter class the search runs with the default filter of the navigation data.
	const FSharedConstNavQueryFilter Filter = FilterClass ? UNavigationQueryFilter::GetQueryFilter( *NavData, FilterClass ) : nullptr;
	const FVector Offset = GetActorUpVector() * defaultCreature.GetDefaultHalfHeight();
	FNavLocation Place;
	if( !NavData->GetRandomReachablePointInRadius( GetActorLocation() + Offset, mSpawnRadius, Place, Filter ) )
	{
		return false;
	}
	// The point found lies on the mesh, while an actor's location is the middle of its capsule,
	// hence the half height on top: with 90, the creature is placed 90 units above the point. Only
	// the yaw is random.
	out_transform = FTransform( FRotator( 0.0, FMath::RandRange( 0, 360 ), 0.0 ), Place.Location + Offset );
	return true;
}

void AKRCreatureSpawner::AttachLoot( AKRCreature& creature ) const
{
	if( !mAttachedItemLootTable.IsEmpty() )
	{
		// Each loot component draws for itself, so one creature can carry the same entry twice.
		creature.ForEachComponent<UKRAttachedLootComponent>( false, [ this ]( UKRAttachedLootComponent* component )
			{ component->SpawnAttachedItemDrop( mAttachedItemLootTable[ FMath::RandRange( 0, mAttachedItemLootTable.Num() - 1 ) ] ); } );
	}
}
