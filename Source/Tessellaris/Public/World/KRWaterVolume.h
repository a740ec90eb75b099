#pragma once

#include "AI/Navigation/NavRelevantInterface.h"
#include "GameFramework/PhysicsVolume.h"
#include "Interfaces/Interface_PostProcessVolume.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "KRWaterVolume.generated.h"

class AKRPlayerController;
class AKRWaterVolume;
class UAkAudioEvent;
class UKRSharedPostProcessSettings;
class UNavArea;

/** The sound of a pawn that hits the surface of water. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPawnImpactAudio
{
	GENERATED_BODY()

	/** The vertical speed from which on the sound is used. */
	UPROPERTY( EditAnywhere, Category = "Audio" )
	float MinImpactVelocity = 0.f;

	UPROPERTY( EditAnywhere, Category = "Audio" )
	TObjectPtr<UAkAudioEvent> ImpactEvent;
};

/** The sounds of water. Only the default object of a class is used. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRWaterAudio : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the sound of the pawn's impact at its present speed; null for a pawn that is too slow for any. */
	UFUNCTION( BlueprintPure, Category = "Audio" )
	UAkAudioEvent* GetImpactEvent( const APawn* pawn ) const;

	// Called when the camera of the local player enters or leaves the water.
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void OnCameraEnteredWater( AKRWaterVolume* waterVolume, FVector enterLocation, AKRPlayerController* PC ) const;
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void OnCameraExitedWater( AKRWaterVolume* waterVolume, FVector exitLocation, AKRPlayerController* PC ) const;
	/** Called when a pawn moves into the water. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Audio" )
	void OnPawnHitSurface( AKRWaterVolume* waterVolume, APawn* pawn, FVector surfaceLocation ) const;

protected:
	/** The sounds of an impact, by ascending speed. */
	UPROPERTY( EditDefaultsOnly, Category = "Audio" )
	TArray<FPawnImpactAudio> mImpactAudioMap;
};

/**
 * Water to swim in and to pump. It never runs dry, and any number of pumps may stand in it. Creatures know the ground below it as an area of its own.
 *
 * While the volume is significant, it is in the world's list of post-process volumes, and changes the picture of a camera under water.
 */
UCLASS()
class TESSELLARIS_API AKRWaterVolume : public APhysicsVolume,
									   public IKRExtractableResourceInterface,
									   public IInterface_PostProcessVolume,
									   public INavRelevantInterface,
									   public IKRSignificanceInterface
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
	/** A vehicle counts as inside when any part of it touches the water. */
	bool IsOverlapInVolume( const USceneComponent& testComponent ) const override;

	// IInterface_PostProcessVolume
	bool EncompassesPoint( FVector point, float sphereRadius = 0.f, float* out_distanceToPoint = nullptr ) override;
	FPostProcessVolumeProperties GetProperties() const override;

	// INavRelevantInterface
	void GetNavigationData( FNavigationRelevantData& data ) const override;
	FBox GetNavigationBounds() const override { return GetComponentsBoundingBox(); }
	bool IsNavigationRelevant() const override { return mAffectNavigation; }
	/** Has the ground below the water built anew. */
	void RebuildNavigationData();

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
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
	UFUNCTION()
	virtual void OnPrimitiveComponentEntered( UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex,
		bool fromSweep, const FHitResult& sweepResult );
	/** For subclasses; this class does nothing when something leaves the water. */
	UFUNCTION()
	virtual void OnPrimitiveComponentExited( UPrimitiveComponent* overlappedComp, AActor* other, UPrimitiveComponent* otherComp, int32 otherBodyIndex ) {}

	/** The kind of ground that creatures find in the water. */
	UPROPERTY( EditAnywhere, Category = "Navigation" )
	TSubclassOf<UNavArea> mAreaClass;

	UPROPERTY( EditAnywhere, Category = "Navigation" )
	bool mAffectNavigation = true;

	UPROPERTY( EditAnywhere, Category = "Water" )
	TSubclassOf<UKRWaterAudio> mWaterAudio;

	UPROPERTY( EditAnywhere, Category = "Water" )
	bool mCanPlaceExtractor = true;

	/** The picture of a camera under water. */
	UPROPERTY( EditAnywhere, Category = "Water" )
	TSubclassOf<UKRSharedPostProcessSettings> mPostProcessSettings;

private:
	void LoadResourceClass();
	/** Plays the sound of a pawn that hits the surface. */
	void OnPawnEntered( APawn* pawn, const FHitResult& hit );

	/** The water resource of UKRResourceSettings. */
	UPROPERTY()
	TSubclassOf<UKRResourceDescriptor> mResourceClass;

	/** The radius of the volume's bounds. */
	float mSignificanceRange = 0.f;
	bool mIsSignificant = false;
	bool mCameraIsInside = false;
};
