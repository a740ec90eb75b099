#pragma once

#include "GameFramework/Actor.h"
#include "KRSkySphere.generated.h"

/** The sky of a level. */
UCLASS()
class TESSELLARIS_API AKRSkySphere : public AActor
{
	GENERATED_BODY()
};
