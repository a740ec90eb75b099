#include "Character/KRCharacterPlayer.h"

#include "GameFramework/Controller.h"

void AKRCharacterPlayer::DoRagdoll_Internal()
{
	// TODO(WheeledVehicles): a driver first leaves his vehicle, with DriverLeave on the server and StopDriving on a client.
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
