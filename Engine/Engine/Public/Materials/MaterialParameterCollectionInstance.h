#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "MaterialParameterCollectionInstance.generated.h"

class UMaterialParameterCollection;

/** The values of a parameter collection in one world. */
UCLASS(MinimalAPI)
class ENGINE_API UMaterialParameterCollectionInstance : public UObject
{
	GENERATED_BODY()

public:
	void SetCollection(UMaterialParameterCollection* InCollection, UWorld* InWorld);
	const UMaterialParameterCollection* GetCollection() const { return Collection; }

private:
	UPROPERTY()
	TObjectPtr<UMaterialParameterCollection> Collection;

	TWeakObjectPtr<UWorld> World;
};
