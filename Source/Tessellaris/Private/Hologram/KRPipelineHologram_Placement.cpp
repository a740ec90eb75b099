/*
 * Turns the aim of the build gun into the two ends of a pipe and routes the spline between them.
 * TrySnapToActor fills the slots of the active end with a hole or a connection, or hands the aim
 * to a pole; SetHologramLocationAndRotation clears them and moves the support instead.
 * PostHologramPlacement then reads these slots through FPipelineRouting, and makes a stub at the
 * start or the whole route to the far end. The stub also stores the start's location or direction
 * and moves the actor, which the later full route relies on.
 */
#include "Hologram/KRPipelineHologram.h"

#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Equipment/KRBuildGun.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Hologram/KRPipeSnapping.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "Hologram/KRWallAttachmentHologram.h"
#include "KRLogCategories.h"
#include "Math/RotationMatrix.h"

namespace PipeHole
{
	/** Returns up if the aim lies above the middle of the hole, else down. */
	static FVector GetAimedSide( const AKRBuildablePassthrough& hole, const FVector& aim )
	{
		// An aim exactly at the height of the middle counts as up.
		return aim.Z < hole.GetActorLocation().Z ? FVector::DownVector : FVector::UpVector;
	}

	/** Returns where a pipe begins that leaves the hole in a direction: a little inside the floor. */
	static FVector GetPipeEnd( const AKRBuildablePassthrough& hole, const FVector& direction )
	{
		constexpr double Inset = 25.0;
		// With a thickness of 400 and the direction up, the pipe begins 0.5 * 400 - 25 = 175 above
		// the middle, which is 25 below the upper face.
		return hole.GetActorLocation() + direction * ( 0.5 * hole.GetSnappedBuildingThickness() - Inset );
	}
}

// --- Aiming ---

void AKRPipelineHologram::OnInvalidHitResult()
{
	EndUpgrade();
	// An end that is snapped to a connection uses no pole, so a lost aim matters to the poles only
	// if there is no such connection or a pole is being adjusted.
	if( IsAdjustingPole() || !mSnappedConnectionComponents[ GetActiveEnd() ] )
	{
		ForEachPoleBeingPlaced( []( AKRHologram& pole ) { pole.OnInvalidHitResult(); } );
	}
}

void AKRPipelineHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	// From here on the player's aim decides again, so CheckEnds goes by the active end and not by
	// both.
	mIsPlacedByMessage = false;
}

void AKRPipelineHologram::AdjustForGround( FVector& out_location, FRotator& out_rotation )
{
	if( AKRPipelineSupportHologram* const Support = mChildPoleHologram[ GetActiveEnd() ]; IsAdjustingPole() && IsValid( Support ) )
	{
		Support->AdjustForGround( out_location, out_rotation );
	}
	else
	{
		Super::AdjustForGround( out_location, out_rotation );
	}
}

// --- Snapping ---

bool AKRPipelineHologram::IsConnectionSnapped( bool lastConnection ) const { return IsValid( mSnappedConnectionComponents[ lastConnection ? 1 : 0 ] ); }

AKRBuildablePassthrough* AKRPipelineHologram::GetSnappedPassthrough( int32 end ) const
{
	// Copes with an array that lacks this index and with a hole that has been destroyed; callers
	// get null for both.
	return mSnappedPassthroughs.IsValidIndex( end ) && IsValid( mSnappedPassthroughs[ end ] ) ? mSnappedPassthroughs[ end ].Get() : nullptr;
}

void AKRPipelineHologram::ClearSnappedEnd( int32 end )
{
	mSnappedConnectionComponents[ end ] = nullptr;
	mSnappedPassthroughs[ end ] = nullptr;
	// These values describe what the start was snapped to. A leftover mStartDirection would bend a
	// later route in RouteToFarEnd towards the former neighbour.
	if( end == StartEnd )
	{
		mSnappedBuilding = nullptr;
		mPassthroughSnapDirection = FVector::ZeroVector;
		mStartDirection = FVector::ZeroVector;
	}
}

bool AKRPipelineHologram::TrySnapToActor( const FHitResult& hitResult )
{
	const int32 End = GetActiveEnd();
	if( !IsAdjustingPole() )
	{
		// A hole with a pipe on its other side fills both slots, so the hole is taken as the
		// target before the connection.
		const auto GetTarget = [ this, End ]() -> const UObject*
		{
			const UObject* const Passthrough = GetSnappedPassthrough( End );
			return Passthrough ? Passthrough : mSnappedConnectionComponents[ End ].Get();
		};
		// Read before the slots are cleared. Snapping is worked out anew for each hit, and OnSnap
		// should run only if the target has changed.
		const UObject* const PreviousTarget = GetTarget();
		ClearSnappedEnd( End );

		// The hole is asked first; if it accepts, the search for a connection does not run. Either
		// one holds the end by itself, so its poles are put out of use.
		if( TrySnapToPassthrough( End, hitResult ) || TrySnapToConnection( End, hitResult ) )
		{
			UseOnlyPole( End, nullptr );
			if( GetTarget() != PreviousTarget )
			{
				OnSnap();
			}
			return true;
		}
		if( mChildWallPoleConnection[ End ] && TrySnapPole( End, mChildWallPoleHologram[ End ], hitResult ) )
		{
			return true;
		}
	}

	if( TrySnapPole( End, mChildPoleHologram[ End ], hitResult ) )
	{
		return true;
	}
	// While a pole is being adjusted, a valid support has already had its say in TrySnapPole, and
	// its refusal is final: the parent class is not asked.
	const bool HasSupportAnswered = mBuildStep == ESplineHologramBuildStep::SHBS_AdjustPole && IsValid( mChildPoleHologram[ End ] );
	const bool IsSnapped = !HasSupportAnswered && Super::TrySnapToActor( hitResult );
	if( IsSnapped && !IsAdjustingPole() )
	{
		UseOnlyPole( End, nullptr );
	}
	return IsSnapped;
}

bool AKRPipelineHologram::TrySnapToPassthrough( int32 end, const FHitResult& hitResult )
{
	AKRBuildablePassthrough* const Hole = Cast<AKRBuildablePassthrough>( hitResult.GetActor() );
	FVector FreeSide;
	// FreeSide is set by the hole. It stays zero if the hole prescribes no side, and the aim then
	// chooses one.
	if( !Hole || Hole->GetConnectionComponentClass() != mConnectionComponents[ StartEnd ]->GetClass() || !Hole->GetValidAttachDirection( FreeSide ) )
	{
		return false;
	}

	if( end == StartEnd )
	{
		mPassthroughSnapDirection = FreeSide.IsZero() ? PipeHole::GetAimedSide( *Hole, hitResult.Location ) : FreeSide;
		mSnappedBuilding = Hole;
	}
	else
	{
		// The actor stands at the start of the pipe. With the start at height 0, the hole at 400
		// and only the top free, the product is -400 * 1, so the hole is refused: the pipe would
		// come from below. A zero FreeSide gives 0 and passes.
		const bool ComesFromTakenSide = ( GetActorLocation().Z - Hole->GetActorLocation().Z ) * FreeSide.Z < 0.0;
		if( Hole == GetSnappedPassthrough( StartEnd ) || ComesFromTakenSide )
		{
			return false;
		}
	}

	// The neighbour sits opposite the free side: if the top is free, the bottom connection is
	// read. It may be null, and the end is snapped to the hole all the same.
	UKRConnectionComponent* const OtherSide = FreeSide.Z > 0.0 ? Hole->GetBottomSnappedConnection() : Hole->GetTopSnappedConnection();
	mSnappedConnectionComponents[ end ] = IsValid( OtherSide ) ? Cast<UKRPipeConnectionComponentBase>( OtherSide ) : nullptr;
	mSnappedPassthroughs[ end ] = Hole;
	return true;
}

bool AKRPipelineHologram::TrySnapToConnection( int32 end, const FHitResult& hitResult )
{
	if( mSnapToGuideLines )
	{
		return false;
	}
	UKRPipeConnectionComponentBase* const Connection = UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection(
		mConnectionComponents[ end ], hitResult.Location, hitResult.GetActor(), KRPipeSnapping::SearchRadius );
	// Keeps the far end off the connection that the start already uses. While the start itself is
	// aimed, TrySnapToActor has emptied that slot beforehand, so the same connection can be found
	// again on the next hit.
	if( !Connection || Connection->IsSnappingDisallowed() || Connection == mSnappedConnectionComponents[ StartEnd ] )
	{
		return false;
	}
	mSnappedConnectionComponents[ end ] = Connection;
	return true;
}

void AKRPipelineHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	const int32 End = GetActiveEnd();
	if( !IsAdjustingPole() )
	{
		// The end now rests on its support, so its former snap no longer holds. While only the
		// pole is adjusted, the snap is kept.
		ClearSnappedEnd( End );
	}

	AKRPipelineSupportHologram* const Support = mChildPoleHologram[ End ];
	UseOnlyPole( End, Support );
	if( !IsValid( Support ) )
	{
		return;
	}
	// A tilt left from an earlier aim is taken off before the support is placed again, unless the
	// surface now aimed at lets it keep the tilt.
	if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && !KeepsSupportTilt( hitResult ) )
	{
		Support->ResetVerticalRotation();
		Support->UpdateSupportLengthRelativeLoc();
	}
	PassSnappingOptionsTo( *Support );
	Support->SetHologramLocationAndRotation( hitResult );
}

bool AKRPipelineHologram::KeepsSupportTilt( const FHitResult& hitResult ) const
{
	// A hit without an actor also counts as off a foundation.
	return mKeepSupportTiltOffFoundations && !Cast<AKRBuildableFoundation>( hitResult.GetActor() );
}

// --- Choosing the ends ---

/** Chooses the ends of a pipe for the player's aim, and routes the pipe between them. */
class FPipelineRouting
{
public:
	FPipelineRouting( AKRPipelineHologram& pipe, const FHitResult& hitResult )
		: Pipe( pipe )
		, HitResult( hitResult )
	{}

	/** Routes a short stub that shows where the pipe leaves the start. */
	void RouteStub();
	/** Routes the pipe from the start to the far end, and turns that end's pole with the pipe. */
	void RouteToFarEnd();

private:
	static constexpr int32 StartEnd = AKRPipelineHologram::StartEnd;
	static constexpr int32 FarEnd = AKRPipelineHologram::FarEnd;

	/** One end of a route, in world space. Its direction points into the pipe, and is zero for an end that may arrive in any direction. */
	struct FRouteEnd
	{
		FVector Location;
		FVector Direction;
	};

	FRouteEnd ChooseStart() const;
	/** Returns false if the end has neither a pole nor anything that it is snapped to. */
	bool ChooseEnd( const FRouteEnd& start, FRouteEnd& out_end );
	FRouteEnd ChooseEndOnSupport( const AKRPipelineSupportHologram& support, const FRouteEnd& start ) const;
	FRouteEnd ChooseEndOnWallPole( const FRouteEnd& start ) const;
	FRouteEnd ChooseEndInPassthrough( const AKRBuildablePassthrough& passthrough ) const;
	/** Gives the direction against the axis of the start connection along which the aim lies. Leaves it as it is for an aim close to the first bend. */
	void SnapEndDirectionToAxis( const FVector& start, FVector& direction ) const;
	/** Returns the way from the end to the point two bend radii ahead of the start, at which a free end aims. */
	FVector GetWayToGuidePoint( const FRouteEnd& start, const FVector& end ) const
	{
		// With the start at the origin, its direction along X and a bend radius of 200, the guide
		// point is (400, 0, 0). From an end at (1000, 300, 0) the way is (-600, -300, 0).
		return start.Location + start.Direction * ( 2.0 * Pipe.mBendRadius ) - end;
	}
	/** Returns whether the far end's pole keeps its own direction, instead of turning with the pipe. */
	bool KeepsPoleOrientation() const { return Pipe.mEndSupportScrolled || Pipe.IsHologramLocked(); }
	/** Returns whether the build gun is in another mode than at the last call. */
	bool ConsumeBuildModeChange();

	// Both members are references, so an instance must not outlive the placement call that made
	// it.
	AKRPipelineHologram& Pipe;
	const FHitResult& HitResult;
};

void AKRPipelineHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );
	if( GetActiveEnd() == FarEnd )
	{
		FPipelineRouting( *this, hitResult ).RouteToFarEnd();
	}
	else if( !mUpgradedPipeline )
	{
		// A stub would overwrite the route that BeginUpgrade copied, so none is made during an
		// upgrade.
		FPipelineRouting( *this, hitResult ).RouteStub();
	}
}

void FPipelineRouting::RouteStub()
{
	constexpr double StubLength = 200.0;

	// The hole comes before the connection because a pipe on its other side fills the connection
	// slot too, and the stub has to start at the hole.
	if( const AKRBuildablePassthrough* const Hole = Pipe.GetSnappedPassthrough( StartEnd ) )
	{
		const FVector Direction = Pipe.mPassthroughSnapDirection.IsNearlyZero() ? PipeHole::GetAimedSide( *Hole, HitResult.Location )
																				: Pipe.mPassthroughSnapDirection;
		const FVector Start = PipeHole::GetPipeEnd( *Hole, Direction );
		// Kept for ChooseStart, which reads it when the far end is aimed.
		Pipe.mPassthroughOverrideStartLocation = Start;
		// BeginRoute converts world positions with the actor's transform, so the actor has to be
		// moved before the route is made.
		Pipe.SetActorLocationAndRotation( Hole->GetActorLocation(), FRotator::ZeroRotator );
		// The start connection faces out of the pipe, against the direction in which the pipe
		// leaves.
		Pipe.mConnectionComponents[ StartEnd ]->SetWorldLocationAndRotation( Start, ( -Direction ).Rotation() );
		Pipe.RouteSelectedSplineMode( Start, Direction, Start + Direction * StubLength, -Direction );
	}
	else if( const UKRPipeConnectionComponentBase* const Snapped = Pipe.mSnappedConnectionComponents[ StartEnd ] )
	{
		const FVector Start = Snapped->GetConnectorLocation();
		// Kept so that RouteToFarEnd can return to this direction after a change of build mode.
		Pipe.mStartDirection = KRPipeSnapping::GetLeaveDirection( *Snapped, HitResult.Location );
		Pipe.SetActorLocationAndRotation( Start, FRotator::ZeroRotator );
		Pipe.RouteSelectedSplineMode( Start, Pipe.mStartDirection, Start + Pipe.mStartDirection * StubLength, -Pipe.mStartDirection );
	}
	else if( const UKRPipeConnectionComponentBase* const OnSupport = Pipe.FindPoleSnapConnection( StartEnd ) )
	{
		const FVector Start = OnSupport->GetConnectorLocation();
		const FVector Direction = -OnSupport->GetForwardVector();
		Pipe.SetActorLocationAndRotation( Start, FRotator::ZeroRotator );
		// A stub on a pole uses the default route, whichever mode is selected.
		Pipe.AutoRouteSpline( Start, Direction, Start + Direction * StubLength, -Direction );
	}
	else
	{
		return;
	}
	Pipe.UpdateSplineComponent();
}

void FPipelineRouting::RouteToFarEnd()
{
	FRouteEnd Start = ChooseStart();
	FRouteEnd End;
	if( !ChooseEnd( Start, End ) )
	{
		UE_LOG( LogHologram, Warning, TEXT( "AKRPipelineHologram::PostHologramPlacement - Endpoint not set." ) );
		return;
	}

	// The start direction is read back from the last route, so a mode that has bent it would leave it bent.
	if( !Pipe.mStartDirection.IsNearlyZero() && ConsumeBuildModeChange() )
	{
		Start.Direction = Pipe.mStartDirection;
	}
	Pipe.RouteSelectedSplineMode( Start.Location, Start.Direction, End.Location, End.Direction );
	Pipe.UpdateSplineComponent();

	// Poles turn with the pipe only while the far end is being placed, and only if the player has
	// neither scrolled the support nor locked the hologram.
	if( Pipe.mBuildStep != ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding || KeepsPoleOrientation() )
	{
		return;
	}
	if( AKRPipelineSupportHologram* const Support = Pipe.GetUsableSupport( FarEnd ) )
	{
		Support->SnapToConnection( Pipe.mConnectionComponents[ FarEnd ], &Pipe );
	}
	// A zero direction can't serve as an axis, so the pole then keeps its rotation.
	if( AKRWallAttachmentHologram* const WallPole = Pipe.GetUsableWallPole( FarEnd ); WallPole && !End.Direction.IsZero() )
	{
		// The X axis stays exactly on the forward vector, so the pole doesn't leave its wall; it
		// only rolls until its Z axis lies as near as possible to the arriving pipe.
		WallPole->SetActorRotation( FRotationMatrix::MakeFromXZ( WallPole->GetActorForwardVector(), -End.Direction ).ToQuat() );
	}
}

bool FPipelineRouting::ConsumeBuildModeChange()
{
	const AKRBuildGun* const BuildGun = Pipe.GetOwningBuildGun();
	if( !BuildGun || BuildGun->GetCurrentBuildGunMode() == Pipe.mLastBuildGunMode )
	{
		return false;
	}
	// Storing the mode makes one change count only once.
	Pipe.mLastBuildGunMode = BuildGun->GetCurrentBuildGunMode();
	return true;
}

FPipelineRouting::FRouteEnd FPipelineRouting::ChooseStart() const
{
	if( Pipe.GetSnappedPassthrough( StartEnd ) )
	{
		// The stored point is used because the actor stands at the middle of the hole, while the
		// pipe begins near a face.
		return { Pipe.mPassthroughOverrideStartLocation, Pipe.mPassthroughSnapDirection };
	}

	// This direction is the one left by the last route. A pole or a connection at the start
	// replaces it below.
	FRouteEnd Start{ Pipe.mConnectionComponents[ StartEnd ]->GetConnectorLocation(), -Pipe.mConnectionComponents[ StartEnd ]->GetForwardVector() };
	if( const UKRPipeConnectionComponentBase* const OnSupport = Pipe.FindPoleSnapConnection( StartEnd ) )
	{
		Start.Direction = -OnSupport->GetForwardVector();
	}
	else if( Pipe.mSnappedConnectionComponents[ StartEnd ] )
	{
		Start.Direction = KRPipeSnapping::GetLeaveDirection( *Pipe.mSnappedConnectionComponents[ StartEnd ], HitResult.Location );
	}
	return Start;
}

bool FPipelineRouting::ChooseEnd( const FRouteEnd& start, FRouteEnd& out_end )
{
	// The first match wins: support, wall pole, hole, connection. Without any of them out_end
	// stays as it was, and the caller must not use it.
	if( const AKRPipelineSupportHologram* const Support = Pipe.GetUsableSupport( FarEnd ) )
	{
		out_end = ChooseEndOnSupport( *Support, start );
	}
	else if( Pipe.GetUsableWallPole( FarEnd ) )
	{
		out_end = ChooseEndOnWallPole( start );
	}
	else if( const AKRBuildablePassthrough* const Hole = Pipe.GetSnappedPassthrough( FarEnd ) )
	{
		out_end = ChooseEndInPassthrough( *Hole );
		Pipe.mConnectionComponents[ FarEnd ]->SetWorldLocationAndRotation( out_end.Location, out_end.Direction.Rotation() );
	}
	else if( const UKRPipeConnectionComponentBase* const Snapped = Pipe.mSnappedConnectionComponents[ FarEnd ] )
	{
		out_end = { Snapped->GetConnectorLocation(), KRPipeSnapping::GetLeaveDirection( *Snapped, HitResult.Location ) };
	}
	else
	{
		return false;
	}
	return true;
}

FPipelineRouting::FRouteEnd FPipelineRouting::ChooseEndOnSupport( const AKRPipelineSupportHologram& support, const FRouteEnd& start ) const
{
	constexpr float MinTilt = 0.1f;

	const UKRPipeConnectionComponentBase& SnapPoint = *support.GetSnapConnection();
	const bool IsTilted = FMath::Abs( support.GetVerticalAngle() ) > MinTilt;
	// A level support that may turn freely gives a zero direction, which lets the pipe arrive from
	// anywhere.
	FRouteEnd End{ SnapPoint.GetConnectorLocation(), IsTilted || KeepsPoleOrientation() ? -SnapPoint.GetForwardVector() : FVector::ZeroVector };

	if( Pipe.mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && !KeepsPoleOrientation()
		&& Pipe.IsCurrentBuildMode( Pipe.mBuildModeHorzToVert ) )
	{
		// This direction is used only if the next test returns at once; on a level support it is
		// chosen anew further down.
		SnapEndDirectionToAxis( start.Location, End.Direction );
	}
	if( IsTilted || Pipe.KeepsSupportTilt( HitResult ) )
	{
		return End;
	}

	// On a level support the pipe arrives horizontally.
	if( KeepsPoleOrientation() )
	{
		// A direction that points straight up or down flattens to zero and so becomes a free end.
		End.Direction = End.Direction.GetSafeNormal2D();
		return End;
	}
	const FVector Way = GetWayToGuidePoint( start, End.Location );
	const bool IsVertical = FMath::IsNearlyEqual( FMath::Abs( Way.GetSafeNormal().Z ), 1.0, UE_DOUBLE_SMALL_NUMBER );
	// A vertical way has no horizontal part to use, so the pipe arrives the way it left: a start
	// direction of (1, 0, 0) gives (-1, 0, 0). A way of (-600, -300, 0) gives about (-0.894,
	// -0.447, 0).
	End.Direction = IsVertical ? -start.Direction : Way.GetSafeNormal2D();
	return End;
}

void FPipelineRouting::SnapEndDirectionToAxis( const FVector& start, FVector& direction ) const
{
	constexpr double MinDistance = 50.0;
	constexpr double MinShareOfZ = 0.9;
	constexpr double MinShareOfY = 0.7072;

	const FQuat Frame = Pipe.mConnectionComponents[ StartEnd ]->GetComponentQuat();
	const FVector Way = HitResult.Location - ( start + Frame.GetForwardVector() * Pipe.mBendRadius );
	if( Way.Size() <= MinDistance )
	{
		return;
	}

	// The aim is judged in the frame of the start connection. Z needs an aim within about 26
	// degrees of it, Y one within about 45, and X takes the rest. For Local (0.3, -0.8, 0.52) Z is
	// too small and Y is chosen, so Heading is (0, -1, 0).
	const FVector Local = Frame.UnrotateVector( Way.GetSafeNormal() );
	int32 Axis = 0;
	if( FMath::Abs( Local.Z ) >= MinShareOfZ )
	{
		Axis = 2;
	}
	else if( FMath::Abs( Local.Y ) >= MinShareOfY )
	{
		Axis = 1;
	}
	FVector Heading = FVector::ZeroVector;
	Heading[ Axis ] = Local[ Axis ] > 0.0 ? 1.0 : -1.0;
	// Reversed because the direction of an end points into the pipe, against the heading of the
	// aim.
	direction = -Frame.RotateVector( Heading );
}

FPipelineRouting::FRouteEnd FPipelineRouting::ChooseEndOnWallPole( const FRouteEnd& start ) const
{
	const UKRPipeConnectionComponentBase& SnapPoint = *Pipe.mChildWallPoleConnection[ FarEnd ];
	const FVector Location = SnapPoint.GetConnectorLocation();
	if( KeepsPoleOrientation() )
	{
		return { Location, -SnapPoint.GetForwardVector() };
	}
	const FVector WallNormal = Pipe.mChildWallPoleHologram[ FarEnd ]->GetActorForwardVector();
	// The projection makes the pipe arrive along the wall. With the normal along X, a way of
	// (-600, -300, 0) becomes (0, -1, 0). A way straight along the normal becomes zero, and
	// RouteToFarEnd then leaves the pole unturned.
	return { Location, FVector::VectorPlaneProject( GetWayToGuidePoint( start, Location ), WallNormal ).GetSafeNormal() };
}

FPipelineRouting::FRouteEnd FPipelineRouting::ChooseEndInPassthrough( const AKRBuildablePassthrough& passthrough ) const
{
	FVector Side = PipeHole::GetAimedSide( passthrough, HitResult.Location );
	// A pipe already in the hole overrides the aim, since only the side opposite to it is left.
	if( const UKRConnectionComponent* const OtherSide = Pipe.mSnappedConnectionComponents[ FarEnd ] )
	{
		Side = OtherSide == passthrough.GetBottomSnappedConnection() ? FVector::UpVector : FVector::DownVector;
	}
	return { PipeHole::GetPipeEnd( passthrough, Side ), Side };
}
