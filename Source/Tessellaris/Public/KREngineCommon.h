#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectPtr.h"
#include "KREngineCommon.generated.h"

class FOutputDevice;
class IEngineLoop;
class UEngine;
class UKRAtmosphereUpdater;
class UWorld;

/** The game's additions to the engine object, shared by all engine classes that the game can run in. */
USTRUCT()
struct TESSELLARIS_API FKREngineCommon
{
	GENERATED_BODY()

	/** Runs before the engine's own initialisation. */
	void Init( UEngine* InEngine, IEngineLoop* EngineLoop );
	void Start() {}
	void PreExit() {}
	void Tick( float DeltaSeconds );

	/** Executes a console command. Returns whether it was one of the game's commands. */
	bool Exec( UWorld* World, const TCHAR* Command, FOutputDevice& Ar );

	/** Lists the loaded textures that are not plain 2D textures, largest first, with totals for each texture group. */
	void HandleHiddenTextureStatsCommand( const TCHAR* Command, FOutputDevice& Ar );

	UKRAtmosphereUpdater* GetAtmosphereUpdater() const { return AtmosphereUpdater; }

private:
	UPROPERTY( Transient )
	TObjectPtr<UEngine> Engine;

	UPROPERTY()
	TObjectPtr<UKRAtmosphereUpdater> AtmosphereUpdater;
};
