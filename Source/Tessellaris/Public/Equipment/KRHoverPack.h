#pragma once

#include "Equipment/KREquipment.h"
#include "KRHoverPack.generated.h"

UENUM( BlueprintType )
enum class EHoverPackMode : uint8
{
	HPM_Inactive,
	HPM_Hover,
	HPM_HoverSlowFall,
};

/** Back equipment that lets its wearer hover within reach of a power connection. */
// TODO(Equipment): the search for a connection, power, input, switching the hover mode, and replication.
UCLASS()
class TESSELLARIS_API AKRHoverPack : public AKREquipment
{
	GENERATED_BODY()

public:
	float GetMaxSpeed( bool isSprinting ) const { return GetHoverSpeed( isSprinting ); }
	float GetHoverSpeed( bool isSprinting ) const { return mHoverSpeed * GetSprintFactor( isSprinting ); }
	float GetHoverAccelerationSpeed( bool isSprinting ) const { return mHoverAccelerationSpeed * GetSprintFactor( isSprinting ); }
	float GetMaxDistanceFromCurrentConnection() const { return mPowerConnectionSearchRadius; }
	/** Returns the wearer's height above the power connection; 0 without one. */
	float GetHeightAboveCurrentConnection() const;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverSpeed = 800.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverAccelerationSpeed = 2000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverSprintMultiplier = 2.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mHoverFriction = 0.99f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mFallSpeedLimitWhenPowered = 300.f;

	UPROPERTY( EditDefaultsOnly, Category = "Hover Pack" )
	float mPowerConnectionSearchRadius = 3000.f;

	EHoverPackMode mCurrentHoverMode = EHoverPackMode::HPM_Inactive;
	bool mHasConnection = false;
	/** The location of the power connection, while mHasConnection is set. */
	FVector mCurrentConnectionLocation = FVector::ZeroVector;

private:
	float GetSprintFactor( bool isSprinting ) const { return isSprinting ? mHoverSprintMultiplier : 1.f; }
};
