#pragma once

#include "Distributions/DistributionVector.h"
#include "KRCollectionParamUniformFloat.generated.h"

class UMaterialParameterCollection;

/** Lets particles drift with the wind. It reads the wind from the parameters that also move plants and clouds, and gives each particle a speed of its own. */
UCLASS( EditInlineNew )
class TESSELLARIS_API UKRCollectionParamUniformFloat : public UDistributionVector
{
	GENERATED_BODY()

public:
	UKRCollectionParamUniformFloat();

	bool IsPostLoadThreadSafe() const override { return false; }

	/** Returns a velocity with the wind of the component's world or, if data is no particle component, with the default values of the collection. */
	FVector GetValue( float time = 0.f, UObject* data = nullptr, int32 extreme = 0, FRandomStream* randomStream = nullptr ) const override;

protected:
	/** Without it, there is no wind. */
	UPROPERTY( EditAnywhere, Category = "Wind" )
	TObjectPtr<UMaterialParameterCollection> Collection;

	UPROPERTY( EditAnywhere, Category = "Wind" )
	FName WindDirectionParamName = TEXT( "WindDirection" );

	UPROPERTY( EditAnywhere, Category = "Wind" )
	FName WindIntensityParamName = TEXT( "WindSpeed" );

	// The factors on the wind speed between which each particle gets its own.

	UPROPERTY( EditAnywhere, Category = "Wind" )
	float IntensityMin = 1000.f;

	UPROPERTY( EditAnywhere, Category = "Wind" )
	float IntensityMax = 1500.f;

private:
	/** Returns the velocity of the wind. It is zero where there is no collection, no world or no such parameter. */
	FVector FindWind( const UObject* data ) const;
};
