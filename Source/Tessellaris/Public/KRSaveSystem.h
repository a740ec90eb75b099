#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSaveSystem.generated.h"

/** Looks after the save files of the process: finds, sorts, backs up and removes them. */
UCLASS()
class TESSELLARIS_API UKRSaveSystem : public UObject
{
	GENERATED_BODY()

public:
	/** That of the world's game instance, or null. */
	static UKRSaveSystem* Get( UWorld* world );
	static UKRSaveSystem* Get( const UObject* worldContext );

	/** Once, right after it was made. */
	void Init() {}

	/** Reads the disk. */
	bool SaveGameExistsSync( const FString& saveName ) const;

	/** A name that no session has had yet. */
	FString GenerateNewSessionName( const UWorld* world );

	/** A world is being started from the save that its map names. */
	static bool mIsUsingBundledSaves;

private:
	TSet<FString> mUsedSessionNames;
};
