#pragma once

#include "GameFramework/Actor.h"
#include "KRStaticReplicatedActor.generated.h"

/** A replicated actor that never moves. It starts dormant, so a change reaches clients only after ForceNetUpdate or FlushNetDormancy. */
UCLASS()
class TESSELLARIS_API AKRStaticReplicatedActor : public AActor
{
	GENERATED_BODY()

public:
	AKRStaticReplicatedActor();
};
