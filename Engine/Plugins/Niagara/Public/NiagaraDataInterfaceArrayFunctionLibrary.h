/*
 * Declares a static helper that stores a vector array on an effect component under a parameter
 * name.
 */
#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "NiagaraDataInterfaceArrayFunctionLibrary.generated.h"

class UNiagaraComponent;

/** Sets the parameters of effects that are arrays. */
UCLASS()
class NIAGARA_API UNiagaraDataInterfaceArrayFunctionLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/* A null component is ignored; repeating a name replaces its array. */
	static void SetNiagaraArrayVector(UNiagaraComponent* NiagaraSystem, FName OverrideName, const TArray<FVector>& ArrayData);
};
