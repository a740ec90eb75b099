/*
 * Keeps the local player's input bindings in step with the body: none while mPortalData is valid,
 * the camera alone while it is limp, and everything otherwise.
 */
#include "Character/KRCharacterPlayer.h"

#include "Equipment/KREquipment.h"
#include "InputActionValue.h"
#include "Player/KRPlayerController.h"

EActionsToBind AKRCharacterPlayer::GetAvailableActions() const
{
	if( mPortalData.Valid )
	{
		return EActionsToBind::None;
	}
	return IsRagdolled() ? EActionsToBind::Camera : EActionsToBind::All;
}

void AKRCharacterPlayer::UpdatePlayerControl()
{
	AKRPlayerController* const PlayerController = GetKRPlayerController();
	if( !PlayerController )
	{
		return;
	}
	if( PlayerController->IsLocalController() )
	{
		const EActionsToBind Available = GetAvailableActions();
		// A category that is bound but no longer available forces an unbind first. With All bound
		// and Camera available, ~Camera still overlaps All; with Camera bound and All available,
		// nothing overlaps and the bindings are only added to.
		if( EnumHasAnyFlags( mBoundActionCategories, ~Available ) )
		{
			UnbindActions();
		}
		BindActions( Available );
		if( IsRagdolled() )
		{
			TransitionToCameraMode( ECameraMode::ECM_ThirdPerson );
		}
		else
		{
			// Equipment may have been equipped here before it learnt that it belongs to this body.
			ForEachActiveEquipment( []( AKREquipment& equipment ) { equipment.SetLocalControlActive( true ); } );
		}
	}
	PlayerController->UpdateInputOfBody();
}

void AKRCharacterPlayer::ReleaseHeldActions()
{
	Input_Jump( FInputActionValue() );
	Input_Sprint( FInputActionValue() );
	Input_Crouch( FInputActionValue() );
	Input_Use( FInputActionValue() );
	Input_EmoteWheel( FInputActionValue() );
}
