#pragma once

#include "Components/CanvasPanelSlot.h"
#include "Components/PanelWidget.h"
#include "CanvasPanel.generated.h"

/** A panel whose children can be placed anywhere. */
UCLASS()
class UMG_API UCanvasPanel : public UPanelWidget
{
	GENERATED_BODY()

protected:
	virtual UClass* GetSlotClass() const override { return UCanvasPanelSlot::StaticClass(); }
};
