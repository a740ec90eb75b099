#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "CurvePanningInterface.generated.h"

UINTERFACE()
class ENGINE_API UCurvePanningInterface : public UInterface
{
	GENERATED_BODY()
};

/** Marks an object whose curves the editor pans together. It has no effect in a game. */
class ENGINE_API ICurvePanningInterface
{
	GENERATED_BODY()
};
