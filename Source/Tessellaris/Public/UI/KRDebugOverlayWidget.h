#pragma once

#include "Blueprint/UserWidget.h"
#include "KRDebugOverlayWidget.generated.h"

/** Shows debug text for developers on top of the running game. */
UCLASS( Abstract )
class TESSELLARIS_API UKRDebugOverlayWidget : public UUserWidget
{
	GENERATED_BODY()
};
