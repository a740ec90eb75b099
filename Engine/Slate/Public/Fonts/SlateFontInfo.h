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
	/** Names a font file. A shell: the file need not exist. */
	FSlateFontInfo(const FString& InFontName, float InSize)
		: Size(InSize)
		, FontFile(InFontName)
	{}

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Font)
	TObjectPtr<UObject> FontObject;

	/** The style of the font object, such as Bold. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Font)
	FName TypefaceFontName;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Font)
	float Size = 24.f;

private:
	FString FontFile;
};
