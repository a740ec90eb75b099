#include "Audio/KRMusicManager.h"

#include "Engine/World.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(KRMusicManager)

UKRMusicManager* UKRMusicManager::CreateMusicManager( UKRGameInstance* GameInstance )
{
	check( GameInstance );

	const FSoftClassPath& ClassName = GetDefault<UKRMusicManager>()->mMusicManagerClassName;
	UClass* Class = ClassName.TryLoadClass<UKRMusicManager>();
	if( !Class )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to load music manager class %s, defaulting to KRMusicManager" ), *ClassName.ToString() );
		Class = UKRMusicManager::StaticClass();
	}
	return NewObject<UKRMusicManager>( GameInstance, Class, TEXT( "MusicManager" ) );
}

UKRMusicManager* UKRMusicManager::Get( const UObject* worldContext )
{
	const UWorld* const World = worldContext ? worldContext->GetWorld() : nullptr;
	const UKRGameInstance* const GameInstance = World ? Cast<UKRGameInstance>( World->GetGameInstance() ) : nullptr;
	return GameInstance ? GameInstance->GetMusicManager() : nullptr;
}
