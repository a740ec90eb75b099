/*
 * Keeps track of mounted content roots that belong neither to the engine nor to the base game, and
 * looks up assets below them. FindModPackages fills ModPackages, one entry per root, and adds
 * version, author and description where a project plugin is mounted there. GetKRUGC turns these
 * entries into asset registry paths, so it must run after FindModPackages and returns at once
 * while the list is empty.
 */
#include "KRGameInstance.h"

#include "AssetRegistry/AssetRegistryModule.h"
#include "Interfaces/IPluginManager.h"
#include "KRConstants.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Modules/ModuleManager.h"

bool UKRGameInstance::FindModPackages()
{
	TArray<FString> Roots;
	FPackageName::QueryRootContentPaths( Roots );
	Roots.RemoveAll( []( const FString& Root ) { return Root == TEXT( "/Engine/" ) || Root == TEXT( "/Game/" ) || Root == TEXT( "/Paper2D/" ); } );

	const auto FindPackage = [ this ]( const FString& Path )
	{ return ModPackages.FindByPredicate( [ &Path ]( const FKRModPackage& Package ) { return Package.ModPath == FName( *Path ); } ); };
	for( const FString& Root : Roots )
	{
		// Entries outlive the call, so a second scan must not add the same root twice.
		if( !FindPackage( Root ) )
		{
			ModPackages.AddDefaulted_GetRef().ModPath = FName( *Root );
		}
	}
	if( Roots.IsEmpty() )
	{
		return false;
	}

	for( const TSharedRef<IPlugin>& Plugin : IPluginManager::Get().GetEnabledPlugins() )
	{
		// The pointer goes into ModPackages and would dangle if the array grew, so add no entries
		// in this loop.
		FKRModPackage* Package = Plugin->GetLoadedFrom() == EPluginLoadedFrom::Project ? FindPackage( Plugin->GetMountedAssetPath() ) : nullptr;
		if( Package )
		{
			UE_LOG( LogTemp, Log, TEXT( "Modname %s" ), *Package->ModPath.ToString() );
			Package->Version = Plugin->GetDescriptor().VersionName;
			Package->Author = Plugin->GetDescriptor().CreatedBy;
			Package->Description = Plugin->GetDescriptor().Description;
		}
	}
	return true;
}

void UKRGameInstance::GetKRUGC( UClass* WeaponClass, UClass* EnemyClass, UClass* BossClass, UClass* PlayerPawnClass )
{
	if( ModPackages.IsEmpty() )
	{
		return;
	}
	IAssetRegistry& Registry = FModuleManager::LoadModuleChecked<FAssetRegistryModule>( KRName::AssetRegistry ).Get();

	FARFilter Blueprints;
	Blueprints.ClassPaths.Add( FTopLevelAssetPath( TEXT( "/Script/Engine.Blueprint" ) ) );
	Blueprints.bRecursiveClasses = true;
	Blueprints.bRecursivePaths = true;
	Blueprints.bIncludeOnlyOnDiskAssets = true;
	for( const FKRModPackage& Package : ModPackages )
	{
		// GetPath cuts the closing slash, since registry paths have none: "/SomeMod/" becomes
		// "/SomeMod".
		Blueprints.PackagePaths.Add( FName( *FPaths::GetPath( Package.ModPath.ToString() ) ) );
		TArray<FAssetData> Assets;
		Registry.GetAssets( Blueprints, Assets );
	}

	FARFilter Maps = Blueprints;
	// The copy keeps the recursive and on-disk flags, so just the class and the path change.
	Maps.ClassPaths = { FTopLevelAssetPath( TEXT( "/Script/Engine.World" ) ) };
	for( const FName PackagePath : Blueprints.PackagePaths )
	{
		UE_LOG( LogTemp, Log, TEXT( "GetKRUGC %s" ), *PackagePath.ToString() );
		Maps.PackagePaths = { PackagePath };
		TArray<FAssetData> Assets;
		Registry.GetAssets( Maps, Assets );
	}
}
