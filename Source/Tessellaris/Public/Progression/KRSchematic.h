#pragma once

#include "CoreMinimal.h"
#include "Inventory/ItemAmount.h"
#include "UObject/Object.h"
#include "KRSchematic.generated.h"

/** A set of unlocks that the players buy together for one cost. Each schematic is a subclass. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSchematic : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the items that the schematic costs; none for an invalid class. */
	UFUNCTION( BlueprintPure, Category = "Schematic" )
	static TArray<FItemAmount> GetCost( TSubclassOf<UKRSchematic> inClass ) { return inClass ? inClass.GetDefaultObject()->mCost : TArray<FItemAmount>(); }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Schematic" )
	TArray<FItemAmount> mCost;
};
