#include "Buildables/KRConnectionSearch.h"

#include "AbstractInstanceManager.h"
#include "CollisionShape.h"
#include "Engine/World.h"

TArray<FOverlapResult> KRConnectionSearch::FindOverlaps( const UWorld* world, const FVector& location, float radius, float margin )
{
	TArray<FOverlapResult> Overlaps;
	if( world )
	{
		world->OverlapMultiByChannel( Overlaps, location, FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere( radius + margin ) );
	}
	return Overlaps;
}

TArray<const AKRBuildable*> KRConnectionSearch::GetOverlappedBuildables( const TArray<FOverlapResult>& overlaps, bool resolveInstances )
{
	TArray<const AKRBuildable*> Buildables;
	for( const FOverlapResult& Overlap : overlaps )
	{
		const AActor* Actor = Overlap.GetActor();
		if( resolveInstances && Cast<AAbstractInstanceManager>( Actor ) )
		{
			FInstanceHandle Instance;
			Actor = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) ? Instance.GetOwner() : nullptr;
		}
		if( const AKRBuildable* const Buildable = Cast<AKRBuildable>( Actor ); IsValid( Buildable ) )
		{
			Buildables.AddUnique( Buildable );
		}
	}
	return Buildables;
}
