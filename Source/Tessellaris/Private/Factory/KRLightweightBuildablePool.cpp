/*
 * Keeps hidden actors of each requested class ready to stand in for lightweights, so that a
 * temporary need not be spawned at the moment it is wanted. GetBuildableFromPool creates the entry
 * of a class on first use, takes an idle actor, and grows the entry when none is left.
 * ReturnBuildableToPool parks the actor again, and needs the entry to exist already.
 */
#include "Factory/KRLightweightBuildablePool.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Components/MeshComponent.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "Factory/KRLightweightBuildableTypes.h"
#include "KRLogCategories.h"

// Idle actors wait 100000 units, or 1 km, below the origin.
const FTransform FLightweightBuildablePool::PoolTransform( FVector( 0.0, 0.0, -100000.0 ) );

void FLightweightBuildablePool::PreallocPool( AActor* owner, const TArray<TSubclassOf<AKRBuildable>>& classes )
{
	if( !owner )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to preallocate buildable lightweight pool!" ) );
		return;
	}
	for( UClass* const Class : classes )
	{
		if( !Pool.Contains( Class ) )
		{
			// Pool.Add makes the empty entry that Grow then fills. A class that has an entry is
			// skipped, so repeated calls do not spawn more actors.
			Grow( owner, Class, FLightweightBuildableOptions::Read().PreallocatePoolSize, Pool.Add( Class ) );
		}
	}
}

void FLightweightBuildablePool::Grow( AActor* owner, TSubclassOf<AKRBuildable> buildableClass, int32 num, FIdleActors& out_idle )
{
	for( int32 Count = 0; Count < num; ++Count )
	{
		// A failed spawn is skipped, so the entry may gain fewer actors than asked for.
		if( AKRBuildable* const Buildable = SpawnBuildableForPool( owner, buildableClass ) )
		{
			out_idle.Add( Buildable );
		}
	}
}

AKRBuildable* FLightweightBuildablePool::SpawnBuildableForPool( AActor* owner, TSubclassOf<AKRBuildable> buildableClass )
{
	AKRBuildable* const Buildable = AKRBuildable::BeginSpawnLightweightTemporary( *owner->GetWorld(), buildableClass, PoolTransform );
	if( !Buildable )
	{
		return nullptr;
	}
	// Set before FinishSpawning, so that the actor does not begin play visible or colliding.
	Buildable->SetActorEnableCollision( false );
	Buildable->SetActorHiddenInGame( true );
	Buildable->FinishSpawning( PoolTransform );

	// The components of a content class exist only now.
	Buildable->GetRootComponent()->SetMobility( EComponentMobility::Movable );
	for( USceneComponent* const Component : TInlineComponentArray<USceneComponent*>( Buildable ) )
	{
		Component->SetMobility( EComponentMobility::Movable );
		if( UMeshComponent* const Mesh = Cast<UMeshComponent>( Component ) )
		{
			Mesh->SetCastShadow( false );
			Mesh->SetAffectDistanceFieldLighting( false );
		}
	}
	return Buildable;
}

AKRBuildable* FLightweightBuildablePool::GetBuildableFromPool(
	AActor* owner, const FRuntimeBuildableInstanceData* lightweight, int32 index, TSubclassOf<AKRBuildable> buildableClass )
{
	if( !owner )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to get lightweight. Owner is null!" ) );
		return nullptr;
	}
	if( !Pool.Contains( buildableClass ) )
	{
		PreallocPool( owner, { buildableClass } );
	}

	FIdleActors& Idle = Pool.FindChecked( buildableClass );
	// Actors may have been destroyed while idle. RemoveAtSwap moves the last entry to the front,
	// so the loop then tests that one: stale, A, B becomes B, A.
	while( !Idle.IsEmpty() && !Idle[ 0 ].IsValid() )
	{
		Idle.RemoveAtSwap( 0 );
	}
	if( Idle.IsEmpty() )
	{
		Grow( owner, buildableClass, FLightweightBuildableOptions::Read().GrowPoolSize, Idle );
	}
	if( Idle.IsEmpty() )
	{
		return nullptr;
	}

	AKRBuildable* const Buildable = Idle[ 0 ].Get();
	Idle.RemoveAtSwap( 0 );
	Buildable->StandInForLightweight( *lightweight, index );
	Buildable->SetActorTransform( lightweight->Transform );
	return Buildable;
}

void FLightweightBuildablePool::ReturnBuildableToPool( AKRBuildable* buildable )
{
	if( !buildable )
	{
		return;
	}
	FIdleActors* const Idle = Pool.Find( buildable->GetClass() );
	if( !Idle )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to return %s to pool. No class matching in pool map" ), *buildable->GetName() );
		return;
	}
	Idle->Add( buildable );
	buildable->SetActorTransform( PoolTransform );
	buildable->StopStandingInForLightweight();
}

int32 FLightweightBuildablePool::GetNumIdle( TSubclassOf<AKRBuildable> buildableClass ) const
{
	// Destroyed actors still count here until they reach the front of the list and are dropped.
	const FIdleActors* const Idle = Pool.Find( buildableClass );
	return Idle ? Idle->Num() : 0;
}
