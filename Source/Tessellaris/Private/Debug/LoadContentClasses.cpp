#include "LoadContentClasses.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Misc/PackageName.h"

TArray<UClass*> LoadContentClasses( const UClass* baseClass )
{
	TArray<FAssetData> Assets;
	IAssetRegistry::GetChecked().GetAssetsByClass( UBlueprintGeneratedClass::StaticClass()->GetClassPathName(), Assets );

	TArray<UClass*> Classes;
	for( const FAssetData& Asset : Assets )
	{
		// The parent decides before the class is loaded, or the whole game would end up in memory.
		FString ParentPath;
		if( !Asset.GetTagValue( FBlueprintTags::NativeParentClassPath, ParentPath ) )
		{
			Asset.GetTagValue( FBlueprintTags::ParentClassPath, ParentPath );
		}
		if( !ParentPath.IsEmpty() )
		{
			const UClass* const Parent = FindObject<UClass>( nullptr, *FPackageName::ExportTextPathToObjectPath( ParentPath ) );
			if( !Parent || !Parent->IsChildOf( baseClass ) )
			{
				continue;
			}
		}

		FString ClassPath;
		if( !Asset.GetTagValue( FBlueprintTags::GeneratedClassPath, ClassPath ) )
		{
			ClassPath = Asset.GetObjectPathString();
		}
		UClass* const Class = LoadObject<UClass>( nullptr, *FPackageName::ExportTextPathToObjectPath( ClassPath ) );
		if( Class && !Class->HasAnyClassFlags( EClassFlags( CLASS_Abstract | CLASS_Deprecated ) ) )
		{
			Classes.Add( Class );
		}
	}
	return Classes;
}
