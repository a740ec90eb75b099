#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "SlateFontInfo.generated.h"

/** A font and its size. */
USTRUCT(BlueprintType)
struct SLATE_API FSlateFontInfo
{
	GENERATED_BODY()

	FSlateFontInfo() = default;
	/** Names a font file, which is not read. */
	FSlateFontInfo(const FString& InFontName, float InSize)
		: Size(InSize)
	{}

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Font)
	float Size = 24.f;
};
