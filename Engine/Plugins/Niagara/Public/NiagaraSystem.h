#pragma once

#include "Particles/ParticleSystem.h"
#include "NiagaraSystem.generated.h"

/** A particle system of content. This is a shell: it only identifies the effect. */
UCLASS(BlueprintType)
class NIAGARA_API UNiagaraSystem : public UFXSystemAsset
{
	GENERATED_BODY()
};
