#pragma once

#include "Blueprint/UserWidget.h"
#include "UI/KRKeybinding.h"
#include "KRButtonHintBar.generated.h"

class UEnhancedInputLocalPlayerSubsystem;
class UInputAction;

/** Where a hint bar finds its hints. */
UENUM( BlueprintType )
enum class EKRButtonHintBarMode : uint8
{
	/** The keybindings of the focused widget and of the widgets around it. */
	FocusPath,
	/** mButtonHints, with the keys of the player's input mappings. */
	EnhancedInput,
	/** The keybindings of the widgets around the bar. */
	WidgetPath,
};

/** A hint that content describes by itself. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRButtonHintDescription
{
	GENERATED_BODY()

	/** Its key on a game controller is shown if Key is not valid. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Button Hint" )
	TObjectPtr<UInputAction> InputAction;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Button Hint" )
	FKey Key;

	/** A key that has to be held too. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Button Hint" )
	FKey ComboKey;

	/** Names the picture that is shown instead of the key. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Button Hint" )
	FGameplayTag OverrideHintTag;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Button Hint" )
	FText HintText;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Button Hint" )
	EKRKeyHintVariant Variant = EKRKeyHintVariant::Default;
};

/**
 * A strip of hints that tells the player what the keys do. Content draws mCurrentKeyHints.
 *
 * The mode at the construction decides when the bar updates itself. In the mode WidgetPath, only content updates it.
 */
UCLASS()
class TESSELLARIS_API UKRButtonHintBar : public UUserWidget
{
	GENERATED_BODY()

public:
	void NativeConstruct() override;

	/** Replaces mButtonHints, and shows them. In another mode than EnhancedInput, the next update replaces them again. */
	UFUNCTION( BlueprintCallable, Category = "Button Hint" )
	void UpdateButtonHints( const TArray<FKRButtonHintDescription>& buttonHints );
	/** Does nothing in another mode than WidgetPath. */
	UFUNCTION( BlueprintCallable, Category = "Button Hint" )
	void UpdateKeyHintsFromWidgetPath();

	/** Called when mCurrentKeyHints has been replaced. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Button Hint" )
	void OnKeyHintsUpdated();

	/** Shows the hints of the focused widget. */
	UFUNCTION()
	void HandleKeyHintsChanged();
	UFUNCTION()
	void HandleEnhancedInputMappingsRebuilt() { UpdateKeyHintsFromEnhancedInput(); }

	UPROPERTY( EditAnywhere, Category = "Button Hint" )
	TArray<FKRButtonHintDescription> mButtonHints;

	UPROPERTY( BlueprintReadOnly, Category = "Button Hint" )
	TArray<FKRKeyHint> mCurrentKeyHints;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Button Hint" )
	EKRButtonHintBarMode mMode = EKRButtonHintBarMode::FocusPath;

	/** Selects the keybindings that the bar shows. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Button Hint" )
	FName mHintTag;

private:
	/** Returns null without an owning player. */
	UEnhancedInputLocalPlayerSubsystem* GetEnhancedInputSubsystem() const;
	void UpdateKeyHintsFromEnhancedInput();
	/** Collects the hints from the innermost widget outwards, up to the first popup. The innermost one wins a key. */
	void UpdateKeyHintsFromFocusPath( const FWidgetPath& widgetPath );
	void UpdateKeyHintsFromPathTo( const TSharedPtr<SWidget>& widget );
	/** The focus has its new place only when this is over, so the bar updates itself at the next tick. */
	void HandleSlateFocusChanging( const FFocusEvent& focusEvent, const FWeakWidgetPath& oldPath, const TSharedPtr<SWidget>& oldWidget,
		const FWidgetPath& newPath, const TSharedPtr<SWidget>& newWidget );
	void UpdateAtNextTick();
};
