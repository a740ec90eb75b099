#pragma once

#include "GameFramework/Pawn.h"
#include "KRDriveablePawn.generated.h"

/** The base of all that a player can drive or sit in. */
UCLASS( Abstract )
class TESSELLARIS_API AKRDriveablePawn : public APawn
{
	GENERATED_BODY()
};
