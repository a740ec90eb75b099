#pragma once

#include "Particles/TypeData/ParticleModuleTypeDataBase.h"
#include "ParticleModuleTypeDataGpu.generated.h"

/** Lets the graphics card simulate an emitter. */
UCLASS(EditInlineNew)
class ENGINE_API UParticleModuleTypeDataGpu : public UParticleModuleTypeDataBase
{
	GENERATED_BODY()
};
