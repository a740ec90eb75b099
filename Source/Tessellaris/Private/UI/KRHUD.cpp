#include "UI/KRHUD.h"

#include "Character/KRCharacterBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRCrosshairState)
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRHUD)

void AKRHUD::BeginPlay()
{
	Super::BeginPlay();
	mGameUI = CreateWidget<UKRGameUI>( GetWorld(), mGameUIClass.LoadSynchronous() );
	if( mGameUI )
	{
		mGameUI->AddToViewport();
	}
}

AKRHUD* AKRHUD::GetOfLocalPawn( const APawn& pawn )
{
	const APlayerController* const Controller = Cast<APlayerController>( pawn.GetController() );
	return Controller && Controller->IsLocalController() ? Controller->GetHUD<AKRHUD>() : nullptr;
}

void AKRHUD::OpenInteractUI( TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject )
{
	// TODO(UI): create the widget and push it on the game UI.
}

void AKRHUD::UpdateCrosshairState_Implementation( AKRCharacterPlayer* player )
{
	mCrosshairState = player ? player->GetActiveCrosshairState() : ECrosshairState::ECS_Default;
}

bool AKRHUD::IsInTavriMode( const APawn& pawn )
{
	const AKRHUD* const HUD = GetOfLocalPawn( pawn );
	return HUD && HUD->GetTavriMode();
}
