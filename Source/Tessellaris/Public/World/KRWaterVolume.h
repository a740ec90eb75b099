#pragma once

#include "GameFramework/PhysicsVolume.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "KRWaterVolume.generated.h"

// TODO(World): the list in the world settings, significance, navigation, sounds and the underwater look.

/** Water to swim in and to pump. It never runs dry, and any number of pumps may stand in it. */
UCLASS()
class TESSELLARIS_API AKRWaterVolume : public APhysicsVolume, public IKRExtractableResourceInterface
{
	GENERATED_BODY()

public:
	AKRWaterVolume();

	void OnConstruction( const FTransform& transform ) override;
	void PostLoad() override;

	// IKRExtractableResourceInterface
	void SetIsOccupied( bool occupied ) override {}
	bool IsOccupied() const override { return false; }
	bool CanBecomeOccupied() const override { return false; }
	bool HasAnyResources() const override { return true; }
	TSubclassOf<UKRResourceDescriptor> GetResourceClass() const override { return mResourceClass; }
	int32 ExtractResource( int32 amount ) override { return amount; }
	float GetExtractionSpeedMultiplier() const override;
	/** Returns the point of the volume that is closest to hitLocation, or hitLocation itself if the volume has no collision. */
	FVector GetPlacementLocation( const FVector& hitLocation ) const override;
	bool CanPlaceResourceExtractor() const override { return mCanPlaceExtractor; }

protected:
	UPROPERTY( EditAnywhere, Category = "Water" )
	bool mCanPlaceExtractor = true;

private:
	void LoadResourceClass();

	/** The water resource of UKRResourceSettings. */
	UPROPERTY()
	TSubclassOf<UKRResourceDescriptor> mResourceClass;
};
