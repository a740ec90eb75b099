/*
 * Finds gameplay test classes, either one by name or all with given flags. Both searches cover
 * native classes as well as content classes, which may have to be loaded first.
 */
#include "Tests/KRTestManager.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Debug/LoadContentClasses.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "UObject/TopLevelAssetPath.h"
#include "UObject/UObjectHash.h"

TSubclassOf<UKRGameplayTest> AKRTestManager::FindGameplayTestByName( const FString& name )
{
	FString AssetName = name;
	FARFilter Filter;
	Filter.ClassPaths.Add( UBlueprintGeneratedClass::StaticClass()->GetClassPathName() );
	Filter.bRecursiveClasses = true;

	FTopLevelAssetPath Path;
	// A full path is tried directly, which also finds native classes. If it names the asset and
	// not its class, the search goes on within that package alone.
	if( Path.TrySetPath( name ) && !Path.GetAssetName().IsNone() )
	{
		if( UClass* const Class = LoadClass<UKRGameplayTest>( nullptr, *name ) )
		{
			return Class;
		}
		Filter.PackageNames.Add( Path.GetPackageName() );
		AssetName = Path.GetAssetName().ToString();
	}

	TArray<FAssetData> Assets;
	IAssetRegistry::GetChecked().GetAssets( Filter, Assets );
	for( const FAssetData& Asset : Assets )
	{
		// The registry lists the generated class, and people know the asset by its name without the ending of that class.
		const FString Found = Asset.AssetName.ToString();
		// BP_Foo matches both BP_Foo and BP_Foo_C, in any case. An empty name matches the first
		// test class that loads.
		if( AssetName.IsEmpty() || Found.Equals( AssetName, ESearchCase::IgnoreCase ) || Found.Equals( AssetName + TEXT( "_C" ), ESearchCase::IgnoreCase ) )
		{
			if( UClass* const Class = LoadContentClass( Asset, UKRGameplayTest::StaticClass() ) )
			{
				return Class;
			}
		}
	}
	return nullptr;
}

void AKRTestManager::ScanForGameplayTests( EKRGameplayTestFlags flags, TArray<TSubclassOf<UKRGameplayTest>>& out_gameplayTests )
{
	// All requested flags must be set: a request for 3 rejects a test with 1. A request for 0
	// accepts any test.
	const auto HasFlags = [ flags ]( const UClass* gameplayTest )
	{ return ( GetDefault<UKRGameplayTest>( gameplayTest )->GameplayTestFlags & uint8( flags ) ) == uint8( flags ); };

	TArray<UClass*> Classes;
	GetDerivedClasses( UKRGameplayTest::StaticClass(), Classes );
	for( UClass* const Class : Classes )
	{
		// Only native classes are taken here; those from content follow below, and loaded ones
		// would otherwise be listed twice.
		if( Class->IsNative() && !Class->HasAnyClassFlags( EClassFlags( CLASS_Abstract | CLASS_Deprecated ) ) && HasFlags( Class ) )
		{
			out_gameplayTests.Add( Class );
		}
	}
	for( UClass* const Class : LoadContentClasses( UKRGameplayTest::StaticClass() ) )
	{
		if( HasFlags( Class ) )
		{
			out_gameplayTests.Add( Class );
		}
	}
}
