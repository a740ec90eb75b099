#pragma once

#include "Interfaces/Interface_PostProcessVolume.h"
#include "Rendering/KRSignificanceInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "World/KRDestructibleActor.h"
#include "KRGasPillar.generated.h"

class AKRGasPillarCloud;
class UKRDotComponent;
class UKRSharedPostProcessSettings;
class USphereComponent;

/**
 * A rock that gives off poisonous gas until it is broken. The gas hurts whoever is in the sphere around the pillar, and changes the picture of the local
 * player there. A broken pillar tells the cloud of its region.
 */
UCLASS()
class TESSELLARIS_API AKRGasPillar : public AKRDestructibleActor, public IKRSignificanceInterface, public IInterface_PostProcessVolume
{
	GENERATED_BODY()

public:
	AKRGasPillar();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRDestructibleActor
	UStaticMeshComponent* GetDestructibleMesh() const override { return mMesh; }
	void OnDestructibleFractured() override;
	void OnDesctructibleDestroyed() override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	// IInterface_PostProcessVolume. The pillar is in the world's list only while the local player is in the gas, and then it applies everywhere.
	bool EncompassesPoint( FVector point, float sphereRadius, float* out_distanceToPoint ) override;
	FPostProcessVolumeProperties GetProperties() const override;

	UFUNCTION( BlueprintPure, Category = "Gas Pillar" )
	UStaticMeshComponent* GetMesh() const { return mMesh; }
	/** Returns the place by which the cloud knows the pillar. */
	FVector GetEffectLocation() const { return GetActorLocation() + FVector::UpVector * mEffectHeightOffset; }

protected:
	UFUNCTION()
	void OnBeginOverlap( UPrimitiveComponent* overlappedComp, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex, bool fromSweep,
		const FHitResult& sweepResult );
	UFUNCTION()
	void OnEndOverlap( UPrimitiveComponent* overlappedComp, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex );

	/** Ends the gas for good. */
	void RemoveGasComponents();
	void NotifyGasCloudOfRemoval();

	UPROPERTY( VisibleAnywhere, Category = "Gas Pillar" )
	TObjectPtr<UStaticMeshComponent> mMesh;

	/** The cloud of the pillar's region. */
	UPROPERTY( EditAnywhere, Category = "Gas Pillar" )
	TSoftObjectPtr<AKRGasPillarCloud> mNearbyGasCloud;

	/** The height above the pillar at which the cloud has its place. */
	UPROPERTY( EditAnywhere, Category = "Gas Pillar" )
	float mEffectHeightOffset = 300.f;

	/** The gas. */
	UPROPERTY( VisibleAnywhere, Category = "Gas Pillar" )
	TObjectPtr<USphereComponent> mOverlapCollision;

	UPROPERTY( VisibleAnywhere, Category = "Gas Pillar" )
	TObjectPtr<UKRDotComponent> mDotComponent;

	UPROPERTY( EditAnywhere, Category = "Gas Pillar" )
	TSubclassOf<UKRSharedPostProcessSettings> mPostProcessSettings;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 15000.f;

private:
	void SetIsPostProcessVolumeInserted( bool isInserted );

	bool mIsSignificant = false;
	/** Whether the gas still follows the significance. A broken pillar has none. */
	bool mIsRegisteredForSignificance = true;
	bool mIsPostProcessVolumeInserted = false;
};
