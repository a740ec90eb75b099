#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "SlateFontInfo.generated.h"

/** A font and its size. */
USTRUCT(BlueprintType)
struct SLATE_API FSlateFontInfo
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Font)
	TObjectPtr<UObject> FontObject;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Font)
	float Size = 24.f;
};
