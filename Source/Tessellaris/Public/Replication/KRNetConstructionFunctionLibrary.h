#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Misc/NetworkGuid.h"
#include "KRNetConstructionFunctionLibrary.generated.h"

class AKRPlayerState;
class UNetDriver;
class UWorld;
struct FNetConstructionID;

/** Translates between players and objects and the numbers by which a construction request names them. The driver must not be null. */
UCLASS()
class TESSELLARIS_API UKRNetConstructionFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Returns the player's number in construction ids, or -1 for null. The slots from 128 on share the numbers of the lower ones. */
	static int8 GetNetPlayerID( const AKRPlayerState* player );
	/** Returns the number of the first local player, or -1 if there is none. */
	static int8 GetLocalNetPlayerID( const UWorld* world );
	/** Returns whether the player of a controller has asked from a client for the building or vehicle with this construction id. */
	static bool IsRequestOf( const AActor* controller, const FNetConstructionID& constructionID );
	/** Returns the GUID under which a client knows an object. Returns an invalid one on the server. */
	static FNetworkGUID GetNetworkGUID( const UNetDriver* netDriver, const UObject* object );
	/** Returns the object that the player of a construction id knows under a GUID. Returns null if that player has left. */
	static UObject* GetObjectFromNetGUID( const UNetDriver* netDriver, const FNetConstructionID& constructionID, const FNetworkGUID& guid );
};
