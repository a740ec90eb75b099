#include "Character/KRCharacterPlayer.h"

#include "GameFramework/Controller.h"
#include "WheeledVehicles/KRDriveablePawn.h"

void AKRCharacterPlayer::DoRagdoll_Internal()
{
	if( mIsRagdolled && mSeat )
	{
		// On a client, mDrivenVehicle may have been cleared by the same update.
		AKRDriveablePawn* const Vehicle = mSeat->Get();
		if( HasAuthority() && Vehicle )
		{
			Vehicle->Server_DriverLeave();
		}
		else
		{
			StopDriving( Vehicle );
		}
	}
	Super::DoRagdoll_Internal();
	if( AKRDriveablePawn* const Vehicle = mSeat ? mSeat->Get() : nullptr )
	{
		// After a lost packet, a client may hear that he has got up when he is already in his seat.
		Vehicle->AttachDriver( this );
	}
	UpdateEquipmentVisibility();
	UpdatePlayerControl();
	if( !mIsRagdolled && IsLocallyControlled() && IsValid( GetController() ) )
	{
		TransitionToCameraMode( ECameraMode::ECM_FirstPerson );
		SnapSpringArmToDesiredLocation();
	}
}

const FFootstepEffect& AKRCharacterPlayer::GetFootstepEffect( const FHitResult& hitResult ) const
{
	return IsFirstPerson() ? FindFootstepEffect( hitResult, m1PFootstepEffect, m1PDefaultFootstepEffect ) : Super::GetFootstepEffect( hitResult );
}

UAkAudioEvent* AKRCharacterPlayer::GetFootstepEvent( int32 footDown ) const
{
	if( !IsFirstPerson() )
	{
		return Super::GetFootstepEvent( footDown );
	}
	return m1PFootstepEvent.IsValidIndex( footDown ) ? m1PFootstepEvent[ footDown ].Get() : nullptr;
}
