/*
 * Waits for the asset registry to finish a scan in progress, so that no phase is missed, then
 * loads and sorts the phases.
 */
#include "Progression/KRGamePhase.h"

#include "LoadAssets.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGamePhase )

TArray<UKRGamePhase*> UKRGamePhase::GetAllGamePhaseAssetsSorted()
{
	IAssetRegistry& Registry = LoadAssetRegistry();
	if( Registry.IsLoadingAssets() )
	{
		Registry.WaitForCompletion();
	}
	TArray<UKRGamePhase*> Phases = LoadAssetsOfClass<UKRGamePhase>();
	Phases.StableSort();
	return Phases;
}
