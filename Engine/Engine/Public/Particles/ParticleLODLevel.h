#pragma once

#include "CoreMinimal.h"
#include "Particles/TypeData/ParticleModuleTypeDataBase.h"
#include "ParticleLODLevel.generated.h"

/** The modules of an emitter at one level of detail. */
UCLASS(EditInlineNew, DefaultToInstanced)
class ENGINE_API UParticleLODLevel : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Instanced, Category=ParticleLODLevel)
	TObjectPtr<UParticleModuleTypeDataBase> TypeDataModule;
};
