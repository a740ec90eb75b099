#pragma once

#include "Blueprint/UserWidget.h"
#include "KROptionsValueController.generated.h"

/** The control of an options row that shows and changes the value. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKROptionsValueController : public UUserWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void OnOptionApplied();
	UFUNCTION( BlueprintNativeEvent, Category = "Option" )
	void OnOptionReverted();
};
