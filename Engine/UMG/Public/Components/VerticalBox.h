#pragma once

#include "Components/PanelWidget.h"
#include "VerticalBox.generated.h"

/** A panel whose children stand below each other. */
UCLASS()
class UMG_API UVerticalBox : public UPanelWidget
{
	GENERATED_BODY()
};
