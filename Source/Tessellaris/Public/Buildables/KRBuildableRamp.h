#pragma once

#include "Buildables/KRBuildableFoundation.h"
#include "KRBuildableRamp.generated.h"

/** A foundation with a sloping top. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRamp : public AKRBuildableFoundation
{
	GENERATED_BODY()

public:
	AKRBuildableRamp( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	/** Returns the slope in degrees, from -90 to 90; 0 for a ramp without elevation. */
	float CalculateRampAngle() const;

	/** Whether the underside slopes too. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Ramp" )
	bool mIsDoubleRamp = false;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Ramp" )
	bool mIsRoof = false;

	/** Whether the ramp is upside down. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Ramp" )
	bool mIsInverted = false;
};

/** A ramp without a mesh component, for classes that are drawn through their instance data. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRampLightweight : public AKRBuildableRamp
{
	GENERATED_BODY()

public:
	AKRBuildableRampLightweight( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );
};
