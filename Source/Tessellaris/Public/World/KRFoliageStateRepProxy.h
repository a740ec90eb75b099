#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "KRFoliageStateRepProxy.generated.h"

/** Sends the removed foliage to one client. */
// TODO(World): the bundles that it sends.
UCLASS()
class TESSELLARIS_API AKRFoliageStateRepProxy : public AKRStaticReplicatedActor
{
	GENERATED_BODY()

public:
	AKRFoliageStateRepProxy();
};
