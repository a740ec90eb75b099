#pragma once

#include "CoreMinimal.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRSwatchGroup.generated.h"

/** A family of buildings that share a default swatch. Each group is a subclass. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSwatchGroup : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the group's display name. For a null class, logs and returns "N/A". */
	UFUNCTION( BlueprintPure, Category = "Swatch" )
	static FText GetGroupName( TSubclassOf<UKRSwatchGroup> inClass );

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Swatch" )
	FText mGroupName;
};

/** The group of every building that names no other. */
UCLASS()
class TESSELLARIS_API UKRSwatchGroup_Standard : public UKRSwatchGroup
{
	GENERATED_BODY()

public:
	UKRSwatchGroup_Standard();
};

/** The group of pipelines and of what stands on or under them. */
UCLASS()
class TESSELLARIS_API UKRSwatchGroup_Pipeline : public UKRSwatchGroup
{
	GENERATED_BODY()

public:
	UKRSwatchGroup_Pipeline();
};

/** The group of the foundations. */
UCLASS()
class TESSELLARIS_API UKRSwatchGroup_KorvalFoundation : public UKRSwatchGroup
{
	GENERATED_BODY()

public:
	UKRSwatchGroup_KorvalFoundation();
};

/** The group of the vehicles. */
UCLASS()
class TESSELLARIS_API UKRSwatchGroup_Vehicle : public UKRSwatchGroup
{
	GENERATED_BODY()

public:
	UKRSwatchGroup_Vehicle();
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
