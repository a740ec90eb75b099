#pragma once

#include "Resources/KRResourceSettings.h"
#include "KRRadiationSettings.generated.h"

class UKRDamageType;

/** One example of a radioactive stack and its reach, for the tools of designers. The game neither reads nor writes it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FRadiationVisualization
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	FName Case;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	int32 ItemAmount = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	float Decay = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	int32 UnitMultiplier = 0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	float HighestIntensity = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	float HighestDamageInterval = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	float DistanceForHighestIntensity = 0.f;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Radiation" )
	float DistanceForNoticableIntensity = 0.f;
};

/** Numbers about radiation that hold for the whole game. */
UCLASS( config=Game, defaultconfig )
class TESSELLARIS_API UKRRadiationSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** A radioactive node of each purity radiates like this many of its items. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	TMap<EResourcePurity, int32> mNodeRadiationPurityAmounts;

	/** How many intervals of damage a second of exposure has, at the intensities 0 and 1. The second also limits the intervals of one hit. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMinDamageInterval = 0.f;

	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMaxDamageInterval = 0.f;

	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mDamagePerInterval = 0.f;

	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	TSubclassOf<UKRDamageType> mRadiationDamageType;

	/** The summed intensity that a receiver gets as 1. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMaxIntensity = 0.f;

	/** In metres. An emitter that is nearer counts as if it were this far away. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMinDistanceToSource = 0.f;

	/** A summed intensity of this or less is harmless. It is also the smallest decay that an emitter without an item class may have. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mMinRadiationThreshold = 0.f;

	/** The exponent by which radiation weakens with each metre, on top of its spreading. */
	UPROPERTY( EditAnywhere, config, Category = "Radiation" )
	float mRadiationFalloffByDistance = 0.f;
};
