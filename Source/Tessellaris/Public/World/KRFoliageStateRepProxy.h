#pragma once

#include "Replication/KRStaticReplicatedActor.h"
#include "KRFoliageStateRepProxy.generated.h"

class UFoliageType;
class UKRFoliageRemovalBundle;

/**
 * Sends the removals near a remote player to that player: first all that there are, and then every new one.
 *
 * The player's controller owns the proxy and attaches it to the pawn, and it is relevant to nobody else. The removals travel in bundles, one for each
 * foliage type and cell. A bundle keeps its slot until the client has confirmed it.
 */
UCLASS()
class TESSELLARIS_API AKRFoliageStateRepProxy : public AKRStaticReplicatedActor
{
	GENERATED_BODY()

public:
	AKRFoliageStateRepProxy();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	/** On the server, makes bundles of what is pending near the player. */
	void Tick( float deltaSeconds ) override;

	/** Returns the bundles that the client has not confirmed yet. */
	const TArray<TObjectPtr<UKRFoliageRemovalBundle>>& GetPendingBundles() const { return mPendingBundles; }

	/** Tells the server that a bundle has arrived, as soon as the proxy can call it. Client only. */
	void ConfirmBundle( UKRFoliageRemovalBundle* bundle );

	/** Called by the subsystem on the server when removals were added in a new bucket. */
	UFUNCTION()
	void OnFoliageBucketRemoved( const FIntVector& inCell, const UFoliageType* forFoliageType, int32 bucketId );

	/** Frees the bundle's slot. A bundle that this proxy does not hold is ignored. */
	UFUNCTION( Server, Reliable )
	void Server_ConfirmFullyReplicated( UKRFoliageRemovalBundle* replicator );

private:
	/** Makes a bundle of a type's locations from the given bucket on. There may be none. */
	void AddBundle( const FIntVector& cell, const UFoliageType* foliageType, int32 firstBucket );

	/** Half the edge of the box around the proxy whose cells are sent. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	float mReplicationRadius = 102400.f;

	/** The most bundles that may wait for their confirmation at once. */
	UPROPERTY( EditAnywhere, Category = "Foliage" )
	int32 mMaxPendingBundles = 24;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRFoliageRemovalBundle>> mPendingBundles;

	/** The first bucket that was not sent yet, for each cell and foliage type that has one. Server only. */
	TMap<FIntVector, TMap<TWeakObjectPtr<const UFoliageType>, int32>> mPendingReplicationBuckets;

	/** Client only. */
	TArray<TWeakObjectPtr<UKRFoliageRemovalBundle>> mBundlesToConfirm;
};
