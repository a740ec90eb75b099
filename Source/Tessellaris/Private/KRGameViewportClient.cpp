/*
 * Extends the engine's viewport client in four places: it feeds the significance manager with the
 * player's position on each tick, gives a widget the keyboard focus when a navigation key finds
 * none, releases held keys when the window loses focus, and sends the fullscreen command through
 * the game's own settings.
 */
#include "KRGameViewportClient.h"

#include "Blueprint/UserWidget.h"
#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Kismet/GameplayStatics.h"
#include "Rendering/KRSignificanceManager.h"
#include "Settings/KRGameUserSettings.h"
#include "UObject/UObjectIterator.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameViewportClient )

void UKRGameViewportClient::Tick( float DeltaTime )
{
	Super::Tick( DeltaTime );
	UWorld* const World = GetWorld();
	UKRSignificanceManager* const Manager = World ? UKRBlueprintFunctionLibrary::GetSignificanceManager( World ) : nullptr;
	// A disabled manager leaves Pawn null, as does a player without a pawn, and the update is then
	// skipped for this frame.
	const APawn* const Pawn = Manager && Manager->mIsEnabled ? UGameplayStatics::GetPlayerPawn( World, 0 ) : nullptr;
	if( IsValid( Pawn ) )
	{
		const FTransform Viewpoint = Pawn->GetActorTransform();
		// Set before Update, so that Update works with the time of this frame.
		Manager->mLastFrameDeltaTime = DeltaTime;
		Manager->Update( MakeArrayView( &Viewpoint, 1 ) );
	}
}

bool UKRGameViewportClient::InputKey( const FInputKeyEventArgs& EventArgs )
{
	if( Super::InputKey( EventArgs ) )
	{
		return true;
	}
	if( !FSlateApplication::IsInitialized() )
	{
		return false;
	}
	FSlateApplication& Slate = FSlateApplication::Get();
	const TSharedPtr<SWidget> Focused = Slate.GetKeyboardFocusedWidget();
	// With no menu in focus, the focus usually lies on the game viewport itself, whose type is
	// SViewport. It therefore counts as no widget.
	const bool HasWidgetFocus = Focused && Focused->GetType() != TEXT( "SViewport" );
	if( HasWidgetFocus || Slate.GetNavigationDirectionFromKey( FKeyEvent( EventArgs.Key ) ) == EUINavigation::Invalid )
	{
		return false;
	}
	for( TObjectIterator<UUserWidget> It; It; ++It )
	{
		// The iterator visits all user widgets in memory, including templates that are never on
		// screen.
		if( !It->IsTemplate() && It->IsFocusable() && It->IsVisible() )
		{
			It->SetKeyboardFocus();
			// Setting the focus can fail without an error, so the result is checked and the next
			// widget is tried.
			if( It->HasKeyboardFocus() )
			{
				return true;
			}
		}
	}
	return false;
}

void UKRGameViewportClient::LostFocus( FViewport* InViewport )
{
	const UWorld* const World = GetWorld();
	// After a switch to another window, the release of a held key goes there, and the key would
	// stay pressed here. If the window is still in front, the focus has only moved within the game
	// and the keys are kept.
	if( !World || World->bIsTearingDown || InViewport->IsForegroundWindow() )
	{
		return;
	}
	for( FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It )
	{
		if( APlayerController* const Controller = It->Get() )
		{
			Controller->FlushPressedKeys();
		}
	}
}

bool UKRGameViewportClient::HandleToggleFullscreenCommand()
{
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->ToggleFullscreenMode();
	}
	// Reports the command as handled, even when there was no settings object.
	return true;
}
