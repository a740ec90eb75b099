#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "NiagaraSystem.generated.h"

/** A particle system of content. This is a shell: it only identifies the effect. */
UCLASS(BlueprintType)
class NIAGARA_API UNiagaraSystem : public UObject
{
	GENERATED_BODY()
};
