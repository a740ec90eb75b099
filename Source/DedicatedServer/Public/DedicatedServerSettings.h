#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPath.h"
#include "DedicatedServerSettings.generated.h"

/** The session that a server opens by itself, when its command line names no map. */
UCLASS( config=Game, defaultconfig )
class DEDICATEDSERVER_API UDedicatedServerSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Empty for the engine's default map. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	FSoftObjectPath mMap;

	/** Saves are grouped under it. Empty for a new name with each new session. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	FString mSessionName;

	/** Goes on where the newest save of the session ends; without a name, the newest save of all. */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	bool mContinueSession = true;

	/** More options of the map, as "?Key=Value". */
	UPROPERTY( EditAnywhere, config, Category = "Session" )
	FString mMapOptions;
};
