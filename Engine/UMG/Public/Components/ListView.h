#pragma once

#include "Blueprint/UserWidgetPool.h"
#include "Components/Widget.h"
#include "Styling/SlateTypes.h"
#include "Templates/SubclassOf.h"
#include "ListView.generated.h"

class ITableRow;
class STableViewBase;
template<typename ItemType> class SListView;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FSimpleListItemEventDynamic, UObject*, Item);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FListItemSelectionChangedDynamic, UObject*, Item, bool, bIsSelected);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FOnListEntryInitializedDynamic, UObject*, Item, UUserWidget*, Widget);

/** The arguments with which a list view creates its Slate widget. */
struct FListViewConstructArgs
{
	bool bAllowFocus = true;
	ESelectionMode::Type SelectionMode = ESelectionMode::Single;
	/** The style must live as long as the widget; null stands for the default style. */
	const FScrollBarStyle* ScrollBarStyle = nullptr;
};

/** A list of objects. Those in view are shown by user widgets, which are reused when their object leaves the view. */
UCLASS()
class UMG_API UListView : public UWidget
{
	GENERATED_BODY()

public:
	// --- Items. Each object occurs once ---

	UFUNCTION(BlueprintCallable, Category=ListView)
	void AddItem(UObject* Item);
	UFUNCTION(BlueprintCallable, Category=ListView)
	void RemoveItem(UObject* Item);
	/** Replaces all items. Null entries are left out. */
	UFUNCTION(BlueprintCallable, Category=ListView)
	void SetListItems(const TArray<UObject*>& InListItems);
	UFUNCTION(BlueprintPure, Category=ListView)
	int32 GetNumItems() const { return ListItems.Num(); }
	UFUNCTION(BlueprintPure, Category=ListView)
	int32 GetIndexForItem(const UObject* Item) const;

	// --- Selection. There is none before the widget is built ---

	UObject* GetSelectedItem() const;
	/** Null clears the selection. */
	UFUNCTION(BlueprintCallable, Category=ListView)
	void SetSelectedItem(const UObject* Item);
	UFUNCTION(BlueprintCallable, Category=ListView)
	void BP_ScrollItemIntoView(UObject* Item);

	// --- Entries: the widgets of the items in view ---

	/** Returns null if the item is not in view. */
	template<typename EntryWidgetT = UUserWidget> EntryWidgetT* GetEntryWidgetFromItem(const UObject* Item) const
	{
		return Cast<EntryWidgetT>(FindEntryWidget(Item));
	}
	UFUNCTION(BlueprintCallable, Category=ListViewBase)
	TArray<UUserWidget*> GetDisplayedEntryWidgets() const;
	/** Updates the entries at the next tick. */
	UFUNCTION(BlueprintCallable, Category=ListViewBase)
	void RequestRefresh();

	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

protected:
	virtual TSharedRef<SWidget> RebuildWidget() override;
	/** Makes the Slate widget. */
	virtual TSharedRef<STableViewBase> RebuildListWidget();
	TSharedRef<STableViewBase> ConstructListView(const FListViewConstructArgs& Args);
	/** Returns the class of the widget that shows an item. */
	virtual TSubclassOf<UUserWidget> GetDesiredEntryClassForItem(UObject* Item) const { return EntryWidgetClass; }
	/** Called when an entry begins to show an item. */
	virtual void HandleOnEntryInitializedInternal(UObject* Item, const TSharedRef<ITableRow>& TableRow);

	UPROPERTY(EditAnywhere, Category=ListEntries)
	TSubclassOf<UUserWidget> EntryWidgetClass;

	UPROPERTY(EditAnywhere, Category=ListView)
	TEnumAsByte<ESelectionMode::Type> SelectionMode = ESelectionMode::Single;

	UPROPERTY(EditAnywhere, Category=ListView)
	bool bIsFocusable = true;

	UPROPERTY(Transient)
	TArray<TObjectPtr<UObject>> ListItems;

	/** Null unless the widget has been built. */
	TSharedPtr<SListView<TObjectPtr<UObject>>> MyListView;

private:
	UUserWidget* FindEntryWidget(const UObject* Item) const;
	TSharedRef<ITableRow> HandleGenerateRow(TObjectPtr<UObject> Item, const TSharedRef<STableViewBase>& OwnerTable);
	void HandleRowReleased(const TSharedRef<ITableRow>& Row);
	void HandleSelectionChanged(TObjectPtr<UObject> Item, ESelectInfo::Type SelectInfo);
	void HandleItemClicked(TObjectPtr<UObject> Item) { BP_OnItemClicked.Broadcast(Item); }
	void HandleEntryInitialized(TObjectPtr<UObject> Item, const TSharedRef<ITableRow>& Row) { HandleOnEntryInitializedInternal(Item, Row); }

	UPROPERTY(BlueprintAssignable, Category=Events)
	FSimpleListItemEventDynamic BP_OnItemClicked;

	/** Broadcast with the selected item, or with null and false. */
	UPROPERTY(BlueprintAssignable, Category=Events)
	FListItemSelectionChangedDynamic BP_OnItemSelectionChanged;

	UPROPERTY(BlueprintAssignable, Category=Events)
	FOnListEntryInitializedDynamic BP_OnEntryInitialized;

	UPROPERTY(Transient)
	FUserWidgetPool EntryWidgetPool;
};
