#pragma once

#include "EnvironmentQuery/EnvQueryGenerator.h"
#include "EnvQueryGenerator_ProjectedPoints.generated.h"

/** The base of generators whose items are places on the ground. */
UCLASS(Abstract)
class AIMODULE_API UEnvQueryGenerator_ProjectedPoints : public UEnvQueryGenerator
{
	GENERATED_BODY()

public:
	UEnvQueryGenerator_ProjectedPoints();

	UPROPERTY(EditDefaultsOnly, Category=Generator)
	FEnvTraceData ProjectionData;

protected:
	/** Puts the points on the ground that the querier can walk on, and drops those without ground. */
	virtual void ProjectAndFilterNavPoints(TArray<FNavLocation>& Points, FEnvQueryInstance& QueryInstance) const;
	/** Makes the points the items of the query. */
	virtual void StoreNavPoints(const TArray<FNavLocation>& Points, FEnvQueryInstance& QueryInstance) const;
};
