#pragma once

#include "Equipment/KREquipment.h"
#include "KRDowsingStick.generated.h"

/** A hand tool that keeps track of the nearest water. It passes over all water volumes again and again, a few in each tick. */
UCLASS()
class TESSELLARIS_API AKRDowsingStick : public AKREquipment
{
	GENERATED_BODY()

public:
	void Tick( float deltaSeconds ) override;

	/** Returns the location of the nearest volume of the last complete pass; zero before there was one. */
	UFUNCTION( BlueprintPure, Category = "Dowsing Stick" )
	FVector GetWaterLocation() const { return mWaterLocation; }

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Dowsing Stick" )
	int32 mNumVolumesPerTick = 20;

private:
	void ExamineNextVolume();

	/** The water volumes of the world, gathered once. Some may have gone since. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<AActor>> mWaterVolumes;

	FVector mWaterLocation = FVector::ZeroVector;
	int32 mNextIndex = 0;
	/** The nearest volume of the current pass, and its squared distance less its squared radius. A value of 1 or less counts as none found. */
	int32 mBestIndex = 0;
	float mBestValue = 0.f;
};
