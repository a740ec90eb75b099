#pragma once

#include "Factory/KRIndexedArray.h"
#include "KRSubsystem.h"
#include "Templates/SubclassOf.h"
#include "KRConveyorChainSubsystem.generated.h"

class AKRConveyorChainActor;
class UKRItemDescriptor;

DECLARE_MULTICAST_DELEGATE_OneParam( FGetAdditionalItemDescriptors, TSet<TSubclassOf<UKRItemDescriptor>>& );

/** Keeps the conveyor chains of a world, the server's factory clock, and the table by which item classes are named on the network. */
UCLASS()
class TESSELLARIS_API AKRConveyorChainSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	/** The key of the user setting that decides how finely the splines of chains are measured. */
	static const FString CONVEYOR_VISUAL_QUALITY;

	/** Broadcast while the item table is built, so that other code can add classes to it. */
	static FGetAdditionalItemDescriptors GetAdditionalItemDescriptors;

	static AKRConveyorChainSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta = ( WorldContext = "worldContext" ) )
	static AKRConveyorChainSubsystem* Get( const UObject* worldContext );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Registers a chain. On the server, a chain that was not loaded is built here. */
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

	// TODO(Conveyors): the client's clock, and the requests with which a client asks for the segments and the items of chains.

private:
	void BuildItemDescriptorRepArray();

	UFUNCTION()
	void OnConveyorItemMovementQualityUpdated( FString updatedCvar );

	UFUNCTION()
	void OnRep_ConveyorItemDescAndID();

	/** A chain leaves this list when it ends play, so the garbage collector need not walk it. */
	TKRIndexedArray<AKRConveyorChainActor*> mConveyorChains;

	/** The item table. The server builds it once. */
	UPROPERTY( ReplicatedUsing = OnRep_ConveyorItemDescAndID )
	TArray<TSubclassOf<UKRItemDescriptor>> mAllItemDescriptors;
	/** The index of each class in mAllItemDescriptors. Workers may read it. */
	TMap<const UClass*, int32> mItemDescriptorIndices;

	UPROPERTY( Replicated )
	float mServerFactoryTickTime = 0.f;
	/** The same clock in double precision. After some days a float would be too coarse to take another sub-step. */
	double mPreciseServerFactoryTickTime = 0.0;

	int32 mReparamStepsPerSegment = 10;
};
