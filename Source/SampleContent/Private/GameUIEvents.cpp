/*
 * Manages the windows, pause menu, popups and notifications of the game's interface. The parts of
 * the layout are found by name, and a missing panel means that the call shows nothing. Opening or
 * closing a window or popup first changes the stack or the stored popup, then the widget tree, and
 * finally calls UpdateInputMode, which derives mouse, keyboard and focus from whatever is still
 * open. The pause menu stands outside that stack and sets its own input mode.
 */
#include "GameUIEvents.h"

#include "Components/NamedSlot.h"
#include "Components/TextBlock.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "MachineWindow.h"
#include "Player/KRPlayerController.h"
#include "TimerManager.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRPopupWidget.h"
#include "UI/KRPopupWidgetContent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( GameUIEvents )

// Gives null both when no part has this name and when it is of another type, so callers have to
// check the result.
template<class T> static T* FindPart( const UUserWidget* widget, const TCHAR* name ) { return Cast<T>( widget->GetWidgetFromName( name ) ); }

/** Gives the focus to a window or popup, unless a widget inside it has the focus. */
static void FocusWindow( UKRInteractWidget& window )
{
	if( !window.HasKeyboardFocus() && !window.HasFocusedDescendants() )
	{
		window.OnPushedToGameUI();
	}
}

/** Gives the player's input to the popup, the pause menu or the newest window, and back to the game if none is open. */
static void UpdateInputMode( const UKRBaseUI& baseUI )
{
	APlayerController* const Player = baseUI.GetOwningPlayer();
	const UKRGameUI* const GameUI = Cast<UKRGameUI>( &baseUI );
	if( !Player )
	{
		return;
	}
	if( GameUI && GameUI->IsPauseMenuOpen() )
	{
		// The input mode stays as the menu has set it.
		if( UKRPopupWidget* const Popup = GameUI->GetPopup() )
		{
			FocusWindow( *Popup );
		}
		else if( UWidget* const Menu = GameUI->GetWidgetFromName( TEXT( "PauseMenu" ) ) )
		{
			Menu->SetUserFocus( Player );
		}
		return;
	}
	// A separate array, so the popup can be added without changing the real stack. An interface
	// other than the game UI has no windows here, only its popup.
	TArray<UKRInteractWidget*> Open = GameUI ? GameUI->GetInteractWidgetStack() : TArray<UKRInteractWidget*>();
	if( baseUI.GetPopup() )
	{
		// Added last, so the popup counts as the newest window and gets the input mode and the
		// focus.
		Open.Add( baseUI.GetPopup() );
	}

	// The player controller counts requests to ignore input. Clearing them first lets the state be
	// built afresh, so no request of a closed window remains.
	Player->ResetIgnoreLookInput();
	Player->ResetIgnoreMoveInput();
	if( Open.IsEmpty() )
	{
		Player->SetInputMode( FInputModeGameOnly() );
		Player->SetShowMouseCursor( false );
		return;
	}
	Open.Last()->SetInputMode();
	// A window below may need the mouse or the keyboard although the newest one does not.
	for( const UKRInteractWidget* const Widget : Open )
	{
		// The second condition keeps the count at one however many windows need the mouse. If a
		// lower window uses the keyboard and the top one only the mouse, both looking and moving
		// are ignored.
		if( Widget->mUseMouse && !Player->IsLookInputIgnored() )
		{
			Player->SetIgnoreLookInput( true );
		}
		if( Widget->mUseKeyboard && !Player->IsMoveInputIgnored() )
		{
			Player->SetIgnoreMoveInput( true );
		}
	}
	FocusWindow( *Open.Last() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Windows

void UGameUIEvents::OpenInteractUI( AKRHUD* hud, TSubclassOf<UKRInteractWidget> widgetClass, UObject* interactObject )
{
	UKRGameUI* const GameUI = hud->GetGameUI();
	if( !GameUI || !widgetClass )
	{
		return;
	}
	TArray<UKRInteractWidget*> Open;
	GameUI->GetInteractWidgetsOfInteractObject( interactObject, Open );
	// Prevents a second window of exactly the same class for the same object. Another class for
	// that object may still open.
	if( !Open.ContainsByPredicate( [ widgetClass ]( const UKRInteractWidget* widget ) { return widget->GetClass() == widgetClass; } ) )
	{
		UE_CLOG( !widgetClass->IsChildOf( UMachineWindow::StaticClass() ), LogWidget, Warning,
			TEXT( "The window %s of %s does not begin its use, so it can do nothing there. Derive it from MachineWindow" ), *widgetClass->GetName(),
			*GetNameSafe( interactObject ) );
		GameUI->PushWidget( hud->RequestInteractWidget( widgetClass, interactObject ) );
	}
}

void UGameUIEvents::ToggleInteractWidget( UKRGameUI* gameUI, TSubclassOf<UKRInteractWidget> widgetToToggle, UObject* interactObject )
{
	const APlayerController* const Player = gameUI->GetOwningPlayer();
	AKRHUD* const HUD = Player ? Player->GetHUD<AKRHUD>() : nullptr;
	// The search is by class alone, so a call with a different object closes the open window
	// instead of opening another. Closing needs no HUD.
	if( UKRInteractWidget* const Open = gameUI->GetInteractWidgetOfClass( widgetToToggle ) )
	{
		gameUI->PopWidget( Open );
	}
	else if( HUD && widgetToToggle )
	{
		gameUI->PushWidget( HUD->RequestInteractWidget( widgetToToggle, interactObject ) );
	}
}

void UGameUIEvents::PushWidget( UKRGameUI* gameUI, UKRInteractWidget* widget )
{
	UPanelWidget* const Windows = FindPart<UPanelWidget>( gameUI, TEXT( "Windows" ) );
	// Refuses a widget that is already on the stack, which would otherwise be listed twice, and
	// accepts null without effect.
	if( widget && Windows && !gameUI->GetInteractWidgetStack().Contains( widget ) )
	{
		gameUI->AddInteractWidget( widget );
		Windows->AddChild( widget );
		// The default focus is set up before UpdateInputMode, which may then give the window the
		// focus.
		widget->SetupDefaultFocus();
		UpdateInputMode( *gameUI );
	}
}

bool UGameUIEvents::PopWidget( UKRGameUI* gameUI, UKRInteractWidget* widgetToRemove )
{
	// Closing a window that is not open changes nothing, and the result says so.
	if( !widgetToRemove || !gameUI->GetInteractWidgetStack().Contains( widgetToRemove ) )
	{
		return false;
	}
	// Must leave the stack before the input mode is updated, or the closed window could still
	// receive the input.
	gameUI->RemoveInteractWidget( widgetToRemove );
	widgetToRemove->RemoveFromParent();
	UpdateInputMode( *gameUI );
	return true;
}

void UGameUIEvents::PopAllWidgets( UKRGameUI* gameUI )
{
	for( UKRInteractWidget* const Widget : gameUI->GetInteractWidgetStack() )
	{
		gameUI->PopWidget( Widget );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Pause menu

bool UGameUIEvents::HandlePauseGamePressed( UKRGameUI* gameUI )
{
	// Remembered before resuming, which may close the menu. The result tells the caller whether
	// the press was used up here.
	const bool WasOpen = gameUI->IsPauseMenuOpen();
	if( WasOpen )
	{
		gameUI->ResumeGame();
	}
	return WasOpen;
}

void UGameUIEvents::ShowPauseMenu( UKRGameUI* gameUI )
{
	UKRInteractWidget* const Menu = FindPart<UKRInteractWidget>( gameUI, TEXT( "PauseMenu" ) );
	AKRPlayerController* const Player = gameUI->GetOwningPlayer<AKRPlayerController>();
	if( !Menu || !Player )
	{
		return;
	}
	Menu->SetVisibility( ESlateVisibility::Visible );
	// The menu is not on the stack of windows, but disables the player's actions as they do.
	Player->OnInteractWidgetAddedOrRemoved( Menu, true );
	Player->SetInputMode( FInputModeGameAndUI().SetWidgetToFocus( Menu->GetCachedWidget() ) );
	Player->SetShowMouseCursor( true );
	// These requests are not undone one by one: UpdateInputMode clears them once the menu no
	// longer counts as open.
	Player->SetIgnoreLookInput( true );
	Player->SetIgnoreMoveInput( true );
}

void UGameUIEvents::HidePauseMenu( UKRGameUI* gameUI )
{
	UKRInteractWidget* const Menu = FindPart<UKRInteractWidget>( gameUI, TEXT( "PauseMenu" ) );
	AKRPlayerController* const Player = gameUI->GetOwningPlayer<AKRPlayerController>();
	// The visibility check keeps the removal from being reported to the player for a menu that is
	// already hidden.
	if( Menu && Player && Menu->IsVisible() )
	{
		Menu->SetVisibility( ESlateVisibility::Collapsed );
		Player->OnInteractWidgetAddedOrRemoved( Menu, false );
	}
	// Returns the input to a window or popup that is still open, or to the game.
	UpdateInputMode( *gameUI );
}

// ---------------------------------------------------------------------------------------------------------------------
// Popups

UKRPopupWidget* UGameUIEvents::CreatePopupWidget( UKRBaseUI* baseUI, FPopupData popupData )
{
	UPanelWidget* const Popups = FindPart<UPanelWidget>( baseUI, TEXT( "Popups" ) );
	// A class that is not a popup widget is replaced by the default popup instead of being used.
	const bool HasPopupClass = popupData.PopupClass && popupData.PopupClass->IsChildOf( UKRPopupWidget::StaticClass() );
	UClass* const PopupClass = HasPopupClass ? *popupData.PopupClass : LoadClass<UKRPopupWidget>( nullptr, TEXT( "/Game/UI/Popup.Popup_C" ) );
	UKRPopupWidget* const Popup = Popups ? CreateWidget<UKRPopupWidget>( baseUI->GetOwningPlayer(), PopupClass ) : nullptr;
	if( !Popup )
	{
		return nullptr;
	}
	Popup->mInstigator = popupData.Instigator;
	// Title, body, content and buttons are optional: a popup class without one of them still
	// works.
	if( UTextBlock* const Title = FindPart<UTextBlock>( Popup, TEXT( "Title" ) ) )
	{
		Title->SetText( popupData.Title );
	}
	if( UTextBlock* const Body = FindPart<UTextBlock>( Popup, TEXT( "Body" ) ) )
	{
		Body->SetText( popupData.Body );
	}
	if( UNamedSlot* const Content = FindPart<UNamedSlot>( Popup, TEXT( "Content" ) ); Content && popupData.PopupContent )
	{
		Content->SetContent( popupData.PopupContent );
	}
	// No ID hides both buttons, the OK and cancel ID shows both, and any other ID shows only the
	// confirm button.
	const TPair<const TCHAR*, bool> Buttons[] = { { TEXT( "Confirm" ), popupData.ID != EPopupId::PID_NONE },
		{ TEXT( "Cancel" ), popupData.ID == EPopupId::PID_OK_CANCEL } };
	for( const TPair<const TCHAR*, bool>& Button : Buttons )
	{
		if( UWidget* const Widget = Popup->GetWidgetFromName( Button.Key ) )
		{
			Widget->SetVisibility( Button.Value ? ESlateVisibility::Visible : ESlateVisibility::Collapsed );
		}
	}
	Popups->AddChild( Popup );
	// Has to be stored before the update below, which asks the interface for its popup.
	baseUI->SetPopup( Popup );
	UpdateInputMode( *baseUI );
	return Popup;
}

void UGameUIEvents::ClosePopup( UKRBaseUI* baseUI )
{
	UKRPopupWidget* const Popup = baseUI->GetPopup();
	// Cleared first, so that the update no longer counts the popup as open and the window below
	// regains the input.
	baseUI->SetPopup( nullptr );
	if( Popup )
	{
		Popup->RemoveFromParent();
		UpdateInputMode( *baseUI );
	}
}

void UGameUIEvents::ShowTextNotification( UKRGameUI* gameUI, const FText& text )
{
	constexpr float SecondsShown = 10.f;
	if( UPanelWidget* const Notifications = FindPart<UPanelWidget>( gameUI, TEXT( "Notifications" ) ) )
	{
		UTextBlock* const Notification = NewObject<UTextBlock>( gameUI );
		Notification->SetText( text );
		Notifications->AddChild( Notification );
		FTimerHandle Handle;
		const auto Remove = [ Notification ] { Notification->RemoveFromParent(); };
		// Each notification has its own timer and can overlap with others. The weak binding skips
		// the removal if the text block is gone by then.
		gameUI->GetWorld()->GetTimerManager().SetTimer( Handle, FTimerDelegate::CreateWeakLambda( Notification, Remove ), SecondsShown, false );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Slots

UNamedSlot* UGameUIEvents::GetAudioMessageSlot( UKRGameUI* gameUI ) { return FindPart<UNamedSlot>( gameUI, TEXT( "AudioMessage" ) ); }

UNamedSlot* UGameUIEvents::GetTutorialInfoSlot( UKRGameUI* gameUI ) { return FindPart<UNamedSlot>( gameUI, TEXT( "TutorialInfo" ) ); }

void UGameUIEvents::AddPawnHUD( UKRGameUI* gameUI, UUserWidget* newContent )
{
	if( UNamedSlot* const PawnHUD = FindPart<UNamedSlot>( gameUI, TEXT( "PawnHUD" ) ) )
	{
		PawnHUD->SetContent( newContent );
	}
}

// Setting null as the content empties the slot.
void UGameUIEvents::RemovePawnHUD( UKRGameUI* gameUI ) { AddPawnHUD( gameUI, nullptr ); }
