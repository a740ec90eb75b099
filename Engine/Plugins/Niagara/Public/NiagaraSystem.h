#pragma once

#include "Particles/ParticleSystem.h"
#include "NiagaraSystem.generated.h"

/** A particle system of content. This is a shell: it only identifies the effect. */
UCLASS(BlueprintType)
class NIAGARA_API UNiagaraSystem : public UFXSystemAsset
{
	GENERATED_BODY()

public:
	/** The seconds after which a spawned effect has finished; 0 for one that lasts until it is deactivated. */
	UPROPERTY(EditAnywhere, Category=Niagara)
	float EffectDuration = 0.f;
};
