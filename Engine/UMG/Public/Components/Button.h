#pragma once

#include "Components/ContentWidget.h"
#include "Input/Reply.h"
#include "Button.generated.h"

class SButton;

DECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnButtonClickedEvent);
DECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnButtonPressedEvent);
DECLARE_DYNAMIC_MULTICAST_DELEGATE(FOnButtonReleasedEvent);

/** A button that the player presses with the mouse or, if it has the focus, with a key that accepts. */
UCLASS()
class UMG_API UButton : public UContentWidget
{
	GENERATED_BODY()

public:
	UPROPERTY(BlueprintAssignable, Category="Button|Event")
	FOnButtonClickedEvent OnClicked;

	UPROPERTY(BlueprintAssignable, Category="Button|Event")
	FOnButtonPressedEvent OnPressed;

	/** Also broadcast when the button is released beside the widget. */
	UPROPERTY(BlueprintAssignable, Category="Button|Event")
	FOnButtonReleasedEvent OnReleased;

	UPROPERTY(EditAnywhere, Category=Interaction)
	bool IsFocusable = true;

	UFUNCTION(BlueprintCallable, Category=Button)
	bool IsPressed() const;

	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

protected:
	virtual TSharedRef<SWidget> RebuildWidget() override;

private:
	FReply SlateHandleClicked();
	void SlateHandlePressed() { OnPressed.Broadcast(); }
	void SlateHandleReleased() { OnReleased.Broadcast(); }

	TSharedPtr<SButton> MyButton;
};
