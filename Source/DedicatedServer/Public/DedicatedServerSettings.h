#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPath.h"
#include "DedicatedServerSettings.generated.h"

/** Describes the session that a server opens on its own when its command line names no map. */
UCLASS( config=Game, defaultconfig )
class DEDICATEDSERVER_API UDedicatedServerSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** The map to open; empty for the engine's default map. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	FSoftObjectPath mMap;

	/** The name under which the saves are grouped. If empty, each new session gets a generated name. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	FString mSessionName;

	/** Whether to load the newest save of the session or, without a session name, the newest save of all. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	bool mContinueSession = true;

	/** Whether to save the world when the server stops. The switch -SaveOnStop turns this on too. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	bool mSaveOnStop = false;

	/** Additional URL options for the map, written as "?Key=Value". */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	FString mMapOptions;
};
