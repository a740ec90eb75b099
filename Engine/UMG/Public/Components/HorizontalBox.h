#pragma once

#include "Components/PanelWidget.h"
#include "HorizontalBox.generated.h"

/** A panel whose children stand side by side. */
UCLASS()
class UMG_API UHorizontalBox : public UPanelWidget
{
	GENERATED_BODY()
};
