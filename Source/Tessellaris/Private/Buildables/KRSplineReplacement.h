#pragma once

#include "Buildables/KRSplineShape.h"

/** What belts, pipes and tracks do alike when others take their place. All of it belongs to the server. */
namespace KRSplineReplacement
{
	using KRSplineShape::FPoints;

	/** Spawns what SpawnReplacement returns, but does not place its connections. */
	AKRBuildable* Spawn( AKRBuildable& old, const FTransform& transform, FPoints points, bool keepCustomization );

	/** Returns whether two neighbours can become one building, and logs why not. The operation names the caller in the log. */
	bool CanMerge( const AKRBuildable& earlier, const AKRBuildable& later, bool areLinked, const TCHAR* operation );

	/** Spawns an unlinked building of the same class, recipe, customization, blueprint and designer. It waits for DeferredBeginPlay. */
	template<class T> T* SpawnReplacement( T& old, const FTransform& transform, FPoints points, bool keepCustomization = true )
	{
		T* const Replacement = CastChecked<T>( Spawn( old, transform, MoveTemp( points ), keepCustomization ) );
		Replacement->SetupConnections();
		return Replacement;
	}

	template<class T> struct THalves
	{
		T* First;
		T* Second;
		float FirstLength;
	};

	/** Spawns the two halves of a building that is cut at an offset. KRSplineShape::SplitPoints tells about absorbDistance. */
	template<class T> THalves<T> SpawnHalves( T& old, float offset, float absorbDistance = 10.f )
	{
		check( old.GetSplinePointData().Num() >= 2 && old.GetSplinePointData().Num() == old.GetSplineComponent()->GetNumberOfSplinePoints() );
		FPoints FirstPoints, SecondPoints;
		const float FirstLength = KRSplineShape::SplitPoints(
			*old.GetSplineComponent(), old.GetSplinePointData(), offset, FirstPoints, SecondPoints, absorbDistance );
		const FTransform& Transform = old.GetActorTransform();
		const FTransform SecondTransform( Transform.TransformPosition( KRSplineShape::MoveToOrigin( SecondPoints ) ) );
		return { SpawnReplacement( old, Transform, MoveTemp( FirstPoints ) ), SpawnReplacement( old, SecondTransform, MoveTemp( SecondPoints ) ), FirstLength };
	}

	/** Spawns one building in the shape of several, which must be linked in this order. Returns null if CanMerge refuses, or if the first is named again. */
	template<class T> T* SpawnMerged( const TArray<T*>& old, const TCHAR* operation )
	{
		check( old.Num() >= 2 );
		check( !old.Contains( nullptr ) );
		T& First = *old[ 0 ];
		FPoints Points = First.GetSplinePointData();
		for( int32 Index = 1; Index < old.Num(); ++Index )
		{
			const T& Previous = *old[ Index - 1 ];
			const T& Next = *old[ Index ];
			// A list that has gone round a closed loop names its first building again.
			if( &Next == &First || !CanMerge( Previous, Next, Next.GetConnection0()->GetConnection() == Previous.GetConnection1(), operation ) )
			{
				return nullptr;
			}
			KRSplineShape::AppendPoints( Points, Next.GetSplinePointData(), Next.GetActorLocation() - First.GetActorLocation() );
		}
		KRSplineShape::Straighten( Points );

		T* const Merged = SpawnReplacement( First, First.GetActorTransform(), MoveTemp( Points ) );
		if( old.ContainsByPredicate( [ &First ]( const T* each ) { return each->GetBlueprintProxy() != First.GetBlueprintProxy(); } ) )
		{
			Merged->SetBlueprintProxy( nullptr ); // What reaches beyond a placed blueprint does not fall with it.
		}
		return Merged;
	}

	/** Hands the links at the two outer ends of old buildings to those that replace them. */
	template<class T> void MoveOuterLinks( const T& oldFirst, const T& oldLast, const T& newFirst, const T& newLast )
	{
		auto* const Before = oldFirst.GetConnection0()->GetConnection();
		auto* const After = oldLast.GetConnection1()->GetConnection();
		const bool IsLoop = Before == oldLast.GetConnection1(); // Old buildings that led into themselves are a closed loop, and so are the new ones.
		oldFirst.GetConnection0()->ClearConnection();
		oldLast.GetConnection1()->ClearConnection();
		if( IsValid( Before ) )
		{
			newFirst.GetConnection0()->SetConnection( IsLoop ? newLast.GetConnection1() : Before );
		}
		if( IsValid( After ) && !IsLoop )
		{
			newLast.GetConnection1()->SetConnection( After );
		}
	}
}
