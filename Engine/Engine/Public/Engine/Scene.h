#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "Scene.generated.h"

/** Changes to the finished picture. This is a shell: the values are only stored. */
USTRUCT(BlueprintType)
struct FPostProcessSettings
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Overrides)
	bool bOverride_SceneColorTint = false;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category="Color Grading")
	FLinearColor SceneColorTint = FLinearColor::White;
};
