/*
 * Holds four separate side widths, with shorter constructors that all forward to the one taking
 * each side.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "Margin.generated.h"

/** The space on the four sides of a widget. */
USTRUCT(BlueprintType)
struct SLATE_API FMargin
{
	GENERATED_BODY()

	FMargin() = default;
	/* Not explicit, so a plain number converts where a margin is expected: 2 becomes 2 on all four
	   sides. */
	FMargin(float Uniform)
		: FMargin(Uniform, Uniform, Uniform, Uniform)
	{}
	/* FMargin(4, 2) gives 4 left and right, 2 top and bottom. */
	FMargin(float Horizontal, float Vertical)
		: FMargin(Horizontal, Vertical, Horizontal, Vertical)
	{}
	FMargin(float InLeft, float InTop, float InRight, float InBottom)
		: Left(InLeft)
		, Top(InTop)
		, Right(InRight)
		, Bottom(InBottom)
	{}

	/* Compares exactly, without a tolerance for rounding. */
	bool operator==(const FMargin& Other) const { return Left == Other.Left && Top == Other.Top && Right == Other.Right && Bottom == Other.Bottom; }

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	float Left = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	float Top = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	float Right = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	float Bottom = 0.f;
};
