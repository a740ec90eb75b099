/*
 * Places a road in two steps, start and end, each of which can snap to a road connection nearby.
 * Every aim rewrites the two spline points, which are local to the hologram, and then calls
 * OnRep_SplineData to bring the connections and the meshes in line with them. The placement step
 * doubles as the index of the end being placed, so it has to stay 0 or 1. Construction copies the
 * points and the transforms of both connections to the building.
 */
#include "Hologram/KRRoadHologram.h"

#include "Buildables/KRBuildableRoad.h"
#include "Buildables/KRRoadConnectionComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/OverlapResult.h"
#include "Engine/World.h"
#include "Hologram/KRSplineUtils.h"
#include "KRRouteGeometry.h"
#include "Rendering/KRSplineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRoadHologram )

namespace
{
	constexpr float RoadSnapRadius = 500.f;
	constexpr double RoadSamePlaceTolerance = 1.0;

	/** The length of the road that is shown while its start is placed. */
	constexpr double RoadStubLength = 200.0;

	// Index 0 is the start and index 1 the end. ConfigureComponents pairs the connections of
	// hologram and building by index, so both actors must list theirs in the same order. Any
	// number other than two stops the game with the message.
	TInlineComponentArray<UKRRoadConnectionComponent*> GetBothRoadConnections( const AActor& actor )
	{
		TInlineComponentArray<UKRRoadConnectionComponent*> Connections( &actor );
		checkf( Connections.Num() == 2, TEXT( "%s must have exactly two road connections." ), *actor.GetName() );
		return Connections;
	}
}

void AKRRoadHologram::BeginPlay()
{
	Super::BeginPlay();
	if( const AKRBuildableRoad* const Defaults = GetDefaultBuildable<AKRBuildableRoad>() )
	{
		mRoadTemplate = Defaults->mSplineComponent;
		const TInlineComponentArray<UKRRoadConnectionComponent*> Connections = GetBothRoadConnections( *this );
		mConnectionComponents[ 0 ] = Connections[ 0 ];
		mConnectionComponents[ 1 ] = Connections[ 1 ];
		// Lays out connections and meshes for the points that exist already, before the first aim.
		OnRep_SplineData();
	}
}

USceneComponent* AKRRoadHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	UKRRoadConnectionComponent* const Template = Cast<UKRRoadConnectionComponent>( componentTemplate );
	if( !Template )
	{
		return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	}
	// The hologram gets its own copy of each connection, whose relative transform
	// ConfigureComponents later passes on to the building.
	UKRRoadConnectionComponent* const Connection = DuplicateComponent( attachParent, Template, componentName );
	Connection->SetupAttachment( attachParent, attachSocketName );
	Connection->RegisterComponent();
	return Connection;
}

// --- Placement ---

bool AKRRoadHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	SetIsChanged( true );
	if( mPlacementStep > 0 )
	{
		return true;
	}
	// The first call fixes the start and moves on to the end. The next call returns true and
	// completes the placement.
	++mPlacementStep;
	return false;
}

// Returns the nearest road connection closer than the radius, or null. The sphere finds buildings,
// and all connections of each are then measured, because a building may touch the sphere while its
// connections lie outside.
UKRRoadConnectionComponent* AKRRoadHologram::FindOverlappingConnectionComponent( const FVector& location, float radius ) const
{
	TArray<FOverlapResult> Overlaps;
	GetWorld()->OverlapMultiByChannel( Overlaps, location, FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere( radius ) );

	UKRRoadConnectionComponent* Nearest = nullptr;
	// Distances are compared as squares, so a radius of 500 starts the search at 250000. A
	// connection at exactly that distance is not taken.
	float NearestDistance = FMath::Square( radius );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		const AKRBuildable* const Building = Cast<AKRBuildable>( Overlap.GetActor() );
		if( !IsValid( Building ) )
		{
			continue;
		}
		for( UKRRoadConnectionComponent* const Connection : TInlineComponentArray<UKRRoadConnectionComponent*>( Building ) )
		{
			const float Distance = static_cast<float>( FVector::DistSquared( Connection->GetComponentLocation(), location ) );
			if( Distance < NearestDistance )
			{
				Nearest = Connection;
				NearestDistance = Distance;
			}
		}
	}
	return Nearest;
}

void AKRRoadHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	UKRRoadConnectionComponent* const Snapped = FindOverlappingConnectionComponent( hitResult.Location, RoadSnapRadius );
	// OnSnap is called only when the connection changes, not on each aim at the same one.
	if( Snapped && Snapped != mSnappedConnectionComponents[ mPlacementStep ] )
	{
		OnSnap();
	}
	mSnappedConnectionComponents[ mPlacementStep ] = Snapped;

	// A refused message may have left any number of points.
	mSplineData.SetNum( 2 );

	// The spline is local to the actor, so directions and normals are brought into its frame.
	// PlaceStart takes its location in world space, because it moves the actor there, while
	// PlaceEnd takes a local one.
	const FTransform Frame = GetActorTransform();
	const FVector Location = Snapped ? Snapped->GetComponentLocation() : FVector( hitResult.Location );
	const FVector Normal = Frame.InverseTransformVector( hitResult.Normal );
	if( mPlacementStep == 0 )
	{
		// A free road leaves its start against the scroll direction, so that its first connection faces that way.
		const FVector Scrolled = Frame.InverseTransformVector( FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ).Vector() );
		PlaceStart( Location, GetSnappedDirection( 0 ).Get( -Scrolled ), Normal );
	}
	else
	{
		PlaceEnd( Frame.InverseTransformPosition( Location ), Normal );
	}
	OnRep_SplineData();
}

// Returns the forward direction of the connection that this end is snapped to, in the hologram's
// frame, or nothing if the end is free or the connection is gone.
TOptional<FVector> AKRRoadHologram::GetSnappedDirection( int32 end ) const
{
	const UKRRoadConnectionComponent* const Snapped = mSnappedConnectionComponents[ end ];
	return IsValid( Snapped ) ? GetActorTransform().InverseTransformVector( Snapped->GetForwardVector() ) : TOptional<FVector>();
}

// Moves the hologram to the start and lays a short straight road from there. For the direction (
// 1, 0, 0 ), the second point and both tangents are ( 200, 0, 0 ).
void AKRRoadHologram::PlaceStart( const FVector& location, const FVector& direction, const FVector& surfaceNormal )
{
	SetActorLocation( location );
	const FVector Stub = direction * RoadStubLength;
	mSplineData[ 0 ] = FSplinePointData( FVector::ZeroVector, Stub );
	mSplineData[ 1 ] = FSplinePointData( Stub, Stub );
	// PlaceEnd needs the ground at the start, but by then the hit describes the ground at the end.
	mStartSurfaceNormal = surfaceNormal;
}

// Moves the end and shapes the road by what is snapped. A snapped end fixes the direction there, a
// start that alone is snapped gives an arc, and two free ends give a straight line that follows
// the ground at both.
void AKRRoadHologram::PlaceEnd( const FVector& location, const FVector& surfaceNormal )
{
	FSplinePointData& Start = mSplineData[ 0 ];
	FSplinePointData& End = mSplineData[ 1 ];
	const TOptional<FVector> StartDirection = GetSnappedDirection( 0 );
	const TOptional<FVector> EndDirection = GetSnappedDirection( 1 );
	if( StartDirection )
	{
		KRRouteGeometry::SetTangents( Start, *StartDirection );
	}

	// The tangents take their length from the road of the last frame.
	const float Length = static_cast<float>( FVector::Dist( Start.Location, End.Location ) );
	End.Location = location;

	if( EndDirection )
	{
		// Only the length changes here. A free start keeps the direction it had before the end was
		// snapped.
		KRRouteGeometry::SetTangents( Start, Start.LeaveTangent.GetSafeNormal() * Length );
		// The snapped connection faces out towards the new road, while the road runs into it,
		// hence the minus.
		KRRouteGeometry::SetTangents( End, -*EndDirection * Length );
	}
	else if( StartDirection )
	{
		// The arc is level. Its ends are tilted to fit the road before it and the ground.
		FSplineUtils::CalcAutoCurveSpline( Start, End );
		// The length that the arc gave to the tangent is kept, and only its direction is replaced.
		KRRouteGeometry::SetTangents( Start, *StartDirection * Start.LeaveTangent.Size() );
		KRRouteGeometry::SetTangents( End, KRRouteGeometry::LayOnSurface( End.ArriveTangent, surfaceNormal ) * End.ArriveTangent.Size() );
	}
	else
	{
		KRRouteGeometry::SetTangents( Start, KRRouteGeometry::LayOnSurface( End.Location - Start.Location, mStartSurfaceNormal ) * Length );
		KRRouteGeometry::SetTangents( End, KRRouteGeometry::LayOnSurface( End.Location - Start.Location, surfaceNormal ) * Length );
	}
}

// The base class goes first, because the connections are placed at the ends of the spline it
// handles. The template is missing until BeginPlay has set it, and no meshes are laid before that.
void AKRRoadHologram::OnRep_SplineData()
{
	Super::OnRep_SplineData();
	PlaceConnectionsAtSplineEnds( mConnectionComponents[ 0 ], mConnectionComponents[ 1 ] );
	if( mRoadTemplate )
	{
		UpdateSplineMeshes( mSplineMeshes, mRoadTemplate->mSplineMesh, mRoadTemplate->mSplineMeshLength, MaxLength, []( USplineMeshComponent& ) {} );
	}
}

void AKRRoadHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	LimitHugeSpline( MaxLength );
}

// --- Checks and construction ---

void AKRRoadHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();

	// Only a forged message has other than two points, or a start away from the hologram.
	const bool IsWellFormed = mConnectionComponents[ 0 ] && mSplineData.Num() == 2 && mSplineData[ 0 ].Location.IsZero();

	// A road that ends where it starts, as after two clicks on one connection, could be neither seen nor aimed at for dismantling.
	if( !IsWellFormed || mSplineData[ 1 ].Location.IsNearlyZero( RoadSamePlaceTolerance ) || !( mSplineComponent->GetSplineLength() <= MaxLength ) )
	{
		// The point count guards the access to the second point. The length test is written as a
		// negation so that a length which is not a number fails as well, since each comparison
		// with it is false.
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
}

void AKRRoadHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	// The points are appended, so the new road's own list must still be empty for the road to have
	// just these two.
	CastChecked<AKRBuildableRoad>( inBuildable )->mSplineData.Append( mSplineData );
}

void AKRRoadHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	const TInlineComponentArray<UKRRoadConnectionComponent*> Connections = GetBothRoadConnections( *inBuildable );
	for( int32 End = 0; End < 2; ++End )
	{
		// The spline points and these transforms are both relative to the actor, so they fit
		// together on the building as they did on the hologram.
		Connections[ End ]->SetRelativeTransform( mConnectionComponents[ End ]->GetRelativeTransform() );
	}
}
