#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectPtr.h"
#include "KREngineCommon.generated.h"

class FOutputDevice;
class IEngineLoop;
class UEngine;
class UKRAtmosphereUpdater;
class UWorld;

/** What the game adds to the engine object, whichever engine class it runs in. */
USTRUCT()
struct TESSELLARIS_API FKREngineCommon
{
	GENERATED_BODY()

	/** Before the engine's own initialisation. */
	void Init( UEngine* InEngine, IEngineLoop* EngineLoop );
	void Start() {}
	void PreExit() {}
	void Tick( float DeltaSeconds );

	/** @return whether the command was one of the game's. */
	bool Exec( UWorld* World, const TCHAR* Command, FOutputDevice& Ar );

	/** Lists the textures in memory that are no flat pictures, largest first, with totals for each texture group. */
	void HandleHiddenTextureStatsCommand( const TCHAR* Command, FOutputDevice& Ar );

	UKRAtmosphereUpdater* GetAtmosphereUpdater() const { return AtmosphereUpdater; }

private:
	UPROPERTY( Transient )
	TObjectPtr<UEngine> Engine;

	UPROPERTY()
	TObjectPtr<UKRAtmosphereUpdater> AtmosphereUpdater;
};
