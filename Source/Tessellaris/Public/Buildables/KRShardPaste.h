#pragma once

#include "Buildables/KRBuildableFactory.h"

class UKRRemoteCallObject;

/** Returns the requests of a paste, keyed by shard type. */
TESSELLARIS_API FKRShardRequests MakeShardRequests( const FKRShardRequest& overclock, const FKRShardRequest& productionBoost );

/** Returns why a paste that a client sent must be refused, or null if it is in order. */
TESSELLARIS_API const TCHAR* FindReasonToRefusePaste(
	const UKRRemoteCallObject& caller, const AKRBuildableFactory& machine, const AKRCharacterPlayer& player, float overclock, float productionBoost );
