#pragma once

#include "Components/Widget.h"
#include "Widgets/Input/SEditableText.h"
#include "EditableText.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam(FOnEditableTextChangedEvent, const FText&, Text);
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams(FOnEditableTextCommittedEvent, const FText&, Text, ETextCommit::Type, CommitMethod);

/** A line of text that the player edits. */
UCLASS()
class UMG_API UEditableText : public UWidget
{
	GENERATED_BODY()

public:
	/** Broadcast at each change. */
	UPROPERTY(BlueprintAssignable, Category="Widget Event")
	FOnEditableTextChangedEvent OnTextChanged;

	/** Broadcast when the player presses Enter, and when the focus leaves. */
	UPROPERTY(BlueprintAssignable, Category="Widget Event")
	FOnEditableTextCommittedEvent OnTextCommitted;

	UFUNCTION(BlueprintPure, Category=Widget)
	FText GetText() const { return Text; }
	UFUNCTION(BlueprintCallable, Category=Widget)
	void SetText(FText InText);

	virtual void SynchronizeProperties() override;
	virtual void ReleaseSlateResources(bool bReleaseChildren) override;

protected:
	virtual TSharedRef<SWidget> RebuildWidget() override;

	/** Null unless the widget has been built. */
	TSharedPtr<SEditableText> MyEditableText;

private:
	void HandleOnTextChanged(const FText& InText);
	void HandleOnTextCommitted(const FText& InText, ETextCommit::Type CommitMethod);

	UPROPERTY(EditAnywhere, Category=Content)
	FText Text;
};
