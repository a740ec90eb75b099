/*
 * Keeps a player's photo mode screen in step with the photo mode flag of the controller.
 * UpdatePhotoScreen compares the flag with the screen that GetPhotoScreen finds, then removes or
 * creates one, and does nothing when the two already agree. No pointer to the screen is stored
 * here; it is searched for on each call.
 */
#include "PhotoEvents.h"

#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCharacterPlayer.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "UI/KRPhotoModeWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( PhotoEvents )

UKRPhotoModeWidget* UPhotoEvents::GetPhotoScreen( AKRPlayerController* controller )
{
	TArray<UUserWidget*> Screens;
	// The last argument limits the search to widgets that sit in the viewport themselves, so a
	// screen removed from its parent is no longer found.
	UWidgetBlueprintLibrary::GetAllWidgetsOfClass( controller, Screens, UKRPhotoModeWidget::StaticClass(), true );
	// Several local players can each have a screen, so the owner decides.
	UUserWidget** const Own = Screens.FindByPredicate( [ controller ]( const UUserWidget* screen ) { return screen->GetOwningPlayer() == controller; } );
	return Own ? CastChecked<UKRPhotoModeWidget>( *Own ) : nullptr;
}

void UPhotoEvents::UpdatePhotoScreen( AKRPlayerController* controller )
{
	UKRPhotoModeWidget* const Screen = GetPhotoScreen( controller );
	if( Screen && !controller->GetIsPhotoMode() )
	{
		// Asked first because the call is a toggle, which must run only while the cursor shows.
		if( controller->ShouldShowMouseCursor() )
		{
			Screen->ToggleMouseControl();
		}
		if( AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( controller->GetControlledCharacter() );
			Character && Character->GetCinematicCameraComponent() )
		{
			Character->Photo_SetAdvancedPhotoMode( false );
		}
		Screen->RemoveFromParent();
	}
	else if( !Screen && controller->GetIsPhotoMode() && controller->GetLocalPlayer() )
	{
		CreateWidget<UKRPhotoModeWidget>( controller, LoadClass<UKRPhotoModeWidget>( nullptr, TEXT( "/Game/UI/PhotoMode.PhotoMode_C" ) ) )->AddToViewport();
	}
}

void UPhotoEvents::ToggleInstructions( AKRPlayerController* controller )
{
	const UKRPhotoModeWidget* const Screen = GetPhotoScreen( controller );
	if( UWidget* const Instructions = Screen ? Screen->GetWidgetFromName( TEXT( "Instructions" ) ) : nullptr )
	{
		Instructions->SetVisibility( Instructions->IsVisible() ? ESlateVisibility::Collapsed : ESlateVisibility::Visible );
	}
}

void UPhotoEvents::TakePhoto( UKRPhotoModeWidget* screen )
{
	const APlayerController* const Player = screen->GetOwningPlayer();
	if( const APlayerCameraManager* const Camera = Player ? Player->PlayerCameraManager.Get() : nullptr )
	{
		UE_LOG( LogUI, Display, TEXT( "%s takes a picture from %s, looking to %s." ), *GetNameSafe( Player->GetPawn() ),
			*Camera->GetCameraLocation().ToString(), *Camera->GetCameraRotation().ToString() );
	}
}
