#pragma once

#include "UI/KRUserWidget.h"
#include "KRButtonWidget.generated.h"

class UButton;

/** A widget around a button. When it gets the focus, it passes it on to the button. */
UCLASS()
class TESSELLARIS_API UKRButtonWidget : public UKRUserWidget
{
	GENERATED_BODY()

public:
	FReply NativeOnFocusReceived( const FGeometry& geometry, const FFocusEvent& focusEvent ) override;

	UFUNCTION( BlueprintCallable, Category = "Button" )
	void SetButton( UButton* inButton ) { mButton = inButton; }

	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Button" )
	void SimulateKeyPress();

private:
	TWeakObjectPtr<UButton> mButton;
};
