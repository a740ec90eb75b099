#pragma once

#include "Components/Widget.h"
#include "Widgets/Input/SEditableText.h"
#include "EditableText.generated.h"

/** A line of text that the player edits. */
UCLASS()
class UMG_API UEditableText : public UWidget
{
	GENERATED_BODY()

public:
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
	UPROPERTY(EditAnywhere, Category=Content)
	FText Text;
};
