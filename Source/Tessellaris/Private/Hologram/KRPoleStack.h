#pragma once

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePoleBase.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Engine/HitResult.h"

/** What the holograms of conveyor poles and of pipe supports do alike to stand on floors and on each other. */
namespace KRPoleStack
{
	/** Returns whether a hit lies on a face of a foundation that does not point upwards. */
	inline bool IsSteepFoundationFace( const AActor* actor, const FHitResult& hit )
	{
		constexpr double MinFloorNormalZ = 0.1;
		return Cast<AKRBuildableFoundation>( actor ) && hit.Normal.Z < MinFloorNormalZ;
	}

	/** Puts a stackable hologram on top of the pole that was hit, and returns that pole. Returns null if nothing that stacks was hit. */
	inline AKRBuildablePoleBase* PlaceOnHitPole( AActor& hologram, const FHitResult& hit )
	{
		AKRBuildablePoleBase* const Pole = Cast<AKRBuildablePoleBase>( hit.GetActor() );
		if( !Pole || !Pole->CanStack() )
		{
			return nullptr;
		}
		hologram.SetActorLocationAndRotation( Pole->GetActorLocation() + FVector::UpVector * Pole->GetStackHeight(), Pole->GetActorRotation() );
		return Pole;
	}

	/** Returns how many copies begin within a height above the foot, from 0 to maxCopies. */
	inline int32 CountCopies( float height, float stackHeight, int32 maxCopies )
	{
		// A sent height may be any finite number, so it is limited before it becomes an integer.
		return stackHeight > 0.f ? FMath::FloorToInt32( FMath::Max( FMath::Min( height / stackHeight, static_cast<float>( maxCopies ) ), 0.f ) ) : 0;
	}

	/** Makes the instances show a number of copies above the first pole, each turned and scaled as its mesh is. */
	inline void ShowCopies( UInstancedStaticMeshComponent& instances, FTransform meshTransform, int32 numCopies, float stackHeight )
	{
		if( numCopies == instances.GetInstanceCount() )
		{
			return;
		}
		instances.ClearInstances();
		for( int32 Copy = 1; Copy <= numCopies; ++Copy )
		{
			meshTransform.SetTranslation( FVector::UpVector * ( Copy * stackHeight ) );
			instances.AddInstance( meshTransform );
		}
	}
}
