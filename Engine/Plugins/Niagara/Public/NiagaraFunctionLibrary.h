#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "NiagaraFunctionLibrary.generated.h"

class UNiagaraComponent;
class UNiagaraSystem;

/** Whether a spawned component returns to a pool. This shell has no pool. */
enum class ENCPoolMethod : uint8
{
	None,
	AutoRelease,
	ManualRelease,
};

/** Spawns particle systems for callers that have no component of their own. */
UCLASS()
class NIAGARA_API UNiagaraFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** Spawns a component that belongs to the world settings. Returns null without a system or a world. */
	static UNiagaraComponent* SpawnSystemAtLocation(const UObject* WorldContextObject, UNiagaraSystem* SystemTemplate, FVector Location,
		FRotator Rotation = FRotator::ZeroRotator, FVector Scale = FVector::OneVector, bool bAutoDestroy = true, bool bAutoActivate = true,
		ENCPoolMethod PoolingMethod = ENCPoolMethod::None, bool bPreCullCheck = true);
};
