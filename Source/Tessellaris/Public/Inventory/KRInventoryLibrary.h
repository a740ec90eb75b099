#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Resources/KRItemDescriptor.h"
#include "KRInventoryLibrary.generated.h"

class UKRInventoryComponent;

/** What concerns several inventories, or items outside of any. */
UCLASS()
class TESSELLARIS_API UKRInventoryLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/**
	 * Moves a stack to another slot, as far as it fits; unlike stacks change places. Both inventories may be the same.
	 *
	 * @return false when nothing could be done. A full slot that takes nothing is no failure.
	 */
	UFUNCTION( BlueprintCallable, Category = "Inventory" )
	static bool MoveInventoryItem( UKRInventoryComponent* sourceComponent, int32 sourceIdx, UKRInventoryComponent* destinationComponent, int32 destinationIdx );

	/** In the units that players see: liquids and gases are counted in thousandths and shown with two decimals. */
	UFUNCTION( BlueprintPure, Category = "Inventory" )
	static float GetAmountConvertedByForm( int32 amount, EResourceForm form );
};
