#pragma once

#include "Blueprint/UserWidget.h"
#include "KRPresentationSlideWidget.generated.h"

/** A slide that is shown while a line of a message plays. */
UCLASS( Abstract )
class TESSELLARIS_API UKRPresentationSlideWidget : public UUserWidget
{
	GENERATED_BODY()
};
