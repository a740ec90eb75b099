#pragma once

#include "Components/PrimitiveComponent.h"
#include "GameFramework/Pawn.h"

/** Returns the pawn if a begin-overlap event tells that one has moved into a volume. Returns null for other actors and parts, and for a pawn that appeared inside. */
inline APawn* GetEnteringPawn( AActor* other, const UPrimitiveComponent* otherComp, bool fromSweep )
{
	APawn* const Pawn = fromSweep ? Cast<APawn>( other ) : nullptr;
	return Pawn && Pawn->GetRootComponent() == otherComp ? Pawn : nullptr;
}
