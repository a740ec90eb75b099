/*
 * Finds the remote call object classes that the game offers and keeps them in
 * mRemoteCallObjectsClassNames. DiscoverDefaultRemoteCallObjects rebuilds that list from the asset
 * registry and passes each suitable class to RegisterRemoteCallObjectClass, which also hands it to
 * the players who are already there. Players who join later get the list in PostLogin.
 */
#include "KRGameMode.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "KRRemoteCallObject.h"
#include "Player/KRPlayerController.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/UObjectHash.h"

void AKRGameMode::DiscoverDefaultRemoteCallObjects()
{
	// The registry knows what content derives from the native classes, also where it is not loaded yet.
	TArray<UClass*> Classes = { UKRRemoteCallObject::StaticClass() };
	GetDerivedClasses( UKRRemoteCallObject::StaticClass(), Classes, true );
	TArray<FTopLevelAssetPath> NativePaths;
	for( const UClass* Class : Classes )
	{
		if( Class->IsNative() )
		{
			NativePaths.Add( Class->GetClassPathName() );
		}
	}
	TSet<FTopLevelAssetPath> FoundPaths;
	IAssetRegistry::GetChecked().GetDerivedClassNames( NativePaths, TSet<FTopLevelAssetPath>(), FoundPaths );

	TArray<FTopLevelAssetPath> Paths = FoundPaths.Array();
	// The set has no dependable order. Sorting by package and then by asset name gives the same
	// order of registration for the same classes.
	Paths.StableSort(
		[]( const FTopLevelAssetPath& A, const FTopLevelAssetPath& B )
		{
			const int32 Packages = A.GetPackageName().Compare( B.GetPackageName() );
			return Packages != 0 ? Packages < 0 : A.GetAssetName().Compare( B.GetAssetName() ) < 0;
		} );

	// Classes that were registered earlier stay in the list only if they are found again below.
	mRemoteCallObjectsClassNames.Empty();
	for( const FTopLevelAssetPath& Path : Paths )
	{
		UClass* const Class = TSoftClassPtr<UKRRemoteCallObject>( FSoftObjectPath( Path ) ).LoadSynchronous();
		// The editor keeps copies of content classes under these names.
		if( !Class || Class->GetName().StartsWith( TEXT( "SKEL_" ) ) || Class->GetName().StartsWith( TEXT( "REINST_" ) ) )
		{
			continue;
		}
		// No instance exists yet, so the default object is asked. Abstract classes are sorted out
		// before that.
		if( !Class->HasAnyClassFlags( CLASS_Abstract ) && Class->GetDefaultObject<UKRRemoteCallObject>()->ShouldRegisterRemoteCallObject( this ) )
		{
			RegisterRemoteCallObjectClass( Class );
		}
	}
	UE_LOG( LogGame, Log, TEXT( "Discovered %d Remote Call Objects on AKRGameMode::InitGame" ), mRemoteCallObjectsClassNames.Num() );
}

// Returns false and changes nothing if the class is null, abstract or already in the list, so a
// player is not given it twice from here.
bool AKRGameMode::RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass )
{
	if( !inClass || inClass->HasAnyClassFlags( CLASS_Abstract ) || mRemoteCallObjectsClassNames.Contains( inClass ) )
	{
		return false;
	}
	mRemoteCallObjectsClassNames.Add( inClass );
	RegisterCallObjectOnAllCurrentPlayers( inClass );
	UE_LOG( LogGame, Verbose, TEXT( "AKRGameMode::RegisterRemoteCallObjectClass: Registered Remote Call Object '%s'" ), *GetFullNameSafe( inClass ) );
	return true;
}

void AKRGameMode::RegisterCallObjectOnAllCurrentPlayers( TSubclassOf<UKRRemoteCallObject> inClass )
{
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		if( AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() ) )
		{
			Controller->RegisterRemoteCallObjectClass( inClass );
		}
	}
}
