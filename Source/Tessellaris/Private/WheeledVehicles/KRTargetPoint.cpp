#include "WheeledVehicles/KRTargetPoint.h"

#include "Components/SceneComponent.h"
#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRTargetPoint)

AKRTargetPoint::AKRTargetPoint()
{
	bReplicates = true;
	bAlwaysRelevant = true;
	bReplicateMovement = true;
	NetDormancy = DORM_Initial;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "Root" ) );
}

void AKRTargetPoint::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTargetPoint, mNext );
	DOREPLIFETIME( AKRTargetPoint, mWaitTime );
	DOREPLIFETIME( AKRTargetPoint, mTargetSpeed );
	DOREPLIFETIME( AKRTargetPoint, mIsLoopTarget );
	DOREPLIFETIME( AKRTargetPoint, mIsDockingTarget );
	DOREPLIFETIME( AKRTargetPoint, mHostStation );
}

// TODO(WheeledVehicles): the life cycle, the host station and the claims.
void AKRTargetPoint::BeginPlay() { Super::BeginPlay(); }
void AKRTargetPoint::EndPlay( const EEndPlayReason::Type endPlayReason ) { Super::EndPlay( endPlayReason ); }
void AKRTargetPoint::PostNetReceive() { Super::PostNetReceive(); }
void AKRTargetPoint::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) {}
AKRBuildableDockingStation* AKRTargetPoint::FindDockingStation() const { return nullptr; }
bool AKRTargetPoint::TryClaim( AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers, ETargetClaim width ) { return false; }
void AKRTargetPoint::Claim( AKRWheeledVehicleInfo* info, ETargetClaim width ) {}
void AKRTargetPoint::Unclaim( const AKRWheeledVehicleInfo* info ) {}
bool AKRTargetPoint::IsLocked( const AKRWheeledVehicleInfo* info, FVehicleSet& out_lockers ) const { return false; }
bool AKRTargetPoint::IsLockedByDocking( const AKRWheeledVehicleInfo* info ) const { return false; }

bool AKRTargetPoint::IsTemporary() const { return !mOwningList || mOwningList->IsTemporary(); }

void AKRTargetPoint::SetVisibility( bool isVisible )
{
	SetActorHiddenInGame( !isVisible );
	SetActorEnableCollision( isVisible );
}

void AKRTargetPoint::SetNext( AKRTargetPoint* next )
{
	if( next != mNext )
	{
		mNext = next;
		FlushNetDormancy();
	}
}

void AKRTargetPoint::SetTargetSpeed( int32 speed )
{
	if( speed != mTargetSpeed )
	{
		mTargetSpeed = speed;
		TargetSpeedChanged();
		FlushNetDormancy();
	}
}

void AKRTargetPoint::SetWaitTime( float seconds )
{
	if( seconds != mWaitTime )
	{
		mWaitTime = seconds;
		FlushNetDormancy();
	}
}

void AKRTargetPoint::IncreaseWaitTime( float amount ) { SetWaitTime( mWaitTime + ( amount < 0.f ? mDefaultWaitTime : amount ) ); }

void AKRTargetPoint::SetIsLoopTarget( bool isLoopTarget )
{
	if( isLoopTarget != mIsLoopTarget )
	{
		mIsLoopTarget = isLoopTarget;
		IsLoopTargetChanged();
		FlushNetDormancy();
	}
}

void AKRTargetPoint::SetIsDockingTarget( bool isDockingTarget )
{
	if( isDockingTarget != mIsDockingTarget )
	{
		mIsDockingTarget = isDockingTarget;
		IsDockingTargetChanged();
		FlushNetDormancy();
	}
}

void AKRTargetPoint::SetHostStation( AKRDockingStationInfo* station )
{
	if( mHostStation != station )
	{
		mHostStation = station;
		HostStationChanged();
		FlushNetDormancy();
	}
	if( !IsValid( station ) )
	{
		SetIsDockingTarget( false );
	}
}
