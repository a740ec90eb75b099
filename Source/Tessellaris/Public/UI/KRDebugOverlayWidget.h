#pragma once

#include "Blueprint/UserWidget.h"
#include "KRDebugOverlayWidget.generated.h"

/** Lines for developers over the running game. */
UCLASS( Abstract )
class TESSELLARIS_API UKRDebugOverlayWidget : public UUserWidget
{
	GENERATED_BODY()
};
