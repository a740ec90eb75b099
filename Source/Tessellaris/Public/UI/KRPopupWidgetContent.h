#pragma once

#include "UI/KRUserWidget.h"
#include "KRPopupWidgetContent.generated.h"

/** What a popup shows between its title and its buttons. */
UCLASS()
class TESSELLARIS_API UKRPopupWidgetContent : public UKRUserWidget
{
	GENERATED_BODY()
};
