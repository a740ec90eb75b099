#include "Hologram/KRConveyorBeltHologram.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Components/SplineMeshComponent.h"
#include "Hologram/KRConveyorDisqualifiers.h"
#include "Hologram/KRConveyorPoleHologram.h"
#include "Hologram/KRSplineBuilder.h"
#include "Hologram/KRSplineUtils.h"
#include "Hologram/KRWallAttachmentHologram.h"
#include "KRConveyorEnds.h"

namespace
{
	/** The length of the belt that is shown while the start is placed. */
	constexpr double BeltStubLength = 200.0;

	/** An end that is less than this above, below and beside the line of the start is in line with it. */
	constexpr double BeltInLineTolerance = 5.0;

	/** A belt is straight if both ends follow its line with at least this cosine. */
	constexpr float StraightBeltDot = 0.999f;

	/** A smaller connector clearance gets no segment of its own. */
	constexpr float MinBeltLead = 0.0001f;

	/** Routes the belt between its two leads. Returns false if it has no valid shape. */
	bool RouteBeltMiddle( FSplineBuilder& builder, bool withRightAngles, float bendRadius, const FVector& end, const FVector& endNormal )
	{
		if( withRightAngles )
		{
			return FSplineUtils::Build90DegreeSpline2D( builder, bendRadius, bendRadius, end, endNormal );
		}
		return FSplineUtils::BuildStraightSpline2D( builder, end, endNormal, StraightBeltDot )
			|| FSplineUtils::BuildBendStraightBendSpline2D( builder, bendRadius, bendRadius, end, endNormal );
	}
}

// --- Snapping ---

bool AKRConveyorBeltHologram::TrySnapToActor( const FHitResult& hitResult )
{
	const int32 End = GetActiveEnd();
	if( IsAdjustingPole() )
	{
		if( IsValid( mChildPoleHologram[ End ] ) && mChildPoleHologram[ End ]->TrySnapToActor( hitResult ) )
		{
			mChildPoleHologram[ End ]->SetDisabled( false );
		}
		return Super::TrySnapToActor( hitResult );
	}

	if( !mSnapToGuideLines && TrySnapToConnection( End, hitResult ) )
	{
		return true;
	}
	if( ( IsValid( mChildWallPoleSnapConnection[ End ] ) && TrySnapPole( End, mChildWallPoleHologram[ End ], hitResult ) )
		|| ( IsValid( mChildCeilingPoleSnapConnection[ End ] ) && TrySnapPole( End, mChildCeilingPoleHologram[ End ], hitResult ) )
		|| TrySnapPole( End, mChildPoleHologram[ End ], hitResult ) )
	{
		mSnappedConnectionComponents[ End ] = nullptr;
		return true;
	}

	const bool IsSnapped = Super::TrySnapToActor( hitResult );
	if( IsSnapped )
	{
		UseOnlyPole( End, nullptr );
	}
	return IsSnapped;
}

bool AKRConveyorBeltHologram::TrySnapToConnection( int32 end, const FHitResult& hitResult )
{
	UKRFactoryConnectionComponent* const Port = UKRFactoryConnectionComponent::FindCompatibleOverlappingConnections(
		mConnectionComponents[ end ], hitResult.Location, hitResult.GetActor(), KRConveyorEnds::SnapRadius );
	if( !Port || IsTooSteep( Port->GetForwardVector() ) || ( end == FarEnd && Port == mSnappedConnectionComponents[ StartEnd ] ) )
	{
		return false;
	}

	UseOnlyPole( end, nullptr );
	if( Port != mSnappedConnectionComponents[ end ] )
	{
		mSnappedConnectionComponents[ end ] = Port;
		OnSnap();
	}
	if( end == StartEnd )
	{
		SetActorLocationAndRotation( Port->GetConnectorLocation(), FRotator::ZeroRotator );
	}
	return true;
}

// --- Choosing the ends ---

/** Chooses the ends of a belt for the player's aim, and routes the belt between them. */
class FBeltRouting
{
public:
	FBeltRouting( AKRConveyorBeltHologram& belt, const FHitResult& hitResult )
		: Belt( belt )
		, HitResult( hitResult )
	{}

	/** Routes a short stub that shows where the belt leaves the start. */
	void RouteStub();
	/** Routes the belt from the start to the far end. With nothing for that end to rest on, the last route stays. */
	void RouteToFarEnd();

private:
	static constexpr int32 StartEnd = AKRConveyorBeltHologram::StartEnd;
	static constexpr int32 FarEnd = AKRConveyorBeltHologram::FarEnd;

	void RouteToWallPole( const FVector& start, FVector startDirection );
	void RouteToCeilingPole( const FVector& start, const FVector& startDirection );
	void RouteToGroundPole( const FVector& start, const FVector& startDirection );
	/** Moves the hologram to the start, routes the spline and shows it. */
	void Route( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );
	/** Returns whether the far end's pole keeps its own direction, instead of turning with the belt. */
	bool KeepsPoleOrientation() const { return ( Belt.mEndPoleScrolled || Belt.mIsHologramLocked ) && !Belt.IsInStraightMode(); }

	AKRConveyorBeltHologram& Belt;
	const FHitResult& HitResult;
};

void AKRConveyorBeltHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );
	if( GetActiveEnd() == FarEnd )
	{
		FBeltRouting( *this, hitResult ).RouteToFarEnd();
	}
	else if( !IsValid( mUpgradedConveyorBelt ) )
	{
		FBeltRouting( *this, hitResult ).RouteStub();
	}
}

void FBeltRouting::RouteStub()
{
	// With nothing to rest on, the stub hovers over the aim and is refused.
	FVector Start = HitResult.Location + FVector::UpVector * Belt.GetHologramHoverHeight();
	FVector Direction = ( HitResult.TraceEnd - HitResult.TraceStart ).GetSafeNormal2D( UE_SMALL_NUMBER, FVector::ForwardVector );
	if( const UKRFactoryConnectionComponent* const Port = Belt.mSnappedConnectionComponents[ StartEnd ]; IsValid( Port ) )
	{
		Start = Port->GetConnectorLocation();
		Direction = KRConveyorEnds::GetLeaveDirection( *Port, HitResult.Location );
	}
	else if( const UKRFactoryConnectionComponent* const SnapPoint = Belt.FindPoleSnapConnection( StartEnd ) )
	{
		const bool IsFlipped = Belt.mFlipWallPoleDirection && Belt.IsUsable( Belt.mChildWallPoleHologram[ StartEnd ] );
		Start = SnapPoint->GetConnectorLocation();
		Direction = IsFlipped ? SnapPoint->GetForwardVector() : -SnapPoint->GetForwardVector();
	}

	Route( Start, Direction, Start + Direction * BeltStubLength, -Direction.GetSafeNormal2D() );
}

void FBeltRouting::RouteToFarEnd()
{
	const FVector Start = Belt.mConnectionComponents[ StartEnd ]->GetConnectorLocation();
	FVector Direction = -Belt.mConnectionComponents[ StartEnd ]->GetForwardVector();
	if( const UKRFactoryConnectionComponent* const Port = Belt.mSnappedConnectionComponents[ StartEnd ] )
	{
		Direction = KRConveyorEnds::GetLeaveDirection( *Port, HitResult.Location );
	}
	else if( const UKRFactoryConnectionComponent* const SnapPoint = Belt.FindPoleSnapConnection( StartEnd ) )
	{
		Direction = -SnapPoint->GetForwardVector();
	}

	if( const UKRFactoryConnectionComponent* const Port = Belt.mSnappedConnectionComponents[ FarEnd ]; IsValid( Port ) )
	{
		Route( Start, Direction, Port->GetConnectorLocation(), KRConveyorEnds::GetLeaveDirection( *Port, HitResult.Location ) );
		return;
	}

	// With nothing for the end to rest on, the last route stays.
	if( !Belt.FindPoleSnapConnection( FarEnd ) )
	{
		return;
	}
	if( Belt.IsUsable( Belt.mChildWallPoleHologram[ FarEnd ] ) )
	{
		RouteToWallPole( Start, Direction );
	}
	else if( Belt.IsUsable( Belt.mChildCeilingPoleHologram[ FarEnd ] ) )
	{
		RouteToCeilingPole( Start, Direction );
	}
	else
	{
		RouteToGroundPole( Start, Direction );
	}
}

void FBeltRouting::RouteToWallPole( const FVector& start, FVector startDirection )
{
	// A wall pole cannot turn, so the belt meets it from the side on which the start lies.
	const UKRFactoryConnectionComponent& SnapPoint = *Belt.mChildWallPoleSnapConnection[ FarEnd ];
	const FVector End = SnapPoint.GetConnectorLocation();
	const FVector Line = ( End - start ).GetSafeNormal();
	const FVector Forward = SnapPoint.GetForwardVector();
	FVector Normal = -( Forward * ( Line | Forward ) ).GetSafeNormal( UE_SMALL_NUMBER, -Forward );

	if( Belt.IsUsable( Belt.mChildWallPoleHologram[ StartEnd ] ) )
	{
		startDirection *= Line | startDirection;
	}
	else if( Belt.mFlipWallPoleDirection )
	{
		Normal = -Normal;
	}
	Route( start, startDirection, End, Normal );
}

void FBeltRouting::RouteToCeilingPole( const FVector& start, const FVector& startDirection )
{
	const UKRFactoryConnectionComponent& SnapPoint = *Belt.mChildCeilingPoleSnapConnection[ FarEnd ];
	const bool KeepsOrientation = KeepsPoleOrientation();
	Route( start, startDirection, SnapPoint.GetConnectorLocation(), KeepsOrientation ? -SnapPoint.GetForwardVector() : FVector::ZeroVector );
	if( !KeepsOrientation )
	{
		Belt.AlignCeilingPoleToBelt();
	}
}

void FBeltRouting::RouteToGroundPole( const FVector& start, const FVector& startDirection )
{
	AKRConveyorPoleHologram& Pole = *Belt.mChildPoleHologram[ FarEnd ];
	const UKRFactoryConnectionComponent& SnapPoint = *Pole.GetSnapConnection();
	const FVector End = SnapPoint.GetConnectorLocation();
	if( KeepsPoleOrientation() )
	{
		Route( start, startDirection, End, -SnapPoint.GetForwardVector() );
		return;
	}

	Route( start, startDirection, End, Belt.IsInStraightMode() ? FVector::ZeroVector : -( End - start ).GetSafeNormal2D() );
	Pole.SnapToConnection( Belt.mConnectionComponents[ FarEnd ], &Belt );
	Pole.UpdateRotationValuesFromTransform();
	if( ( SnapPoint.GetForwardVector() | Belt.mConnectionComponents[ FarEnd ]->GetForwardVector() ) < 0.0 )
	{
		Pole.AddActorLocalRotation( FRotator( 0.0, 180.0, 0.0 ) );
		Pole.SetScrollRotateValue( Pole.GetScrollRotateValue() - 180 );
	}
}

void FBeltRouting::Route( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	Belt.SetActorLocationAndRotation( startPos, FRotator::ZeroRotator );
	Belt.AutoRouteSpline( startPos, startNormal, endPos, endNormal );
	Belt.UpdateSplineComponent();
}

void AKRConveyorBeltHologram::AlignCeilingPoleToBelt()
{
	AKRWallAttachmentHologram* const Pole = mChildCeilingPoleHologram[ FarEnd ];
	const UKRFactoryConnectionComponent* const SnapPoint = mChildCeilingPoleSnapConnection[ FarEnd ];
	if( !IsValid( Pole ) || !IsValid( SnapPoint ) )
	{
		return;
	}

	const FTransform SnapPointInPole = SnapPoint->GetComponentTransform().GetRelativeTransform( Pole->GetActorTransform() );
	Pole->SetActorTransform( SnapPointInPole.Inverse() * mConnectionComponents[ FarEnd ]->GetComponentTransform() );
	Pole->UpdateRotationValuesFromTransform();

	// Under a ceiling, the scroll rotation counts from the ceiling's own yaw.
	if( const AKRBuildable* const Ceiling = Pole->GetSnappedBuilding(); IsValid( Ceiling ) )
	{
		Pole->SetScrollRotateValue( static_cast<int32>( FMath::UnwindDegrees( Ceiling->GetActorRotation().Yaw - Pole->GetScrollRotateValue() ) ) );
	}
}

// --- The route ---

float AKRConveyorBeltHologram::GetConnectorClearance( int32 end ) const
{
	if( IsValid( mSnappedConnectionComponents[ end ] ) )
	{
		return mSnappedConnectionComponents[ end ]->GetConnectorClearance();
	}
	if( IsUsable( mChildPoleHologram[ end ] ) )
	{
		// A ground pole may have one connection for a belt that starts on it, and a second for one that ends on it.
		const TArray<UKRFactoryConnectionComponent*> Ports = mChildPoleHologram[ end ]->GetCachedFactoryConnectionComponents();
		return Ports.IsValidIndex( end ) ? Ports[ end ]->GetConnectorClearance() : 0.f;
	}
	const UKRFactoryConnectionComponent* const SnapPoint = FindPoleSnapConnection( end );
	return SnapPoint ? SnapPoint->GetConnectorClearance() : 0.f;
}

void AKRConveyorBeltHologram::AutoRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	const FTransform& Frame = GetActorTransform();
	const FVector Start = Frame.InverseTransformPosition( startPos );
	const FVector StartNormal = Frame.InverseTransformVector( startNormal );
	const FVector End = Frame.InverseTransformPosition( endPos );
	const FVector EndNormal = Frame.InverseTransformVector( endNormal );

	FSplineBuilder Builder( mSplineData );
	Builder.Start( Start, StartNormal );

	const bool IsInLine = FMath::Abs( End.Z - Start.Z ) < BeltInLineTolerance
		&& FMath::Abs( ( End - Start ) | ( StartNormal ^ FVector::UpVector ) ) < BeltInLineTolerance;
	if( IsInLine && FSplineUtils::BuildStraightSpline2D( Builder, End, EndNormal, StraightBeltDot ) )
	{
		return;
	}

	const float StartLead = GetConnectorClearance( StartEnd );
	if( StartLead > MinBeltLead )
	{
		Builder.AddSegment( Start + StartNormal * StartLead, StartNormal * StartLead * 0.5f );
	}

	const float EndLead = GetConnectorClearance( FarEnd );
	const FVector BeforeEnd = End + EndNormal * EndLead;
	if( !RouteBeltMiddle( Builder, IsInStraightMode(), mBendRadius, BeforeEnd, EndNormal ) )
	{
		AddConstructDisqualifier( UKRCDConveyorInvalidShape::StaticClass() );
	}

	// A free end has no direction for a lead.
	if( EndLead > MinBeltLead && !EndNormal.IsZero() )
	{
		Builder.AddSegment( End, EndNormal * EndLead * -0.5f );
	}

	// Ends that coincide leave no room for any segment. Such a belt is too short.
	if( mSplineData.Num() < 2 )
	{
		Builder.AddSegment( Start, StartNormal );
	}
}

// --- Following the route ---

void AKRConveyorBeltHologram::UpdateSplineComponent()
{
	Super::UpdateSplineComponent();
	PlaceConnectionsAtSplineEnds( mConnectionComponents[ StartEnd ], mConnectionComponents[ FarEnd ] );

	// The base shows the spline once before BeginPlay has found the connections and the mesh.
	if( mConnectionComponents[ StartEnd ] )
	{
		UpdateSplineMeshes( mSplineMeshes, mMesh, mBeltMeshLength, mMaxSplineLength, []( USplineMeshComponent& mesh ) { mesh.SetForcedLodModel( 1 ); } );
	}
}

void AKRConveyorBeltHologram::UpdateClearanceData()
{
	mClearanceData.Reset();
	AKRBuildableConveyorBelt::CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), mClearanceData, mMaxSplineLength );
}
