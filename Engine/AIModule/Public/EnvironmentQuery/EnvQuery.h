#pragma once

#include "Engine/DataAsset.h"
#include "EnvironmentQuery/EnvQueryTypes.h"
#include "EnvQuery.generated.h"

class UEnvQueryGenerator;
class UEnvQueryTest;

/** A generator, with the tests that its items must pass. */
UCLASS(EditInlineNew)
class AIMODULE_API UEnvQueryOption : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Instanced, Category=Option)
	TObjectPtr<UEnvQueryGenerator> Generator;

	UPROPERTY(EditAnywhere, Instanced, Category=Option)
	TArray<TObjectPtr<UEnvQueryTest>> Tests;
};

/** An asset that describes a query for locations or actors. The options are tried in order, until one gives an item. */
UCLASS(BlueprintType)
class AIMODULE_API UEnvQuery : public UDataAsset
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Instanced, Category=Query)
	TArray<TObjectPtr<UEnvQueryOption>> Options;
};
