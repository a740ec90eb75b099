/*
 * Holds a driving path under a name and replicates it, with its target list and user count, to all
 * clients.
 */
#include "WheeledVehicles/KRSavedWheeledVehiclePath.h"

#include "Net/UnrealNetwork.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSavedWheeledVehiclePath )

AKRSavedWheeledVehiclePath::AKRSavedWheeledVehiclePath()
{
	bReplicates = true;
	bAlwaysRelevant = true;
}

void AKRSavedWheeledVehiclePath::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRSavedWheeledVehiclePath, mPathName );
	DOREPLIFETIME( AKRSavedWheeledVehiclePath, mTargetList );
	DOREPLIFETIME( AKRSavedWheeledVehiclePath, mUserCount );
	DOREPLIFETIME( AKRSavedWheeledVehiclePath, mIsInUse );
}

void AKRSavedWheeledVehiclePath::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	// The type is handed to the list once and then cleared. Without a list it stays here.
	if( mOriginalVehicleType && mTargetList )
	{
		mTargetList->SetVehicleType( mOriginalVehicleType );
		mOriginalVehicleType = nullptr;
	}
}

void AKRSavedWheeledVehiclePath::SetUserCount( int32 userCount )
{
	mUserCount = userCount;
	// Derived from the count, so the two must change together: 2 users give true, 0 gives false.
	mIsInUse = userCount > 0;
}
