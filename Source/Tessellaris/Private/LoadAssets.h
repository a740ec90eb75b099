#pragma once

#include "AssetRegistry/AssetRegistryModule.h"
#include "Engine/AssetManager.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/PackageName.h"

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

/** Loads the class of every primary asset whose type is named after T. One that does not load is skipped, with a warning that names the kind. */
template<class T> TArray<TSubclassOf<T>> LoadPrimaryAssetClasses( const TCHAR* kindName )
{
	TArray<FAssetData> Assets;
	UAssetManager::Get().GetPrimaryAssetDataList( T::StaticClass()->GetFName(), Assets );

	TArray<TSubclassOf<T>> Classes;
	for( const FAssetData& Asset : Assets )
	{
		FString ClassPath;
		UClass* const Class = Asset.GetTagValue( FBlueprintTags::GeneratedClassPath, ClassPath )
			? LoadClass<T>( nullptr, *FPackageName::ExportTextPathToObjectPath( ClassPath ) )
			: nullptr;
		if( IsValid( Class ) )
		{
			Classes.Add( Class );
		}
		else
		{
			UE_LOG( LogGame, Warning, TEXT( "Failed to load %s with path %s" ), kindName, *Asset.GetFullName() );
		}
	}
	return Classes;
}
