#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "ParticleModuleTypeDataBase.generated.h"

/** Says what an emitter spawns, and what simulates it. Without one, it spawns sprites on the CPU. */
UCLASS(Abstract, EditInlineNew, DefaultToInstanced)
class ENGINE_API UParticleModuleTypeDataBase : public UObject
{
	GENERATED_BODY()
};
