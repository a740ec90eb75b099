/*
 * Stores the anchors of one canvas child. UCanvasPanel returns this class from GetSlotClass, which
 * ties the anchors to the slot and not to the widget inside it.
 */
#pragma once

#include "Components/PanelSlot.h"
#include "Widgets/Layout/Anchors.h"
#include "CanvasPanelSlot.generated.h"

/** The place of one widget on a canvas. */
UCLASS()
class UMG_API UCanvasPanelSlot : public UPanelSlot
{
	GENERATED_BODY()

public:
	UFUNCTION(BlueprintCallable, Category="Layout|Canvas Slot")
	void SetAnchors(FAnchors InAnchors) { Anchors = InAnchors; }
	UFUNCTION(BlueprintCallable, Category="Layout|Canvas Slot")
	FAnchors GetAnchors() const { return Anchors; }

private:
	UPROPERTY(EditAnywhere, Category="Layout|Canvas Slot")
	FAnchors Anchors;
};
