#pragma once

#include "Components/PanelWidget.h"
#include "Overlay.generated.h"

/** A panel whose children lie over each other. */
UCLASS()
class UMG_API UOverlay : public UPanelWidget
{
	GENERATED_BODY()
};
