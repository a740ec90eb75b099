/*
 * Holds a brush and a colour as independent values, so replacing one leaves the other as it was.
 */
#pragma once

#include "Components/Widget.h"
#include "Styling/SlateBrush.h"
#include "Image.generated.h"

class UTexture2D;

/** A widget that shows a picture. A shell. */
UCLASS()
class UMG_API UImage : public UWidget
{
	GENERATED_BODY()

public:
	/* The reference leads to the member itself, so a later SetBrush changes what it shows; copy
	   the brush to keep the old one. */
	const FSlateBrush& GetBrush() const { return Brush; }
	void SetBrush(const FSlateBrush& InBrush) { Brush = InBrush; }
	void SetBrushFromTexture(UTexture2D* Texture, bool bMatchSize = false);
	FLinearColor GetColorAndOpacity() const { return ColorAndOpacity; }
	void SetColorAndOpacity(FLinearColor InColorAndOpacity) { ColorAndOpacity = InColorAndOpacity; }

private:
	UPROPERTY(EditAnywhere, Category=Appearance)
	FSlateBrush Brush;

	UPROPERTY(EditAnywhere, Category=Appearance)
	FLinearColor ColorAndOpacity = FLinearColor::White;
};
