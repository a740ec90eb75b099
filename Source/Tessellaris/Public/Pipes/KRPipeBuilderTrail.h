#pragma once

#include "GameFramework/Actor.h"
#include "KRPipeBuilderTrail.generated.h"

/** Follows a pipe builder and plays the build effects of the pipelines that it lays. Nothing of it is saved. */
UCLASS()
class TESSELLARIS_API AKRPipeBuilderTrail : public AActor
{
	GENERATED_BODY()

	// TODO(Pipes): the queue of pipelines, and playing their build effects one after the other.
};
