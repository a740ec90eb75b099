/*
 * Copies the power and loading state of a docking station into the animation proxy before each
 * update and derives the conditions for changing state, after which Update ramps the play rate
 * from the copied IsUnloading.
 */
#include "Buildables/KRAnimInstanceTruckStation.h"

#include "Buildables/KRAnimationRamp.h"
#include "Buildables/KRBuildableDockingStation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimInstanceTruckStation )

void FAnimInstanceProxyTruckStation::Initialize( UAnimInstance* animInstance )
{
	FAnimInstanceProxy::Initialize( animInstance );
	if( const UKRAnimInstanceTruckStation* const Animation = Cast<UKRAnimInstanceTruckStation>( animInstance ); IsValid( Animation ) )
	{
		// Copied here because Update can run on a worker thread, and so reads only the proxy's own
		// fields.
		RampUpTime = Animation->mRampUpTime;
		StateMachineName = Animation->mStateMachineName;
	}
}

void FAnimInstanceProxyTruckStation::PreUpdate( UAnimInstance* animInstance, float deltaSeconds )
{
	constexpr float SecondsOfTransition = 0.1f;

	FAnimInstanceProxy::PreUpdate( animInstance, deltaSeconds );
	const AKRBuildableDockingStation* const Station = Cast<AKRBuildableDockingStation>( animInstance->GetOwningActor() );
	if( !IsValid( Station ) )
	{
		return;
	}
	IsProducing = Station->IsProducing();
	HasPower = Station->HasPower();
	IsLoading = Station->IsLoadUnloading() && Station->GetIsInLoadMode();
	IsUnloading = Station->IsLoadUnloading() && !Station->GetIsInLoadMode();
	OfflineToLoadTransition = IsProducing && IsLoading;
	OfflineToUnloadTransition = IsProducing && IsUnloading;

	// Without a state machine, the two flags for going offline keep their last values.
	const int32 MachineIndex = StateMachineName.IsNone() ? INDEX_NONE : animInstance->GetStateMachineIndex( StateMachineName );
	if( const FAnimNode_StateMachine* const Machine = animInstance->GetStateMachineInstance( MachineIndex ) )
	{
		// A movement may only end in its last 0.1 seconds. With 0.08 seconds left and loading
		// over, LoadToOfflineTransition is true; with 0.5 left it is still false.
		const bool IsAtEnd = animInstance->GetRelevantAnimTimeRemaining( MachineIndex, Machine->GetCurrentState() ) < SecondsOfTransition;
		LoadToOfflineTransition = IsAtEnd && !IsLoading;
		UnloadToOfflineTransition = IsAtEnd && !IsUnloading;
	}
}

void FAnimInstanceProxyTruckStation::Update( float deltaSeconds )
{
	AnimPlayRate = AnimationRamp::Advance( AnimPlayRate, IsUnloading, deltaSeconds, IsUnloading ? RampUpTime : RampDownTime );
}
