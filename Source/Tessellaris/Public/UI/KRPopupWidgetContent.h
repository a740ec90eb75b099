#pragma once

#include "UI/KRUserWidget.h"
#include "KRPopupWidgetContent.generated.h"

/** The content of a popup dialog. */
// TODO(UI): the popup that shows and closes it.
UCLASS()
class TESSELLARIS_API UKRPopupWidgetContent : public UKRUserWidget
{
	GENERATED_BODY()
};
