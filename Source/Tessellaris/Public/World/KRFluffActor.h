#pragma once

#include "GameFramework/Actor.h"
#include "KRFluffActor.generated.h"

/**
 * An actor for content that only brings life into the scenery. If it implements IKRSignificanceInterface, it is registered by type. It then gains
 * significance at once in a world without an enabled significance manager, and hears nothing from an enabled one.
 */
UCLASS()
class TESSELLARIS_API AKRFluffActor : public AActor
{
	GENERATED_BODY()

public:
	AKRFluffActor();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
};
