#pragma once

#include "GameFramework/Actor.h"
#include "KRProjectAssembly.generated.h"

/** What the players build together in space. One in a world. */
UCLASS()
class TESSELLARIS_API AKRProjectAssembly : public AActor
{
	GENERATED_BODY()
};
