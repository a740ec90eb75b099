#pragma once

#include "Settings/KRSettings.h"
#include "KREnvironmentSettings.generated.h"

class UMaterialParameterCollection;

/** The material parameters through which the world's surroundings are drawn. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKREnvironmentSettings : public UKRSettings
{
	GENERATED_BODY()

public:
	static UMaterialParameterCollection* GetWorldBoundsParameters();
	static UMaterialParameterCollection* GetWeatherParameters();

	/** The names of the parameters of the world bounds collection: the corner with the smallest coordinates, and the size. */
	static const FName WorldBoundsMinName;
	static const FName WorldBoundsExtentName;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "World Bounds" )
	TObjectPtr<UMaterialParameterCollection> mWorldBoundsParameters;

	UPROPERTY( EditDefaultsOnly, Category = "Weather" )
	TObjectPtr<UMaterialParameterCollection> mWeatherParameters;
};
