/*
 * Runs a wheeled vehicle on Chaos with its own engine and transmission simulation, wheels retuned
 * while driving, and gears chosen from the pedals. PreTickGT adjusts wheels, sound and effects
 * ahead of the base class, while UpdateState either handles local input or takes over the
 * replicated state. Whether a driver is in is shared state: it governs the retuning, the need for
 * a controller and sleeping. Gear events of the transmission come back through PostGearEvent.
 */
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

#include "AIController.h"
#include "AkComponent.h"
#include "Async/Async.h"
#include "Materials/MaterialInterface.h"
#include "Particles/ParticleSystem.h"
#include "Particles/ParticleSystemComponent.h"
#include "WheeledVehicles/KRVehicleDrivetrain.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWheeledVehicleMovementComponent )

AKRWheeledVehicle* UKRWheeledVehicleMovementComponent::GetLiveVehicle() const
{
	return IsValid( GetOwner() ) ? Cast<AKRWheeledVehicle>( GetOwner() ) : nullptr;
}

// --- Creating the physics vehicle ---

TUniquePtr<Chaos::FSimpleWheeledVehicle> UKRWheeledVehicleMovementComponent::CreatePhysicsVehicle()
{
	VehicleSimulationPT = MakeUnique<UKRWheeledVehicleSimulation>();
	PVehicleOutput = MakeUnique<FPhysicsVehicleOutput>();
	return MakeUnique<FKRSimpleWheeledVehicle>();
}

void UKRWheeledVehicleMovementComponent::CreateWheels()
{
	Super::CreateWheels();
	// Must come before the array below is filled with empty pairs, which drops the references to
	// the old particles.
	DestroyWheelParticles();
	// Keeps the untouched settings in wheel order. RetuneWheel overwrites the wheels' own values
	// and needs these to find its way back.
	mBaseWheelConfigs.Reset();
	for( UChaosVehicleWheel* const Wheel : Wheels )
	{
		mBaseWheelConfigs.Add( Wheel->GetPhysicsWheelConfig() );
	}
	mActiveParticleAndTemplate.Init( FParticleTemplatePair(), Wheels.Num() );
	mLastDecalLocations.Init( FVector::ZeroVector, Wheels.Num() );
}

void UKRWheeledVehicleMovementComponent::SetupVehicle( TUniquePtr<Chaos::FSimpleWheeledVehicle>& vehicle )
{
	// The vehicle may be set up with a driver in, as after a load. The server must then go on taking his inputs, and not its own.
	bRequiresControllerForInputs = mHasDriver;
	Super::SetupVehicle( vehicle );

	// Takes the place of the engine that the base class has just set up, so it must follow the
	// Super call.
	FKRSimpleEngineSim* const Engine = new FKRSimpleEngineSim( &EngineSetup.GetPhysicsEngineConfig() );
	Engine->IdleBounceRange = mIdleBounceRange;
	Engine->IdleRevRateBounceFactor = mIdleRevRateBounceFactor;
	Engine->RevLimiterBounceRange = mRevLimiterBounceRange;
	Engine->RevLimiterRevRateBounceFactor = mRevLimiterRevRateBounceFactor;
	vehicle->Engine = { Engine };

	FKRSimpleTransmissionSim* const Transmission = new FKRSimpleTransmissionSim( &TransmissionSetup.GetPhysicsTransmissionConfig() );
	Transmission->GearChangeBeginEvent.AddUObject( this, &UKRWheeledVehicleMovementComponent::OnGearChangeBegin );
	Transmission->GearChangeEndEvent.AddUObject( this, &UKRWheeledVehicleMovementComponent::OnGearChangeEnd );
	Transmission->GearChangedImmediateEvent.AddUObject( this, &UKRWheeledVehicleMovementComponent::OnGearChangedImmediate );
	vehicle->Transmission = { Transmission };
}

// --- The frame ---

void UKRWheeledVehicleMovementComponent::PreTickGT( float deltaTime )
{
	if( VehicleSimulationPT && VehicleSimulationPT->PVehicle )
	{
		if( mHasDriver )
		{
			for( UChaosVehicleWheel* const Wheel : Wheels )
			{
				RetuneWheel( *Wheel );
			}
		}
		UpdateEngineAudioParameters();
	}
	UpdateAirStatus();
	if( mIsSignificant )
	{
		if( !mEngineAudioComponent || mVehicleWheelAudioComponents.IsEmpty() )
		{
			ReCreateSoundComponents();
		}
		UpdateTireEffects();
		UpdateTireAudio();
	}
	Super::PreTickGT( deltaTime );
}

// Writes each value to the wheel, its config and the running physics wheel together, so that the
// three agree. Base values come from mBaseWheelConfigs, since the wheel's own may hold an earlier
// override.
void UKRWheeledVehicleMovementComponent::RetuneWheel( UChaosVehicleWheel& wheel )
{
	const Chaos::FSimpleWheelConfig& Base = mBaseWheelConfigs[ wheel.WheelIndex ];
	Chaos::FSimpleWheelConfig& Config = wheel.PWheelConfig;
	Chaos::FSimpleWheelSim& PhysicsWheel = VehicleSimulationPT->PVehicle->Wheels[ wheel.WheelIndex ];

	// With a base of 1.0 and a multiplier of 0.6, pulling the handbrake writes 0.6, holding it
	// changes nothing, and releasing it writes 1.0 again.
	const float SideSlip = bRawHandbrakeInput ? mHandbrakeSideSlipMultiplier : Base.SideSlipModifier;
	if( wheel.bAffectedByHandbrake && FMath::Abs( SideSlip - wheel.SideSlipModifier ) > 0.01f )
	{
		wheel.SideSlipModifier = Config.SideSlipModifier = PhysicsWheel.SideSlipModifier = SideSlip;
	}
	if( wheel.bAffectedByEngine )
	{
		// Gears -1, 0 and 1 get traction control in any case; beyond them the base setting
		// decides.
		const bool HasTractionControl = FMath::Abs( GetCurrentGear() ) <= 1 || Base.TractionControlEnabled;
		wheel.bTractionControlEnabled = Config.TractionControlEnabled = PhysicsWheel.TractionControlEnabled = HasTractionControl;
	}

	const FWheelStatus& Status = WheelStatus[ wheel.WheelIndex ];
	if( const UPhysicalMaterial* const Ground = Status.bInContact ? Status.PhysMaterial.Get() : nullptr )
	{
		// The first entry that lists the surface wins. A wheel in the air skips this and keeps its
		// last friction.
		const FSurfaceForceMultiplierOverride* const Override = mSurfaceWheelForceMultiplierOverrides.FindByPredicate(
			[ Ground ]( const FSurfaceForceMultiplierOverride& entry ) { return entry.Surfaces.Contains( Ground->SurfaceType ); } );
		const float Friction = Override ? Override->OverrideForceMultiplier : Base.FrictionMultiplier;
		wheel.FrictionForceMultiplier = Config.FrictionMultiplier = PhysicsWheel.FrictionMultiplier = Friction;
	}
}

void UKRWheeledVehicleMovementComponent::UpdateAirStatus()
{
	// Asked before the wheel count is updated and again after it, so that a landing is broadcast
	// just in the frame in which it happens.
	const bool WasInAir = IsInAir();
	mLastNumWheelsOnGround = VehicleState.NumWheelsOnGround;
	if( WasInAir && !IsInAir() )
	{
		mOnVehicleLanded.Broadcast();
	}
}

void UKRWheeledVehicleMovementComponent::UpdateState( float deltaTime )
{
	CaptureState();
	if( ShouldProcessInputLocally() )
	{
		SelectGear();
		ProcessRawInput( deltaTime );
	}
	else
	{
		ApplyReplicatedState();
	}
}

// Turns the raw pedals into a target gear and needs a controller. Neutral is settled first, then
// pedals too close to call, then the two pedal layouts: with bReverseAsBrake the brake also
// selects reverse, otherwise it ends in neutral.
void UKRWheeledVehicleMovementComponent::SelectGear()
{
	constexpr float NeutralBelowKmH = 5.f;
	// In cm/s, equal to 3 km/h.
	constexpr float CrawlingSpeed = 83.33334f;
	const bool IsAI = GetController()->IsA<AAIController>();
	const bool HasThrottle = RawThrottleInput > UE_KINDA_SMALL_NUMBER;
	const bool HasBrake = RawBrakeInput > UE_KINDA_SMALL_NUMBER;
	const bool ArePedalsEven = FMath::Abs( RawBrakeInput - RawThrottleInput ) <= 0.1f;
	const float Speed = FMath::Abs( GetForwardSpeed() );
	const bool IsIdling = Chaos::CmSToKmH( Speed ) < NeutralBelowKmH && RawThrottleInput <= 0.01f && RawBrakeInput <= 0.01f;
	const int32 Current = GetCurrentGear();
	const int32 Target = GetTargetGear();

	// A player with throttle 1.0 and brake 0.95 gets neutral, while an AI keeps its gear. Without
	// pedals, 100 cm/s is 3.6 km/h and also gives neutral; at 200 cm/s, or 7.2 km/h, the gear
	// stays.
	if( ( !IsAI && ArePedalsEven && HasThrottle ) || IsIdling )
	{
		SetTargetGear( 0, false );
	}
	else if( ArePedalsEven )
	{
		return;
	}
	else if( bReverseAsBrake )
	{
		// The test of the target gear keeps a change to reverse already under way from being asked
		// for again. A player may go from first to reverse at any speed; an AI at 200 cm/s must
		// first slow to the crawling speed.
		if( HasBrake && ( Current == 0 || Current == 1 ) && Target >= 0 && ( !IsAI || Speed <= CrawlingSpeed ) )
		{
			SetTargetGear( -1, false );
		}
		else if( HasThrottle && ( Current == -1 || Current == 0 ) && Target <= 0 )
		{
			SetTargetGear( 1, false );
		}
	}
	else if( Current == Target && HasBrake && Speed <= CrawlingSpeed )
	{
		SetTargetGear( 0, false );
	}
	else if( TransmissionSetup.bUseAutomaticGears && HasThrottle && Current == 0 && Target == 0 )
	{
		// The true asks for the change at once, without the gear change time.
		SetTargetGear( 1, true );
	}
}

void UKRWheeledVehicleMovementComponent::ProcessSleeping( const FControlInputs& controlInputs )
{
	Super::ProcessSleeping( controlInputs );
	// The base class may have put the vehicle to sleep just now, and a driven one must keep
	// reacting to input.
	if( mHasDriver )
	{
		SetSleeping( false );
	}
}

// --- The driver ---

void UKRWheeledVehicleMovementComponent::SetHasDriver( bool hasDriver, bool isLocalDriver )
{
	mIsLocalDriver = isLocalDriver;

	// The threshold is saved also when nobody had entered, or an empty vehicle that drove into water would never sleep again.
	if( !mHasDriver )
	{
		mSavedSleepThreshold = SleepThreshold;
	}
	bRequiresControllerForInputs = mHasDriver = hasDriver;
	// A threshold of 0 keeps a standing vehicle with a driver awake. With 10 saved, entering sets
	// 0 and leaving restores 10; a second call with a driver in doesn't save the 0.
	SleepThreshold = hasDriver ? 0.f : mSavedSleepThreshold;
}

void UKRWheeledVehicleMovementComponent::SetClientInputsOnDriverLeave()
{
	ClearRawInput();
	SteeringInput = ThrottleInput = PitchInput = RollInput = YawInput = 0.f;
	// Both brakes are full on, so that the vehicle left behind doesn't roll away.
	BrakeInput = HandbrakeInput = 1.f;

	// On the server, the call runs at once and writes the replicated state.
	const AKRWheeledVehicle* const Vehicle = GetLiveVehicle();
	if( Vehicle && ( Vehicle->HasAuthority() || ( Vehicle->IsLocallyControlled() && PVehicleOutput ) ) )
	{
		ServerUpdateState( SteeringInput, ThrottleInput, BrakeInput, HandbrakeInput, GetCurrentGear(), RollInput, PitchInput, YawInput );
	}
}

// --- Gear events ---

void UKRWheeledVehicleMovementComponent::OnGearChangedImmediate_Implementation( int32 newGear )
{
	PostGearEvent( &UKRWheeledVehicleMovementComponent::mOnGearChangedImmediate, mTransmissionAudioEventGearChangedImmediate, newGear );
}

void UKRWheeledVehicleMovementComponent::OnGearChangeBegin_Implementation( int32 newGear )
{
	PostGearEvent( &UKRWheeledVehicleMovementComponent::mOnGearChangeBegin, mTransmissionAudioEventGearChangeBegin, newGear );
}

void UKRWheeledVehicleMovementComponent::OnGearChangeEnd_Implementation( int32 newGear )
{
	PostGearEvent( &UKRWheeledVehicleMovementComponent::mOnGearChangeEnd, mTransmissionAudioEventGearChangeEnd, newGear );
}

void UKRWheeledVehicleMovementComponent::PostGearEvent(
	FVehicleTransmissionEventDelegate UKRWheeledVehicleMovementComponent::* event, UAkAudioEvent* sound, int32 newGear )
{
	// The transmission may raise its events off the game thread, so the broadcast and the sound
	// are moved there. The weak pointers allow for objects that vanish before the task runs:
	// without the component nothing happens, without the sound the event is still broadcast.
	AsyncTask( ENamedThreads::GameThread,
		[ Self = TWeakObjectPtr<UKRWheeledVehicleMovementComponent>( this ), Sound = TWeakObjectPtr<UAkAudioEvent>( sound ), event, newGear ]
		{
			if( UKRWheeledVehicleMovementComponent* const Movement = Self.Get() )
			{
				( Movement->*event ).Broadcast( newGear );
				Movement->PostEngineSound( Sound.Get() );
			}
		} );
}
