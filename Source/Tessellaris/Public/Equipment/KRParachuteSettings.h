#pragma once

#include "Engine/DataAsset.h"
#include "KRParachuteSettings.generated.h"

/** How a character flies under a parachute. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRParachuteSettings : public UDataAsset
{
	GENERATED_BODY()

public:
	/** The parachute opens only at this vertical velocity or a lower one. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mMinimumVelocityForDeploy = -1500.f;

	/** The sink speed without horizontal speed, as a share of the physics volume's terminal velocity. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mTerminalVelocityMultiplier = 0.33f;

	/** The share of the horizontal speed that is added to the sink speed. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mLateralToTerminalConversionRatio = 0.33f;

	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mStrafeMaxSpeed = 1000.f;

	/** The horizontal speed while sprinting. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mShiftStrafeMaxSpeed = 1500.f;

	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mBrakingDeceleration = 100.f;

	/** The rate per second at which holding jump takes away horizontal speed. */
	UPROPERTY( EditDefaultsOnly, Category = "Parachute" )
	float mBrakingExponent = 2.4f;
};
