#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRResourceNodeType.generated.h"

/** The kinds of places at which a resource can be extracted. */
UENUM( BlueprintType )
enum class EResourceNodeType : uint8
{
	Node,
	FrackingSatellite,
	FrackingCore,
	Geyser,
};
