#pragma once

#include "Blueprint/UserWidget.h"
#include "KRDynamicOptionsRow.generated.h"

class UKROptionsValueController;

/** A row of the options menu: it shows one setting. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRDynamicOptionsRow : public UUserWidget
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintCallable, Category = "Option" )
	void OnOptionApplied();
	UFUNCTION( BlueprintCallable, Category = "Option" )
	void OnOptionReverted();

	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void OnOptionValueUpdated();
	UFUNCTION( BlueprintImplementableEvent, Category = "Option" )
	void UpdatePendingIconsVisibilty();

	UPROPERTY( Transient )
	TObjectPtr<UKROptionsValueController> mValueControllerWidget;
};
