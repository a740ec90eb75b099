/*
 * Turns the state of a railroad vehicle into rotations, brake and traction values and transition
 * flags for its animation, and drives its sparks, steam and brake glow. PreUpdate copies what is
 * needed from the vehicle, its movement component and its train on the game thread. Update then
 * computes from the proxy's own members, since it may run on a worker thread.
 * NativeUpdateAnimation hands the resulting spark rate and glow to the particles and the material.
 */
#include "Railroad/KRRailroadVehicleAnim.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Components/SkeletalMeshComponent.h"
#include "Curves/CurveFloat.h"
#include "Kismet/GameplayStatics.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Math/RotationMatrix.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadVehicleAnim )

static const FName BrakeGlowParameter( TEXT( "BrakeBoost" ) );

// --- The proxy ---

void FAnimInstanceProxyRailroadVehicle::PreUpdate( UAnimInstance* animInstance, float deltaSeconds )
{
	constexpr float LeanInCurves = -20.f;
	constexpr float FullSpeed = 3000.f;

	FAnimInstanceProxy::PreUpdate( animInstance, deltaSeconds );
	const UKRRailroadVehicleAnim* const Animation = CastChecked<UKRRailroadVehicleAnim>( animInstance );
	const AKRRailroadVehicle* const Vehicle = Animation->mVehicle;
	UKRRailroadVehicleMovementComponent* const Movement = IsValid( Vehicle ) ? Vehicle->GetRailroadVehicleMovementComponent() : nullptr;
	// Without a movement component the members keep their last values, and Update goes on with
	// those.
	if( !Movement )
	{
		return;
	}
	mFrontWheelsetDirection = Movement->GetWheelsetRotation( 0 );
	mBackWheelsetDirection = Movement->GetWheelsetRotation( 1 );
	mWheelRotation = FRotator( -Movement->GetWheelRotation(), 0.0, 0.0 );
	if( !Vehicle->IsDerailed() )
	{
		// This has to come before the couplers are read below.
		Movement->UpdateCouplerRotationAndLength();
	}
	mFrontCouplerDirection = Movement->GetCouplerRotationAndExtention( 0, mFrontCouplerExtension );
	mBackCouplerDirection = Movement->GetCouplerRotationAndExtention( 1, mBackCouplerExtension );
	mTrackCurvature = FRotator( 0.0, 0.0, LeanInCurves * Movement->GetWheelsetAngle() );

	if( const AKRTrain* const Train = Vehicle->GetTrain() )
	{
		// The smoothed values carry over from frame to frame. A vehicle without a train keeps them
		// instead of dropping to zero.
		Train->GetClientTrainData().SmoothInto( deltaSeconds, mSmoothedSpeed, mSmoothedTractionPct, mSmoothedAirBrakingPct, mSmoothedDynamicBrakePct );
		mMaxSpeed = Movement->GetMaxForwardSpeed();
		mIsMoving = mSmoothedSpeed > 1.f;
	}
	// A speed of 1500 gives 0.5. The share is not clamped, so faster trains exceed 1.
	mForwardSpeed = mSmoothedSpeed / FullSpeed;

	const AKRLocomotive* const Locomotive = Animation->mLocomotive;
	mIsLocomotive = Locomotive != nullptr;
	if( Locomotive )
	{
		const UCurveFloat* const BrakeCurve = Animation->mBrakeCurve;
		mHasPower = Locomotive->HasPower();
		// A curve value of 0.2 gives 0.6, and from a third upwards the result is 1. Without a
		// curve there is no brake force.
		mBrakeForce = BrakeCurve ? FMath::Clamp( BrakeCurve->GetFloatValue( mForwardSpeed * mSmoothedDynamicBrakePct ) * 3.f, 0.f, 1.f ) : 0.f;
	}
	mIsUsingHandBrake = Animation->mUsingHandBrake;
}

void FAnimInstanceProxyRailroadVehicle::Update( float deltaSeconds )
{
	constexpr float GlowingSpeedShare = 0.25f;

	const auto ToRotation = []( const FVector& direction ) { return FRotationMatrix::MakeFromX( direction ).Rotator(); };
	mFrontBogieRotation = ToRotation( mFrontWheelsetDirection );
	// The back direction points to the rear. Negated, (-1, 0, 0) gives no rotation instead of half
	// a turn. The back connector's translation below keeps the sign, so that it extends to the
	// rear.
	mBackBogieRotation = ToRotation( -mBackWheelsetDirection );
	mFrontConnectorRotation = ToRotation( mFrontCouplerDirection );
	mFrontConnectorTranslation = mFrontCouplerDirection * mFrontCouplerExtension;
	mBackConnectorRotation = ToRotation( -mBackCouplerDirection );
	mBackConnectorTranslation = mBackCouplerDirection * mBackCouplerExtension;

	if( mIsLocomotive )
	{
		// Full traction at half speed gives 2.86 * 0.5 = 1.43. Below a traction of about 0.52 the
		// lower limit of 1.5 applies, so a rolling locomotive keeps some force even without
		// traction.
		mTractiveForce = FMath::Clamp( mSmoothedTractionPct * 2.86f, 1.5f, 6.f ) * mForwardSpeed;
	}
	mHandBrakeForce = mSmoothedAirBrakingPct;
	// Braking at 0.8 with a speed share of 0.5 gives 0.8. At a standstill the product is zero, so
	// no sparks fly.
	mHandBrakeForceSpeed = mHandBrakeVfxSpawn = FMath::Clamp( 2.f * mSmoothedAirBrakingPct * mForwardSpeed, 0.f, 2.f );

	const bool IsGlowing = mIsUsingHandBrake && mSmoothedSpeed > GlowingSpeedShare * mMaxSpeed;
	// The steps count per update, not per second. Heating up to 0.2 takes 400 updates, cooling
	// down again 40.
	mHandBrakeGlow = FMath::Clamp( mHandBrakeGlow + ( IsGlowing ? 0.0005f : -0.005f ), 0.f, 0.2f );
	mAGBrakePlayRate = mTractiveForce * mBrakeForce * 3.f;

	const bool IsAirBrakeOff = FMath::IsNearlyZero( mSmoothedAirBrakingPct );
	const bool IsAirBrakeStrong = mSmoothedAirBrakingPct > 0.7f;
	mAGThrottleZero = FMath::IsNearlyZero( mSmoothedTractionPct );
	mAGThrottlePositive = mSmoothedTractionPct > 0.05f;
	mAGStartToRunningTransition = mIsMoving && mSmoothedTractionPct > 0.f;
	// This one needs more than a tenth of FullSpeed, while the next also takes trains that are
	// slower but still moving.
	mAGHandBrakeTransition01 = IsAirBrakeStrong && mForwardSpeed > 0.1f;
	mAGHandBrakeTransition02 = IsAirBrakeStrong && mIsMoving && mForwardSpeed > 0.f;
	mAGBrakeForcePositive = mBrakeForce > 0.1f;
	mAGBrakeToRunningTransition = mBrakeForce < 0.1f && IsAirBrakeOff;
	mAGHandBrakeReset01 = mIsMoving && mSmoothedAirBrakingPct > 0.1f;
	mAGHandBrakeReset02 = IsAirBrakeOff || !mIsMoving;
	mAGHandBrakeStop = IsAirBrakeOff || !mIsMoving;
}

// --- The animation ---

void UKRRailroadVehicleAnim::NativeInitializeAnimation()
{
	Super::NativeInitializeAnimation();
	mVehicle = Cast<AKRRailroadVehicle>( GetOwningActor() );
	mLocomotive = Cast<AKRLocomotive>( GetOwningActor() );
	mTrainMaterial = GetOwningComponent()->CreateDynamicMaterialInstance( 0 );
	// The arrays get their size here so that an effect shares its index with its socket name.
	mBrakeEffects.Init( nullptr, mBrakeSocketNames.Num() );
	// The shorter list decides because RemoveBrakeEffects uses these indices on mBrakeSocketNames.
	// Six steam sockets and four brake sockets give four effects.
	mSteamEffects.Init( nullptr, FMath::Min( mSteamSocketNames.Num(), mBrakeSocketNames.Num() ) );
}

void UKRRailroadVehicleAnim::NativeUpdateAnimation( float deltaSeconds )
{
	Super::NativeUpdateAnimation( deltaSeconds );
	if( !IsVehicleSignificant() )
	{
		return;
	}
	const auto UpdateSparks = [ this ]( UParticleSystemComponent* effect )
	{
		static const FName SpawnParameter( TEXT( "Spawn" ) );
		// Entries are null until the brake is first used, and become invalid once a finished
		// effect has been destroyed.
		if( IsValid( effect ) )
		{
			effect->SetFloatParameter( SpawnParameter, mProxy.mHandBrakeVfxSpawn );
		}
	};
	for( UParticleSystemComponent* const Effect : mBrakeEffects )
	{
		UpdateSparks( Effect );
	}
	UpdateSparks( mHandBrakeVfxComponent );
	if( mTrainMaterial )
	{
		mTrainMaterial->SetScalarParameterValue( BrakeGlowParameter, mProxy.mHandBrakeGlow );
	}
}

bool UKRRailroadVehicleAnim::IsVehicleSignificant() const { return IsValid( mVehicle ) && mVehicle->GetIsSignificant(); }

// --- The effects ---

UParticleSystemComponent* UKRRailroadVehicleAnim::SpawnEffect( UParticleSystem* effect, FName socket ) const
{
	// By default such an emitter destroys itself when it has finished, so stored pointers must be
	// tested with IsValid before use.
	return UGameplayStatics::SpawnEmitterAttached( effect, GetOwningComponent(), socket );
}

void UKRRailroadVehicleAnim::SetupHandBrakeEffects()
{
	// This is set for distant vehicles too, because PreUpdate passes it on and the glow depends on
	// it.
	mUsingHandBrake = true;
	for( int32 Index = 0; Index < mBrakeEffects.Num() && IsVehicleSignificant(); ++Index )
	{
		mBrakeEffects[ Index ] = SpawnEffect( mBrakeSparkTemplate, mBrakeSocketNames[ Index ] );
	}
}

void UKRRailroadVehicleAnim::RemoveBrakeEffects()
{
	mUsingHandBrake = false;
	if( mTrainMaterial )
	{
		// NativeUpdateAnimation does not write to a vehicle without significance, which would
		// otherwise keep its last glow.
		mTrainMaterial->SetScalarParameterValue( BrakeGlowParameter, 0.f );
	}
	for( int32 Index = 0; Index < mSteamEffects.Num() && IsVehicleSignificant(); ++Index )
	{
		mSteamEffects[ Index ] = SpawnEffect( mSteamTemplate, mBrakeSocketNames[ Index ] );
		UAkGameplayStatics::PostEventAttached( mBrakeSound, GetOwningComponent(), mBrakeSocketNames[ Index ] );
	}
	for( UParticleSystemComponent* const Effect : mBrakeEffects )
	{
		if( IsValid( Effect ) )
		{
			// This stops the emission and lets living particles run out. It ignores significance,
			// so that a vehicle left behind does not go on throwing sparks.
			Effect->DeactivateSystem();
		}
	}
}

void UKRRailroadVehicleAnim::TriggerHandBrakeVfx()
{
	static const FName EmergencyBrakeSocket( TEXT( "emergencyBrakeSocket" ) );
	// A live effect blocks a new one, so repeated calls do not stack emitters on the socket.
	if( IsVehicleSignificant() && !IsValid( mHandBrakeVfxComponent ) )
	{
		mHandBrakeVfxComponent = SpawnEffect( mHandBrakeVfxTemplate, EmergencyBrakeSocket );
	}
}

void UKRRailroadVehicleAnim::RemoveHandBrakeEffects()
{
	// There may be no effect, for instance if the vehicle was not significant when the brake was
	// triggered.
	if( IsValid( mHandBrakeVfxComponent ) )
	{
		mHandBrakeVfxComponent->DeactivateSystem();
	}
}
