/*
 * Resolves a map name to the asset path of its world in two steps, first from name to package and
 * then from package to world asset through the asset registry.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "KRLogCategories.h"

// Writes out_path only on success; each failure is logged.
bool UKRBlueprintFunctionLibrary::TryConvertShortMapNameToTopLevelAssetPath( const FString& mapName, FTopLevelAssetPath& out_path )
{
	FString PackageName = mapName;
	// Replaces a short name in PackageName with the long package name, which the registry filter
	// needs.
	if( !GEngine->MakeSureMapNameIsValid( PackageName ) )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to resolve map name '%s' to a valid Package Name." ), *mapName );
		return false;
	}
	FARFilter Filter;
	Filter.PackageNames.Add( FName( *PackageName ) );
	Filter.ClassPaths.Add( UWorld::StaticClass()->GetClassPathName() );
	TArray<FAssetData> Worlds;
	if( !IAssetRegistry::GetChecked().GetAssets( Filter, Worlds ) || Worlds.IsEmpty() )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to find World Asset inside of the Package '%s'. Make sure that provided Package Name is actually a Map asset." ),
			*PackageName );
		return false;
	}
	const FSoftObjectPath WorldPath = Worlds[ 0 ].GetSoftObjectPath();
	// A sub path would mean an object inside an asset, which GetAssetPath would silently cut off.
	checkf( WorldPath.GetSubPathString().IsEmpty(), TEXT( "Found UWorld '%s' that is not a Top Level Asset?" ), *WorldPath.ToString() );
	out_path = WorldPath.GetAssetPath();
	return true;
}
