#pragma once

#include "GameFramework/PhysicsVolume.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "KRWaterVolume.generated.h"

class AKRPlayerController;
class AKRWaterVolume;

/** The sounds of water. Only the default object of a class is used. */
// TODO(World): the sounds of pawns that hit the surface.
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRWaterAudio : public UObject
{
	GENERATED_BODY()

public:
	// Called when the camera of the local player enters or leaves the water.
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void OnCameraEnteredWater( AKRWaterVolume* waterVolume, FVector enterLocation, AKRPlayerController* PC ) const;
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void OnCameraExitedWater( AKRWaterVolume* waterVolume, FVector exitLocation, AKRPlayerController* PC ) const;
};

// TODO(World): navigation, the sounds of pawns and the underwater look.

/** Water to swim in and to pump. It never runs dry, and any number of pumps may stand in it. */
UCLASS()
class TESSELLARIS_API AKRWaterVolume : public APhysicsVolume, public IKRExtractableResourceInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRWaterVolume();

	void OnConstruction( const FTransform& transform ) override;
	void PostLoad() override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void PostRegisterAllComponents() override;
	void PostUnregisterAllComponents() override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	float GetSignificanceRange() override { return mSignificanceRange; }
	bool IsSignificant() const { return mIsSignificant; }

	/** Returns the default object of the water's sounds, or null. */
	const UKRWaterAudio* GetAudioSettings() const { return mWaterAudio ? mWaterAudio.GetDefaultObject() : nullptr; }
	/** Tells the sounds when the camera of the local player enters or leaves the water. Does nothing without sounds. */
	void SetCameraIsInside( bool isInside, const FVector& location, AKRPlayerController* playerController );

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

	UPROPERTY( EditAnywhere, Category = "Water" )
	TSubclassOf<UKRWaterAudio> mWaterAudio;

private:
	void LoadResourceClass();

	/** The water resource of UKRResourceSettings. */
	UPROPERTY()
	TSubclassOf<UKRResourceDescriptor> mResourceClass;

	/** The radius of the volume's bounds. */
	float mSignificanceRange = 0.f;
	bool mIsSignificant = false;
	bool mCameraIsInside = false;
};
