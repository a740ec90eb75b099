/*
 * Answers which foliage instance a line meets, which is nearest to a place and which lie within a
 * radius. These searches take two steps: FindComponentsAround picks components from the octree by
 * their bounds, then GetInstancesOverlappingSphere picks instances in each. An instance is named
 * by component and index, which holds only until that component's instances change. Both
 * GetFoliageWithinRadius overloads work in member buffers, so two such calls must not overlap in
 * time.
 */
#include "World/KRFoliageRemovalSubsystem.h"

#include "Async/ParallelFor.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "World/KRFoliageResourceUserData.h"

using FFoliageComponents = TArray<UHierarchicalInstancedStaticMeshComponent*>;

static FVector GetFoliageLocation( const UHierarchicalInstancedStaticMeshComponent& component, int32 instance )
{
	FTransform Transform;
	component.GetInstanceTransform( instance, Transform, true );
	return Transform.GetLocation();
}

// The search volume is a box that reaches halfExtent to each side, and a component counts as soon
// as its bounds touch it. Callers therefore still have to test the instances.
FFoliageComponents AKRFoliageRemovalSubsystem::FindComponentsAround( const FVector& location, double halfExtent ) const
{
	FFoliageComponents Components;
	mFoliageComponentOctree.FindElementsWithBoundsTest( FBoxCenterAndExtent( location, FVector( halfExtent ) ),
		[ &Components ]( const FOctreeElement& element )
		{
			if( UHierarchicalInstancedStaticMeshComponent* const Component = element.Component.Get() )
			{
				Components.Add( Component );
			}
		} );
	return Components;
}

bool AKRFoliageRemovalSubsystem::HasIdentifier( const UHierarchicalInstancedStaticMeshComponent* component, TSubclassOf<UKRFoliageIdentifier> identifier )
{
	return IsValid( component ) && UKRFoliageResourceUserData::MeshHasIdentifier( component->GetStaticMesh(), identifier );
}

// ---------------------------------------------------------------------------------------------------------------------
// One instance

/** Returns whether somebody at the start of the line looks at the instance: it stands around him, or the line meets its box about where it is rooted. */
static bool IsFoliageLookedAt( const FTransform& instance, const FBox& meshBox, const FVector& start, const FVector& end )
{
	const FBox Box = meshBox.IsValid ? meshBox.TransformBy( instance ) : FBox( FVector::ZeroVector, FVector::ZeroVector );
	if( Box.IsInsideOrOn( start ) )
	{
		return true;
	}
	// The deviation is measured from a cosine of 1, so 0.2 admits about 37 degrees off the line. A
	// root 10 ahead and 5 aside has a cosine of 0.89 and passes; one 10 ahead and 10 aside has
	// 0.71 and fails. A line without length gives 0 and fails too.
	constexpr float MaxDeviation = 0.2f;
	const float Alignment = float( ( end - start ).GetSafeNormal() | ( instance.GetLocation() - start ).GetSafeNormal() );
	return FMath::Abs( Alignment - 1.f ) <= MaxDeviation && FMath::LineBoxIntersection( Box, start, end, end - start );
}

// Picks the matching instance whose root is nearest to the start. The out parameters are written
// only if one is found.
bool AKRFoliageRemovalSubsystem::GetLookAtFoliage( const FVector& start, const FVector& end, TSubclassOf<UKRFoliageIdentifier> identifier,
	UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceIndex, FVector& out_instanceLocation ) const
{
	const double Length = FVector::Dist( start, end );
	const FVector Middle = ( start + end ) * 0.5;
	constexpr double Reach = 1.1; // The root of a plant may lie a little beyond the end of the line.
	// Squared, like the distances compared with it. For a line of 1000 it starts at 1210000, the
	// square of 1100, and shrinks with each hit.
	float Nearest = float( FMath::Square( Reach * Length ) );
	bool IsFound = false;

	for( UHierarchicalInstancedStaticMeshComponent* const Component : FindComponentsAround( Middle, Length ) )
	{
		if( !UKRFoliageResourceUserData::MeshHasIdentifier( Component->GetStaticMesh(), identifier ) )
		{
			continue;
		}
		const FBox MeshBox = Component->GetStaticMesh()->GetBoundingBox();
		// The line is the diameter of this sphere. Instances count by their bounds, so a root may
		// lie outside of it.
		for( const int32 Instance : Component->GetInstancesOverlappingSphere( Middle, float( Length * 0.5 ) ) )
		{
			FTransform Transform;
			Component->GetInstanceTransform( Instance, Transform, true );
			const float Distance = float( FVector::DistSquared( start, Transform.GetLocation() ) );
			if( Distance < Nearest && IsFoliageLookedAt( Transform, MeshBox, start, end ) )
			{
				Nearest = Distance;
				out_component = Component;
				out_instanceIndex = Instance;
				out_instanceLocation = Transform.GetLocation();
				IsFound = true;
			}
		}
	}
	return IsFound;
}

bool AKRFoliageRemovalSubsystem::GetClosestFoliage( const FVector& location, float maxDistance, TSubclassOf<UKRFoliageIdentifier> identifier,
	UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceIndex, FVector& out_instanceLocation, EProximityEffectTypes& out_type ) const
{
	// The added 1 lets a root at exactly maxDistance pass the strict comparison: for 100, the
	// limit is 10001 against 10000. Instances that only reach into the sphere with their bounds,
	// while their root lies farther out, fail it.
	float Nearest = FMath::Square( maxDistance ) + 1.f;
	bool IsFound = false;
	for( UHierarchicalInstancedStaticMeshComponent* const Component : FindComponentsAround( location, maxDistance ) )
	{
		if( !UKRFoliageResourceUserData::MeshHasIdentifier( Component->GetStaticMesh(), identifier ) )
		{
			continue;
		}
		for( const int32 Instance : Component->GetInstancesOverlappingSphere( location, maxDistance ) )
		{
			const FVector InstanceLocation = GetFoliageLocation( *Component, Instance );
			const float Distance = float( FVector::DistSquared( location, InstanceLocation ) );
			if( Distance < Nearest )
			{
				Nearest = Distance;
				out_component = Component;
				out_instanceIndex = Instance;
				out_instanceLocation = InstanceLocation;
				IsFound = true;
			}
		}
	}
	if( IsFound )
	{
		out_type = UKRFoliageResourceUserData::GetProximityEffectTypeByMesh( out_component->GetStaticMesh() );
	}
	return IsFound;
}

// Draws twice, first a component and then one of its instances, so each component is equally
// likely. Of two with 1 and 99 instances, the lone instance is picked half the time.
bool AKRFoliageRemovalSubsystem::GetFoliageAroundLocationOfGivenTypes( FVector location, float maxDistance, TSubclassOf<UKRFoliageIdentifier> foliageIdentifier,
	TArray<EProximityEffectTypes> desiredTypes, UHierarchicalInstancedStaticMeshComponent*& out_component, int32& out_instanceId, FVector& out_instanceLocation,
	EProximityEffectTypes& out_Type )
{
	struct FCandidates
	{
		UHierarchicalInstancedStaticMeshComponent* Component;
		TArray<int32> Instances;
		EProximityEffectTypes Type;
	};
	TArray<FCandidates> Candidates;
	out_Type = EProximityEffectTypes::PET_None;

	for( UHierarchicalInstancedStaticMeshComponent* const Component : FindComponentsAround( location, maxDistance ) )
	{
		const UStaticMesh* const Mesh = Component->GetStaticMesh();
		const auto IsDesired = [ & ]( const UAssetUserData* userData )
		{
			const UKRFoliageResourceUserData* const Resource = Cast<UKRFoliageResourceUserData>( userData );
			// Identifier and effect category must match in the same user data; a match spread over
			// two entries does not count.
			return Resource && Resource->IdentifiesWith( foliageIdentifier ) && desiredTypes.Contains( Resource->EffectCategory );
		};
		const TObjectPtr<UAssetUserData>* const UserData = Mesh ? Mesh->AssetUserData.FindByPredicate( IsDesired ) : nullptr;
		if( !UserData )
		{
			continue;
		}
		TArray<int32> Instances = Component->GetInstancesOverlappingSphere( location, maxDistance );
		// A component without instances in range must stay out, since the second draw below needs
		// at least one to pick from.
		if( !Instances.IsEmpty() )
		{
			Candidates.Add( { Component, MoveTemp( Instances ), CastChecked<UKRFoliageResourceUserData>( *UserData )->EffectCategory } );
		}
	}
	if( Candidates.IsEmpty() )
	{
		return false;
	}
	const FCandidates& Picked = Candidates[ FMath::RandHelper( Candidates.Num() ) ];
	out_component = Picked.Component;
	out_instanceId = Picked.Instances[ FMath::RandHelper( Picked.Instances.Num() ) ];
	out_instanceLocation = GetFoliageLocation( *Picked.Component, out_instanceId );
	out_Type = Picked.Type;
	return true;
}

// Compares exactly, without tolerance. The two spheres only shorten the search; if neither holds a
// match, the last loop tries every instance.
int32 AKRFoliageRemovalSubsystem::FindInstanceByTransform( const FTransform& transform, const UHierarchicalInstancedStaticMeshComponent* component )
{
	// A quaternion and its negative describe the same rotation, hence the second comparison.
	const auto IsAtTransform = [ & ]( int32 instance )
	{
		FTransform Instance;
		return component->GetInstanceTransform( instance, Instance, true ) && Instance.GetTranslation() == transform.GetTranslation()
			&& Instance.GetScale3D() == transform.GetScale3D()
			&& ( Instance.GetRotation() == transform.GetRotation() || Instance.GetRotation() == transform.GetRotation() * -1.0 );
	};
	for( const float Radius : { 6.f, 120.f } )
	{
		const TArray<int32> Near = component->GetInstancesOverlappingSphere( transform.GetLocation(), Radius );
		if( const int32* const Found = Near.FindByPredicate( IsAtTransform ) )
		{
			return *Found;
		}
	}
	for( int32 Instance = 0; Instance < component->GetInstanceCount(); ++Instance )
	{
		if( IsAtTransform( Instance ) )
		{
			return Instance;
		}
	}
	return INDEX_NONE;
}

// ---------------------------------------------------------------------------------------------------------------------
// All instances around a place

/** Calls the body with each chunk's number and its components, as four parallel tasks. The chunks are consecutive. */
static void ForEachFoliageChunk(
	const FFoliageComponents& components, TFunctionRef<void( int32, TConstArrayView<UHierarchicalInstancedStaticMeshComponent*> )> body )
{
	// Rounded up so that four chunks cover everything: 5 components give a size of 2 and chunks of
	// 2, 2, 1 and 0. The last of these would begin at 6, so First is capped at 5.
	constexpr int32 NumChunks = 4;
	const int32 ChunkSize = FMath::DivideAndRoundUp( components.Num(), NumChunks );
	// The body also runs for empty chunks, which GetFoliageWithinRadius needs to clear old
	// results. ParallelFor returns only when all four are done, so the captured references stay
	// valid.
	ParallelFor( NumChunks,
		[ & ]( int32 chunk )
		{
			const int32 First = FMath::Min( chunk * ChunkSize, components.Num() );
			body( chunk, MakeArrayView( components ).Slice( First, FMath::Min( ChunkSize, components.Num() - First ) ) );
		} );
}

// Entries at the same index of out_instanceArray and out_componentArray belong together;
// out_locationArray is filled only with includeLocations. The arrays are added to, not cleared.
bool AKRFoliageRemovalSubsystem::GetFoliageWithinRadius( FVector location, float radius, bool includeLocations, TArray<int32>& out_instanceArray,
	TArray<FVector>& out_locationArray, TArray<UHierarchicalInstancedStaticMeshComponent*>& out_componentArray )
{
	ForEachFoliageChunk( FindComponentsAround( location, radius ),
		[ & ]( int32 chunk, TConstArrayView<UHierarchicalInstancedStaticMeshComponent*> components )
		{
			// Each task writes only to its own chunk, so no lock is needed. Reset keeps the memory
			// for the next query.
			FQueryChunk& Result = mQueryChunks[ chunk ];
			Result.Instances.Reset();
			Result.Locations.Reset();
			Result.Components.Reset();
			for( UHierarchicalInstancedStaticMeshComponent* const Component : components )
			{
				for( const int32 Instance : Component->GetInstancesOverlappingSphere( location, radius ) )
				{
					Result.Instances.Add( Instance );
					Result.Components.Add( Component );
					if( includeLocations )
					{
						Result.Locations.Add( GetFoliageLocation( *Component, Instance ) );
					}
				}
			}
		} );
	// Joined in chunk order, so the result does not depend on which task ends first.
	for( const FQueryChunk& Chunk : mQueryChunks )
	{
		out_instanceArray.Append( Chunk.Instances );
		out_locationArray.Append( Chunk.Locations );
		out_componentArray.Append( Chunk.Components );
	}
	return !out_instanceArray.IsEmpty();
}

bool AKRFoliageRemovalSubsystem::GetFoliageWithinRadius(
	const FVector& location, float radius, TMap<UHierarchicalInstancedStaticMeshComponent*, TArray<int32>>& out_instances )
{
	// The other overload appends, so the last results must go first. Locations needs no reset, as
	// includeLocations is false below.
	mQueryResult.Instances.Reset();
	mQueryResult.Components.Reset();
	GetFoliageWithinRadius( location, radius, false, mQueryResult.Instances, mQueryResult.Locations, mQueryResult.Components );
	for( int32 Index = 0; Index < mQueryResult.Instances.Num(); ++Index )
	{
		out_instances.FindOrAdd( mQueryResult.Components[ Index ] ).Add( mQueryResult.Instances[ Index ] );
	}
	return !mQueryResult.Instances.IsEmpty();
}

int32 AKRFoliageRemovalSubsystem::GetFoliageCountWithinRadius( FVector location, float radius )
{
	// One counter for each chunk of ForEachFoliageChunk, so that no two tasks write to the same
	// one. The sum is taken after all have ended.
	int32 Counts[ 4 ] = {};
	ForEachFoliageChunk( FindComponentsAround( location, radius ),
		[ & ]( int32 chunk, TConstArrayView<UHierarchicalInstancedStaticMeshComponent*> components )
		{
			for( const UHierarchicalInstancedStaticMeshComponent* const Component : components )
			{
				Counts[ chunk ] += Component->GetInstancesOverlappingSphere( location, radius ).Num();
			}
		} );
	return Counts[ 0 ] + Counts[ 1 ] + Counts[ 2 ] + Counts[ 3 ];
}
