/*
 * Binds callbacks to keys on an input component and toggles a player between looking around and
 * using the mouse cursor.
 */
#include "UI/KRWidgetInput.h"

#include "Blueprint/UserWidget.h"
#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Components/InputComponent.h"
#include "GameFramework/PlayerController.h"

void KRWidgetInput::ListenForKey( UInputComponent& input, const FInputChord& chord, EInputEvent inputEvent, bool consume, const FOnInputAction& callback )
{
	FInputKeyBinding Binding( chord, inputEvent );
	Binding.bConsumeInput = consume;
	// Bound weakly to the component, so the callback isn't run once that is destroyed.
	Binding.KeyDelegate.GetDelegateForManualSet().BindWeakLambda( &input, [ callback ] { callback.ExecuteIfBound(); } );
	input.KeyBindings.Add( Binding );
}

void KRWidgetInput::ToggleMouseControl( UUserWidget& widget )
{
	APlayerController* const Player = widget.GetOwningPlayer();
	if( !Player )
	{
		return;
	}
	// The cursor's present state decides the direction, so no flag of its own is needed.
	// SetIgnoreLookInput counts its calls, which is why turning on and off must alternate.
	const bool ShowsCursor = !Player->ShouldShowMouseCursor();
	Player->SetShowMouseCursor( ShowsCursor );
	Player->SetIgnoreLookInput( ShowsCursor );
	if( ShowsCursor )
	{
		UWidgetBlueprintLibrary::SetInputMode_GameAndUIEx( Player, &widget, EMouseLockMode::DoNotLock, true, false );
	}
	else
	{
		UWidgetBlueprintLibrary::SetInputMode_GameOnly( Player, false );
	}
}
