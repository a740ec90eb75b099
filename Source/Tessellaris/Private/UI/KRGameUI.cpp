/*
 * Forms the root of the game's interface for one player, tying together interact widgets, the
 * pause menu, onboarding, the factory clipboard and dragging with a controller. Interact widgets
 * are kept in mInteractWidgetStack in the order they were added, and the player controller hears
 * of each addition and removal. Several methods do the native part and then call an event of
 * similar name that carries the presentation. SetupDelegates runs on construction, and pooled
 * widgets go with the Slate resources.
 */
#include "UI/KRGameUI.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/NamedSlot.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRWhenReady.h"
#include "Player/KRPlayerController.h"
#include "Progression/KROnboardingStep.h"
#include "Progression/KRTutorialIntroManager.h"
#include "UI/KRAudioMessage.h"
#include "UI/KRControllerDragWidget.h"
#include "UI/KRHUD.h"
#include "UI/KRPopupWidget.h"
#include "WheeledVehicles/KRDriveablePawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGameUI )

UKRGameUI::UKRGameUI()
	: mUserWidgetPool( *this )
{}

// Walks from the world to the HUD of the first local player and gives null as soon as one link is
// missing, so callers have to test the result.
UKRGameUI* UKRGameUI::GetOfLocalPlayer( const UWorld* world )
{
	const UGameInstance* const GameInstance = world ? world->GetGameInstance() : nullptr;
	const APlayerController* const Player = GameInstance ? GameInstance->GetFirstLocalPlayerController( world ) : nullptr;
	const AKRHUD* const HUD = Player ? Player->GetHUD<AKRHUD>() : nullptr;
	return HUD ? HUD->GetGameUI() : nullptr;
}

void UKRGameUI::NativeConstruct()
{
	Super::NativeConstruct();
	SetupDelegates();
}

void UKRGameUI::NativeTick( const FGeometry& geometry, float deltaTime )
{
	HandlePendingMessages( deltaTime );
	Super::NativeTick( geometry, deltaTime );
}

void UKRGameUI::ReleaseSlateResources( bool releaseChildren )
{
	Super::ReleaseSlateResources( releaseChildren );
	mUserWidgetPool.ResetPool();
}

FReply UKRGameUI::NativeOnPreviewMouseButtonDown( const FGeometry& geometry, const FPointerEvent& mouseEvent )
{
	mOnMouseButtonDown.Broadcast( geometry, mouseEvent );
	// The preview event comes before the widgets beneath get the click. Unhandled lets it travel
	// on to them, so listeners can watch clicks without swallowing them.
	return FReply::Unhandled();
}

AKRCharacterPlayer* UKRGameUI::GetKRCharacter() const
{
	APawn* const Pawn = GetOwningPlayerPawn();
	// While driving, the owned pawn is the vehicle, so the character has to be taken from its
	// driver.
	const AKRDriveablePawn* const Vehicle = Cast<AKRDriveablePawn>( Pawn );
	return Vehicle ? Vehicle->GetDriver() : Cast<AKRCharacterPlayer>( Pawn );
}

// ---------------------------------------------------------------------------------------------------------------------
// Interact widgets

void UKRGameUI::PopAllWidgets_Implementation() {}

void UKRGameUI::AddInteractWidget_Implementation( UKRInteractWidget* widgetToAdd )
{
	if( !widgetToAdd )
	{
		return;
	}
	// The others are popped before the new widget joins the stack; the other way round it could be
	// popped with them.
	if( !widgetToAdd->GetSupportsStacking() )
	{
		PopAllWidgets();
	}
	mInteractWidgetStack.Add( widgetToAdd );
	// The controller is told after the stack has changed, here and in RemoveInteractWidget, so it
	// finds the new state if it looks.
	if( AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>() )
	{
		Player->OnInteractWidgetAddedOrRemoved( widgetToAdd, true );
	}
}

void UKRGameUI::RemoveInteractWidget( UKRInteractWidget* widgetToRemove )
{
	if( !widgetToRemove )
	{
		return;
	}
	mInteractWidgetStack.Remove( widgetToRemove );
	if( AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>() )
	{
		Player->OnInteractWidgetAddedOrRemoved( widgetToRemove, false );
	}
}

void UKRGameUI::OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added )
{
	if( added )
	{
		// A widget reported open twice is listed once, so a single removal is enough to take it
		// out.
		mOpenInteractWidgets.AddUnique( widget );
	}
	else
	{
		mOpenInteractWidgets.Remove( widget );
	}
}

UKRInteractWidget* UKRGameUI::GetInteractWidgetOfClass( TSubclassOf<UKRInteractWidget> interactWidgetClass ) const
{
	// The search starts at the oldest entry, so of several matching widgets the one added first is
	// returned. A null class matches nothing.
	for( UKRInteractWidget* const Widget : mInteractWidgetStack )
	{
		if( Widget && interactWidgetClass && Widget->IsA( interactWidgetClass ) )
		{
			return Widget;
		}
	}
	return nullptr;
}

void UKRGameUI::GetInteractWidgetsOfInteractObject( const UObject* InteractObject, TArray<UKRInteractWidget*>& OutInteractWidgets ) const
{
	// Matches are appended and the array is not emptied first, so a caller that reuses it must
	// clear it.
	for( UKRInteractWidget* const Widget : mInteractWidgetStack )
	{
		if( Widget && Widget->mInteractObject == InteractObject )
		{
			OutInteractWidgets.Add( Widget );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Pause menu

void UKRGameUI::Native_HandlePauseGamePressed()
{
	// The event may take the key press for itself; returning true ends the handling here.
	if( HandlePauseGamePressed() )
	{
		return;
	}
	const bool UsesController = UKRBlueprintFunctionLibrary::ShouldShowControllerUI() && UKRBlueprintFunctionLibrary::IsUsingController( this );
	// The active popup is considered only when no interact widget is open.
	UKRInteractWidget* const OpenWidget = GetOldestInteractWidget() ? GetOldestInteractWidget() : mActivePopup.Get();
	// With mouse and keyboard, the key goes to the open widget and the pause menu stays shut. With
	// a controller, an open widget does not stop the pause menu; the build gun is put away
	// instead.
	if( !UsesController && OpenWidget )
	{
		OpenWidget->OnEscapePressed();
		return;
	}
	if( AKRCharacterPlayer* const Character = UsesController ? GetKRCharacter() : nullptr )
	{
		Character->UnequipBuildGun();
	}
	mIsPauseMenuOpen = true;
	OnPauseGame();
	if( APlayerController* const Player = GetOwningPlayer() )
	{
		// Keys held while the menu opens may be released into the menu, and the player would
		// otherwise go on seeing them as pressed.
		Player->FlushPressedKeys();
	}
}

void UKRGameUI::ResumeGame()
{
	mIsPauseMenuOpen = false;
	if( APlayerController* const Player = GetOwningPlayer() )
	{
		Player->SetInputMode( FInputModeGameOnly() );
		Player->SetShowMouseCursor( false );
	}
	// The event comes last, so it can still change the input mode or the cursor set above.
	OnResumeGame();
}

// ---------------------------------------------------------------------------------------------------------------------
// Onboarding and the factory clipboard

void UKRGameUI::SetupDelegates()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRTutorialIntroManager& tutorial )
		{
			// NativeConstruct can run again for the same widget; adding uniquely keeps one
			// binding, and so one call for each step.
			tutorial.mOnOnboardingStepUpdated.AddUniqueDynamic( this, &UKRGameUI::Native_OnOnboardingStepUpdated );
			// A step that became current before the binding would not be announced again, so it is
			// passed on here.
			Native_OnOnboardingStepUpdated( tutorial.GetCurrentOnboardingStep() );
		} );
}

void UKRGameUI::Native_OnOnboardingStepUpdated( UKROnboardingStep* currentOnboardingStep )
{
	// Having no step, or a step without a title, leaves the display as it was rather than clearing
	// it.
	if( currentOnboardingStep && !currentOnboardingStep->Title.IsEmpty() )
	{
		OnOnboardingStepUpdated( currentOnboardingStep );
	}
}

void UKRGameUI::Native_OnFactoryClipboardCopied( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings )
{
	OnFactoryClipboardCopied( interactObject, factoryClipboardSettings );
	// Only the oldest interact widget hears of the copy, after this widget's own event; pasting
	// works the same way.
	if( UKRInteractWidget* const Widget = GetOldestInteractWidget() )
	{
		Widget->OnFactoryClipboardCopied( interactObject, factoryClipboardSettings );
	}
}

void UKRGameUI::Native_OnFactoryClipboardPasted( UObject* interactObject, UKRFactoryClipboardSettings* factoryClipboardSettings )
{
	OnFactoryClipboardPasted( interactObject, factoryClipboardSettings );
	if( UKRInteractWidget* const Widget = GetOldestInteractWidget() )
	{
		Widget->OnFactoryClipboardPasted( interactObject, factoryClipboardSettings );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Widgets for others

UUserWidget* UKRGameUI::RequestWidget( TSubclassOf<UUserWidget> widgetClass ) { return mUserWidgetPool.GetOrCreateInstance<UUserWidget>( widgetClass ); }

// False keeps the Slate side of the widget, so the pool can hand it out again without rebuilding
// it.
void UKRGameUI::ReleaseWidget( UUserWidget* widgetToRelease ) { mUserWidgetPool.Release( widgetToRelease, false ); }

void UKRGameUI::SetControllerDragWidget( UKRControllerDragWidget* widget )
{
	// Setting the same widget again must not end and restart its drag, nor notify the listeners.
	if( widget == mControllerDragWidget )
	{
		return;
	}
	// The old drag ends before the new one starts. Passing null just ends the current drag, and
	// listeners then receive null.
	if( UKRControllerDragWidget* const Old = mControllerDragWidget )
	{
		Old->DragEnded();
		Old->RemoveFromParent();
	}
	mControllerDragWidget = widget;
	if( widget )
	{
		widget->DragStarted();
	}
	mControllerDragWidgetChanged.Broadcast( widget );
}
