#pragma once

#include "Components/PanelWidget.h"
#include "VerticalBox.generated.h"

class SVerticalBox;

/** A panel whose children stand below each other. */
UCLASS()
class UMG_API UVerticalBox : public UPanelWidget
{
	GENERATED_BODY()

public:
	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

protected:
	virtual UClass* GetSlotClass() const override;
	virtual TSharedRef<SWidget> RebuildWidget() override;
	virtual void OnSlotAdded(UPanelSlot* InSlot) override;
	virtual void OnSlotRemoved(UPanelSlot* InSlot) override;

	/** Null unless the widget has been built. */
	TSharedPtr<SVerticalBox> MyVerticalBox;
};
