#include "KRSaveSystem.h"

#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "KRGameInstance.h"
#include "Misc/Paths.h"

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

bool UKRSaveSystem::SaveGameExistsSync( const FString& saveName ) const
{
	// A name never leads out of the folder.
	return !saveName.IsEmpty() && saveName == FPaths::GetCleanFilename( saveName )
		&& IFileManager::Get().FileExists( *( FPaths::ProjectSavedDir() / TEXT( "SaveGames/server" ) / saveName + TEXT( ".sav" ) ) );
}

FString UKRSaveSystem::GenerateNewSessionName( const UWorld* world )
{
	FString Name;
	do
	{
		Name = FString::Printf( TEXT( "SERVER-SESSION%d" ), FMath::Rand() );
	}
	while( mUsedSessionNames.Contains( Name ) );
	mUsedSessionNames.Add( Name );
	return Name;
}
