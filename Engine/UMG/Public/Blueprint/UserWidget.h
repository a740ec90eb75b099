#pragma once

#include "Components/Widget.h"
#include "Engine/EngineBaseTypes.h"
#include "Input/Events.h"
#include "Templates/SubclassOf.h"
#include "UObject/Class.h"
#include "UserWidget.generated.h"

class APawn;
class UInputComponent;
class ULocalPlayer;
class UUserWidgetExtension;
class UWidgetTree;

DECLARE_DYNAMIC_DELEGATE(FOnInputAction);

/**
 * A piece of user interface that content designs. The [Component] sections of its class are its widgets: one without Parent= is the root, and the
 * others go into the panel that they name. A native property with the name and class of a widget gets it.
 *
 * The widget is constructed when it is put on the screen, and destructed when it is taken off. It is ticked in each frame in which it is visible.
 */
UCLASS(Abstract, BlueprintType, Blueprintable)
class UMG_API UUserWidget : public UWidget
{
	GENERATED_BODY()

public:
	/** Makes the widget tree. CreateWidget calls this. Returns false if that has been done. */
	virtual bool Initialize();
	virtual UWorld* GetWorld() const override;
	virtual APlayerController* GetOwningPlayer() const override;
	template<class T> T* GetOwningPlayer() const { return Cast<T>(GetOwningPlayer()); }
	virtual ULocalPlayer* GetOwningLocalPlayer() const override;
	void SetOwningLocalPlayer(ULocalPlayer* LocalPlayer);
	UFUNCTION(BlueprintPure, Category=Player)
	APawn* GetOwningPlayerPawn() const;

	/** Puts the widget over the game. Does nothing without a window. */
	UFUNCTION(BlueprintCallable, Category="User Interface")
	void AddToViewport(int32 ZOrder = 0);
	/** Adds the widget to the screen of its player. Returns false if it has no player. */
	UFUNCTION(BlueprintCallable, Category="User Interface")
	bool AddToPlayerScreen(int32 ZOrder = 0);
	UFUNCTION(BlueprintPure, Category="User Interface")
	bool IsInViewport() const;
	virtual void RemoveFromParent() override;
	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

	/** Returns the widget of this name in the widget tree, or null. */
	UWidget* GetWidgetFromName(const FName& Name) const;
	UWidget* GetRootWidget() const;

	bool IsFocusable() const { return bIsFocusable; }
	void SetIsFocusable(bool InIsFocusable) { bIsFocusable = InIsFocusable; }
	FLinearColor GetColorAndOpacity() const { return ColorAndOpacity; }
	void SetColorAndOpacity(FLinearColor InColorAndOpacity) { ColorAndOpacity = InColorAndOpacity; }

	/** Returns null if the widget has no such extension. */
	template<class ExtensionType> ExtensionType* GetExtension() const { return Cast<ExtensionType>(GetExtension(ExtensionType::StaticClass())); }
	UUserWidgetExtension* GetExtension(TSubclassOf<UUserWidgetExtension> InExtensionType) const;

	// --- Named actions of the player input ---

	/** Calls back at each event of the action, from the top of the player's input stack. */
	UFUNCTION(BlueprintCallable, Category=Input)
	void ListenForInputAction(FName ActionName, TEnumAsByte<EInputEvent> EventType, bool bConsume, FOnInputAction Callback);
	UFUNCTION(BlueprintCallable, Category=Input)
	void StopListeningForAllInputActions();

	// --- Events of the Slate widget. A reply that is not handled lets the event go on to the next widget ---

	/** Called in every frame in which the widget is drawn. */
	virtual void NativeTick(const FGeometry& MyGeometry, float InDeltaTime);
	/** Called for each change of the focus that enters, leaves or moves inside the widget. */
	virtual void NativeOnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent) {}
	/** The reply may name another widget that gets the focus instead. */
	virtual FReply NativeOnFocusReceived(const FGeometry& InGeometry, const FFocusEvent& InFocusEvent) { return FReply::Unhandled(); }
	virtual void NativeOnFocusLost(const FFocusEvent& InFocusEvent) {}
	virtual FReply NativeOnPreviewKeyDown(const FGeometry& InGeometry, const FKeyEvent& InKeyEvent);
	virtual FReply NativeOnKeyDown(const FGeometry& InGeometry, const FKeyEvent& InKeyEvent);
	virtual FReply NativeOnKeyUp(const FGeometry& InGeometry, const FKeyEvent& InKeyEvent);
	virtual FReply NativeOnKeyChar(const FGeometry& InGeometry, const FCharacterEvent& InCharEvent) { return FReply::Unhandled(); }
	/** Says what happens when a key would move the focus out of the widget. InDefaultReply is what its navigation rules say. */
	virtual FNavigationReply NativeOnNavigation(const FGeometry& InGeometry, const FNavigationEvent& InNavigationEvent, const FNavigationReply& InDefaultReply)
	{
		return InDefaultReply;
	}
	virtual FReply NativeOnPreviewMouseButtonDown(const FGeometry& InGeometry, const FPointerEvent& InMouseEvent) { return FReply::Unhandled(); }
	virtual FReply NativeOnMouseButtonDown(const FGeometry& InGeometry, const FPointerEvent& InMouseEvent) { return FReply::Unhandled(); }
	virtual FReply NativeOnMouseButtonUp(const FGeometry& InGeometry, const FPointerEvent& InMouseEvent) { return FReply::Unhandled(); }
	virtual bool NativeSupportsKeyboardFocus() const { return bIsFocusable; }

	/** The widgets inside this one; null if it is not initialized. */
	UPROPERTY(Transient)
	TObjectPtr<UWidgetTree> WidgetTree;

protected:
	friend class SObjectWidget;

	/** Called once, at the end of Initialize. */
	virtual void NativeOnInitialized() { OnInitialized(); }
	virtual void NativePreConstruct() { PreConstruct(false); }
	virtual void NativeConstruct() { Construct(); }
	/** Called when the Slate widget was destroyed. */
	virtual void NativeDestruct();

	UFUNCTION(BlueprintImplementableEvent, Category="User Interface")
	void OnInitialized();
	UFUNCTION(BlueprintImplementableEvent, Category="User Interface")
	void PreConstruct(bool IsDesignTime);
	UFUNCTION(BlueprintImplementableEvent, Category="User Interface")
	void Construct();
	UFUNCTION(BlueprintImplementableEvent, Category="User Interface")
	void Destruct();
	UFUNCTION(BlueprintImplementableEvent, Category="User Interface")
	void Tick(FGeometry MyGeometry, float InDeltaTime);
	UFUNCTION(BlueprintImplementableEvent, Category=Input)
	FEventReply OnPreviewKeyDown(FGeometry MyGeometry, FKeyEvent InKeyEvent);
	UFUNCTION(BlueprintImplementableEvent, Category=Input)
	FEventReply OnKeyDown(FGeometry MyGeometry, FKeyEvent InKeyEvent);
	UFUNCTION(BlueprintImplementableEvent, Category=Input)
	FEventReply OnKeyUp(FGeometry MyGeometry, FKeyEvent InKeyEvent);

	/** Creates the input component and pushes it onto the owning player's input stack. Does nothing without an owning player. */
	virtual void InitializeInputComponent();

	virtual TSharedRef<SWidget> RebuildWidget() override;
	virtual void OnWidgetRebuilt() override
	{
		NativePreConstruct();
		NativeConstruct();
	}

	/** Null until the widget listens for an action. */
	UPROPERTY(Transient)
	TObjectPtr<UInputComponent> InputComponent;

	UPROPERTY(EditAnywhere, Category=Input)
	int32 Priority = 0;

	/** Whether the widget's input component keeps all input from those below it. */
	UPROPERTY(EditAnywhere, Category=Input)
	bool bStopAction = false;

private:
	void MakeWidgetsOfClass(const UClass* Class);

	UPROPERTY(EditAnywhere, Category=Interaction)
	bool bIsFocusable = false;

	UPROPERTY(EditAnywhere, Category=Appearance)
	FLinearColor ColorAndOpacity = FLinearColor::White;

	UPROPERTY(EditAnywhere, Instanced, Category=Extensions)
	TArray<TObjectPtr<UUserWidgetExtension>> Extensions;

	TWeakObjectPtr<ULocalPlayer> OwningLocalPlayer;
	bool bIsInitialized = false;
};

namespace CreateWidgetHelpers
{
	/** Does the work of CreateWidget. */
	UMG_API UUserWidget* CreateUserWidget(UObject* OwningObject, UClass* UserWidgetClass, FName WidgetName);
}

/**
 * Makes a widget for the owner: a game instance, a world, a local player controller or another widget. Returns null without an owner, for an abstract
 * class, for a remote player, and in a world of a dedicated server.
 */
template<typename WidgetT = UUserWidget, typename OwnerType = UObject>
WidgetT* CreateWidget(OwnerType OwningObject, TSubclassOf<UUserWidget> UserWidgetClass = WidgetT::StaticClass(), FName WidgetName = NAME_None)
{
	return Cast<WidgetT>(CreateWidgetHelpers::CreateUserWidget(OwningObject, UserWidgetClass, WidgetName));
}
