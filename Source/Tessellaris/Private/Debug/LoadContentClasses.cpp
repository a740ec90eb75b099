/*
 * Finds the blueprint classes among the registered assets that derive from a given class, judging
 * an asset by its registry tags first so that an unsuitable one can be turned away unloaded.
 */
#include "LoadContentClasses.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Misc/PackageName.h"

UClass* LoadContentClass( const FAssetData& asset, const UClass* baseClass )
{
	// The parent decides before the class is loaded, or the whole game would end up in memory.
	FString ParentPath;
	if( !asset.GetTagValue( FBlueprintTags::NativeParentClassPath, ParentPath ) )
	{
		asset.GetTagValue( FBlueprintTags::ParentClassPath, ParentPath );
	}
	if( !ParentPath.IsEmpty() )
	{
		// FindObject looks only among the objects in memory and loads nothing, so a parent that is
		// not there counts as unsuitable.
		const UClass* const Parent = FindObject<UClass>( nullptr, *FPackageName::ExportTextPathToObjectPath( ParentPath ) );
		if( !Parent || !Parent->IsChildOf( baseClass ) )
		{
			return nullptr;
		}
	}

	FString ClassPath;
	if( !asset.GetTagValue( FBlueprintTags::GeneratedClassPath, ClassPath ) )
	{
		ClassPath = asset.GetObjectPathString();
	}
	UClass* const Class = LoadObject<UClass>( nullptr, *FPackageName::ExportTextPathToObjectPath( ClassPath ) );
	// Tested on the loaded class as well, because an asset with neither parent tag gets here
	// unjudged.
	return Class && Class->IsChildOf( baseClass ) ? Class : nullptr;
}

TArray<UClass*> LoadContentClasses( const UClass* baseClass )
{
	TArray<FAssetData> Assets;
	IAssetRegistry::GetChecked().GetAssetsByClass( UBlueprintGeneratedClass::StaticClass()->GetClassPathName(), Assets );

	TArray<UClass*> Classes;
	for( const FAssetData& Asset : Assets )
	{
		UClass* const Class = LoadContentClass( Asset, baseClass );
		if( Class && !Class->HasAnyClassFlags( EClassFlags( CLASS_Abstract | CLASS_Deprecated ) ) )
		{
			Classes.Add( Class );
		}
	}
	return Classes;
}
