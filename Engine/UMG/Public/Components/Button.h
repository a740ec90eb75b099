#pragma once

#include "Components/ContentWidget.h"
#include "Button.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnButtonClickedEvent);

/** A button that can have the focus. The shell does not press it: whoever stands in for the player broadcasts OnClicked. */
UCLASS()
class UMG_API UButton : public UContentWidget
{
	GENERATED_BODY()

public:
	UPROPERTY(BlueprintAssignable, Category="Button|Event")
	FOnButtonClickedEvent OnClicked;

	UPROPERTY(EditAnywhere, Category=Interaction)
	bool IsFocusable = true;

protected:
	virtual TSharedRef<SWidget> RebuildWidget() override { return MakeSlateShell(TEXT("SButton"), IsFocusable); }
};
