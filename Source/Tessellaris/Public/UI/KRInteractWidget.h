#pragma once

#include "Blueprint/UserWidget.h"
#include "KRInteractWidget.generated.h"

/** The screen that opens when a player uses an object. */
UCLASS()
class TESSELLARIS_API UKRInteractWidget : public UUserWidget
{
	GENERATED_BODY()
};
