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
		return aim.Z < hole.GetActorLocation().Z ? FVector::DownVector : FVector::UpVector;
	}

	/** Returns where a pipe begins that leaves the hole in a direction: a little inside the floor. */
	static FVector GetPipeEnd( const AKRBuildablePassthrough& hole, const FVector& direction )
	{
		constexpr double Inset = 25.0;
		return hole.GetActorLocation() + direction * ( 0.5 * hole.GetSnappedBuildingThickness() - Inset );
	}
}

// --- Aiming ---

bool AKRPipelineHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	bool IsValidHit = Super::IsValidHitResult( hitResult );
	ForEachSupport( GetCurrentEnd(), [ & ]( const AKRHologram& support ) { IsValidHit = IsValidHit || support.IsValidHitResult( hitResult ); } );
	return IsValidHit;
}

void AKRPipelineHologram::OnInvalidHitResult()
{
	EndUpgrade();
	if( IsAdjustingSupport() || !mSnappedConnectionComponents[ GetCurrentEnd() ] )
	{
		ForEachSupportBeingPlaced( []( AKRHologram& support ) { support.OnInvalidHitResult(); } );
	}
}

void AKRPipelineHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );
	mIsPlacedByMessage = false;
}

void AKRPipelineHologram::AdjustForGround( FVector& out_location, FRotator& out_rotation )
{
	if( AKRPipelineSupportHologram* const Support = mChildPoleHologram[ GetCurrentEnd() ]; IsAdjustingSupport() && IsValid( Support ) )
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
	return mSnappedPassthroughs.IsValidIndex( end ) && IsValid( mSnappedPassthroughs[ end ] ) ? mSnappedPassthroughs[ end ].Get() : nullptr;
}

void AKRPipelineHologram::ClearSnappedEnd( int32 end )
{
	mSnappedConnectionComponents[ end ] = nullptr;
	mSnappedPassthroughs[ end ] = nullptr;
	if( end == 0 )
	{
		mSnappedBuilding = nullptr;
		mPassthroughSnapDirection = FVector::ZeroVector;
		mStartDirection = FVector::ZeroVector;
	}
}

bool AKRPipelineHologram::TrySnapToActor( const FHitResult& hitResult )
{
	const int32 End = GetCurrentEnd();
	if( !IsAdjustingSupport() )
	{
		const auto GetTarget = [ this, End ]() -> const UObject*
		{
			const UObject* const Passthrough = GetSnappedPassthrough( End );
			return Passthrough ? Passthrough : mSnappedConnectionComponents[ End ].Get();
		};
		const UObject* const PreviousTarget = GetTarget();
		ClearSnappedEnd( End );

		if( TrySnapToPassthrough( End, hitResult ) || TrySnapToConnection( End, hitResult ) )
		{
			UseOnlySupport( End, nullptr );
			if( GetTarget() != PreviousTarget )
			{
				OnSnap();
			}
			return true;
		}
		if( mChildWallPoleConnection[ End ] && TrySnapSupport( End, mChildWallPoleHologram[ End ], hitResult ) )
		{
			return true;
		}
	}

	if( TrySnapSupport( End, mChildPoleHologram[ End ], hitResult ) )
	{
		return true;
	}
	const bool HasSupportAnswered = mBuildStep == ESplineHologramBuildStep::SHBS_AdjustPole && IsValid( mChildPoleHologram[ End ] );
	const bool IsSnapped = !HasSupportAnswered && Super::TrySnapToActor( hitResult );
	if( IsSnapped && !IsAdjustingSupport() )
	{
		UseOnlySupport( End, nullptr );
	}
	return IsSnapped;
}

bool AKRPipelineHologram::TrySnapToPassthrough( int32 end, const FHitResult& hitResult )
{
	AKRBuildablePassthrough* const Hole = Cast<AKRBuildablePassthrough>( hitResult.GetActor() );
	FVector FreeSide;
	if( !Hole || Hole->GetConnectionComponentClass() != mConnectionComponents[ 0 ]->GetClass() || !Hole->GetValidAttachDirection( FreeSide ) )
	{
		return false;
	}

	if( end == 0 )
	{
		mPassthroughSnapDirection = FreeSide.IsZero() ? PipeHole::GetAimedSide( *Hole, hitResult.Location ) : FreeSide;
		mSnappedBuilding = Hole;
	}
	else
	{
		const bool ComesFromTakenSide = ( GetActorLocation().Z - Hole->GetActorLocation().Z ) * FreeSide.Z < 0.0;
		if( Hole == GetSnappedPassthrough( 0 ) || ComesFromTakenSide )
		{
			return false;
		}
	}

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
	if( !Connection || Connection->IsSnappingDisallowed() || Connection == mSnappedConnectionComponents[ 0 ] )
	{
		return false;
	}
	mSnappedConnectionComponents[ end ] = Connection;
	return true;
}

bool AKRPipelineHologram::TrySnapSupport( int32 end, AKRHologram* support, const FHitResult& hitResult )
{
	if( !IsValid( support ) )
	{
		return false;
	}
	ShareSnapSettingsWith( *support );
	if( !support->TrySnapToActor( hitResult ) )
	{
		return false;
	}
	UseOnlySupport( end, support );
	return true;
}

void AKRPipelineHologram::ShareSnapSettingsWith( AKRHologram& support ) const
{
	support.SetSnapToGuideLines( mSnapToGuideLines );
	support.SetUseAutomaticClearanceSnapping( mUseAutomaticClearanceSnapping );
}

void AKRPipelineHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	const int32 End = GetCurrentEnd();
	if( !IsAdjustingSupport() )
	{
		ClearSnappedEnd( End );
	}

	AKRPipelineSupportHologram* const Support = mChildPoleHologram[ End ];
	UseOnlySupport( End, Support );
	if( !IsValid( Support ) )
	{
		return;
	}
	if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && !KeepsSupportTilt( hitResult ) )
	{
		Support->ResetVerticalRotation();
		Support->UpdateSupportLengthRelativeLoc();
	}
	ShareSnapSettingsWith( *Support );
	Support->SetHologramLocationAndRotation( hitResult );
}

bool AKRPipelineHologram::KeepsSupportTilt( const FHitResult& hitResult ) const
{
	return mKeepSupportTiltOffFoundations && !Cast<AKRBuildableFoundation>( hitResult.GetActor() );
}

// --- Choosing the ends ---

void AKRPipelineHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	Super::PostHologramPlacement( hitResult );
	if( GetCurrentEnd() == 1 )
	{
		RouteToEnd( hitResult );
	}
	else if( !mUpgradedPipeline )
	{
		RouteStartStub( hitResult );
	}
}

void AKRPipelineHologram::RouteStartStub( const FHitResult& hitResult )
{
	constexpr double StubLength = 200.0;

	if( const AKRBuildablePassthrough* const Hole = GetSnappedPassthrough( 0 ) )
	{
		const FVector Direction = mPassthroughSnapDirection.IsNearlyZero() ? PipeHole::GetAimedSide( *Hole, hitResult.Location ) : mPassthroughSnapDirection;
		const FVector Start = PipeHole::GetPipeEnd( *Hole, Direction );
		mPassthroughOverrideStartLocation = Start;
		SetActorLocationAndRotation( Hole->GetActorLocation(), FRotator::ZeroRotator );
		mConnectionComponents[ 0 ]->SetWorldLocationAndRotation( Start, ( -Direction ).Rotation() );
		RouteSelectedSplineMode( Start, Direction, Start + Direction * StubLength, -Direction );
	}
	else if( const UKRPipeConnectionComponentBase* const Snapped = mSnappedConnectionComponents[ 0 ] )
	{
		const FVector Start = Snapped->GetConnectorLocation();
		mStartDirection = KRPipeSnapping::GetDirectionTowardsAim( *Snapped, Snapped->GetForwardVector(), hitResult.Location );
		SetActorLocationAndRotation( Start, FRotator::ZeroRotator );
		RouteSelectedSplineMode( Start, mStartDirection, Start + mStartDirection * StubLength, -mStartDirection );
	}
	else if( const UKRPipeConnectionComponentBase* const OnSupport = GetSupportConnection( 0 ) )
	{
		const FVector Start = OnSupport->GetConnectorLocation();
		const FVector Direction = -OnSupport->GetForwardVector();
		SetActorLocationAndRotation( Start, FRotator::ZeroRotator );
		AutoRouteSpline( Start, Direction, Start + Direction * StubLength, -Direction );
	}
	else
	{
		return;
	}
	UpdateSplineComponent();
}

void AKRPipelineHologram::RouteToEnd( const FHitResult& hitResult )
{
	FRouteEnd Start = ChooseStart( hitResult );
	FRouteEnd End;
	if( !ChooseEnd( Start, hitResult, End ) )
	{
		UE_LOG( LogHologram, Warning, TEXT( "AKRPipelineHologram::PostHologramPlacement - Endpoint not set." ) );
		return;
	}

	// The start direction is read back from the last route, so a mode that has bent it would leave it bent.
	if( !mStartDirection.IsNearlyZero() && ConsumeBuildModeChange() )
	{
		Start.Direction = mStartDirection;
	}
	RouteSelectedSplineMode( Start.Location, Start.Direction, End.Location, End.Direction );
	UpdateSplineComponent();

	if( mBuildStep != ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding || IsEndSupportFixed() )
	{
		return;
	}
	if( AKRPipelineSupportHologram* const Support = GetUsableSupport( 1 ) )
	{
		Support->SnapToConnection( mConnectionComponents[ 1 ], this );
	}
	if( AKRWallAttachmentHologram* const WallSupport = GetUsableWallSupport( 1 ); WallSupport && !End.Direction.IsZero() )
	{
		WallSupport->SetActorRotation( FRotationMatrix::MakeFromXZ( WallSupport->GetActorForwardVector(), -End.Direction ).ToQuat() );
	}
}

bool AKRPipelineHologram::ConsumeBuildModeChange()
{
	const AKRBuildGun* const BuildGun = GetOwningBuildGun();
	if( !BuildGun || BuildGun->GetCurrentBuildGunMode() == mLastBuildGunMode )
	{
		return false;
	}
	mLastBuildGunMode = BuildGun->GetCurrentBuildGunMode();
	return true;
}

AKRPipelineHologram::FRouteEnd AKRPipelineHologram::ChooseStart( const FHitResult& hitResult ) const
{
	if( GetSnappedPassthrough( 0 ) )
	{
		return { mPassthroughOverrideStartLocation, mPassthroughSnapDirection };
	}

	FRouteEnd Start{ mConnectionComponents[ 0 ]->GetConnectorLocation(), -mConnectionComponents[ 0 ]->GetForwardVector() };
	if( const UKRPipeConnectionComponentBase* const OnSupport = GetSupportConnection( 0 ) )
	{
		Start.Direction = -OnSupport->GetForwardVector();
	}
	else if( mSnappedConnectionComponents[ 0 ] )
	{
		Start.Direction = KRPipeSnapping::GetDirectionTowardsAim( *mSnappedConnectionComponents[ 0 ], Start.Direction, hitResult.Location );
	}
	return Start;
}

bool AKRPipelineHologram::ChooseEnd( const FRouteEnd& start, const FHitResult& hitResult, FRouteEnd& out_end )
{
	if( const AKRPipelineSupportHologram* const Support = GetUsableSupport( 1 ) )
	{
		out_end = ChooseEndOnSupport( *Support, start, hitResult );
	}
	else if( GetUsableWallSupport( 1 ) )
	{
		out_end = ChooseEndOnWallSupport( start );
	}
	else if( const AKRBuildablePassthrough* const Hole = GetSnappedPassthrough( 1 ) )
	{
		out_end = ChooseEndInPassthrough( *Hole, hitResult );
		mConnectionComponents[ 1 ]->SetWorldLocationAndRotation( out_end.Location, out_end.Direction.Rotation() );
	}
	else if( const UKRPipeConnectionComponentBase* const Snapped = mSnappedConnectionComponents[ 1 ] )
	{
		out_end = { Snapped->GetConnectorLocation(), KRPipeSnapping::GetDirectionTowardsAim( *Snapped, Snapped->GetForwardVector(), hitResult.Location ) };
	}
	else
	{
		return false;
	}
	return true;
}

AKRPipelineHologram::FRouteEnd AKRPipelineHologram::ChooseEndOnSupport(
	const AKRPipelineSupportHologram& support, const FRouteEnd& start, const FHitResult& hitResult ) const
{
	constexpr float MinTilt = 0.1f;

	const UKRPipeConnectionComponentBase& SnapPoint = *support.GetSnapConnection();
	const bool IsTilted = FMath::Abs( support.GetVerticalAngle() ) > MinTilt;
	FRouteEnd End{ SnapPoint.GetConnectorLocation(), IsTilted || IsEndSupportFixed() ? -SnapPoint.GetForwardVector() : FVector::ZeroVector };

	if( mBuildStep == ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding && !IsEndSupportFixed() && IsCurrentBuildMode( mBuildModeHorzToVert ) )
	{
		SnapEndDirectionToAxis( start.Location, hitResult.Location, End.Direction );
	}
	if( IsTilted || KeepsSupportTilt( hitResult ) )
	{
		return End;
	}

	// On a level support the pipe arrives horizontally.
	if( IsEndSupportFixed() )
	{
		End.Direction = End.Direction.GetSafeNormal2D();
		return End;
	}
	const FVector Way = GetWayToGuidePoint( start, End.Location );
	const bool IsVertical = FMath::IsNearlyEqual( FMath::Abs( Way.GetSafeNormal().Z ), 1.0, UE_DOUBLE_SMALL_NUMBER );
	End.Direction = IsVertical ? -start.Direction : Way.GetSafeNormal2D();
	return End;
}

void AKRPipelineHologram::SnapEndDirectionToAxis( const FVector& start, const FVector& aim, FVector& direction ) const
{
	constexpr double MinDistance = 50.0;
	constexpr double MinShareOfZ = 0.9;
	constexpr double MinShareOfY = 0.7072;

	const FQuat Frame = mConnectionComponents[ 0 ]->GetComponentQuat();
	const FVector Way = aim - ( start + Frame.GetForwardVector() * mBendRadius );
	if( Way.Size() <= MinDistance )
	{
		return;
	}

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
	direction = -Frame.RotateVector( Heading );
}

AKRPipelineHologram::FRouteEnd AKRPipelineHologram::ChooseEndOnWallSupport( const FRouteEnd& start ) const
{
	const UKRPipeConnectionComponentBase& SnapPoint = *mChildWallPoleConnection[ 1 ];
	const FVector Location = SnapPoint.GetConnectorLocation();
	if( IsEndSupportFixed() )
	{
		return { Location, -SnapPoint.GetForwardVector() };
	}
	const FVector WallNormal = mChildWallPoleHologram[ 1 ]->GetActorForwardVector();
	return { Location, FVector::VectorPlaneProject( GetWayToGuidePoint( start, Location ), WallNormal ).GetSafeNormal() };
}

AKRPipelineHologram::FRouteEnd AKRPipelineHologram::ChooseEndInPassthrough( const AKRBuildablePassthrough& passthrough, const FHitResult& hitResult ) const
{
	FVector Side = PipeHole::GetAimedSide( passthrough, hitResult.Location );
	if( const UKRConnectionComponent* const OtherSide = mSnappedConnectionComponents[ 1 ] )
	{
		Side = OtherSide == passthrough.GetBottomSnappedConnection() ? FVector::UpVector : FVector::DownVector;
	}
	return { PipeHole::GetPipeEnd( passthrough, Side ), Side };
}
