/*
 * Keeps the physical state of one railroad vehicle: where its wheelsets and couplers sit, which
 * forces act on it, and how it lies on the track. Creating the physics state reads the offsets
 * from the skeleton, and the later steps build on them. The forces use the wheelset directions
 * that MoveVehicle stored, so they see the curve of the latest placement. TickSlaveInput has to
 * run before TickTractionAndFriction, or the previous brake input is used again.
 */
#include "Railroad/KRRailroadVehicleMovementComponent.h"

#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadVehicleMovementComponent )

AKRRailroadVehicle* UKRRailroadVehicleMovementComponent::GetOwningRailroadVehicle() const { return Cast<AKRRailroadVehicle>( GetOwner() ); }

USkinnedMeshComponent* UKRRailroadVehicleMovementComponent::GetMesh() const { return Cast<USkinnedMeshComponent>( UpdatedComponent ); }

// ---------------------------------------------------------------------------------------------------------------------
// The setup

bool UKRRailroadVehicleMovementComponent::ShouldCreatePhysicsState() const
{
	const UWorld* const World = GetWorld();
	// The engine calls OnCreatePhysicsState only when this is true, so editor worlds leave the
	// mesh and the offsets alone.
	return IsRegistered() && World && World->IsGameWorld();
}

void UKRRailroadVehicleMovementComponent::OnCreatePhysicsState()
{
	Super::OnCreatePhysicsState();
	FixupSkeletalMesh();
	ComputeConstants();
}

void UKRRailroadVehicleMovementComponent::ComputeConstants()
{
	const USkinnedMeshComponent* const Mesh = GetMesh();
	if( !Mesh || !Mesh->GetSkinnedAsset() )
	{
		return;
	}
	const FReferenceSkeleton& Skeleton = Mesh->GetSkinnedAsset()->GetRefSkeleton();
	// A setup without a bone name, or with a name the skeleton lacks, keeps the offset it already
	// had.
	const auto ReadOffset = [ Mesh, &Skeleton ]( FName boneName, float& out_offset )
	{
		const int32 Bone = boneName.IsNone() ? INDEX_NONE : Skeleton.FindBoneIndex( boneName );
		if( Bone != INDEX_NONE )
		{
			out_offset = float( Skeleton.GetRefBonePoseInMesh()[ Bone ].GetLocation().X * Mesh->GetRelativeScale3D().X );
		}
	};
	for( FWheelsetSetup& Wheelset : mWheelsetSetups )
	{
		ReadOffset( Wheelset.BoneName, Wheelset.Offset );
	}
	for( FCouplerSetup& Coupler : mCouplerSetups )
	{
		ReadOffset( Coupler.BoneName, Coupler.Offset );
	}

	// Wheelset 0 has to be the front one, because MoveVehicle clamps index 0 to the front and
	// index 1 to the back. Offsets of -400 and 400 become 400 and -400, and a second run over the
	// corrected values changes nothing.
	if( HasTwoWheelsets() && mWheelsetSetups[ 0 ].Offset < UE_KINDA_SMALL_NUMBER && mWheelsetSetups[ 1 ].Offset > UE_KINDA_SMALL_NUMBER )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "Boogies on '%s' is setup backwards." ), *GetOwner()->GetClass()->GetName() );
		mWheelsetSetups[ 0 ].Offset *= -1.f;
		mWheelsetSetups[ 1 ].Offset *= -1.f;
	}
	mWheelsetRotations.Init( FVector::ForwardVector, mWheelsetSetups.Num() );
	mCouplerRotations.Init( FVector::ZeroVector, mCouplerSetups.Num() );
	mCouplerExtensions.Init( 0.f, mCouplerSetups.Num() );
}

void UKRRailroadVehicleMovementComponent::FixupSkeletalMesh()
{
	USkeletalMeshComponent* const Mesh = Cast<USkeletalMeshComponent>( UpdatedComponent );
	const UPhysicsAsset* const Asset = Mesh && Mesh->GetSkeletalMeshAsset() ? Mesh->GetSkeletalMeshAsset()->GetPhysicsAsset() : nullptr;
	for( const FWheelsetSetup& Wheelset : mWheelsetSetups )
	{
		const int32 Index = Asset && !Wheelset.BoneName.IsNone() ? Asset->FindBodyIndex( Wheelset.BoneName ) : INDEX_NONE;
		FBodyInstance* const Body = Index != INDEX_NONE ? Mesh->GetBodyInstance( Wheelset.BoneName ) : nullptr;
		if( !Body )
		{
			continue;
		}
		Body->SetResponseToAllChannels( ECR_Ignore );
		// Bodies set explicitly to kinematic or simulated keep that setting. Only the default type
		// is switched off, together with the bodies further down the bone chain.
		if( Asset->SkeletalBodySetups[ Index ]->PhysicsType == PhysType_Default )
		{
			Mesh->SetAllBodiesBelowSimulatePhysics( Wheelset.BoneName, false );
		}
	}
}

void UKRRailroadVehicleMovementComponent::UpdateOrientation()
{
	const AKRRailroadVehicle* const Vehicle = GetOwningRailroadVehicle();
	// The gradient force uses this sign, so it has to be refreshed when the vehicle's orientation
	// changes.
	mOrientation = Vehicle && Vehicle->IsOrientationReversed() ? -1.f : 1.f;
}

float UKRRailroadVehicleMovementComponent::GetWheelsetOffset( int32 index ) const
{
	// Zero stands for a missing wheelset: MoveVehicle then falls back on its minimum spacing, and
	// the track curvature stays zero.
	return HasTwoWheelsets() && mWheelsetSetups.IsValidIndex( index ) ? mWheelsetSetups[ index ].Offset : 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Couplers

UKRRailroadVehicleMovementComponent* UKRRailroadVehicleMovementComponent::GetCoupledMovementAt( ERailroadVehicleCoupler coupler ) const
{
	const AKRRailroadVehicle* const Vehicle = GetOwningRailroadVehicle();
	const AKRRailroadVehicle* const Partner = Vehicle ? Vehicle->GetCoupledVehicleAt( coupler ) : nullptr;
	return IsValid( Partner ) ? Partner->GetRailroadVehicleMovementComponent() : nullptr;
}

// Gives the way from the own coupler to the partner's, in the axes of the own mesh but in world
// length. It is zero when nothing is coupled or either side lacks usable couplers.
FVector UKRRailroadVehicleMovementComponent::CalcCouplerDistance( ERailroadVehicleCoupler coupler ) const
{
	const int32 Index = coupler == ERailroadVehicleCoupler::RVC_FRONT ? 0 : 1;
	const UKRRailroadVehicleMovementComponent* const Partner = GetCoupledMovementAt( coupler );
	if( !Partner || Partner->mCouplerSetups.Num() != 2 || !mCouplerSetups.IsValidIndex( Index ) || !UpdatedComponent || !Partner->UpdatedComponent )
	{
		return FVector::ZeroVector;
	}
	// Two vehicles may be coupled front to front, so the partner's end does not follow from the
	// own one. The partner is asked which vehicle it has at its front.
	const bool IsFrontOfPartner = Partner->GetOwningRailroadVehicle()->GetCoupledVehicleAt( ERailroadVehicleCoupler::RVC_FRONT ) == GetOwner();
	const FTransform& Mesh = UpdatedComponent->GetComponentTransform();
	const FVector Own = Mesh.TransformPosition( FVector( mCouplerSetups[ Index ].Offset, 0.0, 0.0 ) );
	const FVector Other = Partner->UpdatedComponent->GetComponentTransform().TransformPosition(
		FVector( Partner->mCouplerSetups[ IsFrontOfPartner ? 0 : 1 ].Offset, 0.0, 0.0 ) );
	return Mesh.InverseTransformVectorNoScale( Other - Own );
}

void UKRRailroadVehicleMovementComponent::UpdateCouplerRotationAndLength()
{
	if( mCouplerSetups.Num() != 2 || mCouplerRotations.Num() != 2 || mCouplerExtensions.Num() != 2 )
	{
		return;
	}
	for( const ERailroadVehicleCoupler Coupler : { ERailroadVehicleCoupler::RVC_FRONT, ERailroadVehicleCoupler::RVC_BACK } )
	{
		const int32 Index = Coupler == ERailroadVehicleCoupler::RVC_FRONT ? 0 : 1;
		// The coupler of each vehicle spans half the gap. With 120 between the two pivots and a
		// Length of 50, the half is 60 and the extension 10.
		const FVector HalfWay = CalcCouplerDistance( Coupler ) * 0.5;
		mCouplerRotations[ Index ] = HalfWay.GetSafeNormal();
		mCouplerExtensions[ Index ] = static_cast<float>( HalfWay.Size() ) - mCouplerSetups[ Index ].Length;
	}
}

FVector UKRRailroadVehicleMovementComponent::GetCouplerRotationAndExtention( int32 index, float& out_extention ) const
{
	const bool IsKnown = mCouplerRotations.Num() == 2 && mCouplerRotations.IsValidIndex( index );
	out_extention = IsKnown ? mCouplerExtensions[ index ] : 0.f;
	return IsKnown ? mCouplerRotations[ index ] : FVector::ForwardVector;
}

// ---------------------------------------------------------------------------------------------------------------------
// Wheelsets

FVector UKRRailroadVehicleMovementComponent::GetWheelsetRotation( int32 index ) const
{
	return mWheelsetRotations.Num() == 2 && mWheelsetRotations.IsValidIndex( index ) ? mWheelsetRotations[ index ] : FVector::ForwardVector;
}

float UKRRailroadVehicleMovementComponent::GetWheelsetAngle() const
{
	// This equals minus the arc sine of Y: a Y of 0 gives 0, and 0.5 gives 1.047 - 1.571 = -0.524
	// radians.
	return static_cast<float>( FMath::Acos( FMath::Clamp( GetWheelsetRotation( 0 ).Y, -1.0, 1.0 ) ) - UE_HALF_PI );
}

// ---------------------------------------------------------------------------------------------------------------------
// Forces

void UKRRailroadVehicleMovementComponent::TickSlaveInput( float deltaTime, const UKRLocomotiveMovementComponent* master )
{
	// No master means full air brakes, so a vehicle without a locomotive in charge does not roll
	// freely.
	mMasterAirBrakeInput = master ? master->GetAirBrake() : 1.f;
}

void UKRRailroadVehicleMovementComponent::TickTractionAndFriction( float deltaTime )
{
	constexpr float CurvatureScale = 3000.f;
	// Lengths are in centimetres, so half of that density is 0.625 / 1,000,000 = 6.25e-7 kg per
	// cubic centimetre.
	constexpr float HalfAirDensity = 6.25e-7f; // The air weighs 1.25 kg for each cubic metre.

	mTractiveForce = 0.f;
	mDynamicBrakingForce = 0.f;
	mAirBrakingForce = GetMaxAirBrakingEffort() * mMasterAirBrakeInput;

	mTrackGrade = UpdatedComponent ? float( FMath::Asin( FMath::Clamp( UpdatedComponent->GetForwardVector().Z, -1.0, 1.0 ) ) ) : 0.f;
	mTrackCurvature = 0.f;
	// The angle between wheelset and body is divided by the offset, so that long and short
	// vehicles compare. An angle of 0.05 radians at an offset of 500 gives 0.05 / 500 * 3000 =
	// 0.3. The check on the offset prevents a division by zero.
	if( const float Offset = FMath::Abs( GetWheelsetOffset( 0 ) ); Offset > UE_KINDA_SMALL_NUMBER && mWheelsetRotations.Num() == 2 )
	{
		mTrackCurvature = float( FMath::Acos( FMath::Clamp( mWheelsetRotations[ 0 ].X, -1.0, 1.0 ) ) ) / Offset * CurvatureScale;
	}

	const float Weight = -GetGravityZ() * GetMass();
	const float Speed = FMath::Abs( mForwardSpeed );
	mRollingResistance = mRollingResistanceCoefficient * Weight;
	mCurvatureResistance = mCurvatureResistanceCoefficient * mTrackCurvature * Weight * Speed;
	// Nose up is a positive grade and gives a force towards the back. mOrientation flips the sign
	// for a reversed vehicle, for which the same slope pulls the other way.
	mGradientForce = mOrientation * -Weight * FMath::Sin( mTrackGrade );

	// A vehicle ahead keeps the wind off the front, and one behind takes the pull off the back.
	const float Area = mChassisWidth * mChassisHeight;
	// Only the area by which the vehicle exceeds its partner stays exposed. A larger partner
	// covers it completely, hence the floor at 0.
	const auto CalcExposure = [ this, Area ]( ERailroadVehicleCoupler coupler )
	{
		const UKRRailroadVehicleMovementComponent* const Partner = GetCoupledMovementAt( coupler );
		return Partner ? FMath::Max( Area - Partner->mChassisWidth * Partner->mChassisHeight, 0.f ) : Area;
	};
	const bool IsFrontAhead = GetRelativeForwardSpeed() >= 0.f;
	const float FreeDrag = Speed * Speed * HalfAirDensity * mDragCoefficient * Area;
	const float Lead = CalcExposure( IsFrontAhead ? ERailroadVehicleCoupler::RVC_FRONT : ERailroadVehicleCoupler::RVC_BACK );
	const float Trail = CalcExposure( IsFrontAhead ? ERailroadVehicleCoupler::RVC_BACK : ERailroadVehicleCoupler::RVC_FRONT );
	// A share of 0.35 remains in any case, 0.5 belongs to the leading end and 0.15 to the trailing
	// one. A lone vehicle gets 1.0 of the free drag, one between two partners of its own size
	// 0.35, and one at the head 0.85.
	mAirResistance = Area > 0.f ? FreeDrag * ( 0.35f + ( 0.5f * Lead + 0.15f * Trail ) / Area ) : 0.f;
}

// ---------------------------------------------------------------------------------------------------------------------
// Placement

void UKRRailroadVehicleMovementComponent::MoveVehicle( float deltaTime, const FRailroadTrackPosition& trackPosition, bool moveComponent )
{
	// Offsets of 0 become 100 and -100, so even a vehicle without two wheelsets has two separate
	// points to take its direction from.
	constexpr float MinWheelsetOffset = 100.f;
	constexpr double MaxRollingDistance = 1000.0;

	check( trackPosition.IsValid() );
	if( !UpdatedComponent )
	{
		return;
	}

	FVector Locations[ 2 ], Directions[ 2 ];
	for( int32 Index = 0; Index < 2; ++Index )
	{
		const float Offset = GetWheelsetOffset( Index );
		FRailroadTrackPosition Wheelset = trackPosition;
		float Moved = 0.f;
		AKRRailroadSubsystem::MoveTrackPosition(
			Wheelset, Index == 0 ? FMath::Max( Offset, MinWheelsetOffset ) : FMath::Min( Offset, -MinWheelsetOffset ), Moved, 0.f );
		Wheelset.GetWorldLocationAndDirection( Locations[ Index ], Directions[ Index ] );
	}
	const FVector Forward = ( Locations[ 0 ] - Locations[ 1 ] ).GetSafeNormal();
	// This has to be measured before the component moves, since the distance also turns the wheels
	// further down.
	const FVector Delta = ( Locations[ 0 ] + Locations[ 1 ] ) * 0.5 - UpdatedComponent->GetComponentLocation();
	const double Distance = Delta.Size();

	if( moveComponent )
	{
		MoveUpdatedComponent( Delta, Forward.Rotation(), false );
		// The way does not tell the velocity, because it may also be that of a wreck back to its track.
		Velocity = deltaTime > 0.f ? Forward * GetRelativeForwardSpeed() : FVector::ZeroVector;
		UpdateComponentVelocity();
	}
	if( mWheelsetRotations.Num() == 2 )
	{
		for( int32 Index = 0; Index < 2; ++Index )
		{
			mWheelsetRotations[ Index ] = UpdatedComponent->GetRelativeTransform().InverseTransformVector( Directions[ Index ] );
		}
	}
	// A jump of 1000 or more counts as a relocation and does not turn the wheels.
	if( mWheelRadius > UE_KINDA_SMALL_NUMBER && Distance < MaxRollingDistance )
	{
		// The distance has no sign, so the velocity tells which way the wheels turn. Rolling 25 on
		// a radius of 50 is 0.5 radians, or about 28.6 degrees.
		const double Rolled = ( Velocity | UpdatedComponent->GetForwardVector() ) < 0.0 ? -Distance : Distance;
		mWheelRotation = float( FRotator::NormalizeAxis( mWheelRotation + FMath::RadiansToDegrees( Rolled / mWheelRadius ) ) );
	}
}
