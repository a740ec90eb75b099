/*
 * Keeps a background brush by value next to the single child it inherits; SetBrush copies its
 * argument, so the caller's brush may change or go afterwards.
 */
#pragma once

#include "Components/ContentWidget.h"
#include "Styling/SlateBrush.h"
#include "Border.generated.h"

/** Draws a background behind its content. */
UCLASS()
class UMG_API UBorder : public UContentWidget
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Appearance)
	FSlateBrush Background;

	UFUNCTION(BlueprintCallable, Category=Appearance)
	void SetBrush(const FSlateBrush& InBrush) { Background = InBrush; }
};
