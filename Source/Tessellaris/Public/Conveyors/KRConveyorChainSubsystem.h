#pragma once

#include "Factory/KRIndexedArray.h"
#include "KRSubsystem.h"
#include "Misc/Optional.h"
#include "Templates/SubclassOf.h"
#include "KRConveyorChainSubsystem.generated.h"

class AKRConveyorChainActor;
class UKRItemDescriptor;

DECLARE_MULTICAST_DELEGATE_OneParam( FGetAdditionalItemDescriptors, TSet<TSubclassOf<UKRItemDescriptor>>& );

/**
 * Keeps the conveyor chains of a world, the server's factory clock, and the table by which item classes are named on the network.
 *
 * On a client it also keeps the clock by which the chains move, and asks the server in batches for the segments and the items of chains.
 */
UCLASS()
class TESSELLARIS_API AKRConveyorChainSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	/** The key of the user setting that decides how finely the splines of chains are measured. */
	static const FString CONVEYOR_VISUAL_QUALITY;

	/** Broadcast while the item table is built, so that other code can add classes to it. */
	static FGetAdditionalItemDescriptors GetAdditionalItemDescriptors;

	/** A client asks about at most this many new chains in one request. */
	static constexpr int32 MaxChainsPerRequest = 5000;

	AKRConveyorChainSubsystem();

	static AKRConveyorChainSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta = ( WorldContext = "worldContext" ) )
	static AKRConveyorChainSubsystem* Get( const UObject* worldContext );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Tick( float deltaTime ) override;

	/** Registers a chain. On the server, a chain that was not loaded is built here; a client asks for its segments. */
	void AddConveyorChain( AKRConveyorChainActor* chain );
	/** Unregisters a chain and destroys it. */
	void RemoveConveyorChain( AKRConveyorChainActor* chain );
	const TArray<AKRConveyorChainActor*>& GetConveyorChains() const { return mConveyorChains.GetElements(); }

	/** Returns the index by which server and clients name an item class, or INDEX_NONE if the table does not have it. */
	int32 GetItemDescriptorIndex( TSubclassOf<UKRItemDescriptor> itemClass ) const;
	/** Returns the item class with that index, or null for an index outside the table. */
	TSubclassOf<UKRItemDescriptor> GetItemDescriptor( int32 index ) const;

	/** Moves the server's factory clock on by one sub-step. */
	void AdvanceServerFactoryTickTime( float deltaTime );
	/** Returns the seconds for which the server's factory has run since the world began. */
	float GetServerFactoryTickTime() const { return mServerFactoryTickTime; }

	int32 GetReparamStepsPerSegment() const { return mReparamStepsPerSegment; }

	// --- A client's requests ---

	/** Queue a registered chain for the next request. */
	void NotifyChainNeedsSegmentUpdate( AKRConveyorChainActor* chain ) { mChainsNeedingSegmentUpdate.Add( chain ); }
	void NotifyChainNeedsItemUpdate( AKRConveyorChainActor* chain ) { mChainsNeedingItemUpdate.Add( chain ); }
	/** Notes that the segments of a chain have arrived, and queues it for its items. */
	void NotifyChainReceiveSegmentUpdate( AKRConveyorChainActor* chain );
	void NotifyChainReceivedItemUpdate( AKRConveyorChainActor* chain ) { mPendingItemUpdateRequest.Remove( chain ); }
	/** Returns whether the chain's items have been asked for and have not arrived yet. */
	bool IsItemUpdatePending( AKRConveyorChainActor* chain ) const { return mPendingItemUpdateRequest.Contains( chain ); }

	// --- A client's clock ---

	/** Starts the clock at the server's time, unless it runs already. */
	void StartClientClock( float serverTime );
	/** Moves the clock on by one sub-step, faster or slower to follow the server. Returns the seconds for the chains' tick, or nothing if they wait. */
	TOptional<float> AdvanceClientFactoryTickTime( float deltaTime );
	/** Returns the length of the present sub-step, without the seconds that the clock adds to follow the server. */
	float GetClientSubStepLength() const { return mClientSubStepLength; }
	/** Returns the time up to which the chains have moved, on the server's time line. It is 0 until the first item state has arrived. */
	double GetClientFactoryTickTime() const { return mClientFactoryTickTime; }

	/** Returns the seconds to add to a step: up to twice its length while the clock is behind, and minus its length while the clock is ahead. */
	float GetAndConsumeClientTimeDebt( float deltaTime );
	/** Returns whether the clock is still catching up with the server's. */
	bool IsClientClockLate() const { return mClientTickDebt >= IgnoredClientDebt; }
	/** Returns the mean of the latest changes of the server's clock as they were received, or 0 if there were none. */
	float GetAverageServerTickDeltaTime() const { return mAverageServerTickDeltaTime; }
	/** Returns whether the clock is so far ahead of the server's that the chains must wait. */
	bool IsUnusuallyLargeTickDelta() const;

private:
	void BuildItemDescriptorRepArray();

	UFUNCTION()
	void OnConveyorItemMovementQualityUpdated( FString updatedCvar );

	UFUNCTION()
	void OnRep_ConveyorItemDescAndID();

	UFUNCTION()
	void OnRep_ServerFactoryTickTime( float oldValue );

	/** A chain leaves this list and the sets below when it ends play, so the garbage collector need not walk them. */
	TKRIndexedArray<AKRConveyorChainActor*> mConveyorChains;

	/** On a client, the chains that wait for the next request. */
	TSet<AKRConveyorChainActor*> mChainsNeedingSegmentUpdate;
	TSet<AKRConveyorChainActor*> mChainsNeedingItemUpdate;
	/** On a client, the chains that wait for the server's answer. */
	TSet<AKRConveyorChainActor*> mPendingSegmentUpdateRequest;
	TSet<AKRConveyorChainActor*> mPendingItemUpdateRequest;

	/** The item table. The server builds it once. */
	UPROPERTY( ReplicatedUsing = OnRep_ConveyorItemDescAndID )
	TArray<TSubclassOf<UKRItemDescriptor>> mAllItemDescriptors;
	/** The index of each class in mAllItemDescriptors. Workers may read it. */
	TMap<const UClass*, int32> mItemDescriptorIndices;

	UPROPERTY( ReplicatedUsing = OnRep_ServerFactoryTickTime )
	float mServerFactoryTickTime = 0.f;
	/** The same clock in double precision. After some days a float would be too coarse to take another sub-step. */
	double mPreciseServerFactoryTickTime = 0.0;

	double mClientFactoryTickTime = 0.0;
	float mClientSubStepLength = 0.f;
	/** The clock does not correct a smaller debt than this. */
	static constexpr float IgnoredClientDebt = 0.1f;
	/** The seconds by which the client's clock is behind its target; negative if it is ahead. */
	float mClientTickDebt = 0.f;
	/** The latest received changes of mServerFactoryTickTime, newest first, and their mean. */
	TArray<float> mServerFactoryTickDeltas;
	float mAverageServerTickDeltaTime = 0.f;

	int32 mReparamStepsPerSegment = 10;
};
