#include "Progression/KRGamePhase.h"

#include "AssetRegistry/AssetRegistryModule.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGamePhase )

TArray<UKRGamePhase*> UKRGamePhase::GetAllGamePhaseAssetsSorted()
{
	IAssetRegistry& Registry = FModuleManager::LoadModuleChecked<FAssetRegistryModule>( TEXT( "AssetRegistry" ) ).Get();
	if( Registry.IsLoadingAssets() )
	{
		Registry.WaitForCompletion();
	}
	TArray<FAssetData> Assets;
	Registry.GetAssetsByClass( StaticClass()->GetClassPathName(), Assets, true );

	TArray<UKRGamePhase*> Phases;
	for( const FAssetData& Asset : Assets )
	{
		if( UKRGamePhase* const Phase = Asset.IsValid() && !Asset.IsRedirector() ? Cast<UKRGamePhase>( Asset.GetAsset() ) : nullptr )
		{
			Phases.Add( Phase );
		}
	}
	Phases.StableSort();
	return Phases;
}
