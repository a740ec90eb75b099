#include "Character/KRCharacterPlayer.h"

#include "GameFramework/Controller.h"

void AKRCharacterPlayer::DoRagdoll_Internal()
{
	// TODO(WheeledVehicles): a driver first leaves his vehicle, with DriverLeave on the server and StopDriving on a client.
	Super::DoRagdoll_Internal();
	if( !IsLocallyControlled() || !IsValid( GetController() ) )
	{
		return;
	}

	TransitionToCameraMode( mIsRagdolled ? ECameraMode::ECM_ThirdPerson : ECameraMode::ECM_FirstPerson );
	// TODO(Character): bind only the actions for looking and turning while ragdolled, and all action groups again afterwards.
	GetController()->SetIgnoreMoveInput( mIsRagdolled );
	if( !mIsRagdolled )
	{
		SnapSpringArmToDesiredLocation();
	}
	UpdateEquipmentVisibility();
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
