#include "UI/KRGamepadCursor.h"

#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"

TSharedPtr<FKRGamepadCursor> FKRGamepadCursor::AnalogCursor;

FKRGamepadCursor::FKRGamepadCursor( float radius )
	: CursorRadius( FMath::Max( radius, 16.f ) )
{
	SetMaxSpeed( 500.f );
}

void FKRGamepadCursor::EnableAnalogCursor( APlayerController* playerController, const TSharedPtr<SWidget>& widgetToFocus )
{
	if( !playerController )
	{
		return;
	}
	if( !AnalogCursor && FSlateApplication::IsInitialized() )
	{
		constexpr float Radius = 32.f;
		AnalogCursor = MakeShared<FKRGamepadCursor>( Radius );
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
		FSlateApplication::Get().UnregisterInputPreProcessor( AnalogCursor );
		FSlateApplication::Get().SetCursorRadius( 0.f );
		AnalogCursor.Reset();
	}
	playerController->SetInputMode( FInputModeGameOnly() );
}
