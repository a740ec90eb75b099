/*
 * Offers the popups for a failed session creation, the debug overlay and the language switch,
 * which do not depend on a particular HUD. The failure popup gets its answer through a delegate:
 * either the prompt takes it over, or it is called at once with the offline choice.
 */
#include "UI/KRHUDBase.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Internationalization/StringTableRegistry.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameInstance.h"
#include "Online/KRCreateOfflineSessionPrompt.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRBaseUI.h"
#include "UI/KRUISettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHUDBase )

static UClass* LoadOfflineSessionPromptClass() { return GetDefault<UKRUISettings>()->mCreateOfflineSessionPrompt.LoadSynchronous(); }

void AKRHUDBase::ShowSessionCreationFailurePopup( FOnOfflineSessionPromptResult delegate )
{
	constexpr bool RestoreFocus = false;
	APlayerController* const Controller = GetOwningPlayerController();
	// Without a base UI nobody would see the prompt, so nobody would ever answer.
	UClass* const PromptClass = mBaseUI ? LoadOfflineSessionPromptClass() : nullptr;
	// The prompt takes over the delegate and becomes the content of the popup, so this path
	// returns without calling the delegate itself.
	if( UKRCreateOfflineSessionPrompt* const Prompt = PromptClass ? CreateWidget<UKRCreateOfflineSessionPrompt>( Controller, PromptClass ) : nullptr )
	{
		Prompt->SetDelegate( MoveTemp( delegate ) );
		UKRBlueprintFunctionLibrary::AddPopupWithContent(
			Controller, FText::GetEmpty(), FText::GetEmpty(), FPopupClosed(), Prompt, EPopupId::PID_NONE, this, RestoreFocus );
		return;
	}

	UKRBlueprintFunctionLibrary::AddPopupWithCloseDelegate( Controller, LOCTABLE( "Menus_UI", "Sessions/Errors/OfflineFallback/aTitle" ),
		LOCTABLE( "Menus_UI", "Sessions/Errors/OfflineFallback/Body" ), FPopupClosed(), EPopupId::PID_OK, nullptr, nullptr, RestoreFocus );
	// Nobody can choose without the prompt, so the player is only informed and the offline session
	// is picked for them. The delegate does not wait for the popup to close.
	delegate.ExecuteIfBound( EOfflineSessionPromptResult::CreateOfflineSession );
}

void AKRHUDBase::HideSessionCreationFailurePopup()
{
	if( UClass* const PromptClass = LoadOfflineSessionPromptClass() )
	{
		UKRBlueprintFunctionLibrary::ClearPopupQueueOfContentClass( GetOwningPlayerController(), PromptClass );
	}
}

// Asking for the type on display closes the overlay, while another type replaces it in place: A,
// B, B opens A, switches to B and then closes. The overlay belongs to the game instance and is
// only taken off the screen.
void AKRHUDBase::ToggleDebugOverlayWidget( UWorld* world, EDebugOverlayType type )
{
	UKRGameInstance* const GameInstance = world ? world->GetGameInstance<UKRGameInstance>() : nullptr;
	UKRDebugOverlayWidget* const Overlay = GameInstance ? GameInstance->GetDebugOverlayWidget() : nullptr;
	if( !Overlay )
	{
		return;
	}
	if( !Overlay->IsInViewport() )
	{
		constexpr int32 AboveGameUI = 2;
		// The type is set before the overlay enters the viewport, so it does not appear with the
		// previous one.
		Overlay->SetDebugOverlayType( type );
		Overlay->AddToViewport( AboveGameUI );
	}
	else if( Overlay->GetCurrentDebugOverlayType() != type )
	{
		Overlay->SetDebugOverlayType( type );
	}
	else
	{
		Overlay->RemoveFromParent();
	}
}

void AKRHUDBase::QuickSwitchLanguage()
{
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->QuickSwitchLanguage();
	}
}
