/*
 * Finds the save system of a world's game instance and keeps track of which session names are
 * taken and which save version is the newest. Init has to run first, because it creates the
 * delegate that listings report to and starts the first listing. GatherUsedSaveIdsCallback
 * rebuilds the names and the version from a list of headers. A successful save broadcasts the
 * static OnSaveCollectionChanged, which leads through OnSavesChanged to a new listing and on to
 * the object's own listeners.
 */
#include "Save/KRSaveSystem.h"

#include "Engine/World.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"
#include "Templates/UnrealTemplate.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSaveSystem )

bool UKRSaveSystem::mIsUsingBundledSaves = false;
FSimpleMulticastDelegate UKRSaveSystem::OnSaveCollectionChanged;

UKRSaveSystem* UKRSaveSystem::Get( UWorld* world )
{
	check( world );
	const UKRGameInstance* const GameInstance = world->GetGameInstance<UKRGameInstance>();
	return GameInstance ? GameInstance->GetSaveSystem() : nullptr;
}

UKRSaveSystem* UKRSaveSystem::Get( const UObject* worldContext )
{
	UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	return World ? Get( World ) : nullptr;
}

UWorld* UKRSaveSystem::GetWorld() const { return GetOuter() ? GetOuter()->GetWorld() : nullptr; }

void UKRSaveSystem::Init()
{
	GetSaveDirectoryPath(); // from now on other threads may ask for it
	mOnEnumerateSaveGamesComplete = MakeShared<FOnFindSaveGamesComplete>();
	GatherUsedSaveIdsAsync();
	UE_LOG( LogGame, Log, TEXT( "MaxNumBackupsaves: %i" ), mMaxNumBackupSaves );
	BackupSaveCleanup();
	mOnSaveCollectionChangedHandle = OnSaveCollectionChanged.AddUObject( this, &UKRSaveSystem::OnSavesChanged );
}

void UKRSaveSystem::BeginDestroy()
{
	// The delegate is static and outlives this object, so the binding is taken back here.
	OnSaveCollectionChanged.Remove( mOnSaveCollectionChangedHandle );
	mOnSaveCollectionChangedHandle.Reset();
	Super::BeginDestroy();
}

void UKRSaveSystem::OnSavesChanged()
{
	if( !GetWorld() )
	{
		return; // its game has ended, and another one has saved
	}
	GatherUsedSaveIdsAsync();
	mOnSavesChanged.Broadcast();
}

// ---------------------------------------------------------------------------------------------------------------------
// Session names

void UKRSaveSystem::GatherUsedSaveIdsAsync()
{
	mOnEnumerateSaveGamesComplete->AddUObject( this, &UKRSaveSystem::GatherUsedSaveIdsCallback );
	NativeEnumerateSaveGamesAsync();
}

void UKRSaveSystem::GatherUsedSaveIdsCallback( bool success, const TArray<FSaveHeader>& saves )
{
	mUsedSessionNames.Reset();
	mLatestSaveGameVersion = 0;
	for( const FSaveHeader& Save : saves )
	{
		mUsedSessionNames.Add( Save.SessionName );
		mLatestSaveGameVersion = FMath::Max( mLatestSaveGameVersion, Save.SaveVersion );
	}
}

bool UKRSaveSystem::IsSessionNameUsed( const FString& sessionName ) const
{
	// The first set is rebuilt with each listing. The second keeps names that were given out but
	// may not be in a save yet; without it, a listing would make them look free.
	return mUsedSessionNames.Contains( sessionName ) || mOwnSessionNames.Contains( sessionName );
}

void UKRSaveSystem::AddSessionNameToUsed( const FString& sessionName ) { mOwnSessionNames.Add( sessionName ); }

FString UKRSaveSystem::GenerateNewSessionName( const UWorld* world )
{
	// A server needs its first name before the first list is there.
	const TGuardValue<bool> OwnSaves( mIsUsingBundledSaves, false );
	GatherUsedSaveIdsCallback( true, NativeEnumerateSaveGamesSync() );
	FString Name;
	do
	{
		// Draws again until the name is in neither set.
		Name = FString::Printf( TEXT( "SERVER-SESSION%d" ), FMath::Rand() );
	} while( IsSessionNameUsed( Name ) );
	AddSessionNameToUsed( Name );
	return Name;
}
