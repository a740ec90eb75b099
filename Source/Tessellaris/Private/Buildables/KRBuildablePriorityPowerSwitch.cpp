/*
 * Holds a replicated priority for a power switch and gives the switch a server-spawned info actor
 * that is destroyed when the switch leaves play. A priority change wakes the actor for replication
 * and then runs the same notification that clients run when the value arrives. Registration with a
 * circuit group happens separately, when a group is handed in.
 */
#include "Buildables/KRBuildablePriorityPowerSwitch.h"

#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerCircuitGroup.h"
#include "Power/KRPriorityPowerSwitchInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePriorityPowerSwitch )

void AKRBuildablePriorityPowerSwitch::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePriorityPowerSwitch, mPriority );
	DOREPLIFETIME( AKRBuildablePriorityPowerSwitch, mInfo );
}

void AKRBuildablePriorityPowerSwitch::BeginPlay()
{
	if( HasAuthority() )
	{
		EnsureInfoCreated();
	}
	Super::BeginPlay();
}

void AKRBuildablePriorityPowerSwitch::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( HasAuthority() && mInfo )
	{
		mInfo->Destroy();
		mInfo = nullptr;
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildablePriorityPowerSwitch::EnsureInfoCreated()
{
	check( HasAuthority() );
	if( !mInfo )
	{
		// Deferred spawning lets Init hand over the switch before the info actor begins play.
		mInfo = GetWorld()->SpawnActorDeferred<AKRPriorityPowerSwitchInfo>( AKRPriorityPowerSwitchInfo::StaticClass(), GetActorTransform(), this );
		mInfo->Init( this );
		mInfo->FinishSpawning( GetActorTransform() );
	}
}

void AKRBuildablePriorityPowerSwitch::AcceptCircuitGroup( UKRPowerCircuitGroup* circuitGroup )
{
	mCircuitGroup = circuitGroup;
	circuitGroup->RegisterPrioritySwitch( this );
}

void AKRBuildablePriorityPowerSwitch::SetPriority( int32 priority )
{
	if( mPriority != priority )
	{
		mPriority = priority;
		FlushNetDormancy();
		// A C++ rep notify does not fire on the server by itself, so it is called by hand.
		OnRep_Priority();
	}
}

void AKRBuildablePriorityPowerSwitch::OnRep_Priority()
{
	OnPriorityChanged( mPriority );
	mOnPriorityChanged.Broadcast( mPriority );
}
