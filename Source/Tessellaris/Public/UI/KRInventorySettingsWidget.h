#pragma once

#include "Blueprint/UserWidget.h"
#include "KRInventorySettingsWidget.generated.h"

/** Settings of one kind of item, shown beside an inventory. */
UCLASS( Abstract )
class TESSELLARIS_API UKRInventorySettingsWidget : public UUserWidget
{
	GENERATED_BODY()
};
