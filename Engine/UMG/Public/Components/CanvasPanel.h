#pragma once

#include "Components/PanelWidget.h"
#include "CanvasPanel.generated.h"

/** A panel whose children lie at any place. */
UCLASS()
class UMG_API UCanvasPanel : public UPanelWidget
{
	GENERATED_BODY()
};
