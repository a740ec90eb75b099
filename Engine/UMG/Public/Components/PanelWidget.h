#pragma once

#include "Components/PanelSlot.h"
#include "Components/Widget.h"
#include "PanelWidget.generated.h"

/** A widget that holds others. It lays out nothing. */
UCLASS(Abstract)
class UMG_API UPanelWidget : public UWidget
{
	GENERATED_BODY()

public:
	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	int32 GetChildrenCount() const { return Slots.Num(); }
	/** Returns null for an index that is out of range. */
	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	UWidget* GetChildAt(int32 Index) const { return Slots.IsValidIndex(Index) && Slots[Index] ? Slots[Index]->Content : nullptr; }
	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	TArray<UWidget*> GetAllChildren() const;
	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	int32 GetChildIndex(const UWidget* Content) const;
	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	bool HasAnyChildren() const { return !Slots.IsEmpty(); }
	UFUNCTION(BlueprintPure, Category="Widget|Panel")
	bool HasChild(UWidget* Content) const { return Content && Content->GetParent() == this; }

	/** Moves a widget here, behind the others. Returns null if it is null, or if the panel is full. */
	UFUNCTION(BlueprintCallable, Category="Widget|Panel")
	UPanelSlot* AddChild(UWidget* Content);
	/** These two return whether there was such a child. */
	UFUNCTION(BlueprintCallable, Category="Widget|Panel")
	bool RemoveChildAt(int32 Index);
	UFUNCTION(BlueprintCallable, Category="Widget|Panel")
	bool RemoveChild(UWidget* Content) { return RemoveChildAt(GetChildIndex(Content)); }
	UFUNCTION(BlueprintCallable, Category="Widget|Panel")
	virtual void ClearChildren();
	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

	const TArray<TObjectPtr<UPanelSlot>>& GetSlots() const { return Slots; }
	/** Returns whether the panel can hold more than one widget. */
	bool CanHaveMultipleChildren() const { return bCanHaveMultipleChildren; }
	bool CanAddMoreChildren() const { return bCanHaveMultipleChildren || Slots.IsEmpty(); }

protected:
	virtual UClass* GetSlotClass() const { return UPanelSlot::StaticClass(); }
	virtual TSharedRef<SWidget> RebuildWidget() override { return MakeSlateShell(TEXT("SPanel")); }
	/** Puts the children's Slate widgets into the panel's own. */
	virtual void OnWidgetRebuilt() override;
	/** These two update the panel's Slate widget, if there is one. */
	virtual void OnSlotAdded(UPanelSlot* InSlot);
	virtual void OnSlotRemoved(UPanelSlot* InSlot);

	UPROPERTY(Transient)
	TArray<TObjectPtr<UPanelSlot>> Slots;

	bool bCanHaveMultipleChildren = true;
};
