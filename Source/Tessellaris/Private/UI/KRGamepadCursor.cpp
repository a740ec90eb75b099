/*
 * Lets a gamepad move the mouse cursor through one Slate input preprocessor that is shared by all
 * callers. EnableAnalogCursor creates and registers it on first use, and DisableAnalogCursor
 * unregisters and drops it; each also switches the given controller's input mode.
 */
#include "UI/KRGamepadCursor.h"

#include "Framework/Application/SlateApplication.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/PlayerController.h"

TSharedPtr<FKRGamepadCursor> FKRGamepadCursor::AnalogCursor;

FKRGamepadCursor::FKRGamepadCursor( const APlayerController& playerController, float radius )
	: LocalPlayer( playerController.GetLocalPlayer() )
	, CursorRadius( FMath::Max( radius, 16.f ) )
{
	SetMaxSpeed( 500.f );
}

ULocalPlayer* FKRGamepadCursor::GetLocalPlayer() const { return LocalPlayer.Get(); }

void FKRGamepadCursor::EnableAnalogCursor( APlayerController* playerController, const TSharedPtr<SWidget>& widgetToFocus )
{
	if( !playerController )
	{
		return;
	}
	// A second call finds the cursor in place and only sets the input mode, so the cursor keeps
	// the local player it was created for.
	if( !AnalogCursor && FSlateApplication::IsInitialized() )
	{
		constexpr float Radius = 32.f;
		AnalogCursor = MakeShared<FKRGamepadCursor>( *playerController, Radius );
		AnalogCursor->SetMode( AnalogCursorMode::Direct );
		FSlateApplication::Get().RegisterInputPreProcessor( AnalogCursor );
		FSlateApplication::Get().SetCursorRadius( Radius );
	}
	playerController->SetInputMode( FInputModeGameAndUI().SetWidgetToFocus( widgetToFocus ).SetLockMouseToViewportBehavior( EMouseLockMode::LockOnCapture ) );
}

void FKRGamepadCursor::DisableAnalogCursor( APlayerController* playerController )
{
	if( !playerController )
	{
		return;
	}
	if( AnalogCursor && FSlateApplication::IsInitialized() )
	{
		// Slate holds its own reference, so resetting the pointer alone would leave the cursor
		// processing input.
		FSlateApplication::Get().UnregisterInputPreProcessor( AnalogCursor );
		FSlateApplication::Get().SetCursorRadius( 0.f );
		AnalogCursor.Reset();
	}
	playerController->SetInputMode( FInputModeGameOnly() );
}
