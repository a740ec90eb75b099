#pragma once

#include "GameFramework/Actor.h"
#include "KRFluffActor.generated.h"

/** An actor whose content may tick at a rate that suits its distance. It must implement IKRSignificanceInterface for that. */
UCLASS()
class TESSELLARIS_API AKRFluffActor : public AActor
{
	GENERATED_BODY()

public:
	AKRFluffActor();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
};
