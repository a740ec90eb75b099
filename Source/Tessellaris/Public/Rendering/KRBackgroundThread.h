#pragma once

#include "CoreMinimal.h"

class UWorld;

/** The thread that updates a client's pooled visuals beside the game thread. A dedicated server does not start it. */
class TESSELLARIS_API FKRBackgroundThread
{
public:
	/** Called before the world is replaced. */
	static void Shutdown( UWorld* World ) {}
};
