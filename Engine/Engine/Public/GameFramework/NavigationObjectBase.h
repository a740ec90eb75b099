#pragma once

#include "GameFramework/Actor.h"
#include "NavigationObjectBase.generated.h"

/** An actor that marks a location in a level. */
UCLASS(abstract)
class ENGINE_API ANavigationObjectBase : public AActor
{
	GENERATED_BODY()

public:
	ANavigationObjectBase(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());
};
