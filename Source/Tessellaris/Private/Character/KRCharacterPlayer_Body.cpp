#include "Character/KRCharacterPlayer.h"

#include "GameFramework/Controller.h"
#include "WheeledVehicles/KRDriveablePawn.h"

void AKRCharacterPlayer::DoRagdoll_Internal()
{
	if( mIsRagdolled && IsValid( mDrivenVehicle ) )
	{
		if( HasAuthority() )
		{
			mDrivenVehicle->DriverLeave( false );
		}
		else
		{
			StopDriving( mDrivenVehicle );
		}
	}
	else if( mIsRagdolled && Cast<AKRDriveablePawn>( GetAttachParentActor() ) )
	{
		// On a client, the cleared mDrivenVehicle may have arrived together with the ragdoll.
		StopDriving( Cast<AKRDriveablePawn>( GetAttachParentActor() ) );
	}
	Super::DoRagdoll_Internal();
	UpdateEquipmentVisibility();
	if( !IsLocallyControlled() || !IsValid( GetController() ) )
	{
		return;
	}

	TransitionToCameraMode( mIsRagdolled ? ECameraMode::ECM_ThirdPerson : ECameraMode::ECM_FirstPerson );
	if( mIsRagdolled )
	{
		UnbindActions();
	}
	BindActions( mIsRagdolled ? EActionsToBind::Camera : EActionsToBind::All );
	GetController()->SetIgnoreMoveInput( mIsRagdolled );
	if( !mIsRagdolled )
	{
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
