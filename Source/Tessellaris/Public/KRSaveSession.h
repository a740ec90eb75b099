#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSaveSession.generated.h"

class AKRGameMode;

/** Saves and restores one running world. The game mode owns it. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRSaveSession : public UObject
{
	GENERATED_BODY()

public:
	/** That of the world's game mode; null on a client. */
	static UKRSaveSession* Get( UWorld* world );
	static UKRSaveSession* Get( const UObject* worldContext );

	void Init( bool shouldLoadSave, AKRGameMode* gameMode ) {}

	/** Before the world's actors are initialised. @return whether the world is that of the save now. */
	bool LoadGame( const FString& saveName );
	/** When all actors are initialised: tells the restored ones. */
	void RoutePostLoadGame() {}

	void SaveWorldImplementation( const FString& saveName );
	void BundledSaveWorldImplementation( const FString& saveName );

	/** Tells the worlds of different sessions apart. */
	FString GetSaveGameIdentifier() const { return FString(); }
	int32 GetNumRotatingAutosaves() const { return mNumRotatingAutosaves; }

private:
	UPROPERTY( config )
	int32 mNumRotatingAutosaves = 3;
};
