#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Templates/SubclassOf.h"
#include "KRFactoryCustomization.generated.h"

/** The paint of one colour slot. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFactoryCustomizationColorSlot
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor PrimaryColor = FLinearColor::Black;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor SecondaryColor = FLinearColor::Black;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish> PaintFinish;

	friend bool operator==( const FFactoryCustomizationColorSlot& A, const FFactoryCustomizationColorSlot& B )
	{
		return A.PrimaryColor == B.PrimaryColor && A.SecondaryColor == B.SecondaryColor && A.PaintFinish.Get() == B.PaintFinish.Get();
	}
};

/** A colour that players have saved to pick again. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FGlobalColorPreset
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FText PresetName;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor Color = FLinearColor::Black;
};
