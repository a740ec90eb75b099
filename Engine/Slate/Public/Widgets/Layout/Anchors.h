#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "Anchors.generated.h"

/** The part of a panel that a widget covers. Both corners go from 0 to 1. */
USTRUCT(BlueprintType)
struct SLATE_API FAnchors
{
	GENERATED_BODY()

	FAnchors() = default;
	FAnchors(float Horizontal, float Vertical)
		: Minimum(Horizontal, Vertical)
		, Maximum(Horizontal, Vertical)
	{}

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Anchors)
	FVector2D Minimum = FVector2D::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Anchors)
	FVector2D Maximum = FVector2D::ZeroVector;
};
