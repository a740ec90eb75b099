#include "WheeledVehicles/KRSplinePathMovementComponent.h"

#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSplinePathMovementComponent)

void UKRSplinePathMovementComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mTargetList );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mSimulatedLocationOffset );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mServerStartTime );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mServerPauseTime );
	DOREPLIFETIME( UKRSplinePathMovementComponent, mIsMoving );
	DOREPLIFETIME_CONDITION( UKRSplinePathMovementComponent, mVehicle, COND_InitialOnly );
}

// TODO(WheeledVehicles): the path clock, the targets and the claims. Until then the movement stands still.
void UKRSplinePathMovementComponent::TickComponent( float deltaTime, ELevelTick tickType, FActorComponentTickFunction* thisTickFunction )
{
	Super::TickComponent( deltaTime, tickType, thisTickFunction );
}
void UKRSplinePathMovementComponent::EndPlay( const EEndPlayReason::Type endPlayReason ) { Super::EndPlay( endPlayReason ); }
bool UKRSplinePathMovementComponent::HasData() const { return mTargetList && mTargetList->HasData(); }
void UKRSplinePathMovementComponent::StartSplinePathMovement_Server( AKRTargetPoint* target ) {}
void UKRSplinePathMovementComponent::StartSplinePathMovement_Multi_Implementation( AKRTargetPoint* target ) {}
void UKRSplinePathMovementComponent::TransitionToSimulation() {}
void UKRSplinePathMovementComponent::AddDynamicStops_Server( const TArray<FVector>& locations ) {}
void UKRSplinePathMovementComponent::DestroyPath_Server() {}
void UKRSplinePathMovementComponent::SetPaused( bool isPaused ) { mIsPaused = isPaused; }
void UKRSplinePathMovementComponent::CalculateSimulatedPosition( float maxAdjust ) {}
FVector UKRSplinePathMovementComponent::GetSimulatedLocation() { return mSimulatedLocation; }
FRotator UKRSplinePathMovementComponent::GetSimulatedRotation() { return mSimulatedRotation; }
bool UKRSplinePathMovementComponent::IsOnPath() const { return mTransitionLocationOffset.IsNearlyZero() && mTransitionRotationOffset.IsNearlyZero(); }
void UKRSplinePathMovementComponent::SetTarget( AKRTargetPoint* target, bool resetClaims ) { mTarget = target; }
void UKRSplinePathMovementComponent::TryClaimTarget() {}
void UKRSplinePathMovementComponent::RestoreEssentialClaims() {}
void UKRSplinePathMovementComponent::OnBecameTheChosenWheeledVehicle() {}
void UKRSplinePathMovementComponent::SetIsBlocked( AKRWheeledVehicleInfo* blocker ) {}
void UKRSplinePathMovementComponent::ResetIsBlocked() {}
void UKRSplinePathMovementComponent::ResetIsDeadlocked( bool notify ) {}
void UKRSplinePathMovementComponent::OnRep_IsMoving() {}

void UKRSplinePathMovementComponent::Init( AKRWheeledVehicleInfo* info, AKRDrivingTargetList* targetList )
{
	mVehicle = info;
	mTargetList = targetList;
	mVehicleSubsystem = AKRVehicleSubsystem::Get( info->GetWorld() );
	mIsServer = true;
}
