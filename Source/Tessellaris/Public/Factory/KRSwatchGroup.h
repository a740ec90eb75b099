#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRSwatchGroup.generated.h"

/** A family of buildings that share a default swatch. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSwatchGroup : public UObject
{
	GENERATED_BODY()
};

/** The group of all buildings that name no other. */
UCLASS()
class TESSELLARIS_API UKRSwatchGroup_Standard : public UKRSwatchGroup
{
	GENERATED_BODY()
};

/** The default swatch of a group. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSwatchGroupData
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Swatch" )
	TSubclassOf<UKRSwatchGroup> SwatchGroup;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Swatch" )
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> Swatch;
};
