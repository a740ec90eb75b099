#include "RespawnScreen.h"

#include "Player/KRPlayerController.h"
#include "UI/KRHUD.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( RespawnScreen )

void URespawnScreen::NativeOnInitialized()
{
	Super::NativeOnInitialized();
	AKRPlayerController* const Controller = GetOwningPlayer<AKRPlayerController>();
	if( !Controller )
	{
		return;
	}
	Controller->OnFinishRespawn.AddUniqueDynamic( this, &URespawnScreen::OnFinishRespawn );
	// A joining player gets this screen while his HUD is created, and his body without asking.
	if( Controller->GetHUD() )
	{
		Controller->Server_Respawn();
	}
}

void URespawnScreen::OnFinishRespawn()
{
	const APlayerController* const Controller = GetOwningPlayer();
	if( AKRHUD* const HUD = Controller ? Controller->GetHUD<AKRHUD>() : nullptr )
	{
		HUD->CloseRespawnUI();
	}
}
