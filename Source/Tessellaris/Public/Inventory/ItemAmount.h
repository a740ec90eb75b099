#pragma once

#include "CoreMinimal.h"
#include "Resources/KRItemDescriptor.h"
#include "Templates/SubclassOf.h"
#include "ItemAmount.generated.h"

/** An item class and a count, without any item state. Used for costs, ingredients and products. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FItemAmount
{
	GENERATED_BODY()

	FItemAmount() = default;
	FItemAmount( TSubclassOf<UKRItemDescriptor> itemClass, int32 amount )
		: ItemClass( itemClass )
		, Amount( amount )
	{}

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Item" )
	TSubclassOf<UKRItemDescriptor> ItemClass;

	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Item" )
	int32 Amount = 0;
};
