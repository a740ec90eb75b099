#pragma once

#include "Blueprint/IUserObjectListEntry.h"
#include "Components/Button.h"
#include "Components/TextBlock.h"
#include "UI/KRButtonHintBar.h"
#include "UI/KRComboBoxSearch.h"
#include "UI/KRMapWidget.h"
#include "UI/KRMenuBase.h"
#include "UI/KRPrefabSignInteract.h"
#include "UI/KRSequencerWidget.h"
#include "UI/KRWidgetSwitcher.h"
#include "MenuKinds.generated.h"

/** Writes down what widgets tell. Its static functions answer the events of the content classes that the tests make. */
UCLASS()
class UMenuLog : public UObject
{
	GENERATED_BODY()

public:
	/** Returns what was told since the last time. */
	static FString Take() { return std::exchange(Text, FString()); }
	static void Add(const FString& Entry) { Text += Entry + TEXT(" "); }

	UFUNCTION()
	static void OnMenuEnter(UKRMenuBase* Menu, UWidget* PrevMenu) { Add(TEXT("enter:") + Menu->GetName()); }
	UFUNCTION()
	static void OnMenuExit(UKRMenuBase* Menu, UWidget* PrevMenu, bool bNoAnimation) { Add((bNoAnimation ? TEXT("cut:") : TEXT("exit:")) + Menu->GetName()); }
	UFUNCTION()
	static void OnHintsUpdated(UKRButtonHintBar* Bar) { Add(FString::FromInt(Bar->mCurrentKeyHints.Num())); }
	UFUNCTION()
	static void OnCursorMoved(UKRSequencerWidget* Sequencer) { Add(FString::FromInt(Sequencer->GetCurrentFrameTime().GetFrame().Value)); }
	UFUNCTION()
	static void OnSequencerUpdated(UKRSequencerWidget* Sequencer) { Add(TEXT("keys")); }

	UFUNCTION()
	static void OnMapCentered(UKRMapWidget* Map, FVector2D Location) { Add(FString::Printf(TEXT("%.3f,%.3f"), Location.X, Location.Y)); }

	UFUNCTION()
	void OnWidgetSet(UWidget* OldWidget, UWidget* NewWidget) { Add(GetNameSafe(OldWidget) + TEXT(">") + GetNameSafe(NewWidget)); }
	UFUNCTION()
	void OnSelectionChanged(FString Item, ESelectInfo::Type Reason) { Add(FString::Printf(TEXT("%s/%d"), *Item, int32(Reason))); }
	/** Empties a combo box as soon as it tells a selection. */
	UFUNCTION()
	void EmptyComboBox(FString Item, ESelectInfo::Type Reason) { ComboBox->ClearOptions(); }
	UFUNCTION()
	void OnOpening() { Add(TEXT("opening")); }
	UFUNCTION()
	void OnBorder(EUINavigation Direction, FGeometry Geometry) { Add(TEXT("border")); }
	UFUNCTION()
	void OnManufactured(float Multiplier) { Add(FString::Printf(TEXT("%.2f"), Multiplier)); }
	/** Makes a widget for every text but "plain". */
	UFUNCTION()
	UWidget* MakeOption(FString Item)
	{
		UTextBlock* const Block = Item == TEXT("plain") ? nullptr : NewObject<UTextBlock>(this);
		Widgets.Add(Block);
		return Block;
	}

	UPROPERTY()
	TObjectPtr<UKRComboBoxSearch> ComboBox;

private:
	UPROPERTY()
	TArray<TObjectPtr<UWidget>> Widgets;

	static inline FString Text;
};

/** A page that may refuse to be left. */
UCLASS()
class UStubbornPage : public UUserWidget, public IKRWidgetSwitcherInterface
{
	GENERATED_BODY()

public:
	virtual bool OverrideSwitching_Implementation(UWidget* ButtonWidget) override { return bStays; }

	bool bStays = false;
};

/** Shows the name of its list item. */
UCLASS()
class UNameEntry : public UUserWidget, public IUserObjectListEntry
{
	GENERATED_BODY()

public:
	virtual void OnListItemObjectSet_Implementation(UObject* ListItemObject) override { Shown = ListItemObject; }

	UPROPERTY()
	TObjectPtr<UObject> Shown;
};

UCLASS()
class UOtherNameEntry : public UNameEntry
{
	GENERATED_BODY()
};

/** Has hints for a keyboard, too. */
UCLASS()
class UHintingWidget : public UKRUserWidget
{
	GENERATED_BODY()

public:
	UHintingWidget() { SetIsFocusable(true); }

	virtual void GetKeyHints_Implementation(FName HintTag, TArray<FKRKeyHint>& OutKeyHints) override { OutKeyHints.Append(Hints); }
	void SetPopup(bool bInIsPopup) { bIsPopup = bInIsPopup; }

	TArray<FKRKeyHint> Hints;
};

/** Edits the sign that the test gives it. */
UCLASS()
class USignEditor : public UKRPrefabSignInteract
{
	GENERATED_BODY()

public:
	void SetSign(UObject* Sign) { mSign = Sign; }
};
