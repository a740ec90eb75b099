#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSchematic.generated.h"

/** What the session can unlock together, at a cost. Told apart by class. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSchematic : public UObject
{
	GENERATED_BODY()
};
