#pragma once

#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Save/KRSaveInterface.h"
#include "KRGasPillarCloud.generated.h"

class AKRGasPillar;
class UNiagaraComponent;
class UNiagaraSystem;

/** The gas over all standing pillars of a region, which is seen from afar. It remembers where pillars were broken. */
UCLASS()
class TESSELLARIS_API AKRGasPillarCloud : public AKRStaticReplicatedActor, public IKRSaveInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRGasPillarCloud();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Removes the places near the pillar from the cloud. A pillar may report itself more than once. Does nothing on a client. */
	void NotifyGasPillarDestroyed( const AKRGasPillar* pillar );

	/** Returns the places over which there is still gas, as of the last refresh of the effect. */
	const TArray<FVector>& GetRemainingLocations() const { return mRemainingRelevantWorldLocations; }

protected:
	/** Called when the last pillar of the region is gone. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Gas Pillar" )
	void OnAllLocationsRemoved();

	/** Shows the gas over the pillars that remain. */
	void UpdateNiagaraSystems();
	void CalculateRemainingPillarLocations();

	UPROPERTY( Transient )
	TObjectPtr<UNiagaraComponent> mNiagaraComponent;

	UPROPERTY( EditAnywhere, Category = "Gas Pillar" )
	TObjectPtr<UNiagaraSystem> mLongRangeNiagaraSystem;

	UPROPERTY( Transient )
	TArray<FVector> mRemainingRelevantWorldLocations;

	/** The places above all pillars of the region. */
	UPROPERTY( EditAnywhere, Category = "Gas Pillar" )
	TArray<FVector> mProximityPillarWorldLocations;

	/** Those of the places whose pillar was broken. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_RemovedWorldLocations )
	TArray<FVector> mRemovedWorldLocations;

	/** For content. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Gas Pillar" )
	float mOverlapRadius = 8000.f;

	/** The height of the effect above the places. */
	UPROPERTY( EditAnywhere, Category = "Gas Pillar" )
	float mGlobalEffectZOffset = 0.f;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 80000.f;

private:
	UFUNCTION()
	void OnRep_RemovedWorldLocations() { UpdateNiagaraSystems(); }

	void DestroyEffect();

	bool mIsSignificant = false;
	/** Whether the next tick refreshes the effect. */
	bool mHasPendingRefreshOfSystems = false;
};
