#pragma once

#include "CoreMinimal.h"
#include "Particles/ParticleLODLevel.h"
#include "ParticleEmitter.generated.h"

/** One source of particles in a particle system. This is a shell: it only has its levels of detail. */
UCLASS(EditInlineNew, DefaultToInstanced)
class ENGINE_API UParticleEmitter : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Instanced, Category=ParticleEmitter)
	TArray<TObjectPtr<UParticleLODLevel>> LODLevels;
};
