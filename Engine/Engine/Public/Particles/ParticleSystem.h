#pragma once

#include "CoreMinimal.h"
#include "Particles/ParticleEmitter.h"
#include "UObject/Object.h"
#include "ParticleSystem.generated.h"

/** The base of the particle effects of all effect systems. */
UCLASS(abstract, BlueprintType)
class ENGINE_API UFXSystemAsset : public UObject
{
	GENERATED_BODY()
};

/** A particle effect of content. This is a shell: it only identifies the effect. */
UCLASS(BlueprintType)
class ENGINE_API UParticleSystem : public UFXSystemAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Instanced, Category=ParticleSystem)
	TArray<TObjectPtr<UParticleEmitter>> Emitters;

	/** The seconds after which a spawned emitter of this effect has finished; 0 for an effect that loops. */
	UPROPERTY(EditAnywhere, Category=ParticleSystem)
	float EmitterDuration = 1.f;
};
