/*
 * Answers player events: it opens the respawn screen, gives the death marker its colour and plays
 * the wave emote.
 */
#include "PlayerEvents.h"

#include "Character/KRDeathMarker.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerCinematicDriver.h"
#include "Player/KRPlayerController.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PlayerEvents )

void UPlayerEvents::OpenRespawnScreen( AKRPlayerController* controller, bool isJoining )
{
	if( AKRHUD* const HUD = controller->GetHUD<AKRHUD>() )
	{
		HUD->ShowRespawnUI();
	}
	else
	{
		// Without a HUD there is nothing to show the screen, so the respawn is requested at once.
		controller->Server_Respawn();
	}
}

FLinearColor UPlayerEvents::GetDeathMarkerColor( AKRDeathMarker* marker ) { return FLinearColor( 0.6f, 0.05f, 0.05f ); }

void UPlayerEvents::WaveAtAudience( UKRPlayerCinematicDriver* driver )
{
	driver->PlayEmote( LoadClass<UKREmote>( nullptr, TEXT( "/Game/Player/Emote_Wave.Emote_Wave_C" ) ) );
}
