/*
 * Gives widgets key bindings that are declared in class defaults, and hints that describe them.
 * NativeConstruct merges the bindings of the class and its ancestors into CachedKeybindings, which
 * both key handling and hints read. A key event arrives as preview, key down or key up and goes
 * through one filter in CallDelegateForKeyEventOfType, then to a function that is found by name. A
 * handled reply ends the search; otherwise the base class or, in a popup, a plain Handled answers.
 */
#include "UI/KRUserWidget.h"

#include "Blueprint/WidgetTree.h"
#include "Components/PanelWidget.h"
#include "Framework/Application/SlateApplication.h"
#include "GameFramework/PlayerController.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "UI/KRFocusedWidgets.h"
#include "UObject/UnrealType.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRKeybinding )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserWidget )

FKRWidgetChild::FKRWidgetChild( const UUserWidget* userWidget, FName widgetName )
	: WidgetName( widgetName )
{
	Resolve( userWidget ? userWidget->WidgetTree : nullptr );
}

UWidget* FKRWidgetChild::Resolve( const UWidgetTree* widgetTree )
{
	// Replaces the earlier result even if nothing is found, so a stale widget does not remain.
	WidgetPtr = widgetTree && !WidgetName.IsNone() ? widgetTree->FindWidget( WidgetName ) : nullptr;
	return WidgetPtr.Get();
}

void UKRUserWidget::NativeConstruct()
{
	Super::NativeConstruct();
	MergeKeybindings();
}

void UKRUserWidget::MergeKeybindings()
{
	const UKRUserWidget* const Defaults = GetClass()->GetDefaultObject<UKRUserWidget>();
	// Assigning instead of adding keeps a second construction from doubling the bindings. If the
	// defaults are ignored, CachedKeybindings keeps what it holds, and inherited bindings may
	// still be added below.
	if( !bIgnoreDefaultKeybindings )
	{
		CachedKeybindings = Defaults->Keybindings;
	}
	bool UsesParent = Defaults->bUseParentKeybindings;
	// Climbs one class at a time while the class just read asks for its parent's bindings. For C
	// derived from B derived from A, with A directly below UKRUserWidget, it reads B, then A if B
	// asks for it, and stops there.
	for( const UClass* Class = GetClass(); UsesParent && Class != StaticClass() && Class->GetSuperClass() != StaticClass(); )
	{
		Class = Class->GetSuperClass();
		const UKRUserWidget* const ParentDefaults = Class->GetDefaultObject<UKRUserWidget>();
		for( const FKRKeybinding& Inherited : ParentDefaults->Keybindings )
		{
			// The binding nearest to the widget's class wins, as it is already in the list.
			// ComboKey is not compared, so the same key and variant with another combo key counts
			// as the same binding.
			const auto IsSame = [ &Inherited ]( const FKRKeybinding& own ) { return own.Key == Inherited.Key && own.Variant == Inherited.Variant; };
			if( !CachedKeybindings.ContainsByPredicate( IsSame ) )
			{
				CachedKeybindings.Add( Inherited );
			}
		}
		UsesParent = ParentDefaults->bUseParentKeybindings;
	}
}

UKRUserWidget* UKRUserWidget::FromSlateWidget( const TSharedRef<SWidget>& widget ) { return Cast<UKRUserWidget>( GetUserWidgetOf( widget ) ); }

UWidgetTree* UKRUserWidget::GetWidgetTree( const UWidget* widget )
{
	const UWidget* Top = widget;
	while( Top && Top->GetParent() )
	{
		Top = Top->GetParent();
	}
	// The root widget of a tree has that tree as its outer, which is why the climb goes to the top
	// first.
	return Top ? Cast<UWidgetTree>( Top->GetOuter() ) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Keys

FReply UKRUserWidget::NativeOnPreviewKeyDown( const FGeometry& geometry, const FKeyEvent& keyEvent )
{
	const FReply Reply = CallDelegateForKeyEventOfType( keyEvent, EKRKeyHintDelegateType::Preview );
	return Reply.IsEventHandled() ? Reply : Super::NativeOnPreviewKeyDown( geometry, keyEvent );
}

/** Returns whether the key moves the focus. */
static bool IsNavigationKey( const FKeyEvent& keyEvent )
{
	return FSlateApplication::IsInitialized() && FSlateApplication::Get().GetNavigationDirectionFromKey( keyEvent ) != EUINavigation::Invalid;
}

FReply UKRUserWidget::NativeOnKeyDown( const FGeometry& geometry, const FKeyEvent& keyEvent )
{
	const FReply Reply = CallDelegateForKeyEventOfType( keyEvent, EKRKeyHintDelegateType::KeyDown );
	if( Reply.IsEventHandled() )
	{
		return Reply;
	}
	// A popup swallows keys that no binding has handled, so they do not reach the widgets around
	// it. Navigation keys still pass, or the focus could not move.
	return bIsPopup && !IsNavigationKey( keyEvent ) ? FReply::Handled() : Super::NativeOnKeyDown( geometry, keyEvent );
}

FReply UKRUserWidget::NativeOnKeyUp( const FGeometry& geometry, const FKeyEvent& keyEvent )
{
	const FReply Reply = CallDelegateForKeyEventOfType( keyEvent, EKRKeyHintDelegateType::KeyUp );
	if( Reply.IsEventHandled() )
	{
		return Reply;
	}
	return bIsPopup && !IsNavigationKey( keyEvent ) ? FReply::Handled() : Super::NativeOnKeyUp( geometry, keyEvent );
}

bool UKRUserWidget::IsFocusConditionMet( const FKRKeybinding& keybinding, const FKey& key ) const
{
	const FName Name = keybinding.FocusWidget.WidgetName;
	const UWidgetTree* const Tree = Name.IsNone() ? nullptr : GetWidgetTree( GetRootWidget() );
	UWidget* const FocusWidget = Tree ? Tree->FindWidget( Name ) : nullptr;
	// A binding without a focus widget, or with a name that the tree does not contain, is not
	// restricted.
	if( !FocusWidget || FocusWidget->HasKeyboardFocus() || FocusWidget->HasFocusedDescendants() )
	{
		return true;
	}
	// With this method, being visible is enough and the focus may be elsewhere.
	if( keybinding.HasEvaluationMethod( EKeybindingEvaluationMethod::UseFocusWidgetVisibility ) && UKRBlueprintFunctionLibrary::IsReallyVisible( FocusWidget ) )
	{
		return true;
	}
	UE_LOG( LogUI, Log, TEXT( "[%s] Ignore matching key %s (<%s> invisible or not in focus path)" ), *GetName(), *key.GetDisplayName().ToString(),
		*FocusWidget->GetName() );
	return false;
}

static bool IsDPadKey( const FKey& key )
{
	return key == EKeys::Gamepad_DPad_Up || key == EKeys::Gamepad_DPad_Down || key == EKeys::Gamepad_DPad_Left || key == EKeys::Gamepad_DPad_Right;
}

FReply UKRUserWidget::CallDelegateForKeyEventOfType( const FKeyEvent& keyEvent, EKRKeyHintDelegateType type )
{
	const FKey Key = keyEvent.GetKey();
	const auto IsHeld = [ this ]( const FKey& key ) { return UKRBlueprintFunctionLibrary::GetKeyState( GetOwningPlayer(), key ); };

	// A callback may remove the widget, but not its keybindings.
	const TArray<FKRKeybinding> Bindings = CachedKeybindings;
	for( const FKRKeybinding& Binding : Bindings )
	{
		const bool UsesPreview = Binding.HasEvaluationMethod( EKeybindingEvaluationMethod::UsePreviewEvent );
		const bool AllowsRepeat = Binding.HasEvaluationMethod( EKeybindingEvaluationMethod::AllowKeyRepeat );
		const bool IsLongPress = Binding.Variant == EKRKeyHintVariant::LongPress;
		// Long presses are left out while a tap is being replayed, so that the key's other
		// bindings can take it.
		if( ( IsReplayingTap() && IsLongPress ) || !Binding.Key.IsValid() || Binding.Key != Key )
		{
			continue;
		}
		// A binding answers to either the preview or the key down event, so one press does not
		// call it twice. Key up passes for both kinds.
		if( ( type == EKRKeyHintDelegateType::KeyDown && UsesPreview ) || ( type == EKRKeyHintDelegateType::Preview && !UsesPreview ) )
		{
			continue;
		}
		if( type == EKRKeyHintDelegateType::Preview && IsDPadKey( Key ) )
		{
			// A held D-pad key would otherwise go on as navigation, so the repeat is consumed even
			// though the callback does not run.
			if( Binding.ComboKey.IsValid() && keyEvent.IsRepeat() && !AllowsRepeat )
			{
				return FReply::Handled();
			}
			// While a trigger is held, D-pad keys belong to combos. With Up and LeftTrigger+Up
			// both bound, the plain Up steps aside.
			if( !Binding.ComboKey.IsValid() && ( IsHeld( EKeys::Gamepad_LeftTrigger ) || IsHeld( EKeys::Gamepad_RightTrigger ) ) )
			{
				continue;
			}
		}
		// These conditions apply to key up as well: the combo key must still be held when the main
		// key is released.
		if( ( keyEvent.IsRepeat() && !AllowsRepeat ) || ( Binding.ComboKey.IsValid() && !IsHeld( Binding.ComboKey ) ) || !IsFocusConditionMet( Binding, Key ) )
		{
			continue;
		}
		// The key is consumed without calling anything, and later bindings of the same key are not
		// reached.
		if( type == EKRKeyHintDelegateType::KeyDown && IsLongPress )
		{
			return FReply::Handled();
		}
		const FReply Reply = CallKeybindingDelegate( Binding, type );
		// An unhandled reply lets the next binding of the same key try.
		if( Reply.IsEventHandled() )
		{
			return Reply;
		}
	}
	return FReply::Unhandled();
}

/** Returns the widget's function of this name if it takes nothing and returns an FEventReply. */
static UFunction* FindKeyCallback( const UObject& widget, FName name )
{
	UFunction* const Function = widget.FindFunction( name );
	// NumParms includes the return value, so 1 means no arguments. The signature must match
	// because the delegate is bound by name and reads an FEventReply from the call.
	const FStructProperty* const Result = Function && Function->NumParms == 1 ? CastField<FStructProperty>( Function->GetReturnProperty() ) : nullptr;
	return Result && Result->Struct == FEventReply::StaticStruct() ? Function : nullptr;
}

FReply UKRUserWidget::CallKeybindingDelegate( const FKRKeybinding& keybinding, EKRKeyHintDelegateType type )
{
	// Key up has a callback of its own; preview and key down share the other.
	const FName Name = type == EKRKeyHintDelegateType::KeyUp ? keybinding.OnKeyUpCallback : keybinding.Callback;
	if( type == EKRKeyHintDelegateType::Details || Name.IsNone() )
	{
		return FReply::Unhandled();
	}
	if( !FindKeyCallback( *this, Name ) )
	{
		UE_LOG( LogUI, Warning, TEXT( "Delegate %s not found in KRUserWidget %s." ), *Name.ToString(), *GetName() );
		return FReply::Unhandled();
	}
	FKRKeyHintDelegate Delegate;
	Delegate.BindUFunction( this, Name );
	return Delegate.Execute().NativeReply;
}

// ---------------------------------------------------------------------------------------------------------------------
// Hints

void UKRUserWidget::GetKeyHints_Implementation( FName hintTag, TArray<FKRKeyHint>& out_keyHints )
{
	// Without controller UI the array is left as it came.
	if( UKRBlueprintFunctionLibrary::ShouldShowControllerUI() )
	{
		CollectKeyHints( hintTag, out_keyHints );
	}
}

void UKRUserWidget::CollectKeyHints( FName hintTag, TArray<FKRKeyHint>& out_keyHints )
{
	for( const FKRKeybinding& Binding : CachedKeybindings )
	{
		// The tag must match exactly: asking with None returns the untagged hints, not every hint.
		if( !Binding.Key.IsValid() || Binding.HintText.IsEmpty() || Binding.HintTag != hintTag )
		{
			continue;
		}
		FKRKeyHint Hint{ Binding.Key, Binding.ComboKey, Binding.HintText, Binding.Variant, Binding.OverrideHintImageTag };
		if( !Binding.DetailsCallback.IsNone() )
		{
			// A hint whose details function is missing is dropped with a warning, not shown
			// without its details.
			if( !FindFunction( Binding.DetailsCallback ) )
			{
				UE_LOG( LogGame, Warning, TEXT( "DetailsCallback %s not found in UObject %s." ), *Binding.DetailsCallback.ToString(), *GetName() );
				continue;
			}
			FKROnKeyBindingDetails Details;
			Details.BindUFunction( this, Binding.DetailsCallback );
			// The details function sees the finished hint and can veto it by returning false.
			if( !Details.Execute( Hint ) )
			{
				continue;
			}
		}
		out_keyHints.Add( Hint );
	}
}
