/*
 * Shapes a railroad track between two ends and previews it with meshes, track connections and
 * switch levers. A player sets the start in one step and the end in the next; each end may snap to
 * other tracks, and the combination of snapped ends decides how the curve is formed. Platforms and
 * automatic routing fill the same spline points without those steps. The points are local to the
 * actor, which PlaceStart and the platform placement put at the start, so UpdateSplineComponent
 * must run after they change to bring the preview in line. Levers are spawned once, disabled, and
 * then shown or hidden as the joints require.
 */
#include "Hologram/KRRailroadTrackHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableRailroadSwitchControl.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRRailroadSwitchControlHologram.h"
#include "Hologram/KRRouteGeometry.h"
#include "Hologram/KRSplineUtils.h"
#include "Hologram/KRTrackDisqualifiers.h"
#include "Hologram/KRTrackEnds.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRTrainPlatformConnection.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadTrackHologram )

namespace
{
	/** An end whose place is fixed joins the connections within this distance. */
	constexpr float TrackJoinRadius = 25.f;

	// End 0 gives "Switch0" and end 1 gives "Switch1". Spawning, lookup and the check of child
	// classes all rely on this one spelling, so a lever is found again by its name.
	FName GetTrackLeverName( int32 end ) { return FName( *FString::Printf( TEXT( "Switch%d" ), end ) ); }

	// The default value, with a null Nearest and no Others, means that nothing was found.
	struct FTrackEndsFound
	{
		UKRRailroadTrackConnectionComponent* Nearest = nullptr;
		TArray<UKRRailroadTrackConnectionComponent*> Others;
	};

	/** Finds the ends of other tracks that lie at a place and face in a direction. The track of a platform bends to meet an end, which may face aside. */
	FTrackEndsFound FindTrackEndsAt( const UKRRailroadTrackConnectionComponent& context, const FVector& location, const FVector& direction, bool isForPlatform )
	{
		// The search compares points in front of the ends, because all ends of a joint lie at the same place.
		constexpr double TestPointDistance = 5.0;
		// These cosines allow about 84 degrees of deviation for a platform and about 8 degrees for
		// other tracks.
		const double FacingCosine = isForPlatform ? 0.1 : 0.99;
		FTrackEndsFound Found;
		Found.Nearest = UKRRailroadTrackConnectionComponent::FindOverlappingConnections(
			&context, location + direction * TestPointDistance, TrackJoinRadius, isForPlatform, &Found.Others );
		// If the nearest end faces too far aside, the others are dropped with it, so a caller
		// never gets additional ends without a nearest one.
		return Found.Nearest && ( Found.Nearest->GetForwardVector() | direction ) >= FacingCosine ? Found : FTrackEndsFound();
	}
}

// --- Set-up ---

void AKRRailroadTrackHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRRailroadTrackHologram, mSwitchControls );
}

void AKRRailroadTrackHologram::BeginPlay()
{
	Super::BeginPlay();

	const AKRBuildableRailroadTrack* const Defaults = CastChecked<AKRBuildableRailroadTrack>( mBuildClass.GetDefaultObject() );
	mMesh = Defaults->GetSplineMesh();
	mMeshLength = Defaults->GetMeshLength();
	mMinLength = mMeshLength;
	// Both limits are tightened by a margin: a radius of 4000 becomes 4100 and a grade of 25
	// becomes 24. The changes add to the current values, so they must be applied only once.
	mMinBendRadius += 100.f;
	mMaxGrade -= 1.f;

	const TInlineComponentArray<UKRRailroadTrackConnectionComponent*> Connections( this );
	checkf( Connections.Num() == 2, TEXT( "The track %s must have exactly two track connections." ), *mBuildClass->GetName() );
	// Index 0 belongs to the first spline point and index 1 to the last; the snapping and the
	// levers use the same numbering.
	mConnectionComponents[ 0 ] = Connections[ 0 ];
	mConnectionComponents[ 1 ] = Connections[ 1 ];
	UpdateSplineComponent();
}

// Track connections are copied from the template as real components, because BeginPlay needs
// exactly two of them for snapping. The attachment is set up before registration, as Unreal
// requires. Other components take the parent's path.
USceneComponent* AKRRailroadTrackHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	UKRRailroadTrackConnectionComponent* const Template = Cast<UKRRailroadTrackConnectionComponent>( componentTemplate );
	if( !Template )
	{
		return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	}
	UKRRailroadTrackConnectionComponent* const Connection = DuplicateComponent( attachParent, Template, componentName );
	Connection->SetupAttachment( attachParent, attachSocketName );
	Connection->RegisterComponent();
	return Connection;
}

void AKRRailroadTrackHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	Super::SpawnChildren( hologramOwner, spawnLocation, hologramInstigator );
	for( const int32 End : { 0, 1 } )
	{
		if( AKRHologram* const Lever = SpawnChildHologramFromRecipe(
				this, GetTrackLeverName( End ), mDefaultSwitchControlRecipe, hologramOwner, spawnLocation ) )
		{
			// A lever stays disabled until TryPlaceSwitchControl finds a switch for it.
			Lever->SetDisabled( true );
		}
	}
	FindSwitchControls();
}

void AKRRailroadTrackHologram::FindSwitchControls()
{
	for( const int32 End : { 0, 1 } )
	{
		mSwitchControls[ End ] = Cast<AKRRailroadSwitchControlHologram>( FindChildHologramByName( GetTrackLeverName( End ) ) );
	}
}

TSubclassOf<AKRHologram> AKRRailroadTrackHologram::GetAllowedChildClass( FName childName ) const
{
	const bool IsLever = childName == GetTrackLeverName( 0 ) || childName == GetTrackLeverName( 1 );
	// Only the two lever names are allowed as children, and a track that is part of a platform
	// allows none.
	return IsLever && !IsPartOfPlatform() ? AKRRailroadSwitchControlHologram::StaticClass() : nullptr;
}

// --- Snapping to other tracks ---

UKRRailroadTrackConnectionComponent* AKRRailroadTrackHologram::GetSnappedConnection( int32 end ) const
{
	// The remembered end may have been dismantled since it was snapped, so it counts only while it
	// stands.
	return KRTrackEnds::IsStanding( mSnappedConnectionComponents[ end ] ) ? mSnappedConnectionComponents[ end ].Get() : nullptr;
}

// The result holds zero to two entries, and an index in it is not an end number: if only end 1 is
// snapped, its connection is entry 0.
TArray<UKRRailroadTrackConnectionComponent*> AKRRailroadTrackHologram::GetSnappedConnectionComponents() const
{
	TArray<UKRRailroadTrackConnectionComponent*> Connections;
	for( const int32 End : { 0, 1 } )
	{
		if( UKRRailroadTrackConnectionComponent* const Connection = GetSnappedConnection( End ) )
		{
			Connections.Add( Connection );
		}
	}
	return Connections;
}

// Location and direction come in as the aim and are replaced by those of the nearest end, if there
// is one. Otherwise they are left alone.
void AKRRailroadTrackHologram::TryFindAndSnapToOverlappingConnection( int32 end, FVector& location, FVector& direction )
{
	TArray<UKRRailroadTrackConnectionComponent*> Others;
	UKRRailroadTrackConnectionComponent* const Nearest = UKRRailroadTrackConnectionComponent::FindOverlappingConnections(
		mConnectionComponents[ end ], location, mSnapDistance, false, &Others );
	// The comparison has to come before SetSnappedConnections overwrites the old value, so that
	// OnSnap runs on a change of end and not in each pass.
	if( Nearest && Nearest != mSnappedConnectionComponents[ end ] )
	{
		OnSnap();
	}
	SetSnappedConnections( end, Nearest, Others );
	if( Nearest )
	{
		location = Nearest->GetComponentLocation();
		direction = Nearest->GetForwardVector();
	}
}

// Searches again around an end that no longer moves, so that its joint reflects the tracks
// standing there now. Neither the spline nor the direction is changed, and OnSnap is not called.
void AKRRailroadTrackHologram::SnapFixedEnd( int32 end, const FVector& direction )
{
	const UKRRailroadTrackConnectionComponent& Own = *mConnectionComponents[ end ];
	const FTrackEndsFound Found = FindTrackEndsAt( Own, Own.GetComponentLocation(), direction, false );
	SetSnappedConnections( end, Found.Nearest, Found.Others );
}

// Replaces the whole snap state of one end. Without a snapped connection the additional list ends
// up empty, whatever others holds.
void AKRRailroadTrackHologram::SetSnappedConnections(
	int32 end, UKRRailroadTrackConnectionComponent* snapped, const TArray<UKRRailroadTrackConnectionComponent*>& others )
{
	TArray<TWeakObjectPtr<UKRRailroadTrackConnectionComponent>>& Additional = mSnappedAdditionalConnectionComponents[ end ].Connections;
	mSnappedConnectionComponents[ end ] = snapped;
	Additional.Reset();
	for( UKRRailroadTrackConnectionComponent* const Other : others )
	{
		// An aim at the very middle of a joint is as near to the ends on its other side, and one between two lines is as near to both of them.
		if( snapped && ( Other->GetForwardVector() | snapped->GetForwardVector() ) > 0.0
			&& FVector::Dist( Other->GetComponentLocation(), snapped->GetComponentLocation() ) <= TrackJoinRadius )
		{
			Additional.Add( Other );
		}
	}
}

// Shows the lever where this track would turn a joint into a switch, and hides it elsewhere. A
// snapped end that already has a switch control needs no second one.
void AKRRailroadTrackHologram::TryPlaceSwitchControl( int32 end )
{
	AKRRailroadSwitchControlHologram* const Lever = mSwitchControls[ end ];
	if( !IsValid( Lever ) )
	{
		return;
	}

	UKRRailroadTrackConnectionComponent* Switch = nullptr;
	UKRRailroadTrackConnectionComponent* const Snapped = GetSnappedConnection( end );
	if( !Snapped || !IsValid( Snapped->GetSwitchControl() ) )
	{
		const bool IsOwnEnd = !mSnappedAdditionalConnectionComponents[ end ].Connections.IsEmpty();
		// If the snapped end is already connected, the new track is a further branch there, so
		// that end becomes the switch. If it is free but more ends meet at the joint, this track's
		// own end branches out to them and becomes the switch. A free end on its own gives a plain
		// joint without a lever.
		Switch = Snapped && Snapped->IsConnected() ? Snapped : IsOwnEnd ? mConnectionComponents[ end ].Get() : nullptr;
	}
	Lever->SetDisabled( !Switch );
	if( Switch )
	{
		Lever->SetHologramLocationAndRotationFromConnection( Switch );
	}
}

// --- Placement ---

bool AKRRailroadTrackHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// Only presses count. The first one fixes the start and returns false; the next one returns
	// true and finishes the placement.
	if( isInputFromARelease )
	{
		return false;
	}
	SetIsChanged( true );
	if( mBuildStep != ESplineHologramBuildStep::SHBS_FindStart )
	{
		return true;
	}
	mBuildStep = ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding;
	return false;
}

void AKRRailroadTrackHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	mIsPlacedByMessage = false;
}

void AKRRailroadTrackHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	FVector Location = hitResult.Location;
	FRotator Rotation( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 );
	mSnappedFloor = nullptr;
	AKRBuildable* const Floor = Cast<AKRBuildable>( hitResult.GetActor() );
	if( Cast<AKRBuildableFoundation>( Floor ) || Cast<AKRBuildableBlueprintDesigner>( Floor ) )
	{
		SnapToFloor( Floor, Location, Rotation );
	}

	// A refused message may have left any number of points.
	mSplineData.SetNum( 2 );

	// The direction points from the end into the new track, as the forward vector of a snapped
	// connection does, so both can be used alike. With a yaw of 0 the rotation's vector is (1, 0,
	// 0) and the direction is (-1, 0, 0).
	const FAimedEnd Aim{ Location, -Rotation.Vector(), hitResult.Normal };
	if( mBuildStep == ESplineHologramBuildStep::SHBS_FindStart )
	{
		PlaceStart( Aim );
	}
	else if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding )
	{
		PlaceEnd( Aim );
	}
}

void AKRRailroadTrackHologram::PlaceStart( FAimedEnd aim )
{
	TryFindAndSnapToOverlappingConnection( 0, aim.Location, aim.Direction );
	// The actor moves first, because the local values below are measured from its new transform
	// and the start point is its origin.
	SetActorLocation( aim.Location );

	const FTransform& Frame = GetActorTransform();
	// Until the end is chosen, a straight piece of one mesh length is shown. With a mesh length of
	// 1200 the second point lies 1200 ahead and both tangents are 600 long.
	const FVector Stub = Frame.InverseTransformVector( aim.Direction ) * mMeshLength;
	mSplineData[ 0 ] = FSplinePointData( FVector::ZeroVector, Stub * 0.5 );
	mSplineData[ 1 ] = FSplinePointData( Stub, Stub * 0.5 );
	// The ground normal at the start is kept for PlaceEnd, where the aim describes the ground at
	// the other end.
	mStartSurfaceNormal = Frame.InverseTransformVector( aim.SurfaceNormal );

	UpdateSplineComponent();
	TryPlaceSwitchControl( 0 );
}

void AKRRailroadTrackHologram::PlaceEnd( FAimedEnd aim )
{
	// Tracks at the start may have changed since it was placed, so its joint is looked up anew
	// before the shape depends on it.
	if( mSnappedConnectionComponents[ 0 ] )
	{
		SnapFixedEnd( 0, mSnappedConnectionComponents[ 0 ]->GetForwardVector() );
	}
	TryFindAndSnapToOverlappingConnection( 1, aim.Location, aim.Direction );

	const FTransform& Frame = GetActorTransform();
	const FVector End = Frame.InverseTransformPosition( aim.Location );
	const FVector SurfaceNormal = Frame.InverseTransformVector( aim.SurfaceNormal );
	// The direction stays unset when end 1 is not snapped, and that is how the shaping methods
	// tell a fixed end from a free one.
	const TOptional<FVector> EndDirection = GetSnappedConnection( 1 ) ? Frame.InverseTransformVector( aim.Direction ) : TOptional<FVector>();
	// A snapped start takes precedence, as it fixes the direction in which the track leaves. Only
	// without one may the start turn towards a snapped end, and with neither both tangents follow
	// the line to the aim.
	if( const UKRRailroadTrackConnectionComponent* const Start = GetSnappedConnection( 0 ) )
	{
		ShapeFromSnappedStart( Frame.InverseTransformVector( Start->GetForwardVector() ), End, EndDirection, SurfaceNormal );
	}
	else if( EndDirection )
	{
		ShapeToSnappedEnd( End, *EndDirection );
	}
	else
	{
		ShapeFreely( End, SurfaceNormal );
	}

	UpdateSplineComponent();
	TryPlaceSwitchControl( 0 );
	TryPlaceSwitchControl( 1 );
}

void AKRRailroadTrackHologram::ShapeFromSnappedStart(
	const FVector& startDirection, FVector end, const TOptional<FVector>& endDirection, const FVector& surfaceNormal )
{
	FSplinePointData& Start = mSplineData[ 0 ];
	FSplinePointData& End = mSplineData[ 1 ];
	if( !endDirection && mSnapToGuideLines )
	{
		// The track goes straight on from the one before it, and only climbs to the aim.
		const FVector Ahead = startDirection * ( ( end - Start.Location ) | startDirection );
		// The aim is projected onto the start direction and only its height is kept. With a
		// direction of (1, 0, 0) and an aim of (3000, 500, 200) the end becomes (3000, 0, 200).
		// This relies on the start being the local origin.
		end = FVector( Ahead.X, Ahead.Y, end.Z );
	}

	// The arc is level. Its ends are tilted to fit the track before it, and the one behind it or the ground.
	KRRouteGeometry::SetTangents( Start, startDirection );
	End.Location = end;
	FSplineUtils::CalcAutoCurveSpline( Start, End );
	// The length is taken from the computed arc before the tangents are replaced, and is capped at
	// the maximum track length.
	const float EndLength = FMath::Min( static_cast<float>( End.ArriveTangent.Size() ), mMaxLength );
	KRRouteGeometry::SetTangents( Start, startDirection * FMath::Min( static_cast<float>( Start.LeaveTangent.Size() ), mMaxLength ) );
	// The end direction points back into this track while the tangent runs out of it, hence the
	// minus sign.
	KRRouteGeometry::SetTangents( End, ( endDirection ? -*endDirection : KRRouteGeometry::LayOnSurface( End.ArriveTangent, surfaceNormal ) ) * EndLength );
}

// The target lies half the level distance in front of the snapped end. From a start at (0, 0, 0)
// to an end at (4000, 0, 0) that faces (0, 1, 0), the offset is 2000 and the start heads for
// (4000, 2000, 0).
void AKRRailroadTrackHologram::ShapeToSnappedEnd( const FVector& end, const FVector& endDirection )
{
	FSplinePointData& Start = mSplineData[ 0 ];
	FSplinePointData& End = mSplineData[ 1 ];

	// The start heads for a point in front of the end, so that the arc can turn into it.
	const FVector Target = end + endDirection * ( FVector::Dist2D( Start.Location, end ) * 0.5 );
	KRRouteGeometry::SetTangents( Start, KRRouteGeometry::LayOnSurface( Target - Start.Location, mStartSurfaceNormal ) );
	End.Location = end;
	FSplineUtils::CalcAutoCurveSpline( Start, End );
	KRRouteGeometry::SetTangents( End, -endDirection * FMath::Min( static_cast<float>( End.ArriveTangent.Size() ), mMaxLength ) );
}

void AKRRailroadTrackHologram::ShapeFreely( const FVector& end, const FVector& surfaceNormal )
{
	FSplinePointData& Start = mSplineData[ 0 ];
	FSplinePointData& End = mSplineData[ 1 ];

	// The tangents take their length from the track of the last frame.
	const float Length = static_cast<float>( FVector::Dist( Start.Location, End.Location ) );
	// The end may move only after the length has been read. In the first pass after the start was
	// placed, that length is still the one of the short piece from PlaceStart.
	End.Location = end;
	KRRouteGeometry::SetTangents( Start, KRRouteGeometry::LayOnSurface( end - Start.Location, mStartSurfaceNormal ) * Length );
	KRRouteGeometry::SetTangents( End, KRRouteGeometry::LayOnSurface( end - Start.Location, surfaceNormal ) * Length );
}

// Both connections must be valid, as they are dereferenced at once. The actor sits at the first
// one without rotation, so local and world directions agree apart from any scale. An end found
// nearby replaces the platform's own location and direction, which bends the track to meet it.
void AKRRailroadTrackHologram::SetLocationAndRotationFromPlatformConnections(
	const UKRTrainPlatformConnection* first, const UKRTrainPlatformConnection* second )
{
	SetActorLocationAndRotation( first->GetComponentLocation(), FQuat::Identity );

	const FTransform& Frame = GetActorTransform();
	mSplineData.SetNum( 2 );
	for( const int32 End : { 0, 1 } )
	{
		const UKRTrainPlatformConnection& Side = End == 0 ? *first : *second;
		FVector Location = Side.GetComponentLocation();
		FVector Inwards = Side.GetForwardVector();
		const FTrackEndsFound Found = FindTrackEndsAt( *mConnectionComponents[ End ], Location, Inwards, true );
		mSnappedConnectionComponents[ End ] = Found.Nearest;
		if( Found.Nearest )
		{
			Location = Found.Nearest->GetComponentLocation();
			Inwards = Found.Nearest->GetForwardVector();
		}
		const FVector Tangent = Frame.InverseTransformVector( Inwards ) * mMeshLength;
		// Inwards points into the track at both ends, but tangents run from start to end, so the
		// tangent of the second point is reversed.
		mSplineData[ End ] = FSplinePointData( Frame.InverseTransformPosition( Location ), End == 0 ? Tangent : -Tangent );
	}
	UpdateSplineComponent();
}

// Fills the points from world positions and normals but leaves the preview alone, since
// UpdateSplineComponent is not called here.
void AKRRailroadTrackHologram::AutoRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	constexpr double LevelTolerance = 5.0;
	constexpr float StraightCosine = 0.999f;

	const FTransform& Frame = GetActorTransform();
	const FVector Start = Frame.InverseTransformPosition( startPos );
	const FVector End = Frame.InverseTransformPosition( endPos );
	const FVector EndDirection = Frame.InverseTransformVector( endNormal );

	FSplineBuilder Builder( mSplineData );
	Builder.Start( Start, Frame.InverseTransformVector( startNormal ) );
	// A straight track is tried only if the heights differ by less than 5. A difference of 8 goes
	// directly to the curve, as does a level route that cannot be built straight.
	if( FMath::Abs( End.Z - Start.Z ) >= LevelTolerance || !FSplineUtils::BuildStraightSpline2D( Builder, End, EndDirection, StraightCosine ) )
	{
		FSplineUtils::BuildCurveSpline( Builder, 0.f, End, EndDirection );
	}
}

// --- The preview ---

void AKRRailroadTrackHologram::UpdateSplineComponent()
{
	Super::UpdateSplineComponent();

	// The points may arrive before the hologram has begun play. BeginPlay then shows them.
	if( mConnectionComponents[ 0 ] )
	{
		// The parent has updated the spline by now, so the connections and meshes follow the new
		// points.
		PlaceConnectionsAtSplineEnds( mConnectionComponents[ 0 ], mConnectionComponents[ 1 ] );
		UpdateSplineMeshes( mSplineMeshes, mMesh, mMeshLength, mMaxLength, []( USplineMeshComponent& ) {} );
	}
}

void AKRRailroadTrackHologram::UpdateClearanceData()
{
	Super::UpdateClearanceData();
	// The old entries are removed first, since the clearance is rebuilt for the whole track and
	// would otherwise pile up with each update.
	mClearanceData.Reset();
	AKRBuildableRailroadTrack::CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), mClearanceData, mMaxLength );
}
