#include "Rendering/KROptimizationSettings.h"

#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KROptimizationSettings )

TOptional<UMaterialInterface*> UKROptimizationSettings::FindSwappedMaterial( UMaterialInterface* material, bool toScalabilityMaterial )
{
	if( mBaseMaterials.Num() != mMaterialSwapList.Num() )
	{
		mBaseMaterials.Reset();
		mScalabilityMaterials.Reset();
		for( const FScalabilityMaterialSwap& Pair : mMaterialSwapList )
		{
			mBaseMaterials.Add( Cast<UMaterialInterface>( Pair.mBaseMaterial.TryLoad() ) );
			mScalabilityMaterials.Add( Cast<UMaterialInterface>( Pair.mScalabilityMaterial.TryLoad() ) );
		}
	}

	const int32 Index = ( toScalabilityMaterial ? mBaseMaterials : mScalabilityMaterials ).Find( material );
	if( !material || Index == INDEX_NONE )
	{
		return {};
	}
	return ( toScalabilityMaterial ? mScalabilityMaterials : mBaseMaterials )[ Index ].Get();
}
