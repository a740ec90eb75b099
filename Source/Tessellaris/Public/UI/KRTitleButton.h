#pragma once

#include "UI/KRUserWidget.h"
#include "KRTitleButton.generated.h"

/** A button in the title of a window. It gets the focus in windows that name no other widget for it. */
UCLASS()
class TESSELLARIS_API UKRTitleButton : public UKRUserWidget
{
	GENERATED_BODY()
};
