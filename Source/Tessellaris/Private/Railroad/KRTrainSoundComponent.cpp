/*
 * Turns the state of a train into sound through three Wwise emitters: one for the wheelsets, one
 * for the engines and one for the vehicle centres. Each tick first moves the emitters to the
 * vehicles, then smooths the train's packed data into the speed and effort fields, and then feeds
 * these fields to the RTPCs and to the begin and end events. The emitters live only from
 * OnRegister to OnUnregister, and nothing is updated without a valid train.
 */
#include "Railroad/KRTrainSoundComponent.h"

#include "AkComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "Railroad/KRTrain.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainSoundComponent )

/** In centimetres per second. A slower train counts as standing. */
static constexpr float SilentTrainSpeed = 0.5f;

UKRTrainSoundComponent::UKRTrainSoundComponent() { PrimaryComponentTick.bCanEverTick = true; }

void UKRTrainSoundComponent::OnRegister()
{
	Super::OnRegister();
	mWheelsetsAkComponent = CreateEmitter( TEXT( "WheelsetsAkComponent" ) );
	mEnginesAkComponent = CreateEmitter( TEXT( "EnginesAkComponent" ) );
	mAllVehicleCentersAkComponent = CreateEmitter( TEXT( "AllVehicleCentersAkComponent" ) );
	// Without a train among the outers, mTrainOwner stays null and TickComponent leaves the
	// emitters alone.
	if( AKRTrain* const Train = GetTypedOuter<AKRTrain>() )
	{
		mTrainOwner = Train;
	}
}

UAkComponent* UKRTrainSoundComponent::CreateEmitter( const TCHAR* name )
{
	// A destroyed emitter can keep its name until garbage collection, so registering again needs a
	// unique one.
	UAkComponent* const Emitter = NewObject<UAkComponent>( this, MakeUniqueObjectName( this, UAkComponent::StaticClass(), name ) );
	Emitter->SetupAttachment( this );
	Emitter->RegisterComponent();
	return Emitter;
}

void UKRTrainSoundComponent::OnUnregister()
{
	// Holds the addresses of the fields, so that the loop can clear the fields themselves and not
	// copies.
	for( TObjectPtr<UAkComponent>* const Emitter : { &mWheelsetsAkComponent, &mEnginesAkComponent, &mAllVehicleCentersAkComponent } )
	{
		if( *Emitter )
		{
			( *Emitter )->DestroyComponent();
			*Emitter = nullptr;
		}
	}
	mTrainOwner = nullptr;
	Super::OnUnregister();
}

void UKRTrainSoundComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
	if( IsValid( mTrainOwner ) )
	{
		UpdateAudioPositions();
		// Must run before the two calls below, which read the smoothed fields.
		mTrainOwner->GetClientTrainData().SmoothInto( deltaTime, mSpeed, mTractionPct, mAirBrakingPct, mDynamicBrakePct );
		UpdateRTPCs();
		UpdateTriggers();
	}
}

void UKRTrainSoundComponent::UpdateAudioPositions()
{
	const FVector CenterHeight( 0.0, 0.0, 500.0 );
	TArray<FVector> Wheelsets, Engines, Centers;
	for( const AKRRailroadVehicle* const Vehicle : mTrainOwner->GetSimulationData().SimulatedVehicles )
	{
		if( !IsValid( Vehicle ) )
		{
			continue;
		}
		const FVector Location = Vehicle->GetActorLocation();
		Centers.Add( Location + CenterHeight );
		// A locomotive counts twice, as an engine and as a vehicle centre.
		if( Vehicle->IsA<AKRLocomotive>() )
		{
			Engines.Add( Location + CenterHeight );
		}
		const UKRRailroadVehicleMovementComponent* const Movement = Vehicle->GetRailroadVehicleMovementComponent();
		// Movement is tested in the loop condition, so a vehicle without a movement component adds
		// no wheelsets but keeps its centre.
		for( int32 Index = 0; Movement && Index < Movement->GetNumWheelsets(); ++Index )
		{
			Wheelsets.Add( Location + Vehicle->GetActorForwardVector() * Movement->GetWheelsetOffset( Index ) );
		}
	}
	// MultiDirections treats the positions as one sound heard from several points, so a long train
	// does not grow louder by adding up its vehicles.
	mWheelsetsAkComponent->SetMultiplePositions( Wheelsets, AkMultiPositionType::MultiDirections );
	mEnginesAkComponent->SetMultiplePositions( Engines, AkMultiPositionType::MultiDirections );
	mAllVehicleCentersAkComponent->SetMultiplePositions( Centers, AkMultiPositionType::MultiDirections );
}

void UKRTrainSoundComponent::UpdateRTPCs()
{
	static const FName SpeedName( TEXT( "RTPC_V_Train_Speed" ) );
	static const FName BrakeForceName( TEXT( "RTPC_V_Train_BrakeForce" ) );
	static const FName TractiveForceName( TEXT( "RTPC_V_Train_Tracktive_Force" ) );

	const float SpeedInKmh = mSpeed / UKRRailroadVehicleMovementComponent::SpeedPerKmh;
	for( UAkComponent* const Emitter : { mWheelsetsAkComponent.Get(), mEnginesAkComponent.Get(), mAllVehicleCentersAkComponent.Get() } )
	{
		Emitter->SetRTPCValue( SpeedName, SpeedInKmh );
	}
	mWheelsetsAkComponent->SetRTPCValue( BrakeForceName, mAirBrakingPct );
	// Traction counts between 10 and 200, and the speed scales it. At 50 km/h, a share of 0.5
	// gives 0.5 * 100 = 50, and a share of 0 still gives 0.5 * 10 = 5. A standing train gives 0.
	mEnginesAkComponent->SetRTPCValue( TractiveForceName, SpeedInKmh / 100.f * FMath::Clamp( mTractionPct * 200.f, 10.f, 200.f ) );
}

void UKRTrainSoundComponent::UpdateTriggers()
{
	constexpr float LeastShare = 0.01f;
	using FEvent = void ( UKRTrainSoundComponent::* )();
	// Calls an event only when the state differs from the one last reported, so a steady state
	// raises nothing on later ticks. The flag changes before the event runs.
	const auto Report = [ this ]( bool& reported, bool isOn, FEvent onBegin, FEvent onEnd )
	{
		if( reported != isOn )
		{
			reported = isOn;
			( this->*( isOn ? onBegin : onEnd ) )();
		}
	};
	Report( mReportedMoving, FMath::Abs( mSpeed ) > SilentTrainSpeed, &UKRTrainSoundComponent::OnStartedMoving, &UKRTrainSoundComponent::OnStoppedMoving );
	Report( mReportedAirBrakes, mAirBrakingPct > LeastShare, &UKRTrainSoundComponent::OnAirBrakesApplied, &UKRTrainSoundComponent::OnAirBrakesReleased );
	Report( mReportedDynamicBrakes, mDynamicBrakePct > LeastShare, &UKRTrainSoundComponent::OnDynamicBrakesApplied,
		&UKRTrainSoundComponent::OnDynamicBrakesReleased );
	Report( mReportedThrottle, mTractionPct > LeastShare, &UKRTrainSoundComponent::OnThrottleApplied, &UKRTrainSoundComponent::OnThrottleReleased );
}

void UKRTrainSoundComponent::RestartSounds_Implementation()
{
	// Setting the flag here keeps the next UpdateTriggers from reporting the same start once more.
	mReportedMoving = mSpeed > SilentTrainSpeed;
	mReportedMoving ? OnStartedMoving() : StartIdleSounds();
}
