#pragma once

#include "UObject/Object.h"
#include "PanelSlot.generated.h"

class UPanelWidget;
class UWidget;

/** The place of one widget in a panel. */
UCLASS(BlueprintType)
class UMG_API UPanelSlot : public UObject
{
	GENERATED_BODY()

public:
	/** Releases the Slate slot. Called when the panel releases its Slate widget. */
	virtual void ReleaseSlateResources(bool bReleaseChildren) {}

	UPROPERTY()
	TObjectPtr<UPanelWidget> Parent;

	UPROPERTY()
	TObjectPtr<UWidget> Content;
};
