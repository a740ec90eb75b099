#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "KRMusicManager.generated.h"

class APlayerController;
class UKRGameInstance;

/** Plays the music. The content subclass named in the configuration decides what is played and when. */
UCLASS( Blueprintable, config=Engine )
class TESSELLARIS_API UKRMusicManager : public UObject
{
	GENERATED_BODY()

public:
	/** Creates a music manager of the configured class, or of this class if the configured one cannot be used. */
	static UKRMusicManager* CreateMusicManager( UKRGameInstance* GameInstance );
	/** Returns the music manager of the object's game instance, or null. */
	static UKRMusicManager* Get( const UObject* worldContext );

	// TODO(Audio): let the music follow the player's area, and the number of creatures that attack him.
	void OnPlayerControllerBeginPlay( APlayerController* playerController ) {}
	void UpdateIncomingAttackers( int32 numAttackers ) {}

protected:
	UPROPERTY( config )
	FSoftClassPath mMusicManagerClassName;
};
