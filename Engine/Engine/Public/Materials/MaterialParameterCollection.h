#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "MaterialParameterCollection.generated.h"

USTRUCT()
struct FCollectionScalarParameter
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Parameter)
	FName ParameterName;

	UPROPERTY(EditAnywhere, Category=Parameter)
	float DefaultValue = 0.f;
};

USTRUCT()
struct FCollectionVectorParameter
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Parameter)
	FName ParameterName;

	UPROPERTY(EditAnywhere, Category=Parameter)
	FLinearColor DefaultValue = FLinearColor::Black;
};

/** Named numbers and colours that many materials share. */
UCLASS(hidecategories=Object, MinimalAPI)
class ENGINE_API UMaterialParameterCollection : public UObject
{
	GENERATED_BODY()

public:
	/** The parameters with the values that they have in a world until it sets them. */
	UPROPERTY(EditAnywhere, Category=Material)
	TArray<FCollectionScalarParameter> ScalarParameters;

	UPROPERTY(EditAnywhere, Category=Material)
	TArray<FCollectionVectorParameter> VectorParameters;

	/** These return null for a parameter that the collection does not list. */
	const FCollectionScalarParameter* GetScalarParameterByName(FName ParameterName) const;
	const FCollectionVectorParameter* GetVectorParameterByName(FName ParameterName) const;
};
