#pragma once

#include "Components/StaticMeshComponent.h"
#include "KRPoolableProxyComponentBase.generated.h"

/**
 * Marks the place of a visual in the decoration template of a building. The component is never created: its class selects the pool whose components draw
 * the visual while the building is near the player.
 */
UCLASS( Blueprintable, meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPoolableProxyComponentBase : public UStaticMeshComponent
{
	GENERATED_BODY()

public:
	UKRPoolableProxyComponentBase();
};
