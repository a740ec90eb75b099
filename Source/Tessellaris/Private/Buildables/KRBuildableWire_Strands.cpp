/*
 * Builds the visible strands of a wire and one stretched static mesh for each. Strand ends come
 * from the attachment points of the two connections, paired by how well they follow the direction
 * between the owners. RecreateWireInstances replaces the strand list but makes no meshes, so
 * UpdateWireMeshes has to run afterwards. The strand list is also how the meshes are found again,
 * which makes it important to destroy them before the list is emptied.
 */
#include "Buildables/KRBuildableWire.h"

#include "Components/StaticMeshComponent.h"
#include "KRLogCategories.h"
#include "Power/KRCircuitConnectionComponent.h"

const FName AKRBuildableWire::mWireMeshTag = TEXT( "WireMesh" );

namespace
{
	// The span that the mesh covers at scale 1, so a strand of 250 is drawn with a stretch of 2.5.
	constexpr double WireMeshLength = 100.0;
	constexpr float WireDrawDistance = 30000.f;

	// The custom primitive data that the wire material reads.
	constexpr int32 WireLengthDataIndex = 11;
	// A vector is written from here, which takes the indices 12, 13 and 14.
	constexpr int32 WireOffsetDataIndex = 12;
	constexpr double WireDownwardOffset = 48.0;

	/** A strand from an attachment point of the first connection to one of the second. The score is higher the straighter it runs. */
	struct FWirePointPair
	{
		// Indices into the two point lists that PairWirePoints receives.
		int32 First = INDEX_NONE;
		int32 Second = INDEX_NONE;
		// The dot product of two unit vectors, so real scores run from -1 to 1.
		float Score = -1.f;
	};

	/** Returns the world locations at which strands attach to the connection: its attachment points or, without any, the connection itself. */
	TArray<FVector> GetWireAttachmentLocations( const UKRCircuitConnectionComponent& connection )
	{
		TArray<FVector> Locations;
		for( const FVector& Point : connection.GetWireConnectionLocations() )
		{
			Locations.Add( connection.GetComponentTransform().TransformPosition( Point ) );
		}
		if( Locations.IsEmpty() )
		{
			Locations.Add( connection.GetComponentLocation() );
		}
		return Locations;
	}

	/** Pairs the points so that the strands follow the direction. A point is used at most once, so the longer list keeps some unpaired. */
	TArray<FWirePointPair> PairWirePoints( const TArray<FVector>& firstPoints, const TArray<FVector>& secondPoints, const FVector& direction )
	{
		TArray<FWirePointPair> Pairs;
		// Holds the second points that still look for a partner. With one first point at (0,0,0),
		// direction X and second points (100,100,0) and (100,0,0), the first of these takes it
		// with 0.71. The other scores 1.0 and displaces it. The displaced point is queued again,
		// cannot beat 1.0 and stays unpaired.
		TArray<int32> Queue;
		for( int32 Second = 0; Second < secondPoints.Num(); ++Second )
		{
			Queue.Add( Second );
		}

		// Walks by index because the queue grows inside the loop. It ends, since a displacement
		// always replaces a pair by one with a strictly higher score.
		for( int32 Front = 0; Front < Queue.Num(); ++Front )
		{
			const int32 Second = Queue[ Front ];
			TOptional<FWirePointPair> Best;
			for( int32 First = 0; First < firstPoints.Num(); ++First )
			{
				const FVector Strand = ( secondPoints[ Second ] - firstPoints[ First ] ).GetSafeNormal();
				const FWirePointPair Candidate{ First, Second, static_cast<float>( FVector::DotProduct( direction, Strand ) ) };
				// On a tie the earlier first point is kept.
				if( Best && Candidate.Score <= Best->Score )
				{
					continue;
				}
				FWirePointPair* const Taken = Pairs.FindByPredicate( [ First ]( const FWirePointPair& pair ) { return pair.First == First; } );
				if( !Taken )
				{
					Best = Candidate;
				}
				else if( Candidate.Score > Taken->Score )
				{
					// The displaced point has to find another partner.
					Queue.Add( Taken->Second );
					*Taken = Candidate;
					// The point already has its partner here. A free one remembered from an
					// earlier step would otherwise pair it a second time.
					Best.Reset();
					break;
				}
			}
			// Empty if the point displaced another, or if it found no free first point and beat no
			// existing pair.
			if( Best )
			{
				Pairs.Add( *Best );
			}
		}
		return Pairs;
	}
}

// Appends to the given list without clearing it. If a connection is invalid, it logs an error and
// leaves the list alone.
void AKRBuildableWire::CreateWireInstancesBetweenConnections( TArray<FWireInstance>& out_wireInstances, const UKRCircuitConnectionComponent* first,
	const UKRCircuitConnectionComponent* second, const FTransform& wireTransform )
{
	if( !IsValid( first ) || !IsValid( second ) )
	{
		UE_LOG( LogGame, Error,
			TEXT( "AKRBuildableWire::CreateWireInstancesBetweenConnections - Can't create wire instances between connections: \"%s\" and \"%s\"" ),
			first ? *first->GetName() : TEXT( "NULL" ), second ? *second->GetName() : TEXT( "NULL" ) );
		return;
	}
	const TArray<FVector> FirstPoints = GetWireAttachmentLocations( *first );
	const TArray<FVector> SecondPoints = GetWireAttachmentLocations( *second );

	// Asks the connections themselves, because GetWireAttachmentLocations puts in a fallback and
	// so does not return an empty list. A connection without points facing one with three gives
	// three strands.
	if( first->GetWireConnectionLocations().IsEmpty() || second->GetWireConnectionLocations().IsEmpty() )
	{
		// One side has a single location, in which all strands meet.
		for( const FVector& FirstPoint : FirstPoints )
		{
			for( const FVector& SecondPoint : SecondPoints )
			{
				out_wireInstances.Add( CreateWireInstance( FirstPoint, SecondPoint, wireTransform ) );
			}
		}
		return;
	}

	// The two unit vectors tilt the direction a little, which decides between pairings that would score the same.
	const AActor* const SecondOwner = second->GetOwner();
	const FVector Direction = SecondOwner->GetActorLocation() - first->GetOwner()->GetActorLocation() + SecondOwner->GetActorForwardVector()
		+ SecondOwner->GetActorRightVector();
	for( const FWirePointPair& Pair : PairWirePoints( FirstPoints, SecondPoints, Direction.GetSafeNormal() ) )
	{
		out_wireInstances.Add( CreateWireInstance( FirstPoints[ Pair.First ], SecondPoints[ Pair.Second ], wireTransform ) );
	}
}

// Stores the ends both in world space, which the mesh placement uses, and relative to the given
// transform.
FWireInstance AKRBuildableWire::CreateWireInstance( const FVector& firstLocation, const FVector& secondLocation, const FTransform& wireTransform )
{
	FWireInstance Instance;
	Instance.Locations[ 0 ] = firstLocation;
	Instance.Locations[ 1 ] = secondLocation;
	Instance.CachedRelativeLocations[ 0 ] = wireTransform.InverseTransformPosition( firstLocation );
	Instance.CachedRelativeLocations[ 1 ] = wireTransform.InverseTransformPosition( secondLocation );
	return Instance;
}

// If an end is missing, the old strands still go and the wire is left without any.
void AKRBuildableWire::RecreateWireInstances()
{
	DestroyWireInstances();
	if( mConnections[ 0 ].IsValid() && mConnections[ 1 ].IsValid() )
	{
		CreateWireInstancesBetweenConnections( mWireInstances, mConnections[ 0 ].Get(), mConnections[ 1 ].Get(), GetActorTransform() );
	}
}

// Meshes go first: they are found through the strand list, and emptying it earlier would leave
// them attached to the actor.
void AKRBuildableWire::DestroyWireInstances()
{
	for( UStaticMeshComponent* Mesh : GetWireInstanceMeshes() )
	{
		Mesh->DestroyComponent();
	}
	mWireInstances.Empty();
}

// ---------------------------------------------------------------------------------------------------------------------
// Meshes

TArray<UStaticMeshComponent*> AKRBuildableWire::GetWireInstanceMeshes() const
{
	TArray<UStaticMeshComponent*> Meshes;
	for( const FWireInstance& Instance : mWireInstances )
	{
		if( IsValid( Instance.WireMesh ) )
		{
			Meshes.Add( Instance.WireMesh );
		}
	}
	return Meshes;
}

// The result points into the strand list, so it must not be kept across RecreateWireInstances. It
// is null for a mesh that belongs to no strand.
const FWireInstance* AKRBuildableWire::GetWireInstanceForMeshComponent( const UStaticMeshComponent* meshComponent ) const
{
	if( !IsValid( meshComponent ) )
	{
		return nullptr;
	}
	return mWireInstances.FindByPredicate( [ meshComponent ]( const FWireInstance& instance ) { return instance.WireMesh == meshComponent; } );
}

// May run repeatedly: a valid mesh is kept and laid out again. If none can be created, the strand
// keeps a null mesh, which UpdateWireInstanceMesh skips.
void AKRBuildableWire::UpdateWireMeshes()
{
	for( FWireInstance& Instance : mWireInstances )
	{
		if( !IsValid( Instance.WireMesh ) )
		{
			Instance.WireMesh = CreateNewWireMesh();
		}
		UpdateWireInstanceMesh( Instance );
	}
}

// The component is returned unregistered, because it is static and still has to be placed.
// UpdateWireInstanceMesh registers it after setting the transform.
UStaticMeshComponent* AKRBuildableWire::CreateNewWireMesh()
{
	if( !mWireMesh )
	{
		UE_LOG( LogGame, Error, TEXT( "AKRBuildableWire::CreateNewWireMesh - Wire Mesh is not set." ) );
		return nullptr;
	}
	UStaticMeshComponent* const Mesh = NewObject<UStaticMeshComponent>( this );
	Mesh->SetupAttachment( GetRootComponent() );
	Mesh->SetStaticMesh( mWireMesh );
	Mesh->SetMobility( EComponentMobility::Static );
	Mesh->SetCollisionProfileName( TEXT( "WireMesh" ) );
	Mesh->SetCastShadow( false );
	Mesh->bCastContactShadow = false;
	Mesh->SetCachedMaxDrawDistance( WireDrawDistance );
	Mesh->ComponentTags.Add( mWireMeshTag );
	return Mesh;
}

void AKRBuildableWire::UpdateWireInstanceMesh( const FWireInstance& wireInstance )
{
	const FVector Span = wireInstance.Locations[ 1 ] - wireInstance.Locations[ 0 ];
	// A strand without length has no direction to turn the mesh to, so a new mesh stays
	// unregistered and an old one stays where it was.
	if( Span.IsZero() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "AKRBuildableWire::UpdateWireInstanceMesh, failed to update wire mesh because the wires length was zero." ) );
		return;
	}
	UStaticMeshComponent* const Mesh = wireInstance.WireMesh;
	if( !IsValid( Mesh ) )
	{
		return;
	}

	// A static component can only be moved while it is not registered.
	if( Mesh->IsRegistered() && Mesh->Mobility != EComponentMobility::Movable )
	{
		Mesh->UnregisterComponent();
	}
	const double Stretch = Span.Size() / WireMeshLength;
	// The mesh sits at the middle of the strand with its X axis along it. Ends at (0,0,0) and
	// (0,300,0) give the centre (0,150,0), a yaw of 90 degrees and the scale (3,1,1).
	Mesh->SetWorldTransform( FTransform( Span.Rotation(), wireInstance.Locations[ 0 ] + 0.5 * Span, FVector( Stretch, 1.0, 1.0 ) ) );
	if( !Mesh->IsRegistered() )
	{
		Mesh->RegisterComponent();
	}
	// The material gets the stretch factor and not the distance: 3 for a strand of 300.
	Mesh->SetCustomPrimitiveDataFloat( WireLengthDataIndex, static_cast<float>( Stretch ) );
	Mesh->SetCustomPrimitiveDataVector3( WireOffsetDataIndex, FVector( 0.0, 0.0, -WireDownwardOffset ) );
}
