/*
 * Widgets and a listener that UI tests hand to the game's UI to learn what it does with them. The
 * recorders gather their calls in a string, and taking the string empties it, so a check sees only
 * what happened since the one before. Ticks and initialisations are counted in plain numbers
 * instead. The static functions stand in for events of classes that a test makes at run time, and
 * get the object concerned as their first parameter.
 */
#pragma once

#include "GameUIEvents.h"
#include "UI/KRBaseUI.h"
#include "UI/KRFocusableWidget.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "UI/KRPopupWidgetContent.h"
#include "UI/KRUserWidget.h"
#include "WidgetKinds.generated.h"

/** Records which of its functions were called. */
UCLASS(Blueprintable)
class URecordingWidget : public UKRUserWidget
{
	GENERATED_BODY()

public:
	URecordingWidget() { SetIsFocusable(true); }

	virtual void NativeConstruct() override
	{
		Super::NativeConstruct();
		Add(TEXT("Construct"));
	}
	virtual void NativeDestruct() override
	{
		Super::NativeDestruct();
		Add(TEXT("Destruct"));
	}
	/* Does not call the parent, so the tick work of the base class is left out for this widget. */
	virtual void NativeTick(const FGeometry& Geometry, float DeltaTime) override { ++NumTicks; }

	UFUNCTION()
	FEventReply OnTap() { return Answer(TEXT("Tap")); }
	UFUNCTION()
	FEventReply OnHold() { return Answer(TEXT("Hold")); }
	UFUNCTION()
	FEventReply OnUp() { return Answer(TEXT("Up")); }
	UFUNCTION()
	FEventReply OnCombo() { return Answer(TEXT("Combo")); }
	UFUNCTION()
	FEventReply OnPreview() { return Answer(TEXT("Preview")); }
	UFUNCTION()
	FEventReply OnIgnored()
	{
		Add(TEXT("Ignored"));
		return FEventReply(false);
	}
	UFUNCTION()
	void OnAction() { Add(TEXT("Action")); }
	/* Changes the text in any case, but returns false for the X key, so a caller can be tested
	   with both answers. */
	UFUNCTION()
	bool EditHint(FKRKeyHint& Hint)
	{
		Hint.HintText = FText::FromString(TEXT("edited"));
		return Hint.Key != EKeys::X;
	}

	/** Returns the calls since the last time, separated by spaces. */
	FString Take() { return std::exchange(Calls, FString()); }
	/* The space goes only between calls: Tap and then Up give "Tap Up", with none at the start. */
	void Add(const TCHAR* Call) { Calls += (Calls.IsEmpty() ? TEXT("") : TEXT(" ")) + FString(Call); }

	void Define(const TArray<FKRKeybinding>& InKeybindings, bool bInIsPopup = false)
	{
		Keybindings = InKeybindings;
		bIsPopup = bInIsPopup;
	}
	void UseParentKeybindings() { bUseParentKeybindings = true; }
	void Highlight(const FKRFocusHighlight& InHighlight) { FocusHighlights = { InHighlight }; }

	int32 NumTicks = 0;

private:
	/* Records the call and replies that the event is handled, unlike OnIgnored, which records and
	   leaves the event to others. */
	FEventReply Answer(const TCHAR* Call)
	{
		Add(Call);
		return FEventReply(true);
	}

	FString Calls;
};

UCLASS()
class UDerivedRecordingWidget : public URecordingWidget
{
	GENERATED_BODY()
};

/** Names the widget that gets the focus in its place. */
UCLASS()
class UDeferringWidget : public URecordingWidget, public IKRFocusableWidget
{
	GENERATED_BODY()

public:
	virtual UWidget* GetWidgetToFocus_Implementation(EKRFocusReason FocusReason) override { return Named; }

	/* Being a property, the reference keeps the named widget from garbage collection. */
	UPROPERTY()
	TObjectPtr<UWidget> Named;
};

/** Records how popups end. */
UCLASS()
class UPopupListener : public UObject
{
	GENERATED_BODY()

public:
	UFUNCTION()
	void OnConfirmed() { Calls += TEXT("C"); }
	UFUNCTION()
	void OnClosed(bool bConfirmed)
	{
		Calls += bConfirmed ? TEXT("1") : TEXT("0");
		if (Callback)
		{
			/* The member is emptied before the function runs. If the function closes further
			   popups, OnClosed is entered again, finds no callback and does not start it a second
			   time. */
			std::exchange(Callback, nullptr)();
		}
	}

	FString Take() { return std::exchange(Calls, FString()); }
	TFunction<void()> Callback;

	/** Makes a popup, and takes it back before it is shown. */
	UFUNCTION()
	static UKRPopupWidget* CreateAndClear(UKRBaseUI* BaseUI, FPopupData PopupData)
	{
		UKRPopupWidget* const Popup = UGameUIEvents::CreatePopupWidget(BaseUI, PopupData);
		/* The popup exists by now, but the UI has not received it yet. It is returned all the
		   same, and the UI has to drop it. */
		BaseUI->ClearPopupQueueAndPopupOfContentClass(UKRPopupWidgetContent::StaticClass());
		return Popup;
	}

private:
	FString Calls;
};

/** Counts its custom ticks and its initialisations. */
UCLASS(Blueprintable)
class UTickingWindow : public UKRInteractWidget
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void CountTick(UTickingWindow* Window, float UpdateTime) { ++Window->NumTicks; }
	UFUNCTION()
	static void CountInit(UTickingWindow* Window) { ++Window->NumInits; }

	int32 NumTicks = 0;
	int32 NumInits = 0;
};
