#pragma once

#include "GameplayTagContainer.h"
#include "InputCoreTypes.h"
#include "UObject/WeakObjectPtr.h"
#include "KRKeybinding.generated.h"

class UUserWidget;
class UWidget;
class UWidgetTree;

/** The kinds of event for which a keybinding names a function. */
UENUM( BlueprintType )
enum class EKRKeyHintDelegateType : uint8
{
	Preview,
	KeyDown,
	KeyUp,
	Details,
};

/** How a key is pressed for a keybinding. */
UENUM( BlueprintType )
enum class EKRKeyHintVariant : uint8
{
	Default,
	/** Only changes how the hint looks. */
	Hold,
	/** The key must be held for a second. */
	LongPress,
};

/** The bits of FKRKeybinding::EvaluationMethod. */
UENUM( meta = ( Bitflags, UseEnumValuesAsMaskValuesInEditor = "true" ) )
enum class EKeybindingEvaluationMethod : uint8
{
	/** The key is offered before any widget inside this one sees it. */
	UsePreviewEvent = 1,
	/** It is enough that the focus widget is visible. */
	UseFocusWidgetVisibility = 2,
	AllowKeyRepeat = 4,
};

/** The bits of FKRFocusHighlight::HighlightMethod. */
UENUM( meta = ( Bitflags, UseEnumValuesAsMaskValuesInEditor = "true" ) )
enum class EFocusHighlightMethod : uint8
{
	SetVisibility = 1,
	SetColorAndOpacity = 2,
	SetBorderColor = 4,
	SetTextColor = 8,
};

/** Names a widget in a user widget's tree. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRWidgetChild
{
	GENERATED_BODY()

	FKRWidgetChild() = default;
	FKRWidgetChild( const UUserWidget* userWidget, FName widgetName );

	/** Finds the widget in the tree, and caches it. Returns null if the tree is null or has no such widget. */
	UWidget* Resolve( const UWidgetTree* widgetTree );

	UPROPERTY( EditAnywhere, Category = "Widget" )
	FName WidgetName;

	UPROPERTY( Transient )
	TWeakObjectPtr<UWidget> WidgetPtr;
};

/** Ties a key to functions of a user widget. A callback takes nothing and returns an FEventReply. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRKeybinding
{
	GENERATED_BODY()

	bool HasEvaluationMethod( EKeybindingEvaluationMethod method ) const { return ( EvaluationMethod & int32( method ) ) != 0; }

	/** A keybinding with an invalid key is ignored. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FKey Key;

	/** If it is valid, this key must be held too. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FKey ComboKey;

	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	EKRKeyHintVariant Variant = EKRKeyHintVariant::Default;

	/** Without a text, the keybinding has no hint. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FText HintText;

	/** The hint bar that shows the hint. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FName HintTag;

	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FGameplayTag OverrideHintImageTag;

	/** If it is named, the keybinding works only while this child, or a widget inside it, has the focus. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FKRWidgetChild FocusWidget;

	UPROPERTY( EditAnywhere, Category = "Keybinding", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.EKeybindingEvaluationMethod" ) )
	int32 EvaluationMethod = 0;

	/** Called when the key goes down and, for a long press, when it has been held long enough. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FName Callback;

	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FName OnKeyUpCallback;

	/** A function that takes a reference to the keybinding's FKRKeyHint, which it may change, and returns whether to show the hint. */
	UPROPERTY( EditAnywhere, Category = "Keybinding" )
	FName DetailsCallback;
};

/** What a hint bar shows of a keybinding. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRKeyHint
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	FKey Key;

	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	FKey ComboKey;

	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	FText HintText;

	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	EKRKeyHintVariant Variant = EKRKeyHintVariant::Default;

	UPROPERTY( BlueprintReadWrite, Category = "Key Hint" )
	FGameplayTag OverrideHintTag;
};

/** Changes the look of one child while another one has the focus. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRFocusHighlight
{
	GENERATED_BODY()

	bool HasMethod( EFocusHighlightMethod method ) const { return ( HighlightMethod & int32( method ) ) != 0; }

	UPROPERTY( EditAnywhere, Category = "Focus" )
	FKRWidgetChild FocusWidget;

	UPROPERTY( EditAnywhere, Category = "Focus" )
	FKRWidgetChild HighlightWidget;

	UPROPERTY( EditAnywhere, Category = "Focus", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.EFocusHighlightMethod" ) )
	int32 HighlightMethod = 0;
};
