/*
 * Keeps a text and a colour, which can be set and read before any Slate widget exists.
 */
#pragma once

#include "Components/Widget.h"
#include "TextBlock.generated.h"

/** Shows a text. */
UCLASS()
class UMG_API UTextBlock : public UWidget
{
	GENERATED_BODY()

public:
	UFUNCTION(BlueprintPure, Category=Widget)
	FText GetText() const { return Text; }
	/* An override must still call this version, because GetText is not virtual and reads the
	   private field that only this assignment updates. */
	UFUNCTION(BlueprintCallable, Category=Widget)
	virtual void SetText(FText InText) { Text = InText; }
	FLinearColor GetColorAndOpacity() const { return ColorAndOpacity; }
	void SetColorAndOpacity(FLinearColor InColorAndOpacity) { ColorAndOpacity = InColorAndOpacity; }

private:
	UPROPERTY(EditAnywhere, Category=Content)
	FText Text;

	UPROPERTY(EditAnywhere, Category=Appearance)
	FLinearColor ColorAndOpacity = FLinearColor::White;
};
