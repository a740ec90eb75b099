/*
 * Collects the key hints that a bar shows, from a source that depends on mMode. In EnhancedInput
 * mode they come from mButtonHints and the keys mapped to their actions; in FocusPath mode from
 * the widgets on the path to the focused widget; in WidgetPath mode from the path to the bar
 * itself, when UpdateKeyHintsFromWidgetPath is called. Either way the result replaces
 * mCurrentKeyHints as a whole, and OnKeyHintsUpdated follows.
 */
#include "UI/KRButtonHintBar.h"

#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "EnhancedInputSubsystems.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "InputAction.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"
#include "Player/KRLocalPlayer.h"
#include "TimerManager.h"
#include "UI/KRUserWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRButtonHintBar )

void UKRButtonHintBar::NativeConstruct()
{
	Super::NativeConstruct();
	if( mMode == EKRButtonHintBarMode::EnhancedInput )
	{
		if( UEnhancedInputLocalPlayerSubsystem* const Input = GetEnhancedInputSubsystem() )
		{
			Input->ControlMappingsRebuiltDelegate.AddUniqueDynamic( this, &UKRButtonHintBar::HandleEnhancedInputMappingsRebuilt );
		}
		UpdateKeyHintsFromEnhancedInput();
	}
	else if( mMode == EKRButtonHintBarMode::FocusPath )
	{
		FSlateApplication::FOnFocusChanging& OnFocusChanging = FSlateApplication::Get().OnFocusChanging();
		// NativeConstruct can run again for the same widget, and AddUObject would then bind a
		// second time.
		OnFocusChanging.RemoveAll( this );
		OnFocusChanging.AddUObject( this, &UKRButtonHintBar::HandleSlateFocusChanging );
		if( UKRGameInstance* const GameInstance = GetWorld() ? GetWorld()->GetGameInstance<UKRGameInstance>() : nullptr )
		{
			GameInstance->mOnKeyHintsChanged.AddUniqueDynamic( this, &UKRButtonHintBar::HandleKeyHintsChanged );
		}
		UpdateAtNextTick();
	}
}

void UKRButtonHintBar::UpdateAtNextTick()
{
	if( const APlayerController* const Player = GetOwningPlayer() )
	{
		Player->GetWorldTimerManager().SetTimerForNextTick( this, &UKRButtonHintBar::HandleKeyHintsChanged );
	}
}

void UKRButtonHintBar::HandleSlateFocusChanging( const FFocusEvent& focusEvent, const FWeakWidgetPath& oldPath, const TSharedPtr<SWidget>& oldWidget,
	const FWidgetPath& newPath, const TSharedPtr<SWidget>& newWidget )
{
	// The event comes before the new focus is in place, so the focused widget is read one tick
	// later.
	UpdateAtNextTick();
}

// ---------------------------------------------------------------------------------------------------------------------
// Hints of content

UEnhancedInputLocalPlayerSubsystem* UKRButtonHintBar::GetEnhancedInputSubsystem() const
{
	const UKRLocalPlayer* const Player = Cast<UKRLocalPlayer>( GetOwningLocalPlayer() );
	return Player ? Player->GetSubsystem<UEnhancedInputLocalPlayerSubsystem>() : nullptr;
}

void UKRButtonHintBar::UpdateButtonHints( const TArray<FKRButtonHintDescription>& buttonHints )
{
	mButtonHints = buttonHints;
	// Only a warning: the hints are still set and shown once, but outside this mode nothing here
	// listens for rebuilt mappings.
	UE_CLOG( mMode != EKRButtonHintBarMode::EnhancedInput, LogGame, Warning,
		TEXT( "ButtonHintBar not in EnhancedInput mode! ButtonHintBar will not get updated automatically when MappingContexts change!" ) );
	UpdateKeyHintsFromEnhancedInput();
}

void UKRButtonHintBar::UpdateKeyHintsFromEnhancedInput()
{
	const UEnhancedInputLocalPlayerSubsystem* const Input = GetEnhancedInputSubsystem();
	// Without the subsystem, the hints shown so far stay.
	if( !Input )
	{
		return;
	}
	TArray<FKRKeyHint> Hints;
	for( const FKRButtonHintDescription& Description : mButtonHints )
	{
		FKey Key = Description.Key;
		// A key set in the description wins over the action. Otherwise the first gamepad key is
		// taken, so an action mapped to keyboard keys alone gets no hint.
		if( !Key.IsValid() )
		{
			const TArray<FKey> Keys = Input->QueryKeysMappedToAction( Description.InputAction );
			const FKey* const GamepadKey = Keys.FindByPredicate( []( const FKey& each ) { return each.IsGamepadKey(); } );
			Key = GamepadKey ? *GamepadKey : FKey();
		}
		if( Key.IsValid() )
		{
			Hints.Add( { Key, Description.ComboKey, Description.HintText, Description.Variant, Description.OverrideHintTag } );
		}
	}
	mCurrentKeyHints = MoveTemp( Hints );
	OnKeyHintsUpdated();
}

// ---------------------------------------------------------------------------------------------------------------------
// Hints of keybindings

void UKRButtonHintBar::UpdateKeyHintsFromPathTo( const TSharedPtr<SWidget>& widget )
{
	FWidgetPath Path;
	// With no widget, or one that is not in a window, the old hints stay.
	if( widget && FSlateApplication::Get().FindPathToWidget( widget.ToSharedRef(), Path ) )
	{
		UpdateKeyHintsFromFocusPath( Path );
	}
}

void UKRButtonHintBar::HandleKeyHintsChanged()
{
	// Slate's Get must not be called once the application has shut down.
	if( FSlateApplication::IsInitialized() )
	{
		UpdateKeyHintsFromPathTo( FSlateApplication::Get().GetUserFocusedWidget( 0 ) );
	}
}

void UKRButtonHintBar::UpdateKeyHintsFromWidgetPath()
{
	if( mMode == EKRButtonHintBarMode::WidgetPath && FSlateApplication::IsInitialized() )
	{
		UpdateKeyHintsFromPathTo( GetCachedWidget() );
	}
}

void UKRButtonHintBar::UpdateKeyHintsFromFocusPath( const FWidgetPath& widgetPath )
{
	TArray<FKRKeyHint> Hints;
	TSet<TPair<FName, EKRKeyHintVariant>> TakenKeys;
	// Runs from the innermost widget outwards, so that the widget nearest to the focus has the
	// first claim on a key.
	for( int32 Index = widgetPath.Widgets.Num() - 1; Index >= 0; --Index )
	{
		UKRUserWidget* const Widget = UKRUserWidget::FromSlateWidget( widgetPath.Widgets[ Index ].Widget );
		if( !Widget )
		{
			continue;
		}
		TArray<FKRKeyHint> WidgetHints;
		Widget->GetKeyHints( mHintTag, WidgetHints );
		for( const FKRKeyHint& Hint : WidgetHints )
		{
			bool IsTaken = false;
			// If a button and its window both give a hint for the same key and variant, only the
			// button's is kept. With different variants, both are.
			TakenKeys.Add( { Hint.Key.GetFName(), Hint.Variant }, &IsTaken );
			if( !IsTaken )
			{
				Hints.Add( Hint );
			}
		}
		// A popup hides what lies behind it, so the widgets further out are left out. Its own
		// hints are already added.
		if( Widget->IsPopup() )
		{
			break;
		}
	}
	mCurrentKeyHints = MoveTemp( Hints );
	OnKeyHintsUpdated();
}
