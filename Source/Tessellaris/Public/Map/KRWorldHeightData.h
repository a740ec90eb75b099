#pragma once

#include "CoreMinimal.h"
#include "Engine/DataAsset.h"
#include "KRWorldHeightData.generated.h"

/** The heights of the terrain, which are known even where no level is loaded. */
UCLASS()
class TESSELLARIS_API UKRWorldHeightData : public UDataAsset
{
	GENERATED_BODY()

public:
	/** Returns the height at a position on the map, with both axes from 0 to 1; 0 where there is no sample. */
	float GetZValueFromNormalizedPosition( FVector2D normalizedPosition ) const;

private:
	/** The samples, row by row. */
	UPROPERTY( EditAnywhere, Category = "Map" )
	TArray<float> mHeightData;

	/** The number of samples along each side. */
	UPROPERTY( EditAnywhere, Category = "Map" )
	int32 mHeightDataResolution = 0;
};
