#include "UI/KRUserWidget.h"

#include "Blueprint/WidgetTree.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "TimerManager.h"
#include "UObject/UnrealType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRKeybinding)
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRUserWidget)

/** The timers of the pending long presses of all widgets, by key name. */
static TMap<FName, FTimerHandle> LongPressTimers;

FEventReply UKRUserWidget::CallKeybindingDelegate( const FKRKeybinding& keybinding, EKRKeyHintDelegateType type )
{
	const FName Name = type == EKRKeyHintDelegateType::KeyUp ? keybinding.OnKeyUpCallback : keybinding.Callback;
	UFunction* const Function = type == EKRKeyHintDelegateType::Details || Name.IsNone() ? nullptr : FindFunction( Name );
	const FStructProperty* const Result = Function && Function->NumParms == 1 ? CastField<FStructProperty>( Function->GetReturnProperty() ) : nullptr;

	FEventReply Reply;
	if( Result && Result->Struct == FEventReply::StaticStruct() )
	{
		ProcessEvent( Function, &Reply );
	}
	return Reply;
}

void UKRUserWidget::BeginLongPress( const FKRKeybinding& keybinding )
{
	GetWorld()->GetTimerManager().SetTimer( LongPressTimers.FindOrAdd( keybinding.Key.GetFName() ),
		FTimerDelegate::CreateWeakLambda( this, [ this, keybinding ] { OnLongPressTimer( keybinding ); } ), GetLongPressSeconds(), false );
}

bool UKRUserWidget::IsLongPressPending( const FKey& key ) { return LongPressTimers.Contains( key.GetFName() ); }

void UKRUserWidget::OnLongPressTimer( const FKRKeybinding& keybinding )
{
	LongPressTimers.Remove( keybinding.Key.GetFName() );
	CallKeybindingDelegate( keybinding, EKRKeyHintDelegateType::KeyDown );
}

void UKRUserWidget::NativeOnFocusChanging( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent )
{
	Super::NativeOnFocusChanging( previousPath, newPath, focusEvent );
	if( UKRBlueprintFunctionLibrary::ShouldShowControllerUI() )
	{
		ForwardFocusChange( previousPath, newPath, focusEvent );
		HandleFocusChange( previousPath, newPath, focusEvent );
	}
}

void UKRUserWidget::ForwardFocusChange( const FWeakWidgetPath& previousPath, const FWidgetPath& newPath, const FFocusEvent& focusEvent ) const
{
	if( !WidgetTree )
	{
		return;
	}
	WidgetTree->ForEachWidgetAndDescendants(
		[ & ]( UWidget* widget )
		{
			if( UKRUserWidget* const UserWidget = Cast<UKRUserWidget>( widget ) )
			{
				UserWidget->HandleFocusChange( previousPath, newPath, focusEvent );
			}
		} );
}
