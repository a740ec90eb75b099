#include "KRSaveSession.h"

#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRSaveSession)

UKRSaveSession* UKRSaveSession::Get( UWorld* world )
{
	check( world );
	const AKRGameMode* const GameMode = world->GetAuthGameMode<AKRGameMode>();
	return GameMode ? GameMode->GetSaveSession() : nullptr;
}

UKRSaveSession* UKRSaveSession::Get( const UObject* worldContext )
{
	UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	return World ? Get( World ) : nullptr;
}

bool UKRSaveSession::LoadGame( const FString& saveName )
{
	UE_LOG( LogSave, Error, TEXT( "Saves cannot be loaded: %s stays where it is" ), *saveName );
	return false;
}

void UKRSaveSession::SaveWorldImplementation( const FString& saveName )
{
	UE_LOG( LogSave, Error, TEXT( "The world cannot be saved: %s is not written" ), *saveName );
}

void UKRSaveSession::BundledSaveWorldImplementation( const FString& saveName )
{
	SaveWorldImplementation( saveName );
}
