/*
 * Copies the state of a cargo platform into the animation proxy before each update, and derives
 * from it whether the animation should enter its transfer or its offline state.
 */
#include "Buildables/KRAnimInstanceTrainDocking.h"

#include "Buildables/KRBuildableTrainPlatformCargo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRAnimInstanceTrainDocking )

void FAnimInstanceProxyTrainDocking::PreUpdate( UAnimInstance* animInstance, float deltaSeconds )
{
	FAnimInstanceProxy::PreUpdate( animInstance, deltaSeconds );
	const AKRBuildableTrainPlatformCargo* const Platform = Cast<AKRBuildableTrainPlatformCargo>( animInstance->GetOwningActor() );
	if( !IsValid( Platform ) )
	{
		return;
	}
	HasPower = Platform->HasPower();
	DockingStatus = Platform->GetDockingStatus();
	IsFullLoad = Platform->IsFullLoad();
	IsFullUnload = Platform->IsFullUnload();
	TranslationOffset = FVector( -Platform->GetDockedVehicleOffset(), 0.0, 0.0 );

	const bool IsTransferring = DockingStatus == ETrainPlatformDockingStatus::ETPDS_Loading || DockingStatus == ETrainPlatformDockingStatus::ETPDS_Unloading;
	const bool HasNothingToDo = DockingStatus == ETrainPlatformDockingStatus::ETPDS_None || DockingStatus == ETrainPlatformDockingStatus::ETPDS_Complete
		|| DockingStatus == ETrainPlatformDockingStatus::ETPDS_IdleWaitForTime;
	// The two flags are not opposites. With power and a status in neither group, both are false,
	// so neither state is asked for. Without power, only the offline flag is true.
	ShouldEnterTransferState = HasPower && IsTransferring;
	ShouldEnterOfflineState = !HasPower || HasNothingToDo;
}
