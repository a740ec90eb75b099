#pragma once

#include "AssetRegistry/AssetRegistryModule.h"
#include "KRConstants.h"

/** Returns the asset registry, after loading its module. */
inline IAssetRegistry& LoadAssetRegistry() { return FModuleManager::LoadModuleChecked<FAssetRegistryModule>( KRName::AssetRegistry ).Get(); }

/** Returns whether a registry entry stands for an asset: it is valid and no redirector. */
inline bool IsRealAsset( const FAssetData& asset ) { return asset.IsValid() && !asset.IsRedirector(); }

/** Loads all assets of a class and its subclasses, in the registry's order. It skips those that fail to load, and does not wait for a running scan. */
template<class T> TArray<T*> LoadAssetsOfClass()
{
	TArray<FAssetData> Entries;
	LoadAssetRegistry().GetAssetsByClass( T::StaticClass()->GetClassPathName(), Entries, true );

	TArray<T*> Assets;
	for( const FAssetData& Entry : Entries )
	{
		if( T* const Asset = IsRealAsset( Entry ) ? Cast<T>( Entry.GetAsset() ) : nullptr )
		{
			Assets.Add( Asset );
		}
	}
	return Assets;
}
