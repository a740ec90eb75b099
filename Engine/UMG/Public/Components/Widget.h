#pragma once

#include "Blueprint/WidgetNavigation.h"
#include "Components/SlateWrapperTypes.h"
#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "Widgets/SWidget.h"
#include "Widget.generated.h"

class APlayerController;
class ULocalPlayer;
class UPanelSlot;
class UPanelWidget;

/** Creates the widget that shows a text, such as an option of a combo box. Returns null for the default one. */
DECLARE_DYNAMIC_DELEGATE_RetVal_OneParam(UWidget*, FGenerateWidgetForString, FString, Item);

/**
 * A part of the user interface.
 *
 * The widget that does the drawing, its Slate widget, exists from TakeWidget on, for as long as somebody holds it.
 */
UCLASS(Abstract, BlueprintType, Blueprintable)
class UMG_API UWidget : public UObject
{
	GENERATED_BODY()

public:
	/** The place of the widget in its panel; null if it is in none. */
	UPROPERTY(Transient, BlueprintReadOnly, Category=Layout)
	TObjectPtr<UPanelSlot> Slot;

	/** Returns the panel that holds the widget; null for the root of a widget tree. */
	UFUNCTION(BlueprintPure, Category=Widget)
	UPanelWidget* GetParent() const;
	UFUNCTION(BlueprintCallable, Category=Widget)
	virtual void RemoveFromParent();

	UFUNCTION(BlueprintPure, Category=Widget)
	ESlateVisibility GetVisibility() const { return Visibility; }
	UFUNCTION(BlueprintCallable, Category=Widget)
	virtual void SetVisibility(ESlateVisibility InVisibility);
	/** Returns whether the widget is constructed and drawn, whatever is around it. */
	UFUNCTION(BlueprintPure, Category=Widget)
	bool IsVisible() const;
	UFUNCTION(BlueprintPure, Category=Widget)
	bool GetIsEnabled() const { return bIsEnabled; }
	UFUNCTION(BlueprintCallable, Category=Widget)
	virtual void SetIsEnabled(bool bInIsEnabled);
	void SetRenderScale(FVector2D Scale) { RenderScale = Scale; }
	/** From 0, which is invisible, to 1. */
	UFUNCTION(BlueprintPure, Category=Widget)
	float GetRenderOpacity() const { return RenderOpacity; }
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetRenderOpacity(float InOpacity) { RenderOpacity = InOpacity; }

	/** Returns the controller of the player that the user widget around this one was created for; null if there is none. */
	virtual APlayerController* GetOwningPlayer() const;
	template<class T> T* GetOwningPlayer() const { return Cast<T>(GetOwningPlayer()); }
	virtual ULocalPlayer* GetOwningLocalPlayer() const;

	// --- The Slate widget ---

	/** Returns the Slate widget, and builds it if there is none. */
	TSharedRef<SWidget> TakeWidget();
	/** Returns null unless the widget is constructed. */
	TSharedPtr<SWidget> GetCachedWidget() const { return MyWidget.Pin(); }
	UFUNCTION(BlueprintPure, Category=Widget)
	bool IsConstructed() const { return MyWidget.IsValid(); }
	/** Releases the widgets that RebuildWidget has created. Called when the user widget around this one has left the screen. */
	virtual void ReleaseSlateResources(bool bReleaseChildren) {}
	/** Applies the properties to the Slate widget. */
	virtual void SynchronizeProperties();

	const FGeometry& GetTickSpaceGeometry() const;
	UFUNCTION(BlueprintPure, Category=Widget)
	const FGeometry& GetCachedGeometry() const { return GetTickSpaceGeometry(); }
	const FGeometry& GetPaintSpaceGeometry() const { return GetTickSpaceGeometry(); }

	// --- Focus. Only a constructed widget can have it ---

	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetKeyboardFocus();
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetUserFocus(APlayerController* PlayerController);
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetFocus() { SetKeyboardFocus(); }
	UFUNCTION(BlueprintPure, Category=Widget)
	bool HasKeyboardFocus() const;
	/** Returns whether a widget inside this one has the focus. */
	UFUNCTION(BlueprintPure, Category=Widget)
	bool HasFocusedDescendants() const;

	// --- Navigation: what happens when a key would move the focus out of the widget ---

	/** Sets a rule that needs neither a widget nor a delegate. */
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetNavigationRuleBase(EUINavigation Direction, EUINavigationRule Rule);
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetNavigationRuleExplicit(EUINavigation Direction, UWidget* InWidget);
	/** Asks the delegate only if the focus finds nothing inside the widget. */
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetNavigationRuleCustomBoundary(EUINavigation Direction, FCustomWidgetNavigationDelegate InCustomDelegate);

	/** Null until a rule is set. */
	UPROPERTY(Instanced, EditAnywhere, Category=Navigation)
	TObjectPtr<UWidgetNavigation> Navigation;

	static EVisibility ConvertSerializedVisibilityToRuntime(ESlateVisibility Input);

protected:
	virtual TSharedRef<SWidget> RebuildWidget();
	/** Called when the Slate widget has been built. */
	virtual void OnWidgetRebuilt() {}

	/** Makes a plain Slate widget. A widget that can have the focus takes part in keyboard navigation. */
	static TSharedRef<SWidget> MakeSlateShell(FName Type, bool bCanHaveFocus = false);

private:
	void SetNavigationRule(EUINavigation Direction, const FWidgetNavigationData& Data);
	/** Gives the navigation rules to the Slate widget. */
	void BuildNavigation();

	TWeakPtr<SWidget> MyWidget;
	FVector2D RenderScale = FVector2D(1, 1);
	float RenderOpacity = 1.f;

	UPROPERTY(EditAnywhere, Category=Behavior)
	ESlateVisibility Visibility = ESlateVisibility::Visible;

	UPROPERTY(EditAnywhere, Category=Behavior)
	bool bIsEnabled = true;
};
