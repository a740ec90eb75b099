#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "CameraTypes.generated.h"

/** A point of view. */
USTRUCT(BlueprintType)
struct FMinimalViewInfo
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	FVector Location = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	FRotator Rotation = FRotator::ZeroRotator;

	/** The horizontal field of view, in degrees. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Camera)
	float FOV = 90.f;
};
