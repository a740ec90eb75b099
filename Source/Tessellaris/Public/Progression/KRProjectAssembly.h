#pragma once

#include "GameFramework/Actor.h"
#include "KRProjectAssembly.generated.h"

/** The structure that the players build together in space. A world has one. */
UCLASS()
class TESSELLARIS_API AKRProjectAssembly : public AActor
{
	GENERATED_BODY()
};
