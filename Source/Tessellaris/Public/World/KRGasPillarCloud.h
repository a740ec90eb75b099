#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "KRGasPillarCloud.generated.h"

/** The poisonous cloud around a group of gas pillars. */
// TODO(World): the pillars, the damage and saving.
UCLASS()
class TESSELLARIS_API AKRGasPillarCloud : public AKRStaticReplicatedActor
{
	GENERATED_BODY()
};
