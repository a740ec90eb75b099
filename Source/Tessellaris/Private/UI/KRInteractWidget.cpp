/*
 * Runs the life of an interaction widget: delayed initialisation, a custom tick, the default
 * focus, and the actions on the object it was opened for. Construction starts a check that repeats
 * from tick to tick until the widget may be initialised. The default focus widget is searched by
 * class and stored, not focused at once; setting the input mode uses it later. Timers and input
 * bindings are released on destruction.
 */
#include "UI/KRInteractWidget.h"

#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "Input/KRInputLibrary.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "TimerManager.h"
#include "UI/KRFocusableWidget.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRTitleButton.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRInteractWidget )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTitleButton )

void UKRInteractWidget::NativeConstruct()
{
	Super::NativeConstruct();
	// Without an owning player neither the initialisation nor the custom tick is started.
	if( !GetOwningPlayer() )
	{
		UE_LOG( LogWidget, Log, TEXT( "%s:GetOwningPlayer() was nullptr." ), *GetName() );
		return;
	}
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	Timers.SetTimerForNextTick( FTimerDelegate::CreateUObject( this, &UKRInteractWidget::NativeTestAndQueueInit ) );
	if( mCustomTickRate > 0.f )
	{
		// The callback receives the configured period, not the time really passed. The weak lambda
		// does not run once the widget is gone.
		Timers.SetTimer(
			mCustomTickTimerHandle, FTimerDelegate::CreateWeakLambda( this, [ this ] { OnCustomTick( mCustomTickRate ); } ), mCustomTickRate, true );
		// Otherwise the first call comes after one full period.
		if( mCallCustomTickOnConstruct )
		{
			OnCustomTick( mCustomTickRate );
		}
	}
}

void UKRInteractWidget::NativeDestruct()
{
	if( GetOwningPlayer() )
	{
		// Clearing a handle that was never set does no harm, so the tick rate need not be checked.
		GetWorld()->GetTimerManager().ClearTimer( mCustomTickTimerHandle );
	}
	if( mClearBindingsOnDestruct )
	{
		UKRInputLibrary::ClearBindingsForWidget( this );
	}
	Super::NativeDestruct();
}

// ---------------------------------------------------------------------------------------------------------------------
// Initialisation

void UKRInteractWidget::NativeTestAndQueueInit()
{
	// Tries again each tick, without a limit, until NativeCanCallInit agrees. Init then follows
	// one tick later, so it runs two ticks after construction at the earliest.
	GetWorld()->GetTimerManager().SetTimerForNextTick(
		FTimerDelegate::CreateUObject( this, NativeCanCallInit() ? &UKRInteractWidget::Native_Init : &UKRInteractWidget::NativeTestAndQueueInit ) );
}

void UKRInteractWidget::Native_Init()
{
	// The widget may have lost its parent during the tick of waiting. Init is then skipped and not
	// queued again from here.
	if( GetParent() )
	{
		Init();
	}
}

void UKRInteractWidget::Init_Implementation() {}

// ---------------------------------------------------------------------------------------------------------------------
// Focus

void UKRInteractWidget::ChooseDefaultFocusWidget( TSubclassOf<UUserWidget> widgetClass, const TCHAR* kind )
{
	TArray<UUserWidget*> Candidates;
	// The search covers the world's widgets of this class, nested ones included, and is not
	// limited to children of this widget.
	UWidgetBlueprintLibrary::GetAllWidgetsOfClass( this, Candidates, widgetClass, false );
	for( UUserWidget* const Candidate : Candidates )
	{
		const TSharedPtr<SWidget> SlateWidget = Candidate->GetCachedWidget();
		// A candidate must be in a parent and have its Slate widget built. The first such one is
		// taken; if there is none, the stored focus widget stays as it was.
		if( Candidate->GetParent() && SlateWidget )
		{
			UE_CLOG( widgetClass == UKRTitleButton::StaticClass(), LogWidget, Log, TEXT( "#######setting focus to a button with internal state %s" ),
				*SlateWidget->ToString() );
			SetDefaultFocusWidget( Candidate );
			return;
		}
		UE_LOG( LogWidget, Log, TEXT( "Can't use %s for focus %s" ), kind, *GetFullNameSafe( Candidate ) );
	}
}

void UKRInteractWidget::SetupDefaultFocus_Implementation()
{
	// The search handles user widgets only, so another class, or none, falls back to title
	// buttons.
	if( mDefaultFocusWidgetClass && mDefaultFocusWidgetClass->IsChildOf( UUserWidget::StaticClass() ) )
	{
		ChooseDefaultFocusWidget( *mDefaultFocusWidgetClass, TEXT( "widget" ) );
	}
	else
	{
		ChooseDefaultFocusWidget( UKRTitleButton::StaticClass(), TEXT( "button" ) );
	}
}

void UKRInteractWidget::SetDefaultFocusWidget( UWidget* focusWidget )
{
	const TSharedPtr<SWidget> SlateWidget = focusWidget ? focusWidget->GetCachedWidget() : nullptr;
	if( !SlateWidget )
	{
		UE_LOG( LogWidget, Log, TEXT( "Widget has no internal state %s" ), *GetFullNameSafe( focusWidget ) );
		if( UWorld* const World = GetWorld() )
		{
			// Null also ends up here. The retry runs the search by class again and does not
			// remember the widget that was passed in.
			World->GetTimerManager().SetTimerForNextTick( FTimerDelegate::CreateWeakLambda( this, [ this ] { SetupDefaultFocus(); } ) );
		}
	}
	else if( SlateWidget->SupportsKeyboardFocus() )
	{
		// Only stored here; SetInputMode hands it to the player controller as the widget to focus.
		mDefaultFocusWidget = focusWidget;
	}
	else
	{
		UE_LOG( LogWidget, Warning, TEXT( "%s: Trying to set the default focus widget with a widget that isn't focusable: %s" ), *GetName(),
			*focusWidget->GetName() );
	}
}

// Focus goes to the owning player's user, and stays where it is if no suitable widget is found.
void UKRInteractWidget::OnPushedToGameUI()
{
	if( UWidget* const WidgetToFocus = UKRBlueprintFunctionLibrary::FindWidgetToFocus( this, EKRFocusReason::Navigation ) )
	{
		UE_LOG( LogWidget, Log, TEXT( "OnPushedToGameUI [%s] - widgetToFocus %s" ), *GetName(), *GetFullNameSafe( WidgetToFocus ) );
		WidgetToFocus->SetUserFocus( GetOwningPlayer() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// What the widget was opened for

void UKRInteractWidget::OnEscapePressed_Implementation()
{
	const APlayerController* const Player = GetOwningPlayer();
	const AKRHUD* const HUD = Player ? Player->GetHUD<AKRHUD>() : nullptr;
	if( HUD && HUD->GetGameUI() )
	{
		// Closes the whole stack of the game UI, not just this widget.
		HUD->GetGameUI()->PopAllWidgets();
	}
}

void UKRInteractWidget::CopyFactoryClipboard()
{
	const APlayerController* const Player = GetOwningPlayer();
	AKRPlayerState* const State = Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr;
	// Without an owning player, a player state of this class or an object to interact with, the
	// call does nothing. Pasting follows the same rule.
	if( State && mInteractObject )
	{
		State->CopyFactoryClipboard( mInteractObject );
	}
}

void UKRInteractWidget::PasteFactoryClipboard()
{
	const APlayerController* const Player = GetOwningPlayer();
	AKRPlayerState* const State = Player ? Player->GetPlayerState<AKRPlayerState>() : nullptr;
	if( State && mInteractObject )
	{
		State->PasteFactoryClipboard( mInteractObject );
	}
}
