#pragma once

#include "DataProviders/AIDataProvider.h"
#include "EnvironmentQuery/Generators/EnvQueryGenerator_ProjectedPoints.h"
#include "KREnvQueryGenerator_ForAngle.generated.h"

class UEnvQueryContext;

/** Generates points on the ground along rays that leave an actor at an angle to its forward direction. The actor's own place is not among them. */
UCLASS()
class TESSELLARIS_API UKREnvQueryGenerator_ForAngle : public UEnvQueryGenerator_ProjectedPoints
{
	GENERATED_BODY()

public:
	UKREnvQueryGenerator_ForAngle();

	void GenerateItems( FEnvQueryInstance& queryInstance ) const override;

protected:
	/** Reads the values that the query binds to its parameters. */
	void BindDataToDataProviders( FEnvQueryInstance& queryInstance ) const;

	/** The length of a ray. */
	UPROPERTY( EditAnywhere, Category = "Generator" )
	FAIDataProviderFloatValue mDistance;

	/** From 1 to 359 degrees. */
	UPROPERTY( EditAnywhere, Category = "Generator" )
	FAIDataProviderFloatValue mAngle;

	/** The distance between two points of a ray. */
	UPROPERTY( EditAnywhere, Category = "Generator" )
	FAIDataProviderFloatValue mStepSize;

	/** Whether there is a second ray, on the other side of the forward direction. */
	UPROPERTY( EditAnywhere, Category = "Generator" )
	FAIDataProviderBoolValue mGenerateMirroredPoints;

	/** Gives the actors that the rays leave. */
	UPROPERTY( EditAnywhere, Category = "Generator" )
	TSubclassOf<UEnvQueryContext> mCenterActor;
};
