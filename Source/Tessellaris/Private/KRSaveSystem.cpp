/*
 * Finds the save system through the world's game instance, and answers whether a save exists and
 * which name a new session gets. Init runs the backup cleanup and asks for the save directory
 * early.
 */
#include "KRSaveSystem.h"

#include "Engine/World.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSaveSystem)

bool UKRSaveSystem::mIsUsingBundledSaves = false;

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

void UKRSaveSystem::Init()
{
	UE_LOG( LogGame, Log, TEXT( "MaxNumBackupsaves: %i" ), mMaxNumBackupSaves );
	BackupSaveCleanup();
	GetSaveDirectoryPath();		// from now on other threads may ask for it
}

bool UKRSaveSystem::SaveGameExistsSync( const FString& saveName ) const
{
	FString Path;
	// Only the result of the lookup counts here; the path that it fills in is dropped.
	return GetAbsolutePathForSaveGame( GetWorld(), saveName, Path );
}

FString UKRSaveSystem::GenerateNewSessionName( const UWorld* world )
{
	FString Name;
	do
	{
		Name = FString::Printf( TEXT( "SERVER-SESSION%d" ), FMath::Rand() );
	}
	while( mUsedSessionNames.Contains( Name ) );
	// Remembered so that a later call which draws the same number has to draw again.
	mUsedSessionNames.Add( Name );
	return Name;
}
