#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "KRFoliageRemoval.generated.h"

/** The record in which old saves kept the removed foliage of one type. */
// TODO(World): the saved fields and their migration.
UCLASS()
class TESSELLARIS_API AKRFoliageRemoval : public AKRStaticReplicatedActor
{
	GENERATED_BODY()
};
