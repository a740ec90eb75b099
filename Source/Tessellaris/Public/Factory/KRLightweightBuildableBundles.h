#pragma once

#include "Factory/KRLightweightBuildableTypes.h"
#include "Net/Serialization/FastArraySerializer.h"
#include "UObject/Class.h"
#include "UObject/Object.h"
#include "KRLightweightBuildableBundles.generated.h"

class AKRLightweightBuildableRepProxy;
class AKRLightweightBuildableSubsystem;
class UKRLightweightChangeBundle;

/** Carries news about the lightweights of one class to one player. It is a replicated subobject of that player's proxy until the client has acknowledged it. */
UCLASS( Abstract )
class TESSELLARIS_API UKRLightweightBundle : public UObject
{
	GENERATED_BODY()

public:
	bool IsSupportedForNetworking() const override { return true; }
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** On a client, tells the server what has arrived. */
	virtual void Acknowledge() PURE_VIRTUAL( UKRLightweightBundle::Acknowledge, );

	UPROPERTY( ReplicatedUsing=OnRep_BuildableClass )
	TSubclassOf<AKRBuildable> mBuildableClass;

protected:
	AKRLightweightBuildableRepProxy& GetProxy() const;

	UFUNCTION()
	virtual void OnRep_BuildableClass() {}
};

/** Lightweights that a client does not have yet. Only the description of the bundle replicates; the proxy sends the items in chunks. */
UCLASS()
class TESSELLARIS_API UKRLightweightBuildableConstructionBundle : public UKRLightweightBundle
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Acknowledge() override;

	/** Adds the lightweight with that runtime index, or an empty slot. */
	void AddItem( int32 index, bool isEmptySlot = false );
	bool HasUnsentItems() const { return !mUnsentItems.IsEmpty(); }
	/**
	 * Removes the next items from the bundle, and returns the lightweights as they are now. Those around the player come first, because a large world takes a
	 * minute to send. What is added after the first chunk comes before them. Once the player has gone far away, such as after a death, the next chunk begins with
	 * what stands there.
	 */
	TArray<FLightweightBuildableReplicationItem> TakeNextChunk( int32 maxNum, const FVector& playerLocation );

	UPROPERTY( Replicated )
	TSubclassOf<UKRRecipe> mBuiltWithRecipe;

	/** The number of items. A client sees the number at the first replication, and sizes its array by it. */
	UPROPERTY( Replicated )
	int32 mMaxSize = 0;

	UPROPERTY( Replicated )
	int32 mBlueprintBuildEffectIndex = INDEX_NONE;

	/** The client parts of the net construction IDs that the lightweights were built with. */
	UPROPERTY( ReplicatedUsing=OnRep_IncomingConstructIds )
	TArray<uint16> mIncomingNetConstructIds;

	/** Who built the bundle's first lightweight. */
	UPROPERTY( Replicated )
	TObjectPtr<AActor> mConstructionInstigator;

	/** On the server: the client knows the bundle, so chunks can refer to it. */
	bool mClientHasReceivedInitial = false;

private:
	/** A lightweight or an empty slot that is still to be sent. It holds no copy, because many players may join a large world in the same frame. */
	struct FUnsentItem
	{
		/** The square of the distance from mCenter. */
		double DistanceSquared = 0.0;
		int32 Index = INDEX_NONE;
		bool IsEmptySlot = false;

		bool operator<( const FUnsentItem& other ) const { return DistanceSquared < other.DistanceSquared; }
	};

	void OnRep_BuildableClass() override;
	/** Measures how far all unsent items are from mCenter. */
	void MeasureDistances( AKRLightweightBuildableSubsystem& subsystem );

	UFUNCTION()
	void OnRep_IncomingConstructIds();

	/** A heap with the next item at its top. Server only. */
	TArray<FUnsentItem> mUnsentItems;
	/** Where the player was when the distances were last measured. Not set until the first chunk. */
	TOptional<FVector> mCenter;
};

/** Changes to existing lightweights. They replicate in a fast array, and the client acknowledges them by their number. */
UCLASS( Abstract )
class TESSELLARIS_API UKRLightweightChangeBundle : public UKRLightweightBundle
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	int32 GetFullSize() const { return mFullSize; }

	/** Called on a client by the fast array, with positions in it. */
	void OnItemsAdded( TConstArrayView<int32> positions );
	void OnItemsChanged( TConstArrayView<int32> positions );

protected:
	/** Hands one received item to the proxy. */
	virtual void DeliverItem( int32 position ) PURE_VIRTUAL( UKRLightweightChangeBundle::DeliverItem, );

	/** The number of items on the server. */
	UPROPERTY( Replicated )
	int32 mFullSize = 0;

	/** The number of items on the client. */
	int32 mNumReceived = 0;

private:
	void OnRep_BuildableClass() override { DeliverPendingItems(); }
	void DeliverPendingItems();

	/** The positions of the received items that wait for mBuildableClass. */
	TArray<int32> mPendingIndices;
};

USTRUCT()
struct FLightweightBuildableRemovalItem : public FFastArraySerializerItem
{
	GENERATED_BODY()

	UPROPERTY()
	int32 Index = INDEX_NONE;
};

USTRUCT()
struct TESSELLARIS_API FLightweightBuildableRemovalArray : public FFastArraySerializer
{
	GENERATED_BODY()

	bool NetDeltaSerialize( FNetDeltaSerializeInfo& deltaParms );
	void PostReplicatedAdd( const TArrayView<int32>& addedIndices, int32 finalSize ) { Bundle->OnItemsAdded( addedIndices ); }

	UPROPERTY()
	TArray<FLightweightBuildableRemovalItem> Items;

	UKRLightweightChangeBundle* Bundle = nullptr;
};

template<> struct TStructOpsTypeTraits<FLightweightBuildableRemovalArray> : public TStructOpsTypeTraitsBase2<FLightweightBuildableRemovalArray>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** The indices of removed lightweights. */
UCLASS()
class TESSELLARIS_API UKRLightweightBuildableRemovalBundle : public UKRLightweightChangeBundle
{
	GENERATED_BODY()

public:
	void PostInitProperties() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Acknowledge() override;

	void AddItem( int32 index );

private:
	void DeliverItem( int32 position ) override;

	UPROPERTY( Replicated )
	FLightweightBuildableRemovalArray mLightweightBuildableRemovalArray;
};

USTRUCT()
struct FLightweightBuildableCustomizationItem : public FFastArraySerializerItem
{
	GENERATED_BODY()

	UPROPERTY()
	int32 Index = INDEX_NONE;

	UPROPERTY()
	FFactoryCustomizationData CustomizationData;

	/** On the server: the item was painted again while it was in the bundle. */
	bool WasOverwritten = false;
};

USTRUCT()
struct TESSELLARIS_API FLightweightBuildableCustomizationArray : public FFastArraySerializer
{
	GENERATED_BODY()

	bool NetDeltaSerialize( FNetDeltaSerializeInfo& deltaParms );
	void PostReplicatedAdd( const TArrayView<int32>& addedIndices, int32 finalSize ) { Bundle->OnItemsAdded( addedIndices ); }
	void PostReplicatedChange( const TArrayView<int32>& changedIndices, int32 finalSize ) { Bundle->OnItemsChanged( changedIndices ); }

	UPROPERTY()
	TArray<FLightweightBuildableCustomizationItem> Items;

	UKRLightweightChangeBundle* Bundle = nullptr;
};

template<> struct TStructOpsTypeTraits<FLightweightBuildableCustomizationArray> : public TStructOpsTypeTraitsBase2<FLightweightBuildableCustomizationArray>
{
	enum
	{
		WithNetDeltaSerializer = true
	};
};

/** The latest customizations of lightweights that were painted again, with one item for each lightweight. */
UCLASS()
class TESSELLARIS_API UKRLightweightCustomizationBundle : public UKRLightweightChangeBundle
{
	GENERATED_BODY()

public:
	void PostInitProperties() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Acknowledge() override;

	/** Adds the lightweight's item, or overwrites the one that it has. */
	void SetItem( int32 index, const FFactoryCustomizationData& customization );
	const TArray<FLightweightBuildableCustomizationItem>& GetItems() const { return mLightweightCustomizationArray.Items; }

private:
	void DeliverItem( int32 position ) override;

	UPROPERTY( Replicated )
	FLightweightBuildableCustomizationArray mLightweightCustomizationArray;

	/** On the server: the position of each lightweight's item. */
	TMap<int32, int32> mPositionsByIndex;
};
