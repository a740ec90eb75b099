#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "KRMusicManager.generated.h"

class UKRGameInstance;

/** Plays the music. Which and when, says the class of content that the configuration names. */
UCLASS( Blueprintable, config=Engine )
class TESSELLARIS_API UKRMusicManager : public UObject
{
	GENERATED_BODY()

public:
	/** Of the configured class, or of this one when that cannot be used. */
	static UKRMusicManager* CreateMusicManager( UKRGameInstance* GameInstance );

protected:
	UPROPERTY( config )
	FSoftClassPath mMusicManagerClassName;
};
