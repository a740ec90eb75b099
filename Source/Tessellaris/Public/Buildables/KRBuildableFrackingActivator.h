#pragma once

#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "KRBuildableFrackingActivator.generated.h"

class AKRBuildableFrackingExtractor;
class AKRResourceNodeFrackingCore;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FFrackingExtractorCountChanged, int32, newCount );

/**
 * Stands on the core of a fracking site, and keeps the site's satellites active while it produces.
 *
 * It extracts nothing itself. It is the only building of the site that draws power, and its potential holds for all the site's extractors.
 */
UCLASS()
class TESSELLARIS_API AKRBuildableFrackingActivator : public AKRBuildableResourceExtractorBase
{
	GENERATED_BODY()

public:
	AKRBuildableFrackingActivator() { mTryFindMissingResource = true; }

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	bool CanProduce_Implementation() const override;
	/** Adopts the potential, and the power that it draws, at once: an activator has no cycle to wait for. */
	void SetPendingPotential( float newPendingPotential ) override;

	/** Returns the number of satellites that have an extractor. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	int32 GetConnectedExtractorCount() const { return mConnectedExtractorCount; }
	/** Returns the number of the site's satellites. This and the two rates below are 0 until the activator has produced. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	int32 GetSatelliteNodeCount() const { return mSatelliteNodeCount; }
	/** Returns what the site would yield at a potential of 1 with an extractor on every satellite, in items or cubic metres. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	float GetDefaultPotentialExtractionPerMinute() const { return mDefaultPotentialExtractionPerMinute; }
	/** Returns the same at the current potential. */
	UFUNCTION( BlueprintPure, Category = "Fracking" )
	float GetPotentialExtractionPerMinute() const { return mDefaultPotentialExtractionPerMinute * mCurrentPotential; }

	/** Returns whether every satellite has been active once. The activator must be bound to a core. */
	bool AreAllNodesActivated() const;

	/** Counts the extractors again. A satellite calls this when its extractor is set or cleared. */
	void OnExtractorSet() { CalculateConnectedExtractorCount(); }

	/** Both are broadcast on the game thread, on the server and on clients. */
	UPROPERTY( BlueprintAssignable, Category = "Fracking" )
	FBuildingValueChanged CurrentPotentialChangedDelegate;
	UPROPERTY( BlueprintAssignable, Category = "Fracking" )
	FFrackingExtractorCountChanged ConnectedExtractorCountChangedDelegate;

protected:
	void Factory_StartProducing() override;
	void Factory_TickProducing( float dt ) override;
	void Factory_StopProducing() override;
	void OnExtractableResourceSet() override;
	void OnExtractableResourceReleased() override;
	void OnRep_CurrentPotential() override;

	/** The server calls this too. */
	UFUNCTION()
	void OnRep_ConnectedExtractorCount();

	/** The seconds for which the activator must produce before the satellites become active for the first time. */
	UPROPERTY( EditDefaultsOnly, Category = "Fracking" )
	float mActivationStartupTime = 0.f;

	/** The seconds of that delay that are left. */
	UPROPERTY( BlueprintReadOnly, Category = "Fracking" )
	float mActivationStartupTimer = 0.f;

	/** Whether the delay is over. Later starts activate the satellites at once. */
	UPROPERTY( SaveGame )
	bool mSatelliteActivationComplete = false;

	TWeakObjectPtr<AKRResourceNodeFrackingCore> mFrackingCore;

	UPROPERTY( Replicated )
	int32 mSatelliteNodeCount = 0;

	UPROPERTY( ReplicatedUsing=OnRep_ConnectedExtractorCount )
	int32 mConnectedExtractorCount = 0;

	UPROPERTY( Replicated )
	float mDefaultPotentialExtractionPerMinute = 0.f;

	/** The extractor whose cycle is used to work out the rate of the site. It must be set. */
	UPROPERTY( EditDefaultsOnly, Category = "Fracking" )
	TSubclassOf<AKRBuildableFrackingExtractor> mExtractorClass;

	/** The default object of mExtractorClass. */
	UPROPERTY( Transient )
	TObjectPtr<AKRBuildableFrackingExtractor> mDefaultExtractor;

private:
	/** Counts the site's satellites and extractors, and works out its rate. Does nothing while no satellite has registered. */
	void Factory_SurveySite( const AKRResourceNodeFrackingCore& core );
	void CalculateConnectedExtractorCount();
	void CalculateDefaultPotentialExtractionPerMinute();
	void SwitchSatellitesOff();
};
