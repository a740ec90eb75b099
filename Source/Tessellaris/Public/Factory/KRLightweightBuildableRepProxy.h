#pragma once

#include "Factory/KRLightweightBuildableTypes.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "KRLightweightBuildableRepProxy.generated.h"

class UKRLightweightBuildableConstructionBundle;
class UKRLightweightBuildableRemovalBundle;
class UKRLightweightBundle;
class UKRLightweightCustomizationBundle;

/**
 * Sends the lightweight buildings to one remote player: all that exist when the player joins, and every later construction, removal and repaint.
 *
 * The player's controller owns the proxy, and it is relevant to nobody else. The news travels in bundles, one for each class and kind. Lightweights are
 * large, so they are sent in chunks that the client acknowledges one by one; a removal or repaint may therefore overtake its lightweight.
 */
UCLASS()
class TESSELLARIS_API AKRLightweightBuildableRepProxy : public AKRStaticReplicatedActor
{
	GENERATED_BODY()

public:
	AKRLightweightBuildableRepProxy();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaSeconds ) override;

	// --- Server ---

	/** Called by the subsystem for each lightweight that was added, removed or repainted. */
	void AddConstructedRuntimeDataForIndex( TSubclassOf<AKRBuildable> buildableClass, const FRuntimeBuildableInstanceData& lightweight, int32 index,
		uint16 constructID, AActor* instigator, int32 blueprintBuildEffectIndex );
	void AddRemovedRuntimeDataForIndex( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	void AddCustomizationDataForIndex( TSubclassOf<AKRBuildable> buildableClass, const FFactoryCustomizationData& customization, int32 index );

	/** Returns whether the client has acknowledged everything. */
	bool IsUpToDate() const { return mPendingConstructionBundles.IsEmpty() && mPendingRemovalBundles.IsEmpty() && mPendingCustomizationBundle.IsEmpty(); }
	int32 GetNumChunksInFlight() const { return mSendingBundles.Num(); }

	const TArray<TObjectPtr<UKRLightweightBuildableConstructionBundle>>& GetPendingConstructionBundles() const { return mPendingConstructionBundles; }
	const TArray<TObjectPtr<UKRLightweightBuildableRemovalBundle>>& GetPendingRemovalBundles() const { return mPendingRemovalBundles; }
	const TArray<TObjectPtr<UKRLightweightCustomizationBundle>>& GetPendingCustomizationBundles() const { return mPendingCustomizationBundle; }

	// --- Client ---

	/** Hold a change back until ApplyDeferredChanges finds its lightweight. Of several repaints the latest counts. A negative index is ignored. */
	void DeferRemoval( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	void DeferCustomization( TSubclassOf<AKRBuildable> buildableClass, int32 index, const FFactoryCustomizationData& customization );
	void ApplyDeferredChanges();
	int32 GetNumDeferredChanges() const { return mDeferredRemovals.Num() + mDeferredCustomizations.Num(); }

	/** Lets the bundle acknowledge as soon as the proxy can call the server, which needs its owner to have arrived. */
	void QueueAcknowledgement( UKRLightweightBundle* bundle );
	void NotifyConstructBundleInitialRepReceived( UKRLightweightBuildableConstructionBundle* bundle ) { Server_NotifyBundleInitialRepReceived( bundle ); }

	// --- Remote calls. The server ignores a bundle that is not one of this proxy's pending bundles, and a count that is not the bundle's size. ---

	UFUNCTION( Client, Reliable )
	void Client_SendConstructionBundle( UKRLightweightBuildableConstructionBundle* bundle, const TArray<FLightweightBuildableReplicationItem>& Items );

	UFUNCTION( Server, Reliable )
	void Server_NotifyBundleInitialRepReceived( UKRLightweightBuildableConstructionBundle* bundle );

	UFUNCTION( Server, Reliable )
	void Server_NotifyBundleBunchReceived( UKRLightweightBuildableConstructionBundle* bundle );

	UFUNCTION( Server, Reliable )
	void Server_NotifyRemovalBundleReplicated( int32 clientCount, UKRLightweightBuildableRemovalBundle* removalBundle );

	UFUNCTION( Server, Reliable )
	void Server_NotifyCustomizationBundleReplicated( int32 clientCount, UKRLightweightCustomizationBundle* customizationBundle );

private:
	template<class TBundle> TBundle& AddBundle( TArray<TObjectPtr<TBundle>>& bundles, TSubclassOf<AKRBuildable> buildableClass );
	template<class TBundle> TBundle& FindOrAddBundle( TArray<TObjectPtr<TBundle>>& bundles, TSubclassOf<AKRBuildable> buildableClass );
	template<class TBundle> void ReleaseBundle( TArray<TObjectPtr<TBundle>>& bundles, TBundle* bundle );

	void AddInitialBundle( TSubclassOf<AKRBuildable> buildableClass, TSubclassOf<UKRRecipe> recipe, const TArray<FRuntimeBuildableInstanceData>& lightweights );
	void SendConstructionChunks();
	void SendAcknowledgements();

	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRLightweightBuildableConstructionBundle>> mPendingConstructionBundles;

	/** The construction bundles that have an unacknowledged chunk. Server only. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRLightweightBuildableConstructionBundle>> mSendingBundles;

	/** The position among the pending construction bundles at which the last search ended. They take turns, so that no class waits for all of another. */
	int32 mLastSentPosition = INDEX_NONE;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRLightweightBuildableRemovalBundle>> mPendingRemovalBundles;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRLightweightCustomizationBundle>> mPendingCustomizationBundle;

	// Client only.
	TSet<FLightweightBuildableKey> mDeferredRemovals;
	TMap<FLightweightBuildableKey, FFactoryCustomizationData> mDeferredCustomizations;
	TArray<TWeakObjectPtr<UKRLightweightBundle>> mBundlesToAcknowledge;

	/** The lightweights that this client has removed. A repaint that arrives after the removal would otherwise wait for its lightweight forever. */
	TSet<FLightweightBuildableKey> mRemovedLightweights;
};
