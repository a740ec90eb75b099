/*
 * Decides which input the widget keeps and which still reaches the player. SetInputMode sets the
 * look and move locks, the cursor and the engine's input mode, and for a widget with mouse or
 * keyboard goes on to PassThroughKeybindings. That sorts the player's action mappings in two:
 * blocked actions get a consuming handler that only logs, the others a copy of the player's
 * binding on the widget. Both kinds are remembered by name, so that repeated calls do not bind
 * them twice.
 */
#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Components/InputComponent.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerInput.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "UI/KRGamepadCursor.h"
#include "UI/KRInteractWidget.h"

void UKRInteractWidget::SetInputMode_Implementation()
{
	UpdateIgnoreLookInput();
	UpdateIgnoreMoveInput();

	APlayerController* const Player = GetOwningPlayer();
	if( mUseGamepadCursor && !UKRBlueprintFunctionLibrary::ShouldShowControllerUI() )
	{
		FKRGamepadCursor::EnableAnalogCursor( Player, nullptr );
	}
	if( !Player )
	{
		return;
	}
	Player->SetShowMouseCursor( mUseMouse );
	if( mUseMouse || mUseKeyboard )
	{
		// The stored default focus widget is read here, so it has to be chosen before this call to
		// take effect. The last argument keeps the pressed keys from being flushed.
		UWidgetBlueprintLibrary::SetInputMode_GameAndUIEx( Player, mDefaultFocusWidget, mMouseLockMode, mHideCursorDuringCapture, false );
		PassThroughKeybindings();
	}
	else
	{
		UWidgetBlueprintLibrary::SetInputMode_GameOnly( Player, false );
	}
}

void UKRInteractWidget::UpdateIgnoreLookInput_Implementation()
{
	APlayerController* const Player = GetOwningPlayer();
	if( !Player )
	{
		UE_LOG( LogWidget, Warning, TEXT( "%s::UpdateIgnoreLookInput has no valid player owner." ), *GetName() );
	}
	else if( mUseMouse )
	{
		// The engine counts these requests, so repeated calls add up. The reset below clears the
		// whole count, including requests made elsewhere.
		Player->SetIgnoreLookInput( true );
	}
	else
	{
		Player->ResetIgnoreLookInput();
	}
}

void UKRInteractWidget::UpdateIgnoreMoveInput_Implementation()
{
	APlayerController* const Player = GetOwningPlayer();
	if( !Player )
	{
		UE_LOG( LogWidget, Warning, TEXT( "%s::UpdateIgnoreMoveInput has no valid player owner." ), *GetName() );
	}
	else if( mUseKeyboard )
	{
		Player->SetIgnoreMoveInput( true );
	}
	else
	{
		Player->ResetIgnoreMoveInput();
	}
}

void UKRInteractWidget::OnConsume() { UE_LOG( LogWidget, Log, TEXT( "%s::OnConsume consumed input." ), *GetName() ); }

void UKRInteractWidget::PassThroughKeybindings()
{
	const APlayerController* const Player = GetOwningPlayer();
	if( !Player || !Player->PlayerInput )
	{
		return;
	}
	// Without an input component there are no bindings left from before, so the remembered names
	// are dropped and the actions bound anew.
	if( !InputComponent )
	{
		mConsumedActions.Reset();
		mCopiedActions.Reset();
	}
	for( int32 Shortcut = 1; mListenForShortcutPressed && Shortcut <= 10; ++Shortcut )
	{
		// Adds Shortcut1 to Shortcut10. AddUnique keeps the list from growing when the input mode
		// is set again.
		mInputToPassThrough.AddUnique( FName( *FString::Printf( TEXT( "Shortcut%d" ), Shortcut ) ) );
	}

	const TArray<FInputActionKeyMapping>& Mappings = Player->PlayerInput->ActionMappings;
	// The keys are collected in a pass of their own, because an action that passes may come later
	// in the list than another on the same key.
	TSet<FKey> PassedKeys;
	for( const FInputActionKeyMapping& Mapping : Mappings )
	{
		if( mInputToPassThrough.Contains( Mapping.ActionName ) )
		{
			PassedKeys.Add( Mapping.Key );
		}
	}

	static const FName PauseGame( TEXT( "PauseGame" ) );
	for( const FInputActionKeyMapping& Mapping : Mappings )
	{
		const FName Action = Mapping.ActionName;
		// An action is consumed only if neither its name nor its key is passed through. If one key
		// serves a listed action and an unlisted one, both get through. PauseGame is exempt so
		// that the game can still be paused.
		if( !mInputToPassThrough.Contains( Action ) && !PassedKeys.Contains( Mapping.Key ) && Action != PauseGame )
		{
			UE_LOG( LogWidget, Log, TEXT( "%s::SetInputMode will consume action '%s' bound to key '%s'" ), *GetName(), *Action.ToString(),
				*Mapping.Key.GetDisplayName().ToString() );
			if( !mConsumedActions.Contains( Action ) )
			{
				mConsumedActions.Add( Action );
				ConsumeAction( Action );
			}
			continue;
		}
		// Matters for PauseGame, whose key the first pass may not have collected: later mappings
		// on that key then pass too.
		PassedKeys.Add( Mapping.Key );
		UE_LOG( LogWidget, Log, TEXT( "%s::SetInputMode will not consume input '%s'" ), *GetName(), *Action.ToString() );
		// With a second copy, one press would call the handler twice.
		if( !mCopiedActions.Contains( Action ) && CopyPlayerBinding( *Player, Action ) )
		{
			// Remembered only after a binding was found, so an action the player has not bound yet
			// is tried again next time.
			mCopiedActions.Add( Action );
		}
	}
}

void UKRInteractWidget::ConsumeAction( FName action )
{
	FOnInputAction Callback;
	Callback.BindDynamic( this, &UKRInteractWidget::OnConsume );
	// All three events need a handler, since one left out would still reach the player's own
	// bindings.
	for( const EInputEvent Event : { IE_Pressed, IE_Released, IE_DoubleClick } )
	{
		ListenForInputAction( action, Event, true, Callback );
	}
}

bool UKRInteractWidget::CopyPlayerBinding( const APlayerController& player, FName action )
{
	for( int32 Index = 0; player.InputComponent && Index < player.InputComponent->GetNumActionBindings(); ++Index )
	{
		const FInputActionBinding& Binding = player.InputComponent->GetActionBinding( Index );
		if( Binding.GetActionName() != action )
		{
			continue;
		}
		UE_LOG( LogWidget, Log, TEXT( "%s::SetInputMode will copy input '%s'" ), *GetName(), *action.ToString() );
		if( !InputComponent )
		{
			// The component is created only when there is something to bind.
			InitializeInputComponent();
		}
		if( InputComponent )
		{
			FInputActionBinding Copy( action, Binding.KeyEvent );
			// Consuming keeps the player's original binding from answering the same press as well.
			Copy.bConsumeInput = true;
			Copy.bExecuteWhenPaused = false;
			Copy.ActionDelegate = Binding.ActionDelegate;
			InputComponent->AddActionBinding( Copy );
		}
		return true;
	}
	return false;
}
