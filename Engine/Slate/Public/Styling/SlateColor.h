#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "SlateColor.generated.h"

/** The entries of the application's colour table. */
UENUM(BlueprintType)
enum class EStyleColor : uint8
{
	White,
	Foreground,
	ForegroundInverted,
};

/** A colour, or an entry of the colour table. */
USTRUCT(BlueprintType)
struct SLATE_API FSlateColor
{
	GENERATED_BODY()

	FSlateColor() = default;
	FSlateColor(const FLinearColor& InColor)
		: SpecifiedColor(InColor)
	{}
	FSlateColor(EStyleColor InColorTableId)
		: ColorTableId(InColorTableId)
		, bUsesColorTable(true)
	{}

	bool operator==(const FSlateColor& Other) const;

	/** Returns the colour that is shown now. */
	FLinearColor GetSpecifiedColor() const;
	/** Replaces a reference to the colour table by the colour that the entry has now. */
	void Unlink()
	{
		SpecifiedColor = GetSpecifiedColor();
		bUsesColorTable = false;
	}

private:
	UPROPERTY(EditAnywhere, Category=Color)
	FLinearColor SpecifiedColor = FLinearColor::White;

	UPROPERTY(EditAnywhere, Category=Color)
	EStyleColor ColorTableId = EStyleColor::White;

	UPROPERTY(EditAnywhere, Category=Color)
	bool bUsesColorTable = false;
};
