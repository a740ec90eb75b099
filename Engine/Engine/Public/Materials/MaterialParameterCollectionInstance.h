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

	bool SetScalarParameterValue(FName ParameterName, float ParameterValue)
	{
		ScalarParameterValues.Add(ParameterName, ParameterValue);
		return true;
	}
	bool SetVectorParameterValue(FName ParameterName, const FLinearColor& ParameterValue)
	{
		VectorParameterValues.Add(ParameterName, ParameterValue);
		return true;
	}
	/** These return false, and give no value, for a parameter that was never set and that the collection does not list. */
	bool GetScalarParameterValue(FName ParameterName, float& OutParameterValue) const;
	bool GetVectorParameterValue(FName ParameterName, FLinearColor& OutParameterValue) const;

private:
	UPROPERTY()
	TObjectPtr<UMaterialParameterCollection> Collection;

	TWeakObjectPtr<UWorld> World;

	TMap<FName, float> ScalarParameterValues;
	TMap<FName, FLinearColor> VectorParameterValues;
};
