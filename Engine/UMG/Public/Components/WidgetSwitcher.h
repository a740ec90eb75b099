#pragma once

#include "Components/PanelWidget.h"
#include "WidgetSwitcher.generated.h"

class SWidgetSwitcher;

/** A panel that shows one of its children at a time. All of them are constructed. */
UCLASS()
class UMG_API UWidgetSwitcher : public UPanelWidget
{
	GENERATED_BODY()

public:
	/** An index out of range shows the nearest child. */
	UFUNCTION(BlueprintCallable, Category=Switcher)
	virtual void SetActiveWidgetIndex(int32 Index);
	/** Does nothing for a widget that is no child. */
	UFUNCTION(BlueprintCallable, Category=Switcher)
	virtual void SetActiveWidget(UWidget* Widget);
	UFUNCTION(BlueprintCallable, Category=Switcher)
	UWidget* GetWidgetAtIndex(int32 Index) const { return GetChildAt(Index); }
	/** Returns null if there are no children. */
	UFUNCTION(BlueprintCallable, Category=Switcher)
	UWidget* GetActiveWidget() const { return GetChildAt(ActiveWidgetIndex); }

	virtual void SynchronizeProperties() override;
	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

protected:
	virtual TSharedRef<SWidget> RebuildWidget() override;
	virtual void OnSlotAdded(UPanelSlot* InSlot) override;
	virtual void OnSlotRemoved(UPanelSlot* InSlot) override;

private:
	UPROPERTY(EditAnywhere, Category=Switcher)
	int32 ActiveWidgetIndex = 0;

	TSharedPtr<SWidgetSwitcher> MyWidgetSwitcher;
};
