#include "Debug/KRCheatBoardWidget.h"

#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/CheatManager.h"
#include "GameFramework/PlayerController.h"
#include "UI/KRHUD.h"

void SKRCheatBoardWidget::Construct( const FArguments& arguments ) { mCheatManager = arguments._CheatManager; }

void SKRCheatBoardWidget::CloseCheatBoard()
{
	const TSharedRef<SWidget> Self = AsShared(); // The viewport and the HUD may hold the only references.
	SetVisibility( EVisibility::Collapsed );

	APlayerController* const Controller = mCheatManager.IsValid() ? mCheatManager->GetOuterAPlayerController() : nullptr;
	if( !Controller )
	{
		return;
	}
	Controller->SetShowMouseCursor( false );
	Controller->SetInputMode( FInputModeGameOnly() );
	if( const ULocalPlayer* const LocalPlayer = Controller->GetLocalPlayer(); LocalPlayer && LocalPlayer->ViewportClient )
	{
		LocalPlayer->ViewportClient->RemoveViewportWidgetContent( Self );
	}
	if( AKRHUD* const HUD = Controller->GetHUD<AKRHUD>() )
	{
		HUD->OnCheatBoardClosed();
	}
}
