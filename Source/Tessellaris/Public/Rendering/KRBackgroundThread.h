#pragma once

#include "CoreMinimal.h"

class UWorld;

/** Looks after the pooled visuals of a client beside its game thread. A dedicated server starts none. */
class TESSELLARIS_API FKRBackgroundThread
{
public:
	/** The world is about to be replaced. */
	static void Shutdown( UWorld* World ) {}
};
