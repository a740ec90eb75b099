#include "Map/KRIconDatabaseSubsystem.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Map/KRIconLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRIconDatabaseSubsystem)

AKRIconDatabaseSubsystem* AKRIconDatabaseSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mIconDatabaseSubsystem ); }

AKRIconDatabaseSubsystem* AKRIconDatabaseSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mIconDatabaseSubsystem );
}

void AKRIconDatabaseSubsystem::Init()
{
	ScanForIconLibraries();
	UE_CLOG( !mGlobalIconLibraries.IsEmpty(), LogGame, Warning, TEXT( "Icons cannot be asked for: those of the %d icon libraries get no numbers" ),
		mGlobalIconLibraries.Num() );
}

void AKRIconDatabaseSubsystem::ScanForIconLibraries()
{
	TArray<FAssetData> Assets;
	IAssetRegistry::GetChecked().GetAssetsByClass( UKRIconLibrary::StaticClass()->GetClassPathName(), Assets, true );
	for( const FAssetData& Asset : Assets )
	{
		if( UKRIconLibrary* const Library = Cast<UKRIconLibrary>( Asset.GetAsset() ) )
		{
			mGlobalIconLibraries.AddUnique( Library );
		}
	}
}
