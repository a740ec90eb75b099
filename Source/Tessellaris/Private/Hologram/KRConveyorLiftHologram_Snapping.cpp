/*
 * Places the two ends of a conveyor lift preview, first the bottom and then the top, according to
 * mPlacementStep. TrySnapToActor handles an aim at a passthrough and puts the current end into its
 * hole, while SetHologramLocationAndRotation handles an end outside a hole, which may stand free
 * or meet a connection. Both paths share mTopTransform, the top relative to the actor, and the
 * arrays of snapped connections and holes, indexed by end. After a change to them, the connection
 * directions and the preview of the top are refreshed.
 */
#include "Hologram/KRConveyorLiftHologram.h"

#include "Buildables/KRBuildablePassthrough.h"
#include "Hologram/HologramHelpers.h"
#include "KRConveyorEnds.h"

// --- Free ends, and ends at connections ---

void AKRConveyorLiftHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	const UKRFactoryConnectionComponent* const SnappedBefore = mSnappedConnectionComponents[ mPlacementStep ];
	// The old snap is forgotten before the search, so the directions are worked out without it.
	// SnappedBefore keeps it for the comparison below.
	mSnappedConnectionComponents[ mPlacementStep ] = nullptr;
	UpdateConnectionDirections();

	if( mPlacementStep == BottomEnd && !GetHole( BottomEnd ) )
	{
		PlaceBottom( hitResult );
	}
	else
	{
		PlaceTop( hitResult );
	}
	// OnSnap runs on a change only, not on each update with the same port. Losing a port counts as
	// a change too.
	if( mSnappedConnectionComponents[ mPlacementStep ] != SnappedBefore )
	{
		OnSnap();
	}

	const UKRFactoryConnectionComponent* const AtBottom = mSnappedConnectionComponents[ BottomEnd ];
	// A bottom that meets an input has to deliver into it, so the lift runs the other way, from
	// top to bottom.
	mIsReversed = AtBottom && AtBottom->GetDirection() == EFactoryConnectionDirection::FCD_INPUT;
	// Undoes the upward turn that SnapBottomIntoHole gives this connection.
	mConnectionComponents[ BottomEnd ]->SetRelativeTransform( FTransform::Identity );
	mSnappedPassthroughs[ mPlacementStep ] = nullptr;
	// Called by hand, because an assignment in C++ does not trigger the notify on the machine that
	// makes it.
	OnRep_TopTransform();
}

void AKRConveyorLiftHologram::PlaceBottom( const FHitResult& hitResult )
{
	// A zero direction means that the bottom does not leave through a hole. The top starts
	// straight above at the minimum height until its own step.
	mBottomPassthroughDirection = FVector::ZeroVector;
	mTopTransform = FTransform( FVector::UpVector * mMinHeight );

	UKRFactoryConnectionComponent* const Port = FindConnectionForBottom( hitResult );
	if( !Port )
	{
		Super::SetHologramLocationAndRotation( hitResult );
		if( mSnapToGuideLines && !mIsSnappedToClearanceBox )
		{
			SnapHologramToGuidelines();
		}
		return;
	}

	const FVector Outwards = KRConveyorEnds::GetLeaveDirection( *Port, hitResult.Location );
	const float Gap = Port->GetConnectorClearance() + mConnectionComponents[ BottomEnd ]->GetConnectorClearance();
	// The lift stands in front of the port at the sum of both clearances and looks back at it.
	// Clearances of 100 and 50 put it 150 away.
	SetActorLocationAndRotation( Port->GetComponentLocation() + Outwards * Gap, ( -Outwards ).ToOrientationQuat() );
	mSnappedBuilding = nullptr;
	mSnappedConnectionComponents[ BottomEnd ] = Port;
	UpdateConnectionDirections();
}

UKRFactoryConnectionComponent* AKRConveyorLiftHologram::FindConnectionForBottom( const FHitResult& hitResult ) const
{
	constexpr double VerticalTolerance = 0.1;
	const FVector Hovering = hitResult.Location + FVector::UpVector * GetHologramHoverHeight();

	// The two connections have opposite directions, so between them they find inputs and outputs.
	UKRFactoryConnectionComponent* Nearest = nullptr;
	double NearestDistance = UE_DOUBLE_BIG_NUMBER;
	for( const UKRFactoryConnectionComponent* const Own : mConnectionComponents )
	{
		UKRFactoryConnectionComponent* const Port = UKRFactoryConnectionComponent::FindCompatibleOverlappingConnections(
			Own, Hovering, hitResult.GetActor(), KRConveyorEnds::SnapRadius );
		// Skips ports that point nearly straight up or down relative to their parent: a Z of 0.9
		// or more is within about 26 degrees of the vertical.
		if( !IsValid( Port ) || FMath::Abs( Port->GetRelativeRotation().Vector().Z ) >= 1.0 - VerticalTolerance )
		{
			continue;
		}
		const double Distance = FVector::DistSquared( Port->GetConnectorLocation(), hitResult.Location );
		if( Distance < NearestDistance )
		{
			Nearest = Port;
			NearestDistance = Distance;
		}
	}
	return Nearest;
}

void AKRConveyorLiftHologram::PlaceTop( const FHitResult& hitResult )
{
	UpdateTopTransform( hitResult, FRotator( 0.0, ApplyScrollRotationTo( mFirstStepYaw ), 0.0 ) );
	// The component has to move first, since CanConnectToConnection measures from its position and
	// forward vector.
	mConnectionComponents[ TopEnd ]->SetRelativeTransform( mTopTransform );

	constexpr double SearchAhead = 50.0;
	const FVector InFront = GetActorTransform().TransformPosition( mTopTransform.TransformPosition( FVector::ForwardVector * SearchAhead ) );
	const UKRFactoryConnectionComponent* const Own = mConnectionComponents[ mPlacementStep ];
	UKRFactoryConnectionComponent* const Port = UKRFactoryConnectionComponent::FindCompatibleOverlappingConnections(
		Own, InFront, nullptr, KRConveyorEnds::SnapRadius );
	if( CanConnectToConnection( Own, Port ) )
	{
		mSnappedConnectionComponents[ mPlacementStep ] = Port;
		// Takes the exact height of the port instead of the grid height, within the maximum in
		// both directions. The rotation stays as aimed.
		mTopTransform.SetTranslation(
			FVector::UpVector * FMath::Clamp<double>( Port->GetComponentLocation().Z - GetActorLocation().Z, -mMaxHeight, mMaxHeight ) );
	}
}

void AKRConveyorLiftHologram::UpdateTopTransform( const FHitResult& hitResult, const FRotator& rotation )
{
	const float Aimed = FMath::GridSnap( FHologramHelpers::CalcPoleHeight( hitResult, GetActorLocation() ), mHeightStep );

	// From a hole, the grid counts from the face of the floor, which lies half a thickness from the bottom.
	float MinHeight = mMinHeight;
	float GridOffset = 0.f;
	float LeaveSign = 0.f;
	if( const AKRBuildablePassthrough* const Hole = GetHole( BottomEnd ) )
	{
		const float BeyondFace = Hole->GetSnappedBuildingThickness() * 0.5f + mHeightStep;
		LeaveSign = static_cast<float>( mBottomPassthroughDirection.Z );
		GridOffset = FMath::Fmod( FMath::TruncToFloat( BeyondFace ), 100.f );
		// With a floor 100 thick and a step of 200, BeyondFace is 250, the offset 50 and the
		// minimum 200, so the lowest top ends at 250. Downwards the minimum grows by one step to
		// 400, which gives -450.
		mPassthroughMinHeight = BeyondFace - GridOffset + ( LeaveSign < 0.f ? mHeightStep : 0.f );
		MinHeight = mPassthroughMinHeight;
	}

	// A lift cannot be aimed back through its hole.
	const float Wanted = Aimed == 0.f || Aimed * LeaveSign < 0.f ? LeaveSign : Aimed;
	// The offset is added after the limits, so that they work in whole steps and the result still
	// counts from the face of the floor.
	const float Height = Wanted >= 0.f ? FMath::Max( FMath::Min( Wanted, mMaxHeight ), MinHeight ) + GridOffset
									   : FMath::Max( FMath::Min( Wanted, -MinHeight ), -mMaxHeight ) - GridOffset;
	mTopTransform = FTransform( rotation, FVector::UpVector * Height );
}

bool AKRConveyorLiftHologram::CanConnectToConnection( const UKRFactoryConnectionComponent* from, const UKRFactoryConnectionComponent* to ) const
{
	constexpr float FacingDot = -0.995f;
	constexpr float MaxGap = 25.f;
	constexpr float MaxSideways = 1.f;
	constexpr float Grid = 100.f;
	constexpr float MaxOffGrid = 10.f;

	check( from );
	// The search in PlaceTop may find no port, so null is a normal answer here, unlike a null
	// from.
	if( !to )
	{
		return false;
	}

	const FVector Forward = from->GetForwardVector();
	const FVector Offset = to->GetConnectorLocation() - from->GetConnectorLocation();
	const float Gap = FMath::Abs( static_cast<float>( Forward | Offset ) ) - from->GetConnectorClearance() - to->GetConnectorClearance();
	const float Sideways = FMath::Abs( static_cast<float>( Offset | ( Forward ^ FVector::UpVector ) ) );
	// The height between the connectors must be near a multiple of 100, from either side. A
	// difference of 195 leaves 95 and passes, while 150 leaves 50 and fails.
	const float AboveGrid = FMath::Fmod( FMath::Abs( static_cast<float>( Offset.Z ) ), Grid );
	// A dot product of -0.995 lets the two connections deviate by up to about 5.7 degrees from
	// facing each other.
	return static_cast<float>( Forward | to->GetForwardVector() ) <= FacingDot && Gap <= MaxGap && Sideways <= MaxSideways
		&& ( AboveGrid <= MaxOffGrid || AboveGrid >= Grid - MaxOffGrid ) && FMath::Abs( GetActorLocation().Z - to->GetConnectorLocation().Z ) <= mMaxHeight;
}

// --- Ends in floor holes ---

bool AKRConveyorLiftHologram::TrySnapToActor( const FHitResult& hitResult )
{
	const AKRBuildablePassthrough* const HoleBefore = GetHole( mPlacementStep );
	mSnappedPassthroughs[ mPlacementStep ] = nullptr;
	// While the bottom is placed, the top may still have the hole of a lift that the player has aimed at.
	mSnappedPassthroughs[ TopEnd ] = nullptr;

	AKRBuildablePassthrough* const Hole = Cast<AKRBuildablePassthrough>( hitResult.GetActor() );
	if( !FitsIntoHole( Hole ) )
	{
		return false;
	}

	if( mPlacementStep == BottomEnd )
	{
		SnapBottomIntoHole( *Hole, hitResult );
	}
	else
	{
		SnapTopIntoHole( *Hole );
	}
	// The snap functions store the hole only when they succeed, so this array tells both whether
	// the snap worked and whether it is new.
	if( GetHole( mPlacementStep ) != HoleBefore )
	{
		OnSnap();
	}
	UpdateConnectionDirections();
	return GetHole( mPlacementStep ) != nullptr;
}

void AKRConveyorLiftHologram::SnapBottomIntoHole( AKRBuildablePassthrough& hole, const FHitResult& hitResult )
{
	FVector FreeSide;
	if( !hole.GetValidAttachDirection( FreeSide ) )
	{
		return;
	}

	// A zero FreeSide leaves the choice to the player: a hit at or above the middle of the hole
	// sends the lift up, a lower one sends it down.
	const bool LeavesUpwards = FreeSide.IsZero() ? hitResult.Location.Z >= hole.GetActorLocation().Z : FreeSide.Z > 0.0;
	mBottomPassthroughDirection = LeavesUpwards ? FVector::UpVector : -FVector::UpVector;
	mSnappedBuilding = &hole;
	mSnappedPassthroughs[ BottomEnd ] = &hole;
	// The bottom meets whatever sits in the opposite face: a lift that leaves upwards connects to
	// the port in the lower face.
	mSnappedConnectionComponents[ BottomEnd ] = GetPortInFace( hole, !LeavesUpwards );

	FRotator Rotation = hole.GetActorForwardVector().Rotation();
	Rotation.Yaw += ApplyScrollRotationTo( 0.f );
	SetActorLocationAndRotation( hole.GetActorLocation(), Rotation );

	// Reads the hole, the leave direction and the actor location, so all three must be set before
	// this call.
	UpdateTopTransform( hitResult, FRotator::ZeroRotator );
	mConnectionComponents[ BottomEnd ]->SetRelativeTransform( FTransform( FVector::UpVector.ToOrientationQuat() ) );
	OnRep_TopTransform();
}

void AKRConveyorLiftHologram::SnapTopIntoHole( AKRBuildablePassthrough& hole )
{
	FVector FreeSide;
	if( &hole == GetHole( BottomEnd ) || !IsOnAxis( hole ) || !hole.GetValidAttachDirection( FreeSide ) )
	{
		return;
	}

	// The lift must come from the free side, and two inputs or two outputs cannot meet.
	const bool ComesFromTakenSide = ( GetActorLocation().Z - hole.GetActorLocation().Z ) * FreeSide.Z < 0.0;
	UKRFactoryConnectionComponent* const Partner = GetPortInFace( hole, FreeSide.Z <= 0.0 );
	if( ComesFromTakenSide || ( Partner && Partner->GetDirection() == mConnectionComponents[ TopEnd ]->GetDirection() ) )
	{
		return;
	}

	mSnappedPassthroughs[ TopEnd ] = &hole;
	mSnappedConnectionComponents[ TopEnd ] = Partner;
	// This replaces the whole transform, so it must come before MoveTopInto, which fills in only
	// the translation.
	mTopTransform = FTransform( FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ) );
	MoveTopInto( hole );
	OnRep_TopTransform();
}

void AKRConveyorLiftHologram::MoveTopInto( const AKRBuildablePassthrough& hole )
{
	// The height decides the price and the face of the hole, so a pitch or a roll, which a message may bring, must not change it.
	const FRotator Heading( 0.0, GetActorRotation().Yaw, 0.0 );
	mTopTransform.SetTranslation( Heading.UnrotateVector( hole.GetActorLocation() - GetActorLocation() ) );
}

AKRBuildablePassthrough* AKRConveyorLiftHologram::GetHole( int32 end ) const
{
	return mSnappedPassthroughs.IsValidIndex( end ) ? mSnappedPassthroughs[ end ].Get() : nullptr;
}

bool AKRConveyorLiftHologram::FitsIntoHole( const AKRBuildablePassthrough* hole ) const
{
	// A message can also name a default object, which never begins play.
	return FHologramHelpers::IsStanding( hole ) && hole->HasActorBegunPlay()
		&& hole->GetConnectionComponentClass() == mConnectionComponents[ BottomEnd ]->GetClass();
}

bool AKRConveyorLiftHologram::IsOnAxis( const AKRBuildablePassthrough& hole ) const
{
	constexpr double Tolerance = 0.0001;
	// A top in a hole ignores mMaxHeight, but the preview has a mesh for each segment, and a message can put the bottom anywhere.
	constexpr double MaxHeightFactor = 20.0;
	const FVector Offset = GetActorLocation() - hole.GetActorLocation();
	// The normal of a nearly zero offset is zero, so a hole at the lift's own position fails.
	// Otherwise the tolerance allows about 14 units sideways on a height of 1000.
	return FMath::Abs( Offset.GetSafeNormal( Tolerance ).Z ) >= 1.0 - Tolerance && FMath::Abs( Offset.Z ) <= mMaxHeight * MaxHeightFactor;
}

UKRFactoryConnectionComponent* AKRConveyorLiftHologram::GetPortInFace( const AKRBuildablePassthrough& hole, bool upperFace )
{
	return Cast<UKRFactoryConnectionComponent>( upperFace ? hole.GetTopSnappedConnection() : hole.GetBottomSnappedConnection() );
}
