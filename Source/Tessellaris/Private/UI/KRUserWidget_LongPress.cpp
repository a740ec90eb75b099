/*
 * Lets one key carry both a short and a long press. A key down that has a long-press binding is
 * held back and starts a timer; if the timer runs out, the binding's delegate is called, and if
 * the key comes up first, the key is replayed as a normal press. The map of timers and the replay
 * flag are shared by all widgets.
 */
#include "Engine/World.h"
#include "Framework/Application/SlateApplication.h"
#include "KRBlueprintFunctionLibrary.h"
#include "UI/KRFocusedWidgets.h"
#include "TimerManager.h"
#include "UI/KRUserWidget.h"

namespace
{
	struct FLongPress
	{
		FTimerHandle Timer;
		/** The world whose timer manager has the timer. */
		TWeakObjectPtr<UWorld> World;

		void Cancel()
		{
			if( UWorld* const TimerWorld = World.Get() )
			{
				TimerWorld->GetTimerManager().ClearTimer( Timer );
			}
		}
	};

	/** The running long presses of all widgets, by key name. */
	TMap<FName, FLongPress> LongPressTimers;

	/** Whether a short press is being replayed, for which the long presses are blind. */
	bool bSimulatingKeyEvents = false;
}

bool UKRUserWidget::IsReplayingTap() { return bSimulatingKeyEvents; }

const FKRKeybinding* UKRUserWidget::FindLongPress( const FKey& key ) const
{
	return CachedKeybindings.FindByPredicate(
		[ &key ]( const FKRKeybinding& binding ) { return binding.Key == key && binding.Variant == EKRKeyHintVariant::LongPress; } );
}

bool UKRUserWidget::PreprocessKeyDownEvent( const FKeyEvent& keyEvent )
{
	if( bSimulatingKeyEvents )
	{
		return false;
	}
	for( UUserWidget* const Focused : FindFocusedUserWidgets() )
	{
		UKRUserWidget* const Widget = Cast<UKRUserWidget>( Focused );
		if( !Widget )
		{
			continue;
		}
		if( const FKRKeybinding* const Binding = Widget->FindLongPress( keyEvent.GetKey() ) )
		{
			// Repeats of a held key are swallowed too, but must not restart the timer, or it would
			// never run out.
			if( !keyEvent.IsRepeat() )
			{
				Widget->BeginLongPress( *Binding );
			}
			return true;
		}
		// A popup ends the search, so widgets after it in the list don't get the key.
		if( Widget->bIsPopup )
		{
			return false;
		}
	}
	return false;
}

bool UKRUserWidget::PreprocessKeyUpEvent( UWorld* world, const FKeyEvent& keyEvent )
{
	FLongPress Press;
	// An entry still in the map means that the timer hasn't run out. After a long press or a
	// cancellation there is none, and nothing is replayed.
	if( bSimulatingKeyEvents || !LongPressTimers.RemoveAndCopyValue( keyEvent.GetKey().GetFName(), Press ) )
	{
		return false;
	}
	Press.Cancel();
	// Without the guard, the simulated key down would be held back as a new long press.
	const TGuardValue<bool> Replay( bSimulatingKeyEvents, true );
	UKRBlueprintFunctionLibrary::SimulateKeyDownEvent( keyEvent );
	UKRBlueprintFunctionLibrary::SimulateKeyUpEvent( keyEvent );
	return true;
}

void UKRUserWidget::BeginLongPress( const FKRKeybinding& keybinding )
{
	UWorld* const World = GetWorld();
	if( !World )
	{
		return;
	}
	FLongPress& Press = LongPressTimers.FindOrAdd( keybinding.Key.GetFName() );
	// An earlier timer of the same key may belong to another world, so it is cleared there before
	// World is overwritten.
	Press.Cancel();
	Press.World = World;
	World->GetTimerManager().SetTimer(
		Press.Timer, FTimerDelegate::CreateWeakLambda( this, [ this, keybinding ] { OnLongPressTimer( keybinding ); } ), GetLongPressSeconds(), false );
}

bool UKRUserWidget::IsLongPressPending( const FKey& key ) { return LongPressTimers.Contains( key.GetFName() ); }

void UKRUserWidget::CancelLongPresses()
{
	for( TPair<FName, FLongPress>& Press : LongPressTimers )
	{
		Press.Value.Cancel();
	}
	LongPressTimers.Empty();
}

void UKRUserWidget::OnLongPressTimer( const FKRKeybinding& keybinding )
{
	// Removed before the delegate runs, so that releasing the key later isn't taken for a short
	// press.
	LongPressTimers.Remove( keybinding.Key.GetFName() );
	CallKeybindingDelegate( keybinding, EKRKeyHintDelegateType::KeyDown );
}
