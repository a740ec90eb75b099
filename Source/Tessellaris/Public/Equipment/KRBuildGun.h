#pragma once

#include "Equipment/KREquipment.h"

#include "KRBuildGun.generated.h"

class UKRBuildGunModeDescriptor;

/** One of the things that a build gun can be doing. Its outer is the gun. */
UCLASS( Abstract )
class TESSELLARIS_API UKRBuildGunState : public UObject
{
	GENERATED_BODY()

	// TODO(Equipment): beginning, ticking and ending the state, its input and its remote calls.
};

/** The tool with which players build, dismantle and paint. */
UCLASS()
class TESSELLARIS_API AKRBuildGun : public AKREquipment
{
	GENERATED_BODY()

public:
	// TODO(Equipment): the other states and the way between them, the modes, and the trace that updates mPlacementLocation. Until then it always builds.
	AKRBuildGun();

	UKRBuildGunState* GetCurrentState() const { return mCurrentState; }

	/** Returns whether the gun is in exactly this mode; false for null. */
	bool IsCurrentBuildGunMode( TSubclassOf<UKRBuildGunModeDescriptor> mode ) const;

	// TODO(Equipment): leave the current state.
	void GotoNoneState() {}

	float GetDefaultBuildGunRange() const { return mBuildDistanceMax; }

	/** Returns the place that the gun was last aimed at. */
	const FVector& GetPlacementLocation() const { return mPlacementLocation; }

private:
	UPROPERTY()
	TObjectPtr<UKRBuildGunState> mCurrentState;

	UPROPERTY()
	TSubclassOf<UKRBuildGunModeDescriptor> mCurrentBuildGunMode;

	UPROPERTY( EditDefaultsOnly, Category = "Build Gun" )
	float mBuildDistanceMax = 10000.f;

	FVector mPlacementLocation = FVector::ZeroVector;
};
