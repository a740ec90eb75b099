#pragma once

#include "Math/Vector2D.h"
#include "UObject/ObjectMacros.h"
#include "WidgetTransform.generated.h"

/** How a widget is drawn in another place, size and direction than its layout gives it. */
USTRUCT(BlueprintType)
struct UMG_API FWidgetTransform
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Transform)
	FVector2D Translation = FVector2D::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Transform)
	FVector2D Scale = FVector2D(1.0, 1.0);

	/** In degrees. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Transform)
	FVector2D Shear = FVector2D::ZeroVector;

	/** In degrees, clockwise. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Transform)
	float Angle = 0.f;
};
