#pragma once

#include "Engine/DataAsset.h"
#include "Templates/SubclassOf.h"
#include "KRJetPackFuelParameters.generated.h"

class UKRItemDescriptor;

/** How a jetpack flies on one kind of fuel. A fuel level is a number from 0 to 1. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRJetPackFuelParameters : public UDataAsset
{
	GENERATED_BODY()

public:
	/** The upward acceleration. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mThrustPower = 4000.f;

	/** Above this vertical speed, the thrust is reduced by the share mVelocityZExtremeDamper. Below its negative, the thrust is raised by that share. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mVelocityZExtreme = 350.f;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mVelocityZExtremeDamper = 0.9f;

	/** The seconds after a jump until the thrust can start. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mJumpBeforeThrustTime = 0.3f;

	/** The shares of mMaxFuel that a second on the ground adds to the fuel level, and that a second of thrust takes from it. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mFuelRegenRate = 0.5f;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mFuelConsumeRate = 0.2f;

	/** The seconds for which an empty jetpack cannot thrust. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mThrustCooldownDefault = 0.4f;

	/** The fuel level that one charge of items buys. The jetpack is not filled beyond it. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mFuelWorth = 0.5f;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mMaxFuel = 1.f;

	/** The least air control of the wearer. */
	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	float mThrustAirControl = 0.3f;

	UPROPERTY( EditDefaultsOnly, Category = "Fuel" )
	TSubclassOf<UKRItemDescriptor> mFuelTypeDesc;
};
