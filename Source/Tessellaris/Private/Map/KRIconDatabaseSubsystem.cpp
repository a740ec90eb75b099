/*
 * Numbers the icons of all icon libraries for the running game and answers queries by number or
 * type. Init collects the libraries and builds the table once; loading a save builds it again. A
 * local ID contains the library's position in mGlobalIconLibraries, so it is only valid while that
 * order holds. FPersistentGlobalIconId names the library by its path instead, and two methods
 * convert between both forms.
 */
#include "Map/KRIconDatabaseSubsystem.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRIconDatabaseSubsystem )

namespace
{
	constexpr int32 IconNumberBits = 16;
	constexpr int32 IconNumberMask = ( 1 << IconNumberBits ) - 1;

	// Library 2 and number 5 give 2 * 65536 + 5 = 131077. A number above 65535 loses its upper
	// bits.
	int32 MakeLocalIconId( int32 libraryIndex, int32 numberInLibrary ) { return ( libraryIndex << IconNumberBits ) | ( numberInLibrary & IconNumberMask ); }
}

AKRIconDatabaseSubsystem* AKRIconDatabaseSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mIconDatabaseSubsystem ); }

AKRIconDatabaseSubsystem* AKRIconDatabaseSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mIconDatabaseSubsystem );
}

void AKRIconDatabaseSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent with the actor's first replication only, so a library added later does not reach
	// clients that already have the actor.
	DOREPLIFETIME_CONDITION( AKRIconDatabaseSubsystem, mGlobalIconLibraries, COND_InitialOnly );
}

// --- Building the table ---

void AKRIconDatabaseSubsystem::Init()
{
	ScanForIconLibraries();
	TryInitializeDatabase();
}

void AKRIconDatabaseSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Init();
	// Init skips the table once it has been built, so libraries that this scan added would be
	// missing without a second build.
	BuildTable();
}

void AKRIconDatabaseSubsystem::ScanForIconLibraries()
{
	// Goes in before the scan, so in an empty list the default library gets index 0 and its local
	// IDs equal its own numbers. AddUnique keeps earlier positions when the scan is repeated.
	if( mDefaultIconLibrary.LoadSynchronous() )
	{
		mGlobalIconLibraries.AddUnique( mDefaultIconLibrary );
	}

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

void AKRIconDatabaseSubsystem::TryInitializeDatabase()
{
	// Without any library the database stays uninitialized, and a later call can try again.
	if( !mIsInitialized && !mGlobalIconLibraries.IsEmpty() )
	{
		BuildTable();
		mIsInitialized = true;
		// Comes last, so that listeners find the table filled and the flag set.
		mOnDatabaseAvailable.Broadcast();
	}
}

void AKRIconDatabaseSubsystem::BuildTable()
{
	// Each build starts from nothing; otherwise a second one would add the same icons again.
	mAllIconData.Reset();
	mIconIdToIconDataMap.Reset();
	mTextureToIconId.Reset();
	mIconIdsByType.Reset();

	for( int32 LibraryIndex = 0; LibraryIndex < mGlobalIconLibraries.Num(); ++LibraryIndex )
	{
		const UKRIconLibrary* const Library = mGlobalIconLibraries[ LibraryIndex ].LoadSynchronous();
		// A library that fails to load still uses up its index, so the IDs of the libraries after
		// it do not shift.
		if( !Library )
		{
			continue;
		}
		// Icon is a copy on purpose: writing the local ID into the library would make the next
		// build start from a changed number.
		for( FIconData Icon : Library->mIconData )
		{
			Icon.ID = MakeLocalIconId( LibraryIndex, Icon.ID );
			mAllIconData.Add( Icon );
			mIconIdToIconDataMap.Add( Icon.ID, Icon );
			if( !Icon.Texture.IsNull() )
			{
				mTextureToIconId.Add( Icon.Texture, Icon.ID );
			}
			if( Icon.IconType != EIconType::ESIT_None )
			{
				mIconIdsByType.FindOrAdd( Icon.IconType ).Add( Icon.ID );
			}
		}
	}
}

// --- Queries ---

void AKRIconDatabaseSubsystem::GetAllIconDataForType( EIconType iconType, bool includeHidden, TArray<FIconData>& out_iconData ) const
{
	// Unknown types give an empty list. The lookup below cannot fail, because BuildTable enters an
	// ID in the map before listing it by type. Results are added to whatever out_iconData already
	// holds.
	for( const int32 IconID : mIconIdsByType.FindRef( iconType ) )
	{
		if( const FIconData& Icon = mIconIdToIconDataMap[ IconID ]; includeHidden || !Icon.Hidden )
		{
			out_iconData.Add( Icon );
		}
	}
}

bool AKRIconDatabaseSubsystem::GetIconDataForIconID( int32 iconID, FIconData& out_iconData ) const
{
	const FIconData* const Icon = mIconIdToIconDataMap.Find( iconID );
	// An unknown ID leaves out_iconData as it was.
	if( Icon )
	{
		out_iconData = *Icon;
	}
	return Icon != nullptr;
}

UObject* AKRIconDatabaseSubsystem::GetIconTextureFromIconID( int32 iconID ) const
{
	const FIconData* const Icon = mIconIdToIconDataMap.Find( iconID );
	return Icon ? UKRIconLibrary::GetTextureFromIconData( *Icon ) : nullptr;
}

int32 AKRIconDatabaseSubsystem::ResolvePersistentGlobalIconId( const FPersistentGlobalIconId& IconId ) const
{
	const TSoftObjectPtr<UKRIconLibrary> Library = IconId.IconLibrary.IsNull() ? mDefaultIconLibrary
																			   : TSoftObjectPtr<UKRIconLibrary>( FSoftObjectPath( IconId.IconLibrary ) );
	const int32 LibraryIndex = mGlobalIconLibraries.Find( Library );
	// An unlisted library gives 0. Whether the library contains that icon is not checked.
	return LibraryIndex == INDEX_NONE ? 0 : MakeLocalIconId( LibraryIndex, IconId.IconID );
}

FPersistentGlobalIconId AKRIconDatabaseSubsystem::ResolveLocalIconId( int32 iconID ) const
{
	FPersistentGlobalIconId Result;
	// Undoes MakeLocalIconId: 131077 gives library 2 and number 5. The unsigned shift keeps the
	// index from becoming negative, and an index outside the list returns a default result.
	if( const int32 LibraryIndex = static_cast<int32>( static_cast<uint32>( iconID ) >> IconNumberBits ); mGlobalIconLibraries.IsValidIndex( LibraryIndex ) )
	{
		Result.IconLibrary = mGlobalIconLibraries[ LibraryIndex ].ToSoftObjectPath().GetAssetPath();
		Result.IconID = iconID & IconNumberMask;
	}
	return Result;
}
