/*
 * Pays for and rewards a bench's current recipe through its own inventory; the bench must not be
 * null.
 */
#include "BenchEvents.h"

#include "Inventory/KRWorkBench.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( BenchEvents )

void UBenchEvents::PayAndReward( UKRWorkBench* bench ) { bench->RemoveIngredientsAndAwardRewards( bench->GetInventory(), bench->GetCurrentRecipe() ); }
